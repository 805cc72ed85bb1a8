/*
 * Keeps a palette, a colour field, seven sliders, a text box and two colour boxes on one colour.
 * Input takes one of two ways: ChangeColor for a finished colour, or ChangeHsv for hue, saturation
 * and value, which sets the field first and then calls ChangeColor. ChangeColor calls SetColor,
 * which stores the colour and refreshes the parts, and then posts OnChange. Descriptions, states
 * and presets call SetColor directly, without that post. SetColor starts from the hue, saturation
 * and value in the field, so the constructor must create the parts before its first SetColor.
 */
#include "gui/editors/color_editor.h"
#include "data/tree/xml_item.h"
#include "foundation/random.h"
#include "gui/controls/check_box.h"
#include "gui/controls/edit.h"
#include "gui/controls/scroller_container.h"
#include "gui/controls/tracker.h"
#include "gui/core/caption_button.h"
#include "gui/core/layout.h"
#include "gui/core/styles.h"
#include "gui/describe/number_link.h"
#include "gui/editors/color_palette.h"
#include "gui/editors/hsv_field.h"
#include "presets/preset_lookup.h"

namespace {

ZColor ReadPresetColor(const ZXmlItem& preset)
{
    return ZColor::FromHexText(preset.GetAttributeText("value"));
}

// The digits of a colour as the user types it, or copies it from another program: "#FF8800".
ZString GetDigits(ZString text)
{
    // Trimmed first, so that " #0000ff" is seen to start with "#" and gives "0000ff".
    text.Trim();
    return text.StartsWith(u"#") ? text.Mid(1) : text;
}

class Swatch : public ZCaptionPainter {
public:
    explicit Swatch(ZColor color)
        : m_color(color)
    {
    }

    void Paint(ZDrawer& drawer, const ZRect& rect, uint8_t) const override
    {
        drawer.FillRectangle(rect, m_color, ZBlendMode::AlphaBlend);
    }
    ZSize Measure(ZDrawerStyle& style) const override { return {style.ScaleX(48), style.ScaleY(24)}; }

private:
    const ZColor m_color;
};

// A colour box that mouse and keys can press.
class PressableColorBox : public ZColorBox {
public:
    PressableColorBox(ZControl* parent, ZString name)
        : ZColorBox(parent, std::move(name))
    {
        clickable = tabStop = focusByKeysOnly = true;
        noStateRepaint = false;
    }

    bool TakesReturn() const override { return true; }

protected:
    void PaintContent(ZDrawer& drawer) override
    {
        ZColorBox::PaintContent(drawer);
        if (HasFocus())
            GetStyle().PaintPart(ZStylePart::ButtonHighlight, drawer, GetRect(), {ZDraw_Enabled | ZDraw_Focused});
    }
    bool OnKeyDown(const ZInputEvent& event) override
    {
        if (!event.IsPressKey())
            return ZColorBox::OnKeyDown(event);
        OnClick.Post({this});
        return true;
    }
    // OnKeyDown has already posted the click, so the release of such a key is taken here and not
    // passed to the base class.
    bool OnKeyUp(const ZInputEvent& event) override { return event.IsPressKey() || ZColorBox::OnKeyUp(event); }
};

}

ZColorEditor::ZColorEditor(ZControl* parent, ZString name, ZValueBinding<ZColor> color)
    : ZPanel(parent, std::move(name))
    , m_color(color)
{
    saveSubcontrolState = false;
    AddRandomButton("Random",
        "<name><img icon=randomize> Random</name> button generates a random color, it does not change the alpha "
        "channel.",
        false);
    AddRandomButton("RandomizeWithAlpha",
        "<name><img icon=randomize> Random</name> button generates a random color, it modifies alpha channel as well "
        "as all color components.",
        true);
    AddPresetButtons();

    ZPanel& content = AddScreenScroller(*this);
    content.AddLayout<ZSideLayout>(ZSide::Top).Add<ZColorPalette>("Palette", [this](ZColor picked) {
        ChangeColor(picked);
    });
    content.AddLayout<ZOccupyBorderLayout>(ZInsets{.top = 10});
    AddFieldColumn(content);
    AddSliders(content);
    // Comes last, since SetColor uses the field, the sliders, the text and both boxes. It also
    // fills the previous colour, which the click on that box dereferences.
    SetColor(GetColor(), true);
}

