// qelt-gallery FOLDER: pictures of all that the QELT editors share, and of all controls that the look-and-feels of the
// products draw, at their three sizes. It needs a display.
#include "common/SafeFile.h"
#include "kelvor/lookandfeel/LookAndFeels.h"
#include "kelvor/meters/Meter.h"
#include "lumen/lookandfeel/Variants.h"
#include "qelt/editor/lookandfeel/Drawing.h"
#include "qelt/editor/overlays/PresetDialogs.h"
#include "qelt/testing/TestEditor.h"
#include "testing/WidgetTesting.h"
#include <iostream>

using namespace qelt;
using testEditor::findWindow, widgetTesting::find;

namespace
{

/** What a look-and-feel is meant for. */
enum Controls
{
    // Each value is a bit of its own, so the kinds of a row can be combined: buttons | toggles is
    // 3.
    buttons = 1, toggles = 2, comboBoxes = 4, labels = 8, textFields = 16, knobs = 32, sliders = 64, tabs = 128,
    menuBars = 256,

    // ControlRow makes no control for these two bits; they only choose its text. When both are
    // set, symbols wins.
    symbols = 512, rulers = 1024    // in place of the texts
};

/** Three controls of each kind in a row: enabled, pressed and disabled. Knobs, sliders and combo boxes also differ in
    their values. */
class ControlRow : public juce::Component
{
public:
    // Positions are counted at scale 1 and turned into pixels only when a control gets its bounds.
    // Each control takes 85 and a gap of 5, a knob 100 and the gap. Buttons therefore stand at 5,
    // 95 and 185, and toggles after them start at 275. The kinds follow the order of the list
    // below, whatever order the caller names them in. The coordinates in GalleryTest.cpp depend on
    // all of this.
    ControlRow (juce::LookAndFeel& lookAndFeel, juce::Colour backgroundToUse, int kinds, float scale)
        : background (backgroundToUse)
    {
        const auto text = (kinds & symbols) != 0 ? toText (Symbol::gear)
                        : juce::String ((kinds & rulers) != 0 ? "Ruler" : "Quality");
        float x = 5, height = 22;

        for (const int kind : { buttons, toggles, comboBoxes, labels, textFields, knobs, sliders, tabs, menuBars })
        {
            // A kind whose bit isn't set gets no round at all, so it leaves no gap in the row.
            for (int state = 0; state < 3 && (kinds & kind) != 0; ++state)
            {
                // The array owns the control from here on; addAndMakeVisible() only refers to it.
                auto& control = *controls.add (makeControl (kind, text));
                const float width = kind == knobs ? 100 : 85, controlHeight = kind == knobs ? 100 : 22;
                addAndMakeVisible (control);
                control.setBounds (toPixels (x, scale), toPixels (5, scale), toPixels (width, scale),
                                   toPixels (controlHeight, scale));
                control.setEnabled (state < 2);
                x += width + 5;
                height = juce::jmax (height, controlHeight);

                // Sliders get 0, 5 and 10, the two ends and the middle of the range that
                // makeSlider() sets. Combo boxes get their second, third and fourth item, which is
                // why makeControl() has to add at least four.
                if (auto* slider = dynamic_cast<juce::Slider*> (&control))
                    slider->setValue (5.0 * state);
                else if (auto* box = dynamic_cast<juce::ComboBox*> (&control))
                    box->setSelectedItemIndex (state + 1, juce::dontSendNotification);

                // Of the kinds here only text and toggle buttons are a juce::Button. The middle
                // one is switched on as well as held down, so its picture shows both at once.
                if (auto* button = dynamic_cast<juce::Button*> (&control); button != nullptr && state == 1)
                {
                    button->setToggleState (true, juce::dontSendNotification);
                    // Set by hand, since the row is never put on the desktop and gets no mouse
                    // events.
                    button->setState (juce::Button::buttonDown);
                }
            }
        }

        // Children without a look-and-feel of their own take their parent's, so one call reaches
        // all controls. The row doesn't own the look-and-feel, which has to outlive it.
        setLookAndFeel (&lookAndFeel);
        // x already includes the gap after the last control, and the height gets 5 above and 5
        // below. With the eight kinds of "lumen" the row is 2210 by 110 at scale 1: the first 5,
        // seven kinds of 270 and 315 for the knobs.
        setSize (toPixels (x, scale), toPixels (height + 10, scale));
    }

