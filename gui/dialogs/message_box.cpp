#include "gui/dialogs/message_box.h"
#include "foundation/text/exception.h"
#include "gui/controls/button.h"
#include "gui/controls/scroller_container.h"
#include "gui/core/layout.h"
#include "gui/core/styles.h"

namespace {

// A bitmap, a message and a row of buttons.
class ZMessageDialog : public ZControl {
public:
    ZMessageDialog(ZControl* owner, const ZString& title, ZCaption message, ZStdBitmap bitmap)
        : ZControl(nullptr, {})
    {
        MakeTopLevelWindow(owner, title);
        windowFlags.queryResizability = windowFlags.autoSaveState = false;
        windowFlags.resizable = {false, false};
        titleButtons = {false, false, false, false, false};

        m_buttons = &AddLayout<ZSideLayout>(ZSide::Bottom);
        AddLayout<ZSideLayout>(ZSide::Left).Add<ZStatic>("Image", MakeMessageIcon(bitmap)).captionAlpha = 255;

        maximalSize.width = MaxWidth;
        ZControlStyle style = GetDrawerStyle();
        const int32_t room = std::min(message.Measure(style).width, ScaleLength(MaxWidth - BesideText));
        message.placement = ZPlace_Center;
        if (message.textFlags == ZText_OneLine)
            message.textFlags = ZText_Wrapped;
        // A message that would push the buttons off the screen scrolls.
        const int32_t maxTextHeight = GetWorkAreaSizeScaled().height * 2 / 3;
        const bool scrolls = maxTextHeight > 0 && message.MeasureHeight(style, room) > ScaleLength(maxTextHeight);
        SetPlacementSize({room + ScaleLength(BesideText), 1});
        ZStatic& info = scrolls ? AddScrollingText(std::move(message), maxTextHeight) : AddText(std::move(message));
        info.name = "Info";
        info.captionAlpha = 255;
    }

    // The button is a ZStdButton or a ZCaption.
    template <class Face> ZButton& AddButton(const Face& face, int32_t result, bool isDefault)
    {
        auto& button = m_buttons->Add<ZButton>("Button" + ZString::FromInt(std::ssize(m_buttons->GetMembers())), face);
        button.minimalClientSize.height = 24;
        button.modalValue = result;
        if (isDefault) {
            button.MakeDefault();
            button.SetFocus();
        }
        return button;
    }

    template <class Face> ZButton& AddAnswer(const Face& face, int32_t result, bool isDefault)
    {
        ZButton& button = AddButton(face, result, isDefault);
        button.colorize = isDefault ? ZRecommendedColor : ZDiscouragedColor;
        return button;
    }

protected:
    bool ProcessMouseEvent(ZControl* child, const ZInputEvent& event) override
    {
        return (m_viewer && m_viewer->ScrollByKey(event)) || ZControl::ProcessMouseEvent(child, event);
    }

private:
    // Design pixels: of the window, and what the bitmap and the borders take of it.
    static constexpr int32_t MaxWidth = 800;
    static constexpr int32_t BesideText = 100;

    ZStatic& AddText(ZCaption message)
    {
        auto* text = new ZStatic(this, {}, std::move(message), true);
        text->plastic = true;
        text->layoutBorder = {10, 10};
        text->minimalClientSize.width = 150;
        SetClientControl(text);
        return *text;
    }

    ZStatic& AddScrollingText(ZCaption message, int32_t height)
    {
        m_viewer = new ZTextViewer(this, "viewer", std::move(message));
        m_viewer->controlType = ZControlType::NoBackground;
        m_viewer->minimalClientSize = {MaxWidth - BesideText, height};
        SetClientControl(m_viewer);
        return m_viewer->GetText();
    }

    ZLayout* m_buttons;
    // Null for a message that fits.
    ZTextViewer* m_viewer = nullptr;
};

ZString Or(const ZString& title, const char* standard)
{
    return title.IsEmpty() ? standard : title;
}

void ShowMessage(ZControl* owner, const ZString& title, ZCaption message, ZStdBitmap bitmap, ZStdButton button)
{
    ZMessageDialog box(owner, title, std::move(message), bitmap);
    box.AddButton(button, ZModal_Ok, true);
    box.ShowModal();
}

class QuestionBox : public ZMessageDialog {
public:
    QuestionBox(ZControl* owner, const ZString& title, ZCaption question)
        : ZMessageDialog(owner, Or(title, "Question"), std::move(question), ZStdBitmap::Question)
    {
        windowFlags.closeOnEscape = false;
    }
};

}

ZCaption MakeMessageIcon(ZStdBitmap bitmap)
{
    ZCaption caption;
    caption.SetStdBitmap(bitmap);
    caption.placement = ZPlace_Center;
    return caption;
}

void ShowErrorMessage(ZControl* owner, ZCaption message, const ZString& title)
{
    ShowMessage(owner, Or(title, "Error"), std::move(message), ZStdBitmap::Exclamation, ZStdButton::Close);
}

