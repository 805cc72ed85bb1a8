// What the mended wrapper tells a VST2 host.
#include <juce_core/juce_core.h>

#include <gtest/gtest.h>

namespace Vst2
{
struct AEffect;
#include <pluginterfaces/vst2.x/aeffectx.h>
}

// Ardour looks up the tempo for a thread that asks for the time, and ends if automation comes from any other.
TEST (Vst2Wrapper, AsksForTheTimeBeforeItTellsOfAChange)
{
    static std::atomic<int> numChanges = 0, numWithoutTempo = 0;
    const auto host = [] (Vst2::AEffect*, int opcode, int, Vst2::VstIntPtr, void*, float) -> Vst2::VstIntPtr
    {
        static thread_local bool knowsTempo = false;
        numChanges += opcode == Vst2::audioMasterAutomate;
        numWithoutTempo += opcode == Vst2::audioMasterAutomate && ! knowsTempo;
        knowsTempo = opcode == Vst2::audioMasterGetTime;
        return opcode == Vst2::audioMasterVersion ? 2400 : 0;
    };

    juce::DynamicLibrary library (PLUGINS "/VST/QELT Kelvor.so");
    const auto create = (Vst2::AEffect* (*) (decltype (+host))) library.getFunction ("VSTPluginMain");
    ASSERT_NE (create, nullptr);
    auto* effect = create (host);
    const auto dispatch = [&] (int opcode, Vst2::VstIntPtr value = 0)
    {
        return effect->dispatcher (effect, opcode, 0, value, nullptr, 0);
    };

    // The thread that serves the editors tells what another program has changed.
    dispatch (Vst2::effOpen);
    effect->setParameter (effect, 0, 1.0f);
    dispatch (Vst2::effSetProgram, 1);

    for (int i = 0; numChanges == 0 && i < 1000; ++i)
        juce::Thread::sleep (10);

    dispatch (Vst2::effClose);
    EXPECT_GT (numChanges, 0);
    EXPECT_EQ (numWithoutTempo, 0);
}
