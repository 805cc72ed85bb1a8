#pragma once
#include "gui/core/control.h"
#include "gui/core/timer.h"
#include <atomic>

// Shows how far a long operation has come. The setters are cheap and may be called from any thread. On the main thread
// they paint at once, so that the bar moves during the operation, but at most ten times a second unless forced.
class ZProgressBar : public ZControl {
public:
    ZProgressBar(ZControl* parent, ZString name, double minimum = 0, double maximum = 100);

    void ReadDescription(const ZXmlItem& item) override;

    double GetPosition() const { return m_position; }
    void SetPosition(double position, bool force = false);
    // Gives the new position.
    double AddPosition(double increment, bool force = false);
    void SetRangeAndPosition(double minimum, double maximum, double position, bool force = false);
    // Where the value lies in the range, not limited to 0..1. An empty range gives 1.
    double GetFraction(double value) const;

    ZResizability GetResizability() const override { return {true, false}; }
    ZStyleState GetStyleState() const override;
    void WriteHelpInfo(ZXmlItem& item) const override;

protected:
    ZSize GetContentMinimalSize() override;
    void PaintContent(ZDrawer& drawer) override;

private:
    void RequestRepaint(bool force);

    std::atomic<double> m_minimum, m_maximum, m_position;
    // Shows a position that came too soon after the last repaint.
    ZTimer m_lateRepaint;
    platform::main_thread::Clock::time_point m_lastRepaint;
};
