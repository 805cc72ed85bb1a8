// Links: presets z
#include "bench/compare.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/format.h"
#include "presets/preset_tree.h"
#include <string>
#include <unordered_map>
#include <zlib.h>

// Times merging two preset trees and packing one, each beside a plain version made of well-known
// parts. MakePresets builds the two source trees once; all jobs work on the shared target, which
// they first set back to the user's tree, so the copy is part of both times. Each job returns a
// number for its run.
constexpr int Count = 20'000;

// Every other name is in both trees.
static ZXmlItem MakePresets(int step)
{
    ZXmlItem root("presets");
    for (int i = 0; i < Count; ++i) {
        ZXmlItem& preset = root.AddSubItem("preset");
        preset.SetAttribute("name", ZFormat("Warm preset number {0}", i * step).GetText());
        ZXmlItem& state = preset.AddSubItem("state");
        // The values follow i and not the name, so a shared name has different contents: number 2
        // has 0.0001 in the tree of step 1 and 0.00005 in that of step 2.
        for (const char* name : {"gain", "frequency", "width", "mix"})
            state.SetAttribute(name, double(i) / Count);
    }
    return root;
}

int main()
{
    std::puts("No well-known library does this work: what stands beside ours only gives a scale.");
    ZXmlItem user = MakePresets(1);
    // Names 0, 2, 4 up to 39998: the 10,000 below 20,000 replace a preset, the others are added,
    // which makes 30,000.
    ZXmlItem arrived = MakePresets(2);
    ZXmlItem target;
    // The library's map finds the partners; the trees are copied all the same.
    CompareSpeed(
        "merging 20,000 presets into 20,000", "std::unordered_map",
        [&] {
            target = user;
            return MergeFolder(target, arrived, {.mode = ZPresetMergeOptions::Mode::Replace});
        },
        [&] {
            target = user;
            // Filling the map is part of the timed work, as a merge would have to do it each time.
            std::unordered_map<ZString, ZXmlItem*> presets;
            for (ZXmlItem& preset : target)
                presets.emplace(preset.GetAttribute("name").ToText(), &preset);
            int count = 0;
            for (const ZXmlItem& preset : arrived) {
                const auto found = presets.find(preset.GetAttribute("name").ToText());
                if (found == presets.end())
                    target.AddSubItem(preset);
                else
                    *found->second = preset;
                ++count;
            }
            return count;
        });

    std::string packed;
    CompareSpeed(
        "packing 20,000 presets", "zlib",
        [&] {
            target = user;
            return CompactDatabase(target);
        },
        [&] {
            target = user;
            int count = 0;
            for (const ZXmlItem& preset : target) {
                ZMemoryStream bytes;
                preset.SaveZbx(bytes, false);
                // The most that zlib can need, so the output always fits. compress then writes the
                // real length into size; packed keeps the larger one, and the next preset
                // overwrites it.
                uLongf size = compressBound(uLong(bytes.GetSize()));
                packed.resize(size);
                compress(reinterpret_cast<Bytef*>(packed.data()), &size, bytes.GetData(), uLong(bytes.GetSize()));
                ++count;
            }
            return count;
        });
}
