/*
 * Drives the preset buttons, the browser, its dialogs and the online exchange as a user would, and
 * checks the outcome in the real file and the owner's value. A small owner whose settings are a
 * single text makes visible which preset was loaded or saved. Trees are compared in a short
 * notation: "A=1" is a preset with its value, "F(D=4)" a folder, and a star marks a favourite.
 * Dialogs block the click that opens them, so their answers are queued before it, in the order in
 * which the dialogs will appear.
 */
#include "gui/presets/preset_manager.h"
#include "data/file/file_stream.h"
#include "gui/controls/edit.h"
#include "gui/controls/tree_control.h"
#include "gui/core/caption_button.h"
#include "gui/core/clipboard.h"
#include "gui/core/global_settings.h"
#include "gui/dialogs/dialog_services.h"
#include "gui/dialogs/edit_dialog.h"
#include "gui/dialogs/file_dialog.h"
#include "gui/dialogs/progress_dialog.h"
#include "gui/dialogs/select_path.h"
#include "gui/dialogs/testing/dialog_test.h"
#include "gui/presets/browser.h"
#include "gui/style/textured_styles.h"
#include "platform/testing/faults.h"
#include "presets/preset_file.h"
#include "presets/testing/test_presets.h"
#include "runtime/folders.h"
#include "tools/testserver/test_server.h"

namespace {

// An owner of presets whose settings are one text.
class Owner : public ZPanel {
public:
    explicit Owner(ZControl* parent, ZPresetBarOptions options = {})
        : ZPanel(parent, "Owner")
    {
        SetCaption("Owner", ZCaptionType::Normal);
        presets.SetOwner(this, "T", this);
        // Switched on for all owners here, since the options leave the button "Random" out by
        // default.
        options.randomSettings = true;
        presets.CreatePresetBar(*this, options);
    }

    bool SavePreset(ZXmlItem& preset, const ZPresetRequest& request) override
    {
        // Written even when the owner then refuses, so a refused element would show up in the file
        // if it were stored after all.
        preset.SetAttribute("v", value);
        return !refuses && SavePresetHeader(preset, request);
    }
    bool ApplyPreset(const ZXmlItem& preset) override
    {
        // A preset without "v" leaves an empty text, by which the tests recognize that defaults
        // were loaded.
        value = preset.GetAttributeText("v");
        if (onApply)
            onApply();
        return true;
    }
    // Since "v" alone counts as a setting, the tests use "w" for presets of another editor.
    bool HoldsSettings(const ZXmlItem& tree) const override { return tree.HasAttribute("v"); }
    std::shared_ptr<const ZCaptionPainter> MakePresetPicture(const ZXmlItem&) const override { return picture; }

    ZPresetManager presets;
    std::shared_ptr<const ZCaptionPainter> picture;
    ZString value = "0";
    bool refuses = false;
    std::function<void()> onApply;
};

// The folder's name needs escaping, and the folder stands between presets, so both the text and
// the order are put to the test. "warm" is there for the search: it occurs in the root and in the
// folder.
constexpr const char* Sample
    = "<p><preset name='A' v='1' info='warm'/><Directory Name='&lt;F&gt;'><preset name='D' v='4' "
      "info='warm'/></Directory><preset name='B' v='2'/><preset name='C' v='3'/></p>";
// The same tree in the notation of Stored, for tests that expect the file to be unchanged.
constexpr const char* SampleText = "A=1 <F>(D=4) B=2 C=3";

class Presets : public DialogTest {
protected:
    Presets()
        : DialogTest(std::make_shared<ZTexturedStyles>())
    {
        InstallDialogServices();
        Store(Sample);
        m_owner = &Add<Owner>();
        Open({600, 200});
    }
    // The switch is global and would otherwise stay on for the tests that follow.
    ~Presets() override { ZGlobalSettings::Get().secretFeatures = 0; }

    static ZString File() { return GetDataPath_File_User("T.presets"); }
    // As another program does.
    static void Store(const std::string& xml) { ParsePresets(xml).SaveToFile(File()); }
    // Reads the file and not the manager's database, so a comparison shows what has really been
    // written.
    static ZString Stored() { return DescribePresets(LoadPresetFile(File())); }

    void Use(const ZControl& parent, const char* button)
    {
        ZWindows::Get().AllowPresses();
        Click(*parent.FindControl(button));
    }
    // Not with the mouse: a browser may cover the button.
    void OpenBrowser()
    {
        // The first button is "Presets". It opens the browser or closes an open one, so a test can
        // call this for either purpose.
        m_owner->GetCaptionButtons()[0]->Click();
        Tick();
        ZWindows::Get().AllowPresses();
    }
    // Needs an open browser, as there is no window to refer to otherwise. List and Tree depend on
    // it, too.
    ZControl& Browser() const { return *m_owner->presets.GetManagerWindow(); }
    ZListBox& List() const { return static_cast<ZListBox&>(*Browser().FindControl("listbox")); }
    ZTreeControl& Tree() const { return static_cast<ZTreeControl&>(*Browser().FindControl("tree")); }
    static ZString Rows(const ZListBox& list)
    {
        ZStringArray texts;
        for (const ZListItem& row : list.items)
            texts.push_back(row.GetText());
        return Join(texts, u" ");
    }
    ZString Rows() const { return Rows(List()); }

