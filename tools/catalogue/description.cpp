/*
 * Reads a catalogue description from XML and refuses it at the first thing that the table Elements
 * doesn't allow. The constructor loads the whole file and lets expat drive Builder, which makes
 * the tree and notes the line of each item; then Check walks the tree from the root down. Check
 * also replaces each attribute by what ReadValue gives, so whoever reads the tree later finds full
 * paths for sources and pictures. Syntax errors take their line from the parser, those of Check
 * from m_lines by way of At, so the tree must be complete before Check runs.
 */
#include "tools/catalogue/description.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/safe_path.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/format.h"
#include <algorithm>
#include <expat.h>
#include <regex>

namespace {

// Selects the test in ReadValue. Only the last three kinds change a value, into a full path; the
// others keep the text as it was written.
enum class Kind {
    Text,
    // Not empty, and no path that leads out of a folder.
    Name,
    // A number or a switch.
    Number,
    // From 1 to 99 without a leading zero, so "07" is refused.
    Columns,
    // Numbers with ";" between them.
    Numbers,
    Version,
    // A file or folder, seen from the description.
    Source,
    Picture,
    PngPicture,
};

struct Attribute {
    const char* name;
    Kind kind = Kind::Text;
    bool isRequired = false;
};
constexpr bool Required = true;

// An element is known by its name and its parent together: <item> directly in <catalogue> is
// refused, since its row names "category". An empty parent marks the outermost element.
struct Element {
    const char* name;
    const char* parent;
    std::initializer_list<Attribute> attributes;
    bool hasText = false;
};
constexpr bool HasText = true;

constexpr Element Elements[] = {
    {"catalogue", "", {{"hostsVST"}, {"hostsVST3"}}},
    {"category", "catalogue",
        {{"name", Kind::Name, Required}, {"columns", Kind::Columns, Required}, {"hidden", Kind::Number}}},
    {"item", "category",
        {{"name", Kind::Name, Required}, {"namevisual"}, {"postfix"}, {"picture", Kind::PngPicture}, {"about"},
            {"bundles", Kind::Numbers}, {"minkernel", Kind::Version}, {"beta", Kind::Number}, {"flags"},
            {"all", Kind::Number}},
        HasText},
    {"bundle", "catalogue",
        {{"name", Kind::Name, Required}, {"id", Kind::Number, Required}, {"highlight", Kind::Number}}},
    {"directory", "catalogue",
        {{"id", Kind::Name, Required}, {"default", Kind::Text, Required}, {"defaultprefix", Kind::Text, Required},
            {"windows", Kind::Number}}},
    {"files", "catalogue",
        {{"path", Kind::Name, Required}, {"source", Kind::Source, Required}, {"destination", Kind::Text, Required},
            {"name"}, {"flags"}, {"archmin"}, {"archmax"}, {"mac", Kind::Number}}},
    {"uninstall", "catalogue", {}, HasText},
    // An attribute with the name of a type shows an addon with that type, too.
    {"addon", "catalogue",
        {{"name", Kind::Name, Required}, {"source", Kind::Source, Required}, {"type", Kind::Name},
            {"product", Kind::Name}, {"picture", Kind::Picture}, {"www"}, {"size"}, {"price"},
            {"essential", Kind::Number}, {"beta", Kind::Number}, {"minversion", Kind::Version}},
        HasText},
    {"update", "addon", {{"version", Kind::Number, Required}, {"source", Kind::Source, Required}, {"size"}}},
    {"manager", "catalogue", {{"version", Kind::Version, Required}, {"source", Kind::Source, Required}}},
};

// The whole text must match, not just a part of it.
bool Matches(const ZString& text, const char* pattern)
{
    return std::regex_match(text.ToUtf8(), std::regex(pattern));
}

// Gives the value as the catalogue wants it.
ZString ReadValue(const ZString& text, Kind kind, const ZString& folder)
{
    switch (kind) {
    case Kind::Text: break;
    // The joined path is dropped. The call is here for what it throws, and the name stays as it
    // is.
    case Kind::Name: JoinUntrustedPath("/", text); break;
    case Kind::Number:
        // At most 999999, so the number fits into 32 bits. A sign or a seventh digit is refused.
        if (!Matches(text, R"(\d{1,6})"))
            throw ZException("Write a whole number.");
        break;
    case Kind::Columns:
        if (!Matches(text, R"([1-9]\d?)"))
            throw ZException("Write a number from 1 to 99.");
        break;
    case Kind::Numbers:
        // "1;12" passes; "1;", ";1" and an empty text don't.
        if (!Matches(text, R"(\d+(;\d+)*)"))
            throw ZException("Write numbers with \";\" between them.");
        break;
    case Kind::Version: CheckVersionForm(text); break;
    case Kind::Source:
    case Kind::Picture:
    case Kind::PngPicture: {
        const ZString path = text.StartsWith(u"/") ? text : ZFile::CombinePath(folder, text);
        // Empty text has a test of its own, since joined to the folder it could name the folder
        // itself, which exists.
        if (text.IsEmpty() || !ZFile::Exists(path))
            throw ZException(ZFormat("\"{0}\" doesn't exist.", path));
        if (kind == Kind::Picture && !ZFileFilterList::Images().Matches(path))
            throw ZException("Clients show pictures whose names end in .png or .jpg.");
        if (kind == Kind::PngPicture && !HasExtension(path, u"png"))
            throw ZException("The picture of a plug-in is a .png file.");
        return path;
    }
    }
    return text;
}

template <class Items> ZString ListNames(const Items& items)
{
    ZStringArray names;
    for (const auto& item : items)
        names.push_back(item.name);
    return names.empty() ? ZString("none") : Join(names, u", ");
}

ZString CollapseBlanks(std::string text)
{
    // Bytes of UTF-8 characters beyond ASCII are 0x80 or more. As a signed char they would be
    // negative and count as blanks, so the cast must stay.
    std::ranges::replace_if(text, [](char c) { return uint8_t(c) <= ' '; }, ' ');
    text.erase(std::unique(text.begin(), text.end(), [](char a, char b) { return a == ' ' && b == ' '; }), text.end());
    ZString collapsed = ZString::FromUtf8(text);
    collapsed.Trim();
    return collapsed;
}

}

