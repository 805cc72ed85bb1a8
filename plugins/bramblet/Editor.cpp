/*
 * Builds the panel from the processor's shared pictures and places the controls by coordinates of
 * the full-size artwork, scaled by 0.6. The constructor applies the settings once; after that a
 * timer compares the settings page and the meter mode with what is shown and applies the
 * differences. The same timer moves the needle and hands the meter setting to the processor. The
 * controls are bound to their parameters in the header.
 */
#include "bramblet/Editor.h"
#include "common/HostWindow.h"

namespace bramblet
{

constexpr float uiScale = 0.6f;
// Cut off, not rounded: 721.2 by 496 * 0.6 would not matter here, as 1202 gives 721 and 494 gives
// 296.
constexpr int width = (int) (1202 * uiScale), height = (int) (494 * uiScale);

// Rounds to the nearest pixel, so 26 becomes 16 and 2 becomes 1.
static int scaled (int length)    { return juce::roundToInt ((float) length * uiScale); }

static void setLampImages (juce::ImageButton& button, const juce::Image& lit, const juce::Image& unlit)
{
    // Under the pointer a lit lamp lets the one that is painted on the panel show.
    const juce::Colour noOverlay (0x00000000);
    // An ImageButton shows its third picture while it is pressed or toggled on, so the unlit lamp
    // goes there. The flags keep the button's size and fit the picture into it in proportion.
    button.setImages (false, true, true, lit, 1.0f, noOverlay, {}, 0.0f, noOverlay, unlit, 1.0f, noOverlay);
}

Editor::Editor (Processor& p)   : AudioProcessorEditor (p), processor (p)
{
    setLookAndFeel (&lookAndFeel);

    const auto picture = [this] (const char* name) { return processor.art->getPicture (name); };
    setLampImages (powerSwitch, picture ("Power_0145_png"), picture ("Power_0146_png"));
    // Called here because the timer acts only on a change: shownVuMode starts at 0, so in mode 0
    // the meter would never get its pictures.
    showMeterFace (processor.vuModeParam->getIndex());

    needle.setNeedleStyle (0.8f, picture ("needleShadow_png"));
    needle.setNeedleColour (juce::Colour (0xff4b4239));
    // Holds until the first tick of the timer reads the real position.
    needle.setPosition (processor.vuModeParam->getIndex() == 0 ? 0.64f : 0.0f);

    for (auto& knob : knobs)
    {
        knob.slider.setFilmstripImage (picture ("KnobL2_2_png"), 144);
        knob.keepsProportions = false;
        knob.labelHeight = scaled (26);
        knob.labelGap = scaled (2);
        knob.valueLabel.setColour (juce::Label::textColourId, juce::Colour (0xffbaa87d));
        knob.valueLabel.setColour (juce::Label::backgroundColourId, juce::Colour (0x31000000));
    }

    timingSwitch.setFilmstripImage (picture ("Timing_png"), 3);
    timingSwitch.setSliderStyle (juce::Slider::RotaryHorizontalDrag);
    // The full range takes 180 pixels, so neighbouring places are 90 apart. A drag of 50 from the
    // middle gives 0.5 + 0.28, which snaps to the last place.
    timingSwitch.setMouseDragSensitivity (180);
    timingSwitch.setVelocityModeParameters (1.0, 1, 0.0, false);    // with ctrl, too, it goes from place to place

    vuModeBox.setJustificationType (juce::Justification::right);

    powerSwitch.setTooltip ("click to bypass the unit. You can also click on the VU to bypass/unbypass the comp.");
    vuClickArea.setTooltip ("Click at the VU meter to bypass/unbypass the compressor.");
    knobs[0].slider.setTooltip ("compression amount");
    knobs[1].slider.setTooltip ("makeup gain in dB");
    timingSwitch.setTooltip (
        "drag the switch or click at the labels to change the timing constants of the compressor.");
    vuModeBox.setTooltip ("Click to switch the VU-mode (Gain Reduction or Output)");
    settingsButton.setTooltip ("click to enter the global settings menu");

    vuClickArea.setButtonText ({});
    settingsButton.onClick = [this] { settingsPage.setVisible (! settingsPage.isVisible()); };

    // The order is that of painting: the meter and needle come first, so that the background
    // covers them except at its window, and the controls lie on top.
    for (auto* child : std::initializer_list<juce::Component*> { &vuFace, &needle, &background, &powerSwitch,
                                                                 &vuClickArea, &knobs[0], &knobs[1], &timingSwitch,
                                                                 &timingLabels, &vuModeBox, &settingsButton })
        addAndMakeVisible (child);

    // Added last, so it covers the controls when shown, and hidden until the settings button is
    // clicked.
    addChildComponent (settingsPage);
    // These three run regardless of the values, since the timer would skip a setting equal to its
    // initial one. With values hidden, for example, the background would get no picture.
    setValuesShown (settingsPage.getSettings().showKnobValues);
    setTooltipsShown (settingsPage.getSettings().tooltipsEnabled);
    setKnobSensitivity (settingsPage.getSettings().knobSensitivity);
    // Comes after the children are added and set up, because it leads to resized().
    setSize (width, height);
    startTimer (41);
}

Editor::~Editor()
{
    tooltipWindow.reset();
    // The member lookAndFeel is destroyed before the base class, which must not keep a pointer to
    // it.
    setLookAndFeel (nullptr);
}

void Editor::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0xf1181818));
}

