/*
 * Keeps an envelope's data and the curve built from it in step while one thread edits and others
 * render. Edits, resets and loading end in SetData, which replaces data and curve together and
 * raises the change count. Evaluate, Fill and Transform read the curve under the same lock, so one
 * call never mixes two states.
 */
#include "dsp/envelope.h"
#include "data/tree/settings_archive.h"
#include <algorithm>
#include <cmath>

namespace {

void MakeDefaultCycle(ZEnvelopeData& data)
{
    data.mode = ZEnvelopeMode::Normal;
    data.xRange = {0, 1};
    data.yRange = {-1, 1};
    // Takes its x positions from xRange, so the range must be set first.
    data.ResetToTwoPoints(0, 0);
    data.points.insert(data.points.begin() + 1, {{0.25, 1, 0}, {0.75, -1, 0}});
}

// `getPositions` writes those of one chunk.
template <class Value> void RenderChunks(const ZEnvelopeCurve& curve, Value* out, int32_t count, auto getPositions)
{
    // The curve takes at most ChunkSize positions a call. Each chunk is read before its results
    // are written, which lets the output overwrite the input.
    double chunk[ZEnvelopeCurve::ChunkSize];
    for (int32_t first = 0, size; first < count; first += size) {
        size = std::min(count - first, ZEnvelopeCurve::ChunkSize);
        getPositions(chunk, first, size);
        curve.Transform(chunk, size);
        std::copy_n(chunk, size, out + first);
    }
}

} // namespace

int64_t ZEnvelope::GetChangeCount() const
{
    ZLockGuard guard(m_lock);
    return m_changeCount;
}

void ZEnvelope::SetData(ZEnvelopeData data)
{
    data.Tidy();
    // Built from tidied data, as the curve requires, and before this guard, so that a direct call
    // blocks readers only for the moves. Under Edit the lock is already held, so it must let the
    // same thread in again.
    ZEnvelopeCurve curve(data);
    ZLockGuard guard(m_lock);
    m_data = std::move(data);
    m_curve = std::move(curve);
    ++m_changeCount;
}

void ZEnvelope::ResetToTwoPoints(double startValue, double endValue)
{
    Edit([=](ZEnvelopeData& data) { data.ResetToTwoPoints(startValue, endValue); });
}

void ZEnvelope::ResetToDefaultCycle()
{
    Edit(MakeDefaultCycle);
}

bool ZEnvelope::IsDefaultCycle() const
{
    ZEnvelopeData cycle;
    MakeDefaultCycle(cycle);
    const auto isAlike = [](const ZEnvelopePoint& a, const ZEnvelopePoint& b) {
        const double distance = std::max({std::abs(a.x - b.x), std::abs(a.y - b.y), std::abs(a.curvature - b.curvature),
            std::abs(a.setting - b.setting), std::abs(a.smoothing - b.smoothing)});
        return distance < ZEnvelopeData::Tolerance && a.type == b.type;
    };
    ZLockGuard guard(m_lock);
    return m_data.mode == cycle.mode && std::ranges::equal(m_data.points, cycle.points, isAlike);
}

void ZEnvelope::Serialize(const ZSettingsArchive& archive)
{
    ZLockGuard guard(m_lock);
    // Storing leaves curve and change count alone. Loading goes through Edit, because new points
    // need a new curve.
    if (archive.IsStoring())
        m_data.Serialize(archive);
    else
        Edit([&](ZEnvelopeData& data) { data.Serialize(archive); });
}

void ZEnvelope::NotifyChange(ZEventTarget* sender)
{
    {
        ZLockGuard guard(m_lock);
        ++m_changeCount;
    }
    // The block above has ended, so handlers do not run under its guard and hold up rendering.
    OnChange.ExecuteImmediately({sender, -1});
}

double ZEnvelope::Evaluate(double x) const
{
    ZLockGuard guard(m_lock);
    m_curve.Transform(&x, 1);
    return x;
}

template <class Value> void ZEnvelope::Fill(Value* out, double start, double step, int32_t count) const
{
    ZLockGuard guard(m_lock);
    // `start` is captured by reference: what one chunk's ramp returns is where the next begins.
    RenderChunks(m_curve, out, count,
        [&](double* positions, int32_t, int32_t size) { start = FillRampDouble(positions, size, start, step); });
}

template <class Value> void ZEnvelope::Transform(Value* out, const Value* in, int32_t count) const
{
    ZLockGuard guard(m_lock);
    RenderChunks(m_curve, out, count,
        [=](double* positions, int32_t first, int32_t size) { std::copy_n(in + first, size, positions); });
}

// The bodies are in this file alone, so a further value type needs its own lines here.
template void ZEnvelope::Fill(float*, double, double, int32_t) const;
template void ZEnvelope::Fill(double*, double, double, int32_t) const;
template void ZEnvelope::Transform(float*, const float*, int32_t) const;
template void ZEnvelope::Transform(double*, const double*, int32_t) const;
