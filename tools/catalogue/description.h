#pragma once
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include <map>

// What a publisher has written about his catalogue. It is read strictly: whatever isn't known here, be it a single
// word, is an error that names the file, the line and the word.
class Description {
public:
    // Sources and pictures exist afterwards, and are full paths.
    explicit Description(const ZString& path);

    const ZString& GetPath() const { return m_path; }
    const ZXmlItem& GetRoot() const { return m_root; }

    // Works on one item. What it throws begins with the item's place: "shop.xml:12: ...".
    template <class Work> void At(const ZXmlItem& item, Work&& work) const
    {
        try {
            work();
        } catch (const ZException& exception) {
            throw ZException(GetPlace(m_lines.at(&item)) + exception.GetMessage(), exception.GetCode());
        }
    }

private:
    class Builder;

    ZString GetPlace(int64_t line) const;
    void Check(ZXmlItem& item, const ZString& parent);

    const ZString m_path;
    ZXmlItem m_root;
    std::map<const ZXmlItem*, int64_t> m_lines;
};

// The one form of a version. Clients compare two digits and a letter of each part, and take anything else for 0.
void CheckVersionForm(const ZString& version);