    void DragRow(int32_t row, const ZListView& target, int32_t targetRow)
    {
        Press(List(), GetRowPoint(List(), row));
        // The pointer first moves to another row of the list, so that it is dragging before it
        // gets to the target. The remainder takes the last row around to the first: from row 2 of
        // three it goes to row 0.
        MoveTo(List(), GetRowPoint(List(), (row + 1) % List().GetCount()));
        MoveTo(target, GetRowPoint(target, targetRow));
        Release();
    }
    // The information is for imported presets.
    void WillChooseFile(const ZString& name, const ZString& information = {})
    {
        // The name and the information are captured by value, because the handler runs after this
        // method has returned.
        WhenModal([=, this](ZControl& window) {
            auto& dialog = static_cast<ZFileDialog&>(window);
            if (!information.IsEmpty())
                static_cast<ZEdit&>(*dialog.FindControl("Info")).SetText(information);
            dialog.SetPath(Path({}));
            dialog.SetFileName(name);
            Use(dialog, "ok");
        });
    }
    void WillClose()
    {
        WhenModal([this](ZControl&) { PressKey(ZKey::Escape); });
    }

    // The step runs once, as soon as the progress window is shown.
    void DuringTheExchange(std::function<void(ZControl& progress)> step)
    {
        // The event posts itself again until a progress window is on top, then runs the step and
        // stops. Its handler refers to the event itself, which is why m_polls is a deque: adding
        // at its end leaves references to the earlier elements valid.
        ZEvent& poll = m_polls.emplace_back();
        poll.AddHandler(this, [=, this, &poll] {
            if (dynamic_cast<ZProgressDialog*>(TopWindow()))
                step(*TopWindow());
            else
                poll.Post({});
        });
        poll.Post({});
    }

