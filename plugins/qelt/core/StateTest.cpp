#include "qelt/core/ParameterKinds.h"
#include "qelt/core/PresetStateManager.h"
#include "testing/CommaLocale.h"
#include <gtest/gtest.h>
#include <csignal>
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace qelt;

enum { level, choice, display, bypass, numParameters, depth = numParameters };

static constexpr int firstUserSlot = 3;

/** The plug-in's next version has one more parameter. */
static std::unique_ptr<ParamManager> makeParams (bool withBands, bool ofNextVersion = false)
{
    auto params = std::make_unique<ParamManager> (numParameters + (ofNextVersion ? 1 : 0), firstUserSlot, 4);
    params->setParameter (level, std::make_unique<Parameter> ("Level|OldLevel", "Level", "dB", 0.0, 10.0, 4.5, 1));
    params->setParameter (choice,
                          std::make_unique<DiscreteParameter> ("Choice", "Choice", "", 0, 2, 0, "One|Two|Three"));
    params->setParameter (display, std::make_unique<DiscreteParameter> ("Display", "Display", "", 0, 2, 0, "",
                                                                        parameterIsNotRecalled));
    params->setParameter (bypass, std::make_unique<BooleanParameter> ("Bypass", "Bypass", "", false, "Off|On",
                                                                      parameterIsNotUndoable
                                                                          | parameterIsForListening));
    params->registerStringParameter ("Source");

    if (ofNextVersion)
        params->setParameter (depth, std::make_unique<Parameter> ("Depth", "Depth", "", 0.0, 10.0, 3.0, 1));

    if (withBands)
        params->getBands().addSeries (7, { level }, []
        {
            return std::make_unique<Parameter> ("Gain", "Gain", "dB", 0.0, 10.0, 4.5, 1);
        });

    params->initialisePresetSlots();
    return params;
}

/** Each test has a settings file of its own. */
class State : public testing::Test
{
protected:
    std::unique_ptr<PresetStateManager> make (bool withBands = false) const
    {
        return std::make_unique<PresetStateManager> (makeParams (withBands), fileName, [this] { return now; });
    }

    std::unique_ptr<PresetStateManager> makeNextVersion() const
    {
        return std::make_unique<PresetStateManager> (makeParams (false, true), fileName, [this] { return now; });
    }

    juce::File getFile() const                              { return SettingsFile::open (fileName)->getFile(); }

    const juce::String fileName = juce::String (testing::UnitTest::GetInstance()->current_test_info()->name())
                                + ".conf";
    juce::uint32 now = 0xffffffe0;      // in milliseconds; it will wrap round
};

static double get (const PresetStateManager& state, int index)
{
    const auto& parameter = state.getParameters().getParameter (index);
    return parameter.roundValue (parameter.getValue());
}

static void set (PresetStateManager& state, int index, double value)
{
    state.setParameterValue (index, state.getParameters().getParameter (index).toNormalised (value));
}

static juce::XmlElement save (PresetStateManager& state)
{
    juce::XmlElement root ("State");
    state.writeState (root);
    return *juce::parseXML (root.toString());
}

//==============================================================================
TEST_F (State, PresetsOutliveTheInstance)
{
    {
        auto state = make();
        set (*state, level, 7.5);
        ASSERT_TRUE (state->saveAsUserPreset ("Mine"));
        EXPECT_EQ (state->getParameters().getCurrentProgram(), firstUserSlot);
        EXPECT_EQ (get (*state, level), 7.5);

        // The edits went with the new preset, also when that is done again.
        ASSERT_TRUE (state->undo() && state->redo());
        state->setCurrentProgram (0);
        EXPECT_EQ (get (*state, level), 4.5);
    }

    {
        auto state = make();
        EXPECT_EQ (state->getProgramName (firstUserSlot), "Mine");
        state->setCurrentProgram (firstUserSlot);
        EXPECT_EQ (get (*state, level), 7.5);
        EXPECT_FALSE (state->isPresetModified());

        set (*state, level, 1.0);
        EXPECT_TRUE (state->isPresetModified());
        state->reloadCurrentPreset();
        EXPECT_EQ (get (*state, level), 7.5);
        EXPECT_FALSE (state->isPresetModified());

        ASSERT_TRUE (state->deleteUserPreset (firstUserSlot, "Mine"));
        EXPECT_EQ (state->getParameters().getCurrentProgram(), 0);
    }

    auto state = make();
    EXPECT_FALSE (state->getParameters().isSelectable (firstUserSlot));
    ASSERT_TRUE (state->saveAsUserPreset ("Next"));
    EXPECT_EQ (state->getProgramName (firstUserSlot), "Next");
}

TEST_F (State, DefaultCanBeReplacedAndComesBack)
{
    {
        auto state = make();
        set (*state, level, 7.5);
        ASSERT_TRUE (state->saveAsUserPreset ("Mine"));
        set (*state, level, 2.0);
        ASSERT_TRUE (state->saveAsDefaultPreset());
        state->setCurrentProgram (firstUserSlot);
        EXPECT_EQ (get (*state, level), 2.0) << "it keeps its edits";
    }

    auto state = make();
    EXPECT_EQ (get (*state, level), 2.0);
    ASSERT_TRUE (state->revertDefaultPreset());
    EXPECT_EQ (get (*state, level), 4.5);
    EXPECT_EQ (get (*make(), level), 4.5);
}

TEST_F (State, StoredPresetsOutliveAHostStateThatCantBeRead)
{
    const auto earlier = make();
    set (*earlier, level, 2.0);
    ASSERT_TRUE (earlier->saveAsDefaultPreset());
    ASSERT_TRUE (earlier->saveAsUserPreset ("Loaded"));

    const auto state = make();
    set (*state, level, 7.5);
    ASSERT_TRUE (state->saveAsUserPreset ("Saved here"));
    set (*state, level, 1.0);

    state->reset();
    EXPECT_EQ (state->getParameters().getCurrentProgram(), 0);
    EXPECT_EQ (get (*state, level), 2.0) << "the user's default";
    EXPECT_EQ (state->getProgramName (firstUserSlot), "Loaded");
    state->setCurrentProgramIfSelectable (firstUserSlot + 1);
    EXPECT_EQ (state->getCurrentProgramName(), "Saved here");
    EXPECT_EQ (get (*state, level), 7.5) << "without the edit";
}

TEST_F (State, EditorHearsOnceOfWhatItsPresetBoxShows)
{
    const auto project = [this]
    {
        const auto other = make();
        other->setCurrentProgram (1);
        other->renameCurrentProgram ("Theirs");
        return save (*other);
    }();

    // One after the other.
    const struct { const char* what; std::function<void (PresetStateManager&)> change; bool list, current; } cases[] = {
        { "new",     [] (auto&) {},                                         false, true },
        { "edit",    [] (auto& s) { set (s, level, 7.5); },                 false, false },
        { "next",    [] (auto& s) { s.selectNextProgram(); },               false, true },
        { "rename",  [] (auto& s) { s.renameCurrentProgram ("Other"); },    true,  false },
        { "undo",    [] (auto& s) { s.undo(); },                            true,  false },
        { "save",    [] (auto& s) { s.saveAsUserPreset ("Mine"); },         true,  true },
        { "project", [&] (auto& s) { s.readState (project); },              true,  true },
        { "back",    [] (auto& s) { s.setCurrentProgram (firstUserSlot); }, false, true },
        { "delete",  [] (auto& s) { s.deleteUserPreset (firstUserSlot, "Mine"); }, true,  true },
    };

    const auto state = make();

    for (const auto& c : cases)
    {
        c.change (*state);
        EXPECT_EQ (state->takeProgramsChanged(), c.list) << c.what;
        EXPECT_EQ (state->takeCurrentProgramChanged(), c.current) << c.what;
    }
}

