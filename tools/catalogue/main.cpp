// Makes everything that a download server serves.
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "tools/catalogue/release.h"
#include <cstdio>

// Turns the command line into options for one call of PublishDescription, and then tells what came
// of it. All arguments are read and tested before the ServerFolder is made, so a mistake in them
// ends the program early. Save runs only after PublishDescription has returned, and the reports
// follow Save: first the news that publishing has collected, then what the database says about the
// version. The exit code is 0 after publishing, 1 when that throws a ZException, and 2 when the
// call is refused or only shows the usage text.
static const char Usage[]
    = "catalogue DESCRIPTION SERVER --address URL --version VERSION [--plugins FOLDER] [--manager PROGRAM]\n"
      "          [--beta] [--skip-missing]\n"
      "\n"
      "Publishes a version of what the description names in the folder SERVER, which any web server can then serve. "
      "Versions\n"
      "that are there stay, and people may download meanwhile.\n"
      "\n"
      "--address URL      of the server, such as https://download.example.org\n"
      "--version VERSION  the first is 17.01, and each is higher than the last: two digits a part, and perhaps a "
      "letter\n"
      "--plugins FOLDER   has the built plug-ins, VST3/NAME.vst3 and VST/NAME.so\n"
      "--manager PROGRAM  publishes a setup of this ZHarborkeep, for offline data and for older ones to update to\n"
      "--beta             a trial, for all but those who have chosen \"Latest\" or a number as their version mode\n"
      "--skip-missing     leaves out plug-ins that aren't built\n"
      "\n"
      "The description (paths are seen from its folder):\n"
      "\n"
      "<catalogue>\n"
      "    <category name=\"Dynamics\" columns=\"4\">\n"
      "        <item name=\"Alpha\" bundles=\"1\"/>\n"
      "        <!-- More than one file, a title of its own, and another picture than pictures/NAME.png: -->\n"
      "        <item name=\"Beta\" namevisual=\"Beta Two\" picture=\"beta.png\">Beta;BetaMB</item>\n"
      "    </category>\n"
      "    <bundle name=\"Starter\" id=\"1\"/>\n"
      "    <!-- The window shows the version of this package, so put a file into it that changes each time: -->\n"
      "    <files path=\"PKG/Kernel\" name=\"Kernel\" source=\"kernel\" destination=\"{data}/Documentation\"/>\n"
      "    <!-- A variable for destinations: {impulses} -->\n"
      "    <directory id=\"impulses\" default=\"{userdata}/Impulses\" defaultprefix=\"{userdata}\"/>\n"
      "    <!-- Any files; presets that go with single plug-ins have this path and flag: -->\n"
      "    <files path=\"Data/Impulses\" source=\"impulses\" destination=\"{impulses}\"/>\n"
      "    <files path=\"USER_PRESETS_BYPLUGIN\" flags=\"ubypluginname\" source=\"presets\" "
      "destination=\"{userdata}\"/>\n"
      "    <!-- A ready file, or a folder: for type Thrumwell everything in it, else Devices, Samples and Presets.xml. "
      "-->\n"
      "    <addon name=\"Strings\" type=\"ZTonewright\" source=\"strings\" picture=\"strings.jpg\" www=\"/strings\">\n"
      "        About it. <update version=\"2\" source=\"strings2\"/>\n"
      "    </addon>\n"
      "    <!-- Users filter by the type, which is also the product that gets the content unless another is named: "
      "-->\n"
      "    <addon name=\"Night\" type=\"Styles\" product=\"StyleSettings_Harbor\" source=\"night\"/>\n"
      "    <!-- A product of an older installer, which is removed first: -->\n"
      "    <uninstall>Alpha 16</uninstall>\n"
      "    <!-- A ready setup of the manager itself: -->\n"
      "    <manager version=\"02.12\" source=\"setup\"/>\n"
      "</catalogue>\n";

