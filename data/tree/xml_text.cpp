/*
 * Reads and writes trees as XML text. XmlTextReader makes one pass over the bytes, jumping from
 * one '<' to the next, and reports elements and texts to a ZXmlParseHandler, whose answer of true
 * ends the reading. TreeBuilder is the handler that turns these reports into a ZXmlItem tree. For
 * writing, WriteIndented and WriteCompact recurse through the items and append to the strings of a
 * shared PieceWriter, which SaveXmlText flushes at the end.
 */
#include "data/tree/xml_text.h"
#include "data/stream/compressed_stream.h"
#include "data/stream/text_encoding.h"
#include "data/tree/stored_tree.h"
#include "foundation/text/entities.h"
#include "foundation/text/format.h"
#include <algorithm>

// Text XML: what this application writes, and the settings and window descriptions that people write by hand. The
// reader works on the UTF-8 bytes and makes a text only of names and values.

namespace {

[[noreturn]] void ThrowInvalid(const ZString& reason)
{
    throw ZException(ZString("Invalid file contents. ") + reason, ZErrorCode::CorruptContent);
}

// Names the character, or a blank where there is none.
[[noreturn]] void ThrowInvalid(const char* pattern, char character)
{
    ThrowInvalid(ZFormat(pattern, ZString(std::string_view(character ? &character : " ", 1))));
}

// Control characters count as space, too. Without the cast, the bytes of non-ASCII letters would
// be negative where char is signed, and would pass for space.
bool IsSpace(char c)
{
    return uint8_t(c) <= ' ';
}
// The question mark isn't among them: "?xml" is read as one name, and a "?" before the final '>'
// as a word of its own.
bool IsSpecial(char c)
{
    return c == '<' || c == '>' || c == '/' || c == '=' || c == '"' || c == '!';
}

// Lines as the reader wants them: without carriage returns; a zero byte ends a line, too.
std::string NormalizeLines(std::string text)
{
    std::erase(text, '\r');
    std::replace(text.begin(), text.end(), '\0', '\n');
    return text;
}

// Keeps its place in m_at, between m_begin and m_end. Tokens are views into the text and not
// copies, so the text given to the constructor must outlive the reader.
class XmlTextReader {
public:
    XmlTextReader(std::string_view text, ZXmlParseHandler& handler)
        : m_source(text)
        , m_handler(handler)
    {
        // m_source has already been set and keeps the text as it was given, because SetEncoding
        // has to go back to the original bytes.
        if (text.starts_with("\xEF\xBB\xBF"))
            text.remove_prefix(3);
        if (text.find('\r') != text.npos || text.find('\0') != text.npos)
            text = m_lines = NormalizeLines(std::string(text));
        Begin(text);
    }

    // Gives whether there was any markup.
    bool Read()
    {
        bool anyMarkup = false;
        while (!m_isDone) {
            const char* start = m_at;
            m_at = std::find(m_at, m_end, '<');
            // AddText comes first in the condition, so text behind the last tag is reported as
            // well before the loop ends.
            if (AddText({start, m_at}, false) || m_at == m_end)
                break;
            ++m_at;
            ReadMarkup();
            anyMarkup = true;
        }
        return anyMarkup;
    }

private:
    void Begin(std::string_view text)
    {
        m_begin = m_at = text.data();
        m_end = m_at + text.size();
    }

    void SkipSpace()
    {
        while (m_at != m_end && IsSpace(*m_at))
            ++m_at;
    }

    // The next special character; 0, and nothing is read, when something else follows.
    char NextSpecial()
    {
        // Space is skipped even when the answer is 0, so Current() then gives the very character
        // that was in the way.
        SkipSpace();
        return m_at != m_end && IsSpecial(*m_at) ? *m_at++ : 0;
    }

    // The next word; a special character is one, but it isn't read.
    std::string_view NextToken()
    {
        SkipSpace();
        const char* start = m_at;
        while (m_at != m_end && !IsSpace(*m_at) && !IsSpecial(*m_at))
            ++m_at;
        // Adds one when no character was taken, so a special character is returned as a word while
        // m_at stays on it. The result is therefore empty only at the end of the text.
        return {start, size_t(m_at - start + (m_at == start && m_at != m_end))};
    }

