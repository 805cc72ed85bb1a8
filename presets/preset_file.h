#pragma once
#include "data/tree/xml_item.h"
#include "platform/shared_file.h"
#include <mutex>

class ZMemoryStream;

// Whoever changes a preset file holds this lock from before reading it until the new file is in place, and never while
// the user is asked something. It keeps out other threads and other programs. A thread holds one lock at a time.
class ZPresetFileLock {
public:
    ZPresetFileLock();

private:
    std::lock_guard<std::mutex> m_threads;
    platform::UserLock m_programs;
};

// Read strictly: damage throws, with the path in the message. No bytes at all are a database without presets.
ZXmlItem LoadPresetFile(const ZString& path);
ZXmlItem LoadPresetFile(ZStream& content, const ZString& path);

struct ZRescuedPresets {
    ZXmlItem root;
    // The message about a damaged file or one of another kind; empty for a sound file.
    ZString damage;
};
// All presets, or those that stand before the damage. The path is for the message.
ZRescuedPresets RescuePresetFile(ZMemoryStream& content, const ZString& path);

// Throws when the tree has neither presets nor folders.
void RequirePresets(const ZXmlItem& root, const ZString& path);

// What a merge into the path begins with: that file, or until it exists the product's older "PRODUCTpresets.xml" beside
// it, whose presets the new file would hide. Empty when there is neither.
ZString FindFileToMergeWith(const ZString& path);
