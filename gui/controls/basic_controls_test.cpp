/*
 * Drives buttons, check boxes, tiles, progress bars and scrolling containers with simulated mouse,
 * wheel and keyboard input and checks the values, colours and positions that result. Typically a
 * test adds its controls, opens the window, sends input and then compares. The references that
 * Count returns go on counting while input is sent, so one reference serves several comparisons.
 * Some events come from a queue, which is why a few tests call Tick or WaitUntil before they look.
 * The tests that read pixels have a fixture of their own, which fixes the styles.
 */
#include "data/tree/xml_item.h"
#include "gui/controls/check_box.h"
#include "gui/controls/collapsible_container.h"
#include "gui/controls/container.h"
#include "gui/controls/edit.h"
#include "gui/controls/progress_bar.h"
#include "gui/controls/scroller_container.h"
#include "gui/core/testing/control_test.h"
#include "gui/describe/description.h"
#include "gui/style/textured_styles.h"
#include <cmath>

using ButtonTest = ControlTest;

TEST_F(ButtonTest, ClicksOnlyWhenReleasedOverIt)
{
    auto& button = Add<ZButton>("Go", "Go");
    auto& status = Add<ZStatic>("Status", "a");
    Open();
    // Through the base, as for whoever knows no more than a control.
    const int& clicks = Count(static_cast<ZControl&>(button).OnClick);
    DoubleClick(button);
    EXPECT_EQ(clicks, 2);
    // The release comes 200 pixels below the press and so outside the button: it adds no click,
    // and the pressed look must not stay behind.
    Drag(button, {}, {0, 200});
    EXPECT_EQ(clicks, 2);
    EXPECT_FALSE(button.GetDrawFlags() & ZDraw_Pressed);
    PressKey(ZKey::Return);
    EXPECT_EQ(clicks, 3);

    // The new caption and the layout come while the button is held down. OnPlacementChanged finds
    // the button where it was, so the press survives and the release still clicks.
    Press(button);
    status.SetCaption("another text");
    Window().RequestLayout();
    Release();
    EXPECT_EQ(clicks, 4) << "a layout that leaves the button in place";
}

// The handler changes the caption at the first release. The second half of the double click then
// meets a button that stands for another command and must not count, while a separate click
// afterwards does.
TEST_F(ButtonTest, ADoubleClickDoesntPressTheCommandThatTheButtonHasBecome)
{
    auto& button = Add<ZButton>("Download", "Download");
    button.OnInput.AddHandler(this, [&](ZInputArgs& args) {
        if (args.event.kind == ZInput::LeftUp)
            button.SetCaption("Stop download");
    });
    Open();
    const int& clicks = Count(button.OnClick);
    DoubleClick(button);
    EXPECT_EQ(clicks, 1);
    Click(button);
    EXPECT_EQ(clicks, 2);
}

TEST_F(ButtonTest, SpacePressesOnlyWhatHasTheFocus)
{
    auto& box = Add<ZCheckBox>("Box", "Box");
    auto& button = Add<ZButton>("Go", "Go");
    button.MakeDefault();
    Open();
    const int& clicks = Count(button.OnClick);
    // The blank goes down in the check box and comes up in the button. The button has not seen the
    // press, so it must not click, while the box still ends up checked.
    KeyDown(ZKey::Space);
    button.SetFocus();
    KeyUp(ZKey::Space);
    EXPECT_TRUE(box.IsChecked());
    // A blank with Alt must not press the button even though it has the focus now.
    PressKey(ZKey::Space, ZModifier::Alt);
    EXPECT_EQ(clicks, 0);
    PressKey(ZKey::Space);
    EXPECT_EQ(clicks, 1);
}

