/*
 * Turns the command line into a window, which is either shown until it is closed or saved as a
 * picture. The options are read first, so wrong ones print the usage and end with code 2 before
 * the GUI starts. Then the GUI is set up, the window is built from a description or one of the two
 * built-in galleries, and the number of files decides between showing and saving. Errors in the
 * description are thrown again with its path in the message.
 */
#include "data/file/file_stream.h"
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "gui/core/global_settings.h"
#include "gui/core/services.h"
#include "gui/core/windows.h"
#include "gui/describe/description.h"
#include "gui/editors/gui_module.h"
#include "gui/style/textured_styles.h"
#include "platform/end_request.h"
#include "platform/main_thread.h"
#include "tools/guiview/dialog_gallery.h"
#include "tools/guiview/generator_gallery.h"
#include <cstdio>

namespace {

constexpr const char* Usage = "guiview FILE.xml|--dialogs|--generator [OUT.png] [--scale F] [--invert] [--software]\n"
                              "\n"
                              "Shows the window that a description makes, or saves its picture. Both need a display;\n"
                              "where there is none, \"xvfb-run guiview ...\" makes one for the picture.\n"
                              "  --dialogs    a window with a button for each dialog instead\n"
                              "  --generator  the signal generator's waves and bars in their other forms\n"
                              "  --scale F    from 0.4 to 4 times its size\n"
                              "  --invert     in the light colours\n"
                              "  --software   without OpenGL\n";

// These stand in the place of the description.
constexpr const char *Dialogs = "--dialogs", *Generator = "--generator";

// The first file is what to show, or one of the two words that stand for a gallery; the second, if
// there is one, is the picture to write.
struct Options {
    ZStringArray files;
    double scale = 1;
    bool invert = false;
    bool software = false;
};

std::optional<Options> ReadOptions(const ZStringArray& arguments)
{
    Options options;
    for (size_t i = 0; i < arguments.size(); ++i) {
        // Without a value after it, --scale falls through to the test for unknown options, and the
        // usage is printed.
        if (arguments[i] == "--scale" && i + 1 < arguments.size())
            options.scale = ZVariant(arguments[++i]).ToDouble();
        else if (arguments[i] == "--invert")
            options.invert = true;
        else if (arguments[i] == "--software")
            options.software = true;
        else if (arguments[i] == Dialogs || arguments[i] == Generator)
            options.files.insert(options.files.begin(), arguments[i]);
        else if (arguments[i].StartsWith(u"--"))
            return {};
        else
            options.files.push_back(arguments[i]);
    }
    // Both bounds are written as conditions to be met, so a scale that isn't a number fails them
    // too.
    const bool isSound
        = (options.files.size() == 1 || options.files.size() == 2) && options.scale >= 0.4 && options.scale <= 4;
    return isSound ? std::optional(options) : std::nullopt;
}

std::unique_ptr<ZControl> BuildWindowOf(const ZString& path)
{
    if (path == Dialogs)
        return BuildDialogGallery();
    if (path == Generator)
        return BuildGeneratorGallery();
    // Opened outside the try block, so a file that can't be opened isn't reported as damaged.
    ZFileStream file(path);
    // Covers the building as well as the reading, because a well-formed tree can still ask for
    // something impossible, such as an unknown target in a layout.
    try {
        ZXmlItem description;
        description.LoadChecked(file);
        return BuildWindow(nullptr, description);
    } catch (const ZException& exception) {
        throw ZException("The description \"" + path + "\" is damaged: " + exception.GetMessage());
    }
}

class ZGuiView : public ZGuiModule {
public:
    int32_t Run() override;

private:
    void StartGui(const Options& options);
};

void ZGuiView::StartGui(const Options& options)
{
    // The colours are handed over with the start of the GUI, while scale and software drawing are
    // set once it exists. Each of them has to be in place before the window is built.
    ZXmlItem settings;
    settings.SetAttribute("Invert", int32_t(options.invert));
    InitializeGui(&settings);
    ZWindows::Get().GetStyle().SetUserScale(options.scale);
    if (options.software)
        ZGlobalSettings::Get().gpu = 0;
}

int32_t ZGuiView::Run()
{
    const std::optional<Options> options = ReadOptions(GetArguments());
    if (!options) {
        std::fputs(Usage, stderr);
        return 2;
    }
    StartGui(*options);
    // Nobody closes a box while a picture is taken.
    if (options->files.size() == 2)
        ZGuiServices::Get().showError = nullptr;
    const auto window = BuildWindowOf(options->files[0]);
    // Building a window doesn't fail without a display, it merely leaves it without a native
    // window, so this is checked before anything is shown or photographed.
    if (!window->HasNativeWindow())
        throw ZException("There is no display for the window. For a picture, xvfb-run makes one.");
    if (options->files.size() == 1) {
        // The end of the session, or of the terminal, must not lose what the window's state saves.
        platform::OnEndRequested([] { platform::main_thread::post([] { ZWindows::Get().CancelAll(); }); });
        // Returns when the window is closed or CancelAll ends it. The request to end posts that
        // call to the main thread, where this loop can carry it out.
        window->ShowModal();
        return 0;
    }
    // Taking a picture must not overwrite the state that the user's last real session left.
    window->windowFlags.autoSaveState = false;
    // Unlike ShowModal, this returns at once, so the picture can be taken while the window is
    // open.
    window->Open();
    window->GetScreenShot().SavePngFile(options->files[1]);
    return 0;
}

}

int main(int argumentCount, char** arguments)
{
    // The lambda captures nothing and just creates the module; RunProgram decides when to call it.
    return RunProgram(argumentCount, arguments, []() -> ZModule* { return new ZGuiView; });
}
