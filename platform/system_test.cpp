#include "platform/system.h"
#include "platform/end_request.h"
#include "platform/error.h"
#include "platform/folders.h"
#include "platform/shared_library.h"
#include "platform/testing/faults.h"
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/syscall.h>
#include <unistd.h>

static bool hasLocks = true;

// Takes the place of the system's function.
int flock(int handle, int operation) noexcept
{
    errno = ENOLCK;
    return hasLocks ? int(syscall(SYS_flock, handle, operation)) : -1;
}

TEST(System, ErrorTexts)
{
    EXPECT_STREQ(platform::ErrorText(ENOENT), "No such file or directory");
    EXPECT_STREQ(platform::ErrorText(123456), "No error description available.");
}

TEST(System, AMissingLibraryIsNamed)
{
    std::string reason;
    EXPECT_EQ(platform::LoadSharedLibrary("libmissing.so.1", reason), nullptr);
    EXPECT_NE(reason.find("libmissing.so.1"), std::string::npos);
}

TEST(System, FoldersFollowTheDesktopStandard)
{
    const std::string root = testing::TempDir() + "folders_test";
    std::filesystem::create_directories(root + "/conf");
    std::ofstream(root + "/conf/user-dirs.dirs")
        << "# comment\nXDG_MUSIC_DIR=\"$HOME/My \\\"Music\\\"\"\nXDG_DOWNLOAD_DIR=\"/data/in/\"\n"
           "XDG_PUBLICSHARE_DIR=\"$HOME/\"\nXDG_VIDEOS_DIR=\"relative\"\n";
    setenv("HOME", (root + "/").c_str(), 1);
    unsetenv("XDG_DATA_HOME");
    setenv("XDG_CONFIG_HOME", "not/absolute", 1);
    EXPECT_EQ(platform::HomeFolder(), root);
    EXPECT_EQ(platform::DataFolder(), root + "/.local/share");
    EXPECT_EQ(platform::ConfigFolder(), root + "/.config");

    setenv("XDG_CONFIG_HOME", (root + "/conf").c_str(), 1);
    EXPECT_EQ(platform::ConfigFolder(), root + "/conf");
    EXPECT_EQ(platform::UserFolder("MUSIC"), root + "/My \"Music\"");
    EXPECT_EQ(platform::UserFolder("DOWNLOAD"), "/data/in");
    for (const char* name : {"PUBLICSHARE", "VIDEOS", "PICTURES"})
        EXPECT_EQ(platform::UserFolder(name), "") << name;
    EXPECT_EQ(std::filesystem::path(platform::ProgramPath()).filename(), "platform_test");
    std::filesystem::remove_all(root);
}

TEST(System, OneInstanceAtATime)
{
    const std::string path = testing::TempDir() + "instance_test";
    platform::InstanceLock first, second;
    EXPECT_TRUE(first.Acquire(path));
    EXPECT_FALSE(second.Acquire(path));
    first.Release();
    EXPECT_TRUE(second.Acquire(path));
    EXPECT_FALSE(first.Acquire("/no/such/folder/lock"));
    // Nobody can tell whether there is another one.
    hasLocks = false;
    EXPECT_TRUE(first.Acquire(path));
    hasLocks = true;
    unlink(path.c_str());
}

TEST(System, WhatWasStartedWithNohupOutlivesItsTerminal)
{
    for (const bool isIgnored : {false, true})
        EXPECT_TRUE(platform::testing::RunAsUser([&] {
            std::signal(SIGHUP, isIgnored ? SIG_IGN : SIG_DFL);
            platform::OnEndRequested([] { });
            return (std::signal(SIGHUP, SIG_DFL) == SIG_IGN) == isIgnored;
        })) << isIgnored;
}
