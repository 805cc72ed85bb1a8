/*
 * Stores and loads a generator's settings with the same functions for both directions; the archive
 * knows which one it is. SerializeSettings covers the present mode, and SerializeUnused adds what
 * that leaves out, so on loading it has to come second: it relies on the mode and the harmonic
 * count already read. Both are built from smaller functions, some of which also serve presets of
 * their own. Loaded counts are clamped before they are used as lengths of arrays. The functions
 * for shape operations and for the harmonics generator end by copying the settings block, which
 * the final rebuild depends on.
 */
#include "audio/generator/signal_generator.h"
#include "data/stream/memory_stream.h"
#include "data/tree/settings_archive.h"
#include <algorithm>
#include <cmath>

namespace {

// A curve that is switched off is neither stored nor loaded.
void SerializeCurve(const ZSettingsArchive& archive, const char* name, ZEnvelope& curve, bool isUsed)
{
    // When storing, this removes a curve left from an earlier save, which would otherwise stay in
    // the element after it was switched off.
    archive.DropStored(name);
    if (isUsed)
        curve.Serialize(archive.For(archive.GetElement().GetOrAddSubItem(name)));
}

void LimitTypesAndQuantization(ZStepData& steps)
{
    steps.quantization = std::clamp(steps.quantization, 1, ZStepData::MaxQuantization);
    // Covers the whole array, including steps beyond the count. GetStepShape treats such types as
    // 0 too, so the sound doesn't change: 37 and -1 both become 0.
    std::ranges::replace_if(steps.types, [](int32_t type) { return type < 0 || type >= ZStepShape::TypeCount; }, 0);
}

// "STEPPRESET", beside the element "Step", stands for the default values.
void SerializeSteps(const ZSettingsArchive& archive, ZStepData& steps, ZShapeSettings& settings)
{
    ZXmlItem& element = archive.GetElement();
    if (archive.IsStoring()) {
        const auto isNear = [](double a, double b) { return std::abs(a - b) < 1e-10; };
        // All 32 values must match, not just those in use. The mark has to go when they don't,
        // because both storing and loading skip the list of values while it is there. Loading with
        // the mark leaves the values alone, which after a reset are the defaults.
        if (std::ranges::equal(settings.stepValues, ZShapeSettings::DefaultStepValues, isNear))
            element.SetAttribute("STEPPRESET", 0);
        else
            element.RemoveAttribute("STEPPRESET");
    }
    archive.DropStored("Step");
    archive.SerializeGroup("Step", [&](const ZSettingsArchive& step) {
        const ZStepData standard;
        step.Serialize("StepItemCount", steps.count, standard.count);
        step.Serialize("StepDepth", settings.stepDepth, 0.0);
        step.Serialize("StepBaseLowest", steps.baseLowest, standard.baseLowest);
        step.Serialize("StepQuantization", steps.quantization, standard.quantization);
        // Must come before the lists, whose spans are cut to this length: a stored 40 becomes 32,
        // and 0 becomes 1.
        steps.count = std::clamp(steps.count, 1, ZShapeSettings::MaxSteps);
        if (!element.HasAttribute("STEPPRESET"))
            step.SerializeDoubleList("Item", std::span(settings.stepValues).first(steps.count), 1);
        step.SerializeIntList("Types", std::span(steps.types).first(steps.count), 0);
        LimitTypesAndQuantization(steps);
    });
}

void SerializeOperations(const ZSettingsArchive& archive, ZShapeData& data, ZShapeSettings& settings)
{
    archive.Serialize("Phase", settings.phase, 0.0);
    archive.Serialize("Skew", settings.skew, 0.0);
    archive.Serialize("FullSkew", settings.fullSkew, 0.0);
    archive.Serialize("Halve", settings.halve, 0.0);
    archive.Serialize("PostEnable", settings.postEnable, false);
    archive.Serialize("PostWrap", settings.postWrap, false);
    archive.Serialize("PostScale", settings.postScale, 1.0);
    archive.Serialize("PostAdd", settings.postAdd, 0.0);
    archive.Serialize("TransformEnable", data.transformEnable, false);
    archive.Serialize("AmplitudeTransformEnable", data.amplitudeTransformEnable, false);
    for (int32_t i = 0; i < ZShapeSettings::AddedHarmonicCount; ++i) {
        // The names carry the number of the harmonic, not the index: index 0 is "Harmonic2", index
        // 6 is "Harmonic8".
        const ZString number = ZString::FromInt(i + 2);
        archive.Serialize("Harmonic" + number, settings.harmonicLevels[i], 0.0);
        archive.Serialize("HarmonicPhase" + number, settings.harmonicPhases[i], 0.0);
    }
    archive.Serialize("Fundamental", data.fundamental, 1.0);
    // The enable switches must have been read by now, since they decide whether the curves are
    // read at all.
    SerializeCurve(archive, "Transform", data.transform, data.transformEnable);
    SerializeCurve(archive, "AmplitudeTransform", data.amplitudeTransform, data.amplitudeTransformEnable);
}

void StoreCycle(ZXmlItem& element, ZCycle cycle)
{
    ZAudioSample sample;
    sample.AttachChannels(std::array{cycle.data()}, ZWavetable::Size);
    ZMemoryStream flac;
    sample.SaveFlac(flac);
    element.SetValueBuffer(flac.GetData(), flac.GetSize());
    // Tells LoadCycle that the value is compressed; without this mark it would take the bytes for
    // plain floats.
    element.SetAttribute("flac", true);
}

// Presets are exchanged between users, and a few bytes can unfold to gigabytes: no more is read than a cycle can take.
void LoadCycle(const ZXmlItem& element, ZCycle cycle)
{
    if (!element.HasAttribute("flac")) {
        // The older form: the floats themselves.
        if (!element.GetValue().IsEmpty())
            element.ReadValueBytes(cycle.data(), int64_t(cycle.size_bytes()), false, ZXmlItem::TooShort::Throw);
        return LimitSampleValues(cycle.data(), ZWavetable::Size);
    }
    ZMemoryStream flac;
    element.GetValue().WriteToStream(flac, false, true, 1 << 20);
    flac.Seek(0);
    ZAudioSample sample;
    // One frame more than needed lets a sample that is too long give itself away: it ends up with
    // Size + 1 frames and fails the comparison below, where a limit of Size would make it look
    // like a fitting one. Any other length than Size gives a silent cycle.
    sample.LoadFlac(flac, ZWavetable::Size + 1);
    if (sample.GetFrameCount() == ZWavetable::Size)
        std::copy_n(sample.GetChannel(0), ZWavetable::Size, cycle.begin());
    else
        std::ranges::fill(cycle, 0.0f);
}

void SerializeCustomSample(const ZSettingsArchive& archive, ZShapeData& data, ZShapeSettings& settings)
{
    archive.DropStored("CustomSample");
    if (!archive.IsStoring()) {
        // The presence of the element is the flag; there is no attribute for it.
        data.hasCustomSample = archive.GetElement().HasSubItem("CustomSample");
        // The depth is kept inside the sample's element, so without one nothing would replace the
        // present value.
        if (!data.hasCustomSample)
            settings.sampleDepth = 0;
    }
    if (!data.hasCustomSample)
        return;
    ZXmlItem& element = archive.GetElement().GetOrAddSubItem("CustomSample");
    archive.For(element).SerializeAlways("Depth", settings.sampleDepth);
    if (archive.IsStoring())
        StoreCycle(element, data.customCycle);
    else
        LoadCycle(element, data.customCycle);
}

// The first count entries as compressed floats. What is missing or damaged loads as 0.
void SerializeTable(const ZSettingsArchive& archive, const char* name, ZHarmonicTables::Table& table, int32_t count)
{
    ZXmlItem& element = archive.GetElement().GetOrAddSubItem(name);
    // In bytes: a count of 32 gives 128. Entries from the count on are neither stored nor
    // overwritten by loading.
    const auto size = int64_t(std::clamp(count, 0, ZHarmonicTables::Size) * sizeof(float));
    if (archive.IsStoring())
        return element.SetValueBuffer(table.data(), size, true);
    element.ReadValueBytes(table.data(), size, true, ZXmlItem::TooShort::FillWithZeros);
    LimitSampleValues(table.data(), ZHarmonicTables::Size);
}

} // namespace

