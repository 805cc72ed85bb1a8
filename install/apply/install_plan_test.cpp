#include "install/apply/install_plan.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/exception.h"
#include <gtest/gtest.h>

namespace {

ZXmlItem Parse(const std::string& text)
{
    ZMemoryStream stream(text.data(), int64_t(text.size()));
    ZXmlItem item;
    item.LoadXmlText(stream);
    return item;
}

// "write /a/b; delete /a/c", or what was thrown.
std::string Plan(const std::string& script, const ZStringArray& plugins = {}, ZPluginFormats formats = {},
    const ZString& vst3Folder = "/vst3")
{
    ZInstallTarget target = {.formats = formats, .vstFolder = "/vst", .vst3Folder = vst3Folder};
    target.variables.Add("own", "/x/Corvinta");
    target.variables.Add("other", "/x");
    target.variables.AddPattern("bomb", "{bomb}{bomb}");
    target.variables.AddPattern("nested", "{own}/{Inner}");
    target.variables.Add("inner", "s");
    target.variables.Add("odd", "/x/Corvinta/a{inner}b\\c");
    constexpr const char* names[] = {"folder", "write", "delete", "leave", "remove"};
    std::string text;
    try {
        ZXmlItem tree = Parse(script);
        UpdateSelectedComponentsAndPaths(tree, target);
        for (const ZInstallStep& step : PlanPackage(tree, plugins))
            text += (text.empty() ? "" : "; ") + std::string(names[int(step.kind)]) + ' ' + step.path.ToUtf8()
                + (step.rewritable ? "" : "!") + (step.stays ? " stays" : "")
                + (step.bundle.IsEmpty() ? "" : " in " + step.bundle.ToUtf8());
    } catch (const ZException& exception) {
        return "throws " + exception.GetMessage().ToUtf8();
    }
    return text;
}

std::string Package(const std::string& attributes, const std::string& items)
{
    return "<p name=\"Data\" destination=\"{own}\" createpath=\"0\" " + attributes + ">" + items + "</p>";
}

const std::string file = "<file name=\"f.txt\" op=\"create\"/>";

}

