/*
 * Drives a piano keyboard with simulated clicks, wheel turns and keys, and checks the marks,
 * current key, scroll position and zoom that result. The last two tests go on to the editors that
 * write a frequency or a time into a text field. Expectations build on each other within a test,
 * so the order of the input matters.
 */
#include "gui/controls/piano.h"
#include "gui/controls/edit.h"
#include "gui/controls/scroll_bar.h"
#include "gui/controls/selector.h"
#include "gui/controls/value_editors.h"
#include "gui/core/input_router.h"
#include "gui/core/testing/control_test.h"
#include "gui/describe/unit_links.h"

using namespace std::chrono_literals;

class PianoTest : public ControlTest {
protected:
    // Two pixels below the top, where a black key is hit if one lies at x: x 12 gives key 1.
    static ZPoint Upper(const ZPiano& piano, int32_t x) { return piano.GetClientRect().TopLeft() + ZPoint{x, 2}; }
    static ZPoint Lower(const ZPiano& piano, int32_t x)
    {
        // Sixteen pixels above the bottom, below the black keys: x 14 is still key 0, and x 16 is
        // already key 2.
        return {piano.GetClientRect().left + x, piano.GetClientRect().bottom - 16};
    }
};

TEST_F(PianoTest, ClicksChooseOrMarkKeys)
{
    auto& piano = Add<ZPiano>("Piano", ZPiano::Scrolling::Zoomer);
    // References to running counters, so the expectations below see totals and not the clicks
    // since the last check.
    const int &changes = Count(piano.OnChange), &clicks = Count(piano.OnKeyClick);
    Open();
    EXPECT_EQ(piano.FindKeyAt(Lower(piano, 14)), 0);
    EXPECT_EQ(piano.FindKeyAt(Lower(piano, 15)), std::nullopt);
    EXPECT_EQ(piano.FindKeyAt(Lower(piano, 16)), 2);
    EXPECT_EQ(piano.FindKeyAt(Upper(piano, 46)), std::nullopt);
    EXPECT_EQ(piano.FindKeyAt(Upper(piano, 112)), 12);

    Click(piano, Upper(piano, 12));
    Click(piano, Upper(piano, 12));
    // The gap beside the keys counts as a click but leaves key 1 current. The second click on key
    // 1 changed nothing either, hence one change for three clicks.
    Click(piano, Lower(piano, 15));
    EXPECT_EQ(piano.GetCurrentKey(), 1);
    EXPECT_EQ(std::pair(changes, clicks), std::pair(1, 3));

    uint8_t marks[12] = {0, 0, 1};
    piano.marks = marks;
    // x 5 marks key 0 and x 20 clears key 2. x 120 is on key 12, past the twelve flags, and must
    // change nothing, so the count rises from 1 to 3.
    for (const int32_t x : {5, 20, 120})
        Click(piano, Lower(piano, x));
    EXPECT_EQ((std::vector{marks[0], marks[2]}), (std::vector<uint8_t>{1, 0}));
    EXPECT_EQ(changes, 3);

    // Drops what was painted so far; a tick without a change must then paint nothing.
    TakePainted(piano);
    Tick();
    EXPECT_TRUE(TakePainted(piano).IsEmpty());
}

TEST_F(PianoTest, ScrollsAndZooms)
{
    auto& piano = Add<ZPiano>("Piano", ZPiano::Scrolling::Zoomer);
    auto& fitted = Add<ZPiano>("Fitted", ZPiano::Scrolling::Fit);
    fitted.keyCount = 12;
    auto& bordered = Add<ZPiano>("Bordered", ZPiano::Scrolling::BorderButtons);
    bordered.FixMinimalSize(ZSize{100, 60});
    Open();

    Wheel(piano, 2);
    EXPECT_EQ(piano.GetScrollPosition(), 40);
    KeyDown(ZKey::Control);
    // The first turn goes down from zoom 1 and must stay there, as 1 is the least.
    for (const auto& [notches, zoom] : {std::pair{-1, 1}, {1, 2}, {1, 3}}) {
        Wheel(piano, notches);
        EXPECT_EQ(piano.GetZoom(), zoom);
    }
    KeyUp(ZKey::Control);
    piano.SetCurrentKey(96, true);
    EXPECT_EQ(piano.FindKeyAt(Upper(piano, piano.GetWidth() / 2 + 5)), 96);

    Wheel(fitted, 1);
    EXPECT_EQ(fitted.FindKeyAt(Lower(fitted, 0)), 0);
    EXPECT_EQ(fitted.FindKeyAt(Lower(fitted, fitted.GetWidth() - 10)), 11);

    // Left at position 0 has nowhere to go, so the 20 comes from Right alone.
    for (const char* button : {"Left", "Right"})
        Click(*bordered.FindControl(button));
    EXPECT_EQ(bordered.GetScrollPosition(), 20);
    bordered.SetScrollPosition(INT32_MAX);
    EXPECT_EQ(bordered.FindKeyAt(Lower(bordered, bordered.GetClientRect().Width() - 2)), 127);
}

