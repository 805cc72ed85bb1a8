#pragma once
#include "foundation/text/string.h"

// The next state of a bundle, a folder that hosts take for one plug-in. It is made beside the bundle, where neither
// hosts nor other users look, and begins with all that the bundle holds; its files may be replaced or deleted, but not
// changed. Whenever the program is killed, a host sees the old bundle or the new one, and a draft that is left over may
// be deleted.
//
// Where the disk can't exchange two folders, the bundle is a link, has a protected folder or a link that may lead out
// of it, or no draft can be made, a bundle is changed in place.
class ZBundleDraft {
public:
    explicit ZBundleDraft(const ZString& bundle);
    ~ZBundleDraft();
    ZBundleDraft(const ZBundleDraft&) = delete;
    ZBundleDraft& operator=(const ZBundleDraft&) = delete;

    // Maps a path inside the bundle to the same place in the draft.
    ZString Locate(const ZString& path) const { return m_draft + path.Mid(m_bundle.Length()); }
    // The draft takes the bundle's place; when it has been deleted, the bundle goes. Throws when that fails.
    void Publish();

    // What a killed program has left of a draft, or this object of the former bundle when that couldn't be deleted.
    static bool HasRemains(const ZString& bundle);
    static void DeleteRemains(const ZString& bundle);

private:
    const ZString m_bundle;
    ZString m_draft;
};
