// Links: installer test_server
#include "bench/compare.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "install/download/file_download.h"
#include "install/download/md5_list.h"
#include "tools/testserver/test_server.h"
#include <cstring>

// A package from a server on this machine, with all its checks, beside the same transfer without any, and
// with a digest. We hash and write on another processor, so the processor time tells more than the time that passes. It
// includes that of the server, on both sides.
int main()
{
    const ZString folder = "download_bench.tmp";
    const ZString package = folder + "/package";
    const ZString ours = folder + "/ours";
    const ZString theirs = folder + "/theirs";
    ZFile::CreatePath(folder);
    {
        std::string content(500'000'000, '\0');
        uint32_t state = 1;
        for (size_t i = 0; i < content.size(); i += 4) {
            state = state * 1664525 + 1013904223;
            std::memcpy(&content[i], &state, 4);
        }
        ZFileStream file(package, ZFileMode::Create);
        file.Write(content.data(), int64_t(content.size()));
        file.Seek(0);
        ZFileStream list(package + ".md5", ZFileMode::Create);
        ZMd5List::Make(file).Write(list);
        list.Close();
    }
    TestServer source(folder.ToUtf8());
    const ZString address = ZString::FromUtf8(source.GetAddress());
    ZServer server(address);
    DownloadProgress progress;

    const auto prepare = [&] {
        for (const ZString& path : {ours, theirs})
            if (ZFile::Exists(path))
                ZFile::Delete(path);
    };
    const auto download = [&] {
        DownloadFile(
            server, {.name = "package", .path = "/package", .md5Path = "/package.md5", .localPath = ours}, progress);
        return ZFile::GetSize(ours);
    };
    const auto run = [&](const ZString& command) {
        return [&, command] { return std::system(command.ToUtf8().c_str()) ? 0 : ZFile::GetSize(theirs); };
    };
    const char* job = "downloading 500 MB with verification";
    const ZString curl = "curl -s " + address + "/package";
    CompareSpeedAndLoad(job, "curl -o, without verification", prepare, download, run(curl + " -o " + theirs));
    CompareSpeedAndLoad(
        job, "curl | tee | md5sum", prepare, download, run(curl + " | tee " + theirs + " | md5sum >/dev/null"));
    ZFile::DeleteFolder(folder);
}
