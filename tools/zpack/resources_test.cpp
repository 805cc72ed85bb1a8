/*
 * Checks that the resources built into the program load from memory and include a script and an
 * entry called "this".
 */
#include "TestResources.h"
#include "data/package/resource_library.h"
#include <gtest/gtest.h>

// What z_resources links into a program.
TEST(Resources, AreInTheProgram)
{
    ZResourceLibrary library;
    library.LoadFromMemory(TestResources());
    ZMemoryStream bytes;
    library.Open("zpack_test.sh")->CopyTo(bytes);
    EXPECT_TRUE(bytes.GetBytes().starts_with("# Usage: "));
    EXPECT_TRUE(library.Contains("this"));
}
