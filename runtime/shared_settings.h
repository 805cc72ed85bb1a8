#pragma once
#include "data/tree/xml_item.h"
#include <functional>

// A file in the user's data folder whose settings, the attributes of its root, belong to several owners. Each reads it
// when he needs it and changes only what is his.
class ZSharedSettings {
public:
    // A new file begins with that attribute, if any.
    constexpr ZSharedSettings(const char* file, const char* root, const char* newKey = nullptr, int32_t newValue = 0)
        : m_file(file)
        , m_root(root)
        , m_newKey(newKey)
        , m_newValue(newValue)
    {
    }

    // The settings; of a damaged file those before the damage, and none without a file or from one that can't be
    // opened.
    ZXmlItem Load() const;
    // For a setting without which files would go elsewhere. Throws when it may have been lost: the file is there, but
    // it can't be opened, or is damaged and doesn't have that attribute.
    ZXmlItem LoadWith(const char* key) const;
    // Calls the function with all settings, and saves them. A damaged file is kept as KeepDamagedFile does it. Throws
    // when that or the saving fails; the file is then as it was.
    void Change(const std::function<void(ZXmlItem& settings)>& change) const;
    ZString GetPath() const;

private:
    const char* m_file;
    const char* m_root;
    const char* m_newKey;
    int32_t m_newValue;
};

// The interface's settings and the folder for samples. Instruments use this much memory without the file, and only 4000
// where it lacks the attribute.
inline constexpr ZSharedSettings GpuSettings("GPU.xml", "GPU", "SampleMaxMemory", 10000);