    // What stands before the marker, which is read as well.
    std::string_view ReadUntil(std::string_view marker)
    {
        const std::string_view rest(m_at, m_end - m_at);
        const size_t length = rest.find(marker);
        if (length == rest.npos)
            ThrowInvalid("No ending delimiter found.");
        m_at += length + marker.size();
        return rest.substr(0, length);
    }

    void ReadMarkup()
    {
        SkipSpace();
        // At the end of the text this is 0, which leads to ReadElement, where the empty name
        // throws.
        const char first = m_at == m_end ? 0 : *m_at;
        if (first == '/') {
            ++m_at;
            const std::string_view name = NextToken();
            if (NextSpecial() != '>')
                ThrowInvalid(ZFormat("Invalid closing element syntax. '{0}'", ZString::FromUtf8(name)));
            EndElement(m_elementNames.Get(name, ZString::FromUtf8).GetName());
        } else if (first == '!') {
            ++m_at;
            ReadDeclaration();
        } else if (IsSpecial(first)) {
            // Any other special character is dropped, and reading goes on behind it as text: "<>"
            // yields nothing.
            ++m_at;
        } else {
            ReadElement();
        }
    }

    void ReadDeclaration()
    {
        SkipSpace();
        // At the end of the text this is 0, and the search for ">" below throws.
        const char kind = m_at == m_end ? 0 : *m_at++;
        if (kind == '[') {
            const ZString keyword = ZString::FromUtf8(ReadUntil("["));
            // The content is taken as a whole, so it may hold '<' and '>'. Sections with another
            // keyword are skipped the same way.
            const std::string_view content = ReadUntil("]]>");
            if (EqualNoCaseFolded(keyword, u"CDATA"))
                AddText(content, true);
        } else {
            // A comment may contain '>', so only "-->" ends it.
            ReadUntil(kind == '-' ? "-->" : ">");
        }
    }

    void ReadElement()
    {
        const std::string_view name = NextToken();
        if (name.empty())
            ThrowInvalid("No element name found. '{0}'", ' ');
        ZXmlAttributeList attributes;
        if (name.front() == '?') {
            // Of a tag that begins with a question mark only the encoding matters; it makes no
            // element.
            ReadAttributes(attributes);
            for (const ZXmlAttribute& attribute : attributes)
                if (attribute.key == "encoding")
                    return SetEncoding(attribute.value.ToText());
            return;
        }
        const ZString& elementName = m_elementNames.Get(name, ZString::FromUtf8).GetName();
        TagKind kind;
        try {
            kind = ReadAttributes(attributes);
        } catch (const ZException&) {
            // Settings are attributes of the root: whoever reads a damaged file gets those before the damage.
            if (!m_depth)
                BeginElement(elementName, attributes);
            throw;
        }
        if (kind.begins)
            BeginElement(elementName, attributes);
        // A handler that had enough at the beginning of the element isn't told of its end.
        if (kind.ends && !m_isDone)
            EndElement(elementName);
    }

    // The defaults stand for a plain ">". "/>" both begins and ends the element.
    struct TagKind {
        bool begins = true;
        bool ends = false;
    };

    // Reads the tag up to its end.
    TagKind ReadAttributes(ZXmlAttributeList& attributes)
    {
        for (;;) {
            if (const char special = NextSpecial()) {
                if (special == '>')
                    return {};
                if (special != '/')
                    ThrowInvalid("Special character found where attribute was expected. '{0}'", special);
                // When something other than a special character follows, next is 0, and the
                // message shows the character at m_at instead.
                if (const char next = NextSpecial(); next != '>')
                    ThrowInvalid("Invalid element finishing sequence. '{0}'", next ? next : Current());
                return {.ends = true};
            }
            const std::string_view key = NextToken();
            // This is the end of "<?xml version=\"1.0\"?>": behind a quoted value the question
            // mark is a word of its own.
            if (key == "?") {
                if (const char next = NextSpecial(); next != '>')
                    ThrowInvalid("Invalid special element sequence. '{0}'", next ? next : Current());
                return {.begins = false, .ends = true};
            }
            // At the end of the text the key is empty and next is 0, so this check also ends the
            // loop for a tag that is cut off.
            if (const char next = NextSpecial(); next != '=')
                ThrowInvalid("Invalid character found where attribute was expected. '{0}'", next);
            m_limits.AddNodes(1);
            attributes.emplace_back(m_attributeNames.Get(key, ZString::FromUtf8), ReadAttributeValue());
        }
    }

