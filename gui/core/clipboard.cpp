#include "gui/core/clipboard.h"
#include "data/stream/memory_stream.h"
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "platform/window/window.h"

void ZClipboard::SetData(const ZString& format, const std::string& bytes)
{
    if (!bytes.empty() && !platform::window::setClipboardData(format.ToStoredUtf8(), bytes))
        throw ZException("Error accessing system clipboard. ");
}

std::string ZClipboard::GetData(const ZString& format)
{
    auto bytes = platform::window::clipboardData(format.ToStoredUtf8());
    if (!bytes)
        throw ZException("No data present in clipboard. ");
    return std::move(*bytes);
}

void CopyToClipboard(const ZString& text)
{
    if (!platform::window::setClipboardText(text.ToStoredUtf8()))
        throw ZException("Error accessing system clipboard. ");
}

ZString GetClipboardText()
{
    const auto bytes = platform::window::clipboardText();
    if (!bytes)
        throw ZException("No data present in clipboard. ");
    ZString text = ZString::FromUtf8(*bytes);
    text.ReplaceAll(u"\r\n", u"\n");
    text.ReplaceChar(u'\r', u'\n');
    text.RemoveControlChars();
    return text;
}

void CopyToClipboard(const ZXmlItem& tree, bool compact)
{
    if (compact)
        return CopyToClipboard(tree.SaveToText());
    ZMemoryStream stream;
    tree.SaveXmlText(stream);
    CopyToClipboard(ZString::FromUtf8(stream.GetBytes()));
}

void PasteFromClipboard(ZXmlItem& tree)
{
    ZString copied = GetClipboardText();
    copied.Trim();
    // A mail or a forum breaks the compact form into lines.
    if (copied.StartsWith(u"$"))
        for (const char16_t* gap : {u"\n", u" "})
            copied.ReplaceAll(gap, u"");
    const std::string text = copied.ToStoredUtf8();
    if (text.empty())
        return tree.Clear();
    ZMemoryStream stream(text.data(), int64_t(text.size()));
    ZXmlItem pasted;
    pasted.LoadChecked(stream);
    tree = std::move(pasted);
}
