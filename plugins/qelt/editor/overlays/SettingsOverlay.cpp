/*
 * Shows the settings: a column of tabs beside one section of controls, which is built anew
 * whenever a tab is chosen. Controls for a setting write straight into the page's values and then
 * send an action message, but only if the value has changed. Each control is stored with its
 * unscaled place, from which its bounds are computed at every layout. The buttons for local data
 * do their work here and report the outcome. News of a version check reaches the open section
 * through refresh(), while the search flag and the error stay in the page and outlive a change of
 * tab.
 */
#include "qelt/editor/overlays/SettingsOverlay.h"
#include "qelt/core/NumberText.h"
#include "qelt/core/QeltProcessor.h"
#include "qelt/editor/lookandfeel/Drawing.h"
#include "qelt/editor/overlays/Actions.h"
#include "qelt/editor/overlays/Windows.h"
#include "qelt/editor/support/LocalData.h"
#include "qelt/editor/support/Texts.h"
#include "qelt/editor/support/VersionCheck.h"

namespace qelt
{

/** Makes and owns controls in the page's style. Each is given its place as it is added, and keeps it at all scales. */
class SettingsOverlay::Section : public juce::Component
{
public:
    // The values are held by reference, as the controls must change those of the page and not a
    // copy. The page makes its first section in its constructor's body, when its own members are
    // already set.
    explicit Section (SettingsOverlay& owner)
        : page (owner), values (owner.values), product (owner.processor.getProduct())
    {
    }

    /** Called when the page has news of the version check. */
    virtual void refresh() {}

    // Runs when the page sets the section's bounds. A new section has no size, so its first bounds
    // lead here, and so does a change of scale that alters the size.
    void resized() override
    {
        for (const auto& [control, place] : controls)
        {
            control->setBounds (page.scaled (place.getX()), page.scaled (place.getY()),
                                page.scaled (place.getWidth()), page.scaled (place.getHeight()));

            // A new font on a text editor affects only text inserted later, so the text already
            // there must be given the font of the current scale here.
            if (auto* text = dynamic_cast<juce::TextEditor*> (control.get()))
            {
                text->setScrollBarThickness (page.scaled (8));
                text->applyFontToAllText (page.overlayLookAndFeel.getOverlayFont());
            }
        }
    }

    /** Unscaled, as are all places. */
    static constexpr float width = 325, height = 340;

protected:
    using Place = juce::Rectangle<float>;

    /** From the top of a control to the top of the next: after a heading, and within a group. */
    static constexpr float row = 34, closeRow = 24;

    // A line is 22 high, so a step of row (34) leaves 12 free below it, and one of closeRow (24)
    // leaves 2.
    static Place line (float y, float w = width)        { return { 0, y, w, 22 }; }

    /** For icon buttons; 0 is the one at the right end of the first line. */
    static Place iconPlace (float fromRight)    { return line (0, 26).withX (width - 28 * (fromRight + 1)); }

    // The vector holds pointers, so the returned reference, and those captured by callbacks, still
    // hold when it grows. The look and feel isn't owned and must outlive the control.
    template <typename Control>
    Control& add (Place place, juce::LookAndFeel& lookAndFeel, const juce::String& name = {})
    {
        auto& control = static_cast<Control&> (*controls.emplace_back (std::make_unique<Control>(), place).first);
        control.setName (name);
        control.setLookAndFeel (&lookAndFeel);
        addAndMakeVisible (control);
        return control;
    }

    // Without a look and feel of its own, a heading takes that of the tab buttons. The empty
    // border removes a label's usual indent, so the text starts at the edge of its place.
    void addHeading (Place place, const juce::String& text, juce::LookAndFeel* lookAndFeel = nullptr)
    {
        auto& label = add<juce::Label> (place, lookAndFeel != nullptr ? *lookAndFeel : page.buttonLookAndFeel);
        label.setText (text, juce::dontSendNotification);
        label.setBorderSize ({});
    }

