/*
 * Drives the value controls with simulated mouse, wheel and keys, and checks the variables behind
 * their links. Links made by the fixture write straight into its members, so a test can also
 * change a member behind the control's back and then ask for a repaint. Count gives a reference to
 * a running counter, which is read after the actions. Requests for typed text end in the fixture's
 * entry, where a test confirms them by hand.
 */
#include "data/tree/xml_item.h"
#include "gui/controls/button.h"
#include "gui/controls/popup_menu.h"
#include "gui/controls/rotator.h"
#include "gui/controls/selector.h"
#include "gui/controls/statics.h"
#include "gui/controls/switcher.h"
#include "gui/controls/tracker.h"
#include "gui/controls/value_choice.h"
#include "gui/core/global_settings.h"
#include "gui/core/popup_window.h"
#include "gui/core/services.h"
#include "gui/core/testing/control_test.h"
#include "gui/describe/named_value.h"
#include "gui/describe/unit_links.h"

// The links of these tests go from 0 to 4000, so that a notch is 1.
class ValueControlTest : public ControlTest {
protected:
    explicit ValueControlTest(double displayScale = 1)
        : ControlTest(std::make_shared<ZPlainStyle>(), displayScale)
    {
        // No window opens, so the control gets null and the test calls confirm itself. The lambda
        // holds this fixture, which is why the destructor has to take it out of the global
        // services.
        ZGuiServices::Get().openTextEntry = [this](ZControl&, const ZTextEntry& opened) {
            entry = opened;
            return nullptr;
        };
    }
    ~ValueControlTest() override
    {
        ZGuiServices::Get().openTextEntry = nullptr;
        // The settings are global too, and a changed one would reach the next test.
        ZGlobalSettings::Get() = {};
    }

    // The link resets to what the variable held when the link was made. Later assignments leave
    // that default alone, so value goes back to 1000 and maximum to 3000.
    static ZLinkHandle Link(double& variable) { return std::make_unique<ZDoubleParameter>(&variable, 0, 4000); }
    // The controls made with Names share one index, so a test with two of them would see both
    // move.
    ZLinkHandle Names(ZStringArray names = {"a", "b", "c", "d", "e"})
    {
        return std::make_unique<ZNamedValue>(std::move(names), &index);
    }
    // The point of a tracker for a position.
    static ZPoint At(const ZControl& tracker, double position)
    {
        // The last pixel stands for position 1, hence the width less one.
        const ZRect track = tracker.GetClientRect();
        return {track.left + int32_t(position * (track.Width() - 1)), track.bottom};
    }
    ZPopupMenu* Menu() const { return dynamic_cast<ZPopupMenu*>(TopWindow()); }
    void Choose(int32_t row)
    {
        // A failed ASSERT leaves only this helper, and the calling test runs on.
        ASSERT_TRUE(Menu());
        Click(*Menu(), Menu()->GetItemRect(row).TopLeft() + ZPoint{3, 3});
    }

    double value = 1000, maximum = 3000;
    int32_t index = 0;
    // Empty until a control asks for text, so a false entry proves that none was opened.
    std::optional<ZTextEntry> entry;
};

// --- What all share ---

TEST_F(ValueControlTest, TheRightButtonResetsOrOpensTheMenu)
{
    auto& knob = Add<ZRotator>("Knob", Link(value));
    Open();
    // Control alone turns the setting round: it resets when a plain click would open the menu, and
    // the other way about. Control with Shift is no reset.
    const struct {
        bool rightClickDefault;
        std::vector<ZKey> keys;
        bool resets;
    } cases[] = {{false, {}, false}, {false, {ZKey::Control}, true}, {false, {ZKey::Control, ZKey::Shift}, false},
        {true, {}, true}, {true, {ZKey::Control}, false}};
    const int& changes = Count(knob.OnChange);
    for (const auto& c : cases) {
        value = 7;
        ZGlobalSettings::Get().rightClickDefault = c.rightClickDefault;
        for (const ZKey key : c.keys)
            KeyDown(key);
        RightClick(knob);
        for (const ZKey key : c.keys)
            KeyUp(key);
        EXPECT_EQ(value, c.resets ? 1000 : 7);
        // The menu's first row resets as well, so both ways end at 1000, with one change for each
        // of the five cases.
        if (!c.resets)
            Choose(0);
        EXPECT_EQ(value, 1000);
    }
    EXPECT_EQ(changes, 5);
}

