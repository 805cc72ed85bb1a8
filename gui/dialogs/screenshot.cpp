/*
 * Takes a picture of a window and saves it under a numbered name in a folder of the program's own,
 * with errors reported over that same window.
 */
#include "gui/dialogs/screenshot.h"
#include "data/file/file.h"
#include "gui/core/windows.h"
#include "gui/dialogs/help_text.h"
#include "gui/dialogs/message_box.h"
#include "runtime/folders.h"
#include "runtime/module.h"

void SaveWindowScreenshot(ZControl& window)
{
    RunOrShowError(&window, [&] {
        const ZWaitCursor waitCursor;
        const ZBitmap picture = window.GetScreenShot();
        const ZString program = WithoutMakerName(ZModule::GetModule().GetModuleName());
        const ZString folder = ZFile::CombinePath(GetDataPath_File_User("SCREENSHOTS"), program);
        ZFile::CreatePath(folder);

        ZString path;
        // Number 0 needs no check, as there is no path yet. Each later round runs only if the last
        // path exists, so the loop stops at the first free one.
        for (int32_t number = 0; number <= 99 && (number == 0 || ZFile::Exists(path)); ++number)
            path = ZFile::CombinePath(folder, program + ZString::FromInt(number, 10, 2, u'0') + ".png");
        picture.SavePngFile(path);
    });
}
