/*
 * Replaces special characters by references and back, using one table for both directions, and
 * turns HTML into plain text. The replacing functions copy the stretches between two finds in one
 * piece; "copied" is where the text not yet taken over begins. If it is still 0 at the end,
 * nothing was found and the text stays as it was. HtmlToText builds on the others, and the order
 * of its steps matters.
 */
#include "foundation/text/entities.h"
#include "foundation/text/fold.h"
#include <algorithm>

struct Entity {
    char16_t character;
    std::u16string_view name;
};

static constexpr Entity entities[] = {
    {u'&', u"amp"},
    {u'<', u"lt"},
    {u'>', u"gt"},
    {u'\'', u"apos"},
    {u'"', u"quot"},
    {u'\n', u"#10"},
};

ZString EscapeXmlText(const ZString& text)
{
    const std::u16string_view view = text;
    ZString escaped;
    size_t copied = 0;
    // Each round ends with both positions behind the replaced character. In "a<b" the first round
    // adds "a" and "&lt;" and leaves both at 2, from where the "b" is added at the end.
    for (size_t i = 0; (i = view.find_first_of(u"&<>'\"\n", i)) != view.npos; copied = ++i) {
        escaped += view.substr(copied, i - copied);
        for (auto& entity : entities)
            if (view[i] == entity.character)
                (escaped += u'&').Append(entity.name) += u';';
    }
    return copied ? escaped += view.substr(copied) : text;
}

// The entity that the text after a "&" begins with, or null.
static const Entity* FindEntity(std::u16string_view text)
{
    for (const Entity& entity : entities) {
        if (!EqualNoCaseFolded(text.substr(0, entity.name.size()), entity.name))
            continue;
        text.remove_prefix(entity.name.size());
        // "#10" is also the beginning of "#100", which is another character and has to stay.
        const bool isOtherNumber = entity.character == '\n' && !text.empty() && text[0] >= '0' && text[0] <= '9';
        return isOtherNumber ? nullptr : &entity;
    }
    return nullptr;
}

ZString UnescapeXmlText(const ZString& text)
{
    const std::u16string_view view = text;
    ZString plain;
    size_t copied = 0;
    for (size_t i = 0; (i = view.find(u'&', i)) != view.npos;) {
        const size_t reference = i++;
        if (const Entity* entity = FindEntity(view.substr(i))) {
            plain += view.substr(copied, reference - copied);
            plain += entity->character;
            // The 1 is for the ";". In "a&amp" it would lead to 6, behind the end at 5, where
            // substr throws; hence the minimum. What was replaced isn't looked at again:
            // "&amp;lt;" gives "&lt;".
            i = copied = std::min(view.size(), i + entity->name.size() + 1);
        }
    }
    return copied ? plain += view.substr(copied) : text;
}

static void ReplaceAllNoCase(ZString& text, std::u16string_view old, std::u16string_view replacement)
{
    int32_t copied = 0;
    ZString result;
    // The search goes on behind each find in the old text, so replacements are never searched.
    for (int32_t found; (found = text.FindNoCase(old, copied)) >= 0; copied = found + int32_t(old.size()))
        result.Append(text.View().substr(size_t(copied), size_t(found - copied))).Append(replacement);
    if (copied)
        text = std::move(result.Append(text.View().substr(size_t(copied))));
}

ZString ZString::HtmlToText(const ZString& html)
{
    ZString text = html;
    // Before the tags are removed, since these would go with them and leave no line break.
    for (const char16_t* lineBreak : {u"<br />", u"<br/>", u"<br>"})
        ReplaceAllNoCase(text, lineBreak, u"\n");
    ZString plain;
    int32_t copied = 0;
    for (int32_t tag; (tag = text.Find(u'<', copied)) >= 0;) {
        const int32_t end = text.Find(u'>', tag);
        // A "<" that nothing closes is no tag: it stays, with all that follows.
        if (end < 0)
            break;
        plain += text.Mid(copied, tag - copied);
        copied = end + 1;
    }
    plain += text.Mid(copied);
    // Before the references are replaced, so that a ">" written as "&gt;" survives.
    plain.ReplaceAll(u">", u"");
    text = UnescapeXmlText(plain);
    ReplaceAllNoCase(text, u"&nbsp;", u" ");
    return text;
}
