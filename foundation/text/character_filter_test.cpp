/*
 * Runs one sample text through ZString::Filter with each kind of filter and compares what is left.
 */
#include "foundation/text/character_filter.h"
#include "foundation/text/string.h"
#include <gtest/gtest.h>

TEST(CharacterFilter, KeepsItsCharacters)
{
    // Only Any keeps the blank, the "+" and the "é": Alphanumeric means ASCII letters and digits.
    const std::pair<ZCharacterFilter, ZString> cases[]
        = {{ZCharacterFilter::Any, u"-0,9.5 aZ+é"}, {ZCharacterFilter::Alphanumeric, "095aZ"},
            {ZCharacterFilter::Integer, "-095"}, {ZCharacterFilter::Float, "-0,9.5"}};
    for (const auto& [filter, kept] : cases) {
        ZString text = u"-0,9.5 aZ+é";
        text.Filter(filter);
        EXPECT_EQ(text, kept);
    }
}
