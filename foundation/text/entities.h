#pragma once
#include "foundation/text/string.h"

// "&", "<", ">", "'", the double quote and the line feed as "&amp;", "&lt;", "&gt;", "&apos;", "&quot;" and "&#10;".
ZString EscapeXmlText(const ZString& text);
// Back again; every other reference stays as it is. A missing ";" costs the character in its place.
ZString UnescapeXmlText(const ZString& text);