TEST_F (State, PresetsAndSettingsOfSeveralInstancesDontOverwriteEachOther)
{
    auto first = make(), second = make();

    for (int i = 0; i < first->getUserPresetSlotCount(); ++i)
    {
        ASSERT_EQ (first->findFreeUserPresetSlot(), firstUserSlot + i);
        ASSERT_TRUE ((i % 2 == 0 ? *first : *second).saveAsUserPreset ("Preset " + juce::String (i)));
        (i % 2 == 0 ? *second : *first).getSettings().setSetting ("section", "key" + juce::String (i), "value");
    }

    const auto root = juce::parseXML (getFile());
    ASSERT_NE (root, nullptr);
    EXPECT_EQ (root->getChildByName ("presets")->getNumChildElements(), 4);
    EXPECT_EQ (root->getChildByName ("section")->getNumAttributes(), 4);
    EXPECT_EQ (first->findFreeUserPresetSlot(), -1);
    EXPECT_TRUE (first->saveAsUserPreset ("One too many").failed());
}

TEST_F (State, OpenInstancesOfferWhatThePresetFileHolds)
{
    const auto first = make(), second = make();
    const auto levelOf = [&] (int program)
    {
        second->refreshUserPresets();
        second->setCurrentProgramIfSelectable (program);
        return second->getParameters().getCurrentProgram() == program ? get (*second, level) : -1.0;
    };
    const auto overwrite = [&] (double value, const char* name)
    {
        set (*first, level, value);
        ASSERT_TRUE (first->overwriteUserPreset (firstUserSlot, first->getProgramName (firstUserSlot), name));
    };

    set (*first, level, 2.0);
    ASSERT_TRUE (first->saveAsUserPreset ("P"));
    EXPECT_EQ (levelOf (firstUserSlot), 2.0);
    EXPECT_TRUE (second->presetNameExists ("P"));

    // What sounds stays until the preset is selected again. What it doesn't recall is no edit.
    set (*second, display, 1);
    overwrite (8.0, "Q");
    second->refreshUserPresets();
    EXPECT_EQ (get (*second, level), 2.0);
    EXPECT_EQ (second->getCurrentProgramName(), "P");
    EXPECT_TRUE (second->isPresetModified());
    second->setCurrentProgram (0);
    EXPECT_EQ (second->getProgramName (firstUserSlot), "Q");
    EXPECT_EQ (levelOf (firstUserSlot), 8.0);

    // An edit stays, and so does what a project brings.
    set (*second, level, 3.0);
    second->setCurrentProgram (0);
    const auto project = save (*second);
    overwrite (9.0, "Q");
    EXPECT_EQ (levelOf (firstUserSlot), 3.0);
    second->reloadCurrentPreset();
    EXPECT_EQ (get (*second, level), 9.0);
    overwrite (3.0, "Q");
    second->readState (project);
    overwrite (4.0, "Q");
    EXPECT_EQ (levelOf (firstUserSlot), 3.0);

    second->reloadCurrentPreset();
    second->setCurrentProgram (0);
    ASSERT_TRUE (first->deleteUserPreset (firstUserSlot, "Q"));
    EXPECT_EQ (levelOf (firstUserSlot), -1.0);
}

TEST_F (State, OnlyEditsOverwriteANewerPreset)
{
    const auto first = make();
    ASSERT_TRUE (first->saveAsUserPreset ("P"));
    const auto second = make();
    second->setCurrentProgram (firstUserSlot);
    const auto overwrite = [&] { return second->overwriteUserPreset (firstUserSlot, "P", "P"); };
    ASSERT_TRUE (overwrite());

    set (*first, level, 8.0);
    ASSERT_TRUE (first->overwriteUserPreset (firstUserSlot, "P", "P"));
    EXPECT_TRUE (overwrite().failed());
    ASSERT_TRUE (getFile().deleteFile());
    EXPECT_TRUE (overwrite().failed());
    set (*second, level, 3.0);
    EXPECT_TRUE (overwrite());
    EXPECT_TRUE (overwrite()) << "it is up to date again";
}

TEST_F (State, EditThatWasTakenBackKeepsNoOldPreset)
{
    const auto first = make(), second = make();
    ASSERT_TRUE (first->saveAsUserPreset ("P"));
    second->refreshUserPresets();
    second->setCurrentProgram (firstUserSlot);

    // As when one compares, and the host saves in between.
    for (const double value : { 1, 0 })
    {
        set (*second, bypass, value);
        save (*second);
    }

    set (*first, level, 8.0);
    ASSERT_TRUE (first->overwriteUserPreset (firstUserSlot, "P", "P"));
    EXPECT_TRUE (second->overwriteUserPreset (firstUserSlot, "P", "P").failed());
    second->setCurrentProgram (0);
    second->setCurrentProgram (firstUserSlot);
    EXPECT_EQ (get (*second, level), 8.0);

    // Bypassed while the preset is replaced, and no longer.
    set (*second, bypass, 1);
    set (*first, level, 9.0);
    ASSERT_TRUE (first->overwriteUserPreset (firstUserSlot, "P", "P"));

    for (const double value : { 1, 0 })
    {
        set (*second, bypass, value);
        EXPECT_TRUE (second->overwriteUserPreset (firstUserSlot, "P", "Renamed").failed()) << value;
    }
}

TEST_F (State, EveryEditComesBackWithItsProgram)
{
    for (const int index : { level, bypass })
    {
        const auto state = make();
        state->setCurrentProgram (2);
        set (*state, index, 1);
        state->setCurrentProgram (1);
        EXPECT_NE (get (*state, index), 1.0);
        state->setCurrentProgram (2);
        EXPECT_EQ (get (*state, index), 1.0) << index;
    }
}

TEST_F (State, UndoLeavesAPresetsNewName)
{
    getFile().deleteFile();
    const auto state = make();
    ASSERT_TRUE (state->saveAsUserPreset ("P"));
    set (*state, level, 2.0);
    state->reloadCurrentPreset();
    state->takeHistoryChanged();
    ASSERT_TRUE (state->overwriteUserPreset (firstUserSlot, "P", "Q"));
    EXPECT_TRUE (state->takeHistoryChanged());
    EXPECT_EQ (state->getUndoDescription(), "Restore \"Q\" preset values");
    ASSERT_TRUE (state->undo());
    EXPECT_EQ (get (*state, level), 2.0);
    EXPECT_EQ (state->getCurrentProgramName(), "Q");
    EXPECT_TRUE (state->overwriteUserPreset (firstUserSlot, "Q", "Q"));
}

TEST_F (State, UndoOfAResetGivesBackTheNameThatTheHostHasGiven)
{
    const auto state = make();
    state->setCurrentProgram (1);
    state->renameCurrentProgram ("Verse");
    state->reloadCurrentPreset();
    EXPECT_EQ (state->getCurrentProgramName(), "PRST001");
    ASSERT_TRUE (state->undo());
    EXPECT_EQ (state->getCurrentProgramName(), "Verse");
    ASSERT_TRUE (state->redo());
    EXPECT_EQ (state->getCurrentProgramName(), "PRST001");
}

TEST_F (State, PresetDeletedElsewhereGoesWhenTheDefaultIsSaved)
{
    const auto first = make();
    ASSERT_TRUE (first->saveAsUserPreset ("P"));
    const auto second = make();
    ASSERT_TRUE (second->deleteUserPreset (firstUserSlot, "P"));
    first->refreshUserPresets();
    ASSERT_TRUE (first->saveAsDefaultPreset());
    EXPECT_FALSE (first->getParameters().isSelectable (firstUserSlot));
}

TEST_F (State, PresetIsAsItWasSavedAfterTheFileWasReadAgain)
{
    const auto state = make();
    set (*state, level, 1.0 / 3.0);         // the file has "0.3"
    state->setStringParameter ("Source", "Vocals");
    ASSERT_TRUE (state->saveAsUserPreset ("Mine"));
    state->refreshUserPresets();
    EXPECT_FALSE (state->isPresetModified());
    state->setCurrentProgram (0);
    state->setCurrentProgram (firstUserSlot);
    EXPECT_EQ (state->getParameters().getParameter (level).getValue(), double (float (1.0 / 30.0)) * 10.0);
}

