/*
 * Builds the settings page and keeps its controls in step with a draft of the settings. The
 * constructor registers each child with its place as fractions of the page, and resized() turns
 * these into pixels. Clicks and drags write straight into the draft, while showSettings() goes the
 * other way and copies the draft to the controls without notifying. Saving or cancelling ends in
 * hiding the page, unless the save fails.
 */
#include "bramblet/SettingsComponent.h"
#include "bramblet/Credits.h"
#include "sorrelton/common/ScaledPicture.h"
#include "sorrelton/common/Website.h"

namespace bramblet
{

static const juce::Colour lightGrey (0xffcfcfcf), darkGrey (0xff2e2e2e);

SettingsComponent::SettingsComponent()   : link (sorrelton::getWebsite().getDomain(), sorrelton::getWebsite())
{
    setLookAndFeel (&lookAndFeel);

    addText ("CREDITS", { 0.0f, 0.0f, 0.3867f, 0.1f }, true);
    addCredit ("Model label", "model:", credits::model, 0.3257f);
    addCredit ("Version label", "version:", credits::version, 0.4457f);
    addCredit ("DSP label", "DSP:", credits::dspDesigner, 0.5657f);
    addCredit ("GUI label", "GUI:", credits::guiDesigner, 0.6857f);

    link.setColour (juce::HyperlinkButton::textColourId, lightGrey);
    link.setFont (lookAndFeel.getFont (13.0f), false);
    add (link, {}, { 0.0f, 0.8486f, 0.3883f, 0.0686f });

    addText ("GLOBAL SETTINGS", { 0.3917f, 0.0f, 0.6033f, 0.1f }, true);
    addText ("Enable Tooltips", { 0.4133f, 0.16f, 0.32f, 0.0629f });
    addText ("Knob-Mode", { 0.4133f, 0.2886f, 0.32f, 0.0629f });
    addText ("Show & Edit Values", { 0.4133f, 0.4114f, 0.32f, 0.0629f });
    addText ("GR-Meter Speed", { 0.4133f, 0.5371f, 0.32f, 0.0629f });
    addText ("Mouse-Drag Sensitivity", { 0.4133f, 0.66f, 0.32f, 0.0629f });
    addText ("high", { 0.72f, 0.7171f, 0.09f, 0.0629f });
    addText ("low", { 0.895f, 0.7171f, 0.09f, 0.0629f });

    // The button handlers keep references to these fields, so the draft has to live as long as the
    // buttons. Each pair has its own group number, because all the buttons share one parent and
    // equal numbers would make them switch each other off.
    auto& chosen = settings.chosen;
    addChoice (tooltips, chosen.tooltipsEnabled, 1, "buttonSetTooltipsYes", "buttonSetTooltipsNo", 0.8383f, 0.1543f);
    addChoice (knobValues, chosen.showKnobValues, 2, "buttonSetShowKnobValuesYes", "buttonSetShowKnobValuesNo", 0.835f,
               0.4057f);
    addChoice (meterSpeed, chosen.grMeterToVu, 3, "buttonSetGRmeterSlow", "buttonSetGRmeterFast", 0.835f, 0.5343f);

    // Item ids start at 1 because a combo box reserves 0 for "nothing selected". The setting
    // stores the index instead, which starts at 0.
    knobModeBox.addItemList ({ "vertical", "horizontal", "vert. & hor." }, 1);
    knobModeBox.setJustificationType (juce::Justification::centred);
    knobModeBox.setTextWhenNothingSelected ({});
    knobModeBox.onChange = [this] { settings.chosen.knobMode = knobModeBox.getSelectedItemIndex(); };
    add (knobModeBox, "comboboxKnobMode", { 0.7367f, 0.2857f, 0.195f, 0.0629f });

    // The same limits as in GlobalSettings. The value multiplies the drag distance, so the left
    // end is the sensitive one, marked "high": 500 * 0.3 = 150 pixels for a full turn, against 900
    // at 1.8.
    sensitivitySlider.setRange (0.3, 1.8);
    sensitivitySlider.onValueChange = [this] { settings.chosen.knobSensitivity = sensitivitySlider.getValue(); };
    add (sensitivitySlider, "sliderSetKnobSensitivity", { 0.7417f, 0.6629f, 0.195f, 0.0629f });

    saveButton.onClick = [this] { save(); };
    add (saveButton, "buttonSetSave", { 0.6067f, 0.8343f, 0.1617f, 0.1086f });

    // The draft is reverted before the page hides, so getSettings() no longer returns the dropped
    // changes by then.
    cancelButton.onClick = [this] { settings.revert(); setVisible (false); };
    add (cancelButton, "buttonSetCancel", { 0.9433f, 0.0086f, 0.05f, 0.0829f });

    // A failure takes the title's place.
    failure.setFont (lookAndFeel.getFont (11.0f));
    failure.setBorderSize ({});
    failure.setColour (juce::Label::textColourId, darkGrey);
    failure.setColour (juce::Label::backgroundColourId, lightGrey);
    add (failure, "failure", { 0.4f, 0.0057f, 0.54f, 0.0943f });
    // add() makes every child visible, so this has to come after it. Being added last, the label
    // lies above the title it covers.
    failure.setVisible (false);

    showSettings();
    // Comes last because it triggers resized(), which can place only the children registered so
    // far.
    setSize (600, 350);
}

SettingsComponent::~SettingsComponent()
{
    // The look and feel is a member and is gone before the base class is destroyed, so the
    // component must let go of it first.
    setLookAndFeel (nullptr);
}

//==============================================================================
void SettingsComponent::add (juce::Component& child, const juce::String& name, juce::Rectangle<float> place)
{
    child.setName (name);
    child.setWantsKeyboardFocus (false);
    addAndMakeVisible (child);
    // Only a plain pointer is kept. The children are members or belong to texts, so they last as
    // long as the page.
    places.emplace_back (&child, place);
}

juce::Label& SettingsComponent::addText (const juce::String& text, juce::Rectangle<float> place, bool isTitle)
{
    auto* label = texts.add (new juce::Label ({}, text));
    label->setFont (lookAndFeel.getFont (isTitle ? 22.0f : 14.0f, isTitle));
    label->setJustificationType (isTitle ? juce::Justification::centred : juce::Justification::centredLeft);
    label->setColour (juce::Label::textColourId, isTitle ? darkGrey : lightGrey);
    add (*label, "new label", place);
    return *label;
}

void SettingsComponent::addCredit (const char* name, const char* caption, const char* text, float y)
{
    // add() has already named the label "new label", so the proper name is set afterwards. Caption
    // and text share it.
    addText (caption, { 0.02f, y, 0.14f, 0.1f }).setName (name);
    addText (text, { 0.175f, y, 0.2f, 0.1f }).setName (name);
}

void SettingsComponent::addChoice (Choice& choice, bool& field, int group, const char* yesName, const char* noName,
                                   float noX, float y)
{
    // The buttons touch, so the edges where they meet are drawn straight: "yes" starts at 0.7383
    // and is 0.1 wide, and the "no" of the tooltips starts at 0.8383.
    choice.yes.setConnectedEdges (juce::Button::ConnectedOnRight);
    choice.no.setConnectedEdges (juce::Button::ConnectedOnLeft);

    for (auto* button : { &choice.yes, &choice.no })
    {
        button->setClickingTogglesState (true);
        button->setRadioGroupId (group);
        // Both buttons read the state of "yes", so it doesn't matter which was clicked. The radio
        // group has switched the other one by then, and a click on the button that is already on
        // leaves it on.
        button->onClick = [&choice, &field] { field = choice.yes.getToggleState(); };
    }

    add (choice.yes, yesName, { 0.7383f, y, 0.1f, 0.08f });
    add (choice.no, noName, { noX, y, 0.1f, 0.08f });
}

void SettingsComponent::resized()
{
    // At 600 by 350, a place of { 0.7383, 0.1543, 0.1, 0.08 } becomes x 443, y 54, width 60 and
    // height 28.
    for (const auto& [child, place] : places)
        child->setBounds (proportionOfWidth (place.getX()), proportionOfHeight (place.getY()),
                          proportionOfWidth (place.getWidth()), proportionOfHeight (place.getHeight()));
}

void SettingsComponent::paint (juce::Graphics& g)
{
    const float width = (float) getWidth(), height = (float) getHeight();
    const auto part = [&] (float x, float y, float w, float h)
    {
        return juce::Rectangle<float> (x * width, y * height, w * width, h * height);
    };

    g.setGradientFill ({ juce::Colour (0xff2d2d2d), 0.0f, 0.0974f * height, juce::Colour (0xff0d0d0d), 0.0f,
                         0.8368f * height, false });
    g.fillRoundedRectangle (part (0, 0, 1, 1), 10.0f);
    g.setColour (lightGrey);
    g.drawRoundedRectangle (part (0, 0, 1, 1), 10.0f, 5.0f);
    // A light plate behind the knob mode box, whose own background is transparent and whose text
    // is dark.
    g.fillRoundedRectangle (part (0.7367f, 0.2771f, 0.2f, 0.08f), 10.0f);
    g.fillRect (part (0.3867f, 0.095f, 0.0033f, 0.9f));

    // Pictures are drawn with the current opacity, so it is set to full first.
    g.setOpacity (1.0f);
    sorrelton::drawScaled (g, *this, art->getPicture ("SorreltonLogo_png"), part (0.0483f, 0.1743f, 0.295f, 0.1143f));

    g.setColour (lightGrey);
    // The title band covers the top end of the light dividing line, so the line is continued
    // across the band in dark grey. The order of these calls matters.
    g.fillRect (part (0, 0.0057f, 1, 0.0943f));
    g.setColour (darkGrey);
    g.fillRect (part (0.3867f, 0, 0.0033f, 0.104f));
}

//==============================================================================
/** Another window may have saved since this page was last shown. */
void SettingsComponent::visibilityChanged()
{
    // This runs on hiding as well as on showing, so an old failure message is gone by the next
    // time the page opens.
    settings.update();
    failure.setVisible (false);
    showSettings();
}

void SettingsComponent::save()
{
    const auto result = settings.save();
    failure.setText (result.getErrorMessage(), juce::dontSendNotification);
    failure.setVisible (result.failed());
    // After a failure the page is already visible, so this changes nothing and visibilityChanged()
    // isn't called, which would hide the message again. After a success it closes the page.
    setVisible (result.failed());
}

void SettingsComponent::showSettings()
{
    const auto& shown = settings.chosen;

    // Only the button to be switched on is touched, as its radio group switches off the other one.
    // Without notifications the handlers stay quiet and nothing is written back to the draft.
    for (const auto& [choice, isYes] :
         { std::pair { &tooltips, shown.tooltipsEnabled }, { &knobValues, shown.showKnobValues },
           { &meterSpeed, shown.grMeterToVu } })
        (isYes ? choice->yes : choice->no).setToggleState (true, juce::dontSendNotification);

    knobModeBox.setSelectedItemIndex (shown.knobMode, juce::dontSendNotification);
    sensitivitySlider.setValue (shown.knobSensitivity, juce::dontSendNotification);
}

} // namespace bramblet
