// Makes everything that a download server serves from plug-ins as they were built.
#include "foundation/exception.h"
#include "tools/catalogue/server_folder.h"
#include <cstdio>

static const char Usage[] =
    "catalogue FOLDER ADDRESS VERSION {--category NAME PLUGIN...}...\n"
    "\n"
    "FOLDER   is what the server serves; it gets a folder \"download\"\n"
    "ADDRESS  of the server, such as http://127.0.0.1:8080\n"
    "VERSION  of all plug-ins, such as 17.01\n"
    "PLUGIN   NAME.vst3 (a bundle) or NAME.so; one name with both is one plug-in\n";

int main(int argumentCount, char** arguments)
{
    ZStringArray texts;
    for (int i = 1; i < argumentCount; ++i)
        texts.push_back(ZString::FromFileName(arguments[i]));
    if (texts.size() < 6 || texts[3] != "--category") {
        std::fputs(Usage, stderr);
        return 2;
    }
    try {
        ServerFolder server(texts[0], texts[1]);
        ZString category;
        for (size_t i = 3; i < texts.size(); ++i) {
            if (texts[i] == "--category" && i + 1 < texts.size())
                category = texts[++i];
            else
                server.AddPlugin(texts[i], category);
        }
        server.PackPlugins(texts[2]);
        server.Save();
        return 0;
    } catch (const ZException& exception) {
        std::fprintf(stderr, "%s\n", exception.GetMessage().ToUtf8().c_str());
        return 1;
    }
}
