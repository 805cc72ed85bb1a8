/*
 * Loads a tree without being told its form, and saves trees to files or to a text. LoadAnyForm
 * first unwraps the "$" text form, by calling itself on the decoded bytes; then StoredTree
 * inflates what is compressed, and the magic decides between ZBX and XML text. Load keeps what
 * could be read of a damaged tree, while LoadChecked passes the exception on. The limits on
 * wrapping, depth and inflated size bound what a damaged input can use up.
 */
#include "data/tree_file.h"
#include "data/atomic_file.h"
#include "data/compressed_stream.h"
#include "data/stored_tree.h"
#include <atomic>

namespace {

std::atomic<bool> g_zbxDisabled = false;

// A text of the "$" form may hold one again.
constexpr int32_t MaxTextForms = 4;
constexpr int64_t MaxInflatedSize = int64_t(512) << 20;

void LoadAnyForm(ZStream& stream, ZXmlItem& tree, bool checked, int32_t textForms = 0)
{
    tree.Clear();
    StoredTree stored(stream);
    const std::string_view storedBytes = stored.GetStoredBytes();
    if (storedBytes.empty())
        ThrowReadError();
    if (storedBytes.front() == '$') {
        // Four layers are unwrapped, with textForms from 0 to 3; a fifth throws.
        if (textForms == MaxTextForms)
            throw ZException("The tree is packed into itself too often.", ZErrorCode::CorruptContent);
        ZMemoryStream text(storedBytes.data() + 1, storedBytes.size() - 1);
        ZMemoryStream decoded;
        decoded.WriteDecodedText(text.ReadLineText(), false);
        // Writing has left the position at the end, and the next call reads from the current one.
        decoded.Seek(0);
        return LoadAnyForm(decoded, tree, checked, textForms + 1);
    }
    // Only errors from here on are dropped in an unchecked load. Empty input and too many "$"
    // layers throw in both cases.
    try {
        const std::string_view bytes = stored.GetBytes();
        if (IsZbx(bytes))
            ParseZbx(bytes, tree);
        else
            ParseXmlText(bytes, tree);
    } catch (const ZException&) {
        if (checked)
            throw;
    }
}

} // namespace

void SetZbxDisabled(bool disabled)
{
    g_zbxDisabled = disabled;
}

bool IsZbxDisabled()
{
    return g_zbxDisabled;
}

void CheckTreeDepth(int32_t depth)
{
    // Depths 0 to 1023 pass, which makes 1024 levels.
    if (depth >= 1024)
        throw ZException("The tree has too many levels.", ZErrorCode::CorruptContent);
}

std::string_view StoredTree::GetBytes()
{
    // No form of a tree begins like this unless it is compressed.
    const std::string_view stored = GetStoredBytes();
    // This is the zlib header: the low four bits of the first byte are 8 for deflate, and both
    // bytes as one big-endian number are a multiple of 31. For 0x78 0x9C that is 30876, or 31 *
    // 996.
    if (stored.size() < 2 || (stored[0] & 15) != 8 || (uint8_t(stored[0]) * 256 + uint8_t(stored[1])) % 31 != 0)
        return stored;
    // Inflated by the first call only; later ones return the same bytes.
    if (!m_inflated.GetSize()) {
        m_stored.Seek(0);
        ZZlibStream zlib(m_stored, ZCompression::Decompress);
        // One byte more than allowed is asked for, so a tree of exactly the maximum size passes
        // and a larger one is noticed without inflating the rest.
        if (zlib.CopyTo(m_inflated, MaxInflatedSize + 1) > MaxInflatedSize)
            throw ZException("The compressed tree is too large.", ZErrorCode::CorruptContent);
    }
    return m_inflated.GetBytes();
}

void ZXmlItem::Load(ZStream& stream)
{
    LoadAnyForm(stream, *this, false);
}

void ZXmlItem::LoadChecked(ZStream& stream)
{
    LoadAnyForm(stream, *this, true);
}

void ZXmlItem::LoadFromFile(const ZString& path)
{
    ZFileStream file(path);
    Load(file);
}

void ZXmlItem::SaveToFile(const ZString& path, bool compressed) const
{
    ZAtomicFileStream file(path);
    SaveZbx(file, compressed);
    // Comes last, so an exception during saving skips it.
    file.Commit();
}

ZString ZXmlItem::SaveToText() const
{
    ZMemoryStream bytes;
    SaveZbx(bytes, true);
    // Back to the beginning, or the conversion would start behind the written bytes.
    bytes.Seek(0);
    return bytes.ToBase64Text(true);
}

// Writes XML text whether or not ZBX is disabled, unlike SaveToFile.
void SaveXmlToFile(const ZXmlItem& tree, const ZString& path, bool compressed)
{
    ZAtomicFileStream file(path);
    tree.SaveXmlText(file, compressed);
    file.Commit();
}
