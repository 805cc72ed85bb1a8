#pragma once
#include "gui/core/control.h"

// Shows which page of a range is in view, and lets the user move it. Both ends belong to the range. Each change by the
// user executes OnChange at once; the setters do so with notify.
class ZScrollBar : public ZControl {
public:
    ZScrollBar(ZControl* parent, ZString name, ZAxis axis = ZAxis::Vertical);

    void ReadDescription(const ZXmlItem& item) override;

    ZAxis GetAxis() const { return controlType == ZControlType::HScrollBar ? ZAxis::Horizontal : ZAxis::Vertical; }
    // The first unit in view.
    int32_t GetPosition() const { return m_position; }
    int32_t GetPageSize() const { return m_pageSize; }
    // How far an arrow or a notch of the wheel scrolls.
    int32_t GetStep() const { return std::max(m_pageSize / 16, 1); }
    int32_t GetMinimum() const { return m_minimum; }
    int32_t GetMaximum() const { return m_maximum; }

    // While the whole range fits into the page the bar is disabled, and with autoHide hidden.
    void SetRange(int32_t minimum, int32_t maximum, int32_t position, int32_t pageSize, bool notify = false);
    bool autoHide = false;
    // Nothing to scroll.
    void Reset(bool notify);
    // A picture shows the bar as it is.
    void Reset() override { }

    // These keep the page inside the range, and answer whether the position changed.
    bool SetPosition(int64_t position, bool notify = false);
    // The end is the unit after the last.
    bool ScrollIntoView(int32_t first, int32_t end, bool notify = false);
    bool PageUp(bool notify = false) { return SetPosition(int64_t(m_position) - m_pageSize, notify); }
    bool PageDown(bool notify = false) { return SetPosition(int64_t(m_position) + m_pageSize, notify); }
    bool Home(bool notify = false) { return SetPosition(m_minimum, notify); }
    bool End(bool notify = false) { return SetPosition(m_maximum, notify); }
    // For owners that pass the wheel on: the value of the event. Notifies.
    bool ScrollByWheel(int32_t value);

    ZStyleState GetStyleState() const override;
    ZCursor GetCursorAt(ZPoint point) override;
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseMove(const ZMouseInput& input) override;
    bool OnMouseUp(const ZMouseInput& input) override;
    bool OnMouseWheel(const ZMouseInput& input) override;
    bool OnKeyDown(const ZInputEvent& event) override;

private:
    // Pixels along the bar; both ends belong to the thumb.
    struct Thumb {
        int32_t start, end;
    };
    enum class Zone { FirstArrow, BeforeThumb, Thumb, AfterThumb, SecondArrow };

    void SetAxis(ZAxis axis);
    int64_t GetUnitCount() const { return int64_t(m_maximum) - m_minimum + 1; }
    int32_t GetLength() const { return LengthOf(GetSize(), GetAxis()); }
    int32_t GetOffsetOf(ZPoint point) const { return GetAxis() == ZAxis::Horizontal ? point.x : point.y; }
    Thumb ComputeThumb() const;
    Zone GetZoneAt(ZPoint point) const;

    int32_t m_position = 0;
    int32_t m_pageSize = 10;
    int32_t m_minimum = 0;
    int32_t m_maximum = 100;
    // Where the thumb was grabbed, and the position then.
    struct Grab {
        int32_t offset, position;
    };
    std::optional<Grab> m_grab;
};