TEST_F(ButtonTest, ADefaultButtonIsHighlightedWhereReturnPressesIt)
{
    auto& button = Add<ZButton>("Ok", "Ok");
    button.MakeDefault();
    Add<ZButton>("Cancel", "Cancel");
    Add<ZCheckBox>("Box", "Box");
    Add<ZContainer>("Tile").tabStop = true;
    Add<ZEdit>("Line");
    Add<ZEdit>("Lines").SetMultiLine(true);
    Open();
    // Adds up how often the button looks primary when Return is pressed. Comparing the sum with
    // the real clicks after each control shows at which one the look and the effect part ways.
    int clicks = 0;
    const int& allClicks = Count(button.OnClick);
    for (ZControl* control : Window().GetChildren()) {
        control->SetFocus();
        clicks += button.GetStyleState().isPrimary;
        PressKey(ZKey::Return);
        EXPECT_EQ(clicks, allClicks) << control->name.ToUtf8();
    }
    // Keeps the loop from passing with no highlight at all. The button itself accounts for one, so
    // exactly one of the other controls leaves Return to it.
    EXPECT_EQ(clicks, 2);
}

TEST_F(ButtonTest, SwitchesShareAVariable)
{
    int32_t mode = 1;
    ZButton* buttons[2];
    for (int32_t i : {0, 1}) {
        buttons[i] = &Add<ZButton>("Mode", "Mode");
        buttons[i]->switchable = buttons[i]->colored = true;
        buttons[i]->unswitchable = i == 0;
        buttons[i]->BindSwitchVariable(&mode);
        buttons[i]->SetSwitchedValue(i);
    }
    Open();
    // The variable starts at 1. Clicking button 1 leaves it there, as that button is on and not
    // unswitchable. Button 0 then writes its value 0, and its second click switches it off again
    // and writes the unswitched value, -1. The last click brings back 1. Button 1 must be green
    // just when the variable holds its value.
    for (const auto& [clicked, expected] : {std::pair{1, 1}, {0, 0}, {0, -1}, {1, 1}}) {
        Click(*buttons[clicked]);
        EXPECT_EQ(mode, expected);
        EXPECT_EQ(buttons[1]->GetCaption().color, mode == 1 ? ZStdColor::Green : ZStdColor::Red);
    }
}

TEST_F(ButtonTest, OnlyAFramedSwitchIsColoredAndNoneIsThePrimaryCommand)
{
    // Gives controls the reader of descriptions.
    ZGuiTypeRegistry::Get();
    ZXmlItem description;
    description.SetAttribute("font", "large2");
    description.SetAttribute("switchable", true);
    description.SetAttribute("buttoncolored", true);
    auto& button = Add<ZButton>("Mode", "Mode");
    // The large font alone would make the button primary, but a switch is excluded from that. It
    // is off in both rounds, hence red with a frame; without one the caption keeps the normal text
    // colour.
    for (const bool isFramed : {true, false}) {
        description.SetAttribute("showbackground", isFramed);
        button.ReadDescription(description);
        EXPECT_FALSE(button.GetStyleState().isPrimary);
        EXPECT_EQ(button.GetCaption().color, isFramed ? ZStdColor::Red : ZStdColor::Text);
    }
}

TEST_F(ButtonTest, EnterEndsADialogWithItsDefaultButton)
{
    Open();
    // Either button can be the default one, so the result shows that Return went to the default
    // button and not simply to the first.
    for (const ZModalResult wanted : {ZModal_Ok, ZModal_Cancel}) {
        ZControl dialog(nullptr, "Dialog");
        dialog.MakeTopLevelWindow(&Window(), "Question");
        dialog.windowFlags.autoSaveState = false;
        auto* field = new ZControl(&dialog, "Field");
        field->minimalClientSize = {50, 20};
        dialog.SetClientControl(field);
        AddCancelButton(dialog, wanted);
        // Has to be set up before ShowModal, which returns only once the dialog has ended. The
        // focus is put on a plain control, so that Return reaches the default button without the
        // button having the focus.
        WhenModal([&](ZControl&) {
            field->SetFocus();
            PressKey(ZKey::Return);
        });
        EXPECT_EQ(dialog.ShowModal(), wanted);
    }
}

