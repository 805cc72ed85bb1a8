#pragma once

#include "sorrelton/widgets/ParamWidgets.h"

namespace bramblet
{

/** A lever with a place for each choice of a parameter. */
using FilmstripSlider_Param_Choice = sorrelton::SliderParam<sorrelton::FilmstripSlider>;

using TextButton_Param = sorrelton::SwitchParam<sorrelton::TextButton_Sorrelton>;

/** One of several connected buttons. Without a text it is an invisible area to click. */
class TextButton_Radio : public sorrelton::TextButton_Sorrelton
{
public:
    using TextButton_Sorrelton::TextButton_Sorrelton;
    void paintButton (juce::Graphics&, bool highlighted, bool down) override;
};

/** A row of connected buttons, one for each text. */
class RadioButton : public sorrelton::RadioButton
{
public:
    RadioButton (juce::AudioParameterChoice&, int count, const juce::StringArray& labels);
    void resized() override;
};

/** Two items are toggled by a click. With more of them a click opens the menu, a right click goes to the next one, and
    with alt held to the one before. */
class ComboBox_Sorrelton : public juce::ComboBox
{
public:
    using ComboBox::ComboBox;
    void mouseDown (const juce::MouseEvent&) override;
};

/** The items stand for the choices of the parameter, in the same order. */
class ComboBox_Param : public ComboBox_Sorrelton
{
public:
    ComboBox_Param (juce::AudioParameterChoice&, const juce::StringArray& items);

    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    void showValue();
    void takeChoice();

    juce::AudioParameterChoice& param;
    sorrelton::ParameterHand hand { param };
    int knownIndex = -1;    // the last index shown; any other is a user's choice, which JUCE reports a moment later
    sorrelton::ParameterPoll poll { [this] { showValue(); } };
};

} // namespace bramblet