    void paint (juce::Graphics& g) override     { g.fillAll (background); }

private:
    // Gives a new control that the caller has to own. The kind is a single bit, not a combination;
    // textFields has no case of its own and lands in the default.
    static Component* makeControl (int kind, const juce::String& text)
    {
        switch (kind)
        {
            case buttons:   return new juce::TextButton (text);
            case toggles:   return new juce::ToggleButton (text);
            case labels:    return new juce::Label ({}, text);
            case knobs:     return makeSlider (juce::Slider::RotaryVerticalDrag, juce::Slider::TextBoxBelow, text);
            case sliders:   return makeSlider (juce::Slider::LinearHorizontal, juce::Slider::NoTextBox, text);
            // Without a model the bar has no menus, so only its empty bar is drawn.
            case menuBars:  return new juce::MenuBarComponent();

            case comboBoxes:
            {
                auto* box = new juce::ComboBox();
                // The IDs start at 1, since a combo box keeps 0 for having nothing selected.
                box->addItemList ({ text, text, text, text }, 1);
                return box;
            }

            case tabs:
            {
                auto* bar = new juce::TabbedButtonBar (juce::TabbedButtonBar::TabsAtTop);
                bar->addTab (text, juce::Colours::darkgrey, -1);
                return bar;
            }

            default:
            {
                auto* field = new juce::TextEditor();
                // The field itself stays empty, so the text appears as a grey placeholder.
                field->setTextToShowWhenEmpty (text, juce::Colours::grey);
                return field;
            }
        }
    }

    // A slider has no text of its own to set, so the caption travels as the component's name,
    // where a look-and-feel can read it.
    static Component* makeSlider (juce::Slider::SliderStyle style, juce::Slider::TextEntryBoxPosition textBox,
                                  const juce::String& caption)
    {
        auto* slider = new juce::Slider (style, textBox);
        slider->setName (caption);
        slider->setRange (0, 10, 0.1);
        return slider;
    }

    const juce::Colour background;
    // Owns what makeControl() gave. As a member it is destroyed before the Component base, so the
    // controls leave the row while it still exists as a component.
    juce::OwnedArray<Component> controls;
};

// Writes the pictures for one scale. The methods share one processor and one editor, and some
// build on what an earlier one left: drawToolbarAndMenus() saves the user preset that
// drawDialogs() works with and finally deletes. Whatever is to be drawn ends up in save(), which
// throws when it is absent or can't be written, and that ends the whole run.
class Gallery
{
public:
    Gallery (const juce::File& folderToFill, float scaleToUse) : folder (folderToFill), scale (scaleToUse)
    {
        editor.setUiScale (scale);
        // Without style flags the window gets no title bar.
        editor.addToDesktop (0);
        editor.setVisible (true);
        editor.tick (4);
    }

    void drawLookAndFeels()
    {
        const juce::Colour dark (0xff000000), light (0xffeeeeee), legend (0xff3a3d44);
        drawRow<LookAndFeelToolbar> ("toolbar", dark, buttons | toggles | comboBoxes | labels);
        drawRow<LookAndFeelToolbarAB> ("toolbar-ab", dark, toggles);
        drawRow<LookAndFeelToolbarBA> ("toolbar-ba", dark, toggles);
        drawRow<LookAndFeelToolbarSymbol> ("toolbar-symbol", dark, buttons | toggles | symbols);
        drawRow<LookAndFeelOverlay> ("overlay", light, buttons | toggles | comboBoxes | textFields);
        drawRow<LookAndFeelOverlayCheckbox> ("overlay-checkbox", light, toggles);
        drawRow<LookAndFeelOverlayComboButton> ("overlay-combo-button", light, buttons);
        drawRow<LookAndFeelOverlaySymbol> ("overlay-symbol", light, buttons | toggles | symbols);
        drawRow<LookAndFeelOverlayButton> ("overlay-button", light, buttons | toggles | labels);
        drawRow<LookAndFeelOverlayButtonDark> ("overlay-button-dark", legend, buttons);
        drawRow<LfTextEditor> ("overlay-text", light, labels | textFields);
        drawRow<LookAndFeelContextMenu> ("context-menu", dark, buttons | toggles | comboBoxes | labels);

        drawRow<lumen::LookAndFeelCustom> ("lumen", legend,
                                           buttons | toggles | comboBoxes | labels | knobs | sliders | tabs | menuBars);
        // The same look-and-feel as for "lumen", but with "Ruler" as the buttons' text. It needs a
        // name of its own, or it would replace that picture.
        drawRow<lumen::LookAndFeelCustom> ("lumen-ruler", legend, buttons | rulers);
        drawRow<lumen::LookAndFeelGRSlider> ("lumen-gr-slider", legend, knobs);
        drawRow<lumen::LookAndFeelComboButton> ("lumen-combo-button", legend, buttons);
        drawRow<lumen::LookAndFeelComboButtonRight> ("lumen-combo-button-right", legend, buttons);
        drawRow<lumen::LookAndFeelColourComboButton> ("lumen-colour-combo-button", legend, buttons);
        drawRow<lumen::LookAndFeelStyleComboButton> ("lumen-style-combo-button", legend, buttons | comboBoxes);
        drawRow<lumen::LookAndFeelComboButtonRightSmall> ("lumen-small", legend,
                                                          buttons | toggles | comboBoxes | labels);
        drawRow<lumen::LookAndFeelCustomSymbol> ("lumen-symbol", legend, buttons | toggles | labels | symbols);
        drawRow<lumen::LookAndFeelArbiter> ("lumen-arbiter", legend, buttons | toggles | symbols);
        drawRow<lumen::LookAndFeelNakedButton> ("lumen-naked", legend, buttons | comboBoxes | labels | knobs);
        drawRow<lumen::LookAndFeelNakedButtonSymbol> ("lumen-naked-symbol", legend, buttons | symbols);

        const juce::Colour olive (0xff292d12);
        drawRow<kelvor::LookAndFeelCustom> ("kelvor", olive,
                                            buttons | toggles | comboBoxes | labels | knobs | tabs | menuBars);
        drawRow<kelvor::LookAndFeelChickenHead> ("kelvor-chicken-head", olive, knobs);
        drawRow<kelvor::LookAndFeelGreyButton> ("kelvor-grey", olive, buttons | toggles);
        drawRow<kelvor::LookAndFeelNakedButton> ("kelvor-naked", olive, buttons | labels);
    }

