#pragma once
#include "qelt/core/ReaperHost.h"

namespace qelt
{

/** Wraps the host's play head. The transport commands work in REAPER and do nothing in other hosts. */
class HostPlayHead : public juce::AudioPlayHead
{
public:
    /** Keeps a reference to the pointer, because the host identifies itself only after construction. */
    explicit HostPlayHead (const std::unique_ptr<ReaperHost>& reaperHost) : reaper (reaperHost) {}

    /** Sets the host's play head, which may be null. Called on any thread, the audio thread included. */
    void setSource (juce::AudioPlayHead* newSource)     { source = newSource; }

    juce::Optional<PositionInfo> getPosition() const override
    {
        const auto* playHead = source.load();
        return playHead != nullptr ? playHead->getPosition() : juce::nullopt;
    }

    bool canControlTransport() override                 { return reaper != nullptr; }
    void transportPlay (bool start) override            { if (reaper != nullptr) reaper->play (start); }
    void transportRecord (bool start) override          { if (reaper != nullptr) reaper->record (start); }
    void transportRewind() override                     { if (reaper != nullptr) reaper->rewind(); }
    void setEditCursorPosition (double seconds)    { if (reaper != nullptr) reaper->setEditCursorPosition (seconds); }

private:
    const std::unique_ptr<ReaperHost>& reaper;
    std::atomic<juce::AudioPlayHead*> source { nullptr };
};

} // namespace qelt
