// What the mended wrapper tells a VST2 host, and takes from it.
#include "tools/plughost/RepeatAs.h"

#include <X11/Xlib.h>

namespace Vst2
{
struct AEffect;
#include <pluginterfaces/vst2.x/aeffectx.h>
}

namespace
{

using Host = Vst2::VstIntPtr (*) (Vst2::AEffect*, int opcode, int, Vst2::VstIntPtr, void*, float);

/** A plug-in that is open while this object lives. */
struct Plugin
{
    Plugin (const char* name, Host host)
        : library (juce::String (PLUGINS "/VST/") + name + ".so"),
          effect (((Vst2::AEffect* (*) (Host)) library.getFunction ("VSTPluginMain")) (host))
    {
        dispatch (Vst2::effOpen);
    }

    ~Plugin()   { dispatch (Vst2::effClose); }

    Vst2::VstIntPtr dispatch (int opcode, Vst2::VstIntPtr value = 0, float option = 0, void* pointer = nullptr,
                              int index = 0)
    {
        return effect->dispatcher (effect, opcode, index, value, pointer, option);
    }

    juce::DynamicLibrary library;
    Vst2::AEffect* const effect;
};

struct Kelvor : Plugin
{
    explicit Kelvor (Host host) : Plugin ("QELT Kelvor", host) {}
};

/** The plug-in's messages come from a thread of its own. */
template <typename Condition>
bool waitUntil (Condition&& condition)
{
    for (int i = 0; ! condition() && i < 1000; ++i)
        juce::Thread::sleep (10);

    return condition();
}

} // namespace

// Ardour looks up the tempo for a thread that asks for the time, and ends if automation comes from any other.
TEST (Vst2Wrapper, AsksForTheTimeBeforeItTellsOfAChange)
{
    static std::atomic<int> numChanges = 0, numWithoutTempo = 0;

    {
        Kelvor kelvor ([] (Vst2::AEffect*, int opcode, int, Vst2::VstIntPtr, void*, float) -> Vst2::VstIntPtr
        {
            static thread_local bool knowsTempo = false;
            numChanges += opcode == Vst2::audioMasterAutomate;
            numWithoutTempo += opcode == Vst2::audioMasterAutomate && ! knowsTempo;
            knowsTempo = opcode == Vst2::audioMasterGetTime;
            return opcode == Vst2::audioMasterVersion ? 2400 : 0;
        });

        // The thread that serves the editors tells what another program has changed.
        kelvor.effect->setParameter (kelvor.effect, 0, 1.0f);
        kelvor.dispatch (Vst2::effSetProgram, 1);
        EXPECT_TRUE (waitUntil ([&] { return numChanges > 0; }));
    }

    EXPECT_EQ (numWithoutTempo, 0);
}

TEST (Vst2Wrapper, TellsOfTheLatencyAtALateSampleRate)
{
    static std::atomic<int> numTold;
    numTold = 0;
    Kelvor kelvor ([] (Vst2::AEffect*, int opcode, int, Vst2::VstIntPtr, void*, float) -> Vst2::VstIntPtr
    {
        numTold += opcode == Vst2::audioMasterIOChanged;
        return opcode == Vst2::audioMasterVersion ? 2400 : 0;
    });
    const auto getLatencyAt = [&] (float sampleRate)
    {
        kelvor.dispatch (Vst2::effSetSampleRate, 0, sampleRate);
        return kelvor.effect->initialDelay;
    };

    kelvor.dispatch (Vst2::effMainsChanged, 1);
    const auto latency = kelvor.effect->initialDelay;
    EXPECT_TRUE (waitUntil ([&] { return numTold == 1; }));

    EXPECT_NE (getLatencyAt (96000), latency);
    EXPECT_TRUE (waitUntil ([&] { return numTold == 2; }));

    EXPECT_EQ (getLatencyAt (44100), latency);
    EXPECT_TRUE (waitUntil ([&] { return numTold == 3; }));
}

