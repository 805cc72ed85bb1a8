/*
 * Shows a caption, or a text turned by a quarter, and passes on changes of the value behind it.
 * Painting and measuring both go through the virtual GetCaption, so what an override returns there
 * counts for both. The turned text is kept as a mask that is rendered on demand and freed when the
 * text or the style changes. NotifyChange and PaintContent may run handlers that delete the
 * control, and check for that before they go on.
 */
#include "gui/controls/value_bound_control.h"
#include "gui/core/global_settings.h"
#include "gui/core/styles.h"

ZValueBoundControl::ZValueBoundControl(ZControl* parent, ZString name, ZCaption caption, ZControlType type)
    : ZControl(parent, std::move(name), type)
    , m_caption(std::move(caption))
{
    yieldsFocus = true;
}

void ZValueBoundControl::ReadDescription(const ZXmlItem& item)
{
    ZControl::ReadDescription(item);
    m_caption.ReadDescription(item);
}

void ZValueBoundControl::SetCaption(ZCaption caption)
{
    m_caption = std::move(caption);
    // Gets the stored caption, so whatever an override changes in it is painted.
    OnCaptionChanged(m_caption);
    Invalidate();
}

ZCaption ZValueBoundControl::GetCaption(ZDrawerStyle*, ZSize)
{
    if (m_verticalText.IsEmpty())
        return m_caption;
    // No width means that the mask has not been rendered since it was last freed.
    if (m_verticalMask.GetWidth() == 0) {
        GetFont().RenderTextToAlphaMask(m_verticalText, m_verticalMask, m_isUpward);
        m_verticalMask.scalable = false;
    }
    ZCaption caption;
    caption.SetIcon(&m_verticalMask);
    caption.placement = m_caption.placement;
    return caption;
}

void ZValueBoundControl::SetVerticalText(const ZString& text, bool upward)
{
    m_verticalText = text;
    m_isUpward = upward;
    m_verticalMask.Free();
}

void ZValueBoundControl::ApplyValueCaptionLayout()
{
    layoutRatio.x = 100;
    layoutPlacement = ZPlace_Center;
    m_caption.textFlags = ZText_OneLine | ZText_HCenter;
}

bool ZValueBoundControl::IsResetClick(const ZInputEvent& event)
{
    // The two must differ: with rightClickDefault off, Ctrl resets; with it on, a click without
    // Ctrl does.
    return event.HasOnly(ZModifier::Control) != ZGlobalSettings::Get().rightClickDefault;
}

void ZValueBoundControl::LinkToControl(ZControl& target)
{
    // A second link to the same target would add the handlers twice.
    if (const auto* link = target.FindAttachment<ZParameterLink>(); link && link->control == this)
        return;
    target.Attach<ZParameterLink>().control = this;
    // Both flags are read only here, so they have to be set before the link is made.
    if (followsChange)
        target.OnChange.AddHandler(this, [this] { NotifyChange(true, true); });
    if (followsStateRestored)
        target.OnStateRestored.AddHandler(
            this, [this](const ZEventArgs& args) { OnStateRestored.ExecuteImmediately({this, args.value}); });
    OnChange.AddHandler(&target, &ZControl::Refresh);
}

void ZValueBoundControl::NotifyChange(bool hasChanged, bool post)
{
    const ZControlPtr self(this);
    if (hasChanged)
        Refresh();
    if (self)
        OnChange.ExecuteImmediately({this});
    if (self && post) {
        // Three changes before the queue runs execute OnChange three times at once, but leave one
        // posted event.
        OnChange.DiscardPending();
        OnChange.Post({this});
    }
}

ZSize ZValueBoundControl::GetContentMinimalSize()
{
    if (!measuresCaption.x && !measuresCaption.y)
        return {};
    ZControlStyle style = GetDrawerStyle();
    const ZCaption caption = GetCaption();
    const ZSize size
        = plastic ? ZSize{caption.GetMinimalWidth(style), caption.GetNaturalHeight(style)} : caption.Measure(style);
    return {measuresCaption.x ? size.width : 0, measuresCaption.y ? size.height : 0};
}

int32_t ZValueBoundControl::ComputePlasticSize(ZAxis given, int32_t length)
{
    ZControlStyle style = GetDrawerStyle();
    const ZCaption caption = GetCaption();
    return given == ZAxis::Horizontal ? caption.MeasureHeight(style, length) : caption.MeasureWidth(style, length);
}

void ZValueBoundControl::OnStyleChanged()
{
    ZControl::OnStyleChanged();
    // The mask was rendered with the font of the old style.
    m_verticalMask.Free();
}

void ZValueBoundControl::PaintContent(ZDrawer& drawer)
{
    const ZRect rect = GetClientRect();
    const ZControlPtr self(this);
    const ZCaption caption = GetCaption(drawer.GetStyle(), {rect.Width(), rect.Height()});
    // Making a value's caption may run its change handlers.
    if (self)
        caption.Paint(drawer, rect, captionAlpha);
}
