/*
 * Brings the window manager up with a style that has the user's settings, and takes it down again.
 * The settings come from the resource library, else from a file, and an override may be merged
 * into them before the style from the factory gets them. Saving looks for the file by the same
 * rule as loading, and needs a started window manager, whose style it writes.
 */
#include "gui/core/windows_module.h"
#include "data/file/file.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "gui/core/styles.h"
#include "gui/core/windows.h"
#include "platform/window/window.h"
#include "runtime/folders.h"

// The program's own file; while there is none, the shared one if that exists.
static ZString FindStyleSettings()
{
    const ZString own = ZWindowsModule::GetStyleSettingsPath(true);
    const ZString shared = ZWindowsModule::GetStyleSettingsPath(false);
    return !ZFile::IsFile(own) && ZFile::IsFile(shared) ? shared : own;
}

// A program may bring its settings as the tree of the resource library "zstyle"; the user's files don't count then.
static bool LoadBuiltInSettings(ZXmlItem& settings)
{
    return Attempt("zstyle", [&] {
        ZResourceLibrary library;
        library.LoadFromStream(*ZLibraryContext::GetResources().Open("zstyle"));
        settings = library;
    });
}

std::shared_ptr<ZStyles> ZWindowsModule::CreateStyle(const ZXmlItem* settingsOverride) const
{
    std::shared_ptr<ZStyles> style = m_createStyle();
    if (!style)
        throw ZException("No style couldn't be created. Ensure you have any fonts installed in your operating system. "
                         "Consider reinstalling the software and/or operating system.");
    ZXmlItem settings;
    bool isOwnFile = false;
    if (!LoadBuiltInSettings(settings)) {
        const ZString path = FindStyleSettings();
        // Only a file that was really loaded keeps the override out: when the program's own file
        // exists but can't be read, this stays false and the override is merged.
        isOwnFile
            = Attempt("style settings", [&] { settings.LoadFromFile(path); }) && path == GetStyleSettingsPath(true);
    }
    if (settingsOverride && !isOwnFile)
        settings.MergeFrom(*settingsOverride);
    style->ApplySettings(settings);
    return style;
}

void ZWindowsModule::InitializeGui(const ZXmlItem* settingsOverride)
{
    if (ZWindows::Get().IsStarted())
        return;
    try {
        ZWindows::Get().Start(CreateStyle(settingsOverride));
    } catch (const ZException& exception) {
        ShowFatalError("Could not initialize the GUI subsystem.\n\nError: " + exception.GetMessage());
        throw;
    }
}

void ZWindowsModule::CloseZWindows()
{
    // The destructor comes here too, also for a module that never got to InitializeGui and so has
    // no display to close.
    if (!ZWindows::Get().IsStarted())
        return;
    ZWindows::Get().Stop();
    platform::window::closeDisplay();
}

ZString ZWindowsModule::GetStyleSettingsPath(bool own)
{
    return ZFile::CombinePath(GetDataPath_User(own ? GetModule().GetModuleName() : ZString()), "StyleSettingsV13.cfg");
}

void ZWindowsModule::WriteStyleConfiguration(ZXmlItem& tree)
{
    tree.SetName("StyleConfiguration");
    ZWindows::Get().GetStyle().WriteSettings(tree);
}

void ZWindowsModule::SaveStyleSettings()
{
    ZXmlItem tree;
    WriteStyleConfiguration(tree);
    // While only the shared file exists, the change goes into it, where other programs read it
    // too.
    SaveXmlToFile(tree, FindStyleSettings());
}
