#pragma once
#include "qelt/core/QeltProduct.h"
#include "qelt/editor/overlays/Windows.h"

namespace qelt
{

/** Where a tip stands, seen from its area. Automatic sends it outwards, away from the middle of the editor. */
enum class HelpSide { automatic = -1, below, left, above, right, belowCentre };

struct HelpArea
{
    juce::Rectangle<int> area;
    juce::String id;
    HelpSide side;
};

struct HelpText
{
    juce::String title, description;
};

/** The help texts of the framework and the product, and over them those of the user's file "PRODUCT_help.json". */
class HelpTexts
{
public:
    explicit HelpTexts (const QeltProduct&);

    /** An empty title if there is none. */
    HelpText find (const juce::String& id) const;

    /** Why the user's file couldn't be read, if there is one. */
    const juce::Result& getUserFileResult() const       { return userFileResult; }

private:
    void addXml (const juce::String&);
    juce::Result addJson (const juce::String&);

    std::map<juce::String, HelpText> texts;
    juce::Result userFileResult = juce::Result::ok();
};

//==============================================================================
HelpSide chooseHelpSide (juce::Rectangle<int> area, int editorWidth, int editorHeight);

struct BubblePlace
{
    juce::Rectangle<int> box;
    juce::Point<int> shift;         // by which the box was moved along the area, to stay on a display
};

/** Puts a box beside an area, and onto a display: by shifting it, by turning it to the opposite side, and as a last
    resort by centring it on the area. */
BubblePlace placeBubble (int width, int height, juce::Rectangle<int> area, HelpSide, int gap,
                         const juce::Array<juce::Rectangle<int>>& displays);

/** The bubble. It is a window of its own, so that it can stand outside the editor. */
class DynamicHelpTip : public juce::Component
{
public:
    /** Help areas are in the coordinates of the reference. */
    explicit DynamicHelpTip (juce::Component& reference);

    void show (const HelpArea&, const HelpText&, float scale);

    /** Follows the reference when its window is moved. */
    void updatePosition();

    void paint (juce::Graphics&) override;
    float getDesktopScaleFactor() const override;

private:
    int scaled (float length) const             { return toPixels (length, scale); }
    int getMaximumWidth() const                 { return juce::jmin (360, int (reference.getWidth() / 2.4)); }

    /** The room for arrow and shadow. A window that can't be transparent is the bare box. */
    int getMargin() const                       { return isOpaque() ? 0 : scaled (14); }

    juce::Rectangle<int> fromScreen (juce::Rectangle<int> area) const   { return area / hostScale; }
    void addArrow (juce::Path&) const;

    juce::Component& reference;
    LfBubbleTextEditor lookAndFeel;
    juce::TextEditor descriptionEditor;
    HelpArea target {};
    juce::Point<int> pointerShift;
    float scale = 1.0f, hostScale = 1.0f;
};

//==============================================================================
/** Lies over the editor, unseen and without taking the mouse, and explains the area on which the mouse rests. */
class DynamicHelpOverlay : public AbstractOverlay,
                           private juce::Timer
{
public:
    explicit DynamicHelpOverlay (const QeltProduct&);

    /** In the editor's coordinates. Where areas overlap the first one counts. */
    void addHelpArea (juce::Rectangle<int> area, const juce::String& id, HelpSide = HelpSide::automatic);
    void clearHelpAreas()                       { areas.clear(); }

    /** Null if there is none. */
    const HelpArea* findHelpArea (juce::Point<int> position) const;

    const HelpTexts& getTexts() const           { return texts; }

    void resized() override                     { hideTip(); }

private:
    void timerCallback() override;
    void followMouse();
    void showTip();
    void hideTip();

    const HelpTexts texts;
    std::vector<HelpArea> areas;
    DynamicHelpTip tip { *this };

    int currentIndex = -1, shownIndex = -1;     // the area under the mouse, and the one that the tip was filled for
    int waitTicks = 0, idleTicks = 0;           // since the mouse came, and since the tip went
    int lastInputCount = 0;
    juce::Point<int> lastMouse;
};

} // namespace qelt
