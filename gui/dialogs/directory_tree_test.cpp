/*
 * Tests the folder tree, its commands and the windows that pick a folder through it, by clicking
 * the real buttons and looking at the disk, the selection and the rows afterwards. Each test makes
 * its folders first and opens the window after that, so that the first listing has them. Dialogs
 * are answered through WillEnter, WillAnswer or WhenModal, which have to be set before the click
 * that opens the dialog.
 */
#include "gui/dialogs/directory_tree.h"
#include "gui/controls/button.h"
#include "gui/controls/edit.h"
#include "gui/dialogs/places.h"
#include "gui/dialogs/select_path.h"
#include "gui/dialogs/testing/dialog_test.h"

namespace {

class DirectoryTree : public DialogTest {
protected:
    ZDirectoryTree& Show(const ZString& root = {})
    {
        auto& tree = AddClient<ZDirectoryTree>("tree", root);
        tree.CreateCommandBar();
        Open({500, 500});
        return tree;
    }
    ZControl& Button(const char* name) { return *Window().FindControl(name); }
};

TEST_F(DirectoryTree, FindsTheDeepestFolderOfAPath)
{
    // Folders whose names differ only in case need a file system that tells them apart.
    Make({"r/Data/", "r/data/", "r/song1/", "r/song01/", "r/take1/", "r/.vst3/Corvinta/", "outside/"});
    auto& tree = Show(Path("r"));
    // "TAKE01" finds "take1" because the two sort as equal, whereas "song01" has an exact match
    // beside "song1". The second "data" moves the selection off the root, so that "../outside" has
    // to bring it back.
    const std::pair<ZString, const char*> cases[] = {{"data", "data"}, {"Data", "Data"}, {"song01", "song01"},
        {"song1/missing/more", "song1"}, {"TAKE01", "take1"}, {"~/r/.vst3/Corvinta/", ".vst3/Corvinta"},
        {Path("outside"), ""}, {"data", "data"}, {"../outside", ""}};
    for (const auto& [path, selected] : cases) {
        tree.SelectPath(path);
        EXPECT_EQ(tree.GetSelectedRelativePath(), selected);
        EXPECT_GE(tree.FindRow(tree.GetSelectedItem()), 0);
    }
    EXPECT_FALSE(Window().FindControl("Drives"));
}

TEST_F(DirectoryTree, ADeepFolderStaysInView)
{
    ZString path = "r/";
    // Fifty levels, and "inner" below them so that the last one has an expander. Row 0 is the
    // root, which makes row 50 the fiftieth "d".
    for (int level = 0; level < 50; ++level)
        path += "d/";
    Make({path + "inner/"});
    auto& tree = Show(Path("r"));
    tree.SelectPath(Path(path));
    Tick();
    const ZRect row = tree.GetItemRect(50);
    // Goes right from the row's start until the cursor is that of a link. When nothing is found,
    // the loop ends at the right edge and the expectation fails.
    int32_t expander = row.left;
    while (expander < row.right && tree.GetCursorAt({expander, row.top}) != ZCursor::Link)
        ++expander;
    EXPECT_LT(expander, row.right - 100);
}

TEST_F(DirectoryTree, CreatesRenamesAndDeletes)
{
    Make({"r/0/"});
    auto& tree = Show(Path("r"));
    WillEnter(U" a/b ");
    Click(Button("create"));
    EXPECT_EQ(tree.GetSelectedPath(), Path("r/a/b"));

    tree.SelectPath("a");
    // The folder "0" exists already, so the rename fails and "a" is still selected for the next
    // one.
    WillEnter(U"0");
    WillAnswer("Could not rename");
    Click(Button("rename"));
    WillEnter(U"a<b>");
    Click(Button("rename"));
    EXPECT_EQ(tree.GetSelectedItem()->caption.GetText(), "a<b>");
    // The last row is "b", which has to give a path below the folder's new name.
    ClickRow(tree, tree.GetCount() - 1);
    EXPECT_EQ(tree.GetSelectedPath(), Path("r/a<b>/b"));

    tree.SelectPath("a<b>");
    // No comes first and must leave the folder; yes removes it, and the selection goes to the
    // sibling before it.
    for (const bool yes : {false, true}) {
        WillAnswer("a<b>", yes);
        Click(Button("delete"));
        EXPECT_NE(Has("r/a<b>"), yes);
    }
    EXPECT_EQ(tree.GetSelectedPath(), Path("r/0"));
    EXPECT_EQ(tree.GetCount(), 2);
}

TEST_F(DirectoryTree, PlacesAreNeverRenamedOrDeleted)
{
    Make({"Documents/mine/"});
    auto& tree = Show();
    EXPECT_FALSE(Button("create").IsEnabled());
    // The machine, the root of the file system, the folder above the home, the home and a place
    // inside it: each is a place or holds one.
    for (const ZString& place : {ZString(), ZString("/"), GetDirectory(Path({})), Path({}), Path("Documents")}) {
        tree.SelectPath(place);
        EXPECT_EQ(tree.GetSelectedPath(), place);
        for (const char* command : {"rename", "delete"}) {
            EXPECT_FALSE(Button(command).IsEnabled());
            // A dialog that opens here fails the test.
            static_cast<ZButton&>(Button(command)).Click();
            Tick();
        }
    }
    tree.SelectPath(Path("Documents/mine"));
    EXPECT_TRUE(Button("delete").IsEnabled());
}

TEST_F(DirectoryTree, ACommandWhoseTreeIsGoneChangesNothing)
{
    Make({"r/a/"});
    for (const char* command : {"create", "rename", "delete"}) {
        auto& tree = Show(Path("r"));
        tree.SelectPath("a");
        WhenModal([&](ZControl& box) {
            delete &tree;
            Type(U"b");
            // Each box is confirmed, so that only the missing tree can keep the command from going
            // on.
            box.EndModal(dynamic_cast<ZEditDialog*>(&box) ? ZModal_Ok : ZModal_Yes);
        });
        Click(Button(command));
        EXPECT_TRUE(Has("r/a") && !Has("r/a/b") && !Has("r/b")) << command;
    }
}

TEST_F(DirectoryTree, PlacesDrivesAndFavourites)
{
    Make({"Documents/mine/"});
    auto& tree = Show();
    EXPECT_FALSE(Button("Desktop").IsEnabled());
    Click(Button("Documents"));
    EXPECT_EQ(tree.GetRoot()->caption.GetText(), Path("Documents"));
    ClickRow(tree, 1);
    // The menu ends with the commands to add and to remove, so -2 adds and -1 removes.
    ChooseFromMenu(Button("Favourites"), -2);
    WillAnswer("already is in the Favourites.");
    ChooseFromMenu(Button("Favourites"), -2);

    ChooseFromMenu(Button("Drives"), 0);
    EXPECT_EQ(tree.GetRootPath(), "/");
    WillAnswer("Directory '/' is not present in the Favourites.");
    ChooseFromMenu(Button("Favourites"), -1);

    ChooseFromMenu(Button("Favourites"), 0);
    EXPECT_EQ(tree.GetRootPath(), "");
    EXPECT_EQ(tree.GetSelectedPath(), Path("Documents/mine"));

    ZFile::DeleteFolder(Path("Documents/mine"));
    WillAnswer("doesn't exist");
    ChooseFromMenu(Button("Favourites"), 0);
    EXPECT_TRUE(GetFavouriteFolders().empty());
}

using FolderWindow = DialogTest;

TEST_F(FolderWindow, RemembersItsFolderUnlessItIsGivenOne)
{
    Make({"a/b/", "c/"});
    Open();
    const auto run = [&](std::function<void(ZSelectPathDialog&)> step, const ZString& start = {}) {
        ZSelectPathDialog dialog(&Window(), "Test", "Folder");
        if (!start.IsEmpty())
            dialog.SetPath(start);
        WhenModal([&](ZControl&) {
            step(dialog);
            Click(*dialog.FindControl("Ok"));
        });
        EXPECT_EQ(dialog.ShowModal(), ZModal_Ok);
        return dialog.GetPath();
    };
    const auto nothing = [](ZSelectPathDialog&) { };
    run([&](ZSelectPathDialog& dialog) {
        EXPECT_FALSE(dialog.FindControl("Ok")->IsEnabled());
        Click(*dialog.FindControl("Home"));
        dialog.GetTree().SelectPath("a/b");
    });
    EXPECT_EQ(run(nothing), Path("a/b"));
    // The remembered folder is gone, so the next dialog starts at the deepest one left.
    ZFile::DeleteFolder(Path("a/b"));
    EXPECT_EQ(run(nothing), Path("a"));
    EXPECT_EQ(run(nothing, Path("c")), Path("c"));
    // As for the folder of the plug-ins before the first is installed.
    EXPECT_EQ(run(nothing, Path(".vst/Corvinta")), Path(".vst/Corvinta"));
    // Choosing a planned folder makes nothing on the disk.
    EXPECT_FALSE(Has(".vst"));
}

TEST_F(FolderWindow, APathSelectorWritesItsVariable)
{
    Make({".vst/Corvinta/", "base/Sub/Folder/", "base/Other/"});
    ZString setting = Path(".vst/Corvinta");
    auto& bound = Add<ZPathSelector>("bound", &setting);
    auto& relative = Add<ZPathSelector>("relative", ZString("Sub/Folder"), Path("base"));
    const int& changes = Count(bound.OnChange);
    Open();
    const auto choose = [&](ZPathSelector& selector, std::optional<ZString> path) {
        WhenModal([&](ZControl& dialog) {
            if (path)
                static_cast<ZSelectPathDialog&>(dialog).GetTree().SelectPath(*path);
            Click(*dialog.FindControl("Ok"));
        });
        Click(selector.GetSelectButton());
        return selector.GetEdit().GetText();
    };
    EXPECT_EQ(choose(bound, {}), Path(".vst/Corvinta"));
    // Confirming the path it already has counts as no change.
    EXPECT_EQ(changes, 0);
    choose(bound, Path("base"));
    EXPECT_EQ(setting, Path("base"));
    EXPECT_EQ(changes, 1);

    EXPECT_EQ(choose(relative, {}), "Sub/Folder");
    EXPECT_EQ(choose(relative, "Other"), "Other");
    // The base folder itself is the empty relative path.
    EXPECT_EQ(choose(relative, ""), "");
}

}