TEST_F (State, PresetsAreNeverStoredAsBypassed)
{
    const struct { int program; std::function<juce::Result (PresetStateManager&)> save; } cases[] = {
        { 0,             [] (auto& s) { return s.saveAsDefaultPreset(); } },
        { firstUserSlot, [] (auto& s) { return s.saveAsUserPreset ("Mine"); } },
        { firstUserSlot, [] (auto& s) { return s.overwriteUserPreset (firstUserSlot, "Mine", "Mine"); } },
    };

    const auto state = make();
    set (*state, bypass, 1);

    for (const auto& c : cases)
    {
        ASSERT_TRUE (c.save (*state));
        EXPECT_EQ (get (*state, bypass), 1.0) << "saving changes nothing that one hears";
        const auto next = make(), reopened = make();
        next->setCurrentProgram (c.program);
        EXPECT_EQ (get (*next, bypass), 0.0);
        reopened->readState (save (*state));
        EXPECT_EQ (get (*reopened, bypass), 1.0);
    }
}

TEST_F (State, OverwritingAndDeletingNeverHitAnotherPreset)
{
    const auto first = make();
    ASSERT_TRUE (first->saveAsUserPreset ("Old"));
    EXPECT_FALSE (first->getParameters().getSlot (firstUserSlot).dirty);
    set (*first, level, 1.0);
    const auto oldProject = save (*first);

    const auto second = make();
    ASSERT_TRUE (second->deleteUserPreset (firstUserSlot, "Old"));
    ASSERT_TRUE (second->saveAsUserPreset ("New"));
    const auto before = getFile().loadFileAsString();

    const auto reopened = make();
    reopened->readState (oldProject);

    for (auto* state : { first.get(), second.get(), reopened.get() })
    {
        EXPECT_TRUE (state->overwriteUserPreset (firstUserSlot, "Old", "Old").getErrorMessage().contains ("\"New\""));
        EXPECT_TRUE (state->deleteUserPreset (firstUserSlot, "Old").failed());
        EXPECT_TRUE (state->deleteUserPreset (0, "Default").failed());
        EXPECT_EQ (getFile().loadFileAsString(), before);
    }
}

TEST_F (State, ConfirmedActionFindsItsPresetAfterTheHostHasChangedTheProgram)
{
    const auto state = make();
    ASSERT_TRUE (state->saveAsUserPreset ("Mine"));
    set (*state, level, 1.0);
    state->setCurrentProgram (1);
    set (*state, level, 7.5);

    ASSERT_TRUE (state->overwriteUserPreset (firstUserSlot, "Mine", "Renamed"));
    const auto later = make();
    later->setCurrentProgram (firstUserSlot);
    EXPECT_EQ (later->getCurrentProgramName(), "Renamed");
    EXPECT_EQ (get (*later, level), 1.0);

    ASSERT_TRUE (state->deleteUserPreset (firstUserSlot, "Renamed"));
    EXPECT_FALSE (state->getParameters().isSelectable (firstUserSlot));
    EXPECT_EQ (state->getParameters().getCurrentProgram(), 1);
    EXPECT_EQ (get (*state, level), 7.5);
    ASSERT_TRUE (state->undo());
    EXPECT_EQ (get (*state, level), 4.5);
}

TEST_F (State, PresetInTheDeletedOnesPlaceHasNoneOfItsTexts)
{
    const auto state = make();
    state->setStringParameter ("Source", "Vocals");
    ASSERT_TRUE (state->saveAsUserPreset ("Deleted"));
    ASSERT_TRUE (state->deleteUserPreset (firstUserSlot, "Deleted"));
    state->setStringParameter ("Source", "");
    const auto readMark = [this]
    {
        return juce::parseXML (getFile())->getChildByName ("presets")->getChildElement (0)->getStringAttribute (
            "_Deleted_");
    };

    EXPECT_EQ (readMark(), "1");
    ASSERT_TRUE (state->saveAsUserPreset ("Next"));
    EXPECT_EQ (readMark(), "0");
    EXPECT_TRUE (state->overwriteUserPreset (firstUserSlot, "Next", "Renamed")) << "nobody else has changed it";

    const auto other = make();
    other->setCurrentProgram (firstUserSlot);
    EXPECT_EQ (other->getParameters().getStringValue ("Source"), "");
}

TEST_F (State, WhatIsSavedAnewLeavesThePresetsBehindItInTheFile)
{
    const auto state = make();

    for (const auto* name : { "First", "Second", "Third" })
    {
        ASSERT_TRUE (state->saveAsDefaultPreset());
        ASSERT_TRUE (state->saveAsUserPreset (name));
    }

    ASSERT_TRUE (state->deleteUserPreset (firstUserSlot, "First"));
    ASSERT_TRUE (state->saveAsUserPreset ("Fourth"));

    const auto other = make();
    EXPECT_EQ (other->getProgramName (firstUserSlot), "Fourth");
    EXPECT_EQ (other->getProgramName (firstUserSlot + 1), "Second");
    EXPECT_EQ (other->getProgramName (firstUserSlot + 2), "Third");
}

// Files that were put together by hand have such things.
TEST_F (State, DeletedPresetDoesNotHideAnotherOfItsNumber)
{
    getFile().create();
    getFile().replaceWithText ("<Veldenhaus><presets><preset _No_='1000' _Deleted_='1'/>"
                               "<preset _No_='1000' _Name_='Old' Level='1'/>"
                               "<preset _No_='-2147483648'/></presets></Veldenhaus>");
    ASSERT_TRUE (make()->saveAsUserPreset ("New"));
    EXPECT_EQ (make()->getProgramName (firstUserSlot), "Old");
    EXPECT_EQ (make()->getProgramName (firstUserSlot + 1), "New");
}

// The form of the built-in presets is read in the user's file, too.
TEST_F (State, PresetWhoseValuesStandInAChildIsOverwritten)
{
    getFile().create();
    getFile().replaceWithText ("<Veldenhaus><presets><preset _No_='1000' _Name_='Old'><Veldenhaus Level='1'/></preset>"
                               "</presets></Veldenhaus>");
    const auto state = make();
    state->setCurrentProgram (firstUserSlot);
    EXPECT_EQ (get (*state, level), 1.0);
    set (*state, level, 8.0);
    ASSERT_TRUE (state->overwriteUserPreset (firstUserSlot, "Old", "Old"));

    const auto other = make();
    other->setCurrentProgram (firstUserSlot);
    EXPECT_EQ (get (*other, level), 8.0);
}

TEST_F (State, DamagedFileIsLeftAloneAndSavingSaysSo)
{
    const juce::String damaged = "<Veldenhaus><presets><preset _No_=\"1000\"";
    ASSERT_TRUE (getFile().create().wasOk() && getFile().replaceWithText (damaged));

    auto state = make();
    set (*state, level, 7.5);
    EXPECT_TRUE (state->saveAsUserPreset ("Mine").getErrorMessage().contains (getFile().getFullPathName()));
    EXPECT_TRUE (state->overwriteUserPreset (firstUserSlot, "USER001", "Mine").failed());
    EXPECT_FALSE (state->getParameters().isSelectable (firstUserSlot));
    EXPECT_EQ (get (*state, level), 7.5);
    EXPECT_EQ (getFile().loadFileAsString(), damaged);

    // The user mends it while the plug-in runs.
    getFile().replaceWithText ("<Veldenhaus><section key='value'/></Veldenhaus>");
    EXPECT_EQ (state->getSettings().getSetting ("section", "key"), juce::String ("value"));
    EXPECT_EQ (state->getSettings().getSetting ("section", "new key", "key"), juce::String ("value"));
    EXPECT_TRUE (state->saveAsUserPreset ("Mine"));
}

TEST_F (State, FileThatCannotBeLookedAtIsNotReplaced)
{
    const auto link = getUserDataFile (fileName);
    ASSERT_TRUE (link.getParentDirectory().createDirectory().wasOk());
    ASSERT_TRUE (juce::File::createSymbolicLink (link, link.getFileName(), false)) << "it leads to itself";
    EXPECT_TRUE (make()->saveAsUserPreset ("Mine").failed());
    EXPECT_TRUE (link.isSymbolicLink() && link.deleteFile());
}

