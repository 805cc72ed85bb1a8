/*
 * Builds layouts in a test window, opens it at a given size and compares the pixel rectangles the
 * controls get, as well as the window's minimal size. Layouts divide the area in the order they
 * are added, so the order of the AddLayout calls is part of each case. After Open, a plain field
 * such as content or layoutRatio takes effect through RequestLayout, whereas SetVisible and
 * SetSize show their result at once, and added or deleted controls are settled by Tick. Probes
 * supply a chosen content size and count how often they are measured.
 */
#include "foundation/text/exception.h"
#include "gui/core/testing/control_test.h"
#include "gui/core/testing/probe.h"

using LayoutTest = ControlTest;

TEST_F(LayoutTest, SideLayoutsTakeTheirBandsInOrderAndTheClientGetsTheRest)
{
    auto& top = Window().AddLayout<ZSideLayout>(ZSide::Top).Add<Probe>(ZSize{40, 20});
    auto& left = Window().AddLayout<ZSideLayout>(ZSide::Left).Add<Probe>(ZSize{30, 50});
    auto& bottom = Window().AddLayout<ZSideLayout>(ZSide::Bottom).Add<Probe>(ZSize{90, 10});
    auto& right = Window().AddLayout<ZSideLayout>(ZSide::Right).Add<Probe>(ZSize{25, 5});
    auto& client = AddClient<Probe>(ZSize{10, 60});
    Open({400, 300});

    // Right and bottom edges belong to a rectangle, so 0 to 399 is 400 pixels wide.
    EXPECT_EQ(PlaceOf(top), (ZRect{0, 0, 399, 19}));
    EXPECT_EQ(PlaceOf(left), (ZRect{0, 20, 29, 299}));
    EXPECT_EQ(PlaceOf(bottom), (ZRect{30, 290, 399, 299}));
    EXPECT_EQ(PlaceOf(right), (ZRect{375, 20, 399, 289}));
    EXPECT_EQ(PlaceOf(client), (ZRect{30, 20, 374, 289}));
    // Worked from the inside out: client and right band need 10 + 25 = 35 in width, less than the
    // bottom band's 90, and the left band adds 30. In height the left band's 50 is less than 60 +
    // 10, so only the top's 20 is added.
    EXPECT_EQ(Window().GetMinimalSize(), (ZSize{30 + 90, 20 + 10 + 60}));

    client.plasticBorder = {50, 4};
    Window().RequestLayout();
    // With its border the client's row needs 50 + 10 + 50 + 25 = 135, which now exceeds the bottom
    // band's 90 and decides the width.
    EXPECT_EQ(Window().GetMinimalSize(), (ZSize{30 + 50 + 10 + 50 + 25, 20 + 10 + 4 + 60 + 4}));
    // Without layouts the minimal size falls to zero, but the controls stay where the last layout
    // put them.
    Window().useLayouts = false;
    Window().RequestLayout();
    EXPECT_EQ(Window().GetMinimalSize(), ZSize{});
    EXPECT_EQ(PlaceOf(client), (ZRect{30, 20, 374, 289}));
}

TEST_F(LayoutTest, MembersShareALengthByTheirRatiosAboveTheirMinimum)
{
    // In 400 pixels, equal ratios give 133, 133 and 134: the last member takes the rounding
    // remainder. A minimum of 300 exceeds its even share, so that member keeps 300 and the other
    // two split the remaining 100. If all ratios are 0, the 340 pixels left over stay unused.
    const struct {
        int32_t minimum[3], ratio[3], expected[3];
    } cases[] = {
        {{10, 10, 10}, {76, 12, 12}, {304, 48, 48}},
        {{10, 10, 10}, {100, 100, 100}, {133, 133, 134}},
        {{50, 10, 10}, {0, 100, 100}, {50, 175, 175}},
        {{10, 300, 10}, {100, 100, 100}, {50, 300, 50}},
        {{10, 20, 30}, {0, 0, 0}, {10, 20, 30}},
    };
    auto& band = Window().AddLayout<ZSideLayout>(ZSide::Top);
    Probe* members[] = {&band.Add<Probe>(), &band.Add<Probe>(), &band.Add<Probe>()};
    Open();
    for (const auto& c : cases) {
        for (int i = 0; i < 3; ++i) {
            members[i]->content.width = c.minimum[i];
            members[i]->layoutRatio.x = c.ratio[i];
        }
        Window().RequestLayout();
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(members[i]->GetWidth(), c.expected[i]) << "case " << &c - cases << ", member " << i;
    }
}

