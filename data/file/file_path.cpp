#include "data/file/file.h"
#include "data/file/file_support.h"
#include "foundation/text/fold.h"
#include <algorithm>

using namespace file_support;

namespace {

// The position of the separator before the file name, or -1.
int32_t FindSeparator(const ZString& path)
{
    const int32_t backslash = IsLocal(path) ? -1 : path.ReverseFind(u'\\');
    return backslash >= 0 ? backslash : path.ReverseFind(u'/');
}

ZStringArray SplitPath(const ZString& path)
{
    ZStringArray components;
    if (path == u"/")
        components.emplace_back();
    else
        Split(path, u'/', components);
    return components;
}

}

ZString GetFileName(const ZString& path)
{
    return path.Mid(FindSeparator(path) + 1);
}

ZString GetDirectory(const ZString& path)
{
    const int32_t separator = FindSeparator(path);
    if (separator == 0 && IsLocal(path))
        return path.Length() > 1 ? "/" : "";
    return path.Left(std::max(separator, 0));
}

ZString GetFileTitle(const ZString& path)
{
    const ZString name = GetFileName(path);
    const int32_t dot = name.ReverseFind(u'.');
    return dot >= 0 ? name.Left(dot) : name;
}

ZString GetExtension(const ZString& path)
{
    const ZString name = GetFileName(path);
    const int32_t dot = name.ReverseFind(u'.');
    return dot >= 0 ? name.Mid(dot + 1) : ZString();
}

bool HasExtension(const ZString& path, std::u16string_view extension)
{
    return EqualNoCaseFolded(GetExtension(path), extension);
}

ZString ChangeExtension(const ZString& path, const ZString& extension)
{
    const int32_t dot = path.ReverseFind(u'.');
    return (dot > FindSeparator(path) ? path.Left(dot) : path) + "." + extension;
}

ZString ZFile::CombinePath(const ZString& folder, const ZString& relative)
{
    if (folder.IsEmpty() || folder == u"\\")
        return relative;
    // In a folder of this machine a backslash is a name like any other.
    if (relative.IsEmpty() || relative == u"/" || (relative == u"\\" && !IsLocal(folder)))
        return folder;
    ZString base = folder.EndsWith(u"/") ? folder : folder + "/";
    ZString rest = IsLocal(relative) ? relative.Mid(1) : relative;
    while (base.Length() >= 2 && (rest == u".." || rest.StartsWith(u"../"))) {
        if (base == u"../" || base.EndsWith(u"/../"))
            break;
        rest.Erase(0, 3);
        base = base.Left(base.Left(base.Length() - 1).ReverseFind(u'/') + 1);
    }
    return base + rest;
}

ZString ZFile::GetSiblingPath(const ZString& path, const ZString& name)
{
    return CombinePath(GetDirectory(path), name);
}

ZString ZFile::RelativePath(const ZString& path, const ZString& base)
{
    if (base.IsEmpty())
        return path;
    // Only where paths were made elsewhere, case and accents don't tell two files apart.
    auto isEqual = [isLocal = IsLocal(path)](
                       const ZString& a, const ZString& b) { return isLocal ? a == b : EqualNoCaseFolded(a, b); };
    const ZStringArray parts = SplitPath(path);
    const ZStringArray baseParts = SplitPath(base);
    const auto [part, basePart]
        = std::mismatch(parts.begin(), parts.end(), baseParts.begin(), baseParts.end(), isEqual);
    if (part == parts.begin())
        return path;
    ZString result;
    for (auto i = basePart; i != baseParts.end(); ++i)
        result = CombinePath(result, "..");
    for (auto i = part; i != parts.end(); ++i)
        result = CombinePath(result, *i);
    return result;
}

ZString ZFile::NormalizePath(const ZString& path)
{
    ZString result = path;
    if (IsDrive(path) || path.StartsWith(u"\\\\")) {
        result.ReplaceChar(u'\\', u'/');
    } else if (!IsLocal(path) && !path.IsEmpty()) {
        const ZString current = ZString::FromFileName(platform::GetCurrentFolder());
        if (!current.IsEmpty())
            result = (current == u"/" ? current : current + "/") + path;
    }
    if (result.Length() > 1 && result.EndsWith(u"/"))
        result.Erase(result.Length() - 1, 1);
    return result;
}