    // A read-only editor serves as a block of wrapped text, flush with the headings as it has
    // neither border nor indents. It has no scroll bars, so textHeight must fit the text unless
    // the caller turns them on, as AboutSection does.
    juce::TextEditor& addText (float y, float textHeight, const juce::String& text)
    {
        auto& block = add<juce::TextEditor> ({ 0, y, width, textHeight }, page.textLookAndFeel);
        block.setMultiLine (true);
        block.setReadOnly (true);
        block.setCaretVisible (false);
        block.setScrollbarsShown (false);
        block.setBorder ({});
        block.setIndents (0, 0);
        block.setFont (page.overlayLookAndFeel.getOverlayFont());
        block.setText (text, false);
        return block;
    }

    juce::Button& addButton (Place place, const juce::String& text, std::function<void()> onClick)
    {
        auto& button = add<juce::TextButton> (place, page.checkboxLookAndFeel, text);
        button.setButtonText (text);
        button.onClick = std::move (onClick);
        return button;
    }

    // The address is copied into the callback, because the callers pass temporaries.
    juce::Button& addLink (Place place, const juce::String& text, const juce::URL& url)
    {
        return addButton (place, text, [url] { openLink (url); });
    }

    // Restyles a button that has already been added. Its text becomes the symbol, but the
    // component name stays as given to add(), for example "Delete".
    void makeIcon (juce::Button& button, Symbol symbol, const juce::String& tooltip)
    {
        button.setLookAndFeel (&page.symbolLookAndFeel);
        button.setButtonText (toText (symbol));
        button.setTooltip (tooltip);
    }

    // The callback keeps a reference to value, which must outlive the box; fields of the page's
    // values do. The initial state is set without notification, so opening a section sends no
    // action.
    juce::Button& addCheckBox (Place place, const juce::String& text, bool& value, const char* action)
    {
        auto& box = add<juce::ToggleButton> (place, page.checkboxLookAndFeel, text);
        box.setButtonText (text);
        box.setToggleState (value, juce::dontSendNotification);
        box.onClick = [this, &box, &value, action] { change (value, box.getToggleState(), action); };
        return box;
    }

    /** A section has at most one group of them. */
    template <typename Value>
    juce::Button& addRadio (Place place, const juce::String& text, Value& value, Value choice, const char* action)
    {
        auto& radio = add<juce::ToggleButton> (place, page.overlayLookAndFeel, text);
        radio.setButtonText (text);
        radio.setRadioGroupId (1);
        // Compared exactly. The scales 1, 1.25 and 1.5 have exact float values, so a stored 1.25
        // selects the second radio. A value that equals none of the choices leaves the whole group
        // off.
        radio.setToggleState (value == choice, juce::dontSendNotification);

        radio.onClick = [this, &radio, &value, choice, action]
        {
            // JUCE can also call this for the radio that a click on another one turns off. Only
            // the one now on may store its choice, or the old choice would be written back.
            if (radio.getToggleState())
                change (value, choice, action);
        };

        return radio;
    }

    /** From 1 up. Storing a value syncs a file, so a drag reports it at its end. */
    juce::Slider& addNumber (Place place, int& value, int highest, int defaultValue, const juce::String& suffix,
                             const char* action)
    {
        auto& slider = add<juce::Slider> (place, page.overlayLookAndFeel);
        slider.setSliderStyle (juce::Slider::LinearBarVertical);
        // A drag changes the value from where it is, instead of jumping to the mouse.
        slider.setSliderSnapsToMousePosition (false);
        slider.setRange (1, highest, 1);
        slider.setDoubleClickReturnValue (true, defaultValue);
        slider.setTextValueSuffix (suffix);
        // Text that can't be read as a number gives the current value back, so such an entry
        // changes nothing.
        slider.valueFromTextFunction = [&slider] (const juce::String& text)
        {
            return readNumber (text).value_or (slider.getValue());
        };
        // Must follow setRange(), since a new slider ranges from 0 to 10 and would clip a value
        // such as 100. No notification is wanted for a value that is merely shown.
        slider.setValue (value, juce::dontSendNotification);

        // The arrow keys change the value without a drag.
        slider.setChangeNotificationOnlyOnRelease (true);
        // Both callbacks may run for one drag. After a drag from 100 to 120 the first call stores
        // 120 and sends the action; the second finds 120 already there and sends nothing.
        slider.onValueChange = slider.onDragEnd = [this, &slider, &value, action]
        {
            change (value, int (slider.getValue()), action);
        };

        return slider;
    }