void ZColorEditor::AddRandomButton(const char* buttonName, const char* help, bool changesAlpha)
{
    ZCaptionButton& button
        = AddCaptionButton(std::make_unique<ZCaptionButton>(buttonName, changesAlpha ? "Random with alpha" : "Random"));
    button.helpText = help;
    button.OnClick.AddHandler(this, [=, this] {
        ZColor color;
        // Alpha is drawn even if it is replaced below, so both buttons take four draws in the same
        // order from the shared generator.
        for (uint8_t* component : {&color.alpha, &color.blue, &color.green, &color.red})
            *component = uint8_t(ZRandomState::Shared().NextBits(8));
        if (!changesAlpha)
            color.alpha = GetColor().alpha;
        ChangeColor(color);
    });
}

void ZColorEditor::AddPresetButtons()
{
    m_presets.SetOwner(this, "zcolor", this);
    m_presets.CreatePresetBar(*this);
    // ApplyPreset sets the colour without a post, so listeners are told here.
    m_presets.OnPresetLoaded.AddHandler(this, [this] { OnChange.Post({this}); });
}

// The field, the text and the two boxes together are as high as the sliders beside them.
void ZColorEditor::AddFieldColumn(ZControl& parent)
{
    auto& column = parent.AddLayout<ZSideLayout>(ZSide::Left).Add<ZPanel>("FieldColumn", false);
    m_field = &column.AddLayout<ZSideLayout>(ZSide::Top).Add<ZHsvColorField>("field");
    m_field->layoutBorder = {4, 4};
    m_field->OnChange.AddHandler(this, [this] { ChangeHsv(m_field->GetHsv()); });

    column.AddLayout<ZGridLayout>(2);
    m_hex = new ZEdit(&column, "hex");
    AddLabeledControl(column, "Hex", *m_hex);
    // SetColor then rewrites the text as eight digits: "FF" becomes "0000FFFF", opaque blue.
    m_hex->OnEnter.AddHandler(this, [this] { ChangeColor(ZColor::FromHexText(GetDigits(m_hex->GetText()))); });

    auto& boxes = column.AddLayout<ZLineLayout>(ZAxis::Horizontal);
    m_currentBox = &boxes.Add<ZColorBox>("ColorBox");
    m_previousBox = &boxes.Add<PressableColorBox>("ColorBoxPrevious");
    m_currentBox->minimalClientSize.height = 32;
    // Room for the focus ring.
    m_currentBox->inset = m_previousBox->inset = 4;
    m_previousBox->OnClick.AddHandler(this, [this] { ChangeColor(*m_previousBox->fixedColor); });
}

void ZColorEditor::AddSliders(ZControl& parent)
{
    constexpr const char* names[] = {"Red", "Green", "Blue", "Alpha", "Hue", "Saturation", "Value"};
    // What a link finds becomes its default.
    m_values.fill(128);
    auto& grid = parent.AddLayout<ZGridLayout>(2);
    ZRadioGroup barChoice;
    for (Slider slider = Red; slider < SliderCount; slider = Slider(slider + 1)) {
        const ZString text = names[slider];
        ZControl* label;
        if (slider < Hue) {
            label = &grid.Add<ZLabel>(text + "label", text);
        } else {
            // The last three sliders have to stand in the order of ZHsvColorField::Component, as
            // the difference to Hue is cast to it.
            const auto component = ZHsvColorField::Component(slider - Hue);
            auto& box = grid.Add<ZCheckBox>(text + "label", text, uint8_t(component == m_field->GetBarComponent()));
            box.layoutRatio.x = 0;
            box.radioButton = true;
            label = &box;
            barChoice.Add(box);
            // Copied into both handlers. A box that is not checked leaves the field alone, so only
            // the chosen one decides what the bar shows.
            const auto follow = [&box, component, this] {
                if (box.IsChecked())
                    m_field->SetBarComponent(component);
            };
            box.OnChange.AddHandler(this, [=, this] {
                follow();
                OnChange.Post({this});
            });
            OnStateRestored.AddHandler(this, follow);
        }
        // The link works on the element of m_values itself: the tracker writes there, and OnSlider
        // reads the values back from it. The range 0 to 255 fits the casts to uint8_t.
        m_sliders[slider] = &grid.Add<ZTracker>(text, std::make_unique<ZIntegerParameter>(&m_values[slider], 0, 255));
        m_sliders[slider]->minimalClientSize.width = 128;
        m_sliders[slider]->enableFollower = label;
        m_sliders[slider]->OnChange.AddHandler(this, [=, this] { OnSlider(slider); });
    }
}