void ZSignalGenerator::SerializeSettings(const ZSettingsArchive& archive)
{
    // Values that the element lacks then have their defaults, not those of the previous sound. The
    // switches, which the reset leaves alone, get theirs from the calls below.
    if (!archive.IsStoring())
        ResetSettings(false);
    ZXmlItem& element = archive.GetElement();
    archive.Serialize("Mode", mode, ZGeneratorMode::Normal, ZGeneratorModeNames);
    archive.Serialize("Normalize", normalize, true);
    archive.Serialize("Invert", invert, false);
    archive.Serialize("InterpolateShapeChanges", interpolateShapeChanges, !isOscillator);
    bool showsPosition = showHighlightPosition;
    archive.Serialize("ShowHighlightPosition", showsPosition, true);
    archive.Serialize("Interpolate10", interpolate10, true);
    archive.Serialize("Assignable", assignable, true);
    viewRange.Serialize(archive.For(element.GetOrAddSubItem("Zoom")), "Zoom");

    // What the element held before may belong to the other mode.
    for (const char* name : {"Harmonics", "Envelope", "Step", "Operations", "CustomSample"})
        archive.DropStored(name);
    // Depends on the mode read above. Harmonics have a sub-element of their own, whereas the
    // shape's attributes go directly into the generator's element.
    if (mode == ZGeneratorMode::Harmonics)
        SerializeHarmonics(archive.For(element.GetOrAddSubItem("Harmonics")));
    else
        SerializeShape(archive);
    currentPreset.Serialize(archive);
    // All generators share it: a damaged element, which has thrown by now, must not change it.
    showHighlightPosition = showsPosition;
    if (!archive.IsStoring()) {
        // The reset has freed the sample, but left its path, which settings of the normal mode lack.
        analysis.isReloadDue = true;
        // No copying of the settings block is needed first, because both branches above end with
        // it.
        RebuildWave();
    }
}

