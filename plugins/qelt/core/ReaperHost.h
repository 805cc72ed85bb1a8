#pragma once
#include <juce_audio_processors/juce_audio_processors.h>

namespace qelt
{

/** What REAPER offers beyond the plug-in formats: its transport, and the names of the track or take. */
class ReaperHost
{
public:
    /** Returns null if the host isn't REAPER. */
    static std::unique_ptr<ReaperHost> connect (Steinberg::FUnknown* vst3Host);
    static std::unique_ptr<ReaperHost> connect (std::function<juce::VSTCallbackHandler::VstHostCallbackType> vst2Host);

    ~ReaperHost();

    bool isAudioRunning() const         { return audioIsRunning != nullptr && audioIsRunning() != 0; }

    /** The name of the take that holds the plug-in, or else of its track. */
    juce::String getTakeOrTrackName() const;

    void play (bool start) const;
    void record (bool start) const;
    void rewind() const;
    void setEditCursorPosition (double seconds) const;

private:
    struct Application;
    enum Parent { track = 1, take = 2 };

    ReaperHost() = default;
    void* find (const char* functionName) const;
    void* getParent (Parent) const;
    bool findFunctions();

    // Exactly one of these two interfaces is set, depending on the plug-in format.
    Application* application = nullptr;
    std::function<juce::VSTCallbackHandler::VstHostCallbackType> callback;

    int (*audioIsRunning)() = nullptr;
    const char* (*getTakeName) (void* take) = nullptr;
    bool (*getSetTrackText) (void* track, const char* name, char* text, bool set) = nullptr;
    void (*onPlay)() = nullptr;
    void (*onStop)() = nullptr;
    void (*onRecord)() = nullptr;
    void (*onStopRecording)() = nullptr;
    void (*goToStart)() = nullptr;
    void (*setEditCursor) (double seconds, bool moveView, bool seekPlay) = nullptr;
};

} // namespace qelt
