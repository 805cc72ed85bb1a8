// Links: data z
#include "bench/compare.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/stream/compressed_stream.h"
#include "data/stream/md5.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/number.h"
#include <string>
#include <zlib.h>

// Looks like sample data: noise that compresses a little.
static std::string MakeContent(size_t size)
{
    std::string bytes;
    // The state wraps at 32 bits, and the same sequence comes in each call, so a shorter content
    // is the beginning of a longer one. If the top four bits are zero, as for about one state in
    // 16, the byte is 'x', otherwise the top five bits, 2 to 31. The first state, 1, gives 'x';
    // the second, 1015568748, gives 7. With only 31 different bytes, there is something to
    // compress.
    for (uint32_t state = 1; bytes.size() < size; state = state * 1664525 + 1013904223)
        bytes += state >> 28 ? char(state >> 27) : 'x';
    return bytes;
}

static std::string Deflate(const std::string& bytes)
{
    // compressBound is the worst case, so the buffer can't be too small. The size goes in as the
    // capacity and comes back as the length used, to which the string is then cut.
    std::string compressed(compressBound(uLong(bytes.size())), '\0');
    uLongf size = compressed.size();
    compress2(reinterpret_cast<Bytef*>(compressed.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()),
        uLong(bytes.size()), 9);
    compressed.resize(size);
    return compressed;
}

int main()
{
    // An array, not a pointer to a literal, because mkdtemp writes the final name over the X's.
    char name[] = "/tmp/data_bench_XXXXXX";
    const ZString folder = mkdtemp(name);
    const ZString path = ZFile::CombinePath(folder, "content");
    const ZString copy = ZFile::CombinePath(folder, "copy");
    {
        // The block frees these 200 MB before anything is measured.
        const std::string content = MakeContent(200'000'000);
        ZFileStream file(path, ZFileMode::Create);
        file.Write(content.data(), int64_t(content.size()));
        file.Close();
    }
    const auto run
        = [](const char* program, ZStringArray parameters) { return ZFile::Execute(program, &parameters, "", true); };

    CompareSpeed(
        "MD5 of a file of 200 MB", "md5sum",
        [&] {
            ZFileStream file(path);
            ZMd5Stream md5;
            file.CopyTo(md5);
            // Fifteen hexadecimal digits are 60 bits, which fit in a signed 64-bit number.
            return ParseInt(md5.GetDigestText().Left(15), 16);
        },
        [&] {
            // The redirection needs a shell. Here the file named by copy holds the line that
            // md5sum prints, which begins with the digest.
            run("sh", {"-c", "\"md5sum " + path + " >" + copy + "\""});
            return ParseInt(ZFileStream(copy).ReadLineText().Left(15), 16);
        });

    // Each run must create the file anew, so what the last run left, or the digest text of the
    // comparison above, is deleted first. That deletion is measured on both sides. The function is
    // captured by value because the returned lambda outlives the parameter.
    const auto copyWith = [&](auto&& function) {
        return [&, function] {
            if (ZFile::Exists(copy))
                ZFile::Delete(copy);
            function();
            return ZFile::GetSize(copy);
        };
    };
    CompareSpeed("copying a file of 200 MB", "cp", copyWith([&] { ZFile::Copy(path, copy); }),
        copyWith([&] { run("cp", {path, copy}); }));

    const std::string content = MakeContent(4'000'000);
    const std::string compressed = Deflate(content);
    CompareSpeed(
        "compressing 4 MB", "zlib",
        [&] {
            ZMemoryStream target;
            ZZlibStream stream(target, ZCompression::Compress);
            stream.Write(content.data(), int64_t(content.size()));
            // Ends the compressed data before its size is taken. CompareSpeed stops the program
            // unless this size equals that of zlib at level 9.
            stream.Finish();
            return target.GetSize();
        },
        [&] { return Deflate(content).size(); });
    CompareSpeed(
        "decompressing 4 MB", "zlib",
        [&] {
            ZMemoryStream source(compressed.data(), int64_t(compressed.size()));
            ZZlibStream stream(source, ZCompression::Decompress);
            // Both sides allocate and clear a buffer in each run, so this adds the same to both
            // times.
            std::string bytes(content.size(), '\0');
            return stream.Read(bytes.data(), int64_t(bytes.size()));
        },
        [&] {
            std::string bytes(content.size(), '\0');
            uLongf size = bytes.size();
            uncompress(reinterpret_cast<Bytef*>(bytes.data()), &size, reinterpret_cast<const Bytef*>(compressed.data()),
                uLong(compressed.size()));
            return size;
        });
    ZFile::DeleteFolder(folder);
}
