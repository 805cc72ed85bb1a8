// The editor's menus, and what they do.
#include "lumen/editor/LumenEditor.h"
#include "lumen/editor/SlopeEditor.h"
#include "qelt/core/Instances.h"
#include "qelt/core/NumberText.h"

namespace qelt::lumen
{

juce::PopupMenu LumenEditor::createChoiceMenu (int parameterIndex)
{
    const auto& parameter = lumenProcessor.getParams().getParameter (parameterIndex);
    juce::PopupMenu menu;

    for (int value = 0; value <= parameter.getMaximumAsInt(); ++value)
        menu.addItem (parameter.getTextForValue (value), true, value == parameter.getIntValue(),
                      whileOpen ([=, this] { setChoice (lumenProcessor, parameterIndex, value); }));

    return menu;
}

void LumenEditor::addSwitchItem (juce::PopupMenu& menu, const char* text, LumenSettings::Switch setting,
                                 bool isInverted)
{
    const bool isSet = setting.isSet (presetState.getSettings());
    menu.addItem (text, true, isSet != isInverted,
                  whileOpen ([=, this] { storeSetting (setting.section, setting.key, isSet ? "0" : "1"); }));
}

juce::PopupMenu LumenEditor::createSettingsMenu (juce::ModifierKeys keys)
{
    using Keys = LumenSettings;
    const auto now = LumenSettings::read (presetState.getSettings());
    juce::PopupMenu menu, inspection, tooltip, tunings, graphics;

    const auto storing = [this] (const char* section, const char* key, int value)
    {
        return whileOpen ([=, this] { storeSetting (section, key, juce::String (value)); });
    };

    addSwitchItem (inspection, "Hide Legend", Keys::hideLegendKey);
    addSwitchItem (inspection, "Freeze Plots", Keys::noFreezeKey, true);
    addSwitchItem (inspection, "Show Harmonic Multiples", Keys::harmonicsKey);
    addSwitchItem (inspection, "Play Tone with CTRL Key", Keys::noToneKey, true);
    inspection.addSubMenu ("Tone Generator Mode", createChoiceMenu (toneGeneratorMode));

    for (int hz = 415; hz <= 466; ++hz)
        if (hz == 415 || hz == 466 || (hz >= 427 && hz <= 445))
            tunings.addItem (juce::String (hz) + " Hz", true, now.a4Frequency == hz,
                             storing ("tooltip", "a4_freq", hz));

    addSwitchItem (tooltip, "Show Note", Keys::showNoteKey);
    tooltip.addSubMenu ("A4 Tuning", tunings, now.showNote);

    const auto quality = Keys::highQualityKey;
    graphics.addItem ("Efficient", true, ! now.highQuality, storing (quality.section, quality.key, 0));
    graphics.addItem ("High Quality", true, now.highQuality, storing (quality.section, quality.key, 1));

    menu.addSectionHeader ("Analyser");
    menu.addItem ("Reset Hold", whileOpen ([this] { curves.reset(); }));
    addSwitchItem (menu, "Reset Hold On Playback Start", Keys::resetOnPlaybackKey);

    if (keys.isAltDown())
        menu.addItem ("Copy Data",
                      whileOpen ([this] { juce::SystemClipboard::copyTextToClipboard (curves.getTableText()); }));

    menu.addSubMenu ("Inspection (Mouse Down)", inspection);
    menu.addSubMenu ("Tooltip", tooltip);
    menu.addSeparator();
    menu.addSubMenu ("Graphics", graphics);
    addSwitchItem (menu, "Fast Animations", Keys::fastAnimationsKey);
    addSwitchItem (menu, "High Contrast", Keys::highContrastKey);
    menu.addSeparator();
    addSizeItems (menu);
    menu.addSeparator();
    return menu;
}

void LumenEditor::addSizeItems (juce::PopupMenu& menu)
{
    const bool isWindow = ! isFullScreen();
    const auto size = juce::Point (getWidth(), display.getHeight()).toFloat() / uiScale;

    juce::PopupMenu defaults;
    defaults.addItem ("Use This Plugin's Size As New Default",
                      whileOpen ([=, this] { storeCustomDefaults (size.roundToInt()); }));
    defaults.addItem ("Revert To Factory Settings", hasCustomDefaults(), false,
                      whileOpen ([this] { storeCustomDefaults ({}); }));

    menu.addSectionHeader ("Plugin Size");
    menu.addItem (isWindow ? "Fullscreen" : "Exit Fullscreen", whileOpen ([=, this] { setFullScreen (isWindow); }));
    menu.addItem ("Reset Plugin Size To Default", isWindow, false, whileOpen ([this] { resetSizeToDefault(); }));
    menu.addSubMenu ("Defaults", defaults, isWindow);
}

void LumenEditor::storeCustomDefaults (juce::Point<int> size)
{
    storeSetting ("custom_default_editor_size", "w", juce::String (size.x));
    storeSetting ("custom_default_editor_size", "h", juce::String (size.y));
    storeSetting ("custom_default_legend_pos", "x", formatExactNumber (legendPanel.getX() / double (uiScale)));
    storeSetting ("custom_default_legend_pos", "y", formatExactNumber (legendPanel.getY() / double (uiScale)));
}

void LumenEditor::resetSizeToDefault()
{
    for (const auto* attribute : { "width", "height" })
        lumenProcessor.setProjectAttribute (attribute, {});

    setUiScale (1.0f);
    legendPanel.moveTo (getDefaultLegendPosition());
    storeLegendPosition();
}

//==============================================================================
void LumenEditor::showButtonMenu (juce::Button& button, juce::PopupMenu menu)
{
    menu.setLookAndFeel (&legendPanel.getMenuLookAndFeel());
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (button).withStandardItemHeight (scaled (26)));
}

