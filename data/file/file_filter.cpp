#include "data/file/file_filter.h"
#include "data/file/file.h"
#include "foundation/merge_sort.h"
#include "foundation/text/fold.h"
#include <algorithm>

ZFileFilter::ZFileFilter(const ZString& caption, const ZString& list)
    : name(caption)
{
    Split(list, u';', extensions);
    ZMergeSort(extensions, CompareNoCaseFolded);
}

bool ZFileFilter::Accepts(const ZString& extension) const
{
    return extensions.empty() || std::any_of(extensions.begin(), extensions.end(), [&](const ZString& own) {
        return EqualNoCaseFolded(own, extension);
    });
}

const ZFileFilter* ZFileFilterList::FindFilter(const ZString& extension) const
{
    for (const ZFileFilter& filter : m_filters)
        if (filter.Accepts(extension))
            return &filter;
    return nullptr;
}

bool ZFileFilterList::Matches(const ZString& fileName) const
{
    return FindFilter(GetExtension(fileName));
}

const ZFileFilterList& ZFileFilterList::Audio()
{
    static const auto& list = *new ZFileFilterList("Audio files", "wav;rf64;zaf;aif;aiff;mp3;flac");
    return list;
}

const ZFileFilterList& ZFileFilterList::Images()
{
    static const auto& list = *new ZFileFilterList("Image files", "png;jpg;jpeg;tga;zimg");
    return list;
}

const ZFileFilterList& ZFileFilterList::Texts()
{
    static const auto& list = *new ZFileFilterList("Text files", "txt;rtf;doc;pdf");
    return list;
}
