/*
 * Provides a complete small plug-in, with a processor, its parameters and an editor with one knob,
 * so that shared editor code can run without a real product. The processor builds its parameters
 * before its base class and hands out editors through makeEditor. The editor binds its knob to the
 * gain parameter, counts its layouts and lets the caller drive its timer by hand.
 */
#pragma once
#include "qelt/core/ParameterKinds.h"
#include "qelt/editor/base/VeldenhausEditor.h"

/** The smallest product, for the tests, the gallery and the benchmark of what the editors share. */
namespace qelt::testEditor
{

// The top-level name "invalid" is reserved and never resolves, so a link opened by a test reaches
// no real site.
inline const QeltProduct product { "QELT Test", "1.2.3", 1, nullptr, { .productPage = "https://test.invalid",
                                                                       .manual = "https://test.invalid/manual",
                                                                       .editionPage = "https://test.invalid/free" } };

enum ParameterIndex { gain, mode, numParameters };
constexpr int firstUserSlot = 2;

class Editor : public VeldenhausEditor
{
public:
    explicit Editor (QeltProcessor& owner) : VeldenhausEditor (owner, 669, 367)
    {
        knob.setSliderStyle (juce::Slider::RotaryVerticalDrag);
        knob.setTextBoxStyle (juce::Slider::TextBoxBelow, false, 64, 22);
        knob.setLookAndFeel (&toolbarLookAndFeel);
        knob.showRulerIfRotary();
        registerSlider (knob, gain);
        addAndMakeVisible (knob);
        // The base constructor could not reach the resized of this class, and the knob did not
        // exist then.
        reapplyUiScale();
    }

    // Closes here, while the knob still exists; in the base destructor it would be gone.
    ~Editor() override                          { close(); }

    void resized() override
    {
        VeldenhausEditor::resized();
        knob.setBounds (scaled (280), scaled (150), scaled (108), scaled (130));
        ++numLayouts;
    }

    // Runs the callback at once on the calling thread, exactly count times: 3 passes as 2, 1 and
    // 0. A count of 0 or less does nothing.
    void tick (int count = 1)
    {
        while (--count >= 0)
            timerThreadCallback();
    }

    using VeldenhausEditor::overlayLookAndFeel;

    BetterSlider knob;
    int numLayouts = 0;
};

class Processor : public QeltProcessor
{
public:
    explicit Processor (const QeltProduct& which = testEditor::product)
        : QeltProcessor (which, makeParams(), BusesProperties().withOutput ("Output", juce::AudioChannelSet::stereo()))
    {
        makeEditor = [this] { return new Editor (*this); };
        // Comes last, when makeEditor is set; the destructor undoes it before any part of the
        // object is gone.
        registerInstance();
    }

    ~Processor() override                       { unregisterInstance(); }

private:
    // Static, because it runs for the base constructor's arguments, before this object has any
    // members.
    static std::unique_ptr<ParamManager> makeParams()
    {
        auto params = std::make_unique<ParamManager> (numParameters, firstUserSlot, 2);
        params->setParameter (gain, std::make_unique<Parameter> ("gain", "Gain", "dB", 0.0, 10.0, 5.0, 1));
        params->setParameter (mode, std::make_unique<DiscreteParameter> ("mode", "Mode", "", 0, 2, 0, "a|b|c"));
        params->prepareSnapPoints();
        params->initialisePresetSlots();
        params->loadFactoryPresets (*juce::parseXML ("<presets><preset _No_='2' _Name_='Factory Preset'/></presets>"));
        return params;
    }

    // The sound passes through unchanged.
    void processDoubleBlock (juce::AudioBuffer<double>&, bool) override     { dispatchParameterChanges(); }
    void parameterChanged (int) override {}
    void prepareEngine() override {}
};

/** The newest visible window of this type, or null. Menus are plain components named "menu". */
template <typename Window>
Window* findWindow (const juce::String& name = {})
{
    auto& desktop = juce::Desktop::getInstance();

    // Searches from the end of the desktop's list and stops at the first match. An empty name
    // accepts any window of the type.
    for (int i = desktop.getNumComponents(); --i >= 0;)
        if (auto* window = dynamic_cast<Window*> (desktop.getComponent (i)))
            if (window->isVisible() && (name.isEmpty() || window->getName() == name))
                return window;

    return nullptr;
}

} // namespace qelt::testEditor
