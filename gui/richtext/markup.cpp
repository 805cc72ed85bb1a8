/*
 * Turns markup text into table rows, cells and blocks of formatted items. A reader walks the text
 * once, cuts it at tags and hands tags and the text between them to separate methods. Text and
 * pictures go into the last open block; closing a cell moves the collected blocks into it, and
 * closing a row turns blocks outside a table into rows of one cell each. A stack of open tags
 * yields the current format, which is copied into items as they are added. Tag names and
 * attributes are views into the markup, which must outlive the reading, while the returned rows
 * hold no views.
 */
#include "gui/richtext/markup.h"
#include "foundation/text/entities.h"
#include "foundation/text/number.h"
#include <algorithm>
#include <span>
#include <utility>

namespace {

// Markup may come from a server.
constexpr size_t MaxMarkupLength = 262'144;
// CloseFormat adds up the whole stack again for each tag it removes, so a bounded depth bounds
// that cost. Tags opened beyond the limit change nothing.
constexpr size_t MaxOpenTags = 64;
constexpr size_t MaxTagSets = 64;
// A short tag can stand for a whole set. With 128 characters of attributes kept for each tag, one
// use of a set has at most 8 * 128 = 1024 of them to search.
constexpr size_t MaxTagsInSet = 8;
constexpr size_t MaxCellsInRow = 16;
constexpr int32_t MaxPixels = 4096;
// Fainter text is hard to read.
constexpr int64_t MinAlpha = 170;

using Text = std::u16string_view;
using Block = ZRichTextBlock;
using Item = ZRichTextItem;

bool IsBlank(char16_t c)
{
    return c <= ' ';
}

bool IsLetter(char16_t c)
{
    return FoldAscii(c) >= 'a' && FoldAscii(c) <= 'z';
}

// Takes characters off the front of the text until one ends the run.
Text TakeUntil(Text& text, auto ends)
{
    const Text run = text.substr(0, size_t(std::ranges::find_if(text, ends) - text.begin()));
    text.remove_prefix(run.size());
    return run;
}

struct Tag {
    // From what stands between "<" and ">".
    explicit Tag(Text text)
        : isEnd(text.starts_with('/'))
    {
        // The flags count as 0 or 1 characters. "/b" becomes the name "b" with isEnd, and "img
        // icon='x'/" becomes "img" with isClosed and the attributes " icon='x'".
        text.remove_prefix(isEnd);
        isClosed = text.ends_with('/');
        text.remove_suffix(isClosed);
        name = TakeUntil(text, IsBlank);
        attributes = text;
    }

    bool Is(Text other) const { return EqualNoCase(name, other); }

    // Gives the first attribute of that name. A key without "=" is found with an empty value,
    // while nothing means that the key is absent. Blanks around "=" are not skipped: in "a = 1"
    // the key "a" has an empty value.
    std::optional<Text> Find(Text attribute) const
    {
        for (Text rest = attributes; !rest.empty();) {
            TakeUntil(rest, [](char16_t c) { return !IsBlank(c); });
            // The key is empty when the rest starts with "=". That character is then removed
            // below, so each pass shortens the rest and the loop ends.
            const Text key = TakeUntil(rest, [](char16_t c) { return IsBlank(c) || c == '='; });
            Text value;
            if (rest.starts_with(u"=\"") || rest.starts_with(u"='")) {
                const char16_t quote = rest[1];
                rest.remove_prefix(2);
                value = TakeUntil(rest, [&](char16_t c) { return c == quote; });
                rest.remove_prefix(!rest.empty());
            } else if (rest.starts_with('=')) {
                rest.remove_prefix(1);
                value = TakeUntil(rest, IsBlank);
            }
            if (EqualNoCase(key, attribute))
                return value;
        }
        return {};
    }

    bool HasFlag(Text attribute) const { return ParseInt(Find(attribute).value_or(u"")) != 0; }

    template <class Enum> std::optional<Enum> FindWord(Text attribute, const ZKeywordTable& words) const
    {
        // The place of the word in the table becomes the enum value, so the table has to be in the
        // order of the enum.
        const int32_t index = words.Find(Find(attribute).value_or(u""));
        return index < 0 ? std::nullopt : std::optional(Enum(index));
    }

