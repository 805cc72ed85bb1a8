#pragma once
#include "foundation/text/string.h"

class ZControl;

// The control whose help applies: this one, or the nearest ancestor that doesn't use its parent's help.
ZControl& FindHelpProvider(ZControl& control);

// The markup that the help window shows for a control: its meaning, that of its parts, and how to use its kind. Empty
// when there is nothing to say.
ZString ComposeControlHelp(ZControl& control);
// A paragraph for each caption button and child that has help.
ZString CollectSubControlHelp(const ZControl& control);

// Replaces the tags that HTML lacks; everything else stays as it is.
ZString HelpMarkupToHtml(ZString text);
// Takes out the tags "<img icon...>". A sentence whose subject was the icon begins with "This" instead.
void RemoveHelpIcons(ZString& text);

// The place of an icon tag in a text.
struct ZHelpIcon {
    int32_t start = 0;
    int32_t length = 0;

    explicit operator bool() const { return length; }
};
// The first complete one from that position on.
ZHelpIcon FindHelpIcon(const ZString& text, int32_t from = 0);

// What stands between "<name>" and "</name>", or nothing.
ZString FindHelpName(const ZString& text);
// The text without each "Corvinta ", for naming files after programs and windows.
ZString WithoutMakerName(ZString text);
