/*
 * Plays keys, clicks and drags into edits in an open window and checks text, selection, events and
 * scrolling. Tests add their controls, call Open and then send input to whatever has the focus.
 * Count returns a reference that goes on counting, so it is read again after later steps. The line
 * table is tested without an edit, by comparing updates with a fresh layout.
 */
#include "data/tree/xml_item.h"
#include "gui/controls/on_screen_keyboard.h"
#include "gui/controls/scroll_bar.h"
#include "gui/controls/statics.h"
#include "gui/core/clipboard.h"
#include "gui/core/testing/control_test.h"
#include <random>

using EditTest = ControlTest;
using Range = ZEdit::Range;

TEST_F(EditTest, KeysMoveSelectAndDelete)
{
    constexpr ZModifiers ctrl = ZModifier::Control, shift = ZModifier::Shift;
    // The last four cases have characters of two code units, a surrogate pair or a letter with a
    // combining accent. Keys must pass or delete both units at once.
    struct {
        ZString text;
        std::vector<std::pair<ZKey, ZModifiers>> keys;
        ZString expected;
    } cases[] = {
        {"one two", {{ZKey::Left, ctrl}}, "one |two"},
        {"one two", {{ZKey::Home, 0}, {ZKey::Right, ctrl | shift}}, "| two"},
        {"one two", {{ZKey::Left, shift}, {ZKey::Left, shift}, {ZKey::Left, 0}}, "one t|wo"},
        {"one two", {{ZKey::Left, shift}, {ZKey::Right, shift}, {ZKey::Backspace, 0}}, "one tw|"},
        {"one two", {{ZKey::A, ctrl}, {ZKey::C, ctrl}, {ZKey::End, 0}, {ZKey::V, ctrl}}, "one twoone two|"},
        {"one two", {{ZKey::Left, ctrl | shift}, {ZKey::X, ctrl}, {ZKey::Home, 0}, {ZKey::V, ctrl}}, "two|one "},
        {"ab", {{ZKey::Home, 0}, {ZKey::Backspace, 0}, {ZKey::Delete, 0}}, "|b"},
        {u"a\U0001F3B5", {{ZKey::Backspace, 0}}, "a|"},
        {u"\U0001F3B5a", {{ZKey::Home, 0}, {ZKey::Right, 0}}, u"\U0001F3B5|a"},
        {u"e\u0301a\u0308b", {{ZKey::Left, 0}, {ZKey::Backspace, 0}}, u"e\u0301|b"},
        {u"e\u0301b", {{ZKey::Home, 0}, {ZKey::Delete, 0}}, "|b"},
    };
    auto& edit = Add<ZEdit>("Edit");
    Open();
    for (const auto& c : cases) {
        edit.AssignText(c.text);
        PressKey(ZKey::End);
        for (const auto& [key, modifiers] : c.keys)
            PressKey(key, modifiers);
        // The bar shows the cursor in the text and replaces a selection, so one string checks all
        // three. In the second case the keys select "one", and the bar takes its place.
        Type(U"|");
        EXPECT_EQ(edit.GetText(), c.expected);
    }
}

TEST_F(EditTest, FilterAndLengthHoldForTypingAndPasting)
{
    auto& edit = Add<ZEdit>("Edit");
    edit.SetFilter(ZCharacterFilter::Integer);
    edit.SetMaxLength(4);
    Open();
    // The last 16 bits of the third are a digit.
    Type(U"-x\U000100301");
    // The edit holds "-1" by now. Of the pasted text the filter leaves 2345, and the maximum
    // length has room for 23, which also shuts out the 9.
    CopyToClipboard("2\ty345");
    PressKey(ZKey::V, ZModifier::Control);
    Type(U"9");
    EXPECT_EQ(edit.GetText(), "-123");
    edit.AssignText("56789");
    EXPECT_EQ(edit.GetText(), "5678");
}

TEST_F(EditTest, TheMouseSelects)
{
    auto& edit = Add<ZEdit>("Edit", ZString(u"foo-café baz"));
    Open();
    const auto at = [&](int32_t index) {
        return edit.GetClientRect().TopLeft() + ZPoint{edit.GetFont().GetTextWidth(edit.GetText().Left(index)), 4};
    };
    // Ends far left of the edit, which counts as the start of the line.
    Drag(edit, at(3), {-200, 0});
    EXPECT_EQ(edit.GetSelectionRange(), (Range{0, 3}));
    // One pixel doesn't leave the character, so this is a click that only moves the cursor.
    Drag(edit, at(10), {1, 0});
    EXPECT_EQ(edit.GetSelectionRange(), (Range{10, 10}));
    // The hyphen and the blank bound the word, and the accented letter is part of it: 4 to 8.
    DoubleClick(edit, at(6));
    EXPECT_EQ(edit.GetSelectionRange(), (Range{4, 8}));
}

