#pragma once
#include "qelt/core/QeltProcessor.h"
#include "qelt/editor/base/RefreshThread.h"
#include "qelt/editor/lookandfeel/ToolbarLookAndFeel.h"
#include "qelt/editor/overlays/HelpOverlay.h"
#include "qelt/editor/support/VersionCheck.h"
#include "qelt/editor/widgets/BetterSlider.h"

namespace qelt
{

class SettingsOverlay;

/** The items of the editor's own menus. A product's items need other ids. */
enum MenuId
{
    menuResetState = 1,
    menuSaveAsUserPreset,
    menuOverwriteUserPreset,
    menuDeleteUserPreset,
    menuCopyState,
    menuPasteState,
    menuShareState,
    menuSaveAsDefault,
    menuRevertDefault,
    menuScale100 = 20,
    menuScale125,
    menuScale150,
    menuRenameInstance = 99
};

/** The toolbar's list of presets, which has a second menu for the right mouse button. */
class PresetComboBox : public juce::ComboBox
{
public:
    std::function<void()> onRightClick;

    void mouseDown (const juce::MouseEvent&) override;
};

/** The editor that both products stand on: toolbar, menus, dialogs, help, scale and the refresh tick.

    A product's constructor adds its controls below the toolbar and ends with reapplyUiScale(). Its destructor begins
    with close(). Everything here belongs to the message thread. */
class VeldenhausEditor : public juce::AudioProcessorEditor,
                         public juce::Slider::Listener,
                         public juce::Button::Listener,
                         public juce::ComboBox::Listener,
                         public juce::ActionListener,
                         private juce::ChangeListener
{
public:
    /** The size is that of the area below the toolbar, at 100 %. */
    explicit VeldenhausEditor (QeltProcessor&, int baseWidth = 400, int baseHeight = 300);
    ~VeldenhausEditor() override;

    //==============================================================================
    /** One tick. A product's override calls this last. It must not call the host, which may answer by closing the
        editor: post such calls. */
    virtual void timerThreadCallback();

    /** Does nothing for a product with a fixed rate. */
    void setFrameRate (int framesPerSecond);
    int getFrameRate() const                    { return refreshThread.getRate(); }

    //==============================================================================
    /** 1.25 and 1.5 are taken as they are, anything else as 1. Resizes the editor, and stores the scale for all
        editors of the product. */
    void setUiScale (float);
    void reapplyUiScale()                       { setUiScale (uiScale); }

    float getUiScale() const                    { return uiScale; }
    int getToolbarHeight() const;
    int scaled (float length) const             { return toPixels (length, uiScale); }

    //==============================================================================
    /** Appends the editor's own items to the product's, and shows the menu at the mouse. */
    virtual void showContextMenu (const juce::MouseEvent&, juce::PopupMenu);

    /** A product handles its own ids, and passes the others on. */
    virtual void handleMenuResult (int id);

    /** Shows any menu. Its result goes to handleMenuResult, if the editor still exists then. */
    void showMenu (juce::PopupMenu, const juce::PopupMenu::Options&);

    void copyStateToClipboard();
    void pasteStateFromClipboard()              { loadStateFromText (juce::SystemClipboard::getTextFromClipboard()); }
    void loadStateFromText (const juce::String&);

    //==============================================================================
    /** Replaces an open dialog. See QeltDialog for the window state. */
    void showDialog (std::unique_ptr<WindowOverlay>, bool resizable = false, const juce::String& windowState = {});

    /** Replaces an open banner. See InfoBanner for the action and the time. */
    void showInfoBanner (juce::Colour, const juce::String& text, const juce::String& action, int milliseconds);
    void hideInfoBanner()                       { infoBanner.reset(); }

    void showMessage (const juce::String& title, const juce::String& message)   { alertBox.show (title, message); }

    /** Shows a message if the result is a failure. Says whether it is a success. */
    bool reportFailure (const juce::Result&);

    /** The product's settings. A missing one reads as empty. Storing writes the file, and reports a failure. */
    juce::String getSetting (const juce::String& section, const juce::String& key) const;
    void storeSetting (const juce::String& section, const juce::String& key, const juce::String& value);

    //==============================================================================
    void paint (juce::Graphics& g) override     { g.fillAll (juce::Colours::black); }
    void resized() override;
    void childrenChanged() override;
    void mouseDown (const juce::MouseEvent&) override;
    bool keyPressed (const juce::KeyPress&) override;
    int getControlParameterIndex (juce::Component&) override;

    /** For a product's controls; the toolbar doesn't use them. */
    void buttonClicked (juce::Button*) override {}
    void comboBoxChanged (juce::ComboBox*) override {}

    void sliderValueChanged (juce::Slider*) override;
    void sliderDragStarted (juce::Slider*) override;
    void sliderDragEnded (juce::Slider*) override;
    void actionListenerCallback (const juce::String& action) override;

protected:
    /** Ends ticks, gestures, menus, requests and dialogs while the product's members still exist. May run twice. */
    void close();

    /** Attaches the slider to the parameter. From then on the slider writes the parameter, as gestures, and follows the
        scale and the user's mouse settings. Showing the parameter's changes is left to the product's tick. */
    void registerSlider (BetterSlider&, int parameterIndex);

    /** Some hosts only hide an editor that the user closes. A product's tick then draws nothing. */
    bool isHiddenByHost() const                 { return hiddenByHost; }

    /** Ends the typing of values into the registered sliders. */
    void lockSliderValueBoxes();

    /** A product passes uiScale on to its own look-and-feels and components, after calling this. */
    virtual void applyScaleToComponents();

    /** Gives the editor its size for uiScale: by default the base size, scaled, and the toolbar. */
    virtual void resizeForScale();

    /** A state that is copied or shared is for the eyes of others. */
    virtual void removePrivateTexts (juce::XmlElement& /*state*/) const {}

    /** Called by each tick, for a product to dim or enable its controls. */
    virtual void updateControlStates() {}

    /** Called by each tick while help is shown. A product adds its own areas after calling this. */
    virtual void registerHelpAreas (DynamicHelpOverlay&);

    QeltProcessor& qeltProcessor;
    PresetStateManager& presetState;
    float uiScale = 1.0f;
    bool showScaleMenu = true;

    LookAndFeelToolbar toolbarLookAndFeel;
    LookAndFeelToolbarAB stateALookAndFeel;
    LookAndFeelToolbarBA stateBLookAndFeel;
    LookAndFeelToolbarSymbol symbolLookAndFeel;
    LookAndFeelOverlay overlayLookAndFeel;
    LookAndFeelContextMenu contextMenuLookAndFeel;

    /** The toolbar is free between the copy buttons and the help button. */
    juce::ToggleButton undoButton, redoButton, previousPresetButton, nextPresetButton, stateAButton, stateBButton,
                       copyAToBButton, copyBToAButton, helpButton, settingsButton, editionButton;
    PresetComboBox presetBox;

private:
    /** Silent while it is disabled. Leaves what lies in another editor to that one's. */
    struct Tooltips : juce::TooltipWindow
    {
        juce::String getTipFor (Component&) override;
    };

    /** Hides the controls until the first ticks have filled them. */
    struct Curtain : juce::Component
    {
        void paint (juce::Graphics& g) override { g.fillAll (juce::Colours::black); }
    };

    const QeltProduct& getProduct() const       { return qeltProcessor.getProduct(); }

    void setUpToolbar();
    void fillPresetBox();
    void updateToolbar();
    void updateSliders();
    void applySliderMouseSettings();
    void showNotices();
    void followHostWindow();
    float readStoredScale (float highest) const;

    /** Nothing of the editor may be used after these two: the host may have closed it. */
    void tellHostOfValues();
    void tellHostOfProgram();
    void endGesture (int parameterId);

    void showPresetMenu();
    void showHelp (bool shouldShow);
    void showSettings();
    void offerNewPreset (const juce::String& name);
    juce::String getStateText() const;
    void applyPresetAction (const juce::String& action);
    void applySettingsAction (const juce::String& action, const SettingsOverlay&);
    void versionCheckFinished (const juce::String& error);
    void changeListenerCallback (juce::ChangeBroadcaster*) override;

    /** The dialog's overlay if it is of this type, else null. */
    template <typename Overlay>
    Overlay* getDialogContent() const
    {
        return dialog != nullptr ? dynamic_cast<Overlay*> (&dialog->getOverlay()) : nullptr;
    }

    const int baseWidth, baseHeight;
    std::vector<BetterSlider*> sliders;
    std::set<int> openGestures;                 // by parameter id
    bool sliderSettingsDirty = true, hiddenByHost = false;
    juce::uint32 lastWindowCheckMs = 0;
    int tickCount = 0, bannerCycle = 0;

    Tooltips tooltipWindow;
    Curtain curtain;
    std::unique_ptr<DynamicHelpOverlay> helpOverlay;
    std::unique_ptr<InfoBanner> infoBanner;
    std::unique_ptr<QeltDialog> dialog;
    AlertBox alertBox { *this };
    KeyboardReturn keyboardReturn { *this };

    VersionCheck versionCheck;
    RefreshThread refreshThread { [this] { timerThreadCallback(); } };
};

} // namespace qelt
