/*
 * Checks how a user's file merges with the built-in help texts, which way a tip goes and points,
 * and where a bubble lands among several displays. The placement rules are tested as plain
 * functions with numbers, while the arrow needs a real window on an X11 display.
 */
#include <gtest/gtest.h>
// Has to precede the JUCE headers, to make them bring in those of X11. gtest comes first, out of
// reach of X11's macros.
#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1
#include "qelt/core/SettingsFile.h"
#include "qelt/editor/overlays/HelpOverlay.h"

using namespace qelt;

TEST (Help, TheUsersFileOverridesSingleTexts)
{
    const QeltProduct product { "QELT Test", "1" };
    const auto file = getUserDataFile ("QELT Test_help.json");
    // Also creates missing parent folders, which writing the text needs.
    file.create();
    file.replaceWithText (R"({ "help": { "undoRedo": { "title": "Mine" }, "help": 5 } })");

    const HelpTexts texts (product);
    EXPECT_TRUE (texts.getUserFileResult().wasOk());
    EXPECT_EQ (texts.find ("undoRedo").title, "Mine");
    EXPECT_EQ (texts.find ("undoRedo").description, "Error: description");
    EXPECT_EQ (texts.find ("help").title, "Inline Help Tooltips");
    EXPECT_EQ (texts.find ("unknown").title, "");

    // The first text fails in the parser, the second at the bracket count, before the parser could
    // recurse 100000 levels deep. The file is read only at construction, so each check builds its
    // own HelpTexts.
    for (const auto& damaged : { juce::String ("{ \"help\": {"), juce::String::repeatedString ("[", 100000) })
    {
        file.replaceWithText (damaged);
        EXPECT_TRUE (HelpTexts (product).getUserFileResult().failed());
        EXPECT_EQ (HelpTexts (product).find ("undoRedo").title, "Undo/Redo");
    }
}

TEST (Help, TipsGoOutwards)
{
    const struct { int x, y; HelpSide side; } cases[] = {
        { 179, 0, HelpSide::left }, { 180, 299, HelpSide::above }, { 820, 300, HelpSide::below },
        { 821, 0, HelpSide::right }
    };

    for (const auto& c : cases)
        EXPECT_EQ (chooseHelpSide ({ c.x, c.y, 10, 10 }, 1000, 600), c.side) << c.x;

    // Where the desktop has a compositor, they point back at their area. The test is the compositor.
    juce::Component editor;
    editor.setBounds (300, 300, 500, 300);
    editor.addToDesktop (0);
    auto* display = juce::XWindowSystem::getInstance()->getDisplay();
    auto& x = *juce::X11Symbols::getInstance();
    // By convention a compositing manager owns this selection for screen 0. It must be taken
    // before show(), which decides there whether the tip is opaque.
    x.xSetSelectionOwner (display, x.xInternAtom (display, "_NET_WM_CM_S0", False), ::Window (editor.getWindowHandle()),
                          CurrentTime);

    DynamicHelpTip tip (editor);
    tip.show ({ { 200, 200, 20, 20 }, {}, HelpSide::below }, { "Title", "Description" }, 1.0f);
    const auto picture = tip.createComponentSnapshot (tip.getLocalBounds());
    // The arrow narrows upwards from row 14 to a point at row 0, and is still almost 6 pixels wide
    // at row 10. The point 10, 10 lies in the empty margin beside it.
    EXPECT_EQ (picture.getPixelAt (tip.getWidth() / 2, 10), juce::Colours::white);
    EXPECT_TRUE (picture.getPixelAt (10, 10).isTransparent());
}

TEST (Help, ABubbleStaysOnOneDisplay)
{
    const juce::Array displays { juce::Rectangle (0, 0, 1000, 800), juce::Rectangle (1000, 0, 1000, 800) };

    // Boxes are 200 by 100, areas 20 by 20 and the gap is 14. The first case gives x = 510 - 100
    // and y = 520 + 14; above, one pixel is added: 500 - 14 - 100 + 1 = 387.
    const struct { const char* name; juce::Point<int> area; HelpSide side; juce::Point<int> box, shift; } cases[] = {
        { "fits", { 500, 500 }, HelpSide::below, { 410, 534 }, {} },
        { "on the second display", { 1500, 500 }, HelpSide::above, { 1410, 387 }, {} },
        { "shifted up", { 500, 780 }, HelpSide::right, { 534, 700 }, { 0, -40 } },
        { "turned above", { 500, 750 }, HelpSide::below, { 410, 637 }, {} },
        { "turned and shifted", { 50, 0 }, HelpSide::left, { 84, 0 }, { 0, 40 } },
        { "not across two", { 950, 500 }, HelpSide::below, { 800, 534 }, { -60, 0 } },
        { "off all displays", { 500, 5000 }, HelpSide::below, { 410, 4960 }, {} },
    };

    for (const auto& c : cases)
    {
        const auto place = placeBubble (200, 100, { c.area.x, c.area.y, 20, 20 }, c.side, 14, displays);
        EXPECT_EQ (place.box.getPosition().toString(), c.box.toString()) << c.name;
        EXPECT_EQ (place.shift.toString(), c.shift.toString()) << c.name;
    }
}
