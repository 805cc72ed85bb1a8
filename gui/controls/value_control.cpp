/*
 * Shows and edits a value link, or two as an interval. What the user does alters a link first and
 * then passes through NotifyChange, while the program writes its variables itself and calls
 * Refresh, which repaints and exchanges crossed ends. Saved state takes a third path that ends in
 * OnStateRestored. Handlers run inside these calls and may delete the control, so code that goes
 * on afterwards holds a ZControlPtr and asks it first.
 */
#include "gui/controls/value_control.h"
#include "data/tree/xml_item.h"
#include "gui/controls/popup_menu.h"
#include "gui/controls/value_choice.h"
#include "gui/controls/value_editors.h"
#include "gui/core/services.h"
#include "gui/core/styles.h"
#include "gui/describe/link_types.h"
#include <cmath>

using End = ZValueControl::End;

ZValueControl::ZValueControl(ZControl* parent, ZString name, ZControlType type, ZLinkHandle value, ZLinkHandle maximum)
    : ZValueBoundControl(parent, std::move(name), {}, type)
    , m_value(std::move(value))
    , m_maximum(std::move(maximum))
{
    repaintOnMouseState = true;
    allowsUpperCase = false;
}

// An element that is absent leaves the link from the constructor in place. Refresh comes last,
// when both links are known, because it may exchange them.
void ZValueControl::ReadDescription(const ZXmlItem& item)
{
    ZValueBoundControl::ReadDescription(item);
    if (const ZXmlItem* value = item.FindSubItem("value"))
        m_value = ReadValueLink(*value);
    if (const ZXmlItem* maximum = item.FindSubItem("maxvalue"))
        m_maximum = ReadValueLink(*maximum);
    Refresh();
}

void ZValueControl::SetValueLink(ZLinkHandle link)
{
    // An owned earlier link dies here, so a pointer taken from GetLink before this call must not
    // be used after it. The maximum keeps its link.
    m_value = std::move(link);
    InvalidateMinimalSize();
    Refresh();
}

ZString ZValueControl::GetParameterName() const
{
    // The label is reached through enableFollower. A follower of another type, or a label without
    // text, leads to GetDefaultName.
    const auto* label = dynamic_cast<const ZValueBoundControl*>(enableFollower.Get());
    const ZString text = label ? label->GetCaptionMember().GetText() : ZString();
    return text.IsEmpty() ? GetDefaultName() : text;
}

// --- What the user does ---

void ZValueControl::Step(int32_t count, End end)
{
    if (ZValueLink* link = GetLink(end); link && count != 0)
        NotifyChange(link->Nudge(count));
}

void ZValueControl::SetNormalizedValue(double position, End end)
{
    // A position past an end counts as that end, so 1.3 sets 1.
    if (ZValueLink* link = GetLink(end))
        NotifyChange(link->SetNormalised(std::clamp(position, 0.0, 1.0)));
}

void ZValueControl::TapTempo(bool isPress, End end)
{
    using Clock = std::chrono::steady_clock;
    static std::optional<Clock::time_point> pressTime;
    ZValueLink* link = GetLink(end);
    if (!link)
        return;
    // The release takes the stored time away, so a second release without a new press does
    // nothing. A press and a release half a second apart pass 0.5 to the link.
    if (isPress)
        pressTime = Clock::now();
    else if (const auto start = std::exchange(pressTime, std::nullopt))
        NotifyChange(link->SetFromPeriod(std::chrono::duration<double>(Clock::now() - *start).count()));
}

bool ZValueControl::ResetLinks()
{
    bool hasChanged = false;
    // The operator |= evaluates its right side even when hasChanged is already true. With || the
    // maximum would keep its value whenever the first link had changed.
    for (ZValueLink* link : {m_value.Get(), m_maximum.Get()})
        hasChanged |= link && link->ResetToDefault();
    return hasChanged;
}

void ZValueControl::ResetValue()
{
    NotifyChange(ResetLinks());
}

void ZValueControl::ResetToDefaultOrMenu(const ZInputEvent& event)
{
    // Without a value link there is no menu. A click that is no reset does nothing when
    // hasParameterMenu is off.
    if (!GetLink() || IsResetClick(event))
        ResetValue();
    else if (hasParameterMenu)
        ShowParameterMenu(*this, [this] { ResetValue(); });
}