void Editor::resized()
{
    // Undoes any other size that the host asks for. The nested call ends at once when the size is
    // already right.
    setSize (width, height);

    const auto place = [] (juce::Component& child, int x, int y, int w, int h)
    {
        child.setBounds (scaled (x), scaled (y), scaled (w), scaled (h));
    };

    // Scales the already scaled width again: 721 gives 432, so the page lies at 143, 17 and is 432
    // by 241.
    const int pageWidth = (int) ((float) width * uiScale);
    settingsPage.setBounds ((int) ((float) pageWidth * 0.333f), (int) ((float) pageWidth * 0.04f), pageWidth,
                            (int) ((float) pageWidth * 0.56f));
    background.setBounds (0, 0, width, height);
    place (settingsButton, 497, 21, 197, 60);
    place (knobs[0], 124, 100, 234, 250);
    place (knobs[1], 846, 100, 234, 250);
    place (vuFace, 426, 83, 347, 208);
    // Stops 24 pixels above the meter's lower edge, at 151 instead of 175, so a click in the
    // lowest strip doesn't bypass.
    vuClickArea.setBounds (vuFace.getBounds().withTrimmedBottom (scaled (40)));
    place (needle, 417, 123, 359, 163);
    place (vuModeBox, 692, 239, 82, 32);
    place (timingSwitch, 441, 335, 315, 116);
    // Three times a rounded 40 is 120, which divides evenly among the labels; scaling 201 at once
    // would give 121.
    timingLabels.setBounds (scaled (501), scaled (417), 3 * scaled (67), scaled (35));     // below the lever's handle
    place (powerSwitch, 1017, 351, 121, 127);
}

/** Follows the settings page, which changes at every click, and the meter. */
void Editor::timerCallback()
{
    const auto& settings = settingsPage.getSettings();

    if (settings.showKnobValues != valuesShown)
        setValuesShown (settings.showKnobValues);

    // Indexed by the knobMode setting.
    constexpr juce::Slider::SliderStyle styles[]
        = { juce::Slider::RotaryVerticalDrag, juce::Slider::RotaryHorizontalDrag,
            juce::Slider::RotaryHorizontalVerticalDrag };

    // The settings file can hold a mode outside the table, such as 5; the knobs then keep the
    // style they have.
    if (juce::isPositiveAndBelow (settings.knobMode, (int) std::size (styles)))
        for (auto& knob : knobs)
            knob.slider.setSliderStyle (styles[settings.knobMode]);

    processor.grMeterToVu = settings.grMeterToVu;

    if (settings.tooltipsEnabled != tooltipsShown)
        setTooltipsShown (settings.tooltipsEnabled);

    if (settings.knobSensitivity != appliedSensitivity)
        setKnobSensitivity (settings.knobSensitivity);

    if (const int vuMode = processor.vuModeParam->getIndex(); vuMode != shownVuMode)
        showMeterFace (vuMode);

    needle.setPosition ((float) processor.getNeedlePosition());
    common::deliverWaitingEvents (*this);
}

// Mode 0 is gain reduction, as in the mode box. Both faces have a lit and an unlit picture.
void Editor::showMeterFace (int vuMode)
{
    shownVuMode = vuMode;
    setLampImages (vuFace, processor.art->getPicture (vuMode == 0 ? "BGGR_0000_png" : "BGVU_0000_png"),
                   processor.art->getPicture (vuMode == 0 ? "BGGR_0001_png" : "BGVU_0001_png"));
}

// The panel's picture changes together with the labels, so that the two match.
void Editor::setValuesShown (bool shown)
{
    valuesShown = shown;
    background.setImage (processor.art->getPicture (shown ? "BG_0000_png" : "BG_0001_png"));

    for (auto& knob : knobs)
        knob.valueLabel.setVisible (shown);
}

void Editor::setTooltipsShown (bool shown)
{
    tooltipsShown = shown;

    // Without a parent component the tooltip is a desktop window of its own, and it doesn't
    // inherit the editor's look. It appears after 200 ms.
    if (shown)
        tooltipWindow.emplace (nullptr, 200).setLookAndFeel (&lookAndFeel);
    else
        tooltipWindow.reset();
}

void Editor::setKnobSensitivity (double sensitivity)
{
    appliedSensitivity = sensitivity;

    // The number is the pixels for a full turn, so a smaller setting makes a faster knob: 1.0
    // takes 500 pixels, 0.5 takes 250.
    for (auto& knob : knobs)
        knob.slider.setMouseDragSensitivity ((int) (sensitivity * 500.0));
}

} // namespace bramblet
