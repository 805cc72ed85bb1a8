/*
 * Asks for a file in a modal dialog, loads it into the caller's sample, and turns a ZException
 * from loading into an error box and a result of false.
 */
#include "gui/graph/audio_file_dialog.h"
#include "audio/sample.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "gui/core/windows.h"
#include "gui/dialogs/file_dialog.h"
#include "gui/dialogs/message_box.h"

bool LoadAudioFileDialog(ZControl* owner, ZAudioSample& sample, const ZString& title, const ZString& windowName,
    ZString* chosenPath, const ZString& rootFolder)
{
    ZFileDialog dialog(owner, windowName, ZFileDialog::Mode::Open, title, ZFileFilterList::Audio(), rootFolder);
    if (dialog.ShowModal() != ZModal_Ok)
        return false;
    const ZString path = dialog.GetPath();
    if (chosenPath)
        *chosenPath = path;
    // The wait cursor lives only inside this block, so it is gone before the handler shows the
    // error box.
    try {
        // An hour of MP3 takes many seconds.
        const ZWaitCursor cursor;
        sample.LoadFile(path);
        return true;
    } catch (const ZException&) {
        ShowErrorMessage(owner, ZFormat("Error loading file \"{0}\".", path).GetText());
        return false;
    }
}
