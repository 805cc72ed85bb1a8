#include "install/apply/addon_installer.h"
#include "data/file/room.h"
#include "data/tree/tree_file.h"
#include "foundation/text/format.h"
#include "install/apply/addon_list.h"
#include "install/apply/addon_removal.h"
#include "install/apply/file_status.h"
#include "install/apply/shared_folders.h"
#include "install/download/md5_list.h"
#include "install/testing/installation_test.h"
#include "runtime/shared_settings.h"
#include <cerrno>
#include <functional>
#include <sys/syscall.h>
#include <unistd.h>
#include <utility>

static bool takesTimes = true;

// Takes the place of the system's function.
int futimens(int handle, const timespec times[2]) noexcept
{
    errno = EPERM;
    return takesTimes ? int(syscall(SYS_utimensat, handle, nullptr, times, 0)) : -1;
}

namespace {

class AddonInstallerTest : public InstallationTest {
protected:
    void SetUp() override
    {
        InstallationTest::SetUp();
        SetThrumwellFactoryPath(Path("drums"));
        target.sampleRoot = Path("samples");
    }
    void TearDown() override
    {
        for (const ZString& folder : {drive, away})
            if (ZFile::Exists(folder))
                ZFile::DeleteFolder(folder);
        InstallationTest::TearDown();
    }

    // Each file holds its own path.
    static void AddFiles(ZXmlItem& folder, std::initializer_list<const char*> paths)
    {
        for (const char* path : paths)
            folder.AddSubItem("file").SetAttribute("path", path);
    }

    ZString PackDrums(const ZString& name, const char* content) const
    {
        ZXmlItem index("pack");
        AddFiles(index, {"Kick.wav", "Snare.wav"});
        for (ZXmlItem& file : index)
            file.SetAttribute("content", content);
        return Pack(name, index);
    }

    ZString PackSample(const ZString& name) const
    {
        ZXmlItem index("product");
        index.AddSubItem("Samples").AddSubItem("file").SetAttribute("path", name + ".wav");
        return Pack(name, index);
    }

    ZString PackSamples(const ZString& name, std::initializer_list<const char*> paths) const
    {
        ZXmlItem index("product");
        AddFiles(index.AddSubItem("Samples"), paths);
        return Pack(name, index);
    }

    // All users may write to the folder for samples. The test's home is theirs, too.
    void ShareSamples(int mode = 0777) const
    {
        ZFile::CreatePath(target.sampleRoot);
        platform::testing::SetAccess(target.sampleRoot.ToUtf8().c_str(), mode);
        platform::testing::SetAccess(GetSystemPath(ZFolder::UserData).ToUtf8().c_str(), 0777);
    }

    std::string Install(const ZAddonJob& job)
    {
        return GetFailure([&] { result = InstallAddon(job, target, dialogs, progress); });
    }
    std::string Install(const ZString& path, const char* name = "Addon")
    {
        return Install({.path = path, .name = name, .firstFile = GetFileName(path)});
    }
    // A file of the addon "1.zproduct". Without others, it brings a sound that names the version, and always the same
    // licence.
    std::string InstallVersion(int32_t version, const ZXmlItem& samples = {})
    {
        ZXmlItem index("product");
        ZXmlItem& part = index.AddSubItem("Samples");
        if (samples.GetSubItemCount()) {
            part.AppendSubItemCopies(samples);
        } else {
            AddFiles(part, {"1.wav", "licence"});
            part.GetSubItem("file").SetAttribute("content", "version " + ZString::FromInt(version));
        }
        return Install({
            .path = Pack(ZString::FromInt(version) + ".zproduct", index),
            .name = "Addon",
            .firstFile = "1.zproduct",
            .version = version,
            .neededVersion = version - 1,
            .keptFiles = version > 1 ? result.keptFiles : std::set<ZString>(),
        });
    }
    int32_t GetVersion() const { return FindInstalledVersion(ZAddonRecord("1.zproduct"), target); }

    // Gives the folders that it misses, or why it fails.
    std::string Uninstall(const ZString& file, const std::set<ZString>& lostFolders = {})
    {
        return GetFailure([&] {
            removal = UninstallAddon({file, lostFolders}, target, progress);
            if (!removal.missingFolders.empty())
                throw ZException("misses " + Join(removal.missingFolders));
        });
    }
    static ZString Join(const std::set<ZString>& paths) { return ::Join({paths.begin(), paths.end()}, u";"); }

    static void SetTime(const ZString& path, int64_t secondsFromNow)
    {
        const ZDateTime time = ZDateTime::FromSeconds(ZDateTime::NowUtc().ToSeconds() + secondsFromNow);
        ZFile::SetTimes(path, &time);
    }
    // Without the addons' lists.
    static std::string List(const ZString& folder)
    {
        ZStringArray names = ZFile::GetFileList(folder, folder, {.folders = true, .recursive = true});
        std::erase_if(names, [](const ZString& name) { return name.StartsWith(u"InstalledAddons"); });
        return ::Join(names, u";").ToUtf8();
    }
    static ZString GetListPath(const ZString& folder, const ZString& file)
    {
        return folder + "/InstalledAddons/" + file + ".xml";
    }
    void Exchange() const
    {
        ZFile::Rename(drive, away + '2');
        ZFile::Rename(away, drive);
        ZFile::Rename(away + '2', away);
    }

    ZAddonTarget target;
    ZAddonResult result;
    ZAddonRemovalResult removal;
    // Stand for drives that take turns in one place.
    const ZString drive = "/dev/shm/samples" + ZString::FromInt(getpid());
    const ZString away = drive + "away";
};

}

TEST_F(AddonInstallerTest, AProductComesAndGoes)
{
    ZXmlItem index("product");
    index.SetAttribute("PluginID", "Strings");
    index.AddSubItem("Presets").AddSubItem("preset").SetAttribute("name", "a");
    AddFiles(index.AddSubItem("Devices"), {"a.dev", "user.presets", "d/b.dev"});
    index.GetSubItem("Devices")
        .FindSubItemWhere("file", "path", "user.presets")
        ->SetAttribute("content", ZString::FromUtf8(Presets("d")));
    AddFiles(index.AddSubItem("Samples"), {"x/y/1.wav", "x/2.wav", "3.wav"});
    const ZString path = Pack("Strings.ZProduct", index);
    const ZString devices = GetSystemPath(ZFolder::UserData) + "/StringsDevices";
    ZFile::CreatePath(devices);
    ZFile::Copy(Save("mine", Presets("u")), devices + "/user.presets");
    Save("samples/x/other.wav", "o");

    EXPECT_EQ(Install(path), "");
    EXPECT_EQ(ReadPresets(GetSystemPath(ZFolder::UserData) + "/Strings.presets"), "a");
    EXPECT_EQ(ReadPresets(devices + "/user.presets"), "ud");
    EXPECT_EQ(List(devices), "a.dev;d;d/b.dev;user.presets;user.presetsbackup");
    EXPECT_EQ(Load(Path("samples/x/y/1.wav")), "x/y/1.wav");
    EXPECT_EQ(progress.GetStatus().text, "Installation of Addon addon finished successfully.");

    // That drive has none of it.
    MakeLink("/no drive", "drums");
    EXPECT_EQ(Uninstall("Strings.ZProduct"), "");
    EXPECT_EQ(Join(removal.keptFiles), "");
    EXPECT_EQ(List(devices), "user.presets;user.presetsbackup");
    EXPECT_EQ(List(Path("samples")), "x;x/other.wav");
    EXPECT_FALSE(ZFile::Exists(Path("samples/InstalledAddons")));
    EXPECT_TRUE(FindAddonRecords().empty());
}

TEST_F(AddonInstallerTest, AnInstrumentsPresetsFindItInAnyCase)
{
    ZXmlItem index("product");
    index.SetAttribute("PluginID", "ztonewright");
    index.AddSubItem("Presets").AddSubItem("preset").SetAttribute("name", "a");
    EXPECT_EQ(Install(Pack("A.zproduct", index)), "");
    EXPECT_EQ(ReadPresets(GetSystemPath(ZFolder::UserData) + "/ZTonewright.presets"), "a");
}

TEST_F(AddonInstallerTest, AKilledInstallationCanBeTakenBack)
{
    ZXmlItem index("product");
    index.SetAttribute("PluginID", "Strings");
    AddFiles(index.AddSubItem("Devices"), {"a.dev", "user.presets"});
    const ZString path = Pack("Strings.zproduct", index);
    const ZString devices = GetSystemPath(ZFolder::UserData) + "/StringsDevices";
    ZFile::CreatePath(devices);
    ZFile::Copy(Save("mine", "damaged"), devices + "/user.presets");
    platform::testing::RunAndKill([&] {
        dialogs.onRewrite = [] { kill(getpid(), SIGKILL); };
        Install(path);
    });
    EXPECT_EQ(List(devices), "a.dev;user.presets");
    EXPECT_EQ(ZAddonRecord("Strings.zproduct").GetVersion(), 0);
    EXPECT_EQ(Uninstall("Strings.zproduct"), "");
    EXPECT_EQ(List(devices), "user.presets");
}

