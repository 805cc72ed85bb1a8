#include "install/apply/addon_installer.h"
#include "data/tree/tree_file.h"
#include "install/apply/addon_removal.h"
#include "install/download/md5_list.h"
#include "install/testing/installation_test.h"
#include "runtime/shared_settings.h"
#include <algorithm>

namespace {

class AddonInstallerTest : public InstallationTest {
protected:
    void SetUp() override
    {
        InstallationTest::SetUp();
        SetThrumwellFactoryPath(Path("drums"));
        target.sampleRoot = Path("samples");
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

    std::string Install(const ZString& path, const char* name = "Addon")
    {
        keptFiles.clear();
        return GetFailure([&] {
            for (const auto& [file, addon] : InstallAddon({path, name}, target, dialogs, progress))
                keptFiles.push_back(addon.IsEmpty() ? file : file + " from " + addon);
        });
    }
    std::string Uninstall(const ZString& name)
    {
        return GetFailure([&] { keptFiles = UninstallAddon({{GetRecord(name)}}, target, progress); });
    }
    static ZString GetRecord(const ZString& name) { return GetInstallLogPath() + u'/' + name + ".xml"; }

    static void SetTime(const ZString& path, int64_t secondsFromNow)
    {
        const ZDateTime time = ZDateTime::FromSeconds(ZDateTime::NowUtc().ToSeconds() + secondsFromNow);
        ZFile::SetTimes(path, &time);
    }
    // Earlier programs kept less.
    static void StripRecord(const ZString& path, std::initializer_list<const char*> attributes, int64_t secondsFromNow)
    {
        ZXmlItem root = LoadCheckedFromFile(path);
        for (ZXmlItem& item : root.Tree())
            for (const char* attribute : attributes)
                item.RemoveAttribute(attribute);
        SaveXmlToFile(root, path);
        SetTime(path, secondsFromNow);
    }

    static std::string List(const ZString& folder)
    {
        return Join(ZFile::GetFileList(folder, folder, {.folders = true, .recursive = true}), u";").ToUtf8();
    }

    ZAddonTarget target;
    ZStringArray keptFiles;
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

    EXPECT_EQ(Uninstall("Strings.ZProduct"), "");
    EXPECT_EQ(List(devices), "user.presets;user.presetsbackup");
    EXPECT_EQ(List(Path("samples")), "x;x/other.wav");
    EXPECT_FALSE(ZFile::Exists(GetRecord("Strings.ZProduct")));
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
            EXPECT_EQ(Join(keptFiles, u";"), kick);
            EXPECT_EQ(Load(kick), "mine");
        }
        EXPECT_EQ(Uninstall(GetFileName(path)), "");
        EXPECT_EQ(List(Path(folder)), "Kick.wav;same.wav");
        EXPECT_EQ(Join(keptFiles, u";"), Path(folder + "/same.wav"));
    }
}

TEST_F(AddonInstallerTest, AnotherAddonsSoundServesBoth)
{
    // The room is the same sound in all, but for the update.
    const auto install = [&](const char* addon, const char* file, const char* kick, const char* room = "room") {
        ZXmlItem index("pack");
        AddFiles(index, {"Kick.wav", "room.wav"});
        index.FindSubItemWhere("file", "path", "Kick.wav")->SetAttribute("content", kick);
        index.FindSubItemWhere("file", "path", "room.wav")->SetAttribute("content", room);
        EXPECT_EQ(Install(Pack(ZString(file) + ".thrumwellpack", index), addon), "");
        return Join(keptFiles, u";");
    };
    const auto getSounds = [&] { return Load(Path("drums/Kick.wav")) + ' ' + Load(Path("drums/room.wav")); };
    const ZString kick = Path("drums/Kick.wav");
    dialogs.agrees = false;
    EXPECT_EQ(install("A", "A", "a"), "");
    EXPECT_EQ(install("B", "B", "b"), kick + " from A");
    EXPECT_EQ(install("A", "A2", "a2", "room2"), Path("drums/room.wav from B"));
    EXPECT_EQ(getSounds(), "a2 room");
    for (const char* name : {"A.thrumwellpack", "A2.thrumwellpack"})
        EXPECT_EQ(Uninstall(name), "");
    // B goes on as it was, and gets its own with its next installation.
    EXPECT_EQ(getSounds(), "a2 room");
    EXPECT_EQ(install("B", "B", "b"), "");
    EXPECT_EQ(getSounds(), "b room");
    // Of the user's own files nobody else knows whether one is an update.
    dialogs.agrees = true;
    EXPECT_EQ(install("B2", "B2", "b2"), "");
    EXPECT_EQ(getSounds(), "b2 room");
    EXPECT_EQ(Uninstall("B2.thrumwellpack"), "");
    EXPECT_EQ(getSounds(), "b2 room");
    EXPECT_EQ(Uninstall("B.thrumwellpack"), "");
    EXPECT_EQ(List(Path("drums")), "");
}

TEST_F(AddonInstallerTest, DuringAQuestionAnotherDriveMayTakeThePlace)
{
    EXPECT_EQ(Install(PackDrums("A.thrumwellpack", "A"), "A"), "");
    dialogs.onQuestion = [&] {
        ZFile::Rename(Path("drums"), Path("away"));
        Save("drums/Kick.wav", "mine");
    };
    EXPECT_EQ(Install(PackDrums("A2.thrumwellpack", "A2"), "A2"), "");
    EXPECT_EQ(Join(keptFiles, u";"), Path("drums/Kick.wav"));
    EXPECT_EQ(Load(Path("drums/Kick.wav")) + ' ' + Load(Path("drums/Snare.wav")), "mine A2");
    EXPECT_EQ(Load(Path("away/Kick.wav")), "A");
}

TEST_F(AddonInstallerTest, WhatTheUserPutsInASoundsPlaceIsHis)
{
    // Whichever goes first, the last one takes the sounds that they share.
    const ZString first = PackDrums("1.thrumwellpack", "first");
    const ZString update = PackDrums("2.thrumwellpack", "longer");
    for (const bool updateGoesFirst : {false, true}) {
        EXPECT_EQ(Install(first), "");
        EXPECT_EQ(Install(update), "");
        EXPECT_EQ(Load(Path("drums/Kick.wav")), "longer");
        EXPECT_EQ(Uninstall(updateGoesFirst ? "2.thrumwellpack" : "1.thrumwellpack"), "");
        EXPECT_EQ(List(Path("drums")), "Kick.wav;Snare.wav");
        EXPECT_EQ(Uninstall(updateGoesFirst ? "1.thrumwellpack" : "2.thrumwellpack"), "");
        EXPECT_EQ(List(Path("drums")), "");
    }

    EXPECT_EQ(Install(first), "");
    const ZString kick = Save("drums/Kick.wav", "mine");
    EXPECT_EQ(Install(update), "");
    EXPECT_EQ(Join(keptFiles, u";"), kick);
    EXPECT_EQ(Load(Path("drums/Snare.wav")), "longer");
    for (const char* name : {"1.thrumwellpack", "2.thrumwellpack"})
        EXPECT_EQ(Uninstall(name), "");
    EXPECT_EQ(List(Path("drums")) + '=' + Load(kick), "Kick.wav=mine");
}