TEST_F(EditTest, QuickClicksOnItsBarAndItsButtonSelectNoWord)
{
    ZString text;
    for (int i = 0; i < 100; ++i)
        text += "word\n";
    // A hundred lines in a multi-line edit give the scroll bar something to scroll. The bar and
    // the "Show" button are found inside the edit, and double clicks on them mustn't count as
    // clicks on its text.
    auto& edit = AddClient<ZPasswordEdit>("Edit", text);
    edit.SetMultiLine(true);
    Open();
    for (const char* part : {"VScrollBar", "Show"}) {
        DoubleClick(*edit.FindControl(part));
        EXPECT_FALSE(edit.HasSelection()) << part;
    }
}

TEST_F(EditTest, TheMouseNeverPartsACharacter)
{
    auto& edit = Add<ZEdit>("Edit");
    Open();
    edit.AssignText(u"ae\u0301b");
    const auto offsetOf = [&](int32_t index) { return edit.GetFont().GetTextWidth(edit.GetText().Left(index)); };
    // Indexes 1 to 3 are one character, the e and its accent. Left of its middle the place is 1,
    // right of it 3, but not 2.
    const int32_t middle = (offsetOf(1) + offsetOf(3)) / 2;
    for (const auto& [offset, expected] : {std::pair(middle - 2, 1), {middle + 2, 3}})
        EXPECT_EQ(edit.CharIndexAt(edit.GetClientRect().TopLeft() + ZPoint{offset, 4}), expected);

    edit.AssignText(u"cafe\u0301 x");
    // The accent is a code unit of its own here, so the word of four letters ends at 5.
    DoubleClick(edit, edit.GetClientRect().TopLeft() + ZPoint{4, 4});
    EXPECT_EQ(edit.GetSelectionRange(), (Range{0, 5}));
}

TEST_F(EditTest, FollowsItsVariable)
{
    ZString text = "a long text";
    auto& edit = Add<ZEdit>("Edit", &text);
    Open();
    PressKey(ZKey::A, ZModifier::Control);
    text = "ab";
    // All 11 characters were selected, and now there are 2. Refresh has to drop the selection and
    // put the cursor at the end: were the selection only cut to 0 to 2, Backspace would leave
    // nothing instead of "a".
    edit.Refresh();
    PressKey(ZKey::Backspace);
    EXPECT_EQ(text, "a");
    Type(U"\U0001F3B5");
    EXPECT_EQ(text, u"a\U0001F3B5");
}

TEST_F(EditTest, EnterGoesToTheDefaultButtonUnlessItIsHandled)
{
    auto& edit = Add<ZEdit>("Edit");
    auto& button = Add<ZButton>("Go", "Go");
    button.MakeDefault();
    Open();
    const int& clicks = Count(button.OnClick);
    PressKey(ZKey::Return);
    // Counting gives OnEnter a handler, and from here TakesReturn is true. Done before the first
    // Return, it would keep that one from the button.
    const int& enters = Count(edit.OnEnter);
    PressKey(ZKey::Return);
    EXPECT_EQ(std::pair(clicks, enters), std::pair(1, 1));
}

TEST_F(EditTest, IsLeftForAnotherControlButNotForItsMenu)
{
    auto& edit = Add<ZEdit>("Edit");
    Add<ZButton>("Next", "Next");
    Open();
    const int& leaves = Count(edit.OnLeave);
    RightClick(edit);
    ASSERT_NE(TopWindow(), &Window());
    PressKey(ZKey::Escape);
    ASSERT_EQ(TopWindow(), &Window());
    EXPECT_EQ(leaves, 0);
    ZPanel other(nullptr, "Other");
    other.windowFlags.autoSaveState = false;
    other.MakeTopLevelWindow(nullptr, "Other");
    other.Open();
    Tick();
    EXPECT_EQ(leaves, 1);
    // Back in the first window the edit has the focus again, so Tab leaves it a second time.
    Window().Activate();
    PressKey(ZKey::Tab);
    EXPECT_EQ(leaves, 2);
}

