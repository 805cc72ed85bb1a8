/*
 * Builds the Corvel editor and keeps it in step with the saved settings. MainComponent places its
 * controls in fixed design units, and Editor shows it through a scaling transform, so positions
 * here are never screen pixels. The controls are bound to their parameters when they are
 * constructed; the constructor then adds behaviour, pictures and settings. After that a timer
 * compares the shared settings with the ones last applied, which is how a change saved in another
 * editor arrives.
 */
#include "corvel/Editor.h"
#include "common/HostWindow.h"

namespace corvel
{

constexpr int designWidth = 665, designHeight = 1022;

MainComponent::MainComponent (Processor& p)
    : processor (p), settingsPage (p)
{
    // A higher number needs a longer drag for the same change, so the two knobs below move more
    // finely than the faders.
    decayFader.setMouseDragSensitivity (450);
    characterFader.setMouseDragSensitivity (300);

    for (auto* knob : { &preDelayKnob, &mixKnob })
    {
        knob->marginRatio = 0.33f;
        knob->setMouseDragSensitivity (600);
    }

    for (auto* slider : getSliders())
        slider->fineWheel = { 1.0f, 0.1f };

    // EditorTest finds the sliders by the first words of these tooltips.
    decayFader.setTooltip ("decay time in seconds");
    preDelayKnob.setTooltip ("pre-delay in ms, i.e. the delay time before the signal hits the actual reverb engine");
    mixKnob.setTooltip ("effect mix in %");
    inputSwitch.setTooltip ("sets the input mode to either mono or stereo");
    characterFader.setTooltip ("character of the reverb");
    modulationButton.setTooltip ("modulate reverb");
    onSwitch.setTooltip ("when lit the reverb is on, when unlit the reverb is bypassed");

    Component* const children[] = { &background, &decayFader, &preDelayKnob, &mixKnob, &inputSwitch, &characterFader,
                                    &modulationButton, &onSwitch };

    for (auto* child : children)
        addAndMakeVisible (child);

    // The page is added after the controls so that it covers them, and it stays hidden until the
    // settings button is clicked.
    addChildComponent (settingsPage);
    addAndMakeVisible (settingsButton);
    settingsButton.addListener (this);

    lookAndFeel.setColours (0xffd8d6d1, 0xff989191, 0xff867f73);
    lookAndFeel.fontHeight = 26.0f;
    applyLookAndFeelAndImages();
    // The settings are applied here already, so that the editor doesn't open with the defaults and
    // change at the first timer tick.
    setShowEditValues (processor.globalSettings->get().showEditValues);
    setFaderSnap (processor.globalSettings->get().faderSnapsToMousePosition);
    setSize (designWidth, designHeight);
    startTimer (100);
}

MainComponent::~MainComponent()
{
    // The component outlives its member lookAndFeel, so it has to let go of it first.
    setLookAndFeel (nullptr);
}

// The member initialisers of the controls call this, so it may use nothing but the processor. The
// ID must exist, as the pointer is not checked.
juce::RangedAudioParameter& MainComponent::getParameter (Processor::Parameter index) const
{
    return *processor.apvts.getParameter (processor.paramIDs[index]);
}

std::array<sorrelton::SliderSorrelton*, 4> MainComponent::getSliders()
{
    return { &decayFader, &preDelayKnob, &mixKnob, &characterFader };
}

void MainComponent::applyLookAndFeelAndImages()
{
    setLookAndFeel (&lookAndFeel);

    const auto picture = [this] (const char* name) { return processor.art->getPicture (name); };
    background.setImage (picture ("BG_png"));
    decayFader.setHandleImage (picture ("FaderVert_png"));
    preDelayKnob.setFilmstripImage (picture ("Knob_Wendrel_1_png"), 145);
    mixKnob.setFilmstripImage (picture ("Knob_Wendrel_2_png"), 145);
    inputSwitch.setButtonImages (picture ("SwitchIN_0_png"), picture ("SwitchIN_1_png"));
    characterFader.setHandleImage (picture ("FaderHor_png"));
    modulationButton.setButtonImages (picture ("LEDoff_Wendre_png"), picture ("LEDon_Wendre_png"));
    onSwitch.setButtonImages (picture ("SwitchON_0_png"), picture ("SwitchON_1_png"));

    repaint();
    resized();
}

void MainComponent::setShowEditValues (bool show)
{
    // Remembered so that timerCallback can tell whether the shared setting has moved on.
    shownEditValues = show;

    for (auto* slider : getSliders())
        slider->setTextBoxStyle (show ? juce::Slider::TextBoxBelow : juce::Slider::NoTextBox, false, 86, 36);
}

void MainComponent::setFaderSnap (bool snap)
{
    appliedFaderSnap = snap;
    decayFader.setSliderSnapsToMousePosition (snap);
    characterFader.setSliderSnapsToMousePosition (snap);
}

/** Another instance may have saved new settings. */
void MainComponent::timerCallback()
{
    const auto settings = processor.globalSettings->get();

    if (settings.showEditValues != shownEditValues)
        setShowEditValues (settings.showEditValues);

    if (settings.faderSnapsToMousePosition != appliedFaderSnap)
        setFaderSnap (settings.faderSnapsToMousePosition);

    common::deliverWaitingEvents (*this);
}

void MainComponent::buttonClicked (juce::Button*)
{
    // The settings button is the one button with this listener, so the sender needs no check. The
    // same button opens and closes the page.
    settingsPage.setVisible (! settingsPage.isVisible());
}

void MainComponent::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colours::black);
}

void MainComponent::resized()
{
    background.setBounds (getLocalBounds());
    settingsButton.setBounds (0, 0, 249, 86);
    // The page starts below the settings button, which ends at 86 and so stays within reach while
    // the page is open.
    settingsPage.setBounds (getLocalBounds().withTrimmedTop (87));

    // The component is larger than the 154 units of the knob, to make room for the margin: 154 /
    // (1 - 0.33) is 229.85, cut to 229.
    const int knobSize = (int) (1.0f / (1.0f - preDelayKnob.marginRatio) * 154.0f);
    preDelayKnob.setBounds (363, 178, knobSize, knobSize);
    mixKnob.setBounds (363, 480, knobSize, knobSize);

    decayFader.handleScale = 0.95f;
    decayFader.handleMark = 0.26f;
    decayFader.setBounds (62, 182, 262, 526);
    characterFader.handleScale = 1.1f;
    characterFader.setBounds (147, 841, 371, 143);

    inputSwitch.setBounds (51, 772, 79, 208);
    modulationButton.setBounds (189, 119, 70, 70);
    onSwitch.setBounds (523, 772, 97, 208);
}

//==============================================================================
Editor::Editor (Processor& p)   : AudioProcessorEditor (p), mainComponent (p)
{
    setLookAndFeel (&lookAndFeel);
    addAndMakeVisible (mainComponent);
    // This size is not kept. It sets off resized(), which shrinks the window to scale.
    setSize (designWidth, designHeight);
}

Editor::~Editor()
{
    setLookAndFeel (nullptr);
}

void Editor::resized()
{
    constexpr float scale = 0.6f;
    // Whatever size is asked for, the window returns to 399 x 613, which is 665 x 1022 times 0.6
    // without the fractions. The call leads back into this method once; then the size no longer
    // changes and it ends.
    setSize ((int) (designWidth * scale), (int) (designHeight * scale));
    mainComponent.setTransform (juce::AffineTransform::scale (scale));
}

} // namespace corvel
