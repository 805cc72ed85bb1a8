// What the editor's menus, keys and dialogs do.
#include "qelt/editor/base/VeldenhausEditor.h"
#include "qelt/editor/overlays/Actions.h"
#include "qelt/editor/overlays/PresetDialogs.h"
#include "qelt/editor/overlays/SettingsOverlay.h"
#include "qelt/editor/support/LocalData.h"
#include "qelt/editor/support/Texts.h"

namespace qelt
{

static void addStateItems (juce::PopupMenu& menu)
{
    menu.addSeparator();
    menu.addItem (menuCopyState, "Copy State (Ctrl+C)");
    menu.addItem (menuPasteState, "Paste State (Ctrl+V)");
    menu.addItem (menuShareState, "Share State...");
}

void VeldenhausEditor::mouseDown (const juce::MouseEvent& e)
{
    if (isEnabled() && e.mods.isPopupMenu())
        showContextMenu (e, {});
}

bool VeldenhausEditor::keyPressed (const juce::KeyPress& key)
{
    if (key == juce::KeyPress ('C', juce::ModifierKeys::commandModifier, 0))
        copyStateToClipboard();
    else if (key == juce::KeyPress ('V', juce::ModifierKeys::commandModifier, 0))
        pasteStateFromClipboard();
    else
        return false;

    return true;
}

void VeldenhausEditor::showContextMenu (const juce::MouseEvent& e, juce::PopupMenu menu)
{
    if (showScaleMenu)
    {
        menu.addSectionHeader ("User Interface Scale");
        menu.addItem (menuScale100, "100%", true, uiScale == 1.0f);
        menu.addItem (menuScale125, "125%", true, uiScale == 1.25f);
        menu.addItem (menuScale150, "150%", true, uiScale == 1.5f);
        menu.addSeparator();
    }

    menu.addItem (menuRenameInstance, "Instance: " + qeltProcessor.getInstanceName());
    addStateItems (menu);
    menu.setLookAndFeel (&contextMenuLookAndFeel);
    showMenu (menu, juce::PopupMenu::Options().withTargetComponent (this)
                        .withTargetScreenArea ({ e.getScreenX(), e.getScreenY(), 0, 0 }));
}

void VeldenhausEditor::showPresetMenu()
{
    juce::PopupMenu menu;
    menu.addItem (menuResetState, "Reset to Original State", presetState.canReloadCurrentPreset());

    if (const juce::ScopedLock lock (presetState.getLock()); presetState.getUserPresetSlotCount() > 0)
    {
        const auto& params = qeltProcessor.getParams();
        const int slot = params.getCurrentProgram();

        menu.addSeparator();
        menu.addItem (menuSaveAsUserPreset, "Save As New Global User Preset...");
        menu.addItem (menuOverwriteUserPreset, "Overwrite/Rename Selected User Preset...", params.isUserSlot (slot));
        menu.addItem (menuDeleteUserPreset, "Delete Selected User Preset",
                      params.isUserSlot (slot) && params.isSelectable (slot));
        menu.addSeparator();
        menu.addItem (menuSaveAsDefault, "Save As Default State");
        menu.addItem (menuRevertDefault, "Revert Default State To Factory Setting", params.getSlot (0).stored);
        addStateItems (menu);
    }

    menu.setLookAndFeel (&contextMenuLookAndFeel);
    showMenu (menu, juce::PopupMenu::Options().withTargetComponent (presetBox));
}

void VeldenhausEditor::showMenu (juce::PopupMenu menu, const juce::PopupMenu::Options& options)
{
    menu.showMenuAsync (options, [editor = SafePointer (this)] (int id)
    {
        if (editor != nullptr && id != 0)
            editor->handleMenuResult (id);
    });
}

void VeldenhausEditor::handleMenuResult (int id)
{
    const auto getCurrentPreset = [this]
    {
        const juce::ScopedLock lock (presetState.getLock());
        const auto& params = qeltProcessor.getParams();
        return ShownPreset { params.getCurrentProgram(), params.getCurrentSlot().name };
    };

    switch (id)
    {
        case menuResetState:
            presetState.reloadCurrentPreset();
            return tellHostOfProgram();

        case menuOverwriteUserPreset:
            return showDialog (std::make_unique<OverwriteUserPresetOverlay> (presetState, getCurrentPreset()));

        case menuShareState:
            return showDialog (std::make_unique<SharePresetOverlay> (getProduct().name, getStateText()));

        case menuSaveAsUserPreset:  return offerNewPreset ({});
        case menuDeleteUserPreset:  return showDialog (std::make_unique<DeleteUserPresetOverlay> (getCurrentPreset()));
        case menuSaveAsDefault:     return showDialog (std::make_unique<OverwriteDefaultPresetOverlay>());
        case menuRevertDefault:     return showDialog (std::make_unique<RevertDefaultPresetOverlay>());
        case menuRenameInstance:    return showDialog (std::make_unique<EditInstanceNameOverlay> (qeltProcessor));
        case menuCopyState:         return copyStateToClipboard();
        case menuPasteState:        return pasteStateFromClipboard();
        case menuScale100:          return setUiScale (1.0f);
        case menuScale125:          return setUiScale (1.25f);
        case menuScale150:          return setUiScale (1.5f);
        default:                    return;
    }
}

void VeldenhausEditor::offerNewPreset (const juce::String& name)
{
    if (presetState.findFreeUserPresetSlot() < 0)
        return showDialog (std::make_unique<CannotCreatePresetOverlay>());

    auto overlay = std::make_unique<AddUserPresetOverlay> (presetState);
    overlay->setEnteredName (name.substring (0, maxNameLength));
    showDialog (std::move (overlay));
}

//==============================================================================
juce::String VeldenhausEditor::getStateText() const
{
    juce::XmlElement state (getStateTag (getProduct()));
    presetState.writeLiveState (state);
    removePrivateTexts (state);
    return toStateText (state);
}

void VeldenhausEditor::copyStateToClipboard()
{
    juce::SystemClipboard::copyTextToClipboard (getStateText());
}

void VeldenhausEditor::loadStateFromText (const juce::String& text)
{
    const auto state = parseStateText (text, getStateTag (getProduct()));

    if (state == nullptr)
        return;

    presetState.loadStateFromXml (*state);
    qeltProcessor.dispatchIfFree();

    if (state->hasAttribute (presetNameAttribute))
        offerNewPreset (state->getStringAttribute (presetNameAttribute));

    tellHostOfValues();
}

//==============================================================================
void VeldenhausEditor::showDialog (std::unique_ptr<WindowOverlay> overlay, bool resizable,
                                   const juce::String& windowState)
{
    dialog.reset();
    overlay->addChangeListener (this);
    overlay->addActionListener (this);
    dialog = std::make_unique<QeltDialog> (std::move (overlay), *this, uiScale, resizable, windowState);
}

void VeldenhausEditor::showInfoBanner (juce::Colour colour, const juce::String& text, const juce::String& action,
                                       int milliseconds)
{
    infoBanner = std::make_unique<InfoBanner> (colour, text, action, milliseconds);
    infoBanner->addChangeListener (this);
    infoBanner->addActionListener (this);
    infoBanner->setScale (uiScale);
    infoBanner->setSize (getWidth(), getToolbarHeight());
    addAndMakeVisible (*infoBanner);
}

void VeldenhausEditor::showHelp (bool shouldShow)
{
    tooltipWindow.setEnabled (! shouldShow);
    helpOverlay.reset();

    if (! shouldShow)
        return;

    helpOverlay = std::make_unique<DynamicHelpOverlay> (getProduct());
    helpOverlay->setScale (uiScale);
    helpOverlay->setBounds (getLocalBounds());
    registerHelpAreas (*helpOverlay);
    addAndMakeVisible (*helpOverlay);

    if (const auto& result = helpOverlay->getTexts().getUserFileResult(); result.failed())
        showMessage ("Help.json Error", result.getErrorMessage());
}

void VeldenhausEditor::showSettings()
{
    const auto& global = qeltProcessor.getGlobalParams();
    const auto frameRate = getSetting ("refreshRate", "fps");

    const SettingsOverlay::Values values {
        .linearDrag = global.getParameter (GlobalParamList::sliderMode).getBoolValue(),
        .mouseSensitivity = global.getParameter (GlobalParamList::mouseSensitivity).getIntValue(),
        .buttonsInverted = getSetting ("sliderIncrement", "mode").getIntValue() == 1,
        .uiScale = uiScale,
        .frameRate = getProduct().editor.fixedFrameRate > 0 || frameRate.isEmpty()
                         ? getFrameRate() : juce::jlimit (1, 100, frameRate.getIntValue()),
        .highestQuality = qeltProcessor.isAlwaysHighestQuality(),
        .checkForUpdate = global.getParameter (GlobalParamList::checkForUpdate).getBoolValue()
    };

    showDialog (std::make_unique<SettingsOverlay> (qeltProcessor, versionCheck, values));

    if (const LocalData data (getUserDataFile()); ! data.isWritable())
    {
        alertBox.show (getProduct().name, "Can't get write access to config directory: "
                                              + data.getFolder().getFullPathName() + "\n"
                                              + "Please verify the access rights for your computer user.", "OK");
        data.getFolder().revealToUser();
    }
}

void VeldenhausEditor::versionCheckFinished (const juce::String& error)
{
    if (auto* page = getDialogContent<SettingsOverlay>())
        page->setUpdateStatus (error);
}

void VeldenhausEditor::changeListenerCallback (juce::ChangeBroadcaster* source)
{
    if (source == infoBanner.get())
    {
        infoBanner.reset();
    }
    else if (dialog != nullptr && dialog->getOverlay().isClosing())
    {
        dialog.reset();
        keyboardReturn.start();
    }
}

//==============================================================================
void VeldenhausEditor::actionListenerCallback (const juce::String& action)
{
    if (action == actions::downloadUpdate)
        openLink (juce::URL (getProduct().editor.productPage));
    else if (action == actions::checkForUpdate)
        versionCheck.start();
    else if (const auto* page = getDialogContent<SettingsOverlay>())
        applySettingsAction (action, *page);
    else
        applyPresetAction (action);
}

void VeldenhausEditor::applySettingsAction (const juce::String& action, const SettingsOverlay& page)
{
    const auto values = page.getValues();

    const auto storeGlobal = [this] (std::initializer_list<int> indices, int value)
    {
        auto& global = qeltProcessor.getGlobalParams();

        for (const int index : indices)
            global.getParameter (index).setValue (value, false);

        reportFailure (global.saveAndStamp());
    };

    if (action == actions::changeScale)
    {
        setUiScale (values.uiScale);
    }
    else if (action == actions::changeFrameRate)
    {
        setFrameRate (values.frameRate);
        storeSetting ("refreshRate", "fps", juce::String (values.frameRate));
    }
    else if (action == actions::changeSliderMode)
    {
        storeGlobal ({ GlobalParamList::sliderMode }, values.linearDrag ? 1 : 0);
    }
    else if (action == actions::changeMouseSensitivity)
    {
        storeGlobal ({ GlobalParamList::mouseSensitivity }, values.mouseSensitivity);
    }
    else if (action == actions::changeIncrementMode)
    {
        storeSetting ("sliderIncrement", "mode", values.buttonsInverted ? "1" : "0");
    }
    else if (action == actions::changeCheckForUpdate)
    {
        storeGlobal ({ GlobalParamList::checkForUpdate, GlobalParamList::showUpdateNotifications },
                     values.checkForUpdate ? 1 : 0);
    }
    else if (action == actions::changeRenderingQuality)
    {
        reportFailure (qeltProcessor.setAlwaysHighestQuality (values.highestQuality));
    }
}

void VeldenhausEditor::applyPresetAction (const juce::String& action)
{
    const auto* adding = getDialogContent<AddUserPresetOverlay>();
    const auto* overwriting = getDialogContent<OverwriteUserPresetOverlay>();
    const auto* deleting = getDialogContent<DeleteUserPresetOverlay>();
    std::optional<juce::Result> result;

    if (action == actions::addUserPreset && adding != nullptr)
        result = presetState.saveAsUserPreset (adding->getEnteredName());
    else if (action == actions::overwriteUserPreset && overwriting != nullptr)
        result = presetState.overwriteUserPreset (overwriting->preset.slot, overwriting->preset.name,
                                                  overwriting->getEnteredName());
    else if (action == actions::deleteUserPreset && deleting != nullptr)
        result = presetState.deleteUserPreset (deleting->preset.slot, deleting->preset.name);
    else if (action == actions::overwriteDefaultPreset)
        result = presetState.saveAsDefaultPreset();
    else if (action == actions::revertDefaultPreset)
        result = presetState.revertDefaultPreset();

    if (! result)
        return;

    if (reportFailure (*result))
        tellHostOfProgram();
    else if (auto* named = getDialogContent<NameOverlay>())
        named->stayOpen();
}

} // namespace qelt
