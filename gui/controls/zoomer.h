#pragma once
#include "gui/core/binding.h"
#include "gui/core/control.h"

class ZButton;
class ZScrollBar;

// Zooms into one axis of a view and moves along it: a scroll bar whose thumb is what is in view, and small buttons.
// A change by the user, or with notify, executes OnChange at once and repaints the target.
class ZZoomer : public ZControl {
public:
    enum Button : uint8_t { In = 1, Out = 2, Default = 4, Lock = 8, AllButtons = 15 };

    ZZoomer(ZControl* parent, ZString name, ZAxis axis = ZAxis::Vertical, double minimum = 0, double maximum = 1,
        uint8_t buttons = AllButtons, double minimumSpan = 0.1);

    void ReadDescription(const ZXmlItem& item) override;

    double GetMinimum() const { return m_minimum; }
    double GetMaximum() const { return m_maximum; }
    // What is in view.
    double GetStart() const { return m_view->start.Get(); }
    double GetSpan() const { return m_view->span.Get(); }
    bool IsLocked() const { return m_view->isLocked.Get(); }
    ZScrollBar& GetScrollBar() const { return *m_bar; }

    void SetView(double minimum, double maximum, double start, double span, bool notify = false);
    // Each takes a value or a variable.
    void BindView(const ZValueBinding<double>& start, const ZValueBinding<double>& span);
    void BindLock(const ZValueBinding<bool>& isLocked, bool notify = false);
    // From now on both zoomers show the other's view and lock.
    void LinkTo(ZZoomer& other);
    // Brings the view into the range and shows it: after a write to a bound variable.
    void Update(bool notify = false);

    // About the middle of the view, or a point of the range, which keeps its place on the screen.
    void ZoomIn(bool notify = true, bool evenWhenLocked = false);
    void ZoomOut(bool notify = true, bool evenWhenLocked = false);
    void ZoomInAt(double point, bool notify = true, bool evenWhenLocked = false);
    void ZoomOutAt(double point, bool notify = true, bool evenWhenLocked = false);
    // Positive is towards the start.
    void ScrollSteps(int32_t count, bool notify = true);

    ZControlPtr<> target;
    double zoomFactor = 0.8;
    // Zooming then only executes these events, and the owner sets the span.
    bool hasExternalZoom = false;
    ZEvent OnZoomInRequest, OnZoomOutRequest;

    bool HasOwnHelp() const override { return true; }
    void WriteHelpInfo(ZXmlItem& item) const override;
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

private:
    struct View {
        ZValueBinding<double> start, span;
        ZValueBinding<bool> isLocked;
    };

    void Build(ZAxis axis);
    double GetRange() const;
    void Zoom(bool zoomsIn, std::optional<double> point, bool notify);

    double m_minimum, m_maximum, m_minimumSpan;
    std::shared_ptr<View> m_view = std::make_shared<View>();
    const uint8_t m_buttons;
    ZScrollBar* m_bar = nullptr;
    // Null where the zoomer has none.
    ZButton* m_inButton = nullptr;
    ZButton* m_outButton = nullptr;
    ZButton* m_defaultButton = nullptr;
    ZButton* m_lockButton = nullptr;
};
