// Links: gui_presets gui_style platform_window_testing
// The browser with 20,000 presets in 200 folders, on an X server of its own; storing one change, and a backup.
#include "bench/budget.h"
#include "bench/compare.h"
#include "bench/scratch_home.h"
#include "data/file/file.h"
#include "foundation/random.h"
#include "foundation/text/format.h"
#include "gui/controls/edit.h"
#include "gui/core/caption_button.h"
#include "gui/core/global_settings.h"
#include "gui/core/windows.h"
#include "gui/presets/browser.h"
#include "gui/presets/preset_manager.h"
#include "gui/style/textured_styles.h"
#include "platform/window/testing/virtual_display.h"
#include "presets/preset_backup.h"
#include "presets/preset_edits.h"
#include "presets/preset_names.h"
#include "presets/preset_tree.h"

// Fills a preset database, opens its browser on a virtual display and prints what opening,
// searching, sorting and creating presets cost in processor time. Then it sets storing one change
// and backing up two such databases beside shell commands that do comparable file work. The steps
// build on each other: each search starts from the list that the last one left, and the backup
// reads the file that the manager stored. The scratch home has to exist before the window system
// starts, and the windows stop before the file is copied.
static void AddPresets(ZXmlItem& root)
{
    // A fixed seed gives the same names in each run, so that the times can be compared.
    ZRandomState random(1);
    for (int f = 0; f < 200; ++f) {
        ZXmlItem& folder = root.AddSubItem("Directory");
        folder.SetAttribute("Name", MakeRandomPresetName(random));
        for (int p = 0; p < 100; ++p) {
            ZXmlItem& preset = folder.AddSubItem("preset");
            preset.SetAttribute("name", MakeRandomPresetName(random));
            preset.SetAttribute("info", ZFormat("Author: Number {0}", p).GetText());
            for (int i = 0; i < 30; ++i)
                preset.AddSubItem("parameter").SetAttribute("value", random.Next() / 4e9);
            // Comes after the thirty parameters, so that the whole preset is packed.
            PackPreset(preset);
        }
    }
}

// One run, not the best of several: the first letter counts, too.
static void Report(const ZString& job, const std::function<void()>& run)
{
    // Also printed in frames: at 60 Hz one lasts 16.7 ms, so 25 ms are 1.50 frames.
    const double time = ProcessorMilliseconds(run);
    std::printf("%-48s %8.2f ms  frames at 60 Hz %.2f\n", job.ToUtf8().c_str(), time, time / FrameMilliseconds);
}

static void TimeSearch(ZControl& browser, const char* kind)
{
    // The cast is unchecked: the control named Search must be a ZEdit.
    auto& search = static_cast<ZEdit&>(*browser.FindControl("Search"));
    // Typing narrows the list, deleting widens it again, and "e" changes to quite different
    // matches.
    for (const char* text : {"a", "am", "amb", "am", "a", "e", "er"})
        Report(ZFormat("{0}search for \"{1}\", with painting", kind, text), [&] {
            search.AssignText(text);
            browser.Refresh();
            browser.RepaintWindow();
        });
}

int main(int argumentCount, char** arguments)
{
    const ScratchHome home;
    const std::string& folder = home.GetPath();
    const ZString data = ZString::FromFileName(folder + "/data");

    platform::window::testing::VirtualDisplay display;
    ZWindows::Get().Start(std::make_shared<ZTexturedStyles>());
    ZGlobalSettings::Get().gpu = 0;
    {
        // The owner is declared first and so outlives the manager. Both are gone at the end of the
        // block, before the windows stop.
        ZControl owner(nullptr);
        ZPresetManager manager;
        manager.SetOwner(&owner, "Bench", nullptr, data + "/0.presets");
        manager.GetDatabase()->Change(AddPresets);
        Report("opening the browser", [&] { manager.ShowManagerWindow(nullptr); });
        ZControl& browser = *manager.GetManagerWindow();
        // Size and first painting are left out of the time for opening.
        browser.SetSize({1000, 750});
        browser.RepaintWindow();
        TimeSearch(browser, "");
        // An argument names a file for a picture, which shows the list after the last search.
        if (argumentCount > 1)
            browser.GetScreenShot().SavePngFile(ZString::FromFileName(arguments[1]));
        for (const auto& button : browser.FindControl("listbox")->GetCaptionButtons())
            if (button->name == "Sort")
                button->SetOn(true);
        // The button is already on; the time is that of the Refresh that follows from it.
        Report("switching \"Sort\" on", [&] { browser.Refresh(); });
        TimeSearch(browser, "sorted ");

        // The first time takes new memory from the system.
        for (const char* job : {"creating a first preset and showing it", "a second", "a third"})
            Report(job, [&] {
                manager.CreatePreset(nullptr, "New");
                browser.Refresh();
                browser.RepaintWindow();
            });
        // Turns the mark of the same preset on and off by turns, so that each run has something to
        // store.
        const auto markOne = [&] {
            manager.GetDatabase()->Change([](ZXmlItem& root) {
                ZXmlItem& preset = *root.FindSubItemDeep("preset");
                SetFavourite(preset, !preset.HasAttribute("Favourite"));
            });
            return 0;
        };
        // The yardstick copies the whole database file and waits until the copy is on the disk.
        CompareSpeedAndLoad(
            "storing one mark among 20,000 presets", "cp and sync", [&] { browser.Refresh(); }, markOne,
            [&] { return std::system(("cd " + folder + " && cp data/0.presets copy && sync copy").c_str()); });
        // One more change, outside the timing, so that the browser has something new to show.
        markOne();
        Report("showing that change", [&] {
            browser.Refresh();
            browser.RepaintWindow();
        });
    }
    ZWindows::Get().Stop();

    // A second copy of the 20,000 presets makes the 40,000.
    ZFile::Copy(data + "/0.presets", data + "/1.presets");
    // Both results are written beside the data folder and not into it, so that neither job reads
    // its own output.
    CompareSpeedAndLoad(
        "backup of 40,000 presets", "pigz -9 and sync", [] {},
        [&] { return BackupPresets(data, data + ".presetbackup").IsEmpty(); },
        [&] { return std::system(("cd " + folder + " && cat data/* | pigz -9 >data.gz && sync data.gz").c_str()); });
}
