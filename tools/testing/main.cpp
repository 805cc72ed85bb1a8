#include "foundation/text/exception.h"
#include "tools/testing/expected_drops.h"
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>

static std::atomic<int> g_expectations = 0;
static std::atomic<int> g_drops = 0;

ExpectedDrops::ExpectedDrops()
    : m_countBefore(g_drops)
{
    ++g_expectations;
}

ExpectedDrops::~ExpectedDrops()
{
    --g_expectations;
}

int ExpectedDrops::GetCount() const
{
    return g_drops - m_countBefore;
}

static void OnDrop(const ZString& text)
{
    ++g_drops;
    if (g_expectations == 0)
        ADD_FAILURE() << "An exception was dropped: " << text.ToUtf8();
}

// Each run of a test program has a folder of its own, for testing::TempDir() and as the user's home: runs at the same
// time don't meet, and nobody's files are touched.
int main(int argumentCount, char** arguments)
{
    testing::InitGoogleTest(&argumentCount, arguments);
    std::string folder = std::filesystem::temp_directory_path() / "corvinta-test-XXXXXX";
    if (!mkdtemp(folder.data())) {
        std::perror("No folder for the tests");
        return 1;
    }
    // Some tests go on as another user.
    std::filesystem::permissions(folder, std::filesystem::perms(0755));
    setenv("TEST_TMPDIR", folder.c_str(), 1);
    setenv("HOME", folder.c_str(), 1);
    for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME"})
        unsetenv(name);
    SetSystemExceptionTrace(OnDrop);
    SetDroppedExceptionTrace(
        [](const char* label, const ZException& exception) { OnDrop(ZString(label) + ": " + exception.GetMessage()); });
    const int result = RUN_ALL_TESTS();
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
    return result;
}
