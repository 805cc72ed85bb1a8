/*
 * Finds out whether a newer version of the product is out and keeps the answer in the settings. A
 * request stores the time of the attempt, a usable reply stores the version and the time of the
 * check, and the stored version is then compared with the running one. The notice and the status
 * text go by the resulting flag and the stored times.
 */
#include "qelt/editor/support/VersionCheck.h"
#include "qelt/core/NumberText.h"
#include "qelt/editor/support/Texts.h"

namespace qelt
{

// Failures to write these settings show no message: the user changed nothing.
static constexpr const char* section = "last_update_check";

static juce::String getTimeText()       { return juce::String (juce::Time::currentTimeMillis()); }

// Goes from left to right and stops at the first difference: 1.10 beats 1.9, as 10 is more than 9.
// A part that isn't a number counts as 0.
bool isNewerVersion (const juce::String& candidate, const juce::String& running)
{
    const auto theirs = juce::StringArray::fromTokens (candidate, ".", "");
    const auto ours = juce::StringArray::fromTokens (running, ".", "");

    for (int i = 0; i < theirs.size(); ++i)
        if (const double a = readNumber (theirs[i]).value_or (0), b = readNumber (ours[i]).value_or (0); a != b)
            return a > b;

    return false;
}

VersionCheck::VersionCheck (const QeltProduct& productToCheck, SettingsFile& settingsToUse)
    : product (productToCheck), settings (settingsToUse)
{
    if (settings.getSetting ("current_version", "version") != juce::String (product.version))
    {
        // A first run gets here too. With the running version as the stored answer, no update
        // shows until a reply brings one.
        settings.setSetting ("current_version", "version", product.version);
        settings.setSetting (section, "version", product.version);
    }
}

void VersionCheck::start()
{
    // Stored before anything is sent, so that a failed attempt also counts and startOnceADay()
    // doesn't repeat it within the day.
    settings.setSetting (section, "last_attempt_time", getTimeText());
    loader.loadText (juce::URL (product.addresses.store + juce::String ("/api/version.php"))
                         .withParameter ("p", product.name));
}

void VersionCheck::startOnceADay()
{
    if (isDayAgo ("last_attempt_time"))
        start();
    else
        compareWithLatestVersion();
}

void VersionCheck::urlStringReceived (AsyncUrl&, const juce::String& reply)
{
    const auto version = reply.trim();

    if (version.startsWith ("Unknown"))
    {
        updateAvailable = false;
        return finish ("the server doesn't know this product.");
    }

    // A network portal answers with its log-in page, and with status 200.
    if (version.length() > 32 || ! version.containsOnly ("0123456789.") || version.containsOnly ("."))
        return urlFailed (loader, loader.getStatusCode());

    // The version goes first: if it can't be stored, the time of the last good check stays as it
    // was.
    for (const auto& [key, value] : { std::pair ("version", version), std::pair ("time", getTimeText()) })
        if (const auto stored = settings.setSetting (section, key, value); stored.failed())
            return finish (stored.getErrorMessage());

    // Reads the version back from the settings, so it must follow the storing. It precedes
    // finish(), whose callback may ask for the result.
    compareWithLatestVersion();
    finish ({});
}

void VersionCheck::urlFailed (AsyncUrl&, int statusCode)
{
    finish ("http error status: " + juce::String (statusCode));
}

void VersionCheck::finish (const juce::String& error)
{
    if (onFinished != nullptr)
        onFinished (error);
}

juce::String VersionCheck::getLatestVersion() const
{
    return settings.getSetting (section, "version").value_or (product.version);
}

void VersionCheck::compareWithLatestVersion()
{
    updateAvailable = isNewerVersion (getLatestVersion(), product.version);
}

// A missing or unreadable time counts as 0, which is 1970, so isDayAgo() holds for a key never
// stored.
double VersionCheck::getMillisecondsSince (const char* key) const
{
    return double (juce::Time::currentTimeMillis())
         - readNumber (settings.getSetting (section, key).value_or ("")).value_or (0);
}

// The time is stored only if both tests before it hold; otherwise each call would put off the next
// notice.
bool VersionCheck::takeNotice()
{
    // Nothing says when the user was told last if that can't be stored.
    return updateAvailable && isDayAgo ("last_popup_time")
        && settings.setSetting (section, "last_popup_time", getTimeText());
}

juce::String VersionCheck::getStatusText (const juce::String& error) const
{
    if (error.isNotEmpty())
        return "Can't check update, " + error + "\n";

    if (settings.getSetting (section, "time").value_or ("").isEmpty())
        return "Haven't searched for updates yet";

    if (updateAvailable)
        return "A product update is available!\nPlease download version " + getLatestVersion();

    return "Product is up to date.\n" + describeLastCheck (getMillisecondsSince ("time"));
}

} // namespace qelt
