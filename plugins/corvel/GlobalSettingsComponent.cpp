/*
 * Shows the credits and lets the user edit a draft of the preferences. Clicks on the toggles go
 * into the draft at once, and only the save button passes it on to be stored. The visibility
 * steers the rest: a change of it refreshes the draft and the toggles and clears the old error, so
 * saving and closing need do no more than hide the page. The fixed heights in resized() and
 * paint() belong together and have to be changed together.
 */
#include "corvel/GlobalSettingsComponent.h"
#include "corvel/Credits.h"
#include "sorrelton/common/ScaledPicture.h"
#include "sorrelton/common/Website.h"

namespace corvel
{

static const juce::Colour lightGrey (0xffcfcfcf);

ToggleButton_GlobalSettings::ToggleButton_GlobalSettings (const juce::String& text)   : ToggleButton (text)
{
    setColour (textColourId, lightGrey);
    // Buttons take the keyboard focus on a click unless told otherwise.
    setWantsKeyboardFocus (false);
}

TextButton_GlobalSettings::TextButton_GlobalSettings (const juce::String& text)   : TextButton (text)
{
    setColour (buttonColourId, lightGrey);
    setColour (buttonOnColourId, lightGrey);
    setColour (textColourOffId, juce::Colours::black);
    setColour (textColourOnId, juce::Colours::black);
    setWantsKeyboardFocus (false);
}

//==============================================================================
GlobalSettingsComponent::GlobalSettingsComponent (Processor& p)
    : background (p.art->getPicture ("GlobalSettingsBG_png")),
      logo (p.art->getPicture ("SorreltonLogo_png")),
      link (sorrelton::getWebsite().getDomain(), sorrelton::getWebsite())
{
    lookAndFeel.fontHeight = 32.0f;
    setLookAndFeel (&lookAndFeel);

    link.setColour (juce::HyperlinkButton::textColourId, lightGrey);
    // The false keeps the font at this height, equal to the rows that paint() draws, instead of
    // fitting it to the button.
    link.setFont (lookAndFeel.getFont (30.0f), false, juce::Justification::left);
    link.setWantsKeyboardFocus (false);

    for (auto* button : std::initializer_list<Component*> { &closeButton, &saveButton, &link, &showEditValuesToggle,
                                                            &faderSnapsToggle })
        addAndMakeVisible (button);

    // The link is left out because it opens its address by itself.
    for (auto* button : std::initializer_list<juce::Button*> { &closeButton, &saveButton, &showEditValuesToggle,
                                                               &faderSnapsToggle })
        button->addListener (this);

    setSize (665, 550);
}

GlobalSettingsComponent::~GlobalSettingsComponent()
{
    // The page must let go of the look-and-feel before that member is destroyed.
    setLookAndFeel (nullptr);
}

/** Another window may have saved since this page was last shown. */
void GlobalSettingsComponent::visibilityChanged()
{
    // This runs on hiding as well as on showing. The update comes first, as the toggles are set
    // from its result.
    settings.update();
    failure.clear();
    // No notification, or buttonClicked would be told of a change that the user didn't make.
    showEditValuesToggle.setToggleState (settings.chosen.showEditValues, juce::dontSendNotification);
    faderSnapsToggle.setToggleState (settings.chosen.faderSnapsToMousePosition, juce::dontSendNotification);
}

void GlobalSettingsComponent::buttonClicked (juce::Button* button)
{
    // Done for each button, the toggles included, so choices survive closing the page with "X" and
    // are there when it opens again. The values go in by position, in the order of the fields in
    // GlobalSettings.
    settings.chosen = { showEditValuesToggle.getToggleState(), faderSnapsToggle.getToggleState() };

    if (button == &saveButton)
        save();
    else if (button == &closeButton)
        setVisible (false);
}

void GlobalSettingsComponent::save()
{
    const auto result = settings.save();
    failure = result.getErrorMessage();
    repaint();
    // On success the page hides, which runs visibilityChanged. After a failure it is visible
    // already, so nothing changes and the message set above is not cleared.
    setVisible (result.failed());
}

void GlobalSettingsComponent::resized()
{
    const int width = getWidth(), height = getHeight();
    closeButton.setBounds (width - 40, 0, 40, 40);
    // Lies on the fifth row of the credits in paint(), at 140 + 4 x 50 = 340, where the value is
    // left blank for it.
    link.setBounds (width / 2 + 9, 340, width / 2 - 19, 40);
    showEditValuesToggle.setBounds (100, 540, width, 50);
    faderSnapsToggle.setBounds (100, 590, width, 50);
    saveButton.setBounds (0, height - 70, 160, 80);
}

void GlobalSettingsComponent::paint (juce::Graphics& g)
{
    const int width = getWidth(), half = width / 2 - 10;
    const auto whitish = juce::Colours::white.withAlpha ((juce::uint8) 191);

    sorrelton::drawScaled (g, *this, background, getLocalBounds().toFloat());

    const int logoWidth = (int) ((float) logo.getWidth() * 0.4f), logoHeight = (int) ((float) logo.getHeight() * 0.4f);
    const juce::Rectangle<int> logoArea ((width - logoWidth) / 2, 65, logoWidth, logoHeight);
    sorrelton::drawScaled (g, *this, logo, logoArea.toFloat());

    // The first number is the top of each title bar. The second bar ends at 520, just above the
    // toggles.
    for (const auto& [y, title] : { std::pair { 0, "CREDITS" }, { 480, "GLOBAL SETTINGS" } })
    {
        g.setColour (whitish);
        g.fillRect (0, y, width, 40);
        g.setColour (juce::Colours::black);
        g.setFont (lookAndFeel.getFont (36.0f, true));
        g.drawText (title, 0, y, width, 40, juce::Justification::centred);
    }

    g.setColour (whitish);
    g.setFont (lookAndFeel.getFont (30.0f));

    const std::pair<const char*, const char*> rows[] = {
        { "model:", credits::model }, { "version:", credits::version }, { "DSP:", credits::dspDesigner },
        { "GUI:", credits::guiDesigner }, { "website:", "" },
    };

    // Labels end 10 units left of the middle and values start 10 units right of it, so the columns
    // meet around a gap of 20.
    for (int y = 140; const auto& [label, value] : rows)
    {
        g.drawText (label, 0, y, half, 40, juce::Justification::centredRight);
        g.drawText (value, width / 2 + 10, y, half, 40, juce::Justification::centredLeft);
        y += 50;
    }

    g.setFont (lookAndFeel.getFont (22.0f));
    // The message starts below the toggles, which end at 640. Long ones wrap to at most six lines
    // and may be squeezed to three quarters of their width.
    g.drawFittedText (failure, { 106, 660, width - 126, 180 }, juce::Justification::topLeft, 6, 0.75f);
}

} // namespace corvel
