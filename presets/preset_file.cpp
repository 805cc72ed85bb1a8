#include "presets/preset_file.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"

static std::mutex& GetMutex()
{
    static auto& mutex = *new std::mutex;
    return mutex;
}

ZPresetFileLock::ZPresetFileLock(const ZString& path)
    : m_threads(GetMutex())
    , m_programs(ToSystemPath(GetDirectory(path)))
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
        if (content.GetSize())
            presets.LoadChecked(content);
    } catch (const ZException& exception) {
        throw ZException(ZFormat("The preset file \"{0}\" is damaged: {1}", path, exception.GetMessage()),
            ZErrorCode::CorruptContent);
    }
    return presets;
}

ZXmlItem RescuePresets(ZStream& content)
{
    ZXmlItem presets;
    content.Seek(0);
    Attempt("RescuePresets", [&] { presets.Load(content); });
    if (presets.GetSubItemCount())
        return presets;

    content.Seek(0);
    Attempt("RescuePresets", [&] { presets.LoadZbx(content); });
    // The settings of a stored preset are its value, which comes last.
    const auto found = presets.CollectSubItems("preset");
    if (!found.empty() && found.back()->GetValue().IsEmpty())
        found.back()->Remove();
    return presets;
}
