#pragma once
#include "gui/draw/geometry.h"
#include <array>

// How a blend mode draws pixels that lie side by side. Whoever draws a shape or a picture asks once for the rows of its
// mode and then knows nothing more of it.
//
// Coverage and opacity weaken the colour's own alpha. Pixels of coverage 0 are drawn like all others: in three modes
// they change too. Source and target of a picture may overlap only when they are the same pixels.
struct ZBlendRows {
    void (*fill)(ZColor* pixels, int32_t count, ZColor color, uint8_t coverage);
    // All rows of a rectangle at once: those of a glyph are too short for a call each. Steps lead to the next row.
    void (*fillMask)(ZColor* pixels, int32_t step, const uint8_t* coverage, int32_t maskStep, ZSize size, ZColor color);
    void (*draw)(ZColor* pixels, const ZColor* source, int32_t count, uint8_t opacity);

    // The quickest variant for this processor. Null for None and for an unknown mode.
    static const ZBlendRows* Find(ZBlendMode mode);
};

// By blend mode, AlphaBlend first. All variants give the same pixels.
constexpr int32_t ZBlendModeCount = 26;
using ZBlendTable = std::array<ZBlendRows, ZBlendModeCount>;
extern const ZBlendTable ZBlendRowsSse2;
extern const ZBlendTable ZBlendRowsAvx2;
