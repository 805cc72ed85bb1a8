/*
 * Tests the style through controls in a test window and through the pixels that it paints. The
 * Style fixture makes the window with a default style, and StyleAtScale repeats its tests at four
 * scales and paints a Sample, whose flags and state the test sets directly. The other tests cover
 * cloning, button colours, the round trip of the settings, and caption buttons and bars worked by
 * mouse and keys. The latter need their controls set up before Open.
 */
#include "gui/style/textured_styles.h"
#include "data/tree/xml_item.h"
#include "gui/core/caption_button.h"
#include "gui/core/testing/control_test.h"
#include "gui/raster/drawer_to_bitmap.h"
#include <algorithm>
#include <span>

namespace {

using enum ZControlType;

constexpr ZColor Outside = ZColor::Rgb(120, 60, 180);

// A control in whatever state a test wants.
class Sample : public ZControl {
public:
    Sample(ZControl* parent, ZControlType type)
        : ZControl(parent, "Sample", type)
    {
    }

    uint8_t GetDrawFlags() const override { return flags; }
    ZStyleState GetStyleState() const override { return state; }

    uint8_t flags = ZDraw_Enabled;
    // Neither the value, the text nor the thumb is empty, so the types that show them have
    // something to paint.
    ZStyleState state = {.value = 1, .valueText = "100%", .thumb = {4, 4, 9, 9}};
};

std::span<const ZColor> Pixels(const ZBitmap& bitmap)
{
    return {bitmap.GetPixels(), size_t(bitmap.GetWidth() * bitmap.GetHeight())};
}

class Style : public ControlTest {
protected:
    Style()
        : ControlTest(std::make_shared<ZTexturedStyles>())
    {
    }

    // Taken from the window, so that a change made by a test reaches the style that its controls
    // use.
    ZTexturedStyles& style = static_cast<ZTexturedStyles&>(Window().GetStyle());
    // The palette of the default settings; it no longer fits once a test has called SetSettings.
    const ZPalette colors{ZStyleSettings()};
};

TEST_F(Style, ACloneHasItsSettingsAndScale)
{
    style.SetUserScale(1.5);
    style.SetSettings(ZStyleSettings(true));
    const auto clone = std::static_pointer_cast<ZTexturedStyles>(style.Clone());
    EXPECT_EQ(clone->GetSettings(), style.GetSettings());
    // 10 * 1.5 shows that the copy took over the scale as well as the settings.
    EXPECT_EQ(clone->ScaleLength(10), 15);
    EXPECT_EQ(clone->GetDescription().name, "ZTexturedStyle");
}

class StyleAtScale : public Style, public testing::WithParamInterface<double> {
protected:
    StyleAtScale() { style.SetUserScale(GetParam()); }

    // With room to the right and below, and no clip at the control's edge.
    ZBitmap Paint(Sample& control, uint8_t flags)
    {
        control.flags = flags;
        ZBitmap picture(control.GetWidth() + 4, control.GetHeight() + 4);
        picture.Fill(Outside);
        ZControlStyle drawerStyle(style, &control, flags);
        ZDrawerToZBitmap drawer(&picture, &drawerStyle);
        style.PaintControl(control, drawer);
        return picture;
    }
};

}

INSTANTIATE_TEST_SUITE_P(, StyleAtScale, testing::Values(0.4, 1, 1.5, 2));

TEST_P(StyleAtScale, EveryTypeKeepsItsContentAndShowsTheFocus)
{
    // The types that take no focus. Window needs its full name, because the fixture's function
    // Window() hides it.
    const ZControlType passive[]
        = {Empty, NoBackground, ZControlType::Window, Panel, Display, Static, ProgressBar, TabSet, Menu, MenuBar};
    // A new type joins the loop through its name, and belongs in the list above if it shows no
    // focus.
    for (int32_t number = 0; number < ZControlTypeNames.GetCount(); ++number) {
        SCOPED_TRACE(ZControlTypeNames[number]);
        Sample control(&Window(), ZControlType(number));
        control.SetPlacementSize(style.GetControlSize(control, {130, 110}));
        // The size made for a client area must give back just that area, at fractional scales,
        // too.
        const ZRect client = style.GetControlRectangles(control).client;
        EXPECT_EQ((ZSize{client.Width(), client.Height()}), (ZSize{130, 110}));

        const bool takesFocus = !std::ranges::count(passive, control.controlType);
        // The pictures are equal only for a type that takes no focus, so the two bools must
        // differ.
        EXPECT_NE(std::ranges::equal(
                      Pixels(Paint(control, ZDraw_Enabled)), Pixels(Paint(control, ZDraw_Enabled | ZDraw_Focused))),
            takesFocus);
        // While a control is disabled, the mouse and the focus must not change a pixel.
        EXPECT_TRUE(std::ranges::equal(
            Pixels(Paint(control, 0)), Pixels(Paint(control, ZDraw_Hot | ZDraw_Pressed | ZDraw_Focused))));

        // At its least size nothing reaches over the control's edge, where it would be cut off.
        control.state.thumb = {};
        // The thumb is gone by now, since its fixed place from 4 to 9 doesn't fit a client that is
        // about 6 pixels wide at scale 0.4.
        control.SetPlacementSize(style.GetControlSize(control, {style.ScaleLength(16), style.ScaleLength(16)}));
        ZBitmap picture = Paint(control, ZDraw_Enabled | ZDraw_Pressed);
        // Wiping the control's own rectangle leaves just what was painted beyond it, so afterwards
        // each pixel must have the background colour.
        picture.FillRect(control.GetRect(), Outside);
        EXPECT_EQ(size_t(std::ranges::count(Pixels(picture), Outside)), Pixels(picture).size());
    }
}

