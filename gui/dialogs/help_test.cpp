/*
 * Follows help texts from the controls to where they end up: the composed markup, the viewer
 * behind F1 and the help button, the HTML page with its pictures, the PDF, and the window
 * screenshots. The Help fixture installs the dialog services, names the window and offers helpers
 * that read what was written to the data folders. Programs outside are replaced by small shell
 * scripts, found through PATH, that leave their arguments in files. Where a call opens a modal
 * window or a message, WhenModal or WillAnswer must come before it, since the call doesn't return
 * until somebody has answered.
 */
#include "foundation/text/exception.h"
#include "gui/controls/button.h"
#include "gui/controls/control_help.h"
#include "gui/controls/scroller_container.h"
#include "gui/core/caption_button.h"
#include "gui/core/global_settings.h"
#include "gui/core/services.h"
#include "gui/dialogs/dialog_services.h"
#include "gui/dialogs/documentation.h"
#include "gui/dialogs/documentation_writer.h"
#include "gui/dialogs/help_text.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/screenshot.h"
#include "gui/dialogs/testing/dialog_test.h"
#include "runtime/module.h"
#include <filesystem>

namespace {

TEST(HelpText, BecomesHtml)
{
    // Tags match without case but only in their bare form: "<name >" with a blank, the unknown
    // "<b>" and a lone "&" pass through unchanged. "</p>" just vanishes.
    const std::pair<const char*, const char*> cases[] = {
        {"", ""},
        {"<NAME>x</Name>", "<span class=\"name\">x</span>"},
        {"<p>a</p><p>b</p>", "<br />a<br />b"},
        {"<l1>a</l1><l3>b</l3>", "<h3>a</h3><h2>b</h2>"},
        {"<name ><b>&", "<name ><b>&"},
    };
    for (const auto& [markup, html] : cases)
        EXPECT_EQ(HelpMarkupToHtml(markup), html);
}

TEST(HelpText, LosesItsIcons)
{
    // An icon before a capital letter is dropped, since the sentence begins there anyway;
    // otherwise "This" takes its place. With two icons in a row the first is followed by "<" and
    // becomes "This", then the second is followed by "U" and disappears, which gives "This Undo".
    // An icon tag that is never closed stays.
    const std::pair<const char*, const char*> cases[] = {
        {"<img icon=save> Saves.", " Saves."},
        {"<IMG icon=save> saves.", "This saves."},
        {"Press <img icon=x>", "Press This"},
        {"<img icon=a><img icon=b> Undo", "This Undo"},
        {"a <img icon=open", "a <img icon=open"},
    };
    for (const auto& [markup, expected] : cases) {
        ZString text = markup;
        RemoveHelpIcons(text);
        EXPECT_EQ(text, expected);
    }
}

// A control that explains its kind as well as itself, which brings up the "General control usage"
// part of the help and "Used controls" on a page.
class Dial : public ZButton {
public:
    using ZButton::ZButton;
    void WriteHelpInfo(ZXmlItem& item) const override
    {
        // The base class contributes the help text of this one button; without it, "Both" below
        // would show only the usage.
        ZButton::WriteHelpInfo(item);
        WriteControlHelp(item, "Dial", "Turns.", {"<control>Drag</control> it."});
    }
};

class Help : public DialogTest {
protected:
    Help()
    {
        InstallDialogServices();
        Window().name = "Corvinta Main";
    }
    ~Help() override
    {
        // Services, settings and PATH belong to the whole process, so they are put back for the
        // tests that run after this one.
        ZGuiServices::Get() = {};
        ZGlobalSettings::Get().doc = 0;
        setenv("PATH", m_searchPath.c_str(), true);
    }

