/*
 * Sorts single-letter nodes and joins their names, so that one comparison shows the whole order.
 */
#include "foundation/named_node_list.h"
#include <gtest/gtest.h>

TEST(NamedNodeList, SortsByFoldedNameAndKeepsTheOrderOfEqualOnes)
{
    struct Node {
        ZString name;
    };
    ZNamedNodeList<Node> list = {{"b"}, {u"\u00C4"}, {"C"}, {"a"}, {"B"}};
    list.SortByName();
    ZString names;
    for (const Node& node : list)
        names += node.name;
    // "Ä" equals "a", and "b" equals "B"; each pair stands as it did in the list.
    EXPECT_EQ(names, u"\u00C4abBC");
}
