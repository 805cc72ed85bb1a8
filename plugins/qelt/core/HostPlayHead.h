#pragma once
#include "qelt/core/ReaperHost.h"

namespace qelt
{

/** The host's play head. In REAPER it also works the transport; elsewhere those calls do nothing. */
class HostPlayHead : public juce::AudioPlayHead
{
public:
    /** It looks at the pointer each time: the host says only later who it is. */
    explicit HostPlayHead (const std::unique_ptr<ReaperHost>& reaperHost) : reaper (reaperHost) {}

    /** May be null. On any thread, the audio thread included. */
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
    void setEditCursorPosition (double seconds)         { if (reaper != nullptr) reaper->setEditCursorPosition (seconds); }

private:
    const std::unique_ptr<ReaperHost>& reaper;
    std::atomic<juce::AudioPlayHead*> source { nullptr };
};

} // namespace qelt
