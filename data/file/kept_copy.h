#pragma once
#include "foundation/text/string.h"

// What is about to be replaced and must not be lost. All functions throw when it isn't safe.

// Gives a file or folder of the user's another name, with ".backup" at its end, and returns that.
ZString SetAside(const ZString& path);

// Copies of files. None ever overwrites another: an older one that differs first gets ".1", ".2" and so on behind its
// name.

void KeepCopy(const ZString& path, const ZString& copyPath);

// The path with ".damaged" behind it.
ZString GetDamagedCopyPath(const ZString& path);
// Copies the file to that path. A file that can't even be opened is moved there.
void KeepDamagedFile(const ZString& path);
