/*
 * Brings edited settings into the wavetable that is played. The editing thread changes the public
 * members, CopySettingsBlock copies knob values and harmonic tables under the lock, and
 * RebuildWave renders from that copy under the same lock before it posts the change. Mode,
 * switches, harmonic count and shape data aren't in the copy: a rebuild reads them as they are at
 * that moment.
 */
#include "audio/generator/signal_generator.h"
#include "audio/generator/render.h"
#include "foundation/random.h"

void ZSignalGenerator::ResetSettings(bool rebuild)
{
    mode = ZGeneratorMode::Normal;
    settings = {};
    shapeData.Reset();
    harmonicCount = 32;
    DrawNewSeed();
    harmonics = {};
    analysis.Reset();
    // Also without a rebuild, so that a later one starts from the reset values.
    CopySettingsBlock();
    if (rebuild)
        RebuildWave();
}

void ZSignalGenerator::Render(
    const ZShapeSettings& shape, const ZHarmonicTables& tables, bool inverted, ZCycle out) const
{
    const bool isNormal = mode == ZGeneratorMode::Normal;
    if (isNormal)
        RenderNormalShape(shapeData, shape, out);
    else
        tables.Render(harmonicCount, out);
    LimitSampleValues(out.data(), ZWavetable::Size);
    if (normalize)
        NormalizeCycle(out);
    // Inverting follows this step, so it turns the offset over as well.
    if (isNormal)
        PostProcessCycle(shape, out);
    if (inverted)
        NegateFloats(out.data(), ZWavetable::Size);
    ClampFloats(out.data(), out.data(), ZWavetable::Size, -1, 1);
}

void ZSignalGenerator::Apply()
{
    // Until the host reacts, the wavetable and the working copies keep their old contents.
    if (assignable && OnRebuildRequest.HasHandlers()) {
        OnRebuildRequest.DiscardPending();
        OnRebuildRequest.Post({this});
        return;
    }
    CopySettingsBlock();
    RebuildWave();
}

void ZSignalGenerator::CopySettingsBlock()
{
    ZLockGuard guard(m_lock);
    m_workingSettings = settings;
    m_workingHarmonics = harmonics.tables;
}

void ZSignalGenerator::RebuildWave()
{
    {
        ZLockGuard guard(m_lock);
        constexpr int32_t size = ZWavetable::Size;
        float* entries = m_wavetable.Entries();
        Render(m_workingSettings, m_workingHarmonics, invert, ZCycle(entries, size));
        m_wavetable.UpdateGuards();
        // Both ends repeat their own outermost value, so that interpolation there doesn't mix the
        // end of the period with its start.
        if (!interpolate10) {
            entries[-1] = entries[0];
            entries[size] = entries[size + 1] = entries[size - 1];
        }
    }
    OnWaveChange.DiscardPending();
    OnWaveChange.Post({this});
}

void ZSignalGenerator::SetCustomSample(const ZAudioSample& sample)
{
    shapeData.SetCustomSample(sample);
    Apply();
}

void ZSignalGenerator::ClearCustomSample()
{
    shapeData.hasCustomSample = false;
    Apply();
}

void ZSignalGenerator::ConvertToHarmonics()
{
    if (mode != ZGeneratorMode::Normal)
        return;
    // Not inverted: the switch stays on, and would turn the wave over a second time.
    std::array<float, ZWavetable::Size> cycle;
    Render(settings, harmonics.tables, false, cycle);
    harmonics.tables = ZHarmonicTables::Analyse(cycle);
    ScaleToPeak(harmonics.tables.levels);
    // Only now, as Render above had to draw the normal shape; in this mode it would have drawn the
    // tables.
    mode = ZGeneratorMode::Harmonics;
    CopySettingsBlock();
    RebuildWave();
}

void ZSignalGenerator::DrawNewSeed()
{
    seed = ZRandomState::Shared().Next() % UINT32_MAX;
}

void ZSignalGenerator::RandomizeHarmonicsSettings(double amount)
{
    // An amount that misses 1 only by rounding counts as 1. Varying keeps the seed.
    if (amount < 0.9999999999)
        return harmonics.Vary(amount, ZRandomState::Shared());
    harmonics.Randomize(ZRandomState::Shared());
    DrawNewSeed();
}

void ZSignalGenerator::AfterRandomPreset()
{
    if (mode != ZGeneratorMode::Harmonics)
        return;
    RandomizeHarmonicsSettings(1);
    GenerateHarmonics();
    Apply();
}

void ZSignalGenerator::NotifySettingChange(ZGeneratorSetting setting, int32_t index)
{
    OnSettingChange.ExecuteImmediately({this, int64_t(setting), index});
}