TEST_F(AddonInstallerTest, WhatTheProgramsEndAnswersIsNoSuccess)
{
    ZXmlItem index("product");
    index.AddSubItem("Presets").AddSubItem("preset").SetAttribute("name", "a");
    ZFile::Copy(Save("mine", "damaged"), GetSystemPath(ZFolder::UserData) + "/ZTonewright.presets");
    dialogs.onRewrite = [&] { progress.SetClosing(); };
    EXPECT_NE(Install(Pack("Strings.zproduct", index)), "");
}

// --- Files that several addons have, or the user ---

TEST_F(AddonInstallerTest, ARemovalLeavesWhatAnotherAddonHasToo)
{
    // Packages that were made on another system have backslashes.
    for (const auto& [own, shared] : {std::pair{"a.wav", "kit/room.wav"}, {"b.wav", "kit\\room.wav"}}) {
        ZXmlItem index("pack");
        AddFiles(index, {shared, own});
        EXPECT_EQ(Install(Pack(ZString(own) + ".thrumwellpack", index)), "");
    }
    EXPECT_EQ(Uninstall("a.wav.thrumwellpack"), "");
    EXPECT_EQ(List(Path("drums")), "b.wav;kit;kit/room.wav");
    EXPECT_EQ(Uninstall("b.wav.thrumwellpack"), "");
    EXPECT_EQ(List(Path("drums")), "");
}

TEST_F(AddonInstallerTest, OfTwoAddonsSoundsTheLastOneServesBoth)
{
    for (const bool firstGoesFirst : {false, true}) {
        EXPECT_EQ(Install(PackDrums("1.thrumwellpack", "first"), "1"), "");
        EXPECT_EQ(Install(PackDrums("2.thrumwellpack", "second"), "2"), "");
        EXPECT_EQ(Join(result.keptFiles), "");
        EXPECT_EQ(Uninstall(firstGoesFirst ? "1.thrumwellpack" : "2.thrumwellpack"), "");
        EXPECT_EQ(List(Path("drums")), "Kick.wav;Snare.wav");
        EXPECT_EQ(Load(Path("drums/Kick.wav")), "second");
        EXPECT_EQ(Uninstall(firstGoesFirst ? "2.thrumwellpack" : "1.thrumwellpack"), "");
        EXPECT_EQ(List(Path("drums")), "");
    }
}

