#pragma once
#include "foundation/text/string.h"

// True only when the system says that there is no such file, folder or link. Unlike for ZFile::Exists, what lies in a
// folder that can't be entered counts as still there.
bool IsGone(const ZString& path);
bool IsLink(const ZString& path);
// The path of what the link leads to; empty when that is missing.
ZString ResolveLinks(const ZString& path);
