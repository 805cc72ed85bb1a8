/*
 * Drives the real editor with simulated clicks, drags and wheel turns, and checks the parameters,
 * what the host hears, the repainted areas and the settings file. The fixture keeps one processor
 * for a whole test while editors come and go, so parameter values carry over from case to case.
 * The settings file is removed before and after each test, as a left-over would change the next
 * editor's settings.
 */
#include "bramblet/Editor.h"
#include "sorrelton/common/SettingsFolder.h"
#include "testing/WidgetTesting.h"

using namespace widgetTesting;
using bramblet::Editor, bramblet::SettingsComponent;

namespace
{

struct BrambletEditor : testing::Test
{
    BrambletEditor()              { settingsFile.deleteFile(); }
    ~BrambletEditor() override    { settingsFile.deleteFile(); }

    void writeSettingsFile (const juce::String& text)
    {
        // Also creates the folder if it is missing.
        settingsFile.create();
        settingsFile.replaceWithText (text);
    }

    const juce::File settingsFile { sorrelton::getSettingsFolder ("Bramblet") + "settings.xml" };
    bramblet::Processor processor;
    Host host { processor };
};

/** Sensitivity, knob mode, tooltips, slow meter, values. */
using Settings = std::tuple<double, int, bool, bool, bool>;

Settings getSettings (const SettingsComponent& page)
{
    const auto& s = page.getSettings();
    return { s.knobSensitivity, s.knobMode, s.tooltipsEnabled, s.grMeterToVu, s.showKnobValues };
}

// Leaves none of the five at its default; the result is the tuple `changed`.
void changeEverySetting (SettingsComponent& page)
{
    find<juce::Slider> (page, "sliderSetKnobSensitivity").setValue (0.5);
    find<juce::ComboBox> (page, "comboboxKnobMode").setSelectedItemIndex (1);

    for (const auto* name : { "buttonSetTooltipsYes", "buttonSetGRmeterFast", "buttonSetShowKnobValuesNo" })
        click (find<juce::Button> (page, name));
}

// The defaults hold when there is no file. Attributes missing from a file give other values, as
// OddSettingsFiles shows.
const Settings defaults { 1.0, 0, false, true, true }, changed { 0.5, 1, true, false, false };

} // namespace

TEST_F (BrambletEditor, AParameterChangesTheAreaOfItsControl)
{
    struct { juce::RangedAudioParameter* parameter; float value; juce::Rectangle<int> area; } cases[] = {
        { processor.compressParam, 30.0f, { 74, 60, 140, 150 } },
        { processor.makeupParam,   -6.0f, { 508, 60, 140, 150 } },
        { processor.timingParam,    2.0f, { 265, 201, 189, 70 } },
        { processor.vuModeParam,    1.0f, { 250, 50, 215, 125 } },
        { processor.bypassParam,    1.0f, { 256, 50, 427, 237 } },  // the meter and the lamp
    };

    for (auto& c : cases)
    {
        // A new editor starts from the current values, so only the parameter of this case changes
        // while it is watched.
        Editor editor (processor);
        ASSERT_EQ (editor.getLocalBounds(), juce::Rectangle<int> (721, 296));
        auto& needle = find<bramblet::VUneedleComponent> (editor);
        // The needle must have come to rest, or its movement would count as part of the changed
        // area.
        ASSERT_TRUE (runMessagesUntil ([&] { return needle.getPosition() == (float) processor.getNeedlePosition(); }));

        // The expected areas follow from the layout in Editor::resized(): the first knob, at 124,
        // 100 in the artwork, starts at 74, 60 and is 140 by 150.
        const auto area = getAreaChangedBy (editor, [&] { automate (*c.parameter, c.value); });
        EXPECT_TRUE (c.area.contains (area)) << c.parameter->paramID << ": " << area.toString();
    }

    // Changes that come from the host are not reported back to it.
    EXPECT_EQ (host.heard(), "");
}

