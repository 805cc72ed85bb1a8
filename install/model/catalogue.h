#pragma once
#include "data/tree/xml_item.h"

// What a server offers. The manager keeps a copy for starts without a connection, and offline data holds one.
struct ZCatalogue {
    // The file names of a saved catalogue.
    static constexpr const char* DefinitionFile = "ZInstallerDefinition.zbx";
    static constexpr const char* AddonListFile = "PRODUCTSX.xml";
    static constexpr const char* DatabaseFile = "ZINSTALLERDATABASE.zbx";

    // Categories with their plug-ins, folders, and the packages ("files").
    ZXmlItem installerDefinition;
    ZXmlItem addonList;
    // The versions of each package.
    ZXmlItem installerDatabase;

    bool HasDatabase() const;

    // Saves the three files, the database last: a folder without the database is known to be incomplete. A list of
    // addons that couldn't be fetched is left out. Throws when it can't.
    void Save(const ZString& folder) const;
};

// Reads one file of a saved catalogue. Throws when it is missing or damaged.
ZXmlItem LoadCatalogueFile(const ZString& folder, const char* name);

// Both take a package's item "files" of the definition. The folder is the same on the server and below the manager's
// data folder; the name is the package's key in the database and in the settings.
ZString GetPackageFolder(const ZXmlItem& files);
ZString GetPackageName(const ZXmlItem& files);

// Tells which plug-ins bring a package, by the "flags" of its item "files".
enum class ZPackageGroup {
    // Any.
    All,
    // Any, but it has files for each plug-in, and only those of the chosen ones are installed.
    ByPlugin,
    // Any, if the user wants the factory instruments.
    Optional,
    // Those with the same flags, or with their name in the package's. For every text that names none of the above.
    Some,
};
ZPackageGroup FindPackageGroup(const ZString& flags);