    std::optional<ZSizeValue> FindSize(Text attribute) const
    {
        const std::optional<Text> text = Find(attribute);
        if (!text)
            return {};
        // A negative size counts as given, so it replaces the 8 pixels of cellSpace, for instance,
        // with a default size.
        if (text->starts_with('-'))
            return ZSizeValue{};
        ZSizeValue size = ParseSizeValue(*text);
        // For a style metric the number selects the metric and must stay as it is. Of the others,
        // 150 percent become 100 and 5000 pixels become 4096.
        if (size.kind != ZSizeValue::Kind::StyleMetric)
            size.number = std::clamp(size.number, 0, size.kind == ZSizeValue::Kind::Percent ? 100 : MaxPixels);
        return size;
    }

    bool isEnd;
    // "<name/>"
    bool isClosed;
    Text name;
    Text attributes;
};

// What one tag, or a set of them, changes while it is open.
struct FormatChange {
    // Fields that the newer change leaves unset keep their older value, so changes have to be
    // added from the oldest to the newest.
    void Add(const FormatChange& newer)
    {
        font = newer.font ? newer.font : font;
        color = newer.color ? newer.color : color;
        alpha = newer.alpha ? newer.alpha : alpha;
        alignment = newer.alignment ? newer.alignment : alignment;
    }

    std::optional<ZStdFont> font;
    std::optional<ZStdColor> color;
    std::optional<uint8_t> alpha;
    std::optional<Block::Alignment> alignment;
};

// Nothing for a tag that is no format tag.
std::optional<FormatChange> GetFormatChange(const Tag& tag)
{
    static constexpr std::pair<Text, FormatChange> formatTags[] = {
        {u"b", {.font = ZStdFont::Bold}},
        {u"i", {.font = ZStdFont::Italic}},
        {u"l1", {.font = ZStdFont::Large1}},
        {u"l2", {.font = ZStdFont::Large2}},
        {u"l3", {.font = ZStdFont::Large3}},
        {u"header1", {.font = ZStdFont::Large1}},
        {u"header2", {.font = ZStdFont::Large2}},
        {u"cred", {.color = ZStdColor::Red}},
        {u"cgreen", {.color = ZStdColor::Green}},
        {u"cblue", {.color = ZStdColor::Blue}},
        {u"alpha", {.alpha = 255}},
        {u"left", {.alignment = Block::Alignment::Left}},
        {u"center", {.alignment = Block::Alignment::Center}},
        {u"right", {.alignment = Block::Alignment::Right}},
    };
    for (auto [name, change] : formatTags) {
        if (!tag.Is(name))
            continue;
        // Only the "alpha" entry has an alpha, so "value" is ignored on the other tags. A value of
        // 100 is raised to 170, and without a value the text is opaque.
        if (const auto value = tag.Find(u"value"); value && change.alpha)
            change.alpha = uint8_t(std::clamp<int64_t>(ParseInt(*value), MinAlpha, 255));
        // Added last, so the attribute also beats the colour that "cred", "cgreen" or "cblue"
        // bring along.
        change.Add({.color = tag.FindWord<ZStdColor>(u"color", ZStdColorNames)});
        return change;
    }
    return {};
}

class MarkupReader {
public:
    std::vector<ZRichTextRow> Read(Text markup);

private:
    struct OpenTag {
        Text name;
        FormatChange change;
        bool isInCell;
    };
    struct TagSet {
        Text name;
        std::vector<Tag> tags;
    };

    void ReadText(Text text);
    void ReadStartTag(const Tag& tag);
    void ReadEndTag(const Tag& tag);
    void ReadTagOfSet(const Tag& tag);
    void ReadImage(const Tag& tag);

    void OpenFormat(Text name, std::span<const Tag> tags);
    void CloseFormat(Text name);
    void UpdateFormat();
    ZRichTextFormat GetFormat() const { return {m_format.font, m_format.color, m_format.alpha.value_or(255)}; }

    // An open paragraph that is still empty gives way to the new block.
    Block& BeginBlock(Block::Kind kind);
    Block& BeginParagraph(const Tag& tag);
    void AddItem(Item::Kind kind, int32_t value, const ZRichTextFormat& format);
    void BreakLine();
    void EndParagraph();
    std::vector<Block> TakeBlocks();

    void BeginRow();
    void BeginCell();
    void EndCell();
    void EndRow();

    std::vector<ZRichTextRow> m_rows;
    // The blocks of the open cell, or those since the last table row.
    std::vector<Block> m_blocks;
    // While this is set, the last of m_blocks is the open paragraph, which takes new items.
    bool m_isInParagraph = false;
    bool m_isInCell = false;
    // A row can be open without a cell, but no cell without a row. Between cells m_blocks is
    // empty, since beginning a block there opens a cell first.
    bool m_isInRow = false;

