/*
 * Explains the area under the mouse in a bubble window. The texts are gathered once, at
 * construction, from built-in resources and the user's file. From then on a timer drives the
 * display: it checks focus, clicks and mouse position, tracks areas by their index, and calls
 * showTip() at once or after a wait. The tip measures its text, picks a side and lets
 * placeBubble() find a box on a display. The arrow is drawn from the shift returned with that box,
 * so the two must stay a pair.
 */
#include "qelt/editor/overlays/HelpOverlay.h"
#include "common/HostWindow.h"
#include "common/SafeXml.h"
#include "qelt/core/SettingsFile.h"

namespace qelt
{

HelpTexts::HelpTexts (const QeltProduct& product)
{
    const auto readResource = [&] (const char* identifier)
    {
        int size = 0;
        const auto* data = product.getNamedResource (identifier, size);
        return juce::String::fromUTF8 (data, size);
    };

    // A later source replaces entries of an earlier one with the same id, so this order is the
    // precedence. A missing user file loads as an empty string, which parses without error and
    // adds nothing.
    addXml (readResource ("help_xml"));
    addXml (readResource ("defaultHelp_xml"));
    addJson (readResource ("help_json"));
    addJson (readResource ("defaultHelp_json"));
    userFileResult = addJson (getUserDataFile (product.name + juce::String ("_help.json")).loadFileAsString());
}

void HelpTexts::addXml (const juce::String& text)
{
    if (const auto root = common::readXml (text))
        for (const auto* entry : root->getChildIterator())
            texts[entry->getTagName()] = { entry->getStringAttribute ("title", "Warning: Missing headline"),
                                           entry->getAllSubText() };
}

// An entry replaces the whole text: one with only a title gets the error text as its description,
// not the built-in one. Entries that aren't objects are skipped. The bracket count is an upper
// bound for the depth, but flat entries and brackets inside texts count too: 998 plain entries and
// the two outer objects make 1000 and pass, while one more entry fails before parsing.
juce::Result HelpTexts::addJson (const juce::String& text)
{
    // JUCE's parser calls itself for each level of nesting, and the file can come from an imported package.
    if (text.retainCharacters ("[{").length() > 1000)
        return juce::Result::fail ("The file has too many entries.");

    juce::var root;
    const auto result = juce::JSON::parse (text, root);

    // After a parse error root is still void, so nothing is added.
    if (auto* entries = root["help"].getDynamicObject())
        for (const auto& [id, entry] : entries->getProperties())
            if (entry.getDynamicObject() != nullptr)
                texts[id.toString()] = { entry.getProperty ("title", "Error: title"),
                                         entry.getProperty ("description", "Error: description") };

    return result;
}

HelpText HelpTexts::find (const juce::String& id) const
{
    const auto found = texts.find (id);
    return found != texts.end() ? found->second : HelpText();
}

//==============================================================================
HelpSide chooseHelpSide (juce::Rectangle<int> area, int editorWidth, int editorHeight)
{
    // Compares the left edge, not the centre. In an editor 1000 wide, 179 goes left and 821 right,
    // while 180 and 820 fall through to the vertical choice.
    if (area.getX() < int (float (editorWidth) * 0.18f))
        return HelpSide::left;

    if (area.getX() > int (float (editorWidth) * 0.82f))
        return HelpSide::right;

    return area.getY() < editorHeight / 2 ? HelpSide::above : HelpSide::below;
}

BubblePlace placeBubble (int width, int height, juce::Rectangle<int> area, HelpSide side, int gap,
                         const juce::Array<juce::Rectangle<int>>& displays)
{
    const juce::Rectangle centred (area.getCentreX() - width / 2, area.getCentreY() - height / 2, width, height);

    const auto placeAt = [&] (HelpSide s)
    {
        switch (s)
        {
            case HelpSide::left:            return centred.withX (area.getX() - gap - width);
            case HelpSide::right:           return centred.withX (area.getRight() + gap);
            case HelpSide::above:           return centred.withY (area.getY() - gap - height + 1);
            case HelpSide::belowCentre:     return centred.withY (area.getCentreY() + gap);
            default:                        return centred.withY (area.getBottom() + gap);
        }
    };

    // belowCentre is its own opposite, so if it doesn't fit, the box ends up centred.
    const auto opposite = side == HelpSide::left ? HelpSide::right : side == HelpSide::right ? HelpSide::left
                        : side == HelpSide::above ? HelpSide::below : side == HelpSide::below ? HelpSide::above : side;
    const bool isBeside = side == HelpSide::left || side == HelpSide::right;

    // Shifting comes before turning: the opposite side is tried only when the wanted one fits on
    // no display even after a shift.
    for (const auto box : { placeAt (side), placeAt (opposite) })
    {
        for (const auto& display : displays)
            if (display.contains (box))
                return { box, {} };

        for (const auto& display : displays)
        {
            // Moves only along the area's edge, since a move towards the area could cover it. A
            // box from 860 to 1060 across two displays that meet at 1000 is shifted by -60 and
            // starts at 800.
            const auto toDisplay = box.constrainedWithin (display).getPosition() - box.getPosition();
            const auto shift = isBeside ? toDisplay.withX (0) : toDisplay.withY (0);

            // Without the test for an intersection, the box could be pulled onto a display that it
            // doesn't touch.
            if (side != HelpSide::belowCentre && display.intersects (box) && display.contains (box + shift))
                return { box + shift, shift };
        }
    }

    return { centred, {} };
}

//==============================================================================
DynamicHelpTip::DynamicHelpTip (juce::Component& referenceToUse) : reference (referenceToUse)
{
    setInterceptsMouseClicks (false, false);
    setAlwaysOnTop (true);

    descriptionEditor.setLookAndFeel (&lookAndFeel);
    descriptionEditor.setMultiLine (true);
    descriptionEditor.setReadOnly (true);
    descriptionEditor.setScrollbarsShown (false);
    descriptionEditor.setIndents (0, 0);
    addAndMakeVisible (descriptionEditor);
}

void DynamicHelpTip::show (const HelpArea& area, const HelpText& text, float newScale)
{
    target = area;
    scale = newScale;
    hostScale = getApproximateScaleFactorForComponent (&reference);
    setName (text.title);
    // Must come before the layout, because getMargin() is 0 for an opaque window.
    setOpaque (! common::canShowTransparentWindows());

    // This size only sets the width at which lines wrap; its height is provisional. The text
    // height is valid once text and font are in place, and then gives the final bounds.
    descriptionEditor.setSize (scaled (float (getMaximumWidth() - 18)), scaled (200));
    descriptionEditor.setText (text.description);
    descriptionEditor.applyFontToAllText (getRegularFont (float (scaled (15))));
    descriptionEditor.setBounds (getMargin() + scaled (9), getMargin() + scaled (20) + scaled (18),
                                 descriptionEditor.getWidth(), descriptionEditor.getTextHeight() + 2);
    updatePosition();

    if (! isOnDesktop())
        addToDesktop (juce::ComponentPeer::windowIsTemporary | juce::ComponentPeer::windowIgnoresMouseClicks
                      | juce::ComponentPeer::windowIgnoresKeyPresses);

    setVisible (true);
    toFront (false);
    repaint();
}

void DynamicHelpTip::updatePosition()
{
    const int width = juce::jmax (juce::jmin (descriptionEditor.getWidth() + 2 * scaled (9),
                                              scaled (float (getMaximumWidth()))), scaled (180));
    // At scale 1 this adds 47 to the description's height: 38 above it for the title, and 9 below.
    const int height = descriptionEditor.getHeight() + 3 * scaled (9) + scaled (20);
    const auto side = target.side != HelpSide::automatic
                        ? target.side : chooseHelpSide (target.area, reference.getWidth(), reference.getHeight());

    juce::Array<juce::Rectangle<int>> displays;

    for (const auto& display : juce::Desktop::getInstance().getDisplays().displays)
        displays.add (fromScreen (display.userArea));

    const auto [box, shift] = placeBubble (width, height, fromScreen (reference.localAreaToGlobal (target.area)), side,
                                           scaled (14), displays);
    setBounds (box.expanded (getMargin()));

    if (std::exchange (pointerShift, shift) != shift)
        repaint();
}

// The tip's bounds count in units of hostScale, which is why fromScreen() divides screen positions
// by the same factor.
float DynamicHelpTip::getDesktopScaleFactor() const
{
    return hostScale * juce::Desktop::getInstance().getGlobalScaleFactor();
}

void DynamicHelpTip::addArrow (juce::Path& path) const
{
    const auto area = fromScreen (reference.localAreaToGlobal (target.area));

    if (area.contains (getBounds()))
        return;

    const auto half = float (scaled (8) / 2), w = float (getWidth()), h = float (getHeight());
    // Takes the shift back, so that the arrow still points at the area's centre. A window 228 wide
    // at x 786, shifted by -60, has its middle at 114 and its arrow at 174, which is 960 on the
    // desktop.
    const auto middle = (getLocalBounds().getCentre() - pointerShift).toFloat();
    constexpr float length = 14;

    if (area.getCentreX() >= getX() && area.getCentreX() <= getRight())
    {
        const bool pointsUp = area.getCentreY() < getBounds().getCentreY();
        const float baseY = pointsUp ? length : h - length;
        path.addTriangle (middle.x - half, baseY, middle.x + half, baseY, middle.x, pointsUp ? 0 : h);
    }
    else
    {
        const bool pointsLeft = area.getCentreX() < getX();
        const float baseX = pointsLeft ? length : w - length;
        path.addTriangle (baseX, middle.y - half, baseX, middle.y + half, pointsLeft ? 0 : w, middle.y);
    }
}

void DynamicHelpTip::paint (juce::Graphics& g)
{
    if (isOpaque())
    {
        g.fillAll (juce::Colours::white);
        g.setColour (juce::Colour (0x60000000));
        g.drawRect (getLocalBounds());
    }
    else
    {
        juce::Path bubble;
        addArrow (bubble);
        bubble.addRoundedRectangle (getLocalBounds().reduced (14), float (scaled (4)));

        const int near = scaled (1), far = scaled (2);
        const struct { juce::uint32 argb; int x, y; } layers[] = {
            { 0x30000000, 0, -1 }, { 0x30000000, -1, 0 }, { 0x30000000, near, 0 }, { 0x15000000, 0, near },
            { 0x15000000, near, near }, { 0x15000000, far, far }, { 0xffffffff, 0, 0 }
        };

        // The faint, offset copies form the edge and the shadow. The white one has to stay last,
        // to cover their inside.
        for (const auto& [argb, x, y] : layers)
        {
            g.setColour (juce::Colour (argb));
            g.fillPath (bubble, juce::AffineTransform::translation (float (x), float (y)));
        }
    }

    g.setColour (juce::Colours::black);
    g.setFont (getBoldFont (float (scaled (16))));
    g.drawFittedText (getName(), getMargin() + scaled (10), getMargin() + scaled (8),
                      getWidth() - 2 * (getMargin() + scaled (9)), scaled (20), juce::Justification::centredLeft, 1);
}

//==============================================================================
DynamicHelpOverlay::DynamicHelpOverlay (const QeltProduct& product) : texts (product)
{
    setInterceptsMouseClicks (false, false);
    // The overlay gets no mouse events of its own, so it polls ten times a second.
    startTimer (100);
}

void DynamicHelpOverlay::addHelpArea (juce::Rectangle<int> area, const juce::String& id, HelpSide side)
{
    areas.push_back ({ area, id, side });
}

// The pointer leads into the vector and is valid only until areas are added or cleared. A small
// area inside a larger one must be added before it to be found.
const HelpArea* DynamicHelpOverlay::findHelpArea (juce::Point<int> position) const
{
    const auto found = std::ranges::find_if (areas, [&] (auto& a) { return a.area.contains (position); });
    return found != areas.end() ? &*found : nullptr;
}

// lastMouse is kept, so a tip comes back only after the mouse has moved.
void DynamicHelpOverlay::hideTip()
{
    tip.setVisible (false);
    currentIndex = shownIndex = -1;
    waitTicks = 0;
}

void DynamicHelpOverlay::showTip()
{
    shownIndex = currentIndex;
    waitTicks = idleTicks = 0;

    // clearHelpAreas() leaves the indices alone, so one may point past the end.
    if (! juce::isPositiveAndBelow (currentIndex, areas.size()))
        return;

    const auto& area = areas[size_t (currentIndex)];

    // A blind area only keeps the areas under it from showing their tips.
    if (const auto text = texts.find (area.id); text.title.isEmpty() || text.title == "*BLIND*")
        tip.setVisible (false);
    else
        tip.show (area, text, scale);
}

void DynamicHelpOverlay::followMouse()
{
    const auto mouse = getMouseXYRelative();

    if (std::exchange (lastMouse, mouse) == mouse)
        return;

    const auto* area = findHelpArea (mouse);
    const int index = area != nullptr ? int (area - areas.data()) : -1;

    if (index == currentIndex)
        return;

    // Dragging onto another area counts as leaving, so no tip appears in the middle of a drag.
    if (index < 0 || juce::ModifierKeys::currentModifiers.isAnyMouseButtonDown())
        return hideTip();

    currentIndex = index;
    waitTicks = 0;

    if (shownIndex >= 0)
        showTip();
}

void DynamicHelpOverlay::timerCallback()
{
    if (getPeer() == nullptr || ! getPeer()->isFocused())
        return hideTip();

    const auto& desktop = juce::Desktop::getInstance();
    const int inputCount = desktop.getMouseButtonClickCounter() + desktop.getMouseWheelMoveCounter();

    // shownIndex stays set, so the tip doesn't return while the mouse remains on this area. The
    // check stands before followMouse(), or it could hide a tip shown in the same tick.
    if (std::exchange (lastInputCount, inputCount) != inputCount)
        tip.setVisible (false);

    if (tip.isVisible())
        tip.updatePosition();

    followMouse();

    // waitTicks is compared before it is raised: 0 to 5 wait, and the seventh tick shows the tip,
    // about 600 ms after the first. Moves within the area don't restart the count. idleTicks below
    // 3 means that the last tip went only about 300 ms ago or less.
    if (currentIndex != shownIndex)
    {
        // The first tip waits for the mouse to rest; one that follows another comes at once.
        if (waitTicks++ > 5 || idleTicks < 3)
            showTip();
    }
    else if (! tip.isVisible())
    {
        idleTicks = juce::jmin (idleTicks + 1, 3);
    }
}

} // namespace qelt
