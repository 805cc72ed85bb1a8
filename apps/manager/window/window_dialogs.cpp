/*
 * Shows the engine's messages and questions on the main thread and hands the answers back. Boxes
 * go through Show, which skips them once the program is closing; each question therefore sets its
 * result beforehand, and that value is the answer when no box appears. WaitUntilOver works on the
 * windows directly, without Show, and keeps handling events until the awaited work is over.
 */
#include "apps/manager/window/window_dialogs.h"
#include "gui/core/windows.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/progress_dialog.h"
#include "gui/dialogs/select_path.h"
#include "platform/window/window.h"

using namespace std::chrono_literals;

static bool PumpFor(std::chrono::milliseconds time, const std::function<bool()>& isOver)
{
    return platform::window::pumpUntil(isOver, platform::main_thread::Clock::now() + time);
}

// Reads m_isClosing inside the call, on the thread where BeginClosing sets it. The boxes capture
// locals of the caller by reference, so the call must not return before they end.
void ZWindowDialogs::Show(const std::function<void(ZControl* owner)>& box) const
{
    platform::main_thread::call([&] {
        if (!m_isClosing)
            box(ZWindows::Get().GetLastActiveWindow());
    });
}

void ZWindowDialogs::Inform(const ZString& text)
{
    Show([&](ZControl* owner) { ShowInformation(owner, ZCaption::FromMarkup(text)); });
}

void ZWindowDialogs::InformWithClose(const ZString& text)
{
    Show([&](ZControl* owner) { ShowInformationMessage(owner, ZCaption::FromMarkup(text)); });
}

void ZWindowDialogs::Error(const ZString& text)
{
    Show([&](ZControl* owner) { ShowErrorMessage(owner, ZCaption::FromMarkup(text)); });
}

bool ZWindowDialogs::AskYesNo(const ZString& question, bool yesIsDefault)
{
    // The answer while closing is no, even if yes is the default button.
    bool isYes = false;
    Show([&](ZControl* owner) { isYes = ::AskYesNo(owner, ZCaption::FromMarkup(question), yesIsDefault); });
    return isYes;
}

ZDialogs::Answer ZWindowDialogs::AskYesNoCancel(const ZString& question)
{
    ZModalResult result = ZModal_Cancel;
    Show([&](ZControl* owner) { result = ::AskYesNoCancel(owner, ZCaption::FromMarkup(question)); });
    return result == ZModal_Yes ? Answer::Yes : result == ZModal_No ? Answer::No : Answer::Cancel;
}

ZDialogs::Retry ZWindowDialogs::AskRetry(const ZString& question)
{
    std::optional<int32_t> button;
    Show([&](ZControl* owner) {
        button = AskQuestion(owner, ZCaption::FromMarkup(question), {"Try again", "Ignore", "Cancel"}, 0);
    });
    // Without a box the optional is empty and equals neither number, so it counts as Cancel, just
    // like the third button.
    return button == 0 ? Retry::TryAgain : button == 1 ? Retry::Ignore : Retry::Cancel;
}

ZDialogs::Rewrite ZWindowDialogs::AskRewrite(const ZString& question)
{
    using enum ZYesNoIgnore;
    ZYesNoIgnore answer = Ignore;
    Show([&](ZControl* owner) { answer = AskYesNoIgnore(owner, ZCaption::FromMarkup(question)); });
    return answer == Yes ? Rewrite::Yes : answer == No ? Rewrite::No : Rewrite::Ignore;
}

// Gives an empty string when the dialog ends with anything but Ok, or isn't shown.
ZString ZWindowDialogs::PickFolder(const ZString& caption, const ZString& start)
{
    ZString folder;
    Show([&](ZControl* owner) {
        ZSelectPathDialog dialog(owner, "PickFolder", caption);
        if (!start.IsEmpty())
            dialog.SetPath(start);
        if (dialog.ShowModal() == ZModal_Ok)
            folder = dialog.GetPath();
    });
    return folder;
}

// Keeps all windows painted, and gives input to none.
static bool WaitWithoutWindow(std::chrono::milliseconds time, const std::function<bool()>& isOver)
{
    ZControl nobody(nullptr);
    // The former window is kept and put back, since the wait may begin while another window is
    // exclusive. That must happen before the local control goes out of scope.
    const ZControlPtr outer = std::exchange(ZWindows::Get().exclusiveWindow, &nobody);
    const bool isDone = PumpFor(time, isOver);
    ZWindows::Get().exclusiveWindow = outer;
    return isDone;
}

void ZWindowDialogs::WaitUntilOver(const Wait& wait)
{
    // Only ever switches closing on: a later wait whose progress isn't closing doesn't bring the
    // boxes back.
    m_isClosing |= wait.progress.IsClosing();
    const ZString formerStatus = wait.progress.GetStatus().text;
    // Work that ends within half a second shows no progress dialog.
    if (WaitWithoutWindow(500ms, wait.isOver))
        return;

    ZProgressDialog dialog(
        ZWindows::Get().GetLastActiveWindow(), wait.caption, {.withCancel = bool(wait.cancel), .title = "ZHarborkeep"});
    // Cancelling just calls wait.cancel. The loop below still runs until isOver holds, so the work
    // can wind up first.
    dialog.throwsWhenCancelled = false;
    if (wait.cancel)
        dialog.OnCancelled.AddHandler(&dialog, wait.cancel);
    dialog.Show();
    while (!PumpFor(100ms, wait.isOver)) {
        const DownloadProgress::Status status = wait.progress.GetStatus();
        // The text is still the one from before this wait, so it may belong to an earlier step.
        // Until it changes, the dialog keeps its plain caption.
        if (status.text == formerStatus)
            continue;
        dialog.SetText({wait.caption + "\n" + status.text, ZText_Wrapped});
        dialog.SetProgress(status.value);
    }
}
