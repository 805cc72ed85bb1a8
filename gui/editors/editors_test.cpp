/*
 * Drives the colour, vector and style editors by simulated clicks, drags, typing and keys, then
 * compares the values, texts and pixels that result. The fixture runs the tests with
 * ZTexturedStyles, whose settings the style tests read back through Settings(). Controls are found
 * by name, so the strings here have to match the names given in the editors, such as "hex" or
 * "Valuelabel".
 */
#include "data/tree/tree_file.h"
#include "foundation/random.h"
#include "gui/controls/check_box.h"
#include "gui/controls/edit.h"
#include "gui/controls/selector.h"
#include "gui/controls/tracker.h"
#include "gui/core/caption_button.h"
#include "gui/core/global_settings.h"
#include "gui/core/windows_module.h"
#include "gui/describe/description.h"
#include "gui/dialogs/documentation.h"
#include "gui/dialogs/testing/dialog_test.h"
#include "gui/editors/color_button.h"
#include "gui/editors/color_editor.h"
#include "gui/editors/hsv_field.h"
#include "gui/editors/styles_window.h"
#include "gui/editors/vector_editor.h"
#include "gui/style/textured_styles.h"

namespace {

template <class Control = ZControl> Control& Find(const ZControl& parent, const char* name)
{
    return dynamic_cast<Control&>(*parent.FindControl(name));
}

class Editors : public DialogTest {
protected:
    Editors()
        : DialogTest(std::make_shared<ZTexturedStyles>())
    {
    }

