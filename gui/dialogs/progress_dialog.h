#pragma once
#include "gui/core/caption.h"
#include "gui/core/control.h"
#include "gui/core/timer.h"
#include "gui/dialogs/progress_model.h"

class ZProgressBar;
class ZStatic;

struct ZProgressOptions {
    // The range of all lines.
    double minimum = 0;
    double maximum = 1;
    bool withCancel = false;
    int32_t lineCount = 1;
    // Without one the window has no caption bar.
    ZString title;
};

// Shows how far a long operation has come, in up to four nested lines (see ZProgressModel), with a time estimate.
//
//     ZProgressDialog progress(this, "Copying...", {.maximum = double(files.size()), .withCancel = true});
//     progress.Show();
//     for (const ZString& file : files) {
//         Copy(file);
//         progress.AddProgress(1);
//     }
//
// Main thread only: for the work of another thread, whoever waits for it copies the progress in.
class ZProgressDialog : public ZControl {
public:
    ZProgressDialog(ZControl* owner, ZCaption text, const ZProgressOptions& options = {});

    // Opens and paints the window, and returns. The owner takes no input until the dialog is destroyed.
    void Show();
    void SetLineCount(int32_t count);
    // A text of the program's own beside the time estimate, unless it is empty. It shows with the next progress.
    ZString customStatistics;

    // The feeding calls. They begin with CheckCancelled, and they paint all windows and handle the input of this one:
    // at most ten times a second, unless forced.
    void SetProgress(double value, int32_t line = 0, bool force = false);
    void AddProgress(double delta, int32_t line = 0, bool force = false);
    void SetText(ZCaption text, int32_t line = 0, bool force = false);
    void SetRange(ZCaption text, double minimum, double maximum, double value, int32_t line = 0, bool force = false);

    // The user has pressed "Cancel" and confirmed it.
    bool IsCancelled() const { return m_isCancelled; }
    // Executed then.
    ZEvent OnCancelled;
    // Throws "Processing has been cancelled." from then on.
    void CheckCancelled() const;
    // Otherwise CheckCancelled does nothing: for a wait that must go on until the other thread has stopped.
    bool throwsWhenCancelled = true;

    // The desktop's wish to close the window is a press on "Cancel"; only the operation ends the dialog.
    bool QueryClose() override;

private:
    void OnCancel();
    void ReplaceText(ZCaption text, int32_t line);
    using TimePoint = ZProgressModel::Clock::time_point;
    void ShowProgress(TimePoint& nextPaint, bool force);
    void UpdateStatistics();

    ZProgressModel m_model;
    struct LineControls {
        ZStatic* text;
        ZProgressBar* bar;
    };
    std::array<LineControls, ZProgressModel::MaxLines> m_lines;
    ZStatic* m_statistics;
    ZStatic* m_customStatistics;
    ZControl* m_cancel;
    ZTimer m_statisticsTimer;
    // Texts have a turn of their own, so that a new phase shows right after the last one's final value.
    TimePoint m_nextValuePaint, m_nextTextPaint;
    bool m_isCancelled = false;
};
