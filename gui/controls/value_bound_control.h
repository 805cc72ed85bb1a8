#pragma once
#include "gui/core/caption.h"
#include "gui/core/control.h"

// The base of every control whose face is a caption: statics, buttons, check boxes and the controls of a value.
class ZValueBoundControl : public ZControl {
public:
    // The opacity of texts that only name or explain something.
    static constexpr uint8_t LabelAlpha = 180;

    ZValueBoundControl(ZControl* parent, ZString name, ZCaption caption, ZControlType type = ZControlType::Control);

    // Also reads the attributes of the caption.
    void ReadDescription(const ZXmlItem& item) override;

    // Sets the face and repaints. A caller whose caption needs another size calls RequestLayout.
    void SetCaption(ZCaption caption);
    using ZControl::SetCaption;
    // The face as it was set, for changes in place.
    ZCaption& GetCaptionMember() { return m_caption; }
    const ZCaption& GetCaptionMember() const { return m_caption; }
    // The face that is shown now. Style and room are given when it is about to be painted.
    virtual ZCaption GetCaption(ZDrawerStyle* style = nullptr, ZSize room = {});

    // Unless it is empty, the text is shown in place of the caption, turned by a quarter.
    void SetVerticalText(const ZString& text, bool upward = true);
    // Makes the control look like the text of a value: one centred line across its cell.
    void ApplyValueCaptionLayout();

    // For two controls that show one value: a change of the target is a change of this one, and refreshes it in turn.
    // The target can find this control through its attachment ZParameterLink.
    void LinkToControl(ZControl& target);
    // Which events of its target the control then follows: OnChange, and OnStateRestored.
    bool followsChange = true;
    bool followsStateRestored = false;

    uint8_t captionAlpha = 255;
    // The directions in which the caption counts for the minimal size.
    ZAxes<bool> measuresCaption{true, true};

protected:
    // Whether a right click resets the value instead of opening its menu: with Ctrl, or without it, as the user has
    // set.
    static bool IsResetClick(const ZInputEvent& event);

    // After a change of the value: refreshes if need be, and executes OnChange. The control may be gone afterwards.
    // With post, OnChange also comes through the queue, once for all changes until then.
    void NotifyChange(bool hasChanged, bool post = false);

    // For a caption that is about to become the face.
    virtual void OnCaptionChanged(ZCaption&) { }

    ZSize GetContentMinimalSize() override;
    int32_t ComputePlasticSize(ZAxis given, int32_t length) override;
    void OnStyleChanged() override;
    void PaintContent(ZDrawer& drawer) override;

private:
    ZCaption m_caption;
    ZString m_verticalText;
    bool m_isUpward = true;
    // Rendered when it is first needed.
    ZAlphaMask m_verticalMask;
};

struct ZParameterLink {
    ZControlPtr<ZValueBoundControl> control;
};
