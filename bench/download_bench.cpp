// Links: installer test_server
#include "bench/compare.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "install/download/file_download.h"
#include "install/download/md5_list.h"
#include "tools/testserver/test_server.h"
#include <cstring>

// A package from a server on this machine, with all its checks, beside the same transfer without any.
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

    const auto remove = [](const ZString& path) {
        if (ZFile::Exists(path))
            ZFile::Delete(path);
    };
    CompareSpeed(
        "downloading 500 MB with verification", "curl -o",
        [&] {
            remove(ours);
            DownloadFile(server, {.name = "package", .path = "/package", .md5Path = "/package.md5", .localPath = ours},
                progress);
            return ZFile::GetSize(ours);
        },
        [&] {
            remove(theirs);
            const ZStringArray parameters = {"-s", "-o", theirs, address + "/package"};
            ZFile::Execute("curl", &parameters, "", true);
            return ZFile::GetSize(theirs);
        });
    ZFile::DeleteFolder(folder);
}