// Names the one word that is wrong; the whole usage text would hide it.
static int Refuse(const ZString& problem)
{
    // The problem is an argument and not the format, so a percent sign in what the user typed
    // stays a plain character.
    std::fprintf(stderr, "%s\nCalled without arguments, catalogue explains itself.\n", problem.ToUtf8().c_str());
    return 2;
}

int main(int argumentCount, char** arguments)
{
    // The count is tested first, since without arguments there is no arguments[1] to read.
    // "--help" counts only in the first place.
    if (argumentCount == 1 || std::string_view(arguments[1]) == "--help") {
        std::fputs(Usage, stderr);
        return 2;
    }
    ZStringArray paths;
    ZString address;
    ZReleaseOptions options;
    bool isBeta = false;
    for (int i = 1; i < argumentCount; ++i) {
        const ZString argument = ZString::FromFileName(arguments[i]);
        // Where the value of this option goes. It is null for switches, paths and unknown options,
        // which the chain below tells apart.
        ZString* value = argument == "--address" ? &address
            : argument == "--version"            ? &options.version
            : argument == "--plugins"            ? &options.pluginFolder
            : argument == "--manager"            ? &options.managerProgram
                                                 : nullptr;
        // In "--version --beta" the value was forgotten; without the second test, "--beta" would
        // become the version. The test for the end comes first, since it guards the access to the
        // next argument.
        if (value && (i + 1 == argumentCount || std::string_view(arguments[i + 1]).starts_with("--")))
            return Refuse(ZFormat("\"{0}\" needs a value.", argument));
        // The increment steps over the value, which the loop would otherwise read again as a path.
        // Of an option given twice, the last value stays.
        if (value)
            *value = ZString::FromFileName(arguments[++i]);
        else if (argument == "--beta")
            isBeta = true;
        else if (argument == "--skip-missing")
            options.skipMissing = true;
        else if (argument.StartsWith(u"-"))
            return Refuse(ZFormat("There is no option \"{0}\".", argument));
        else
            paths.push_back(argument);
    }
    // Counted after the loop, because options may stand before, between and after the paths.
    if (paths.size() != 2)
        return Refuse(ZFormat("Two paths are needed, DESCRIPTION and SERVER, not {0}.", paths.size()));
    // A value that was given but is empty counts as missing, too. If both are, the message names
    // the address.
    if (address.IsEmpty() || options.version.IsEmpty())
        return Refuse(ZFormat("\"{0}\" is missing.", address.IsEmpty() ? "--address" : "--version"));
    if (isBeta && !options.managerProgram.IsEmpty())
        return Refuse("\"--manager\" can't go with \"--beta\", since a new ZHarborkeep reaches everybody. Leave one of "
                      "them out.");
    try {
        ServerFolder server(paths[1], address);
        // Must be set before publishing starts, since packages are added to the server during that
        // call.
        server.isBeta = isBeta;
        PublishDescription(paths[0], options, server);
        server.Save();
        for (const ZString& line : server.news)
            std::printf("%s\n", line.ToUtf8().c_str());
        // The database is asked rather than the news, because the version may be there from an
        // earlier run. Then it is found although nothing is new, and the second message below
        // applies.
        const ZXmlItem* version
            = server.database.GetOrAddSubItem("versions").FindSubItemWhere("v", "name", options.version);
        if (!version)
            std::printf(
                "No plug-in or file has changed, so there is no version %s.\n", options.version.ToUtf8().c_str());
        else if (server.news.empty())
            std::puts("There are no new files.");
        // Goes by what is stored for the version, not by this call's "--beta": the two can differ
        // when a version is published again.
        if (version && version->GetAttributeBool("beta"))
            std::printf(
                "Version %s is a beta. It reaches everybody whose version mode is \"Latest + beta\", and so all who "
                "have never changed that.\n",
                options.version.ToUtf8().c_str());
        return 0;
    } catch (const ZException& exception) {
        // Errors go to stderr, while news goes to stdout, so a script can keep them apart.
        std::fprintf(stderr, "%s\n", exception.GetMessage().ToUtf8().c_str());
        return 1;
    }
}
