/*
 * Builds the compressor's editor, ties its controls to parameters and keeps their display up to
 * date. The constructor adds the controls and records sliders, combos and keys in three lists,
 * which the tick walks later, so a control missing from its list would not follow its parameter. A
 * click or a menu choice goes through setChoice() to the processor, and the tick brings the result
 * to the screen. The tick also reads the meters and turns their values into needle and ring
 * positions. The layout is written in units of scale 1 and is worked out again on each resize.
 */
#include "kelvor/editor/KelvorEditor.h"
#include <kelvor_resources.h>

namespace qelt::kelvor
{

/** In decibels, for each value of the parameter meterRange. */
static constexpr float meterRanges[] { 2, 3, 4, 6, 9, 12, 18, 24, 32 };

// Children added later lie in front, so the background comes first. The labels need the filled
// valueSliders, and setCaptionLanguage() needs the labels, because it ends by letting them copy
// the names of their controls.
KelvorEditor::KelvorEditor (KelvorProcessor& owner) : VeldenhausEditor (owner, 669, 367), kelvorProcessor (owner)
{
    addAndMakeVisible (background);
    addSliders();
    addSwitches();
    addAndMakeVisible (logo);
    addAndMakeVisible (alphaBetaSigma);
    addMeter();

    // These two sliders get no label, since something else stands above them: the scHPButton key
    // and the alphaBetaSigma caption.
    for (auto* slider : valueSliders)
        if (slider != &scHPSlider && slider != &alphaSigmaSlider)
            addAndMakeVisible (labels.add (new ControlLabel (*slider)));

    // Whatever getSetting() returns other than "ru" gives English.
    setCaptionLanguage (getSetting ("language", "lang") == "ru" ? Language::russian : Language::english);
    reapplyUiScale();
}

// The helpers build on each other. add() does what every slider needs, addField() and addKnob()
// choose how a drag works, and addLargeKnob() takes a finished knob and changes its look, ring and
// ruler.
void KelvorEditor::addSliders()
{
    using Fade = RotaryRuler::FadeMode;

    const auto add = [this] (BetterSlider& slider, const char* id, ParameterIndex index,
                             juce::Slider::SliderStyle style, juce::LookAndFeel& lookAndFeel)
    {
        slider.setComponentID (id);
        slider.setLookAndFeel (&lookAndFeel);
        slider.setSliderStyle (style);
        registerSlider (slider, index);
        addAndMakeVisible (slider);
        // The list keeps bare pointers, which hold because the sliders are members of the editor.
        valueSliders.push_back (&slider);
    };

    const auto addField = [&] (BetterSlider& slider, const char* id, ParameterIndex index)
    {
        add (slider, id, index, juce::Slider::LinearBarVertical, customLookAndFeel);

        // Else the field's few pixels would span the whole range, and a drag would begin with a jump.
        slider.setSliderSnapsToMousePosition (false);
    };

    const auto addKnob = [&] (BetterSlider& slider, const char* id, ParameterIndex index, int ticks, Fade fade)
    {
        add (slider, id, index, juce::Slider::RotaryVerticalDrag, customLookAndFeel);
        slider.showRulerIfRotary();
        slider.getRuler().setStyle ({ .tickCount = ticks, .tickColour = juce::Colour (0xffadb3ad),
                                      .shadowColour = juce::Colour (0x66000000), .fadeMode = fade });
    };

    const auto addLargeKnob = [&] (RotaryVUSlider& slider, const char* id, ParameterIndex index, int ticks, Fade fade,
                                   float arcInset)
    {
        addKnob (slider, id, index, ticks, fade);
        // Replaces the look and feel that addKnob() has just set, so this must come after that
        // call.
        slider.setLookAndFeel (&chickenHeadLookAndFeel);
        slider.setRingStyle ({ .colour = juce::Colour (0x4dffffff), .thickness = 0.58f, .margin = arcInset,
                               .sliderOnTop = true });

        // The style is read back and changed in one field, so the ticks, colours and fade from
        // addKnob() stay.
        auto rulerStyle = slider.getRuler().getStyle();
        rulerStyle.margin = 3;
        slider.getRuler().setStyle (rulerStyle);
    };

    // The inset of the ring goes with the size of the knob: 12.7 for the two knobs of radius 54 in
    // resized(), and 10.7 for the two of radius 44.
    addLargeKnob (thresholdSlider,  "thresholdSlider",  threshold,      48, Fade::toLeft,  12.7f);
    addLargeKnob (makeupSlider,     "makeupSlider",     makeup,         48, Fade::toRight, 12.7f);
    addField     (outputSlider,     "outputSlider",     output);
    addField     (kneeSlider,       "kneeSlider",       knee);
    addKnob      (ratioSlider,      "ratioSlider",      ratio,          32, Fade::toRight);
    addLargeKnob (attackSlider,     "attackSlider",     attack,         40, Fade::toRight, 10.7f);
    addLargeKnob (releaseSlider,    "releaseSlider",    release,        40, Fade::toRight, 10.7f);
    addField     (dryMixSlider,     "dryMixSlider",     dryMix);
    addKnob      (alphaSigmaSlider, "alphaSigmaSlider", compressorMode, 10, Fade::none);
    addKnob      (scHPSlider,       "scHPSlider",       sideHP,         32, Fade::toRight);
}

// Combos and keys differ in how they report a choice, but both end in setChoice() with a whole
// number and are recorded with their parameter's index for showParameters().
void KelvorEditor::addSwitches()
{
    const auto add = [this] (juce::Component& control, const char* id, juce::LookAndFeel& lookAndFeel)
    {
        control.setComponentID (id);
        control.setLookAndFeel (&lookAndFeel);
        addAndMakeVisible (control);
    };

    const auto addCombo = [&] (ComboSlider& combo, const char* id, ParameterIndex index)
    {
        const auto& parameter = getParameter (index);

        // Item ids start at 1 because a ComboBox takes the id 0 for "nothing selected". The items
        // are added in the order of the values, so an item's index is the parameter's value, and
        // onChange and showParameters() need no conversion.
        for (int value = 0; value <= parameter.getMaximumAsInt(); ++value)
            combo.addItem (parameter.getTextForValue (value), value + 1);

        add (combo, id, toolbarLookAndFeel);
        combo.setMouseClickGrabsKeyboardFocus (false);
        combo.setJustificationType (juce::Justification::centred);
        // The lambda keeps a reference to the parameter, so the parameter must outlive the combo.
        combo.getDefaultIndex = [&parameter] { return parameter.getDefaultAsInt(); };
        combo.onChange = [this, &combo, index] { setChoice (index, combo.getSelectedItemIndex()); };
        combos.emplace_back (&combo, index);
    };

    const auto addKey = [&] (juce::Button& key, const char* id, ParameterIndex index, juce::LookAndFeel& lookAndFeel)
    {
        add (key, id, lookAndFeel);
        // A ToggleButton flips its state before it calls onClick, so the state read here is
        // already the new one.
        key.onClick = [this, &key, index] { setChoice (index, key.getToggleState() ? 1 : 0); };
        keys.emplace_back (&key, index);
    };

    // This name is fixed: setCaptionLanguage() leaves it alone.
    stereoTypeCombo.setName ("CHANNELS");
    addCombo (stereoTypeCombo, "stereoTypeCombo", stereoMode);
    addCombo (qualityCombo, "qualityCombo", quality);
    addCombo (scCombo, "scCombo", sidechainMode);

    addKey (bypassButton, "bypassButton", bypass, greyButtonLookAndFeel);
    addKey (deltaButton, "deltaButton", deltaMode, greyButtonLookAndFeel);
    addKey (scHPButton, "scHPButton", sideHPOn, customLookAndFeel);

    // Colours set on the key itself win over those of its look and feel when findColour() looks
    // them up. Each is a base colour times a brightness.
    for (const auto& [id, argb, brightness] : { std::tuple (juce::TextButton::buttonOnColourId, 0xff3f441d, 1.03f),
                                                std::tuple (juce::TextButton::buttonColourId, 0xff333718, 1.3f),
                                                std::tuple (juce::TextButton::textColourOnId, 0xf0666a4e, 1.05f) })
        scHPButton.setColour (id, juce::Colour (argb).withMultipliedBrightness (brightness));
}

// The order of adding sets the layers. The meterControl comes last and has the same bounds as the
// scale and the needle, so it lies over both and gets the mouse first.
void KelvorEditor::addMeter()
{
    meterFace.setComponentID ("vuMeterBackground");
    // Flips between the two modes: 1 - 0 = 1 and 1 - 1 = 0.
    meterControl.onModeClick = [this] { setChoice (meterMode, 1 - getParameter (meterMode).getIntValue()); };
    meterControl.onRangeStep = [this] (int step) { stepMeterRange (step); };
    meterControl.onMenuClick = [this] (const juce::MouseEvent& e) { showMeterMenu (e); };

    // The needle says so within a tick, which must not call the host.
    needle.onRangeExceeded = [this]
    {
        // The call runs in a later message, when the editor may be gone. The SafePointer is null
        // by then, and the step is dropped.
        juce::MessageManager::callAsync ([editor = SafePointer (this)]
        {
            if (editor != nullptr)
                editor->stepMeterRange (1);
        });
    };

    addAndMakeVisible (meterFace);
    addAndMakeVisible (meterScale);
    addAndMakeVisible (needle);
    addAndMakeVisible (meterControl);
}

// Takes the plain value, such as an item's index, and hands the processor the normalised one. As
// the host may close the editor during the call, callers here make it their last action and touch
// no member afterwards.
void KelvorEditor::setChoice (ParameterIndex index, int value)
{
    qeltProcessor.setParameterValue (index, getParameter (index).toNormalised (value));
}

void KelvorEditor::stepMeterRange (int step)
{
    // A step beyond either end does nothing. From index 8, which is 32 dB, a step of 1 gives 9,
    // and the table has nine entries, so 9 is refused; so is -1.
    const int index = getParameter (meterRange).getIntValue() + step;

    if (juce::isPositiveAndBelow (index, std::size (meterRanges)))
        setChoice (meterRange, index);
}

//==============================================================================
void KelvorEditor::applyScaleToComponents()
{
    customLookAndFeel.scale = chickenHeadLookAndFeel.scale = greyButtonLookAndFeel.scale = uiScale;
    VeldenhausEditor::applyScaleToComponents();

    // Plain components such as the logo fail the cast and are passed over; the logo fits itself to
    // its bounds. Only direct children are visited, so a ScalableComp inside another one would
    // have to get the scale from its parent.
    for (auto* child : getChildren())
        if (auto* scalable = dynamic_cast<ScalableComp*> (child))
            scalable->applyScale (uiScale);
}

// The comparison with 1.25 is exact, as this number has an exact binary form. For the width, 669 *
// 1.25 = 836.25 would round to 836, and 837 is set.
void KelvorEditor::resizeForScale()
{
    // The middle size is a pixel more each way than rounding would give.
    if (uiScale == 1.25f)
        setSize (837, 495);
    else
        VeldenhausEditor::resizeForScale();
}

void KelvorEditor::resized()
{
    VeldenhausEditor::resized();

    // The toolbar's height is in pixels already, so at() adds it after scaling. Coordinates passed
    // to at() therefore count from the toolbar's lower edge.
    const int top = getToolbarHeight();
    const auto at = [&] (float x, float y) { return juce::Point (scaled (x), top + scaled (y)); };
    const auto size = [this] (float width, float height) { return juce::Rectangle (scaled (width), scaled (height)); };
    const auto largeKnob = [this] (float radius)
    {
        // Half the size is scaled and then doubled, so the result is even and the knob's centre
        // falls between whole pixels in the same way at each scale. At scale 1 a radius of 54
        // gives 108 by 122.
        return juce::Rectangle (2 * scaled (radius), 2 * scaled (radius) + 2 * scaled (7));
    };

    const juce::Rectangle smallKnob (2 * scaled (35), 2 * scaled (39.5f));
    const juce::Rectangle field (2 * scaled (35) - scaled (6), scaled (23));
    const float timesY = uiScale == 1.0f ? 250.0f : 248.0f;

    background.setBounds (getLocalBounds().withTrimmedTop (top));
    logo.setBounds (size (84, 115) + at (564, 8));

    scHPButton.setBounds (juce::Rectangle (smallKnob.getWidth() + 1, scaled (29)) + at (39, 20));
    scHPSlider.setBounds (smallKnob + at (39, 52));
    ratioSlider.setBounds (smallKnob + at (436, 52));
    thresholdSlider.setBounds (largeKnob (54) + at (19, 168));
    makeupSlider.setBounds (largeKnob (54) + at (418, 168));
    attackSlider.setBounds (largeKnob (44) + at (137, timesY));
    releaseSlider.setBounds (largeKnob (44) + at (319, timesY));
    alphaSigmaSlider.setBounds (smallKnob + at (237, 272));
    // Placed from the knob's position, so the knob must have its bounds by now. At scale 1 the
    // caption lands at 237 + 11 = 248 and 272 - 29 = 243.
    alphaBetaSigma.setBounds (size (50, 22) + alphaSigmaSlider.getPosition().translated (scaled (11), -scaled (29)));
    kneeSlider.setBounds (field + at (41, 328));
    dryMixSlider.setBounds (field + at (441, 328));
    outputSlider.setBounds (size (80, 23) + at (564, 328));
    bypassButton.setBounds (size (84, 54) + at (564, 211));
    deltaButton.setBounds (size (84, 29) + at (564, 264));

    // The combos lie in the toolbar, so their position doesn't go through at(). They are set from
    // right to left, each from the one before: at scale 1 they start at 514, 448 and 382, which
    // leaves 1 between widths of 65.
    qualityCombo.setBounds (size (65, 23).withPosition (scaled (514), scaled (3)));
    scCombo.setBounds (qualityCombo.getBounds().translated (-scaled (66), 0));
    stereoTypeCombo.setBounds (scCombo.getBounds().translated (-scaled (66), 0));

    meterFace.setBounds (size (288, 198) + at (129, 20));
    // Centred in the face, with 13 left free at each side and 11 above and below. The needle and
    // the control must share these bounds to match the scale.
    meterScale.setBounds (size (262, 176) + at (142, 31));
    needle.setBounds (meterScale.getBounds());
    meterControl.setBounds (meterScale.getBounds());

    // The size of the text box is in pixels and doesn't scale by itself, so it is set again on
    // each resize.
    for (auto* slider : valueSliders)
        slider->setTextBoxStyle (juce::Slider::TextBoxBelow, false, scaled (64), 2 * scaled (11.5f));

    // Last, because a label takes its place from its control's bounds.
    for (auto* label : labels)
        label->updatePosition();
}

// Takes the bounds that the controls have at this moment, so the layout must be done before.
void KelvorEditor::registerHelpAreas (DynamicHelpOverlay& overlay)
{
    VeldenhausEditor::registerHelpAreas (overlay);

    const auto add = [&] (const juce::Component& control, HelpSide side)
    {
        overlay.addHelpArea (control.getBounds(), control.getComponentID(), side);
    };

    const auto addWithCaption = [&] (const juce::Component& control, HelpSide side)
    {
        // Moves the area up over the label. At scale 1 it starts 28 above the control, where the
        // label starts 25 above, and as it grows by only 24 it ends 4 before the control's lower
        // edge.
        overlay.addHelpArea (control.getBounds().translated (0, -scaled (12) - scaled (16))
                                 .withHeight (control.getHeight() + 2 * scaled (12)), control.getComponentID(), side);
    };

    add (scHPSlider, HelpSide::left);
    add (scHPButton, HelpSide::left);
    addWithCaption (thresholdSlider, HelpSide::left);
    addWithCaption (makeupSlider, HelpSide::right);
    addWithCaption (kneeSlider, HelpSide::left);
    addWithCaption (ratioSlider, HelpSide::right);
    addWithCaption (dryMixSlider, HelpSide::right);
    addWithCaption (alphaSigmaSlider, HelpSide::below);
    addWithCaption (attackSlider, HelpSide::below);
    addWithCaption (releaseSlider, HelpSide::below);
    addWithCaption (outputSlider, HelpSide::right);
    add (stereoTypeCombo, HelpSide::below);
    add (deltaButton, HelpSide::right);
    add (qualityCombo, HelpSide::below);
    add (scCombo, HelpSide::below);
    add (bypassButton, HelpSide::right);
    add (meterFace, HelpSide::above);
}

//==============================================================================
void KelvorEditor::timerThreadCallback()
{
    // Comes first because showGain() limits the needle by the range that is set here.
    showParameters();

    // While the editor is hidden, the levels are left out but the parameters are still followed,
    // so their change bits don't pile up until it is shown.
    if (! isHiddenByHost())
    {
        const auto meters = kelvorProcessor.readMeters();
        showInputLevel (meters.level);
        showGain (meters.gain);
    }

    needle.updatePeaks();
    VeldenhausEditor::timerThreadCallback();
}

void KelvorEditor::showParameters()
{
    // Testing a change bit also clears it. A parameter may therefore be tested in just one of the
    // places below, or the second one would miss the change.
    for (auto* slider : valueSliders)
    {
        auto& parameter = *slider->getParameter();

        if (parameter.testAndClearChangeBits (changedForEditor))
            slider->showParameterValue();

        // Outside the test, so the marker also follows a default that changes while the value
        // stays.
        if (slider != &alphaSigmaSlider)
            slider->getRuler().setMarkerValue (parameter.toNormalised (parameter.getDefault()));
    }

    // Without dontSendNotification, showing a value would run onClick and write the parameter
    // again. The same holds for the combos and their onChange.
    for (const auto& [key, index] : keys)
        if (auto& parameter = getParameter (index); parameter.testAndClearChangeBits (changedForEditor))
            key->setToggleState (parameter.getBoolValue(), juce::dontSendNotification);

    for (const auto& [combo, index] : combos)
        if (auto& parameter = getParameter (index); parameter.testAndClearChangeBits (changedForEditor))
            combo->setSelectedItemIndex (parameter.getIntValue(), juce::dontSendNotification);

    if (auto& range = getParameter (meterRange); range.testAndClearChangeBits (changedForEditor))
    {
        // The value is used as an index unchecked, so meterRanges needs an entry for each value of
        // the parameter. The value 3 gives 6 dB, and needle and scale then run from -6 to 0.
        needle.setRange (-meterRanges[range.getIntValue()], 0);
        meterScale.setRange (-needle.getRange(), 0);
    }

    // Not tied to a change bit, because the offset depends on several parameters: the makeup, and
    // through getShownGain() the meter's source and the dry mix.
    meterScale.setMode (getParameter (meterMode).getBoolValue(),
                        getShownGain (1.0, getParameter (makeup).getProcessingValue()));
    alphaBetaSigma.setMode (float (alphaSigmaSlider.getValue()));
}

/** Where a value lies on the parameter's knob, or the nearer end. */
static float getKnobPosition (const Parameter& parameter, double value)
{
    // The value is limited first, so a level far below the knob's lowest value gives an empty ring
    // rather than a position off the knob.
    return parameter.toNormalised (juce::jlimit (parameter.getMinimum(), parameter.getMaximum(), value));
}

void KelvorEditor::showInputLevel (double decibels)
{
    // The peak of a sine lies 3.01 dB above its RMS level. With this added, a level of -13.01 dB
    // fills the ring up to -10 on the threshold's scale.
    constexpr double crestOfSineDb = 3.01;
    thresholdSlider.setRing (0, getKnobPosition (getParameter (threshold), decibels + crestOfSineDb));
}

/** In decibels, with the dry signal if the meter's source includes it. */
double KelvorEditor::getShownGain (double compressorGain, double makeupGain) const
{
    const bool includesDrySignal = getParameter (meterSource).getBoolValue();
    const double dry = includesDrySignal ? getParameter (dryMix).getProcessingValue() / 100 : 0.0;
    // With a compressor gain of 0.5, a makeup gain of 2 and 25 % dry, the sum is 0.75 * 0.5 * 2 +
    // 0.25 = 1, which is 0 dB. A sum of zero has no finite logarithm and comes out as -120.
    return juce::Decibels::gainToDecibels ((1 - dry) * compressorGain * makeupGain + dry, -120.0);
}

void KelvorEditor::showGain (double gain)
{
    const double decibels = getShownGain (gain, 1.0);
    double needleDecibels = decibels;

    // The scale has moved by the total gain that is there without a reduction.
    if (getParameter (meterMode).getBoolValue())
    {
        const double makeupGain = getParameter (makeup).getProcessingValue();
        needleDecibels = getShownGain (gain, makeupGain) - getShownGain (1.0, makeupGain);
    }

    // The needle has little room to the right of zero.
    needle.setGainDb (juce::jmin (needle.getRange() / 12, float (needleDecibels)));

    const auto& parameter = getParameter (makeup);
    // The ring spans what the compressor takes away from the makeup. With the makeup at 6 and a
    // gain of -4 dB it runs from 2 to 6.
    makeupSlider.setRing (getKnobPosition (parameter, parameter.getValue() + decibels),
                          getKnobPosition (parameter, parameter.getValue()));
}

// Dimming changes just the alpha, so a dimmed control can still be used. Each control may stand in
// one dim() call only, since a later call would overwrite the alpha of an earlier one.
void KelvorEditor::updateControlStates()
{
    const auto meters = kelvorProcessor.readMeters();

    const auto dim = [] (bool isWithoutEffect, std::initializer_list<juce::Component*> controls)
    {
        for (auto* control : controls)
            control->setAlpha (isWithoutEffect ? 0.3f : 1.0f);
    };

    // The second condition also catches a block that was bypassed while the key is off.
    const bool isOff = bypassButton.getToggleState() || meters.lastBlockWasBypassed;
    meterFace.setBypassed (isOff);

    dim (isOff, { &scHPButton, &thresholdSlider, &ratioSlider, &kneeSlider, &attackSlider, &releaseSlider,
                  &dryMixSlider, &deltaButton, &alphaSigmaSlider, &alphaBetaSigma });
    dim (isOff || meters.busIsMono, { &stereoTypeCombo });
    // In delta mode the engine gives out the compressor's change alone, without makeup or output
    // gain, so these two have no effect.
    dim (isOff || getParameter (deltaMode).getBoolValue(), { &makeupSlider, &outputSlider });
    dim (isOff || ! scHPButton.getToggleState(), { &scHPSlider });
    dim (! meters.sidechainIsActive, { &scCombo });

    // After the dimming, because the labels copy the alpha of their controls.
    for (auto* label : labels)
        label->followComponent();
}

//==============================================================================
void KelvorEditor::setCaptionLanguage (Language newLanguage)
{
    // Kept for the tick marks in showContextMenu().
    language = newLanguage;

    // In the order of the lines of the Russian file.
    const auto captions = language == Language::russian
        ? juce::StringArray::fromLines (juce::String::fromUTF8 (kelvor_resources::ru_labels_utf8_txt))
        : juce::StringArray { "THRESHOLD", "MAKEUP", "KNEE", "RATIO", "ATTACK", "RELEASE", "DRY MIX", "BYPASS", "DELTA",
                              "SC HP", "dB", "GAIN REDUCTION", "TOTAL GAIN", "OUT GAIN" };

    // The captions are taken by position, so both lists need the same 14 entries in the same
    // order. A StringArray returns an empty string for an index beyond its end, so a missing line
    // shows up as a blank caption.
    thresholdSlider.setName (captions[0]);
    makeupSlider.setName (captions[1]);
    kneeSlider.setName (captions[2]);
    ratioSlider.setName (captions[3]);
    attackSlider.setName (captions[4]);
    releaseSlider.setName (captions[5]);
    dryMixSlider.setName (captions[6]);
    // Each caption is one line of its file, so a line break within it is written as a bar.
    bypassButton.setButtonText (captions[7].replaceCharacter ('|', '\n'));
    deltaButton.setButtonText (captions[8]);
    scHPButton.setButtonText (captions[9]);
    meterScale.setTexts ({ captions[10], captions[11], captions[12] });
    outputSlider.setName (captions[13]);

    for (auto* label : labels)
        label->followComponent();
}

// Adds to the menu that the caller has begun, so the meter's submenus stand above the language.
void KelvorEditor::showContextMenu (const juce::MouseEvent& e, juce::PopupMenu menu)
{
    juce::PopupMenu languages;
    languages.addItem (menuEnglish, "English", true, language == Language::english);
    languages.addItem (menuRussian, "Russian", true, language == Language::russian);

    menu.addSectionHeader ("User Interface");
    menu.addSubMenu ("Language", languages);
    menu.addSeparator();
    VeldenhausEditor::showContextMenu (e, menu);
}

static constexpr struct
{
    const char* title;
    ParameterIndex parameter;
    KelvorMenuId firstId;
    // Texts are indexed by the parameter's value, so an entry that has them must belong to a
    // parameter with just the values 0 and 1.
    const char* texts[2];       // none for the parameter's own
}
meterMenus[]
{
    { "Mode",   meterMode,   menuMeterMode,   { "Relative (Gain Reduction)", "Absolute (Total Gain)" } },
    { "Source", meterSource, menuMeterSource, { "Internal Gain", "Effective Gain (incl. dry/wet)" } },
    { "Range",  meterRange,  menuMeterRange,  {} },
    { "Speed",  meterSpeed,  menuMeterSpeed,  {} }
};

void KelvorEditor::showMeterMenu (const juce::MouseEvent& e)
{
    juce::PopupMenu menu;
    menu.addSectionHeader ("Meter");

    for (const auto& [title, index, firstId, texts] : meterMenus)
    {
        const auto& parameter = getParameter (index);
        juce::PopupMenu choices;

        // The ids run in step with the values, and handleMenuResult() subtracts firstId again to
        // get the value.
        for (int value = 0; value <= parameter.getMaximumAsInt(); ++value)
            choices.addItem (firstId + value, texts[0] != nullptr ? texts[value] : parameter.getTextForValue (value),
                             true, value == parameter.getIntValue());

        menu.addSubMenu (title, choices);
    }

    menu.addSeparator();
    showContextMenu (e, menu);
}

// The first entry whose span holds the id wins, so the spans must not overlap. The id 1004 lies in
// the span from 1001, and 1004 - 1001 = 3 picks the range of 6 dB. An id that belongs to neither
// the meter nor the languages goes to the base class.
void KelvorEditor::handleMenuResult (int id)
{
    for (const auto& menu : meterMenus)
        if (id >= menu.firstId && id <= menu.firstId + getParameter (menu.parameter).getMaximumAsInt())
            return setChoice (menu.parameter, id - menu.firstId);

    if (id != menuEnglish && id != menuRussian)
        return VeldenhausEditor::handleMenuResult (id);

    setCaptionLanguage (id == menuRussian ? Language::russian : Language::english);
    // The constructor reads this setting under the same two keys, so they must change together.
    storeSetting ("language", "lang", id == menuRussian ? "ru" : "en");
}

} // namespace qelt::kelvor
