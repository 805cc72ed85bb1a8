/*
 * Drives a real editor as a user and a host would: parameters are set, controls are dragged and
 * clicked, text goes into the value box, and the tests look at the repainted area, the reported
 * gestures and the stored settings. Controls are found by tooltip or button text, so a new wording
 * in the editor has to be repeated here. The settings test works in the product's real settings
 * folder and needs it to be absent at the start.
 */
#include "corvel/Editor.h"
#include "sorrelton/common/SettingsFolder.h"
#include "testing/WidgetTesting.h"

using corvel::Processor;
using namespace widgetTesting;

namespace
{
    // Must equal the scale in Editor::resized.
    constexpr float shownScale = 0.6f;

    void setParameter (Processor& p, Processor::Parameter index, float value)
    {
        auto* parameter = p.apvts.getParameter (p.paramIDs[index]);
        // The host side works with 0 to 1, while the tests give values in the parameter's own
        // units.
        parameter->setValueNotifyingHost (parameter->convertTo0to1 (value));
    }

    /** The child of this type whose tooltip begins like this, or whose text is this. */
    template <typename Type>
    Type* findByText (juce::Component& parent, const juce::String& text)
    {
        // Goes depth first and tests a child before its descendants. The parent itself is not
        // considered, and the first match wins.
        for (auto* child : parent.getChildren())
        {
            auto* match = dynamic_cast<Type*> (child);
            auto* tip = dynamic_cast<juce::SettableTooltipClient*> (child);
            auto* button = dynamic_cast<juce::Button*> (child);

            if (match != nullptr && ((tip != nullptr && tip->getTooltip().startsWith (text))
                                     || (button != nullptr && button->getButtonText() == text)))
                return match;

            if (auto* further = findByText<Type> (*child, text))
                return further;
        }

        return nullptr;
    }
}

TEST (CorvelEditor, AParameterChangesTheAreaOfItsControl)
{
    Processor p;
    corvel::Editor editor (p);
    ASSERT_EQ (editor.getLocalBounds(), juce::Rectangle<int> (399, 613));

    // The areas are in the units of MainComponent::resized, not in pixels of the window.
    struct { Processor::Parameter parameter; float value; juce::Rectangle<int> area; } cases[] = {
        { Processor::decay, 1.0f, { 62, 182, 262, 530 } },
        { Processor::preDelayMs, 100.0f, { 363, 178, 229, 229 } },
        { Processor::mix, 25.0f, { 363, 480, 229, 229 } },
        { Processor::input, 1.0f, { 51, 772, 79, 208 } },
        { Processor::character, -4.0f, { 147, 841, 371, 143 } },
        { Processor::useModulation, 1.0f, { 189, 119, 70, 70 } },
        { Processor::on, 0.0f, { 523, 772, 97, 208 } },
    };

    for (auto& c : cases)
    {
        const auto changed = getAreaChangedBy (editor, [&] { setParameter (p, c.parameter, c.value); });
        // Rounded outwards, because a scaled edge may fall within a pixel: the input switch starts
        // at 51 x 0.6 = 30.6, so pixel 30 belongs to it.
        const auto area = (c.area.toFloat() * shownScale).getSmallestIntegerContainer();
        EXPECT_TRUE (area.contains (changed)) << p.paramIDs[c.parameter] << ": " << changed.toString();
    }
}