TEST_P(StyleAtScale, EveryIconHasPixels)
{
    for (int32_t number = 0; number < ZStdIconNames.GetCount(); ++number) {
        const ZAlphaMask& icon = style.GetStdIcon(ZStdIcon(number));
        ASSERT_EQ(icon.GetWidth(), style.ScaleLength(16));
        EXPECT_TRUE(std::ranges::any_of(Pixels(icon.GetColoredBitmap(Outside)), &ZColor::alpha))
            << ZStdIconNames[number];
    }
    for (int32_t number = 0; number < ZStdBitmapNames.GetCount(); ++number)
        EXPECT_TRUE(std::ranges::any_of(Pixels(style.GetStdBitmap(ZStdBitmap(number))), &ZColor::alpha));
}

TEST_F(Style, ButtonColors)
{
    Sample button(&Window(), Button);
    const auto icon = [&](uint8_t flags = ZDraw_Enabled) { return style.GetColor(ZStdColor::Shape, &button, flags); };
    EXPECT_EQ(icon(), colors.shape);
    button.colorize = ZColor::Rgb(200, 20, 90);
    EXPECT_EQ(icon(), colors.red);
    EXPECT_EQ(style.GetColor(ZStdColor::Text, &button, ZDraw_Enabled), colors.text);
    button.state.isPrimary = true;
    // When disabled, the primary button falls back to its tinted icon, faded to an alpha of 100.
    EXPECT_EQ(icon(0), ZColor::Rgb(colors.red.red, colors.red.green, colors.red.blue, 100));

    // Readable on any accent in both schemes.
    const ZColor black = ZColor::Rgb(0, 0, 0), white = ZColor::Rgb(255, 255, 255);
    // GetContrastingColor compares with 128 * 65536 = 8388608. The dark red gives 64 * 19595 =
    // 1254080 and so white; the pale yellow gives about 15.8 million and so black.
    for (const bool invert : {false, true})
        for (const auto& [accent, expected] :
            {std::pair{ZColor::Rgb(64, 0, 0), white}, {ZColor::Rgb(255, 255, 128), black}}) {
            ZStyleSettings settings(invert);
            settings.mainColors[ZStyleSettings::Accent] = accent;
            style.SetSettings(settings);
            EXPECT_EQ(icon(), expected);
            // Sets lightBackground, so it must run again after each change of the accent.
            style.PrepareControl(button);
            EXPECT_EQ(button.lightBackground, expected == black);
        }
}

TEST_F(Style, SettingsComeBackAndDamageGivesDefaults)
{
    ZStyleSettings settings(true);
    settings.upperCase = true;
    settings.mainColors[ZStyleSettings::Control] = ZColor::Rgb(1, 2, 3, 4);
    style.SetSettings(settings);
    EXPECT_TRUE(Window().GetFont().upperCase);
    ZXmlItem tree;
    style.WriteSettings(tree);
    EXPECT_EQ(ZStyleSettings(tree), settings);

    tree.SetAttribute("MainColor0", "green");
    tree.SetAttribute("MainColor4", "10203040");
    // The word is no colour, so the accent takes its default, which the settings still hold. The
    // other value is the window colour, whose last two digits, the alpha, are dropped because only
    // the control colour is translucent.
    settings.mainColors[ZStyleSettings::Window] = ZColor::Rgb(0x10, 0x20, 0x30);
    EXPECT_EQ(ZStyleSettings(tree), settings);

    style.SetSettings(settings);
    EXPECT_EQ(style.GetWindowShade(), ZColor::Rgb(0x10, 0x20, 0x30, 128));
}