TEST_F(AddonInstallerTest, SoundsMayMoveToAnotherFolder)
{
    for (const bool isUpdated : {false, true}) {
        SetThrumwellFactoryPath(Path("drums"));
        EXPECT_EQ(Install(PackDrums("1.thrumwellpack", "first")), "");
        ZFile::Rename(Path("drums"), Path("moved"));
        SetThrumwellFactoryPath(Path("moved"));
        const ZString kick = Save("moved/Kick.wav", "mine");
        if (isUpdated) {
            EXPECT_EQ(Install(PackDrums("2.thrumwellpack", "second")), "");
            EXPECT_EQ(Join(keptFiles, u";"), kick);
            EXPECT_EQ(Load(Path("moved/Snare.wav")), "second");
            EXPECT_EQ(Uninstall("2.thrumwellpack"), "");
        }
        EXPECT_EQ(Uninstall("1.thrumwellpack"), "");
        EXPECT_EQ(Join(keptFiles, u";"), kick);
        EXPECT_EQ(List(Path("moved")) + '=' + Load(kick), "Kick.wav=mine");
        ZFile::DeleteFolder(Path("moved"));
    }
    // A copy is the user's.
    SetThrumwellFactoryPath(Path("drums"));
    EXPECT_EQ(Install(PackDrums("1.thrumwellpack", "first")), "");
    ZFile::CopyFolder(Path("drums"), Path("copy"));
    SetThrumwellFactoryPath(Path("copy"));
    EXPECT_EQ(Uninstall("1.thrumwellpack"), "");
    EXPECT_EQ(List(Path("drums")) + List(Path("copy")), "Kick.wav;Snare.wav");
    EXPECT_EQ(Join(keptFiles, u";"), Path("copy/Kick.wav;") + Path("copy/Snare.wav"));
}

TEST_F(AddonInstallerTest, AnUpdateReplacesCopiedSounds)
{
    EXPECT_EQ(Install(PackDrums("1.thrumwellpack", "1.thrumwellpack")), "");
    ZFile::CopyFolder(Path("drums"), Path("copy"));
    SetThrumwellFactoryPath(Path("copy"));
    const ZString kick = Save("copy/Kick.wav", "mine");
    EXPECT_EQ(Install(PackDrums("2.thrumwellpack", "2.thrumwellpack")), "");
    EXPECT_EQ(Join(keptFiles, u";"), kick);
    EXPECT_EQ(Load(Path("copy/Snare.wav")), "2.thrumwellpack");
    for (const char* name : {"1.thrumwellpack", "2.thrumwellpack"})
        EXPECT_EQ(Uninstall(name), "");
    EXPECT_EQ(List(Path("drums")) + List(Path("copy")), "Kick.wav");
    EXPECT_EQ(Load(kick), "mine");
}

TEST_F(AddonInstallerTest, AnUpdateLeavesCopiedSoundsThatAnotherAddonHasToo)
{
    const auto install = [&](const char* name, const char* addon, const char* sharedContent) {
        ZXmlItem index("pack");
        AddFiles(index, {"Kick.wav", addon});
        index.GetSubItem("file").SetAttribute("content", sharedContent);
        EXPECT_EQ(Install(Pack(name, index), addon), "");
    };
    for (const char* update : {"first", "second"}) {
        SetThrumwellFactoryPath(Path("drums"));
        install("A1.thrumwellpack", "A", "first");
        install("B.thrumwellpack", "B", "first");
        ZFile::CopyFolder(Path("drums"), Path("copy"));
        SetThrumwellFactoryPath(Path("copy"));
        install("A2.thrumwellpack", "A", update);
        for (const char* name : {"A1.thrumwellpack", "A2.thrumwellpack"})
            EXPECT_EQ(Uninstall(name), "");
        EXPECT_EQ(List(Path("copy")), "B;Kick.wav");
        EXPECT_EQ(Load(Path("copy/Kick.wav")), "first");
        EXPECT_EQ(Uninstall("B.thrumwellpack"), "");
        ZFile::DeleteFolder(Path("copy"));
    }
}

TEST_F(AddonInstallerTest, AFolderOfSoundsMayBeOnADriveThatIsAway)
{
    ZXmlItem index("pack");
    AddFiles(index, {"kit/Kick.wav", "Snare.wav"});
    EXPECT_EQ(Install(Pack("A.thrumwellpack", index)), "");
    ZFile::CreatePath(Path("drive"));
    ZFile::Rename(Path("drums/kit"), Path("drive/kit"));
    MakeLink("../drive/kit", "drums/kit");
    ZFile::Rename(Path("drive"), Path("away"));
    EXPECT_NE(Uninstall("A.thrumwellpack").find(Path("drums/kit").ToUtf8() + "\" can't be reached"), std::string::npos);
    ZFile::Rename(Path("away"), Path("drive"));
    EXPECT_EQ(Uninstall("A.thrumwellpack"), "");
    EXPECT_EQ(List(Path("drive")), "kit");
}

TEST_F(AddonInstallerTest, SharedSoundsAreKnownWhereTheyWereMoved)
{
    const auto pack = [&](const char* name) {
        ZXmlItem index("pack");
        AddFiles(index, {"Kick.wav"});
        index.GetSubItem("file").SetAttribute("content", name);
        return Pack(name, index);
    };
    dialogs.agrees = false;
    EXPECT_EQ(Install(pack("A.thrumwellpack"), "A"), "");
    ZFile::Rename(Path("drums"), Path("moved"));
    SetThrumwellFactoryPath(Path("moved"));
    EXPECT_EQ(Install(pack("B.thrumwellpack"), "B"), "");
    // Nothing moves along this time.
    SetThrumwellFactoryPath(Path("third"));
    EXPECT_EQ(Uninstall("B.thrumwellpack"), "");
    EXPECT_EQ(List(Path("moved")), "Kick.wav");
    EXPECT_EQ(Uninstall("A.thrumwellpack"), "");
    EXPECT_EQ(List(Path("moved")), "");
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
    EXPECT_EQ(Join(keptFiles, u";"), piano);
    EXPECT_EQ(Load(piano) + Load(devices + "/Organ.dev"), "minesecond");
    EXPECT_EQ(Uninstall("Keys.zproduct"), "");
    EXPECT_EQ(List(devices) + '=' + Load(piano), "Piano.dev=mine");
}

TEST_F(AddonInstallerTest, AnEditedSoundOfTheSameLengthStays)
{
    const auto pack = [&](const char* content) { return PackDrums("A.thrumwellpack", content); };
    const auto strip = [&](std::initializer_list<const char*> attributes, int64_t secondsFromNow) {
        StripRecord(GetRecord("A.thrumwellpack"), attributes, secondsFromNow);
    };
    const struct {
        const char* name;
        std::function<void()> prepare;
    } cases[] = {
        {"a whole record", [] {}},
        {"copied sounds", [&] { SetTime(Path("drums/Snare.wav"), 100); }},
        {"a record with sizes", [&] { strip({"time", "md5"}, 10); }},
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
                EXPECT_EQ(Join(keptFiles, u";"), Path("drums/Kick.wav"));
                EXPECT_EQ(Load(Path("drums/Snare.wav")), "newer");
            }
            EXPECT_EQ(Uninstall("A.thrumwellpack"), "");
            EXPECT_EQ(List(Path("drums")), "Kick.wav");
            EXPECT_EQ(Load(Path("drums/Kick.wav")), "mine");
            ZFile::Delete(Path("drums/Kick.wav"));
        }

    // What nothing proves to be the addon's stays, until an installation recognises it.
    for (const bool isInstalledAgain : {false, true}) {
        EXPECT_EQ(Install(pack("ours")), "");
        strip({"time", "md5", "size"}, -10);
        Save("drums/Kick.wav", "mine");
        if (isInstalledAgain) {
            EXPECT_EQ(Install(pack("ours")), "");
        }
        EXPECT_EQ(Uninstall("A.thrumwellpack"), "");
        EXPECT_EQ(List(Path("drums")), isInstalledAgain ? "Kick.wav" : "Kick.wav;Snare.wav");
        ZFile::DeleteFolder(Path("drums"));
    }
}

