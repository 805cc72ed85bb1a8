#pragma once
#include "install/testing/server_tree.h"
#include <filesystem>

// The pictures of our own plug-ins, as the target sample_catalogue leaves them beside the programs.
inline std::vector<std::filesystem::path> FindSamplePictures()
{
    std::vector<std::filesystem::path> pictures;
    const auto programs = std::filesystem::canonical("/proc/self/exe").parent_path();
    for (const auto& entry : std::filesystem::directory_iterator(programs / "../sample/pictures"))
        if (entry.path().extension() == ".png")
            pictures.push_back(entry.path());
    return pictures;
}

// "Plugin 0" to "Plugin 999" and as many addons, each with a picture of its own, for a server at that address.
inline void PublishLargeCatalogue(const std::filesystem::path& folder, const std::string& address)
{
    ServerTree server(ZString::FromFileName(folder.string()));
    server.addons.SetAttribute("server", ZString::FromUtf8(address));
    const auto pictures = FindSamplePictures();
    const auto pictureFolder = folder / "download/PluginPictures";
    std::filesystem::create_directories(pictureFolder);
    ZStringArray names;
    for (size_t i = 0; i < 1000; ++i) {
        const ZString file = names.emplace_back(ZFormat("Plugin {0}", i)) + "00.png";
        std::filesystem::create_symlink(pictures[i % pictures.size()], pictureFolder / file.ToUtf8());

        ZXmlItem& addon = server.addons.AddSubItem("item");
        addon.SetAttribute("name", ZFormat("Addon {0}", i).GetText());
        addon.SetAttribute("url", ZFormat("/download/Addons/{0}.zproduct", i).GetText());
        addon.SetAttribute("image", "/download/PluginPictures/" + file);
        addon.SetValue(ZString("Strings and brass, recorded in a large hall with three pairs of microphones."));
    }
    server.AddPlugins(names, "17.01");
    server.Save();
}
