#include "install/apply/addon_record.h"
#include "data/file/file.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "install/apply/addon_list.h"
#include "install/apply/file_status.h"
#include "install/apply/shared_folders.h"
#include "runtime/folders.h"
#include <algorithm>

static constexpr const char* PartNames[] = {"Samples", "Thrumwell", "Devices"};
static constexpr ZAddonPart Sounds[] = {ZAddonPart::Samples, ZAddonPart::Drums};

static ZString GetRecordFolder()
{
    return GetDataPath_User("InstalledProducts");
}

bool IsAddonFile(const ZString& path)
{
    return IsDrumPack(path) || HasExtension(path, u"zproduct");
}

bool IsDrumPack(const ZString& path)
{
    return HasExtension(path, u"thrumwellpack");
}

ZString ZAddonTarget::GetPath(ZAddonPart part) const
{
    return part == ZAddonPart::Samples ? sampleRoot : GetThrumwellFactoryPath();
}

ZRecordedFolder ZAddonTarget::GetFolder(ZAddonPart part) const
{
    if (!HasFolder(part))
        throw ZException("No folder is chosen for such addons. Choose one in \"Settings\".", ZErrorCode::Refused);
    return FindSharedFolder(GetPath(part));
}

ZAddonRecord::ZAddonRecord(const ZString& file)
    : m_file(file)
    , m_path(JoinUntrustedPath(GetRecordFolder(), file + ".xml"))
{
    if (Exists()) {
        try {
            m_tree = LoadCheckedFromFile(m_path);
        } catch (const ZException&) {
            Attempt("Read damaged record", [&] { m_tree.LoadFromFile(m_path); });
            SetVersion(0);
        }
    }
    m_tree.SetName("Installation");
    if (GetName().IsEmpty())
        SetName(GetFileTitle(file));
}

void ZAddonRecord::Save() const
{
    SaveXmlToFile(m_tree, m_path);
}

void ZAddonRecord::Delete() const
{
    if (Exists())
        ZFile::Delete(m_path);
}

bool ZAddonRecord::Exists() const
{
    return !IsGone(m_path);
}

bool ZAddonRecord::Has(ZAddonPart part) const
{
    return m_tree.FindSubItem(PartNames[int(part)]);
}

std::vector<ZRecordedFolder> ZAddonRecord::GetFolders(ZAddonPart part) const
{
    std::vector<ZRecordedFolder> folders;
    for (const ZXmlItem& item : m_tree.SubItems(PartNames[int(part)]))
        Attempt("Read folder", [&] { folders.emplace_back(item, "folder"); });
    return folders;
}

bool ZAddonRecord::AddFolder(ZAddonPart part, const ZRecordedFolder& folder)
{
    ZXmlItem added(PartNames[int(part)]);
    folder.Store(added, "folder");
    const auto isSame = [&](const ZXmlItem& item, const char* attribute) {
        return item.GetAttributeText(attribute) == added.GetAttributeText(attribute);
    };
    ZXmlItem* former = nullptr;
    bool isLast = false;
    for (ZXmlItem& item : m_tree.SubItems(added.GetName())) {
        isLast = isSame(item, "folder") && isSame(item, "mount");
        if (isSame(item, "folder"))
            former = &item;
    }
    if (isLast)
        return false;
    if (former)
        former->Remove();
    m_tree.AddSubItem(added);
    return true;
}

std::vector<ZAddonRecord> FindAddonRecords()
{
    std::vector<ZAddonRecord> records;
    const ZString folder = GetRecordFolder();
    for (const ZString& name : ZFile::GetFileList(folder, folder, {}))
        records.emplace_back(GetFileTitle(name));
    return records;
}

int32_t FindInstalledVersion(const ZAddonRecord& record, const ZAddonTarget& target)
{
    int32_t version = record.GetVersion();
    for (const ZAddonPart part : Sounds) {
        if (!version || !record.Has(part) || !target.HasFolder(part))
            continue;
        const ZRecordedFolder folder = target.GetFolder(part);
        if (folder.GetProblem().IsEmpty())
            version = std::min(version, ZAddonList(folder.GetPath(), record.GetFile()).GetInstalledVersion());
    }
    return version;
}

void RecordChosenFolders(const ZAddonTarget& target)
{
    for (const ZAddonPart part : Sounds) {
        if (!target.HasFolder(part))
            continue;
        const ZRecordedFolder folder = target.GetFolder(part);
        for (const ZString& file : FindAddonLists(folder.GetPath())) {
            ZAddonRecord record(file);
            // While one folder is chosen for both, it has the lists of both.
            const bool isOfPart = record.Has(part) || IsDrumPack(file) == (part == ZAddonPart::Drums);
            if (!isOfPart || !record.AddFolder(part, folder))
                continue;
            const ZAddonList list(folder.GetPath(), file);
            // What another user has put there is his to remove.
            if (!record.Exists() && IsOthers(list.GetPath()))
                continue;
            record.SetName(list.name);
            Attempt("Save installation log", [&] { record.Save(); });
        }
    }
}
