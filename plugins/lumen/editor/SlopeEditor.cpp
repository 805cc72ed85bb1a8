/*
 * Offers the weightings as a menu, colours the slope programs, and lets the user view, copy, edit,
 * save and delete them. The window compares the fields with savedProgram to find unsaved changes,
 * and keepDraft writes those into the project, from the timer and once more on destruction.
 * Closing, copying and choosing from the menu go through leaveProgram, which asks before changes
 * are lost. After a switch, updateFromWeighting loads the program again, and any draft of it on
 * top. A stored program is a line with the name mark and the name, followed by the code.
 */
#include "lumen/editor/SlopeEditor.h"
#include "lumen/engine/SlopeProgram.h"
#include "lumen/engine/Weighting.h"
#include "qelt/core/NumberText.h"
#include "qelt/editor/lookandfeel/Drawing.h"

namespace qelt::lumen
{

// The menu items hold their own copies of onChoice, so the menu may outlive this call and the
// caller's function object.
juce::PopupMenu createWeightingMenu (LumenProcessor& processor, const std::function<void (int)>& onChoice)
{
    const auto& parameter = processor.getParams().getParameter (fftWeighting);
    const int current = parameter.getIntValue();

    // The ranges include both ends. The last column is the part of a weighting's name that the
    // title already tells, so add() cuts it out, whatever its case. Weighting 0 is in no group and
    // stands at the top level.
    const struct { const char* title; int first, last; const char* needless; } groups[] =
    {
        { "Slope",              1,  16, "slope " },
        { "Cinema Weighting",   17, 18, " weighting" },
        { "SPL Weighting",      19, 22, "-weighting" },
        { "Loudness Weighting", 23, 25, " weighting" },
        { "Groove Geometry",    26, 27, "" },
        { "User Defined",       firstUserWeighting, parameter.getMaximumAsInt(), "" },
    };

    const auto add = [&] (juce::PopupMenu& menu, int weighting, const juce::String& needless)
    {
        const auto name = getWeightingName (processor, weighting);
        menu.addItem (needless.isEmpty() ? name : name.replace (needless, "", true), true, weighting == current,
                      [=] { onChoice (weighting); });
    };

    juce::PopupMenu menu;
    add (menu, 0, {});

    for (const auto& [title, first, last, needless] : groups)
    {
        juce::PopupMenu group;

        // Empty user slots are left out. If all are empty the group has no items, and the submenu
        // is dropped below.
        for (int weighting = first; weighting <= last; ++weighting)
            if (weighting < firstUserWeighting || processor.hasUserSlopeScript (weighting))
                add (group, weighting, needless);

        // The tick of the current item is hidden inside its submenu, so the title is marked too:
        // for weighting 20, "SPL Weighting" gets the "> ", because 20 lies within 19 to 22.
        if (group.getNumItems() > 0)
            menu.addSubMenu (juce::String (current >= first && current <= last ? "> " : "") + title, group);
    }

    return menu;
}

//==============================================================================
using Cpp = juce::CPlusPlusCodeTokeniser;

static bool isWordCharacter (juce::juce_wchar c)
{
    // Whatever lies beyond ASCII counts as part of a word, and so does '$', which JavaScript
    // allows in identifiers.
    return juce::CharacterFunctions::isLetterOrDigit (c) || c == '_' || c == '$' || c > 127;
}

static int readWord (juce::CodeDocument::Iterator& source)
{
    // Besides reserved words these are names of objects that programs use, such as Math and Lumen.
    // The comparison heeds case, so "math" is a plain identifier.
    static const juce::StringArray keywords { "if", "do", "for", "new", "var", "else", "null", "true", "this", "Math",
                                              "break", "false", "while", "Lumen", "return", "typeof", "continue",
                                              "S_Biquad", "function" };
    juce::String word;

    while (isWordCharacter (source.peekNextChar()))
        word += source.nextChar();

    return keywords.contains (word) ? Cpp::tokenType_keyword : Cpp::tokenType_identifier;
}

// Each call has to consume at least one character unless the text is at its end, or the editor
// would get no further. The order of the tests matters: numbers come before operators and
// punctuation, since '-' and '.' can begin either.
int JavascriptTokeniser::readNextToken (juce::CodeDocument::Iterator& source)
{
    using Functions = juce::CppTokeniserFunctions;
    source.skipWhitespace();
    const auto first = source.peekNextChar();
    const auto isAmong = [first] (juce::StringRef characters) { return characters.text.indexOf (first) >= 0; };

    if (first == 0)
        return Cpp::tokenType_error;

    // When no number follows, parseNumber puts the source back to where it was, so a lone '-' or
    // '.' still reaches the operator and punctuation tests below.
    if (isAmong ("0123456789.-"))
        if (const int number = Functions::parseNumber (source); number != Cpp::tokenType_error)
            return number;

    if (isAmong ("\"'"))
    {
        Functions::skipQuotedString (source);
        return Cpp::tokenType_string;
    }

    if (isWordCharacter (first))
        return readWord (source);

    // From here on the first character is consumed, and peekNextChar() gives the second one.
    source.skip();

    if (first == '/' && source.peekNextChar() == '/')
    {
        source.skipToEndOfLine();
        return Cpp::tokenType_comment;
    }

    if (first == '/' && source.peekNextChar() == '*')
    {
        source.skip();
        Functions::skipComment (source);
        return Cpp::tokenType_comment;
    }

    // An operator of several characters is as many tokens of one colour; only "--" must not end as a number's sign.
    if (first == '-')
        Functions::skipIfNextCharMatches (source, '-');

    return isAmong ("()[]{}") ? Cpp::tokenType_bracket
         : isAmong (",:;.") ? Cpp::tokenType_punctuation
         : isAmong ("?~-+/!%*=&^|<>") ? Cpp::tokenType_operator : Cpp::tokenType_error;
}

juce::CodeEditorComponent::ColourScheme JavascriptTokeniser::getDefaultColourScheme()
{
    // The editor uses a token type as an index into the scheme, so the order must be that of the
    // Cpp::tokenType constants: error is 0, comment 1, keyword 2, and so on.
    static constexpr std::pair<const char*, juce::uint32> types[] =
    {
        { "Error", 0xffff0000 },    { "Comment", 0xff8b008b },    { "Keyword", 0xff0000ff }, { "Operator", 0xff000000 },
        { "Identifier", 0xff000000 }, { "Integer", 0xff555555 },  { "Float", 0xff555555 },   { "String", 0xffff8c00 },
        { "Bracket", 0xff000000 },  { "Punctuation", 0xff000000 }
    };

    juce::CodeEditorComponent::ColourScheme scheme;

    for (const auto& [name, argb] : types)
        scheme.set (name, juce::Colour (argb));

    return scheme;
}

//==============================================================================
void EditSlopeWindow::CodeView::paint (juce::Graphics& g)
{
    // The background is filled before the clip region shrinks, so the scroll bar's column is
    // painted too, while the text drawn afterwards stays out of it.
    g.fillAll (findColour (backgroundColourId));
    g.reduceClipRegion (getLocalBounds().withTrimmedRight (getScrollbarThickness()));
    CodeEditorComponent::paint (g);
}

EditSlopeWindow::EditSlopeWindow (LumenProcessor& owner)
    : WindowOverlay ("SLOPE FUNCTION EDITOR", 600, 400), processor (owner)
{
    const auto addIconButton = [this] (juce::TextButton& button, Symbol symbol, std::function<void()> onClick)
    {
        button.setButtonText (toText (symbol));
        button.setLookAndFeel (&symbolLookAndFeel);
        button.onClick = std::move (onClick);
        addAndMakeVisible (button);
    };

    // A copy moves the window on to another slot, so unsaved changes are asked about first. Saving
    // and deleting act on the shown program itself.
    addIconButton (copyButton, Symbol::addCircle, [this] { leaveProgram ([this] { copyProgram(); }); });
    addIconButton (deleteButton, Symbol::openTrash, [this] { deleteProgram(); });
    addIconButton (saveButton, Symbol::disk, [this] { saveProgram(); });
    addIconButton (helpButton, Symbol::helpCircle, [] { openLink (juce::URL (lumenProduct.editor.manual)); });

    menuButton.setLookAndFeel (&comboLookAndFeel);
    menuButton.getProperties().set ("opensMenu", true);
    menuButton.onClick = [this] { showMenu(); };
    addAndMakeVisible (menuButton);

    for (auto* part : std::initializer_list<Component*> { &nameField, &codeView, &statusLabel })
    {
        part->setLookAndFeel (&overlayLookAndFeel);
        addAndMakeVisible (part);
    }

    statusLabel.setColour (juce::Label::textColourId, juce::Colour (0xff555555));
    nameField.setInputRestrictions (32, "1234567890abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ []()-+,.-_");
    nameField.setTextToShowWhenEmpty ("Slope Name", juce::Colour (0xff808080));

    // The menu button follows the name as it is typed. An empty name leaves the last text there,
    // so the button doesn't go blank.
    nameField.onTextChange = [this]
    {
        if (! nameField.isEmpty())
            menuButton.setButtonText (nameField.getText());
    };

    // The line ends must be set before the first load, because the text of the document is
    // compared with savedProgram and stored as it is.
    document.setNewLineCharacters ("\n");
    updateFromWeighting();
    startTimer (100);
}

EditSlopeWindow::~EditSlopeWindow()
{
    // Catches what was typed since the last tick of the timer. After a save or a discard there is
    // no difference, and the draft is emptied instead.
    keepDraft();
}

void EditSlopeWindow::setScale (float newScale)
{
    comboLookAndFeel.scale = newScale;
    codeView.setFont (getMonospaceFont (17 * newScale));
    codeView.setScrollbarThickness (toPixels (10, newScale));
    nameField.applyFontToAllText (getRegularFont (14 * newScale));
    WindowOverlay::setScale (newScale);
}

void EditSlopeWindow::resized()
{
    // The second row, with delete, name and save, is there only for the user's programs. Without
    // it the code moves up from 76 to 43, so a change of visibility must be followed by resized().
    const int left = scaled (6), height = scaled (26), codeTop = scaled (deleteButton.isVisible() ? 76 : 43);

    menuButton.setBounds (left, scaled (10), getWidth() - scaled (42), height);
    copyButton.setBounds (menuButton.getRight() + scaled (2), scaled (10), scaled (30), height);
    deleteButton.setBounds (left, scaled (43), scaled (30), height);
    // Ends where the menu button does: at scale 1 and a width of 600 that is 40 + 524 = 564, as is
    // 6 + 558 above.
    nameField.setBounds (scaled (40), scaled (43), getWidth() - scaled (76), height);
    saveButton.setBounds (copyButton.getBounds().withY (nameField.getY()));
    codeView.setBounds (left, codeTop, getWidth() - scaled (12), getHeight() - codeTop - scaled (29));
    statusLabel.setBounds (left, codeView.getBottom() + scaled (5), getWidth() - scaled (38), scaled (20));
    helpButton.setBounds (statusLabel.getRight() + scaled (2), statusLabel.getY(), scaled (24), scaled (20));
}

void EditSlopeWindow::timerCallback()
{
    if (auto* dialog = findParentComponentOfClass<QeltDialog>())
        processor.setProjectAttribute (windowStateAttribute, dialog->getWindowStateAsString());

    keepDraft();
}

//==============================================================================
juce::String EditSlopeWindow::getProgramText (int weighting)
{
    return weighting < firstUserWeighting ? SlopeCalculator::getBuiltInProgram (weighting)
                                          : getUserSlopeCode (processor, weighting);
}

std::optional<int> EditSlopeWindow::findFreeUserSlot()
{
    // Gives the lowest free slot, or nothing when all are taken. testProgram() disables the copy
    // button in that case.
    const int last = processor.getParams().getParameter (fftWeighting).getMaximumAsInt();

    for (int weighting = firstUserWeighting; weighting <= last; ++weighting)
        if (! processor.hasUserSlopeScript (weighting))
            return weighting;

    return {};
}

void EditSlopeWindow::updateFromWeighting()
{
    shownWeighting = processor.getParams().getParameter (fftWeighting).getIntValue();
    const bool isUsers = shownWeighting >= firstUserWeighting;

    menuButton.setButtonText (getWeightingName (processor, shownWeighting));
    nameField.setText (isUsers ? processor.getUserSlopeName (shownWeighting) : juce::String(), false);
    codeView.loadContent (getProgramText (shownWeighting));
    codeView.setReadOnly (! isUsers);
    // Read back from the fields, not from the storage, so that whatever loading alters doesn't
    // pass for an edit. This and the fingerprint must be taken before a draft goes in, or the
    // draft would count as saved.
    savedProgram = getShownProgram();
    original = getFingerprint();
    const auto draft = processor.getProjectAttribute (getDraftAttribute (shownWeighting));

    if (draft.isNotEmpty())
    {
        // The draft may be older than the stored program. With the fingerprint from its own time,
        // saveProgram() can tell that another instance has stored something since.
        original = processor.getProjectAttribute (getDraftAttribute (shownWeighting) + "_of");
        // Undoes getShownProgram(): if the mark is followed by "Tilt", a line end and the code,
        // "Tilt" goes into the name field, and all after the first line end into the editor.
        nameField.setText (draft.upToFirstOccurrenceOf ("\n", false, false)
                                .fromFirstOccurrenceOf (slopeNameMark, false, false));
        codeView.loadContent (draft.fromFirstOccurrenceOf ("\n", false, false));
    }

    for (auto* part : std::initializer_list<Component*> { &nameField, &deleteButton, &saveButton })
        part->setVisible (isUsers);

    testProgram();
    resized();

    // An error from testProgram() takes precedence over this notice.
    if (draft.isNotEmpty() && statusLabel.getText().isEmpty())
        statusLabel.setText ("These changes aren't saved yet.", juce::dontSendNotification);
}

void EditSlopeWindow::testProgram()
{
    std::vector<double> results;
    juce::String error;
    // Runs the program at four points merely to get its error message. The results are dropped,
    // and an empty error clears the status line.
    SlopeCalculator::evaluate ({ 10.0, 100.0, 1000.0, 10000.0 }, results, 1000.0, 3.0, document.getAllContent(), error);
    statusLabel.setText (error, juce::dontSendNotification);
    copyButton.setEnabled (findFreeUserSlot().has_value());
}

void EditSlopeWindow::selectWeighting (int weighting)
{
    // The window may be deleted while setChoice() runs, so no member may be touched before self
    // has been checked.
    const SafePointer self (this);
    setChoice (processor, fftWeighting, weighting);

    if (self != nullptr)
        updateFromWeighting();
}

/** Shows a failure. The editor finds the new program in the settings by itself. */
bool EditSlopeWindow::store (int weighting, const juce::String& program)
{
    const auto result = processor.setUserSlopeScript (weighting, program);

    if (result.failed())
        statusLabel.setText (result.getErrorMessage(), juce::dontSendNotification);

    return result.wasOk();
}

//==============================================================================
juce::String EditSlopeWindow::getShownProgram() const
{
    // The name has to stay on the first line, since a draft is split at the first line end. The
    // name field's permitted characters include none.
    return slopeNameMark + nameField.getText() + "\n" + document.getAllContent();
}

void EditSlopeWindow::leaveProgram (std::function<void()> next)
{
    if (getShownProgram() == savedProgram)
        return next();

    alertBox.ask ("Unsaved Changes", "Discard the changes to " + menuButton.getButtonText().quoted() + "?",
                  "Yes, Discard", [this, next]
    {
        // Must come before next(), which may close the window or show another program: the draft
        // would otherwise stay in the project and return with this slope.
        discardChanges();
        next();
    });
}

void EditSlopeWindow::discardChanges()
{
    // Nothing is stored here. The shown text is merely declared the saved one, so keepDraft()
    // empties the draft, and later ticks don't write it again.
    savedProgram = getShownProgram();
    keepDraft();
}

void EditSlopeWindow::keepDraft()
{
    // The attributes belong to shownWeighting, so a draft must be kept or dropped before that
    // changes. Without a difference both are emptied, which updateFromWeighting() takes as no
    // draft.
    const auto program = getShownProgram();
    const bool isDraft = program != savedProgram;
    processor.setProjectAttribute (getDraftAttribute (shownWeighting), isDraft ? program : juce::String());
    processor.setProjectAttribute (getDraftAttribute (shownWeighting) + "_of", isDraft ? original : juce::String());
}

juce::String EditSlopeWindow::getFingerprint()
{
    // Hashes what is stored now, not what the window shows, so the value changes when any instance
    // stores another program in this slot.
    return juce::String::toHexString (processor.getUserSlopeScript (shownWeighting).hashCode64());
}

void EditSlopeWindow::userTriedToClose()
{
    leaveProgram ([this] { close(); });
}

void EditSlopeWindow::showMenu()
{
    // The menu is asynchronous and may outlive the window, hence the SafePointer in place of this.
    auto menu = createWeightingMenu (processor, [self = SafePointer (this)] (int weighting)
    {
        if (self != nullptr)
            self->leaveProgram ([=] { self->selectWeighting (weighting); });
    });

    menu.setLookAndFeel (&comboLookAndFeel);
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (menuButton)
                            .withStandardItemHeight (scaled (26)));
}

