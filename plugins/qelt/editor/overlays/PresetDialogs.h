#pragma once
#include "qelt/editor/overlays/AbstractOverlay.h"

namespace qelt
{

class PresetStateManager;
class QeltProcessor;

/** A message with a button that sends an action, and one that cancels. The editor does what the action asks for. */
class QuestionOverlay : public WindowOverlay
{
public:
    void paint (juce::Graphics&) override;
    void resized() override;

protected:
    /** The confirm button, unscaled. Its top left corner is measured from the bottom right of the margins. */
    struct ButtonPlace
    {
        float fromRight, fromBottom, width, height;
    };

    struct Question
    {
        const char* title;
        juce::String message;
        const char* confirmText;
        const char* action;             // empty for a mere notice, which can't be cancelled
        int width = 360, height = 140;
        ButtonPlace button { 120, 24, 120, 26 };
    };

    explicit QuestionOverlay (const Question&);

    virtual void confirm()                      { close (question.action); }
    virtual int getFirstBaseline() const        { return scaled (30); }

    juce::TextButton confirmButton, cancelButton { "Cancel" };

private:
    const Question question;
};

class OverwriteDefaultPresetOverlay : public QuestionOverlay
{
public:
    OverwriteDefaultPresetOverlay();
};

class RevertDefaultPresetOverlay : public QuestionOverlay
{
public:
    RevertDefaultPresetOverlay();
};

class CannotCreatePresetOverlay : public QuestionOverlay
{
public:
    CannotCreatePresetOverlay();
};

/** The preset that a dialog names. The host may select another one, and another instance may replace this one, before
    the user confirms. */
struct ShownPreset
{
    int slot;
    juce::String name;
};

class DeleteUserPresetOverlay : public QuestionOverlay
{
public:
    explicit DeleteUserPresetOverlay (const ShownPreset&);

    const ShownPreset preset;

    /** The buttons keep the text size of 100 %. */
    void setScale (float) override;

private:
    int getFirstBaseline() const override       { return 30; }
};

//==============================================================================
/** A question with a field for a name. The button needs a name that is free; Return takes any. */
class NameOverlay : public QuestionOverlay
{
public:
    /** Trimmed. */
    juce::String getEnteredName() const         { return nameEditor.getText().trim(); }

    /** Checks the name as if it had been typed. */
    void setEnteredName (const juce::String&);

    void paint (juce::Graphics&) override;
    void resized() override;

protected:
    NameOverlay (const Question&, const juce::String& fieldLabel);

    /** Whether no preset or instance has the name. */
    virtual bool isNameFree (const juce::String& typedName) const = 0;

private:
    void checkName();

    const juce::String label;
    BetterTextEditor nameEditor;
};

class AddUserPresetOverlay : public NameOverlay
{
public:
    explicit AddUserPresetOverlay (const PresetStateManager&);

private:
    bool isNameFree (const juce::String&) const override;

    const PresetStateManager& state;
};

class OverwriteUserPresetOverlay : public NameOverlay
{
public:
    OverwriteUserPresetOverlay (const PresetStateManager&, const ShownPreset&);

    const ShownPreset preset;

private:
    bool isNameFree (const juce::String&) const override;

    const PresetStateManager& state;
};

/** Renames the instance itself. */
class EditInstanceNameOverlay : public NameOverlay
{
public:
    explicit EditInstanceNameOverlay (QeltProcessor&);

private:
    bool isNameFree (const juce::String&) const override;
    void confirm() override;

    QeltProcessor& processor;
};

//==============================================================================
/** Shows a state as text, to be copied or mailed. It sends no action, and stays open. */
class SharePresetOverlay : public WindowOverlay
{
public:
    SharePresetOverlay (const juce::String& productName, const juce::String& stateText);

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    LfTextEditor codeLookAndFeel;
    juce::TextButton copyButton { "Copy to Clipboard" }, mailButton { "Share via e-mail" };
    BetterTextEditor presetNameEditor;
    juce::TextEditor codeEditor;
};

} // namespace qelt