TEST (CorvelEditor, ADragIsOneGestureAndAltClickResets)
{
    Processor p;
    corvel::Editor editor (p);
    Host host (p);

    // The numbers are the sliders' default values. For the decay it is a position on the fader,
    // not a time in seconds.
    for (auto [tooltip, value]
         : { std::pair { "decay", 0.33 }, { "pre-delay", 0.0 }, { "effect mix", 100.0 }, { "character", 0.0 } })
    {
        auto* slider = findByText<juce::Slider> (editor, tooltip);
        ASSERT_NE (slider, nullptr) << tooltip;
        // Starts from the middle, so that the drag has room to move the value either way.
        slider->setValue (slider->proportionOfLengthToValue (0.5), juce::sendNotificationSync);
        // Takes away what setting the value has told the host, so that the check below hears the
        // drag alone.
        host.heard();

        drag (*slider, { 20.0f, -20.0f });
        EXPECT_EQ (host.heard(), "(v)") << tooltip;
        EXPECT_GT (std::abs (slider->getValue() - value), 0.01) << tooltip;

        // The hand trembles.
        drag (*slider, { 3.0f, -3.0f }, left | alt);
        EXPECT_NEAR (slider->getValue(), value, 1.0e-6) << tooltip;
        EXPECT_EQ (host.heard(), "(v)") << tooltip;
    }
}

TEST (CorvelEditor, TheDecayTimeStandsInItsBoxAndIsTypedThere)
{
    Processor p;
    corvel::Editor editor (p);
    auto& box = find<juce::Label> (*findByText<juce::Slider> (editor, "decay"));
    EXPECT_EQ (box.getText(), "2.0");
    // A comma is accepted as the decimal sign, and the box then shows the number in its own form.
    // The notification makes the slider take the text as if it had been typed.
    box.setText ("7,5", juce::sendNotificationSync);
    EXPECT_EQ (box.getText(), "7.5");
    // The parameter holds the fader's position, so it is converted before it is compared with the
    // seconds typed.
    EXPECT_NEAR (corvel::decayPositionToSeconds (*p.apvts.getRawParameterValue ("DECAY")), 7.5f, 0.02f);
}

TEST (CorvelEditor, SettingsReachEveryEditorOnceTheyAreSaved)
{
    // Two processors stand for two instances of the plug-in in one process.
    Processor p, other;
    corvel::Editor editor (p), otherEditor (other);
    auto* fader = findByText<juce::Slider> (otherEditor, "decay");
    auto* page = findByText<juce::Button> (editor, "save")->getParentComponent();
    auto* values = findByText<juce::Button> (editor, "show & edit values");
    auto* snaps = findByText<juce::Button> (editor, "fader snaps to mouse position");
    const juce::File folder (sorrelton::getSettingsFolder ("Corvel"));
    EXPECT_FALSE (page->isVisible());

    click (*findByText<corvel::InvisibleButton> (editor, ""));
    EXPECT_TRUE (page->isVisible());
    EXPECT_TRUE (values->getToggleState());
    EXPECT_FALSE (snaps->getToggleState());
    click (*values);
    click (*snaps);
    click (*findByText<juce::Button> (editor, "X"));
    EXPECT_FALSE (page->isVisible());
    // Closing the page must not write anything.
    EXPECT_FALSE (folder.exists());

    // The changes are still there. They can't be saved while a file has the folder's place.
    click (*findByText<corvel::InvisibleButton> (editor, ""));
    EXPECT_FALSE (values->getToggleState());
    folder.getParentDirectory().createDirectory();
    folder.replaceWithText ("");
    click (*findByText<juce::Button> (editor, "save"));
    EXPECT_TRUE (page->isVisible());
    folder.deleteFile();

    click (*findByText<juce::Button> (editor, "save"));
    EXPECT_FALSE (page->isVisible());
    // The other editor learns of the change from its timer, so messages have to run before it
    // shows.
    EXPECT_TRUE (runMessagesUntil ([&] { return fader->getTextBoxPosition() == juce::Slider::NoTextBox; }));

    // The handle's mark comes to where the mouse is: 1 s is at a sixth of the way.
    const float way = 526.0f - 96.0f * 0.95f, mark = 24.0f;
    const juce::Point<float> oneSecond (131.0f, mark + way * 5.0f / 6.0f);
    fader->mouseDown (makeEvent (*fader, left).withNewPosition (oneSecond));
    fader->mouseUp (makeEvent (*fader, left));
    EXPECT_NEAR (fader->getValue(), 1.0 / 6.0, 0.005);

    // A folder left behind would change the starting point of the next run.
    folder.deleteRecursively();
}
