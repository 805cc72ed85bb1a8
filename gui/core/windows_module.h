#pragma once
#include "runtime/module.h"
#include <functional>

class ZStyles;
class ZXmlItem;

// A program with windows. Until InitializeGui it touches no display.
class ZWindowsModule : public ZModule {
public:
    using StyleFactory = std::function<std::shared_ptr<ZStyles>()>;

    explicit ZWindowsModule(StyleFactory createStyle)
        : m_createStyle(std::move(createStyle))
    {
    }
    ~ZWindowsModule() override { CloseZWindows(); }

    // Makes the style with the user's settings and starts the window manager; nothing the second time. The override
    // goes before all settings but the program's own file. A failure is shown to the user and thrown on.
    void InitializeGui(const ZXmlItem* settingsOverride = nullptr);
    void CloseZWindows();

    // The program's own file, or the one that all our programs share.
    static ZString GetStyleSettingsPath(bool own);
    // Writes the style's settings to the file that was read, else to the program's own. Throws when that fails.
    static void SaveStyleSettings();
    // Names the tree "StyleConfiguration" and writes the style's settings into it.
    static void WriteStyleConfiguration(ZXmlItem& tree);

private:
    std::shared_ptr<ZStyles> CreateStyle(const ZXmlItem* settingsOverride) const;

    StyleFactory m_createStyle;
};