TEST_F(ValueControlTest, StateHoldsWhatIsNotTheDefault)
{
    auto& tracker = Add<ZTracker>("Range", Link(value), Link(maximum));
    const int &restored = Count(tracker.OnStateRestored), &changes = Count(tracker.OnChange);
    ZXmlItem state;
    value = 20;
    EXPECT_TRUE(tracker.SaveWindowState(state));
    // The maximum still has its default of 3000, so it leaves no element behind.
    EXPECT_FALSE(state.HasSubItem("MaxValue"));

    // The maximum moves away from its default to show that loading a state without "MaxValue"
    // brings 3000 back.
    value = maximum = 500;
    tracker.LoadWindowState(state);
    EXPECT_EQ(std::pair(value, maximum), std::pair(20.0, 3000.0));
    tracker.LoadDefaultState();
    EXPECT_EQ(value, 1000);
    EXPECT_EQ(std::pair(restored, changes), std::pair(2, 0));

    // The state still holds the element "Value", but "selected" wins. An index of 99 stops at the
    // last of five names.
    state.SetAttribute("selected", 99);
    Add<ZSwitcher>("Switcher", Names()).LoadWindowState(state);
    EXPECT_EQ(index, 4);
}

TEST_F(ValueControlTest, ADescriptionMakesTheLinks)
{
    // The service is global, so the old reader is kept and put back right after the knob has read
    // its item.
    const auto reader = std::exchange(ZGuiServices::Get().readDescription, [](ZControl&, const ZXmlItem&) { });
    ZXmlItem item("knob");
    item.SetAttribute("label", "Width");
    for (const auto& [name, number] : {std::pair{"value", 2}, {"maxvalue", 7}}) {
        ZXmlItem& link = item.AddSubItem(name);
        link.SetAttribute("type", "int");
        link.SetAttribute("max", 9);
        link.SetAttribute("value", number);
    }
    auto& knob = Add<ZRotator>("Knob");
    knob.ReadDescription(item);
    ZGuiServices::Get().readDescription = reader;
    EXPECT_EQ(knob.GetCaption().GetText(), "2 .. 7");
    EXPECT_EQ(knob.GetParameterName(), "Width");
}

TEST_F(ValueControlTest, CrossedEndsAreExchangedEvenIfAHandlerDeletesTheControlInItsPaint)
{
    const ZControlPtr tracker(&Add<ZTracker>("Range", Link(value), Link(maximum)));
    Open();
    // The value now lies above the maximum of 3000. While crossed ends are allowed, neither
    // Refresh nor the paint in Tick touches them.
    value = 3500;
    tracker->allowsCrossedEnds = true;
    tracker->Refresh();
    Tick();
    EXPECT_EQ(value, 3500);

    tracker->allowsCrossedEnds = false;
    tracker->OnChange.AddHandler(this, [&] { delete tracker.Get(); });
    // Invalidate leaves the ends alone, unlike Refresh, so the exchange happens inside the paint.
    // Both variables are already written when the handler deletes the tracker.
    tracker->Invalidate();
    Tick();
    EXPECT_EQ(std::pair(value, maximum), std::pair(3000.0, 3500.0));
    EXPECT_FALSE(tracker);
}

TEST_F(ValueControlTest, TypedTextBecomesTheValue)
{
    auto* button = new ZValueButton(&Window(), "Gain", Link(value));
    AddLabeledControl(Window(), "Gain", *button);
    const int& changes = Count(button->OnChange);
    // A third has more digits than the text shows. Confirming the text unchanged must keep the
    // exact number and count as no change.
    value = 1000.0 / 3;
    Open();
    DoubleClick(*button);
    ASSERT_TRUE(entry);
    EXPECT_EQ(entry->title, "Enter new value : Gain");
    entry->confirm(entry->text);
    EXPECT_EQ(value, 1000.0 / 3);
    entry->confirm("99999");
    EXPECT_EQ(value, 4000);
    EXPECT_EQ(changes, 1);

    // The test keeps the entry beyond the life of the button, and a late confirmation must write
    // nothing.
    delete button;
    entry->confirm("5");
    EXPECT_EQ(value, 4000);
}

