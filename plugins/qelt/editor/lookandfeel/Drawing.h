#pragma once
#include "qelt/editor/lookandfeel/ScalableLookAndFeel.h"

/** What more than one look-and-feel or component draws. */
namespace qelt
{

/** Code points of the symbol font. */
enum class Symbol : juce::juce_wchar
{
    heart       = 0xf004,
    check       = 0xf00c,
    cross       = 0xf00d,
    gear        = 0xf013,
    openTrash   = 0xf014,
    pause       = 0xf04c,
    addCircle   = 0xf055,
    helpCircle  = 0xf059,
    arrowLeft   = 0xf060,
    arrowRight  = 0xf061,
    arrowUp     = 0xf062,
    arrowDown   = 0xf063,
    minus       = 0xf068,
    openFolder  = 0xf07c,
    twitter     = 0xf099,
    facebook    = 0xf09a,
    globe       = 0xf0ac,
    wrench      = 0xf0ad,
    disk        = 0xf0c7,
    caretDown   = 0xf0d7,
    caretUp     = 0xf0d8,
    screen      = 0xf108,
    circle      = 0xf111,
    question    = 0xf128,
    exclamation = 0xf12a,
    trash       = 0xf1f8,
    square      = 0xf27e
};

/** The text for a button whose look-and-feel draws symbols. */
juce::String toText (Symbol);

/** Whether the text is one of the arrows that are drawn smaller than other symbols. */
bool isArrowSymbol (const juce::String& text);

juce::Font getSymbolFont (float height);

/** Centred, in the current colour. */
void drawSymbolGlyph (juce::Graphics&, Symbol, float height, juce::Rectangle<float> area);

//==============================================================================
/** Halves the alpha if the component is disabled. */
juce::Colour dimIfDisabled (juce::Colour, const juce::Component&);

/** TextButton's text colour for the toggle state, dimmed if the button is disabled. */
juce::Colour getButtonTextColour (const juce::Button&);

/** The button without a margin of 1 at the sides and up to 4 above and below. */
juce::Rectangle<int> getButtonTextArea (const juce::Button&);

/** The copy that is drawn under a text. */
struct TextShadow
{
    juce::Colour colour;
    int dx, dy;
};

/** In the current font, as Graphics::drawFittedText does. */
void drawShadowedText (juce::Graphics&, const juce::String& text, juce::Rectangle<int> area, juce::Colour, TextShadow,
                       juce::Justification = juce::Justification::centred, int maximumLines = 2,
                       float minimumHorizontalScale = 0.0f);

/** How many lines of the font a label has room for; at least one. */
int getLinesThatFit (const juce::Label&, const juce::Font&);

void setVerticalGradient (juce::Graphics&, juce::Colour top, float topY, juce::Colour bottom, float bottomY);
void fillTriangle (juce::Graphics&, juce::Point<float> a, juce::Point<float> b, juce::Point<float> c);

/** A combo box's arrow, pointing down, in the current colour. */
void fillDownArrow (juce::Graphics&, juce::Rectangle<float> area);

//==============================================================================
/** An item of a menu, as drawPopupMenuItem is given it. */
struct MenuItem
{
    bool isActive, isHighlighted, isTicked, hasSubMenu;
    juce::String text, shortcut;
    const juce::Drawable* icon;
    const juce::Colour* textColour;
};

struct MenuItemStyle
{
    juce::Font font, shortcutFont;
    int iconInset, rightMargin;
};

/** In the look-and-feel's PopupMenu colours; its menu font sizes the arrow of a sub-menu. */
void drawMenuItem (juce::Graphics&, juce::LookAndFeel&, juce::Rectangle<int> area, const MenuItem&,
                   const MenuItemStyle&);

/** A dark line above a light one, across the middle of the area. */
void drawMenuSeparator (juce::Graphics&, juce::Rectangle<int> area, juce::Colour dark, juce::Colour light);

/** The look-and-feel's menu colour in a dark frame, whose upper and left edges catch the light. */
void drawMenuBackground (juce::Graphics&, const juce::LookAndFeel&, int width, int height, juce::Colour light);

void drawMenuScrollArrow (juce::Graphics&, const juce::LookAndFeel&, int width, int height, bool pointsUp);

/** Makes the font smaller if an item of this height has no room for it. A height of 0 sets no limit. */
juce::Font limitToMenuItem (const juce::Font&, int itemHeight);

/** The font of a shortcut beside a text in the given one. */
juce::Font getShortcutFont (const juce::Font& textFont);

//==============================================================================
juce::TextLayout layoutTooltipText (const juce::String& text, const juce::Font&, juce::Colour, juce::Justification,
                                    int maximumWidth);

/** Background and frame in the look-and-feel's TooltipWindow colours, and the text. */
void drawTooltipBox (juce::Graphics&, const juce::LookAndFeel&, const juce::TextLayout&, int width, int height);

//==============================================================================
/** Makes the area look raised: soft light along its top and left edges, shade along the other two, all inside it. */
void drawEdgeShade (juce::Graphics&, juce::Rectangle<float> area, juce::BorderSize<float> widths);

/** A shadow that falls into the area from its left edge: dark over the width, faint over twice that. */
void drawLeftEdgeShade (juce::Graphics&, juce::Rectangle<float> area, float width);

} // namespace qelt