    // The character that stands where another one was expected.
    char Current() const { return m_at == m_end ? 0 : *m_at; }

    ZString ReadAttributeValue()
    {
        const bool quoted = NextSpecial() == '"';
        std::string_view value = quoted ? ReadUntil("\"") : NextToken();
        std::string oneLine;
        // Line breaks within a value are removed, not made into blanks: "ab", line break, "cd"
        // becomes "abcd". The view then refers to oneLine, which must live until the conversion
        // below.
        if (value.find('\n') != value.npos) {
            std::remove_copy(value.begin(), value.end(), std::back_inserter(oneLine), '\n');
            value = oneLine;
        }
        ZString text = ZString::FromUtf8(value);
        return value.find('&') == value.npos ? text : UnescapeXmlText(text);
    }

    void BeginElement(const ZString& name, ZXmlAttributeList& attributes)
    {
        // The root is counted at depth 0, and the counting comes before the handler sees the
        // element.
        m_limits.AddItem(m_depth++);
        m_isDone = m_handler.OnElement(name, attributes, false);
    }

    // The reader doesn't compare the name with that of the open element; this is left to the
    // handler, as in TreeBuilder.
    void EndElement(const ZString& name)
    {
        ZXmlAttributeList none;
        m_isDone = m_handler.OnElement(name, none, true);
        --m_depth;
    }

    // Gives whether the handler has enough.
    bool AddText(std::string_view raw, bool isMarkedSection)
    {
        // White space alone is reported as one blank if the handler wants it. Adjacent tags with
        // nothing between them report nothing, and neither does a blank marked section.
        if (std::ranges::all_of(raw, IsSpace))
            return m_handler.wantsBlanks && !raw.empty() && !isMarkedSection && m_handler.OnText(" ");
        std::string collapsed;
        collapsed.reserve(raw.size());
        // Collapsing works on bytes, since UTF-8 uses none of the space values within a longer
        // character. Blanks at either end are kept: " a \n b " becomes " a b ".
        for (const char c : raw) {
            if (!IsSpace(c))
                collapsed += c;
            else if (collapsed.empty() || collapsed.back() != ' ')
                collapsed += ' ';
        }
        ZString text = ZString::FromUtf8(collapsed);
        // A marked section isn't unescaped, so "&lt;" stays four characters there. Elsewhere
        // entities are resolved after the collapsing, and what they yield is left as it is.
        if (isMarkedSection)
            text.Trim();
        else
            text = UnescapeXmlText(text);
        return !text.IsEmpty() && m_handler.OnText(std::move(text));
    }

    // What begins with the next line is in that encoding. A document has one. Other programs may write its name in
    // single quotes, which are part of the word here.
    void SetEncoding(ZString name)
    {
        // With encoding='latin1'?> the value has no double quotes and is read as the word
        // 'latin1'? up to the '>', so the question mark has to go, too.
        if (name.EndsWith(u"?"))
            name.Resize(name.Length() - 1);
        name.ReplaceAll(u"'", u"");
        // ASCII reads the same, whatever the encoding is called.
        if (EqualNoCase(name, u"utf-8") || std::ranges::all_of(m_source, [](char c) { return c > 0; }))
            return;
        const ZCodec codec = ZCodec::Find(name);
        // Such a text is made over several times and may grow threefold: a small compressed file would take gigabytes.
        if (m_source.size() > 64 << 20)
            ThrowInvalid("A text of this size must be in UTF-8.");
        const char* lineEnd = std::find(m_at, m_end, '\n');
        std::string_view source = m_source;
        // Offsets in the current text don't fit the source, where carriage returns may still
        // stand, but the number of lines does. With the declaration in the first line no line
        // break precedes lineEnd, so the count is 1 and one source line is dropped.
        for (auto lines = std::count(m_begin, lineEnd, '\n') + 1; lines > 0; --lines) {
            // The length is given because the zero byte would otherwise end the literal. Zero
            // bytes count as line ends here, as they do in NormalizeLines.
            const size_t end = source.find_first_of(std::string_view("\n\0", 2));
            source.remove_prefix(end == source.npos ? source.size() : end + 1);
        }
        std::string rest(source);
        std::replace(rest.begin(), rest.end(), '\0', '\n');
        // The rest of the current line is kept as it was read; only the lines behind it are
        // decoded.
        std::string text(m_at, lineEnd);
        text += '\n' + codec.Decode(rest).ToUtf8();
        // With an empty source the check for plain ASCII holds, so a second encoding has no
        // effect.
        m_source = {};
        m_decoded = NormalizeLines(std::move(text));
        Begin(m_decoded);
    }