TEST_F(ValueControlTest, TheBarRunsFromTheReferenceToTheValue)
{
    // The value at 0.2 lies below the reference at 0.5, so the bar covers 0.2 to 0.5. The probes
    // stand just inside and outside both edges, and the pixel at 0.05 gives the background to
    // compare with.
    ZDoubleParameter link(0.2);
    link.referencePosition = 0.5;
    auto& button = Add<ZValueButton>("Pan", link);
    Open();
    const auto hasBar
        = [&](double position) { return PixelAt(button, At(button, position)) != PixelAt(button, At(button, 0.05)); };
    EXPECT_EQ(
        (std::vector{hasBar(0.18), hasBar(0.22), hasBar(0.48), hasBar(0.52)}), (std::vector{false, true, true, false}));
}

TEST_F(ValueControlTest, ControlsWithoutALinkBearAllInput)
{
    const std::vector<ZControl*> controls{&Add<ZSwitcher>("a"), &Add<ZTracker>("b"), &Add<ZVerticalTracker>("c"),
        &Add<ZRotator>("d"), &Add<ZValueButton>("e"), &Add<ZSelector>("f")};
    Open();
    for (ZControl* control : controls) {
        for (const auto button : {ZMouseButton::Left, ZMouseButton::Middle, ZMouseButton::Right}) {
            Drag(*control, {}, {2, -2}, button);
            DoubleClick(*control, {}, button);
        }
        Wheel(*control, 1);
        for (const ZKey key : {ZKey::Up, ZKey::End, ZKey::Return, ZKey::Right})
            PressKey(key);
        // No menu or list may open, whatever the input.
        EXPECT_EQ(TopWindow(), &Window());
    }
    EXPECT_FALSE(entry);
}

// --- Switcher and the list of values ---

TEST_F(ValueControlTest, ASwitcherStepsAndStopsAtItsEnds)
{
    auto& switcher = Add<ZSwitcher>("Switcher", Names({"a", "b", "c", "A long name"}));
    const int& changes = Count(switcher.OnChange);
    Open({1, 1});
    // Measured while the short name "a" is chosen. It must be the same later with "A long name",
    // so the width fits the longest name and the layout does not jump.
    const int32_t width = switcher.GetMinimalSize().width;
    Click(*switcher.FindControl("Right"));
    EXPECT_EQ(index, 1);
    EXPECT_EQ(TopWindow(), &Window());
    Wheel(switcher, 1);
    PressKey(ZKey::Up);
    PressKey(ZKey::Up);
    // The click, the wheel and the first Up go from 0 to 3. The second Up finds the last name,
    // moves nothing and is not counted.
    EXPECT_EQ(std::pair(index, changes), std::pair(3, 3));
    switcher.RequestLayout();
    EXPECT_EQ(switcher.GetMinimalSize().width, width);
    Click(*switcher.FindControl("Left"));
    PressKey(ZKey::Down);
    EXPECT_EQ(index, 1);
}

TEST_F(ValueControlTest, ASwitcherListsItsValues)
{
    auto& switcher = Add<ZSwitcher>("Switcher", Names({"a", "", "c", "d"}));
    const int& changes = Count(switcher.OnChange);
    Open();
    Click(switcher);
    ASSERT_TRUE(Menu());
    // The empty name gets no row, so from there on rows and indices differ: row 2 is "d", which
    // has index 3.
    EXPECT_EQ(Menu()->GetCount(), 3);
    EXPECT_EQ(Menu()->GetItem(0).GetCaption().font, ZStdFont::Bold);
    Choose(2);
    EXPECT_EQ(index, 3);

    PressKey(ZKey::Space);
    ASSERT_TRUE(Menu());
    // The way back is translated as well, from index 3 to row 2.
    EXPECT_EQ(Menu()->GetCurrentIndex(), 2);
    PressKey(ZKey::Escape);
    EXPECT_EQ(TopWindow(), &Window());
    EXPECT_EQ(std::pair(index, changes), std::pair(3, 1));

    // A link with this many steps is beyond a list, so the same click asks for text.
    switcher.SetValueLink(std::make_unique<ZIntegerParameter>(&index, 0, INT32_MAX));
    Click(switcher);
    EXPECT_FALSE(Menu());
    EXPECT_TRUE(entry);
}

