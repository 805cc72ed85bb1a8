#pragma once
#include "foundation/text/string.h"

// Throws when the path is another user's file, and names him: he could change what is written there. Also when its
// folder is closed to this user.
void RefuseForeignFile(const ZString& path);
// Throws when the folder is another user's, who lets this one write nothing there.
void RefuseClosedFolder(const ZString& folder);

// Files of root, or of an owner without an account, are mostly the user's own, from "sudo cp" or an earlier system.
// Gives the command that takes the folder back, to follow a sentence, and says what to do next. Empty for any other
// owner, and for the system's own folders.
ZString DescribeWayBack(
    const ZString& owner, const ZString& folder, const char* next = "try again", bool withContent = true);
