/*
 * Drives tab sets, splitters, scrollers, lists and zoomers with simulated mouse and keyboard
 * input, then checks visibility, sizes, events and bound variables. Each test builds its controls,
 * calls Open, and then works out click positions from the resulting layout, so input has to come
 * after Open. Positions are asked for again once tabs or bars have moved. Some tests also change
 * variables or settings from the program's side and check that the controls follow.
 */
#include "data/tree/xml_item.h"
#include "gui/controls/list_box.h"
#include "gui/controls/scroll_bar.h"
#include "gui/controls/scroller_container.h"
#include "gui/controls/splitter.h"
#include "gui/controls/tab_set.h"
#include "gui/controls/zoomer.h"
#include "gui/core/testing/control_test.h"
#include <cmath>

// A fixture with one tab set and three pages that lie over each other in the client area, so that
// only visibility tells which page is chosen. The member initialiser of tabs runs before the
// constructor body, which is why the constructor can already add tabs to it.
class TabSetTest : public ControlTest {
protected:
    TabSetTest()
    {
        auto& pages = AddClient<ZPanel>("Pages", false).AddLayout<ZOverlayLayout>();
        for (const char* text : {"One", "Two", "The third tab"}) {
            auto& page = pages.Add<ZPanel>(text);
            page.minimalClientSize = {50, 50};
            tabs.AddTab(text, &page);
        }
    }
    ZPoint Middle(int32_t position) const
    {
        // The rectangle is read at each call, so the point follows a tab that was moved or
        // scrolled. A tab from 10 to 50 gives x = 30.
        const ZRect rect = tabs.GetTabRect(position);
        return {(rect.left + rect.right) / 2, rect.top + 3};
    }
    ZString ShownPages() const
    {
        // Names are joined without a separator: "Two" proves that the other pages are hidden, and
        // an empty result that none is shown in the main window.
        ZString names;
        for (ZControl* page : Window().GetClientControl()->GetChildren())
            names += page->IsVisible() ? page->name : "";
        return names;
    }

    ZTabSet& tabs = Add<ZTabSet>("Tabs");
};

TEST_F(TabSetTest, ShowsTheChosenPageAlone)
{
    Open();
    // By default the tabs fill the width, so the last one ends at the right edge.
    EXPECT_EQ(tabs.GetTabRect(2).right, tabs.GetClientRect().right);
    // A reference, so it goes on counting while the test runs.
    const int& changes = Count(tabs.OnChange);
    Click(tabs, Middle(1));
    EXPECT_EQ(ShownPages(), "Two");
    // The first key goes from the second tab to the third. The second key finds no further tab and
    // must not fire OnChange, so the click and the keys make two changes.
    PressKey(ZKey::Right);
    PressKey(ZKey::Right);
    EXPECT_EQ(ShownPages(), "The third tab");
    EXPECT_EQ(changes, 2);
}

TEST_F(TabSetTest, APageGoesIntoAWindowAndComesBackToItsMovedTab)
{
    tabs.allowsPopups = tabs.allowsReordering = tabs.hasEqualWidths = true;
    Open();
    RightClick(tabs, Middle(0));
    ZControl* popup = TopWindow();
    ASSERT_EQ(popup->name, "One");
    // The chosen page has moved to its own window, which leaves the main window without one.
    EXPECT_EQ(ShownPages(), "");
    popup->CloseWindow();
    Tick();
    EXPECT_EQ(ShownPages(), "One");

    RightClick(tabs, Middle(0));
    // Moves the second tab to the place of the first while page "One" is still in its window.
    Drag(tabs, Middle(1), Middle(0) - Middle(1));
    EXPECT_EQ(tabs.GetTab(0).caption.GetText(), "Two");
    // The pointer from the first opening still serves, since the window is the page control
    // itself.
    popup->CloseWindow();
    Tick();
    // A returning page doesn't take the selection back from "Two". Clicking the second tab then
    // shows that "One" belongs to its tab's new position, not to the old one.
    EXPECT_EQ(ShownPages(), "Two");
    Click(tabs, Middle(1));
    EXPECT_EQ(ShownPages(), "One");

    // A page that was never shown opens as large as the one that is.
    const ZSize shown = tabs.GetTab(1).page->GetSize();
    tabs.GetTab(2).page->windowFlags.queryResizability = false;
    RightClick(tabs, Middle(2));
    EXPECT_GE(TopWindow()->GetWidth(), shown.width);
    EXPECT_GE(TopWindow()->GetHeight(), shown.height);
}

TEST_F(TabSetTest, AnArrowKeyGoesToTheWindowOfAPage)
{
    tabs.allowsPopups = true;
    Open();
    RightClick(tabs, Middle(1));
    // Choosing the first tab brings the main window back to the front, so that the key is sent to
    // the tab set and not to the opened page.
    Click(tabs, Middle(0));
    PressKey(ZKey::Right);
    // The page of the second tab is in a window, so the key activates that window, and the main
    // window goes on showing "One".
    EXPECT_EQ(ZWindows::Get().GetForegroundControl(), tabs.GetTab(1).page);
    EXPECT_EQ(ShownPages(), "One");
}

