/*
 * Tests LocalData through its public methods on real files, in a folder with a random name below
 * the user's home. A folder's state is held as a map from relative path to content, so one
 * comparison finds missing, extra and changed files alike. Packages come from the export itself
 * or, for cases that it can't produce, from zip(), and limits on the file size stand in for a full
 * disk.
 */
#include "qelt/editor/support/LocalData.h"
#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>

using namespace qelt;

namespace
{

using Files = std::map<juce::String, juce::String>;

// A missing folder gives an empty map, like an empty one.
Files readFiles (const juce::File& folder)
{
    Files files;

    for (const auto& file : folder.findChildFiles (juce::File::findFiles, true))
        files[file.getRelativePathFrom (folder)] = file.loadFileAsString();

    return files;
}

void writeFiles (const juce::File& folder, const Files& files)
{
    for (const auto& [name, text] : files)
    {
        // Makes missing parent folders too, as for "sub/QELT Test.conf". Other files in the folder
        // stay.
        folder.getChildFile (name).create();
        folder.getChildFile (name).replaceWithText (text);
    }
}

std::string zip (const Files& files, int compression = 0, const juce::File& link = {})
{
    juce::ZipFile::Builder builder;

    for (const auto& [name, text] : files)
        builder.addEntry (new juce::MemoryInputStream (text.toRawUTF8(), text.getNumBytesAsUTF8(), true), compression,
                          name, juce::Time::getCurrentTime());

    // The default File is no link, so this is skipped unless a test passes one. addFile() stores
    // the link as such, whereas the export stores the content behind it.
    if (link.isSymbolicLink())
        builder.addFile (link, 0);

    juce::MemoryOutputStream out;
    builder.writeToStream (out, nullptr);
    return { static_cast<const char*> (out.getData()), out.getDataSize() };
}

/** While it lives, no file can grow beyond a few bytes. */
struct FullDisk
{
    FullDisk()
    {
        // Unless it is ignored, this signal ends the process at the first write beyond the limit.
        // Ignored, it lets the write fail with an error.
        std::signal (SIGXFSZ, SIG_IGN);
        getrlimit (RLIMIT_FSIZE, &before);
        // Lowers the soft limit alone. The hard one stays, so the destructor may raise the soft
        // one again.
        const rlimit tiny { 4, before.rlim_max };
        setrlimit (RLIMIT_FSIZE, &tiny);
    }

    ~FullDisk()     { setrlimit (RLIMIT_FSIZE, &before); }

    rlimit before {};
};

struct LocalDataTest : testing::Test
{
    LocalDataTest()                             { writeFiles (folder, mine); }

    LocalData::Outcome importBytes (const std::string& bytes)
    {
        package.replaceWithData (bytes.data(), bytes.size());
        return data.importLocalData (package);
    }

    // The members below are built from root in this order, and all of them are ready when the
    // constructor's body writes the files.
    const juce::File root = juce::File ("~").getChildFile (juce::Uuid().toString());
    // The name must match the sibling that importLocalData() unpacks into.
    const juce::File folder = root.getChildFile ("Veldenhaus"), temp = root.getChildFile ("Veldenhaus.temp"),
                     package = root.getChildFile ("package.zip");
    const LocalData data { folder };
    const Files mine { { "global.conf", "my options" }, { "sub/QELT Test.conf", "my presets" } };
};

} // namespace

TEST_F (LocalDataTest, AnExportComesBackAndTheBackupIsExactlyWhatWasReplaced)
{
    const Files ancient { { "ancient.conf", "x" } };
    const auto inside = folder.getChildFile ("export.zip");
    // None of the three may get into the package: two look like the safe writer's files, the third
    // is the target of the export. The comparison with mine after the import would show them.
    writeFiles (folder, { { ".global.conf.lock", "" }, { ".global.conf.new", "half" }, { "export.zip", "older" } });
    ASSERT_TRUE (data.exportLocalData (inside).succeeded);
    // Moved out, so that it is not among the files that the import replaces.
    inside.moveFileTo (package);

    writeFiles (folder, { { "global.conf", "changed" } });
    writeFiles (data.getBackupFolder(), ancient);
    // Has to be asked before the import, while the name is still free. The import picks the same
    // one for the ancient backup.
    const auto ancientBackup = data.getBackupFolder().getNonexistentSibling();
    const auto replaced = readFiles (folder);

    const auto outcome = data.importLocalData (package);
    EXPECT_TRUE (outcome.succeeded);
    EXPECT_TRUE (outcome.message.contains (data.getBackupFolder().getFullPathName()));
    EXPECT_EQ (readFiles (folder), mine);
    EXPECT_FALSE (temp.exists());

    // Deletes before the backups are compared, which shows that they are left alone.
    EXPECT_EQ (data.deleteLocalData().message, "Local data has been deleted.");

    EXPECT_EQ (readFiles (data.getBackupFolder()), replaced);
    EXPECT_EQ (readFiles (ancientBackup), ancient);
}

