#pragma once
#include "foundation/string.h"

// The folder of an older program of the house, to remove it by its own setup program. It is found by the list of
// installed software, or else among the programs. Throws when there is none.
ZString GetSoftwareInstallationPath(const ZString& product);

// The list of installed software is part of a registry, the file "registry.xml" in the folder for data:
//
//     <registry>
//       <key path="software\microsoft\windows\currentversion\uninstall\Product">
//         <value name="UninstallString" type="1" data="/home/ann/.local/opt/Product/setup.exe"/>
//       </key>
//     </registry>
//
// Types: 1 and 2 text, 7 lines of text (the first counts), 4 and 11 signed numbers of 32 and 64 bits. Any other reads as
// an empty text. Throws without such a key or value.
ZString ReadRegistryValue(const ZString& file, const ZString& key, const ZString& name);
