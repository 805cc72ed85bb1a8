// What the mended wrapper tells a VST3 host, and takes from it.
#include "testing/Messages.h"
#include "tools/plughost/EditorWindow.h"
#include "tools/plughost/RepeatAs.h"

#include <gtest/gtest.h>
#include <pluginterfaces/vst/ivstaudioprocessor.h>
#include <pluginterfaces/vst/ivsteditcontroller.h>
#include <pluginterfaces/vst/ivstmessage.h>
#include <pluginterfaces/vst/ivstprocesscontext.h>
#include <public.sdk/source/common/memorystream.h>

using namespace Steinberg;

/** A plug-in in the hands of a host that hears all it says. */
class Kelvor : private Vst::IComponentHandler
{
public:
    static constexpr const char* bundle = PLUGINS "/VST3/QELT Kelvor.vst3";

    Kelvor()
    {
        auto* const factory = ((IPluginFactory* (*)()) library.getFunction ("GetPluginFactory"))();
        PClassInfo info;
        TUID controllerClass;
        factory->getClassInfo (0, &info);
        factory->createInstance (info.cid, Vst::IComponent::iid, (void**) &component);
        component->getControllerClassId (controllerClass);
        factory->createInstance (controllerClass, Vst::IEditController::iid, (void**) &controller);
        component->initialize (nullptr);
        controller->initialize (nullptr);
        controller->setComponentHandler (this);

        const FUnknownPtr<Vst::IConnectionPoint> componentEnd (component), controllerEnd (controller);
        componentEnd->connect (controllerEnd);
        controllerEnd->connect (componentEnd);
    }

    ~Kelvor()
    {
        const FUnknownPtr<Vst::IConnectionPoint> componentEnd (component), controllerEnd (controller);
        componentEnd->disconnect (controllerEnd);
        controllerEnd->disconnect (componentEnd);
        controller->terminate();
        component->terminate();
        controller->release();
        component->release();
    }

    void processABlock (bool isPlaying)
    {
        Vst::ProcessContext context {};
        context.state = isPlaying ? Vst::ProcessContext::kPlaying : 0;
        Vst::ProcessData data;
        data.processContext = &context;
        FUnknownPtr<Vst::IAudioProcessor> (component)->process (data);
    }

    Vst::IComponent* component = nullptr;
    Vst::IEditController* controller = nullptr;
    int32 restartFlags = 0;

private:
    tresult PLUGIN_API restartComponent (int32 flags) override
    {
        restartFlags |= flags;
        return kResultOk;
    }

    tresult PLUGIN_API beginEdit (Vst::ParamID) override                    { return kResultOk; }
    tresult PLUGIN_API performEdit (Vst::ParamID, Vst::ParamValue) override { return kResultOk; }
    tresult PLUGIN_API endEdit (Vst::ParamID) override                      { return kResultOk; }
    tresult PLUGIN_API queryInterface (const TUID, void**) override         { return kNoInterface; }
    uint32 PLUGIN_API addRef() override                                     { return 1; }
    uint32 PLUGIN_API release() override                                    { return 1; }

    juce::DynamicLibrary library { juce::String (bundle) + "/Contents/x86_64-linux/QELT Kelvor.so" };
};

class Ardour : public testing::Test
{
protected:
    void SetUp() override
    {
        if (! EditorWindow::isDisplayAvailable())
            GTEST_SKIP() << "There is no display.";
    }
};

// While Ardour loads a preset it holds a lock that restartComponent takes, too.
TEST_F (Ardour, IsNotCalledWhileItLoadsAPreset)
{
    const bool isArdour = repeatAs ("ardour");

    // Once an editor has been open, the plug-in's messages come from this thread.
    HostedPlugin other { juce::File (Kelvor::bundle) };
    const EditorWindow window (other);
    MemoryStream preset;
    other.setParameter ("Quality", "Eco");
    findVst3Component (other.getInstance())->getState (&preset);

    Kelvor kelvor;
    kelvor.component->setState (&preset);
    const auto result = kelvor.controller->setComponentState (&preset);

    if (! isArdour)
    {
        EXPECT_EQ (kelvor.restartFlags, Vst::kParamValuesChanged | Vst::kLatencyChanged);
        return;
    }

    EXPECT_EQ (result, kResultOk) << "Ardour would write its old values back.";
    EXPECT_EQ (kelvor.restartFlags, 0);
    EXPECT_TRUE (runMessagesUntil ([&] { return (kelvor.restartFlags & Vst::kLatencyChanged) != 0; }));
}

// While it plays, new values come with the blocks.
TEST (Vst3Wrapper, TakesValuesFromItsControllerAfterAHalt)
{
    Kelvor kelvor;
    const FUnknownPtr<Vst::IAudioProcessor> processor (kelvor.component);
    Vst::ParameterInfo first {};
    kelvor.controller->getParameterInfo (0, first);

    const auto changesState = [&] (Vst::ParamValue value)
    {
        MemoryStream before, after;
        kelvor.component->getState (&before);
        kelvor.controller->setParamNormalized (first.id, value);
        kelvor.component->getState (&after);
        return std::string_view (before.getData(), (size_t) before.getSize())
               != std::string_view (after.getData(), (size_t) after.getSize());
    };

    kelvor.component->setActive (true);
    kelvor.processABlock (true);
    EXPECT_FALSE (changesState (0.2));
    processor->setProcessing (false);
    EXPECT_TRUE (changesState (0.4));

    kelvor.processABlock (true);
    EXPECT_FALSE (changesState (0.6));
    kelvor.component->setActive (false);
    EXPECT_TRUE (changesState (0.8));
}

// qtractor would save a choice among more than two as 0 or 1.
TEST (Vst3Wrapper, ChoicesHaveNoStepsInQtractor)
{
    const bool isQtractor = repeatAs ("qtractor");
    Kelvor kelvor;
    int32 mostSteps = 0;

    for (int32 i = 0; i < kelvor.controller->getParameterCount(); ++i)
    {
        Vst::ParameterInfo info {};
        kelvor.controller->getParameterInfo (i, info);

        if ((info.flags & Vst::ParameterInfo::kIsProgramChange) == 0)
            mostSteps = std::max (mostSteps, info.stepCount);
    }

    if (isQtractor)
        EXPECT_EQ (mostSteps, 1);
    else
        EXPECT_GT (mostSteps, 1);
}
