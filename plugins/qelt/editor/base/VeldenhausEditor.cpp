// The editor's life, its toolbar, its scale and its tick. What menus and dialogs do stands in EditorCommands.cpp.
#include "qelt/editor/base/VeldenhausEditor.h"
#include "common/HostWindow.h"
#include "qelt/core/NumberText.h"
#include "qelt/editor/lookandfeel/Drawing.h"
#include "qelt/editor/overlays/Actions.h"

namespace qelt
{

/** The look-and-feels of all open editors. The newest one is JUCE's default. */
static juce::Array<juce::LookAndFeel*, juce::CriticalSection> defaultLookAndFeels;

static float snapScale (float scale)        { return scale == 1.25f || scale == 1.5f ? scale : 1.0f; }

void PresetComboBox::mouseDown (const juce::MouseEvent& e)
{
    ComboBox::mouseDown (e);

    if (isEnabled() && e.mods.isPopupMenu() && onRightClick != nullptr)
        onRightClick();
}

//==============================================================================
VeldenhausEditor::VeldenhausEditor (QeltProcessor& owner, int width, int height)
    : AudioProcessorEditor (owner), qeltProcessor (owner), presetState (owner.getPresetState()),
      baseWidth (width), baseHeight (height), versionCheck (owner.getProduct(), presetState.getSettings())
{
    setOpaque (true);
    setWantsKeyboardFocus (true);
    uiScale = snapScale (readStoredScale (1.5f));

    defaultLookAndFeels.add (&overlayLookAndFeel);
    juce::LookAndFeel::setDefaultLookAndFeel (&overlayLookAndFeel);
    tooltipWindow.setLookAndFeel (&toolbarLookAndFeel);
    versionCheck.onFinished = [this] (const juce::String& error) { versionCheckFinished (error); };

    setUpToolbar();
    curtain.setAlwaysOnTop (true);
    addAndMakeVisible (curtain);

    // So that the first tick refreshes every control.
    presetState.markAllChanged (changedForEditor);

    const auto frameRate = getSetting ("refreshRate", "fps");

    if (frameRate.isEmpty())
        storeSetting ("refreshRate", "fps", "25");

    setFrameRate (frameRate.isEmpty() ? 25 : frameRate.getIntValue());
}

VeldenhausEditor::~VeldenhausEditor()
{
    close();
}

void VeldenhausEditor::close()
{
    refreshThread.stop();

    while (! openGestures.empty())
        endGesture (*openGestures.begin());

    for (int i = 0; i < qeltProcessor.getParams().getNumParameters(); ++i)
        qeltProcessor.getHostAdapter (i)->gesture.endNow();

    juce::PopupMenu::dismissAllActiveMenus();
    versionCheck.cancel();
    alertBox.dismiss();
    dialog.reset();
    helpOverlay.reset();
    infoBanner.reset();

    if (defaultLookAndFeels.removeAllInstancesOf (&overlayLookAndFeel) > 0
        && &juce::LookAndFeel::getDefaultLookAndFeel() == &overlayLookAndFeel)
        juce::LookAndFeel::setDefaultLookAndFeel (defaultLookAndFeels.getLast());
}

void VeldenhausEditor::setFrameRate (int framesPerSecond)
{
    const int fixedRate = getProduct().editor.fixedFrameRate;
    refreshThread.setRate (fixedRate > 0 ? fixedRate : framesPerSecond);
}

juce::String VeldenhausEditor::getSetting (const juce::String& section, const juce::String& key) const
{
    return presetState.getSettings().getSetting (section, key).value_or ("");
}

void VeldenhausEditor::storeSetting (const juce::String& section, const juce::String& key, const juce::String& value)
{
    const auto result = presetState.getSettings().setSetting (section, key, value);

    // Before the first tick these are defaults, not the user's changes, and there is no window to show a message over.
    if (tickCount > 0)
        reportFailure (result);
}

bool VeldenhausEditor::reportFailure (const juce::Result& result)
{
    if (result.failed())
        showMessage (getProduct().name, result.getErrorMessage());

    return result.wasOk();
}

void VeldenhausEditor::tellHostOfValues()
{
    qeltProcessor.flushParameterChangesToHost();
}

void VeldenhausEditor::tellHostOfProgram()
{
    auto& owner = qeltProcessor;
    owner.flushParameterChangesToHost();
    owner.refreshHostDisplay();
}

//==============================================================================
void VeldenhausEditor::setUpToolbar()
{
    const auto add = [this] (juce::Button& button, const char* name, juce::LookAndFeel& lookAndFeel,
                             const juce::String& text, std::function<void()> onClick)
    {
        button.setName (name);
        button.setButtonText (text);
        button.setLookAndFeel (&lookAndFeel);
        button.setClickingTogglesState (&button == &helpButton);
        button.onClick = std::move (onClick);
        addAndMakeVisible (button);
    };

    const auto addStep = [&] (juce::Button& button, const char* name, Symbol symbol, bool (PresetStateManager::*step)())
    {
        add (button, name, symbolLookAndFeel, toText (symbol), [this, step]
        {
            if (std::invoke (step, presetState))
                tellHostOfProgram();
        });
    };

    const auto addStateButton = [&] (juce::Button& button, const char* tooltip, juce::LookAndFeel& lookAndFeel,
                                     const char* text, void (PresetStateManager::*change)())
    {
        button.setTooltip (tooltip);

        add (button, tooltip, lookAndFeel, text, [this, change]
        {
            std::invoke (change, presetState);
            tellHostOfProgram();
        });
    };

    addStep (undoButton, "Undo", Symbol::arrowLeft, &PresetStateManager::undo);
    addStep (redoButton, "Redo", Symbol::arrowRight, &PresetStateManager::redo);
    addStep (previousPresetButton, "Previous preset", Symbol::caretUp, &PresetStateManager::selectPreviousProgram);
    addStep (nextPresetButton, "Next preset", Symbol::caretDown, &PresetStateManager::selectNextProgram);

    // The button of the active state is shown, and a click on it selects the other state.
    addStateButton (stateAButton, "State A", stateALookAndFeel, "", &PresetStateManager::selectB);
    addStateButton (stateBButton, "State B", stateBLookAndFeel, "", &PresetStateManager::selectA);
    addStateButton (copyAToBButton, "Copy A to B", toolbarLookAndFeel, "A > B", &PresetStateManager::copyAToB);
    addStateButton (copyBToAButton, "Copy B to A", toolbarLookAndFeel, "A < B", &PresetStateManager::copyBToA);

    add (helpButton, "Help", symbolLookAndFeel, toText (Symbol::question),
         [this] { showHelp (helpButton.getToggleState()); });
    helpButton.setColour (juce::TextButton::textColourOnId, juce::Colours::orange);
    add (settingsButton, "Settings", symbolLookAndFeel, toText (Symbol::gear), [this] { showSettings(); });

    if (const auto* page = getProduct().editor.editionPage)
        add (editionButton, "Edition", symbolLookAndFeel, toText (Symbol::heart),
             [page] { openLink (juce::URL (page)); });

    presetBox.setLookAndFeel (&toolbarLookAndFeel);
    presetBox.setRepaintsOnMouseActivity (false);
    presetBox.onRightClick = [this] { showPresetMenu(); };

    presetBox.onChange = [this]
    {
        presetState.setCurrentProgram (presetBox.getSelectedId() - 1);
        tellHostOfProgram();
    };

    addAndMakeVisible (presetBox);
    fillPresetBox();
    updateToolbar();
}

void VeldenhausEditor::fillPresetBox()
{
    const juce::ScopedLock lock (presetState.getLock());
    const auto& params = qeltProcessor.getParams();
    presetBox.clear (juce::dontSendNotification);

    for (int slot = 0; slot < params.getNumSlots(); ++slot)
    {
        if (slot == params.getFirstUserSlot())
            presetBox.addSeparator();

        presetBox.addItem (presetState.getProgramName (slot), slot + 1);
        presetBox.setItemEnabled (slot + 1, params.isSelectable (slot));
    }

    presetBox.setSelectedId (params.getCurrentProgram() + 1, juce::dontSendNotification);
}

void VeldenhausEditor::updateToolbar()
{
    const juce::ScopedLock lock (presetState.getLock());
    const auto& params = qeltProcessor.getParams();

    undoButton.setEnabled (presetState.canUndo());
    redoButton.setEnabled (presetState.canRedo());
    previousPresetButton.setEnabled (params.previousSelectableSlot() >= 0);
    nextPresetButton.setEnabled (params.nextSelectableSlot() >= 0);

    for (const bool isB : { false, true })
    {
        auto& stateButton = isB ? stateBButton : stateAButton;
        auto& copyButton = isB ? copyBToAButton : copyAToBButton;
        stateButton.setEnabled (! params.areStatesLinked());
        copyButton.setEnabled (params.areStatesLinked() || ! presetState.areStatesEqual());
        stateButton.setVisible (params.isBActive() == isB);
        copyButton.setVisible (params.isBActive() == isB);
    }

    if (presetState.takeHistoryChanged() || tickCount == 0)
    {
        undoButton.setTooltip (presetState.getUndoDescription());
        redoButton.setTooltip (presetState.getRedoDescription());
    }

    const bool otherProgram = presetState.takeCurrentProgramChanged();

    if (presetState.takeProgramsChanged() || otherProgram)
        fillPresetBox();
}

/** After a click, Return would press a button again, and the arrow keys would go on choosing from a list, though the
    user means the host. */
static void leaveKeysToHost (juce::Component& parent)
{
    for (auto* child : parent.getChildren())
    {
        if (dynamic_cast<juce::Button*> (child) != nullptr || dynamic_cast<juce::ComboBox*> (child) != nullptr)
            child->setWantsKeyboardFocus (false);

        leaveKeysToHost (*child);
    }
}

void VeldenhausEditor::childrenChanged()
{
    leaveKeysToHost (*this);
}

void VeldenhausEditor::resized()
{
    const int margin = scaled (3), height = scaled (22), gap = scaled (1), spacing = scaled (14);
    const int symbolWidth = scaled (24), stateWidth = scaled (36);
    int right = getWidth() - margin;

    for (auto* button : { &editionButton, &settingsButton, &helpButton })
        if (button->isVisible())
            button->setBounds (right -= gap + symbolWidth, margin, symbolWidth, height);

    undoButton.setBounds (margin, margin, symbolWidth, height);
    redoButton.setBounds (undoButton.getRight() + gap, margin, symbolWidth, height);

    const int room = helpButton.getX() - redoButton.getRight() + gap - 5 * spacing - 2 * stateWidth;
    presetBox.setBounds (redoButton.getRight() + spacing, margin,
                         juce::jlimit (0, scaled (float (getProduct().editor.presetBoxWidth)), room), height);
    previousPresetButton.setBounds (presetBox.getRight() + gap, margin, symbolWidth, scaled (11));
    nextPresetButton.setBounds (previousPresetButton.getBounds().translated (0, scaled (11)));

    stateAButton.setBounds (previousPresetButton.getRight() + spacing, margin, stateWidth, height);
    stateBButton.setBounds (stateAButton.getBounds());
    copyAToBButton.setBounds (stateAButton.getRight() + gap, margin, stateWidth, height);
    copyBToAButton.setBounds (copyAToBButton.getBounds());

    curtain.setBounds (getLocalBounds());

    if (helpOverlay != nullptr)
        helpOverlay->setBounds (getLocalBounds());

    if (infoBanner != nullptr)
        infoBanner->setSize (getWidth(), getToolbarHeight());
}

void VeldenhausEditor::registerHelpAreas (DynamicHelpOverlay& overlay)
{
    const auto add = [&] (const char* id, const juce::Component& first, const juce::Component& last)
    {
        overlay.addHelpArea (first.getBounds().getUnion (last.getBounds()), id, HelpSide::below);
    };

    overlay.clearHelpAreas();
    add ("undoRedo", undoButton, redoButton);
    add ("presetManagement", presetBox, nextPresetButton);
    add ("abStates", stateAButton, copyAToBButton);
    add ("settings", settingsButton, settingsButton);

    if (editionButton.isVisible())
        add ("ceEdition", editionButton, editionButton);

    add ("help", helpButton, helpButton);
}

//==============================================================================
float VeldenhausEditor::readStoredScale (float highest) const
{
    const auto text = getSetting ("ui_scale", "scale").replaceCharacter (',', '.');
    return float (juce::jlimit (1.0, double (highest), readNumber (text).value_or (1.0)));
}

int VeldenhausEditor::getToolbarHeight() const
{
    return getProduct().editor.toolbarHeights[uiScale == 1.5f ? 2 : uiScale == 1.25f ? 1 : 0];
}

void VeldenhausEditor::setUiScale (float newScale)
{
    uiScale = snapScale (newScale);
    applyScaleToComponents();
    resizeForScale();

    // An editor that the user can resize may have kept its size.
    resized();
    storeSetting ("ui_scale", "scale", formatNumber (uiScale, 2));

    if (helpOverlay != nullptr)
        helpOverlay->setScale (uiScale);

    if (infoBanner != nullptr)
        infoBanner->setScale (uiScale);

    if (dialog != nullptr)
        dialog->setScale (uiScale);

    repaint();
}

void VeldenhausEditor::resizeForScale()
{
    setSize (scaled (float (baseWidth)), scaled (float (baseHeight)) + getToolbarHeight());
}

void VeldenhausEditor::applyScaleToComponents()
{
    toolbarLookAndFeel.scale = stateALookAndFeel.scale = stateBLookAndFeel.scale = symbolLookAndFeel.scale
        = overlayLookAndFeel.scale = contextMenuLookAndFeel.scale = uiScale;

    for (auto* slider : sliders)
        slider->setUiScale (uiScale);
}

//==============================================================================
void VeldenhausEditor::registerSlider (BetterSlider& slider, int parameterIndex)
{
    slider.attachParameter (qeltProcessor.getParams().getParameter (parameterIndex), parameterIndex);
    slider.addListener (this);
    sliders.push_back (&slider);
    sliderSettingsDirty = true;
}

static int getParameterId (juce::Component* component)
{
    const auto* control = dynamic_cast<ParamManagerComponent*> (component);
    return control != nullptr ? control->getParameterId() : -1;
}

int VeldenhausEditor::getControlParameterIndex (juce::Component& component)
{
    return getParameterId (&component);
}

void VeldenhausEditor::sliderValueChanged (juce::Slider* slider)
{
    if (const int id = getParameterId (slider); id >= 0)
        qeltProcessor.setParameterValue (id, float (slider->getValue()));
}

void VeldenhausEditor::sliderDragStarted (juce::Slider* slider)
{
    const int id = getParameterId (slider);

    if (id < 0 || ! openGestures.insert (id).second)
        return;

    presetState.beginParameterGesture (id);

    if (auto* adapter = qeltProcessor.getHostAdapter (id))
        adapter->gesture.begin();
}

void VeldenhausEditor::sliderDragEnded (juce::Slider* slider)
{
    endGesture (getParameterId (slider));
}

void VeldenhausEditor::endGesture (int id)
{
    if (openGestures.erase (id) == 0)
        return;

    presetState.endParameterGesture (id);

    if (auto* adapter = qeltProcessor.getHostAdapter (id))
        adapter->gesture.end();
}

juce::String VeldenhausEditor::Tooltips::getTipFor (Component& c)
{
    const auto* editor = c.findParentComponentOfClass<VeldenhausEditor>();
    return isEnabled() && (editor == nullptr || &editor->tooltipWindow == this) ? TooltipWindow::getTipFor (c) : "";
}

void VeldenhausEditor::lockSliderValueBoxes()
{
    for (auto* slider : sliders)
        slider->setTextBoxIsEditable (false);
}

void VeldenhausEditor::applySliderMouseSettings()
{
    const auto& global = qeltProcessor.getGlobalParams();
    const bool isLinear = global.getParameter (GlobalParamList::sliderMode).getIntValue() != 0;
    const bool stepMode = getSetting ("sliderIncrement", "mode").getIntValue() == 1;
    const float slowness = 1.0f - float (global.getParameter (GlobalParamList::mouseSensitivity).getIntValue()) / 200;

    for (auto* slider : sliders)
    {
        slider->setVelocityBasedMode (! isLinear && ! stepMode);
        slider->setMouseDragSensitivity (150 + int (slowness * 800));
        slider->setVelocityModeParameters ((1.0f - slowness) * 1.5 + 0.6, 1, 0.02, false);
        slider->setStepMode (stepMode);
    }
}

void VeldenhausEditor::updateSliders()
{
    for (const int index : { GlobalParamList::sliderMode, GlobalParamList::mouseSensitivity })
        if (qeltProcessor.getGlobalParams().getParameter (index).testAndClearChangeBits (changedForEditor))
            sliderSettingsDirty = true;

    if (std::exchange (sliderSettingsDirty, false))
        applySliderMouseSettings();

    for (auto* slider : sliders)
    {
        if (auto& parameter = *slider->getParameter(); parameter.testAndClearChangeBits (defaultChanged))
        {
            slider->attachParameter (parameter, slider->getParameterId());
            slider->repaint();
        }
    }
}

//==============================================================================
void VeldenhausEditor::timerThreadCallback()
{
    auto& global = qeltProcessor.getGlobalParams();
    tickCount = juce::jmin (tickCount + 1, 50);

    if (tickCount == 3)
        curtain.setAlpha (0.5f);
    else if (tickCount == 4)
        removeChildComponent (&curtain);
    else if (tickCount == 30 && global.getParameter (GlobalParamList::checkForUpdate).getBoolValue())
        versionCheck.startOnceADay();

    if (presetState.settingsChanged())
    {
        sliderSettingsDirty = true;

        if (const float stored = snapScale (readStoredScale (2.0f)); stored != uiScale)
            setUiScale (stored);
    }

    if (qeltProcessor.getParams().anyChangeBits (changedForProcessing))
        qeltProcessor.dispatchIfFree();

    global.reloadIfChanged();
    updateToolbar();
    updateControlStates();
    showNotices();

    if (helpOverlay != nullptr)
        registerHelpAreas (*helpOverlay);

    if (const auto now = juce::Time::getMillisecondCounter(); now - lastWindowCheckMs >= 200)
    {
        lastWindowCheckMs = now;
        followHostWindow();
    }

    updateSliders();
    common::deliverWaitingEvents (*this);
    qeltProcessor.invalidateAll();
}

/** The dialog is hidden and shown with the editor. Questions and messages count as cancelled. */
void VeldenhausEditor::followHostWindow()
{
    const auto* peer = getPeer();
    const bool isHidden = peer != nullptr && common::isWindowHidden (*peer);

    if (std::exchange (hiddenByHost, isHidden) == isHidden)
        return;

    if (isHidden)
    {
        // JUCE ends the modal state of what is hidden.
        while (auto* window = OwnedWindow::findNewest (*this))
            window->setVisible (false);
    }
    else if (dialog != nullptr)
        dialog->showAbove (*this);
}

void VeldenhausEditor::showNotices()
{
    if (qeltProcessor.takeLatencyChanged())
        showInfoBanner (juce::Colour (0xffcdff80),
                        juce::String::formatted ("Plugin latency changed to %d samples.",
                                                 qeltProcessor.getReportedLatency()), {}, 1000);

    bannerCycle = (bannerCycle + 1) % 200;

    if (bannerCycle == 100 && infoBanner == nullptr && helpOverlay == nullptr
        && qeltProcessor.getGlobalParams().getParameter (GlobalParamList::showUpdateNotifications).getBoolValue()
        && versionCheck.takeNotice())
        showInfoBanner (juce::Colour (0xff9acd32),
                        "Version " + versionCheck.getLatestVersion()
                            + " now available! Click here to open the product page.", actions::downloadUpdate, 0);
}

} // namespace qelt
