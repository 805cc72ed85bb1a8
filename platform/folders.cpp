#include "platform/folders.h"
#include <climits>
#include <cstdlib>
#include <fstream>
#include <pwd.h>
#include <unistd.h>

namespace platform {

static std::string WithoutSlash(std::string path)
{
    while (path.size() > 1 && path.back() == '/')
        path.pop_back();
    return path;
}

// The standard wants relative paths in these variables to be ignored.
static std::string FromEnvironment(const char* variable, const std::string& otherwise)
{
    const char* value = std::getenv(variable);
    return value && value[0] == '/' ? WithoutSlash(value) : otherwise;
}

const std::string& ProgramPath()
{
    static const std::string& path = *[] {
        char buffer[PATH_MAX];
        ssize_t length = readlink("/proc/self/exe", buffer, sizeof(buffer));
        return new std::string(buffer, length > 0 ? size_t(length) : 0);
    }();
    return path;
}

std::string HomeFolder()
{
    std::string home = FromEnvironment("HOME", {});
    if (home.empty())
        if (const passwd* user = getpwuid(getuid()))
            home = WithoutSlash(user->pw_dir);
    return home;
}

std::string DataFolder()
{
    return FromEnvironment("XDG_DATA_HOME", HomeFolder() + "/.local/share");
}
std::string ConfigFolder()
{
    return FromEnvironment("XDG_CONFIG_HOME", HomeFolder() + "/.config");
}
std::string TemporaryFolder()
{
    return FromEnvironment("TMPDIR", "/tmp");
}

std::string UserFolder(const std::string& name, const std::string& usualName)
{
    // Lines such as XDG_MUSIC_DIR="$HOME/Music". A folder that the user doesn't want is set to his home.
    const std::string home = HomeFolder(), start = "XDG_" + name + "_DIR=\"";
    std::string path;
    std::ifstream file(ConfigFolder() + "/user-dirs.dirs");
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(start))
            continue;
        path.clear();
        for (size_t i = start.size(); i < line.size() && line[i] != '"'; ++i) {
            if (line[i] == '\\' && i + 1 < line.size())
                ++i;
            path += line[i];
        }
        if (path.starts_with("$HOME"))
            path.replace(0, 5, home);
        path = WithoutSlash(path);
    }
    if (path.starts_with('/') && path != home)
        return path;
    return usualName.empty() ? std::string() : home + '/' + usualName;
}

}