TEST(InstallPlan, FollowsTheScript)
{
    const std::string tree = "<dir name=\"d\" op=\"create\">" + file
        + "</dir><dir name=\"b.x\" op=\"create\">"
          "<dir name=\"c.y\" op=\"create\">"
        + file + "</dir></dir>";
    const struct {
        std::string script;
        std::string expected;
    } cases[] = {
        {Package("", file), "write /x/Corvinta/f.txt"},
        {"<p name=\"Data\" destination=\"{NESTED}\">" + file + "</p>",
            "folder /x/Corvinta/s; write /x/Corvinta/s/f.txt"},
        {"<p name=\"Data\" destination=\"//x/./Corvinta/\" createpath=\"0\">" + file + "</p>",
            "write /x/Corvinta/f.txt"},
        {"<p name=\"Data\" destination=\"{other}/Manuals\">" + file + "</p>",
            "folder /x/Manuals; write /x/Manuals/f.txt"},
        // A folder of the user's may have any name.
        {"<p name=\"Data\" destination=\"{odd}\\d\" createpath=\"0\">" + file + "</p>",
            "write /x/Corvinta/a{inner}b\\c/d/f.txt"},
        {Package("", "<file name=\"a\" op=\"update\"/><file name=\"b\" op=\"delete\"/><file name=\"c\" op=\"leave\"/>"),
            "write /x/Corvinta/a; delete /x/Corvinta/b; leave /x/Corvinta/c"},
        {Package("", tree),
            "folder /x/Corvinta/d; write /x/Corvinta/d/f.txt; folder /x/Corvinta/b.x; "
            "folder /x/Corvinta/b.x/c.y; write /x/Corvinta/b.x/c.y/f.txt"},
        {Package("", "<dir name=\"A.vst3\" op=\"create\"><file name=\"B.vst3/f\" op=\"create\"/></dir>"),
            "folder /x/Corvinta/A.vst3 in /x/Corvinta/A.vst3; write /x/Corvinta/A.vst3/B.vst3/f in "
            "/x/Corvinta/A.vst3"},
        // Only folders without an extension are left out.
        {Package("ignoresubdirs=\"1\"",
             "<dir name=\"d\" op=\"create\"><dir name=\"b.x\" op=\"leave\"><dir name=\"e\" "
             "op=\"leave\">"
                 + file + "</dir></dir></dir>"),
            "write /x/Corvinta/b.x/e/f.txt"},
        {Package("uninstall=\"0\"", file), "write /x/Corvinta/f.txt stays"},
        {Package("onlyonce=\"1\"", file), "write /x/Corvinta/f.txt stays"},
        {Package("", "<dir name=\"d\" op=\"leave\" uninstall=\"0\">" + file + "</dir>"),
            "write /x/Corvinta/d/f.txt stays"},
        {Package(
             "", "<dir name=\"d\" op=\"leave\" rewritable=\"0\">" + file + "<file name=\"g\" op=\"delete\"/></dir>"),
            "write /x/Corvinta/d/f.txt! stays; leave /x/Corvinta/d/g! stays"},
        {Package("",
             file
                 + "<copy name=\"c\" destination=\"{own}\\c\" createpath=\"0\"><extension src=\"TXT\" dst=\"md\"/>"
                   "</copy><copy name=\"n\" destination=\"{unknown}/n\" windows=\"0\"/>"),
            "write /x/Corvinta/f.txt; write /x/Corvinta/c/f.md"},
        {"<p name=\"Data\" destination=\"{own}\" createpath=\"0\" path=\"C:\\a\\n.txt\"><file name=\"\" "
         "op=\"create\"/></p>",
            "write /x/Corvinta/n.txt"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        EXPECT_EQ(Plan(c.script), c.expected);
    }
}

TEST(InstallPlan, PluginsFollowTheUsersFormatsAndFolders)
{
    const std::string script = "<p name=\"VSTPlugins_x64\" destination=\"{own}\" createpath=\"0\">" + file
        + "<copy name=\"a (vst3)\" destination=\"{own}/3\" createpath=\"0\"/>"
          "<copy name=\"a (AAX)\" enabled=\"1\" destination=\"{own}/aax\" currentpath=\"{own}/aax\"/>"
          "<copy name=\"a\" destination=\"{own}/a\" createpath=\"0\"/></p>";
    EXPECT_EQ(Plan(script), "write /vst/f.txt; write /vst3/f.txt");
    EXPECT_EQ(Plan(script, {}, {.vst = false}, ""), "write /x/Corvinta/3/f.txt");
    EXPECT_EQ(Plan(script, {}, {.vst = false, .vst3 = false}), "");

    // A copy for no known format says itself whether and where it goes.
    const auto own = [](const std::string& folder) {
        return R"(<p name="Plugins" createpath="0">)" + file
            + R"(<copy name="a" enabled="1" createpath="0" currentpath=")" + folder + R"("/></p>)";
    };
    EXPECT_EQ(Plan(own("{own}/a"), {}, {.vst = false}), "write /x/Corvinta/a/f.txt");
    EXPECT_EQ(Plan(own("x")), "throws Packages may not use the folder \"x\".");
    EXPECT_EQ(Plan(own("{own}/../b")), "throws Packages may not use the folder \"/x/Corvinta/../b\".");
}

TEST(InstallPlan, FindsTheFilesOfAPlugin)
{
    const std::string files = "<dir name=\"Lumen\" op=\"leave\"><file name=\"x.so\" op=\"create\"/></dir>"
                              "<file name=\"Alpha.so\" op=\"create\"/><file name=\"BetaMB.so\" op=\"create\"/>";
    const struct {
        const char* attributes;
        ZStringArray plugins;
        const char* expected;
    } cases[] = {
        {"detectitems=\"1\"", {"Alpha"}, "write /x/Corvinta/Alpha.so"},
        {"detectitems=\"1\"", {"Beta", "Lumen"}, "write /x/Corvinta/Lumen/x.so; write /x/Corvinta/BetaMB.so"},
        {"detectitems=\"1\" pluginnames=\"Alpha;Beta\"", {"Beta"}, "write /x/Corvinta/BetaMB.so"},
        {"detectitems=\"1\" pluginnames=\"BetaMB;Alpha;Beta\"", {"Alpha", "Beta"}, "write /x/Corvinta/Alpha.so"},
        // Part of every path, but not of what is below the package's folder.
        {"detectitems=\"1\"", {"Corvinta", "alpha"}, ""},
        {"detectitems=\"1\"", {}, ""},
        {"detectitems=\"1\" detectitemspostfix=\".so\"", {"Alpha", "Beta"}, "write /x/Corvinta/Alpha.so"},
        {"detectitems=\"1\" detectitemsnoMBpostfix=\"1\"", {"AlphaMB", "QELT Lumen"},
            "write /x/Corvinta/Lumen/x.so; write /x/Corvinta/Alpha.so"},
        {"detectitems=\"1\" allowall=\"1\"", {"Alpha"},
            "write /x/Corvinta/Lumen/x.so; write /x/Corvinta/Alpha.so; write /x/Corvinta/BetaMB.so"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.attributes + ZString(" ").ToUtf8() + Join(c.plugins, u";").ToUtf8());
        EXPECT_EQ(Plan(Package(c.attributes, files), c.plugins), c.expected);
    }
}

TEST(InstallPlan, ABundleBelongsToAPluginWhateverItsFilesAreCalled)
{
    const std::string script = Package("detectitems=\"1\" pluginnames=\"Verb;Verb Pro\"",
        "<dir name=\"Verb.vst3\" op=\"leave\"><file name=\"Verb Pro.png\" op=\"create\"/></dir>"
        "<dir name=\"Verb Pro.vst3\" op=\"leave\"><file name=\"Verb.png\" op=\"create\"/></dir>");
    EXPECT_EQ(Plan(script, {"Verb"}), "write /x/Corvinta/Verb.vst3/Verb Pro.png in /x/Corvinta/Verb.vst3");
    EXPECT_EQ(Plan(script, {"Verb Pro"}), "write /x/Corvinta/Verb Pro.vst3/Verb.png in /x/Corvinta/Verb Pro.vst3");
}

TEST(InstallPlan, NeverLeavesItsFolders)
{
    std::string deep = file;
    for (int i = 0; i < 100; ++i)
        deep = "<dir name=\"d\" op=\"create\">" + deep + "</dir>";
    const std::string good = "<file name=\"good\" op=\"create\"/>";
    const std::string copy = "<copy name=\"c\" createpath=\"0\" destination=";
    const std::string cases[] = {
        Package("", good + "<file name=\"../f\" op=\"create\"/>"),
        Package("", good + "<file name=\"a\\..\\..\\f\" op=\"delete\"/>"),
        Package("", good + "<file name=\"/etc/passwd\" op=\"create\"/>"),
        Package("", good + "<dir name=\"..\" op=\"create\">" + file + "</dir>"),
        Package("", good + copy + "\"{own}/b\"><extension src=\"\" dst=\"/../../../f\"/></copy>"),
        Package("", good + copy + "\"{own}/../b\"/>"),
        Package("", good + copy + "\"{own}/..\"/>"),
        Package("", good + copy + "\"{own}/{bomb}\"/>"),
        Package("", good + copy + "\"{own}/a\\..\\..\"/>"),
        Package("", good + copy + "\"{unknown}/Manuals\"/>"),
        Package("", good + copy + "\"\"/>"),
        Package("", deep),
    };
    for (const std::string& script : cases)
        EXPECT_TRUE(Plan(script).starts_with("throws ")) << script.substr(0, 200);
}