TEST_F(ButtonTest, AHandlerMayDeleteAButtonWithAModalValue)
{
    auto& button = Add<ZButton>("Ok", ZStdButton::Ok);
    Open();
    // With a modal value the handlers run inside ZButton::Click, so the button disappears in the
    // middle of its own method, which must not touch it afterwards.
    button.OnClick.AddHandler(this, [&button] { delete &button; });
    Click(button);
    EXPECT_TRUE(Window().GetChildren().empty());
}

TEST_F(ButtonTest, ARepeaterRunsUntilItIsDisabled)
{
    auto& button = Add<ZRepeaterButton>("More", "+");
    Open();
    const int& clicks = Count(button.OnClick);
    Press(button);
    // The first click comes with the press itself and not with the release.
    EXPECT_GE(clicks, 1);
    ASSERT_TRUE(WaitUntil([&] { return clicks >= 2; }));
    button.SetEnabled(false);
    // Lets clicks that are already in the queue arrive before the count is taken.
    Tick();
    const int before = clicks;
    ZTimer later;
    const int& ticks = Count(later.OnTick);
    // After its first repeat the button waits 450 ms at most, so a timer that still ran would
    // click within these 500 ms.
    later.Start(500);
    ASSERT_TRUE(WaitUntil([&] { return ticks > 0; }));
    EXPECT_EQ(clicks, before);
}

class ColorTest : public ControlTest {
protected:
    // The expected pixel values depend on the styles, so these tests choose theirs explicitly.
    ColorTest()
        : ControlTest(std::make_shared<ZTexturedStyles>())
    {
    }
};

TEST_F(ColorTest, AHighlightFollowsTheStateOfItsButton)
{
    auto& button = Add<ZButton>("Flat", "Flat");
    button.SetFramed(false);
    Open();
    const ZColor background = PixelAt(button, {8, 4});
    // How much of the highlight is seen, from 0 to 255.
    const auto look = [&] {
        button.Invalidate();
        Tick();
        // Red of full strength over the background gives background + (255 - background) * alpha /
        // 255. Solving that for alpha makes the result independent of the background, as long as
        // its red is below 255.
        return std::lround(255.0 * (PixelAt(button, {8, 4}).red - background.red) / (255 - background.red));
    };
    // The values follow from ZButton::GetHighlight. In the last case a pressed button goes from
    // 255 to 127 by pressedAlpha, to 115 by the weak highlight's 230 and to 57 by highlightAlpha.
    // The third case shows that a pressedAlpha of 0 removes even a strong highlight. The tolerance
    // of 2 absorbs rounding.
    const struct {
        bool isStrong;
        uint8_t pressedAlpha, highlightAlpha;
        int idle, hot, pressed;
    } cases[] = {
        {false, 255, 255, 0, 29, 229},
        {true, 255, 255, 255, 99, 255},
        {true, 0, 255, 255, 99, 0},
        {false, 127, 127, 0, 14, 57},
    };
    for (const auto& c : cases) {
        button.highlightColor = ZColor::Rgb(255, 0, 0);
        button.isHighlightStrong = c.isStrong;
        button.pressedAlpha = c.pressedAlpha;
        button.highlightAlpha = c.highlightAlpha;
        // Takes the pointer away from the button, where the case before has left it.
        MoveTo(Window(), ZPoint{200, 250});
        EXPECT_NEAR(look(), c.idle, 2);
        MoveTo(button);
        EXPECT_NEAR(look(), c.hot, 2);
        Press(button);
        EXPECT_NEAR(look(), c.pressed, 2);
        Release();
    }
}

TEST_F(ColorTest, ATileBlendsItsTwoColors)
{
    auto& tile = AddClient<ZContainer>("Tile");
    tile.plateColor = ZColor::Rgb(255, 0, 0);
    tile.secondPlateColor = ZColor::Rgb(0, 0, 255);
    Open();
    const ZRect rect = tile.GetRect();
    const int32_t middle = rect.Width() / 2;
    // The red share falls from the top edge to the bottom one, with half of it left in the middle.
    // The samples are taken at half the width to stay clear of the rounded corners.
    EXPECT_NEAR(PixelAt(tile, {middle, 0}).red, 255, 5);
    EXPECT_NEAR(PixelAt(tile, {middle, rect.Height() / 2}).red, 127, 2);
    EXPECT_NEAR(PixelAt(tile, {middle, rect.bottom}).red, 0, 5);
    // The corners stay round.
    EXPECT_LT(PixelAt(tile, {0, 0}).red, 100);
}

