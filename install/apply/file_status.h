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
// Tells the user of a plug-in that belongs to another one, and what to do next if it is his own.
ZString DescribeOthers(const ZString& path, const char* next = "install and remove the plugins again");
// The mark of the file at the path if it has the content of that item; otherwise an unknown one.
ZFileMark ReadIfSame(const ZString& path, const ZPackage& package, const ZXmlItem& item);