TEST_F (State, FolderThatCannotBeMadeIsNamedAndTheSettingStays)
{
    const auto folder = getUserDataFile (fileName);
    const auto settings = SettingsFile::open (fileName + "/file.conf");
    ASSERT_TRUE (settings->setSetting ("section", "key", "value"));

    ASSERT_TRUE (folder.deleteRecursively() && folder.create().wasOk()) << "a plain file is in its place";
    const auto result = settings->setSetting ("section", "key", "");
    EXPECT_TRUE (result.getErrorMessage().contains (folder.getFullPathName())) << result.getErrorMessage();
    EXPECT_EQ (settings->getSetting ("section", "key"), juce::String ("value"));
}

/** Runs a function in a process of its own. */
template <typename Function>
static pid_t startProcess (Function&& function)
{
    const pid_t process = fork();

    if (process == 0)
    {
        function();
        _exit (0);
    }

    return process;
}

TEST_F (State, ProcessesDontOverwriteEachOther)
{
    constexpr int numProcesses = 3, numKeys = 20;
    std::vector<pid_t> processes;

    for (int process = 0; process < numProcesses; ++process)
        processes.push_back (startProcess ([&]
        {
            const auto settings = SettingsFile::open (fileName);

            for (int key = 0; key < numKeys; ++key)
            {
                // On a slow disk the others may keep the file for longer than a save waits.
                for (int attempt = 0; attempt < 10; ++attempt)
                    if (settings->setSetting ("section",
                                              "p" + juce::String (process) + "k" + juce::String (key), "value"))
                        break;
            }
        }));

    for (const auto process : processes)
        waitpid (process, nullptr, 0);

    EXPECT_EQ (juce::parseXML (getFile())->getChildByName ("section")->getNumAttributes(), numProcesses * numKeys);
}

/** What a network drive remembers of the settings file, until it has to ask the server. */
static std::optional<struct stat> rememberedStatus;

/** These two take the place of the system's functions. */
int stat (const char* path, struct stat* status) noexcept
{
    const int result = ::fstatat (AT_FDCWD, path, status, 0);

    if (rememberedStatus && std::string_view (path).ends_with (".conf"))
        *status = *rememberedStatus;

    return result;
}

int statx (int folder, const char* path, int flags, unsigned mask, struct statx* status) noexcept
{
    if ((flags & AT_STATX_FORCE_SYNC) != 0)
        rememberedStatus.reset();

    return int (::syscall (SYS_statx, folder, path, flags, mask, status));
}

TEST_F (State, PresetThatAnotherComputerHasJustSavedStays)
{
    const auto state = make();
    ASSERT_TRUE (state->saveAsUserPreset ("Here"));
    struct stat status {};
    ASSERT_EQ (::stat (getFile().getFullPathName().toRawUTF8(), &status), 0);

    waitpid (startProcess ([this] { make()->saveAsUserPreset ("There"); }), nullptr, 0);
    rememberedStatus = status;
    EXPECT_TRUE (state->saveAsUserPreset ("Here, too"));
    rememberedStatus.reset();

    const auto later = make();
    EXPECT_EQ (later->getProgramName (firstUserSlot + 1), "There");
    EXPECT_EQ (later->getProgramName (firstUserSlot + 2), "Here, too");
}

/** A process that writes beyond this size is ended on the spot, or told that there is no room if it ignores the
    signal. */
static void limitFileSize (juce::int64 bytes)
{
    const rlimit noCore { 0, 0 }, size { rlim_t (bytes), rlim_t (bytes) };
    setrlimit (RLIMIT_CORE, &noCore);
    setrlimit (RLIMIT_FSIZE, &size);
}

TEST_F (State, CrashOrFullDiskInTheMiddleOfASaveLosesNothing)
{
    ASSERT_TRUE (make()->saveAsUserPreset ("Old"));
    const auto before = getFile().loadFileAsString();

    for (const bool crash : { false, true })
    {
        for (const auto room : { juce::int64 (0), getFile().getSize() / 2, getFile().getSize() + 1 })
        {
            int status = 0;
            waitpid (startProcess ([&]
            {
                signal (SIGXFSZ, crash ? SIG_DFL : SIG_IGN);
                limitFileSize (room);
                const auto state = make();

                if (state->saveAsUserPreset ("New") || state->getParameters().isSelectable (firstUserSlot + 1))
                    _exit (1);
            }), &status, 0);

            EXPECT_EQ (WIFSIGNALED (status), crash);
            EXPECT_EQ (WEXITSTATUS (status), 0) << "it must say that it failed";
            EXPECT_EQ (getFile().loadFileAsString(), before);
        }
    }

    // Neither the lock nor the half file of the crash are in the way.
    ASSERT_TRUE (make()->saveAsUserPreset ("New"));
    EXPECT_EQ (make()->getProgramName (firstUserSlot), "Old");
    EXPECT_EQ (make()->getProgramName (firstUserSlot + 1), "New");
}

//==============================================================================
TEST_F (State, GoesThroughAHostsProject)
{
    auto state = make();
    state->setCurrentProgram (1);
    set (*state, level, 7.5);
    state->setCurrentProgram (2);
    set (*state, choice, 1);
    set (*state, display, 2);
    state->setStringParameter ("Source", "Vocals \"& more\"");
    state->copyAToB();
    set (*state, level, 3.0);

    auto other = make();
    other->readState (save (*state));
    EXPECT_EQ (other->getParameters().getCurrentProgram(), 2);
    EXPECT_EQ (get (*other, level), 3.0);
    EXPECT_EQ (get (*other, choice), 1.0);
    EXPECT_EQ (get (*other, display), 2.0);
    EXPECT_EQ (other->getParameters().getStringValue ("Source"), "Vocals \"& more\"");

    other->selectB();
    EXPECT_EQ (get (*other, level), 4.5);
    EXPECT_EQ (get (*other, choice), 1.0);

    // The edits of another program, and what programs leave alone.
    other->setCurrentProgram (1);
    EXPECT_EQ (get (*other, level), 7.5);
    EXPECT_EQ (get (*other, display), 2.0);
}

TEST_F (State, ProjectReplacesTheEditsOfTheLastOne)
{
    const auto state = make();
    const auto project = save (*state);
    state->setCurrentProgram (2);
    set (*state, level, 7.5);
    state->setCurrentProgram (0);

    state->readState (project);
    state->setCurrentProgram (2);
    EXPECT_EQ (get (*state, level), 4.5);
}

TEST_F (State, TextsMayBePartialOldOrWrong)
{
    const struct { const char* xml; double level, choice; } cases[] = {
        { "<S Level='7.5'/>",                                               7.5, 0.0 },
        { "<S Level='7.5' _Partial_='1'/>",                                 7.5, 2.0 },
        { "<S OldLevel='7.5' Choice='two'/>",                               7.5, 1.0 },
        { "<S Level='loud' Choice='nan'><logical Level='8.5' Choice='inf'/></S>",  8.5, 0.0 },
        { "<S Level='nan'/>",                                               4.5, 0.0 },
        { "<S Level='1e300'/>",                                             10.0, 0.0 },
        { "<S Choice='Uno'><logical Choice='2'/></S>",                      4.5, 2.0 },     // its word has changed
        { "<S Choice='1.0'><logical Choice='2'/></S>",                      4.5, 1.0 },
        { "<S Choice='Two'><logical Choice='2'/></S>",                      4.5, 1.0 },     // its place has changed
        { "<S Choice='1.0'/>",                                              4.5, 1.0 },
    };

    for (const auto& c : cases)
    {
        auto state = make();
        set (*state, choice, 2);
        state->loadStateFromXml (*juce::parseXML (c.xml));
        EXPECT_EQ (get (*state, level), c.level) << c.xml;
        EXPECT_EQ (get (*state, choice), c.choice) << c.xml;
    }
}