TEST_F(EditTest, TheCursorWalksThroughWrappedLinesAndScrolls)
{
    ZString text;
    for (int i = 0; i < 500; ++i)
        text += "some words ";
    auto& edit = AddClient<ZEdit>("Edit", text);
    edit.SetMultiLine(true);
    edit.layoutRatio.y = 100;
    Open();
    auto& bar = *static_cast<ZScrollBar*>(edit.FindControl("VScrollBar"));
    // The bar's maximum is the index of the last line, so this many steps lead from the first line
    // to the last.
    for (int i = 0; i < bar.GetMaximum(); ++i)
        PressKey(ZKey::Down);
    // The last line stands at the bottom: with 60 lines and a page of 10, position 50 gives 50 +
    // 10 - 1 = 59.
    EXPECT_EQ(bar.GetPosition() + bar.GetPageSize() - 1, bar.GetMaximum());
    PressKey(ZKey::End);
    EXPECT_EQ(edit.GetCursorPos(), text.Length());
    bar.Home();
    PressKey(ZKey::A, ZModifier::Control);
    // Selecting all moves the cursor to the end but mustn't scroll there.
    EXPECT_EQ(bar.GetPosition(), 0);
}

TEST_F(EditTest, UpdatedLinesAreThoseOfAFreshLayout)
{
    // The fixed seed repeats the same edits, so a failing step can be found again.
    std::mt19937 random(1);
    const ZFont& font = Window().GetFont();
    // No wrapping, no room for even one character, and two widths that wrap after a few.
    for (const std::optional<int32_t> width : {std::optional<int32_t>(), {0}, {30}, {90}}) {
        ZString text;
        ZLineTable lines, fresh;
        lines.Layout(text, font, width);
        for (int i = 0; i < 2000; ++i) {
            // May fall between a letter and its accent, so that lines with a lone accent are
            // tested too.
            const int32_t start = random() % (text.Length() + 1);
            const int32_t removed = std::min<int32_t>(random() % 7, text.Length() - start);
            ZString added;
            for (int count = random() % 7; count > 0; --count)
                added += u"iiWWabcde\u0301  \n"[random() % 13];
            text.Replace(start, removed, added);
            // Update takes the text after the change, with the place and lengths of what was
            // replaced.
            lines.Update(text, font, start, removed, added.Length());
            fresh.Layout(text, font, width);
            ASSERT_TRUE(lines.GetLines() == fresh.GetLines()) << i;
        }
    }
}

TEST_F(EditTest, ASecretStaysOutOfTheSavedState)
{
    auto& edit = Add<ZPasswordEdit>("Secret", ZString("abc"));
    Open();
    EXPECT_EQ(edit.GetDisplayText(), "###");
    // Unmasked on purpose: the state must stay free of the secret even while it is shown.
    Click(*edit.FindControl("Show"));
    EXPECT_EQ(edit.GetDisplayText(), "abc");
    ZXmlItem state;
    edit.SaveWindowState(state);
    EXPECT_FALSE(state.HasAttribute("text"));
}

TEST_F(EditTest, TheOnScreenKeyboardTypesSentencesAndCommitsOnClosing)
{
    auto& edit = Add<ZEdit>("Edit", ZString("a. b"));
    Open();
    const int& changes = Count(edit.OnChange);
    edit.SelectAll();
    Click(*edit.FindControl("Key"));
    ZControl* keyboard = TopWindow();
    ASSERT_NE(keyboard, &Window());
    for (const char* key : {"A", ".", "Spacebar", "B", "C", "BackSpace"})
        Click(*keyboard->FindControl(key));
    // Typing on the keyboard holds OnChange back; closing it posts a single one for all that was
    // typed, the "!" included.
    EXPECT_EQ(changes, 0);
    // The fold button leaves the focus in the edit.
    Click(*keyboard->FindControl("Expand"));
    Type(U"!");
    Click(*keyboard->FindControl("Close"));
    EXPECT_EQ(edit.GetText(), "A. B!");
    EXPECT_EQ(changes, 1);

    // A message or another program interrupts the typing, and confirms nothing.
    const int& enters = Count(edit.OnEnter);
    Click(*edit.FindControl("Key"));
    Type(U"?");
    {
        // Belongs to the window under test, and lives only in this block so that it is gone before
        // the next interruption.
        ZPanel message(nullptr, "Message");
        message.windowFlags.autoSaveState = false;
        message.MakeTopLevelWindow(&Window(), "Message");
        message.ShowWindow();
        Tick();
        EXPECT_EQ(edit.GetText(), "A. B!?");
        EXPECT_EQ(enters, 0);
    }
    Click(*edit.FindControl("Key"));
    Type(U"!");
    m_desktop.focusOtherProgram();
    Tick();
    EXPECT_EQ(edit.GetText(), "A. B!?!");
    EXPECT_EQ(enters, 0);
    // The edit keeps its focus within the window although another program is in front.
    EXPECT_TRUE(edit.HasFocus());
}
