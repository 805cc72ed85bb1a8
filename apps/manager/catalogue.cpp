#include "apps/manager/catalogue.h"
#include "data/file.h"
#include "data/file_stream.h"
#include "data/memory_stream.h"
#include "data/tree_file.h"
#include "foundation/exception.h"
#include "runtime/log.h"

namespace {

class Loader {
public:
    Loader(ZInstallModel& model, ZServer& server, const std::function<void(const ZString&)>& onProblem)
        : m_model(model)
        , m_server(server)
        , m_onProblem(onProblem)
    {
    }

    void LoadFromServer()
    {
        LoadDefinition();
        if (Fetch("PRODUCTSX.xml", "Could not download the list of available addons.")) {
            const char* problem = "Downloaded list of available addons - PRODUCTSX.xml is corrupt.";
            Parse(m_model.addonList, m_stream, problem);
            UseAddonServer(problem);
            Keep([&](const ZString& path) { SaveXmlToFile(m_model.addonList, path); }, "PRODUCTSX.xml");
        }
        if (Fetch("ZINSTALLERDATABASE.xml",
                "Could not download the list of available packages - INSTALLERDATABASE.xml.")) {
            Parse(m_model.database, m_stream,
                "Downloaded list of available packages - INSTALLERDATABASE.xml is corrupt.");
            Keep([&](const ZString& path) { m_model.database.SaveToFile(path); }, "ZINSTALLERDATABASE.zbx");
        }
    }

    void LoadFromDisk()
    {
        Read(m_model.definition, "ZInstallerDefinition.zbx");
        Read(m_model.database, "ZINSTALLERDATABASE.zbx");
        const ZString path = ZFile::CombinePath(m_model.dataFolder, "PRODUCTSX.xml");
        if (ZFile::Exists(path)) {
            // Nothing will be fetched from the server that it names.
            ZFileStream file(path);
            Parse(m_model.addonList, file, "List of available addons is corrupt, please reinstall ZHarborkeep.");
        }
    }

private:
    void LoadDefinition()
    {
        if (!Fetch("ZInstallerDefinition.zbx", "Could not download file InstallerDefinition.zbx."))
            return;
        try {
            m_model.definition.LoadZbx(m_stream);
        } catch (const ZException&) {
            WriteToLog(
                "Could not load file InstallerDefinition.zbx, re-downloading InstallerDefinition.install instead ...");
            if (!Fetch("ZInstallerDefinition.install", "Could not download file InstallerDefinition.install."))
                return;
            Parse(
                m_model.definition, m_stream, "InstallerDefinition.zbx is probably corrupt, please reinstall the app.");
        }
        Keep([&](const ZString& path) { m_model.definition.SaveToFile(path); }, "ZInstallerDefinition.zbx");
    }

    bool Fetch(const char* name, const ZString& problem)
    {
        try {
            m_stream.FreeBuffer();
            m_server.DownloadToStream(ZString("/download/") + name, m_stream);
            m_stream.Seek(0);
            return true;
        } catch (const ZException& exception) {
            m_onProblem(problem + "\nPlease check your internet connection.\n\n" + exception.GetMessage());
            return false;
        }
    }

    void Parse(ZXmlItem& tree, ZStream& stream, const ZString& problem)
    {
        try {
            tree.LoadXmlText(stream);
        } catch (const ZException& exception) {
            WriteToLog(exception.GetMessage());
            throw ZException(problem);
        }
    }

    // Everything that comes later is fetched from where the list says.
    void UseAddonServer(const ZString& problem)
    {
        try {
            m_server.SetAddress(m_model.addonList.GetAttribute("server").ToText());
        } catch (const ZException& exception) {
            WriteToLog(exception.GetMessage());
            throw ZException(problem);
        }
    }

    // For the next start without a connection.
    template <class Save> void Keep(Save&& save, const char* name)
    {
        try {
            save(ZFile::CombinePath(m_model.dataFolder, name));
        } catch (const ZException& exception) {
            WriteToLog(ZString("Could not save ") + name + ", error: " + exception.GetMessage());
        }
    }

    void Read(ZXmlItem& tree, const char* name)
    {
        try {
            tree.LoadFromFile(ZFile::CombinePath(m_model.dataFolder, name));
        } catch (const ZException& exception) {
            WriteToLog(ZString("Cannot load file ") + name + ", offline data probably not loaded yet. "
                + exception.GetMessage());
        }
    }

    ZInstallModel& m_model;
    ZServer& m_server;
    const std::function<void(const ZString&)>& m_onProblem;
    ZMemoryStream m_stream;
};

}

void LoadCatalogue(
    ZInstallModel& model, ZServer& server, bool offline, const std::function<void(const ZString& message)>& onProblem)
{
    Loader loader(model, server, onProblem);
    if (offline)
        loader.LoadFromDisk();
    else
        loader.LoadFromServer();
}
