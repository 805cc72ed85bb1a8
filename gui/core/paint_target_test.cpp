/*
 * Runs one scenario over software drawing, OpenGL with and without an offscreen buffer, and two
 * setups in which OpenGL can't be used. The fixture opens a window with two lamps on a virtual
 * display, and the test judges by pixels on that display, by paint counts and by the errors
 * reported.
 */
#include "gui/core/global_settings.h"
#include "gui/core/layout.h"
#include "gui/core/services.h"
#include "gui/core/testing/plain_style.h"
#include "gui/core/window_state.h"
#include "gui/core/windows.h"
#include "platform/window/testing/virtual_display.h"
#include <gtest/gtest.h>

namespace {

constexpr ZColor Red = ZColor::Rgb(255, 0, 0), Green = ZColor::Rgb(0, 255, 0), Blue = ZColor::Rgb(0, 0, 255);

struct ShadingStyle : ZPlainStyle {
    // Differs from both lamp colours, so a pixel tells whether the shade lies over it.
    ZColor GetWindowShade() const override { return Blue; }
};

struct Lamp : ZControl {
    explicit Lamp(ZControl* parent)
        : ZControl(parent, "Lamp")
    {
        controlType = ZControlType::Control;
    }
    void PaintContent(ZDrawer& drawer) override
    {
        // Counted to tell a repaint from a frame that was merely shown again.
        ++paints;
        drawer.FillRectangle(GetRect(), color, ZBlendMode::AlphaBlend);
    }

    ZColor color = Red;
    int paints = 0;
};

struct Drawing {
    const char* name;
    int32_t gpu;
    bool hasLibrary = true;
    bool hasDevice = true;
};

void PrintTo(const Drawing& drawing, std::ostream* stream)
{
    *stream << drawing.name;
}

// A window on a real display, with two lamps side by side.
class PaintTargets : public testing::TestWithParam<Drawing> {
protected:
    PaintTargets()
    {
        // No library can be loaded from this path, so creating the OpenGL context fails. The
        // environment must be set before the windows start.
        if (!GetParam().hasLibrary)
            setenv("SDL_OPENGL_LIBRARY", "/nowhere/libGL.so", 1);
        setenv("CORVINTA_GPU", GetParam().hasDevice ? "1" : "0", 1);
        ZWindows::Get().Start(std::make_shared<ShadingStyle>());
        ZGlobalSettings::Get() = {.gpu = GetParam().gpu};
        // Collects the errors, so that the test can count and read them.
        ZGuiServices::Get().showError = [this](ZControl*, const ZString& message) { messages.push_back(message); };
        window = MakeWindow(nullptr, {100, 100});
        auto& row = window->AddLayout<ZLineLayout>(ZAxis::Horizontal);
        for (Lamp*& lamp : lamps) {
            lamp = &row.Add<Lamp>();
            lamp->layoutRatio = {1, 1};
        }
        window->SetPlacementSize({300, 200});
        window->ShowWindow();
    }

    ~PaintTargets() override
    {
        // The window must go while the window system is still running.
        window = nullptr;
        ZWindows::Get().Stop();
        ZGuiServices::Get().showError = nullptr;
        unsetenv("SDL_OPENGL_LIBRARY");
        unsetenv("CORVINTA_GPU");
    }

    static std::unique_ptr<ZControl> MakeWindow(ZControl* owner, ZPoint position)
    {
        auto made = std::make_unique<ZControl>(nullptr, "Test");
        // A saved state or centring would override the position given here.
        made->windowFlags.autoSaveState = made->windowFlags.moveToScreenCenter = false;
        made->MakeTopLevelWindow(owner, "Test", {.position = position});
        return made;
    }

    bool Shows(const Lamp& lamp, ZColor color)
    {
        // Waits, because a change reaches the screen some time after it is made. One pixel near
        // the lower right corner also shows whether a lamp has filled its new size.
        return display.waitFor([&] {
            const ZPoint point = lamp.ToScreen({lamp.GetWidth() - 10, lamp.GetHeight() - 10});
            return display.screenshot({point.x, point.y, 1, 1}).at({}) == std::bit_cast<uint32_t>(color);
        });
    }

    platform::window::testing::VirtualDisplay display;
    std::unique_ptr<ZControl> window;
    Lamp* lamps[2];
    ZStringArray messages;
};

INSTANTIATE_TEST_SUITE_P(, PaintTargets,
    testing::Values(Drawing{"Software", 0}, Drawing{"OpenGl", 1}, Drawing{"OpenGlWithoutBuffer", 2},
        Drawing{.name = "OpenGlMissing", .gpu = 1, .hasLibrary = false},
        Drawing{.name = "OpenGlEmulated", .gpu = 1, .hasDevice = false}),
    [](const auto& info) { return info.param.name; });

}

TEST_P(PaintTargets, ShowTheControlsThroughChangesAndSizes)
{
    const bool hasOpenGl = GetParam().gpu != 0 && GetParam().hasLibrary && GetParam().hasDevice;
    ASSERT_EQ(GetNativeWindow(*window)->hasOpenGl(), hasOpenGl);
    // Only the missing library sets gpu to 0, since creation was tried and failed. Without a
    // device OpenGL isn't even asked for, and the setting stays at 1.
    EXPECT_EQ(ZGlobalSettings::Get().gpu, GetParam().hasLibrary ? GetParam().gpu : 0);
    ASSERT_TRUE(Shows(*lamps[0], Red));

    const int paints = lamps[0]->paints;
    lamps[1]->color = Green;
    lamps[1]->Invalidate();
    EXPECT_TRUE(Shows(*lamps[1], Green));
    EXPECT_TRUE(Shows(*lamps[0], Red));
    // Without an offscreen buffer no earlier frame is kept, so a change to one lamp repaints the
    // other as well.
    EXPECT_EQ(lamps[0]->paints > paints, GetParam().gpu == 2);

    GetNativeWindow(*window)->setRect({50, 50, 700, 500});
    // Two equal lamps share a width of 700, which gives each about 350.
    ASSERT_GT(lamps[1]->GetWidth(), 300);
    EXPECT_TRUE(Shows(*lamps[1], Green));
    EXPECT_EQ(window->GetScreenShot().GetPixel(690, 490), Green);

    auto dialog = MakeWindow(window.get(), {900, 100});
    dialog->ShowWindow();
    // The owned dialog shades its owner, but software drawing can't show a shade.
    EXPECT_TRUE(Shows(*lamps[0], hasOpenGl ? Blue : Red));
    dialog = nullptr;
    EXPECT_TRUE(Shows(*lamps[0], Red));

    // Once for both windows.
    ASSERT_EQ(messages.size(), GetParam().hasLibrary ? 0u : 1u);
    for (const ZString& message : messages) {
        EXPECT_TRUE(message.StartsWith(u"Sorry, your system is out of GPU resources. "));
        EXPECT_GE(message.Find(u"\n\nInformation: Error creating OpenGL context. "), 0);
    }
}