TEST_F (State, WhatAnEarlierVersionDidNotStore)
{
    const auto next = makeNextVersion();
    set (*next, depth, 9.0);
    ASSERT_TRUE (next->saveAsUserPreset ("P"));

    // A project with edits in another program, another state in B, and a step that restores all values.
    const auto earlier = make();
    earlier->setCurrentProgram (firstUserSlot);
    set (*earlier, level, 7.5);
    earlier->setCurrentProgram (1);
    earlier->copyAToB();
    earlier->reloadCurrentPreset();

    const auto user = makeNextVersion();
    user->setParameterValueUntracked (depth, 0.9f);
    user->setCurrentProgram (firstUserSlot);
    user->readState (save (*earlier));
    EXPECT_EQ (get (*user, depth), 3.0) << "the default";

    ASSERT_TRUE (user->undo());
    EXPECT_EQ (get (*user, depth), 0.0);

    user->selectB();
    EXPECT_EQ (get (*user, depth), 9.0) << "B keeps its value";

    user->setCurrentProgram (firstUserSlot);
    EXPECT_EQ (get (*user, level), 7.5);
    EXPECT_EQ (get (*user, depth), 9.0) << "so does the edited preset";
}

TEST_F (State, StepsOfALaterVersionChangeWhatIsKnown)
{
    const auto next = makeNextVersion(), user = make();
    set (*next, level, 7.5);
    set (*next, depth, 9.0);
    now += 1000;
    set (*next, depth, 8.0);
    user->readState (save (*next));
    ASSERT_TRUE (user->undo());
    EXPECT_EQ (get (*user, level), 7.5);
    ASSERT_TRUE (user->undo());
    EXPECT_EQ (get (*user, level), 4.5);
    EXPECT_FALSE (user->canUndo());
}

TEST_F (State, StepOfALaterVersionMayLeadToAPlaceThatThisOneLacks)
{
    const auto state = make();
    state->readState (*juce::parseXML (
        "<S><undo><ui op='2' pi='100000000' pn='Far' pvl0='7.5' active='1'/></undo></S>"));
    EXPECT_EQ (state->getUndoDescription(), "Change the current preset back to \"Far\"");
    ASSERT_TRUE (state->undo());
    EXPECT_EQ (get (*state, level), 7.5);
    ASSERT_TRUE (state->redo());
    EXPECT_EQ (get (*state, level), 4.5);
    EXPECT_EQ (state->getCurrentProgramName(), "Default");
}

TEST_F (State, DoesNotDependOnTheLocale)
{
    const CommaLocale locale;
    auto state = make();
    set (*state, level, 3.7);
    state->copyAToB();
    set (*state, level, 8.1);
    EXPECT_EQ (state->getParameters().getParameter (level).getText(), "8.1");

    auto other = make();
    other->readState (save (*state));
    EXPECT_EQ (get (*other, level), 8.1);
    ASSERT_TRUE (other->undo());
    EXPECT_EQ (get (*other, level), 3.7);
    other->selectB();
    EXPECT_EQ (get (*other, level), 3.7);
}

TEST_F (State, PresetOfAnotherMachineCanBeSavedHere)
{
    juce::XmlElement project ("State");

    {
        auto state = make();
        set (*state, level, 7.5);
        ASSERT_TRUE (state->saveAsUserPreset ("Theirs"));
        project = save (*state);
    }

    getFile().deleteFile();
    auto state = make();
    state->readState (project);
    EXPECT_EQ (state->getCurrentProgramName(), "Theirs");
    EXPECT_FALSE (state->canReloadCurrentPreset()) << "it isn't here";
    state->setCurrentProgram (0);
    EXPECT_EQ (state->findFreeUserPresetSlot(), firstUserSlot + 1) << "the project's preset stays";
    state->setCurrentProgramIfSelectable (firstUserSlot);
    ASSERT_EQ (state->getParameters().getCurrentProgram(), firstUserSlot);
    ASSERT_TRUE (state->saveAsUserPreset ("Mine"));
    EXPECT_EQ (get (*state, level), 7.5);

    auto next = make();
    next->setCurrentProgram (firstUserSlot);
    EXPECT_EQ (get (*next, level), 7.5);
}

TEST_F (State, ProjectsPresetAndTheOwnOneInItsPlaceAreBothThere)
{
    const auto theirs = make();
    set (*theirs, level, 7.5);
    ASSERT_TRUE (theirs->saveAsUserPreset ("Theirs"));
    const auto project = save (*theirs);
    ASSERT_TRUE (theirs->overwriteUserPreset (firstUserSlot, "Theirs", "Mine"));

    const auto state = make();
    state->readState (project);
    ASSERT_TRUE (state->canReloadCurrentPreset());
    state->reloadCurrentPreset();
    EXPECT_EQ (state->getCurrentProgramName(), "Mine");
    ASSERT_TRUE (state->undo());
    EXPECT_EQ (state->getCurrentProgramName(), "Theirs");

    ASSERT_TRUE (state->saveAsUserPreset ("Theirs"));
    EXPECT_EQ (state->getProgramName (firstUserSlot), "Mine");
    EXPECT_EQ (make()->getProgramName (firstUserSlot + 1), "Theirs");
}

//==============================================================================
TEST_F (State, UndoTakesBackWhatBelongsTogether)
{
    auto state = make();
    set (*state, level, 7.5);
    set (*state, choice, 2);
    set (*state, level, 8.0);
    EXPECT_EQ (state->getUndoDescription(), "Change \"Level\" to 4.5 dB and \"Choice\" to One");
    ASSERT_TRUE (state->undo());
    EXPECT_EQ (get (*state, level), 4.5);
    EXPECT_EQ (get (*state, choice), 0.0);
    ASSERT_TRUE (state->redo());
    EXPECT_EQ (get (*state, level), 8.0);
    EXPECT_FALSE (state->canRedo());

    now += 60;
    set (*state, bypass, 1);
    EXPECT_TRUE (state->getUndoDescription().startsWith ("Change \"Level\" to")) << "bypass can't be undone";

    // A drag is one step, or none if it ends where it began.
    state->beginParameterGesture (level);
    EXPECT_TRUE (state->setParameterValue (level, 0.1));
    state->setParameterValue (level, 0.2);
    state->endParameterGesture (level);
    EXPECT_EQ (state->getUndoDescription(), "Change \"Level\" parameter value back to 8.0 dB");
    state->beginParameterGesture (level);
    state->setParameterValue (level, 0.7);
    state->setParameterValue (level, 0.2);
    state->endParameterGesture (level);
    ASSERT_TRUE (state->undo());
    EXPECT_EQ (get (*state, level), 8.0);
}

TEST_F (State, UndoJoinsChangesThatFollowSoon)
{
    const struct { int second; juce::uint32 pause; int numSteps; } cases[] = {
        { choice, 49, 1 }, { choice, 50, 2 }, { level, 999, 1 }, { level, 1000, 3 },
    };

    for (const auto& c : cases)
    {
        auto state = make();
        set (*state, level, 7.5);

        // Each change that joins a step keeps it open for longer.
        for (const double value : { 1.0, 2.0 })
        {
            now += c.pause;
            set (*state, c.second, value);
        }

        int numSteps = 0;

        while (state->undo())
            ++numSteps;

        EXPECT_EQ (numSteps, c.numSteps) << c.pause;
        EXPECT_EQ (get (*state, level), 4.5);
        EXPECT_EQ (get (*state, choice), 0.0);
    }
}

TEST_F (State, UndoOfJoinedTextChangesGoesBackToTheOldestText)
{
    const auto state = make();

    for (const auto& [pause, text] : { std::pair (0u, "Vocals"), { 50u, "Drums" }, { 49u, "Bass" }, { 49u, "Keys" } })
    {
        now += pause;
        state->setStringParameter ("Source", text);
    }

    ASSERT_TRUE (state->undo());
    EXPECT_EQ (state->getParameters().getStringValue ("Source"), "Vocals");
    ASSERT_TRUE (state->redo());
    EXPECT_EQ (state->getParameters().getStringValue ("Source"), "Keys");
}

TEST_F (State, UndoTakesBackATextWithTheChoiceThatItBelongsTo)
{
    const auto state = make(), reopened = make();
    state->setStringParameter ("Source", "Vocals");
    set (*state, choice, 2);
    EXPECT_EQ (state->getUndoDescription(), "Change \"Choice\" to One");
    reopened->readState (save (*state));

    for (auto* each : { state.get(), reopened.get() })
    {
        ASSERT_TRUE (each->undo());
        EXPECT_FALSE (each->canUndo());
        EXPECT_EQ (each->getParameters().getStringValue ("Source"), "");
        EXPECT_EQ (get (*each, choice), 0.0);

        ASSERT_TRUE (each->redo());
        EXPECT_EQ (each->getParameters().getStringValue ("Source"), "Vocals");
        EXPECT_EQ (get (*each, choice), 2.0);
    }
}