using CheckBoxTest = ControlTest;

TEST_F(CheckBoxTest, TogglesAndGoesBackToItsDefault)
{
    // Not one of the three states. The expectations below show that it counts as 2: the first
    // click goes on to 0, and 2 is also the default that comes back in the end.
    uint8_t state = 5;
    auto& box = Add<ZCheckBox>("Box", "Box", &state);
    box.threeState = true;
    Open();
    const int& changes = Count(box.OnChange);
    for (const int expected : {0, 1, 2, 0}) {
        Click(box);
        EXPECT_EQ(state, expected);
    }
    // A right click with Ctrl held restores the default. It counts as a change as well, which
    // makes five with the four clicks.
    KeyDown(ZKey::Control);
    RightClick(box);
    EXPECT_EQ(state, 2);
    EXPECT_EQ(changes, 5);
}

TEST_F(CheckBoxTest, ADamagedStateLeavesABoolABool)
{
    bool isOn = false;
    auto& box = Add<ZCheckBox>("Box", "Box", &isOn);
    ZXmlItem item;
    // A bool may hold nothing but 0 or 1, so a number from a saved state must not be written into
    // its byte as it is.
    item.SetAttribute("check", 77);
    box.LoadWindowState(item);
    EXPECT_EQ(box.GetState(), ZCheckState::On);
}

TEST_F(CheckBoxTest, AGroupKeepsOneChecked)
{
    ZRadioGroup group;
    ZCheckBox* boxes[3];
    // The three boxes start out checked, so the group itself has to switch the surplus ones off.
    for (ZCheckBox*& box : boxes)
        group.Add(*(box = &Add<ZCheckBox>("Box", "Box", 1)));
    Open();
    EXPECT_FALSE(boxes[1]->IsChecked());
    // The group must cope with a member that goes away before it does.
    delete boxes[2];
    // The second round clicks the box that is already checked: it must stay the current one, as a
    // group is not left without a choice.
    for (int i = 0; i < 2; ++i) {
        Click(*boxes[1]);
        EXPECT_FALSE(boxes[0]->IsChecked());
        EXPECT_EQ(group.GetCurrent(), boxes[1]);
    }
}

TEST_F(ControlTest, AClickOnATilesPictureFlipsItOnce)
{
    auto& tile = Add<ZContainer>("Tile");
    auto& picture = tile.AddLayout<ZSideLayout>(ZSide::Top).Add<ZStatic>("Picture", "Picture");
    auto& link = tile.AddLayout<ZSideLayout>(ZSide::Top).Add<ZButton>("Link", "www");
    Open();
    const int& refusals = Count(tile.OnUnavailableClick);
    // A tile that can't be selected reports the click on its picture as refused, and does so once.
    Click(picture);
    EXPECT_EQ(refusals, 1);
    EXPECT_FALSE(tile.IsSelected());
    tile.selectable = true;
    // A flip on the picture's click and none on the link's leaves the tile selected. If the
    // picture flipped it twice, or the link flipped it too, it would end up unselected.
    Click(picture);
    Click(link);
    EXPECT_TRUE(tile.IsSelected());
}

TEST_F(ControlTest, AProgressBarShowsItsLastPosition)
{
    auto& bar = Add<ZProgressBar>("Bar");
    Open();
    bar.SetPosition(97, true);
    TakePainted(bar);
    bar.SetPosition(100);
    bool isPainted = false;
    // TakePainted hands out the painted area and forgets it, so the flag has to remember a paint
    // that was seen once.
    EXPECT_TRUE(WaitUntil([&] { return isPainted = isPainted || !TakePainted(bar).IsEmpty(); }));
    // An empty range has no share to compute, since it would be 0 / 0. It must count as complete.
    bar.SetRangeAndPosition(3, 3, 3);
    EXPECT_EQ(bar.GetStyleState().value, 1);
}