TEST_F (BrambletEditor, ClicksOnThePanel)
{
    // The labels start at x = 301 and are 40 wide each, so 321, 361 and 401 are their middles. The
    // second click at 401 finds its value already set, so the host hears nothing.
    struct { juce::Point<int> at; juce::RangedAudioParameter* parameter; float value; const char* heard; } cases[] = {
        { { 321, 260 }, processor.timingParam, 0.0f, "(v)" },
        { { 401, 260 }, processor.timingParam, 1.0f, "(v)" },
        { { 401, 260 }, processor.timingParam, 1.0f, "" },
        { { 361, 260 }, processor.timingParam, 0.5f, "(v)" },
        { { 300, 165 }, processor.bypassParam, 0.0f, "" },      // the meter's lowest strip
        { { 357, 100 }, processor.bypassParam, 1.0f, "(v)" },
        { { 646, 249 }, processor.bypassParam, 0.0f, "(v)" },
    };

    for (auto& c : cases)
    {
        SCOPED_TRACE (c.at.toString());
        Editor editor (processor);
        click (editor, c.at);
        EXPECT_EQ (c.parameter->getValue(), c.value);
        EXPECT_EQ (host.heard(), c.heard);
    }
}

TEST_F (BrambletEditor, TheLeverIsDraggedSidewaysAndResetsToSlow)
{
    Editor editor (processor);
    auto& lever = find<juce::Slider> (editor, "Timing");
    editor.setVisible (true);

    // The labels start at y = 250 and cover the lower part of the lever; just above them the lever
    // must still get the mouse.
    for (const int x : { 321, 361, 401 })
        EXPECT_EQ (editor.getComponentAt (x, 247), &lever) << "the lower edge of its handle";

    // 50 of 180 pixels is 0.28 of the range, enough to go from the middle place to the last.
    drag (lever, { 50, 0 });
    EXPECT_EQ (processor.timingParam->getIndex(), 2);
    EXPECT_EQ (host.heard(), "(v)");

    // A click with Alt and no movement resets the lever.
    drag (lever, {}, left | alt);
    EXPECT_EQ (processor.timingParam->getIndex(), 1);
}

TEST_F (BrambletEditor, ChoiceBoxesStepRound)
{
    Editor editor (processor);
    auto& vuMode = find<juce::ComboBox> (editor, "VuMode");

    // A drag without movement is a click. It steps from GR to OUT, then round to GR.
    for (const auto& [text, index] : { std::pair { "OUT", 1 }, { "GR", 0 } })
    {
        drag (vuMode, {});
        EXPECT_EQ (vuMode.getText(), text);
        EXPECT_EQ (processor.vuModeParam->getIndex(), index);
    }

    // Drops what the clicks reported, so that only the wheel is checked below.
    host.heard();

    // Unlike a click, the wheel stops at the ends: the second turn in each direction changes
    // nothing, so the host hears two values, not four.
    for (const auto& [notch, text] : { std::pair { -0.2f, "OUT" }, { -0.2f, "OUT" }, { 0.2f, "GR" }, { 0.2f, "GR" } })
    {
        turnWheel (vuMode, notch);
        EXPECT_EQ (vuMode.getText(), text);
    }

    EXPECT_EQ (host.heard(), "(vv)");

    automate (*processor.vuModeParam, 1);
    // The box follows automation through the message loop, not at once.
    EXPECT_TRUE (runMessagesUntil ([&] { return vuMode.getText() == "OUT"; }));

    // With three choices the direction shows: from 1 the right button goes to 2 and round to 0,
    // and with Alt it goes back from 0 to 2.
    bramblet::ComboBox_Param three (*processor.timingParam, { "a", "b", "c" });

    for (const auto& [modifiers, index] : { std::pair { right, 2 }, { right, 0 }, { right | alt, 2 } })
    {
        drag (three, {}, modifiers);
        EXPECT_EQ (processor.timingParam->getIndex(), index);
    }
}

