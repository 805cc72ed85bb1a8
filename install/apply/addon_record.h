#pragma once
#include "data/tree/xml_item.h"
#include "install/apply/recorded_folder.h"
#include <functional>
#include <vector>

// What goes to a folder of its own.
enum class ZAddonPart { Samples, Drums, Devices };

// Whether the path has the extension of an addon.
bool IsAddonFile(const ZString& path);
// The addon's file has drums. Any other has samples or devices.
bool IsDrumPack(const ZString& path);

struct ZAddonTarget {
    // The user's folder for samples. When it is empty the user is asked for one, which is passed to saveSampleRoot.
    ZString sampleRoot;
    std::function<void(const ZString& folder)> saveSampleRoot;

    // The folder that is chosen now, for samples or drums. There is none after the user has cleared its field in
    // "Settings"; GetFolder then throws what he has to do.
    ZRecordedFolder GetFolder(ZAddonPart part) const;
    bool HasFolder(ZAddonPart part) const { return !GetPath(part).IsEmpty(); }

private:
    ZString GetPath(ZAddonPart part) const;
};

// Where an addon has been installed, and in which version: "InstalledProducts/FILE.xml" in the user's data folder,
// where FILE is the name of the addon's first file. The folders themselves have the lists of the addon's files
// (ZAddonList). Only GetFolders looks at their drives.
class ZAddonRecord {
public:
    // Empty when there is none. A damaged one has what can be read, and no version.
    explicit ZAddonRecord(const ZString& file);
    void Save() const;
    void Delete() const;

    bool Exists() const;
    const ZString& GetFile() const { return m_file; }
    ZString GetName() const { return m_tree.GetAttributeText("name"); }
    void SetName(const ZString& name) { m_tree.SetAttribute("name", name); }
    // What has been installed on this computer, wherever; 0 when that isn't complete.
    int32_t GetVersion() const { return m_tree.GetAttributeInt("version"); }
    void SetVersion(int32_t version) { m_tree.SetAttribute("version", version); }

    bool Has(ZAddonPart part) const;
    // In the order in which they were used.
    std::vector<ZRecordedFolder> GetFolders(ZAddonPart part) const;
    // False when it was the last one already.
    bool AddFolder(ZAddonPart part, const ZRecordedFolder& folder);

private:
    ZString m_file;
    ZString m_path;
    ZXmlItem m_tree;
};

std::vector<ZAddonRecord> FindAddonRecords();

// The version that can be used: the lowest of the record's and of those that the addon's lists have in the folders that
// are chosen now, unless these are out of reach.
int32_t FindInstalledVersion(const ZAddonRecord& record, const ZAddonTarget& target);
// Puts on record what the folders that are chosen now have, also from another computer: once others are chosen, nobody
// would find it.
void RecordChosenFolders(const ZAddonTarget& target);
