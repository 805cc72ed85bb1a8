/*
 * Exports, imports and deletes a data folder as one unit, and answers with an Outcome whose title
 * and message can be shown as they are. An export gathers the files into a zip in memory and then
 * hands it to common::replaceFile. An import unpacks into a ".temp" sibling, tests what came out,
 * and swaps it in by renaming, with the present folder kept as ".old". The data folder isn't
 * touched before the package has been unpacked and tested in full.
 */
#include "qelt/editor/support/LocalData.h"
#include "common/SafeFile.h"
#include <filesystem>
#include <zlib.h>

namespace qelt
{

/** For a package, and for all that it unpacks to. */
static constexpr juce::int64 maxPackageBytes = 256 * 1024 * 1024;

// Export and import share this test, so what one lets out the other takes in. The file must lie at
// the top: a package with just "sub/global.conf" is refused.
static bool holdsLocalData (const juce::File& folder)
{
    return folder.getChildFile ("global.conf").existsAsFile();
}

static juce::Result renameFolder (const juce::File& from, const juce::File& to)
{
    // With an error_code, rename reports a failure by value instead of throwing, so callers can
    // undo their earlier steps.
    std::error_code error;
    std::filesystem::rename (from.getFullPathName().toRawUTF8(), to.getFullPathName().toRawUTF8(), error);

    return error ? juce::Result::fail (from.getFullPathName().quoted() + " could not be renamed: " + error.message())
                 : juce::Result::ok();
}

static juce::Result removeFolder (const juce::File& folder)
{
    // A missing folder counts as deleted. Links inside are removed themselves, and what they point
    // to stays.
    if (! folder.deleteRecursively())
        return juce::Result::fail (folder.getFullPathName().quoted() + " could not be deleted.");

    return juce::Result::ok();
}

/** The checksums in a zip file's directory, which juce::ZipFile neither tests nor gives away. */
static std::vector<juce::uint32> readChecksums (const juce::MemoryBlock& zip)
{
    // The end record closes a zip file, so the last match is wanted: the same four bytes may turn
    // up earlier in the stored data.
    const auto end = std::string_view (static_cast<const char*> (zip.getData()), zip.getSize()).rfind ("PK\5\6");

    if (end == std::string_view::npos)
        return {};

    // Reads the block in place, without a copy. Positions beyond the end are clamped and read as
    // 0, so a false offset leads to wrong checksums, not to a read outside the block.
    juce::MemoryInputStream in (zip, false);
    const auto shortAt = [&] (juce::int64 at) { in.setPosition (at); return juce::uint16 (in.readShort()); };
    // Unsigned, so that offsets from 2 GiB up and, above, lengths from 32768 up don't turn
    // negative.
    const auto intAt = [&] (juce::int64 at) { in.setPosition (at); return juce::uint32 (in.readInt()); };

    // The count has 16 bits, so a forged one costs no more than 65535 elements.
    std::vector<juce::uint32> checksums (shortAt (juce::int64 (end) + 10));
    juce::int64 entry = intAt (juce::int64 (end) + 16);

    for (auto& checksum : checksums)
    {
        checksum = intAt (entry + 16);
        // A directory entry has 46 fixed bytes, then name, extra field and comment. With the name
        // "global.conf" and nothing else the next one starts 46 + 11 = 57 bytes on.
        entry += 46 + shortAt (entry + 28) + shortAt (entry + 30) + shortAt (entry + 32);
    }

    return checksums;
}

/** Takes only whole, plain files that stay inside the folder. What is no zip file has no entries, and doesn't fail. */
static bool unpack (const juce::File& package, const juce::File& folder)
{
    juce::MemoryBlock bytes;

    // The size is tested first, so that a huge file isn't loaded at all.
    if (package.getSize() > maxPackageBytes || ! package.loadFileAsData (bytes))
        return false;

    // The zip reads from this stream and the stream from bytes, so the three must be declared in
    // this order.
    juce::MemoryInputStream stream (bytes, false);
    juce::ZipFile zip (stream);
    const auto checksums = readChecksums (bytes);
    auto room = maxPackageBytes;

    // Equal counts make checksums[i] valid for each entry below. A file without an end record has
    // 0 on both sides and passes.
    if (int (checksums.size()) != zip.getNumEntries())
        return false;

    for (int i = 0; i < zip.getNumEntries(); ++i)
    {
        const auto& entry = *zip.getEntry (i);
        // Turns "a\..\..\x" into "a/../../x", so that the search for ".." sees the parts.
        const auto path = entry.filename.replaceCharacter ('\\', '/');
        // Counts down over the whole package, before the entry is unpacked: with two entries of
        // 150 MiB, 106 MiB are left after the first and the second is refused.
        room -= entry.uncompressedSize;

        if (room < 0 || entry.isSymbolicLink || juce::File::isAbsolutePath (path)
            || juce::StringArray::fromTokens (path, "/", "").contains (".."))
            return false;

        // Folders are made when a file needs them, so empty ones are not restored.
        if (path.endsWithChar ('/'))
            continue;

        const auto file = folder.getChildFile (path);
        const std::unique_ptr<juce::InputStream> in (zip.createStreamForEntry (i));
        juce::MemoryBlock content;

        // The order matters: nothing reaches the disk until length and checksum are right. Reading
        // stops at the declared size, so an entry can't unpack to more than was taken off the
        // room.
        if (in == nullptr || ! file.isAChildOf (folder)
            || juce::int64 (in->readIntoMemoryBlock (content, entry.uncompressedSize)) != entry.uncompressedSize
            || crc32_z (0, static_cast<const Bytef*> (content.getData()), content.getSize()) != checksums[size_t (i)]
            || file.getParentDirectory().createDirectory().failed()
            || common::replaceFile (file, content.getData(), content.getSize()).failed())
            return false;
    }

    return true;
}

//==============================================================================
bool LocalData::isWritable() const
{
    const auto probe = folder.getChildFile (".tmp");
    // Must be asked before the probe, as create() also makes missing parent folders.
    const bool isNew = ! folder.exists();
    const bool isWritable = probe.create().wasOk() && probe.deleteFile();

    // An import would keep an empty folder as the previous data.
    if (isNew && isWritable)
        folder.deleteFile();

    return isWritable;
}

LocalData::Outcome LocalData::checkExport() const
{
    if (! holdsLocalData (folder))
        return { false, "Can't find local data", "Error: Invalid local data structure." };

    return { true, {}, {} };
}

LocalData::Outcome LocalData::exportLocalData (const juce::File& package) const
{
    const auto fail = [] (const juce::String& reason) { return Outcome { false, "Local data export failed", reason }; };

    if (const auto outcome = checkExport(); ! outcome.succeeded)
        return outcome;

    juce::ZipFile::Builder builder;

    // The package may lie inside the folder. It is left out, or its former version would be packed
    // into the new one.
    for (const auto& file : folder.findChildFiles (juce::File::findFiles, true, "*",
                                                   juce::File::FollowSymlinks::noCycles))
    {
        // The safe writer's own files.
        if (file == package || (file.getFileName().startsWithChar ('.') && file.hasFileExtension ("lock;new")))
            continue;

        // As a stream, so that a link is stored with its content.
        auto stream = file.createInputStream();

        if (stream == nullptr)
            return fail (file.getFullPathName().quoted() + " could not be read.");

        // The builder takes over the stream and reads it in writeToStream(), so a file can still
        // fail there after it was opened here.
        builder.addEntry (stream.release(), 0, file.getRelativePathFrom (folder), file.getLastModificationTime());
    }

    // Built in memory, so that a file that can't be read ends the export before the older package
    // is touched.
    juce::MemoryOutputStream zip;

    if (! builder.writeToStream (zip, nullptr))
        return fail ("A file in " + folder.getFullPathName().quoted() + " could not be read.");

    if (const auto written = common::replaceFile (package, zip.getData(), zip.getDataSize()); written.failed())
        return fail (written.getErrorMessage());

    return { true, "Local data export complete", "The local data package has been exported." };
}

LocalData::Outcome LocalData::importLocalData (const juce::File& package) const
{
    // A sibling and not the system's temporary folder, because a folder can't be renamed onto
    // another volume.
    const auto unpacked = getSibling (".temp");

    // A lambda, so that each way out passes the clean-up below.
    const auto outcome = [&]() -> Outcome
    {
        // A crash may have left the files of another package.
        if (! unpacked.deleteRecursively() || ! unpack (package, unpacked))
            return { false, "Opening file failed", "Failed to unzip the provided file." };

        // Also catches what is no zip file, since unpack() lets that through without entries.
        if (! holdsLocalData (unpacked))
            return { false, "Invalid local data package",
                     "The file doesn't appear to be a valid local data package. "
                     "Only packages created via the export function can be imported." };

        return replaceWith (unpacked);
    }();

    // After a success the folder has been renamed away and this does nothing. After a failure it
    // removes what was unpacked so far.
    unpacked.deleteRecursively();
    return outcome;
}

// Works by up to three renames: an earlier backup to a free name, the folder to ".old", the
// unpacked files to the folder. If the last one fails, the second is undone.
LocalData::Outcome LocalData::replaceWith (const juce::File& unpacked) const
{
    const auto backup = getBackupFolder();
    // Must be read before the renames. It decides whether there is something to bring back and
    // whether the message names a backup.
    const bool hadData = folder.exists();
    const auto whereDataIs = " The previous local data is in " + backup.getFullPathName().quoted() + ".";

    const auto fail = [] (const juce::Result& reason, const juce::String& consequence)
    {
        return Outcome { false, "Local data import failed", reason.getErrorMessage() + "\n\n" + consequence.trim() };
    };

    if (hadData)
    {
        // An earlier backup may be all that is left of the user's own presets.
        const auto kept = backup.exists() ? renameFolder (backup, backup.getNonexistentSibling()) : juce::Result::ok();

        // If the earlier backup can't be moved, the folder isn't either, and the first error is
        // reported. The free name is of the kind "Veldenhaus (2).old".
        if (const auto saved = kept.wasOk() ? renameFolder (folder, backup) : kept; saved.failed())
            return fail (saved, "No backup could be made, so the local data was left as it is.");
    }

    // The way back is part of the condition below: with former data the backup is renamed to the
    // folder again, and if that fails too, the message says where the data is.
    if (const auto moved = renameFolder (unpacked, folder); moved.failed())
        return fail (moved, ! hadData || renameFolder (backup, folder).wasOk() ? "The local data was left as it is."
                                                                         : whereDataIs);

    return { true, "Local data import complete",
             "The local data package has been imported." + (hadData ? whereDataIs : juce::String()) };
}

LocalData::Outcome LocalData::deleteLocalData() const
{
    // Backups are siblings of the folder, so they survive. A folder that is already gone is a
    // success.
    if (const auto removed = removeFolder (folder); removed.failed())
        return { false, "Deletion of local data failed", removed.getErrorMessage() };

    return { true, "Local data deleted", "Local data has been deleted." };
}

} // namespace qelt