    // Stores the value before the message is sent, so a listener that reads the page's values
    // finds the new one. An unchanged value sends nothing, which callers rely on when they report
    // the same value twice.
    template <typename Value>
    void change (Value& value, Value newValue, const char* action)
    {
        if (std::exchange (value, newValue) != newValue)
            page.sendActionMessage (action);
    }

    SettingsOverlay& page;
    Values& values;
    const QeltProduct& product;

private:
    std::vector<std::pair<std::unique_ptr<Component>, Place>> controls;
};

//==============================================================================
class SettingsOverlay::SlidersSection : public Section
{
public:
    explicit SlidersSection (SettingsOverlay& owner) : Section (owner)
    {
        addHeading (line (0), "Continuous Drag");
        addRadio (line (row, 110), "Velocity", values.linearDrag, false, actions::changeSliderMode)
            .setTooltip ("Velocity: Control movement depends on mouse speed.");
        // Starts at 110, where the place of "Velocity" ends, so the two share a line.
        addRadio (line (row, 64).withX (110), "Linear", values.linearDrag, true, actions::changeSliderMode)
            .setTooltip ("Linear: Control movement proportional to mouse movement.");

        addHeading (line (2 * row), "Drag Sensitivity");
        addNumber ({ 0, 3 * row, 60, 18 }, values.mouseSensitivity, 200, 100, "%", actions::changeMouseSensitivity)
            .setTooltip ("Linear mode mouse sensivity.");

        addHeading (line (4 * row), "Mouse Configuration");
        // The callback that addCheckBox() installs is replaced below by one that keeps the second
        // control in step.
        auto& box = addCheckBox (line (5 * row), "Invert Left/Right Buttons", values.buttonsInverted,
                                 actions::changeIncrementMode);
        auto& mouse = add<MouseToggleButton> ({ 0, 6 * row, 192, 56 }, page.overlayLookAndFeel);
        mouse.setToggleState (! values.buttonsInverted, juce::dontSendNotification);

        // The two show the same setting.
        const auto invert = [this, &box, &mouse] (bool shouldInvert)
        {
            // Neither call notifies, or each control would trigger the other's callback. The mouse
            // button shows the opposite state: clicked off, it calls invert (true), which ticks
            // the box and stores true.
            box.setToggleState (shouldInvert, juce::dontSendNotification);
            mouse.setToggleState (! shouldInvert, juce::dontSendNotification);
            change (values.buttonsInverted, shouldInvert, actions::changeIncrementMode);
        };

        box.onClick = [invert, &box] { invert (box.getToggleState()); };
        mouse.onClick = [invert, &mouse] { invert (! mouse.getToggleState()); };
    }
};

class SettingsOverlay::GraphicsSection : public Section
{
public:
    explicit GraphicsSection (SettingsOverlay& owner) : Section (owner)
    {
        addHeading (line (0), "User Interface Scale");
        addRadio (line (row), "100%", values.uiScale, 1.0f, actions::changeScale);
        addRadio (line (row + 28), "125%", values.uiScale, 1.25f, actions::changeScale);
        addRadio (line (row + 56), "150%", values.uiScale, 1.5f, actions::changeScale);

        // The radios stand 28 apart at 34, 62 and 90, and the last ends at 112. This gives 2 * 34
        // + 66 = 134 for the heading and 168 for the number.
        constexpr float frameRateY = 2 * row + 66;
        addHeading (line (frameRateY), "Framerate");
        // The user can set the rate only if the product doesn't fix one, which 0 stands for.
        addNumber (line (frameRateY + row, 60), values.frameRate, 100, 25, " FPS", actions::changeFrameRate)
            .setEnabled (product.editor.fixedFrameRate == 0);
    }
};

class SettingsOverlay::ProcessingSection : public Section
{
public:
    explicit ProcessingSection (SettingsOverlay& owner) : Section (owner)
    {
        addHeading (line (0), "Processing");
        // Read once, when the tab is opened; the text doesn't follow later changes of latency or
        // sample rate.
        addText (row, 45, buildProcessingText (page.processor.getReportedLatency(),
                                               page.processor.getPreparedSampleRate()));
        addCheckBox (line (row + 55), "Highest quality rendering", values.highestQuality,
                     actions::changeRenderingQuality);
    }
};

class SettingsOverlay::LocalDataSection : public Section
{
public:
    explicit LocalDataSection (SettingsOverlay& owner) : Section (owner)
    {
        addHeading (line (0), "Local Data Management");
        // At a width of 325, icon 0 starts at 297 and icon 1 at 269. Each is 26 wide, so 2 remain
        // between them.
        makeIcon (addButton (iconPlace (1), "Delete", [this] { askToDelete(); }), Symbol::trash,
                  "Delete the local data of all Veldenhaus plug-ins, including preferences and user presets.");
        makeIcon (addButton (iconPlace (0), "Open", [this] { openFolder(); }), Symbol::openFolder,
                  "View the local data directory in Finder/Explorer.");
        addText (row, 85, "User preferences and presets are saved on your computer as configuration files. "
                          "The local data manager lets you browse, export and import them.\n\n"
                          "These operations affect all Veldenhaus plug-ins, not just "
                              + juce::String (product.name) + ".");

        // Evaluates to 132 for the export and 132 + 24 + 35 + 34 = 225 for the import. The last
        // button then stands at 284 and ends at 306, within the section's height of 340.
        constexpr float exportY = row + 98, importY = exportY + closeRow + 35 + row;
        addHeading (line (exportY), "Local Data Export");
        addText (exportY + closeRow, 30, "Creates a zip file of your Veldenhaus local data (preferences and presets).");
        addButton (line (exportY + closeRow + 35, width - 100), "Export Zip", [this] { chooseExport(); });

        addHeading (line (importY), "Local Data Import");
        addText (importY + closeRow, 30, "Imports a zipped local data package. "
                                         "This operation overwrites any previously present local data.");
        addButton (line (importY + closeRow + 35), "Import Zip", [this] { chooseImport(); });
    }

private:
    using Flags = juce::FileBrowserComponent::FileChooserFlags;

