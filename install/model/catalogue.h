#pragma once
#include "data/tree/xml_item.h"

// What a server offers. The manager keeps a copy for starts without a connection, and offline data holds one.
struct ZCatalogue {
    // The names of a copy's files.
    static constexpr const char* DefinitionFile = "ZInstallerDefinition.zbx";
    static constexpr const char* AddonListFile = "PRODUCTSX.xml";
    static constexpr const char* DatabaseFile = "ZINSTALLERDATABASE.zbx";

    // Categories with their plug-ins, folders, and the packages ("files").
    ZXmlItem installerDefinition;
    ZXmlItem addonList;
    // The versions of each package.
    ZXmlItem installerDatabase;

    bool HasDatabase() const;

    // Writes the copy, the database last: a folder without that is known to be incomplete. Throws when it can't.
    void Save(const ZString& folder) const;
};

// One file of a copy. Throws when it is missing or damaged.
ZXmlItem LoadCatalogueFile(const ZString& folder, const char* name);

// Of a package's item "files" in the definition: its folder, on the server and below the manager's data folder, and
// its name, in the database and the settings.
ZString GetPackageFolder(const ZXmlItem& files);
ZString GetPackageName(const ZXmlItem& files);
