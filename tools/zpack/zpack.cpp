#include "data/atomic_file.h"
#include "data/file.h"
#include "data/package.h"
#include "data/resource_library.h"
#include "data/tree_file.h"
#include "foundation/format.h"
#include "foundation/thread_pool.h"
#include <cstdio>

// Makes, reads and converts the project's own files: packages, resource libraries and trees.

namespace {

constexpr char Usage[] =
    "zpack create FOLDER OUT.pkgm        packs a folder with all it holds\n"
    "zpack extract IN.pkgm FOLDER        writes a package's files below the folder\n"
    "zpack list IN.pkgm                  names a package's files with their sizes\n"
    "zpack convert IN OUT                writes a tree as text when OUT ends in .xml, else as ZBX\n"
    "zpack library OUT.zrf FILE...       makes a resource library; the ids are the file names, or ID with ID=FILE.\n"
    "                                    --tree=FILE begins with a tree that holds more than the resources\n";

void AddFolder(const ZString& folder, const ZString& relative, const ZString& output, ZXmlItem& index)
{
    for (const ZFileEntry& entry : ZFile::GetEntries(ZFile::CombinePath(folder, relative))) {
        const ZString path = ZFile::CombinePath(relative, entry.name);
        const ZString full = ZFile::CombinePath(folder, path);
        if (ZFile::IsSame(full, output))
            continue;
        // A package's names are UTF-8.
        if (ZString::FromUtf8(path.ToUtf8()) != path)
            throw ZException(ZFormat("The name of \"{0}\" is not valid UTF-8, so it can't be packed.", full));
        index.AddSubItem(entry.isFolder ? "dir" : "file").SetAttribute("path", path);
        if (entry.isFolder)
            AddFolder(folder, path, output, index);
    }
}

void Create(const ZString& folder, const ZString& output)
{
    ZXmlItem index("package");
    AddFolder(folder, {}, output, index);
    ZThreadPool pool;
    ZAtomicFileStream file(output);
    WritePackage(index, file, MakeFileSource(folder), pool);
    file.Commit();
}

void Extract(const ZString& input, const ZString& folder)
{
    ZPackage package;
    package.Open(input);
    ExtractPackage(package, folder);
}

// The name of an item below those of its parents, whichever way the package names them.
ZString PathOf(const ZXmlItem& item)
{
    if (auto* path = item.FindAttribute("path"))
        return path->ToText();
    const ZString name = item.GetAttributeText("name", item.GetName());
    return item.GetParent() ? ZFile::CombinePath(PathOf(*item.GetParent()), name) : ZString();
}

void List(const ZString& input)
{
    ZPackage package;
    package.Open(input);
    for (const ZXmlItem& item : package.Tree())
        if (item.HasAttribute("filesize"))
            std::printf("%12lld  %s\n", (long long)item.GetAttributeInt64("filesize"), PathOf(item).ToUtf8().c_str());
}

ZXmlItem LoadTree(const ZString& path)
{
    ZFileStream file(path);
    ZXmlItem tree;
    tree.LoadChecked(file);
    return tree;
}

void Convert(const ZString& input, const ZString& output)
{
    const ZXmlItem tree = LoadTree(input);
    if (EqualNoCaseFolded(GetExtension(output), u"xml"))
        SaveXmlToFile(tree, output);
    else
        tree.SaveToFile(output, false);
}

void MakeLibrary(const ZString& output, const ZStringArray& arguments)
{
    const ZString treeOption = "--tree=";
    ZResourceLibrary library;
    library.SetName("library");
    for (const ZString& argument : arguments) {
        if (argument.StartsWith(treeOption)) {
            const ZXmlItem tree = LoadTree(argument.Mid(treeOption.Length()));
            library.SetName(tree.GetName());
            library.MergeFrom(tree);
            continue;
        }
        const int32_t separator = argument.Find(u'=');
        const ZString path = argument.Mid(separator + 1);
        const ZString id = separator < 0 ? GetFileName(path) : argument.Left(separator);
        ZFileStream file(path);
        ZMemoryStream bytes;
        file.CopyTo(bytes);
        library.Add(id, bytes.GetBytes());
    }
    ZAtomicFileStream file(output);
    library.SaveToStream(file);
    file.Commit();
}

} // namespace

int main(int argc, char** argv)
{
    ZStringArray arguments;
    for (int i = 1; i < argc; ++i)
        arguments.push_back(ZString::FromFileName(argv[i]));
    const ZString command = arguments.empty() ? ZString() : arguments[0];
    try {
        if (command == "create" && arguments.size() == 3)
            Create(arguments[1], arguments[2]);
        else if (command == "extract" && arguments.size() == 3)
            Extract(arguments[1], arguments[2]);
        else if (command == "list" && arguments.size() == 2)
            List(arguments[1]);
        else if (command == "convert" && arguments.size() == 3)
            Convert(arguments[1], arguments[2]);
        else if (command == "library" && arguments.size() >= 2)
            MakeLibrary(arguments[1], {arguments.begin() + 2, arguments.end()});
        else {
            std::fputs(Usage, stderr);
            return 2;
        }
        return 0;
    } catch (const ZException& exception) {
        std::fprintf(stderr, "zpack: %s\n", exception.GetMessage().ToUtf8().c_str());
        return 1;
    }
}
