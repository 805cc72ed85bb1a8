#pragma once
#include "foundation/text/string.h"

// A path as the platform functions take it; ZString::FromFileName is the way back. A text that would reach the system
// as another one names nothing: with a zero character or half a surrogate pair it gives the empty path, which every
// function refuses.
std::string ToSystemPath(const ZString& path);

// True only when the system says that there is no such file, folder or link. Unlike for ZFile::Exists, what lies in a
// folder that can't be entered counts as still there, and so does a link to a drive that is away.
bool IsGone(const ZString& path);