    template <class Control = ZButton> Control& AddWithHelp(const ZString& name, const ZString& help)
    {
        auto& control = Add<Control>(name, name);
        control.SetHelpText(help);
        return control;
    }
    static ZString WithoutTagSets(const ZString& markup)
    {
        // Cuts off the fixed tag definitions that stand before each composed text; 9 is the length
        // of "</tagset>".
        return markup.Mid(markup.ReverseFindNoCase(u"</tagset>") + 9);
    }
    static ZString Read(const ZString& path) { return ZFileStream(path).ReadAllText(); }
    static ZString Manual(const ZString& name)
    {
        return ZFile::CombinePath(GetDataPath_Global("Documentations"), name);
    }
    static ZStringArray Pictures()
    {
        return ZFile::GetFileList(Manual("HTML/Main/images"), Manual("HTML/Main/images"), {});
    }

    // The only programs that can be found from now on.
    void InstallPrograms(const std::string& converter)
    {
        for (const auto& [name, script] :
            {std::pair("wkhtmltopdf", converter), {"xdg-open", "echo \"$1\" >~/opened"}}) {
            Write(Path("bin/") + name, "#!/bin/sh\n" + script);
            std::filesystem::permissions((Path("bin/") + name).ToUtf8(), std::filesystem::perms::owner_all);
        }
        // PATH now holds this one folder, and the scripts inherit it. They can therefore use only
        // what the shell has built in, such as echo and test, but not cat or cp.
        setenv("PATH", Path("bin").ToUtf8().c_str(), true);
    }
    bool WasOpened(const ZString& path)
    {
        // The opener runs as a process of its own, so its file may come late or be half written.
        // echo also adds a line end, hence the comparison of the beginning only.
        return WaitUntil([&] { return Has("opened") && Read(Path("opened")).StartsWith(path); });
    }