void LumenEditor::showColourMenu (int plot)
{
    auto menu = createChoiceMenu (getPlotParameter (plot, plotColour));
    int index = 0;

    for (juce::PopupMenu::MenuItemIterator items (menu); items.next();)
        items.getItem().colour = getPlotColour (true, index++);

    showButtonMenu (legendPanel.rows[plot]->colourButton, menu);
}

void LumenEditor::showPrecisionMenu()
{
    auto menu = createChoiceMenu (fftPrecision);

    if (juce::ModifierKeys::currentModifiers.isAltDown())
    {
        menu.addSeparator();
        menu.addSubMenu (lumenProcessor.getParams().getParameter (fftWindowType).getHostName(),
                         createChoiceMenu (fftWindowType));
    }

    showButtonMenu (legendPanel.precisionButton, menu);
}

void LumenEditor::showWeightingMenu()
{
    auto menu = createWeightingMenu (lumenProcessor, whileOpen ([this] (int weighting)
    {
        setChoice (lumenProcessor, fftWeighting, weighting);
    }));

    menu.addSeparator();

    menu.addItem ("Slope Editor", whileOpen ([this]
    {
        showDialog (std::make_unique<EditSlopeWindow> (lumenProcessor), true,
                    lumenProcessor.getProjectAttribute (EditSlopeWindow::windowStateAttribute));
    }));

    showButtonMenu (legendPanel.weightingButton, menu);
}

void LumenEditor::comboButtonStepped (SubMenuComboButton& button, int step)
{
    int index = &button == &legendPanel.weightingButton ? fftWeighting : fftPrecision;

    for (int plot = 0; plot < numPlots; ++plot)
        if (&button == &legendPanel.rows[plot]->colourButton)
            index = getPlotParameter (plot, plotColour);

    setChoice (lumenProcessor, index, lumenProcessor.getParams().getParameter (index).getIntValue() + step);
}

void LumenEditor::swapPlots (int a, int b)
{
    {
        const juce::ScopedLock lock (presetState.getLock());
        const auto& params = lumenProcessor.getParams();
        std::vector<std::pair<int, float>> values;
        StringMap texts;

        for (const auto& [to, from] : { std::pair (a, b), std::pair (b, a) })
        {
            for (const auto getKey : { getInstanceKey, getFileKey, getPathKey })
                texts[getKey (to)] = params.getStringValue (getKey (from));

            for (auto own = plotVisible; own <= plotOffsetActive; own = PlotParameter (own + 1))
                values.emplace_back (getPlotParameter (to, own),
                                     params.getParameter (getPlotParameter (from, own)).getNormalisedValue());
        }

        presetState.setStringParameters (texts);
        presetState.setParameterValues (values);
    }

    lumenProcessor.flushParameterChangesToHost();
}

