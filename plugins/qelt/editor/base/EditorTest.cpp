#include "qelt/editor/overlays/Actions.h"
#include "qelt/editor/overlays/PresetDialogs.h"
#include "qelt/editor/widgets/Pictures.h"
#include "qelt/testing/TestEditor.h"
#include "qelt/testing/TestRepaints.h"
#include "qelt/testing/TestServer.h"
#include "testing/RealtimeCheck.h"
#include "testing/WidgetTesting.h"

using namespace qelt;
using namespace qelt::testEditor;
using namespace widgetTesting;

namespace
{

/** A click, and all that follows from it: the action, the request to close, and a box that either of them opens. */
void press (juce::Component& parent, const juce::String& nameOrText)
{
    auto* button = findOrNull<juce::Button> (parent, nameOrText);
    ASSERT_NE (button, nullptr) << nameOrText;
    ASSERT_TRUE (button->isEnabled()) << nameOrText;
    click (*button);
    runPendingMessages();
}

struct EditorTest : testing::Test
{
    EditorTest()                                { open(); }

    ~EditorTest() override
    {
        editor.reset();
        getUserDataFile().deleteRecursively();
    }

    void open()
    {
        editor.reset();
        editor = std::make_unique<Editor> (processor);
        editor->addToDesktop (0);
        editor->setVisible (true);
        editor->tick (4);
    }

    static QeltDialog& dialog()
    {
        if (auto* window = findWindow<QeltDialog>())
            return *window;

        throw std::runtime_error ("no dialog");
    }

    static void type (const juce::String& name)
    {
        find<juce::TextEditor> (dialog()).setText (name);
        runPendingMessages();
    }

    void openSettings (const juce::String& tab)
    {
        press (*editor, "Settings");
        press (dialog(), tab);
    }

    bool isEnabled (const juce::String& name)
    {
        editor->tick();
        return find<juce::Button> (*editor, name).isEnabled();
    }

    double getGain()                            { return processor.getParams().getParameter (gain).getValue(); }

    QeltProduct record = product;
    Processor processor { record };
    PresetStateManager& state = processor.getPresetState();
    std::unique_ptr<Editor> editor;
};

} // namespace

TEST_F (EditorTest, ASliderReachesTheHostAsOneGestureAndOneStepOfUndo)
{
    Host host (processor);
    EXPECT_FALSE (isEnabled ("Undo"));

    drag (editor->knob, { 0, -40 });
    EXPECT_EQ (host.heard(), "(v)");
    EXPECT_GT (getGain(), 5.0);

    turnWheel (editor->knob, 0.2f);
    const double turnedOnce = getGain();
    turnWheel (editor->knob, 0.2f);
    EXPECT_EQ (host.heard(), "(vv)");

    ASSERT_TRUE (isEnabled ("Undo"));
    press (*editor, "Undo");
    EXPECT_NEAR (getGain(), turnedOnce, 1e-5);
    EXPECT_EQ (host.heard(), "v");

    // A new editor knows what there is to redo.
    open();
    EXPECT_EQ (find<juce::Button> (*editor, "Redo").getTooltip(), state.getRedoDescription());

    editor->knob.mouseDown (makeEvent (editor->knob, left));
    editor.reset();
    EXPECT_EQ (host.heard(), "()");
}

TEST_F (EditorTest, TheToolbarSwitchesStatesAndPresets)
{
    EXPECT_FALSE (isEnabled ("State A"));
    press (*editor, "Copy A to B");
    EXPECT_FALSE (isEnabled ("Copy A to B"));

    processor.setParameterValue (gain, 0.9f);
    press (*editor, "State A");
    editor->tick();
    EXPECT_NEAR (getGain(), 5.0, 1e-5);
    EXPECT_TRUE (find<juce::Button> (*editor, "Copy B to A").isVisible());
    EXPECT_FALSE (find<juce::Button> (*editor, "State A").isVisible());

    auto& presets = find<juce::ComboBox> (*editor);
    EXPECT_FALSE (isEnabled ("Previous preset"));
    press (*editor, "Next preset");
    EXPECT_FALSE (isEnabled ("Next preset"));
    EXPECT_EQ (presets.getText(), "Factory Preset");
    EXPECT_FALSE (presets.isItemEnabled (firstUserSlot + 1));

    EXPECT_FALSE (presets.getWantsKeyboardFocus()) << "the arrow keys belong to the host";

    presets.setSelectedId (1, juce::sendNotificationSync);
    EXPECT_EQ (processor.getCurrentProgram(), 0);
}

