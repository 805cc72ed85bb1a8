#include "gui/dialogs/help_window.h"
#include "data/file/file.h"
#include "gui/core/control.h"
#include "gui/dialogs/documentation.h"
#include "gui/dialogs/help_text.h"
#include "gui/dialogs/message_box.h"

void ShowControlHelp(ZControl& control, bool isExplicit)
{
    const ZString markup = ComposeControlHelp(control);
    if (markup.IsEmpty()) {
        if (isExplicit)
            ShowHelpViewer(&control.GetWindow(), "Sorry, no help is defined for this control.", "Help", true);
        return;
    }
    ZControl& provider = FindHelpProvider(control);
    if (ShowHelpViewer(&provider, ZCaption::FromMarkup(markup), "Help", true))
        RunOrShowError(&provider, [&] { ZFile::ExecuteWWW(WriteDocumentationPage(provider)); });
}
