#pragma once
#include "foundation/text/string.h"

// A kind of files, as file dialogs offer it: "Audio files" with "wav;aiff;flac".
struct ZFileFilter {
    // Extensions are separated by ";". None at all means every file; an empty one means files without extension.
    ZFileFilter(const ZString& caption, const ZString& extensions);

    bool Accepts(const ZString& extension) const;

    ZString name;
    // Sorted.
    ZStringArray extensions;
};

// The kinds that a dialog offers, or that a listing is limited to. Case and accents don't count.
class ZFileFilterList {
public:
    ZFileFilterList() = default;
    ZFileFilterList(const ZString& name, const ZString& extensions) { Add(name, extensions); }

    void Add(const ZString& name, const ZString& extensions) { m_filters.emplace_back(name, extensions); }
    void Clear() { m_filters.clear(); }
    const std::vector<ZFileFilter>& GetFilters() const { return m_filters; }

    // The first filter for the extension, or null.
    const ZFileFilter* FindFilter(const ZString& extension) const;
    bool Matches(const ZString& fileName) const;

    static const ZFileFilterList& Audio();
    static const ZFileFilterList& Images();
    static const ZFileFilterList& Texts();

private:
    std::vector<ZFileFilter> m_filters;
};
