// Links: installer expat

#include "bench/compare.h"
#include "data/file.h"
#include "data/memory_stream.h"
#include "install/installer.h"
#include <expat.h>

// From the catalogue as it arrives to the first request: a silent run's start, without the network.

int main()
{
    constexpr int Count = 10000;
    const ZString folder = "/tmp/catalogue_bench";
    ZFile::CreatePath(folder);

    ZXmlItem definition("definition");
    ZXmlItem database("database");
    ZXmlItem& category = definition.AddSubItem("category");
    category.SetAttribute("name", "Effects");
    for (int i = 0; i < Count; ++i) {
        const ZString name = "Plugin" + ZString::FromInt(i);
        category.AddSubItem("item").SetAttribute("name", name);
        definition.AddSubItem("files").SetAttribute("path", "PKG/" + name);
        ZXmlItem& packages = database.AddSubItem("packages");
        packages.SetAttribute("name", name);
        ZXmlItem& version = packages.AddSubItem("v");
        version.SetAttribute("version", "17.01");
        version.SetAttribute("time", "2024-01-02 03:04:06");
        version.SetAttribute("size", 1000);
    }
    ZMemoryStream texts[2];
    definition.SaveXmlText(texts[0]);
    database.SaveXmlText(texts[1]);

    CompareSpeed(
        "start with 10,000 plug-ins and packages", "expat, building nothing",
        [&] {
            ZInstallModel model(folder);
            for (ZMemoryStream& text : texts)
                text.Seek(0);
            model.definition.LoadXmlText(texts[0]);
            model.database.LoadXmlText(texts[1]);
            model.BuildPathVariables();
            model.BuildRows();
            model.BuildPackages();
            model.BuildVersionList();
            int requested = 0;
            for (ZInstallerPackage& package : model.packages) {
                package.ChooseUpdateVersion(false);
                package.TakeUpdateVersion();
                requested += package.HasVersion();
            }
            return requested == Count;
        },
        [&] {
            bool parsed = true;
            for (const ZMemoryStream& text : texts) {
                XML_Parser parser = XML_ParserCreate(nullptr);
                parsed &= XML_Parse(parser, text.GetBytes().data(), int(text.GetBytes().size()), true) == XML_STATUS_OK;
                XML_ParserFree(parser);
            }
            return parsed;
        });
    ZFile::DeleteFolder(folder);
}