void ShowInformationMessage(ZControl* owner, ZCaption message, const ZString& title)
{
    ShowMessage(owner, Or(title, "Information"), std::move(message), ZStdBitmap::Notice, ZStdButton::Close);
}

void ShowInformation(ZControl* owner, ZCaption message, const ZString& title)
{
    ShowMessage(owner, Or(title, "Information"), std::move(message), ZStdBitmap::Notice, ZStdButton::Ok);
}

bool AskYesNo(ZControl* owner, ZCaption question, bool yesIsDefault, const ZString& title)
{
    QuestionBox box(owner, title, std::move(question));
    box.AddAnswer(ZStdButton::Yes, ZModal_Yes, yesIsDefault);
    box.AddAnswer(ZStdButton::No, ZModal_No, !yesIsDefault);
    return box.ShowModal() == ZModal_Yes;
}

ZModalResult AskYesNoCancel(ZControl* owner, ZCaption question, ZModalResult defaultButton, const ZString& title)
{
    QuestionBox box(owner, title, std::move(question));
    box.windowFlags.closeOnEscape = true;
    box.AddAnswer(ZStdButton::Yes, ZModal_Yes, defaultButton == ZModal_Yes);
    box.AddAnswer(ZStdButton::No, ZModal_No, defaultButton == ZModal_No);
    box.AddAnswer(ZStdButton::Cancel, ZModal_Cancel, defaultButton == ZModal_Cancel);
    const int32_t result = box.ShowModal();
    return result == ZModal_None ? ZModal_Cancel : ZModalResult(result);
}

ZYesNoIgnore AskYesNoIgnore(ZControl* owner, ZCaption question, ZYesNoIgnore defaultButton, const ZString& title)
{
    using enum ZYesNoIgnore;
    QuestionBox box(owner, title, std::move(question));
    // The tints go against the default here: where Enter would say yes, the box warns of it.
    const bool warns = defaultButton == Yes;
    box.AddButton(ZStdButton::Yes, ZModal_Yes, defaultButton == Yes).colorize
        = warns ? ZDiscouragedColor : ZRecommendedColor;
    box.AddButton(ZStdButton::No, ZModal_No, defaultButton == No).colorize
        = warns ? ZRecommendedColor : ZDiscouragedColor;
    box.AddButton(ZCaption("Ignore", ZStdIcon::Help), ZModal_Ok, defaultButton == Ignore);
    const int32_t result = box.ShowModal();
    return result == ZModal_Yes ? Yes : result == ZModal_Ok ? Ignore : No;
}

std::optional<int32_t> AskQuestion(ZControl* owner, ZCaption question, const std::array<ZCaption, 3>& buttons,
    int32_t defaultIndex, const ZString& title)
{
    // Beyond the results with which a window can end by itself.
    constexpr int32_t FirstResult = ZModal_No + 1;
    QuestionBox box(owner, title, std::move(question));
    for (int32_t i = 0; i < std::ssize(buttons); ++i)
        box.AddAnswer(buttons[size_t(i)], FirstResult + i, i == defaultIndex);
    const int32_t result = box.ShowModal();
    return result >= FirstResult ? std::optional(result - FirstResult) : std::nullopt;
}

bool ShowTextViewer(ZControl* owner, const ZCaption& content, const ZString& title, bool withCancel,
    const ZCaption& okCaption, const ZCaption& cancelCaption)
{
    ZInformationWindow window(owner, "help", content, title, withCancel, okCaption, cancelCaption);
    window.minimalClientSize = {500, 250};
    window.windowFlags.autoSaveState = false;
    return window.ShowModal() == ZModal_Ok;
}

bool ShowHelpViewer(ZControl* owner, const ZCaption& content, const ZString& title, bool withTitleButtons)
{
    ZInformationWindow window(owner, "help", content, title);
    window.minimalClientSize.width = 400;
    window.windowFlags.autoSaveState = false;
    // F1 would only open one more on top.
    window.windowFlags.helpKey = false;
    if (withTitleButtons)
        window.titleButtons.help = false;

    auto* generate = new ZButton(&window, "Generate", "Display in web browser");
    generate->modalValue = ZModal_Yes;
    generate->SetHelpText(
        "<name>Display in web browser</name> button generates the documentation as an HTML page and opens it in your "
        "web browser. That way it may be easier for you to read and you can browse it offline without having the "
        "software open, on your mobile device for instance.");
    window.GetLayouts().front()->InsertAt(0, {generate});
    return window.ShowModal() == ZModal_Yes;
}

bool RunOrShowError(ZControl* owner, const std::function<void()>& command)
{
    const ZControlPtr aliveOwner(owner);
    try {
        command();
        return true;
    } catch (const ZException& exception) {
        ShowErrorMessage(aliveOwner, exception.GetMessage());
        return false;
    }
}