TEST_F (EditorTest, PresetsAreCreatedUnderFreeNamesUntilTheSlotsAreFull)
{
    editor->handleMenuResult (menuSaveAsUserPreset);

    for (const auto* refused : { "", " ", "factory preset" })
    {
        type (refused);
        EXPECT_FALSE (find<juce::Button> (dialog(), "Create preset").isEnabled()) << refused;
    }

    // The second click of a hasty user makes no second preset.
    type (" Mine ");
    find<juce::Button> (dialog(), "Create preset").onClick();
    press (dialog(), "Create preset");
    editor->tick();
    EXPECT_EQ (findWindow<QeltDialog>(), nullptr);
    EXPECT_EQ (find<juce::ComboBox> (*editor).getText(), "Mine");

    ASSERT_TRUE (state.saveAsUserPreset ("Other").wasOk());
    editor->handleMenuResult (menuSaveAsUserPreset);
    EXPECT_EQ (dialog().getName(), "ALL USER PRESET SLOTS IN USE");
}

TEST_F (EditorTest, TheListHasTheNameOfEachPlace)
{
    auto& presets = find<juce::ComboBox> (*editor);

    // The box's name, then the user presets in the list.
    const auto expectPresets = [&] (const juce::String& expected)
    {
        editor->tick();
        auto shown = presets.getText() + ":";

        for (juce::PopupMenu::MenuItemIterator i (*presets.getRootMenu()); i.next();)
            if (const auto& item = i.getItem(); item.isEnabled && item.itemID > firstUserSlot)
                shown << " " << item.text;

        EXPECT_EQ (shown, expected);
    };

    juce::MemoryBlock song;

    {
        Processor theirs;
        ASSERT_TRUE (theirs.getPresetState().saveAsUserPreset ("Theirs").wasOk());
        theirs.getStateInformation (song);
        ASSERT_TRUE (theirs.getPresetState().overwriteUserPreset (firstUserSlot, "Theirs", "Mine").wasOk());
    }

    state.refreshUserPresets();
    expectPresets ("Default: Mine");
    processor.setStateInformation (song.getData(), int (song.getSize()));
    processor.setParameterValue (gain, 0.9f);
    expectPresets ("Theirs: Theirs");
    editor->handleMenuResult (menuResetState);
    expectPresets ("Mine: Mine");
    press (*editor, "Undo");
    expectPresets ("Theirs: Theirs");
}

TEST_F (EditorTest, ReturnLosesNoPreset)
{
    ASSERT_TRUE (state.saveAsUserPreset ("Mine").wasOk());

    for (const int question : { menuDeleteUserPreset, menuSaveAsDefault, menuRevertDefault })
    {
        editor->handleMenuResult (question);
        EXPECT_TRUE (runMessagesUntil ([] { return dialog().grabKeyboardFocus(), dialog().hasKeyboardFocus (true); }));
        EXPECT_EQ (juce::Component::getCurrentlyFocusedComponent()->getName(), "Cancel") << dialog().getName();
    }
}

