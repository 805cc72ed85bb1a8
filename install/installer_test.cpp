/*
 * Runs the installer from the catalogue to the finished files and judges it by what is then on the
 * disk. A test fills a server tree with packages, saves it, and opens a session that loads the
 * catalogue from that tree into a model of its own. The session starts a run and serves the event
 * loop until the run is over, which gives the failures as text, empty for success. Then the
 * contents of the plug-in folders are compared with a string such as "Alpha.so=Alpha 17.01". Later
 * sessions in a test work on the same folders, so they show what was remembered between two starts
 * of the manager.
 */
#include "install/installer.h"
#include "data/file_stream.h"
#include "install/testing/server_tree.h"
#include "install/testing/test_dialogs.h"
#include "runtime/folders.h"
#include <cstdlib>
#include <gtest/gtest.h>

namespace {

// Holds the plug-in folders, the manager's data folder and the server tree below one temporary
// folder, which the destructor deletes. Sessions share nothing but these folders, so what one
// wants to pass to the next must have reached the disk.
class InstallerTest : public testing::Test {
protected:
    // The object's address in the name keeps fixtures that exist at the same time apart. The
    // server is built from m_folder, so m_folder has to stay declared before it.
    InstallerTest()
        : m_folder(ZString::FromUtf8(testing::TempDir()) + "installer" + ZString::FromInt(int64_t(this)))
        , server(m_folder + "/server")
    {
        // Before anything asks for the user's folders, which are found once.
        setenv("HOME", m_folder.ToUtf8().c_str(), 1);
        // By the XDG convention this variable takes precedence over HOME, so leaving it set could
        // lead the installer to the configuration of whoever runs the tests.
        unsetenv("XDG_CONFIG_HOME");
        ZFile::CreatePath(GetDataFolder());
    }
    ~InstallerTest() override { ZFile::DeleteFolder(m_folder); }

    ZString GetDataFolder() const { return m_folder + "/manager"; }

    // The manager from its start to its end, on what is on the disk now.
    struct Session {
        // Making the model reads the stored options, so the two plug-in paths are set afterwards,
        // or they would be overwritten. The trees have to be loaded before the Build calls, which
        // make the rows, packages and versions from them.
        explicit Session(const InstallerTest& test, bool silent = true)
            : model(test.GetDataFolder())
            , source("http://127.0.0.1:9", test.server.GetFolder())
            , installer(model, {source, worker, dialogs, progress}, {.silent = silent})
        {
            model.options.vst64PluginsPath = test.m_folder + "/vst";
            model.options.vst3CustomPath = test.m_folder + "/vst3";
            model.definition.LoadFromFile(test.server.GetPath("ZInstallerDefinition.zbx"));
            model.database.LoadFromFile(test.server.GetPath("ZINSTALLERDATABASE.xml"));
            model.BuildPathVariables();
            model.BuildRows();
            model.BuildPackages();
            model.BuildVersionList();
        }

        ZString Finish()
        {
            // The run needs the event loop to move on, so waiting without serving it would not
            // end. With several failures the result has a line for each, and tests compare it with
            // the empty string for success.
            ZInstallRun& run = installer.GetRun();
            platform::gui::serveUntil([&] { return run.GetKind() == ZInstallRun::Kind::None; });
            return Join(run.GetFailures(), u"\n");
        }
        ZString Install(const ZStringArray& names)
        {
            // The check is a run of its own and has to be over before the installation starts. If
            // it fails, its failures are returned and nothing is installed.
            installer.CheckForUpdates();
            if (ZString error = Finish(); !error.IsEmpty())
                return error;
            installer.InstallNamed(names);
            return Finish();
        }

        // The installer is declared last because it is given all the others: they exist before it
        // is made and are destroyed after it.
        ZInstallModel model;
        ZServer source;
        TestDialogs dialogs;
        DownloadProgress progress;
        ZWorker worker;
        ZInstaller installer;
    };

    // All files of a folder with their contents, sorted: "A.so=A 17.01;B.so=..."
    ZString Read(const ZString& folder) const { return ReadFolder(m_folder + u'/' + folder); }
    // Shared data goes below the user's data folder rather than m_folder's plug-in folders, so
    // this relies on the HOME that the constructor has set.
    static ZString ReadShared() { return ReadFolder(GetSystemPath(ZFolder::UserData) + "/Shared"); }

private:
    static ZString ReadFolder(const ZString& path)
    {
        // The names are relative to the folder given, so the result doesn't depend on the
        // temporary path. Without files it is the empty string.
        ZStringArray files;
        for (const ZString& name : ZFile::GetFileList(path, path, {.recursive = true})) {
            ZFileStream file(path + u'/' + name);
            files.push_back(name + u'=' + file.ReadAllText());
        }
        return Join(files, u";");
    }

protected:
    ZString m_folder;
    ServerTree server;
};

}

