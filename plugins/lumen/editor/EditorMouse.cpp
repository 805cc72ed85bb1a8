// What the mouse and the keys do on the plot.
#include "lumen/editor/LumenEditor.h"
#include "common/HostGesture.h"

namespace qelt::lumen
{

bool LumenEditor::keyPressed (const juce::KeyPress& key)
{
    if (key != juce::KeyPress::escapeKey || ! isFullScreen())
        return VeldenhausEditor::keyPressed (key);

    fullscreenButton.onClick();
    return true;
}

/** Alt+F4. Only in full-screen mode has the editor a window of its own. */
void LumenEditor::userTriedToCloseWindow()
{
    keyPressed (juce::KeyPress (juce::KeyPress::escapeKey));
}

void LumenEditor::modifierKeysChanged (const juce::ModifierKeys& keys)
{
    toneKeyIsDown = keys.isCtrlDown();
    display.pointer.magnifying = keys.isShiftDown();
}

/** Returns the position on the plot. A plug-in's window often has no keyboard focus: then only mouse events tell of
    the keys. */
juce::Point<float> LumenEditor::followMouse (const juce::MouseEvent& e)
{
    modifierKeysChanged (e.mods);
    display.pointer.position = e.getPosition() - display.getPosition();
    return e.position - display.getPosition().toFloat();
}

std::optional<LumenEditor::Edge> LumenEditor::findResizeEdge (juce::Point<int> position) const
{
    for (const auto edge : { Edge::corner, Edge::bottom, Edge::right })
        if (! isFullScreen() && getEdgeArea (edge).contains (position))
            return edge;

    return {};
}

void LumenEditor::mouseMove (const juce::MouseEvent& e)
{
    using Cursor = juce::MouseCursor;
    const auto edge = findResizeEdge (e.getPosition());

    display.referenceLine.setHovered (display.referenceLine.findParts (followMouse (e)));
    setMouseCursor (edge == Edge::corner ? Cursor::BottomRightCornerResizeCursor
                    : edge == Edge::bottom ? Cursor::BottomEdgeResizeCursor
                    : edge == Edge::right ? Cursor::RightEdgeResizeCursor : Cursor::NormalCursor);
}

void LumenEditor::mouseEnter (const juce::MouseEvent&)
{
    // The user may come back from mounting the drive.
    fileStore.retry();
}

void LumenEditor::mouseExit (const juce::MouseEvent&)
{
    modifierKeysChanged ({});
    display.referenceLine.setHovered ({});
}

void LumenEditor::mouseDown (const juce::MouseEvent& e)
{
    auto& line = display.referenceLine;
    const auto position = lastDragPosition = followMouse (e);
    const bool isRight = e.mods.isRightButtonDown(), isOnPlot = display.getBounds().contains (e.getPosition());

    draggedEdge = isRight ? std::nullopt : findResizeEdge (e.getPosition());
    sizeAtPress = { getWidth(), getHeight() };
    inspectionHold = settings.freeze && isOnPlot && ! isRight;

    if (draggedEdge)
        return;

    if (e.mods.isAltDown() && isOnPlot && isRight)
        lineStartIfDragged = display.getPointAtPointer();
    else if (e.mods.isAltDown() && isOnPlot)
        startReferenceLine (display.getPointAtPointer());
    else
        line.setPressed (line.findParts (position));

    const auto pressed = line.getPressed();
    const bool movesWholeLine = pressed.line && ! pressed.start && ! pressed.end;
    display.pointer.inspecting = isOnPlot && e.mods.isLeftButtonDown() && ! movesWholeLine;

    if (isRight && ! pressed.any() && ! lineStartIfDragged)
        showContextMenu (e, createSettingsMenu (e.mods));
}

void LumenEditor::startReferenceLine (PlotPoint start)
{
    display.referenceLine.setPoints (start, start);
    display.referenceLine.setHovered ({});
    display.referenceLine.setPressed ({ .end = true });
}

void LumenEditor::mouseDrag (const juce::MouseEvent& e)
{
    const auto position = followMouse (e);

    if (draggedEdge)
    {
        setEditorSize (sizeAtPress.x + (draggedEdge != Edge::bottom ? e.getDistanceFromDragStartX() : 0),
                       sizeAtPress.y + (draggedEdge != Edge::right ? e.getDistanceFromDragStartY() : 0));
        setProjectNumber ("width", getWidth());
        return setProjectNumber ("height", getHeight());
    }

    if (lineStartIfDragged && e.mouseWasDraggedSinceMouseDown())
        startReferenceLine (*std::exchange (lineStartIfDragged, std::nullopt));

    dragReferenceLine (position, e.mods.isRightButtonDown());
    lastDragPosition = position;
}

void LumenEditor::dragReferenceLine (juce::Point<float> position, bool snaps)
{
    auto& line = display.referenceLine;
    const auto& geometry = display.plot.getGeometry();
    const auto pressed = line.getPressed();
    const auto start = line.getStart(), end = line.getEnd(), point = geometry.getPointAt (position);

    if (pressed.start)
    {
        line.setPoints (snaps ? RefLineComponent::snapPoint (point, end) : point, end);
    }
    else if (pressed.end)
    {
        line.setPoints (start, snaps ? RefLineComponent::snapPoint (point, start) : point);
    }
    else if (pressed.line)
    {
        // The line keeps its shape, even where an end leaves the plot.
        const auto from = geometry.getPointAt (lastDragPosition);

        const auto move = [&] (PlotPoint p)
        {
            return PlotPoint { p.frequency * point.frequency / from.frequency, p.level + point.level - from.level };
        };

        line.setPoints (move (start), move (end));
    }
}

void LumenEditor::mouseUp (const juce::MouseEvent& e)
{
    if (std::exchange (lineStartIfDragged, std::nullopt))
        showContextMenu (e, createSettingsMenu (juce::ModifierKeys::altModifier));

    if (display.referenceLine.getPressed().any())
        storeReferenceLine();

    display.referenceLine.setPressed ({});
    display.pointer.inspecting = inspectionHold = false;
    draggedEdge.reset();
    updateTone();
}

void LumenEditor::mouseDoubleClick (const juce::MouseEvent& e)
{
    auto& line = display.referenceLine;

    if (line.findParts (followMouse (e)).any())
    {
        line.setPoints (line.getStart(), line.getStart());
        line.setHovered ({});
        storeReferenceLine();
    }
    else if (display.getBounds().contains (e.getPosition()))
    {
        curves.reset();
    }
}

void LumenEditor::mouseWheelMove (const juce::MouseEvent& e, const juce::MouseWheelDetails& wheel)
{
    const common::HostGesture::WheelNotch notch;

    // Only over the ruler of the levels.
    if (! isEnabled() || wheel.deltaY == 0.0f || e.x >= scaled (50))
        return;

    const int index = e.mods.isAltDown() ? fftMax : fftRange, step = (wheel.deltaY > 0.0f) != wheel.isReversed ? 1 : -1;
    setChoice (lumenProcessor, index, lumenProcessor.getParams().getParameter (index).getIntValue() + step);
}

} // namespace qelt::lumen