    /** Kelvor's meter with what its editor doesn't show: two needles from the left, 8 dB, and a sign for the mouse. */
    void drawMeter()
    {
        // The parts are declared before the meter and so outlive it, which matters because the
        // meter only refers to its children.
        kelvor::GRMeterScaleVU dialScale;
        kelvor::GRMeterVU needles;
        kelvor::GRMeterBackground control;
        juce::Component meter;
        // The snapshot of an opaque component has no alpha channel, so anything the parts leave
        // clear comes out black.
        meter.setOpaque (true);
        meter.setSize (toPixels (262, scale), toPixels (176, scale));

        // Later children lie in front, so the needles are drawn over the scale and the control
        // over both.
        for (auto* part : std::initializer_list<ScalableComp*> { &dialScale, &needles, &control })
        {
            meter.addAndMakeVisible (part);
            part->setScale (scale);
            part->setBounds (meter.getLocalBounds());
        }

        // Scale and needles are separate components and don't know of each other. They need the
        // same range and sweep, or the needles would point at the wrong marks.
        for (auto* view : std::initializer_list<kelvor::DialView*> { &dialScale, &needles })
        {
            view->setRange (-8, 0);
            view->setSweep (100, false);
        }

        dialScale.setTexts ({ "dB", "GAIN REDUCTION", "TOTAL GAIN" });
        needles.setChannelVisible (1, true);

        // The first round sets the needles to -5 and -3 dB, the second to -3 and -1 dB. The
        // needles thus end on less reduction than updatePeaks() was called with before.
        for (const float peak : { 2.0f, 0.0f })
        {
            needles.setGainDb (-3 - peak);
            needles.setGainDb (-1 - peak, 1);
            needles.updatePeaks();
        }

        control.arrowColour = juce::Colours::white;
        control.setSelectedIndex (0, 2);
        // The handler is called directly, as no real pointer is over a meter that isn't on the
        // desktop.
        control.mouseMove (widgetTesting::makeEvent (control, 0));
        save ("kelvor-meter", &meter);

        // In other colours, with room around it.
        dialScale.scaleColour = juce::Colours::white;
        needles.meterColour = juce::Colours::limegreen;

        // Values, peaks and the sign stay as they were for the first picture. Both views get equal
        // margins to stay in line with each other, while the control keeps the whole area.
        for (auto* view : std::initializer_list<kelvor::DialView*> { &dialScale, &needles })
            view->setMargins ({ toPixels (20, scale), toPixels (30, scale), 0, toPixels (10, scale) });

        save ("kelvor-meter-inset", &meter);
    }