TEST_F(InstallerTest, InstallsOnlyWhatIsNamed)
{
    server.AddData("Common", "17.01");
    server.AddPlugins({"Alpha", "Beta", "Gamma"}, "17.01");
    server.Save();
    {
        Session session(*this);
        // "beta" finds the plug-in Beta, as names are compared without regard to case. An unknown
        // name is no failure as long as another one in the list is known.
        EXPECT_EQ(session.Install({"beta", "Unknown"}), "");
    }
    EXPECT_EQ(Read("vst"), "Beta.so=Beta 17.01");
    EXPECT_EQ(Read("vst3"), "Beta.so=Beta 17.01");
    EXPECT_EQ(ReadShared(), "Common.txt=Common 17.01");
    {
        // A new session knows of Beta only from what the first one stored. Naming Alpha alone must
        // neither remove Beta nor forget it.
        Session session(*this);
        EXPECT_EQ(session.Install({"Alpha"}), "");
        EXPECT_TRUE(session.model.FindRow("Beta")->installed);
    }
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01;Beta.so=Beta 17.01");

    Session session(*this);
    // With no known name left there is nothing to install, and that is reported.
    EXPECT_NE(session.Install({"Unknown"}), "");
}

TEST_F(InstallerTest, UpdatesWhatIsInstalled)
{
    server.AddPlugins({"Alpha", "Beta"}, "17.01");
    server.Save();
    // The temporary session lives to the end of this statement, so the manager has been closed
    // before the server gets its new version.
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    server.AddPlugins({"Alpha", "Beta"}, "17.02");
    server.Save();

    Session session(*this);
    // In a silent session the check itself goes on to update, so no Install call follows. Beta has
    // a 17.02 on the server as well but isn't installed, and it must not arrive.
    EXPECT_TRUE(session.installer.CheckForUpdates());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.02");
    EXPECT_FALSE(session.installer.CheckForUpdates());
}

TEST_F(InstallerTest, UninstallsTheNamedAndLeavesOtherFilesAlone)
{
    server.AddPlugins({"Alpha", "Beta"}, "17.01");
    server.Save();
    EXPECT_EQ(Session(*this).Install({"Alpha", "Beta"}), "");
    // The copy keeps Alpha's contents under a name the installer doesn't know, hence
    // "Foreign.so=Alpha 17.01" below. It has to survive both removals.
    ZFile::Copy(m_folder + "/vst/Alpha.so", m_folder + "/vst/Foreign.so");

    Session session(*this);
    session.installer.UninstallNamed({"Alpha"});
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Beta.so=Beta 17.01;Foreign.so=Alpha 17.01");
    // Beta still comes from the binary package, so the package counts as installed although one of
    // its plug-ins is gone.
    EXPECT_TRUE(session.model.GetBinaryPackage()->installed);

    // An empty list of names stands for everything that is installed.
    session.installer.UninstallNamed({});
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Foreign.so=Alpha 17.01");
    EXPECT_EQ(Read("vst3"), "");
    EXPECT_FALSE(session.model.IsAnyPackageInstalled());
    EXPECT_EQ(session.model.options.installedVersion, "17");
}

TEST_F(InstallerTest, ChangesTheDiskToTheSelection)
{
    server.AddPlugins({"Alpha", "Beta"}, "17.01");
    server.Save();
    // Not silent, so the check merely brings the catalogue up to date and the changes wait for
    // InstallChange. That gives false when the selection already agrees with the disk, as with
    // nothing selected and nothing installed.
    Session session(*this, false);
    session.installer.CheckForUpdates();
    EXPECT_FALSE(session.installer.InstallChange());
    session.model.options.checkVst3 = false;

    session.model.FindRow("Alpha")->selected = true;
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01");
    EXPECT_EQ(Read("vst3"), "");
    EXPECT_FALSE(session.installer.InstallChange());

    // A format that is switched on arrives for what is there.
    session.model.options.checkVst3 = true;
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst3"), "Alpha.so=Alpha 17.01");

    // One change both removes and installs: Alpha has to go in the same run that brings Beta.
    session.model.FindRow("Alpha")->selected = false;
    session.model.FindRow("Beta")->selected = true;
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Beta.so=Beta 17.01");

    // A repair brings back what is missing.
    ZFile::Delete(m_folder + "/vst/Beta.so");
    EXPECT_TRUE(session.installer.InstallChange(true, true));
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "Beta.so=Beta 17.01");

    // Nothing selected: everything goes.
    session.model.FindRow("Beta")->selected = false;
    EXPECT_TRUE(session.installer.InstallChange());
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst") + Read("vst3"), "");
}