TEST_F(ValueControlTest, GroupsAreAPanelWhereTheScreenHasRoom)
{
    auto& switcher = Add<ZSwitcher>("Switcher", Names({"Drums # Kick", "Drums # Snare", "Bass # Pick"}));
    Open();
    Click(switcher);
    ASSERT_TRUE(dynamic_cast<ZPopupWindow*>(TopWindow()));
    // An item of the panel is found by its index as its name.
    Click(*TopWindow()->FindControl("2"));
    EXPECT_EQ(index, 2);
    EXPECT_EQ(TopWindow(), &Window());

    // The keys begin at the current value.
    PressKey(ZKey::Return);
    PressKey(ZKey::Up);
    PressKey(ZKey::Return);
    EXPECT_EQ(index, 1);

    // All 200 texts share one group, whose column is too tall for the screen, so a menu takes the
    // place of the panel.
    switcher.SetValueLink(Names(ZStringArray(200, "Drums # Kick")));
    Click(switcher);
    EXPECT_TRUE(Menu());
}

TEST(ValueGroups, FollowMarkersOrFirstWords)
{
    // Twenty texts make a long list. The filling also supplies the neighbours with a common first
    // word that such a list needs before it is grouped.
    const auto padded = [](ZStringArray texts) {
        texts.resize(20, "Z z");
        return texts;
    };
    // The first list shows that case and spaces round the marker do not count, and that a text
    // without it stands under no header. The second is one text too short, the third has only four
    // neighbours alike. In the fourth the 13 filling texts permit grouping, so four neighbours
    // suffice for Room, and a text whose rest begins with a small letter stays whole.
    const struct {
        ZStringArray texts;
        const char* expected;
    } cases[] = {
        {{"Drums # Kick", "drums  #  Snare", "", "Off", "Bass # Pick"}, "Drums:Kick,Snare,|:Off,|Bass:Pick,|"},
        {ZStringArray(19, "Room A"), ""},
        {{"A 1", "A 2", "A 3", "A 4", "B", "C", "D", "E", "F", "G", "H", "I", "J", "K", "L", "M", "N", "O", "P", "Q"},
            ""},
        {padded({"Off", "No Way", "Room Big", "Room small", "Room 3", "Room", "Last One"}),
            ":Off,No Way,|Room:Big,Room small,3,Room,|:Last One,|Z:Z z,"},
    };
    for (const auto& c : cases) {
        ZString groups;
        for (const ZValueGroup& group : GroupValues(c.texts)) {
            groups += group.header + ":";
            for (const auto& item : group.items)
                groups += item.text + ",";
            groups += "|";
        }
        // Only the beginning is compared, since the filling makes a long tail. At least one
        // character is taken, because an empty prefix would match whatever groups came out.
        EXPECT_EQ(groups.Left(std::max<int32_t>(strlen(c.expected), 1)), c.expected);
    }
}

// --- Dragging ---

TEST_F(ValueControlTest, ADragHoldsThePointerAndEscapeTakesItBack)
{
    auto& knob = Add<ZRotator>("Knob", Link(value));
    Open();
    // The moves below add up to 6 pixels. That is 96 at the normal 16 for a pixel, and 24 at the
    // fine 4, which Control or the middle button gives.
    const struct {
        ZMouseButton button;
        bool hasCtrl;
        double distance;
    } cases[] = {{ZMouseButton::Left, false, 96}, {ZMouseButton::Left, true, 24}, {ZMouseButton::Middle, false, 24}};
    for (const auto& c : cases) {
        // Each round starts at a new value, so Escape must return to the start of this drag and
        // not to the default.
        const double start = value += 100;
        Press(knob, ZPoint{10, 10}, c.button);
        if (c.hasCtrl)
            KeyDown(ZKey::Control);
        for (const int pixels : {1, 2, 3})
            m_desktop.moveBy({0, -pixels});
        Tick();
        EXPECT_DOUBLE_EQ(value, start + c.distance);
        EXPECT_EQ(Cursor(), ZCursor::Hollow);
        KeyUp(ZKey::Control);
        PressKey(ZKey::Escape);
        EXPECT_DOUBLE_EQ(value, start);
        Release(c.button);
        // The pointer is back where it was pressed, although it moved during the drag.
        EXPECT_EQ(knob.GetCursorPosition(), (ZPoint{10, 10}));
    }
    EXPECT_TRUE(Window().IsNativeWindowVisible());

    // In tablet mode six pixels give the same 96, but the pointer really travels, from 10 up to 4.
    ZGlobalSettings::Get().tabletMode = true;
    value = 0;
    Drag(knob, ZPoint{10, 10}, {0, -6});
    EXPECT_EQ(value, 96);
    EXPECT_EQ(knob.GetCursorPosition(), (ZPoint{10, 4}));
}