TEST (Vst2Wrapper, TakesBlocksOfAnySizeWithoutAllTheirBuffers)
{
    Kelvor kelvor ([] (Vst2::AEffect*, int opcode, int, Vst2::VstIntPtr, void*, float) -> Vst2::VstIntPtr
    {
        return opcode == Vst2::audioMasterVersion ? 2400 : 0;
    });
    kelvor.dispatch (Vst2::effSetBlockSize, 64);
    kelvor.dispatch (Vst2::effMainsChanged, 1);

    std::vector<float> input (100000), output (input.size());

    for (size_t i = 0; i < input.size(); ++i)
        input[i] = std::sin ((float) i * 0.1f);

    // No right channel, and no side chain.
    float* inputs[] = { input.data(), nullptr, nullptr, nullptr };
    float* outputs[] = { output.data(), nullptr };

    for (const int size : { 64, 10000, 100000 })
        kelvor.effect->processReplacing (kelvor.effect, inputs, outputs, size);

    EXPECT_GT (*std::max_element (output.end() - 1000, output.end()), 0.1f);
}

// In place of GTK's, which Audacity brings along.
extern "C" [[gnu::visibility ("default")]] void* gdk_get_default_root_window();
extern "C" [[gnu::visibility ("default")]] int gdk_window_get_scale_factor (void*);
void* gdk_get_default_root_window()         { return nullptr; }
int gdk_window_get_scale_factor (void*)     { return 2; }

TEST (Vst2Wrapper, EditorIsAsLargeAsAudacitysWindow)
{
    auto* const display = XOpenDisplay (nullptr);

    if (display == nullptr)
        GTEST_SKIP() << "There is no display.";

    const int scale = repeatAs ("audacity") ? 2 : 1;
    static int toldWidth = 0;
    Kelvor kelvor ([] (Vst2::AEffect*, int opcode, int index, Vst2::VstIntPtr, void*, float) -> Vst2::VstIntPtr
    {
        if (opcode == Vst2::audioMasterSizeWindow)
            toldWidth = index;

        return opcode == Vst2::audioMasterVersion ? 2400 : 1;
    });

    Vst2::ERect* size = nullptr;
    kelvor.dispatch (Vst2::effEditGetRect, 0, 0, &size);
    const int width = size->right;
    const auto window = XCreateSimpleWindow (display, DefaultRootWindow (display), 0, 0, 100, 100, 0, 0, 0);
    XSync (display, False);
    kelvor.dispatch (Vst2::effEditOpen, 0, 0, reinterpret_cast<void*> (window));

    Window root, parent, *editors = nullptr;
    unsigned int numEditors = 0;
    XWindowAttributes attributes {};
    XQueryTree (display, window, &root, &parent, &editors, &numEditors);
    ASSERT_EQ (numEditors, 1u);
    XGetWindowAttributes (display, editors[0], &attributes);
    XFree (editors);
    EXPECT_EQ (attributes.width, width * scale);

    // A larger size, as from the editor's settings.
    const auto code = [] (const char* text) { return (int) juce::ByteOrder::bigEndianInt (text); };
    kelvor.dispatch (Vst2::effVendorSpecific, code ("AeCs"), 2.0f * (float) scale, nullptr, code ("PreS"));
    EXPECT_EQ (toldWidth, 2 * width);

    kelvor.dispatch (Vst2::effEditClose);
    XCloseDisplay (display);
}

