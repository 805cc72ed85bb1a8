/*
 * Declares the window that joins the toolbar, the legend and the plot of one LumenProcessor, and
 * keeps what they share. The state snapshot, the user's settings and the curves live here, so that
 * tick, menus, mouse and keys all work on the same copies. Each tick's parameters can be compared
 * with the last ones seen, and sound reaches the display by way of the curves, which also draw on
 * the file store. The order of the members matters, since some are built from others and the
 * display must go before its children.
 */
#pragma once
#include "lumen/editor/FullScreen.h"
#include "lumen/editor/Legend.h"
#include "lumen/editor/PlotCurves.h"
#include "lumen/plot/Display.h"
#include "qelt/editor/base/VeldenhausEditor.h"

namespace qelt::lumen
{

/** QELT Lumen's window: the toolbar, and below it the plot with the legend on it. */
class LumenEditor : public VeldenhausEditor,
                    private SubMenuComboButton::Listener
{
public:
    // The processor is kept as a reference and handed on to the file store, the curves and the
    // legend panel while the members are built, so it must outlive the editor.
    LumenEditor (LumenProcessor&, bool useOpenGl);
    ~LumenEditor() override;

    void timerThreadCallback() override;

    /** Kept within the limits. Does nothing in full-screen mode. */
    void setEditorSize (int width, int height);

    void setFullScreen (bool);
    // There is no separate flag to keep in step: the mode is on exactly while the object exists.
    bool isFullScreen() const       { return fullScreen != nullptr; }

    //==============================================================================
    /** Lumen's part of the menu for the right mouse button. */
    juce::PopupMenu createSettingsMenu (juce::ModifierKeys);

    juce::PopupMenu createSourceMenu (int plot);

    /** A sound file or a plot file becomes the plot's source. One that can't be read changes nothing. */
    void loadPlotFile (int plot, const juce::File&);

    void savePlotFile (int plot, const juce::File&);

    // These two refer to the editor's own members, so they must not be kept beyond its life.
    const PlotCurves& getCurves() const         { return curves; }
    const FilePlotStore& getFileStore() const   { return fileStore; }

    //==============================================================================
    void resized() override;
    bool keyPressed (const juce::KeyPress&) override;
    void userTriedToCloseWindow() override;
    void modifierKeysChanged (const juce::ModifierKeys&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseEnter (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    enum class Edge { corner, bottom, right, left };

    static constexpr int largestSize = 8192;

    // LumenEditor.cpp
    void setUpToolbarButtons();
    void setUpLegend();
    // The base class can still reach these overrides through its virtual calls, although they are
    // private here.
    void applyScaleToComponents() override;
    void resizeForScale() override;
    void updateControlStates() override;
    void removePrivateTexts (juce::XmlElement& state) const override;
    void registerHelpAreas (DynamicHelpOverlay&) override;

    // Empty tells a missing default from a stored one, which a plain 0 could not.
    std::optional<double> getCustomDefault (const char* dimension) const;
    // Tests for presence, not for the value, and one dimension is enough. Code that then reads the
    // size must still expect the other one to be empty.
    bool hasCustomDefaults() const          { return getCustomDefault ("w") || getCustomDefault ("h"); }
    juce::Point<int> getDefaultSize() const;
    juce::Point<int> getDefaultLegendPosition() const;
    juce::Rectangle<int> getEdgeArea (Edge) const;
    std::optional<double> getProjectNumber (const juce::String& attribute) const;
    void setProjectNumber (const juce::String& attribute, double);
    void placeLegend();
    void storeLegendPosition();
    void loadReferenceLine();
    void storeReferenceLine();

    void applySettings();
    void applyState();
    void applyWeighting();
    void updateLegendVisibility();
    void updateTone();

    // EditorMouse.cpp
    juce::Point<float> followMouse (const juce::MouseEvent&);
    std::optional<Edge> findResizeEdge (juce::Point<int>) const;
    void startReferenceLine (PlotPoint);
    void dragReferenceLine (juce::Point<float> position, bool snaps);

    // EditorMenus.cpp
    /** Menus and file dialogs answer later, when the editor may be gone. */
    template <typename Function>
    auto whileOpen (Function function)
    {
        // The pointer turns null when the editor is deleted. The function is copied in and called
        // as const, so a mutable lambda won't compile here.
        return [editor = SafePointer (this), function] (const auto&... arguments)
        {
            // Checked once, before the call. A function that closes the editor itself must not
            // touch it afterwards.
            if (editor != nullptr)
                function (arguments...);
        };
    }

    juce::PopupMenu createChoiceMenu (int parameterIndex);
    void addSwitchItem (juce::PopupMenu&, const char* text, LumenSettings::Switch, bool isInverted = false);
    void addSizeItems (juce::PopupMenu&);
    void showButtonMenu (juce::Button&, juce::PopupMenu);
    void showColourMenu (int plot);
    void showPrecisionMenu();
    void showWeightingMenu();
    void comboButtonStepped (SubMenuComboButton&, int step) override;

    void setSource (int plot, PlotSource, const juce::String& name = {}, const juce::String& path = {});
    void swapPlots (int a, int b);
    void chooseFile (const juce::String& title, const juce::String& wildcard, int flags,
                     std::function<void (juce::File)>);
    void resetSizeToDefault();
    void storeCustomDefaults (juce::Point<int> size);

    //==============================================================================
    LumenProcessor& lumenProcessor;
    // Two copies, because LumenState::read always leaves isMissing false. A copy with that filled
    // in would differ from every fresh read while a source is gone, even though no parameter had
    // changed.
    LumenState seenParameters, state;       // the state also has the files' paths
    LumenSettings settings;
    int seenSettingsChanges = -1;
    double lastTickMs = 0.0;

    FilePlotStore fileStore { lumenProcessor };
    // Must stay below fileStore, which its constructor takes: members are built from top to bottom
    // and destroyed in reverse.
    PlotCurves curves { lumenProcessor, fileStore };
    bool frozen = false, inspectionHold = false, showsScriptError = false;
    bool toneKeyIsDown = false;
    std::optional<PlotPoint> tone;          // what the processor has been told to play

    std::optional<Edge> draggedEdge;
    juce::Point<int> sizeAtPress;
    juce::Point<float> lastDragPosition;
    std::optional<PlotPoint> lineStartIfDragged;        // else the press was a click for the menu

    juce::TextButton pauseButton { "Pause" }, legendButton { "Legend" }, fullscreenButton { "Fullscreen" };
    Logo logo;
    ResizeHandle resizeHandle;
    PlotLegendPanel legendPanel { lumenProcessor };
    FrequencyMagnitudeDisplay display;      // after its children above, so that its render thread stops first

    std::unique_ptr<FullScreen> fullScreen;
    // Built last and destroyed first. It is given the editor before the body of the editor's
    // constructor has run, but after all the members above exist.
    FileWindow fileWindow { *this };
};

} // namespace qelt::lumen