TEST_F(LayoutTest, AControlLiesInItsCellByItsPlacement)
{
    // The border of 5 leaves a cell of 290 by 290. A ratio of 0 keeps the 100 by 50 minimum,
    // centred on an axis whose placement names no side: (290 - 50) / 2 + 5 = 125. With the saved
    // ratio of 2:1, a width of 290 gives a height of 145, from 77 to 221.
    const struct {
        ZAxes<int32_t> ratio;
        uint8_t placement;
        bool savesRatio;
        ZRect expected;
    } cases[] = {
        {{100, 100}, ZPlace_Left, false, {5, 5, 294, 294}},
        {{0, 0}, ZPlace_Left, false, {5, 125, 104, 174}},
        {{0, 0}, ZPlace_Right | ZPlace_Bottom, false, {195, 245, 294, 294}},
        {{0, 100}, ZPlace_Center, false, {100, 5, 199, 294}},
        {{0, 0}, ZPlace_Fill, false, {5, 5, 294, 294}},
        {{100, 100}, ZPlace_Left, true, {5, 77, 294, 221}},
    };
    auto& client = AddClient<Probe>(ZSize{100, 50});
    client.layoutBorder = {5, 5};
    Open({300, 300});
    for (const auto& c : cases) {
        client.layoutRatio = c.ratio;
        client.layoutPlacement = c.placement;
        client.layoutSaveRatio = {c.savesRatio, c.savesRatio};
        client.RequestLayout();
        EXPECT_EQ(PlaceOf(client), c.expected) << "case " << &c - cases;
    }
}

TEST_F(LayoutTest, AGridFillsRowByRowAroundSpans)
{
    auto& grid = Window().AddLayout<ZGridLayout>(3);
    grid.spacing = 2;
    auto& label = grid.Add<Probe>(ZSize{50, 10});
    label.layoutRatio.x = 0;
    auto& tall = grid.Add<Probe>(ZSize{10, 70});
    grid.SetSpan(tall, 1, true, 2);
    // The tall member covers column 1 in rows 0 and 1, and this skips column 2 of row 0. So the
    // next member starts row 1, and the one after it passes the covered cell and lands in column
    // 2.
    grid.SkipCell();
    auto& second = grid.Add<Probe>(ZSize{30, 20});
    second.layoutRatio.x = 0;
    auto& afterTall = grid.Add<Probe>(ZSize{10, 10});
    auto& wide = grid.Add<Probe>(ZSize{200, 15});
    grid.SetSpan(wide, 3);
    auto& client = AddClient<Probe>();
    Open({354, 300});

    // The 38 that the tall member lacks go to its two rows alike.
    EXPECT_EQ(PlaceOf(label), (ZRect{0, 0, 49, 28}));
    // Two gaps of 2 leave 350 pixels; column 0 keeps its 50 and the other columns get 150 each.
    EXPECT_EQ(PlaceOf(tall), (ZRect{52, 0, 201, 69}));
    EXPECT_EQ(PlaceOf(afterTall), (ZRect{204, 31, 353, 69}));
    EXPECT_EQ(PlaceOf(wide), (ZRect{0, 72, 353, 86}));
    EXPECT_EQ(client.GetWindowPosition().y, 87);
    EXPECT_EQ(Window().GetMinimalSize().width, 200);

    // A row whose only member is hidden loses its height and also the gap above it, so the client
    // moves from 87 to 70.
    wide.SetVisible(false);
    EXPECT_EQ(client.GetWindowPosition().y, 70);
}

TEST_F(LayoutTest, ALoneTileKeepsItsColumn)
{
    auto& tile = Window().AddLayout<ZGridLayout>(4).Add<Probe>();
    Open({400, 300});
    EXPECT_EQ(PlaceOf(tile), (ZRect{0, 0, 99, 19}));
}

TEST_F(LayoutTest, ALineTakesAllButWhatLaterLayoutsNeed)
{
    Window().AddLayout<ZOccupyBorderLayout>(ZInsets{1, 2, 3, 4});
    Window().AddLayout<ZLineLayout>(ZAxis::Horizontal, 8);
    auto& line = Window().AddLayout<ZLineLayout>(ZAxis::Vertical, 4);
    auto& first = line.Add<Probe>();
    first.layoutRatio.y = 0;
    auto& second = line.Add<Probe>();
    // Adds to the spacing of 4: the first member ends at 29, and 4 + 6 pixels later the second
    // starts at 40.
    line.SetSpace(second, 6);
    auto& last = Add<Probe>();
    Open({400, 300});

    EXPECT_EQ(PlaceOf(first), (ZRect{1, 10, 396, 29}));
    EXPECT_EQ(PlaceOf(second), (ZRect{1, 40, 396, 275}));
    EXPECT_EQ(PlaceOf(last), (ZRect{1, 276, 396, 295}));
    EXPECT_EQ(Window().GetMinimalSize(), (ZSize{44, 2 + 8 + 50 + 20 + 4}));
}

