#include "qelt/core/ReaperHost.h"
#include <pluginterfaces/base/funknown.h>

namespace qelt
{

/** The interface that REAPER adds to VST3. */
struct ReaperHost::Application : Steinberg::FUnknown
{
    virtual void* PLUGIN_API getReaperApi (const char* functionName) = 0;
    virtual void* PLUGIN_API getReaperParent (juce::uint32 parent) = 0;
};

static constexpr Steinberg::TUID applicationIdentifier = INLINE_UID (0x79655e36, 0x77ee4267, 0xa573fef7, 0x4912c27c);

std::unique_ptr<ReaperHost> ReaperHost::connect (Steinberg::FUnknown* vst3Host)
{
    void* application = nullptr;

    if (vst3Host == nullptr || vst3Host->queryInterface (applicationIdentifier, &application) != Steinberg::kResultOk
        || application == nullptr)
        return nullptr;

    std::unique_ptr<ReaperHost> host (new ReaperHost);
    host->application = static_cast<Application*> (application);
    return host->findFunctions() ? std::move (host) : nullptr;
}

std::unique_ptr<ReaperHost> ReaperHost::connect (std::function<juce::VSTCallbackHandler::VstHostCallbackType> vst2Host)
{
    // juce::PluginHostType doesn't know REAPER's program on Linux.
    if (vst2Host == nullptr || ! juce::File::getSpecialLocation (juce::File::hostApplicationPath).getFileName()
                                     .containsIgnoreCase ("reaper"))
        return nullptr;

    std::unique_ptr<ReaperHost> host (new ReaperHost);
    host->callback = std::move (vst2Host);
    return host->findFunctions() ? std::move (host) : nullptr;
}

ReaperHost::~ReaperHost()
{
    if (application != nullptr)
        application->release();
}

void* ReaperHost::find (const char* functionName) const
{
    if (application != nullptr)
        return application->getReaperApi (functionName);

    return reinterpret_cast<void*> (callback (juce::int32 (0xdeadbeef), juce::int32 (0xdeadf00d), 0,
                                              const_cast<char*> (functionName), 0.0f));
}

void* ReaperHost::getParent (Parent parent) const
{
    if (application != nullptr)
        return application->getReaperParent (parent);

    return reinterpret_cast<void*> (callback (juce::int32 (0xdeadbeef), juce::int32 (0xdeadf00e), parent,
                                              nullptr, 0.0f));
}

bool ReaperHost::findFunctions()
{
    const auto take = [this] (auto& function, const char* name)
    {
        function = reinterpret_cast<std::remove_reference_t<decltype (function)>> (find (name));
    };

    take (audioIsRunning, "Audio_IsRunning");
    take (getTakeName, "GetTakeName");
    take (getSetTrackText, "GetSetMediaTrackInfo_String");
    take (onPlay, "OnPlayButton");
    take (onStop, "OnStopButton");
    take (onRecord, "CSurf_OnRecord");
    take (onStopRecording, "CSurf_OnStop");
    take (goToStart, "CSurf_GoStart");
    take (setEditCursor, "SetEditCurPos");

    // Only REAPER has it.
    return find ("GetCursorPosition") != nullptr;
}

//==============================================================================
juce::String ReaperHost::getTakeOrTrackName() const
{
    if (auto* parent = getParent (take); getTakeName != nullptr && parent != nullptr)
        if (const auto name = juce::String::fromUTF8 (getTakeName (parent)); name.isNotEmpty())
            return name;

    char name[2048] = {};
    auto* parent = getParent (track);

    if (getSetTrackText == nullptr || parent == nullptr || ! getSetTrackText (parent, "P_NAME", name, false))
        return {};

    name[sizeof (name) - 1] = 0;
    return juce::String::fromUTF8 (name);
}

void ReaperHost::play (bool start) const
{
    if (onPlay != nullptr && onStop != nullptr)
        (start ? onPlay : onStop)();
}

void ReaperHost::record (bool start) const
{
    if (onRecord != nullptr && onStopRecording != nullptr)
        (start ? onRecord : onStopRecording)();
}

void ReaperHost::rewind() const
{
    if (goToStart != nullptr)
        goToStart();
}

void ReaperHost::setEditCursorPosition (double seconds) const
{
    if (setEditCursor != nullptr)
        setEditCursor (seconds, true, true);
}

} // namespace qelt
