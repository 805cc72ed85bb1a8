/*
 * Builds the preset tree by loading table rows into one generator and storing it after each row.
 * Shapes are stored first, then the mode is switched and the timbres follow. Each preset is added
 * twice, at the root and in its randomizer folder, which makes twelve at the root, eight under
 * Shapes and four under Timbres.
 */
#include "gui/editors/generator/starter_presets.h"
#include "audio/generator/signal_generator.h"
#include "data/tree/settings_archive.h"

namespace {

// Plucks is the one row with steps of its own; the others take the defaults of ZStepData.
struct Shape {
    const char* name;
    ZShapeSettings settings;
    ZStepData steps;
};

struct Timbre {
    const char* name;
    int32_t count;
    ZHarmonicSettings harmonics;
};

using enum ZSignalShape;

// Designated members must keep their order of declaration; those left out keep their defaults.
const Shape Shapes[] = {
    {"Leaning sine", {.skew = 0.5}},
    {"Soft square", {.shape = double(Rectangle), .smoothness = 0.6}},
    {"Rounded saw", {.shape = double(Saw), .smoothness = 0.4}},
    {"Narrow pulse", {.shape = double(Rectangle), .smoothness = 0.1, .skew = -0.7}},
    {"Drawbars", {.harmonicLevels = {0.6, 0.45, 0.3, 0, 0.2, 0, 0.15}}},
    {"Clipped triangle", {.shape = double(Triangle), .postEnable = true, .postScale = 1.8}},
    {"Staircase", {.stepDepth = 1, .smoothness = 0.15, .stepValues = {-1, -0.5, 0, 0.5, 1, 0.5, 0, -0.5}}},
    {"Plucks", {.stepDepth = 1, .smoothness = 0.1, .stepValues = {1, 0.2, 0.6, 0.2}}, {4, {4, 4, 4, 4}}},
};

const Timbre Timbres[] = {
    {"Mellow", 16, {.harmonicity = 0.8, .slope = -0.8, .fullness = 0.9}},
    {"Bright", 64, {.harmonicity = 0.3, .slope = -0.3, .fullness = 0.9}},
    {"Hollow", 32, {.harmonicity = -0.8, .slope = -0.5, .fullness = 0.6}},
    {"Glassy", 96, {.harmonicity = -0.2, .slope = -0.1, .fullness = 0.15}},
};

}

ZXmlItem MakeStarterGeneratorPresets()
{
    ZXmlItem root;
    ZXmlItem& randomizer = root.AddSubItem("Directory");
    randomizer.SetAttribute("Name", "Randomizer");
    // The randomizer mixes presets of one folder, so each mode has its own.
    ZXmlItem &shapes = randomizer.AddSubItem("Directory"), &timbres = randomizer.AddSubItem("Directory");
    shapes.SetAttribute("Name", "Shapes");
    timbres.SetAttribute("Name", "Timbres");

    const auto generator = std::make_unique<ZSignalGenerator>();
    // The folder references stay in use while the tree grows, so this relies on AddSubItem leaving
    // existing items where they are.
    const auto add = [&](const char* name, ZXmlItem& folder) {
        ZXmlItem preset("preset");
        preset.SetFlags(ZSettingsArchive::PresetFlag);
        preset.SetAttribute("name", name);
        generator->SerializeSettings(ZSettingsArchive::Storing(preset));
        root.AddSubItem(preset);
        folder.AddSubItem(preset);
    };
    // A fixed seed, so that the tree is the same whenever it is made.
    generator->seed = 1;
    for (const Shape& shape : Shapes) {
        // Whole structs are assigned, so the skew of "Leaning sine" does not carry over to "Soft
        // square".
        generator->settings = shape.settings;
        generator->shapeData.steps = shape.steps;
        add(shape.name, shapes);
    }
    generator->mode = ZGeneratorMode::Harmonics;
    for (const Timbre& timbre : Timbres) {
        generator->harmonicCount = timbre.count;
        generator->harmonics = timbre.harmonics;
        // Has to follow both assignments and precede add, or the preset would be stored with
        // harmonics made from other numbers.
        generator->GenerateHarmonics();
        add(timbre.name, timbres);
    }
    return root;
}
