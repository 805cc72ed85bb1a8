#pragma once
#include "gui/core/control.h"
#include "gui/describe/value_link.h"
#include <chrono>

class ZEdit;
class ZPiano;

// The helpers below the edit in which a value is typed. They only read and write the edit's text.

// Adds the helper that a link asks for, if any, in a band at the top of what the panel's layouts leave.
void AddValueEditor(ZValueEditorRequest request, ZControl& panel, ZEdit& edit);

// Writes frequencies: a piano with its tuning, and buttons that halve and double.
class ZNoteFrequencyEditor : public ZControl {
public:
    ZNoteFrequencyEditor(ZControl* parent, ZEdit& edit);

    // The frequency in the edit's text, in Hz.
    double GetFrequency() const;

    void LoadWindowState(const ZXmlItem& item) override;

private:
    void SelectNearestKey();

    ZControlPtr<ZEdit> m_edit;
    ZPiano* m_piano;
    // The frequency of the A above middle C, in Hz.
    double m_tuning = 440;
};

// Writes milliseconds: the length of a note at 120 beats per minute, or the mean time between taps.
class ZTimeSyncEditor : public ZControl {
public:
    ZTimeSyncEditor(ZControl* parent, ZEdit& edit);

    // What the button "Tap" does, at that time of any steady clock.
    void Tap(std::chrono::milliseconds now);

private:
    ZControlPtr<ZEdit> m_edit;
    std::optional<std::chrono::milliseconds> m_lastTap;
    std::chrono::milliseconds m_firstTap{};
    int32_t m_intervalCount = 0;
};
