/*
 * Builds a window whose buttons open the toolkit's dialogs as examples, to be tried by hand. Add
 * ties a button to a function, and whatever that function returns appears as text in the answer
 * line at the bottom. The field at the top edits m_text, which the dialogs speak of and some of
 * them change in place. The functions run at the click and not while the window is built, so they
 * see the text as it is then.
 */
#include "tools/guiview/dialog_gallery.h"
#include "gui/controls/button.h"
#include "gui/controls/edit.h"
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

ZString MakeLongText(const ZString& subject)
{
    ZString text;
    for (int32_t line = 1; line <= 40; ++line)
        text += "Line " + ZString::FromInt(line) + " of a long text about " + subject + "\n";
    return text;
}

// Pretends to copy 5 files of 100 blocks at 20 ms each, so it takes at least 10 seconds unless it
// is cancelled.
ZString ShowProgress(ZControl& owner, const ZString& subject)
{
    constexpr int32_t Files = 5, Blocks = 100;
    ZProgressDialog progress(
        &owner, "Copying...", {.maximum = Files, .withCancel = true, .lineCount = 2, .title = "Progress"});
    // Cancelling raises no exception here, so both loops have to ask for it themselves; the inner
    // one does so before each block.
    progress.throwsWhenCancelled = false;
    progress.Show();
    for (int32_t file = 0; file < Files && !progress.IsCancelled(); ++file) {
        progress.customStatistics = "File " + ZString::FromInt(file + 1) + " of " + ZString::FromInt(Files);
        // The number of files that are done, so it is 0 during the first and 4 during the last.
        progress.SetProgress(file);
        progress.SetRange(subject, 0, Blocks, 0, 1);
        for (int32_t block = 0; block < Blocks && !progress.IsCancelled(); ++block) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            progress.AddProgress(1, 1);
        }
    }
    return progress.IsCancelled() ? "cancelled" : "done";
}

// Gives the chosen path, or the word "cancelled" for any end of the dialog other than Ok.
ZString ChooseFile(ZControl& owner, ZFileDialog::Mode mode)
{
    ZFileFilterList filters("Texts", "txt");
    filters.Add("All files", "");
    ZFileDialog dialog(&owner, "GalleryFile", mode, "Select a file", filters);
    return dialog.ShowModal() == ZModal_Ok ? dialog.GetPath() : "cancelled";
}

class ZDialogGallery : public ZControl {
public:
    ZDialogGallery();

private:
    // What the function gives, if anything, is shown as the answer.
    template <class Show> void Add(const char* text, Show show)
    {
        // The button goes into the layout that was added last. The constructor therefore adds the
        // grid after all other layouts and before the first button.
        auto& button = GetLastLayout()->Add<ZButton>(text, text);
        button.SetHelpText("<name>" + ZString(text) + "</name> button opens an example of this dialog.");
        // The handler keeps its own copy of the function, since it runs long after the constructor
        // has ended. A function may refer only to what lives as long as the window.
        button.OnClick.AddHandler(this, [=, this] {
            if constexpr (std::is_void_v<decltype(show())>)
                show();
            else
                m_answer->SetCaption(ZCaption("Answer: " + ZVariant(show()).ToText()));
        });
    }

    ZStatic* m_answer;
    // What the dialogs speak of and edit.
    ZString m_text = u"Größe a<b> & c.txt";
    // The second text of "Line with text". As a member it keeps what was entered until the dialog
    // is opened again.
    ZString m_info;
    // The styles window is opened without waiting for its end, so something has to own it after
    // the click has been handled.
    std::unique_ptr<ZControl> m_styles;
};

ZDialogGallery::ZDialogGallery()
    : ZControl(nullptr, "Dialogs")
{
    MakeTopLevelWindow(nullptr, "Dialogs");
    m_answer = &AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZStatic>("Answer", "Answer:", true);
    m_answer->measuresCaption.x = false;
    // The field works on m_text itself through the pointer, so the two share one text.
    auto& subject = AddLayout<ZSideLayout>(ZSide::Top).Add<ZEdit>("Subject", &m_text);
    subject.enableSaveState = false;
    subject.SetHelpText("<name>Subject</name> is the name that the dialogs speak of. Try a long one, or none.");
    AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZPathSelector>("Plugins", ZString("~/.vst3/Corvinta"));
    AddLayout<ZGridLayout>(3);

    const auto question = [this] { return "Delete \"" + m_text + "\"?"; };
    // The edit dialogs write into m_text behind the field's back, so the field has to be refreshed
    // before the answer is given.
    const auto edited = [this, &subject](bool isConfirmed) {
        subject.Refresh();
        return isConfirmed ? m_text : "cancelled";
    };
    Add("Error", [this] { ShowErrorMessage(this, "File \"" + m_text + "\" could not be opened."); });
    Add("Information", [this] { ShowInformationMessage(this, m_text); });
    Add("Yes or no", [=, this] { return AskYesNo(this, question()); });
    // The answer is shown as its bare number, as is the one of the next button.
    Add("Yes, no or cancel", [=, this] { return int32_t(AskYesNoCancel(this, question())); });
    Add("Yes, no or ignore", [=, this] { return int32_t(AskYesNoIgnore(this, question())); });
    // -1 stands for a dialog that was left without one of the three answers.
    Add("Three answers",
        [=, this] { return AskQuestion(this, question(), {"Keep", "Delete", "Rename"}, 0).value_or(-1); });
    Add("Line", [=, this] { return edited(EditText(this, "Name", m_text)); });
    Add("Password", [=, this] { return edited(EditText(this, "Password", m_text, {.isPassword = true})); });
    Add("Lines", [=, this] { return edited(EditMultiLineText(this, "Notes", m_text)); });
    Add("Line with text", [=, this] { return edited(EditTextWithInfo(this, "Name", m_text, "Information", m_info)); });
    Add("Report", [this] { ShowReadOnlyText(this, "Report", MakeLongText(m_text)); });
    Add("Text viewer", [this] {
        return ShowTextViewer(this, {MakeLongText(m_text), ZText_Wrapped}, "Licence", true, {"Accept", ZStdIcon::Ok},
            {"Decline", ZStdIcon::Cancel});
    });
    Add("Open file", [this] { return ChooseFile(*this, ZFileDialog::Mode::Open); });
    Add("Save file", [this] { return ChooseFile(*this, ZFileDialog::Mode::Save); });
    Add("Folder", [this] {
        ZSelectPathDialog dialog(this, "GalleryFolder", "Select a folder");
        return dialog.ShowModal() == ZModal_Ok ? dialog.GetPath() : "cancelled";
    });
    Add("Progress", [this] { return ShowProgress(*this, m_text); });
    Add("Help", [this] { ShowHelp(true); });
    Add("Documentation", [this] { GenerateDocumentation(*this); });
    Add("Styles", [this] {
        if (m_styles)
            m_styles->CloseWindow();
        // The assignment creates the new window before it destroys the former one. That is why the
        // former one is closed first.
        m_styles = std::make_unique<ZStylesWindow>(this);
        m_styles->Open();
    });
    // This button brings its own dialog, so it needs no function and gives no answer.
    GetLastLayout()->Add<ZColorSelectButton>("Color", ZColor::Rgb(0x56, 0xD0, 0xA8));
}

}

std::unique_ptr<ZControl> BuildDialogGallery()
{
    return std::make_unique<ZDialogGallery>();
}
