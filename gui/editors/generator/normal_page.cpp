/*
 * Edits the blend of a predefined shape, a custom shape and a step sequence, with a view of the
 * resulting wave. Knobs and viewer are connected through m_controls, whose callback has the editor
 * apply each change. The shape can also be picked by button or from a menu, and both go through
 * SetShape, which runs the knob's own handlers. ArrangeRows moves the blend panels between two
 * rows to suit the width of the work area.
 */
#include "gui/editors/generator/normal_page.h"
#include "foundation/text/units.h"
#include "gui/controls/button.h"
#include "gui/controls/popup_menu.h"
#include "gui/controls/rotator.h"
#include "gui/core/layout.h"
#include "gui/core/styles.h"
#include "gui/describe/unit_links.h"
#include "gui/editors/generator/editor.h"
#include "gui/editors/generator/shape_pictures.h"
#include "gui/editors/generator/viewer.h"

namespace {

using SubWindow = ZSignalGeneratorEditor::SubWindow;

// A knob whose double click asks for the shape menu instead of the text entry.
class ZShapeKnob : public ZRotator {
public:
    using ZRotator::ZRotator;

    // Carries position and modifiers, so that one handler can serve both the knob's double click
    // and the viewer's right click.
    ZClickEvent OnMenuRequest;

protected:
    bool OnMouseDoubleClick(const ZMouseInput& input) override
    {
        if (!input.IsLeftButton())
            return false;
        // The first press of the double click may have begun a drag, which must not go on turning
        // the knob while the menu is open.
        EndDrag();
        OnMenuRequest.Post({{this}, input.position, input.modifiers});
        return true;
    }
};

}

ZNormalPage::ZNormalPage(ZControl* parent, ZSignalGeneratorEditor& editor)
    : ZPanel(parent, "ModeNormal", false)
    , m_editor(editor)
    , m_generator(editor.GetGenerator())
    , m_controls(m_generator, [&editor] { editor.ApplyChange(); })
{
    SetHelpText("<name>Normal mode</name> blends a predefined shape with a custom shape and a step sequence, and "
                "smoothes the result. Drag the wave or turn the wheel over it to shift its phase, and double-click to "
                "reset the phase. The right mouse button shows all predefined shapes.");

    auto& trackers = AddLayout<ZSideLayout>(ZSide::Top).Add<ZPanel>("Trackers", false);
    m_firstRow = &trackers.AddLayout<ZSideLayout>(ZSide::Top);
    AddShapePanel(*m_firstRow);
    // One panel holds all the blend controls, so that ArrangeRows can move them between the rows
    // in one step.
    m_blendPanels = &m_firstRow->Add<ZPanel>("", false);
    AddBlendPanels(m_blendPanels->AddLayout<ZSideLayout>(ZSide::Top));
    m_secondRow = &trackers.AddLayout<ZSideLayout>(ZSide::Top);

    auto* viewer = new ZSignalGeneratorViewer(this, "Viewer", m_generator);
    SetClientControl(viewer);
    m_controls.Connect(*viewer, ZGeneratorSetting::Phase);
    viewer->OnRightClick.AddHandler(this, &ZNormalPage::OnShapeMenuRequest);
    m_viewer = viewer;
    // Comes last because it uses both rows, the blend panels and the viewer.
    ArrangeRows();
}

// A new style can change the scale, and with it the scaled work area that ArrangeRows measures.
void ZNormalPage::OnStyleChanged()
{
    ZPanel::OnStyleChanged();
    ArrangeRows();
}

void ZNormalPage::ArrangeRows()
{
    // Design pixels: a single row, with a window around the editor.
    constexpr int32_t SingleRowWidth = 1110;
    // A scaled width of 1109 gives two rows, 1110 gives one. With two rows the viewer's minimum
    // height drops from 170 to 120 to make up for some of the added height.
    const bool isNarrow = GetWorkAreaSizeScaled().width < SingleRowWidth;
    ZLayout& row = isNarrow ? *m_secondRow : *m_firstRow;
    // Attaches the panels only if the row lacks them, so repeated calls at an unchanged width
    // leave the rows alone.
    if (!row.FindMember(*m_blendPanels))
        row.AttachControl(*m_blendPanels);
    m_blendPanels->layoutRatio.x = isNarrow ? 100 : 0;
    m_viewer->minimalClientSize.height = isNarrow ? 120 : 170;
}

void ZNormalPage::AddShapePanel(ZLayout& row)
{
    auto& panel = row.Add<ZPanel>("Shape");
    // The shape is stored as a double: whole numbers are the predefined shapes, and fractions lie
    // between two neighbours.
    auto link = std::make_unique<ZSignalShapeParameter>(&m_generator.settings.shape);
    link->defaultValue = double(ZSignalShape::Sine);
    auto* knob = new ZShapeKnob(&panel, "Shape", std::move(link), "Shape");
    panel.SetClientControl(knob);
    knob->layoutPlacement = ZPlace_Top;
    // Room for the names and shares of two shapes.
    knob->minimalClientSize.width = 310;
    knob->SetHelpText(
        "<name>Shape</name> controls the main shape used by the signal generator. There are several predefined shapes: "
        "exponential, triangle, sine power 8, sine power 4, sine square, sine, harmonics, more harmonics, "
        "disharmonics, sine square root, sine 4 root, rectangle, rect-saw, saw, noise and mess. You can choose any of "
        "them or interpolate between any 2 adjacent shapes using this control.");
    m_controls.Connect(*knob, ZGeneratorSetting::Shape);
    knob->OnMenuRequest.AddHandler(this, &ZNormalPage::OnShapeMenuRequest);
    // Filed under its setting, so that SetShape can find the knob through GetKnob.
    m_knobs[size_t(ZGeneratorSetting::Shape)] = knob;

    auto& buttons = panel.AddLayout<ZSideLayout>(ZSide::Bottom);
    using enum ZSignalShape;
    // The first element spells out std::pair to fix the list's type; the braced ones after it
    // could not be deduced on their own.
    for (const auto& quick : {std::pair("sin", Sine), {"tri", Triangle}, {"rect", Rectangle}, {"saw", Saw}}) {
        ZCaption icon;
        icon.SetIcon(&GetShapeIcon(quick.second));
        // Copies the shape, because quick refers into a list that is gone once the loop ends, long
        // before a click.
        buttons.Add<ZButton>(quick.first, icon).OnClick.AddHandler(this, [this, shape = quick.second] {
            SetShape(shape);
        });
    }
}

