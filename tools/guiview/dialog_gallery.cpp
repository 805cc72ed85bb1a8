#include "tools/guiview/dialog_gallery.h"
#include "gui/controls/button.h"
#include "gui/controls/statics.h"
#include "gui/core/layout.h"
#include "gui/dialogs/documentation.h"
#include "gui/dialogs/edit_dialog.h"
#include "gui/dialogs/file_dialog.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/progress_dialog.h"
#include "gui/dialogs/select_path.h"
#include "gui/editors/color_button.h"
#include "gui/editors/styles_window.h"
#include <thread>

namespace {

const ZString OddName = u"Größe a<b> & c.txt";

ZString MakeLongText()
{
    ZString text;
    for (int32_t line = 1; line <= 40; ++line)
        text += "Line " + ZString::FromInt(line) + " of a long text about " + OddName + "\n";
    return text;
}

ZString ShowProgress(ZControl& owner)
{
    constexpr int32_t Files = 5, Blocks = 100;
    ZProgressDialog progress(
        &owner, "Copying...", {.maximum = Files, .withCancel = true, .lineCount = 2, .title = "Progress"});
    progress.throwsWhenCancelled = false;
    progress.Show();
    for (int32_t file = 0; file < Files && !progress.IsCancelled(); ++file) {
        progress.SetProgress(file);
        progress.SetRange(OddName, 0, Blocks, 0, 1);
        for (int32_t block = 0; block < Blocks && !progress.IsCancelled(); ++block) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            progress.AddProgress(1, 1);
        }
    }
    return progress.IsCancelled() ? "cancelled" : "done";
}

ZString ChooseFile(ZControl& owner, ZFileDialog::Mode mode)
{
    ZFileDialog dialog(&owner, "GalleryFile", mode, "Select a file", {"Texts", "txt"});
    return dialog.ShowModal() == ZModal_Ok ? dialog.GetPath() : "cancelled";
}

class ZDialogGallery : public ZControl {
public:
    ZDialogGallery();

private:
    // What the function gives, if anything, is shown as the answer.
    template <class Show> void Add(const char* text, Show show)
    {
        auto& button = GetLastLayout()->Add<ZButton>(text, text);
        button.SetHelpText("<name>" + ZString(text) + "</name> button opens an example of this dialog.");
        button.OnClick.AddHandler(this, [=, this] {
            if constexpr (std::is_void_v<decltype(show())>)
                show();
            else
                m_answer->SetCaption(ZCaption("Answer: " + ZVariant(show()).ToText()));
        });
    }

    ZStatic* m_answer;
    ZString m_text = OddName, m_info;
    std::unique_ptr<ZControl> m_styles;
};

ZDialogGallery::ZDialogGallery()
    : ZControl(nullptr, "Dialogs")
{
    MakeTopLevelWindow(nullptr, "Dialogs");
    m_answer = &AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZStatic>("Answer", "Answer:", true);
    m_answer->measuresCaption.x = false;
    AddLayout<ZGridLayout>(3);

    const ZString question = "Delete \"" + OddName + "\"?";
    const auto edited = [this](bool isConfirmed) { return isConfirmed ? m_text : "cancelled"; };
    Add("Error", [this] { ShowErrorMessage(this, "File \"/" + OddName + "\" could not be opened."); });
    Add("Information", [this] { ShowInformationMessage(this, "All is installed."); });
    Add("Yes or no", [=, this] { return AskYesNo(this, question); });
    Add("Yes, no or cancel", [=, this] { return int32_t(AskYesNoCancel(this, question)); });
    Add("Yes, no or ignore", [=, this] { return int32_t(AskYesNoIgnore(this, question)); });
    Add("Three answers", [=, this] {
        return AskQuestion(this, question, {"Keep", "Delete", "Rename"}, 0).value_or(-1);
    });
    Add("Line", [=, this] { return edited(EditText(this, "Name", m_text)); });
    Add("Password", [=, this] { return edited(EditText(this, "Password", m_text, {.isPassword = true})); });
    Add("Lines", [=, this] { return edited(EditMultiLineText(this, "Notes", m_text)); });
    Add("Line with text", [=, this] { return edited(EditTextWithInfo(this, "Name", m_text, "Information", m_info)); });
    Add("Report", [this] { ShowReadOnlyText(this, "Report", MakeLongText()); });
    Add("Text viewer", [this] { return ShowTextViewer(this, {MakeLongText(), ZText_Wrapped}, "Licence", true); });
    Add("Open file", [this] { return ChooseFile(*this, ZFileDialog::Mode::Open); });
    Add("Save file", [this] { return ChooseFile(*this, ZFileDialog::Mode::Save); });
    Add("Folder", [this] {
        ZSelectPathDialog dialog(this, "GalleryFolder", "Select a folder");
        return dialog.ShowModal() == ZModal_Ok ? dialog.GetPath() : "cancelled";
    });
    Add("Progress", [this] { return ShowProgress(*this); });
    Add("Help", [this] { ShowHelp(true); });
    Add("Documentation", [this] { GenerateDocumentation(*this); });
    Add("Styles", [this] {
        if (m_styles)
            m_styles->CloseWindow();
        m_styles = std::make_unique<ZStylesWindow>(this);
        m_styles->Open();
    });
    GetLastLayout()->Add<ZColorSelectButton>("Color", ZColor::Rgb(0x56, 0xD0, 0xA8));
}

}

std::unique_ptr<ZControl> BuildDialogGallery()
{
    return std::make_unique<ZDialogGallery>();
}