TEST_F (State, UndoOfARevertedDefaultGoesBackToTheProgramThatWasCurrent)
{
    const auto state = make(), reopened = make();
    state->setCurrentProgram (2);
    state->renameCurrentProgram ("Two");
    set (*state, level, 7.5);
    ASSERT_TRUE (state->revertDefaultPreset());
    reopened->readState (save (*state));

    for (auto* each : { state.get(), reopened.get() })
    {
        ASSERT_TRUE (each->undo());
        EXPECT_EQ (each->getCurrentProgramName(), "Two");
        EXPECT_EQ (each->getProgramName (0), "Default");
        EXPECT_EQ (get (*each, level), 7.5);
        ASSERT_TRUE (each->redo());
        EXPECT_EQ (each->getCurrentProgramName(), "Default");
        EXPECT_EQ (get (*each, level), 4.5);
    }
}

TEST_F (State, UndoBringsBackAPresetThatSomebodyElseHasDeleted)
{
    for (const bool whileItIsInUse : { true, false })
    {
        const auto first = make();
        set (*first, level, 2.0);
        ASSERT_TRUE (first->saveAsUserPreset ("P"));
        const auto second = make();
        second->setCurrentProgram (firstUserSlot);

        const auto deletePreset = [&]
        {
            ASSERT_TRUE (first->deleteUserPreset (firstUserSlot, "P"));
            second->refreshUserPresets();
        };

        const auto expectPreset = [&]
        {
            EXPECT_EQ (second->getCurrentProgramName(), "P");
            EXPECT_EQ (get (*second, level), 2.0);
        };

        if (whileItIsInUse)
            deletePreset();

        second->setCurrentProgram (1);

        if (! whileItIsInUse)
            deletePreset();

        ASSERT_TRUE (second->undo());
        expectPreset();
        ASSERT_TRUE (second->undo());
        EXPECT_EQ (second->getCurrentProgramName(), "Default");
        ASSERT_TRUE (second->redo());
        expectPreset();

        set (*second, choice, 2);
        second->setCurrentProgram (1);
        EXPECT_TRUE (second->getParameters().isSelectable (firstUserSlot)) << "or the edit would be out of reach";
    }
}

TEST_F (State, UndoInAReopenedProjectBringsBackAPresetThatIsGone)
{
    const struct { const char* presetInItsPlace; double expectedLevel; } cases[] = {
        { "", 2.0 },
        { "Q", 2.0 },
        { "P", 8.0 },       // a newer version of the preset
    };

    for (const auto& [presetInItsPlace, expectedLevel] : cases)
    {
        SCOPED_TRACE (presetInItsPlace);
        const auto first = make();
        set (*first, level, 2.0);
        first->setStringParameter ("Source", "Vocals");
        ASSERT_TRUE (first->saveAsUserPreset ("P"));
        first->setCurrentProgram (1);
        const auto project = save (*first);
        ASSERT_TRUE (first->deleteUserPreset (firstUserSlot, "P"));

        if (*presetInItsPlace != 0)
        {
            set (*first, level, 8.0);
            first->setStringParameter ("Source", "Vocals");
            ASSERT_TRUE (first->saveAsUserPreset (presetInItsPlace));
        }

        const auto reopened = make();
        reopened->readState (project);
        EXPECT_EQ (reopened->getUndoDescription(), "Change the current preset back to \"P\"");
        ASSERT_TRUE (reopened->undo());
        EXPECT_EQ (reopened->getCurrentProgramName(), "P");
        EXPECT_EQ (get (*reopened, level), expectedLevel);
        EXPECT_EQ (reopened->getParameters().getStringValue ("Source"), "Vocals");

        if (*presetInItsPlace != 0)
        {
            ASSERT_TRUE (make()->deleteUserPreset (firstUserSlot, presetInItsPlace));
        }
    }
}

TEST_F (State, UndoToAPresetThatSomebodyElseHasReplacedOverwritesNothing)
{
    const struct { const char* newName; bool whileItIsInUse, reload, edit; } cases[] = {
        { "Q", false, false, false },
        { "Q", false, false, true },
        { "Q", true, false, false },
        { "Q", true, false, true },
        { "Q", true, true, true },
        { "P", false, false, false },
        { "P", true, false, false },
        { "P", true, true, false },
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (juce::String (c.newName) + (c.whileItIsInUse ? ", in use" : "") + (c.reload ? ", reloaded" : "")
                      + (c.edit ? ", edited" : ""));
        getFile().deleteFile();
        const auto first = make(), second = make();
        set (*first, level, 2.0);
        ASSERT_TRUE (first->saveAsUserPreset ("P"));
        second->refreshUserPresets();
        second->setCurrentProgram (firstUserSlot);

        if (! c.whileItIsInUse)
            second->setCurrentProgram (1);

        ASSERT_TRUE (first->deleteUserPreset (firstUserSlot, "P"));
        set (*first, level, 8.0);
        ASSERT_TRUE (first->saveAsUserPreset (c.newName));
        second->refreshUserPresets();

        if (c.reload)
            second->reloadCurrentPreset();
        else if (c.whileItIsInUse)
            second->setCurrentProgram (1);

        EXPECT_TRUE (second->getUndoDescription().contains ("\"P\"")) << second->getUndoDescription();
        ASSERT_TRUE (second->undo());
        EXPECT_EQ (second->getCurrentProgramName(), "P");
        EXPECT_EQ (get (*second, level), 2.0);

        if (c.edit)
            set (*second, level, 3.0);

        EXPECT_TRUE (second->overwriteUserPreset (firstUserSlot, "P", "P").failed());
        const auto third = make();
        third->setCurrentProgram (firstUserSlot);
        EXPECT_EQ (third->getCurrentProgramName(), c.newName);
        EXPECT_EQ (get (*third, level), 8.0);
    }
}

TEST_F (State, AfterTheUndoOfTheOnlyChangeNothingIsModified)
{
    const auto state = make();
    state->loadStateFromXml (*juce::parseXML ("<S><logical Level='0.123456789'/></S>"));
    ASSERT_TRUE (state->saveAsDefaultPreset());
    set (*state, level, 7.5);
    ASSERT_TRUE (state->undo());
    EXPECT_FALSE (state->isPresetModified());

    state->setStringParameter ("Source", "Vocals");
    ASSERT_TRUE (state->undo());
    EXPECT_FALSE (state->isPresetModified());
}

TEST_F (State, UndoOfACopyTakesItsTextsBack)
{
    const auto state = make();
    state->copyAToB();
    state->setStringParameter ("Source", "Vocals");
    state->selectB();
    state->copyAToB();
    ASSERT_TRUE (state->undo());
    EXPECT_EQ (state->getParameters().getStringValues(), StringMap());
}

TEST_F (State, CurrentProgramChosenAgainIsNothingToUndo)
{
    const auto state = make();
    state->setCurrentProgram (0);
    EXPECT_FALSE (state->canUndo());
}