TEST_F (EditorTest, ADialogActsOnThePresetThatItNames)
{
    state.saveAsUserPreset ("Kept");
    state.saveAsUserPreset ("Named");
    const int kept = firstUserSlot, named = firstUserSlot + 1;

    editor->handleMenuResult (menuOverwriteUserPreset);
    processor.setCurrentProgram (kept);
    type ("Renamed");
    press (dialog(), "Overwrite preset");
    EXPECT_EQ (state.getProgramName (kept), "Kept");
    EXPECT_EQ (state.getProgramName (named), "Renamed");

    processor.setCurrentProgram (named);
    editor->handleMenuResult (menuDeleteUserPreset);
    processor.setCurrentProgram (kept);
    press (dialog(), "Yes, Delete");
    EXPECT_TRUE (processor.getParams().isSelectable (kept));
    EXPECT_FALSE (processor.getParams().isSelectable (named));

    // Another instance replaces the preset while the question is open.
    editor->handleMenuResult (menuDeleteUserPreset);
    ASSERT_TRUE (Processor().getPresetState().overwriteUserPreset (kept, "Kept", "Theirs").wasOk());
    press (dialog(), "Yes, Delete");
    EXPECT_NE (findWindow<juce::AlertWindow>(), nullptr);
    EXPECT_EQ (Processor().getProgramName (kept), "Theirs");
}

TEST_F (EditorTest, ANameIsKeptWhenItsPresetCannotBeStored)
{
    editor->handleMenuResult (menuSaveAsUserPreset);
    type ("Mine");
    getUserDataFile().deleteRecursively();
    ASSERT_TRUE (getUserDataFile().replaceWithText ("a file where the folder should be"));
    press (dialog(), "Create preset");
    press (*findWindow<juce::AlertWindow>(), "Ok");

    getUserDataFile().deleteFile();
    press (dialog(), "Create preset");
    EXPECT_EQ (findWindow<QeltDialog>(), nullptr);
    EXPECT_EQ (state.getCurrentProgramName(), "Mine");
}

TEST_F (EditorTest, ModalWindowsBlockOnlyTheirOwnEditor)
{
    Processor otherProcessor;
    Editor other (otherProcessor);
    other.addToDesktop (0);
    other.setVisible (true);

    editor->handleMenuResult (menuSaveAsUserPreset);
    auto& firstDialog = dialog();
    const auto isBlocked = [] (juce::Component& c) { return c.isCurrentlyBlockedByAnotherModalComponent(); };
    EXPECT_TRUE (isBlocked (editor->knob));
    EXPECT_FALSE (isBlocked (other.knob));

    other.handleMenuResult (menuShareState);
    auto& otherDialog = *findWindow<QeltDialog> ("SHARE PRESET");
    EXPECT_TRUE (isBlocked (editor->knob) && isBlocked (other.knob));
    EXPECT_FALSE (isBlocked (firstDialog) || isBlocked (otherDialog));

    editor->showMessage ("Title", "It interrupts the first dialog.");
    EXPECT_TRUE (isBlocked (firstDialog));
    EXPECT_FALSE (isBlocked (otherDialog));
    EXPECT_FALSE (isBlocked (*findWindow<juce::AlertWindow>()));
}

TEST_F (EditorTest, JucesFileWindowBlocksOnlyItsOwnEditor)
{
    Processor otherProcessor;
    Editor other (otherProcessor);
    other.addToDesktop (0);
    other.setVisible (true);

    // JUCE's is shown where no program for it is found.
    setenv ("PATH", "", 1);
    const auto folder = juce::File::getSpecialLocation (juce::File::tempDirectory);
    juce::File chosen;
    FileWindow window (*editor);
    window.show ("Save", folder, "*", juce::FileBrowserComponent::saveMode, [&] (const auto& file) { chosen = file; });

    auto* shown = findWindow<juce::FileChooserDialogBox>();
    ASSERT_NE (shown, nullptr);
    EXPECT_TRUE (editor->knob.isCurrentlyBlockedByAnotherModalComponent());
    EXPECT_FALSE (other.knob.isCurrentlyBlockedByAnotherModalComponent());

    find<juce::TextEditor> (*shown).setText ("new.zip");
    runPendingMessages();
    press (*shown, "Save");
    EXPECT_EQ (chosen, folder.getChildFile ("new.zip"));
    EXPECT_FALSE (editor->knob.isCurrentlyBlockedByAnotherModalComponent());
}

