#include "runtime/shared_folders.h"
#include "runtime/folders.h"
#include <gtest/gtest.h>

TEST(SharedFolders, AreTypedFromTheHomeFolder)
{
    const ZString home = GetSystemPath(ZFolder::Home);
    const std::pair<const char*, ZString> cases[] = {
        {"~", home},
        {"~/VST/", home + "/VST"},
        {"VST", home + "/VST"},
        {"~/a\\b", home + "/a\\b"},
        {"/a\\b/", "/a\\b"},
        // From another system.
        {"a\\b", home + "/a/b"},
        {"", ""},
    };
    for (const auto& [typed, expected] : cases)
        EXPECT_EQ(MakeAbsoluteFromHome(typed), expected) << typed;
}