void EditSlopeWindow::copyProgram()
{
    const auto slot = findFreeUserSlot();
    // Takes the stored program, not the text in the editor: changes that the user has just agreed
    // to discard may still stand there.
    auto program = getProgramText (shownWeighting);

    // The built-in slopes share a program, to which the weighting gives the number. The user's have none to give.
    if (shownWeighting < firstUserWeighting)
        program = program.replace ("Lumen.slope_dB_Oct",
                                   formatNumber (Weighting::fromParameter (shownWeighting).decibelsPerOctave, 1));

    if (slot && store (*slot, slopeNameMark + ("\n" + program)))
    {
        // The project may still have a draft for a program that somebody else has deleted there.
        processor.setProjectAttribute (getDraftAttribute (*slot), {});
        // Comes after the draft is cleared, because updateFromWeighting() would lay an old draft
        // over the new copy.
        selectWeighting (*slot);
    }
}

void EditSlopeWindow::deleteProgram()
{
    if (document.getNumCharacters() == 0)
        return;

    // The weighting is captured when the question is asked, so the answer deletes the slope that
    // the question named.
    alertBox.ask ("Delete Slope", "Delete " + getWeightingName (processor, shownWeighting).quoted()
                                  + "? All projects that use it lose it.",
                  "Yes, Delete", [this, weighting = shownWeighting]
    {
        if (store (weighting, {}))
        {
            // Drops the draft while shownWeighting still names the deleted slot. If store() fails,
            // its message is shown and the program stays as it is.
            discardChanges();
            selectWeighting (0);
        }
    });
}

/** A program that fails is kept all the same. */
void EditSlopeWindow::saveProgram()
{
    testProgram();

    if (document.getNumCharacters() == 0)
        return;

    const auto save = [this]
    {
        // The fields are read when save runs, which after a question is at the time of the answer.
        // On a failure savedProgram stays as it was, so the text still counts as unsaved and is
        // kept as a draft.
        if (const auto program = getShownProgram(); store (shownWeighting, program))
        {
            savedProgram = program;
            // Without the new fingerprint, the next save would take this one for a change made
            // elsewhere.
            original = getFingerprint();
        }
    };

    // A question is needed only if the slot holds a program other than the one this text was made
    // from. If it was emptied elsewhere, there is nothing to overwrite.
    if (getFingerprint() == original || ! processor.hasUserSlopeScript (shownWeighting))
        return save();

    alertBox.ask ("Overwrite Slope", getWeightingName (processor, shownWeighting).quoted()
                                         + " has been changed elsewhere since you opened it. Overwrite it?",
                  "Yes, Overwrite", save);
}

} // namespace qelt::lumen