void ZSignalGenerator::SerializeUnused(const ZSettingsArchive& archive)
{
    // Before the others, which copy the settings block.
    if (archive.IsStoring() || archive.GetElement().HasSubItem("AllMagnitudes")) {
        ZHarmonicTables& tables = harmonics.tables;
        // Kept because the tables are about to be overwritten in full, including the harmonics
        // that SerializeSettings has loaded.
        const ZHarmonicTables present = tables;
        SerializeTable(archive, "AllMagnitudes", tables.levels, ZHarmonicTables::Size);
        SerializeTable(archive, "AllPhases", tables.phases, ZHarmonicTables::Size);
        // A damaged element may have others for the harmonics that sound.
        if (mode == ZGeneratorMode::Harmonics) {
            // With a count of 32, entries 0 to 31 return to what they were, and only those from 32
            // on come from this element.
            std::copy_n(present.levels.begin(), harmonicCount, tables.levels.begin());
            std::copy_n(present.phases.begin(), harmonicCount, tables.phases.begin());
        }
    }
    // The reverse of the choice in SerializeSettings: here the mode that isn't present gets its
    // turn.
    if (mode == ZGeneratorMode::Harmonics)
        SerializeShape(archive);
    else
        SerializeHarmonics(archive);
    // Comes after the shape, as the switches must be known: in the normal mode SerializeSettings
    // has read them, in the harmonics mode the call to SerializeShape above.
    const auto serialize = [&](const char* name, ZEnvelope& curve, bool isEnabled) {
        // When loading, a curve that the element lacks stays as it is instead of being read from
        // an empty one.
        const bool isStored = archive.IsStoring() || archive.GetElement().HasSubItem(name);
        SerializeCurve(archive, name, curve, !isEnabled && isStored);
    };
    serialize("Transform", shapeData.transform, shapeData.transformEnable);
    serialize("AmplitudeTransform", shapeData.amplitudeTransform, shapeData.amplitudeTransformEnable);
}

void ZSignalGenerator::SerializeShape(const ZSettingsArchive& archive)
{
    archive.Serialize("value", settings.shape, ZShapeSettings().shape);
    archive.Serialize("Smoothness", settings.smoothness, 0.0);
    settings.smoothness = std::clamp(settings.smoothness, 0.0, 1.0);
    archive.Serialize("EnvelopeDepth", settings.envelopeDepth, 0.0);
    // An untouched envelope isn't stored. When loading, a missing element therefore means that the
    // default cycle from the reset stays.
    const bool hasEnvelope
        = archive.IsStoring() ? !shapeData.envelope.IsDefaultCycle() : archive.GetElement().HasSubItem("Envelope");
    SerializeCurve(archive, "Envelope", shapeData.envelope, hasEnvelope);
    SerializeSteps(archive, shapeData.steps, settings);
    // Has to be last: it ends by copying the settings block, which must include the shape,
    // smoothness and steps read above.
    SerializeShapeOperations(archive);
}

void ZSignalGenerator::SerializeShapeOperations(const ZSettingsArchive& archive)
{
    archive.SerializeGroup(
        "Operations", [this](const ZSettingsArchive& group) { SerializeOperations(group, shapeData, settings); });
    SerializeCustomSample(archive, shapeData, settings);
    // Only the working copy is renewed; the wavetable stays as it was until somebody rebuilds it.
    CopySettingsBlock();
}

