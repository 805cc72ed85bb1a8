/*
 * Drives the file window as a user would, with keys, clicks, menu choices and drops, and checks
 * which path comes out. The fixture makes a scratch tree first; a test then calls Create, sets
 * what it needs, and calls Show. A reply to a question or a rename is set up with WillAnswer or
 * WillEnter before the input that brings it up. Windows made by Create share one name, so a later
 * one starts from what an earlier one remembered, which several tests use and others must undo.
 */
#include "gui/dialogs/file_dialog.h"
#include "gui/controls/button.h"
#include "gui/controls/edit.h"
#include "gui/dialogs/accept_files.h"
#include "gui/dialogs/directory_tree.h"
#include "gui/dialogs/file_list_box.h"
#include "gui/dialogs/testing/dialog_test.h"

namespace {

using Mode = ZFileDialog::Mode;

// The window isn't run modally, so that a test reads from top to bottom.
class FileWindow : public DialogTest {
protected:
    FileWindow()
    {
        // "b<i>.WAV" looks like markup and has its extension in capitals, so escaping and the
        // filter's disregard of case are tested along the way. "outside" lies beside the usual
        // root "r", not below it.
        Make({"r/a.wav", "r/b<i>.WAV", "r/c.txt", "r/sub/d.wav", "r/sub/e.txt", "outside/f.wav"});
        Open();
    }

    ZFileDialog& Create(Mode mode, ZFileFilterList filters = {}, const ZString& root = Path("r"))
    {
        // The new window is built before the assignment destroys the old one. References taken
        // from List or Control belong to the old one and must be fetched again.
        m_dialog = std::make_unique<ZFileDialog>(&Window(), "Test", mode, "File", filters, root);
        return *m_dialog;
    }
    void Show()
    {
        m_dialog->ShowWindow();
        Tick();
    }

    ZFileListBox& List() const { return m_dialog->GetSelector().GetList(); }
    ZControl& Control(const char* name) const { return *m_dialog->FindControl(name); }
    ZString TextOf(const char* edit) const { return static_cast<ZEdit&>(Control(edit)).GetText(); }
    // None while the window is open, and after a cancel.
    std::optional<ZString> Chosen() const
    {
        return m_dialog->GetModalResult() == ZModal_Ok ? std::optional(m_dialog->GetPath()) : std::nullopt;
    }

    void EnterPath(const ZString& path)
    {
        // Return goes to the focused control. AssignText alone leaves the folder as it is, which
        // the test of OK without Enter relies on.
        Control("path").SetFocus();
        static_cast<ZEdit&>(Control("path")).AssignText(path);
        PressKey(ZKey::Return);
    }
    void Drop(const ZControl& target, const ZString& path)
    {
        // The drop itself carries no position, so the mouse has to be over the target first.
        MoveTo(target);
        m_desktop.dropFiles({path.ToUtf8()});
        Tick();
    }

