/*
 * Writes a tree as a flat run of one-byte commands and reads it back. WriteItem recurses through
 * the items and puts name, attributes, value and sub-items in this order before the closing
 * command. ParseZbx needs no recursion: it loops over the commands and keeps the open item in a
 * pointer, which moves down with 'X' and up with '/'. Loading takes the bytes from StoredTree,
 * which undoes a compression; saving falls back to XML text while ZBX is disabled.
 */
#include "data/stream/compressed_stream.h"
#include "data/tree/stored_tree.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"

// ZBX, the compact form of a tree: a magic, then commands of one byte. 'X' name opens an element, 'A' name value gives
// it an attribute, 'V' value its value, '/' closes it, and '~' closes the root. Names end with a zero byte.

namespace {

// The length is given because the literal begins with a zero byte and would otherwise count as
// empty.
constexpr std::string_view Magic("\0ZBX", 4);

// The result is a view into the data, without the zero byte, while data moves past it. An empty
// name is valid; a missing zero byte isn't.
std::string_view TakeName(std::string_view& data)
{
    if (data.empty())
        throw ZException("Invalid buffer GetStringLength call.");
    const size_t length = data.find('\0');
    if (length == data.npos)
        throw ZException("Not a terminated string for GetStringLength.");
    const std::string_view name = data.substr(0, length);
    data.remove_prefix(length + 1);
    return name;
}

ZString DecodeAttributeName(std::string_view bytes)
{
    ZString name(bytes);
    // White space is only removed when there is a blank: "my key" becomes "mykey".
    if (name.Find(u' ') >= 0)
        name.RemoveWhitespace();
    return name;
}

// Up to a zero byte of its own, if it has one: what followed would be taken for commands.
void AppendName(std::string& out, const std::string& name)
{
    out += name.c_str();
    out += '\0';
}

void WriteItem(const ZXmlItem& item, PieceWriter& writer, int32_t depth)
{
    std::string& out = writer.Begin(item, depth);
    out += 'X';
    AppendName(out, item.GetName().ToUtf8());
    for (const ZXmlAttribute& attribute : item.GetAttributes()) {
        out += 'A';
        // Attribute names are stored in Latin-1, item names in UTF-8; ParseZbx decodes each in its
        // own way, so both sides must change together.
        AppendName(out, attribute.key.GetName().ToLatin1());
        attribute.value.WriteZbxValue(out);
    }
    if (!item.GetValue().IsEmpty()) {
        out += 'V';
        item.GetValue().WriteZbxValue(out);
    }
    for (const ZXmlItem& subItem : item)
        WriteItem(subItem, writer, depth + 1);
    // The sub-items have used the writer since, so its string is asked for again. Only the item at
    // depth 0 gets the '~' that ends the reading.
    writer.Next() += depth ? '/' : '~';
}

} // namespace

bool IsZbx(std::string_view data)
{
    return data.starts_with(Magic);
}

// The tree is cleared even when the magic is wrong, and after damage it keeps what was read up to
// there.
void ParseZbx(std::string_view data, ZXmlItem& tree)
{
    tree.Clear();
    if (!IsZbx(data))
        throw ZException("Not an ZBX file.");
    data.remove_prefix(Magic.size());

    NameCache itemNames, attributeNames;
    TreeLimits limits;
    // Null only until the first 'X': '/' is refused at the root, and '~' returns.
    ZXmlItem* current = nullptr;
    int32_t depth = 0;
    auto require = [](bool valid) {
        if (!valid)
            throw ZException("Invalid ZBX data.", ZErrorCode::CorruptContent);
    };
    for (;;) {
        // Data that ends before '~' is refused here.
        require(!data.empty());
        const char command = data.front();
        data.remove_prefix(1);
        switch (command) {
        case 'X': {
            const ZString& name = itemNames.Get(TakeName(data), ZString::FromUtf8).GetName();
            limits.AddItem(depth++);
            if (current) {
                current = &current->AddSubItem(name);
            } else {
                tree.SetName(name);
                current = &tree;
            }
            break;
        }
        case 'A': {
            require(current);
            limits.AddNodes(1);
            const ZXmlKey& key = attributeNames.Get(TakeName(data), DecodeAttributeName);
            // Attributes are appended as they come, without a search for an earlier one with the
            // same key.
            current->GetAttributes().emplace_back(key, ZVariant::ReadZbxValue(data));
            break;
        }
        case 'V':
            require(current);
            // A further 'V' for the same item replaces the value.
            current->SetValue(ZVariant::ReadZbxValue(data));
            break;
        case '/':
            require(current);
            if (current == &tree)
                throw ZException("Incorrect ZBX ending.");
            current = current->GetParent();
            --depth;
            break;
        case '~':
            // Also refuses a '~' before any 'X', when current is still null. Whatever follows a
            // valid '~' isn't read.
            if (current != &tree)
                throw ZException("Unexpected ZBX end.");
            return;
        default: throw ZException("Incorrect ZBX command identifier.");
        }
    }
}

void ZXmlItem::LoadZbx(ZStream& stream)
{
    StoredTree stored(stream);
    ParseZbx(stored.GetBytes(), *this);
}

void ZXmlItem::SaveZbx(ZStream& stream, bool compressed) const
{
    if (IsZbxDisabled()) {
        SaveXmlText(stream, compressed);
    } else if (compressed) {
        ZZlibStream zlib(stream, ZCompression::Compress);
        // The inner call writes the magic into the compressed stream, so it shows only after
        // inflating.
        SaveZbx(zlib, false);
        zlib.Finish();
    } else {
        PieceWriter writer(stream);
        writer.Next() = Magic;
        WriteItem(*this, writer, 0);
        writer.Flush();
    }
}