void ZNormalPage::AddBlendPanels(ZLayout& row)
{
    using enum ZGeneratorSetting;
    constexpr auto Percent = ZNumberSetting::Display::Percent;
    ZShapeSettings& settings = m_generator.settings;

    // Builds a panel with a depth knob and a button that opens the matching editor window. The
    // setting must name what it reports, since that value is dereferenced to file the knob.
    const auto addBlend = [&](const ZNumberSetting& depth, ZStdIcon icon, SubWindow window, const char* editHelp) {
        auto& panel = row.Add<ZPanel>(depth.label);
        auto& edit = panel.AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZButton>("edit", ZCaption("Edit", icon));
        edit.SetHelpText(editHelp);
        m_editor.ConnectWindowButton(edit, window);
        ZControl& knob = m_controls.AddKnob(panel, depth);
        panel.SetClientControl(&knob);
        m_knobs[size_t(*depth.reported)] = &knob;
    };
    addBlend({"CustomShapeDepth", "Custom", &settings.envelopeDepth, 0, 1, 0, Percent, EnvelopeDepth,
                 "<name>Custom</name> controls the amount of the custom shape that is blended into the main shape."},
        ZStdIcon::Graph, SubWindow::CustomShape,
        "<name><img icon=graph> Edit</name> button shows the custom shape editor.");
    addBlend({"StepDepth", "Step", &settings.stepDepth, 0, 1, 0, Percent, StepDepth,
                 "<name>Step</name> controls the amount of the step sequencer shape that is blended into the main "
                 "shape (which has already been blended with the custom shape)."},
        ZStdIcon::Radirarirarir, SubWindow::Steps,
        "<name><img icon=analyse> Edit</name> button shows the step sequencer editor.");

    // Has no editor window, so it is built without addBlend, but is filed in m_knobs in the same
    // way.
    m_knobs[size_t(Smoothness)] = &m_controls.AddKnob(row.Add<ZPanel>("Smoothness"),
        {"Smooth", "Smooth", &settings.smoothness, 0, 1, 0, Percent, Smoothness,
            "<name>Smooth</name> controls the amount of smoothing. Many shapes, especially those produced by the step "
            "sequencer, have rough jagged edges, which may be advantageous, but when used to modulate certain "
            "parameters, the output may be clicking or causing other artifacts. Smoothness helps it by smoothing the "
            "whole signal shape out and removing these rough edges."});

    auto& panel = row.Add<ZPanel>("Advanced");
    auto* advanced = new ZButton(&panel, "Advanced", "Advanced");
    panel.SetClientControl(advanced);
    advanced->SetHelpText("<name>Advanced</name> button displays an additional window with more advanced settings for "
                          "post-processing the signal shape, such as harmonics or custom transformations.");
    m_editor.ConnectWindowButton(*advanced, SubWindow::Advanced);
    m_editor.AddPresetsAndRandomizeButtons(panel.AddLayout<ZSideLayout>(ZSide::Bottom));
}

// Stores the value first, then has the knob show it, then runs the knob's change handlers at once.
// The choice thus takes the same path as turning the knob by hand.
void ZNormalPage::SetShape(ZSignalShape shape)
{
    m_generator.settings.shape = double(shape);
    ZControl& knob = GetKnob(ZGeneratorSetting::Shape);
    knob.Refresh();
    knob.OnChange.ExecuteImmediately({&knob});
}

void ZNormalPage::OnShapeMenuRequest(ZClickArgs& click)
{
    // With Ctrl held no menu opens; the phase is reset instead, and the change is notified before
    // it is applied.
    if (click.modifiers & ZModifier::Control) {
        m_generator.settings.phase = 0;
        m_generator.NotifySettingChange(ZGeneratorSetting::Phase);
        return m_editor.ApplyChange();
    }
    ZPopupMenu& menu = ZPopupMenu::Create(*this);
    menu.columnCount = 4;
    ZControlStyle style = menu.GetDrawerStyle();
    for (int32_t shape = 0; shape < ZSignalShapeCount; ++shape) {
        ZCaption caption(FormatSignalShape(shape), ZText_HCenter | ZText_OneLine);
        // These pictures are drawn anew for each menu, so the caption shares ownership of its
        // bitmap instead of pointing to a lasting icon as the quick buttons do.
        caption.SetIcon(std::make_shared<const ZBitmap>(DrawShapePreview(style, ZSignalShape(shape))));
        caption.iconPosition = ZCaption::IconPosition::Above;
        caption.placement = ZPlace_Center;
        // The item's value is the shape's number, which the result handler casts back. This needs
        // the ZSignalShape values to run from 0 without gaps.
        menu.AddItem(std::move(caption), shape);
    }
    // Captures only this, so it does not depend on locals of this method if the choice comes after
    // it has returned.
    menu.OnResult.AddHandler(this, [this](ZEventArgs& choice) { SetShape(ZSignalShape(choice.value)); });
    menu.ShowCenteredAtCursor();
}
