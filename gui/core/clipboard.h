#pragma once
#include "foundation/text/string.h"

class ZXmlItem;

// The desktop's clipboard. Main thread only; failures throw.

void CopyToClipboard(const ZString& text);
// With line feeds for all line ends, and without control characters but those and tabs. Throws when the clipboard holds
// no text.
ZString GetClipboardText();

// As text XML, or compact in the "$" form.
void CopyToClipboard(const ZXmlItem& tree, bool compact);
// Any form of a tree; an empty text clears it. The tree stays as it is when the text is no whole tree, which throws.
void PasteFromClipboard(ZXmlItem& tree);