TEST (Vst2Wrapper, LastStateUndoesNothingWhenAudacityStartsToPlay)
{
    const bool isAudacity = repeatAs ("audacity");
    Kelvor kelvor ([] (Vst2::AEffect*, int opcode, int, Vst2::VstIntPtr, void*, float) -> Vst2::VstIntPtr
    {
        return opcode == Vst2::audioMasterVersion ? 2400 : 0;
    });
    const auto getValue = [&] { return kelvor.effect->getParameter (kelvor.effect, 0); };
    const auto idle = [&] { kelvor.dispatch (Vst2::effEditIdle); };

    const char* data = nullptr;
    const auto size = kelvor.dispatch (Vst2::effGetChunk, 0, 0, &data);
    std::string state (data, (size_t) size);
    const auto saved = getValue();
    kelvor.effect->setParameter (kelvor.effect, 0, 1.0f);
    const auto changed = getValue();
    ASSERT_NE (changed, saved);

    kelvor.dispatch (Vst2::effSetChunk, size, 0, state.data());
    kelvor.dispatch (Vst2::effSetSampleRate, 0, 44100);
    idle();
    idle();
    EXPECT_EQ (getValue(), isAudacity ? changed : saved);

    // The user chooses the same preset of Audacity's again. The values that follow the state may be newer.
    kelvor.dispatch (Vst2::effSetProgram, 1);
    kelvor.dispatch (Vst2::effSetChunk, size, 0, state.data());
    kelvor.effect->setParameter (kelvor.effect, 0, 1.0f);
    idle();
    EXPECT_EQ (kelvor.dispatch (Vst2::effGetProgram), isAudacity ? 1 : 0) << "another thread may still set values";
    idle();
    EXPECT_EQ (kelvor.dispatch (Vst2::effGetProgram), 0);
    EXPECT_EQ (getValue(), changed);
}

// Audacity asks about the first parameter before it gives back the value of any.
TEST (Vst2Wrapper, AudacityGivesBackWhatCannotBeAutomated)
{
    const bool isAudacity = repeatAs ("audacity");
    Plugin lumen ("QELT Lumen", [] (Vst2::AEffect*, int opcode, int, Vst2::VstIntPtr, void*, float) -> Vst2::VstIntPtr
    {
        return opcode == Vst2::audioMasterVersion ? 2400 : 0;
    });
    EXPECT_EQ (lumen.dispatch (Vst2::effCanBeAutomated), isAudacity);
}

// Audacity hands back the last two values that it was told, the older one last.
TEST (Vst2Wrapper, TellsAudacityEachValueTwice)
{
    const int numExpected = repeatAs ("audacity") ? 2 : 1;
    static std::atomic<int> numTold;
    numTold = 0;

    {
        Kelvor kelvor ([] (Vst2::AEffect*, int opcode, int index, Vst2::VstIntPtr, void*, float) -> Vst2::VstIntPtr
        {
            numTold += opcode == Vst2::audioMasterAutomate && index == 0;
            return opcode == Vst2::audioMasterVersion ? 2400 : 0;
        });

        kelvor.effect->setParameter (kelvor.effect, 0, 1.0f);
        kelvor.dispatch (Vst2::effSetProgram, 1);
        EXPECT_TRUE (waitUntil ([&] { return numTold == numExpected; }));
    }

    EXPECT_EQ (numTold, numExpected);
}

TEST (Vst2Wrapper, InstanceIsNamedAfterItsTrackInReaper)
{
    const bool isReaper = repeatAs ("reaper");
    Kelvor kelvor ([] (Vst2::AEffect*, int opcode, int, Vst2::VstIntPtr, void* pointer, float) -> Vst2::VstIntPtr
    {
        if (opcode != (int) 0xdeadbeef)
            return opcode == Vst2::audioMasterVersion ? 2400 : 0;

        // The plug-in asks for functions by their names, and without one for its track.
        const std::string name (pointer != nullptr ? (const char*) pointer : "");

        if (name == "GetSetMediaTrackInfo_String")
            return (Vst2::VstIntPtr) +[] (void*, const char*, char* text, bool)
            {
                std::strcpy (text, "Vocals");
                return true;
            };

        return name.empty() || name == "GetCursorPosition";
    });

    const char* data = nullptr;
    const auto size = kelvor.dispatch (Vst2::effGetChunk, 0, 0, &data);
    const std::string state (data, (size_t) size);
    EXPECT_EQ (state.find ("QELT Kelvor &quot;Vocals&quot; (1)") != std::string::npos, isReaper) << state;
}