    // Not a plain pointer, since some tests delete the owner while the browser or a dialog is
    // open.
    ZControlPtr<Owner> m_owner;
    std::deque<ZEvent> m_polls;
};

// --- The row ---

TEST_F(Presets, TheRowStepsThroughAllPresets)
{
    // Two presets share the name "A", so a name alone can't tell where the next step begins. The
    // folder "Randomizer" must not take part in stepping.
    Store("<p><Directory Name='F'><preset name='C' v='3'/></Directory><preset name='A' v='1'/><preset name='A' v='2'/>"
          "<Directory Name='Randomizer'><preset name='R' v='8'/><preset name='S' v='8'/></Directory></p>");
    const int& loaded = Count(m_owner->presets.OnPresetLoaded);
    ZString values;
    for (const char* button : {"Next", "Next", "Next", "Next", "Previous"}) {
        Use(*m_owner, button);
        values += m_owner->value;
    }
    // The root's own presets come before those in folders, although the folder is first in the
    // file: 1, 2, 3, around to 1, and back around to 3.
    EXPECT_EQ(values, "12313");
    EXPECT_EQ(loaded, 5);
    const ZCaption& face = m_owner->GetCaptionButtons()[0]->caption;
    EXPECT_EQ(face.GetText(), "C");
    Use(*m_owner, "Random");
    // Both presets of the randomizer's folder have the value 8, so the mixture has it, too. No
    // preset is current afterwards, and the button shows its general caption again.
    EXPECT_EQ(m_owner->value + face.GetText(), "8Presets");
    Use(*m_owner, "RandomPreset");
    // A random preset comes from the list used for stepping, so 8 can't be drawn.
    EXPECT_NE(m_owner->value, "8");
    EXPECT_NE(face.GetText(), "Presets");
}

TEST_F(Presets, TheRowCreatesCopiesAndPastes)
{
    m_owner->value = "7";
    Use(*m_owner, "Create");
    // The new preset's name isn't checked, just that it follows the unchanged sample with the
    // owner's value.
    EXPECT_TRUE(Stored().StartsWith(ZString(SampleText)) && Stored().EndsWith(u"=7"));
    Use(*m_owner, "Copy");
    const ZString copied = GetClipboardText();
    EXPECT_TRUE(copied.StartsWith(u"$"));
    // As it comes back from a mail.
    CopyToClipboard(" \n" + copied.Left(9) + "\r\n" + copied.Mid(9));
    // Changed in between, so that the 7 can come from the clipboard alone.
    m_owner->value = "0";
    Use(*m_owner, "Paste");
    EXPECT_EQ(m_owner->value, "7");
}

TEST_F(Presets, PasteTakesOnlySettings)
{
    // Plain text, a colour, another editor's element and an empty clipboard: none of them may
    // touch the owner.
    for (const char* text : {"hello", "#FF8800", "<p w='1'/>", ""}) {
        m_owner->value = "7";
        CopyToClipboard(text);
        Use(*m_owner, "Paste");
        EXPECT_EQ(m_owner->value, "7") << text;
    }
    // A known setting is accepted below any root. A bare root with the product's name is a copy of
    // default settings, which leaves the value empty.
    for (const auto& [text, value] : {std::pair{"<other v=\"5\"/>", "5"}, {"<T/>", ""}}) {
        CopyToClipboard(text);
        Use(*m_owner, "Paste");
        EXPECT_EQ(m_owner->value, value);
    }
}

TEST_F(Presets, AnotherEditorsPresetChangesNothing)
{
    Store("<p><preset name='Foreign' w='1'/><preset name='Default' info='warm'/></p>");
    m_owner->value = "7";
    // The failed preset has become current nevertheless, so the second "Next" gets past it.
    // "Default" has an information but no settings, and is therefore accepted as a set of
    // defaults.
    WillAnswer("\"Foreign\" holds no settings");
    Use(*m_owner, "Next");
    EXPECT_EQ(m_owner->value, "7");
    Use(*m_owner, "Next");
    EXPECT_EQ(m_owner->value, "");
}

TEST_F(Presets, WithoutPresetsTheRowChangesNothing)
{
    Store("<p/>");
    m_owner->value = "7";
    // All four commands meet an empty list here, where there is neither a preset to step to nor
    // one to draw or mix from.
    for (const char* button : {"Previous", "Next", "RandomPreset", "Random"})
        Use(*m_owner, button);
    EXPECT_EQ(m_owner->value, "7");
    // As an addon does.
    Store(Sample);
    Use(*m_owner, "Next");
    EXPECT_EQ(m_owner->value, "1");
}

TEST_F(Presets, ANameIsShownAsItIsUnlessItIsTooLong)
{
    const int32_t width = m_owner->GetMinimalSize().width;
    Store("<p><preset name='Lead # 2'/><preset name='" + std::string(400, 'W') + "'/></p>");
    Use(*m_owner, "Next");
    // The spaces around the number sign are expected as no-break spaces, which look the same on
    // the button.
    EXPECT_EQ(m_owner->GetCaptionButtons()[0]->caption.GetText(), u"Lead\u00a0#\u00a02");
    // The name of 400 letters must not widen the owner, whose minimal width was measured before
    // any preset was current.
    Use(*m_owner, "Next");
    // The button is where the pointer waits for the next click.
    EXPECT_EQ(m_owner->GetMinimalSize().width, width);
}

TEST_F(Presets, ACaptionHasPictureHeartAndName)
{
    struct Picture : ZCaptionPainter {
        void Paint(ZDrawer&, const ZRect&, uint8_t) const override { }
        ZSize Measure(ZDrawerStyle&) const override { return {50, 20}; }
    };
    const ZXmlItem preset = ParsePresets("<preset name='A'/>");
    const auto getWidth = [&](bool withHeart) {
        auto style = m_owner->GetDrawerStyle();
        return m_owner->presets.GetPresetCaption(preset, withHeart).Measure(style).width;
    };
    const int32_t plain = getWidth(false), marked = getWidth(true);
    EXPECT_GT(marked, plain);
    m_owner->picture = std::make_shared<Picture>();
    // The picture is 50 wide, so the caption must grow by at least that much, with the heart as
    // well as without it.
    EXPECT_GE(getWidth(false), plain + 50);
    EXPECT_GE(getWidth(true), marked + 50);
}

TEST_F(Presets, TheMenuLoadsWhatItShowedAndAdds)
{
    auto& owner = Add<Owner>(ZPresetBarOptions{.menuMode = true});
    Tick();
    Use(owner, "Presets");
    // The file changes while the menu is open. Row 1 must still load the "B" that the menu showed,
    // with the value 2, and not anything from the new file.
    Store("<p><preset name='X' v='9'/></p>");
    ClickRow(dynamic_cast<ZPopupMenu&>(*TopWindow()), 1);
    EXPECT_EQ(owner.value, "2");
    ZWindows::Get().AllowPresses();
    WillEnter(U"N");
    ChooseFromMenu(*owner.FindControl("Presets"), -2);
    // Adding, in contrast, goes to the file as it is now: "X" stays, and "N" gets the 2 that was
    // loaded from the menu.
    EXPECT_EQ(Stored(), "X=9 N=2");
}

TEST_F(Presets, AnOwnerThatRefusesChangesNothing)
{
    Use(*m_owner, "Next");
    m_owner->value = "7";
    m_owner->refuses = true;
    // The second call runs only because the first has returned false, so the one line tests both.
    EXPECT_FALSE(m_owner->presets.ReplaceCurrentPreset(nullptr) || m_owner->presets.CreatePreset(nullptr, "N"));
    EXPECT_EQ(Stored(), SampleText);
    m_owner->refuses = false;
    m_owner->presets.ReplaceCurrentPreset(nullptr);
    // Once the owner agrees, the same call changes "A" in its place, and its neighbours stay as
    // they were.
    EXPECT_EQ(Stored(), "A=7 <F>(D=4) B=2 C=3");
}

// --- The browser ---

TEST_F(Presets, TheBrowserLoadsSearchesAndRemembers)
{
    OpenBrowser();
    EXPECT_EQ(Rows(), "A B C");
    DoubleClick(List(), GetRowPoint(List(), 1));
    EXPECT_EQ(m_owner->value, "2");
    Use(Browser(), "Search");
    // The search ignores case, looks into the information and covers the folders: "A" is in the
    // root, "D" in the folder.
    Type(U"WARM");
    EXPECT_EQ(Rows(), "A D");
    Use(List(), "Next");
    Use(List(), "Previous");
    Use(List(), "Previous");
    Use(Browser(), "Clear");
    EXPECT_EQ(Rows(), "A B C");
    ClickRow(Tree(), 1);
    m_owner->value = "0";
    // The folder holds just "D", so a random choice within the shown folder can give nothing but
    // 4.
    Use(List(), "RandomPreset");
    EXPECT_EQ(m_owner->value, "4");
    Use(List(), "load");
    ClickRow(Tree(), 0);

    // The first call closes the browser and the second opens it again. It then shows the folder of
    // the loaded "D", and not the root that was clicked last.
    OpenBrowser();
    EXPECT_FALSE(m_owner->presets.GetManagerWindow());
    OpenBrowser();
    EXPECT_EQ(Rows(), "D");
}

TEST_F(Presets, EveryEditIsStored)
{
    OpenBrowser();
    // The button toggles the mark, so after two clicks the file must be the same as at the start.
    // The third click leaves the star seen below.
    Use(List(), "Favourite");
    Use(List(), "Favourite");
    EXPECT_EQ(Stored(), SampleText);
    Use(List(), "Favourite");
    DragRow(0, List(), 2);
    EXPECT_EQ(Stored(), "<F>(D=4) B=2 C=3 A=1*");
    // Row 0 is "B" by now, and row 1 of the tree is the folder. The list then keeps showing the
    // root without it.
    DragRow(0, Tree(), 1);
    EXPECT_EQ(Stored(), "<F>(D=4 B=2) C=3 A=1*");
    EXPECT_EQ(Rows(), "C A");

    ClickRow(List(), 0);
    // A name with angle brackets must appear unaltered in the question that follows.
    WillEnter(U"a<b>");
    Use(List(), "rename");
    WillAnswer("a<b>");
    Use(List(), "delete");
    WillEnter(U"G");
    Use(Tree(), "add");
    WillEnter(U"H");
    Use(Tree(), "rename");
    WillEnter(U"N");
    Use(List(), "add");
    // "H" holds "N" because a new folder is selected at once: the renaming and the adding both
    // went to it without a click on the tree.
    EXPECT_EQ(Stored(), "<F>(D=4 B=2) A=1* H(N=0)");

    OpenBrowser();
    WillAnswer("folder H ");
    Use(Tree(), "delete");
    WillAnswer("replace the selected preset A");
    Use(List(), "replace");
    // Replacing takes the owner's value 0 but keeps the name and the favourite's star.
    EXPECT_EQ(Stored(), "<F>(D=4 B=2) A=0*");
}

TEST_F(Presets, ARenamedFolderStaysAsItWas)
{
    Store("<p><Directory Name='F'><preset name='D' v='4'/><preset name='E' v='5'/><Directory Name='G'/></Directory>"
          "<preset name='A' v='1'/></p>");
    OpenBrowser();
    // Both states are tried, for which the folder needs the subfolder "G". Renaming must keep the
    // folder open or closed, and also the row that is selected in the list.
    for (const bool isOpen : {true, false}) {
        Tree().GetRowItem(1)->SetOpen(isOpen);
        Tree().Refresh();
        ClickRow(Tree(), 1);
        ClickRow(List(), 1);
        WillEnter(isOpen ? U"X" : U"Y");
        Use(Tree(), "rename");
        EXPECT_EQ(Tree().GetSelectedItem()->GetName(), isOpen ? "X" : "Y");
        EXPECT_EQ(Tree().GetSelectedItem()->IsOpen(), isOpen);
        EXPECT_EQ(List().GetCurrentItem()->GetText(), "E");
    }
}

TEST_F(Presets, ReturnConfirmsADeletion)
{
    OpenBrowser();
    WhenModal([this](ZControl&) { PressKey(ZKey::Return); });
    Use(List(), "delete");
    EXPECT_EQ(Stored(), "<F>(D=4) B=2 C=3");
}

TEST_F(Presets, TheCurrentPresetStaysCurrentWhereverItGoes)
{
    Use(*m_owner, "Next");
    Use(*m_owner, "Next");
    // Stepping on from the current preset proves its place, not just its name. The step itself
    // changes the selection and closes the browser, so the record is put back and the browser
    // opened again.
    const auto expectNext = [&](const char* name, const char* next) {
        EXPECT_EQ(m_owner->presets.selection->name, name);
        const ZPresetSelection current = *m_owner->presets.selection;
        m_owner->presets.StepPreset(1);
        EXPECT_EQ(m_owner->value, next) << name;
        *m_owner->presets.selection = current;
        OpenBrowser();
    };
    // Another row with the same presets.
    Owner& other = Add<Owner>();
    // With no preset current the index is -1, so a step of 2 leads to 1, which is "B". Both rows
    // then have the same current preset.
    other.presets.StepPreset(2);
    OpenBrowser();
    WillEnter(U"B2");
    Use(List(), "rename");
    expectNext("B2", "3");
    EXPECT_EQ(other.presets.selection->name, "B2");
    DragRow(1, Tree(), 1);
    // Inside the folder "B2" stands behind "D" and is the last of all, so the next step goes
    // around to "A".
    expectNext("B2", "1");
    WillEnter(U"G");
    Use(Tree(), "rename");
    expectNext("B2", "1");
    DragRow(1, List(), 0);
    // Now "B2" stands before "D" in the folder, and the next value is 4.
    expectNext("B2", "4");
    EXPECT_EQ(Stored(), "A=1 G(B2=2 D=4) C=3");
    WillAnswer("delete the selected preset B2");
    Use(List(), "delete");
    // The deleted preset leaves an empty record, from which stepping starts at the first preset.
    expectNext("", "1");
}

TEST_F(Presets, SortEditAndAuthors)
{
    ZGlobalSettings::Get().secretFeatures = 1;
    Store("<p><preset name='c' v='3'/><Directory Name='F'><preset name='D' v='4' info='author: ann'/></Directory>"
          "<preset name='A' v='1'/><preset name='b' v='2'/></p>");
    OpenBrowser();
    // The switch and the button have the same name but for its case.
    const auto& barButtons = List().GetCaptionButtons();
    auto& sortSwitch = **std::ranges::find(barButtons, "Sort", [](const auto& button) { return button->name; });
    sortSwitch.Click();
    Tick();
    EXPECT_EQ(Rows(), "A b c");
    DragRow(0, List(), 2);
    // While the switch is on, only the display is sorted. A drag in it must leave the stored order
    // alone.
    EXPECT_EQ(Stored(), "c=3 F(D=4) A=1 b=2");
    sortSwitch.Click();
    Tick();
    EXPECT_EQ(Rows(), "c A b");
    ClickRow(List(), 0);
    Use(List(), "sort");
    // The button "sort", unlike the switch, rewrites the file, and the folder ends up behind the
    // presets.
    EXPECT_EQ(Stored(), "A=1 b=2 c=3 F(D=4)");

    WhenModal([this](ZControl& dialog) {
        Type(U"Author: Ann");
        Use(dialog, "Ok");
    });
    Use(Browser(), "Edit");
    // After sorting, index 2 is "c", the row that was selected.
    EXPECT_EQ(FindPresetByIndex(LoadPresetFile(File()), 2).GetAttributeText("info"), "Author: Ann");
    EXPECT_EQ(static_cast<ZEdit*>(Browser().FindControl("info"))->GetText(), "Author: Ann");
    WillAnswer("Ann: 2");
    Use(Tree(), "authors");
    // "author: ann" of "D" and "Author: Ann" of "c" count as the same author, which makes 2. "A"
    // and "b" name none, so 2 are undefined, and the total is 4.
    EXPECT_EQ(GetClipboardText(), "Total: 4\nUndefined: 2\n\nAnn: 2");
}

TEST_F(Presets, TheInformationBeginsRightBelowItsCaption)
{
    Store("<p><preset name='A' info='one&#10;two'/></p>");
    OpenBrowser();
    auto& info = static_cast<ZEdit&>(*Browser().FindControl("info"));
    constexpr ZPoint InSecondLine{0, 28};
    // "two" begins at index 4, after the three letters of "one" and the line break. A gap above
    // the text would push the second line down and give a smaller index at this point.
    EXPECT_EQ(info.CharIndexAt(info.GetClientRect().TopLeft() + InSecondLine), 4);
}

TEST_F(Presets, ALowScreenHasRoomForPresets)
{
    ZWindows::Get().GetStyle().SetUserScale(2);
    OpenBrowser();
    // At double scale the window's other parts take more room, yet more than three rows must fit
    // into the list.
    EXPECT_GT(List().GetClientRect().Height(), 3 * List().GetItemRect(0).Height());
}

TEST_F(Presets, NoNameHidesAFolder)
{
    OpenBrowser();
    ClickRow(Tree(), 1);
    // Reserved names are refused whatever their case, because a folder with such a name at the
    // root would disappear from view.
    for (const char32_t* name : {U"randomizer", U"Online Exchange"}) {
        WillEnter(name);
        WillAnswer("is reserved");
        Use(Tree(), "rename");
        EXPECT_EQ(Stored(), SampleText);
    }
    EXPECT_EQ(Rows(), "D");

    // Below another folder, the name hides nothing.
    Store("<p><Directory Name='F'><Directory Name='Randomizer'><preset name='D' v='4'/></Directory></Directory>"
          "<Directory Name='Randomizer'><preset name='R' v='8'/></Directory></p>");
    Tick();
    Browser().Refresh();
    ClickRow(Tree(), 1);
    WillChooseFile("folder");
    Use(Tree(), "export");
    // The first import adds to the root, the second replaces what is there. "F" gives way, but the
    // hidden "Randomizer" stays, as the user never saw it. The imported folder of that name is
    // renamed, or it would be hidden at the root.
    for (const bool isReplacing : {false, true}) {
        ClickRow(Tree(), 0);
        WillChooseFile("folder.zpresets");
        WillAnswer("Do you want to replace", !isReplacing);
        WillAnswer("1 new presets");
        Use(Tree(), "import");
    }
    EXPECT_EQ(Stored(), "Randomizer (imported)(D=4) Randomizer(R=8)");
    WillChooseFile("root");
    Use(Tree(), "export");
    // Exporting the root leaves the hidden folder out, so "R" isn't in the file.
    EXPECT_EQ(DescribePresets(LoadPresetFile(Path("root.zpresets"))), "Randomizer (imported)(D=4)");
}

TEST_F(Presets, ExportAndBackupBringEverythingBack)
{
    ZGlobalSettings::Get().secretFeatures = 1;
    OpenBrowser();
    WillChooseFile("all");
    Use(Tree(), "export");
    WillChooseFile("all");
    WillClose();
    Use(Browser(), "Backup");

    // With the file gone, what is found afterwards can come from the backup alone.
    ZFile::Delete(File());
    WillChooseFile("all.presetbackup");
    WillAnswer("replace all preset files");
    WillClose();
    Use(Browser(), "Restore");
    EXPECT_EQ(Stored(), SampleText);

    ClickRow(Tree(), 1);
    // Neither another kind of XML nor presets with unknown settings may get into the folder.
    for (const char* foreign : {"<html/>", "<p><preset name='Foreign' w='1'/></p>"}) {
        ZFileStream(Path("foreign.zpresets"), ZFileMode::Create).WriteText(foreign);
        WillChooseFile("foreign.zpresets");
        WillAnswer("contains no presets");
        Use(Tree(), "import");
    }
    WillChooseFile("all.zpresets", "By Ann, ");
    WillAnswer("Do you want to replace", false);
    WillAnswer("replaced with 4 new presets");
    Use(Tree(), "import");
    // The folder's "D" was replaced by the complete export, which has a folder "<F>" of its own.
    EXPECT_EQ(Stored(), "A=1 <F>(A=1 <F>(D=4) B=2 C=3) B=2 C=3");
    // The root's "A", "B" and "C" have the indices 0 to 2, so 3 is the imported "A". The
    // information entered in the dialog comes before its own "warm".
    EXPECT_EQ(CollectPresets(LoadPresetFile(File()), false)[3]->GetAttributeText("info"), "By Ann, warm");

    Store("<p/>");
    ClickRow(Tree(), 0);
    WhenModal([this](ZControl& dialog) {
        static_cast<ZSelectPathDialog&>(dialog).SetPath(Path({}));
        dialog.EndModal(ZModal_Ok);
    });
    // The folder also holds the foreign file from above. It is reported, and the four presets of
    // the other file are imported nevertheless.
    WillAnswer("contains no presets");
    WillAnswer("4 new presets");
    Use(Tree(), "importall");
    EXPECT_EQ(Stored(), "A=1 B=2 C=3 <F>(D=4)");
}

TEST_F(Presets, AfterABrowserTheKeysGoToTheOtherOneOverTheSameWindow)
{
    auto& second = Add<Owner>();
    Tick();
    OpenBrowser();
    second.GetCaptionButtons()[0]->Click();
    Tick();
    PressKey(ZKey::Escape);
    Tick();
    EXPECT_FALSE(second.presets.GetManagerWindow());
    // Closing the second browser must activate the first one, not the window below both. The next
    // Escape then closes that.
    EXPECT_TRUE(Browser().IsNativeWindowActive());
    PressKey(ZKey::Escape);
    Tick();
    EXPECT_FALSE(m_owner->presets.GetManagerWindow());
    EXPECT_TRUE(Window().IsNativeWindowActive());
}

TEST_F(Presets, WhatOthersStoreDuringAQuestionStays)
{
    auto& second = Add<Owner>();
    Tick();
    Use(second, "Presets");
    OpenBrowser();
    // While the question is open, another program replaces the file and another row adds a preset.
    // "A" is the same as shown but in another place, so it may still be deleted, and both
    // newcomers stay.
    WhenModal([&](ZControl& box) {
        Store("<p><preset name='X' v='9'/><preset name='A' v='1' info='warm'/></p>");
        second.presets.CreatePreset(nullptr, "Y");
        Use(box, "Button0");
    });
    Use(List(), "delete");
    EXPECT_EQ(Stored(), "X=9 Y=0");
    // The other row's open browser must show the change as well.
    EXPECT_EQ(Rows(static_cast<ZListBox&>(*second.presets.GetManagerWindow()->FindControl("listbox"))), "X Y");
}

TEST_F(Presets, NothingIsDestroyedThatTheUserHasNotSeen)
{
    OpenBrowser();
    ClickRow(Tree(), 1);
    // Exported now, as the import at the end of the list needs a file to choose.
    WillChooseFile("all");
    Use(Tree(), "export");
    const std::tuple<ZControl&, const char*, const char*> commands[] = {{List(), "delete", "Button0"},
        {List(), "replace", "Button0"}, {Tree(), "delete", "Button0"}, {Tree(), "import", "Button1"}};
    // The values 5 to 8 make "D" differ from what the browser showed when the question was asked.
    // All four commands must then give up with a message and leave the newer file as it is.
    for (int32_t value = 5; const auto& [pane, button, answer] : commands) {
        const std::string newer = std::to_string(value++);
        if (button == std::string_view("import"))
            WillChooseFile("all.zpresets");
        WhenModal([&, answer = answer](ZControl& box) {
            Store("<p><Directory Name='&lt;F&gt;'><preset name='D' v='" + newer + "'/></Directory></p>");
            Use(box, answer);
        });
        WillAnswer("nothing has been deleted or replaced");
        Use(pane, button);
        EXPECT_EQ(Stored().ToUtf8(), "<F>(D=" + newer + ")");
    }
}

TEST_F(Presets, TheBrowserFollowsTheDatabaseButNotDuringADrag)
{
    Store("<p/>");
    OpenBrowser();
    ZControl& search = *Browser().FindControl("Search");
    // The search is hidden as long as there are no presets, and must work once another program has
    // stored some.
    EXPECT_FALSE(search.IsShown());
    Store(Sample);
    Browser().Refresh();
    EXPECT_EQ(Rows(), "A B C");
    Use(Browser(), "Search");
    Type(U"warm");
    EXPECT_EQ(Rows(), "A D");
    Use(Browser(), "Clear");

    // The steps of DragRow are done by hand here, so that a preset can be added between the last
    // movement and the release.
    Press(List(), GetRowPoint(List(), 1));
    MoveTo(List(), GetRowPoint(List(), 2));
    MoveTo(Tree(), GetRowPoint(Tree(), 1));
    m_owner->presets.CreatePreset(nullptr, "N");
    Tick();
    Release();
    // The drop still moves "B", the row on which the drag began, and the list shows "N" only after
    // that.
    EXPECT_EQ(Stored(), "A=1 <F>(D=4 B=2) C=3 N=0");
    EXPECT_EQ(Rows(), "A C N");
}

TEST_F(Presets, EnterLeadsFromTheSearchToWhatItHasFoundAndThenLoadsThat)
{
    OpenBrowser();
    Use(Browser(), "Search");
    Type(U"c");
    // The first Return leaves the search field for the row that was found, and the second loads
    // it.
    PressKey(ZKey::Return);
    PressKey(ZKey::Return);
    EXPECT_EQ(m_owner->value, "3");
}

TEST_F(Presets, TroubleWithTheFileIsReportedOnce)
{
    // The text breaks off in the second preset. The first one is complete and must still be
    // listed.
    ZFileStream(File(), ZFileMode::Create).WriteText("<p><preset name=\"A\" v=\"1\"/><pre");
    WillAnswer("T.presets.damaged");
    OpenBrowser();
    EXPECT_EQ(Rows(), "A");
    const platform::testing::FullDisk full(5);
    WillAnswer("T.presets");
    Use(List(), "Favourite");
    // When the mark can't be stored, the heart must not appear either, or the list would show what
    // isn't in the file.
    EXPECT_FALSE(List().items[0].GetCaption().HasIcon());
}

TEST_F(Presets, WhatCannotBeStoredComesBackWithTheQuestion)
{
    OpenBrowser();
    const std::pair<ZControl&, const char*> questions[] = {{Browser(), "Edit"}, {List(), "rename"}, {List(), "add"}};
    for (const auto& [pane, button] : questions) {
        // Optional, so that the second dialog can end the fault before it confirms: the first
        // attempt fails, the repeated one succeeds.
        std::optional<platform::testing::FullDisk> full(5);
        WhenModal([&](ZControl& dialog) {
            Type(U"New");
            Use(dialog, "Ok");
        });
        WillAnswer("T.presets");
        WhenModal([&, button = button](ZControl& dialog) {
            // The text entered before the failure must be there again, so that the user needn't
            // type it a second time.
            EXPECT_EQ(static_cast<ZEditDialog&>(dialog).GetEdit().GetText(), "New") << button;
            full.reset();
            Use(dialog, "Ok");
        });
        Use(pane, button);
    }
    // The sample's "A" has become "New" through "rename", and the last "New" with the value 0
    // comes from "add".
    EXPECT_EQ(Stored(), "New=1 <F>(D=4) B=2 C=3 New=0");
    EXPECT_EQ(FindPresetByIndex(LoadPresetFile(File()), 0).GetAttributeText("info"), "New");
}

TEST_F(Presets, ListingMakesNamesUniqueButGivesNoneToTheNameless)
{
    Store("<p><preset v='1'/><preset v='2'/></p>");
    OpenBrowser();
    EXPECT_EQ(Rows(), "Unnamed preset Unnamed preset");
    // Both rows show a substitute for the missing name, which must not get into the file.
    EXPECT_EQ(Stored(), "=1 =2");
    Store("<p><preset name='Pad' v='1'/><preset name='Pad' v='2'/></p>");
    Use(List(), "load");
    // Of two equal names the first stays and the second is extended.
    EXPECT_EQ(Stored(), "Pad=1 Pad A=2");
}

TEST_F(Presets, APresetStaysCurrentWhenItsNameIsMadeUnique)
{
    OpenBrowser();
    ClickRow(List(), 1);
    // The name that is proposed is that of the selected preset, and the second "B" then becomes "D".
    WillEnter(U"");
    Use(List(), "add");
    OpenBrowser();
    m_owner->value = "7";
    m_owner->presets.ReplaceCurrentPreset(nullptr);
    // The 7 lands in "D", the added preset, so the current one was followed through its renaming
    // and not confused with the older "B".
    EXPECT_EQ(Stored(), ZString(SampleText) + " D=7");
}

TEST_F(Presets, TheOwnerMayEndTheBrowserFromWithinACommand)
{
    OpenBrowser();
    // Another product name closes the browser while its own command "load" is still running.
    m_owner->onApply = [this] { m_owner->presets.SetOwner(m_owner, "U"); };
    Use(List(), "load");
    EXPECT_FALSE(m_owner->presets.GetManagerWindow());

    m_owner->presets.SetOwner(m_owner, "T");
    OpenBrowser();
    WhenModal([this](ZControl& dialog) {
        dialog.EndModal(ZModal_Ok);
        // The dialog has been confirmed, but its owner is gone before the folder is made. The
        // command must end without storing anything.
        delete m_owner;
    });
    Use(Tree(), "add");
    EXPECT_EQ(Stored(), SampleText);
}

TEST_F(Presets, TheExchangeTalksToTheServer)
{
    const ZString folder = GetDataPath_User("server");
    const std::string received = Xml("<preset name='N' v='5' ExchangeIndex='2020-01-01 00:00:00'/>");
    // The server's answer is the line "OK" followed by the received preset as one line of
    // hexadecimal text.
    ZFileStream(folder + "/exchange", ZFileMode::Create)
        .WriteText("OK\n" + ZMemoryStream(received.data(), received.size()).ToHexText());
    TestServer server(folder.ToUtf8());
    m_owner->presets.exchangeAddress = ZString::FromUtf8(server.GetAddress() + "/exchange");
    OpenBrowser();

    // One request fails, which must be reported and leave the file unchanged. The next attempt
    // gets the prepared answer.
    server.AddFault({.count = 1, .status = 404});
    WillAnswer("submit the selected preset A");
    WillAnswer("/exchange\" can't be reached");
    Use(List(), "submit");
    EXPECT_EQ(Stored(), SampleText);

    // Posted events go on running while a slow answer arrives.
    server.AddFault({.bytesPerSecond = 300});
    ZEvent beat;
    int32_t beats = 0;
    beat.AddHandler(this, [&] {
        // Counts only the rounds in which the progress window is on top, so other events during
        // the exchange are what is measured.
        beats += dynamic_cast<ZProgressDialog*>(TopWindow()) != nullptr;
        beat.Post({});
    });
    beat.Post({});
    WillAnswer("submit the selected preset A");
    WillAnswer("1 new presets have been added");
    Use(List(), "submit");
    // The received preset goes into a folder of its own, and "A" stays where it was.
    EXPECT_EQ(Stored(), ZString(SampleText) + " ONLINE EXCHANGE(N=5)");
    EXPECT_TRUE(server.TakeRequests().back().body.starts_with("id=T&cmd=submit&preset=78"));
    EXPECT_GT(beats, 1);
    WillAnswer("already been submitted");
    Use(List(), "submit");
}

TEST_F(Presets, WhatOneUserSubmitsAnotherReceives)
{
    TestServer server(GetDataPath_User("server").ToUtf8());
    m_owner->presets.exchangeAddress = ZString::FromUtf8(server.GetAddress() + "/zonlinepresetexchangev11.php");
    OpenBrowser();
    WillAnswer("submit the selected preset A");
    WillAnswer("1 new presets have been added");
    Use(List(), "submit");
    // The local file no longer has "A", so the one that arrives below must come from the server.
    Store("<p><preset name='X' v='9'/></p>");
    WillAnswer("1 new presets have been added");
    Use(List(), "download");
    EXPECT_EQ(Stored(), "X=9 ONLINE EXCHANGE(A=1)");
}

TEST_F(Presets, ADownloadChangesNothingUntilItIsWhole)
{
    const ZString folder = GetDataPath_User("server");
    const std::string received = Xml("<preset name='N' v='5' ExchangeIndex='2020-01-01 00:00:00'/>");
    const std::string line = ZMemoryStream(received.data(), received.size()).ToHexText().ToUtf8();
    TestServer server(folder.ToUtf8());
    m_owner->presets.exchangeAddress = ZString::FromUtf8(server.GetAddress() + "/exchange");
    OpenBrowser();

    // An answer that doesn't begin with "OK" is shown as an error, and the valid preset after it
    // must not be taken.
    Write(folder + "/exchange", "<b>Closed</b>\n" + line);
    WillAnswer("reported an error:\n\n<b>Closed</b>\n<b>Closed</b>");
    Use(List(), "download");
    Write(folder + "/exchange", "OK\nXY\n" + line);
    // "OK", "XY" and their two line breaks are 6 bytes, so the connection breaks off just before
    // the line with the preset.
    server.AddFault({.dropAt = 6});
    WillAnswer("");
    Use(List(), "download");
    EXPECT_EQ(Stored(), SampleText);

    // Others may store while the answer arrives.
    server.ClearFaults();
    server.AddFault({.bytesPerSecond = 300});
    // The file is replaced while the answer arrives. The new preset must be added to "X", and the
    // sample must not come back.
    DuringTheExchange([](ZControl&) { Store("<p><preset name='X' v='9'/></p>"); });
    // The line "XY" isn't hexadecimal and is reported, but it doesn't keep the valid line after it
    // from being added.
    WillAnswer("There have been errors");
    WillAnswer("1 new presets have been added");
    Use(List(), "download");
    EXPECT_EQ(Stored(), "X=9 ONLINE EXCHANGE(N=5)");
    // A download is sent as a submission with an empty preset.
    EXPECT_TRUE(server.TakeRequests().back().body.starts_with("id=T&cmd=submit&preset=&timestamp="));
}

TEST_F(Presets, ASlowExchangeEndsWithTheBrowser)
{
    const ZString folder = GetDataPath_User("server");
    // At 100 bytes per second these 100,002 bytes would take more than 16 minutes, so the test
    // ends soon only if deleting the owner breaks off the exchange.
    Write(folder + "/exchange", "OK" + std::string(100'000, '\n'));
    TestServer server(folder.ToUtf8());
    server.AddFault({.bytesPerSecond = 100});
    m_owner->presets.exchangeAddress = ZString::FromUtf8(server.GetAddress() + "/exchange");
    OpenBrowser();

    // The way in which the system's request to end the program arrives.
    DuringTheExchange([this](ZControl& progress) {
        EXPECT_FALSE(progress.FindControl("cancel")->IsVisible());
        // Posted and not done at once, so that the owner isn't deleted from within the handler
        // that looks at the progress window.
        platform::main_thread::post([this] { delete m_owner; });
    });
    Use(List(), "download");
    EXPECT_EQ(Stored(), SampleText);
}

TEST_F(Presets, TheBrowserSurvivesRandomInput)
{
    ZGlobalSettings::Get().secretFeatures = 1;
    const auto change = [&](RandomUser& user) {
        // One time in eight the file is replaced, and one time in eight a preset is added.
        // Otherwise the file is just read, which must work at any moment.
        switch (user.Below(8)) {
        case 0: return Store(Sample);
        case 1: return void(m_owner->presets.CreatePreset(nullptr, "A"));
        }
        EXPECT_NO_THROW(Stored());
    };
    const auto showBrowser = [&](RandomUser& user) {
        if (!m_owner->presets.GetManagerWindow())
            OpenBrowser();
        // The change comes after the browser has been opened, so the user's next action may meet
        // rows that are out of date.
        change(user);
        // Towards the tree. A row may vanish at any moment, so the drag begins at a point.
        if (user.Below(16) == 0)
            Drag(List(), ZPoint{user.Below(300), user.Below(150)}, {-user.Below(400), user.Below(80) - 40});
    };
    const int32_t dialogs = UseAtRandom(400, showBrowser, change);
    // Makes sure that the random input has really led into dialogs and not merely clicked on empty
    // space.
    EXPECT_GT(dialogs, 3);
}

}