using ScrollTest = ControlTest;

TEST_F(ScrollTest, ThePageStaysInTheRange)
{
    auto& bar = AddClient<ZScrollBar>("Bar");
    // The range 0 to 4 has five positions, so the page of 10 shrinks to 5. Then there is nothing
    // to scroll: the position becomes 0 and the bar is disabled.
    bar.SetRange(0, 4, 3, 10);
    EXPECT_EQ(std::pair(bar.GetPosition(), bar.GetPageSize()), std::pair(0, 5));
    EXPECT_FALSE(bar.IsEnabled());
    // The last page begins at 99 - 20 + 1 = 80, which cuts off the wanted 95.
    bar.SetRange(0, 99, 95, 20);
    EXPECT_EQ(bar.GetPosition(), 80);
    bar.Home();
    // The end is exclusive: a page of 20 that ends at 55 begins at 35. The next range, 5 to 60, is
    // longer than a page, and then its start wins.
    bar.ScrollIntoView(50, 55);
    EXPECT_EQ(bar.GetPosition(), 35);
    bar.ScrollIntoView(5, 60);
    EXPECT_EQ(bar.GetPosition(), 5);
}

TEST_F(ScrollTest, TheThumbFollowsThePointerOverAHugeRange)
{
    auto& bar = AddClient<ZScrollBar>("Bar");
    bar.minimalClientSize.width = 12;
    // Multiplied by as little as 2 pixels, this range no longer fits in a signed 32-bit integer,
    // so the thumb's arithmetic needs more room.
    bar.SetRange(0, 1 << 30, 0, 40);
    Open();
    const ZRect thumb = bar.GetStyleState().thumb;
    Drag(bar, ZPoint{4, thumb.top + 3}, {0, 100});
    EXPECT_EQ(bar.GetStyleState().thumb, (thumb + ZPoint{0, 100}));
    // Goes far beyond the end of the track, so the position stops at the last page: (1 << 30) - 40
    // + 1.
    Drag(bar, ZPoint{4, thumb.top + 103}, {0, 300});
    EXPECT_EQ(bar.GetPosition(), (1 << 30) - 39);
    // A click at the upper end takes 2 off, one in the track above the thumb a whole page of 40,
    // and the wheel 2 again. Just below 1 << 30 a float has gaps of 64, so steps this small also
    // show that the position is kept exactly.
    Click(bar, ZPoint{4, 2});
    Click(bar, ZPoint{4, 50});
    Wheel(bar, 1);
    EXPECT_EQ(bar.GetPosition(), (1 << 30) - 39 - 2 - 40 - 2);
}

TEST_F(ScrollTest, AScrollerMovesItsContentAndFollowsTheFocus)
{
    auto& scroller = AddClient<ZScrollerContainer>("Scroller");
    std::vector<ZButton*> buttons;
    for (int i = 0; i < 40; ++i)
        buttons.push_back(&scroller.GetContent().AddLayout<ZSideLayout>(ZSide::Top).Add<ZButton>("Row", "Row"));
    Open();
    ASSERT_EQ(Window().GetHeight(), 300);
    const int32_t top = buttons[0]->GetWindowPosition().y;
    // Without scrollsWithPlainWheel the wheel alone leaves the content in place; with it, a notch
    // moves the content by a sixteenth of the visible height.
    Wheel(*buttons[0], -1);
    EXPECT_EQ(buttons[0]->GetWindowPosition().y, top);
    scroller.scrollsWithPlainWheel = true;
    Wheel(*buttons[0], -1);
    EXPECT_EQ(buttons[0]->GetWindowPosition().y, top - scroller.GetClientRect().Height() / 16);

    buttons[0]->SetFocus();
    // Going back from the first row wraps round to the last, which lies far below the visible part
    // and has to be scrolled in completely.
    PressKey(ZKey::Tab, ZModifier::Shift);
    ASSERT_TRUE(buttons.back()->HasFocus());
    EXPECT_EQ(buttons.back()->GetVisibleRect(), buttons.back()->GetRect());

    // What remains fits into the scroller, so the content must return to the top instead of
    // keeping its old offset.
    scroller.GetContent().DeleteChildren(1);
    Tick();
    EXPECT_EQ(scroller.GetContent().GetWindowPosition().y, top);
}