TEST_F(InstallerTest, AFailedRunLeavesTheInstalledVersionWorking)
{
    server.AddData("Common", "17.01");
    server.AddPlugins({"Alpha"}, "17.01");
    server.Save();
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    server.AddData("Common", "17.02");
    server.AddPlugins({"Alpha"}, "17.02");
    server.Save();
    const ZString package = server.GetPath("Data/Common/Data_Common_17.02.pkgm");
    // The catalogue offers 17.02 of both packages, but the file of the data package can't be
    // fetched. Alpha's own package is there, yet Alpha must stay at 17.01, since plug-ins and
    // shared data have to change together.
    ZFile::Rename(package, package + "x");
    {
        Session session(*this);
        EXPECT_NE(session.Install({"Alpha"}), "");
        EXPECT_TRUE(session.model.FindRow("Alpha")->installed);
    }
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01");
    EXPECT_EQ(ReadShared(), "Common.txt=Common 17.01");

    // The next run finds the update again.
    ZFile::Rename(package + "x", package);
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.02");
    EXPECT_EQ(ReadShared(), "Common.txt=Common 17.02");
}

TEST_F(InstallerTest, WhatAFailedInstallationLeftCanBeRemoved)
{
    server.AddPlugins({"Alpha"}, "17.01");
    server.Save();
    // A folder is in the way of the second file.
    ZFile::CreatePath(m_folder + "/vst3/Alpha.so/x");
    // The VST file is written before the VST3 one fails, so the run ends with half an
    // installation: Alpha.so is on the disk, but the row isn't marked as installed. The removal
    // therefore can't go by the rows alone.
    Session session(*this);
    EXPECT_NE(session.Install({"Alpha"}), "");
    EXPECT_EQ(Read("vst"), "Alpha.so=Alpha 17.01");
    EXPECT_FALSE(session.model.FindRow("Alpha")->installed);
    ZFile::DeleteFolder(m_folder + "/vst3/Alpha.so");
    session.installer.UninstallNamed({});
    EXPECT_EQ(session.Finish(), "");
    EXPECT_EQ(Read("vst"), "");
}

TEST_F(InstallerTest, APluginWithoutItsPackageIsAFailure)
{
    server.AddPlugins({"Alpha"}, "17.01");
    server.AddData("Common", "17.01");
    server.Save();
    struct {
        const char* what;
        const char* folder;
    } cases[] = {
        {"no package in the definition", "BINEffects/binx64"},
        {"no version of a package that the plug-in needs", "Data/Common"},
    };
    // The misspelled path is written to the saved catalogue and put back at the end of the pass,
    // so the second case starts from an intact definition and fails for its own reason.
    for (auto& c : cases) {
        SCOPED_TRACE(c.what);
        ZXmlItem& files = *server.definition.FindSubItemWhere("files", "path", c.folder);
        files.SetAttribute("path", "Misspelled");
        server.Save();
        Session session(*this);
        EXPECT_NE(session.Install({"Alpha"}), "");
        files.SetAttribute("path", c.folder);
    }
}

TEST_F(InstallerTest, ACatalogueCantLeadOutOfTheDataFolder)
{
    server.AddPlugins({"Alpha"}, "17.01");
    // The version becomes part of the package's file name, as in BINEffects_binx64_17.02.pkgm, so
    // the dots would lead the path up and out of the data folder. The run has to fail before any
    // plug-in is written.
    server.database.GetSubItem("packages").begin()->SetAttribute("version", "../../../../17.01");
    server.Save();
    Session session(*this);
    EXPECT_NE(session.Install({"Alpha"}), "");
    EXPECT_EQ(Read("vst"), "");
}

TEST_F(InstallerTest, WithoutItsCatalogueNothingIsForgotten)
{
    server.AddPlugins({"Alpha"}, "17.01");
    server.Save();
    EXPECT_EQ(Session(*this).Install({"Alpha"}), "");
    // With an empty definition the model has neither rows nor packages, so there is nothing to
    // remove by. The stored state of Alpha must outlive this, or its files would stay behind
    // unknown once the catalogue is back.
    server.definition.ClearSubItems();
    server.Save();
    Session session(*this);
    EXPECT_FALSE(session.installer.UninstallNamed({}));
    EXPECT_NE(session.Finish(), "");
    EXPECT_TRUE(
        session.model.settings.plugins.FindSubItemWhere("item", "name", "Alpha")->GetAttributeBool("Installed"));
}

TEST_F(InstallerTest, ClearsOnlyFormerPackageFiles)
{
    server.AddPlugins({"Alpha"}, "17.02");
    server.Save();
    Session session(*this);
    EXPECT_EQ(session.Install({"Alpha"}), "");
    const ZString folder = GetDataFolder() + "/PKG/BINEffects/binx64/";
    const ZString current = folder + "BINEffects_binx64_17.02.pkgm";
    // All three have the contents of the current package, so they can be told apart by name alone.
    // The two of 17.01 have to go; the notes, which don't follow the naming of packages, stay.
    for (const char* name : {"BINEffects_binx64_17.01.pkgm", "BINEffects_binx64_17.01.pkgm.md5", "notes.txt"})
        ZFile::Copy(current, folder + name);
    session.installer.ClearOldPackageFiles();
    EXPECT_EQ(Join(ZFile::GetFileList(folder, folder, {}), u";"),
        "BINEffects_binx64_17.02.pkgm;BINEffects_binx64_17.02.pkgm.md5;notes.txt");
}
