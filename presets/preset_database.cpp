#include "presets/preset_database.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/kept_copy.h"
#include "data/file/system_path.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/format.h"
#include "presets/preset_file.h"
#include "presets/preset_tree.h"
#include "runtime/folders.h"
#include <algorithm>
#include <map>

std::shared_ptr<ZPresetDatabase> ZPresetDatabase::Get(const ZString& productName, const ZString& explicitPath)
{
    static auto& databases = *new std::map<ZString, std::weak_ptr<ZPresetDatabase>>;
    const ZString fileName = productName + ".presets";
    const ZString path = explicitPath.IsEmpty() ? GetDataPath_File_User(fileName) : ZFile::NormalizePath(explicitPath);
    std::shared_ptr<ZPresetDatabase> database = databases[path].lock();
    if (database)
        return database;

    ZStringArray fallbacks;
    if (explicitPath.IsEmpty())
        fallbacks = {GetDataPath_File_User(productName + "presets.xml"),
            ZFile::CombinePath(GetSystemPath(ZFolder::Data), fileName)};
    database.reset(new ZPresetDatabase(path, productName, std::move(fallbacks)));
    databases[path] = database;
    return database;
}

ZPresetDatabase::ZPresetDatabase(ZString path, ZString productName, ZStringArray fallbacks)
    : m_path(std::move(path))
    , m_productName(std::move(productName))
    , m_fallbacks(std::move(fallbacks))
    , m_root(std::make_shared<ZXmlItem>())
{
}

platform::FileStamp ZPresetDatabase::GetStamp() const
{
    platform::FileStamp stamp = platform::GetFileStamp(ToSystemPath(m_path));
    for (auto path = m_fallbacks.begin(); stamp == platform::FileStamp() && path != m_fallbacks.end(); ++path)
        stamp = platform::GetFileStamp(ToSystemPath(*path));
    return stamp;
}

ZPresetRef ZPresetDatabase::GetRoot()
{
    if (m_stamp == GetStamp())
        return m_root;
    const ZPresetFileLock lock;
    m_stamp = GetStamp();
    try {
        Content content = Read();
        const bool isPacked = content.isOwn && !content.isDamaged && CompactDatabase(content.root) > 0;
        if (!isPacked || !Attempt("ZPresetDatabase::GetRoot", [&] { Store(content.root); }))
            SetRoot(std::move(content.root));
    } catch (const ZException& exception) {
        Warn(exception.GetMessage());
    }
    return m_root;
}

void ZPresetDatabase::Change(const std::function<void(ZXmlItem& root)>& change)
{
    ZFile::CreatePath(GetDirectory(m_path));
    const ZPresetFileLock lock;
    Content content = Read();
    change(content.root);
    CompactDatabase(content.root);
    if (content.isOwn && content.isDamaged)
        KeepDamagedFile(m_path);
    Store(content.root);
}

ZPresetDatabase::Content ZPresetDatabase::Read()
{
    // What can't be looked at is there, and fails below: a new file would replace it. Nothing replaces a fallback.
    Content content{.isOwn = !IsGone(m_path)};
    const auto fallback = std::ranges::find_if(m_fallbacks, ZFile::Exists);
    if (content.isOwn || fallback != m_fallbacks.end()) {
        const ZString& path = content.isOwn ? m_path : *fallback;
        // All bytes first, so that a failure to read isn't taken for damage.
        ZMemoryStream bytes;
        ZFileStream(path).CopyTo(bytes);
        auto [root, damage] = RescuePresetFile(bytes, path);
        content.root = std::move(root);
        content.isDamaged = !damage.IsEmpty();
        if (content.isDamaged)
            Warn(ZFormat("{0}\n\nOnly the presets that could be read are available. When presets are saved, the "
                         "damaged file is kept as \"{1}\".",
                damage, content.isOwn ? GetDamagedCopyPath(path) : path));
    }
    if (content.root.GetName().IsEmpty())
        content.root.SetName(m_productName + "presets");
    return content;
}

void ZPresetDatabase::Store(ZXmlItem& root)
{
    // The new version is what the bytes say, and bytes that can't be read again don't replace the file.
    ZMemoryStream bytes;
    root.SaveZbx(bytes, false);
    bytes.Seek(0);
    root.LoadChecked(bytes);

    ZAtomicFileStream file(m_path);
    file.Write(bytes.GetData(), bytes.GetSize());
    file.Commit();
    m_stamp = GetStamp();
    SetRoot(std::move(root));
}

void ZPresetDatabase::SetRoot(ZXmlItem root)
{
    m_root = std::make_shared<ZXmlItem>(std::move(root));
    OnChange.Post({});
}

void ZPresetDatabase::Warn(const ZString& message)
{
    const platform::FileStamp stamp = GetStamp();
    if (std::exchange(m_warnedStamp, stamp) != stamp)
        m_warning = message;
}
