// The editor's life, its layout and its tick.
#include "lumen/editor/LumenEditor.h"
#include "qelt/core/NumberText.h"
#include "qelt/editor/lookandfeel/Drawing.h"

namespace qelt::lumen
{

LumenEditor::LumenEditor (LumenProcessor& owner, bool useOpenGl)
    : VeldenhausEditor (owner), lumenProcessor (owner), display (useOpenGl)
{
    // These lie inside the plot, so their bounds count from its top left corner and not from the
    // editor's, which has the toolbar above.
    for (auto* part : std::initializer_list<Component*> { &logo, &resizeHandle, &legendPanel })
        display.plot.addAndMakeVisible (part);

    addAndMakeVisible (display);
    // Before setUpLegend(), which copies the legend button's handler.
    setUpToolbarButtons();
    setUpLegend();
    loadReferenceLine();

    // Zero or less is no pitch for A4, so the settings get a usable value before the first tick
    // reads them.
    if (LumenSettings::readNumber (presetState.getSettings(), "tooltip", "a4_freq") <= 0.0)
        storeSetting ("tooltip", "a4_freq", "440");

    // The legend is placed by its centre, so it needs its rows first.
    legendPanel.show (LumenState::read (lumenProcessor));
    reapplyUiScale();
    updateLegendVisibility();
}

LumenEditor::~LumenEditor()
{
    close();
    // While the editor is still whole, because leaving the screen hides it and takes it out of the
    // window. It doesn't go back to the host's window, as it is about to be deleted.
    fullScreen.reset();
    // Sent whether or not a tone is playing: after this nobody would notice that the key has been
    // released.
    lumenProcessor.sendValue (LumenProcessor::stopTone, {});
}

void LumenEditor::setUpToolbarButtons()
{
    for (auto* button : { &pauseButton, &legendButton })
    {
        button->setColour (juce::TextButton::buttonColourId, juce::Colour (0xff505050));
        button->setColour (juce::TextButton::buttonOnColourId, juce::Colour (0xff707070));
        button->setColour (juce::TextButton::textColourOffId, juce::Colour (0xffa0a0a0));
        button->setColour (juce::TextButton::textColourOnId, juce::Colour (0xfff0f0f0));
    }

    pauseButton.setButtonText (toText (Symbol::pause));
    pauseButton.setLookAndFeel (&symbolLookAndFeel);
    // Just turns the flag over. The next tick pauses the curves and lights the button.
    pauseButton.onClick = [this] { frozen = ! frozen; };

    legendButton.setLookAndFeel (&toolbarLookAndFeel);
    // The project holds the truth, and updateLegendVisibility() follows it. A visible legend
    // stores 1, which hides it; a hidden one stores 0.
    legendButton.onClick = [this] { setProjectNumber ("hide_legend", legendPanel.isVisible()); };

    fullscreenButton.setButtonText (toText (Symbol::screen));
    fullscreenButton.setLookAndFeel (&symbolLookAndFeel);

    // Not from within the click: the window that it came through goes.
    fullscreenButton.onClick = [this]
    {
        juce::MessageManager::callAsync (whileOpen ([this] { setFullScreen (! isFullScreen()); }));
    };

    for (auto* button : { &pauseButton, &legendButton, &fullscreenButton })
        addAndMakeVisible (button);
}

void LumenEditor::setUpLegend()
{
    for (int plot = 0; auto* row : legendPanel.rows)
    {
        registerSlider (row->offsetSlider, getPlotParameter (plot, plotOffset));
        // Captures row and plot by value, since both change with the next round of the loop and
        // are gone when the click comes.
        row->sourceButton.onClick = [=, this] { showButtonMenu (row->sourceButton, createSourceMenu (plot)); };
        row->colourButton.onClick = [=, this] { showColourMenu (plot); };
        row->colourButton.addStepListener (this);
        // Plot 0 would ask for plot -1 here, but its row keeps this arrow hidden, as the last row
        // does with the other one.
        row->moveUpButton.onClick = [=, this] { swapPlots (plot, plot - 1); };
        row->moveDownButton.onClick = [=, this] { swapPlots (plot, plot + 1); };
        ++plot;
    }

    legendPanel.precisionButton.onClick = [this] { showPrecisionMenu(); };
    legendPanel.precisionButton.addStepListener (this);
    legendPanel.weightingButton.onClick = [this] { showWeightingMenu(); };
    legendPanel.weightingButton.addStepListener (this);
    // A copy of the handler, so the cross and the toolbar button do the same. It would be empty if
    // the toolbar weren't set up yet.
    legendPanel.closeButton.onClick = legendButton.onClick;
    legendPanel.onDragged = [this] { storeLegendPosition(); };
}

//==============================================================================
std::optional<double> LumenEditor::getProjectNumber (const juce::String& attribute) const
{
    // No size or position is larger; beyond this the conversion to pixels would overflow.
    const auto number = readNumber (lumenProcessor.getProjectAttribute (attribute));
    // A missing or unreadable number stays empty, so that the caller can choose its own default.
    return number ? std::optional (std::clamp (*number, -1.0e6, 1.0e6)) : std::nullopt;
}

void LumenEditor::setProjectNumber (const juce::String& attribute, double number)
{
    lumenProcessor.setProjectAttribute (attribute, formatExactNumber (number));
}

void LumenEditor::loadReferenceLine()
{
    const auto read = [this] (const juce::String& name)
    {
        // Whatever the project holds, the frequency is at least 1 and the level within 300 dB of
        // zero. Without stored values both ends come to 50 Hz and 0 dB.
        return PlotPoint { float (std::max (getProjectNumber (name + "X").value_or (50.0), 1.0)),
                           float (std::clamp (getProjectNumber (name + "Y").value_or (0.0), -300.0, 300.0)) };
    };

    display.referenceLine.setPoints (read ("refLineStart"), read ("refLineEnd"));
}

void LumenEditor::storeReferenceLine()
{
    // The names must match those that loadReferenceLine() puts together from "refLineStart" or
    // "refLineEnd" and X or Y.
    setProjectNumber ("refLineStartX", display.referenceLine.getStart().frequency);
    setProjectNumber ("refLineStartY", display.referenceLine.getStart().level);
    setProjectNumber ("refLineEndX", display.referenceLine.getEnd().frequency);
    setProjectNumber ("refLineEndY", display.referenceLine.getEnd().level);
}

void LumenEditor::placeLegend()
{
    // The full screen has a position of its own. Until one is stored, it starts from the window's,
    // which fits because positions are shares of the size.
    const juce::String suffix = isFullScreen() && getProjectNumber ("legendXfs") ? "fs" : "";
    const auto x = getProjectNumber ("legendX" + suffix), y = getProjectNumber ("legendY" + suffix);

    const auto getStart = [] (std::optional<double> centre, int room, int size)
    {
        // The share tells where the panel's centre goes: 0.5 in a width of 800 is 400, so a panel
        // 220 wide starts at 290.
        return juce::roundToInt (std::clamp (centre.value_or (0.0), 0.0, 1.0) * room) - size / 2;
    };

    // One stored coordinate is enough; the other then counts as 0, and moveTo() pushes the panel
    // back inside.
    legendPanel.moveTo (x || y ? juce::Point (getStart (x, getWidth(), legendPanel.getWidth()),
                                              getStart (y, getHeight(), legendPanel.getHeight()))
                               : juce::Point (scaled (90), scaled (300)));
    // Keeps the place after moveTo()'s limits. This also gives the full screen its own entry the
    // first time.
    storeLegendPosition();
}

void LumenEditor::storeLegendPosition()
{
    const juce::String suffix = isFullScreen() ? "fs" : "";
    // Divides by the same width that placeLegend() multiplies by. Both take the editor's size,
    // though the panel lies in the plot, so the two have to change together.
    setProjectNumber ("legendX" + suffix, double (legendPanel.getBounds().getCentreX()) / getWidth());
    setProjectNumber ("legendY" + suffix, double (legendPanel.getBounds().getCentreY()) / getHeight());
}

//==============================================================================
/** A size of the user's choice, unscaled; or none. */
std::optional<double> LumenEditor::getCustomDefault (const char* dimension) const
{
    const double size = LumenSettings::readNumber (presetState.getSettings(), "custom_default_editor_size", dimension);
    // A size of 100 or less counts as no choice.
    return size > 100.0 ? std::optional (std::min (size, double (largestSize))) : std::nullopt;
}

juce::Point<int> LumenEditor::getDefaultSize() const
{
    // The chosen height is the plot's, so the toolbar comes on top of it.
    return { scaled (float (getCustomDefault ("w").value_or (688.0))),
             scaled (float (getCustomDefault ("h").value_or (516.0))) + getToolbarHeight() };
}

juce::Point<int> LumenEditor::getDefaultLegendPosition() const
{
    const auto read = [this] (const char* key)
    {
        const double position = LumenSettings::readNumber (presetState.getSettings(), "custom_default_legend_pos", key);
        return scaled (float (std::clamp (position, 0.0, double (largestSize))));
    };

    // The same place that placeLegend() uses for a project without a stored position.
    return hasCustomDefaults() ? juce::Point (read ("x"), read ("y")) : juce::Point (scaled (90), scaled (300));
}

void LumenEditor::setEditorSize (int width, int height)
{
    // In full screen the window sets the bounds. The least width of 590 leaves room for the
    // expanded legend, which takes 576.
    if (! isFullScreen())
        setSize (std::clamp (width, scaled (590), largestSize),
                 std::clamp (height, scaled (400) + getToolbarHeight(), largestSize));
}

void LumenEditor::resizeForScale()
{
    // The project's size is in pixels and isn't scaled again; the default has been scaled already.
    // getProjectNumber() has limited the numbers, so they fit an int.
    setEditorSize (int (getProjectNumber ("width").value_or (getDefaultSize().x)),
                   int (getProjectNumber ("height").value_or (getDefaultSize().y)));
}

void LumenEditor::applyScaleToComponents()
{
    VeldenhausEditor::applyScaleToComponents();
    display.setScale (uiScale);
    legendPanel.applyScale (uiScale);
    logo.applyScale (uiScale);
}

void LumenEditor::setFullScreen (bool shouldBeFullScreen)
{
    // An editor that isn't showing has no place on a screen from which FullScreen could tell which
    // one to fill.
    if (shouldBeFullScreen == isFullScreen() || ! isShowing())
        return;

    // On the way back the member is emptied first, so a resize within returnToHost() already finds
    // the editor out of full screen. The FullScreen object is deleted at the end of that
    // statement, after it has put the editor back.
    if (shouldBeFullScreen)
        fullScreen = std::make_unique<FullScreen> (*this);
    else
        std::exchange (fullScreen, nullptr)->returnToHost();

    showScaleMenu = ! shouldBeFullScreen;
    resizeHandle.setVisible (! shouldBeFullScreen);
    fullscreenButton.setToggleState (shouldBeFullScreen, juce::dontSendNotification);
    // Again, because the two modes keep separate positions and the bounds changed in the middle of
    // the switch.
    placeLegend();

    // Another editor may have changed the scale meanwhile.
    resizeForScale();
}

void LumenEditor::resized()
{
    VeldenhausEditor::resized();
    display.setBounds (getLocalBounds().withTrimmedTop (getToolbarHeight()));
    // The buttons are laid out from right to left, starting at the help button, so the base class
    // has to place that one first.
    fullscreenButton.setBounds (helpButton.getX() - scaled (25), scaled (3), scaled (24), scaled (22));
    legendButton.setBounds (fullscreenButton.getX() - scaled (68), scaled (3), scaled (60), scaled (22));
    pauseButton.setBounds (legendButton.getX() - scaled (25), scaled (3), scaled (24), scaled (22));
    logo.setBounds (scaled (64), getHeight() - scaled (112), scaled (110), scaled (50));
    // Uses the display's height, as the handle is inside the plot; the editor's would put it too
    // low by the toolbar.
    resizeHandle.setBounds (getWidth() - scaled (16), display.getHeight() - scaled (16), scaled (16), scaled (16));

    // Ardour shrinks a new window to one pixel for a moment.
    if (getWidth() >= legendPanel.getWidth())
        placeLegend();
}

juce::Rectangle<int> LumenEditor::getEdgeArea (Edge edge) const
{
    // A copy, because the calls below cut their strip off it and return the strip. The corner
    // overlaps the ends of the bottom and right strips.
    auto all = getLocalBounds();

    switch (edge)
    {
        case Edge::corner:  return all.removeFromBottom (scaled (30)).removeFromRight (scaled (30));
        case Edge::bottom:  return all.removeFromBottom (scaled (10));
        case Edge::right:   return all.removeFromRight (scaled (10));
        case Edge::left:    return all.removeFromLeft (scaled (10));
    }

    return {};
}

void LumenEditor::registerHelpAreas (DynamicHelpOverlay& overlay)
{
    VeldenhausEditor::registerHelpAreas (overlay);

    // The parts have different parents, but the overlay is given areas in the editor's
    // coordinates.
    const auto getArea = [this] (const Component& part) { return getLocalArea (&part, part.getLocalBounds()); };

    const auto add = [&] (const char* id, const Component& part, HelpSide side = HelpSide::above)
    {
        if (part.isShowing())
            overlay.addHelpArea (getArea (part), id, side);
    };

    // One area for a whole column: from the control in the first row down to the bottom of the
    // last. It asks whether the panel shows, not the control, because the first row's up arrow is
    // hidden and yet has the bounds that are needed.
    const auto addColumn = [&] (const char* id, auto control)
    {
        const int bottom = getArea (*legendPanel.rows.getLast()).getBottom();
        const auto column = getArea (legendPanel.rows.getFirst()->*control).withBottom (bottom);

        if (legendPanel.isVisible() && legendPanel.isExpanded())
            overlay.addHelpArea (column.expanded (scaled (2)), id, HelpSide::above);
    };

    add ("fullscreen", fullscreenButton, HelpSide::below);

    if (! isFullScreen())
    {
        overlay.addHelpArea (getEdgeArea (Edge::corner), "resize", HelpSide::right);
        overlay.addHelpArea (getEdgeArea (Edge::right), "resizeH", HelpSide::right);
        overlay.addHelpArea (getEdgeArea (Edge::bottom), "resizeV", HelpSide::below);
    }

    add (legendPanel.isExpanded() ? "closeEditing" : "editPlots", legendPanel.settingsButton);

    // The cross is there in the short legend as well, but is explained just in the expanded one.
    if (legendPanel.isExpanded())
        add ("closeLegend", legendPanel.closeButton);

    add ("weightingCombo", legendPanel.weightingButton);
    add ("systemBandwidth", legendPanel.systemBandwidthButton);
    add ("auditoryBandwidth", legendPanel.auditoryBandwidthButton);
    add ("masking", legendPanel.maskingButton);
    add ("invertMasking", legendPanel.invertMaskingButton);
    add ("rangeCombo", legendPanel.rangeCombo);
    add ("maxCombo", legendPanel.maxCombo);
    add ("precisionCombo", legendPanel.precisionButton);
    add ("ridgeMode", legendPanel.ridgeButton);

    juce::Rectangle<int> shownRows;

    for (const auto* row : legendPanel.rows)
    {
        add ("plotOffset", row->offsetSlider);

        // The union starts from an empty rectangle, which JUCE ignores. Hidden plots are left out,
        // since their rows reach into the space of the next.
        if (row->visibilityButton.getToggleState())
            shownRows = shownRows.getUnion (getArea (*row));
    }

    if (legendPanel.isVisible() && ! legendPanel.isExpanded())
        overlay.addHelpArea (shownRows, "plotPreview", HelpSide::above);

    using Row = PlotConfigPanelRow;
    addColumn ("plotActive", &Row::visibilityButton);
    addColumn ("plotSource", &Row::sourceButton);
    addColumn ("plotColour", &Row::colourButton);
    addColumn ("plotStyle", &Row::styleCombo);
    addColumn ("moveUpDown", &Row::moveUpButton);
    addColumn ("plotDecode", &Row::decodeCombo);
    addColumn ("plotDetection", &Row::detectionCombo);
    addColumn ("plotDetectionTiming", &Row::timingCombo);
    addColumn ("plotSmoothing", &Row::smoothingCombo);
    add (legendPanel.isExpanded() ? "legendDetailPanel" : "legendPreviewPanel", legendPanel);

    add ("legendButton", legendButton, HelpSide::below);
    add ("pauseButton", pauseButton, HelpSide::below);
    overlay.addHelpArea (getEdgeArea (Edge::left), "dc", HelpSide::right);
    add ("display", display, HelpSide::right);
}

//==============================================================================
void LumenEditor::timerThreadCallback()
{
    const juce::ScopedNoDenormals noDenormals;
    const double now = juce::Time::getMillisecondCounterHiRes();
    const int settingsChanges = presetState.getSettings().getChangeCount();
    // Takes note of the new count at once, so one change of the settings is handled in a single
    // tick.
    const bool settingsChanged = std::exchange (seenSettingsChanges, settingsChanges) != settingsChanges;
    const auto parameters = LumenState::read (lumenProcessor);
    const auto before = state;

    // Compared with the last reading and not with the state, which is given file paths and missing
    // marks that a fresh reading lacks.
    if (std::exchange (seenParameters, parameters) != parameters)
    {
        state = parameters;
        fileStore.findPaths (state);
    }

    // Outside the condition above, because a file can turn out to be missing while the parameters
    // stay the same. This has to come before the comparison with the earlier state.
    for (auto& plot : state.plots)
        plot.isMissing = curves.isSourceMissing (plot);

    curves.setPaused (frozen || inspectionHold, display.plot);

    if (settingsChanged)
        applySettings();

    // The names of the user's weightings stand in the settings.
    if (state != before || settingsChanged)
    {
        // The curves get the state in here, so the weighting comes after it.
        applyState();
        applyWeighting();
    }

    // The host has loaded a preset or a snapshot into the open editor. The window keeps its size.
    if (state.project != before.project)
    {
        loadReferenceLine();
        placeLegend();
    }

    // The curves advance on hidden ticks too; just the drawing below is skipped. The host is told
    // in a later message and not in the middle of this tick.
    if (curves.advance (settings.resetOnPlayback))
        juce::MessageManager::callAsync (whileOpen ([this] { lumenProcessor.refreshHostDisplay(); }));

    if (! isHiddenByHost())
        curves.showIn (display.plot);

    // The time since the last tick in seconds, so animations don't depend on how regular the ticks
    // are: 40 ms gives 0.04.
    display.update ((now - std::exchange (lastTickMs, now)) / 1000.0);
    pauseButton.setToggleState (frozen, juce::dontSendNotification);
    updateLegendVisibility();
    updateTone();
    VeldenhausEditor::timerThreadCallback();
}

void LumenEditor::removePrivateTexts (juce::XmlElement& shared) const
{
    // A path tells about the user's disk. The file's name stays, and findPaths() can look up a
    // path for it on the other side.
    for (int plot = 0; plot < numPlots; ++plot)
        shared.removeAttribute (getPathKey (plot));
}

void LumenEditor::applySettings()
{
    settings = LumenSettings::read (presetState.getSettings());
    display.showsHarmonics = settings.harmonics;
    // Without a frequency for A4 the display has no notes to name.
    display.a4Frequency = settings.showNote ? std::optional (settings.a4Frequency) : std::nullopt;
    display.plot.options.fastAnimations = settings.fastAnimations;
    display.plot.options.highContrast = settings.highContrast;
    display.plot.options.highQuality = settings.highQuality;
    legendPanel.setBackgroundTint (display.plot.getBackgroundColour());
}

void LumenEditor::applyState()
{
    // For each value of fftRange: enough for the labels of that range to clear the ruler below.
    static constexpr float depthsDb[] = { 33.8f, 44.7f, 66.55f, 88.4f, 110.5f, 132.5f, 154.5f, 176.5f };
    // Steps of 10 dB downwards: 0 gives 10 dB, 1 gives 0 dB and 3 gives -20 dB. The range indexes
    // the table above, so it must lie between 0 and 7.
    const float maximumDb = 10.0f - 10.0f * float (state.maximum);
    const auto highest = float (getHighestShownFrequency (state.sampleRate));

    // The top is 10 dB above the maximum. With a maximum of 0 dB and range 0, the plot goes from
    // -33.8 to 10 dB. Auditory bandwidth narrows the frequencies to between 10 Hz and at most 25
    // kHz.
    display.setRange (maximumDb - depthsDb[state.range], maximumDb + 10.0f, state.auditoryBandwidth ? 10.0f : 4.0f,
                      state.auditoryBandwidth ? std::min (highest, 25000.0f) : highest, float (state.sampleRate / 2.0));

    auto& options = display.plot.options;
    options.masking = state.masking;
    options.maskingInverted = state.maskingInverted;
    options.ridgeLines = state.ridgeLines;

    // Writes one entry for each plot in the same order, so the options need room for as many
    // curves as there are plots.
    std::ranges::transform (state.plots, options.curves.begin(), [] (const LumenState::Plot& plot)
    {
        return MagnitudePlot::CurveOptions { plot.visible, getPlotColour (false, plot.colour), plot.style,
                                             plot.offsetDb };
    });

    curves.setState (state);
    legendPanel.show (state);
}

void LumenEditor::applyWeighting()
{
    // Nothing below may run without a change, or the banner would be shown anew whenever some
    // other parameter moves.
    if (! curves.updateWeighting())
        return;

    const auto name = getWeightingName (lumenProcessor, state.weighting);
    const auto& error = curves.getScriptError();

    // Takes the banner of an earlier error away, also when the new script has an error of its own,
    // and remembers whether there is one now.
    if (std::exchange (showsScriptError, error.isNotEmpty()))
        hideInfoBanner();

    // An error goes before the hint. The hint is for a fixed weighting whose script the user has
    // replaced; weighting 0 and the user's own get none.
    if (showsScriptError)
        showInfoBanner (juce::Colours::red, "<" + lumenProcessor.slopeKey (state.weighting) + "> " + error, {}, 0);
    else if (state.weighting > 0 && state.weighting < firstUserWeighting
              && lumenProcessor.hasUserSlopeScript (state.weighting))
        showInfoBanner (juce::Colours::lightgreen, name + ": program overriden", {}, 3000);
}

void LumenEditor::updateLegendVisibility()
{
    // A project without the entry shows the legend.
    const bool isShown = getProjectNumber ("hide_legend").value_or (0.0) == 0.0;
    const bool isMeasuring = display.plot.options.crosshair || display.referenceLine.getPressed().any();
    const bool makesRoom = settings.hideLegend && isMeasuring;

    legendButton.setToggleState (isShown, juce::dontSendNotification);
    legendPanel.setVisible (isShown);
    // Made transparent instead of invisible, because the legend button's handler goes by
    // isVisible() and would otherwise store the wrong choice while the user measures.
    legendPanel.setAlpha (makesRoom ? 0.0f : 1.0f);
    logo.setVisible (! isShown || makesRoom);
}

void LumenEditor::updateTone()
{
    static constexpr float loudestDb = -6.0f;
    auto point = display.getPointAtPointer();
    // Limits how loud the tone gets: pointing at -2 dB plays -6 dB, while -20 dB stays as it is.
    point.level = std::min (point.level, loudestDb);

    const bool plays = toneKeyIsDown && display.pointer.inspecting && settings.tone;
    const auto wanted = plays ? std::optional (point) : std::nullopt;

    // Stores the wish and compares it with the one before, so a pointer at rest sends nothing
    // more, and neither does continued silence.
    if (std::exchange (tone, wanted) == wanted)
        return;

    // Also sent while a tone is playing, with the new frequency and level, when the pointer has
    // moved.
    if (tone)
        lumenProcessor.sendValue (LumenProcessor::startTone, juce::Array<juce::var> { tone->frequency, tone->level });
    else
        lumenProcessor.sendValue (LumenProcessor::stopTone, {});
}

void LumenEditor::updateControlStates()
{
    for (int i = 0; auto* row : legendPanel.rows)
    {
        const auto& plot = state.plots[size_t (i)];
        // The index moves on in the last expression that needs it; anything added below has to use
        // the plot or the row instead.
        const bool isFile = plot.source == sourceIsFile, hasOneCurve = curves.showsSingleCurve (size_t (i++));

        const auto dim = [&] (Component& control, bool isIdle = false)
        {
            // Just the look: an idle control is faint but can still be used, and its parameter
            // keeps the value for when it matters again.
            control.setAlpha (plot.visible && control.isEnabled() && ! isIdle ? 1.0f : 0.3f);
        };

        dim (row->sourceButton);
        dim (row->offsetSlider);
        // Where the source gives a single curve, there is nothing for decoding and detection to
        // choose.
        dim (row->decodeCombo, hasOneCurve);
        dim (row->detectionCombo, hasOneCurve);
        dim (row->timingCombo, isFile);
        dim (row->smoothingCombo);
        dim (row->colourButton);
        dim (row->styleCombo);
    }
}

} // namespace qelt::lumen