TEST_F (BrambletEditor, SettingsHoldAtOnceAndForTheNextEditorOnceSaved)
{
    Editor editor (processor);
    auto& page = find<SettingsComponent> (editor);
    auto& knob = find<juce::Slider> (editor, "Makeup");
    EXPECT_FALSE (page.isVisible());
    click (editor, { 357, 25 });
    EXPECT_TRUE (page.isVisible());

    changeEverySetting (page);
    auto& label = find<juce::Label> (*knob.getParentComponent());
    // The timer brings the page's settings to the editor and the processor.
    ASSERT_TRUE (runMessagesUntil ([&] { return ! processor.grMeterToVu && ! label.isVisible(); }));
    // Sideways because of knob mode 1. At sensitivity 0.5 the range takes 250 pixels, so 125 is
    // half of it.
    drag (knob, { 125, 0 });
    EXPECT_NEAR (*processor.makeupParam, 24.0f, 1e-4f);
    EXPECT_FALSE (settingsFile.exists());

    click (find<juce::Button> (page, "buttonSetSave"));
    EXPECT_FALSE (page.isVisible());
    // A newly made page reads the file, as the next editor's would.
    EXPECT_EQ (getSettings (SettingsComponent()), changed);
    EXPECT_EQ (settingsFile.loadFileAsString(),
               "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n\r\n"
               "<SorreltonBrambletSettings setKnobSensitivity=\"0.5\" setKnobMode=\"1\" setTooltips=\"1\" "
               "setGRmeterToVU=\"0\"\r\n"
               "                           setKnobValues=\"0\"/>\r\n");
}

TEST_F (BrambletEditor, CancelGoesBackToTheFileIfThereIsOne)
{
    SettingsComponent page;
    changeEverySetting (page);
    click (find<juce::Button> (page, "buttonSetCancel"));
    // Without a file there is nothing to go back to, so the changes stay.
    EXPECT_EQ (getSettings (page), changed);

    // The missing attributes count as 0 or off and "yes" as on, which together equal the defaults.
    writeSettingsFile ("<A setKnobSensitivity='1' setGRmeterToVU='1' setKnobValues='yes'/>");
    click (find<juce::Button> (page, "buttonSetCancel"));
    EXPECT_EQ (getSettings (page), defaults);

    // What is saved is what the controls show.
    click (find<juce::Button> (page, "buttonSetSave"));
    EXPECT_EQ (getSettings (SettingsComponent()), defaults);
}

TEST_F (BrambletEditor, OddSettingsFiles)
{
    // A file that can't be parsed gives the defaults. In one that can, the root's name doesn't
    // matter and missing values count as 0; sensitivity is kept within 0.3 to 1.8, and "nan" gives
    // 0.3. The knob mode stays 5, which the editor's timer passes over.
    struct { const char* text; Settings expected; } cases[] = {
        { "not xml",                                     defaults },
        { "<A/>",                                        { 0.3, 0, false, false, false } },
        { "<A setKnobSensitivity='nan'/>",               { 0.3, 0, false, false, false } },
        { "<A setKnobSensitivity='5' setKnobMode='5'/>", { 1.8, 5, false, false, false } },
    };

    for (auto& c : cases)
    {
        writeSettingsFile (c.text);
        EXPECT_EQ (getSettings (SettingsComponent()), c.expected) << c.text;
    }
}

TEST (BrambletNeedle, TurnsAboutItsPivotBetweenItsStops)
{
    bramblet::VUneedleComponent needle;
    needle.setSize (215, 98);

    // Position 2 ends at the right-hand stop, and NAN rests at the left one like 0.
    for (const auto& [position, angle] :
         { std::pair { 0.0f, -0.959f }, { 0.65f, 0.324f }, { 2.0f, 0.989f }, { NAN, -0.959f } })
    {
        needle.setPosition (position);
        const auto picture = needle.createComponentSnapshot (needle.getLocalBounds());
        // The pivot lies below the component, which is 98 high. At 0.324 radians the point 90
        // pixels away is about 136, 22, and the needle must cover it.
        const auto tip = juce::Point<float> (107.5f, 107.5f).getPointOnCircumference (90.0f, angle);
        EXPECT_GT (picture.getPixelAt ((int) tip.x, (int) tip.y).getAlpha(), 200) << position;
    }
}
