#pragma once
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "platform/error.h"
#include "platform/file.h"
#include <cerrno>

// What the sources behind file.h share.
namespace file_support {

using platform::FileStatus;
using platform::Links;

// Sorts the system's errors: those that come again with each try. All others get the given code.
inline ZErrorCode GetErrorCode(int error, ZErrorCode code = ZErrorCode::General)
{
    return platform::IsNoRoom(error) ? ZErrorCode::NoRoom : error == platform::ForeignFile ? ZErrorCode::Refused : code;
}

// The system's reason, and whom to ask where it refuses to change one of the paths.
inline ZString DescribeError(int error, std::initializer_list<ZString> paths)
{
    const ZString reason = platform::ErrorText(error);
    if (error != EACCES && error != EPERM)
        return reason;
    for (const ZString& path : paths)
        if (const std::string place = platform::FindRefusal(ToSystemPath(path)); !place.empty())
            return ZFormat("{0}, since {1} belongs to {2}", reason, ZString::FromFileName(place),
                ZString::FromFileName(platform::GetOwner(place)));
    return reason;
}

// The pattern's text, then the reason.
template <class... Paths> [[noreturn]] void Fail(int error, const char* pattern, const Paths&... paths)
{
    throw ZException(
        ZFormat(pattern, paths...).GetText() + " " + DescribeError(error, {paths...}), GetErrorCode(error));
}

inline int GetStatus(const ZString& path, FileStatus& status, Links links = Links::Follow)
{
    return platform::GetStatus(ToSystemPath(path), status, links);
}

inline bool IsSameFile(const FileStatus& a, const FileStatus& b)
{
    return a.device == b.device && a.inode == b.inode;
}

inline bool IsLocal(const ZString& path)
{
    return path.StartsWith(u"/");
}

inline bool IsDrive(const ZString& path)
{
    return path.Length() >= 2 && path[1] == ':';
}

// Joins a name read from a folder. CombinePath would take some legal names for steps up.
inline ZString EntryPath(const ZString& folder, const ZString& name)
{
    return (folder.IsEmpty() || folder.EndsWith(u"/") ? folder : folder + "/") + name;
}

}