void ZValueControl::ShowValueChoice()
{
    if (!GetLink() || !allowsValueChoice)
        return;
    // A link of exactly 1000 steps still gets the list.
    if (GetLink()->GetStepCount() > MostListedValues)
        return EnterValueAsText();
    // This must stay the last statement, since showing the list may delete the control. The choice
    // comes later and asks for the link again, because SetValueLink may have replaced it
    // meanwhile.
    OpenValueChoice(*this, *GetLink(), allowsGroupedChoice, [this](int32_t index) {
        if (!GetLink())
            return;
        InvalidateMinimalSize();
        NotifyChange(GetLink()->SetIndex(index));
    });
}

void ZValueControl::EnterValueAsText(End end)
{
    const ZValueLink* link = GetLink(end);
    const auto& openTextEntry = ZGuiServices::Get().openTextEntry;
    if (!link || !openTextEntry)
        return;

    const bool isMaximum = end == End::Maximum;
    ZTextEntry entry;
    entry.windowName = isMaximum ? "EditDialog" : "ValueByText";
    entry.title = isMaximum ? "Enter new maximum value" : "Enter new value";
    if (const ZString parameter = GetParameterName(); !parameter.IsEmpty())
        entry.title += " : " + parameter;
    entry.text = link->GetDisplayText();
    entry.filter = link->GetCharacterFilter();
    if (!isMaximum)
        entry.addControls = std::bind_front(AddValueEditor, link->GetEditorRequest());
    // The dialog can outlive the control or its link. The pointer turns null with the control, and
    // the link is looked up again at each confirmation.
    const ZControlPtr self(this);
    entry.confirm = [self, end, shown = entry.text](const ZString& text) {
        ZValueLink* target = self ? self->GetLink(end) : nullptr;
        // The text has fewer digits than the value.
        if (!target || text == shown)
            return;
        // Clamp brings a typed number back into the range: 99999 on a link from 0 to 4000 becomes
        // 4000.
        target->ParseValue(text);
        target->Clamp();
        self->NotifyChange(true);
    };

    // An entry that is still open closes before the next one opens. The new window waits in a
    // local variable, because m_entryWindow no longer exists if the control was deleted during the
    // call.
    m_entryWindow.reset();
    auto window = openTextEntry(*this, entry);
    if (self)
        m_entryWindow = std::move(window);
}

// --- Showing the value ---

bool ZValueControl::OrderEnds()
{
    if (!m_value.Get() || !m_maximum.Get() || allowsCrossedEnds)
        return true;
    // The names tell the order after the exchange. With 3500 and 3000 on 0 to 4000, lower is 0.75
    // and upper 0.875, so the value becomes 3000 and the maximum 3500. The single | lets both
    // links be set. If neither moves, no handler runs, otherwise each paint would notify again.
    const double lower = m_maximum.Get()->GetNormalised(), upper = m_value.Get()->GetNormalised();
    // Links with different steps may stay crossed for ever.
    if (upper <= lower || !(m_value.Get()->SetNormalised(lower) | m_maximum.Get()->SetNormalised(upper)))
        return true;
    const ZControlPtr self(this);
    Invalidate();
    OnChange.ExecuteImmediately({this});
    return self;
}

void ZValueControl::Refresh()
{
    // The repaint is requested first, since the control may be gone after OrderEnds.
    Invalidate();
    OrderEnds();
}

static ZColor Tinted(ZColor color, ZColor tint, int32_t strength)
{
    // Opaque tint at strength 128 gives alpha 128, and a channel of 200 with a tint of 100 becomes
    // 149. The weights add up to 255 but are divided by 256, so the two extremes return early to
    // keep their exact colours.
    const int32_t alpha = (tint.alpha + 1) * std::clamp(strength, 0, 255) / 256;
    if (alpha == 0 || alpha == 255)
        return alpha ? tint : color;
    for (const auto channel : {&ZColor::red, &ZColor::green, &ZColor::blue})
        color.*channel = uint8_t((color.*channel * (255 - alpha) + tint.*channel * alpha) / 256);
    return color;
}

ZCaption ZValueControl::GetValueCaption() const
{
    if (!GetLink())
        return ZString();
    ZString text = GetLink()->GetDisplayText();
    if (const ZValueLink* maximum = GetLink(End::Maximum))
        text += " .. " + maximum->GetDisplayText();
    ZCaption caption(std::move(text), ZText_OneLine | ZText_HCenter);
    caption.alpha = unitAlphaMetric ? uint8_t(GetStyle().GetMetric(*unitAlphaMetric)) : unitAlpha;
    if (unitColorizeMetric) {
        caption.color.reset();
        caption.fixedColor
            = Tinted(GetStyleColor(ZStdColor::Shape), GetColorization(), GetStyle().GetMetric(*unitColorizeMetric));
    }
    return caption;
}

