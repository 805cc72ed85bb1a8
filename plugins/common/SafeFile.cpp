/*
 * Replaces files by writing a hidden neighbour in full and renaming it over the old one, under a
 * lock that other users of this class respect. The constructor of LockedFile takes the lock,
 * replace may then be called repeatedly, and the destructor gives the lock up. The replaceFile
 * functions do all three in one statement.
 */
#include "common/SafeFile.h"

#include <cstdio>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>

namespace common
{

// For "a.xml" this gives ".a.xml.lock" in the same folder. The temporary file must be there as
// well, since a rename can't cross file systems.
static juce::String getHiddenPath (const juce::File& file, const char* ending)
{
    return file.getSiblingFile ("." + file.getFileName() + ending).getFullPathName();
}

static juce::Result failToWrite (const juce::File& file, const juce::String& reason)
{
    return juce::Result::fail ("\"" + file.getFullPathName() + "\" could not be written: " + reason);
}

static juce::Result failToWrite (const juce::File& file, int error)
{
    return failToWrite (file, juce::String (std::generic_category().message (error)));
}

/** A lock file is deleted by its holder, so a lock on an already deleted one is worth nothing. */
static bool isStillAt (const juce::String& path, int handle)
{
    struct stat named {}, opened {};
    return ::stat (path.toRawUTF8(), &named) == 0 && ::fstat (handle, &opened) == 0 && named.st_ino == opened.st_ino;
}

/** In a folder that others can write to, anybody's link could lead to a file of the user's. */
static bool isForeignLink (const juce::File& file)
{
    // Unlike stat, lstat looks at the link itself. Links of the user and of root are accepted.
    struct stat link {};
    return ::lstat (file.getFullPathName().toRawUTF8(), &link) == 0 && S_ISLNK (link.st_mode)
           && link.st_uid != ::geteuid() && link.st_uid != 0;
}

// The members are set in the order of their declaration: lock() reads file and sets lockHandle, so
// both must stand before status. Since file is the link's target, the rename leaves the link
// alone.
LockedFile::LockedFile (const juce::File& fileToLock)
    : file (fileToLock.getLinkedTarget()),
      status (isForeignLink (fileToLock) ? failToWrite (fileToLock, "The link belongs to another user") : lock())
{
}

LockedFile::~LockedFile()
{
    // The lock file is deleted while the lock is still held. After closing, it could already be
    // another holder's.
    if (lockHandle < 0)
        return;

    ::unlink (getHiddenPath (file, ".lock").toRawUTF8());
    ::close (lockHandle);
}

juce::Result LockedFile::lock()
{
    if (file == juce::File())
        return failToWrite (file, ENOENT);

    const auto path = getHiddenPath (file, ".lock");

    // 500 attempts, 10 ms apart, make the five seconds.
    for (int attempt = 0; attempt < 500; ++attempt)
    {
        // Without O_CLOEXEC, a child process would inherit the handle and keep the lock alive.
        // O_NOFOLLOW refuses a link in the lock file's place.
        const int handle = ::open (path.toRawUTF8(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);

        if (handle < 0)
            return failToWrite (file, errno);

        // Where the file system knows no locks, as on some network drives, the file is saved without one.
        const bool isTaken = ::flock (handle, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;

        // The previous holder may have deleted the file between open and flock. The next attempt
        // then makes a new one.
        if (! isTaken && isStillAt (path, handle))
        {
            lockHandle = handle;
            return juce::Result::ok();
        }

        ::close (handle);
        juce::Thread::sleep (10);
    }

    return failToWrite (file, "Another program keeps it locked");
}

juce::Result LockedFile::replace (const void* bytes, size_t size)
{
    if (status.failed())
        return status;

    // The temporary file always has the same name, so that crashes leave no heap of them.
    const auto newPath = getHiddenPath (file, ".new"), path = file.getFullPathName();
    struct stat old {};
    const bool exists = ::stat (path.toRawUTF8(), &old) == 0;

    // A rename would put an ordinary file in the place of a device or pipe.
    if (exists && ! S_ISREG (old.st_mode))
        return failToWrite (file, "It is no ordinary file");

    ::unlink (newPath.toRawUTF8());
    // With "x" the file must be new, so nothing that appears there after the unlink is written to.
    const std::unique_ptr<FILE, int (*) (FILE*)> stream (std::fopen (newPath.toRawUTF8(), "wxe"), std::fclose);

    if (stream == nullptr)
        return failToWrite (file, errno);

    // Sets the old file's permissions regardless of the umask.
    if (exists)
        ::fchmod (fileno (stream.get()), old.st_mode & 0777);

    // The order matters: only when all bytes have reached the disk does the rename give them the
    // name. A full disk shows up in one of the steps before it, while the old file still stands.
    if ((size > 0 && std::fwrite (bytes, 1, size, stream.get()) != size) || std::fflush (stream.get()) != 0
        || ::fsync (fileno (stream.get())) != 0 || std::rename (newPath.toRawUTF8(), path.toRawUTF8()) != 0)
    {
        // Kept because unlink may change errno.
        const int error = errno;
        ::unlink (newPath.toRawUTF8());
        return failToWrite (file, error);
    }

    return juce::Result::ok();
}

juce::Result LockedFile::replace (const juce::String& text)
{
    return replace (text.toRawUTF8(), text.getNumBytesAsUTF8());
}

juce::Result replaceFile (const juce::File& file, const void* bytes, size_t size)
{
    // The temporary holds its lock until the end of the statement, so beyond the rename.
    return LockedFile (file).replace (bytes, size);
}

juce::Result replaceFile (const juce::File& file, const juce::String& text)
{
    return LockedFile (file).replace (text);
}

} // namespace common