TEST_F(ValueControlTest, ADragOverAListKeepsItsRemainder)
{
    auto& button = Add<ZValueButton>("Button");
    button.SetValueLink(Names());
    Open();
    Press(button);
    // A step of this list takes 50 pixels. The 49 of the first move must be kept, so that one more
    // pixel reaches the next name.
    MoveBy({0, -49});
    EXPECT_EQ(index, 0);
    MoveBy({0, -1});
    EXPECT_EQ(index, 1);
    Release();

    KeyDown(ZKey::Shift);
    Click(button);
    KeyUp(ZKey::Shift);
    Choose(4);
    EXPECT_EQ(index, 4);
}

struct ScaledValueControlTest : ValueControlTest {
    ScaledValueControlTest()
        : ValueControlTest(2)
    {
    }
};

TEST_F(ScaledValueControlTest, ADragCountsDesignPixels)
{
    auto& tracker = Add<ZTracker>("Tracker", Link(value));
    Open();
    // At a display scale of 2, six pixels are three design pixels, and the middle button gives 4
    // for each: 1000 becomes 1012.
    Drag(tracker, {}, {0, -6}, ZMouseButton::Middle);
    EXPECT_EQ(value, 1012);
}

TEST_F(ValueControlTest, WheelAndKeysNudge)
{
    auto& tracker = Add<ZTracker>("Range", Link(value), Link(maximum));
    Open();
    tracker.SetFocus();
    Wheel(tracker, -2);
    // Two wheel steps down take 8 away, so one step is four notches.
    EXPECT_EQ(value, 992);
    // The steps build on one another, from 992 on. Up and Down move by 10, Control with Left by 1,
    // and Alt turns a key to the maximum.
    const struct {
        ZKey key;
        ZModifiers modifiers;
        double value, maximum;
    } steps[] = {{ZKey::Up, 0, 1002, 3000}, {ZKey::Left, ZModifier::Control, 1001, 3000},
        {ZKey::Down, ZModifier::Alt, 1001, 2990}, {ZKey::Home, 0, 0, 2990}, {ZKey::End, ZModifier::Alt, 0, 4000}};
    for (const auto& step : steps) {
        PressKey(step.key, step.modifiers);
        EXPECT_EQ(std::pair(value, maximum), std::pair(step.value, step.maximum));
    }
}

TEST_F(ValueControlTest, AnArrowKeyMissesNoWholeNumberOfAShortRange)
{
    int32_t shade = 100, sampleRate = 48000;
    auto& shades = Add<ZTracker>("Shade", std::make_unique<ZIntegerParameter>(&shade, 0, 255));
    auto& rates = Add<ZTracker>("Rate", std::make_unique<ZIntegerParameter>(&sampleRate, 0, 400000));
    Open();
    for (ZTracker* tracker : {&shades, &rates}) {
        tracker->SetFocus();
        PressKey(ZKey::Right);
    }
    // On 0 to 255 the key moves one whole number, where a share of the range could round to
    // nothing. On 0 to 400000 it moves 200.
    EXPECT_EQ(std::pair(shade, sampleRate), std::pair(101, 48200));
}

