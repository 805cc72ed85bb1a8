#pragma once
#include "foundation/text/string.h"

class ZXmlItem;

// The desktop's clipboard. Main thread only; failures throw.

void CopyToClipboard(const ZString& text);
// With line feeds for all line ends, and without control characters but those and tabs. Throws when the clipboard holds
// no text.
ZString GetClipboardText();

// Bytes in any format, which a name such as "image/png" tells.
struct ZClipboard {
    // No bytes leave the clipboard as it is.
    static void SetData(const ZString& format, const std::string& bytes);
    static std::string GetData(const ZString& format);
};

// As text XML, or compact in the "$" form.
void CopyToClipboard(const ZXmlItem& tree, bool compact);
// Any form of a tree; an empty text clears it. The tree stays as it is when the text is no whole tree, which throws.
void PasteFromClipboard(ZXmlItem& tree);