TEST_F(TabSetTest, ArrowsReachEveryTab)
{
    tabs.fitsAllButtons = false;
    // One pixel of width can't hold the tabs, so the arrow buttons are needed to reach them.
    Open({1, 100});
    ZControl& right = *tabs.FindControl("Right");
    EXPECT_FALSE(tabs.FindControl("Left")->IsEnabled());
    // The limit of three clicks makes the test fail, instead of running forever, if the button
    // never becomes disabled.
    for (int clicks = 0; clicks < 3 && right.IsEnabled(); ++clicks)
        Click(right);
    EXPECT_FALSE(right.IsEnabled());
    EXPECT_EQ(tabs.GetTabRect(2).right, tabs.GetClientRect().right);
}

TEST_F(TabSetTest, ButtonAndDoubleClickSwitchTheEnableFlag)
{
    bool isEnabled = true;
    // The tab works on the variable itself, so the test can read the result of each click from it.
    tabs.GetTab(1).enableFlag = &isEnabled;
    Open();
    Click(*tabs.FindControl("Enable"));
    EXPECT_FALSE(isEnabled);
    DoubleClick(tabs, ZPoint{tabs.GetTabRect(1).left + 2, Middle(1).y});
    EXPECT_TRUE(isEnabled);
}

TEST_F(ControlTest, ASplitterKeepsProportionsAndMinimalSizes)
{
    auto& splitter = AddClient<ZSplitter>("Splitter");
    splitter.SetColumns(2);
    ZControl* cells[2];
    for (int32_t column : {0, 1}) {
        cells[column] = new ZPanel(&splitter, "Cell", false);
        cells[column]->minimalClientSize = {40, 40};
        // Ratios of 100 and 300 make the second cell three times as wide as the first. The check
        // below allows 2 pixels for rounding.
        cells[column]->layoutRatio.x = column ? 300 : 100;
        splitter.SetCellControl(column, 0, cells[column]);
    }
    ZXmlItem damaged;
    // A size that is not a number in a saved state must not spoil the proportions checked after
    // Open.
    damaged.SetAttribute("columns0", std::nan(""));
    splitter.LoadWindowState(damaged);
    Open();
    EXPECT_NEAR(cells[1]->GetWidth(), 3 * cells[0]->GetWidth(), 2);
    const int32_t width = cells[0]->GetWidth();
    // The bar starts where the first cell ends, so 2 pixels further right lies on it. After this
    // drag it has moved by 30, hence the 32 in the next one.
    Drag(splitter, ZPoint{width + 2, 20}, {30, 0});
    EXPECT_EQ(cells[0]->GetWidth(), width + 30);
    // Asks for far more than there is room for: the bar has to stop when the second cell is down
    // to its minimum of 40, and that cell must still end at the window's edge.
    Drag(splitter, ZPoint{width + 32, 20}, {400, 0});
    EXPECT_EQ(cells[1]->GetWidth(), 40);
    EXPECT_EQ(cells[1]->GetWindowPosition().x + 40, Window().GetWidth());
}

TEST_F(ControlTest, FixedColumnsShareTheRoomToTheLastPixel)
{
    auto& splitter = AddClient<ZSplitter>("Splitter");
    splitter.SetColumns(3);
    splitter.border = 0;
    ZControl* cells[3];
    for (int32_t column = 0; column < 3; ++column) {
        splitter.SetCellControl(column, 0, cells[column] = new ZPanel(&splitter, "Cell", false));
        splitter.GetLine(ZAxis::Horizontal, column).stretchable = false;
    }
    // The two bars are added to the width, so exactly 100 pixels remain for three columns. They
    // get 33, 33 and 34: the pixel left over goes to the last one.
    Open({100 + 2 * splitter.GetStyle().GetMetric(ZStdMetric::VSplitterSize), 50});
    EXPECT_EQ(cells[0]->GetWidth(), 33);
    EXPECT_EQ(cells[1]->GetWidth(), 33);
    EXPECT_EQ(cells[2]->GetWidth(), 34);
}

