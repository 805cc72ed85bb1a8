#pragma once
#include "audio/generator/sample_analysis.h"
#include "audio/generator/shape_data.h"
#include "data/tree/preset_selection.h"
#include "dsp/graph_view_range.h"
#include "foundation/threads/lock.h"

enum class ZGeneratorMode : int32_t { Normal, Harmonics };
inline constexpr const char* ZGeneratorModeWords[] = {"Normal", "Harmonics"};
inline constexpr ZKeywordTable ZGeneratorModeNames(ZGeneratorModeWords);

// What an editor reports through ZSignalGenerator::OnSettingChange.
enum class ZGeneratorSetting : int32_t {
    Shape,
    EnvelopeDepth,
    StepDepth,
    Smoothness,
    Phase,
    Skew,
    FullSkew,
    Halve,
    Invert,
    SampleDepth,
    PostScale,
    PostAdd,
    Harmonicity,
    Slope,
    Fullness,
    FundamentalMinimum,
    SampleRatio,
    Sharpen,
    Noise,
    Clean,
    Compress,
    Harmonize,
    Magnitudes,
    Phases,
    // These come with the index of the added harmonic or the step.
    HarmonicLevel,
    HarmonicPhase,
    StepValue,
    StepType,
};

// Makes one period of a wave: in the normal mode from shapes, curves, steps and a sample, otherwise from harmonics.
// Editors write the public settings in place and then apply them:
//
//     generator.settings.shape = double(ZSignalShape::Saw);
//     generator.Apply();
//
// One thread edits. Another may read the wavetable while it holds the lock, which is taken before an envelope's.
class ZSignalGenerator : public ZEventTarget {
public:
    // The name under which its presets are kept.
    static constexpr const char* PresetOwnerName = "ZSignalGenerator";

    ZSignalGenerator() { ResetSettings(true); }

    // --- Settings ---

    ZGeneratorMode mode;
    bool normalize = true;
    bool invert = false;
    // For the wave of an audible oscillator: its custom shape isn't divided into bars and beats, its host also rebuilds
    // it after harmonics were drawn, and interpolateShapeChanges loads as false where it isn't stored.
    bool isOscillator = false;
    // Whether an oscillator crossfades from the old wave to a new one.
    bool interpolateShapeChanges = true;
    // Whether an oscillator interpolates from the end of the period into its start.
    bool interpolate10 = true;
    bool assignable = true;
    // For all generators: whether editors mark the play position.
    static inline bool showHighlightPosition = true;

    ZShapeSettings settings;
    ZShapeData shapeData;

    int32_t harmonicCount;
    int64_t seed;
    ZHarmonicSettings harmonics;
    ZSampleAnalysis analysis;

    // What is in view in the graphs of the harmonics.
    ZGraphViewRange viewRange;
    ZPresetSelection currentPreset;
    // In periods; negative while nothing plays.
    double playPosition = -1;

    // Leaves alone the switches, the analysis' file path, the view range and the current preset.
    void ResetSettings(bool rebuild);

    // --- The wave ---

    // From the settings as they are now, applied or not; within -1..1.
    void RenderShape(ZCycle out) const { Render(settings, harmonics.tables, invert, out); }

    // Makes the settings sound: CopySettingsBlock and RebuildWave. While the generator is assignable and a host listens
    // to OnRebuildRequest, that is posted instead, once however often it is asked for, and the host does both.
    void Apply();
    // Takes over `settings` and `harmonics` as those that the wavetable is built from.
    void CopySettingsBlock();
    void RebuildWave();

    const ZWavetable& GetWavetable() const { return m_wavetable; }
    ZCriticalSection& GetLock() const { return m_lock; }

    // --- Operations that are applied at once ---

    // See ZShapeData::SetCustomSample.
    void SetCustomSample(const ZAudioSample& sample);
    void ClearCustomSample();
    // In the normal mode: analyses the wave into all harmonics, and changes the mode. Their count stays.
    void ConvertToHarmonics();

    // --- The harmonics generator: GenerateHarmonics follows each of the others, then Apply ---

    void DrawNewSeed();
    // Varies the ten values by up to the amount; with 1 it draws them and the seed anew.
    void RandomizeHarmonicsSettings(double amount);
    void AnalyseSample() { analysis.Analyse(); }
    void GenerateHarmonics() { harmonics.Generate(seed, analysis.isAvailable ? &analysis.harmonics : nullptr); }

    // --- Storing and loading. An element that is loaded from may gain empty sub-elements. ---

    // All settings of the present mode. Loading begins with a reset and ends with a rebuild; after an exception the
    // wavetable is still the old one.
    void SerializeSettings(const ZSettingsArchive& archive);
    // What no preset holds: the settings of the mode that isn't present, harmonics above the chosen number, and
    // transformations that are switched off. Neither resets nor changes the wave.
    void SerializeUnused(const ZSettingsArchive& archive);
    // Parts of them, which have presets of their own. Neither resets or rebuilds.
    void SerializeShapeOperations(const ZSettingsArchive& archive);
    void SerializeHarmonicsGenerator(const ZSettingsArchive& archive);
    void SerializeStepSequence(const ZSettingsArchive& archive);

    // For the preset randomizer: in the harmonics mode it draws a new timbre.
    void AfterRandomPreset();

    // --- Events ---

    // Posted after a rebuild.
    ZEvent OnWaveChange;
    ZEvent OnRebuildRequest;
    // From editors to a host: the value is a ZGeneratorSetting, the second value its index.
    ZEvent OnSettingChange;
    void NotifySettingChange(ZGeneratorSetting setting, int32_t index = 0);
    // From a host that has changed settings to the editors, which then show them anew.
    ZEvent OnRefresh;

private:
    void Render(const ZShapeSettings& shape, const ZHarmonicTables& tables, bool inverted, ZCycle out) const;
    void SerializeShape(const ZSettingsArchive& archive);
    void SerializeHarmonics(const ZSettingsArchive& archive);

    mutable ZCriticalSection m_lock;
    ZShapeSettings m_workingSettings;
    ZHarmonicTables m_workingHarmonics;
    ZWavetable m_wavetable;
};