TEST_F(ValueControlTest, EachButtonDragsItsEndOfATracker)
{
    auto& tracker = Add<ZTracker>("Range", Link(value), Link(maximum));
    Open();
    Press(tracker, At(tracker, 0.5));
    // The pointer can only hit whole pixels, hence the tolerance.
    EXPECT_NEAR(value, 2000, 12);
    MoveBy({-300, 0});
    Release();
    EXPECT_EQ(value, 0);

    Press(tracker, At(tracker, 1), ZMouseButton::Right);
    EXPECT_EQ(maximum, 4000);
    // The right button still holds the maximum, so only that end is reset. The value stays at 0,
    // although its default is 1000.
    PressKey(ZKey::Backspace);
    EXPECT_EQ(std::pair(value, maximum), std::pair(0.0, 3000.0));
    Release(ZMouseButton::Right);
    EXPECT_FALSE(entry);

    KeyDown(ZKey::Shift);
    RightClick(tracker);
    ASSERT_TRUE(entry);
    // The tracker has no label, so the title ends without a name.
    EXPECT_EQ(entry->title, "Enter new maximum value");
    entry->confirm("50");
    EXPECT_EQ(maximum, 50);

    KeyUp(ZKey::Shift);
    // Past the other end, which keeps its place.
    Press(tracker, At(tracker, 0));
    // A step is a twentieth of the width, about 200, so the first one already passes the maximum
    // of 50. From there the drag moves the upper end on to about 800, while 50 remains as the
    // value.
    for (int step = 0; step < 4; ++step)
        MoveBy({tracker.GetWidth() / 20, 0});
    EXPECT_EQ(value, 50);
    EXPECT_GT(maximum, 500);
}

TEST_F(ValueControlTest, AltTapsATime)
{
    double seconds = 500;
    auto& button = Add<ZValueButton>("Delay", std::make_unique<ZTimeMsParameter>(&seconds, 0, 1000));
    Open();
    KeyDown(ZKey::Alt);
    Click(button);
    // The time between press and release of a simulated click is short, so it lies far from the
    // 500 at the start.
    EXPECT_GT(seconds, 0);
    EXPECT_LT(seconds, 100);
}

TEST_F(ValueControlTest, HelpLeavesOutTheTextEntryWhereThereIsNone)
{
    const auto countLines = [](ZValueControl& control, bool allowsTextEntry) {
        control.allowsTextEntry = allowsTextEntry;
        ZXmlItem help;
        control.WriteHelpInfo(help);
        return help.CountSubItems("controlitem");
    };
    auto& knob = Add<ZRotator>("Knob");
    auto& range = Add<ZTracker>("Range", Link(value), Link(maximum));
    // Without text entry the knob loses one line and the range two, one for each end.
    EXPECT_EQ((std::vector{
                  countLines(knob, true), countLines(knob, false), countLines(range, true), countLines(range, false)}),
        (std::vector{7, 6, 8, 6}));
}

// --- Selector ---

TEST_F(ValueControlTest, ASelectorTilesItsAreaAndFollowsItsLink)
{
    auto& selector = Add<ZSelector>("Selector", Names());
    selector.gridColumns = 3;
    selector.minimalClientSize = {90, 60};
    selector.layoutRatio = {0, 0};
    const int& changes = Count(selector.OnChange);
    Open();
    const ZPoint origin = selector.GetClientRect().TopLeft();
    // Three columns in 90 by 60 give cells of 30. Item 4 is in the second column of the second
    // row, and its rectangle stops at 59, one short of the next cell.
    EXPECT_EQ(selector.GetItemRect(4) - origin, (ZRect{30, 30, 59, 59}));

    Click(selector, origin + ZPoint{30, 30});
    // This is the sixth cell, but there are five names. Neither this click nor the Right key at
    // the last name counts as a change.
    Click(selector, origin + ZPoint{60, 30});
    PressKey(ZKey::Right);
    EXPECT_EQ(std::pair(index, changes), std::pair(4, 1));
    PressKey(ZKey::Left);
    EXPECT_EQ(std::pair(index, changes), std::pair(3, 2));

    const ZColor chosen = PixelAt(selector, selector.GetItemRect(3).TopLeft());
    // The program changes the index itself, so the highlight follows only after Refresh, and no
    // change is counted.
    index = 1;
    selector.Refresh();
    Tick();
    EXPECT_EQ(PixelAt(selector, selector.GetItemRect(1).TopLeft()), chosen);
    EXPECT_NE(PixelAt(selector, selector.GetItemRect(3).TopLeft()), chosen);

    ZXmlItem state;
    selector.SaveWindowState(state);
    EXPECT_EQ(state.GetAttributeInt("selected"), 1);
    // An index past the end stops at the last name. The counter stays at 2, because loading a
    // state is no change by the user.
    state.SetAttribute("selected", 9);
    selector.LoadWindowState(state);
    Tick();
    EXPECT_EQ(std::pair(index, changes), std::pair(4, 2));
}
