/*
 * Tries replaceFile and LockedFile on real files in a folder that the fixture creates before each
 * test and deletes after it. Failures are provoked through the system itself: a limit on file
 * size, unusable targets, and a flock defined here that can refuse. Three of the tests also count
 * what lies in the folder, so a temporary file left behind shows up.
 */
#include "common/SafeFile.h"

#include <gtest/gtest.h>

#include <csignal>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

using namespace common;

static bool hasLocks = true;

/** Takes the place of the system's function. */
int flock (int handle, int operation) noexcept
{
    errno = ENOLCK;
    return hasLocks ? int (::syscall (SYS_flock, handle, operation)) : -1;
}

class SafeFile : public testing::Test
{
protected:
    SafeFile()              { folder.createDirectory(); }
    ~SafeFile() override    { folder.deleteRecursively(); }

    int countFiles() const  { return folder.getNumberOfChildFiles (juce::File::findFilesAndDirectories); }

    const juce::File folder { "~/folder" }, file = folder.getChildFile ("file");
};

TEST_F (SafeFile, WritesBytesThroughALinkAndLeavesNothingBeside)
{
    const auto link = folder.getChildFile ("link");
    ASSERT_TRUE (replaceFile (file, "old"));
    ASSERT_TRUE (file.createSymbolicLink (link, false));
    // The length is given because the null byte would end a C string after its first letter.
    ASSERT_TRUE (replaceFile (link, "a\0b", 3));

    juce::MemoryBlock bytes;
    file.loadFileAsData (bytes);
    EXPECT_TRUE (bytes.matches ("a\0b", 3));
    EXPECT_TRUE (link.isSymbolicLink());
    EXPECT_EQ (countFiles(), 2);

    // Only root can give it to somebody else.
    if (::lchown (link.getFullPathName().toRawUTF8(), 12345, 12345) == 0)
    {
        EXPECT_TRUE (replaceFile (link, "new").failed());
    }
}

TEST_F (SafeFile, FailureSaysWhyAndKeepsTheOldFile)
{
    ASSERT_TRUE (replaceFile (file, "old"));

    // As on a disk with room for two bytes.
    rlimit usual {};
    getrlimit (RLIMIT_FSIZE, &usual);
    // Only the soft limit drops. An ordinary process could not raise the hard one again.
    const rlimit small { 2, usual.rlim_max };
    // The signal's default action ends the process. When it is ignored, the write fails with an
    // error instead.
    std::signal (SIGXFSZ, SIG_IGN);
    setrlimit (RLIMIT_FSIZE, &small);
    const auto result = replaceFile (file, "new text");
    setrlimit (RLIMIT_FSIZE, &usual);

    EXPECT_EQ (result.getErrorMessage(), file.getFullPathName().quoted() + " could not be written: File too large");
    EXPECT_EQ (file.loadFileAsString(), "old");

    for (const auto& target : { juce::File(), folder, folder.getChildFile ("missing/file") })
        EXPECT_TRUE (replaceFile (target, "text").failed()) << target.getFullPathName();

    EXPECT_EQ (countFiles(), 1);
}

TEST_F (SafeFile, FilesAreSavedWhereThereAreNoLocks)
{
    hasLocks = false;
    const auto result = replaceFile (file, "text");
    hasLocks = true;

    EXPECT_TRUE (result) << result.getErrorMessage();
    EXPECT_EQ (file.loadFileAsString(), "text");
    EXPECT_EQ (countFiles(), 1);
}

TEST_F (SafeFile, LockKeepsOtherWritersOut)
{
    // The number is read under the lock, else two threads could both read 4 and both write 5. A
    // missing file reads as 0 and a failed turn is repeated, so three threads with ten turns each
    // reach 30.
    const auto count = [this]
    {
        for (int done = 0; done < 10;)
            if (LockedFile locked (file); locked.replace (juce::String (file.loadFileAsString().getIntValue() + 1)))
                ++done;
    };

    {
        // The threads are joined when the array goes out of scope, before the result is read.
        const std::jthread threads[] = { std::jthread (count), std::jthread (count), std::jthread (count) };
    }

    EXPECT_EQ (file.loadFileAsString(), "30");
}
