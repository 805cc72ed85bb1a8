#pragma once
#include "gui/core/caption.h"
#include <array>

class ZControl;

// Modal boxes above the owner's window; the owner may be null. Main thread only. A text is shown letter for letter;
// pass ZCaption::FromMarkup for styled text. An empty title stands for "Error", "Information" or "Question".
//
// A question gets the answer that changes nothing when it is ended in any other way than by a button, when it can't be
// shown, and when its owner is deleted meanwhile. So the code after a "Yes" may rely on the owner: pass the control
// that this code belongs to, and nothing that may be replaced below the box.

// The tints of the button that a box recommends, and of the others.
constexpr ZColor ZRecommendedColor = ZColor::Rgb(0, 0x7F, 0x1B);
constexpr ZColor ZDiscouragedColor = ZColor::Rgb(0x7F, 0, 0);

ZCaption MakeMessageIcon(ZStdBitmap bitmap);

// With "Close".
void ShowErrorMessage(ZControl* owner, ZCaption message, const ZString& title = {});
void ShowInformationMessage(ZControl* owner, ZCaption message, const ZString& title = {});
// With "Ok".
void ShowInformation(ZControl* owner, ZCaption message, const ZString& title = {});

// Escape ends no question but AskYesNoCancel.
bool AskYesNo(ZControl* owner, ZCaption question, bool yesIsDefault = false, const ZString& title = {});
// Gives ZModal_Yes, ZModal_No or ZModal_Cancel. With ZModal_None no button is the default.
ZModalResult AskYesNoCancel(
    ZControl* owner, ZCaption question, ZModalResult defaultButton = ZModal_No, const ZString& title = {});
enum class ZYesNoIgnore { Yes, No, Ignore };
ZYesNoIgnore AskYesNoIgnore(
    ZControl* owner, ZCaption question, ZYesNoIgnore defaultButton = ZYesNoIgnore::No, const ZString& title = {});
// Gives the index of the button, or none. With a default index out of range no button is the default.
std::optional<int32_t> AskQuestion(ZControl* owner, ZCaption question, const std::array<ZCaption, 3>& buttons,
    int32_t defaultIndex, const ZString& title = {});

// A long text in a scroller. True for "Ok" or, without a Cancel button, for "Close". Other captions replace these.
bool ShowTextViewer(ZControl* owner, const ZCaption& content, const ZString& title = {}, bool withCancel = false,
    const ZCaption& okCaption = {}, const ZCaption& cancelCaption = {});
// The same for a help page. True when the user wants it in the web browser.
bool ShowHelpViewer(ZControl* owner, const ZCaption& content, const ZString& title, bool withTitleButtons);

// Runs a user's command and shows the ZException that it throws in an error box. True when it threw none.
bool RunOrShowError(ZControl* owner, const std::function<void()>& command);
