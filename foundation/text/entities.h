#pragma once
#include "foundation/text/string.h"

// "&", "<", ">", "'", the double quote and the line feed as "&amp;", "&lt;", "&gt;", "&apos;", "&quot;" and "&#10;".
ZString EscapeXmlText(const ZString& text);
// Undoes EscapeXmlText; other references stay. Where the ";" is missing, the character in its place is lost.
ZString UnescapeXmlText(const ZString& text);
