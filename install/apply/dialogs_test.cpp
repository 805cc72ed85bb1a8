#include "install/apply/dialogs.h"
#include <gtest/gtest.h>

TEST(Dialogs, OfALongListABoxShowsTheFirstTen)
{
    EXPECT_EQ(JoinForBox(ZStringArray(10, "a")), "a\na\na\na\na\na\na\na\na\na");
    EXPECT_EQ(JoinForBox(ZStringArray(12, "a")), "a\na\na\na\na\na\na\na\na\na\nThe log names 2 more.");
}
