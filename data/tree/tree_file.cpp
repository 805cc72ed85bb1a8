/*
 * Turns stored bytes of any form back into a tree, and writes trees to files and text. Loading
 * goes through LoadAnyForm: a leading '$' marks encoded text, which is decoded and loaded again;
 * other bytes pass through StoredTree, which inflates them if needed, and go on to the ZBX or the
 * XML parser. LoadChecked passes failures on, while Load swallows those of inflating and parsing.
 */
#include "data/tree/tree_file.h"
#include "data/file/atomic_file.h"
#include "data/stream/compressed_stream.h"
#include "data/tree/stored_tree.h"
#include <atomic>

namespace {

std::atomic<bool> g_zbxDisabled = false;

// A text of the "$" form may hold one again.
constexpr int32_t MaxTextForms = 4;
// Copies ask for MaxSize + 1 bytes: getting the extra byte shows that the data is larger.
constexpr int64_t MaxSize = int64_t(512) << 20;

// Clears the tree first, so that no failure leaves old content behind. Empty input and too deep
// '$' nesting throw even when unchecked, as they lie outside the try block.
void LoadAnyForm(ZStream& stream, ZXmlItem& tree, bool checked, int32_t textForms = 0)
{
    tree.Clear();
    StoredTree stored(stream);
    const std::string_view storedBytes = stored.GetStoredBytes();
    if (storedBytes.empty())
        ThrowReadError();
    if (storedBytes.front() == '$') {
        if (textForms == MaxTextForms)
            throw ZException("The tree is packed into itself too often.", ZErrorCode::CorruptContent);
        ZMemoryStream text(storedBytes.data() + 1, storedBytes.size() - 1);
        ZMemoryStream decoded;
        decoded.WriteDecodedText(text.ReadLineText(), false);
        decoded.Seek(0);
        return LoadAnyForm(decoded, tree, checked, textForms + 1);
    }
    bool isPlainText = false;
    try {
        const std::string_view bytes = stored.GetBytes();
        if (IsZbx(bytes))
            return ParseZbx(bytes, tree);
        // GetBytes returns the stored view itself when nothing was inflated, so equal pointers
        // mean plain text. An unchecked load keeps what was parsed of it before an error.
        isPlainText = bytes.data() == storedBytes.data();
        if (!ParseXmlText(bytes, tree) && checked)
            throw ZException(
                "Invalid file contents. The text ends before its last element does.", ZErrorCode::CorruptContent);
    } catch (const ZException&) {
        if (checked)
            throw;
        if (!isPlainText)
            tree.Clear();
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

void TreeLimits::Refuse(const char* message)
{
    throw ZException(message, ZErrorCode::CorruptContent);
}

StoredTree::StoredTree(ZStream& stream)
{
    if (auto* memory = dynamic_cast<ZMemoryStream*>(&stream)) {
        const std::string_view rest = memory->GetBytes().substr(size_t(memory->GetPosition()));
        m_stored.Attach(rest.data(), int64_t(rest.size()));
        // Leaves the stream read to its end, as the copying branch does.
        memory->Seek(0, ZSeekOrigin::End);
    } else if (stream.CopyTo(m_stored, MaxSize + 1) > MaxSize) {
        // Only plain ZBX is made for values of any size.
        if (!IsZbx(GetStoredBytes()))
            throw ZException("The file is too large to hold a tree.", ZErrorCode::CorruptContent);
        // The first copy stopped after MaxSize + 1 bytes; this one adds the rest.
        stream.CopyTo(m_stored);
    }
}

std::string_view StoredTree::GetBytes()
{
    // No form of a tree begins like this unless it is compressed.
    const std::string_view stored = GetStoredBytes();
    // A zlib header follows these two rules: 78 9C has the low digit 8, and 120 * 256 + 156 =
    // 30876 = 31 * 996.
    if (stored.size() < 2 || (stored[0] & 15) != 8 || (uint8_t(stored[0]) * 256 + uint8_t(stored[1])) % 31 != 0)
        return stored;
    if (!m_inflated.GetSize()) {
        m_stored.Seek(0);
        ZZlibStream zlib(m_stored, ZCompression::Decompress);
        if (zlib.CopyTo(m_inflated, MaxSize + 1) > MaxSize)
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
    // An exception while writing skips this, and the old file stays.
    file.Commit();
}

ZString ZXmlItem::SaveToText() const
{
    ZMemoryStream bytes;
    SaveZbx(bytes, true);
    bytes.Seek(0);
    return bytes.ToBase64Text(true);
}

void SaveXmlToFile(const ZXmlItem& tree, const ZString& path, bool compressed)
{
    ZAtomicFileStream file(path);
    tree.SaveXmlText(file, compressed);
    file.Commit();
}

ZXmlItem LoadCheckedFromFile(const ZString& path)
{
    ZFileStream file(path);
    ZXmlItem tree;
    tree.LoadChecked(file);
    return tree;
}
