/*
 * Builds the dialogs about presets and names. A question keeps its texts and its action; the
 * confirm button goes through the virtual confirm(), which closes the dialog with that action,
 * while Cancel closes it without one. Dialogs with a name field check the text at each change and
 * ask the subclass whether the name is free before they enable the button. The share dialog stands
 * apart: it sends no action, and rebuilds its text from the state it was given.
 */
#include "qelt/editor/overlays/PresetDialogs.h"
#include "qelt/core/Instances.h"
#include "qelt/core/QeltProcessor.h"
#include "qelt/editor/overlays/Actions.h"
#include "qelt/editor/overlays/Windows.h"
#include "qelt/editor/support/Texts.h"

namespace qelt
{

// The question is copied, but its title, button text and action are bare pointers, so these must
// be literals or constants that outlive the dialog.
QuestionOverlay::QuestionOverlay (const Question& q)
    : WindowOverlay (q.title, q.width, q.height), confirmButton (q.confirmText), question (q)
{
    // This makes both buttons visible, so hiding Cancel for an empty action has to come after it.
    for (auto* button : { &confirmButton, &cancelButton })
    {
        button->setLookAndFeel (&overlayLookAndFeel);
        addAndMakeVisible (button);
    }

    // "Cancel" stands to the left, and so has the keyboard in a dialog without a text field.
    cancelButton.setVisible (*q.action != 0);
    cancelButton.onClick = [this] { close(); };
    // The call is made at the click and is virtual, so an override such as that of
    // EditInstanceNameOverlay is reached.
    confirmButton.onClick = [this] { confirm(); };
}

void QuestionOverlay::paint (juce::Graphics& g)
{
    WindowOverlay::paint (g);
    drawShadowedTextLine (g, question.message, getMargin(), getFirstBaseline(), getWidth() - scaled (30));
}

void QuestionOverlay::resized()
{
    // At 100 % the default place in a width of 360 with margin m starts at 240 - m and ends at 360
    // - m, on the margin. The place { 105, 23, 110, 26 } is wider than its distance from the
    // right, so it ends 5 beyond that line.
    const auto& place = question.button;
    confirmButton.setBounds (getWidth() - getMargin() - scaled (place.fromRight),
                             getHeight() - getMargin() - scaled (place.fromBottom),
                             scaled (place.width), scaled (place.height));
    // Placed from the confirm button, so that must have its bounds first. Cancel is 80 wide and
    // ends 2 before it.
    cancelButton.setBounds (confirmButton.getX() - scaled (80) - scaled (2), confirmButton.getY(),
                            scaled (80), confirmButton.getHeight());
}

OverwriteDefaultPresetOverlay::OverwriteDefaultPresetOverlay()
    : QuestionOverlay ({ "OVERWRITE DEFAULT PRESET",
                         "You are about to overwrite the default preset. Are you sure?\n"
                         "(the default preset can be reset to factory any time).",
                         "Yes, overwrite", actions::overwriteDefaultPreset, 330, 140 })
{
}

RevertDefaultPresetOverlay::RevertDefaultPresetOverlay()
    : QuestionOverlay ({ "REVERT DEFAULT PRESET",
                         "You are about to revert your default preset back to the factory setting, are you sure?",
                         "Yes, Delete", actions::revertDefaultPreset, 360, 140, { 105, 23, 110, 26 } })
{
}

// The empty action hides Cancel, so "Ok" is the only button and closes the dialog.
CannotCreatePresetOverlay::CannotCreatePresetOverlay()
    : QuestionOverlay ({ "ALL USER PRESET SLOTS IN USE",
                         "All available preset slots are already in use. "
                         "You'll have to delete at least one preset before creating a new one.",
                         "Ok", "", 320, 110, { 80, 22, 80, 22 } })
{
}

// The action is a mere text and names no preset. The copy in preset tells which slot and name the
// user was asked about.
DeleteUserPresetOverlay::DeleteUserPresetOverlay (const ShownPreset& shown)
    : QuestionOverlay ({ "DELETE USER PRESET", "You are about to delete \"" + shown.name + "\", are you sure?",
                         "Yes, Delete", actions::deleteUserPreset, 320, 110, { 105, 23, 110, 26 } }),
      preset (shown)
{
}

void DeleteUserPresetOverlay::setScale (float newScale)
{
    // The order matters: the base call comes first, so that nothing in it can replace the text
    // scale set after it. At 150 % the confirm button is 165 wide instead of 110, with its text
    // still at 100 %.
    QuestionOverlay::setScale (newScale);
    overlayLookAndFeel.scale = 1.0f;
}

//==============================================================================
NameOverlay::NameOverlay (const Question& q, const juce::String& fieldLabel) : QuestionOverlay (q), label (fieldLabel)
{
    nameEditor.setLookAndFeel (&overlayLookAndFeel);
    nameEditor.setInputRestrictions (maxNameLength, nameCharacters);
    // Only runs on later changes, when the subclass is complete; checkName() needs its
    // isNameFree().
    nameEditor.onTextChange = [this] { checkName(); };

    // The trimmed name is tested, so Return does nothing in a field that holds only spaces.
    nameEditor.onReturnKey = [this]
    {
        if (getEnteredName().isNotEmpty())
            confirm();
    };

    addAndMakeVisible (nameEditor);
    // An explicit order puts the field before the buttons, which have none, so the keyboard starts
    // here and not at Cancel.
    nameEditor.setExplicitFocusOrder (1);
    // The field is empty at first. checkName() can't be called here instead, since isNameFree() is
    // still pure virtual while this constructor runs.
    confirmButton.setEnabled (false);
}

void NameOverlay::setEnteredName (const juce::String& name)
{
    // No change message is sent, so onTextChange stays silent and checkName() is called below.
    // Subclasses may call this from their constructors, once the members that their isNameFree()
    // reads are set.
    nameEditor.setText (name, false);
    nameEditor.moveCaretToEnd();
    checkName();
}

void NameOverlay::checkName()
{
    confirmButton.setEnabled (getEnteredName().isNotEmpty() && isNameFree (nameEditor.getText()));
}

void NameOverlay::paint (juce::Graphics& g)
{
    QuestionOverlay::paint (g);
    drawShadowedTextBox (g, label, { getMargin(), scaled (67), scaled (110), scaled (21) },
                         overlayLookAndFeel.getOverlayFont());
}

/** Centres one line of text in a field of the dialogs' usual height. */
static void layOutNameField (juce::TextEditor& field, juce::Rectangle<int> bounds, const juce::Font& font)
{
    // The font is applied to the text already there, so this has to be repeated at each change of
    // scale.
    field.setBounds (bounds);
    field.setIndents (4, 0);
    field.setJustification (juce::Justification::centredLeft);
    field.applyFontToAllText (font);
}

void NameOverlay::resized()
{
    QuestionOverlay::resized();
    // The field is 230 wide but starts 232 before the right margin, so it ends 2 short of it.
    layOutNameField (nameEditor, { getWidth() - scaled (232) - getMargin(), scaled (66), scaled (230), scaled (20) },
                     overlayLookAndFeel.getOverlayFont());
}

AddUserPresetOverlay::AddUserPresetOverlay (const PresetStateManager& stateToUse)
    : NameOverlay ({ "CREATE USER PRESET", "You are about to create a new global user preset.", "Create preset",
                     actions::addUserPreset }, "New preset name:"),
      state (stateToUse)
{
}

bool AddUserPresetOverlay::isNameFree (const juce::String& name) const
{
    // Trimmed like getEnteredName(), so "Bass " counts as taken if "Bass" exists.
    return ! state.presetNameExists (name.trim());
}

OverwriteUserPresetOverlay::OverwriteUserPresetOverlay (const PresetStateManager& stateToUse, const ShownPreset& shown)
    : NameOverlay ({ "OVERWRITE USER PRESET", "You are about to overwrite the user preset.", "Overwrite preset",
                     actions::overwriteUserPreset }, "New preset name:"),
      preset (shown), state (stateToUse)
{
    // The preset's own name passes isNameFree(), so unless it is blank the dialog opens with the
    // button enabled.
    setEnteredName (preset.name);
}

bool OverwriteUserPresetOverlay::isNameFree (const juce::String& name) const
{
    // Keeping the name is allowed though it exists, as this is the preset to be overwritten. For
    // "Lead", both "Lead" and "Lead " pass, while "Bass" passes only if no preset has it.
    return name.trim() == preset.name.trim() || ! state.presetNameExists (name.trim());
}

EditInstanceNameOverlay::EditInstanceNameOverlay (QeltProcessor& instance)
    : NameOverlay ({ "RENAME INSTANCE", "Rename this specific plugin instance.", "Rename Instance",
                     actions::renameInstance }, "Instance name:"),
      processor (instance)
{
    setEnteredName (processor.getInstanceName());
}

bool EditInstanceNameOverlay::isNameFree (const juce::String& name) const
{
    return Instances::get().isInstanceNameFree (name);
}

void EditInstanceNameOverlay::confirm()
{
    // The name is read and applied before the base closes the dialog and sends the action, so
    // whoever handles the action finds the instance renamed.
    processor.renameInstance (getEnteredName());
    NameOverlay::confirm();
}

//==============================================================================
SharePresetOverlay::SharePresetOverlay (const juce::String& productName, const juce::String& stateText)
    : WindowOverlay ("SHARE PRESET", 440, 370)
{
    presetNameEditor.setInputRestrictions (maxNameLength, nameCharacters);
    presetNameEditor.setTextToShowWhenEmpty ("Preset Name (optional)", juce::Colour (0xff808080));

    // The state text is captured as a copy, because the parameter is gone when the user types.
    // Each change builds the text from that original and not from the editor, so earlier names
    // don't pile up in it.
    presetNameEditor.onTextChange = [this, stateText]
    {
        codeEditor.setText (buildShareText (stateText, presetNameEditor.getText()));
    };

    copyButton.onClick = [this]
    {
        codeEditor.setHighlightedRegion ({ 0, codeEditor.getTotalNumChars() - 1 });
        juce::SystemClipboard::copyTextToClipboard (codeEditor.getText());
    };

    // The text is read at the click, so the mail includes a preset name entered by then.
    mailButton.onClick = [this, productName] { openLink (makeShareMail (productName, codeEditor.getText())); };

    // The list needs its type spelled out, since the controls are of different classes.
    for (auto* control : std::initializer_list<Component*> { &presetNameEditor, &copyButton, &mailButton })
    {
        control->setLookAndFeel (&overlayLookAndFeel);
        addAndMakeVisible (control);
    }

    // This look and feel is declared before the editor in the class, and so is destroyed after it.
    codeEditor.setLookAndFeel (&codeLookAndFeel);
    codeEditor.setMultiLine (true);
    codeEditor.setReadOnly (true);
    codeEditor.setSelectAllWhenFocused (true);
    codeEditor.setText (stateText);
    addAndMakeVisible (codeEditor);
}

void SharePresetOverlay::paint (juce::Graphics& g)
{
    WindowOverlay::paint (g);
    drawShadowedTextLine (g, "Copy & paste the following code to share or recall the current plug-in state.",
                          scaled (15), scaled (30), getWidth() - scaled (30));
    drawShadowedTextLine (g, "Optional: By specifying a preset name, this code will automatically try to create a user "
                             "preset (when pasted).", scaled (15), scaled (49), getWidth() - scaled (30));
}

void SharePresetOverlay::resized()
{
    layOutNameField (presetNameEditor, { scaled (15), scaled (75), getWidth() - scaled (30), scaled (20) },
                     overlayLookAndFeel.getOverlayFont());

    // With a width of 440 each button gets (440 - 45) / 2 = 197: the first spans 15 to 212, the
    // second 227 to 424.
    copyButton.setBounds (scaled (15), getHeight() - scaled (41), (getWidth() - scaled (45)) / 2, scaled (26));
    mailButton.setBounds (copyButton.getBounds().withX (copyButton.getRight() + scaled (15)));

    codeEditor.setBounds (scaled (12), scaled (104), getWidth() - scaled (24), scaled (215));
    codeEditor.setScrollBarThickness (scaled (8));
    codeEditor.applyFontToAllText (getRegularFont (13 * scale));
}

} // namespace qelt
