#pragma once
#include "foundation/text/string.h"

class ZStream;
class ZXmlItem;

// The MD5 digest of all that is left in the stream. What takes long ends when the program is closing: this and
// ZFileMark::Read then throw, since a check that was ended has no answer.
ZString ReadDigest(ZStream& content);

// What a record keeps of a file that an installation has written, to tell later whether it is still that file.
struct ZFileMark {
    // -1: unknown.
    int64_t size = -1;
    // When the file was last changed, in seconds since 1970, UTC.
    int64_t time = 0;
    // The MD5 digest of the content; empty until the file has been written.
    ZString digest;

    static ZFileMark Load(const ZXmlItem& recordItem);
    void Store(ZXmlItem& recordItem) const;
    // That of the file at the path; unknown when it can't be read.
    static ZFileMark Read(const ZString& path);

    bool IsKnown() const { return size >= 0; }
    // Whether the file has this size and time. An empty file always matches: a power cut may leave one, and there is
    // nothing in it to lose.
    bool MatchesStatus(const ZString& path) const;
    // Reads the file only when nothing but its time has changed, as a copy's may, and then takes the new one. What
    // nobody can look at matches, in a folder that can't be entered or on a drive that doesn't answer, so that whoever
    // tries to change it fails and says why.
    bool Recognize(const ZString& path);
};