TEST_F(LayoutTest, ACornerLayoutLeavesTheCornerBetweenTwoStrips)
{
    using enum ZCornerLayout::Target;
    auto& layout = Window().AddLayout<ZCornerLayout>();
    // Made by hand because Add would attach them to the top strip; a target needs the two-argument
    // AttachControl.
    auto *right = new Probe(&Window(), {12, 30}), *bottom = new Probe(&Window(), {30, 14});
    auto* corner = new Probe(&Window(), {5, 5});
    layout.AttachControl(*right, Right);
    layout.AttachControl(*bottom, Bottom);
    layout.AttachControl(*corner, RightBottom);
    Open({400, 300});

    EXPECT_EQ(PlaceOf(*right), (ZRect{388, 0, 399, 285}));
    EXPECT_EQ(PlaceOf(*bottom), (ZRect{0, 286, 387, 299}));
    EXPECT_EQ(PlaceOf(*corner), (ZRect{388, 286, 399, 299}));
    EXPECT_EQ(Window().GetClientRect(), (ZRect{0, 0, 387, 285}));
}

TEST_F(LayoutTest, WhatIsAddedToCornersOrMarginsHasAPlaceThere)
{
    auto& corners = Window().AddLayout<ZCornerLayout>();
    corners.spacing = 4;
    auto& top = corners.Add<Probe>(ZSize{40, 20});
    auto& inside = Window().AddLayout<ZOccupyBorderLayout>(ZInsets{10, 5, 20, 15}).Add<Probe>(ZSize{60, 30});
    Open({400, 300});
    EXPECT_EQ(PlaceOf(top), (ZRect{0, 0, 399, 19}));
    // The top is 20 for the strip, 4 for the spacing towards the rest and 5 for the margin.
    EXPECT_EQ(PlaceOf(inside), (ZRect{10, 29, 379, 284}));
    EXPECT_EQ(Window().GetMinimalSize(), (ZSize{90, 74}));
}

TEST_F(LayoutTest, HiddenPagesCountOnlyWhenTheOverlaySaysSo)
{
    auto& pages = Window().AddLayout<ZOverlayLayout>(true);
    pages.Add<Probe>(ZSize{40, 20});
    pages.Add<Probe>(ZSize{100, 10}).SetVisible(false);
    Open();
    EXPECT_EQ(Window().GetMinimalSize(), (ZSize{100, 20}));
    pages.countsHidden = false;
    Window().RequestLayout();
    EXPECT_EQ(Window().GetMinimalSize(), (ZSize{40, 20}));
}

TEST_F(LayoutTest, WrappingTextPushesWhatFollowsThroughAnyDepth)
{
    auto& tile = Window().AddLayout<ZGridLayout>(2).Add<Probe>(ZSize{});
    auto& text = tile.AddLayout<ZSideLayout>(ZSide::Top).Add<Probe>(ZSize{30, 10});
    text.plastic = true;
    text.textLength = 1000;
    auto& below = Add<Probe>();
    Open({400, 100});
    // The grid's column is 200 wide, so a text length of 1000 wraps into 5 lines of 10 pixels.
    EXPECT_EQ(PlaceOf(text), (ZRect{0, 0, 199, 49}));
    EXPECT_EQ(below.GetWindowPosition().y, 50);

    // At half the width the text needs 10 lines. With the 20 of the control below, that makes 120,
    // so the window becomes higher than the 100 requested.
    Window().SetSize({200, 100});
    EXPECT_EQ(below.GetWindowPosition().y, 100);
    EXPECT_EQ(Window().GetSize(), (ZSize{200, 120}));
}

TEST_F(LayoutTest, AnAdaptedTextIsNeitherALineNorAColumn)
{
    auto& text = Add<Probe>(ZSize{30, 10});
    text.plasticAdaptSize = true;
    text.textLength = 9000;
    Open();
    const ZSize size = text.GetMinimalSize();
    // Height divided by 10 is the number of lines, so the product is the text length that fits.
    EXPECT_GE(size.width * (size.height / 10), 9000);
    EXPECT_GE(size.width, size.height);
    EXPECT_LE(size.width, 2 * size.height);
}

TEST_F(LayoutTest, OnlyWhatChangedIsMeasuredAgain)
{
    auto &first = Add<Probe>(), &second = Add<Probe>();
    Open();
    // Reset after Open, which measures too; the resize below must then add nothing to either
    // count.
    first.measures = second.measures = 0;
    Window().SetSize({500, 400});
    first.content.height = 35;
    first.RequestLayout();
    EXPECT_EQ(first.measures, 1);
    EXPECT_EQ(second.measures, 0);
    EXPECT_EQ(PlaceOf(second), (ZRect{0, 35, 499, 54}));
}

