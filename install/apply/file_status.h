#pragma once
#include "foundation/text/string.h"

class ZPackage;
class ZXmlItem;
struct ZFileMark;

bool IsLink(const ZString& path);
// Whether it is there and belongs to another user of this machine.
bool IsOthers(const ZString& path);
// Whether this user may replace or delete it.
bool CanReplace(const ZString& path);
// The path of what the link leads to; empty when that is missing.
ZString ResolveLinks(const ZString& path);
// Tells the user the new name of a file or folder that isn't ours.
ZString DescribeKeptFile(const ZString& path, const ZString& name);
// Tells the user of a plug-in that belongs to another one.
ZString DescribeOthers(const ZString& path);
// Files of root, or of an owner without an account, are mostly the user's own, from "sudo cp" or an earlier system.
// Gives the command that takes the folder back, to follow a sentence; empty for any other owner.
ZString DescribeWayBack(const ZString& owner, const ZString& folder);
// The mark of the file at the path if it has the content of that item; otherwise an unknown one.
ZFileMark ReadIfSame(const ZString& path, const ZPackage& package, const ZXmlItem& item);
