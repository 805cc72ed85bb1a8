#pragma once
#include "data/tree/xml_item.h"
#include "platform/shared_file.h"
#include <mutex>

// Whoever changes a preset file holds its lock from before reading it until the new file is in place, and never while
// the user is asked something. It keeps out other threads and other programs. A thread holds one lock at a time.
class ZPresetFileLock {
public:
    explicit ZPresetFileLock(const ZString& path);

private:
    std::lock_guard<std::mutex> m_threads;
    platform::FolderLock m_programs;
};

// Read strictly: damage throws, with the path in the message. No bytes at all are a database without presets.
ZXmlItem LoadPresetFile(const ZString& path);
ZXmlItem LoadPresetFile(ZStream& content, const ZString& path);

// What stands before the damage, in text XML or in the form in which databases are stored.
ZXmlItem RescuePresets(ZStream& content);
