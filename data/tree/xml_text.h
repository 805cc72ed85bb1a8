#pragma once
#include "data/tree/xml_item.h"

// Receives what stands in an XML text, for whoever needs no tree of it. An answer of true ends the reading.
class ZXmlParseHandler {
public:
    virtual ~ZXmlParseHandler() = default;

    // An element begins, or ends; "<a/>" does both. The handler may take the attributes, which only a beginning has.
    virtual bool OnElement(const ZString& name, ZXmlAttributeList& attributes, bool isEnd) = 0;
    // What stands between two tags; each run of white space is one blank.
    virtual bool OnText(ZString text) = 0;
    // Whether that may be a blank alone, as between most tags.
    bool wantsBlanks = true;
};

// False when the text has no markup at all. Damage throws.
bool ParseXmlText(std::string_view text, ZXmlParseHandler& handler);