// Makes the tree from what the parser meets. It is C, so nothing may be thrown through it.
class Description::Builder {
public:
    // The parser keeps the address of this object, which must therefore stay in place until
    // parsing ends. The handlers are static, as expat calls plain functions, and get the object
    // back as user data.
    Builder(Description& description, XML_Parser parser)
        : m_description(description)
        , m_parser(parser)
    {
        XML_SetUserData(parser, this);
        XML_SetElementHandler(parser, Begin, End);
        XML_SetCharacterDataHandler(parser, AddText);
    }

private:
    static void Begin(void* user, const char* name, const char** attributes)
    {
        Builder& self = *static_cast<Builder*>(user);
        ZXmlItem& root = self.m_description.m_root;
        // No open text means no open item: this is the root, which exists already.
        ZXmlItem& item = self.m_texts.empty() ? root : self.m_item->AddSubItem(ZString());
        item.SetName(ZString::FromUtf8(name));
        // expat gives names and values in turn, with a null pointer at the end.
        for (; *attributes; attributes += 2)
            item.SetAttribute(ZString::FromUtf8(attributes[0]), ZString::FromUtf8(attributes[1]));
        // The key is the item's address, so At works only for items of this very tree, not for
        // copies of them.
        self.m_description.m_lines[&item] = int64_t(XML_GetCurrentLineNumber(self.m_parser));
        // A child parts the words around it: "a<update/>b" gives "a b", not "ab".
        if (!self.m_texts.empty())
            self.m_texts.back() += ' ';
        self.m_texts.emplace_back();
        self.m_item = &item;
    }

    static void End(void* user, const char*)
    {
        Builder& self = *static_cast<Builder*>(user);
        // Mere indentation between children leaves the value unset, or Check would take it for
        // text where none is allowed.
        if (const ZString text = CollapseBlanks(std::move(self.m_texts.back())); !text.IsEmpty())
            self.m_item->SetValue(text);
        self.m_texts.pop_back();
        self.m_item = self.m_item->GetParent();
    }

    static void AddText(void* user, const char* text, int length)
    {
        // expat may deliver one text in several pieces, and none of them ends in a zero.
        static_cast<Builder*>(user)->m_texts.back().append(text, size_t(length));
    }

