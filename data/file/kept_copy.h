#pragma once
#include "foundation/text/string.h"

// Copies of files that are about to be replaced. No copy ever overwrites another: an older one that differs first gets
// ".1", ".2" and so on behind its name. Both functions throw when the copy isn't on the disk.

void KeepCopy(const ZString& path, const ZString& copyPath);

// The path with ".damaged" behind it.
ZString GetDamagedCopyPath(const ZString& path);
// Copies the file to that path. A file that can't even be opened is moved there.
void KeepDamagedFile(const ZString& path);
