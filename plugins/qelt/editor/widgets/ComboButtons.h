#pragma once
#include <juce_gui_basics/juce_gui_basics.h>

namespace qelt
{

/** A button for a choice whose menu its owner builds. The mouse wheel asks the owner to step through the choices. */
class SubMenuComboButton : public juce::TextButton
{
public:
    struct Listener
    {
        virtual ~Listener() = default;

        /** The step is 1 for a wheel turned towards the user, else -1. */
        virtual void comboButtonStepped (SubMenuComboButton&, int step) = 0;
    };

    SubMenuComboButton();

    void addStepListener (Listener* listener)       { stepListeners.addIfNotAlreadyThere (listener); }
    void removeStepListener (Listener* listener)    { stepListeners.removeFirstMatchingValue (listener); }

    /** The button can count by itself: the wheel then also steps its own index, and keeps it below this count. Whoever
        sets the index may also set the count itself. */
    int itemCount = 0;

    int getSelectedIndex() const                { return selectedIndex; }
    void setSelectedIndex (int index)           { selectedIndex = juce::jlimit (0, itemCount, index); }

    void mouseDrag (const juce::MouseEvent&) override {}
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    juce::Array<Listener*> stepListeners;
    int selectedIndex = 0;
};

/** A combo box that also works like a slider: the wheel and a vertical drag step through its items, Alt and a click
    select the default. The list opens when the mouse is released without any of that. */
class ComboSlider : public juce::ComboBox
{
public:
    ComboSlider();

    /** Gives the item that Alt and a click select; the first one if it isn't set. */
    std::function<int()> getDefaultIndex = [] { return 0; };

    void setDragEnabled (bool shouldBeEnabled)      { dragEnabled = shouldBeEnabled; }

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    /** False at the end of the list. */
    bool step (int direction);

    int anchorY = 0;
    bool dragEnabled = true, opensOnRelease = false;
};

} // namespace qelt
