/*
 * Checks the arithmetic of the progress model without a window, then the dialog on top of it in a
 * test window. The dialog tests force their progress calls where the limit on repainting could
 * otherwise hold back the effect they look for.
 */
#include "foundation/text/exception.h"
#include "gui/controls/button.h"
#include "gui/core/testing/control_test.h"
#include "gui/dialogs/progress_dialog.h"
#include <cmath>

using namespace std::chrono_literals;

TEST(ProgressModel, ALineShowsTheFinishedPartOfTheLineBelow)
{
    ZProgressModel model(0, 10);
    model.SetLineCount(7);
    EXPECT_EQ(model.GetLineCount(), 4);
    model.SetLineCount(2);
    model.SetValue(0, 3);
    model.SetRange(1, {100, 200, 150});
    EXPECT_EQ(model.GetPosition(0), 3.5);
    model.SetValue(0, 3);
    EXPECT_EQ(model.GetPosition(1), 150);
    model.SetValue(0, 4);
    EXPECT_EQ(model.GetPosition(1), 100);

    // Above the range, below it, and no number at all: the first ends at the maximum, the other
    // two at the minimum.
    for (const auto& [value, position] : {std::pair{99.0, 10.0}, {-1.0, 0.0}, {NAN, 0.0}}) {
        model.SetValue(0, value);
        EXPECT_EQ(model.GetPosition(0), position);
    }
    EXPECT_THROW(model.SetValue(4, 0), ZException);
}

TEST(ProgressModel, EstimatesTheTime)
{
    const auto start = ZProgressModel::Clock::now();
    ZProgressModel model(0, 1);
    EXPECT_EQ(model.GetStatistics(start), "Elapsed: 0 min, 0 sec\nEstimated: \nRemaining: ");
    model.SetValue(0, 0.25);
    // The model's clock started a little later.
    auto now = start + 60s;
    // At start + 60s the model may have counted only 59 full seconds. Steps of half a second
    // cannot jump over the 60th, and 60 seconds at a quarter make the 4 minutes expected below.
    while (!model.GetStatistics(now).StartsWith(u"Elapsed: 1 min"))
        now += 500ms;
    EXPECT_EQ(model.GetStatistics(now), "Elapsed: 1 min, 0 sec\nEstimated: 4 min, 0 sec\nRemaining: 3 min, 0 sec");
}

TEST_F(ControlTest, AConfirmedCancelEndsTheOperation)
{
    Open();
    ZProgressDialog progress(&Window(), "Working", {.withCancel = true});
    progress.Show();
    EXPECT_FALSE(Window().IsInputAllowed());
    const int& cancels = Count(progress.OnCancelled);
    auto& cancel = static_cast<ZButton&>(*progress.FindControl("cancel"));

    // The click is handled inside the next feeding call.
    for (const char* answer : {"Button1", "Button0"}) {
        // In the second round this shows that the first answer, "Button1", left the operation
        // running.
        EXPECT_EQ(cancels, 0);
        // Queued before the click, because the question opens inside SetProgress, which returns
        // only after the answer.
        WhenModal([&](ZControl& box) { Click(*box.FindControl(answer)); });
        cancel.Click();
        progress.SetProgress(0.5, 0, true);
    }
    EXPECT_EQ(cancels, 1);
    EXPECT_THROW(progress.AddProgress(0.1), ZException);
    EXPECT_THROW(progress.SetText("More"), ZException);
    progress.RequestLayout();
    // From here on a feeding call must go through although the operation is cancelled.
    progress.throwsWhenCancelled = false;
    progress.SetRange("Stopping", 0, 2, 1);
}

TEST_F(ControlTest, TheProgramsOwnStatisticsStandBesideTheTimes)
{
    Open();
    ZProgressDialog progress(&Window(), "Working");
    progress.Show();
    const ZControl& own = *progress.FindControl("CustomStatistics");
    for (const char* text : {"5 MB/s", ""}) {
        progress.customStatistics = text;
        progress.SetProgress(0.5, 0, true);
        EXPECT_EQ(own.IsVisible(), *text != 0);
        // The control must have grown with its text, or the text would be cut off.
        EXPECT_GE(own.GetWidth(), own.GetMinimalSize().width);
    }
}

TEST_F(ControlTest, TheFirstProgressIsPaintedAtOnce)
{
    Open();
    ZProgressDialog progress(&Window(), "Working");
    progress.Show();
    Tick();
    const int32_t width = progress.GetWidth();
    // The result is dropped, so that the next call tells only what SetText has painted, without
    // being forced.
    TakePainted(progress);
    progress.SetText("A text that is so much longer than the first that the window must grow for it");
    EXPECT_FALSE(TakePainted(progress).IsEmpty());
    EXPECT_GT(progress.GetWidth(), width);
    EXPECT_FALSE(progress.QueryClose());
}