//==============================================================================
juce::PopupMenu LumenEditor::createSourceMenu (int plot)
{
    const auto& shown = state.plots[size_t (plot)];
    const auto& sourceParameter = lumenProcessor.getParams().getParameter (getPlotParameter (plot, plotSource));
    juce::PopupMenu menu, instances, files;

    const auto addSource = [&] (juce::PopupMenu& list, PlotSource source, const juce::String& name = {},
                                const juce::String& path = {}, bool isEnabled = true)
    {
        list.addItem (name.isEmpty() ? sourceParameter.getTextForValue (source) : name, isEnabled,
                      shown.shows (source, name) && shown.filePath == path,
                      whileOpen ([=, this] { setSource (plot, source, name, path); }));
    };

    for (const auto& name : Instances::get().getInstanceNames())
        if (name != lumenProcessor.getInstanceName())
            addSource (instances, sourceIsPlugin, name);

    const bool isLoading = curves.isLoading (plot), hasOffset = shown.offsetActive;

    files.addItem (isLoading ? "Loading..." : "Load...", ! isLoading, false, whileOpen ([=, this]
    {
        chooseFile ("Load Reference from File", getSoundFileWildcard() + ";*" + plotFileExtension,
                    juce::FileBrowserComponent::openMode, [=, this] (juce::File file) { loadPlotFile (plot, file); });
    }));

    for (const auto& [name, path] : fileStore.getPlaces())
        if (name.isNotEmpty())
            addSource (files, sourceIsFile, name, path);

    files.addSeparator();

    files.addItem ("Save Plot...", whileOpen ([=, this]
    {
        chooseFile ("Save Plot Data as File", juce::String ("*") + plotFileExtension,
                    juce::FileBrowserComponent::saveMode | juce::FileBrowserComponent::warnAboutOverwriting,
                    [=, this] (juce::File file) { savePlotFile (plot, file); });
    }));

    addSource (menu, sourceIsInput);
    addSource (menu, sourceIsSidechain, {}, {}, state.hasSidechain);
    menu.addSubMenu ("Plugin Instances", instances, instances.getNumItems() > 0);
    menu.addSubMenu ("File", files);
    menu.addSeparator();

    menu.addItem ("Show Calibration Slider", true, hasOffset, whileOpen ([=, this]
    {
        setChoice (lumenProcessor, getPlotParameter (plot, plotOffsetActive), ! hasOffset);
    }));

    return menu;
}

void LumenEditor::setSource (int plot, PlotSource source, const juce::String& name, const juce::String& path)
{
    presetState.setStringParameters ({ { getInstanceKey (plot), source == sourceIsPlugin ? name : "" },
                                       { getFileKey (plot), source == sourceIsFile ? name : "" },
                                       { getPathKey (plot), path } });
    setChoice (lumenProcessor, getPlotParameter (plot, plotSource), source);
}

void LumenEditor::chooseFile (const juce::String& title, const juce::String& wildcard, int flags,
                              std::function<void (juce::File)> onChosen)
{
    auto& file = lumenProcessor.getGlobalParams().getFile();
    const auto last = file.getSetting ("file_selection", "lastDirectory").value_or ("");

    fileWindow.show (title, juce::File::isAbsolutePath (last) ? juce::File (last) : juce::File(), wildcard, flags,
                     [&file, onChosen] (const juce::File& chosen)
    {
        // A folder that can't be remembered is no reason to trouble the user.
        std::ignore = file.setSetting ("file_selection", "lastDirectory",
                                       chosen.getParentDirectory().getFullPathName());
        onChosen (chosen);
    });
}

void LumenEditor::loadPlotFile (int plot, const juce::File& file)
{
    auto& owner = lumenProcessor;

    const auto name = fileStore.load (file, plot, state);

    if (name.isEmpty())
        return;

    setSource (plot, sourceIsFile, name, file.getFullPathName());
    owner.refreshHostDisplay();
}

void LumenEditor::savePlotFile (int plot, const juce::File& file)
{
    reportFailure (savePlotData (withRequiredExtension (file, plotFileExtension),
                                 curves.copyToPlotData (size_t (plot))));
}

} // namespace qelt::lumen