TEST_F(Style, CaptionButtonsStandInOrderAndWork)
{
    auto& panel = Add<ZControl>("Panel", Panel);
    panel.minimalClientSize = {100, 50};
    panel.collapsable = true;
    panel.SetCaption("Bundles", ZCaptionType::Normal);
    auto& pin = panel.AddCaptionButton(std::make_unique<ZCaptionButton>("Pin", ZStdIcon::Pin, false));
    auto& add = panel.AddCaptionButton(std::make_unique<ZCaptionButton>("Add", ZStdIcon::Add));
    add.order = -1;
    Open();

    const auto getLeft = [](const ZControl* button) { return button->GetWindowPosition().x; };
    // The order of -1 puts Add before Pin, although it was added later.
    EXPECT_EQ(getLeft(style.FindCaptionButtonControl(add)) + 28, getLeft(style.FindCaptionButtonControl(pin)));
    EXPECT_EQ(getLeft(panel.FindControl("Collapse")), getLeft(&panel) + panel.GetWidth() - 32);

    // A reference, so it shows the clicks that come after this line.
    const int& clicks = Count(pin.OnClick);
    Click(*style.FindCaptionButtonControl(pin));
    EXPECT_EQ(clicks, 1);
    EXPECT_TRUE(pin.IsOn());

    Click(*panel.FindControl("Collapse"));
    EXPECT_EQ(panel.GetHeight(), 36);
    Click(*panel.FindControl("Collapse"));
    EXPECT_FALSE(panel.IsCollapsed());
    // A single click on the bar beside the buttons must not collapse the panel.
    Click(*panel.FindControl("CaptionBar"), ZPoint{20, 18});
    EXPECT_FALSE(panel.IsCollapsed());

    add.SetShown(false);
    // The bar gets a tick to follow the change before the test looks at its buttons.
    Tick();
    EXPECT_FALSE(style.FindCaptionButtonControl(add));
    panel.SetCaptionType(ZCaptionType::None);
    Tick();
    EXPECT_TRUE(panel.GetChildren().empty());
}

TEST_F(Style, CaptionButtonsWorkByKeysAndAClickLeavesTheFocusAlone)
{
    auto& panel = Add<ZControl>("Panel", Panel);
    panel.minimalClientSize = {100, 50};
    panel.SetCaption("Bundles", ZCaptionType::Normal);
    auto& pin = panel.AddCaptionButton(std::make_unique<ZCaptionButton>("Pin", ZStdIcon::Pin, false));
    panel.AddCaptionButton(std::make_unique<ZCaptionButton>("Add", ZStdIcon::Add)).order = -1;
    // Keeps the panel itself out of the tab order, so the field has the focus at first and Tab
    // leads from there to the caption buttons.
    panel.tabStop = false;
    auto& field = Add<ZControl>("Field");
    field.minimalClientSize = {100, 20};
    Open();
    EXPECT_TRUE(field.HasFocus());
    Click(*panel.FindControl("Add"));
    EXPECT_TRUE(field.HasFocus());

    // The keys follow the order on the bar, not the order in which the buttons were added.
    for (const char* name : {"Add", "Pin"}) {
        PressKey(ZKey::Tab);
        EXPECT_EQ(Window().GetFocusedControl()->name, name);
    }
    // Pin still has the focus from the loop; Space and Return both toggle it.
    PressKey(ZKey::Space);
    EXPECT_TRUE(pin.IsOn());
    PressKey(ZKey::Return);
    EXPECT_FALSE(pin.IsOn());
}

TEST_F(Style, TheBarMovesMaximizesAndClosesItsWindow)
{
    Window().SetCaption("Title", ZCaptionType::Large);
    Window().windowFlags.queryResizability = false;
    Open();
    const ZPoint start = Window().GetPosition();
    Drag(Window(), ZPoint{100, 24}, {30, 20});
    EXPECT_EQ(Window().GetPosition(), (start + ZPoint{30, 20}));

    DoubleClick(Window(), ZPoint{100, 24});
    EXPECT_TRUE(Window().IsWindowMaximized());
    // The same button restores a window that is maximized.
    Click(*Window().FindControl("Maximize"));
    EXPECT_FALSE(Window().IsWindowMaximized());

    // Two quick clicks on a button that the first one takes away.
    auto& zoom = Window().AddCaptionButton(std::make_unique<ZCaptionButton>("Zoom", ZStdIcon::ZoomIn));
    zoom.OnClick.AddHandler(this, [&] { zoom.SetShown(false); });
    Tick();
    DoubleClick(*style.FindCaptionButtonControl(zoom));
    EXPECT_FALSE(zoom.IsShown());
    // The second click hits the place where the button was. It must not count as a double click on
    // the bar, which would maximize the window.
    EXPECT_FALSE(Window().IsWindowMaximized());

    const ZControl& close = *Window().FindControl("Close");
    // The pointer has to be on the button first, as its red plate shows the hot state; the pixel
    // is taken near the left edge, beside the icon.
    MoveTo(close);
    EXPECT_GT(PixelAt(close, {4, 16}).red, 250);
    Click(close);
    EXPECT_FALSE(Window().IsNativeWindowVisible());
}