    std::vector<OpenTag> m_openTags;
    FormatChange m_format;
    std::vector<TagSet> m_tagSets;
    std::optional<TagSet> m_unfinishedSet;
};

std::vector<ZRichTextRow> MarkupReader::Read(Text markup)
{
    size_t textStart = 0;
    for (size_t start = 0; (start = markup.find('<', start)) != Text::npos;) {
        // The search stops at the next "<" as well. In "1 < 2 <b>" the first "<" meets another
        // one, so it stays text and the second starts the tag.
        const size_t end = markup.find_first_of(u"<>", ++start);
        if (end == Text::npos)
            break;
        // Since an end was found, the character after "<" and the one after a slash exist.
        if (markup[end] != '>' || !IsLetter(markup[start + (markup[start] == '/')]))
            continue;
        ReadText(markup.substr(textStart, start - 1 - textStart));
        const Tag tag(markup.substr(start, end - start));
        if (m_unfinishedSet)
            ReadTagOfSet(tag);
        else if (tag.isEnd)
            ReadEndTag(tag);
        else
            ReadStartTag(tag);
        start = textStart = end + 1;
    }
    ReadText(markup.substr(textStart));
    EndRow();
    return std::move(m_rows);
}

void MarkupReader::ReadText(Text text)
{
    const bool isBetweenCells = m_isInRow && !m_isInCell && std::ranges::all_of(text, IsBlank);
    if (m_unfinishedSet || isBetweenCells)
        return;
    // Entities are replaced only after the tags were found, so "&lt;b&gt;" appears as text and
    // opens nothing.
    for (const char16_t c : UnescapeXmlText(text)) {
        if (c == '\n')
            BreakLine();
        else if (c != '\r')
            AddItem(Item::Kind::Character, std::max(c, u' '), GetFormat());
    }
}

void MarkupReader::ReadStartTag(const Tag& tag)
{
    if (GetFormatChange(tag)) {
        // Messages write "<b>Title<b>".
        if (tag.Is(u"b") && !m_openTags.empty() && tag.Is(m_openTags.back().name))
            CloseFormat(tag.name);
        else if (!tag.isClosed)
            OpenFormat(tag.name, {&tag, 1});
    } else if (tag.Is(u"p")) {
        // The open paragraph is closed without EndParagraph, so an empty one stays: "a<p><p>b" has
        // an empty line in the middle, where "<li>" would take the empty paragraph over.
        m_isInParagraph = false;
        BeginParagraph(tag);
    } else if (tag.Is(u"li")) {
        Block& paragraph = BeginParagraph(tag);
        paragraph.isIndented = paragraph.hasBullet = true;
    } else if (tag.Is(u"s")) {
        BeginBlock(Block::Kind::Gap);
    } else if (tag.Is(u"hline")) {
        // Replaces the colour of the open tags even if the attribute is missing, since a rule
        // without a colour is painted faint.
        BeginBlock(Block::Kind::Rule).format.color = tag.FindWord<ZStdColor>(u"color", ZStdColorNames);
    } else if (tag.Is(u"spacer")) {
        AddItem(Item::Kind::Spacer, 0, GetFormat());
    } else if (tag.Is(u"img")) {
        ReadImage(tag);
    } else if (tag.Is(u"tr")) {
        BeginRow();
        ZRichTextRow& row = m_rows.back();
        row.height = tag.FindSize(u"height");
        row.padding = tag.FindSize(u"padding").value_or(row.padding);
        row.cellSpace = tag.FindSize(u"cellspaces").value_or(row.cellSpace);
    } else if (tag.Is(u"td")) {
        // In a full row the tag is skipped, and what follows it lands in the last cell. Outside a
        // row BeginCell opens one.
        if (m_isInRow && m_rows.back().cells.size() == MaxCellsInRow)
            return;
        static constexpr const char* alignmentNames[] = {"top", "center", "bottom", "fill"};
        using enum ZRichTextCell::Alignment;
        constexpr ZRichTextCell::Alignment alignments[] = {Top, Center, Bottom, Center};
        BeginCell();
        ZRichTextCell& cell = m_rows.back().cells.back();
        cell.width = tag.FindSize(u"width");
        cell.padding = tag.FindSize(u"padding").value_or(cell.padding);
        cell.alignment = alignments[tag.FindWord<size_t>(u"valign", alignmentNames).value_or(0)];
        cell.isAutoSized = tag.HasFlag(u"autosize");
    } else if (tag.Is(u"tagset")) {
        if (!tag.isClosed)
            m_unfinishedSet = TagSet{tag.Find(u"name").value_or(u"")};
    } else {
        // Built-in names are tested before, so a set can't replace them. A tag that is neither is
        // dropped, and the text around it stays.
        const auto set = std::ranges::find_if(m_tagSets, [&](const TagSet& set) { return tag.Is(set.name); });
        if (set != m_tagSets.end() && !tag.isClosed)
            OpenFormat(tag.name, set->tags);
    }
}

void MarkupReader::ReadEndTag(const Tag& tag)
{
    if (tag.Is(u"li")) {
        EndParagraph();
    } else if (tag.Is(u"td")) {
        // A full row keeps its last cell open for the text that follows.
        if (m_isInCell && m_rows.back().cells.size() < MaxCellsInRow)
            EndCell();
    } else if (tag.Is(u"tr")) {
        if (m_isInRow)
            EndRow();
    } else {
        CloseFormat(tag.name);
    }
}

// While a set is unfinished, text is dropped and only "</tagset>" ends it.
void MarkupReader::ReadTagOfSet(const Tag& tag)
{
    TagSet& set = *m_unfinishedSet;
    if (!tag.isEnd) {
        if (set.tags.size() < MaxTagsInSet && (tag.Is(u"p") || GetFormatChange(tag))) {
            // The attributes are read again at every use of the set.
            constexpr size_t MaxAttributesLength = 128;
            Text& attributes = set.tags.emplace_back(tag).attributes;
            attributes = attributes.substr(0, MaxAttributesLength);
        }
    } else if (tag.Is(u"tagset")) {
        // The old set goes first, so that a new definition of its name fits in even when the limit
        // is reached.
        std::erase_if(m_tagSets, [&](const TagSet& old) { return EqualNoCase(old.name, set.name); });
        if (m_tagSets.size() < MaxTagSets)
            m_tagSets.push_back(std::move(set));
        m_unfinishedSet.reset();
    }
}

void MarkupReader::ReadImage(const Tag& tag)
{
    ZRichTextFormat format = GetFormat();
    if (const auto color = tag.FindWord<ZStdColor>(u"color", ZStdColorNames))
        format.color = color;
    if (const auto icon = tag.FindWord<int32_t>(u"icon", ZStdIconNames))
        AddItem(Item::Kind::Icon, *icon, format);
    else if (const auto bitmap = tag.FindWord<int32_t>(u"bitmap", ZStdBitmapNames))
        AddItem(Item::Kind::Bitmap, *bitmap, format);
    else if (const auto number = tag.Find(u"number"))
        AddItem(Item::Kind::Image, int32_t(ParseInt(*number)), format);
}

void MarkupReader::OpenFormat(Text name, std::span<const Tag> tags)
{
    if (m_openTags.size() == MaxOpenTags)
        return;
    m_openTags.push_back({name, {}, m_isInCell});
    for (const Tag& tag : tags) {
        const FormatChange change = GetFormatChange(tag).value_or(FormatChange{});
        m_openTags.back().change.Add(change);
        // The format has to be up to date before a paragraph begins, because the paragraph takes
        // its alignment from it. In a set of "p" and "center", the first begins a paragraph and
        // the second finds it empty and only centres it.
        m_format.Add(change);
        if (tag.Is(u"p"))
            m_isInParagraph = false;
        if (tag.Is(u"p") || change.alignment)
            BeginParagraph(tag);
    }
    // Beginning a paragraph may have opened the cell.
    m_openTags.back().isInCell = m_isInCell;
}

// Removes only the newest open tag of that name, so tags may close in another order than they
// opened: after "<cred><b></cred>" the text stays bold. Without such a tag nothing happens.
void MarkupReader::CloseFormat(Text name)
{
    const auto newest = std::find_if(
        m_openTags.rbegin(), m_openTags.rend(), [&](const OpenTag& open) { return EqualNoCase(open.name, name); });
    if (newest == m_openTags.rend())
        return;
    // Text after "</center>" belongs to a new paragraph, even without a line break.
    if (newest->change.alignment)
        EndParagraph();
    m_openTags.erase(std::prev(newest.base()));
    UpdateFormat();
}

void MarkupReader::UpdateFormat()
{
    // Adding up again brings back what the removed tag had covered: after
    // "<cred><cgreen></cgreen>" the text is red.
    m_format = {};
    for (const OpenTag& open : m_openTags)
        m_format.Add(open.change);
}

Block& MarkupReader::BeginBlock(Block::Kind kind)
{
    if (m_isInRow && !m_isInCell)
        BeginCell();
    EndParagraph();
    m_isInParagraph = kind == Block::Kind::Paragraph;
    return m_blocks.emplace_back(
        Block{.kind = kind, .alignment = m_format.alignment.value_or(Block::Alignment::Left), .format = GetFormat()});
}

Block& MarkupReader::BeginParagraph(const Tag& tag)
{
    // "<li><center>" is one paragraph with both.
    const bool isReused = m_isInParagraph && m_blocks.back().items.empty();
    Block& paragraph = isReused ? m_blocks.back() : BeginBlock(Block::Kind::Paragraph);
    paragraph.alignment = m_format.alignment.value_or(Block::Alignment::Left);
    paragraph.isSingleLine |= tag.HasFlag(u"singleline");
    paragraph.isBand |= tag.HasFlag(u"invert");
    return paragraph;
}

void MarkupReader::AddItem(Item::Kind kind, int32_t value, const ZRichTextFormat& format)
{
    if (!m_isInParagraph)
        BeginBlock(Block::Kind::Paragraph);
    m_blocks.back().items.push_back({kind, value, format});
}

// The next line is a paragraph of the same form.
void MarkupReader::BreakLine()
{
    // A line break after a closed paragraph just begins the next one, so a line break right after
    // "</center>" makes no empty line.
    if (!m_isInParagraph) {
        BeginBlock(Block::Kind::Paragraph);
        return;
    }
    const Block& line = m_blocks.back();
    // hasBullet is left out, so the further lines of a list entry are indented without a bullet of
    // their own.
    m_blocks.push_back({.alignment = line.alignment,
        .isSingleLine = line.isSingleLine,
        .isBand = line.isBand,
        .isIndented = line.isIndented,
        .format = GetFormat()});
}

void MarkupReader::EndParagraph()
{
    if (std::exchange(m_isInParagraph, false) && m_blocks.back().items.empty())
        m_blocks.pop_back();
}

// Without the empty lines at both ends and beside gaps.
std::vector<Block> MarkupReader::TakeBlocks()
{
    m_isInParagraph = false;
    std::vector<Block> blocks;
    const auto dropEmptyEnd = [&] {
        while (!blocks.empty() && blocks.back().IsEmptyParagraph())
            blocks.pop_back();
    };
    for (Block& block : std::exchange(m_blocks, {})) {
        // Of the blocks empty, "a", empty, gap, empty, "b" and empty, only "a", the gap and "b"
        // remain.
        if (block.kind == Block::Kind::Gap)
            dropEmptyEnd();
        if (!block.IsEmptyParagraph() || (!blocks.empty() && blocks.back().kind != Block::Kind::Gap))
            blocks.push_back(std::move(block));
    }
    dropEmptyEnd();
    return blocks;
}

void MarkupReader::BeginRow()
{
    // Blocks read before the table become rows first, which keeps the order of the document.
    EndRow();
    m_rows.emplace_back();
    m_isInRow = true;
}

void MarkupReader::BeginCell()
{
    if (!m_isInRow)
        BeginRow();
    EndCell();
    m_rows.back().cells.emplace_back();
    m_isInCell = true;
}

void MarkupReader::EndCell()
{
    if (!std::exchange(m_isInCell, false))
        return;
    m_rows.back().cells.back().blocks = TakeBlocks();
    // Tags left open in a cell end with it, while those opened before it still apply to the next
    // cell.
    std::erase_if(m_openTags, [](const OpenTag& open) { return open.isInCell; });
    UpdateFormat();
}

// Outside a table row, the blocks that were read become rows.
void MarkupReader::EndRow()
{
    // Has to come before TakeBlocks. Otherwise the blocks of an open cell would become rows of
    // their own.
    EndCell();
    m_isInRow = false;
    for (Block& block : TakeBlocks())
        m_rows.emplace_back().cells.emplace_back().blocks.push_back(std::move(block));
}

}

std::vector<ZRichTextRow> ReadMarkup(std::u16string_view markup)
{
    return MarkupReader().Read(markup.substr(0, MaxMarkupLength));
}
