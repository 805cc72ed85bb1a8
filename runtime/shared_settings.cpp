/*
 * Reads and writes a small settings file in the user's data folder. Nothing is held between calls:
 * each one reads the file afresh, and Change writes the whole tree back after its caller has
 * altered it.
 */
#include "runtime/shared_settings.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/kept_copy.h"
#include "data/file/system_path.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "runtime/folders.h"

ZString ZSharedSettings::GetPath() const
{
    return GetDataPath_File_User(m_file);
}

ZXmlItem ZSharedSettings::Load() const
{
    ZXmlItem settings;
    Attempt(m_file, [&] { settings.LoadFromFile(GetPath()); });
    return settings;
}

ZXmlItem ZSharedSettings::LoadWith(const char* key) const
{
    ZXmlItem settings = Load();
    const ZString path = GetPath();
    // An attribute that was read is enough, even from a damaged file, and without a file nothing
    // can have been lost. Only otherwise is the file read again, strictly.
    if (settings.HasAttribute(key) || IsGone(path))
        return settings;
    ZFileStream file(path);
    try {
        settings.LoadChecked(file);
    } catch (const ZException& exception) {
        throw ZException(
            ZFormat("The settings in \"{0}\" are damaged, and with them the folder that was chosen. Choose it "
                    "again in \"Settings\".\n{1}",
                path, exception.GetMessage()));
    }
    return settings;
}

void ZSharedSettings::Change(const std::function<void(ZXmlItem& settings)>& change) const
{
    const ZString path = GetPath();
    ZXmlItem settings = Load();
    if (!IsGone(path)) {
        // One that can't be opened isn't damaged.
        ZFileStream(path).Close();
        // This load only finds out whether the file is damaged. What gets saved comes from Load
        // above, so attributes before the damage survive.
        if (!Attempt(m_file, [&] { LoadCheckedFromFile(path); }))
            KeepDamagedFile(path);
    } else if (m_newKey) {
        // Set before `change` runs, so the caller can still replace it.
        settings.SetAttribute(m_newKey, m_newValue);
    }
    settings.SetName(m_root);
    change(settings);
    SaveXmlToFile(settings, path);
}
