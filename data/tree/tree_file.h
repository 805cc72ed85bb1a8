#pragma once
#include "data/tree/xml_item.h"

// Writes a tree as text XML, for files that people read or edit. The old file stays whole until the new one is
// complete. (ZXmlItem::LoadFromFile reads it back; ZXmlItem::SaveToFile writes the compact form.)
void SaveXmlToFile(const ZXmlItem& tree, const ZString& path, bool compressed = false);

// Reads a tree of any form. Throws when the file is missing, damaged or cut off.
ZXmlItem LoadCheckedFromFile(const ZString& path);

// The user's setting to have text XML wherever the compact form would be written.
void SetZbxDisabled(bool disabled);
bool IsZbxDisabled();
