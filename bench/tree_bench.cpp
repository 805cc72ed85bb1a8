// Links: data expat

#include "bench/compare.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/package/package.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/exception.h"
#include "foundation/threads/thread_pool.h"
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <expat.h>
#include <malloc.h>

// Trees and packages beside the tools that do the same job.

namespace {

// As the catalogue of a large shop: many items with a few attributes each, some with a text.
ZXmlItem MakeCatalogue()
{
    ZXmlItem catalogue("catalogue");
    // Each round adds two items and five attributes, seven nodes in all, which makes the 280,000
    // that the benchmarks below speak of.
    for (int i = 0; i < 40000; ++i) {
        const ZString number = ZString::FromInt(i);
        ZXmlItem& package = catalogue.AddSubItem("package");
        package.SetAttribute("name", u"Package " + number);
        package.SetAttribute("version", "17.01");
        package.SetAttribute("filesize", i * 1000);
        package.SetAttribute("path", u"plugins/effects/package" + number + u".pkgm");
        ZXmlItem& description = package.AddSubItem("description");
        description.SetAttribute("language", "en");
        description.SetValue("A plug-in that does to the sound what its name says, and does it well.");
    }
    return catalogue;
}

void BenchXmlText(const ZXmlItem& catalogue, bool oneLine)
{
    ZMemoryStream text;
    catalogue.SaveXmlText(text, false, oneLine);
    std::string bytes(text.GetBytes());
    // Line ends that are still in the text are removed here. No name or value in the catalogue
    // contains one, so the content stays the same.
    if (oneLine)
        std::erase(bytes, '\n');
    CompareSpeed(
        oneLine ? "text XML of 9 MB, on one line" : "text XML of 10 MB, indented", "expat, building nothing",
        [&] {
            ZMemoryStream stream(bytes.data(), bytes.size());
            // The tree lives inside the timed function, so its destruction is measured as well.
            ZXmlItem tree;
            tree.LoadXmlText(stream);
            // Compares the number of packages only, 40,000, as a quick sign that the load went
            // through.
            return tree.GetSubItemCount() == catalogue.GetSubItemCount();
        },
        [&] {
            // No handlers are set, so expat checks the text and reports nothing. The last argument
            // of XML_Parse says that this piece is also the end.
            XML_Parser parser = XML_ParserCreate(nullptr);
            const XML_Status status = XML_Parse(parser, bytes.data(), int(bytes.size()), true);
            XML_ParserFree(parser);
            return status == XML_STATUS_OK;
        },
        "We also build and destroy a tree of 280,000 nodes.");
}

void BenchZbx(const ZXmlItem& catalogue)
{
    ZMemoryStream zbx;
    catalogue.SaveZbx(zbx, false);
    // Only a view: the bytes belong to zbx, which must stay alive and unchanged through the
    // comparison.
    const std::string_view bytes = zbx.GetBytes();
    // As large as our items and attributes, and filled with zeros, since a tree must be somewhere.
    std::vector<size_t> sizes;
    for (const ZXmlItem& item : catalogue.Tree()) {
        // One size for each item and one for each of its attributes, with two pointers added to
        // each.
        sizes.push_back(sizeof(ZXmlItem) + 2 * sizeof(void*));
        sizes.insert(sizes.end(), item.GetAttributes().size(), sizeof(ZXmlAttribute) + 2 * sizeof(void*));
    }
    CompareSpeed(
        "ZBX load of 280000 nodes", "memcpy and an allocation a node",
        [&] {
            ZMemoryStream stream(bytes.data(), bytes.size());
            ZXmlItem tree;
            tree.LoadZbx(stream);
            return tree.GetSubItemCount() == catalogue.GetSubItemCount();
        },
        [&] {
            std::vector<char> copy(bytes.begin(), bytes.end());
            std::vector<void*> nodes;
            nodes.reserve(sizes.size());
            // All blocks are held until the last one is there, as in a real tree. Freeing each at
            // once would let malloc hand out the same block again and again.
            for (size_t size : sizes)
                nodes.push_back(std::memset(std::malloc(size), 0, size));
            for (void* node : nodes)
                std::free(node);
            return copy.size() == bytes.size();
        },
        "We also widen every text to UTF-16, and long ones take an allocation of their own.");
}

// Runs a command as a user would; it must succeed.
int Run(const std::string& command)
{
    // Any status but 0 ends the whole benchmark, so a failed command is never timed as a fast one.
    // The 0 that is returned lets a command serve as a timed job.
    if (std::system(command.c_str()) != 0) {
        std::fprintf(stderr, "failed: %s\n", command.c_str());
        std::exit(1);
    }
    return 0;
}

// Audio as a sample pack holds it, some large files, and many small presets.
void MakeFiles(const std::string& folder, ZXmlItem& index)
{
    // Writes the file and enters it in the index under its name relative to the folder.
    // WritePackage later gets the index together with that same folder.
    auto add = [&](const std::string& name, const std::string& content) {
        ZFileStream file(ZString::FromUtf8(folder + "/" + name), ZFileMode::Create);
        file.Write(content.data(), content.size());
        file.Close();
        index.AddSubItem("file").SetAttribute("path", ZString::FromUtf8(name));
    };
    // A fixed start value makes the same files at each run. The arithmetic wraps at 32 bits, which
    // is well defined for unsigned numbers.
    uint32_t noise = 1;
    for (int i = 0; i < 12; ++i) {
        std::string samples;
        double phase = 0;
        // The first file has 12 million samples of two bytes, 24 MB; the other eleven have 2 MB
        // each.
        for (int n = 0; n < (i ? 1000000 : 12000000); ++n) {
            noise = noise * 1664525 + 1013904223;
            phase += 0.01 + i * 0.003;
            // The noise is the top six bits, 0 to 63, since the low bits of such a generator
            // repeat quickly. The sum stays between -8000 and 8063 and fits 16 bits.
            const auto sample = int16_t(8000 * std::sin(phase) + int(noise >> 26));
            samples.append(reinterpret_cast<const char*>(&sample), sizeof sample);
        }
        add("sample" + std::to_string(i) + ".wav", samples);
    }
    for (int i = 0; i < 500; ++i) {
        std::string preset;
        for (int n = 0; n < 200; ++n) {
            noise = noise * 1664525 + 1013904223;
            preset += "<parameter id=\"" + std::to_string(n) + "\" value=\"" + std::to_string(noise >> 12) + "\"/>\n";
        }
        add("preset" + std::to_string(i) + ".xml", preset);
    }
}

void BenchPackages()
{
    if (std::system("command -v pigz >/dev/null && command -v zip >/dev/null && command -v unzip >/dev/null") != 0) {
        std::puts("packages: not measured, since pigz, zip or unzip is missing");
        return;
    }
    // mkdtemp replaces the X's in place, so this must be an array that can be written to.
    char name[] = "/tmp/tree_bench_XXXXXX";
    const std::string folder = mkdtemp(name);
    Run("mkdir " + folder + "/files");
    ZXmlItem index("package");
    MakeFiles(folder + "/files", index);
    // The archive for unzip is made outside the measurements. Changing into the folder first keeps
    // the names in it relative.
    Run("cd " + folder + "/files && zip -q -9 ../theirs.zip *");

    const ZString output = ZString::FromUtf8(folder + "/ours.pkgm");
    const ZString target = ZString::FromUtf8(folder + "/ours");
    // Made once for all runs, so that starting the threads isn't part of the time.
    ZThreadPool pool;
    CompareSpeed(
        "package writing on all cores", "pigz -9 of the same files",
        [&] {
            // The last package written here is the one that the extractions below read, so this
            // comparison must come first.
            ZAtomicFileStream file(output);
            WritePackage(index, file, MakeFileSource(ZString::FromUtf8(folder + "/files")), pool);
            file.Commit(ZDurability::System);
            return 0;
        },
        [&] { return Run("cd " + folder + "/files && cat * | pigz -9 >../theirs.gz"); });
    const auto extract = [&] {
        ZPackage package;
        package.Open(output);
        ExtractPackage(package, target);
        return 0;
    };
    const char* const waitsForDisk = "We wait until the files are on the disk, and with them all that other programs "
                                     "have written to it; unzip doesn't.";
    CompareSpeed(
        "extraction to an empty folder", "unzip of the same files",
        [&] {
            // The removal counts as part of the job, as "rm -rf" does on the other side.
            if (ZFile::Exists(target))
                ZFile::DeleteFolder(target);
            return extract();
        },
        [&] {
            return Run("rm -rf " + folder + "/theirs && unzip -q " + folder + "/theirs.zip -d " + folder + "/theirs");
        },
        waitsForDisk);
    // Relies on the comparison before it, which leaves both target folders filled.
    CompareSpeed(
        "extraction over the old files", "unzip -o", extract,
        [&] { return Run("unzip -qo " + folder + "/theirs.zip -d " + folder + "/theirs"); }, waitsForDisk);
    // diff fails on any difference or missing file, and Run then ends the program. So the
    // extracted files are proved equal to the sources before the folder goes.
    Run("diff -r " + folder + "/files " + folder + "/ours");
    Run("rm -rf " + folder);
}

} // namespace

int main()
{
    // The heap keeps its memory, as it does in a program that has run for a while.
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    try {
        // One catalogue serves all the tree benchmarks; they take it as const, so the order among
        // them doesn't matter.
        const ZXmlItem catalogue = MakeCatalogue();
        BenchXmlText(catalogue, false);
        BenchXmlText(catalogue, true);
        BenchZbx(catalogue);
        BenchPackages();
    } catch (const ZException& exception) {
        std::fprintf(stderr, "%s\n", exception.GetMessage().ToUtf8().c_str());
        return 1;
    }
}
