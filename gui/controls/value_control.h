#pragma once
#include "gui/controls/value_bound_control.h"
#include "gui/describe/value_link.h"

// The link that a control is given: a unique_ptr becomes the control's own, a reference must outlive the control.
class ZLinkHandle {
public:
    ZLinkHandle() = default;
    ZLinkHandle(ZValueLink& borrowed)
        : m_link(&borrowed)
    {
    }
    template <std::derived_from<ZValueLink> Link>
    ZLinkHandle(std::unique_ptr<Link> owned)
        : m_link(owned.get())
        , m_owned(std::move(owned))
    {
    }

    ZValueLink* Get() const { return m_link; }

private:
    ZValueLink* m_link = nullptr;
    std::unique_ptr<ZValueLink> m_owned;
};

// The base of the controls that show and edit a value link, or two of them as an interval.
//
//     auto& gain = layout.Add<ZTracker>("Gain", std::make_unique<ZVolumeParameter>(&settings.gain));
//     gain.OnChange.AddHandler(this, &Panel::OnGainChange);
//
// The user's actions execute OnChange at once, also when the value stays. After the program has changed the value,
// Refresh shows it. An operation whose link is absent does nothing.
class ZValueControl : public ZValueBoundControl {
public:
    // In an interval the value is the lower end.
    enum class End { Value, Maximum };

    ZValueControl(ZControl* parent, ZString name, ZControlType type, ZLinkHandle value, ZLinkHandle maximum = {});

    // The elements "value" and "maxvalue" become the links.
    void ReadDescription(const ZXmlItem& item) override;

    // Null without one.
    ZValueLink* GetLink(End end = End::Value) const { return (end == End::Value ? m_value : m_maximum).Get(); }
    virtual void SetValueLink(ZLinkHandle link);
    // The text of the label beside the control, else the control's own name for the value. May be empty.
    ZString GetParameterName() const;

    // --- What the user does ---

    // By notches; see ZValueLink::Nudge.
    void Step(int32_t count, End end = End::Value);
    void SetNormalizedValue(double position, End end = End::Value);
    // The time from press to release becomes the value's period. All controls share the time of the press.
    void TapTempo(bool isPress, End end = End::Value);
    void ResetValue() override;
    // For the right button.
    void ResetToDefaultOrMenu(const ZInputEvent& event);
    // Neither is modal. A link with too many values for a list gets the text entry.
    void ShowValueChoice();
    void EnterValueAsText(End end = End::Value);

    // --- Settings ---

    bool allowsValueChoice = true;
    // A long list of values may be shown as a panel with a column for each group.
    bool allowsGroupedChoice = true;
    bool allowsTextEntry = true;
    bool hasParameterMenu = true;
    // Otherwise ends that have crossed are exchanged, which executes OnChange, even while the control is painted.
    bool allowsCrossedEnds = false;
    // A bar behind the text that grows in this direction, from the link's reference to the value.
    std::optional<ZAxis> valueBar;
    // The opacity of the text, unless a metric gives it, and how much of the control's colorization the text takes.
    uint8_t unitAlpha = 255;
    std::optional<ZStdMetric> unitAlphaMetric, unitColorizeMetric;

    ZCaption GetCaption(ZDrawerStyle* = nullptr, ZSize = {}) override { return GetValueCaption(); }
    ZStyleState GetStyleState() const override;
    void Refresh() override;
    bool SaveWindowState(ZXmlItem& item) override;
    // Both execute OnStateRestored, not OnChange.
    void LoadWindowState(const ZXmlItem& item) override;
    void LoadDefaultState() override;

protected:
    static constexpr int32_t MostListedValues = 1000;
    static constexpr const char* RightButtonHelp
        = "<control>Right mouse button</control> shows a menu with additional options. Hold "
          "<control>ctrl/cmd</control> to select the default value.";

    virtual ZString GetDefaultName() const { return {}; }

    bool Paint(ZDrawer& drawer) override;
    void PaintContent(ZDrawer& drawer) override;

private:
    ZCaption GetValueCaption() const;
    // False when a handler has deleted the control.
    bool OrderEnds();
    bool ResetLinks();
    void NotifyStateRestored();

    ZLinkHandle m_value, m_maximum;
    std::unique_ptr<ZControl> m_entryWindow;
};
