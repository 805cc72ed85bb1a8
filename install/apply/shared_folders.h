#pragma once
#include "install/apply/recorded_folder.h"
#include <functional>

// A folder as a person has typed it, in absolute form: "~/" and relative paths are seen from the home folder, wherever
// the program was started. An empty path stays empty.
ZString MakeAbsoluteFromHome(ZString folder);

// A folder as settings and records keep it: "~/VST" when it lies in the home folder, so that it moves along with that.
ZString ToStoredFolder(const ZString& folder);
ZString FromStoredFolder(const ZString& stored);

// Folders that the user chooses once for all our programs, kept in shared settings. The getters throw when the settings
// are there but can't be read, and the setters when they can't save. An empty path means that none is chosen, until the
// next start.

// Where samples go: "SampleRoot" in "GPU.xml".
ZString GetSampleRoot();
void SetSampleRoot(const ZString& path);
// To be called before samples go there: the default folder stays the same when the desktop renames its folders.
void KeepSampleRoot();

// Where packs of drums go: "Path" in "ThrumwellConfig.xml".
ZString GetThrumwellFactoryPath();
void SetThrumwellFactoryPath(const ZString& path);

// The folder together with its drive, when it is one of these and the settings know that.
ZRecordedFolder FindSharedFolder(const ZString& path);

// For the start of a program: corrects both when the home folder has got another name, so that the instruments find
// them, too, and when they are on another drive. One that is away stays known. The drives are looked at meanwhile,
// since one that doesn't answer takes minutes; the main thread then stores the result, unless another folder has been
// chosen, and calls the function. Where none is chosen, the default folder is at once. The drum instrument knows no
// default folder: without a file, writes one with it.
void KeepSharedFolders(const std::function<void()>& done = {});
