// Links: gui_editors platform_window_testing PkgConfig::cairo
// What one move of the mouse costs in the colour editor and in the window "Styles", on an X server of its own.
#include "bench/budget.h"
#include "bench/compare.h"
#include "bench/scratch_home.h"
#include "gui/core/global_settings.h"
#include "gui/core/windows.h"
#include "gui/editors/hsv_field.h"
#include "gui/editors/styles_window.h"
#include "gui/style/textured_styles.h"
#include "platform/window/testing/virtual_display.h"
#include <cairo.h>

// The usual way to draw the plane of one hue: from white to the hue, and black over it from the bottom.
static void DrawPlane(cairo_t* context, ZColor hue)
{
    // Goes from white at the left edge to the full hue at the right. Cairo takes colours in 0..1,
    // hence the division by 255.
    cairo_pattern_t* across = cairo_pattern_create_linear(0, 0, 256, 0);
    cairo_pattern_add_color_stop_rgb(across, 0, 1, 1, 1);
    cairo_pattern_add_color_stop_rgb(across, 1, hue.red / 255.0, hue.green / 255.0, hue.blue / 255.0);
    cairo_pattern_t* down = cairo_pattern_create_linear(0, 0, 0, 256);
    cairo_pattern_add_color_stop_rgba(down, 0, 0, 0, 0, 0);
    cairo_pattern_add_color_stop_rgba(down, 1, 0, 0, 0, 1);
    // The order matters: the first gradient is opaque and covers what was there, the second lays
    // black over it with an opacity from 0 to 1. For pure red, the middle of the plane is first
    // (1, 0.5, 0.5) and then, under half-opaque black, (0.5, 0.25, 0.25). The context holds a
    // reference of its own to its source, so the pattern can be released at once.
    for (cairo_pattern_t* gradient : {across, down}) {
        cairo_set_source(context, gradient);
        cairo_paint(context);
        cairo_pattern_destroy(gradient);
    }
}

static void MeasurePlane()
{
    using enum ZHsvColorField::Component;
    ZHsvColorField field(nullptr, "Field");
    uint8_t step = 0;
    const auto moveBar = [&] {
        // Changes all three components, so whichever of them is on the bar gets a new value in
        // each run. After 255 the step wraps to 0.
        ++step;
        field.SetHsv({step, step, step});
        return 0;
    };
    for (const auto& [job, bar] : {std::pair("a new plane for a value", Value),
             {"a new plane for a saturation", Saturation}, {"a new plane for a hue", Hue}}) {
        field.SetBarComponent(bar);
        ReportAgainstBudget(job, 1, moveBar);
    }

    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 256, 256);
    cairo_t* context = cairo_create(surface);
    // The loop has left Hue on the bar. CompareSpeed runs our side first, so moveBar advances the
    // step and cairo then draws the same hue. Both return 0 because CompareSpeed demands equal
    // results; the pixels themselves are not compared.
    CompareSpeed("a new plane for a hue", "two gradients of cairo", moveBar, [&] {
        DrawPlane(context, ZColor::FromHsv({step, 255, 255}));
        return 0;
    });
    cairo_destroy(context);
    cairo_surface_destroy(surface);
}

static void MeasureStyles()
{
    ZControl owner(nullptr, "Owner");
    owner.MakeTopLevelWindow(nullptr, "Owner");
    owner.minimalClientSize = {1000, 900};
    owner.Open();
    // Declared after its owner, so it is destroyed first.
    ZStylesWindow styles(&owner);
    styles.Open();
    ZStyleSettings settings;
    ReportAgainstBudget("another accent, with painting \"Styles\" and its owner", FrameMilliseconds, [&] {
        // Gives each run a preset that differs from the one before.
        ++settings.mainColors[ZStyleSettings::Accent].red;
        ZXmlItem preset;
        settings.Write(preset);
        styles.ApplyPreset(preset);
        styles.RepaintWindow();
        owner.RepaintWindow();
    });
}

int main()
{
    const ScratchHome home;

    // Declared before the windows start, so the display still exists when Stop is called. The
    // windows of both measurements are local to their functions and are gone by then.
    platform::window::testing::VirtualDisplay display;
    ZWindows::Get().Start(std::make_shared<ZTexturedStyles>());
    ZGlobalSettings::Get().gpu = 0;
    MeasurePlane();
    MeasureStyles();
    ZWindows::Get().Stop();
}