    // Empty when it has been decoded.
    std::string_view m_source;
    ZXmlParseHandler& m_handler;
    int32_t m_depth = 0;
    TreeLimits m_limits;
    NameCache m_elementNames, m_attributeNames;
    bool m_isDone = false;
    // The text where it differs from the source. Both stay, since the caches refer to them.
    std::string m_lines, m_decoded;
    const char* m_begin;
    const char* m_at;
    const char* m_end;
};

// Builds the tree while the reader runs. m_current is the innermost open element and is null until
// the root begins; the item given to the constructor becomes the root itself.
class TreeBuilder : public ZXmlParseHandler {
public:
    explicit TreeBuilder(ZXmlItem& root)
        : m_root(root)
    {
        wantsBlanks = false;
    }

    // Whether the root's end was met.
    bool IsComplete() const { return m_isComplete; }

    bool OnElement(const ZString& name, ZXmlAttributeList& attributes, bool isEnd) override
    {
        if (isEnd) {
            // Names are compared folded, so "</A>" closes "<a>". An end without any open element
            // is refused as well.
            if (!m_current || !EqualNoCaseFolded(m_current->GetName(), name))
                ThrowInvalid("Invalid closing element name.");
            // The root may itself hang in a larger tree, so its end is known by its address and
            // not by a missing parent. This must be settled before m_current moves up. The answer
            // of true makes the reader ignore what follows the root.
            m_isComplete = m_current == &m_root;
            m_current = m_current->GetParent();
            return m_isComplete;
        }
        if (m_current) {
            m_current = &m_current->AddSubItem(name);
        } else {
            m_current = &m_root;
            m_root.SetName(name);
        }
        m_current->GetAttributes() = std::move(attributes);
        return false;
    }