TEST_F (EditorTest, ADialogIsHiddenAndShownWithItsEditor)
{
    for (const bool isHidden : { true, false })
    {
        const QeltDialog window (std::make_unique<CannotCreatePresetOverlay>(), *editor, 1.0f, false, {}, isHidden);
        EXPECT_EQ ((window.getPeer()->getStyleFlags() & juce::ComponentPeer::windowAppearsOnTaskbar) == 0, isHidden);
    }

    editor->handleMenuResult (menuSaveAsUserPreset);
    const auto& window = dialog();
    editor->showMessage ("Title", "Message");

    for (const bool isShown : { false, true })
    {
        // Behind JUCE's back, as by a host.
        editor->getPeer()->setVisible (isShown);
        EXPECT_TRUE (runMessagesUntil ([&] { return editor->tick(), window.isVisible() == isShown; }));
        EXPECT_EQ (window.isCurrentlyModal(), isShown);
        EXPECT_EQ (findWindow<juce::AlertWindow>(), nullptr);
    }
}

TEST_F (EditorTest, ADialogIsShownAboveTheWindowInWhichItsEditorComesBack)
{
    // The X server's own headers don't go together with the tests'.
    juce::DynamicLibrary x ("libX11.so.6");
    const auto openDisplay = reinterpret_cast<void* (*) (const char*)> (x.getFunction ("XOpenDisplay"));
    const auto closeDisplay = reinterpret_cast<int (*) (void*)> (x.getFunction ("XCloseDisplay"));
    const auto getOwner = reinterpret_cast<int (*) (void*, unsigned long, unsigned long*)> (
        x.getFunction ("XGetTransientForHint"));
    ASSERT_TRUE (openDisplay != nullptr && closeDisplay != nullptr && getOwner != nullptr);
    auto* display = openDisplay (nullptr);
    ASSERT_NE (display, nullptr);

    editor->handleMenuResult (menuSaveAsUserPreset);
    const auto& window = dialog();

    const auto isAboveEditor = [&]
    {
        unsigned long owner = 0;
        getOwner (display, reinterpret_cast<unsigned long> (window.getWindowHandle()), &owner);
        return owner == reinterpret_cast<unsigned long> (editor->getWindowHandle());
    };

    EXPECT_TRUE (runMessagesUntil (isAboveEditor));
    editor->getPeer()->setVisible (false);
    EXPECT_TRUE (runMessagesUntil ([&] { return editor->tick(), ! window.isVisible(); }));

    editor->removeFromDesktop();
    editor->addToDesktop (0);
    EXPECT_TRUE (runMessagesUntil ([&] { return editor->tick(), window.isVisible(); }));
    EXPECT_TRUE (runMessagesUntil (isAboveEditor));
    closeDisplay (display);
}

TEST_F (EditorTest, ADialogStaysInTheBackgroundWhileAnotherEditorIsUsed)
{
    Processor otherProcessor;
    Editor other (otherProcessor);
    other.addToDesktop (0);
    other.setVisible (true);
    editor->handleMenuResult (menuSaveAsUserPreset);

    other.toFront (false);
    EXPECT_EQ (findWindow<juce::Component>(), &other);

    auto& valueBox = find<juce::Label> (other.knob);
    valueBox.showEditor();
    valueBox.hideEditor (true);
    EXPECT_EQ (findWindow<juce::Component>(), &other);
}

TEST_F (EditorTest, StatesTravelAsText)
{
    const auto withCtrl = [] (int key) { return juce::KeyPress (key, juce::ModifierKeys::commandModifier, 0); };

    EXPECT_TRUE (editor->keyPressed (withCtrl ('c')));
    processor.setParameterValue (gain, 0.9f);
    EXPECT_TRUE (editor->keyPressed (withCtrl ('v')));
    EXPECT_NEAR (getGain(), 5.0, 1e-5);
    EXPECT_EQ (findWindow<juce::TopLevelWindow>(), nullptr);
    EXPECT_FALSE (editor->keyPressed (withCtrl ('x')) || editor->keyPressed (juce::KeyPress ('c')));

    const auto name = juce::String::fromUTF8 ("Größe_") + juce::String::repeatedString ("b", 40);
    editor->loadStateFromText ("<QELTTest _preset_name=\"" + name + "\" gain=\"2\"/>");
    EXPECT_NEAR (getGain(), 2.0, 1e-5);
    press (dialog(), "Create preset");
    EXPECT_EQ (state.getCurrentProgramName(), name.substring (0, 32));

    editor->loadStateFromText ("<QELTTest gain=\"9");
    EXPECT_NEAR (getGain(), 2.0, 1e-5);
    EXPECT_EQ (findWindow<juce::TopLevelWindow>(), nullptr);
}