TEST_F(AddonInstallerTest, AFailedInstallationForgetsNoSharedFile)
{
    ZXmlItem index("pack");
    AddFiles(index, {"licence"});
    EXPECT_EQ(Install(Pack("A.thrumwellpack", index), "A"), "");
    SetTime(Path("drums/licence"), -100);
    index.GetSubItem("file").SetAttribute("path", "large.wav");
    index.GetSubItem("file").SetAttribute("content", ZString::FromUtf8(std::string(300'000, 'x')));
    AddFiles(index, {"licence"});
    const ZString package = Pack("B.thrumwellpack", index);
    {
        platform::testing::FullDisk disk(20'000);
        EXPECT_NE(Install(package, "B"), "");
    }
    EXPECT_EQ(Uninstall("A.thrumwellpack"), "");
    EXPECT_EQ(List(Path("drums")), "licence");
    EXPECT_EQ(Uninstall("B.thrumwellpack"), "");
    EXPECT_EQ(List(Path("drums")), "");
}

// The link stands for a disk that ignores case, on which both names are one.
TEST_F(AddonInstallerTest, ASharedFileMayDifferInCase)
{
    for (const char* name : {"Kick.wav", "kick.wav"}) {
        ZXmlItem index("pack");
        AddFiles(index, {name});
        EXPECT_EQ(Install(Pack(ZString(name) + ".thrumwellpack", index)), "");
        EXPECT_EQ(Load(Path("drums/Kick.wav")), name);
        if (!ZFile::Exists(Path("drums/kick.wav")))
            MakeLink("Kick.wav", "drums/kick.wav");
    }
    EXPECT_EQ(Uninstall("Kick.wav.thrumwellpack"), "");
    EXPECT_EQ(Load(Path("drums/kick.wav")), "kick.wav");
}

TEST_F(AddonInstallerTest, AUsersFileIsNeitherReplacedNorDeleted)
{
    ZXmlItem product("product");
    AddFiles(product.AddSubItem("Samples"), {"Kick.wav", "same.wav", "new.wav"});
    ZXmlItem pack("pack");
    AddFiles(pack, {"Kick.wav", "same.wav", "new.wav"});
    const struct {
        ZString path;
        ZString folder;
    } cases[] = {{Pack("A.zproduct", product), "samples"}, {Pack("A.thrumwellpack", pack), "drums"}};
    for (const auto& [path, folder] : cases) {
        SCOPED_TRACE(path.ToUtf8());
        const ZString kick = Save(folder + "/Kick.wav", "mine");
        Save(folder + "/same.wav", "same.wav");
        // An update must not take for its own what the first installation has left alone.
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(Install(path), "");
            EXPECT_EQ(Join(result.keptFiles), kick);
            EXPECT_EQ(Load(kick), "mine");
        }
        EXPECT_EQ(Uninstall(GetFileName(path)), "");
        EXPECT_EQ(List(Path(folder)), "Kick.wav;same.wav");
        EXPECT_EQ(Join(removal.keptFiles), kick + u';' + Path(folder + "/same.wav"));
    }
}

TEST_F(AddonInstallerTest, AFileMayBecomeAFolder)
{
    ZXmlItem first, second;
    AddFiles(first, {"empty", "kit", "licence"});
    for (const char* path : {"empty", "kit"})
        second.AddSubItem("dir").SetAttribute("path", path);
    AddFiles(second, {"kit/a/1.wav", "kit/a/2.wav"});
    for (const bool isUsers : {false, true}) {
        const ZString kept = isUsers ? Path("samples/kit") : ZString();
        EXPECT_EQ(InstallVersion(1, first), "");
        if (isUsers)
            Save("samples/kit", "mine");
        EXPECT_EQ(InstallVersion(2, second), "");
        // Again, from the first file on.
        EXPECT_EQ(InstallVersion(1, first), "");
        EXPECT_EQ(InstallVersion(2, second), "");
        EXPECT_EQ(Join(result.keptFiles), kept);
        EXPECT_EQ(
            List(Path("samples")), isUsers ? "empty;kit;licence" : "empty;kit;kit/a;kit/a/1.wav;kit/a/2.wav;licence");
        EXPECT_TRUE(ZFile::IsFolder(Path("samples/empty")));
        EXPECT_EQ(GetVersion(), 2);
        EXPECT_EQ(Uninstall("1.zproduct"), "");
        EXPECT_EQ(List(Path("samples")), isUsers ? "kit" : "");
        EXPECT_EQ(Join(removal.keptFiles), kept);
    }
}

TEST_F(AddonInstallerTest, AFolderMayBecomeAFile)
{
    const struct {
        const char* name;
        std::function<void()> prepare;
        bool isKept;
    } cases[] = {
        {"as installed", [] {}, false},
        {"a changed sound", [&] { Save("samples/kit/a/1.wav", "mine"); }, true},
        {"a new sound", [&] { Save("samples/kit/a/mine.wav", "mine"); }, true},
        {"a link", [&] { MakeLink("/no drive", "samples/kit/link"); }, true},
        {"another addon's sound",
            [&] {
                ZXmlItem index("product");
                AddFiles(index.AddSubItem("Samples"), {"kit/other.wav"});
                EXPECT_EQ(Install(Pack("Other.zproduct", index)), "");
            },
            true},
    };
    ZXmlItem first, second;
    first.AddSubItem("dir").SetAttribute("path", "kit/empty");
    AddFiles(first, {"kit/a/1.wav", "kit/2.wav"});
    AddFiles(second, {"kit"});
    const ZString kit = Path("samples/kit");
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(InstallVersion(1, first), "");
        c.prepare();
        const std::string before = List(kit);
        EXPECT_EQ(InstallVersion(2, second), "");
        EXPECT_EQ(Join(result.keptFiles), c.isKept ? kit : "");
        if (c.isKept) {
            EXPECT_EQ(List(kit), before);
            // As the user is advised to do.
            ZFile::DeleteFolder(kit);
            EXPECT_EQ(InstallVersion(1, first), "");
            EXPECT_EQ(InstallVersion(2, second), "");
            EXPECT_EQ(Join(result.keptFiles), "");
        }
        EXPECT_EQ(Load(kit), "kit");
        EXPECT_EQ(Uninstall("1.zproduct"), "");
        EXPECT_EQ(Join(removal.keptFiles), "");
        EXPECT_EQ(List(Path("samples")), "");
    }
}

TEST_F(AddonInstallerTest, AnEditedInstrumentStays)
{
    const auto install = [&](const char* content) {
        ZXmlItem index("product");
        ZXmlItem& devices = index.AddSubItem("Devices");
        AddFiles(devices, {"Piano.dev", "Organ.dev"});
        for (ZXmlItem& file : devices)
            file.SetAttribute("content", content);
        EXPECT_EQ(Install(Pack("Keys.zproduct", index)), "");
    };
    const ZString devices = GetSystemPath(ZFolder::UserData) + "/ZTonewrightInstruments";
    const ZString piano = devices + "/Piano.dev";
    install("first");
    ZFile::Copy(Save("mine", "mine"), piano);
    install("second");
    EXPECT_EQ(Join(result.keptFiles), piano);
    EXPECT_EQ(Load(piano) + Load(devices + "/Organ.dev"), "minesecond");
    EXPECT_EQ(Uninstall("Keys.zproduct"), "");
    EXPECT_EQ(List(devices) + '=' + Load(piano), "Piano.dev=mine");
}

TEST_F(AddonInstallerTest, AnEditedSoundOfTheSameLengthStays)
{
    const auto pack = [&](const char* content) { return PackDrums("A.thrumwellpack", content); };
    const struct {
        const char* name;
        std::function<void()> prepare;
    } cases[] = {
        {"as it was", [] {}},
        {"copied sounds", [&] { SetTime(Path("drums/Snare.wav"), 100); }},
        {"a failed update",
            [&] {
                platform::testing::FullDisk disk(20'000);
                EXPECT_NE(Install(pack(std::string(300'000, 'x').c_str())), "");
            }},
    };
    for (const auto& c : cases)
        for (const bool isUpdated : {false, true}) {
            SCOPED_TRACE(c.name);
            EXPECT_EQ(Install(pack("ours")), "");
            c.prepare();
            SetTime(Save("drums/Kick.wav", "mine"), 50);
            if (isUpdated) {
                EXPECT_EQ(Install(pack("newer")), "");
                EXPECT_EQ(Join(result.keptFiles), Path("drums/Kick.wav"));
                EXPECT_EQ(Load(Path("drums/Snare.wav")), "newer");
            }
            EXPECT_EQ(Uninstall("A.thrumwellpack"), "");
            EXPECT_EQ(List(Path("drums")), "Kick.wav");
            EXPECT_EQ(Load(Path("drums/Kick.wav")), "mine");
            ZFile::Delete(Path("drums/Kick.wav"));
        }
}

// --- Updates ---

TEST_F(AddonInstallerTest, AfterAFailedUpdateTheWholeAddonCanBeRemoved)
{
    const auto install = [&](int32_t version, const std::string& snare) {
        ZXmlItem samples;
        AddFiles(samples, {"Kick.wav", "Snare.wav", "Tom.wav"});
        for (ZXmlItem& file : samples)
            file.SetAttribute("content", version);
        samples.FindSubItemWhere("file", "path", "Snare.wav")->SetAttribute("content", ZString::FromUtf8(snare));
        return InstallVersion(version, samples);
    };
    EXPECT_EQ(install(1, "first"), "");
    for (int i = 0; i < 3; ++i) {
        platform::testing::FullDisk disk(20'000);
        EXPECT_NE(install(2, std::string(300'000, 'x')), "");
    }
    EXPECT_EQ(GetVersion(), 1);
    EXPECT_EQ(Load(Path("samples/Snare.wav")), "first");
    const ZString tom = Save("samples/Tom.wav", "mine, and longer");
    EXPECT_EQ(Uninstall("1.zproduct"), "");
    EXPECT_EQ(Join(removal.keptFiles), tom);
    EXPECT_EQ(List(Path("samples")), "Tom.wav");
    EXPECT_TRUE(FindAddonRecords().empty());
}

TEST_F(AddonInstallerTest, AFailedInstallationElsewhereChangesNothingHere)
{
    for (const int32_t version : {1, 2})
        EXPECT_EQ(InstallVersion(version), "");
    target.sampleRoot = Path("full");
    {
        platform::testing::FullDisk disk(20'000);
        ZXmlItem samples;
        AddFiles(samples, {"1.wav", "large"});
        samples.FindSubItemWhere("file", "path", "large")
            ->SetAttribute("content", ZString::FromUtf8(std::string(300'000, 'x')));
        EXPECT_NE(InstallVersion(1, samples), "");
    }
    EXPECT_EQ(GetVersion(), 0);
    target.sampleRoot = Path("samples");
    EXPECT_EQ(GetVersion(), 2);
}

TEST_F(AddonInstallerTest, TheLowestVersionCounts)
{
    ZXmlItem drums("pack");
    AddFiles(drums, {"Kick.wav"});
    EXPECT_EQ(InstallVersion(1), "");
    // An update may bring something else than the sounds, and they follow.
    const auto installDrums = [&] {
        return Install({.path = Pack("2.thrumwellpack", drums),
            .name = "Addon",
            .firstFile = "1.zproduct",
            .version = 2,
            .neededVersion = 1});
    };
    EXPECT_EQ(installDrums(), "");
    EXPECT_EQ(GetVersion(), 2);
    const struct {
        const char* name;
        std::function<void()> change;
        int32_t version;
    } cases[] = {
        {"some sounds were deleted", [&] { ZFile::Delete(Path("samples/licence")); }, 2},
        {"all sounds were deleted", [&] { ZFile::Delete(Path("samples/1.wav")); }, 0},
        {"the list is damaged", [&] { Save("samples/InstalledAddons/1.zproduct.xml", "<Addon version=\"2\""); }, 0},
        {"the list is gone", [&] { ZFile::DeleteFolder(Path("samples/InstalledAddons")); }, 0},
        {"the folder is gone", [&] { ZFile::DeleteFolder(Path("samples")); }, 0},
        {"the drive is away", [&] { MakeLink("/no drive", "samples"); }, 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        c.change();
        EXPECT_EQ(GetVersion(), c.version);
        if (!c.version) {
            // The update isn't for what is there, and changes nothing.
            const std::string before = List(Path(""));
            EXPECT_EQ(installDrums(), "");
            EXPECT_EQ(result.version, 0);
            EXPECT_EQ(List(Path("")), before);
        }
    }
    EXPECT_NE(installDrums().find("again, or choose another one in Settings"), std::string::npos);
    ZFile::Delete(Path("samples"));
    EXPECT_EQ(InstallVersion(1), "");
    EXPECT_EQ(GetVersion(), 1);
}

TEST_F(AddonInstallerTest, PresetsThatStayAsTheyAreDontHoldUpUpdates)
{
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Devices"), {"user.presets"});
    index.GetSubItem("Devices").GetSubItem("file").SetAttribute("content", ZString::FromUtf8(Presets("d")));
    for (int32_t version = 1; version <= 3; ++version) {
        EXPECT_EQ(Install({.path = Pack("1.zproduct", index),
                      .name = "Addon",
                      .firstFile = "1.zproduct",
                      .version = version,
                      .neededVersion = version - 1}),
            "");
        EXPECT_EQ(result.version, version);
        SetTime(GetSystemPath(ZFolder::UserData) + "/ZTonewrightInstruments/user.presets", -100);
    }
}

TEST_F(AddonInstallerTest, AFailedInstallationLeavesThePresetsAsTheyAre)
{
    const ZString presets = GetSystemPath(ZFolder::UserData) + "/ZTonewrightInstruments/user.presets";
    ZFile::CreatePath(GetDirectory(presets));
    ZFile::Copy(Save("mine", Presets("u")), presets);
    for (const char* fullFolder : {"Samples", "Devices"}) {
        SCOPED_TRACE(fullFolder);
        ZXmlItem index("product");
        AddFiles(index.AddSubItem("Devices"), {"user.presets"});
        index.GetSubItem("Devices").GetSubItem("file").SetAttribute("content", ZString::FromUtf8(Presets("d")));
        index.AddSubItem("Samples");
        ZXmlItem& large = index.GetSubItem(fullFolder).AddSubItem("file");
        large.SetAttribute("path", "large");
        large.SetAttribute("content", ZString::FromUtf8(std::string(300'000, 'x')));
        const ZString package = Pack("A.zproduct", index);
        platform::testing::FullDisk disk(20'000);
        EXPECT_NE(Install(package), "");
        EXPECT_EQ(ReadPresets(presets), "u");
    }
}

// --- Folders that move, are copied or are away ---

TEST_F(AddonInstallerTest, SoundsMayMoveToAnotherFolder)
{
    EXPECT_EQ(InstallVersion(1), "");
    ZFile::Rename(Path("samples"), Path("moved"));
    target.sampleRoot = Path("moved");
    EXPECT_EQ(GetVersion(), 1);
    const ZString licence = Save("moved/licence", "mine");
    EXPECT_EQ(InstallVersion(2), "");
    EXPECT_EQ(Join(result.keptFiles), licence);
    EXPECT_EQ(Load(Path("moved/1.wav")), "version 2");
    EXPECT_EQ(Uninstall("1.zproduct"), "");
    EXPECT_EQ(Join(removal.keptFiles), licence);
    EXPECT_EQ(List(Path("moved")), "licence");

    // Nobody would find them after the next choice, unless they are on record.
    ZFile::Delete(licence);
    target.sampleRoot = Path("samples");
    EXPECT_EQ(InstallVersion(1), "");
    ZFile::DeleteFolder(Path("moved"));
    ZFile::Rename(Path("samples"), Path("moved"));
    target.sampleRoot = Path("moved");
    RecordChosenFolders(target);
    target.sampleRoot = Path("third");
    EXPECT_EQ(GetVersion(), 0);
    EXPECT_EQ(Uninstall("1.zproduct"), "");
    EXPECT_EQ(List(Path("moved")), "");
}

TEST_F(AddonInstallerTest, CopiesStayAndAreNamed)
{
    EXPECT_EQ(InstallVersion(1), "");
    ZFile::CopyFolder(Path("samples"), Path("copy"));
    target.sampleRoot = Path("copy");
    for (const char* name : {"copy/1.wav", "copy/licence"})
        SetTime(Path(name), -100);
    EXPECT_EQ(InstallVersion(2), "");
    EXPECT_EQ(Load(Path("copy/1.wav")), "version 2");
    EXPECT_EQ(Uninstall("1.zproduct"), "");
    EXPECT_EQ(Join(removal.copies), Path("samples"));
    EXPECT_EQ(List(Path("copy")) + List(Path("samples")), "1.wav;licence");
    // Who chooses the copy can remove it, too.
    target.sampleRoot = Path("samples");
    RecordChosenFolders(target);
    EXPECT_EQ(GetVersion(), 0);
    EXPECT_EQ(FindAddonRecords().at(0).GetName(), "Addon");
    EXPECT_EQ(Uninstall("1.zproduct"), "");
    EXPECT_EQ(List(Path("samples")), "");
}

// As a second disk gets them from "cp -r" and "chmod -R 777".
TEST_F(AddonInstallerTest, ACopyThatIsOpenToAllIsStillTheUsers)
{
    EXPECT_EQ(InstallVersion(1), "");
    target.sampleRoot = Path("copy");
    ASSERT_EQ(std::system(("cp -r '" + Path("samples").ToUtf8() + "' '" + target.sampleRoot.ToUtf8()
                  + "' && chmod -R 777 '" + target.sampleRoot.ToUtf8() + "'")
                      .c_str()),
        0);
    EXPECT_EQ(GetVersion(), 1);
    EXPECT_EQ(InstallVersion(2), "");
    EXPECT_EQ(Join(result.keptFiles), "");
    EXPECT_EQ(Load(Path("copy/1.wav")), "version 2");
    EXPECT_EQ(Uninstall("1.zproduct"), "");
    EXPECT_EQ(List(target.sampleRoot), "");
}

TEST_F(AddonInstallerTest, DrivesThatTakeTurnsHaveListsOfTheirOwn)
{
    target.sampleRoot = drive;
    EXPECT_EQ(InstallVersion(1), "");
    ZFile::CopyFolder(drive, away);
    EXPECT_EQ(InstallVersion(2), "");
    Exchange();
    // This one has missed an update, and gets both.
    EXPECT_EQ(GetVersion(), 1);
    EXPECT_EQ(InstallVersion(3), "");
    EXPECT_EQ(result.version, 1);
    EXPECT_EQ(Load(drive + "/1.wav"), "version 1");
    for (const int32_t version : {2, 3})
        EXPECT_EQ(InstallVersion(version), "");
    Exchange();
    EXPECT_EQ(GetVersion(), 2);
    EXPECT_EQ(Uninstall("1.zproduct"), "");
    EXPECT_EQ(List(drive), "");
    Exchange();
    RecordChosenFolders(target);
    EXPECT_EQ(GetVersion(), 0);
    EXPECT_EQ(Uninstall("1.zproduct"), "");
    EXPECT_EQ(List(drive), "");
}

TEST_F(AddonInstallerTest, OnlyTheUserKnowsWhetherADriveIsLost)
{
    const struct {
        const char* name;
        // Where the samples are, and what becomes of them.
        ZString folder;
        std::function<void()> lose;
        bool isAsked;
    } cases[] = {
        {"the folder at home was deleted", Path("samples"), [&] { ZFile::DeleteFolder(Path("samples")); }, false},
        {"the files were deleted", drive,
            [&] {
                for (const char* name : {"/1.wav", "/licence"})
                    ZFile::Delete(drive + name);
            },
            false},
        {"another drive is mounted", drive,
            [&] {
                ZFile::CreatePath(away);
                Exchange();
            },
            true},
        {"the drive is away", Path("link"),
            [&] {
                ZFile::Delete(Path("link"));
                MakeLink("/no drive", "link");
            },
            true},
    };
    const ZString devices = GetSystemPath(ZFolder::UserData) + "/ZTonewrightInstruments";
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        ZFile::CreatePath(Path("samples"));
        if (c.folder == Path("link"))
            MakeLink("samples", "link");
        target.sampleRoot = c.folder;
        ZXmlItem index("product");
        AddFiles(index.AddSubItem("Samples"), {"1.wav", "licence"});
        AddFiles(index.AddSubItem("Devices"), {"a.dev"});
        EXPECT_EQ(Install(Pack("A.zproduct", index)), "");
        c.lose();
        const std::string error = Uninstall("A.zproduct");
        EXPECT_EQ(error, c.isAsked ? "misses " + c.folder.ToUtf8() : "");
        // Nothing has changed then.
        EXPECT_EQ(List(devices), c.isAsked ? "a.dev" : "");
        EXPECT_EQ(ZAddonRecord("A.zproduct").GetVersion(), c.isAsked);
        if (c.isAsked) {
            // Nor when only a part has been installed, or is left.
            ZAddonRecord record("A.zproduct");
            record.SetVersion(0);
            record.Save();
            EXPECT_EQ(Uninstall("A.zproduct"), error);
            EXPECT_EQ(List(devices), "a.dev");
            EXPECT_EQ(Uninstall("A.zproduct", {c.folder}), "");
        }
        EXPECT_EQ(List(devices), "");
        EXPECT_TRUE(FindAddonRecords().empty());
    }
}

TEST_F(AddonInstallerTest, SoundsThatDontFitArentBegun)
{
    ZFile::CreatePath(target.sampleRoot);
    const platform::testing::SmallDisk disk(target.sampleRoot.ToUtf8(), SpareRoom + 13'000'000);
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    const struct {
        const char* name;
        int64_t size;
        bool fits;
    } cases[] = {
        {"1", 300'000, true},
        {"2", 13'000'000, false},
        {"3", 12'000'000, true},
        // What is there needs no more room, unless it is too large to lie there twice.
        {"1", 300'000, true},
        {"3", 12'000'000, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        ZXmlItem index("product");
        ZXmlItem& file = index.AddSubItem("Samples").AddSubItem("file");
        file.SetAttribute("path", ZString(c.name) + ".wav");
        file.SetAttribute("content", ZString::FromUtf8(std::string(size_t(c.size), 'x')));
        const std::string error = Install(Pack(ZString(c.name) + ".zproduct", index), "Brass");
        EXPECT_EQ(error.empty(), c.fits) << error;
        const ZString needed = ZFormat("for addon Brass: {0} MB must be free", ((c.size + SpareRoom) >> 20) + 1);
        EXPECT_EQ(error.find(needed.ToUtf8()) == std::string::npos, c.fits) << error;
    }
    EXPECT_EQ(List(target.sampleRoot), "1.wav;3.wav");
    EXPECT_FALSE(ZAddonRecord("2.zproduct").Exists());
}

TEST_F(AddonInstallerTest, SoundsWhoseInstrumentsDontFitArentBegun)
{
    const ZString devices = GetSystemPath(ZFolder::UserData) + "/ZTonewrightInstruments";
    ZFile::CreatePath(devices);
    const platform::testing::SmallDisk disk(devices.ToUtf8(), SpareRoom + 1'000'000);
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    for (const size_t size : {3'000'000, 300'000}) {
        ZXmlItem index("product");
        for (const char* part : {"Samples", "Devices"}) {
            ZXmlItem& file = index.AddSubItem(part).AddSubItem("file");
            file.SetAttribute("path", "1");
            file.SetAttribute("content", ZString::FromUtf8(std::string(size, 'x')));
        }
        const bool fits = size < 1'000'000;
        EXPECT_EQ(Install(Pack("1.zproduct", index), "Brass").empty(), fits);
        EXPECT_EQ(List(target.sampleRoot), fits ? "1" : "");
        EXPECT_EQ(ZAddonRecord("1.zproduct").Exists(), fits);
    }
}

TEST_F(AddonInstallerTest, ARemovalGoesOnWhenTheDriveCanBeWritten)
{
    const ZString devices = GetSystemPath(ZFolder::UserData) + "/ZTonewrightInstruments";
    const struct {
        ZString folder;
        int32_t version;
        const char* left;
    } cases[] = {
        // Nothing has changed then.
        {target.sampleRoot, 1, "1.wav;2.wav|a.dev"},
        {devices, 0, "|a.dev"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.left);
        ZFile::CreatePath(c.folder);
        const platform::testing::SmallDisk disk(c.folder.ToUtf8(), 64 << 20);
        if (!disk.IsMounted())
            GTEST_SKIP() << "needs root";
        ZXmlItem index("product");
        AddFiles(index.AddSubItem("Samples"), {"1.wav", "2.wav"});
        AddFiles(index.AddSubItem("Devices"), {"a.dev"});
        EXPECT_EQ(Install(Pack("1.zproduct", index)), "");
        disk.MakeReadOnly();
        const std::string error = Uninstall("1.zproduct");
        EXPECT_NE(error.find("Read-only"), std::string::npos);
        // One line stands for all files.
        EXPECT_EQ(error.find('\n'), std::string::npos);
        EXPECT_EQ(GetVersion(), c.version);
        EXPECT_EQ(List(target.sampleRoot) + '|' + List(devices), c.left);
        disk.MakeWritable();
        EXPECT_EQ(Uninstall("1.zproduct"), "");
        EXPECT_EQ(List(target.sampleRoot) + '|' + List(devices), "|");
    }
}

TEST_F(AddonInstallerTest, WhatARemovalHasBegunOnAFullDiskIsNotInstalled)
{
    const ZString home = GetSystemPath(ZFolder::UserData);
    ZFile::CreatePath(home);
    const platform::testing::SmallDisk disk(home.ToUtf8(), SpareRoom + (1 << 20));
    target.sampleRoot = home + "/samples";
    ZFile::CreatePath(target.sampleRoot + "/drive");
    const platform::testing::SmallDisk drive((target.sampleRoot + "/drive").ToUtf8(), SpareRoom + (1 << 20));
    if (!disk.IsMounted())
        GTEST_SKIP() << "needs root";
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Samples"), {"1.wav", "drive/2.wav"});
    EXPECT_EQ(Install(Pack("1.zproduct", index)), "");
    EXPECT_EQ(GetVersion(), 1);
    drive.MakeReadOnly();
    ZFileStream song(home + "/song", ZFileMode::Create);
    const std::string page(4096, 'x');
    while (GetFailure([&] { song.Write(page.data(), int64_t(page.size())); }).empty()) { }
    EXPECT_NE(Uninstall("1.zproduct"), "");
    EXPECT_EQ(List(target.sampleRoot), "drive;drive/2.wav");
    EXPECT_EQ(GetVersion(), 0);
}

TEST_F(AddonInstallerTest, NothingGoesBelowTheMountPointOfADriveThatIsAway)
{
    EXPECT_EQ(InstallVersion(1), "");
    // The user has moved his sounds to the drive.
    target.sampleRoot = Path("nas/samples");
    ZFile::CreatePath(target.sampleRoot);
    SetSampleRoot(target.sampleRoot);
    GpuSettings.Change([&](ZXmlItem& tree) { tree.SetAttribute("SampleRootMount", Path("nas")); });
    ZFile::Rename(Path("samples"), Path("drive"));
    ZFile::DeleteFolder(target.sampleRoot);
    for (const int32_t version : {1, 2})
        EXPECT_NE(InstallVersion(version).find(target.sampleRoot.ToUtf8() + "\" can't be reached"), std::string::npos);
    EXPECT_EQ(GetVersion(), 1);
    EXPECT_EQ(List(Path("nas")), "");
    ZFile::Rename(Path("drive"), target.sampleRoot);
    EXPECT_EQ(InstallVersion(2), "");
    EXPECT_EQ(Uninstall("1.zproduct"), "");
    EXPECT_EQ(List(Path("nas")), "samples");
}

TEST_F(AddonInstallerTest, InstrumentsAloneNeedNoDriveForSamples)
{
    MakeLink("/no drive", "link");
    target.sampleRoot = Path("link");
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Devices"), {"a.dev"});
    const ZString package = Pack("1.zproduct", index);
    const auto isRefused = [&] {
        return !FindAddonRefusal({.name = "Addon", .firstFile = "1.zproduct"}, "ZTonewright", target).IsEmpty();
    };
    // Before the first installation nobody knows that there are no samples.
    EXPECT_TRUE(isRefused());
    EXPECT_EQ(Install(package), "");
    EXPECT_FALSE(isRefused());
}

TEST_F(AddonInstallerTest, ADriveMayTakeNoTimes)
{
    takesTimes = false;
    EXPECT_EQ(InstallVersion(1), "");
    EXPECT_EQ(InstallVersion(2), "");
    takesTimes = true;
    EXPECT_EQ(GetVersion(), 2);
    EXPECT_EQ(Uninstall("1.zproduct"), "");
    EXPECT_EQ(List(target.sampleRoot), "");

    // As a killed installation has left it.
    SetTime(Save("samples/1.wav", "version 1"), -100);
    Save("samples/InstalledAddons/1.zproduct.xml",
        "<Addon name=\"Addon\" version=\"0\"><file path=\"1.wav\" size=\"9\" time=\"1\"/></Addon>");
    EXPECT_EQ(InstallVersion(1), "");
    EXPECT_EQ(Uninstall("1.zproduct"), "");
    EXPECT_EQ(List(target.sampleRoot), "");
}

TEST_F(AddonInstallerTest, AFolderMayHaveSeveralNames)
{
    ZFile::CreatePath(Path("samples"));
    MakeLink("samples", "link");
    EXPECT_EQ(InstallVersion(1), "");
    target.sampleRoot = Path("link");
    EXPECT_EQ(InstallVersion(2), "");
    EXPECT_EQ(Load(Path("samples/1.wav")), "version 2");
    EXPECT_EQ(Uninstall("1.zproduct"), "");
    EXPECT_EQ(Join(removal.keptFiles), "");
    EXPECT_EQ(List(Path("samples")), "");
}

// --- Damage, and what comes from others ---

TEST_F(AddonInstallerTest, ALostListIsWrittenAnewWithoutTheUsersFiles)
{
    for (const bool isDamaged : {false, true}) {
        SCOPED_TRACE(isDamaged);
        ZXmlItem samples;
        AddFiles(samples, {"1.wav", "2.wav", "3.wav"});
        EXPECT_EQ(InstallVersion(1, samples), "");
        samples.GetSubItem("file").SetAttribute("content", "newer");
        EXPECT_EQ(InstallVersion(2, samples), "");
        const ZString list = GetListPath(target.sampleRoot, "1.zproduct");
        const std::string content = Load(list);
        ZFile::Delete(list);
        if (isDamaged)
            ZFile::Copy(Save("cut", content.substr(0, content.find("2.wav"))), list);
        const ZString mine = Save("samples/3.wav", "mine");
        const std::string problem
            = isDamaged ? "can't be read. Install the addon again, which writes it anew" : "misses";
        EXPECT_NE(Uninstall("1.zproduct").find(problem), std::string::npos);
        // The first version doesn't know what the second has brought.
        samples.GetSubItem("file").SetAttribute("content", "1.wav");
        EXPECT_EQ(InstallVersion(1, samples), "");
        samples.GetSubItem("file").SetAttribute("content", "newer");
        EXPECT_EQ(InstallVersion(2, samples), "");
        EXPECT_EQ(Join(result.keptFiles), mine);
        EXPECT_EQ(Uninstall("1.zproduct"), "");
        EXPECT_EQ(List(target.sampleRoot), "3.wav");
        ZFile::Delete(mine);
    }
}

// The user has moved an addon to a larger disk, and left a link.
TEST_F(AddonInstallerTest, TheUsersLinksToFoldersAreFollowed)
{
    const auto install = [&](int32_t version) {
        ZXmlItem samples;
        AddFiles(samples, {"kit/1.wav", "kit/a/2.wav"});
        samples.GetSubItem("file").SetAttribute("content", "version " + ZString::FromInt(version));
        return InstallVersion(version, samples);
    };
    const auto isRefused = [&](const std::string& failure) {
        return failure.find(("lost for good: \"" + Path("samples/kit") + "\"").ToUtf8()) != std::string::npos;
    };
    EXPECT_EQ(install(1), "");
    ZFile::CreatePath(Path("disk"));
    ZFile::Rename(Path("samples/kit"), Path("disk/kit"));
    MakeLink("../disk/kit", "samples/kit");
    Save("disk/kit/mine.wav", "mine");
    EXPECT_EQ(install(2), "");
    EXPECT_EQ(Join(result.keptFiles), "");
    EXPECT_EQ(Load(Path("disk/kit/1.wav")), "version 2");

    ZFile::Rename(Path("disk"), Path("away"));
    EXPECT_EQ(GetVersion(), 2);
    // Before the download, too.
    EXPECT_TRUE(isRefused(FindAddonRefusal({.firstFile = "1.zproduct"}, "ZTonewright", target).ToUtf8()));
    EXPECT_TRUE(isRefused(install(3)));
    EXPECT_TRUE(isRefused(Uninstall("1.zproduct")));
    EXPECT_EQ(GetVersion(), 2);

    ZFile::Rename(Path("away"), Path("disk"));
    EXPECT_EQ(install(3), "");
    EXPECT_EQ(Uninstall("1.zproduct"), "");
    EXPECT_EQ(List(Path("samples")), "kit;kit/mine.wav");
    EXPECT_EQ(Join(removal.keptFiles), "");

    ZFile::Rename(Path("disk"), Path("away"));
    EXPECT_TRUE(isRefused(install(1)));
    EXPECT_TRUE(FindAddonRecords().empty());
}

TEST_F(AddonInstallerTest, NothingLeadsOutOfAFolderThatOthersCanWriteTo)
{
    ShareSamples();
    const ZString victim = Save("victims/victim", "v");
    const ZString empty = Save("victims/empty", "");
    Save("victims/same", "link/same");
    for (const char* product : {"../x", "/x"}) {
        ZXmlItem index("product");
        index.SetAttribute("PluginID", product);
        AddFiles(index.AddSubItem("Samples"), {"1.wav"});
        EXPECT_NE(Install(Pack("A.zproduct", index)), "");
    }

    // A drive of somebody else's.
    ZAddonList list(target.sampleRoot, "A.zproduct");
    list.files = {{"link/victim", {1, ZFile::GetTimes(victim).lastWrite.ToSeconds() - ZDateTime::SecondsAt1970}},
        {"link/empty", {1, 1}}, {"victim", {1, 1, "9E3669D19B675BD57058FD4664205D2A"}}, {"good", {1, 1}}};
    list.folders = {"link/folder"};
    list.Save();
    ZXmlItem tree = LoadCheckedFromFile(list.GetPath());
    for (const ZString& path : {ZString("../victims/victim"), victim, ZString("")})
        tree.AddSubItem(*tree.FindSubItemWhere("file", "path", "good")).SetAttribute("path", path);
    tree.AddSubItem("dir").SetAttribute("path", "../victims/folder");
    SaveXmlToFile(tree, list.GetPath());
    Save("samples/InstalledAddons/A:1.zproduct.xml", "<Addon/>");
    Save("samples/good", "");
    ZFile::CreatePath(Path("victims/folder"));
    MakeLink("../victims", "samples/link");
    MakeLink("../victims/victim", "samples/victim");
    RecordChosenFolders(target);
    const std::string victims = List(Path("victims"));

    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Samples"), {"link/victim", "link/new", "link/same", "victim", "good"});
    index.GetSubItem("Samples").AddSubItem("dir").SetAttribute("path", "link/made");
    EXPECT_EQ(Install(Pack("A.zproduct", index)), "");
    EXPECT_EQ(Load(Path("samples/good")), "good");
    // Without them, the addon could bring its own.
    EXPECT_EQ(Join(result.keptFiles), Path("samples/link") + ';' + Path("samples/victim"));
    EXPECT_EQ(Uninstall("A.zproduct"), "");
    EXPECT_EQ(List(Path("samples")), "link;link/empty;link/folder;link/same;link/victim;victim");
    EXPECT_EQ(List(Path("victims")), victims);
    EXPECT_EQ(Load(victim), "v");

    // Nor does a list.
    MakeLink("../../victims/victim", "samples/InstalledAddons/A.zproduct.xml");
    EXPECT_NE(Install(Pack("A.zproduct", index)).find("leads out"), std::string::npos);
    ZFile::DeleteFolder(Path("samples/InstalledAddons"));
    for (const char* folder : {"../victims", "/no drive"}) {
        MakeLink(folder, "samples/InstalledAddons");
        EXPECT_NE(Install(Pack("A.zproduct", index)).find("leads out"), std::string::npos);
        ZFile::Delete(Path("samples/InstalledAddons"));
    }
    EXPECT_EQ(List(Path("victims")), victims);
    EXPECT_EQ(Load(victim), "v");
}

// Whoever may write there can move one of the user's links to a place that was looked at before.
TEST_F(AddonInstallerTest, NoLinkLeadsOutOfASharedFolder)
{
    ShareSamples();
    const ZString mine = Save("private/1.wav", "mine");
    const ZAddonFolder folder(target.sampleRoot);
    MakeLink("../private", "samples/kit");
    EXPECT_NE(GetFailure([&] { ZFile::Delete(folder.Locate("kit/1.wav")); }), "");
    EXPECT_NE(GetFailure([&] { ZFile::Copy(Save("new", "new"), folder.Locate("kit/1.wav")); }), "");
    EXPECT_EQ(Load(mine), "mine");
}

TEST_F(AddonInstallerTest, WhatTakesAListsPlaceStaysAsItIs)
{
    // A neighbour may put the user's own links and folders there.
    const ZString take = Save("samples/takes/take", "mine");
    const ZString kit
        = Save("samples/InstalledAddons/kit.zproduct.xml", "<kit><file path=\"kick.wav\" size=\"2000\"/></kit>");
    MakeLink("../takes/take", "samples/InstalledAddons/1.zproduct.xml");
    RecordChosenFolders(target);
    EXPECT_TRUE(ZFile::Exists(kit));
    EXPECT_NE(InstallVersion(1), "");
    EXPECT_EQ(Load(take), "mine");
}

TEST_F(AddonInstallerTest, AnAddonBringsNoLists)
{
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Samples"), {"1.wav", "InstalledAddons/Gift.zproduct.xml", "installedaddons"});
    EXPECT_EQ(Install(Pack("1.zproduct", index)), "");
    EXPECT_EQ(Join(result.keptFiles), "");
    EXPECT_EQ(List(target.sampleRoot), "1.wav");
    EXPECT_EQ(FindAddonLists(target.sampleRoot), ZStringArray{"1.zproduct"});
}

TEST_F(AddonInstallerTest, SeveralUsersMayShareAFolder)
{
    if (getuid() != 0)
        GTEST_SKIP() << "needs root";
    // Whatever the first one's umask says.
    ShareSamples();
    const ZString shared = PackSample("A.zproduct");
    EXPECT_EQ(Install(shared), "");
    const std::string list = Load(GetListPath(target.sampleRoot, "A.zproduct"));
    ZFile::DeleteFolder(GetSystemPath(ZFolder::UserData) + "/InstalledProducts");
    platform::testing::SetAccess((GetSystemPath(ZFolder::UserData) + "/ZTonewrightInstruments").ToUtf8().c_str(), 0777);
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Samples"), {"A.zproduct.wav", "B.zproduct.wav"});
    index.begin()->begin()->SetAttribute("content", "B's");
    const ZString package = Pack("B.zproduct", index);
    EXPECT_TRUE(platform::testing::RunAsUser([&] {
        // What the other has installed isn't offered for removal.
        bool isOffered = true;
        const std::string failure = GetFailure([&] {
            RecordChosenFolders(target);
            isOffered = !FindAddonRecords().empty();
        });
        return failure.empty() && !isOffered && Install(package).empty();
    }));
    // It serves him all the same, and his removal leaves it to the other.
    EXPECT_TRUE(platform::testing::RunAsUser([&] {
        return Install(shared).empty() && FindInstalledVersion(ZAddonRecord("A.zproduct"), target) == 1
            && Uninstall("A.zproduct").empty() && removal.keptFiles.empty()
            && Join(removal.othersAddons).StartsWith(u"Another user, root, has installed Addon in");
    }));
    // Only the other can update it.
    EXPECT_TRUE(platform::testing::RunAsUser([&] {
        ZAddonJob job;
        job.firstFile = "A.zproduct";
        const bool isRefused = !FindAddonRefusal(job, "ZTonewright", target).IsEmpty();
        job.version = 2;
        return !isRefused
            && FindAddonRefusal(job, "ZTonewright", target).StartsWith(u"Another user, root, has installed");
    }));
    EXPECT_EQ(List(target.sampleRoot), "A.zproduct.wav;B.zproduct.wav");
    EXPECT_EQ(Load(target.sampleRoot + "/A.zproduct.wav"), "A.zproduct.wav");
    EXPECT_EQ(Load(GetListPath(target.sampleRoot, "A.zproduct")), list);

    // A removal that can't delete anything leaves the addon installed.
    ZXmlItem closed("product");
    AddFiles(closed.AddSubItem("Samples"), {"closed/1.wav"});
    const ZString locked = Pack("C.zproduct", closed);
    EXPECT_TRUE(platform::testing::RunAsUser([&] {
        const std::string folder = (target.sampleRoot + "/closed").ToUtf8();
        bool isRefused = Install(locked).empty();
        platform::testing::SetAccess(folder.c_str(), 0555);
        isRefused = isRefused && Uninstall("C.zproduct").find("Permission denied") != std::string::npos;
        platform::testing::SetAccess(folder.c_str(), 0755);
        return isRefused && ZAddonList(target.sampleRoot, "C.zproduct").GetInstalledVersion() == 1;
    }));
    // After "sudo cp -r" the sounds aren't taken for files that the user has changed.
    for (const char* path : {"samples/closed", "samples/closed/1.wav"})
        EXPECT_EQ(chown(Path(path).ToUtf8().c_str(), 0, 0), 0);
    EXPECT_TRUE(platform::testing::RunAsUser([&] {
        return Uninstall("C.zproduct").find("belongs to root, and you may not write there") != std::string::npos
            && ZAddonList(target.sampleRoot, "C.zproduct").version == 1;
    }));

    // Somebody who can't look at a list is told so.
    platform::testing::SetAccess(Path("samples/InstalledAddons").ToUtf8().c_str(), 0700);
    EXPECT_TRUE(
        platform::testing::RunAsUser([&] { return Install(package).find("belongs to root") != std::string::npos; }));
    // The other's addon does without a file of its own where the first one's is.
    RecordChosenFolders(target);
    EXPECT_EQ(Uninstall("A.zproduct"), "");
    EXPECT_EQ(Load(target.sampleRoot + "/A.zproduct.wav"), "A.zproduct.wav");
}

TEST_F(AddonInstallerTest, WhereOnlyAnotherUserMayWriteInstrumentsCanBeInstalled)
{
    if (getuid() != 0)
        GTEST_SKIP() << "needs root";
    platform::testing::SetAccess(GetSystemPath(ZFolder::UserData).ToUtf8().c_str(), 0777);
    ZFile::CreatePath(target.sampleRoot);
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Devices"), {"1"});
    const ZString instruments = Pack("1.zproduct", index);
    AddFiles(index.AddSubItem("Samples"), {"1.wav"});
    const ZString sounds = Pack("2.zproduct", index);
    for (const char* closed : {"", "/InstalledAddons"}) {
        const ZString folder = target.sampleRoot + closed;
        ZFile::CreatePath(folder);
        platform::testing::SetAccess(folder.ToUtf8().c_str(), 0755);
        EXPECT_TRUE(platform::testing::RunAsUser([&] {
            return Install(instruments).empty()
                && Install(sounds).find("\"" + folder.ToUtf8() + "\" belongs to root, ") != std::string::npos;
        }));
        platform::testing::SetAccess(folder.ToUtf8().c_str(), 0777);
    }
    // After "sudo cp -r" one command gives all of them back.
    for (const char* folder : {"samples", "samples/InstalledAddons"})
        platform::testing::SetAccess(Path(folder).ToUtf8().c_str(), 0755);
    const ZString strings = PackSamples("3.zproduct", {"Strings/1.wav"});
    EXPECT_TRUE(platform::testing::RunAsUser([&] {
        return Install(strings).ends_with("sudo chown -R --from=root nobody '" + target.sampleRoot.ToUtf8() + "'");
    }));
}

TEST_F(AddonInstallerTest, WhatAnotherUserHasBegunIsNotInstalled)
{
    if (getuid() != 0)
        GTEST_SKIP() << "needs root";
    const ZString package = PackSamples("1.zproduct", {"kit/1.wav", "kit/2.wav"});
    // In the second one, only its owner replaces a file.
    for (const int mode : {0777, 01777}) {
        SCOPED_TRACE(mode);
        ShareSamples(mode);
        Save("samples/kit/1.wav", "kit/1.wav");
        platform::testing::SetAccess(Path("samples/kit").ToUtf8().c_str(), 0777);
        const ZString mine = target.sampleRoot + "/kit/2.wav";
        EXPECT_TRUE(platform::testing::RunAsUser([&] { return Save("samples/kit/2.wav", "mine") == mine; }));
        ZAddonList list(target.sampleRoot, "1.zproduct");
        for (const char* path : {"kit/1.wav", "kit/2.wav"})
            list.files.emplace(path, ZFileMark::Read(target.sampleRoot + '/' + path));
        list.Save();
        EXPECT_TRUE(platform::testing::RunAsUser([&] {
            if (mode == 01777)
                return !Install(package).empty();
            // By the other's marks, the user's own sound would be the addon's.
            return Install(package).empty() && result.keptFiles == std::set<ZString>{mine} && GetVersion() == 1
                && Uninstall("1.zproduct").empty();
        }));
        EXPECT_EQ(List(target.sampleRoot), mode == 0777 ? "kit;kit/2.wav" : "kit;kit/1.wav;kit/2.wav");
        EXPECT_EQ(Load(mine), "mine");
        ZFile::DeleteFolder(target.sampleRoot);
    }
}

// As after "sudo cp", or with the number that the user had on an earlier system.
TEST_F(AddonInstallerTest, TheUserCanTakeBackHisOwnSounds)
{
    if (getuid() != 0)
        GTEST_SKIP() << "needs root";
    target.sampleRoot = Path("Ann's old & new samples");
    EXPECT_EQ(InstallVersion(1), "");
    ASSERT_EQ(std::system(("chown -R 12345 \"" + target.sampleRoot.ToUtf8() + '"').c_str()), 0);
    const std::string refusal = InstallVersion(2);
    EXPECT_NE(refusal.find("Another user, 12345, has installed Addon in"), std::string::npos);
    const size_t command = refusal.find("sudo ");
    ASSERT_NE(command, std::string::npos);
    ASSERT_EQ(std::system(("sudo() { \"$@\"; }\n" + refusal.substr(command)).c_str()), 0);
    EXPECT_EQ(InstallVersion(2), "");
    EXPECT_EQ(GetVersion(), 2);
}

TEST_F(AddonInstallerTest, WhatOnlyAnotherUsersAddonNeedsStaysKnown)
{
    if (getuid() != 0)
        GTEST_SKIP() << "needs root";
    // There, only its owner replaces or deletes a file.
    ShareSamples(01777);
    const auto pack = [&](const char* name, const char* content) {
        ZXmlItem index("product");
        ZXmlItem& samples = index.AddSubItem("Samples");
        AddFiles(samples, {"room.wav", name});
        samples.GetSubItem("file").SetAttribute("content", content);
        return Pack(ZString(name) + ".zproduct", index);
    };
    const ZString choir = pack("choir", "room");
    EXPECT_EQ(Install(pack("brass", "room")), "");
    for (const char* folder : {"/InstalledProducts", "/ZTonewrightInstruments"})
        platform::testing::SetAccess((GetSystemPath(ZFolder::UserData) + folder).ToUtf8().c_str(), 0777);
    EXPECT_TRUE(platform::testing::RunAsUser([&] { return Install(choir).empty(); }));
    const ZString brass = pack("brass", "newer");
    for (const bool isInstalledAgain : {true, false}) {
        EXPECT_EQ(Uninstall("brass.zproduct"), "");
        EXPECT_EQ(Join(removal.keptFiles), "");
        EXPECT_EQ(List(target.sampleRoot), "choir;room.wav");
        // It isn't installed, for nobody.
        RecordChosenFolders(target);
        EXPECT_FALSE(ZAddonRecord("brass.zproduct").Exists());
        EXPECT_TRUE(platform::testing::RunAsUser(
            [&] { return Install(brass).empty() && Uninstall("brass.zproduct").empty(); }));
        EXPECT_EQ(List(target.sampleRoot), "choir;room.wav");
        if (isInstalledAgain) {
            EXPECT_EQ(Install(brass), "");
            EXPECT_EQ(Join(result.keptFiles), "");
            EXPECT_EQ(Load(Path("samples/room.wav")), "newer");
        }
    }
    EXPECT_TRUE(platform::testing::RunAsUser([&] { return Uninstall("choir.zproduct").empty(); }));
    EXPECT_EQ(List(target.sampleRoot), "room.wav");
}

TEST_F(AddonInstallerTest, WhatAnotherUserHasLeftServesAllAddons)
{
    if (getuid() != 0)
        GTEST_SKIP() << "needs root";
    platform::testing::SetAccess(GetSystemPath(ZFolder::UserData).ToUtf8().c_str(), 0777);
    const auto pack = [&](const char* name) { return PackSamples(ZString(name) + ".zproduct", {"room.wav", name}); };
    const ZString brass = pack("brass");
    const ZString choir = pack("choir");
    const ZString strings = pack("strings");
    // In the second one, only its owner replaces or deletes a file.
    for (const int mode : {0777, 01777}) {
        SCOPED_TRACE(mode);
        ZFile::CreatePath(target.sampleRoot);
        platform::testing::SetAccess(target.sampleRoot.ToUtf8().c_str(), mode);
        EXPECT_EQ(Install(brass) + Install(strings), "");
        for (const char* folder : {"/InstalledProducts", "/ZTonewrightInstruments"})
            platform::testing::SetAccess((GetSystemPath(ZFolder::UserData) + folder).ToUtf8().c_str(), 0777);
        EXPECT_TRUE(platform::testing::RunAsUser([&] { return Install(choir).empty(); }));
        for (const bool isNeeded : {true, false}) {
            EXPECT_EQ(Uninstall(isNeeded ? "brass.zproduct" : "strings.zproduct"), "");
            EXPECT_TRUE(platform::testing::RunAsUser([&] {
                // It has served him, too.
                ZAddonRecord record("brass.zproduct");
                record.AddFolder(ZAddonPart::Samples, target.GetFolder(ZAddonPart::Samples));
                record.Save();
                return Install(brass).empty();
            }));
            EXPECT_EQ(IsOthers(Path("samples/room.wav")), !isNeeded && mode == 0777);
            EXPECT_TRUE(platform::testing::RunAsUser([&] { return Uninstall("brass.zproduct").empty(); }));
            EXPECT_EQ(List(target.sampleRoot), isNeeded ? "choir;room.wav;strings" : "choir;room.wav");
        }
        EXPECT_TRUE(platform::testing::RunAsUser([&] { return Uninstall("choir.zproduct").empty(); }));
        ZFile::DeleteFolder(target.sampleRoot);
    }
}

TEST_F(AddonInstallerTest, AnAddonMayBringAFileTwice)
{
    // As on a drive for which two names are one that differ only in case.
    ZXmlItem index("product");
    ZXmlItem& samples = index.AddSubItem("Samples");
    AddFiles(samples, {"1.wav", "1.wav"});
    samples.begin()->SetAttribute("content", "another one");
    EXPECT_EQ(Install(Pack("1.zproduct", index)), "");
}

TEST_F(AddonInstallerTest, AListIsPlainTextOfLimitedSize)
{
    ZXmlItem tree("Addon");
    tree.SetAttribute("version", 1);
    AddFiles(tree, {"1.wav"});
    const ZString path = GetListPath(target.sampleRoot, "1.zproduct");
    ZFile::CreatePath(GetDirectory(path));
    const std::function<void()> cases[] = {
        [&] { tree.SaveToFile(path, false); },
        [&] { SaveXmlToFile(tree, path, true); },
        [&] {
            SaveXmlToFile(tree, path);
            ZFileStream file(path, ZFileMode::Edit);
            file.Seek(int64_t(100) << 30);
            file.Truncate();
        },
    };
    for (const auto& save : cases) {
        SCOPED_TRACE(&save - cases);
        save();
        const ZAddonList list(target.sampleRoot, "1.zproduct");
        EXPECT_FALSE(list.GetProblem().IsEmpty());
        EXPECT_TRUE(list.files.empty());
    }
    EXPECT_EQ(InstallVersion(1), "");
    EXPECT_EQ(GetVersion(), 1);
}

TEST_F(AddonInstallerTest, SamplesNeedAFolder)
{
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Samples"), {"1.wav"});
    const ZString path = Pack("A.zproduct", index);
    ZString saved;
    target.sampleRoot = "";
    target.saveSampleRoot = [&](const ZString& folder) { saved = folder; };
    EXPECT_EQ(Install(path), "Sample root folder needs to be specified first.");
    dialogs.folder = Path("chosen");
    EXPECT_EQ(Install(path), "");
    EXPECT_EQ(List(Path("chosen")), "1.wav");
    EXPECT_EQ(saved, Path("chosen"));
}

TEST_F(AddonInstallerTest, APackIsTestedFirst)
{
    ZXmlItem index("pack");
    AddFiles(index, {"kit/1.wav"});
    const ZString path = Pack("Drums.thrumwellpack", index);
    ZMd5List list;
    {
        ZFileStream pack(path);
        list = ZMd5List::Make(pack);
    }
    const std::string digest = list.digest.ToUtf8();
    const std::string size = std::to_string(list.size);
    const struct {
        std::string list;
        std::string error;
    } cases[] = {
        {digest + "\n-5\n", "size should be -5 but is " + size},
        {std::string(32, '0') + "\n" + size + "\n", "MD5 does not match, should be 000"},
        {digest + "\n" + size + "\n", ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.error);
        Save("Drums.thrumwellpack.md5", c.list);
        EXPECT_EQ(ZFile::Exists(Path("drums")), false);
        const std::string error = Install(path);
        EXPECT_NE(error.find(c.error), std::string::npos);
        EXPECT_EQ(error.empty(), c.error.empty());
    }
    EXPECT_EQ(List(Path("drums")), "kit;kit/1.wav");
    EXPECT_EQ(Uninstall("Drums.thrumwellpack"), "");
    EXPECT_EQ(List(Path("drums")), "");
    EXPECT_EQ(Install(Save("a.zip", "")), "Unknown addon type " + Path("a.zip").ToUtf8());
    EXPECT_NE(Install(Save("a.zproduct", "damaged")).find(Path("a.zproduct").ToUtf8()), std::string::npos);
}

TEST_F(AddonInstallerTest, NobodyExchangesADownload)
{
    for (const char* name : {"1.zproduct", "1.thrumwellpack"}) {
        SCOPED_TRACE(name);
        ZXmlItem index("product");
        AddFiles(index.AddSubItem("Samples"), {"1.wav"});
        const ZString path = Pack(name, index);
        if (!platform::testing::GiveAway(path.ToUtf8().c_str()))
            GTEST_SKIP() << "needs root";
        ZAddonJob job = {.path = path, .name = "Addon", .firstFile = name, .isVerified = true};
        EXPECT_NE(Install(job).find("has exchanged the file"), std::string::npos);
        // Any other file may be a friend's.
        job.isVerified = false;
        EXPECT_EQ(Install(job), "");
    }
}

TEST_F(AddonInstallerTest, AFolderThatCantBeEnteredIsNotEmpty)
{
    ZXmlItem index("pack");
    AddFiles(index, {"kit/1.wav"});
    const ZString package = Pack("A.thrumwellpack", index);
    ZFile::CreatePath(Path("drums"));
    for (const ZString& folder : {Path("drums"), GetSystemPath(ZFolder::UserData)})
        platform::testing::SetAccess(folder.ToUtf8().c_str(), 0777);
    const std::string kit = Path("drums/kit").ToUtf8();
    EXPECT_TRUE(platform::testing::RunAsUser([&] {
        const std::string failure = Install(package);
        platform::testing::SetAccess(kit.c_str(), 0);
        return failure.empty() && Uninstall("A.thrumwellpack").find("1.wav") != std::string::npos;
    }));
    platform::testing::SetAccess(kit.c_str(), 0755);
}