    /** What no component draws by itself. */
    void drawItemsAndTooltips()
    {
        LookAndFeelOverlay overlay;
        LookAndFeelContextMenu contextMenu;
        // The look-and-feels are called without a component here, so they need the scale before
        // anything is measured or drawn.
        overlay.scale = contextMenu.scale = scale;

        const int width = toPixels (200, scale), height = toPixels (22, scale), numItems = 5;
        juce::Image items (juce::Image::RGB, width, numItems * height, true);
        juce::Graphics g (items);
        overlay.drawPopupMenuBackground (g, width, items.getHeight());

        for (int i = 0; i < numItems; ++i)
        {
            // Item 0 is plain, 1 a separator, 2 inactive, 3 chosen, and 4 has a submenu in place
            // of a shortcut. At scale 1 each is 22 pixels high, so item 3 covers the rows 66 to
            // 87; GalleryTest.cpp looks at row 70.
            const bool isSeparator = i == 1, isActive = i != 2, isChosen = i == 3, hasSubMenu = i == 4;
            overlay.drawMenuItem (g, width, height, isSeparator, isActive, isChosen, isChosen, hasSubMenu, "Quality",
                                  hasSubMenu ? "" : "Ctrl+Q", nullptr, nullptr);
            // This moves the origin relative to where it is, so the steps add up and each item can
            // be drawn at 0, 0.
            g.setOrigin (0, height);
        }

        save ("overlay-menu-items", items);

        const juce::String text = "Quality and speed of the processing";
        // Only the size is used, so the position and the area to fit into can stay empty.
        const auto bounds = contextMenu.getTooltipBounds (text, {}, {});
        juce::Image tooltip (juce::Image::RGB, bounds.getWidth(), bounds.getHeight(), true);
        juce::Graphics tooltipGraphics (tooltip);
        contextMenu.drawTooltip (tooltipGraphics, text, bounds.getWidth(), bounds.getHeight());
        save ("context-menu-tooltip", tooltip);
    }

    void drawToolbarAndMenus()
    {
        // The name holds the scale, as in "(125)", so the presets of the three scales differ.
        // Saving comes first, since the later pictures and dialogs are to have a user preset.
        processor.getPresetState().saveAsUserPreset ("Warm Bus Glue, Slow Release (" + getPercent() + ")");
        // Changed after saving, so this value is not part of the preset.
        processor.setParameterValue (testEditor::gain, 0.7f);
        editor.tick();
        save ("editor", &editor);

        editor.showInfoBanner (juce::Colour (0xff9acd32),
                               "Version 9.9.9 now available! Click here to open the product page.", {}, 0);
        save ("banner", &find<InfoBanner> (editor));

        // Each menu has to be gone before the next one opens, or findWindow() could give the old
        // one. Dismissing alone may leave work in the message queue, so that is run as well.
        const auto saveMenu = [this] (const char* name)
        {
            save (name, findWindow<juce::Component> ("menu"));
            juce::PopupMenu::dismissAllActiveMenus();
            runPendingMessages();
        };

        auto& presetBox = find<PresetComboBox> (editor);
        editor.mouseDown (widgetTesting::makeEvent (editor, widgetTesting::right));
        saveMenu ("menu-context");
        presetBox.onRightClick();
        saveMenu ("menu-preset-commands");
        presetBox.showPopup();
        saveMenu ("menu-preset-list");
    }

    void drawDialogs()
    {
        const std::pair<const char*, int> dialogs[] = {
            { "create", menuSaveAsUserPreset }, { "overwrite", menuOverwriteUserPreset },
            { "delete", menuDeleteUserPreset }, { "share", menuShareState }, { "save-default", menuSaveAsDefault },
            { "revert-default", menuRevertDefault }, { "rename", menuRenameInstance }
        };

        for (const auto& [name, id] : dialogs)
        {
            // The ID is handled as if it had been chosen in a menu. No dialog is closed in
            // between, so findWindow() has to find the newest one.
            editor.handleMenuResult (id);
            save ("dialog-" + juce::String (name), findWindow<QeltDialog>());
        }

        // Shown directly, so the user slots needn't be filled up for it.
        editor.showDialog (std::make_unique<CannotCreatePresetOverlay>());
        save ("dialog-no-slot", findWindow<QeltDialog>());

        auto& state = processor.getPresetState();
        // The galleries of all scales share one home folder. Without this the next one would start
        // with the preset of this one.
        state.deleteUserPreset (testEditor::firstUserSlot, state.getProgramName (testEditor::firstUserSlot));
    }

