/*
 * Builds the plug-in's window from pictures at fixed pixel positions and keeps its meter moving.
 * MainComponent ties each control to a parameter of the processor, and its timer fetches the
 * meter's face and reading from there. Editor is the outer shell: it owns the look-and-feel,
 * passes it to the main component and holds the window at one size.
 */
#include "quoin/Editor.h"
#include "common/HostWindow.h"

namespace quoin
{

constexpr int width = 396, height = 478;
constexpr auto writes = sorrelton::SwitchWrites::always;
static const juce::Colour cream (0xffcbc6ab);

/** Darkens the meter of a bypassed unit. */
static juce::Image makeVeil()
{
    juce::Image veil (juce::Image::ARGB, 500, 300, true);
    veil.clear (veil.getBounds(), juce::Colour (0x80000000));
    return veil;
}

MainComponent::MainComponent (Processor& p)
    : processor (p),
      meterFaces { p.art->getPicture ("VUbg_png"), p.art->getPicture ("GRbg_png") },
      meterIndicator (p.art->getPicture ("VUindicator_png")),
      versionLabel (PRODUCT_VERSION),
      mixBox (*p.mixParam),
      meterTypeButtons (*p.meterTypeParam, p.art->getPicture ("LEDorange_png")),
      knobs { sorrelton::FilmstripSlider_Param_Label (*p.inputParam),
              sorrelton::FilmstripSlider_Param_Label (*p.outputParam) },
      switches { { *p.deepParam, writes },
                 { *p.relaxedParam, writes },
                 { *p.dualMonoParam, writes },
                 { *p.negativeParam, writes } },
      bypassButton (*p.bypassParam, writes)
{
    panelImage.setImage (p.art->getPicture ("BG_png"));

    versionLabel.setEditable (false, false, false);
    versionLabel.setColour (juce::Label::textColourId, juce::Colour (0xff9d9051));
    versionLabel.getProperties().set ("fontHeight", 15.0f);

    mixBox.setColour (juce::Slider::textBoxTextColourId, cream);
    mixBox.setTextValueSuffix ("%");

    for (auto& knob : knobs)
    {
        knob.slider.setFilmstripImage (p.art->getPicture ("ChickenheadCreme_png"), 144);
        // A drag of 1000 pixels covers the whole range, so one pixel changes the value by a
        // thousandth of it.
        knob.slider.setMouseDragSensitivity (1000);
        knob.slider.disabledOpacity = 0.75f;
    }

    for (auto& lamp : switches)
        lamp.setButtonImages ({}, p.art->getPicture ("LEDorange_png"));

    // The first picture stays empty, so the meter is uncovered until the bypass is on.
    bypassButton.setButtonImages ({}, makeVeil());

    for (auto* button : { &switches[0], &switches[1], &switches[2], &switches[3], &bypassButton })
        button->disabledVeil = juce::Colour (0x66000000);

    knobs[0].slider.setTooltip ("input gain in dB");
    knobs[1].slider.setTooltip ("output gain in dB");
    switches[0].setTooltip ("keeps low frequencies intact");
    switches[1].setTooltip (
        "slower timing constants of the compression to avoid distortion, especially on bass heavy program material");
    switches[2].setTooltip ("on stereo signals left and right channel are compressed individually");
    switches[3].setTooltip ("enables negative ratios for more dramatic compression effects");
    bypassButton.setTooltip ("click on the meter to bypass the plugin");
    mixBox.setTooltip ("Amount of the processed signal vs. unprocessed signal in %. 0: dry/unprocessed signal only. "
                       "100: wet/processed signal only");

    // The order is the stacking order, with later children in front. The panel covers the whole
    // area, so the meter's face and indicator behind it show only where the panel picture is
    // transparent. The bypass button comes last and so receives the clicks on the meter.
    for (auto* child : std::initializer_list<juce::Component*> {
             &meterBackground, &meterIndicator, &panelImage, &versionLabel, &mixBox, &meterTypeButtons, &knobs[0],
             &knobs[1], &switches[0], &switches[1], &switches[2], &switches[3], &bypassButton })
        addAndMakeVisible (child);

    setSize (width, height);
    // Called once by hand, so that the meter has its face and reading before the first tick 47
    // milliseconds later.
    timerCallback();
    startTimer (47);
}

void MainComponent::paint (juce::Graphics& g)
{
    g.fillAll (findColour (juce::ResizableWindow::backgroundColourId));
}

void MainComponent::resized()
{
    meterBackground.setBounds (getLocalBounds());
    panelImage.setBounds (getLocalBounds());
    versionLabel.setBounds (312, 50, 50, 13);
    knobs[0].setBounds (46, 185, 153, 178);
    knobs[1].setBounds (201, 185, 153, 178);
    mixBox.setBounds (79, 121, 42, 19);
    // Set before the bounds, because setBounds can make the group lay out its buttons at once.
    meterTypeButtons.buttonXPositions = { 0, 53 };
    meterTypeButtons.setBounds (276, 121, 123, 22);

    // Pairs the index of each switch with its left edge; all four share one row and one size.
    for (const auto& [lamp, x] : { std::pair { 0, 67 }, { 1, 143 }, { 2, 220 }, { 3, 295 } })
        switches[lamp].setBounds (x, 416, 28, 28);

    bypassButton.setBounds (46, 66, 307, 58);
    meterIndicator.setBounds (35, 54, 325, 66);
}

void MainComponent::timerCallback()
{
    // The index of the meter type selects the face, so the order of the pictures in meterFaces has
    // to match the parameter's choices: 0 takes the first and 1 the second.
    meterBackground.setImage (meterFaces[processor.meterTypeParam->getIndex()]);
    meterIndicator.setPosition ((float) processor.getMeterReading());
    common::deliverWaitingEvents (*this);
}

//==============================================================================
Editor::Editor (Processor& p)   : AudioProcessorEditor (p), mainComponent (p)
{
    lookAndFeel.setTextColour (cream);
    lookAndFeel.setColour (juce::TooltipWindow::backgroundColourId, juce::Colour (0xff15171a));
    lookAndFeel.setColour (juce::TooltipWindow::textColourId, cream);
    addAndMakeVisible (mainComponent);

    // Only children that are there hear of it. The mix box then makes its value box anew, with the tooltip.
    setLookAndFeel (&lookAndFeel);
    tooltips.setLookAndFeel (&lookAndFeel);
    setSize (width, height);
}

Editor::~Editor()
{
    // The lookAndFeel member is destroyed before the Component base, which would otherwise still
    // point to it.
    setLookAndFeel (nullptr);
}

void Editor::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0xff555555));
}

void Editor::resized()
{
    // Whatever size the host asks for, the window returns to 396 by 478. The call leads back into
    // resized once if the size was different; the second time nothing changes, so the recursion
    // ends.
    setSize (width, height);
    mainComponent.setBounds (getLocalBounds());
}

} // namespace quoin
