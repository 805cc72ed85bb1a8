#pragma once
#include "install/apply/dialogs.h"

class ZXmlItem;

enum class ZOldInstallations { None, Removed, KeptByUser };

// Products that an older kind of installer has put on the machine make room before new ones come. The installer
// definition names them. Their own setup removes them, if the user agrees; a silent run deletes their folders.
ZOldInstallations RemoveOldInstallations(const ZXmlItem& definition, ZDialogs& dialogs, bool silent);