TEST_F(ScrollTest, ATileThatAKeySwitchesIsInSight)
{
    auto& scroller = AddClient<ZScrollerContainer>("Scroller");
    auto& tile = scroller.GetContent().AddLayout<ZSideLayout>(ZSide::Top).Add<ZContainer>("Tile");
    tile.selectable = tile.tabStop = true;
    tile.minimalClientSize.height = 20;
    auto& space = scroller.GetContent().AddLayout<ZSideLayout>(ZSide::Top).Add<ZPanel>("Space", false);
    space.minimalClientSize.height = 1000;
    Open();
    tile.SetFocus();
    // Pushes the tile out of sight while it keeps the focus. The assertion makes sure of that, as
    // the test would prove nothing otherwise.
    scroller.RevealDescendant(space);
    ASSERT_NE(tile.GetVisibleRect(), tile.GetRect());
    PressKey(ZKey::Space);
    EXPECT_TRUE(tile.IsSelected());
    EXPECT_EQ(tile.GetVisibleRect(), tile.GetRect());
}

TEST_F(ScrollTest, ScrollingChangesNoValueThatComesUnderTheRestingPointer)
{
    auto& scroller = AddClient<ZScrollerContainer>("Scroller");
    scroller.scrollsWithPlainWheel = true;
    auto& space = scroller.GetContent().AddLayout<ZSideLayout>(ZSide::Top).Add<ZPanel>("Space", false);
    space.minimalClientSize.height = 20;
    auto& value = scroller.GetContent().AddLayout<ZSideLayout>(ZSide::Top).Add<ZScrollBar>("Value", ZAxis::Vertical);
    value.minimalClientSize = {100, 1000};
    value.SetRange(0, 99, 50, 20);
    Open();
    const int32_t top = value.GetWindowPosition().y;
    // Two pixels above the value bar: the first notch scrolls the bar under the pointer without
    // the pointer moving.
    const ZPoint pointer = value.GetWindowPosition() + ZPoint{4, -2};
    Wheel(Window(), -1, pointer);
    const int32_t step = top - value.GetWindowPosition().y;
    // The bar is under the pointer by now, but the wheel must go on scrolling the content, with
    // the same step.
    Wheel(Window(), -1, pointer);
    EXPECT_EQ(value.GetWindowPosition().y, top - 2 * step);
    EXPECT_EQ(value.GetPosition(), 50);
    // A hand at the wheel is never quite still.
    Wheel(Window(), -1, pointer + ZPoint{4, 0});
    Wheel(Window(), -1, pointer + ZPoint{8, 0});
    EXPECT_EQ(value.GetWindowPosition().y, top - 4 * step);
    EXPECT_EQ(value.GetPosition(), 50);
    // 13 pixels from the resting place count as a real move, unlike the 4 and 8 before: the
    // content stays and the wheel changes the value.
    Wheel(Window(), -1, pointer + ZPoint{13, 0});
    EXPECT_EQ(value.GetWindowPosition().y, top - 4 * step);
    EXPECT_GT(value.GetPosition(), 50);
}