TEST_F (State, WhoDeletesAPresetKeepsHisSound)
{
    using Instance = std::unique_ptr<PresetStateManager>;
    const auto saveNew = [] (Instance& s) { ASSERT_TRUE (s->saveAsUserPreset ("New")); };
    const auto choose = [] (Instance& s) { s->setCurrentProgram (firstUserSlot); };
    const auto edit = [] (Instance& s) { set (*s, level, 7.5); };
    const auto reopen = [this] (Instance& s)
    {
        auto reopened = make();
        reopened->readState (save (*s));
        s = std::move (reopened);
    };

    // The track has a level of 2, and the preset "Old" one of 8.
    const struct { const char* what; std::vector<std::function<void (Instance&)>> actions; double after; } cases[] = {
        { "saved",                  { saveNew },            2.0 },
        { "saved and edited",       { saveNew, edit },      7.5 },
        { "chosen",                 { choose },             2.0 },
        { "chosen and edited",      { choose, edit },       7.5 },
        { "chosen and reopened",    { choose, reopen },     8.0 },
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.what);
        getFile().deleteFile();
        auto state = make();
        set (*state, level, 8.0);
        ASSERT_TRUE (state->saveAsUserPreset ("Old"));
        state->setCurrentProgram (0);
        set (*state, level, 2.0);

        for (const auto& action : c.actions)
            action (state);

        const auto& params = state->getParameters();
        const int slot = params.getCurrentProgram();
        const auto name = state->getCurrentProgramName();
        const double before = get (*state, level);

        ASSERT_TRUE (state->deleteUserPreset (slot, name));
        EXPECT_EQ (state->getCurrentProgramName(), "Default");
        EXPECT_EQ (get (*state, level), c.after);
        EXPECT_TRUE (state->isPresetModified());
        EXPECT_FALSE (params.isSelectable (slot));

        // Another preset takes its place, and undo doesn't mix them up.
        ASSERT_TRUE (state->saveAsUserPreset ("Next"));
        ASSERT_EQ (params.getCurrentProgram(), slot);
        ASSERT_TRUE (state->undo());
        EXPECT_EQ (state->getCurrentProgramName(), name);
        EXPECT_EQ (get (*state, level), before);
        EXPECT_TRUE (state->overwriteUserPreset (slot, name, name).failed());
    }
}

TEST_F (State, WhoSavesASongsPresetInItsPlaceAndDeletesItKeepsHisSound)
{
    const auto theirs = make();
    set (*theirs, level, 8.0);
    ASSERT_TRUE (theirs->saveAsUserPreset ("Theirs"));
    const auto song = save (*theirs);
    ASSERT_TRUE (getFile().deleteFile());

    const auto state = make();
    state->readState (song);
    state->setCurrentProgram (0);
    state->setCurrentProgram (firstUserSlot);
    ASSERT_TRUE (state->saveAsUserPreset ("Mine"));
    ASSERT_TRUE (state->deleteUserPreset (firstUserSlot, "Mine"));
    EXPECT_EQ (state->getCurrentProgramName(), "Default");
    EXPECT_EQ (get (*state, level), 8.0);
}

TEST_F (State, UndoAfterASaveTakesBackTheLastKnobInTheNewPreset)
{
    const auto state = make(), reopened = make();
    set (*state, level, 7.5);
    ASSERT_TRUE (state->saveAsUserPreset ("New"));
    reopened->readState (save (*state));

    for (auto* each : { state.get(), reopened.get() })
    {
        ASSERT_TRUE (each->undo());
        EXPECT_EQ (each->getCurrentProgramName(), "New");
        EXPECT_EQ (get (*each, level), 4.5);
        EXPECT_FALSE (each->canUndo());
    }
}

TEST_F (State, UndoOfADeletionKeepsTheDefaultsEditsInAProjectOpenedAgain)
{
    const auto state = make();
    ASSERT_TRUE (state->saveAsUserPreset ("Old"));
    state->setCurrentProgram (0);
    set (*state, level, 7.5);
    state->setCurrentProgram (firstUserSlot);
    const auto reopened = make();
    reopened->readState (save (*state));
    ASSERT_TRUE (reopened->deleteUserPreset (firstUserSlot, "Old"));
    ASSERT_TRUE (reopened->undo() && reopened->undo());
    EXPECT_EQ (reopened->getCurrentProgramName(), "Default");
    EXPECT_EQ (get (*reopened, level), 7.5);
}

TEST_F (State, WhoDeletesSeveralPresetsIsBackWhereHeWasBeforeTheFirst)
{
    const auto state = make();

    for (const auto* name : { "1", "2", "3", "4" })
        ASSERT_TRUE (state->saveAsUserPreset (name));

    state->setCurrentProgram (0);
    set (*state, level, 2.0);

    for (int i = 0; i < 3; ++i)
        state->setCurrentProgram (firstUserSlot + i);

    for (const auto* name : { "3", "2", "1" })
    {
        ASSERT_TRUE (state->deleteUserPreset (state->getParameters().getCurrentProgram(), name));
        ASSERT_TRUE (state->undo() && state->redo());
    }

    EXPECT_EQ (state->getCurrentProgramName(), "Default");
    EXPECT_EQ (get (*state, level), 2.0);

    // Also where only the song has the preset.
    ASSERT_TRUE (state->undo());
    state->setCurrentProgram (firstUserSlot + 3);
    ASSERT_TRUE (state->deleteUserPreset (firstUserSlot + 3, "4"));
    EXPECT_EQ (state->getCurrentProgramName(), "1");
}

TEST_F (State, ChangeAfterAnUndoEndsWhatCouldBeRedone)
{
    auto state = make();
    set (*state, level, 7.5);
    state->setCurrentProgram (1);
    ASSERT_TRUE (state->undo());
    set (*state, level, 2.0);
    EXPECT_FALSE (state->canRedo());
    ASSERT_TRUE (state->undo());
    EXPECT_EQ (get (*state, level), 7.5);
}

TEST_F (State, UndoTakesBackEveryKindOfChange)
{
    const struct { const char* description; std::function<void (PresetStateManager&)> change; } cases[] = {
        { "Change the current preset back to \"Default\"",      [] (auto& s) { s.setCurrentProgram (1); } },
        { "Restore \"Default\" preset values",                  [] (auto& s) { s.reloadCurrentPreset(); } },
        { "Restore \"Default\" preset values",
          [] (auto& s) { s.loadStateFromXml (juce::XmlElement ("S")); } },
        { "Restore A/B back to A",                              [] (auto& s) { s.selectB(); } },
        { "Restore overwritten values by copy B>A operation",   [] (auto& s) { s.copyBToA(); } },
        { "Set \"Source\" parameter value back to \"Vocals\"",  [] (auto& s) { s.setStringParameter ("Source", ""); } },
    };

    for (const auto& c : cases)
    {
        auto state = make();
        state->setStringParameter ("Source", "Vocals");
        state->copyAToB();
        set (*state, level, 7.5);
        now += 60;
        const auto before = save (*state);

        c.change (*state);
        EXPECT_EQ (state->getUndoDescription(), c.description);
        ASSERT_TRUE (state->undo());
        EXPECT_EQ (get (*state, level), 7.5) << c.description;
        EXPECT_EQ (state->getParameters().getStringValue ("Source"), "Vocals") << c.description;
        EXPECT_EQ (state->getParameters().getCurrentProgram(), 0) << c.description;
        state->selectB();
        EXPECT_EQ (get (*state, level), 4.5) << c.description;
    }
}

TEST_F (State, UndoneStepsStayUndoneInAProject)
{
    auto state = make();
    set (*state, level, 7.5);
    ASSERT_TRUE (state->undo());

    auto other = make();
    other->setCurrentProgram (1);       // as some hosts do first
    other->readState (save (*state));
    EXPECT_FALSE (other->canUndo());
    ASSERT_TRUE (other->redo());
    EXPECT_EQ (get (*other, level), 7.5);

    other->readState (save (*make()));
    EXPECT_TRUE (other->canUndo()) << "what was done here stays";
}

TEST_F (State, WithoutUndoNothingIsRecorded)
{
    const auto state = make();
    set (*state, level, 7.5);
    const auto project = save (*state);
    state->setUndoEnabled (false);
    EXPECT_FALSE (state->undo());

    set (*state, level, 2.0);
    state->beginParameterGesture (level);
    state->endParameterGesture (level);
    state->setStringParameter ("Source", "Vocals");
    state->setCurrentProgram (1);
    state->readState (project);
    EXPECT_FALSE (state->canUndo() || state->canRedo());

    state->setUndoEnabled (true);
    set (*state, level, 3.0);
    ASSERT_TRUE (state->undo());
    EXPECT_EQ (get (*state, level), 7.5);
    EXPECT_FALSE (state->canUndo());
}

TEST_F (State, HistoryForgetsTheOldestSteps)
{
    auto state = make();

    for (int i = 0; i < 300; ++i)
        state->setCurrentProgram (i % 3);

    int numSteps = 0;

    while (state->undo())
        ++numSteps;

    EXPECT_EQ (numSteps, PresetStateHistory::capacity);
}