    // Read while the fixture is constructed, before a test can call InstallPrograms.
    const std::string m_searchPath = getenv("PATH");
};

TEST_F(Help, IsComposedOfMeaningPartsAndUsage)
{
    const ZString usage = "<center invert=1 singleline=1><l2>General control usage</l2></center><tr><td><left>Turns."
                          "<li><control>Drag</control> it.</li></td></tr>";
    // Without any help the result is really empty, with no tag sets in front of it.
    EXPECT_EQ(ComposeControlHelp(AddWithHelp("None", "")), "");
    EXPECT_EQ(WithoutTagSets(ComposeControlHelp(AddWithHelp("Plain", "A"))), "<p><s/>A");
    EXPECT_EQ(WithoutTagSets(ComposeControlHelp(AddWithHelp<Dial>("Usage", ""))), usage);
    EXPECT_EQ(WithoutTagSets(ComposeControlHelp(AddWithHelp<Dial>("Both", "B"))),
        "<center invert=1 singleline=1><l2>Control meaning</l2></center><left><p><s/>B<p/>" + usage);

    AddWithHelp("Hidden", "H").SetVisible(false);
    AddWithHelp("Unlisted", "U").listedInParentHelp = false;
    auto& group = Add<ZPanel>("Group", false);
    (new ZButton(&group, "Inner"))->SetHelpText("C");
    Window().AddCaptionButton(std::make_unique<ZCaptionButton>("Bar", "Bar")).helpText = "T";
    // Caption buttons come first, then the children in their order. Only help texts count here,
    // not the usage, so "None" and "Usage" add nothing, while the panel is represented by the
    // button inside it.
    EXPECT_EQ(CollectSubControlHelp(Window()), "<p><s/><left>T<p><s/><left>A<p><s/><left>B<p><s/><left>C");
    // The panel takes its help from the window, so both give the same text.
    EXPECT_EQ(ComposeControlHelp(group), ComposeControlHelp(Window()));
}

TEST_F(Help, F1IsSilentWithoutHelpButTheButtonAnswers)
{
    auto& button = AddWithHelp("Plain", "");
    Open();
    MoveTo(button);
    PressKey(ZKey::F1);
    EXPECT_EQ(TopWindow(), &Window());

    // OnHelpButton opens the viewer even though there is nothing to show. F1 inside the viewer
    // must not open a second one on top of it.
    WhenModal([&](ZControl& viewer) {
        EXPECT_EQ(viewer.GetCaptionText(), "Help");
        MoveTo(*viewer.FindControl("Generate"));
        PressKey(ZKey::F1);
        EXPECT_EQ(TopWindow(), &viewer);
        PressKey(ZKey::Escape);
    });
    Window().OnHelpButton();
}

TEST_F(Help, TheBrowserGetsThePageOfTheControlThatHasTheHelp)
{
    // This converter does nothing and leaves no PDF, so the page itself is opened.
    InstallPrograms("");
    Window().SetHelpText("All about it.");
    auto& button = AddWithHelp("Plain", "");
    button.useParentHelp = true;
    Open();
    MoveTo(button);
    WhenModal([&](ZControl& viewer) { Click(*viewer.FindControl("Generate")); });
    PressKey(ZKey::F1);
    // The button has no help and refers to its parent, so the page is the window's. Its folder is
    // "Main", the window's name without the maker's.
    EXPECT_TRUE(WasOpened(Manual("HTML/Main/index.htm")));
    EXPECT_GE(Read(Manual("HTML/Main/index.htm")).Find(u"All about it."), 0);
}

TEST_F(Help, APageHasABlockAndAPictureForEachControlWithHelp)
{
    auto& gain = AddWithHelp<Dial>("In/Out", u"<name>Größe</name> \U0001F3B5");
    AddWithHelp<Dial>("In/Out", "<name><img icon=load> Open</name> opens.");
    AddWithHelp("Bare", "<name>Bare</name>");
    Open({400, 300});

    // The page is written twice to show that a second run replaces the first: the names still
    // begin at "InOut" and the number of pictures doesn't grow.
    WriteDocumentationPage(Window());
    const ZString page = Read(WriteDocumentationPage(Window()));
    // The slash is dropped from the picture's name, and the second control of the same name gets a
    // 0 appended. Letters beyond ASCII become numeric entities; U+1F3B5 must be the single number
    // 127925, not one for each half of its surrogate pair.
    for (const ZString piece :
        {"<title>Main documentation</title>", "<div class=\"container1\">\n<h1>Corvinta Main</h1>",
            "<h6><img src=\"images/Corvinta Main_InOut.png\" width=\"300\" />\nGr&#246;&#223;e</h6>", "&#127925;",
            "<h6><img src=\"images/Corvinta Main_InOut0.png\" width=\"300\" /> Open</h6>", "<h2>Used controls</h2>",
            "<li><span class=\"control\">Drag</span> it.</li>"})
        EXPECT_GE(page.Find(piece), 0) << piece.ToUtf8();
    // A help text that consists of a name alone says nothing, so the control gets no block.
    EXPECT_LT(page.Find(u"Bare"), 0);
    EXPECT_EQ(Pictures().size(), 4u);

    ZBitmap picture;
    picture.LoadPngFile(Manual("HTML/Main/images/CONTROLS_Corvinta Main_InOut.png"));
    const ZBitmap shown = Picture(gain);
    // The heights must agree before the pixels are compared, because std::equal reads as many
    // pixels from the picture as the control has.
    ASSERT_EQ(picture.GetHeight(), shown.GetHeight());
    EXPECT_TRUE(std::equal(shown.GetRow(0), shown.GetRow(shown.GetHeight()), picture.GetRow(0)));
}

TEST_F(Help, NamesFromOutsideNeitherBreakThePageNorGetIntoIt)
{
    // A picture's name has 56 characters of each control's: here more bytes than a file name, and half a character.
    const ZString wide(std::u16string(55, u'音') + u"\U0001F3B5");
    // Each of the 55 letters takes three bytes in UTF-8, so the names of the panel and its button
    // alone come to 2 * 55 * 3 = 330 bytes, while common file systems allow 255 for a file name.
    auto& group = Add<ZPanel>(wide, false);
    group.AddLayout<ZSideLayout>(ZSide::Top).Add<ZButton>(wide).SetHelpText("Long.");
    AddWithHelp(wide, "Cut.");
    AddWithHelp("\"><script>\n#", "Hostile.");
    Open();

    const ZString page = Read(WriteDocumentationPage(Window()));
    EXPECT_EQ(Pictures().size(), 4u);
    // In the link, quotes, angle brackets and "#" are percent-encoded; the line break is left out
    // of the name altogether.
    EXPECT_GE(page.Find(u"src=\"images/Corvinta Main_%22%3E%3Cscript%3E%23.png\""), 0);
    EXPECT_LT(page.Find(u"<script"), 0);
}

TEST_F(Help, AControlThatIsScrolledAwayHasItsOwnPicture)
{
    auto& scroller = AddClient<ZScrollerContainer>("Scroller");
    auto& column = scroller.GetContent().AddLayout<ZLineLayout>(ZAxis::Vertical);
    // Pushes the box 1000 pixels down, out of the visible part.
    column.Add<ZPanel>("Tall").minimalClientSize.height = 1000;
    auto& box = column.Add<ZColorBox>("Box");
    box.fixedColor = ZColor::Rgb(1, 2, 3);
    box.minimalClientSize.height = 20;
    box.SetHelpText("Far below.");
    Open();

    WriteDocumentationPage(Window());
    ZBitmap picture;
    picture.LoadPngFile(Manual("HTML/Main/images/Corvinta Main_Scroller_ScrollerContainer_Box.png"));
    EXPECT_EQ(picture.GetPixel(10, 10), box.fixedColor);
    // The scroll position afterwards is the one the user had.
    EXPECT_EQ(scroller.GetScrollBar(ZAxis::Vertical).GetPosition(), 0);
}

TEST_F(Help, InADialogOnlyAControlWithoutHelpHasItsKindOnThePage)
{
    Open();
    ZControl dialog(nullptr, "Dialog");
    dialog.MakeTopLevelWindow(&Window(), "Options");
    auto& dial = dialog.AddLayout<ZSideLayout>(ZSide::Top).Add<Dial>("Dial");
    dialog.Open();
    // Asked for the dial itself, the page explains its kind. The page of the whole dialog leaves
    // that out, though the dial is in it.
    EXPECT_GE(Read(WriteDocumentationPage(dial)).Find(u"Turns."), 0);
    EXPECT_LT(Read(WriteDocumentationPage(dialog)).Find(u"Used controls"), 0);
}

TEST_F(Help, APageNeedsAWindowOnTheScreenAndStaysInItsFolder)
{
    EXPECT_THROW(WriteDocumentationPage(Window()), ZException);
    // Writing a page turns modal windows away for a while; that must end even when an exception
    // cuts it short.
    EXPECT_FALSE(ZWindows::Get().refusesModalWindows);
    Open();
    // The window's name becomes part of the path, and this one would lead out of the documentation
    // folder.
    Window().name = "../x";
    EXPECT_THROW(WriteDocumentationPage(Window()), ZException);
}

TEST_F(Help, CaptionButtonsBringTheirWindowsOntoThePageOnceAndAreNotClicked)
{
    Window().SetCaptionType(ZCaptionType::Normal);
    auto* doomed = &AddWithHelp("Doomed", "Gone by then.");
    int calls = 0;
    const int& clicks = Count(Window().AddCaptionButton(std::make_unique<ZCaptionButton>("Plain", "Plain")).OnClick);
    for (const char* help : {"<name>More</name> opens.", "", "Without a name."}) {
        auto& button = Window().AddCaptionButton(std::make_unique<ZCaptionButton>("More", "More"));
        button.helpText = help;
        button.OnDocument.AddHandler(static_cast<ZEventTarget*>(this), [&](ZDocumentArgs& args) {
            ++calls;
            // The first handler deletes a control of the window while the page is being written,
            // so the writer must not hold on to controls across a handler. The exchange leaves
            // null behind, which makes the second call harmless.
            delete std::exchange(doomed, nullptr);
            // A question comes back as false at once instead of waiting.
            EXPECT_FALSE(AskYesNo(&Window(), "Nobody would answer.", true));
            ZControl dialog(nullptr, "Dialog");
            dialog.MakeTopLevelWindow(&Window(), "Options");
            dialog.SetHelpText("Inside.");
            args.writer->OpenSubWindow(dialog);
            EXPECT_FALSE(dialog.IsNativeWindowVisible());
        });
    }
    Open();
    WriteDocumentationPage(Window());
    // With the doc setting at 0, OnDocument isn't raised.
    EXPECT_EQ(calls, 0);

    ZGlobalSettings::Get().doc = 2;
    const ZString page = Read(WriteDocumentationPage(Window()));
    // Two calls for three buttons: the one with the empty help is passed over. No button is
    // clicked on the way.
    EXPECT_EQ(std::pair(calls, clicks), std::pair(2, 0));
    EXPECT_GE(page.Find(u"<div class=\"subwindow\">\n\n<h2>Options</h2>"), 0);
    // First and last occurrence are the same, so the dialog that two buttons open is on the page
    // once.
    EXPECT_EQ(page.Find(u"Inside."), page.ReverseFindNoCase(u"Inside."));
    EXPECT_GE(page.Find(u"src=\"images/Corvinta Main_More.png\" />"), 0);
    EXPECT_LT(page.Find(u"Used controls"), 0);
}

TEST_F(Help, TheConverterGetsTheArgumentsOfItsVersion)
{
    Open();
    for (const auto& [version, arguments] : {std::pair("0.12.5", "--zoom 2 index.htm"),
             {"0.12.6 (with patches)", "--enable-local-file-access --zoom 2 index.htm"}}) {
        // The script answers --version with the given text. Otherwise the empty loop leaves the
        // last argument in "pdf", and the arguments are written there, but only if index.htm lies
        // in the working directory; the converter must thus be started in the page's folder.
        InstallPrograms(std::string("[ $1 = --version ] && echo 'wkhtmltopdf ") + version
            + "' && exit\nfor pdf; do :; done; [ -f index.htm ] && echo \"$@\" >\"$pdf\"");
        GenerateDocumentation(Window());
        EXPECT_TRUE(Read(Manual("Main.pdf")).StartsWith(arguments + (" " + Manual("Main.pdf"))));
        EXPECT_TRUE(WasOpened(Manual("Main.pdf")));
    }

    // When the converter fails, the PDF of the run before must be gone too, so that nobody takes
    // it for the new one.
    InstallPrograms("exit 1");
    WillAnswer("Main.pdf");
    GenerateDocumentation(Window());
    EXPECT_FALSE(ZFile::Exists(Manual("Main.pdf")));

    // The page is there without the converter, too.
    ZFile::Delete(Path("bin/wkhtmltopdf"));
    WillAnswer(Manual("HTML/Main/index.htm"));
    GenerateDocumentation(Window());
}

TEST_F(Help, AScreenshotTakesTheFirstFreeNumber)
{
    ZModule::GetModule().SetModuleName("Corvinta Riduzi");
    const ZString folder = GetDataPath_File_User("SCREENSHOTS") + "/Riduzi";
    Open({123, 45});
    // 01 is occupied, so the two screenshots become 00 and 02, and the old file keeps its place.
    Write(folder + "/Riduzi01.png", "old");
    SaveWindowScreenshot(Window());
    SaveWindowScreenshot(Window());
    EXPECT_EQ(ZFile::GetFileList(folder, folder, {}), (ZStringArray{"Riduzi00.png", "Riduzi01.png", "Riduzi02.png"}));
    ZBitmap picture;
    picture.LoadPngFile(folder + "/Riduzi02.png");
    EXPECT_EQ(picture.GetWidth(), 123);

    ZFile::DeleteFolder(folder);
    // A file now stands where the folder should be, so saving fails and the user gets a message.
    Write(folder, "in the way");
    WillAnswer("Riduzi");
    SaveWindowScreenshot(Window());
}

}
