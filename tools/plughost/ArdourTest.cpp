// What the mended VST3 wrapper does in Ardour alone.
#include "testing/Messages.h"
#include "tools/plughost/EditorWindow.h"

#include <gtest/gtest.h>
#include <pluginterfaces/vst/ivstcomponent.h>
#include <pluginterfaces/vst/ivsteditcontroller.h>
#include <pluginterfaces/vst/ivstmessage.h>
#include <public.sdk/source/common/memorystream.h>

/** JUCE knows Ardour by its program's name, so the test that asks is run once more by a copy of this program. */
static bool isArdour()
{
    // True in the copy that is started below, so the copy runs the test's body and starts no
    // further one.
    if (juce::PluginHostType().isArdour())
        return true;

    const auto ardour = juce::File ("~/ardour");
    EXPECT_TRUE (juce::File::getSpecialLocation (juce::File::hostApplicationPath).copyFileTo (ardour));
    EXPECT_TRUE (ardour.setExecutePermission (true));
    // The filter narrows the copy to the test that is asking, here to
    // Ardour.IsNotCalledWhileItLoadsAPreset.
    const auto* test = testing::UnitTest::GetInstance()->current_test_info();
    juce::ChildProcess process;
    EXPECT_TRUE (process.start (juce::StringArray {
        ardour.getFullPathName(), juce::String ("--gtest_filter=") + test->test_suite_name() + "." + test->name() }));
    // The output is read to its end before the wait: a child that fills the pipe would otherwise
    // block, and the wait has no time limit.
    const auto output = process.readAllProcessOutput();
    process.waitForProcessToFinish (-1);
    EXPECT_EQ (process.getExitCode(), 0u) << output;
    // The caller returns at once. A failure in the copy shows up here as an exit code other than
    // 0, with the copy's output as the message.
    return false;
}

// While Ardour loads a preset it holds a lock that restartComponent takes, too.
TEST (Ardour, IsNotCalledWhileItLoadsAPreset)
{
    using namespace Steinberg;

    if (! EditorWindow::isDisplayAvailable())
        GTEST_SKIP() << "There is no display.";

    if (! isArdour())
        return;

    // Once an editor has been open, the plug-in's messages come from this thread.
    const juce::String bundle = PLUGINS "/VST3/QELT Kelvor.vst3";
    HostedPlugin plugin { juce::File (bundle) };
    const EditorWindow window (plugin);

    // A second component and controller are made straight from the plug-in's factory, so that the
    // test itself plays the host to them. The hosted plug-in above opens the editor and supplies
    // the state.
    juce::DynamicLibrary library (bundle + "/Contents/x86_64-linux/QELT Kelvor.so");
    auto* const factory = ((IPluginFactory* (*)()) library.getFunction ("GetPluginFactory"))();
    PClassInfo info;
    TUID controllerClass;
    Vst::IComponent* component = nullptr;
    Vst::IEditController* controller = nullptr;
    factory->getClassInfo (0, &info);
    factory->createInstance (info.cid, Vst::IComponent::iid, (void**) &component);
    component->getControllerClassId (controllerClass);
    factory->createInstance (controllerClass, Vst::IEditController::iid, (void**) &controller);

    struct Handler : Vst::IComponentHandler
    {
        tresult PLUGIN_API beginEdit (Vst::ParamID) override                    { return kResultOk; }
        tresult PLUGIN_API performEdit (Vst::ParamID, Vst::ParamValue) override { return kResultOk; }
        tresult PLUGIN_API endEdit (Vst::ParamID) override                      { return kResultOk; }
        // Flags are gathered, not replaced, so a later call can't hide an earlier one.
        tresult PLUGIN_API restartComponent (int32 newFlags) override           { flags |= newFlags; return kResultOk; }
        tresult PLUGIN_API queryInterface (const TUID, void**) override         { return kNoInterface; }
        // The handler lives on the stack, so counting references must never lead to its deletion.
        uint32 PLUGIN_API addRef() override                                     { return 1; }
        uint32 PLUGIN_API release() override                                    { return 1; }

        int32 flags = 0;
    } handler;

    component->initialize (nullptr);
    controller->initialize (nullptr);
    controller->setComponentHandler (&handler);
    // Each end learns of its peer separately, so connecting takes two calls, as does disconnecting
    // below.
    const FUnknownPtr<Vst::IConnectionPoint> componentEnd (component), controllerEnd (controller);
    componentEnd->connect (controllerEnd);
    controllerEnd->connect (componentEnd);

    MemoryStream preset;
    plugin.setParameter ("Quality", "Eco");
    findVst3Component (plugin.getInstance())->getState (&preset);
    component->setState (&preset);
    EXPECT_EQ (controller->setComponentState (&preset), kResultOk) << "Ardour would write its old values back.";
    // Ardour would have held its lock during the calls above, so no flag may have arrived yet.
    EXPECT_EQ (handler.flags, 0);
    // The notice must still come, but from the message loop. Thus the test fails both for a call
    // that is too early and for one that is dropped.
    EXPECT_TRUE (runMessagesUntil ([&] { return (handler.flags & Vst::kLatencyChanged) != 0; }));

    componentEnd->disconnect (controllerEnd);
    controllerEnd->disconnect (componentEnd);
    controller->terminate();
    component->terminate();
    // These are plain pointers, so they are released by hand, and before the library goes out of
    // scope with the code behind them.
    controller->release();
    component->release();
}
