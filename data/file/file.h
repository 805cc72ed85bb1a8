#pragma once
#include "data/file/file_filter.h"
#include "foundation/text/datetime.h"
#include "platform/file.h"
#include <functional>

// The parts of a path. A path that begins with "/" is a local one, where "\" is an ordinary character; in any other
// path (of a preset or a catalogue made elsewhere) the last "\" separates, if there is one.
ZString GetFileName(const ZString& path);
// Without the separator; "/" for an entry of the root, empty for a bare name.
ZString GetDirectory(const ZString& path);
// The file name without its extension.
ZString GetFileTitle(const ZString& path);
// Without the dot, in its own case.
ZString GetExtension(const ZString& path);
// Ignores the case of the letters.
bool HasExtension(const ZString& path, std::u16string_view extension);
// Adds the extension when the file name has none.
ZString ChangeExtension(const ZString& path, const ZString& extension);

struct ZFileEntry {
    // The bare name; the full path for what the empty path lists.
    ZString name;
    bool isFolder = false;
    // The user's home, desktop, documents and downloads, which follow the drives.
    bool isSpecial = false;
};

// In UTC, to the second.
struct ZFileTimes {
    ZDateTime creation;
    ZDateTime lastWrite;
    ZDateTime lastAccess;
};

struct ZFileListOptions {
    bool folders = false;
    bool files = true;
    bool recursive = false;
    // The filter applies to files only; null accepts all files.
    const ZFileFilterList* filter = nullptr;
};

// Files and folders. Paths use "/", and only a leading "/" makes a local path absolute. The empty path stands above all
// drives: it exists, is a folder and lists the drives, and whatever would write, move or delete there refuses.
//
// Failures are ZExceptions that name the path and end with the system's reason.
class ZFile {
public:
    // Joins the two with one "/" and resolves "../" at the beginning of the relative path. Names that come from outside
    // are joined with JoinUntrustedPath.
    static ZString CombinePath(const ZString& folder, const ZString& relative);
    // The path of the name in the folder of the given file.
    static ZString GetSiblingPath(const ZString& path, const ZString& name);
    // The path as seen from the base folder, with "../" steps. Without a common beginning it stays as it is.
    static ZString RelativePath(const ZString& path, const ZString& base);
    // Absolute, with "/" and without one at the end. Nothing is looked up; ".." stays.
    static ZString NormalizePath(const ZString& path);

    static bool Exists(const ZString& path);
    // Also true for a bare drive, such as "C:" in a path from another system.
    static bool IsFolder(const ZString& path);
    // True only for a folder that exists on the disk.
    static bool IsAccessibleFolder(const ZString& path);
    static bool IsFile(const ZString& path);
    // Both exist and are the same file or folder, whatever the paths look like.
    static bool IsSame(const ZString& path, const ZString& other);
    // True for the entries that a folder tree doesn't show.
    static bool IsHiddenEntry(const ZString& folder, const ZString& name);
    static void SetCurrentFolder(const ZString& path);

    // Creates one folder. False when it was there.
    static bool CreateFolder(const ZString& path, platform::Rights rights = platform::Rights::Usual);
    // Creates all missing folders of the path. False when all were there.
    static bool CreatePath(const ZString& path, platform::Rights rights = platform::Rights::Usual);

    // Deletes a file or a symbolic link.
    static void Delete(const ZString& path);
    // Deletes an empty folder.
    static void RemoveFolder(const ZString& path);
    // Visits all that a folder holds, each folder after its content, or one file. A symbolic link counts as a file.
    using Visit = std::function<void(const ZString& path, bool isFolder)>;
    static void WalkTree(const ZString& path, const Visit& visit, bool skipRoot = false);
    // Deletes a folder with all it holds, or one file. Of a symbolic link only the link itself goes.
    static void DeleteFolder(const ZString& path);

    // Fails when the new path exists. Unless told otherwise, nothing happens when the paths differ only in accents.
    static void Rename(const ZString& path, const ZString& newPath, bool skipEqual = true);
    // Copies the content of one file, whole or not at all. An existing file is replaced.
    static void Copy(const ZString& source, const ZString& destination);
    static void CopyToFolder(const ZString& file, const ZString& folder);
    // Copies a folder into another, which may exist, or one file.
    static void CopyFolder(const ZString& source, const ZString& destination);
    // Moves a file, or a folder entry by entry. Existing files are replaced.
    static void Move(const ZString& source, const ZString& destination);
    // Returns when all files written so far to the disk of this folder will survive a power cut.
    static void SyncToDisk(const ZString& folder);

    // -1 when there is no such file.
    static int64_t GetSize(const ZString& path);
    // GetTimes and SetTimes fail for folders. A time that is not given stays as it is.
    static ZFileTimes GetTimes(const ZString& path);
    static void SetTimes(const ZString& path, const ZDateTime* lastWrite, const ZDateTime* lastAccess = nullptr);

    // The entries of one folder, hidden ones too, in the order of their names. Fails when it can't be read.
    static std::vector<ZFileEntry> GetEntries(const ZString& folder);
    // The entries of a folder, or the file itself, sorted in natural order; what can't be read is left out. They are
    // named relative to the base folder, or in full when the base is empty.
    static ZStringArray GetFileList(const ZString& path, const ZString& base, const ZFileListOptions& options);
    // "/" and the mounted volumes.
    static ZStringArray GetDrives();

    // Blanks separate, double quotes group, \" is a quote.
    static std::vector<std::string> CutParameters(const ZString& line);
    // Starts a program, or opens a document or an address with the program that the user has chosen for it. The
    // parameters are joined with blanks and cut again: one may hold several, or a text in double quotes. The working
    // folder becomes that of this process, too. With wait the result is the exit code of what was started.
    static int32_t Execute(const ZString& program, const ZStringArray* parameters = nullptr,
        const ZString& workingFolder = {}, bool wait = false);
    // Opens an address in the browser, a folder or file in its program. Never starts one that it names. Doesn't wait,
    // and reports no failure.
    static void ExecuteWWW(const ZString& address);
};