ZStyleState ZValueControl::GetStyleState() const
{
    ZStyleState state;
    if (const ZValueLink* link = GetLink()) {
        // The quantised position shows the step that the value is on, not a place between two
        // steps.
        state.value = link->GetNormalisedQuantised();
        state.reference = link->GetReferenceNormalised();
        state.valueText = GetValueCaption();
    }
    if (const ZValueLink* maximum = GetLink(End::Maximum))
        state.secondValue = maximum->GetNormalisedQuantised();
    return state;
}

bool ZValueControl::Paint(ZDrawer& drawer)
{
    // The program may have crossed the ends without a Refresh. After a handler has deleted the
    // control, && keeps the base from painting it.
    return OrderEnds() && ZValueBoundControl::Paint(drawer);
}

void ZValueControl::PaintContent(ZDrawer& drawer)
{
    ZRect bar = GetContentRect();
    if (const ZValueLink* link = GetLink(); link && valueBar && !bar.IsEmpty()) {
        // One less than the size, so that position 1 falls on the last pixel: a width of 101 puts
        // 0.5 at 50 and 1 at 100.
        const int32_t length = (valueBar == ZAxis::Horizontal ? bar.Width() : bar.Height()) - 1;
        const auto toOffset
            = [&](double position) { return std::clamp<long>(std::lround(position * length), 0, length); };
        const int32_t from = toOffset(link->GetReferenceNormalised()), to = toOffset(link->GetNormalisedQuantised());
        bar = valueBar == ZAxis::Horizontal ? ZRect{bar.left + from, bar.top, bar.left + to, bar.bottom}
                                            : ZRect{bar.left, bar.bottom - from, bar.right, bar.bottom - to};
        drawer.FillRectangle(bar, GetStyle().GetHighlightColor(this, GetDrawFlags()), ZBlendMode::AlphaBlend);
    }
    ZValueBoundControl::PaintContent(drawer);
}

// --- Saved state ---

static void SaveLink(ZValueLink* link, ZXmlItem& parent, const ZString& name)
{
    if (!link)
        return;
    ZXmlItem& item = parent.GetOrAddSubItem(name);
    link->SaveState(item);
    // A link at its default may write nothing, and then no empty element remains. Remove ends the
    // life of the item, so nothing may use it afterwards.
    if (item.GetAttributes().empty() && item.GetSubItemCount() == 0)
        item.Remove();
}

bool ZValueControl::SaveWindowState(ZXmlItem& item)
{
    const bool isWritten = ZValueBoundControl::SaveWindowState(item);
    SaveLink(m_value.Get(), item, "Value");
    SaveLink(m_maximum.Get(), item, "MaxValue");
    // True with a link even when nothing was written, since a missing element also tells a state.
    return isWritten || m_value.Get() || m_maximum.Get();
}

void ZValueControl::LoadWindowState(const ZXmlItem& item)
{
    ZValueBoundControl::LoadWindowState(item);
    ZValueLink* value = m_value.Get();
    // An index in "selected" wins over the elements and leaves the maximum alone.
    if (item.HasAttribute("selected")) {
        if (value)
            value->SetIndex(item.GetAttributeInt("selected"));
    } else {
        if (value)
            value->LoadState(item.HasSubItem("Value") ? item.GetSubItem("Value") : item);
        // A missing "MaxValue" is read as an empty item, which brings back the default instead of
        // keeping the present maximum.
        if (ZValueLink* maximum = m_maximum.Get())
            maximum->LoadState(item.HasSubItem("MaxValue") ? item.GetSubItem("MaxValue") : ZXmlItem());
    }
    NotifyStateRestored();
}

void ZValueControl::LoadDefaultState()
{
    ZValueBoundControl::LoadDefaultState();
    // ResetValue would go through NotifyChange, which a restored state must not do.
    ResetLinks();
    NotifyStateRestored();
}

void ZValueControl::NotifyStateRestored()
{
    // Refresh can exchange the ends and run a handler that deletes the control.
    const ZControlPtr self(this);
    Refresh();
    if (self)
        OnStateRestored.ExecuteImmediately({this});
}
