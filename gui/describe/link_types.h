#pragma once
#include "gui/describe/value_link.h"
#include <memory>

// A new link of the type that a description's "type" attribute names, such as "int", "frequency" or "stdicon", before
// its ReadDescription. Null for an unknown type.
std::unique_ptr<ZValueLink> CreateValueLink(std::u16string_view type);
// The link that an element describes; null for an unknown type. Throws when the element has no "type".
std::unique_ptr<ZValueLink> ReadValueLink(const ZXmlItem& item);