    Description& m_description;
    XML_Parser m_parser;
    ZXmlItem* m_item = nullptr;
    // Of the open items.
    std::vector<std::string> m_texts;
};

Description::Description(const ZString& path)
    : m_path(path)
{
    ZMemoryStream text;
    ZFileStream(path).CopyTo(text);
    const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser(XML_ParserCreate(nullptr), XML_ParserFree);
    Builder builder(*this, parser.get());
    // The last argument says that nothing follows, so a document that breaks off is an error, too.
    if (!XML_Parse(parser.get(), text.GetBytes().data(), int(text.GetSize()), true)) {
        // The index is -1 when the parser has no position, hence the max. The message quotes from
        // there up to the next blank.
        const std::string_view rest
            = text.GetBytes().substr(size_t(std::max(0l, XML_GetCurrentByteIndex(parser.get()))));
        throw ZException(GetPlace(int64_t(XML_GetCurrentLineNumber(parser.get())))
            + ZFormat("This is no XML: {0} at \"{1}\".", XML_ErrorString(XML_GetErrorCode(parser.get())),
                ZString::FromUtf8(rest.substr(0, rest.find_first_of(" \t\r\n")))));
    }
    Check(m_root, {});
}

ZString Description::GetPlace(int64_t line) const
{
    return ZFormat("{0}:{1}: ", m_path, line);
}

// Tests an item before its children and stops at the first problem.
void Description::Check(ZXmlItem& item, const ZString& parent)
{
    std::vector<Element> known;
    std::ranges::copy_if(Elements, std::back_inserter(known), [&](const Element& it) { return parent == it.parent; });
    const auto element = std::ranges::find(known, item.GetName(), &Element::name);
    // Looks at all addons, so the type may come from one further down. An addon without a type
    // counts as "ZTonewright".
    const auto isAddonType = [&](const ZString& name) {
        for (const ZXmlItem& addon : m_root.SubItems("addon"))
            if (EqualNoCaseFolded(addon.GetAttributeText("type", "ZTonewright"), name))
                return true;
        return false;
    };
    At(item, [&] {
        if (element == known.end())
            throw ZException(ZFormat("<{0}> isn't known {1}. Known: {2}.", item.GetName(),
                parent.IsEmpty() ? ZString("as the outermost element") : "in <" + parent + ">", ListNames(known)));
        for (ZXmlAttribute& attribute : item.GetAttributes()) {
            const ZString& name = attribute.key.GetName();
            const auto found = std::ranges::find(element->attributes, name, &Attribute::name);
            const bool isKnown = found != element->attributes.end();
            if (!isKnown && !(item.GetName() == "addon" && isAddonType(name)))
                throw ZException(ZFormat(
                    "\"{0}\" isn't known in <{1}>. Known: {2}.", name, item.GetName(), ListNames(element->attributes)));
            const ZString text = attribute.value.ToText();
            // The inner message gets the attribute here and the place from At: shop.xml:12:
            // columns="0": Write a number from 1 to 99.
            try {
                attribute.value = ReadValue(text, isKnown ? found->kind : Kind::Number, GetDirectory(m_path));
            } catch (const ZException& exception) {
                throw ZException(ZFormat("{0}=\"{1}\": {2}", name, text, exception.GetMessage()));
            }
        }
        // Only presence counts here: default="" passes, as free text may be empty.
        for (const Attribute& attribute : element->attributes)
            if (attribute.isRequired && !item.HasAttribute(attribute.name))
                throw ZException(ZFormat("<{0}> lacks \"{1}\".", item.GetName(), attribute.name));
        if (!element->hasText && !item.GetValue().IsEmpty())
            throw ZException(ZFormat("<{0}> holds no text: \"{1}\".", item.GetName(), item.GetValue().ToText()));
    });
    // Outside At, or a child's error would begin with the places of all its ancestors.
    for (ZXmlItem& subItem : item)
        Check(subItem, item.GetName());
}

void CheckVersionForm(const ZString& version)
{
    // "17", "17.02" and "17.02b" pass; "17.2" and "17.02B" don't.
    if (!Matches(version, R"(\d\d[a-z]?(\.\d\d[a-z]?)*)"))
        throw ZException(ZFormat("\"{0}\" is no version such as 17.02: each part has two digits, and may end in a "
                                 "small letter.",
            version));
}
