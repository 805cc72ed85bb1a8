#include "install/apply/addon_list.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/stream/memory_stream.h"
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "install/apply/addon_installer.h"
#include "install/apply/file_status.h"
#include "runtime/folders.h"
#include <algorithm>
#include <utility>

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

bool IsAmongAddonLists(const ZString& path)
{
    // On some disks, names that differ only in case are one folder.
    const ZString lists = GetListFolder({}) + u'/';
    return EqualNoCaseFolded((path + u'/').Left(lists.Length()), lists);
}

// By a link: anybody may have prepared the drive, and the place behind it would be the user's own.
static bool LeadsOutOf(const ZString& folder, ZString path)
{
    while (IsGone(path) && path.Length() > folder.Length())
        path = GetDirectory(path);
    const ZString root = ResolveLinks(folder);
    const ZString place = ResolveLinks(path);
    return place != root && !place.StartsWith(root == "/" ? root : root + u'/');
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

// --- One list ---

ZAddonList::ZAddonList(const ZString& folder, const ZString& file)
    : m_folder(folder)
    , m_path(GetListPath(folder, file))
    , m_exists(!IsGone(m_path))
{
    if (!m_exists)
        return;
    ZXmlItem tree;
    ZMemoryStream text;
    try {
        ReadText(text);
        tree.LoadChecked(text);
    } catch (const ZException& exception) {
        m_problem = exception.GetMessage();
        text.Seek(0);
        if (text.GetSize())
            Attempt("Read damaged list", [&] { tree.Load(text); });
    }
    // Whoever may write to the folder can put any file of this user's in the list's place.
    if (tree.GetName() != RootName) {
        tree.Clear();
        if (m_problem.IsEmpty())
            m_problem = "The file holds no list.";
    }
    name = tree.GetAttributeText("name", GetFileTitle(file));
    version = tree.GetAttributeInt("version");
    isRebuilt = tree.GetAttributeBool("rebuilt");
    for (const ZXmlItem& item : tree)
        Attempt("Read path", [&] {
            const ZString path = JoinUntrustedPath("/", item.GetAttributeText("path")).Mid(1);
            if (item.GetName() == "dir")
                folders.insert(path);
            else
                files.emplace(path, ZFileMark::Load(item));
        });
    // By the marks of somebody who hasn't finished, the next removal would delete this user's own files.
    if (m_isOthers && !GetInstalledVersion()) {
        m_isOthers = false;
        isRebuilt = true;
        version = 0;
        folders.clear();
        for (const auto& [path, mark] : std::exchange(files, {}))
            m_begunFiles.insert(path);
    }
}

void ZAddonList::ReadText(ZMemoryStream& text)
{
    // Other forms of a tree, and files with holes, take up little on the disk and fill the memory.
    constexpr int64_t maxSize = 32 << 20;
    // First, since what can't be looked at seems to lead out.
    ZFileStream file(m_path);
    if (LeadsOutOf(m_folder, m_path))
        throw ZException(ZFormat("The link \"{0}\" leads out of its folder.", m_path));
    m_isOthers = file.BelongsToOthers();
    char first = 0;
    if (file.GetSize() > maxSize || !file.Read(&first, 1) || first != '<')
        throw ZException("The file holds no list.", ZErrorCode::CorruptContent);
    file.Seek(0);
    file.CopyTo(text, maxSize);
    text.Seek(0);
    // Whoever may write to the folder can put any file there that he has changed. Asked last: he may do so even now.
    if (!m_isOthers && file.MayBeWrittenByOthers()) {
        text.SetSize(0);
        throw ZException("Another user may have changed it.");
    }
}

void ZAddonList::Save() const
{
    if (m_isOthers)
        throw ZException(ZFormat("The list \"{0}\" can't be written: it is another user's.", m_path));
    if (!IsGone(m_path))
        ZFileStream(m_path).Close();
    if (LeadsOutOf(m_folder, m_path))
        throw ZException(ZFormat("The list \"{0}\" can't be written: a link leads out of its folder.", m_path));
    ZFile::CreatePath(GetDirectory(m_path), platform::Rights::AsAround);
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
    ZAtomicFileStream file(m_path, platform::Rights::AsAround, platform::Links::Stay);
    file.KeepToOwner();
    tree.SaveXmlText(file);
    // For MayBeWrittenByOthers.
    file.SetLastWrite(ZDateTime::NowUtc());
    file.Commit();
}

void ZAddonList::Delete() const
{
    // Another user may have installed the addon anew meanwhile.
    if (IsGone(m_path) || IsOthers(m_path))
        return;
    ZFile::Delete(m_path);
    Attempt("Remove folder", [&] { ZFile::RemoveFolder(GetDirectory(m_path)); });
}

bool ZAddonList::Brings(const ZString& path) const
{
    return files.contains(path) || m_begunFiles.contains(path);
}

bool ZAddonList::HasFiles() const
{
    bool isEmpty = true;
    for (const auto& [path, mark] : files) {
        if (!mark.IsKnown())
            continue;
        if (!IsGone(ZFile::CombinePath(m_folder, path)))
            return true;
        isEmpty = false;
    }
    return isEmpty;
}

// --- All lists of a folder ---

ZAddonFolder::ZAddonFolder(const ZString& path)
    : m_path(path)
    , m_leftFiles(m_lists.emplace_back(path, "Left by " + GetFileName(GetSystemPath(ZFolder::Home))))
{
    // What somebody else has put there would lead this user's removals to any folder.
    if (m_leftFiles.BelongsToOthers())
        m_leftFiles.files.clear();
    ReadNewLists();
    for (ZAddonList& list : m_lists)
        for (auto& [name, mark] : list.files)
            if (mark.IsKnown())
                m_files.emplace(name, File{&list, &mark});
}

void ZAddonFolder::ReadNewLists()
{
    for (const ZString& file : FindAddonLists(m_path))
        GetList(file);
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

std::vector<ZAddonFolder::File> ZAddonFolder::Find(const ZString& path) const
{
    std::vector<File> found;
    // On some disks, names that differ only in case are one file.
    const auto [first, last] = m_files.equal_range(path);
    for (auto file = first; file != last; ++file)
        if ((file->first == path || ZFile::IsSame(Locate(file->first), Locate(path)))
            && (!file->second.list->BelongsToOthers() || IsOthers(Locate(path))))
            found.push_back(file->second);
    return found;
}

const ZFileMark* ZAddonFolder::Recognize(const ZString& path)
{
    const std::vector<File> files = Find(path);
    if (files.empty() || LeadsOut(path))
        return nullptr;
    const ZString place = Locate(path);
    // By the mark of another list the file may have to be read.
    auto file = std::ranges::find_if(files, [&](const File& file) { return file.mark->MatchesStatus(place); });
    if (file == files.end())
        file = std::ranges::find_if(files, [&](const File& file) { return file.mark->Recognize(place); });
    if (file == files.end())
        return nullptr;
    // Once the folder has been exchanged, a neighbour's mark could be that of any file of this user's.
    static const ZFileMark unknown;
    return file->list->BelongsToOthers() ? &unknown : file->mark;
}

void ZAddonFolder::AddKnown(const ZString& path, platform::KnownFiles& known) const
{
    for (const File& file : Find(path))
        if (!file.list->BelongsToOthers())
            known.push_back(file.mark->AsStatus());
}

bool ZAddonFolder::LeadsOut(const ZString& path)
{
    const ZString place = Locate(path);
    const auto [folder, isNew] = m_leadsOut.try_emplace(GetDirectory(place));
    if (isNew)
        folder->second = LeadsOutOf(m_path, folder->first);
    return folder->second || (IsLink(place) && LeadsOutOf(m_path, place));
}

ZString ZAddonFolder::FindLink(ZString path)
{
    for (ZString folder = path; !folder.IsEmpty() && LeadsOut(folder); folder = GetDirectory(folder))
        path = folder;
    return Locate(path);
}

bool ZAddonFolder::LeaveToOthers(const ZString& path, const ZFileMark& mark, const ZAddonList& list)
{
    ReadNewLists();
    const auto isSame = [&](const ZFileMark& other) {
        return (!mark.digest.IsEmpty() && other.digest == mark.digest) || other.MatchesStatus(Locate(path));
    };
    std::map<ZAddonList*, bool> others;
    for (const File& file : Find(path))
        if (file.list != &list && file.list != &m_leftFiles)
            others[file.list] |= isSame(*file.mark);
    // Where the file is, other addons may do without their own.
    bool isNeeded = false;
    for (ZAddonList& other : m_lists) {
        if (&other == &list || &other == &m_leftFiles || !other.Brings(path))
            continue;
        if (IsOthers(other.GetPath()))
            isNeeded = true;
        else if (!IsOthers(Locate(path)))
            others.try_emplace(&other);
    }
    for (const auto& [other, knowsFile] : others)
        if (!knowsFile) {
            other->files.emplace(path, mark);
            m_changed.insert(other);
        }
    if (!others.empty())
        return true;
    if (isNeeded)
        m_newLeftFiles.emplace(path, mark);
    return isNeeded;
}

void ZAddonFolder::SaveOthers()
{
    for (const ZAddonList* list : m_changed)
        // A damaged one must not pass for a whole one, and another user saves his own.
        if (list->GetProblem().IsEmpty() && !list->BelongsToOthers())
            list->Save();
    if (m_leftFiles.GetProblem().IsEmpty() && !m_leftFiles.BelongsToOthers()) {
        m_leftFiles.files.swap(m_newLeftFiles);
        // A neighbour may have put something in its place, which must hinder no removal.
        Attempt("Save left files", [&] { m_leftFiles.files.empty() ? m_leftFiles.Delete() : m_leftFiles.Save(); });
    }
}
