/*
 * Runs the online preset exchange behind a progress window and reports what came of it.
 * OnlinePresetExchange asks for confirmation if there is a preset to submit, then hands
 * ExchangePresets a callback for the network traffic. That callback performs the request on a
 * second thread while the calling thread keeps updating the progress window. Closing this window
 * throws a private type through the waiting loop, which aborts the transfer and ends the exchange
 * without a result.
 */
#include "gui/presets/exchange_dialog.h"
#include "foundation/text/entities.h"
#include "foundation/text/format.h"
#include "foundation/threads/thread.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/progress_dialog.h"
#include "gui/presets/preset_manager.h"
#include "net/http.h"
#include "platform/main_thread.h"
#include "presets/preset_exchange.h"

// The user has no "Cancel".
constexpr std::chrono::seconds TimeLimit(600);

static bool ConfirmSubmission(ZControl* window, const ZXmlItem& preset)
{
    // The presence of this attribute alone bars a preset from being submitted, whatever its value.
    if (preset.HasAttribute("ExchangeIndex")) {
        ShowErrorMessage(window,
            ZCaption::FromMarkup(
                "<l1>You need to select your own new preset to submit via the online preset exchange!</l1><p><p>The "
                "selected preset has already been submitted or hasn't been created by yourself. You cannot submit the "
                "same preset more than once. The success of the online preset exchange program depends on the "
                "community being able and willing to create and share good presets."));
        return false;
    }
    // The name is escaped because the whole text is read as markup.
    return AskYesNo(window,
        ZCaption::FromMarkup(ZFormat(
            "<l2>You are going to submit the selected preset {0} via the online preset exchange system. Please make "
            "sure the preset follows the rules:</l2><p><p>- The preset needs to be created by yourself. You must not "
            "use a commercial preset you have obtained from some 3rd party for example.<p><p>- The preset must not be "
            "a complete garbage. Please do not submit some random nonsense just to test the feature for "
            "example.<p><p>- Please name your preset well. There may be a pretty large number of presets for some "
            "plugins. It is therefore necessary to name them well enough. The names don't need to make sense for "
            "creative causes for example, but names such as 'my preset' or '123' are generally just "
            "wrong.<p><p><l2>Are you sure you want to proceed?",
            EscapeXmlText(preset.GetAttributeText("name")))));
}

// On a thread of its own, so that the windows are painted meanwhile. When whileWaiting throws, the transfer is aborted.
static void Transfer(
    const ZString& address, const ZExchangeForm& form, ZMemoryStream& answer, const std::function<void()>& whileWaiting)
{
    // Declared before the thread, so it is destroyed after it. The thread writes it and the caller
    // reads it once the thread has stopped, so it needs no lock.
    std::exception_ptr failure;
    ZThread thread([&] {
        try {
            // The request asks this function whether to give up, which is how a termination
            // request reaches a running transfer.
            ZHttpRequest request(address, [&] { return thread.IsTerminateRequested(); });
            request.SetPostForm(form);
            request.SetTimeLimit(TimeLimit);
            // Equal to the total limit, so a server that is silent for long isn't cut off any
            // sooner.
            request.SetSilenceLimit(TimeLimit);
            request.Perform(answer);
        } catch (const ZException& exception) {
            failure = std::make_exception_ptr(ZException(ZFormat(
                "The online preset exchange at \"{0}\" can't be reached: {1}", address, exception.GetMessage())));
        } catch (...) {
            // Other exceptions are kept unchanged. None may leave the function of the thread, so
            // all are carried over to the caller.
            failure = std::current_exception();
        }
        return 0;
    });
    thread.Start();
    // Unlike ZThread::Wait, this also serves the system's request to end the program.
    using namespace platform::main_thread;
    // Calls whileWaiting at least once, then about every 30 milliseconds until the thread has
    // stopped. A transfer of 100 milliseconds gives about four calls, at 0, 30, 60 and 90.
    do
        whileWaiting();
    while (!serveUntil([&] { return !thread.IsRunning(); }, Clock::now() + std::chrono::milliseconds(30)));
    // Thrown again here, on the thread of the caller, which can handle it.
    if (failure)
        std::rethrow_exception(failure);
}

// None when the progress window is closed with its owner.
static std::optional<ZExchangeResult> ExchangeWithProgress(ZControl* window, ZPresetDatabase& database,
    const ZString& productName, const ZString& address, const ZPresetRef& preset)
{
    // Not derived from ZException, so handlers for real errors don't take it for one.
    struct Closed { };
    ZProgressDialog progress(window, "Performing online preset exchange", {.maximum = 3});
    progress.Show();
    // Visibility is tested after each update, so a closed window is noticed at the next turn of
    // the waiting loop.
    const auto showStep = [&](int32_t step) {
        progress.SetProgress(step, 0, true);
        if (!progress.IsVisible())
            throw Closed();
    };
    const auto transfer = [&](const ZExchangeForm& form, ZMemoryStream& answer) {
        Transfer(address, form, answer, [&] { showStep(1); });
        showStep(2);
    };
    try {
        // Exceptions other than Closed pass through to the caller; an empty result means closed
        // and not failed.
        return ExchangePresets(database, productName, preset, transfer);
    } catch (const Closed&) {
        return {};
    }
}

void OnlinePresetExchange(const ZPresetManager& manager, ZControl* window, ZPresetRef preset)
{
    // The manager may not survive the dialogs.
    const auto database = manager.GetDatabase();
    const ZString productName = manager.GetProductName(), address = manager.exchangeAddress;
    const ZControlPtr owner(window);
    // Without a preset there is nothing to submit and no question; the exchange still runs.
    if (preset && !ConfirmSubmission(owner, *preset))
        return;
    const auto result = ExchangeWithProgress(owner, *database, productName, address, preset);
    if (!result)
        return;

    // Errors don't end the report: the outcome follows in a second message, as some presets may
    // have arrived all the same.
    if (!result->errors.IsEmpty())
        ShowInformationMessage(owner, "There have been errors:\n\n" + result->errors);
    // The number of known presets is mentioned just when something was added. With 0 added and 12
    // known, the text says that nothing new is available.
    const ZString outcome = result->added
        ? ZFormat("{0} new presets have been added to the folder ONLINE EXCHANGE. {1} presets have already been "
                  "downloaded previously.",
              result->added, result->known)
        : ZString("No new presets are currently available in the online preset exchange database.");
    ShowInformationMessage(
        owner, ZCaption::FromMarkup("<l1>Preset download has successfully been finished.</l1><p><p>" + outcome));
}
