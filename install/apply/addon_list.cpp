#include "install/apply/addon_list.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/foreign_file.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "install/apply/addon_record.h"
#include "install/apply/file_status.h"
#include <algorithm>

static constexpr const char* RootName = "Addon";

static ZString GetListFolder(const ZString& folder)
{
    return ZFile::CombinePath(folder, "InstalledAddons");
}

// That of the addon with that first file.
static ZString GetListPath(const ZString& folder, const ZString& file)
{
    return JoinUntrustedPath(GetListFolder(folder), file + ".xml");
}

ZString GetAddonPath(const ZXmlItem& item)
{
    return JoinUntrustedPath("/", item.GetAttributeText("path")).Mid(1);
}

bool IsAmongAddonLists(const ZString& path)
{
    // On some disks, names that differ only in case are one folder.
    const ZString lists = GetListFolder({}) + u'/';
    return EqualNoCaseFolded((path + u'/').Left(lists.Length()), lists);
}

bool HasAddonList(const ZString& folder, const ZString& file)
{
    return !IsGone(GetListPath(folder, file));
}

ZStringArray FindAddonLists(const ZString& folder)
{
    ZStringArray files;
    const ZString lists = GetListFolder(folder);
    for (const ZString& name : ZFile::GetFileList(lists, lists, {}))
        if (HasExtension(name, u"xml") && IsAddonFile(GetFileTitle(name))
            && Attempt("Read name", [&] { JoinUntrustedPath(lists, name); }))
            files.push_back(GetFileTitle(name));
    return files;
}

static bool LeadsOutOf(const ZString& folder, ZString path)
{
    if (!IsLink(path)) {
        // All links on the way are the user's own, and are followed.
        if (!platform::IsOpenToOthers(ToSystemPath(folder)))
            return false;
        path = GetDirectory(path);
    }
    while (IsGone(path) && path.Length() > folder.Length())
        path = GetDirectory(path);
    const ZString root = ResolveLinks(folder);
    const ZString place = ResolveLinks(path);
    return place != root && !place.StartsWith(root == "/" ? root : root + u'/');
}

// Tells of a link that would be followed, but leads nowhere.
static ZString DescribeDeadLink(const ZString& folder, const ZString& path)
{
    const ZString link = FindDeadLink(GetDirectory(ZFile::CombinePath(folder, path)));
    if (link.IsEmpty() || platform::IsOpenToOthers(ToSystemPath(folder)))
        return {};
    return ZFormat("A link leads nowhere. Mount its drive, or delete it if that is lost for good: \"{0}\"", link);
}

// --- One list ---

ZAddonList::ZAddonList(const ZString& folder, const ZString& file)
    : name(GetFileTitle(file))
    , m_folder(folder)
    , m_path(GetListPath(folder, file))
{
    if (IsGone(m_path))
        return;
    try {
        Load(ReadTree());
    } catch (const ZException& exception) {
        m_problem = exception.GetMessage();
    }
    m_isOthers = IsOthers(m_path) && GetInstalledVersion();
    if (!m_problem.IsEmpty() || (IsOthers(m_path) && !m_isOthers)) {
        Load(ZXmlItem(RootName));
        isRebuilt = true;
    }
}

void ZAddonList::Load(const ZXmlItem& tree)
{
    name = tree.GetAttributeText("name", name);
    version = tree.GetAttributeInt("version");
    isRebuilt = tree.GetAttributeBool("rebuilt");
    folders.clear();
    files.clear();
    for (const ZXmlItem& item : tree.SubItems("dir"))
        Attempt("Read path", [&] { folders.insert(GetAddonPath(item)); });
    for (const ZXmlItem& item : tree.SubItems("file"))
        Attempt("Read path", [&] { files.emplace(GetAddonPath(item), ZFileMark::Load(item)); });
}

void ZAddonList::Save() const
{
    // What can't even be read now may be whole.
    if (!IsGone(m_path))
        ZFileStream(m_path).Close();
    RefuseLink();
    ZXmlItem tree(RootName);
    tree.SetAttribute("name", name);
    tree.SetAttribute("version", version);
    if (isRebuilt)
        tree.SetAttribute("rebuilt", 1);
    for (const ZString& path : folders)
        tree.AddSubItem("dir").SetAttribute("path", path);
    for (const auto& [path, mark] : files) {
        ZXmlItem& item = tree.AddSubItem("file");
        item.SetAttribute("path", path);
        mark.Store(item);
    }
    ZFile::CreatePath(GetDirectory(m_path), platform::Rights::AsAround);
    ZAtomicFileStream file(m_path, platform::Rights::AsAround);
    tree.SaveXmlText(file);
    file.Commit();
}

ZXmlItem ZAddonList::ReadTree() const
{
    // Other forms of a tree, and files with holes, take up little on the disk and fill the memory.
    constexpr int64_t maxSize = 32 << 20;
    ZFileStream file(m_path);
    RefuseLink();
    char first = 0;
    ZXmlItem tree;
    if (file.GetSize() <= maxSize && file.Read(&first, 1) && first == '<') {
        file.Seek(0);
        tree.LoadChecked(file);
    }
    if (tree.GetName() != RootName)
        throw ZException("The file holds no list.");
    return tree;
}

void ZAddonList::RefuseLink() const
{
    if (IsLink(m_path) || LeadsOutOf(m_folder, m_path))
        throw ZException(ZFormat("A link at \"{0}\", or on the way there, leads out of its folder.", m_path));
}

