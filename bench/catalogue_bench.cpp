// Links: manager server_folder expat

#include "apps/manager/manager.h"
#include "bench/compare.h"
#include "bench/scratch_home.h"
#include "data/file/file.h"
#include "data/stream/memory_stream.h"
#include "data/tree/tree_file.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include "tools/catalogue/server_folder.h"
#include <expat.h>
#include <filesystem>

// A silent run from its start to the first request for a package, with its settings, its log and its copy of the
// catalogue. A folder stands in for the server. The other side only reads the same trees, and builds nothing.

static constexpr int PluginCount = 10000;

static void AddPackage(ServerFolder& server, const ZString& path, const char* flags)
{
    ZXmlItem& files = server.definition.AddSubItem("files");
    files.SetAttribute("path", path);
    files.SetAttribute("flags", flags);
    ZXmlItem& versions = server.database.AddSubItem("packages");
    versions.SetAttribute("name", GetPackageName(files));
    ZXmlItem& version = versions.AddSubItem("v");
    version.SetAttribute("version", "17.01");
    version.SetAttribute("time", "2024-01-02 03:04:06");
    version.SetAttribute("size", 1000);
}

// So many of the plug-ins have a package of their own.
static void Publish(ServerFolder& server, int packageCount)
{
    ZXmlItem& category = server.definition.AddSubItem("category");
    category.SetAttribute("name", "Effects");
    category.SetAttribute("columns", 4);
    AddPackage(server, "BINEffects/binx64", "global");
    for (int i = 0; i < PluginCount; ++i) {
        const ZString name = "Plugin" + ZString::FromInt(PluginCount + i);
        category.AddSubItem("item").SetAttribute("name", name);
        if (i < packageCount)
            AddPackage(server, "PKG/" + name, "content");
    }
    server.Save();
}

static void Compare(const char* job, int packageCount, const ZStringArray& plugins)
{
    const ZString folder = GetDataPath_User(job);
    ServerFolder server(folder, "http://127.0.0.1:9");
    Publish(server, packageCount);
    ZXmlItem overrideFolder("folder");
    overrideFolder.SetValue(server.GetPath(""));
    SaveXmlToFile(overrideFolder, GetDataPath_File_User("!DownloaderOverride.xml"));

    // The managers' end is no part of the start.
    ZSilentDialogs dialogs;
    std::vector<std::unique_ptr<ZManager>> managers;
    auto start = [&] {
        OpenLog(folder + "/log.txt");
        managers.push_back(std::make_unique<ZManager>(ZArguments({"/silent"}), folder, dialogs));
        managers.back()->Start();
        return managers.back()->installer.InstallNamed(plugins);
    };

    ZMemoryStream texts[2];
    server.definition.SaveXmlText(texts[0]);
    server.database.SaveXmlText(texts[1]);
    auto parse = [&] {
        bool parsed = true;
        for (const ZMemoryStream& text : texts) {
            XML_Parser parser = XML_ParserCreate(nullptr);
            parsed &= XML_Parse(parser, text.GetBytes().data(), int(text.GetBytes().size()), true) == XML_STATUS_OK;
            XML_ParserFree(parser);
        }
        return parsed;
    };
    CompareSpeed(job, "expat, building nothing", start, parse);
}

int main()
{
    const ScratchHome home;
    setenv("ZHARBORKEEP_SERVER", "http://127.0.0.1:9", 1);
    std::puts("No well-known program does this work. Expat only reads the catalogue's text, while a start also builds "
              "the model\n"
              "and saves its settings and its copy: the ratios are no contest, but show how the time grows.");
    Compare("start with 10,000 plug-ins, for all", 0, {});
    Compare("with 10,000 packages too, for one", PluginCount, {"Plugin15000"});
    Compare("with 10,000 packages too, for all", PluginCount, {});
    CloseLog();
}