TEST_F (EditorTest, ANameHas32PlainCharacters)
{
    const auto name = juce::String ("A-Z, 1+2 (3)").paddedRight ('x', 32);
    const auto typeKeys = [&]
    {
        find<juce::TextEditor> (dialog()).insertTextAtCaret (juce::String::fromUTF8 ("<ü&_.\"") + name + "x");
        runPendingMessages();
    };

    editor->handleMenuResult (menuSaveAsUserPreset);
    typeKeys();
    press (dialog(), "Create preset");
    EXPECT_EQ (Processor().getProgramName (firstUserSlot), name);

    editor->handleMenuResult (menuShareState);
    typeKeys();
    press (dialog(), "Copy to Clipboard");
    ASSERT_TRUE (state.deleteUserPreset (firstUserSlot, name).wasOk());
    editor->keyPressed (juce::KeyPress ('v', juce::ModifierKeys::commandModifier, 0));
    press (dialog(), "Create preset");
    EXPECT_EQ (state.getCurrentProgramName(), name);

    editor->handleMenuResult (menuRenameInstance);
    find<juce::TextEditor> (dialog()).clear();
    typeKeys();
    press (dialog(), "Rename Instance");
    juce::MemoryBlock song;
    processor.getStateInformation (song);
    processor.renameInstance ("Another");
    processor.setStateInformation (song.getData(), int (song.getSize()));
    EXPECT_EQ (processor.getInstanceName(), name);
}

TEST_F (EditorTest, ReturnTakesAnyNameThatIsNotBlank)
{
    const Processor other;
    const auto instanceName = processor.getInstanceName();
    const struct { int question; juce::String typed; bool isTaken; } cases[] = {
        { menuSaveAsUserPreset, " ",                        false },
        { menuSaveAsUserPreset, "FACTORY preset",           true },
        { menuRenameInstance,   " ",                        false },
        { menuRenameInstance,   other.getInstanceName(),    true },
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.typed);
        editor->handleMenuResult (c.question);
        type (c.typed);
        find<juce::TextEditor> (dialog()).onReturnKey();
        runPendingMessages();
        EXPECT_EQ (findWindow<QeltDialog>() == nullptr, c.isTaken);
    }

    EXPECT_EQ (state.getCurrentProgramName(), "FACTORY preset");
    EXPECT_EQ (processor.getInstanceName(), instanceName) << "two instances can't share a name";
}

TEST_F (EditorTest, AnInstanceNeedsAFreeNameThatIsNotBlank)
{
    const Processor other;
    const auto before = processor.getInstanceName();
    editor->handleMenuResult (menuRenameInstance);

    for (const auto& refused : { before, other.getInstanceName(), juce::String (" ") })
    {
        type (refused);
        EXPECT_FALSE (find<juce::Button> (dialog(), "Rename Instance").isEnabled()) << refused;
    }

    type (" " + before);
    press (dialog(), "Rename Instance");
    EXPECT_EQ (processor.getInstanceName(), before);

    editor->handleMenuResult (menuRenameInstance);
    type (" Drums");
    press (dialog(), "Rename Instance");
    EXPECT_EQ (processor.getInstanceName(), "Drums");
}

