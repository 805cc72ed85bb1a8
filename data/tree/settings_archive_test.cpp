/*
 * Stores three lists under one prefix but from different first numbers, then loads them back
 * through the same lambda.
 */
#include "data/tree/settings_archive.h"
#include <gtest/gtest.h>

TEST(SettingsArchive, ListsMayBeginAtAnyNumber)
{
    ZXmlItem element;
    std::array<double, 2> doubles{0.5, 1};
    std::array<int32_t, 2> whole{7, 8};
    std::array<float, 2> floats{0.25, 0};
    const auto serialize = [&](const ZSettingsArchive& archive) {
        archive.SerializeDoubleList("Item", doubles, 1, 5);
        archive.SerializeIntList("Item", whole, 0, 7);
        archive.SerializeFloatList("Item", floats, 9);
    };
    serialize(ZSettingsArchive::Storing(element));
    std::string stored;
    for (const ZXmlAttribute& attribute : element.GetAttributes())
        stored += attribute.key.GetName().ToUtf8() + " ";
    // Item6 is left out because doubles[1] equals its default 1, while the float list stores even
    // its 0, as Item10.
    EXPECT_EQ(stored, "Item5 Item7 Item8 Item9 Item10 ");

    // Clearing first proves that loading fills the arrays.
    doubles = {};
    whole = {};
    floats = {};
    serialize(ZSettingsArchive::Loading(element));
    EXPECT_EQ(doubles, (std::array{0.5, 1.0}));
    EXPECT_EQ(whole, (std::array{7, 8}));
    EXPECT_EQ(floats, (std::array{0.25f, 0.0f}));
}
