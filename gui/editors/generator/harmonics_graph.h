#pragma once
#include "audio/generator/harmonics.h"
#include "gui/editors/generator/bar_element.h"

// The levels or the phases of harmonics, with the octaves marked. Table and count are borrowed.
class ZHarmonicsGraph : public ZBarGraphElement {
public:
    ZHarmonicsGraph(ZHarmonicTables::Table& values, const int32_t& count)
        : m_values(values)
        , m_count(count)
    {
    }

protected:
    int32_t GetCount() const override { return std::min(m_count, ZHarmonicTables::Size); }
    double GetValue(int32_t index) const override { return m_values[index]; }
    void SetValue(int32_t index, float value) override { m_values[index] = value; }
    void PaintBar(ZDrawer& drawer, int32_t index, const ZRect& column, const ZRect& bar, ZColor color) override;

private:
    const ZAlphaMask& GetLabel(const ZFont& font, int32_t octave);

    ZHarmonicTables::Table& m_values;
    const int32_t& m_count;
    // By octave, in a font of that line height.
    std::map<int32_t, ZAlphaMask> m_labels;
    int32_t m_labelHeight = 0;
};