TEST_F (LocalDataTest, TakesCompressedPackagesAndNeedsNoOldData)
{
    ASSERT_TRUE (data.deleteLocalData().succeeded);
    EXPECT_EQ (data.exportLocalData (package).title, "Can't find local data");
    EXPECT_FALSE (package.exists());

    // The export stores without compression, so level 9 covers packages that were packed by other
    // means. There is no folder to back up here.
    EXPECT_TRUE (importBytes (zip (mine, 9)).succeeded);
    EXPECT_EQ (readFiles (folder), mine);
}

TEST_F (LocalDataTest, ABadPackageCostsNoData)
{
    const Files theirs { { "global.conf", "their options" } };
    auto flipped = zip (theirs);
    // The text is stored uncompressed and so can be found in the zip. The length stays the same,
    // and just the checksum gives the change away.
    flipped[flipped.find ("their")] = 'T';

    const auto link = root.getChildFile ("link.conf");
    folder.getChildFile ("global.conf").createSymbolicLink (link, true);

    // The first two have no end record and fail for want of global.conf, the third has it in the
    // wrong place. The last three are stopped by unpack() itself.
    const struct { const char* name; std::string bytes; const char* title; } cases[] = {
        { "no zip", "a text", "Invalid local data package" },
        { "cut off", zip (theirs).substr (0, 60), "Invalid local data package" },
        { "options further down", zip ({ { "sub/global.conf", "x" } }), "Invalid local data package" },
        { "changed byte", flipped, "Opening file failed" },
        { "way out", zip ({ { "global.conf", "x" }, { "a/../../escaped", "x" } }), "Opening file failed" },
        { "link", zip (theirs, 0, link), "Opening file failed" },
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.name);
        // If the import didn't clear this first, "a text" would unpack to nothing and the leftover
        // global.conf would pass as a valid package.
        writeFiles (temp, { { "global.conf", "left by a crash" } });
        EXPECT_EQ (importBytes (c.bytes).title, c.title);
        EXPECT_EQ (readFiles (folder), mine);
        // From the unpacking folder, "a/../../escaped" leads to root.
        EXPECT_FALSE (temp.exists() || root.getChildFile ("escaped").exists());
    }
}

TEST_F (LocalDataTest, AFullDiskIsReportedAndCostsNoData)
{
    ASSERT_TRUE (data.exportLocalData (package).succeeded);
    // Three characters longer than before, so an export that got through would change the size of
    // the package.
    writeFiles (folder, { { "global.conf", "newer options" } });
    const auto size = package.getSize();
    const auto before = readFiles (folder);
    bool exported = true, imported = true;

    {
        // The limit ends with this block, before the results are compared and reported. The 4
        // bytes are too few for the zip and for the files in it.
        const FullDisk full;
        exported = data.exportLocalData (package).succeeded;
        imported = data.importLocalData (package).succeeded;
    }

    EXPECT_FALSE (exported);
    EXPECT_FALSE (imported);
    EXPECT_EQ (package.getSize(), size);
    EXPECT_EQ (readFiles (folder), before);
}

TEST_F (LocalDataTest, DeletingFollowsNoLink)
{
    writeFiles (root, { { "music/song.wav", "x" } });
    // Puts a link to the music folder into the data folder. The song must outlive the deletion.
    root.getChildFile ("music").createSymbolicLink (folder.getChildFile ("link"), true);

    EXPECT_TRUE (data.deleteLocalData().succeeded);
    EXPECT_FALSE (folder.exists());
    EXPECT_TRUE (root.getChildFile ("music/song.wav").exists());

    // The folder is missing by now: the probe makes it and has to take it away again.
    EXPECT_TRUE (data.isWritable());
    EXPECT_FALSE (folder.exists());
    // A file in place of the folder can't hold the probe.
    EXPECT_FALSE (LocalData (root.getChildFile ("music/song.wav")).isWritable());
}