    // One filter with one extension: there is no filter button, rows hide ".wav", and a name to
    // save gets it appended.
    const ZFileFilterList m_wav{"Audio", "wav"};
    std::unique_ptr<ZFileDialog> m_dialog;
};

TEST_F(FileWindow, NoFileIsChosenUntilTheUserPicksOne)
{
    Create(Mode::Open, m_wav);
    Show();
    WillAnswer("You have to select a file.");
    PressKey(ZKey::Return);
    // Nothing is selected, so Delete must end without a question; no answer is set up for one.
    PressKey(ZKey::Delete);
    EXPECT_FALSE(Chosen());

    // The first Down picks row 0, which was current but not selected. If it moved on, the result
    // would be "b<i>.WAV".
    PressKey(ZKey::Down);
    PressKey(ZKey::Return);
    EXPECT_EQ(Chosen(), Path("r/a.wav"));
}

TEST_F(FileWindow, SeveralFilesOrADoubleClick)
{
    Create(Mode::Open).AllowMultipleFiles();
    Show();
    ClickRow(List(), 2);
    KeyDown(ZKey::Control);
    ClickRow(List(), 0);
    KeyUp(ZKey::Control);
    // The paths come in the order of the rows, not of the clicks: row 2 was clicked before row 0.
    EXPECT_EQ(m_dialog->GetSelectedFiles(), (ZStringArray{Path("r/a.wav"), Path("r/c.txt")}));

    // Without Ctrl the double click drops both marks, so that one file is left.
    DoubleClick(List(), GetRowPoint(List(), 1));
    EXPECT_TRUE(Chosen());
    EXPECT_EQ(m_dialog->GetSelectedFiles(), ZStringArray{Path("r/b<i>.WAV")});
}

TEST_F(FileWindow, SavingAsksBeforeItReplacesAFile)
{
    Create(Mode::Save, m_wav);
    Show();
    WillAnswer("You have to select a file.");
    PressKey(ZKey::Return);
    Type(U"new");
    EXPECT_EQ(m_dialog->GetPath(), Path("r/new.wav"));

    ClickRow(List(), 1);
    EXPECT_EQ(TextOf("filename"), "b<i>");
    // Answering no must leave the window open with the name intact, since the next click asks
    // again.
    WillAnswer(Path("r/b<i>.WAV"), false);
    Click(Control("ok"));
    EXPECT_FALSE(Chosen());
    WillAnswer("rewrite");
    Click(Control("ok"));
    // The name field shows only "b<i>", yet the path ends in the existing file's ".WAV" and not in
    // the filter's "wav".
    EXPECT_EQ(Chosen(), Path("r/b<i>.WAV"));
}

TEST_F(FileWindow, NothingIsSavedWithoutAFolder)
{
    // With an empty root the tree shows the whole machine and no folder is selected yet, so a name
    // alone gives no path.
    Create(Mode::Save, m_wav, {});
    Show();
    Type(U"new");
    WillAnswer("choose its folder");
    PressKey(ZKey::Return);
    EXPECT_FALSE(Chosen());
}

TEST_F(FileWindow, AFolderThatIsTypedAsTheNameIsOpened)
{
    Create(Mode::Save, m_wav, {});
    Show();
    Type(U"~/nowhere/");
    WillAnswer("You have to select a file.");
    PressKey(ZKey::Return);
    // The refused text is still in the name field, and has to be marked to be typed over.
    PressKey(ZKey::A, ZModifier::Control);
    Type(U"~/r/");
    PressKey(ZKey::Return);
    EXPECT_FALSE(Chosen());
    EXPECT_EQ(TextOf("path"), Path("r"));
    // Nothing is marked before this, so opening the folder must have taken "~/r/" out of the name
    // field.
    Type(U"new");
    PressKey(ZKey::Return);
    EXPECT_EQ(Chosen(), Path("r/new.wav"));
}

TEST_F(FileWindow, TypedPathsStayBelowAFixedRoot)
{
    Create(Mode::Open);
    Show();
    const struct {
        ZString typed;
        const char* folder;
        bool isIgnored = false;
    } cases[] = {
        {"sub", "r/sub"},
        {Path("outside"), "r/sub", true},
        {"missing", "r/sub", true},
        {"~/r", "r"},
        {"sub/e.txt", "r", true},
        {Path("r/sub/"), "r/sub"},
    };
    // The cases build on each other: a refused path leaves the folder of the case before, as
    // "sub/e.txt" stays in "r" after "~/r".
    for (const auto& [typed, folder, isIgnored] : cases) {
        EnterPath(typed);
        EXPECT_EQ(List().GetFolder(), Path(folder));
        // An accepted path is rewritten relative to the root, so it differs from the typed text,
        // except for "sub", which already has that form. A refused one stays as typed.
        EXPECT_EQ(TextOf("path") == typed, isIgnored || typed == "sub") << typed.ToUtf8();
    }
}

TEST_F(FileWindow, OkFollowsAFolderThatWasTypedWithoutEnter)
{
    Create(Mode::Save, m_wav);
    Show();
    Type(U"new");
    auto& path = static_cast<ZEdit&>(Control("path"));
    path.AssignText("missing");
    WillAnswer("You have to select a file.");
    Click(Control("ok"));
    EXPECT_FALSE(Chosen());
    path.AssignText("sub");
    Click(Control("ok"));
    EXPECT_EQ(Chosen(), Path("r/sub/new.wav"));

    // Unless the user has picked a file since.
    Create(Mode::Open, m_wav);
    Show();
    // The window before remembered "r/sub"; an empty path leads back to the root, where row 0 is
    // "a.wav".
    EnterPath("");
    static_cast<ZEdit&>(Control("path")).AssignText("sub");
    ClickRow(List(), 0);
    Click(Control("ok"));
    EXPECT_EQ(Chosen(), Path("r/a.wav"));
}

TEST_F(FileWindow, ADropChoosesTheDroppedFileOrNone)
{
    Create(Mode::Open, m_wav, {});
    Show();
    // This narrows the tree only. The window itself was made without a fixed root, which is why
    // the last drop may choose a file outside "r".
    m_dialog->GetSelector().SetRootPath(Path("r"));
    ClickRow(List(), 0);
    Drop(List(), Path("r/c.txt"));
    // "c.txt" fails the filter and "sub" is a folder. After neither drop may "a.wav", picked
    // before, come out as the choice.
    Drop(List(), Path("r/sub"));
    EXPECT_FALSE(Chosen());
    EXPECT_EQ(TextOf("path"), "sub");
    Drop(Control("path"), Path("outside/f.wav"));
    EXPECT_EQ(Chosen(), Path("outside/f.wav"));
}

TEST_F(FileWindow, RenamesAndDeletesFiles)
{
    Create(Mode::Open, m_wav);
    Show();
    ClickRow(List(), 0);
    // The blanks are trimmed and the hidden ".wav" is put back, giving "z.wav".
    WillEnter(U" z ");
    Click(*List().FindControl("rename"));
    EXPECT_TRUE(Has("r/z.wav"));
    EXPECT_EQ(List().GetSelectedName(), "z.wav");

    // The renamed file has moved to the end, so row 0 is now "b<i>.WAV".
    ClickRow(List(), 0);
    for (const bool yes : {false, true}) {
        WillAnswer("b<i>", yes);
        PressKey(ZKey::Delete);
        // After no the file must still be there, after yes it must be gone.
        EXPECT_NE(Has("r/b<i>.WAV"), yes);
    }
    EXPECT_EQ(List().GetCount(), 1);
    EXPECT_EQ(List().GetSelectedName(), "");
}

TEST_F(FileWindow, TheNameToSaveStaysWhenTheOldFileIsRenamed)
{
    Create(Mode::Save, m_wav);
    Show();
    ClickRow(List(), 0);
    WillEnter(U"old");
    Click(*List().FindControl("rename"));
    EXPECT_TRUE(Has("r/old.wav"));
    EXPECT_EQ(TextOf("filename"), "a");
    Click(Control("ok"));
    // The rename freed "a.wav", so OK has nothing to replace and asks no question.
    EXPECT_EQ(Chosen(), Path("r/a.wav"));
}

TEST_F(FileWindow, DeletesOneOfSeveralMarkedFiles)
{
    Create(Mode::Open).AllowMultipleFiles();
    Show();
    ClickRow(List(), 0);
    KeyDown(ZKey::Control);
    ClickRow(List(), 2);
    KeyUp(ZKey::Control);
    // The name in question is that of the row clicked last; the other marked file must survive.
    WillAnswer("c.txt");
    PressKey(ZKey::Delete);
    EXPECT_TRUE(Has("r/a.wav") && !Has("r/c.txt"));
}

TEST_F(FileWindow, OddNamesAreVisibleAndChosenAsTheyAre)
{
    const std::pair<ZString, ZString> cases[] = {{"~", "~"}, {"\\", "\\"}, {"a\nb", u"a\ufffdb"},
        {ZString::FromFileName("a\xFF"), u"a\ufffd"}, {u"\u65e5 \u00e9\u0416", u"\ufffd \u00e9\u0416"}};
    for (const auto& [name, shown] : cases) {
        SCOPED_TRACE(name.ToUtf8());
        // Folder and file share the odd name, so the tree and the list both have to cope with it.
        const ZString path = Path("odd/" + name + "/" + name);
        Write(path, "");
        Create(Mode::Open, {}, Path("odd"));
        Show();
        ASSERT_TRUE(m_dialog->GetSelector().ShowFile(path));
        EXPECT_EQ(List().items[0].GetCaption().GetText(), shown);
        Click(Control("ok"));
        EXPECT_EQ(Chosen(), path);

        Create(Mode::Open, {}, Path("odd"));
        Show();
        // The second window gets the name from saved state only, so it must survive that trip
        // unaltered, although the caption shows a replacement mark.
        EXPECT_EQ(m_dialog->GetPath(), path) << "remembered";
    }
}

TEST_F(FileWindow, RemembersFolderFilterAndName)
{
    ZFileFilterList filters = m_wav;
    filters.Add("Text", "txt;rtf");
    const auto reopen = [&](const ZString& folder = {}, const ZString& name = {}) {
        Create(Mode::Open, filters, {});
        if (!folder.IsEmpty())
            m_dialog->SetPath(folder);
        if (!name.IsEmpty())
            m_dialog->SetFileName(name);
        Show();
    };
    reopen();
    // Lets "sub" be entered relative to "r"; the window was opened on the whole machine.
    m_dialog->GetSelector().SetRootPath(Path("r"));
    EnterPath("sub");
    ChooseFromMenu(Control("filter"), 1);
    ClickRow(List(), 0);
    Click(Control("ok"));

    reopen(Path("r"), "c.txt");
    EXPECT_EQ(m_dialog->GetPath(), Path("r/c.txt"));
    // The cancelled window showed "r/c.txt". The next one must return to "r/sub/e.txt", the last
    // choice confirmed with OK.
    Click(Control("cancel"));
    reopen();
    EXPECT_EQ(m_dialog->GetPath(), Path("r/sub/e.txt"));
    // The filter was added as "txt;rtf"; the caption lists its extensions in sorted order.
    EXPECT_EQ(static_cast<ZButton&>(Control("filter")).GetCaption().GetText(), "Text (rtf;txt)");

    ZFile::DeleteFolder(Path("r"));
    reopen();
    EXPECT_EQ(m_dialog->GetSelector().GetTree().GetRootPath(), "");
    EXPECT_EQ(m_dialog->GetPath(), "");
}

TEST_F(FileWindow, StepButtonsStopAtTheEnds)
{
    auto& selector = AddClient<ZFileSelector>("files", Path("r"), m_wav, ZFileSelectorOptions{.stepButtons = true});
    const int& activations = Count(selector.OnFileActivated);
    Tick();
    const std::pair<const char*, const char*> steps[]
        = {{"Next", "a.wav"}, {"Previous", "a.wav"}, {"Next", "b<i>.WAV"}, {"Next", "b<i>.WAV"}};
    for (const auto& [button, name] : steps) {
        Click(*selector.FindControl(button));
        EXPECT_EQ(selector.GetList().GetSelectedName(), name);
    }
    // The steps that stop at an end, the second and the fourth, activate their file again, so all
    // four count.
    EXPECT_EQ(activations, 4);
}

TEST_F(FileWindow, AnyControlCanTakeDroppedFiles)
{
    auto& button = Add<ZControlAcceptFilesT<ZButton>>("Install", "Install");
    ZStringArray dropped;
    button.OnAcceptFiles.AddHandler(this, [&](ZAcceptFilesArgs& args) { dropped = args.files; });
    Tick();
    // The path needn't exist: the handler gets it just as it was dropped.
    Drop(button, "/a");
    EXPECT_EQ(dropped, ZStringArray{"/a"});
}

// The root is fixed and no "/" is typed: whatever is renamed or deleted lies in the scratch folder.
TEST_F(FileWindow, SurvivesRandomInput)
{
    ZFileFilterList filters = m_wav;
    filters.Add("All", "");
    const int32_t dialogs = UseAtRandom(600, [&](RandomUser& user) {
        if (m_dialog && m_dialog->IsVisible()) {
            EXPECT_TRUE(List().GetFolder().StartsWith(Path("r")));
            return;
        }
        // Earlier random input may have renamed or deleted these, so they are made again for each
        // window.
        Make({"r/a.wav", "r/sub/more/d.wav"});
        Create(user.Below(2) ? Mode::Save : Mode::Open, filters);
        Show();
    });
    EXPECT_GT(dialogs, 3);
    EXPECT_TRUE(Has("outside/f.wav"));
}

}
