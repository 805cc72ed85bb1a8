#pragma once

// Lets descriptions make the controls of gui/dialogs.
void RegisterDialogKeywords();
