#pragma once
#include "foundation/text/string.h"

// The application's log: one line for each message, with the local date and time, on the disk's way at once. Any thread
// may write; nothing happens while no log is open, and a failure to write never reaches the caller.

// Begins a new, empty log. Throws when the file can't be created. Take the single-instance lock before.
void OpenLog(const ZString& path);
void CloseLog();
void WriteToLog(const ZString& text);