    void chooseFile (const juce::String& title, int flags, std::function<void (const juce::File&)> onChosen)
    {
        fileWindow.show (title, juce::File::getSpecialLocation (juce::File::userDesktopDirectory), "*.zip", flags,
                         std::move (onChosen));
    }

    void chooseExport()
    {
        // Asked before the file window opens, so that the user doesn't pick a file for an export
        // that can't be made.
        if (const auto outcome = data.checkExport(); ! outcome.succeeded)
            return report (outcome);

        chooseFile ("File to be exported", Flags::saveMode | Flags::warnAboutOverwriting, [this] (const auto& file)
        {
            // The comparison ignores case, so "Backup.ZIP" is used as it is. Other names go
            // through withRequiredExtension() first.
            report (data.exportLocalData (file.hasFileExtension (".zip") ? file
                                                                         : withRequiredExtension (file, ".zip")));
        });
    }

    void chooseImport()
    {
        chooseFile ("Select local data package to be imported", Flags::openMode,
                    [this] (const juce::File& file) { report (data.importLocalData (file)); });
    }

    void askToDelete()
    {
        const auto question = "This deletes all settings and presets associated with the user \""
                            + juce::SystemStats::getLogonName() + "\".\n\nDo you really want to proceed?";

        // Two questions in a row: the second is asked only from the answer to the first, and the
        // data is deleted only from the answer to the second.
        alertBox.ask ("Deletion of local data", question, "Yes", [this]
        {
            alertBox.ask ("Confirm deletion of local data", "You are absolutely sure?", "Yes, totally!",
                          [this] { report (data.deleteLocalData()); });
        });
    }

    void openFolder() const
    {
        // Does nothing if the folder doesn't exist, for example because nothing has been stored
        // yet.
        if (data.getFolder().isDirectory())
            data.getFolder().startAsProcess();
    }

    void report (const LocalData::Outcome& outcome)
    {
        // Import and deletion change files that this instance has already read, so both are
        // reloaded before the message appears. This is done for every outcome, failures included.
        page.processor.getPresetState().getSettings().reloadIfChanged();
        page.processor.getGlobalParams().getFile().reloadIfChanged();
        alertBox.show (outcome.title, outcome.message);
    }

