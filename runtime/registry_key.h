#pragma once
#include "data/tree/xml_item.h"

// Names a key of the registry; the empty one is its root.
struct ZRegistryHandle {
    ZString path;
};

// Reads the registry that older programs of the house are listed in: the file "registry.xml" in the folder for data.
// Without that file it is empty. The case of names doesn't count.
//
//     <registry>
//       <key path="software\microsoft\windows\currentversion\uninstall\Product">
//         <value name="UninstallString" type="1" data="/home/ann/.local/opt/Product/setup.exe"/>
//       </key>
//     </registry>
class ZRegistryKey {
public:
    // The name may have several parts with "\" between them. Throws without such a key, and keeps the one it held.
    void Open(const ZRegistryHandle& parent, const ZString& name);
    void Close() { *this = {}; }
    // To open a key below this one.
    const ZRegistryHandle& GetHandle() const { return m_handle; }

    // Types 1 and 2 are text, 7 lines of text (the first counts), 4 and 11 signed numbers of 32 and 64 bits. Any other
    // reads as an empty text. Throws without such a value.
    ZString GetValue(const ZString& name) const;

private:
    ZRegistryHandle m_handle;
    ZXmlItem m_values;
};
