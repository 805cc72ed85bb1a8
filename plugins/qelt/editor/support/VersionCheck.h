#pragma once
#include "qelt/core/QeltProduct.h"
#include "qelt/core/SettingsFile.h"
#include "qelt/editor/support/AsyncUrl.h"

namespace qelt
{

/** Numbers between dots, compared one after the other. Only those that the candidate has count: 1.1 equals 1.1.1. */
bool isNewerVersion (const juce::String& candidate, const juce::String& running);

/** Asks the maker's store for the product's newest version, and keeps the answer in the product's settings. */
class VersionCheck : private AsyncUrl::Listener
{
public:
    /** After an update of the plug-in, forgets the stored answer. Requests nothing. */
    VersionCheck (const QeltProduct&, SettingsFile&);

    /** Does nothing while a check is under way. */
    void start();

    /** For an editor that opens: asks only if the last try, of any editor, was more than a day ago, and otherwise looks
        at the stored answer. */
    void startOnceADay();
    void cancel()                               { loader.cancel(); }

    /** Called when a check has ended, with an empty text or the reason why it failed. */
    std::function<void (const juce::String& error)> onFinished;

    /** Looks at the stored answer. Until this has happened, or a reply has come, no update counts as available. */
    void compareWithLatestVersion();

    bool isUpdateAvailable() const              { return updateAvailable; }
    juce::String getLatestVersion() const;

    /** Whether to tell the user of an update now: at most once a day. Stores the time of the notice. */
    bool takeNotice();

    /** For the settings page. */
    juce::String getStatusText (const juce::String& error) const;

private:
    void urlStringReceived (AsyncUrl&, const juce::String& reply) override;
    void urlFailed (AsyncUrl&, int statusCode) override;
    void finish (const juce::String& error);

    /** Since the time stored under the key. */
    double getMillisecondsSince (const char* key) const;

    /** Also if the clock was wrong when the time was stored, and says now that this is still to come. */
    bool isDayAgo (const char* key) const   { return std::abs (getMillisecondsSince (key)) > 86400000; }

    const QeltProduct& product;
    SettingsFile& settings;
    AsyncUrl loader { *this };
    bool updateAvailable = false;
};

} // namespace qelt