    void drawSettings()
    {
        // Written before the dialog opens, so its pages find the result of an update check.
        processor.getPresetState().getSettings().setSetting ("last_update_check", "version", "9.9.9");
        processor.getPresetState().getSettings().setSetting ("last_update_check", "time", "1");
        find<juce::Button> (editor, "Settings").onClick();
        auto& dialog = *findWindow<QeltDialog>();

        // "Local Data" has to stay last, because its page must be open for the "Delete" button
        // below. Its picture is called "settings-local-data-100.png" at scale 1.
        for (const juce::String tab : { "Sliders", "Graphics", "Processing", "Updates", "Help", "About", "Local Data" })
        {
            find<juce::Button> (dialog, tab).onClick();
            save ("settings-" + tab.toLowerCase().replace (" ", "-"), &dialog);
        }

        find<juce::Button> (dialog, "Delete").onClick();
        save ("alert", findWindow<juce::AlertWindow>());
    }

    void drawHelp()
    {
        DynamicHelpTip tip (editor);
        const auto text = HelpTexts (testEditor::product).find ("presetManagement");
        // The target area is given here, so nothing has to hover over the editor.
        tip.show ({ { 50, 3, 200, 22 }, {}, HelpSide::below }, text, scale);
        save ("help-tip", &tip);
    }

private:
    // The look-and-feel is declared before the row and so destroyed after it, as ControlRow
    // requires. Its scale is set before the row is made, since controls may ask for sizes as soon
    // as they are laid out.
    template <typename LookAndFeel>
    void drawRow (const juce::String& name, juce::Colour background, int kinds)
    {
        LookAndFeel lookAndFeel;
        lookAndFeel.scale = scale;
        ControlRow row (lookAndFeel, background, kinds, scale);
        save ("controls-" + name, &row);
    }

    // 1.25 gives "125". This is the ending of all file names and is also used in the preset's
    // name.
    juce::String getPercent() const             { return juce::String (toPixels (100, scale)); }

    // Takes the pointer from findWindow() as it is: null means that a window didn't open, and the
    // error then names the missing picture. The snapshot is rendered from the component, not
    // copied from the screen, so windows in front of it don't matter.
    void save (const juce::String& name, juce::Component* component)
    {
        if (component == nullptr)
            throw std::runtime_error (name.toStdString() + " did not appear");

        save (name, component->createComponentSnapshot (component->getLocalBounds()));
    }

    void save (const juce::String& name, const juce::Image& picture)
    {
        // The PNG is complete in memory before the file is touched.
        juce::MemoryOutputStream png;
        juce::PNGImageFormat().writeImageToStream (picture, png);
        const auto file = folder.getChildFile (name + "-" + getPercent() + ".png");

        if (const auto result = common::replaceFile (file, png.getData(), png.getDataSize()); result.failed())
            throw std::runtime_error (result.getErrorMessage().toStdString());
    }

    const juce::File folder;
    const float scale;
    // Has to be declared before the editor, which refers to it and must be destroyed first.
    testEditor::Processor processor;
    testEditor::Editor editor { processor };
};

} // namespace

int main (int argc, char** argv)
{
    // An argument with a leading dash counts as an option, so "--help" prints the usage instead of
    // creating a folder. Wrong use gives 2, a failed picture 1.
    if (argc != 2 || argv[1][0] == '-' || std::getenv ("DISPLAY") == nullptr)
    {
        std::cerr << "usage: qelt-gallery FOLDER\nIt needs a display; without one, start it with xvfb-run.\n";
        return 2;
    }

    // Declared first so that JUCE is shut down only after all components and images are gone.
    const juce::ScopedJuceInitialiser_GUI juce;
    const auto folder = juce::File::getCurrentWorkingDirectory().getChildFile (argv[1]);
    folder.createDirectory();

    // The editor stores settings and presets, which mustn't be the user's.
    const auto home = juce::File::createTempFile ("");
    // Has to happen before the first Gallery, since its processor and editor are made in the
    // constructor. createTempFile() only picks an unused name and creates nothing.
    setenv ("HOME", home.getFullPathName().toRawUTF8(), 1);
    int exitCode = 0;

    try
    {
        // Each round has a fresh processor and editor. They are destroyed at its end, also when an
        // exception leaves the loop, so nothing uses the home folder any more when it is deleted
        // below.
        for (const float scale : { 1.0f, 1.25f, 1.5f })
        {
            Gallery gallery (folder, scale);
            gallery.drawLookAndFeels();
            gallery.drawMeter();
            gallery.drawItemsAndTooltips();
            gallery.drawToolbarAndMenus();
            gallery.drawDialogs();
            gallery.drawSettings();
            gallery.drawHelp();
        }
    }
    catch (const std::exception& error)
    {
        std::cerr << "qelt-gallery: " << error.what() << "\n";
        exitCode = 1;
    }

    home.deleteRecursively();
    return exitCode;
}
