/*
 * Loads preset files and guards changes to them with a lock. Strict loading turns damage into an
 * exception that names the path; rescuing tries the strict way first and, when that throws, reads
 * the same stream again leniently and returns what it got together with the message.
 */
#include "presets/preset_file.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/system_path.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "runtime/folders.h"

static std::mutex& GetMutex()
{
    // Allocated and not deleted, so the mutex still exists for code that runs while static objects
    // are destroyed.
    static auto& mutex = *new std::mutex;
    return mutex;
}

// The mutex is taken before the lock between programs and released after it, by the order of the
// members. It isn't recursive, so a thread must not construct a second lock while it holds one.
ZPresetFileLock::ZPresetFileLock()
    : m_threads(GetMutex())
    , m_programs(ToSystemPath(GetDataPath_File_User(".lock")))
{
}

ZXmlItem LoadPresetFile(const ZString& path)
{
    ZFileStream file(path);
    return LoadPresetFile(file, path);
}

ZXmlItem LoadPresetFile(ZStream& content, const ZString& path)
{
    ZXmlItem presets(GetFileTitle(path) + "presets");
    try {
        // A parser would reject empty content; skipping it leaves a root without children.
        if (content.GetSize())
            presets.LoadChecked(content);
    } catch (const ZException& exception) {
        throw ZException(ZFormat("The preset file \"{0}\" is damaged: {1}", path, exception.GetMessage()),
            ZErrorCode::CorruptContent);
    }
    return presets;
}

static bool HoldsPresets(const ZXmlItem& root)
{
    return root.HasSubItem("preset") || root.HasSubItem("Directory");
}

void RequirePresets(const ZXmlItem& root, const ZString& path)
{
    if (!HoldsPresets(root))
        throw ZException(ZFormat("The file \"{0}\" contains no presets.", path));
}

// Reads text XML, or the form in which databases are stored.
static ZXmlItem ReadUpToDamage(ZStream& content)
{
    ZXmlItem presets;
    // The strict attempt stopped somewhere inside the stream. The second format is tried only if
    // the first yields no children, and it too must begin at the start.
    content.Seek(0);
    Attempt("ReadUpToDamage", [&] { presets.Load(content); });
    if (presets.GetSubItemCount())
        return presets;

    content.Seek(0);
    Attempt("ReadUpToDamage", [&] { presets.LoadZbx(content); });
    // The settings of a stored preset are its value, which comes last.
    const auto found = presets.CollectSubItems("preset");
    // A last preset without a value was cut off before its settings, so it is dropped rather than
    // returned empty.
    if (!found.empty() && found.back()->GetValue().IsEmpty())
        found.back()->Remove();
    return presets;
}

ZRescuedPresets RescuePresetFile(ZMemoryStream& content, const ZString& path)
{
    try {
        content.Seek(0);
        ZXmlItem root = LoadPresetFile(content, path);
        // A root without children passes as an empty database. One with other children throws
        // here, so the handler below reports it like damage.
        if (root.GetSubItemCount())
            RequirePresets(root, path);
        return {std::move(root), {}};
    } catch (const ZException& exception) {
        ZXmlItem root = ReadUpToDamage(content);
        return {
            HoldsPresets(root) ? std::move(root) : ZXmlItem(GetFileTitle(path) + "presets"), exception.GetMessage()};
    }
}

ZString FindFileToMergeWith(const ZString& path)
{
    for (const ZString& file : {path, ZFile::GetSiblingPath(path, GetFileTitle(path) + "presets.xml")})
        if (!IsGone(file))
            return file;
    return {};
}
