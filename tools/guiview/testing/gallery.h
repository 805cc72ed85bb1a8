#pragma once
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/tree/xml_item.h"
#include "gui/core/global_settings.h"
#include "gui/core/testing/random_user.h"
#include "gui/core/windows.h"
#include "gui/describe/description.h"
#include "gui/editors/gui_module.h"
#include "gui/style/textured_styles.h"
#include "platform/window/window.h"

// The toolkit in its real look, drawing in software, and a description. It needs a desktop that outlives it.
class Gallery {
public:
    // The file lies beside all.xml.
    explicit Gallery(const char* fileName = "all.xml")
    {
        InstallGuiToolkit();
        ZWindows::Get().Start(std::make_shared<ZTexturedStyles>());
        ZGlobalSettings::Get() = {.gpu = 0};
        ZFileStream file(ZFile::CombinePath(GetDirectory(GALLERY), fileName));
        description.LoadChecked(file);
        description.SetAttribute("autosavestate", int32_t(0));
    }
    ~Gallery()
    {
        delete window.Get();
        ZWindows::Get().Stop();
    }

    // In place of the window before.
    ZControl& Show()
    {
        delete window.Get();
        window = BuildWindow(nullptr, description).release();
        window->ShowWindow();
        return *window;
    }
    template <class Control = ZControl> Control& Find(const char* name) const
    {
        return dynamic_cast<Control&>(*window->FindControl(name));
    }

    ZXmlItem description;
    ZControlPtr<> window;
};

inline platform::window::Point MiddleOnScreen(const ZControl& control)
{
    const ZPoint point = control.ToScreen({control.GetWidth() / 2, control.GetHeight() / 2});
    return {point.x, point.y};
}
