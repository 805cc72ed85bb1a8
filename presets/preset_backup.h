#pragma once
#include "foundation/text/string.h"

// A backup is a package with the files "*.presets" of a data folder and its sub-folders. Both functions give the report
// for the user.

// An older backup at the path stays whole until the new one is complete. What is damaged or can't be opened is named in
// the report, and the backup gets the presets that can be read; it then never replaces an older one, but throws.
ZString BackupPresets(const ZString& dataFolder, const ZString& backupPath);

// Merges each file into the one that is there, which is first copied below "PRESETBACKUP"; presets of the same name are
// replaced. What can't be merged, as after some kinds of damage, is replaced as a whole. An entry that fails, or is no
// preset file, changes nothing and is named in the report. Throws when the backup can't be opened.
ZString RestorePresets(const ZString& dataFolder, const ZString& backupPath);
