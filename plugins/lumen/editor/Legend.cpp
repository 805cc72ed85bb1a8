/*
 * Shows the plots' settings in a floating panel and passes the user's choices on to the
 * parameters. Small helpers tie a combo or toggle to a parameter index, and others write values
 * back without notification, so that showing a value doesn't count as choosing one. For a new
 * state the panel first lets its rows copy their plot and set their controls, then sets its
 * footer, and last works out its own size from what the rows hold. Expanding and scaling end in
 * the same sizing code, which also brings the panel back to its wanted position. Source, colour,
 * gain and arrows are left to the owner.
 */
#include "lumen/editor/Legend.h"
#include "qelt/editor/lookandfeel/Drawing.h"

namespace qelt::lumen
{

using Components = std::initializer_list<juce::Component*>;

// The rows and the footer point to these shared looks, so one call covers the whole legend. The
// controls hear of it through sendLookAndFeelChange(), which applyScale() calls once the sizes are
// right too.
void LegendLooks::setScale (float scale)
{
    custom.scale = symbol.scale = source.scale = colour.scale = style.scale = footer.scale = scale;
}

// Fills the combo with the parameter's own texts, so that an item's index is the parameter's
// value. The ids are one higher, since JUCE keeps id 0 for "nothing selected": value 3 is item 3
// with id 4.
static void bindCombo (ComboSlider& combo, LumenProcessor& processor, int index)
{
    const auto& parameter = processor.getParams().getParameter (index);

    for (int value = 0; value <= parameter.getMaximumAsInt(); ++value)
        combo.addItem (parameter.getTextForValue (value), value + 1);

    combo.setName (parameter.getHostName());
    // This captures the parameter itself, not the local name for it, so it outlives this function
    // for as long as the processor keeps the parameter.
    combo.getDefaultIndex = [&parameter] { return parameter.getDefaultAsInt(); };
    combo.onChange = [&combo, &processor, index] { setChoice (processor, index, combo.getSelectedItemIndex()); };
}

static void bindToggle (juce::ToggleButton& button, LumenProcessor& processor, int index)
{
    button.onClick = [&button, &processor, index] { setChoice (processor, index, button.getToggleState()); };
}

/** Only a changed value, or in place of "Mono": the parameter gets what the user has just chosen a moment later. */
static void showChoice (ComboSlider& combo, Parameter& parameter)
{
    // The bit is tested first because that also clears it. The other way round, a combo without a
    // selection would skip the clearing and be set once more at the next call.
    if (parameter.testAndClearChangeBits (changedForEditor) || combo.getSelectedId() == 0)
        combo.setSelectedItemIndex (parameter.getIntValue(), juce::dontSendNotification);
}

static void showToggle (juce::Button& button, bool isOn)
{
    button.setToggleState (isOn, juce::dontSendNotification);
}

/** A ring, open to the upper right, around the bars of a spectrum; and the product's name. */
static void drawMarkAndName (juce::Graphics& g, const ScalableComp& owner, juce::Colour top, juce::Colour bottom)
{
    juce::Path mark;
    // JUCE counts angles clockwise from the top. The ring runs from 68 to 382 degrees, which is 22
    // in the next turn, so the gap lies between 22 and 68 degrees.
    mark.addPieSegment (0.0f, 0.0f, 20.0f, 20.0f, juce::degreesToRadians (68.0f), juce::degreesToRadians (382.0f),
                        0.84f);

    // The bars start at x = 4.3, 7.4, 10.5 and 13.6 and stand on a common line at y = 14.2; the
    // height is taken off to get the top.
    for (float x = 4.3f; const float height : { 4.0f, 8.5f, 6.0f, 11.5f })
        mark.addRoundedRectangle (std::exchange (x, x + 3.1f), 14.2f - height, 2.1f, height, 1.0f);

    const juce::Rectangle box (owner.scaled (10), owner.scaled (9), owner.scaled (20), owner.scaled (20));
    // Mark and name share this fill: setting the font below doesn't change it.
    setVerticalGradient (g, top, float (owner.scaled (7)), bottom, float (owner.scaled (20)));
    g.fillPath (mark, mark.getTransformToScaleToFit (box.toFloat(), true));
    g.setFont (getRegularFont (float (owner.scaled (25))));
    g.drawSingleLineText ("LUMEN", owner.scaled (35), owner.scaled (26));
}

//==============================================================================
PlotConfigPanelRow::PlotConfigPanelRow (LumenProcessor& owner, int plotIndex, LegendLooks& looks)
    : processor (owner), index (plotIndex)
{
    // Clicks beside the controls fall through to the panel, which can then be dragged and
    // double-clicked there as well.
    setInterceptsMouseClicks (false, true);
    // Children without a look of their own, such as the decode and timing combos, inherit this
    // one.
    setLookAndFeel (&looks.custom);
    sourceButton.setLookAndFeel (&looks.source);
    sourceButton.getProperties().set ("opensMenu", true);
    colourButton.setLookAndFeel (&looks.colour);
    styleCombo.setLookAndFeel (&looks.style);

    bindToggle (visibilityButton, processor, getPlotParameter (index, plotVisible));
    bindCombo (decodeCombo, processor, getPlotParameter (index, plotDecode));
    bindCombo (detectionCombo, processor, getPlotParameter (index, plotDetection));
    bindCombo (timingCombo, processor, getPlotParameter (index, plotTiming));
    bindCombo (smoothingCombo, processor, getPlotParameter (index, plotSmoothing));
    bindCombo (styleCombo, processor, getPlotParameter (index, plotStyle));

    visibilityButton.setColour (juce::TextButton::buttonColourId, juce::Colour (0xff101010));
    offsetSlider.setName ("Gain");
    offsetSlider.setSliderStyle (juce::Slider::LinearBarVertical);
    // A drag starts from the present gain; with snapping, a mere click would make it jump to the
    // mouse.
    offsetSlider.setSliderSnapsToMousePosition (false);
    offsetSlider.setTextBoxStyle (juce::Slider::TextBoxAbove, false, 64, 23);
    offsetSlider.setColour (juce::Slider::textBoxBackgroundColourId, juce::Colour (0x45000000));
    moveUpButton.setButtonText (toText (Symbol::caretUp));
    moveDownButton.setButtonText (toText (Symbol::caretDown));

    for (auto* button : { &moveUpButton, &moveDownButton })
    {
        button->setLookAndFeel (&looks.symbol);
        button->setColour (juce::TextButton::textColourOnId, juce::Colour (0xfff0f0f0));
        button->setColour (juce::TextButton::textColourOffId, juce::Colour (0xff606060));
    }

    // Added hidden: setExpanded() decides what shows, and the panel calls it at the end of its
    // constructor.
    for (auto* control : Components { &visibilityButton, &sourceButton, &offsetSlider, &decodeCombo, &detectionCombo,
                                      &timingCombo, &smoothingCombo, &colourButton, &styleCombo, &moveUpButton,
                                      &moveDownButton })
        addChildComponent (control);
}

// Keeps a copy of the plot, from which resized(), paint() and the summary work until the next
// call.
void PlotConfigPanelRow::show (const LumenState& state)
{
    plot = state.plots[size_t (index)];

    // The return type is spelt out because a plain lambda would return a copy of the parameter,
    // and the change bits would then be cleared in that copy.
    const auto own = [this] (PlotParameter parameter) -> Parameter&
    {
        return processor.getParams().getParameter (getPlotParameter (index, parameter));
    };

    showToggle (visibilityButton, plot.visible);
    // Drops just the last extension: "mix.v2.wav" becomes "mix.v2". A name without a dot stays
    // whole.
    const auto name = plot.source == sourceIsFile ? plot.sourceName.upToLastOccurrenceOf (".", false, false)
                                                  : plot.sourceName;
    // A missing source comes first, so that it is marked with or without a name. A source that has
    // no name gets the parameter's text.
    sourceButton.setButtonText (plot.isMissing ? (name.isEmpty() ? "missing" : name + " (missing)")
                                : name.isNotEmpty() ? name
                                : own (plotSource).getTextForValue (plot.source));
    colourButton.setButtonText (own (plotColour).getTextForValue (plot.colour));
    colourButton.setColour (juce::TextButton::textColourOnId, getPlotColour (false, plot.colour));
    styleCombo.setColour (juce::TextButton::textColourOnId, getPlotColour (false, plot.colour));
    offsetSlider.showParameterValue();
    showChoice (decodeCombo, own (plotDecode));
    showChoice (detectionCombo, own (plotDetection));
    showChoice (timingCombo, own (plotTiming));
    showChoice (smoothingCombo, own (plotSmoothing));
    showChoice (styleCombo, own (plotStyle));
    decodeCombo.setEnabled (! plot.isMono);

    // Has to follow showChoice(). The text leaves the combo without a selected id, which makes
    // showChoice() put the real item back once the plot is no longer mono, even if the parameter
    // hasn't changed.
    if (plot.isMono)
        decodeCombo.setText ("Mono", juce::dontSendNotification);

    // Called directly, since the gain slider may have come or gone while the row's bounds stayed
    // the same.
    resized();
    repaint();
}

void PlotConfigPanelRow::setExpanded (bool shouldBeExpanded)
{
    expanded = shouldBeExpanded;

    for (auto* control : getChildren())
        control->setVisible (expanded);

    // After the loop, which has just shown both arrows: the first row can't go up and the last
    // can't go down.
    moveUpButton.setVisible (expanded && index > 0);
    moveDownButton.setVisible (expanded && index < numPlots - 1);
    repaint();
}

void PlotConfigPanelRow::resized()
{
    visibilityButton.setBounds (scaled (8), scaled (8), scaled (25), getHeight() - scaled (16));
    int x = visibilityButton.getRight() - scaled (3);

    const auto place = [&] (Component& control, int width, int gapAfter)
    {
        control.setBounds (x, scaled (3), width, scaled (26));
        x += width + gapAfter;
    };

    // The gain slider takes its room from the source button, so the columns after it stay in line
    // from row to row. Unscaled, 124 + 4 + 38 + 4 with the slider and 166 + 4 without it both come
    // to 170.
    const int offsetRoom = plot.offsetActive ? scaled (42) : 0;
    place (sourceButton, scaled (166) - offsetRoom, scaled (4));
    place (offsetSlider, std::max (0, offsetRoom - scaled (4)), plot.offsetActive ? scaled (4) : 0);
    place (decodeCombo, scaled (62), scaled (9));
    place (detectionCombo, scaled (54), scaled (4));
    place (timingCombo, scaled (68), scaled (9));
    place (smoothingCombo, scaled (68), scaled (9));
    place (colourButton, scaled (32), scaled (4));
    place (styleCombo, scaled (32), scaled (2));
    moveUpButton.setBounds (x, scaled (3) + scaled (2), scaled (16), scaled (10));
    moveDownButton.setBounds (x, scaled (3) + scaled (12), scaled (16), scaled (10));
}

// The words come from the combos, so show() must have run. Average decoding, normal timing and raw
// smoothing are left out; a mono plot says "Mono" whatever its decode parameter holds.
juce::String PlotConfigPanelRow::getSummaryText() const
{
    const auto timing = plot.timing == Timing::normal ? "" : plot.timing == Timing::infinite ? " Inf"
                      : " " + timingCombo.getText();

    return (plot.isMono || plot.decode != Decode::average ? decodeCombo.getText() + ", " : "")
         + detectionCombo.getText() + timing
         + (plot.smoothing != Smoothing::raw ? ", " + smoothingCombo.getText() : "");
}

// Must use the fonts of paint(). That takes 48 for the margins and 12 between title and summary;
// the 70 here leaves 10 to spare.
int PlotConfigPanelRow::getRequiredWidth() const
{
    return scaled (70) + getSemiBoldFont (float (scaled (16))).getStringWidth (sourceButton.getButtonText())
                       + getSemiBoldFont (float (scaled (14))).getStringWidth (getSummaryText());
}

void PlotConfigPanelRow::paint (juce::Graphics& g)
{
    static constexpr int titleTailLength = 20;

    // In the short legend a hidden plot's row lies under the next one, as resized() gives it no
    // room of its own, so it must not draw anything.
    if (expanded || ! plot.visible)
        return;

    const auto summary = getSummaryText();
    const auto summaryFont = getSemiBoldFont (float (scaled (14)));
    const juce::Rectangle line (scaled (38), 0, getWidth() - scaled (48), getHeight() - scaled (4));
    g.setFont (summaryFont);
    g.setColour (juce::Colour (0xffa0a0a0));
    g.drawText (summary, line, juce::Justification::centredRight);

    const auto titleArea = line.withTrimmedRight (scaled (12) + summaryFont.getStringWidth (summary))
                               .withTrimmedBottom (scaled (1));
    g.setColour (juce::Colours::white);
    drawTextKeepingTail (g, sourceButton.getButtonText(), getSemiBoldFont (float (scaled (16))), titleArea.toFloat(),
                         titleTailLength);

    // Stands where the visibility button is while the row is expanded.
    drawStyleSwatch (g, juce::Rectangle (scaled (12), scaled (9), scaled (16), scaled (10)).toFloat(),
                     getPlotColour (false, plot.colour), plot.style, 4 * scale, scale);
}

//==============================================================================
PlotLegendPanel::PlotLegendPanel (LumenProcessor& owner) : processor (owner)
{
    const juce::Colour textColour (0xffb4b4b8);
    // The plot beneath can redraw without painting the panel anew. In return, whatever changes the
    // panel's look has to call repaint().
    setBufferedToImage (true);

    // The array owns the rows, and a row's place in it is its plot's index.
    for (int plot = 0; plot < numPlots; ++plot)
        addAndMakeVisible (rows.add (new PlotConfigPanelRow (processor, plot, looks)));

    for (auto* button : { &settingsButton, &closeButton })
    {
        button->setLookAndFeel (&looks.symbol);
        addAndMakeVisible (button);
    }

    for (auto* control : footerControls)
    {
        control->setLookAndFeel (&looks.footer);
        control->setColour (juce::Label::textColourId, textColour);
        control->setColour (juce::ComboBox::textColourId, textColour);
        control->setColour (juce::ToggleButton::textColourId, textColour);
        control->setColour (juce::ComboBox::backgroundColourId, {});
        control->setColour (juce::TextButton::buttonColourId, juce::Colour (0xff303034));
        addAndMakeVisible (control);
    }

    bindCombo (rangeCombo, processor, fftRange);
    bindCombo (maxCombo, processor, fftMax);
    bindToggle (maskingButton, processor, fftMasking);
    bindToggle (invertMaskingButton, processor, fftInvertMasking);
    bindToggle (ridgeButton, processor, ridgeLineMode);

    // One of the two tells of both: it also hears when the other one switches it off.
    bindToggle (auditoryBandwidthButton, processor, fftBandwidth);
    // Switching one of the two on switches the other off. JUCE looks for the group among the
    // children of one parent, so both have to stay in this panel.
    auditoryBandwidthButton.setRadioGroupId (1);
    systemBandwidthButton.setRadioGroupId (1);

    closeButton.setButtonText (toText (Symbol::cross));
    settingsButton.onClick = [this] { setExpanded (! expanded); };
    setExpanded (false);
}

void PlotLegendPanel::show (const LumenState& state)
{
    const auto& params = processor.getParams();

    // The rows go first: setExpanded() at the end sizes the panel by their toggles and texts.
    for (auto* row : rows)
        row->show (state);

    showChoice (rangeCombo, params.getParameter (fftRange));
    showChoice (maxCombo, params.getParameter (fftMax));
    showToggle (maskingButton, state.masking);
    showToggle (invertMaskingButton, state.maskingInverted);
    showToggle (ridgeButton, state.ridgeLines);
    showToggle (systemBandwidthButton, ! state.auditoryBandwidth);
    showToggle (auditoryBandwidthButton, state.auditoryBandwidth);
    invertMaskingButton.setEnabled (state.masking);

    const auto precision = params.getParameter (fftPrecision).getTextForValue (int (state.precision));
    precisionButton.setButtonText ("Precision " + precision.replace ("Medium", "Med"));

    const auto weighting = getWeightingName (processor, state.weighting);
    // The fixed weightings lose the word to fit the button; a name that the user has given stays
    // as it is.
    weightingButton.setButtonText (state.weighting < firstUserWeighting ? weighting.replace (" weighting", "")
                                                                        : weighting);

    // Before setExpanded(), which takes a hidden settings button to mean that no plot is visible.
    settingsButton.setVisible (state.anyPlotVisible());
    setExpanded (expanded);
}

void PlotLegendPanel::setExpanded (bool shouldBeExpanded)
{
    // With no plot visible the short legend would be empty, so it is forced open. It then stays
    // open when a plot returns, until somebody closes it.
    expanded = shouldBeExpanded || ! settingsButton.isVisible();
    settingsButton.setButtonText (toText (expanded ? Symbol::minus : Symbol::wrench));

    for (auto* row : rows)
        row->setExpanded (expanded);

    // The weighting can also be changed from the short legend.
    for (auto* control : footerControls)
        control->setVisible (expanded || control == &weightingButton);

    updateSize();
}

void PlotLegendPanel::setBackgroundTint (juce::Colour colour)
{
    // A repaint renews the buffered image, so an unchanged colour must not cause one.
    if (std::exchange (backgroundTint, colour) != colour)
        repaint();
}

void PlotLegendPanel::applyScale (float newScale)
{
    // Looks and rows need the new scale before updateSize(), which measures the rows' texts. The
    // controls are told last, when their bounds are final.
    looks.setScale (newScale);

    for (auto* row : rows)
        row->applyScale (newScale);

    setScale (newScale);
    updateSize();
    sendLookAndFeelChange();
}

void PlotLegendPanel::updateSize()
{
    const int gap = scaled (4), header = scaled (34);
    // Unscaled, the short legend starts at 34 + 2 + 8 = 44 and grows by 26 for a visible plot. Two
    // plots and the footer of 24 make 120.
    int width = scaled (220), height = header + 2 + 2 * gap;

    for (auto* row : rows)
    {
        if (row->visibilityButton.getToggleState())
        {
            // The longest row sets the width, from 220 up to 340; beyond that the title has to
            // give way.
            width = std::min (std::max (width, row->getRequiredWidth()), scaled (340));
            height += gap + scaled (22);
        }
    }

    if (expanded)
        setSize (scaled (576), header + numPlots * (scaled (32) + gap) + scaled (12) + getFooterHeight());
    else
        setSize (width, height + getFooterHeight());

    // setSize() calls this just when the size changes, but swapping one visible plot for another
    // can move the rows within the same size.
    resized();
    moveTo (wantedPosition);
}

void PlotLegendPanel::moveTo (juce::Point<int> position)
{
    // Kept as asked for, before the limits. In a parent 800 wide, a panel wanted at 300 moves to
    // 224 when it grows to 576, and returns to 300 when it shrinks to 220.
    wantedPosition = position;

    if (const auto* parent = getParentComponent())
        setTopLeftPosition (std::max (0, std::min (position.x, parent->getWidth() - getWidth())),
                            std::max (0, std::min (position.y, parent->getHeight() - getHeight())));
}

void PlotLegendPanel::resized()
{
    closeButton.setBounds (getWidth() - scaled (32), scaled (11), scaled (18), scaled (16));
    settingsButton.setBounds (closeButton.getBounds().translated (-scaled (24), 0));

    const int gap = scaled (4);
    int y = scaled (34) + (expanded ? 2 : 1) * gap;

    for (auto* row : rows)
    {
        row->setBounds (0, y, getWidth(), scaled (32));
        // The bounds keep their full height of 32 in the short legend too, while the next row
        // follows after 26, or at once if this plot is hidden.
        y += expanded ? gap + scaled (32) : row->visibilityButton.getToggleState() ? gap + scaled (22) : 0;
    }

    // The footer has two lines.
    const int top = rows.getLast()->getBottom() + scaled (9), height = scaled (18);

    // Takes x in pixels, so that it can follow on from another control, but the width unscaled.
    const auto place = [&] (Component& upper, Component& lower, int x, float width)
    {
        upper.setBounds (x, top, scaled (width), height);
        lower.setBounds (x, top + height + 1, scaled (width), height);
    };

    place (maxLabel, rangeLabel, scaled (6), 44);
    place (maxCombo, rangeCombo, maxLabel.getRight(), 60);
    place (systemBandwidthButton, auditoryBandwidthButton, scaled (125), 90);
    place (maskingButton, invertMaskingButton, systemBandwidthButton.getRight() + scaled (18), 128);
    place (weightingButton, precisionButton, getWidth() - scaled (114), 110);
    ridgeButton.setBounds (maskingButton.getRight() + scaled (6), top, scaled (94), height);

    // The place found above counts from the last row's bottom, which is too low for the single
    // line of the short footer.
    if (! expanded)
        weightingButton.setBounds (weightingButton.getX(), getHeight() - scaled (25), scaled (110), scaled (22));
}

void PlotLegendPanel::paint (juce::Graphics& g)
{
    const auto fillFrame = [&] (juce::Rectangle<float> outer, float outerRadius, float thickness, juce::Colour colour)
    {
        juce::Path frame;
        // With the even-odd rule the inner rectangle becomes a hole, which leaves a frame of the
        // given thickness.
        frame.setUsingNonZeroWinding (false);
        frame.addRoundedRectangle (outer, outerRadius * scale);
        frame.addRoundedRectangle (outer.reduced (thickness), (outerRadius - 1) * scale);
        g.setColour (colour);
        g.fillPath (frame);
    };

    const juce::Colour highlight (0x6694979b);
    const auto inside = getLocalBounds().toFloat().reduced (1.0f);
    // Header and footer are cut off this one after the other, so the three parts meet without a
    // gap or an overlap, which would show in these translucent colours.
    auto body = inside;
    const auto header = body.removeFromTop (float (scaled (34)));
    const auto footer = body.removeFromBottom (float (getFooterHeight()));

    juce::Path bars;

    for (const auto& [bar, isTop] : { std::pair (header, true), std::pair (footer, false) })
        bars.addRoundedRectangle (bar.getX(), bar.getY(), bar.getWidth(), bar.getHeight(), 5 * scale, 5 * scale,
                                  isTop, isTop, ! isTop, ! isTop);

    g.setColour (juce::Colour (0xff3a3d44).interpolatedWith (backgroundTint, 0.4f).withMultipliedAlpha (0.85f));
    g.fillPath (bars);

    setVerticalGradient (g, juce::Colour (0xf043464b), body.getY(), juce::Colour (0xf03a3d42), body.getBottom());
    g.fillRect (body);

    fillFrame (getLocalBounds().toFloat(), 6, 1.0f, juce::Colour (0x59101010));
    fillFrame (inside, 5, 1.5f, highlight);
    // Still in the highlight colour, which fillFrame() has left set.
    g.fillRect (body.reduced (1.5f, 0.0f).removeFromTop (1.0f));
    g.fillRect (body.reduced (1.5f, 0.0f).removeFromBottom (1.0f));

    drawMarkAndName (g, *this, juce::Colours::white, juce::Colour (0xccffffff));
}

void PlotLegendPanel::mouseDown (const juce::MouseEvent&)
{
    dragStartPosition = getPosition();
}

void PlotLegendPanel::mouseDrag (const juce::MouseEvent& e)
{
    // Counted from where the drag began, not from the last event, so limits met on the way don't
    // add up to an offset.
    const auto wanted = dragStartPosition + e.getOffsetFromDragStart();
    moveTo ({ std::max (wanted.x, scaled (2)), std::max (wanted.y, scaled (2)) });
    // Forgets what lay beyond the edge: a panel pulled too far stays where the user saw it stop,
    // also after it changes size.
    wantedPosition = getPosition();
    // The owner must have set this before the first drag, as calling an empty std::function
    // throws.
    onDragged();
}

void PlotLegendPanel::mouseDoubleClick (const juce::MouseEvent&)
{
    setExpanded (! expanded);
}

//==============================================================================
Logo::Logo()
{
    setBufferedToImage (true);
    // The logo covers part of the plot, which should still get the mouse there.
    setInterceptsMouseClicks (false, false);
}

void Logo::paint (juce::Graphics& g)
{
    drawMarkAndName (g, *this, juce::Colour (0x50bbbbbb), juce::Colour (0x50aaaaaa));
}

void ResizeHandle::paint (juce::Graphics& g)
{
    const auto area = getLocalBounds().toFloat();
    g.setColour (juce::Colour (0x2bffffff));
    // The lower right half of the square, with its right angle in the plot's corner.
    fillTriangle (g, area.getBottomLeft(), area.getBottomRight(), area.getTopRight());
}

} // namespace qelt::lumen
