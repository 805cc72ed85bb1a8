#pragma once
#include "foundation/text/string.h"

// Throws when the path is another user's file, and names him: he could change what is written there. Also when its
// folder is closed to this user.
void RefuseForeignFile(const ZString& path);
// Throws when the folder is another user's, who lets this one write nothing there.
void RefuseClosedFolder(const ZString& folder);