    // Selecting everything makes the typed text replace the old one, and Return fires the editor's
    // OnEnter. The window around an editor will do as well, since the search goes down to "hex".
    void EnterHex(const ZControl& editor, std::u32string_view text)
    {
        auto& hex = Find<ZEdit>(editor, "hex");
        hex.SetFocus();
        hex.SelectAll();
        Type(text);
        PressKey(ZKey::Return);
    }
    void ClickCaptionButton(const ZControl& owner, const char* name)
    {
        for (const auto& button : owner.GetCaptionButtons())
            if (button->name == name)
                Click(*owner.GetStyle().FindCaptionButtonControl(*button));
    }
    // Looks only at direct children, and tells them apart by the result they close the window
    // with, not by name.
    static ZButton& FindButton(const ZControl& window, ZModalResult result)
    {
        for (ZControl* child : window.GetChildren())
            if (auto* button = dynamic_cast<ZButton*>(child); button && button->modalValue == result)
                return *button;
        throw std::logic_error("No such button.");
    }
    static const ZStyleSettings& Settings()
    {
        return static_cast<ZTexturedStyles&>(ZWindows::Get().GetStyle()).GetSettings();
    }
};

TEST_F(Editors, TheFieldPicksInPlaneAndBar)
{
    using enum ZHsvColorField::Component;
    auto& field = Add<ZHsvColorField>("Field");
    const int& changes = Count(field.OnChange);
    Open();
    // The plane starts at x = 0 and the bar answers from 264 on; upwards counts as 255 - y, so y =
    // 55 gives 200. At x = 263 the plane still answers, held at 255.
    const struct {
        ZHsvColorField::Component bar;
        ZPoint point;
        ZHsv expected;
    } cases[] = {
        {Hue, {10, 55}, {1, 10, 200}},
        {Hue, {263, 0}, {1, 255, 255}},
        {Hue, {264, 55}, {200, 2, 3}},
        {Saturation, {10, 55}, {10, 2, 200}},
        {Saturation, {280, 55}, {1, 200, 3}},
        {Value, {10, 55}, {10, 200, 3}},
        {Value, {280, 55}, {1, 2, 200}},
    };
    for (const auto& c : cases) {
        field.SetBarComponent(c.bar);
        // Reset for each case, so a component that the click must not touch still shows its 1, 2
        // or 3.
        field.SetHsv({1, 2, 3});
        Click(field, c.point);
        EXPECT_EQ(field.GetHsv(), c.expected);
    }
    EXPECT_GE(changes, std::ssize(cases));
    // The last case left Value on the bar and {1, 2, 200} in the field. So the plane shows hue 100
    // and saturation 255 - 105 = 150 at value 200.
    EXPECT_EQ(PixelAt(field, {100, 105}), ZColor::FromHsv({100, 150, 200}));
    EXPECT_EQ(PixelAt(field, {280, 105}), ZColor::FromHsv({1, 2, 150}));

    // Ends left of and below the field, which holds hue and saturation at 0; the value belongs to
    // the bar and stays.
    Drag(field, ZPoint{5, 5}, {-50, 400});
    MoveTo(field);
    EXPECT_EQ(field.GetHsv(), (ZHsv{0, 0, 200}));
}

TEST_F(Editors, ThePlaneHasTheColorsThatItPicks)
{
    using enum ZHsvColorField::Component;
    auto& field = Add<ZHsvColorField>("Field");
    field.SetHsv({255, 255, 255});
    Open();
    for (const auto bar : {Hue, Saturation, Value}) {
        field.SetBarComponent(bar);
        Tick();
        const ZBitmap picture = Picture(field);
        // The marker is in the top rows.
        for (uint8_t up = 0; up < 248; ++up)
            for (int32_t x = 0; x < 256; ++x) {
                const auto across = uint8_t(x);
                // Indexed by the bar: its component is fixed at 255, while the other two run along
                // x and up.
                const ZHsv hsv[] = {{255, across, up}, {across, 255, up}, {across, up, 255}};
                ASSERT_EQ(picture.GetPixel(x, 255 - up), ZColor::FromHsv(hsv[size_t(bar)]));
            }
    }
}

TEST_F(Editors, AVectorHasTheLength1)
{
    // Gives controls the reader of descriptions.
    ZGuiTypeRegistry::Get();
    auto& editor = Add<ZVectorEditor>("Vector");
    // The length of 3,4 is 5, which gives 0.6 and 0.8. Zero has no direction and stays zero, a
    // semicolon separates too, and a missing second number counts as 0.
    const std::pair<const char*, ZPointF> cases[]
        = {{"3,4", {0.6, 0.8}}, {"0,0", {}}, {"-4;3", {-0.8, 0.6}}, {"7", {1, 0}}};
    for (const auto& [text, expected] : cases) {
        ZXmlItem item;
        item.SetAttribute("value", text);
        editor.ReadDescription(item);
        EXPECT_EQ(editor.GetVector(), expected) << text;
    }

    Open();
    const ZPoint center = {(editor.GetWidth() - 1) / 2, (editor.GetHeight() - 1) / 2};
    Drag(editor, center, {0, 20});
    ZXmlItem state;
    editor.SaveWindowState(state);
    // Clears the vector after the state was saved, so that loading has something to bring back.
    Click(editor, center);
    EXPECT_EQ(editor.GetVector(), ZPointF{});
    editor.LoadWindowState(state);
    EXPECT_EQ(editor.GetVector(), (ZPointF{0, 1}));
}

TEST_F(Editors, AllPartsOfTheColorEditorShowOneColor)
{
    ZColor color = ZColor::Rgb(1, 2, 3, 4);
    auto& editor = AddClient<ZColorEditor>("Color", &color);
    const int& changes = Count(editor.OnChange);
    const auto slider = [&](const char* name) { return Find<ZTracker>(editor, name).GetLink()->GetText(); };
    Open();

    // A leading space, "#" and lower case are accepted, and "FF" is filled up with zeros from the
    // left, so both give opaque blue.
    for (const char32_t* text : {U" #0000ff", U"FF"}) {
        EnterHex(editor, text);
        EXPECT_EQ(Find<ZEdit>(editor, "hex").GetText(), "0000FFFF");
    }
    EXPECT_EQ(PixelAt(Find(editor, "ColorBox"), {8, 8}), ZColor::Rgb(0, 0, 255));
    Click(Find(editor, "000000FF"));
    EXPECT_EQ(color, ZColor::Rgb(0, 0, 0));
    EXPECT_EQ(slider("Hue") + " " + slider("Saturation") + " " + slider("Value"), "170 255 0");
    Click(Find(editor, "7F7F7FFF"));
    EXPECT_EQ(slider("Hue") + " " + slider("Saturation") + " " + slider("Red"), "170 0 127");
    Click(Find(editor, "ColorBoxPrevious"));
    EXPECT_EQ(color, ZColor::Rgb(1, 2, 3, 4));
    // Two texts, two swatches and the previous box make five; the second text counts although it
    // gives the same colour.
    EXPECT_EQ(changes, 5);

    Click(Find(editor, "Valuelabel"));
    EXPECT_EQ(changes, 6);
    // Value is now on the bar, so a click at its top gives 255. Alpha is still the 4 of the
    // previous colour.
    Click(Find(editor, "field"), ZPoint{280, 0});
    EXPECT_EQ(slider("Value") + " " + slider("Alpha"), "255 4");
}

TEST_F(Editors, KeysReachTheSwatchesAndThePreviousColor)
{
    constexpr ZColor Previous = ZColor::Rgb(1, 2, 3);
    auto& editor = AddClient<ZColorEditor>("Color", Previous);
    Open();
    Find(editor, "hex").SetFocus();
    // Goes back to the palette, whose tab stop is the first grey. Left and Up are held at the
    // edge, Right goes to column 1 with level 255 / 8 = 31, and Space presses it.
    PressKey(ZKey::Tab, ZModifier::Shift);
    for (const ZKey key : {ZKey::Left, ZKey::Up, ZKey::Right, ZKey::Space})
        PressKey(key);
    EXPECT_EQ(editor.GetColor(), ZColor::Rgb(31, 31, 31));
    // The first Down goes from grey 1 to hue column 3, the second keeps the column: hue 3 * 255 /
    // 10 = 76, value 3 * 255 / 4 = 191.
    for (const ZKey key : {ZKey::Down, ZKey::Down, ZKey::Return})
        PressKey(key);
    EXPECT_EQ(editor.GetColor(), ZColor::FromHsv({76, 255, 191}));
    for (const ZKey key : {ZKey::Tab, ZKey::Tab, ZKey::Space})
        PressKey(key);
    EXPECT_EQ(editor.GetColor(), Previous);
}

TEST_F(Editors, AHueStepOfADarkColorIsNotRoundedAway)
{
    // The components lie only between 18 and 23, so neighbouring hues can give the same colour,
    // and a hue computed back from it would lose steps.
    auto& editor = AddClient<ZColorEditor>("Color", ZColor::Rgb(18, 20, 23));
    auto& field = Find<ZHsvColorField>(editor, "field");
    ZHsv expected = field.GetHsv();
    for (int i = 0; i < 3; ++i, ++expected.hue)
        Find<ZTracker>(editor, "Hue").Step(1);
    Find<ZTracker>(editor, "Alpha").Step(-1);
    EXPECT_EQ(field.GetHsv(), expected);
}

TEST_F(Editors, OnlyOneRandomButtonChangesAlpha)
{
    auto& editor = AddClient<ZColorEditor>("Color", ZColor::Rgb(0, 0, 0, 7));
    editor.SetCaptionType(ZCaptionType::Normal);
    Open();
    for (const bool withAlpha : {false, true}) {
        // A copy of the shared generator foretells the draws without using them up. They come in
        // the button's order: alpha, blue, green, red.
        ZRandomState random = ZRandomState::Shared();
        const uint8_t alpha = random.Next(), blue = random.Next(), green = random.Next(), red = random.Next();
        ClickCaptionButton(editor, withAlpha ? "RandomizeWithAlpha" : "Random");
        EXPECT_EQ(editor.GetColor(), ZColor::Rgb(red, green, blue, withAlpha ? alpha : 7));
    }
}

TEST_F(Editors, ColorsAndStylesComeBackFromTheirPresets)
{
    Open();
    ZStylesWindow styles(&Window());
    styles.Open();
    auto& editor = Find<ZColorEditor>(styles, "ColorEditor");
    EnterHex(editor, U"123456");
    Click(Find(styles, "UpperCase"));
    const ZStyleSettings stored = Settings();
    ClickCaptionButton(editor, "Create");
    ClickCaptionButton(styles, "Create");

    Click(Find(styles, "Invert"));
    // The colour preset changes only the accent and leaves Invert on; the style preset after it
    // brings back everything.
    ClickCaptionButton(editor, "Next");
    EXPECT_EQ(Settings().mainColors[ZStyleSettings::Accent], ZColor::Rgb(0x12, 0x34, 0x56));
    EXPECT_TRUE(Settings().invert);
    ClickCaptionButton(styles, "Next");
    EXPECT_EQ(Settings(), stored);
    EXPECT_FALSE(Find<ZCheckBox>(styles, "Invert").IsChecked());
}

TEST_F(Editors, InvertAndBackKeepsTheColorsOfBothSchemes)
{
    Open();
    ZStylesWindow styles(&Window());
    styles.Open();
    std::array<ZStyleSettings, 2> chosen;
    for (const bool invert : {false, true}) {
        EnterHex(Find<ZColorEditor>(styles, "ColorEditor"), invert ? U"123456" : U"FEDCBA");
        chosen[invert] = Settings();
        Click(Find(styles, "Invert"));
    }
    // The loop has pressed Invert twice, so the first scheme is in force again.
    EXPECT_EQ(Settings(), chosen[false]);
    Click(Find(styles, "Invert"));
    EXPECT_EQ(Settings(), chosen[true]);
}

TEST_F(Editors, TheManualShowsTheStoredColorAndLeavesThePresetsAlone)
{
    constexpr ZColor Stored = ZColor::Rgb(0x12, 0x34, 0x56);
    auto& editor = AddClient<ZColorEditor>("Color", Stored);
    editor.SetCaptionType(ZCaptionType::Normal);
    Open();
    ClickCaptionButton(editor, "Create");

    ZGlobalSettings::Get().doc = 1;
    const ZString page = WriteDocumentationPage(editor);
    // The setting is global, so it is put back as soon as the page is written.
    ZGlobalSettings::Get().doc = 0;
    EXPECT_EQ(editor.GetColor(), Stored);
    EXPECT_EQ(LoadCheckedFromFile(GetDataPath_File_User("zcolor.presets")).CountSubItems("preset"), 1);
    ZBitmap browser;
    browser.LoadPngFile(ZFile::GetSiblingPath(page, "images/Presets_zcolor.png"));
    EXPECT_GT(std::count(browser.GetRow(0), browser.GetRow(browser.GetHeight()), Stored), 48 * 10);
}

TEST_F(Editors, TheColorButtonFollowsItsEditorUntilCancel)
{
    constexpr ZColor Old = ZColor::Rgb(1, 2, 3), New = ZColor::Rgb(255, 0, 0, 128);
    ZColor color = Old, reported;
    auto& button = Add<ZColorSelectButton>("Color", &color);
    button.OnChange.AddHandler(&button, [&] { reported = color; });
    Open();
    // Cancel comes first: it brings Old back, which the second round expects to find.
    for (const ZModalResult result : {ZModal_Cancel, ZModal_Ok}) {
        // Has to be registered before the click, which does not return until the editor is closed.
        WhenModal([&](ZControl& editor) {
            EXPECT_EQ(Find<ZEdit>(editor, "hex").GetText(), Old.ToHexText());
            EnterHex(editor, U"FF000080");
            EXPECT_EQ(reported, New);
            Click(FindButton(editor, result));
        });
        Click(button);
        EXPECT_EQ(reported, result == ZModal_Ok ? New : Old);
    }
}

TEST_F(Editors, AChangeOnItsWayGoesToTheColorThatWasEdited)
{
    Open();
    ZStylesWindow styles(&Window());
    styles.Open();
    auto& editor = Find<ZColorEditor>(styles, "ColorEditor");
    ZStyleSettings expected;
    editor.SetColor(expected.mainColors[ZStyleSettings::Accent] = ZColor::Rgb(1, 2, 3));
    // SetColor posts nothing, so the change is posted by hand and is still waiting when the
    // selector moves on to another colour.
    editor.OnChange.Post({&editor});
    Find<ZSelector>(styles, "MainColor").SetIndex(int32_t(ZStyleSettings::Text), true);
    Tick();
    EXPECT_EQ(Settings(), expected);
}

TEST_F(Editors, ACaptionButtonKeepsTheFocusWhileTheStyleChanges)
{
    Open();
    ZStylesWindow styles(&Window());
    styles.Open();
    Find(styles, "RandomizeWithAlpha").SetFocus();
    for (int press = 0; press < 2; ++press) {
        const ZStyleSettings before = Settings();
        PressKey(ZKey::Space);
        EXPECT_NE(Settings(), before);
        EXPECT_TRUE(Find(styles, "RandomizeWithAlpha").HasFocus());
    }
}

TEST_F(Editors, StylesShowAtOnceAndOnlyOkKeepsThem)
{
    Open();
    const ZString file = ZWindowsModule::GetStyleSettingsPath(true);
    // Ok has to be last: the two rounds before it must leave the default settings and no file, and
    // Ok changes both.
    for (const ZModalResult result : {ZModal_Cancel, ZModal_None, ZModal_Ok}) {
        ZStylesWindow styles(&Window());
        styles.Open();
        Click(Find(styles, "Invert"));
        EXPECT_EQ(Settings(), ZStyleSettings(true));
        auto& choice = Find<ZSelector>(styles, "MainColor");
        // The offset lands inside the item, not on its corner.
        Click(choice, choice.GetItemRect(ZStyleSettings::Window).TopLeft() + ZPoint{3, 3});
        EXPECT_EQ(Find<ZEdit>(styles, "hex").GetText(), "F1F3F5FF");
        EnterHex(styles, U"FFEEDD");
        EXPECT_EQ(PixelAt(Window(), {20, 20}), ZColor::Rgb(0xFF, 0xEE, 0xDD));

        if (result == ZModal_None)
            Window().CancelOwnedModalLoops();
        else
            Click(FindButton(styles, result));
        EXPECT_FALSE(styles.IsNativeWindowVisible());
        EXPECT_EQ(Settings() == ZStyleSettings(), result != ZModal_Ok);
        EXPECT_EQ(ZFile::Exists(file), result == ZModal_Ok);
        Open();
    }
    ZXmlItem saved;
    saved.LoadFromFile(file);
    EXPECT_EQ(ZStyleSettings(saved), Settings());
}

}
