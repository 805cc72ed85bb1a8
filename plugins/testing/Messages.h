#pragma once

#include <juce_events/juce_events.h>

/** Runs JUCE's messages and timers until the condition holds, however busy the machine is. False if it never does. */
template <typename Condition>
bool runMessagesUntil (Condition&& condition)
{
    const auto giveUp = juce::Time::getMillisecondCounterHiRes() + 60000.0;

    while (! condition())
    {
        if (juce::Time::getMillisecondCounterHiRes() > giveUp)
            return false;

        juce::MessageManager::getInstance()->runDispatchLoopUntil (1);
    }

    return true;
}

/** Delivers every message that has been posted so far. */
inline void runPendingMessages()
{
    const auto done = std::make_shared<bool>();
    juce::MessageManager::callAsync ([done] { *done = true; });
    runMessagesUntil ([&] { return *done; });
}