TEST_F (EditorTest, TheScaleIsStoredAndReachesOtherEditors)
{
    Processor otherProcessor;
    Editor other (otherProcessor);

    openSettings ("Graphics");
    press (dialog(), "150%");
    other.tick();
    EXPECT_EQ (other.getLocalBounds(), juce::Rectangle (1004, 593));
    EXPECT_EQ (find<juce::Button> (other, "Next preset").getBounds().getHeight(), 17);
    EXPECT_EQ (dialog().getOverlay().getBounds().withZeroOrigin(), juce::Rectangle (690, 540));
    EXPECT_EQ (editor->getSetting ("ui_scale", "scale"), "1.50");

    const int numLayouts = other.numLayouts;
    editor->storeSetting ("any", "other", "option");
    other.tick();
    EXPECT_EQ (other.numLayouts, numLayouts);

    const struct { const char* text; float whileOpen, atOpening; } cases[] = {
        { "1,25", 1.25f, 1.25f }, { "7", 1.0f, 1.5f }, { "1.3", 1.0f, 1.0f }, { "nan", 1.0f, 1.0f }
    };

    for (const auto& c : cases)
    {
        editor->storeSetting ("ui_scale", "scale", c.text);
        editor->tick();
        EXPECT_EQ (editor->getUiScale(), c.whileOpen) << c.text;

        editor->storeSetting ("ui_scale", "scale", c.text);
        open();
        EXPECT_EQ (editor->getUiScale(), c.atOpening) << c.text;
    }
}

TEST_F (EditorTest, SettingsTakeEffectAndAreStored)
{
    EXPECT_TRUE (editor->knob.getVelocityBasedMode());
    EXPECT_EQ (editor->knob.getMouseDragSensitivity(), 550);

    openSettings ("Sliders");
    click (find<MouseToggleButton> (dialog()));
    runPendingMessages();
    editor->tick();
    EXPECT_TRUE (find<juce::Button> (dialog(), "Invert Left/Right Buttons").getToggleState());
    EXPECT_FALSE (editor->knob.getVelocityBasedMode());

    press (dialog(), "Linear");
    drag (find<juce::Slider> (dialog()), { 0, -500 });
    editor->tick();
    EXPECT_EQ (editor->knob.getMouseDragSensitivity(), 150);

    press (dialog(), "Processing");
    press (dialog(), "Highest quality rendering");
    press (dialog(), "Graphics");
    drag (find<juce::Slider> (dialog()), { 0, 500 });
    EXPECT_EQ (editor->getFrameRate(), 5);
    find<juce::Slider> (dialog()).keyPressed (juce::KeyPress (juce::KeyPress::upKey));
    runPendingMessages();

    const auto files = getUserDataFile ("global.conf").loadFileAsString()
                     + getUserDataFile ("QELT Test.conf").loadFileAsString();

    for (const auto* stored : { ">linear<", ">200<", "mode=\"1\"", "fps=\"2\"", "always_highest_quality=\"yes\"" })
        EXPECT_TRUE (files.contains (stored)) << stored;

    open();
    press (*editor, "Settings");
    EXPECT_TRUE (find<juce::Button> (dialog(), "Graphics").getToggleState());
    EXPECT_EQ (find<juce::Slider> (dialog()).getValue(), 2.0);
}

TEST_F (EditorTest, DeletingLocalDataAsksTwice)
{
    openSettings ("Local Data");

    for (const bool agrees : { false, true })
    {
        press (dialog(), "Delete");

        for (const auto* answer : { "Yes", agrees ? "Yes, totally!" : "Cancel" })
        {
            ASSERT_NE (findWindow<juce::AlertWindow>(), nullptr);
            press (*findWindow<juce::AlertWindow>(), answer);
        }

        EXPECT_EQ (getUserDataFile().exists(), ! agrees);
    }

    EXPECT_EQ (editor->getSetting ("ui_scale", "scale"), "");
    openSettings ("Graphics");
    EXPECT_EQ (find<juce::Slider> (dialog()).getValue(), 25.0);
}

TEST_F (EditorTest, AnExportReplacesTheFileThatWasChosen)
{
    // JUCE's file window is shown where no program for it is found.
    setenv ("PATH", "", 1);
    const auto folder = juce::File::getSpecialLocation (juce::File::userHomeDirectory);
    const auto file = folder.getChildFile ("BACKUP.ZIP");
    ASSERT_TRUE (file.replaceWithText ("old"));
    openSettings ("Local Data");
    press (dialog(), "Export Zip");

    auto* window = findWindow<juce::FileChooserDialogBox>();
    ASSERT_NE (window, nullptr);
    find<juce::TextEditor> (*window).setText (file.getFullPathName());
    runPendingMessages();
    press (*window, "Save");
    press (*findWindow<juce::AlertWindow>(), "Overwrite");
    EXPECT_GT (juce::ZipFile (file).getNumEntries(), 0);
    EXPECT_EQ (folder.getNumberOfChildFiles (juce::File::findFiles, "BACKUP*"), 1);
    file.deleteFile();
}

