// Links: gui_dialogs gui_style
#include "bench/compare.h"
#include "data/file/file.h"
#include "gui/core/windows.h"
#include "gui/dialogs/file_list_box.h"
#include "gui/dialogs/folder_model.h"
#include "gui/style/textured_styles.h"
#include <filesystem>
#include <fstream>
#include <string>

// A sample library in one folder, listed and sorted by us and by "ls -v".

static size_t CountLinesOf(const std::string& command)
{
    FILE* output = popen(command.c_str(), "r");
    size_t lines = 0;
    char buffer[65536];
    // Reads until the output ends. Counting the line ends alone makes it irrelevant where a block
    // cuts a line.
    while (const size_t count = std::fread(buffer, 1, sizeof buffer, output))
        lines += size_t(std::count(buffer, buffer + count, '\n'));
    // Waits for the command to end, so its whole run is in the measured time.
    pclose(output);
    return lines;
}

int main()
{
    // mkdtemp writes the final name into this string, in place of the X's.
    std::string folder = std::filesystem::temp_directory_path() / "folder-bench-XXXXXX";
    if (!mkdtemp(folder.data()))
        return 1;
    const char* const instruments[] = {"Grand Piano", "Kick", "snare_room", "Violins sustain", "Crème Pad"};
    // Five instruments times 16 velocities are 80 names per take, so no name comes twice. File 87
    // is "snare_room v1 take1.wav": 87 % 5 = 2, 87 / 5 % 16 = 1 and 87 / 80 = 1. The files are
    // empty.
    for (int i = 0; i < 10'000; ++i)
        std::ofstream(folder + "/" + instruments[i % 5] + " v" + std::to_string(i / 5 % 16) + " take"
            + std::to_string(i / 80) + ".wav");

    const ZString path = ZString::FromFileName(folder);
    // Writes one name per line, as its output is a pipe. The count must equal that of our audio
    // filter, so the folder may hold nothing but audio files.
    const auto ls = [&] { return CountLinesOf("exec ls -v '" + folder + "'"); };
    CompareSpeed(
        "10,000 files, listed and sorted", "ls -v", [&] { return ListFiles(path, ZFileFilterList::Audio()).size(); },
        ls);

    ZWindows::Get().Start(std::make_shared<ZTexturedStyles>());
    {
        // Lives in a block of its own, to be destroyed before Stop.
        ZFileListBox list(nullptr, "List");
        list.SetPlacementSize({600, 400});
        list.RecalculateWindowLayout();
        const auto fill = [&] {
            list.SetFolder(path, ZFileFilterList::Audio());
            // Gives 0 if the names ended up in a single column. CompareSpeed would then stop the
            // program, so the time printed is sure to belong to a list of several columns.
            return list.columnCount > 1 ? list.GetCount() : 0;
        };
        CompareSpeed("    and made into the rows of a file list", "ls -v", fill, ls,
            "The list also measures every name in its font, to choose the number of columns.");
    }
    ZWindows::Get().Stop();
    std::filesystem::remove_all(folder);
}