TEST_F (State, RedoOfTheFirstCopyGivesBothStatesBack)
{
    auto state = make();
    state->selectB();
    set (*state, level, 7.5);
    state->copyAToB();

    while (state->undo()) {}
    while (state->redo()) {}

    EXPECT_EQ (get (*state, level), 7.5);
    state->selectA();
    EXPECT_EQ (get (*state, level), 7.5);
}

TEST_F (State, RedoOfTheFirstCopyKeepsAutomationApart)
{
    for (const bool isB : { false, true })
    {
        for (const bool toB : { false, true })
        {
            const auto state = make();
            isB ? state->selectB() : state->selectA();
            toB ? state->copyAToB() : state->copyBToA();
            state->setParameterValueUntracked (level, 0.75f);
            ASSERT_TRUE (state->undo());
            ASSERT_TRUE (state->redo());
            EXPECT_EQ (get (*state, level), 7.5) << isB << toB;
            isB ? state->selectA() : state->selectB();
            EXPECT_EQ (get (*state, level), 4.5) << isB << toB;
        }
    }
}

TEST_F (State, LinkedStatesUnlinkWithTheFirstCopy)
{
    auto state = make();
    set (*state, level, 7.5);
    state->selectB();
    EXPECT_EQ (get (*state, level), 7.5);
    state->copyBToA();
    EXPECT_TRUE (state->areStatesEqual());
    EXPECT_EQ (state->getUndoDescription(), "Revert B>A to initial state");
    set (*state, level, 1.0);
    state->selectA();
    EXPECT_EQ (get (*state, level), 7.5);
}

TEST_F (State, BothStatesKeepTheirPresets)
{
    auto state = make();
    set (*state, level, 8.0);
    ASSERT_TRUE (state->saveAsUserPreset ("Guitar"));
    set (*state, level, 2.0);
    ASSERT_TRUE (state->saveAsUserPreset ("Vocals"));
    state->copyAToB();
    state->selectB();
    state->setCurrentProgram (firstUserSlot);

    const auto reopen = [&] (const juce::XmlElement& project)
    {
        state = make();
        state->readState (project);
    };

    const struct { const char* what; std::function<void()> action; const char* nameInA; } cases[] = {
        { "chosen",         [] {},                                                                      "Vocals" },
        { "copied, undone", [&] { state->copyBToA(); ASSERT_TRUE (state->undo()); },                    "Vocals" },
        { "reopened",       [&] { reopen (save (*state)); },                                            "Vocals" },
        { "renamed",        [&] { ASSERT_TRUE (state->overwriteUserPreset (firstUserSlot + 1, "Vocals", "Voice")); },
                                                                                                        "Voice" },
        { "reopened again", [&] { reopen (save (*state)); },                                            "Voice" },
        { "deleted",        [&] { ASSERT_TRUE (make()->deleteUserPreset (firstUserSlot + 1, "Voice")); }, "Voice" },
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.what);
        c.action();
        state->refreshUserPresets();
        state->selectA();
        EXPECT_EQ (state->getCurrentProgramName(), c.nameInA);
        EXPECT_EQ (get (*state, level), 2.0);
        state->selectB();
        EXPECT_EQ (state->getCurrentProgramName(), "Guitar");
        EXPECT_EQ (get (*state, level), 8.0);
        EXPECT_FALSE (state->isPresetModified());
    }

    // An earlier version's project doesn't tell the other state's preset.
    auto project = save (*state);
    project.getChildByName ("A")->removeAttribute ("_No_");
    reopen (project);
    state->selectA();
    EXPECT_EQ (state->getCurrentProgramName(), "Guitar");
    EXPECT_EQ (get (*state, level), 2.0);
}

//==============================================================================
static int gainOfBand (int band)        { return BandsParamList::getCode (band, 7); }

TEST (ParamManager, BandsAreFoundByTheirCodes)
{
    const auto params = makeParams (true);
    ASSERT_TRUE (params->getBands().addBand());
    EXPECT_EQ (params->getParameter (gainOfBand (1)).getHostName(), "Band 2 Gain");

    const struct { int code; const char* name; int plainIndex; } cases[] = {
        { gainOfBand (0),       "Level",        level },
        { gainOfBand (1),       "Band2_Gain",   -1 },
        { gainOfBand (2),       "invalid",      -1 },
        { gainOfBand (1) + 1,   "invalid",      -1 },
        { gainOfBand (100),     "invalid",      -1 },
        { numParameters,        "invalid",      -1 },
        { -93,                  "invalid",      -1 },
    };

    for (const auto& c : cases)
    {
        EXPECT_EQ (params->getParameter (c.code).getName(), c.name) << c.code;
        EXPECT_EQ (params->resolvePlainIndex (c.code), c.plainIndex) << c.code;
    }

    params->getParameter (gainOfBand (1)).setValue (7.5, false);
    params->getBands().removeBand();
    params->getBands().removeBand();
    EXPECT_EQ (params->getBands().getBandCount(), 1) << "the static one";
    params->getBands().addBand();
    EXPECT_EQ (params->getParameter (gainOfBand (1)).getValue(), 4.5);
}

TEST_F (State, BandsTravelWithPresetsAndProjects)
{
    const auto state = make (true);
    state->loadStateFromXml (*juce::parseXML ("<S _Bands_='3' Band3_Gain='7.5' Band4_Gain='1'/>"));
    const auto project = save (*state);
    ASSERT_TRUE (state->saveAsUserPreset ("Mine"));

    const auto fromProject = make (true), fromPreset = make (true);
    fromProject->readState (project);
    fromPreset->setCurrentProgram (firstUserSlot);

    for (auto* other : { fromProject.get(), fromPreset.get() })
    {
        EXPECT_EQ (other->getParameters().getStringValues(),
                   (StringMap { { "_Bands_", "3" }, { "Band2_Gain", "4.5" }, { "Band3_Gain", "7.5" } }));
        ASSERT_TRUE (other->undo());
        EXPECT_EQ (other->getParameters().getBands().getBandCount(), 1);
    }
}

TEST_F (State, StoredHistoryBringsBandsBack)
{
    const auto state = make (true), other = make (true);
    state->readState (*juce::parseXML (
        "<S><undo><ui op='11' pi='1' n='1' p0='10107' v0='0.75' active='1'/></undo></S>"));
    EXPECT_EQ (state->getUndoDescription(), "Restore dynamic band 2");
    ASSERT_TRUE (state->undo());
    EXPECT_EQ (get (*state, gainOfBand (1)), 7.5);

    other->readState (save (*state));
    EXPECT_EQ (other->getRedoDescription(), "Remove dynamic band 2");
    ASSERT_TRUE (other->redo());
    EXPECT_EQ (other->getParameters().getBands().getBandCount(), 1);
    ASSERT_TRUE (other->undo());
    EXPECT_EQ (get (*other, gainOfBand (1)), 7.5);
}

TEST_F (State, NoStateAsksForEndlessBands)
{
    for (const bool withBands : { false, true })
    {
        const auto state = make (withBands);
        state->readState (*juce::parseXML (
            "<S><undo><ui op='9' active='1'><sp _Bands_='2000000000'/></ui></undo></S>"));
        ASSERT_TRUE (state->undo());
        EXPECT_EQ (state->getParameters().getBands().getBandCount(), withBands ? 100 : 0);
    }
}

TEST_F (State, NoHistoryTakesLongToRead)
{
    juce::XmlElement root ("S");
    auto* undo = root.createNewChildElement ("undo");
    auto* texts = undo->createNewChildElement ("ui");
    auto* values = undo->createNewChildElement ("ui");
    texts->setAttribute ("op", int (PresetStateKind::stringChange));
    values->setAttribute ("op", int (PresetStateKind::multiParameterChange));

    for (auto* element : { texts->createNewChildElement ("sp"), values })
        for (int i = 0; i < 1001; ++i)
            element->setAttribute ("p" + juce::String (i), i);

    const auto state = make();
    state->readState (root);
    EXPECT_FALSE (state->canRedo()) << "there is no such step";
}