TEST_F(ControlTest, ControlsShareTheirStateWithTheProgram)
{
    int32_t tab = 1, row = 2;
    double width = 300, committedWidth = 0;
    auto& tabs = Add<ZTabSet>("Tabs");
    ZPanel* pages[3];
    for (ZPanel*& page : pages)
        tabs.AddTab("Page", page = &Add<ZPanel>("Page"));
    // Passing an address binds the variable, and its present value chooses the page at once, even
    // before Open.
    tabs.SetSelectedTab(&tab);
    EXPECT_TRUE(pages[1]->IsVisible());
    auto& list = Add<ZListBox>("List");
    list.minVisibleRows = 3;
    for (const char* text : {"a", "b", "c"})
        list.items.Add(text);
    list.SelectItem(&row);
    auto& splitter = AddClient<ZSplitter>("Splitter");
    splitter.SetColumns(2);
    ZSplitter::Line& column = splitter.GetLine(ZAxis::Horizontal, 0);
    column.size.Bind(&width);
    column.committedSize.Bind(&committedWidth);
    // With sizes of 300 and 100 the first column gets about three quarters of the room. The layout
    // writes the real width back to the variable, which the drag below relies on.
    splitter.GetLine(ZAxis::Horizontal, 1).size.Set(100);
    Open();
    EXPECT_GT(width, splitter.GetWidth() / 2);

    // What the user does.
    Click(tabs, tabs.GetTabRect(2).TopLeft() + ZPoint{5, 5});
    EXPECT_EQ(tab, 2);
    Click(list, list.GetItemRect(0).TopLeft() + ZPoint{5, 5});
    EXPECT_EQ(row, 0);
    const double before = width;
    Press(splitter, ZPoint{int32_t(width) + 3, 20});
    MoveBy({-30, 0});
    EXPECT_EQ(width, before - 30);
    // While the button is held only the size follows the pointer. The committed size is written on
    // release, so a program can wait for the final value.
    EXPECT_EQ(committedWidth, 0);
    Release();
    EXPECT_EQ(committedWidth, width);

    // What the program does.
    tab = row = 7;
    tabs.Refresh();
    list.Refresh();
    EXPECT_TRUE(pages[2]->IsVisible());
    EXPECT_EQ(list.GetCurrentItem()->GetText(), "c");
    // Setting a plain value keeps the binding, so the zeros arrive in both variables.
    tabs.SetSelectedTab(0);
    list.SelectItem(0);
    EXPECT_EQ(tab + row, 0);
}

TEST_F(ControlTest, TheBarsOfASplitterReachItsEdgesAndCross)
{
    auto& splitter = AddClient<ZSplitter>("Splitter");
    splitter.SetColumns(2, 2);
    Open();
    const ZRect& area = splitter.GetClientRect();
    const ZPoint middle = {(area.left + area.right) / 2, (area.top + area.bottom) / 2};
    // Three ends of the bars are sampled at the very edge of the client area, where a gap would
    // show another colour.
    for (const ZPoint end : {ZPoint{middle.x, area.top}, {middle.x, area.bottom}, {area.left, middle.y}})
        EXPECT_EQ(PixelAt(splitter, end), ZPlainStyle::BarColor);
    MoveTo(splitter, middle);
    // Where the bars cross, a drag moves both, and the cursor says so.
    EXPECT_EQ(Cursor(), ZCursor::SizeDiagonal);
}

TEST_F(ControlTest, ContentThatNoScreenHoldsCanBeReached)
{
    ZPanel& content = AddScreenScroller(Window());
    auto& splitter = *new ZSplitter(&content, "Splitter");
    splitter.SetColumns(1);
    auto& cell = *new ZPanel(&splitter, "Cell", false);
    splitter.SetCellControl(0, 0, &cell);
    content.SetClientControl(&splitter);
    // The height is chosen to exceed any screen, so that the window can't simply grow to fit it.
    // The width is small, so only the vertical bar may appear.
    cell.minimalClientSize = {100, 5000};
    Open();
    Tick();
    EXPECT_TRUE(Window().FindControl("vscrollbar")->IsVisible());
    EXPECT_FALSE(Window().FindControl("hscrollbar")->IsVisible());
    EXPECT_EQ(cell.GetHeight(), 5000);

    // Without the scroller the splitter's cells shrink.
    Window().SetClientControl(&splitter);
    Window().RequestLayout();
    // Now the window's height counts, not the cell's minimal height of 5000.
    EXPECT_EQ(cell.GetHeight(), Window().GetClientRect().Height());
}

TEST_F(ControlTest, LinkedZoomersShowOneView)
{
    auto& first = Add<ZZoomer>("First", ZAxis::Horizontal);
    auto& second = Add<ZZoomer>("Second", ZAxis::Horizontal);
    second.LinkTo(first);
    Open();
    Click(*first.FindControl("ZoomIn"));
    // One step shrinks the span from 1 to 0.8 around its centre, so the start moves to (1 - 0.8) /
    // 2 = 0.1. The click was on the first zoomer, the values are read from the second.
    EXPECT_NEAR(second.GetStart(), 0.1, 1e-12);
    EXPECT_NEAR(second.GetSpan(), 0.8, 1e-12);
    EXPECT_TRUE(second.GetScrollBar().IsEnabled());
    // The linked zoomer must go on working when its partner is gone.
    delete &first;
    for (int i = 0; i < 20; ++i)
        second.ZoomIn();
    // Twenty steps are more than enough to reach the smallest span of 0.1, and centred it starts
    // at (1 - 0.1) / 2 = 0.45.
    EXPECT_NEAR(second.GetStart(), 0.45, 1e-12);
    EXPECT_FALSE(second.FindControl("ZoomIn")->IsEnabled());
    Click(*second.FindControl("ZoomLock"));
    // With the lock on, zooming out leaves the span as it is.
    second.ZoomOut();
    EXPECT_NEAR(second.GetSpan(), 0.1, 1e-12);
}
