#pragma once

// Gives ZGuiServices the dialogs of this folder. For the start of a program.
void InstallDialogServices();
