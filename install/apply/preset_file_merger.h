#pragma once
#include "data/tree/xml_item.h"
#include "foundation/text/datetime.h"
#include "install/apply/dialogs.h"
#include <optional>

// Brings the presets that come with a package into the user's preset files. Each change keeps the former file under the
// same name followed by "backup" (see KeepCopy), or a damaged one by ".damaged". Any thread. Both functions ask when
// the user's file can't be read, and throw when the new presets could not be saved.

// Merges the content, a preset file, into the file at the path, unless that has the content's time: then it was merged
// before. Gives why the user's file can't be read, if he goes on without the new presets; else an empty text. After a
// question, onAnswered is called before anything is written.
ZString MergePresetFile(
    const ZString& path, ZStream& content, const std::optional<ZDateTime>& time, ZDialogs& dialogs,
    const std::function<void()>& onAnswered = [] { });
// Adds those presets of the tree that the file lacks.
void AddPresets(const ZString& path, ZXmlItem& presets, ZDialogs& dialogs);
