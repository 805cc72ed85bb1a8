// Links: installer
#include "bench/compare.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/package/package.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/format.h"
#include "install/apply/package_installer.h"
#include "runtime/context.h"
#include "runtime/log.h"
#include <string>

// Looks like programs and samples: noise that compresses to about a half.
static std::string MakeContent(size_t size, uint32_t state)
{
    // Each round adds one noise byte and up to three 'x', so the result can run past the size: at
    // 7,999 of 8,000 bytes a round may end at 8,003. The same size and state give the same bytes
    // in every run.
    std::string bytes;
    while (bytes.size() < size) {
        state = state * 1664525 + 1013904223;
        bytes += char(state >> 24);
        // The top two bits give a count from 0 to 3, and a count of 0 appends nothing. They belong
        // to the byte just added, so a byte from 0xC0 up is followed by three 'x'.
        bytes.append(state >> 30, 'x');
    }
    return bytes;
}

static void Save(ZXmlItem& folder, const ZString& path, const std::string& content, const char* time)
{
    // One call does two things that have to agree: it enters the file in the package's script and
    // writes it to the disk under the path that the entry names as its source.
    ZXmlItem& item = folder.AddSubItem("file");
    item.SetAttribute("name", GetFileName(path));
    item.SetAttribute("srcpath", path);
    item.SetAttribute("op", "create");
    item.SetAttribute("time", time);
    // The stream can't create a file in a folder that isn't there yet.
    ZFile::CreatePath(GetDirectory(path));
    ZFileStream file(path, ZFileMode::Create);
    file.Write(content.data(), int64_t(content.size()));
    file.Close();
}

// Packs five plug-ins and what they share. The source folder keeps the files.
static void MakePackage(const ZString& path, const ZString& source, const char* time, uint32_t seed)
{
    ZXmlItem script("package");
    script.SetAttribute("name", "Plugins");
    for (uint32_t i = 0; i < 5; ++i) {
        const ZString name = ZFormat("Plugin {0}.vst3", i);
        ZXmlItem& bundle = script.AddSubItem("dir");
        bundle.SetAttribute("name", name);
        bundle.SetAttribute("op", "create");
        Save(bundle, ZFormat("{0}/{1}/plugin.so", source, name), MakeContent(4'000'000, seed + i), time);
    }
    ZXmlItem& data = script.AddSubItem("dir");
    data.SetAttribute("name", "Data");
    data.SetAttribute("op", "create");
    // The content comes to about 36 MB: 5 times 4 MB for the plug-ins and 2,000 times 8 KB here.
    for (uint32_t i = 0; i < 2000; ++i)
        Save(data, ZFormat("{0}/Data/{1}.txt", source, i), MakeContent(8000, seed + i), time);
    ZFileStream package(path, ZFileMode::Create);
    WritePackage(script, package, MakeFileSource(""), ZLibraryContext::GetSharedPool());
    package.Close();
}

// The argument names the folder to work in: on a disk in memory, such as /dev/shm, the waits for the disk fall away.
int main(int argumentCount, char** arguments)
{
    const ZString folder
        = ZFile::NormalizePath(ZString::FromFileName(argumentCount > 1 ? arguments[1] : ".") + "/install_bench.tmp");
    // A run that ended early, for instance because zip failed, leaves its folder behind, and its
    // files would mix with the new ones.
    if (ZFile::Exists(folder))
        ZFile::DeleteFolder(folder);
    ZFile::CreatePath(folder);
    OpenLog(folder + "/log.txt");

    const ZPackageJob job = {.packagePath = folder + "/test.pkgm", .version = "2", .statePath = folder + "/test.state"};
    // Both jobs share one state file, so installing version 2 after this one is an update and not
    // a first installation.
    const ZPackageJob former = {.packagePath = folder + "/former.pkgm", .version = "1", .statePath = job.statePath};
    // The seeds run from 0 to 1999 here and from 5000 to 6999 for the former package, so no file
    // starts from the same seed in both versions.
    MakePackage(job.packagePath, folder + "/source", "2024-01-02 03:04:06", 0);
    MakePackage(former.packagePath, folder + "/former", "2023-01-02 03:04:06", 5000);
    const auto run = [](const ZString& command) { return std::system(command.ToUtf8().c_str()); };
    if (run(ZFormat("cd '{0}/source' && zip -qr ../test.zip .", folder)))
        return 1;

    // Both leave the files on the disk, where a power cut can't harm them.
    const ZString target = folder + "/target";
    // After a full unzip these are five plug-ins and Data, then the 2,000 files in Data.
    const auto countFiles
        = [&] { return ZFile::GetEntries(target).size() + ZFile::GetEntries(target + "/Data").size(); };
    ZSilentDialogs dialogs;
    DownloadProgress progress;
    const auto ours = [&] {
        InstallPackage(job, {.vstFolder = target}, dialogs, progress);
        return countFiles();
    };
    // The -o overwrites without asking, which the runs over a former version need. The sync counts
    // the writing to the disk as part of the job.
    const auto unzip = [&] {
        run(ZFormat("cd '{0}' && unzip -qo test.zip -d target && sync -f target", folder));
        return countFiles();
    };
    // The target must be gone beforehand: cp -r into an existing folder would make target/source
    // instead.
    const auto copy = [&] {
        run(ZFormat("cd '{0}' && cp -r source target && sync -f target", folder));
        return countFiles();
    };
    // The state file goes with the files it describes. The sync keeps the writes of the deletion
    // out of the run that follows.
    const auto clear = [&] { run(ZFormat("cd '{0}' && rm -rf target test.state && sync -f .", folder)); };
    const auto installFormer = [&] {
        clear();
        InstallPackage(former, {.vstFolder = target}, dialogs, progress);
    };
    // Such as a copy from a backup: we read it to see that it is still what we have installed.
    const auto age = [&] {
        installFormer();
        // The doubled braces reach the shell as '{}', since ZFormat uses single ones for its own
        // arguments. Only the times change, not the content.
        run(ZFormat("cd '{0}' && find target -type f -exec touch -d 2020-01-01 '{{}}' + && sync -f .", folder));
    };
    CompareSpeedAndLoad("installing 5 plug-ins and 2,000 files", "unzip", clear, ours, unzip);
    CompareSpeedAndLoad("the same over a former version", "unzip", installFormer, ours, unzip);
    CompareSpeedAndLoad("over a former version with other times", "unzip", age, ours, unzip);
    CompareSpeedAndLoad("installing, beside what the disk needs", "cp -r of the unpacked files", clear, ours, copy);
    // The log lies in the folder that is deleted next.
    CloseLog();
    ZFile::DeleteFolder(folder);
}