void ZColorEditor::SetColor(ZColor color, bool setsPrevious)
{
    m_color.Set(color);
    // Converting back rounds, which would move the other sliders and could undo a step of this one.
    ZHsv hsv = m_field->GetHsv();
    // The alpha of the new colour is passed in, so a change of alpha alone does not count as a
    // difference.
    if (ZColor::FromHsv(hsv, color.alpha) != color) {
        const ZHsv own = color.ToHsv();
        // Where the new colour has no hue or saturation of its own, the field keeps what it had.
        // From {170, 255, 255}, black gives {170, 255, 0}; grey 127 after that gives {170, 0,
        // 127}.
        hsv = {own.saturation ? own.hue : hsv.hue, own.value ? own.saturation : hsv.saturation, own.value};
        m_field->SetHsv(hsv);
    }

    m_values = {color.red, color.green, color.blue, color.alpha, hsv.hue, hsv.saturation, hsv.value};
    for (ZTracker* slider : m_sliders)
        slider->Refresh();
    m_hex->AssignText(color.ToHexText());
    m_currentBox->fixedColor = color;
    m_currentBox->Invalidate();
    if (setsPrevious) {
        m_previousBox->fixedColor = color;
        m_previousBox->Invalidate();
    }
}

// m_values still holds the values of the last SetColor, except for the slider that moved, so the
// rest of its group keeps what it had. SetColor then works out the other group.
void ZColorEditor::OnSlider(Slider slider)
{
    const auto value = [&](Slider of) { return uint8_t(m_values[of]); };
    if (slider < Hue)
        ChangeColor(ZColor::Rgb(value(Red), value(Green), value(Blue), value(Alpha)));
    else
        ChangeHsv({value(Hue), value(Saturation), value(Value)});
}

void ZColorEditor::ChangeColor(ZColor color)
{
    SetColor(color);
    OnChange.Post({this});
}

void ZColorEditor::ChangeHsv(ZHsv hsv)
{
    // The field has to be set before the colour: SetColor then finds that both agree and does not
    // convert back, which would round.
    m_field->SetHsv(hsv);
    ChangeColor(ZColor::FromHsv(hsv, GetColor().alpha));
}

void ZColorEditor::ReadDescription(const ZXmlItem& item)
{
    ZPanel::ReadDescription(item);
    if (item.HasAttribute("color"))
        SetColor(ZColor::FromHexText(item.GetAttributeText("color")), true);
}

bool ZColorEditor::SaveWindowState(ZXmlItem& item)
{
    ZPanel::SaveWindowState(item);
    item.SetAttribute("color", GetColor().ToHexText());
    return true;
}

void ZColorEditor::LoadWindowState(const ZXmlItem& item)
{
    ZPanel::LoadWindowState(item);
    if (!saveSubcontrolState)
        return;
    SetColor(ZColor::FromHexText(item.GetAttributeText("color", GetColor().ToHexText())), true);
    // The handlers from AddSliders run here, so the field's bar follows the radio button that is
    // checked after loading.
    OnStateRestored.ExecuteImmediately({this});
}

bool ZColorEditor::SavePreset(ZXmlItem& preset, const ZPresetRequest&)
{
    preset.SetAttribute("value", GetColor().ToHexText());
    return true;
}

bool ZColorEditor::ApplyPreset(const ZXmlItem& preset)
{
    if (!HoldsSettings(preset))
        return false;
    // The previous colour is left alone, so a click on its box still undoes the preset.
    SetColor(ReadPresetColor(preset));
    return true;
}

bool ZColorEditor::HoldsSettings(const ZXmlItem& tree) const
{
    return ZColor::IsHexText(tree.GetAttributeText("value"));
}

std::shared_ptr<const ZCaptionPainter> ZColorEditor::MakePresetPicture(const ZXmlItem& preset) const
{
    return std::make_shared<Swatch>(ReadPresetColor(ExpandPreset(preset)));
}
