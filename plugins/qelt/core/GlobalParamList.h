#pragma once
#include "qelt/core/ParamList.h"
#include "qelt/core/SettingsFile.h"

namespace qelt
{

/** The options that all of the maker's plug-ins share, kept in "global.conf". Belongs to the message thread. */
class GlobalParamList : public ParamList
{
public:
    enum Index { sliderMode, mouseSensitivity, useOpenGL, checkForUpdate, showUpdateNotifications,
                 cacheAnalyzedAudioFiles, id, numParameters };

    /** Reads the file, or writes it if there is none. */
    GlobalParamList();

    /** Writes the options after one of them has changed. */
    juce::Result saveAndStamp();

    /** Reloads the options if another instance has saved the file. Checks at most once a second. */
    void reloadIfChanged();

    /** The settings file, which holds further settings in sections. */
    SettingsFile& getFile()         { return *file; }

private:
    void load();

    const std::shared_ptr<SettingsFile> file;
    int seenChangeCount = 0;
    juce::uint32 lastCheck = 0;
};

} // namespace qelt