void ZSignalGenerator::SerializeStepSequence(const ZSettingsArchive& archive)
{
    ZStepData& steps = shapeData.steps;
    archive.SerializeAlways("Count", steps.count);
    // The step sequencer shows two steps at least.
    steps.count = std::clamp(steps.count, 2, ZShapeSettings::MaxSteps);
    archive.Serialize("Quantization", steps.quantization, 1);
    // Older presets lack it.
    archive.SerializeAlways("BaseLowest", steps.baseLowest);
    // All 32 values are stored, from "Item0" to "Item31", whatever the count. The types below are
    // limited to the steps in use.
    if (archive.IsStoring())
        for (int32_t i = 0; i < ZShapeSettings::MaxSteps; ++i)
            archive.SerializeAlways("Item" + ZString::FromInt(i), settings.stepValues[i]);
    else
        archive.SerializeDoubleList("Item", settings.stepValues, 0);
    archive.SerializeIntList("Types", std::span(steps.types).first(steps.count), 0);
    // The settings block isn't copied here, so loaded step values reach the wave only after Apply
    // or CopySettingsBlock.
    LimitTypesAndQuantization(steps);
}

void ZSignalGenerator::SerializeHarmonics(const ZSettingsArchive& archive)
{
    archive.SerializeAlways("Count", harmonicCount);
    // The count becomes the length of spans and tables below, and SerializeUnused later copies
    // that many entries.
    harmonicCount = std::clamp(harmonicCount, 0, ZHarmonicTables::Size);
    ZHarmonicTables& tables = harmonics.tables;
    // The presence of "Magnitudes" tells the two stored forms apart.
    if (archive.IsStoring() || archive.GetElement().HasSubItem("Magnitudes")) {
        SerializeTable(archive, "Magnitudes", tables.levels, harmonicCount);
        SerializeTable(archive, "Phases", tables.phases, harmonicCount);
    } else {
        // The older form, which is never written.
        archive.SerializeFloatList("X", std::span(tables.levels).first(harmonicCount));
        archive.SerializeFloatList("Y", std::span(tables.phases).first(harmonicCount));
        // SerializeTable limits what it loads by itself; the lists of the older form need it done
        // here.
        LimitSampleValues(tables.levels.data(), harmonicCount);
        LimitSampleValues(tables.phases.data(), harmonicCount);
    }
    // After the count, which sets the length of the sample's tables, and after the harmonics, as
    // it ends by copying them for the rebuild.
    SerializeHarmonicsGenerator(archive);
}

void ZSignalGenerator::SerializeHarmonicsGenerator(const ZSettingsArchive& archive)
{
    archive.SerializeAlways("Harmonicity", harmonics.harmonicity);
    archive.SerializeAlways("Slope", harmonics.slope);
    archive.SerializeAlways("Fullness", harmonics.fullness);
    archive.SerializeAlways("FundamentalMinimum", harmonics.fundamentalMinimum);
    archive.SerializeAlways("SampleRatio", harmonics.sampleRatio);
    archive.SerializeAlways("Seed", seed);

    archive.SerializeAlways("SamplePosition", analysis.position);
    archive.Serialize("SampleAveraging", analysis.averaging, 1.0);
    archive.Serialize("DetectionMode", analysis.detectionMode, ZDetectionMode::AccurateByPitch, ZDetectionModeNames);
    archive.SerializeAlways("SampleFilePath", analysis.filePath);
    // A preset without a path cancels a reload that was still due, so that nothing is loaded on
    // behalf of the previous settings.
    if (!archive.IsStoring())
        analysis.isReloadDue = archive.GetElement().HasAttribute("SampleFilePath");
    archive.Serialize("SampleAvailable", analysis.isAvailable, false);
    // Results of an earlier save would otherwise remain in the element once the analysis is no
    // longer available.
    archive.DropStored("SampleMagnitudes");
    archive.DropStored("SamplePhases");
    // Storing the results lets GenerateHarmonics use the sample's timbre without loading and
    // analysing the file again. Only the first harmonicCount entries are kept.
    if (analysis.isAvailable) {
        SerializeTable(archive, "SampleMagnitudes", analysis.harmonics.levels, harmonicCount);
        SerializeTable(archive, "SamplePhases", analysis.harmonics.phases, harmonicCount);
    }

    archive.Serialize("PostProcess.Sharpen", harmonics.sharpen, 0.0);
    archive.Serialize("PostProcess.Noise", harmonics.noise, 0.0);
    archive.Serialize("PostProcess.Clean", harmonics.clean, 0.0);
    archive.Serialize("PostProcess.Compress", harmonics.compress, 0.0);
    archive.Serialize("PostProcess.Harmonize", harmonics.harmonize, 0.0);
    // Also takes over the harmonic tables that SerializeHarmonics has just read.
    CopySettingsBlock();
}