TEST_F(AddonInstallerTest, AfterAFailedUpdateTheWholeAddonCanBeRemoved)
{
    const auto pack = [&](const char* name, const std::string& snare) {
        ZXmlItem index("pack");
        AddFiles(index, {"Kick.wav", "Snare.wav", "Tom.wav"});
        for (ZXmlItem& file : index)
            file.SetAttribute("content", name);
        index.FindSubItemWhere("file", "path", "Snare.wav")->SetAttribute("content", ZString::FromUtf8(snare));
        return Pack(name, index);
    };
    ZStringArray records = {GetRecord("1.thrumwellpack"), GetRecord("2.thrumwellpack")};
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(Install(pack("1.thrumwellpack", "first")), "");
        {
            platform::testing::FullDisk disk(20'000);
            EXPECT_NE(Install(pack("2.thrumwellpack", std::string(300'000, 'x'))), "");
        }
        EXPECT_EQ(Load(Path("drums/Snare.wav")), "first");
        const ZString tom = Save("drums/Tom.wav", "mine, and longer");
        EXPECT_EQ(GetFailure([&] { keptFiles = UninstallAddon({records}, target, progress); }), "");
        EXPECT_EQ(Join(keptFiles, u";"), tom);
        EXPECT_EQ(List(Path("drums")), "Tom.wav");
        EXPECT_TRUE(FindAddonRecords().empty());
        ZFile::Delete(tom);
        std::ranges::reverse(records);
    }
}

TEST_F(AddonInstallerTest, AnUpdateNeedsMostOfTheEarlierFiles)
{
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Devices"), {"1.dev", "2.dev", "3.dev"});
    AddFiles(index.AddSubItem("Samples"), {"1.wav", "2.wav", "3.wav", "5.wav"});
    EXPECT_EQ(Install(Pack("1.zproduct", index)), "");
    ZXmlItem update("product");
    update.AddSubItem("Presets").AddSubItem("preset").SetAttribute("name", "a");
    AddFiles(update.AddSubItem("Devices"), {"b.dev"});
    AddFiles(update.AddSubItem("Samples"), {"3.wav", "4.wav"});
    const ZAddonJob job
        = {.path = Pack("2.zproduct", update), .name = "Addon", .earlierRecords = {GetRecord("1.zproduct")}};
    const auto install = [&] { return GetFailure([&] { InstallAddon(job, target, dialogs, progress); }); };
    const std::string userData = List(GetSystemPath(ZFolder::UserData));
    ZFile::Rename(Path("samples"), Path("drive"));
    MakeLink("/no drive", "samples");
    EXPECT_NE(install().find(Path("samples").ToUtf8() + "\" can't be reached"), std::string::npos);
    ZFile::Delete(Path("samples"));
    // Another drive is mounted there.
    Save("samples/1.wav", "mine");
    const std::string error = install();
    EXPECT_NE(error.find(Path("samples").ToUtf8()), std::string::npos);
    EXPECT_NE(error.find("double-click \"Installed version\""), std::string::npos);
    EXPECT_EQ(List(Path("samples")), "1.wav");
    // Neither presets nor instruments have come.
    EXPECT_EQ(List(GetSystemPath(ZFolder::UserData)), userData);
    ZFile::DeleteFolder(Path("samples"));
    ZFile::Rename(Path("drive"), Path("samples"));
    // The user doesn't like that one, and has no use for most of the instruments.
    ZFile::Delete(Path("samples/1.wav"));
    for (const char* name : {"1.dev", "2.dev"})
        ZFile::Delete(GetSystemPath(ZFolder::UserData) + "/ZTonewrightInstruments/" + name);
    EXPECT_EQ(install(), "");
    EXPECT_EQ(List(Path("samples")), "2.wav;3.wav;4.wav;5.wav");
    EXPECT_EQ(Uninstall("2.zproduct") + Uninstall("1.zproduct"), "");
}

TEST_F(AddonInstallerTest, OnlyTheUserKnowsWhetherADriveIsLost)
{
    // Stands for a drive.
    const ZString drive = "/dev/shm/samples" + ZString::FromInt(getpid());
    const struct {
        const char* name;
        // Where the samples are, and what becomes of them.
        ZString folder;
        std::function<void()> lose;
        bool isAsked;
    } cases[] = {
        {"the files were deleted at home", Path("samples"), [&] { ZFile::DeleteFolder(Path("samples")); }, false},
        {"another drive is mounted", drive,
            [&] {
                for (const char* name : {"/1.wav", "/2.wav", "/3.wav", "/4.wav"})
                    ZFile::Delete(drive + name);
            },
            true},
        {"the drive is away", Path("link"),
            [&] {
                ZFile::Delete(Path("link"));
                MakeLink("/no drive", "link");
            },
            true},
    };
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Samples"), {"1.wav", "2.wav", "3.wav", "4.wav", "5.wav"});
    // What was never written is not missing.
    ZXmlItem large = index;
    large.GetSubItem("Samples")
        .FindSubItemWhere("file", "path", "2.wav")
        ->SetAttribute("content", ZString::FromUtf8(std::string(300'000, 'x')));
    target.sampleRoot = drive;
    {
        platform::testing::FullDisk disk(20'000);
        EXPECT_NE(Install(Pack("A.zproduct", large)).find("\"Uninstall addons\" removes it"), std::string::npos);
    }
    EXPECT_EQ(List(drive), "1.wav");
    const ZString away = drive + "away";
    ZFile::Rename(drive, away);
    ZFile::CreatePath(drive);
    EXPECT_NE(Uninstall("A.zproduct").find("mount the right one"), std::string::npos);
    ZFile::DeleteFolder(drive);
    ZFile::Rename(away, drive);
    EXPECT_EQ(Uninstall("A.zproduct"), "");
    EXPECT_EQ(List(drive), "");
    // Nothing to remove when not even the first one has been written.
    large.GetSubItem("Samples").GetSubItem("file").Remove();
    {
        platform::testing::FullDisk disk(20'000);
        const std::string error = Install(Pack("A.zproduct", large));
        EXPECT_NE(error, "");
        EXPECT_EQ(error.find("Uninstall addons"), std::string::npos);
    }
    EXPECT_EQ(Uninstall("A.zproduct"), "");

    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        ZFile::CreatePath(drive);
        if (c.folder == Path("link"))
            MakeLink("samples", "link");
        ZFile::CreatePath(Path("samples"));
        target.sampleRoot = c.folder;
        EXPECT_EQ(Install(Pack("A.zproduct", index)), "");
        c.lose();
        const ZString mine = drive + "/2.wav";
        ZFile::Copy(Save("mine", "mine"), mine);
        for (const bool isLost : {false, true}) {
            ZStringArray asked;
            const auto answer = [&](const ZMissingFolder& folder) {
                asked.push_back(folder.path);
                return isLost;
            };
            const std::string error
                = GetFailure([&] { UninstallAddon({{GetRecord("A.zproduct")}, answer}, target, progress); });
            EXPECT_EQ(Join(asked, u";"), c.isAsked ? c.folder : ZString());
            EXPECT_EQ(error.find(c.folder.ToUtf8()) != std::string::npos, c.isAsked && !isLost) << error;
            EXPECT_EQ(FindAddonRecords().empty(), isLost || !c.isAsked);
            if (!c.isAsked)
                break;
        }
        EXPECT_EQ(List(drive) + '=' + Load(mine), "2.wav=mine");
        ZFile::DeleteFolder(drive);
    }
}

TEST_F(AddonInstallerTest, ANewInstallationElsewhereDoesNotForgetAnExchangedDrive)
{
    // Stand for drives that are mounted in the same place.
    const ZString drive = "/dev/shm/samples" + ZString::FromInt(getpid());
    const ZString away = drive + "away";
    const char* updates[] = {"1.zproduct", "update.zproduct"};
    const auto install = [&](const ZString& folder) {
        target.sampleRoot = folder;
        for (const char* name : updates) {
            ZXmlItem index("product");
            ZXmlItem& samples = index.AddSubItem("Samples");
            AddFiles(samples, {"1.wav", "2.wav", name == updates[0] ? "licence" : "3.wav"});
            for (ZXmlItem& file : samples)
                if (file.GetAttributeText("path") != "licence")
                    file.SetAttribute("content", name);
            EXPECT_EQ(Install(Pack(name, index)), "");
        }
    };
    std::set<ZString> asked;
    const auto uninstall = [&] {
        asked.clear();
        const auto isLost = [&](const ZMissingFolder& folder) {
            asked.insert(folder.path);
            return false;
        };
        return GetFailure(
            [&] { UninstallAddon({{GetRecord(updates[0]), GetRecord(updates[1])}, isLost}, target, progress); });
    };
    install(drive);
    ZFile::Rename(drive, away);
    ZFile::CreatePath(drive);
    // Another addon brings the licence, too.
    target.sampleRoot = Path("samples");
    ZXmlItem other("product");
    AddFiles(other.AddSubItem("Samples"), {"licence"});
    EXPECT_EQ(Install(Pack("B.zproduct", other), "B"), "");
    for (const bool isInstalledAnew : {false, true}) {
        if (isInstalledAnew)
            install(Path("samples"));
        EXPECT_NE(uninstall().find(drive.ToUtf8()), std::string::npos);
        EXPECT_TRUE(asked == std::set{drive});
        EXPECT_EQ(List(Path("samples")), "licence");
    }
    ZFile::DeleteFolder(drive);
    ZFile::Rename(away, drive);
    EXPECT_EQ(uninstall(), "");
    EXPECT_EQ(List(drive), "");

    // Who moves his sounds is asked nothing.
    install(drive);
    ZFile::Rename(drive, away);
    target.sampleRoot = away;
    EXPECT_EQ(uninstall(), "");
    EXPECT_TRUE(asked.empty());
    EXPECT_EQ(List(away), "");
    for (const ZString& folder : {drive, away})
        if (ZFile::Exists(folder))
            ZFile::DeleteFolder(folder);
}

namespace {

// Plays drives that take turns in one place.
class DriveTest : public AddonInstallerTest {
protected:
    void SetUp() override
    {
        AddonInstallerTest::SetUp();
        target.sampleRoot = m_place;
        target.findDrive = [this](const ZString& folder) {
            const auto drive = m_mounted.find(folder);
            return drive == m_mounted.end() ? ZString() : "01234567-89ab-cdef-0123-456789abcde" + drive->second;
        };
        Mount("A");
    }
    void TearDown() override
    {
        Mount("");
        for (const char* drive : {"", "A", "B", "C"})
            if (ZFile::Exists(m_place + drive))
                ZFile::DeleteFolder(m_place + drive);
        AddonInstallerTest::TearDown();
    }

    void Mount(const char* drive)
    {
        if (ZFile::Exists(m_place))
            ZFile::Rename(m_place, m_place + m_mounted[m_place]);
        m_mounted[m_place] = drive;
        if (ZFile::Exists(m_place + drive))
            ZFile::Rename(m_place + drive, m_place);
        else
            ZFile::CreatePath(m_place);
    }
    using Files = std::initializer_list<std::pair<const char*, std::string>>;
    std::string InstallVersion(int version, Files files)
    {
        ZAddonJob job = {.name = "Addon"};
        for (int i = 1; i < version; ++i)
            job.earlierRecords.push_back(GetRecord(ZString::FromInt(i) + ".zproduct"));
        ZXmlItem index("product");
        ZXmlItem& samples = index.AddSubItem("Samples");
        for (const auto& [path, content] : files) {
            ZXmlItem& file = samples.AddSubItem("file");
            file.SetAttribute("path", path);
            file.SetAttribute("content", ZString::FromUtf8(content));
        }
        job.path = Pack(ZString::FromInt(version) + ".zproduct", index);
        return GetFailure([&] { InstallAddon(job, target, dialogs, progress); });
    }
    std::string InstallVersion(int version)
    {
        const std::string sound(size_t(version), 'x');
        return version == 1 ? InstallVersion(1, {{"1.wav", sound}, {"2.wav", "2.wav"}, {"licence", "licence"}})
                            : InstallVersion(version, {{"1.wav", sound}, {"licence", "licence"}});
    }
    // The drive was mounted elsewhere.
    void MoveRecord(const ZString& name)
    {
        ZXmlItem record = LoadCheckedFromFile(GetRecord(name));
        ZXmlItem& list = record.GetSubItem("Samples");
        list.SetAttribute("folder", "/no drive" + target.sampleRoot.Mid(ZString("/dev/shm").Length()));
        list.SetAttribute("mount", "/no drive");
        SaveXmlToFile(record, GetRecord(name));
    }
    // Gives the drives that it asks for.
    std::string Uninstall(bool isLost = false)
    {
        ZAddonRemovalJob job;
        for (const ZAddonSummary& record : FindAddonRecords())
            job.records.push_back(record.path);
        std::set<ZString> asked;
        job.isLost = [&](const ZMissingFolder& folder) {
            EXPECT_EQ(folder.path, m_place);
            asked.insert(folder.drive.Mid(35));
            return isLost;
        };
        const std::string error = GetFailure([&] { keptFiles = UninstallAddon(job, target, progress); });
        EXPECT_EQ(error.empty(), isLost || asked.empty()) << error;
        return Join({asked.begin(), asked.end()}, u"").ToUtf8();
    }

    // On another disk than the home folder.
    const ZString m_place = "/dev/shm/samples" + ZString::FromInt(getpid());
    std::map<ZString, ZString> m_mounted;
};

}

TEST_F(DriveTest, TwoMayHaveTheSameAddon)
{
    EXPECT_EQ(InstallVersion(1), "");
    Mount("B");
    EXPECT_NE(InstallVersion(2), "");
    for (const int version : {1, 2})
        EXPECT_EQ(InstallVersion(version), "");
    Mount("A");
    // This one lacks the second version.
    EXPECT_NE(InstallVersion(3), "");
    EXPECT_EQ(Load(m_place + "/1.wav"), "x");
    EXPECT_EQ(Uninstall(), "B");
    EXPECT_EQ(List(m_place), "");
    Mount("B");
    EXPECT_EQ(List(m_place) + '=' + Load(m_place + "/1.wav"), "1.wav;2.wav;licence=xx");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(List(m_place), "");
}

TEST_F(DriveTest, OneMayBeACopyOfTheOther)
{
    EXPECT_EQ(InstallVersion(1), "");
    ZFile::CopyFolder(m_place, m_place + "B");
    EXPECT_EQ(InstallVersion(2), "");
    Mount("B");
    // The copy lacks the second version.
    EXPECT_NE(InstallVersion(3), "");
    for (const int version : {1, 2, 3})
        EXPECT_EQ(InstallVersion(version), "");
    EXPECT_EQ(Load(m_place + "/1.wav"), "xxx");
    // It is none any more.
    EXPECT_EQ(Uninstall(true), "A");
    EXPECT_EQ(List(m_place), "");

    // The user's own sound stands in for one that went to the other drive.
    EXPECT_EQ(InstallVersion(1), "");
    ZFile::DeleteFolder(m_place + "A");
    ZFile::CopyFolder(m_place, m_place + "A");
    ZFile::Copy(Save("mine", "edited"), m_place + "/1.wav");
    Mount("A");
    EXPECT_EQ(InstallVersion(2), "");
    Mount("B");
    EXPECT_EQ(InstallVersion(3), "");
    EXPECT_EQ(Uninstall(true), "A");
    EXPECT_EQ(List(m_place) + '=' + Load(m_place + "/1.wav"), "1.wav=edited");
    ZFile::Delete(m_place + "/1.wav");

    // An update went to the backup.
    EXPECT_EQ(InstallVersion(1), "");
    ZFile::DeleteFolder(m_place + "A");
    ZFile::CopyFolder(m_place, m_place + "A");
    Mount("A");
    EXPECT_EQ(InstallVersion(2), "");
    for (const char* drive : {"B", "A"}) {
        Mount(drive);
        EXPECT_EQ(Uninstall(), *drive == 'B' ? "A" : "");
        EXPECT_EQ(List(m_place), "");
    }

    // The user goes on with a copy that has all.
    for (const int version : {1, 2})
        EXPECT_EQ(InstallVersion(version), "");
    ZFile::DeleteFolder(m_place + "B");
    ZFile::CopyFolder(m_place, m_place + "B");
    Mount("B");
    EXPECT_EQ(InstallVersion(3), "");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(List(m_place), "");
    EXPECT_EQ(Join(keptFiles, u";"), m_place + ", on the drive that was there before");
}

TEST_F(DriveTest, OneMayBeMountedAtAnotherPlace)
{
    EXPECT_EQ(InstallVersion(1), "");
    MoveRecord("1.zproduct");
    EXPECT_EQ(InstallVersion(2), "");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Join(keptFiles, u";"), "");
    EXPECT_EQ(List(m_place), "");

    // Before another folder is chosen, the place goes on record.
    EXPECT_EQ(InstallVersion(1), "");
    MoveRecord("1.zproduct");
    RecordAddonFiles(m_place, target);
    target.sampleRoot = Path("samples");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(List(m_place), "");

    // The whole drive may be the folder for samples.
    target.sampleRoot = "/dev/shm";
    m_mounted[target.sampleRoot] = "A";
    ZXmlItem index("product");
    index.AddSubItem("Samples").AddSubItem("file").SetAttribute("path", GetFileName(m_place) + "/1.wav");
    EXPECT_EQ(Install(Pack("Whole.zproduct", index)), "");
    MoveRecord("Whole.zproduct");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(Join(keptFiles, u";"), "");
    EXPECT_FALSE(ZFile::Exists(m_place));
}

TEST_F(DriveTest, TheirPlaceMayHaveSeveralNames)
{
    EXPECT_EQ(InstallVersion(1), "");
    Mount("B");
    target.sampleRoot = Path("link");
    m_mounted[target.sampleRoot] = "B";
    platform::testing::MakeLink(m_place.ToUtf8().c_str(), target.sampleRoot.ToUtf8().c_str());
    for (const int version : {1, 2})
        EXPECT_EQ(InstallVersion(version), "");
}

TEST_F(DriveTest, OneMayStayWithoutTheSoundsThatAreUsed)
{
    EXPECT_EQ(InstallVersion(1), "");
    ZFile::CopyFolder(m_place, Path("copies"));
    Mount("B");
    EXPECT_EQ(RecordAddonFiles(m_place, target).size(), 3u);
    target.sampleRoot = Path("copies");
    EXPECT_EQ(InstallVersion(2), "");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(List(Path("copies")), "");
    // They are still on the drive that isn't there.
    EXPECT_EQ(Join(keptFiles, u";"), m_place);
}

TEST_F(DriveTest, OneMayHaveAPartOfAnUpdate)
{
    for (const bool isEdited : {false, true}) {
        SCOPED_TRACE(isEdited);
        for (const char* drive : {"A", "B"}) {
            Mount(drive);
            EXPECT_EQ(InstallVersion(1), "");
        }
        // Then the first one isn't written.
        if (isEdited)
            ZFile::Copy(Save("mine", "mine"), m_place + "/2.wav");
        const auto install = [&] { return InstallVersion(2, {{"2.wav", "xx"}, {"large", std::string(300'000, 'x')}}); };
        {
            platform::testing::FullDisk disk(20'000);
            EXPECT_NE(install(), "");
        }
        Mount("A");
        EXPECT_EQ(install(), "");
        Mount("B");
        EXPECT_NE(InstallVersion(3), "");
        EXPECT_EQ(install(), "");
        EXPECT_EQ(InstallVersion(3), "");
        Uninstall(true);
        ZFile::DeleteFolder(m_place);
        ZFile::DeleteFolder(m_place + "A");
    }
}

TEST_F(DriveTest, OneMayLackUpdatesThatACopyElsewhereHas)
{
    EXPECT_EQ(InstallVersion(1), "");
    ZFile::CopyFolder(m_place, Path("copies"));
    target.sampleRoot = Path("copies");
    EXPECT_EQ(InstallVersion(2), "");
    // The user has his own sound in place of the last one.
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Samples"), {"3.wav"});
    EXPECT_EQ(Install(Pack("3.zproduct", index)), "");
    ZFile::Copy(Save("mine", "mine"), m_place + "/3.wav");
    target.sampleRoot = m_place;
    EXPECT_NE(InstallVersion(4), "");
    for (const int version : {1, 2, 3})
        EXPECT_EQ(InstallVersion(version), "");
    EXPECT_EQ(Load(m_place + "/1.wav"), "xxx");
}

TEST_F(DriveTest, OneMayBeUsedAgainAfterAnUpdateElsewhere)
{
    enum class Former { Here, Away, Deleted };
    for (const Former former : {Former::Here, Former::Away, Former::Deleted}) {
        SCOPED_TRACE(int(former));
        target.sampleRoot = former == Former::Away ? m_place : Path("samples");
        const ZString copy = former == Former::Away ? Path("samples") : m_place;
        EXPECT_EQ(InstallVersion(1), "");
        if (ZFile::Exists(copy))
            ZFile::DeleteFolder(copy);
        ZFile::CopyFolder(target.sampleRoot, copy);
        SetTime(copy + "/1.wav", -100);
        EXPECT_EQ(InstallVersion(2), "");
        if (former == Former::Away)
            for (const char* name : {"1.zproduct", "2.zproduct"})
                MoveRecord(name);
        else if (former == Former::Deleted)
            ZFile::DeleteFolder(target.sampleRoot);
        target.sampleRoot = copy;
        // The licence is the same in all versions.
        EXPECT_NE(InstallVersion(3), "");
        for (const int version : {1, 2, 3})
            EXPECT_EQ(InstallVersion(version), "");
        EXPECT_EQ(Load(copy + "/1.wav"), "xxx");
        ZFile::DeleteFolder(GetInstallLogPath());
        for (const ZString& folder : {Path("samples"), m_place})
            if (ZFile::Exists(folder))
                ZFile::DeleteFolder(folder);
    }
}

TEST_F(DriveTest, AFolderMayBeCopiedAgainAndAgain)
{
    const auto choose = [&](const char* name) {
        const ZString former = std::exchange(target.sampleRoot, Path(name));
        ZFile::CopyFolder(former, target.sampleRoot);
        SetTime(target.sampleRoot + "/1.wav", -100);
    };
    target.sampleRoot = Path("first");
    EXPECT_EQ(InstallVersion(1), "");
    // Another addon has the licence, too, so the copy passes for the user's.
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Samples"), {"licence"});
    index.GetSubItem("Samples").GetSubItem("file").SetAttribute("content", "licence");
    EXPECT_EQ(Install(Pack("Other.zproduct", index), "Other"), "");
    EXPECT_EQ(InstallVersion(2), "");
    choose("second");
    // The sound is as it was at first.
    EXPECT_EQ(InstallVersion(3, {{"1.wav", "x"}, {"licence", "new"}, {"3.wav", "3.wav"}}), "");
    EXPECT_EQ(Load(Path("second/licence")), "licence");
    choose("third");
    EXPECT_EQ(InstallVersion(4), "");
}

TEST_F(DriveTest, AfterAMoveASoundMayBeDeleted)
{
    target.sampleRoot = Path("first");
    EXPECT_EQ(InstallVersion(1), "");
    EXPECT_EQ(InstallVersion(2, {{"3.wav", "3.wav"}}), "");
    ZFile::Rename(Path("first"), Path("second"));
    target.sampleRoot = Path("second");
    RecordAddonFiles(target.sampleRoot, target);
    ZFile::Delete(Path("second/3.wav"));
    EXPECT_EQ(InstallVersion(3), "");
}

TEST_F(DriveTest, OneMayBeCopiedInPart)
{
    EXPECT_EQ(InstallVersion(1), "");
    ZFile::CopyFolder(m_place, m_place + "B");
    SetTime(m_place + "B/1.wav", -100);
    // Of the same size as before.
    EXPECT_EQ(InstallVersion(2, {{"1.wav", "y"}, {"3.wav", "3.wav"}, {"licence", "licence"}}), "");
    ZFile::CopyFolder(m_place, m_place + "C");
    ZFile::Copy(m_place + "/3.wav", m_place + "B/3.wav");
    Mount("B");
    EXPECT_NE(InstallVersion(3), "");
    Mount("C");
    EXPECT_EQ(InstallVersion(3), "");
}

TEST_F(DriveTest, OneMayLackUpdatesThatFoundTheUsersSounds)
{
    const auto install
        = [&] { return InstallVersion(1, {{"1.wav", "x"}, {"2.wav", "2"}, {"3.wav", "3"}, {"4.wav", "4"}}); };
    const auto update = [&] { return InstallVersion(2, {{"1.wav", "xx"}}); };
    for (const bool isEdited : {false, true}) {
        SCOPED_TRACE(isEdited);
        EXPECT_EQ(install(), "");
        ZFile::Delete(m_place + "/2.wav");
        ZFile::CopyFolder(m_place, m_place + "B");
        if (isEdited) {
            ZFile::Copy(Save("mine", "mine"), m_place + "/1.wav");
        } else {
            EXPECT_EQ(update(), "");
            // On a new computer.
            ZFile::DeleteFolder(GetInstallLogPath());
            EXPECT_EQ(install(), "");
        }
        EXPECT_EQ(update(), "");
        ZFile::CopyFolder(m_place, m_place + "C");
        Mount("B");
        EXPECT_NE(InstallVersion(3), "");
        EXPECT_EQ(install(), "");
        EXPECT_EQ(update(), "");
        for (const char* drive : {"B", "C"}) {
            Mount(drive);
            EXPECT_EQ(InstallVersion(3), "");
        }
        ZFile::DeleteFolder(GetInstallLogPath());
        ZFile::DeleteFolder(m_place);
        ZFile::DeleteFolder(m_place + "B");
        Mount("A");
        ZFile::DeleteFolder(m_place);
    }
}

TEST_F(DriveTest, OneMayHaveSoundsThatWereThereBefore)
{
    for (const char* name : {"/1.wav", "/2.wav"})
        ZFile::Copy(Save("mine", name == ZString("/1.wav") ? "x" : "2.wav"), m_place + name);
    EXPECT_EQ(InstallVersion(1), "");
    EXPECT_EQ(InstallVersion(2, {{"1.wav", "xx"}}), "");
    EXPECT_EQ(Load(m_place + "/1.wav"), "x");
    // A bigger one, with all of them.
    ZFile::CopyFolder(m_place, m_place + "B");
    Mount("B");
    EXPECT_EQ(InstallVersion(3), "");
}

TEST_F(DriveTest, AnEarlierProgramsRecordIsForNoOther)
{
    EXPECT_EQ(InstallVersion(1), "");
    StripRecord(GetRecord("1.zproduct"), {"drive"}, 0);
    Mount("B");
    EXPECT_EQ(InstallVersion(1), "");
    Mount("A");
    EXPECT_EQ(Uninstall(), "B");
    EXPECT_EQ(List(m_place), "");
    Mount("B");
    EXPECT_EQ(Uninstall(), "");
    EXPECT_EQ(List(m_place), "");

    // Another addon that brings the licence to the other drive doesn't change that.
    EXPECT_EQ(InstallVersion(1), "");
    StripRecord(GetRecord("1.zproduct"), {"drive", "time"}, -100);
    Mount("A");
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Samples"), {"licence"});
    EXPECT_EQ(Install(Pack("Other.zproduct", index), "Other"), "");
    EXPECT_EQ(InstallVersion(1), "");
    for (const char* drive : {"A", "B"}) {
        Mount(drive);
        Uninstall();
        EXPECT_EQ(List(m_place), "");
    }
    EXPECT_TRUE(FindAddonRecords().empty());
}

TEST_F(DriveTest, AnEarlierProgramsUpdateMayBeOnTheOther)
{
    EXPECT_EQ(InstallVersion(1), "");
    ZFile::CopyFolder(m_place, m_place + "B");
    EXPECT_EQ(InstallVersion(2, {{"3.wav", "3.wav"}, {"4.wav", "4.wav"}}), "");
    for (const char* name : {"1.zproduct", "2.zproduct"})
        StripRecord(GetRecord(name), {"drive"}, 0);
    Mount("B");
    EXPECT_NE(InstallVersion(3), "");
    Mount("A");
    ZFile::Delete(m_place + "/3.wav");
    EXPECT_EQ(InstallVersion(3), "");
}

TEST_F(DriveTest, AnEarlierProgramsFilesMayBeGone)
{
    EXPECT_EQ(InstallVersion(1), "");
    StripRecord(GetRecord("1.zproduct"), {"drive"}, 0);
    for (const char* name : {"/1.wav", "/2.wav", "/licence"})
        ZFile::Delete(m_place + name);
    EXPECT_EQ(Uninstall(true), "");
    EXPECT_EQ(List(m_place), "");
    EXPECT_TRUE(FindAddonRecords().empty());
}

TEST_F(AddonInstallerTest, AnEarlierProgramsRecordOutlastsAnExchangedDrive)
{
    // Stand for drives that are mounted in the same place.
    const ZString drive = "/dev/shm/samples" + ZString::FromInt(getpid());
    const ZString away = drive + "away";
    target.sampleRoot = drive;
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Samples"), {"1.wav", "2.wav", "3.wav", "4.wav"});
    EXPECT_EQ(Install(Pack("A.zproduct", index)), "");
    for (const ZString& path : ZFile::GetFileList(drive, {}, {}))
        SetTime(path, -200);
    StripRecord(GetRecord("A.zproduct"), {"time", "md5"}, -100);
    // Of the same size.
    ZFile::Copy(Save("mine", "mine!"), drive + "/1.wav");
    SetTime(drive + "/1.wav", -50);

    ZFile::Rename(drive, away);
    // The other drive has one of that name.
    ZFile::CreatePath(drive);
    ZFile::Copy(Save("mine", "other"), drive + "/2.wav");
    for (int i = 0; i < 2; ++i)
        EXPECT_NE(Uninstall("A.zproduct").find("mount the right one"), std::string::npos);
    EXPECT_EQ(List(drive), "2.wav");
    ZFile::DeleteFolder(drive);
    ZFile::Rename(away, drive);
    EXPECT_EQ(Uninstall("A.zproduct"), "");
    EXPECT_EQ(List(drive) + '=' + Load(drive + "/1.wav"), "1.wav=mine!");
    ZFile::DeleteFolder(drive);
}

TEST_F(AddonInstallerTest, PresetsThatStayAsTheyAreDontHoldUpUpdates)
{
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Devices"), {"user.presets"});
    index.GetSubItem("Devices").GetSubItem("file").SetAttribute("content", ZString::FromUtf8(Presets("d")));
    ZAddonJob job = {.name = "Addon"};
    for (const char* name : {"1.zproduct", "2.zproduct", "3.zproduct"}) {
        job.path = Pack(name, index);
        EXPECT_EQ(GetFailure([&] { InstallAddon(job, target, dialogs, progress); }), "");
        job.earlierRecords.push_back(GetRecord(name));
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

TEST_F(AddonInstallerTest, ADamagedRecordIsWrittenAnewWithoutTheUsersFiles)
{
    ZXmlItem index("pack");
    AddFiles(index, {"1.wav", "2.wav", "3.wav"});
    const ZString path = Pack("A.thrumwellpack", index);
    EXPECT_EQ(Install(path), "");
    std::string record = Load(GetRecord("A.thrumwellpack"));
    record.resize(record.find("2.wav"));
    ZFile::Copy(Save("cut", record), GetRecord("A.thrumwellpack"));
    Save("drums/3.wav", "mine");
    EXPECT_NE(Uninstall("A.thrumwellpack"), "");
    EXPECT_EQ(Install(path), "");
    EXPECT_EQ(Uninstall("A.thrumwellpack"), "");
    EXPECT_EQ(List(Path("drums")), "3.wav");
}

TEST_F(AddonInstallerTest, WhatIsOnADriveThatIsAwayStaysOnRecord)
{
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Devices"), {"a.dev"});
    AddFiles(index.AddSubItem("Samples"), {"1.wav"});
    const ZString path = Pack("A.zproduct", index);
    EXPECT_EQ(Install(path), "");
    ZXmlItem record = LoadCheckedFromFile(GetRecord("A.zproduct"));
    record.GetSubItem("Samples").SetAttribute("mount", "/no drive");
    SaveXmlToFile(record, GetRecord("A.zproduct"));
    // The drive's empty place stays on the disk.
    ZFile::CreatePath(Path("drive"));
    ZFile::Move(Path("samples/1.wav"), Path("drive/1.wav"));
    for (const auto& action : {std::function([&] { return Install(path); }), {[&] { return Uninstall("A.zproduct"); }}})
        EXPECT_NE(action().find(Path("samples").ToUtf8() + "\" can't be reached"), std::string::npos);
    EXPECT_EQ(List(Path("samples")), "");
    // What could be removed is no longer on record.
    const ZString devices = GetSystemPath(ZFolder::UserData) + "/ZTonewrightInstruments";
    EXPECT_EQ(List(devices), "");
    ZFile::Copy(Save("mine", "mine"), devices + "/a.dev");

    ZFile::Move(Path("drive/1.wav"), Path("samples/1.wav"));
    EXPECT_EQ(Uninstall("A.zproduct"), "");
    EXPECT_EQ(List(Path("samples")), "");
    EXPECT_EQ(List(devices), "a.dev");
    // What the user has deleted himself is gone.
    EXPECT_EQ(Install(path), "");
    ZFile::DeleteFolder(Path("samples"));
    EXPECT_EQ(Uninstall("A.zproduct"), "");
    // What he has moved to a drive is not.
    EXPECT_EQ(Install(path), "");
    ZFile::Rename(Path("samples"), Path("moved"));
    target.sampleRoot = "/no drive/samples";
    EXPECT_NE(Uninstall("A.zproduct").find("/no drive/samples"), std::string::npos);
    target.sampleRoot = Path("moved");
    EXPECT_EQ(Uninstall("A.zproduct"), "");
    EXPECT_EQ(List(Path("moved")), "");
}

TEST_F(AddonInstallerTest, NothingGoesBelowTheMountPointOfADriveThatIsAway)
{
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Samples"), {"1.wav"});
    const ZString path = Pack("A.zproduct", index);
    EXPECT_EQ(Install(path), "");
    // The user has moved his sounds to the drive.
    target.sampleRoot = Path("nas/samples");
    ZFile::CreatePath(target.sampleRoot);
    SetSampleRoot(target.sampleRoot);
    GpuSettings.Change([&](ZXmlItem& tree) { tree.SetAttribute("SampleRootMount", Path("nas")); });
    ZFile::Rename(Path("samples"), Path("drive"));
    ZFile::DeleteFolder(target.sampleRoot);
    for (const auto& action : {std::function([&] { return Install(path); }), {[&] { return Uninstall("A.zproduct"); }}})
        EXPECT_NE(action().find(target.sampleRoot.ToUtf8() + "\" can't be reached"), std::string::npos);
    EXPECT_EQ(List(Path("nas")), "");
    ZFile::Rename(Path("drive"), target.sampleRoot);
    EXPECT_EQ(Uninstall("A.zproduct"), "");
    EXPECT_EQ(List(Path("nas")), "samples");
}

TEST_F(AddonInstallerTest, ADriveMayBeMountedAtAnotherPlace)
{
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Samples"), {"1.wav", "2.wav"});
    const char* updates[] = {"1.zproduct", "2.zproduct"};
    for (const char* name : updates)
        EXPECT_EQ(Install(Pack(name, index)), "");
    for (const char* name : updates) {
        ZXmlItem record = LoadCheckedFromFile(GetRecord(name));
        record.GetSubItem("Samples").SetAttribute("mount", "/no drive");
        SaveXmlToFile(record, GetRecord(name));
    }
    ZFile::Rename(Path("samples"), Path("elsewhere"));
    EXPECT_NE(Uninstall("1.zproduct"), "");
    // One of them alone doesn't replace the drive.
    Save("other/1.wav", "1.wav");
    target.sampleRoot = Path("other");
    EXPECT_NE(Uninstall("1.zproduct"), "");
    target.sampleRoot = Path("elsewhere");
    // Who copies them to a new drive may give them another time.
    for (const ZString& path : ZFile::GetFileList(target.sampleRoot, {}, {}))
        SetTime(path, 100);
    for (const char* name : updates) {
        EXPECT_EQ(Uninstall(name), "");
        // The former one has them, too.
        EXPECT_EQ(Join(keptFiles, u";"), Path("samples"));
    }
    EXPECT_EQ(List(Path("elsewhere")), "");
}

// Older records have only the sizes, and nobody can look at the files now.
TEST_F(AddonInstallerTest, AFileInTheNewFolderIsTheUsersWhileTheDriveIsAway)
{
    ZXmlItem index("product");
    AddFiles(index.AddSubItem("Samples"), {"Kick.wav"});
    EXPECT_EQ(Install(Pack("A.zproduct", index)), "");
    ZXmlItem record = LoadCheckedFromFile(GetRecord("A.zproduct"));
    record.GetSubItem("Samples").SetAttribute("mount", "/no drive");
    for (const char* attribute : {"time", "md5"})
        record.GetSubItem("Samples").GetSubItem("file").RemoveAttribute(attribute);
    SaveXmlToFile(record, GetRecord("A.zproduct"));
    ZFile::Rename(Path("samples"), Path("drive"));
    target.sampleRoot = Path("new");
    const ZString kick = Save("new/Kick.wav", "mine");
    EXPECT_NE(Uninstall("A.zproduct"), "");
    EXPECT_EQ(Load(kick), "mine");
    // They are the addon's again when the drive is back.
    ZFile::Rename(Path("drive"), Path("samples"));
    EXPECT_EQ(Uninstall("A.zproduct"), "");
    EXPECT_EQ(List(Path("samples")), "");
    EXPECT_EQ(Load(kick), "mine");
}

TEST_F(AddonInstallerTest, AnUpdateWhileTheDriveIsAwayDoesNotForgetIt)
{
    const auto install = [&](const char* name) {
        ZXmlItem index("product");
        AddFiles(index.AddSubItem("Samples"), {"Kick.wav"});
        index.GetSubItem("Samples").GetSubItem("file").SetAttribute("content", name);
        EXPECT_EQ(Install(Pack(name, index)), "");
        EXPECT_EQ(Load(target.sampleRoot + "/Kick.wav"), name);
    };
    install("1.zproduct");
    ZXmlItem record = LoadCheckedFromFile(GetRecord("1.zproduct"));
    record.GetSubItem("Samples").SetAttribute("mount", "/no drive");
    SaveXmlToFile(record, GetRecord("1.zproduct"));
    // The user goes on with copies.
    ZFile::CopyFolder(Path("samples"), Path("copies"));
    ZFile::Rename(Path("samples"), Path("drive"));
    target.sampleRoot = Path("copies");
    install("2.zproduct");
    ZFile::Rename(Path("drive"), Path("samples"));
    target.sampleRoot = Path("samples");
    install("3.zproduct");
}

TEST_F(AddonInstallerTest, AnUpdateOnANewDriveDoesNotAskForTheLostOne)
{
    const char* names[] = {"1.zproduct", "update.zproduct"};
    for (const char* name : names) {
        ZXmlItem index("product");
        AddFiles(index.AddSubItem("Samples"), {"Strings.wav"});
        index.GetSubItem("Samples").GetSubItem("file").SetAttribute("content", name);
        EXPECT_EQ(Install(Pack(name, index)), "");
        if (name != names[0])
            continue;
        ZXmlItem record = LoadCheckedFromFile(GetRecord(name));
        record.GetSubItem("Samples").SetAttribute("mount", "/no drive");
        SaveXmlToFile(record, GetRecord(name));
        target.sampleRoot = Path("new");
        ZFile::Rename(Path("samples"), target.sampleRoot);
    }
    for (const char* name : names)
        EXPECT_EQ(Uninstall(name), "");
    EXPECT_EQ(List(Path("new")), "");
}

TEST_F(AddonInstallerTest, SoundsMayComeBackFromABackupLater)
{
    const auto install = [&](const char* name, std::initializer_list<const char*> paths, const char* content) {
        ZXmlItem index("product");
        AddFiles(index.AddSubItem("Samples"), paths);
        for (const char* path : {"1.wav", "2.wav"})
            if (ZXmlItem* file = index.GetSubItem("Samples").FindSubItemWhere("file", "path", path))
                file->SetAttribute("content", content);
        EXPECT_EQ(Install(Pack(name, index), name), "");
        EXPECT_EQ(Join(keptFiles, u";"), "");
    };
    install("A.zproduct", {"licence", "1.wav", "2.wav"}, "first");
    ZXmlItem record = LoadCheckedFromFile(GetRecord("A.zproduct"));
    record.GetSubItem("Samples").SetAttribute("mount", "/no drive");
    SaveXmlToFile(record, GetRecord("A.zproduct"));
    ZFile::Rename(Path("samples"), Path("backup"));
    target.sampleRoot = Path("new");
    // Another addon brings one of its files to the new drive first.
    install("B.zproduct", {"licence"}, "");
    EXPECT_EQ(RecordAddonFiles(target.sampleRoot, target).size(), 1u);
    for (const char* name : {"/1.wav", "/2.wav"})
        ZFile::Copy(Path("backup") + name, Path("new") + name);
    install("A.zproduct", {"licence", "1.wav", "2.wav"}, "an update");
    EXPECT_EQ(Load(Path("new/1.wav")), "an update");
    for (const char* name : {"A.zproduct", "B.zproduct"})
        EXPECT_EQ(Uninstall(name), "");
    EXPECT_EQ(List(Path("new")), "");
}

TEST_F(AddonInstallerTest, AFolderMayHaveSeveralNames)
{
    ZFile::CreatePath(Path("samples"));
    MakeLink("samples", "link");
    for (const char* name : {"A.zproduct", "B.zproduct"}) {
        ZXmlItem index("product");
        AddFiles(index.AddSubItem("Samples"), {"1.wav"});
        index.GetSubItem("Samples").FindSubItem("file")->SetAttribute("content", name);
        EXPECT_EQ(Install(Pack(name, index)), "");
        EXPECT_EQ(Load(Path("samples/1.wav")), name);
        target.sampleRoot = Path("link");
    }
    EXPECT_EQ(Uninstall("A.zproduct"), "");
    EXPECT_EQ(List(Path("samples")), "1.wav");
    EXPECT_EQ(Uninstall("B.zproduct"), "");
    EXPECT_EQ(List(Path("samples")), "");
}

TEST_F(AddonInstallerTest, ALongRecordIsKnownByItsBeginning)
{
    ZXmlItem index("pack");
    for (int i = 0; i < 300; ++i)
        index.AddSubItem("file").SetAttribute("path", "a sound with a long name " + ZString::FromInt(i));
    EXPECT_EQ(Install(Pack("A.thrumwellpack", index)), "");
    const std::vector<ZAddonSummary> records = FindAddonRecords();
    ASSERT_EQ(records.size(), 1u);
    EXPECT_EQ(records[0].name, "Addon");
    EXPECT_EQ(records[0].weight, 300);
    EXPECT_EQ(Uninstall("A.thrumwellpack"), "");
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

    // The record knows every folder that the samples have gone to.
    target.sampleRoot = Path("moved");
    EXPECT_EQ(Install(path), "");
    target.sampleRoot = "";
    EXPECT_EQ(Uninstall("A.zproduct"), "");
    EXPECT_EQ(List(Path("chosen")) + List(Path("moved")), "");

    // An older record doesn't. Without the folder nothing can be removed, and the record stays for another time.
    Save("chosen/1.wav", "");
    ZFile::Copy(
        Save("older", "<Installation><Samples><file>1.wav</file></Samples></Installation>"), GetRecord("A.zproduct"));
    EXPECT_NE(Uninstall("A.zproduct"), "");
    target.sampleRoot = saved;
    EXPECT_EQ(Uninstall("A.zproduct"), "");
    EXPECT_EQ(List(Path("chosen")), "");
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

TEST_F(AddonInstallerTest, NothingLeadsOutOfItsFolder)
{
    Save("victim", "v");
    for (const char* product : {"../x", "/x"}) {
        ZXmlItem index("product");
        index.SetAttribute("PluginID", product);
        AddFiles(index.AddSubItem("Samples"), {"1.wav"});
        EXPECT_NE(Install(Pack("A.zproduct", index)), "");
    }
    ZXmlItem record("Installation");
    record.SetAttribute("name", "A");
    ZXmlItem& list = record.AddSubItem("Samples");
    AddFiles(list, {"../victim", "good"});
    list.AddSubItem("file").SetValue(Path("victim"));
    list.AddSubItem("file").SetValue("old");
    list.AddSubItem("dir").SetValue("..");
    Save("samples/good", "g");
    Save("samples/old", "o");
    SaveXmlToFile(record, GetRecord("A"));
    EXPECT_EQ(Uninstall("A"), "");
    EXPECT_EQ(List(Path("samples")), "");
    EXPECT_EQ(Load(Path("victim")), "v");
}

TEST_F(AddonInstallerTest, AFolderThatCantBeEnteredIsNotEmpty)
{
    ZXmlItem index("pack");
    AddFiles(index, {"kit/1.wav"});
    EXPECT_EQ(Install(Pack("A.thrumwellpack", index)), "");
    platform::testing::SetAccess(GetInstallLogPath().ToUtf8().c_str(), 0777);
    platform::testing::SetAccess(Path("drums/kit").ToUtf8().c_str(), 0);
    EXPECT_TRUE(
        platform::testing::RunAsUser([&] { return Uninstall("A.thrumwellpack").find("1.wav") != std::string::npos; }));
    platform::testing::SetAccess(Path("drums/kit").ToUtf8().c_str(), 0755);
}