    bool OnText(ZString text) override
    {
        text.Trim();
        if (text.IsEmpty())
            return false;
        if (!m_current)
            throw ZException(ZFormat("Text outside of any element. '{0}'", text.Left(32)));
        // An item has one value, so texts around sub-items are joined with a blank:
        // "<a>x<b/>y</a>" gives "x y".
        if (m_current->GetValue().IsEmpty())
            m_current->SetValue(std::move(text));
        else
            m_current->GetValue().AppendText(" " + text);
        return false;
    }

private:
    ZXmlItem& m_root;
    ZXmlItem* m_current = nullptr;
    bool m_isComplete = false;
};

// The tag up to its end, which depends on what follows.
void AppendStartTag(std::string& out, const ZXmlItem& item)
{
    out += '<';
    out += item.GetName().ToUtf8();
    for (const ZXmlAttribute& attribute : item.GetAttributes()) {
        out += ' ';
        out += attribute.key.GetName().ToUtf8();
        out += "=\"";
        out += EscapeXmlText(attribute.value.ToText()).ToStoredUtf8();
        out += '"';
    }
}

bool HasContent(const ZXmlItem& item)
{
    return item.GetSubItemCount() || !item.GetValue().IsEmpty();
}

// A long value goes on in a new line at the first blank after 60 characters; the reader makes one blank of it again.
void AppendLines(std::string& out, const ZString& value, int32_t indent)
{
    constexpr int32_t LineLength = 60;
    for (int32_t start = 0; start < value.Length();) {
        // The blank at the break isn't written, since the line end replaces it. With 100
        // characters and a blank at 70, the lines hold 0 to 69 and 71 to 99. Without such a blank
        // the rest stays in one line; an empty value writes no line.
        int32_t end = value.Length() - start <= LineLength ? -1 : value.Find(u' ', start + LineLength);
        if (end < 0)
            end = value.Length();
        out.append(indent, '\t');
        out += value.Mid(start, end - start).ToStoredUtf8();
        out += '\n';
        start = end + 1;
    }
}

void WriteIndented(const ZXmlItem& item, PieceWriter& writer, int32_t depth)
{
    constexpr int32_t MaxIndent = 32;
    // Deeper levels keep 32 tabs, so the indentation of deeply nested trees can't outgrow their
    // contents.
    const int32_t indent = std::min(depth, MaxIndent);
    std::string& out = writer.Begin(item, depth);
    out.append(indent, '\t');
    AppendStartTag(out, item);
    if (!HasContent(item)) {
        out += "/>\n";
        return;
    }
    out += ">\n";
    AppendLines(out, EscapeXmlText(item.GetValue().ToText()), indent + 1);
    for (const ZXmlItem& subItem : item)
        WriteIndented(subItem, writer, depth + 1);
    // The sub-items have used the writer in between, so the end tag asks it for its string again
    // and doesn't go on with out.
    std::string& end = writer.Next();
    end.append(indent, '\t');
    end += "</" + item.GetName().ToUtf8() + ">\n";
}

void WriteCompact(const ZXmlItem& item, PieceWriter& writer, int32_t depth)
{
    if (item.GetName().IsEmpty())
        throw ZException("XML entity cannot have empty name.");
    std::string& out = writer.Begin(item, depth);
    AppendStartTag(out, item);
    if (HasContent(item)) {
        out += '>';
        out += EscapeXmlText(item.GetValue().ToText()).ToStoredUtf8();
        for (const ZXmlItem& subItem : item)
            WriteCompact(subItem, writer, depth + 1);
        writer.Next() += "</" + item.GetName().ToUtf8() + ">";
    } else {
        out += "/>";
    }
    // Breaks the line after the root and after each of its direct sub-items; anything deeper stays
    // in the line of its ancestor.
    if (depth <= 1)
        writer.Next() += '\n';
}

} // namespace

bool ParseXmlText(std::string_view text, ZXmlParseHandler& handler)
{
    return XmlTextReader(text, handler).Read();
}

// Gives whether the root was closed. "<a><b/>" returns false, with a and b in the tree. The old
// contents are gone in any case, and after an exception the tree holds what was read before it.
bool ParseXmlText(std::string_view text, ZXmlItem& tree)
{
    tree.Clear();
    TreeBuilder builder(tree);
    if (!ParseXmlText(text, builder))
        throw ZException("Error parsing a XML file.");
    // A text with nothing but a declaration or comments has markup and gets past the check above,
    // but names no root.
    if (tree.GetName().IsEmpty())
        throw ZException("The XML does not contain any elements.");
    return builder.IsComplete();
}

void ZXmlItem::LoadXmlText(ZStream& stream)
{
    // The bytes belong to stored, which undoes a compression if there is one and has to stay until
    // the parsing is over.
    StoredTree stored(stream);
    ParseXmlText(stored.GetBytes(), *this);
}

void ZXmlItem::SaveXmlText(ZStream& stream, bool compressed, bool compact) const
{
    // The compressed form is compact whatever the last argument says. Finish has to follow the
    // inner call, which has flushed its own writer into zlib by then.
    if (compressed) {
        ZZlibStream zlib(stream, ZCompression::Compress);
        SaveXmlText(zlib, false, true);
        zlib.Finish();
        return;
    }
    PieceWriter writer(stream);
    writer.Next() = "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n";
    if (compact)
        WriteCompact(*this, writer, 0);
    else
        WriteIndented(*this, writer, 0);
    writer.Flush();
}