    const LocalData data { getUserDataFile() };
    AlertBox alertBox { page };
    FileWindow fileWindow { page };
};

class SettingsOverlay::UpdatesSection : public Section
{
public:
    explicit UpdatesSection (SettingsOverlay& owner) : Section (owner)
    {
        constexpr float buttonsY = row + 45;
        addHeading (line (0), "Product Updates");
        // The section's controls own this editor; the pointer only lets refresh() reach it. It
        // starts empty, because showSection() calls refresh() as soon as the section is built.
        status = &addText (row, 35, {});

        addButton (line (buttonsY), "Check for updates", [this]
        {
            // The flag is set first, as refresh() reads it to show "Searching..." at once. It
            // stays set until setUpdateStatus() clears it.
            page.isSearchingUpdate = true;
            refresh();
            page.sendActionMessage (actions::checkForUpdate);
        });

        download = &addLink (line (buttonsY + closeRow), "Download latest version",
                             juce::URL (product.editor.productPage));
        addHeading (line (buttonsY + closeRow + row), "Automatic Lookups");
        addCheckBox (line (buttonsY + 2 * closeRow + row), "Check for updates (once per day)", values.checkForUpdate,
                     actions::changeCheckForUpdate);
    }

    void refresh() override
    {
        status->setText (page.isSearchingUpdate ? "Searching..." : page.versionCheck.getStatusText (page.updateError),
                         false);
        // The link works after a failed check too, when it isn't known whether there is a newer
        // version.
        download->setEnabled (page.updateError.isNotEmpty() || page.versionCheck.isUpdateAvailable());
    }

private:
    juce::TextEditor* status;
    juce::Button* download;
};

class SettingsOverlay::HelpSection : public Section
{
public:
    explicit HelpSection (SettingsOverlay& owner) : Section (owner)
    {
        addHeading (line (0), "Documentation and Support");
        addLink (line (row), "User manual", juce::URL (product.editor.manual));
        addLink (line (row + closeRow), "Official video tutorial", juce::URL (product.editor.videoTutorial));
        addLink (line (2 * row + closeRow), "Report a bug", juce::URL (product.addresses.bugReport));
        // The subject is added as a parameter of the mail address, so the mail starts with the
        // product's name in it.
        addLink (line (2 * row + 2 * closeRow), "Support",
                 juce::URL ("mailto:" + juce::String (product.addresses.supportMail))
                     .withParameter ("subject", "Technical support for " + juce::String (product.name)));
    }
};

class SettingsOverlay::AboutSection : public Section
{
public:
    explicit AboutSection (SettingsOverlay& owner) : Section (owner)
    {
        add<MakerLogo> ({ 0, 0, 26, 25 }, page.overlayLookAndFeel);
        // Starts at 32, right of the logo, and is 325 - 116 = 209 wide. It so ends at 241, just
        // where the leftmost of the three icons starts.
        addHeading ({ 32, 1, width - 116, 22 }, product.name, &page.bigLabelLookAndFeel);

        makeIcon (addLink (iconPlace (2), "Website", juce::URL (product.editor.productPage)), Symbol::globe,
                  "Veldenhaus website");
        makeIcon (addLink (iconPlace (1), "Facebook", juce::URL (product.addresses.facebook)), Symbol::facebook,
                  "Veldenhaus Facebook page");
        makeIcon (addLink (iconPlace (0), "Twitter", juce::URL (product.addresses.twitter)), Symbol::twitter,
                  "Veldenhaus @ Twitter");

        auto& text = addText (row, height - row, buildAboutText (product, getFormatName()));
        // Undoes the setting of addText(), as this text may be longer than the 340 - 34 = 306 that
        // remain below the first line.
        text.setScrollbarsShown (true);
        text.setBorder (juce::BorderSize (page.scaled (2)));
    }

private:
    // Formats not listed, such as the standalone one, give an empty text and not null.
    const char* getFormatName() const
    {
        switch (page.processor.wrapperType)
        {
            case juce::AudioProcessor::wrapperType_VST:         return "VST2";
            case juce::AudioProcessor::wrapperType_VST3:        return "VST3";
            case juce::AudioProcessor::wrapperType_AudioUnit:   return "AU";
            case juce::AudioProcessor::wrapperType_AAX:         return "AAX";
            default:                                            return "";
        }
    }
};

//==============================================================================
SettingsOverlay::SettingsOverlay (QeltProcessor& owner, VersionCheck& check, const Values& initialValues)
    : WindowOverlay ("SETTINGS", 460, 360), processor (owner), versionCheck (check), values (initialValues)
{
    // Indexed by Tab, so the order must match that of the enum, or a button would open another
    // section than it names.
    const char* const names[] = { "Sliders", "Graphics", "Processing", "Local Data", "Updates", "Help", "About" };

    for (int i = 0; i < numTabs; ++i)
    {
        auto& tab = tabButtons[size_t (i)];
        tab.setName (names[i]);
        tab.setButtonText (names[i]);
        tab.setLookAndFeel (&buttonLookAndFeel);
        // A click must not flip the state by itself, or a click on the open tab would make it look
        // closed. showSection() alone sets it.
        tab.setClickingTogglesState (false);
        tab.onClick = [this, i] { showSection (Tab (i)); };
        addAndMakeVisible (tab);
    }

    // Added after the tabs, and so drawn over them, but hidden until the version check has been
    // consulted. The comparison has to come before the question whether there is an update.
    addChildComponent (updateBadge);
    versionCheck.compareWithLatestVersion();
    updateBadge.setVisible (versionCheck.isUpdateAvailable());
    // Needed before the constructor ends, since resized() and setUpdateStatus() use the section
    // without a test for null.
    showSection (lastTab);
}

// Defined here because a unique_ptr needs the complete Section to delete it, and that class is
// defined only in this file.
SettingsOverlay::~SettingsOverlay() = default;

std::unique_ptr<SettingsOverlay::Section> SettingsOverlay::makeSection (Tab tab)
{
    switch (tab)
    {
        case sliders:       return std::make_unique<SlidersSection> (*this);
        case graphics:      return std::make_unique<GraphicsSection> (*this);
        case processing:    return std::make_unique<ProcessingSection> (*this);
        case localData:     return std::make_unique<LocalDataSection> (*this);
        case updates:       return std::make_unique<UpdatesSection> (*this);
        case help:          return std::make_unique<HelpSection> (*this);
        default:            return std::make_unique<AboutSection> (*this);
    }
}

// Also rebuilds the section if its tab is already open, so the controls take up the current values
// again.
void SettingsOverlay::showSection (Tab tab)
{
    for (int i = 0; i < numTabs; ++i)
        tabButtons[size_t (i)].setToggleState (i == tab, juce::dontSendNotification);

    lastTab = tab;
    // The new section is complete before the old one is deleted. The tab button whose click may
    // have led here belongs to the page and isn't deleted with it.
    section = makeSection (tab);
    // Called from here and not by the section's constructor, from which an override in a further
    // subclass would not be reached.
    section->refresh();
    addAndMakeVisible (*section);
    // The page's size hasn't changed, so JUCE makes no such call by itself and the new section
    // would stay without bounds.
    resized();
}

// Ends a search, whichever tab is open; sections without news to show inherit an empty refresh().
// The error and the flag are stored first, because refresh() reads them.
void SettingsOverlay::setUpdateStatus (const juce::String& error)
{
    updateError = error;
    isSearchingUpdate = false;
    updateBadge.setVisible (versionCheck.isUpdateAvailable());
    section->refresh();
}

void SettingsOverlay::resized()
{
    textLookAndFeel.scale = checkboxLookAndFeel.scale = scale;

    // The step is scaled first and then multiplied, so rounding can't make the gaps between tabs
    // differ.
    for (int i = 0; i < numTabs; ++i)
        tabButtons[size_t (i)].setBounds (scaled (15), scaled (15) + i * scaled (23), scaled (100), scaled (22));

    // Placed from the Updates button, which must have its bounds by now. At 100 % that button,
    // fifth in the column, is at 15 + 4 * 23 = 107, which puts the badge at 113.
    updateBadge.setBounds (scaled (66), tabButtons[updates].getY() + scaled (6), scaled (10), scaled (10));
    section->setBounds (scaled (120), scaled (15), scaled (Section::width), scaled (Section::height));
}

} // namespace qelt
