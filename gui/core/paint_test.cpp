/*
 * Checks which controls are repainted after a change and what the pixels then show. Probes count
 * their paints and can run code inside one; a test changes them, lets a tick pass and looks at the
 * result. The later tests disturb the paint itself, with an invalidation, another thread, an
 * exception and the deletion of the window.
 */
#include "foundation/text/exception.h"
#include "gui/core/testing/control_test.h"
#include "gui/core/testing/probe.h"
#include "tools/testing/expected_drops.h"
#include <thread>

using PaintTest = ControlTest;
constexpr ZColor Red = ZColor::Rgb(255, 0, 0), Blue = ZColor::Rgb(0, 0, 255);

TEST_F(PaintTest, AHoverRepaintsOneControlAndAnIdleWindowNothing)
{
    auto &above = Add<Probe>(), &button = Add<Probe>(), &below = Add<Probe>();
    button.controlType = ZControlType::Button;
    button.repaintOnMouseState = true;
    Open();
    // Discards what opening the window painted, so that only the hover is measured.
    TakePainted(Window());
    above.paints = below.paints = 0;

    MoveTo(button);
    EXPECT_EQ(TakePainted(button), button.GetRect());
    EXPECT_EQ(PixelAt(button, {5, 5}), ZPlainStyle::HotColor);
    // Still inside the button, so its state doesn't change and nothing is painted.
    MoveBy({3, 0});
    Tick();
    EXPECT_EQ(TakePainted(button), ZRect{});
    EXPECT_EQ(above.paints + below.paints, 0);
}

TEST_F(PaintTest, WhatLiesBetweenTwoChangesIsNotPainted)
{
    auto &first = Add<Probe>(), &between = Add<Probe>(), &last = Add<Probe>();
    Open();
    first.paints = between.paints = 0;
    first.Invalidate();
    // Lies within the first invalidation and merges with it, hence the single paint. The last
    // probe stays a rectangle of its own, since a union would waste the area between.
    first.InvalidateRect({2, 2, 9, 9});
    last.Invalidate();
    Tick();
    EXPECT_EQ(first.paints, 1);
    EXPECT_EQ(between.paints, 0);
}

TEST_F(PaintTest, TranslucentPaintDoesNotPileUp)
{
    auto& parent = Add<Probe>();
    parent.color = Blue;
    auto* empty = new ZControl(&parent, "Empty", ZControlType::Empty);
    auto* glass = new Probe(empty);
    glass->color = ZColor::Rgb(255, 0, 0, 128);
    Open();
    const ZColor once = PixelAt(*glass, {5, 5});
    // Half transparent red over blue gives 128 red and 127 blue. Painted a second time without the
    // parent beneath it, red would rise to about 192.
    EXPECT_NEAR(once.red, 128, 1);
    EXPECT_NEAR(once.blue, 127, 1);
    glass->Invalidate();
    Tick();
    EXPECT_EQ(PixelAt(*glass, {5, 5}), once);
}

TEST_F(PaintTest, WhatMovesOrGoesLeavesNoTrace)
{
    auto &first = Add<Probe>(), &second = Add<Probe>();
    first.color = Red;
    second.color = Blue;
    Open();
    const auto column = [&] {
        Tick();
        // The heights 10 and 30 hit the first and the second probe. When the first is hidden, the
        // second moves up and the window's colour shows below.
        return std::pair(PixelAt(Window(), {5, 10}), PixelAt(Window(), {5, 30}));
    };
    first.SetVisible(false);
    EXPECT_EQ(column(), std::pair(Blue, ZPlainStyle::WindowColor));
    first.SetVisible(true);
    EXPECT_EQ(column(), std::pair(Red, Blue));
    delete &second;
    EXPECT_EQ(column(), std::pair(Red, ZPlainStyle::WindowColor));
    EXPECT_EQ(Window().GetScreenShot().GetPixel(5, 10), Red);
}

TEST_F(PaintTest, AnInvalidationDuringAPaintSurvives)
{
    auto& probe = Add<Probe>();
    probe.onPaint = [&] {
        // Only the first paint finds another colour, so the probe invalidates itself once and not
        // forever.
        if (std::exchange(probe.color, Red) != Red)
            probe.Invalidate();
    };
    Open();
    EXPECT_EQ(PixelAt(probe, {5, 5}), Red);
}

TEST_F(PaintTest, AnotherThreadMayInvalidate)
{
    auto &probe = Add<Probe>(), &doomed = Add<Probe>();
    Open();
    probe.color = Red;
    std::thread([&] {
        probe.Invalidate();
        doomed.Invalidate();
    }).join();
    // Deleted while its invalidation from the other thread may still be pending; the tick must
    // cope with that.
    delete &doomed;
    Tick();
    EXPECT_EQ(PixelAt(probe, {5, 5}), Red);
}

TEST_F(PaintTest, AFailingControlSpoilsOnlyItself)
{
    const ExpectedDrops drops;
    Add<Probe>().onPaint = [] { throw ZException("No paint."); };
    auto& next = Add<Probe>();
    next.color = Red;
    Open();
    EXPECT_EQ(PixelAt(next, {5, 5}), Red);
}

TEST_F(PaintTest, APaintMayDeleteItsWindow)
{
    auto& probe = Add<Probe>();
    Add<Probe>();
    Open();
    // Set after Open, so the first paint is an ordinary one. The second probe is still to be
    // painted when the window goes.
    probe.onPaint = [&] { delete &Window(); };
    Window().Invalidate();
    Tick();
    EXPECT_TRUE(m_desktop.windows().empty());
}