TEST_F(LayoutTest, AddingAndDeletingNeedNoRequest)
{
    auto& first = Add<Probe>();
    Open();
    auto& second = Add<Probe>();
    Tick();
    EXPECT_EQ(PlaceOf(second), (ZRect{0, 20, 399, 39}));
    // The layout must drop a deleted member itself, or the next pass would use a dangling pointer.
    delete &first;
    Tick();
    EXPECT_EQ(PlaceOf(second), (ZRect{0, 0, 399, 19}));
}

TEST_F(LayoutTest, APauseMakesOneLayoutOfMany)
{
    auto &first = Add<Probe>(), &second = Add<Probe>(), &third = Add<Probe>();
    Open();
    {
        const ZLayoutPause pause(Window());
        first.SetVisible(false);
        second.SetVisible(false);
        // Both controls above are hidden already, yet the old place of 40 holds until the pause
        // leaves its scope.
        EXPECT_EQ(third.GetWindowPosition().y, 40);
    }
    EXPECT_EQ(third.GetWindowPosition().y, 0);
}

TEST_F(LayoutTest, AFailedLayoutDoesNotBlockTheNext)
{
    auto& broken = Add<ZControl>("Broken");
    auto& below = Add<Probe>();
    Open();
    broken.plastic = true;
    // The exception leaves through RequestLayout in the middle of a layout; whatever state marks
    // that layout as running must be reset, or the request below would do nothing.
    EXPECT_THROW(broken.RequestLayout(), ZException);
    broken.plastic = false;
    broken.minimalClientSize.height = 30;
    broken.RequestLayout();
    EXPECT_EQ(below.GetWindowPosition().y, 30 + 2 * ZPlainStyle::Inset);
}

TEST_F(LayoutTest, ScrollingMovesAndCutsWithoutMeasuring)
{
    auto& view = AddClient<Probe>();
    // Otherwise the 400 pixels of content would count towards the minimal size of a window meant
    // to be 100 high.
    view.minimalSizeCoversChildren = false;
    auto* content = new Probe(&view, {});
    auto& column = content->AddLayout<ZLineLayout>(ZAxis::Vertical);
    auto &first = column.Add<Probe>(ZSize{50, 200}), &second = column.Add<Probe>(ZSize{50, 200});
    Open({100, 100});
    second.measures = 0;

    // Visible rectangles are in each control's own coordinates: the first shows its last 30 rows,
    // the second its first 70, together the 100 of the view.
    content->SetScrollOffset({0, -170});
    EXPECT_EQ(first.GetVisibleRect(), (ZRect{0, 170, 49, 199}));
    EXPECT_EQ(second.GetVisibleRect(), (ZRect{0, 0, 49, 69}));
    EXPECT_EQ(&Window().FindDeepestChildAt({10, 30}), &second);
    EXPECT_EQ(second.measures, 0);
}

TEST_F(LayoutTest, AWindowThatGrewForAPanelShrinksWhenItCollapses)
{
    auto& panel = Add<Probe>(ZSize{40, 280});
    panel.SetCaption("Panel", ZCaptionType::Normal);
    panel.SetSizeMode(ZSizeMode::Alternative);
    auto& linked = Add<Probe>(ZSize{});
    linked.LinkSizeMode(panel);
    Open({400, 50});
    EXPECT_EQ(panel.GetHeight(), ZPlainStyle::BarHeight);
    EXPECT_TRUE(linked.IsCollapsed());

    // The link works both ways: toggling the linked control opens the panel, and toggling the
    // panel then collapses it again.
    linked.ToggleSizeMode();
    EXPECT_EQ(Window().GetHeight(), 300);
    panel.ToggleSizeMode();
    // The window shrinks to what its content needs, not back to the 50 it was opened with.
    EXPECT_EQ(Window().GetHeight(), 20);
}

class ScaledLayoutTest : public ControlTest {
protected:
    ScaledLayoutTest()
        : ControlTest(std::make_shared<ZPlainStyle>(), 1.5)
    {
    }
};

TEST_F(ScaledLayoutTest, DesignPixelsFollowBothScales)
{
    auto& probe = Add<Probe>(ZSize{});
    probe.minimalClientSize = {100, 20};
    probe.layoutBorder = {4, 0};
    Open();
    EXPECT_EQ(PlaceOf(probe), (ZRect{6, 0, 393, 29}));

    Window().GetStyle().SetUserScale(2);
    ZWindows::Get().UpdateStyle();
    // The scales multiply to 1.5 * 2 = 3, so the border of 4 becomes 12 and the height of 20
    // becomes 60, while the window stays 400 pixels wide.
    EXPECT_EQ(PlaceOf(probe), (ZRect{12, 0, 387, 59}));
}
