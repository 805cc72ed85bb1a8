/*
 * Runs one command on packages, trees or resource libraries, which main chooses by its name and
 * the number of arguments. Create, Convert and MakeLibrary write through a ZAtomicFileStream and
 * call Commit as their last step, so an exception on the way leaves the output uncommitted. Errors
 * travel up to main as exceptions; it prints them and returns 1, while wrong usage returns 2.
 */
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/safe_path.h"
#include "data/package/package.h"
#include "data/package/resource_library.h"
#include "data/stream/console_stream.h"
#include "foundation/text/format.h"
#include "foundation/threads/thread_pool.h"
#include <algorithm>
#include <cstdio>

// Makes, reads and converts the project's own files: packages, resource libraries and trees.

namespace {

constexpr char Usage[]
    = "zpack create FOLDER OUT.pkgm        packs a folder with all it holds\n"
      "zpack extract IN.pkgm FOLDER        writes a package's files below the folder\n"
      "zpack list IN.pkgm                  names a package's files with their sizes\n"
      "zpack convert IN OUT                writes a tree as text when OUT ends in .xml, else as ZBX\n"
      "zpack library OUT.zrf FILE...       makes a resource library; the ids are the file names, or ID with ID=FILE.\n"
      "                                    --tree=FILE begins with a tree that holds more than the resources\n"
      "                                    --stored leaves the files after it uncompressed\n";

// A link counts as what it leads to. parents are the folders on the way down to this one.
void AddFolder(
    const ZString& folder, const ZString& prefix, const ZString& output, ZStringArray parents, ZXmlItem& index)
{
    // Each call has its own copy of parents, which holds only the way down to this folder. A
    // folder that links reach twice on separate branches is therefore packed twice; only a loop is
    // refused, which would never end.
    for (const ZString& parent : parents)
        if (ZFile::IsSame(parent, folder))
            throw ZException(ZFormat("\"{0}\" leads back to a folder that holds it, so it can't be packed.", folder));
    parents.push_back(folder);
    for (const ZFileEntry& entry : ZFile::GetEntries(folder)) {
        const ZString path = prefix + entry.name;
        const ZString full = folder + u'/' + entry.name;
        // The output may lie inside the folder. It isn't opened before the index is complete, so
        // what turns up here is left from before, and must not go into its own replacement.
        if (ZFile::IsSame(full, output))
            continue;
        // Whoever extracts it takes "\" for a separator, and refuses "c:" as a drive.
        if (JoinUntrustedPath("/", path) != "/" + path)
            throw ZException(ZFormat("The name \"{0}\" is not allowed here.", path));
        // All items are direct children of the index, told apart by full paths such as
        // "docs/a.txt", and a folder comes before what it holds.
        index.AddSubItem(entry.isFolder ? "dir" : "file").SetAttribute("path", path);
        if (entry.isFolder)
            AddFolder(full, path + u'/', output, parents, index);
    }
}

void Create(const ZString& folder, const ZString& output)
{
    ZXmlItem index("package");
    // Walks the whole folder before the output is opened, so that a loop or a refused name stops
    // the command without touching it.
    AddFolder(folder, {}, output, {}, index);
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
    // A path attribute holds the whole path and ends the climb. Otherwise the name is joined to
    // the parent's path, up to the root, which adds nothing: "b" in "a" in the root gives "a" and
    // "b" joined.
    if (auto* path = item.FindAttribute("path"))
        return path->ToText();
    const ZString name = item.GetAttributeText("name", item.GetName());
    return item.GetParent() ? ZFile::CombinePath(PathOf(*item.GetParent()), name) : ZString();
}

void List(const ZString& input)
{
    ZPackage package;
    package.Open(input);
    ZConsoleStream console;
    for (const ZXmlItem& item : package.Tree()) {
        if (!item.HasAttribute("filesize"))
            continue;
        // A name must not give orders to the terminal.
        ZString name = PathOf(item);
        name.Filter([](char16_t c) { return c >= ' '; });
        console.WriteLine(ZFormat("{0: 12}  {1}", item.GetAttributeInt64("filesize"), name));
    }
    console.Flush();
}

ZXmlItem LoadTree(const ZString& path)
{
    ZFileStream file(path);
    ZXmlItem tree;
    tree.LoadChecked(file);
    return tree;
}

// Equal for trees with the same names and values, whatever kinds of numbers they hold.
std::string ContentOf(const ZXmlItem& tree)
{
    ZMemoryStream text;
    tree.SaveXmlText(text, false, true);
    return std::string(text.GetBytes());
}

void Convert(const ZString& input, const ZString& output)
{
    const ZXmlItem tree = LoadTree(input);
    ZAtomicFileStream file(output);
    if (HasExtension(output, u"xml"))
        tree.SaveXmlText(file);
    else
        tree.SaveZbx(file, false);

    // Each form has names and values that the other one can't hold.
    file.Flush();
    // Reads back what was just written, through the same stream, to compare it with the source
    // before the commit. A form that can't be read again throws and is never committed; one that
    // merely lost something gets a warning and is kept.
    file.Seek(0);
    ZXmlItem written;
    if (!Attempt("Convert", [&] { written.LoadChecked(file); }))
        throw ZException(ZFormat("\"{0}\" has names that text XML can't hold.", input));
    if (ContentOf(written) != ContentOf(tree))
        std::fputs("zpack: Warning: this form can't hold all names or all white space of the tree.\n", stderr);
    file.Commit();
}

void MakeLibrary(const ZString& output, const ZStringArray& arguments)
{
    const ZString treeOption = "--tree=";
    ZResourceLibrary library;
    library.SetName("library");
    bool mayCompress = true;
    for (const ZString& argument : arguments) {
        if (argument == "--stored") {
            // Holds for the arguments that follow, so the order on the command line matters.
            mayCompress = false;
            continue;
        }
        if (argument.StartsWith(treeOption)) {
            const ZXmlItem tree = LoadTree(argument.Mid(treeOption.Length()));
            // The library takes over the name of the tree's root as well as its content. Files
            // named earlier are already in the library at this point.
            library.SetName(tree.GetName());
            library.MergeFrom(tree);
            continue;
        }
        // "a=b/c.txt" stores the file "b/c.txt" under the id "a". Without "=" the separator is -1,
        // so the path starts at 0 and is the whole argument, and the id is its file name.
        const int32_t separator = argument.Find(u'=');
        const ZString path = argument.Mid(separator + 1);
        const ZString id = separator < 0 ? GetFileName(path) : argument.Left(separator);
        ZFileStream file(path);
        ZMemoryStream bytes;
        file.CopyTo(bytes);
        library.Add(id, bytes.GetBytes(), mayCompress);
    }
    // Opened only now, when all inputs have been read, so that one that can't be read leaves the
    // output alone.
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
    // The empty path would stand for all drives.
    if (std::ranges::any_of(arguments, &ZString::IsEmpty))
        arguments.clear();
    // Called only after the number of arguments has been checked, which keeps the index in range,
    // and inside the try, which catches what it throws. MakeLibrary gets its other arguments as
    // they are, since they may be options or ID=FILE rather than plain paths.
    const auto path = [&](size_t index) { return ZFile::NormalizePath(arguments[index]); };
    const ZString command = arguments.empty() ? ZString() : arguments[0];
    try {
        if (command == "create" && arguments.size() == 3)
            Create(path(1), path(2));
        else if (command == "extract" && arguments.size() == 3)
            Extract(path(1), path(2));
        else if (command == "list" && arguments.size() == 2)
            List(path(1));
        else if (command == "convert" && arguments.size() == 3)
            Convert(path(1), path(2));
        else if (command == "library" && arguments.size() >= 2)
            MakeLibrary(path(1), {arguments.begin() + 2, arguments.end()});
        else {
            std::fputs(Usage, stderr);
            return 2;
        }
        return 0;
    } catch (const ZException& exception) {
        std::fprintf(stderr, "zpack: %s\n", exception.GetMessage().ToUtf8().c_str());
    } catch (const std::bad_alloc&) {
        std::fputs("zpack: Not enough memory.\n", stderr);
    }
    return 1;
}