TEST_F(PianoTest, SharesScrollPositionAndZoomWithTheProgram)
{
    // The position is kept by the zoomer in one mode and by the piano itself in the other; both
    // must treat a bound variable alike.
    for (const auto scrolling : {ZPiano::Scrolling::BorderButtons, ZPiano::Scrolling::Zoomer}) {
        int32_t position = 300, zoom = 2;
        auto& piano = Add<ZPiano>("Piano", scrolling);
        piano.FixMinimalSize(ZSize{100, 60});
        piano.SetScrollPosition(&position);
        piano.SetZoom(&zoom);
        Open();
        EXPECT_EQ(piano.GetScrollPosition(), 300);
        Wheel(piano, 2);
        EXPECT_EQ(position, 340);
        // Plain values go through to the bound variables, limited to the range: -5 becomes 0 and
        // 100 becomes 16.
        piano.SetScrollPosition(-5);
        piano.SetZoom(100);
        EXPECT_EQ(std::pair(position, zoom), std::pair(0, 16));
        zoom = 0;
        EXPECT_EQ(piano.GetZoom(), 1);
        if (ZControl* bar = piano.FindControl("ScrollBar")) {
            dynamic_cast<ZScrollBar&>(*bar).End(true);
            EXPECT_GT(position, 0);
        }
        // The piano is bound to locals of this turn of the loop, so it must go before they do.
        delete &piano;
    }
}

TEST_F(PianoTest, TheNoteEditorWritesFrequencies)
{
    auto& edit = Add<ZEdit>("Edit", ZString("1 kHz"));
    AddValueEditor(ZFrequencyParameter().GetEditorRequest(), Window(), edit);
    Open();
    auto& piano = dynamic_cast<ZPiano&>(*Window().FindControl("Piano"));
    // 1000 Hz lies about 14.2 semitones above key 69, which is 440 Hz, so the nearest key is 83.
    EXPECT_EQ(piano.GetCurrentKey(), 83);

    // The current key, a B, begins in the middle.
    Click(piano, Lower(piano, piano.GetWidth() / 2 - 16));
    EXPECT_EQ(edit.GetText(), "880.0000");
    Click(*Window().FindControl("Octave down"));
    EXPECT_EQ(edit.GetText(), "440.0000");
    EXPECT_EQ(piano.GetCurrentKey(), 69);
    // An octave up would be 60000; the result stops at 40000.
    edit.SetText("30000");
    Click(*Window().FindControl("Octave up"));
    EXPECT_EQ(edit.GetText(), "40000.0000");

    for (const ZControl* helper : std::initializer_list<ZControl*>{&piano, Window().FindControl("Octave up")}) {
        // Without a focus to begin with, the click on the helper must itself bring the keys to the
        // edit field.
        ZInputRouter::SetFocus(Window(), nullptr);
        Click(*helper);
        Type(U"7");
        EXPECT_EQ(edit.GetText(), "7");
    }
}

TEST_F(PianoTest, TheTimeEditorWritesNoteLengthsAndTaps)
{
    auto& edit = Add<ZEdit>("Edit");
    auto& editor = Add<ZTimeSyncEditor>(edit);
    Open();
    auto& sync = dynamic_cast<ZSelector&>(*editor.FindControl("Sync"));
    for (const auto& [index, text] : {std::pair{16, "500.0000"}, {15, "333.3333"}, {38, "96000.0000"}}) {
        Click(sync, sync.GetItemRect(index).TopLeft());
        EXPECT_EQ(edit.GetText(), text);
    }
    // The tap at 1505 comes 5 ms after the last one and replaces it. At 2200 the mean is (2200 -
    // 1000) / 2 = 600. The pause of 2001 ms then starts a new series, whose first tap leaves the
    // text alone.
    const std::pair<std::chrono::milliseconds, const char*> taps[] = {{1000ms, "96000.0000"}, {1500ms, "500 ms"},
        {1505ms, "505 ms"}, {2200ms, "600 ms"}, {4201ms, "600 ms"}, {4501ms, "300 ms"}};
    for (const auto& [time, text] : taps) {
        editor.Tap(time);
        EXPECT_EQ(edit.GetText(), text);
    }
}
