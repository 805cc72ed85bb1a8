#pragma once
#include "foundation/text/name_map.h"
#include <list>

// Nodes that have a ZString member "name" and stay where they are in memory.
template <class Node> class ZNamedNodeList : public std::list<Node> {
public:
    using std::list<Node>::list;

    // A stable sort that ignores case and accents.
    void SortByName()
    {
        this->sort([](const Node& a, const Node& b) { return ZNameLess()(a.name, b.name); });
    }
};