TEST_F (EditorTest, AnUpdateIsLookedForOnlyWhenAskedAndThenShown)
{
    TestServer server (200, "9.9.9");
    record.addresses.store = server.getAddress();
    editor->tick (300);

    openSettings ("Updates");
    press (dialog(), "Check for updates (once per day)");
    EXPECT_EQ (server.getRequests().size(), 0);

    press (dialog(), "Check for updates");
    ASSERT_TRUE (runMessagesUntil ([&] { return find<MenuMarker> (dialog()).isVisible(); }));
    EXPECT_TRUE (find<juce::TextEditor> (dialog()).getText().endsWith ("9.9.9"));
    EXPECT_EQ (server.getRequests().size(), 1);

    editor->tick (200);
    EXPECT_TRUE (find<InfoBanner> (*editor).getMessage().startsWith ("Version 9.9.9 now available!"));

    // A day later.
    editor->storeSetting ("last_update_check", "last_attempt_time", "0");
    open();
    editor->tick (30);
    EXPECT_TRUE (runMessagesUntil ([&] { return server.getRequests().size() == 2; }));
}

TEST_F (EditorTest, ASearchForAnUpdateIsShownAfterALookAtAnotherPage)
{
    TestServer server (200, "", TestServer::Manner::staysSilent);
    record.addresses.store = server.getAddress();
    openSettings ("Updates");
    press (dialog(), "Check for updates");
    press (dialog(), "Help");
    press (dialog(), "Updates");
    EXPECT_EQ (find<juce::TextEditor> (dialog()).getText(), "Searching...");
}

TEST_F (EditorTest, ABannerGoesByItselfOrByAClick)
{
    editor->showInfoBanner (juce::Colour (0xff9acd32), "stays", {}, 0);
    auto& banner = find<InfoBanner> (*editor);
    EXPECT_EQ (banner.createComponentSnapshot ({ 1, 1 }).getPixelAt (0, 0), juce::Colour (0xffddeeba));
    drag (banner, {});
    EXPECT_EQ (findOrNull<InfoBanner> (*editor, {}), nullptr);

    editor->showInfoBanner (juce::Colours::red, "goes", {}, 1);
    editor->handleMenuResult (menuRenameInstance);
    EXPECT_TRUE (runMessagesUntil ([&] { return findOrNull<InfoBanner> (*editor, {}) == nullptr; }));
    EXPECT_TRUE (dialog().keyPressed (juce::KeyPress (juce::KeyPress::escapeKey)));
    runPendingMessages();
    EXPECT_EQ (findWindow<QeltDialog>(), nullptr);
}

TEST_F (EditorTest, AnIdleTickTouchesNothing)
{
    // Events that wait for the window would be work.
    editor->removeFromDesktop();
    auto& repaints = RepaintSpy::attach (*editor);
    const auto use = watchRealtime ([&] { editor->tick (400); });

    EXPECT_EQ (use.files, 0);
    EXPECT_EQ (use.allocations, 0);
    EXPECT_TRUE (repaints.take().isEmpty());

    processor.setParameterValue (gain, 0.9f);
    editor->tick();
    EXPECT_FALSE (repaints.take().isEmpty());
}

TEST_F (EditorTest, ClosingOneEditorLeavesTheOthersTheirStyle)
{
    Processor otherProcessor;
    std::make_unique<Editor> (otherProcessor).reset();
    EXPECT_EQ (&juce::LookAndFeel::getDefaultLookAndFeel(), &editor->overlayLookAndFeel);
}

