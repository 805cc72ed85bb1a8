#pragma once
#include "lumen/editor/LumenState.h"
#include "qelt/editor/overlays/Windows.h"
#include <juce_gui_extra/juce_gui_extra.h>

namespace qelt::lumen
{

/** The weightings by their kinds, with the current one ticked. The function may be called after the menu's owner is
    gone. */
juce::PopupMenu createWeightingMenu (LumenProcessor&, const std::function<void (int weighting)>& onChoice);

/** Colours slope programs. Its token types are those of juce::CPlusPlusCodeTokeniser. */
class JavascriptTokeniser : public juce::CodeTokeniser
{
public:
    int readNextToken (juce::CodeDocument::Iterator&) override;
    juce::CodeEditorComponent::ColourScheme getDefaultColourScheme() override;
};

/** Shows the program of the current weighting. The user copies one into a slot of their own, and edits it there.

    The host may close the editor at any time, so the project keeps what isn't saved yet as a draft. */
class EditSlopeWindow : public WindowOverlay,
                        private juce::Timer
{
public:
    /** The attribute of the host's project with the place and size of the dialog. */
    static constexpr auto windowStateAttribute = "slopeEditor";

    explicit EditSlopeWindow (LumenProcessor&);
    ~EditSlopeWindow() override;

    void userTriedToClose() override;
    void setScale (float) override;
    void resized() override;

private:
    /** JUCE's doesn't repaint the column of a hidden scroll bar when the text changes, so no text may stand there. */
    struct CodeView : juce::CodeEditorComponent
    {
        using CodeEditorComponent::CodeEditorComponent;
        void paint (juce::Graphics&) override;
    };

    void updateFromWeighting();
    void selectWeighting (int);
    void testProgram();
    bool store (int weighting, const juce::String& program);
    std::optional<int> findFreeUserSlot();
    juce::String getProgramText (int weighting);

    /** The name and the code as they are stored. */
    juce::String getShownProgram() const;

    /** Calls the function at once if all is saved, or else if the user agrees to lose the changes. */
    void leaveProgram (std::function<void()> next);
    void discardChanges();
    void keepDraft();
    juce::String getDraftAttribute (int weighting) const    { return "slopeDraft_" + processor.slopeKey (weighting); }

    /** Tells whether another instance has stored another program. */
    juce::String getFingerprint();

    void showMenu();
    void copyProgram();
    void deleteProgram();
    void saveProgram();
    void timerCallback() override;

    LumenProcessor& processor;
    int shownWeighting = 0;         // the buttons act on this one, even if the host has chosen another meanwhile
    juce::String savedProgram;
    juce::String original;          // the fingerprint of the program that the shown one was made from

    LookAndFeelOverlayComboButton comboLookAndFeel;
    juce::TextButton menuButton { "Slopes" }, copyButton { "Copy" }, deleteButton { "Delete" }, saveButton { "Save" },
                     helpButton { "Help" };
    BetterTextEditor nameField;
    JavascriptTokeniser tokeniser;
    juce::CodeDocument document;
    CodeView codeView { document, &tokeniser };
    juce::Label statusLabel { "Status" };
    AlertBox alertBox { *this };
};

} // namespace qelt::lumen