TEST_F(ScrollTest, IdleBarsCanGiveTheirRoomToTheContent)
{
    auto& scroller = AddClient<ZScrollerContainer>("Scroller", ZAxes<bool>{true, true});
    scroller.hidesIdleBars = true;
    Open();
    // Taken with no bars shown, as the measure from which the cases are a few pixels off.
    const ZRect room = scroller.GetWholeClientRect();
    // With {-50, 1} the content is one pixel too high but leaves 50 in width, enough for the
    // vertical bar. With {0, 1} that bar takes width the content needs. The last case repeats the
    // first to check that bars also disappear again.
    const struct {
        ZSize excess;
        ZAxes<bool> bars;
    } cases[] = {
        {{0, 0}, {false, false}},
        {{-50, 1}, {false, true}},
        {{1, -50}, {true, false}},
        // One bar makes the other necessary.
        {{0, 1}, {true, true}},
        {{1, 0}, {true, true}},
        {{0, 0}, {false, false}},
    };
    for (const auto& [excess, bars] : cases) {
        SCOPED_TRACE(testing::Message() << excess.width << ", " << excess.height);
        scroller.GetContent().FixMinimalSize(ZSize{room.Width() + excess.width, room.Height() + excess.height});
        scroller.Refresh();
        EXPECT_EQ(scroller.GetScrollBar(ZAxis::Horizontal).IsVisible(), bars.x);
        EXPECT_EQ(scroller.GetScrollBar(ZAxis::Vertical).IsVisible(), bars.y);
        EXPECT_EQ(scroller.GetClientRect() == room, !bars.x && !bars.y);
    }
}

TEST_F(ScrollTest, ALongTextWrapsAndScrolls)
{
    ZString text;
    for (int i = 0; i < 3000; ++i)
        text += "word ";
    auto& viewer = AddClient<ZTextViewer>("Viewer", text, true);
    // The window is asked to be tiny, so its size comes from the text: it has to wrap the 15000
    // characters and still keep below 0.6 of the work area both ways.
    Open({1, 1});
    EXPECT_LT(Window().GetWidth(), Window().GetWorkAreaSizeScaled().width * 0.6);
    EXPECT_LT(Window().GetHeight(), Window().GetWorkAreaSizeScaled().height * 0.6);
    EXPECT_GT(viewer.GetText().GetHeight(), viewer.GetHeight());
    EXPECT_TRUE(viewer.GetScrollBar(ZAxis::Vertical).IsEnabled());
}

TEST_F(ControlTest, FoldingGivesBackWhatUnfoldingTook)
{
    auto& panel = AddClient<ZCollapsibleContainer>("Panel", "Symbols", ZCollapsibleContainer::Options{});
    panel.GetContent().minimalClientSize = {300, 100};
    // Folded before the window opens, so that the width of 100 is granted although the content
    // needs 300.
    panel.collapsed.Set(true);
    Open({100, 200});
    const ZSize folded = Window().GetSize();
    EXPECT_EQ(folded.width, 100);
    Click(*panel.FindControl("Expand"));
    EXPECT_GT(Window().GetWidth(), 300);
    Click(*panel.FindControl("Collapse"));
    EXPECT_EQ(Window().GetSize(), folded);
}

TEST_F(ControlTest, LinkedControlsFollowEachOther)
{
    bool isOn = false;
    auto& box = Add<ZCheckBox>("Box", "Box", &isOn);
    auto& twin = Add<ZCheckBox>("Twin", "Twin", &isOn);
    box.followsStateRestored = true;
    box.LinkToControl(twin);
    // Linking the same pair twice must not make the box count its twin's changes twice.
    box.LinkToControl(twin);
    Open();
    const int &changes = Count(box.OnChange), &restored = Count(box.OnStateRestored);
    // Two toggles give two changes at once, while the events they leave in the queue are merged
    // into a single one.
    twin.Toggle();
    twin.Toggle();
    EXPECT_EQ(changes, 2);
    Tick();
    EXPECT_EQ(changes, 3) << "one from the queue";
    twin.OnStateRestored.ExecuteImmediately({&twin});
    EXPECT_EQ(restored, 1);
    // The pointer goes to the box first, and the twin's painted area is emptied after that. What
    // is painted later then comes from the shared variable and not from the pointer.
    MoveTo(box);
    TakePainted(twin);
    box.Toggle();
    Tick();
    EXPECT_FALSE(TakePainted(twin).Intersected(twin.GetRect()).IsEmpty());
}
