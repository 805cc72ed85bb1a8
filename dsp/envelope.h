#pragma once
#include "dsp/envelope_curve.h"
#include "foundation/threads/event.h"
#include "foundation/threads/lock.h"

// A curve through points that the user edits, shared between an editor and whoever renders from it.
//
//     envelope.Edit([](ZEnvelopeData& data) { data.points.emplace_back(0.5, 1.0); });
//     envelope.NotifyChange(this);
//     envelope.Fill(wave, 0, 1.0 / 8192, 8192);
//
// One thread edits. Others may evaluate at any time, and read the data while they hold the lock.
class ZEnvelope {
public:
    const ZEnvelopeData& GetData() const { return m_data; }
    ZCriticalSection& GetLock() const { return m_lock; }
    // Rises with every change and every notification.
    int64_t GetChangeCount() const;

    // Runs the change on a copy of the data, which is then tidied and takes the place of the old: points may get other
    // indices. Like the resets and Serialize, it fires no event.
    template <class Change> void Edit(Change change)
    {
        ZLockGuard guard(m_lock);
        ZEnvelopeData data = m_data;
        change(data);
        SetData(std::move(data));
    }
    void SetData(ZEnvelopeData data);

    // One point at each end of the x range.
    void ResetToTwoPoints(double startValue, double endValue);
    // A triangle wave over 0..1 with the y range -1..1.
    void ResetToDefaultCycle();
    // True when storing could be left out: mode and points, with their curves, are as after ResetToDefaultCycle.
    bool IsDefaultCycle() const;

    void Serialize(const ZSettingsArchive& archive);

    // For an editor after its edit: fires OnChange at once, with the value -1. Call it without holding the lock.
    void NotifyChange(ZEventTarget* sender);
    ZEvent OnChange;

    double Evaluate(double x) const;
    // For floats or doubles, computed in double: the values at start, start + step and so on.
    template <class Value> void Fill(Value* out, double start, double step, int32_t count) const;
    // The values at the given positions, in any order; in place, too.
    template <class Value> void Transform(Value* out, const Value* in, int32_t count) const;

private:
    mutable ZCriticalSection m_lock;
    ZEnvelopeData m_data;
    ZEnvelopeCurve m_curve;
    int64_t m_changeCount = 0;
};