// QELT_ROUNDS makes a long run of it.
TEST_F (EditorTest, ClosesWithAnythingUnderWay)
{
    TestServer server (200, "", TestServer::Manner::staysSilent);
    record.addresses.store = server.getAddress();

    const std::function<void()> activities[] = {
        [&] { editor->mouseDown (makeEvent (*editor, right)); },
        [&] { find<PresetComboBox> (*editor).onRightClick(); },
        [&] { find<PresetComboBox> (*editor).showPopup(); },
        [&] { editor->handleMenuResult (menuShareState); },
        [&] { editor->handleMenuResult (menuSaveAsDefault);
              dialog().getOverlay().close (actions::overwriteDefaultPreset); },
        [&] { openSettings ("Local Data"); press (dialog(), "Delete"); },
        [&] { openSettings ("Updates"); press (dialog(), "Check for updates"); },
        [&] { press (*editor, "Help"); editor->showInfoBanner (juce::Colours::red, "text", {}, 1); },
    };

    std::jthread audio ([this] (std::stop_token stop)
    {
        juce::AudioBuffer<float> buffer (2, 64);
        juce::MidiBuffer midi;

        for (int block = 0; ! stop.stop_requested(); ++block, juce::Thread::sleep (1))
        {
            processor.getParameters()[gain]->setValue (float (block % 10) / 10);
            const juce::ScopedLock lock (processor.getCallbackLock());
            processor.processBlock (buffer, midi);
        }
    });

    const int rounds = juce::SystemStats::getEnvironmentVariable ("QELT_ROUNDS", "18").getIntValue();

    for (int round = 0; round < rounds; ++round)
    {
        open();
        activities[size_t (round) % std::size (activities)]();
        editor.reset();

        // JUCE deletes the window of a menu later.
        ASSERT_TRUE (runMessagesUntil ([] { return juce::Desktop::getInstance().getNumComponents() == 0; })) << round;
        EXPECT_EQ (juce::Component::getNumCurrentlyModalComponents(), 0) << round;
    }
}

//==============================================================================
TEST (RefreshThread, LimitsItsRate)
{
    RefreshThread thread ([] {});

    for (const auto& [wanted, rate] : { std::pair (0, 5), { 30, 30 }, { 1000, 100 }, { -1, 100 } })
    {
        thread.setRate (wanted);
        EXPECT_EQ (thread.getRate(), rate);
    }
}

// As on a machine where each painting lasts until the next tick.
TEST (MessageLoop, ComesBackToTheHostThoughItsQueueNeverRunsEmpty)
{
    constexpr int numMessages = 100;
    int served = 0;

    std::function<void()> serve = [&]
    {
        juce::Thread::sleep (5);

        if (++served < numMessages)
            juce::MessageManager::callAsync (serve);
    };

    juce::MessageManager::callAsync (serve);
    juce::MessageManager::getInstance()->runDispatchLoopUntil (10);

    EXPECT_LT (served, numMessages);
    EXPECT_TRUE (runMessagesUntil ([&] { return served == numMessages; }));
}

TEST (RefreshThread, StoppingFromAnotherThreadWaitsForTheTick)
{
    std::atomic<int> ticks { 0 };
    std::atomic<bool> stopping { false }, stopped { false };

    RefreshThread thread ([&]
    {
        if (++ticks < 3)
            return;

        while (! stopping)
            std::this_thread::yield();

        // Time for a stop that doesn't wait to return.
        for (int wait = 0; wait < 20 && ! stopped; ++wait)
            juce::Thread::sleep (1);

        EXPECT_FALSE (stopped);
    });

    thread.setRate (100);

    const std::jthread host ([&]
    {
        while (ticks < 3)
            juce::Thread::sleep (1);

        stopping = true;
        thread.stop();
        stopped = true;
    });

    ASSERT_TRUE (runMessagesUntil ([&] { return stopped.load(); }));
    EXPECT_EQ (ticks, 3);
}

TEST (RefreshThread, ATickInTheQueueDoesNothingAfterTheStop)
{
    int ticks = 0;
    RefreshThread thread ([&] { ++ticks; });
    thread.setRate (100);

    // Time for the thread to post one, which this thread doesn't take.
    juce::Thread::sleep (50);
    thread.stop();
    runPendingMessages();
    EXPECT_EQ (ticks, 0);
}
