#include "apps/manager/catalogue_loading.h"
#include "data/file/file.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/exception.h"
#include "runtime/log.h"
#include <algorithm>

namespace {

// The user hears the problem; the details go to the log.
template <class Read> void ReadOrThrow(const char* problem, Read&& read)
{
    try {
        read();
    } catch (const ZException& exception) {
        WriteToLog(exception.GetMessage());
        throw ZException(problem);
    }
}

// What comes in place of a list may be sound XML, too.
void CheckHolds(const ZXmlItem& list, std::initializer_list<const char*> items)
{
    if (list.GetSubItemCount() && std::ranges::none_of(items, [&](const char* name) { return list.FindSubItem(name); }))
        throw ZException("The list holds nothing that belongs there.", ZErrorCode::CorruptContent);
}

class CatalogueDownload {
public:
    CatalogueDownload(
        ZServer& server, const std::function<void(const ZString&)>& onProblem, const std::function<bool()>& isAborted)
        : m_server(server)
        , m_onProblem(onProblem)
        , m_isAborted(isAborted)
    {
    }

    void FetchDefinition(ZXmlItem& definition)
    {
        if (!Fetch("ZInstallerDefinition.zbx", "Could not download file InstallerDefinition.zbx."))
            return;
        try {
            return definition.LoadZbx(m_content);
        } catch (const ZException&) {
            definition.Clear();
        }
        WriteToLog(
            "Could not load file InstallerDefinition.zbx, re-downloading InstallerDefinition.install instead ...");
        if (!Fetch("ZInstallerDefinition.install", "Could not download file InstallerDefinition.install."))
            return;
        try {
            definition.LoadChecked(m_content);
            CheckHolds(definition, {"category", "files", "directory"});
        } catch (const ZException& exception) {
            definition.Clear();
            throw ZException("Could not load file InstallerDefinition.install.\nPlease re-install the app.\n\nError: "
                + exception.GetMessage()
                + "\n\nInstallerDefinition.zbx is probably corrupt, please reinstall the app.");
        }
    }

    void FetchAddonList(ZXmlItem& addonList)
    {
        if (!Fetch("PRODUCTSX.xml", "Could not download the list of available addons."))
            return;
        ZString address;
        ReadOrThrow("Downloaded list of available addons - PRODUCTSX.xml is corrupt.", [&] {
            addonList.LoadChecked(m_content);
            address = addonList.GetAttributeText("server");
            if (address.IsEmpty())
                throw ZException("The list names no server.", ZErrorCode::CorruptContent);
        });
        // The file is sound when its address is refused.
        m_server.SetAddress(address);
    }

    void FetchDatabase(ZXmlItem& database)
    {
        if (Fetch(
                "ZINSTALLERDATABASE.xml", "Could not download the list of available packages - INSTALLERDATABASE.xml."))
            ReadOrThrow("Downloaded list of available packages - INSTALLERDATABASE.xml is corrupt.", [&] {
                database.LoadChecked(m_content);
                CheckHolds(database, {"packages", "versions"});
            });
    }

private:
    bool Fetch(const char* name, const ZString& problem)
    {
        try {
            m_server.DownloadToStream(ZString("/download/") + name, m_content, m_isAborted);
            m_content.Seek(0);
            return true;
        } catch (const ZException& exception) {
            m_onProblem(problem + "\nPlease check your internet connection.\n\n" + exception.GetMessage());
            return false;
        }
    }

    ZServer& m_server;
    const std::function<void(const ZString&)>& m_onProblem;
    const std::function<bool()>& m_isAborted;
    ZMemoryStream m_content;
};

}

void DownloadCatalogue(ZServer& server, ZCatalogue& catalogue,
    const std::function<void(const ZString& message)>& onProblem, const std::function<bool()>& isAborted)
{
    CatalogueDownload download(server, onProblem, isAborted);
    download.FetchDefinition(catalogue.installerDefinition);
    download.FetchAddonList(catalogue.addonList);
    download.FetchDatabase(catalogue.installerDatabase);
}

ZCatalogue LoadKeptCatalogue(const ZString& dataFolder, bool isForRemoval)
{
    ZCatalogue catalogue;
    if (Attempt("Load definition",
            [&] { catalogue.installerDefinition = LoadCatalogueFile(dataFolder, ZCatalogue::DefinitionFile); }))
        WriteToLog("\nFile InstallerDefinition.zbx loaded successfully.\n");
    const auto loadAddons = [&] {
        catalogue.addonList = LoadCatalogueFile(dataFolder, ZCatalogue::AddonListFile);
        WriteToLog("\nOFFLINE mode: PRODUCTSX.xml successfully loaded.");
    };
    if (isForRemoval)
        Attempt("Load addons", loadAddons);
    else if (ZFile::Exists(ZFile::CombinePath(dataFolder, ZCatalogue::AddonListFile)))
        ReadOrThrow("List of available addons is corrupt, please reinstall ZHarborkeep.", loadAddons);
    try {
        catalogue.installerDatabase = LoadCatalogueFile(dataFolder, ZCatalogue::DatabaseFile);
    } catch (const ZException& exception) {
        WriteToLog(
            "Cannot load file INSTALLERDATABASE.zbx, offline data probably not loaded yet. " + exception.GetMessage());
    }
    return catalogue;
}