void ZAddonList::Delete() const
{
    ZFile::Delete(m_path);
    Attempt("Remove folder", [&] { ZFile::RemoveFolder(GetDirectory(m_path)); });
}

ZString ZAddonList::DescribeOwner() const
{
    const ZString owner = ZString::FromFileName(platform::GetOwner(ToSystemPath(m_path)));
    return ZFormat(
               "Another user, {0}, has installed {1} in \"{2}\", and only that user can update and remove it there.",
               owner, name, m_folder)
        + DescribeWayBack(owner, m_folder, "start ZHarborkeep again");
}

int32_t ZAddonList::GetInstalledVersion() const
{
    // An addon may also bring only presets.
    bool hasFiles = false;
    for (const auto& [path, mark] : files) {
        hasFiles |= mark.IsKnown();
        if (mark.IsKnown() && !IsGone(ZFile::CombinePath(m_folder, path)))
            return version;
    }
    return hasFiles && GetLinkProblem().IsEmpty() ? 0 : version;
}

ZString ZAddonList::GetLinkProblem() const
{
    for (const auto& [path, mark] : files)
        if (const ZString problem = DescribeDeadLink(m_folder, path); !problem.IsEmpty())
            return problem;
    return {};
}

bool ZAddonList::HasBrought(const ZString& path) const
{
    const auto [first, last] = files.equal_range(path);
    return std::any_of(first, last, [](const auto& file) { return file.second.IsKnown(); });
}

void ZAddonList::SetMark(const ZString& path, const ZFileMark& mark)
{
    files.erase(path);
    files.emplace(path, mark);
}

// --- All lists of a folder ---

ZAddonFolder::ZAddonFolder(const ZString& path)
    : m_path(path)
    , m_confined(ToSystemPath(path))
{
    for (const ZString& file : FindAddonLists(path)) {
        ZAddonList& list = m_lists.emplace_back(path, file);
        for (const auto& [name, mark] : list.files)
            m_entries.emplace(name, Entry{&list, mark});
    }
}

ZAddonList& ZAddonFolder::GetList(const ZString& file)
{
    const auto found = std::ranges::find(m_lists, GetListPath(m_path, file), &ZAddonList::GetPath);
    return found == m_lists.end() ? m_lists.emplace_back(m_path, file) : *found;
}

ZString ZAddonFolder::Locate(const ZString& path) const
{
    return JoinUntrustedPath(m_path, path);
}

std::vector<const ZAddonFolder::Entries::value_type*> ZAddonFolder::Find(const ZString& path) const
{
    std::vector<const Entries::value_type*> found;
    // On some disks, names that differ only in case are one file.
    const auto [first, last] = m_entries.equal_range(path);
    for (auto entry = first; entry != last; ++entry)
        if (entry->first == path || ZFile::IsSame(Locate(entry->first), Locate(path)))
            found.push_back(&*entry);
    return found;
}

ZFoundFile ZAddonFolder::Identify(const ZString& path) const
{
    const ZString place = Locate(path);
    if (LeadsOut(path))
        return {ZFileOwner::User};
    if (IsGone(place) || ZFile::IsFolder(place))
        return {ZFileOwner::Nobody};
    const auto entries = Find(path);
    const auto isOthers = [](const auto* entry) { return entry->second.list->BelongsToOthers(); };
    if (IsOthers(place) && (std::ranges::any_of(entries, isOthers) || !CanReplace(place)))
        return {ZFileOwner::OtherUser};
    // By the mark of another list the file may have to be read.
    for (const bool mayRead : {false, true})
        for (const auto* entry : entries) {
            ZFileMark mark = entry->second.mark;
            if (mark.IsKnown() && (mayRead ? mark.Recognize(place) : mark.MatchesStatus(place)))
                return {ZFileOwner::Addon, mark};
        }
    return {ZFileOwner::User};
}

bool ZAddonFolder::IsShared(const ZString& path, const ZAddonList& list) const
{
    return std::ranges::any_of(Find(path), [&](const auto* entry) { return entry->second.list != &list; });
}

void ZAddonFolder::Share(const ZString& path, const ZFileMark& mark, const ZAddonList& list)
{
    for (const auto* entry : Find(path)) {
        ZAddonList& other = *entry->second.list;
        // Another user saves his own.
        if (&other == &list || other.BelongsToOthers())
            continue;
        const auto [first, last] = other.files.equal_range(entry->first);
        const auto isSame = [&](const auto& file) {
            return file.second.size == mark.size && file.second.time == mark.time && file.second.digest == mark.digest;
        };
        if (std::any_of(first, last, isSame))
            continue;
        other.files.emplace(entry->first, mark);
        m_changed.insert(&other);
    }
}

void ZAddonFolder::SaveShared() const
{
    for (const ZAddonList* list : m_changed)
        list->Save();
}

bool ZAddonFolder::LeadsOut(const ZString& path) const
{
    if (const ZString problem = DescribeDeadLink(m_path, path); !problem.IsEmpty())
        throw ZException(problem, ZErrorCode::Refused);
    return LeadsOutOf(m_path, Locate(path));
}

ZString ZAddonFolder::FindLink(ZString path) const
{
    for (ZString folder = path; !folder.IsEmpty() && LeadsOut(folder); folder = GetDirectory(folder))
        path = folder;
    return Locate(path);
}
