/*
 * Builds rows of colour swatches and moves the focus among them by arrow keys. AddSwatch puts a
 * swatch into the layout and into the last row of m_rows, so a row has to be started first.
 * FocusSwatch finds them by row and column and keeps exactly one of them a tab stop; a press hands
 * the colour to m_pick.
 */
#include "gui/editors/color_palette.h"
#include "gui/core/layout.h"
#include "gui/editors/color_button.h"

ZColorPalette::ZColorPalette(ZControl* parent, ZString name, std::function<void(ZColor)> pick)
    : ZPanel(parent, std::move(name), false)
    , m_pick(std::move(pick))
{
    auto& greys = AddLayout<ZSideLayout>(ZSide::Top);
    m_rows.emplace_back();
    for (int32_t i = 0; i <= 8; ++i) {
        // Gives 0, 31, 63 and so on up to 255.
        const auto level = uint8_t(i * 255 / 8);
        AddSwatch(greys, ZColor::Rgb(level, level, level));
    }

    constexpr int32_t Hues = 10, Rows = 4;
    auto& grid = AddLayout<ZGridLayout>(2 * Hues + 1);
    const auto addHues = [&](uint8_t saturation, uint8_t value) {
        for (int32_t i = 0; i < Hues; ++i)
            AddSwatch(grid, ZColor::FromHsv({uint8_t(i * 255 / Hues), saturation, value}));
    };
    for (int32_t row = Rows; row > 0; --row) {
        const auto value = uint8_t(row * 255 / Rows);
        m_rows.emplace_back();
        addHues(255, value);
        // The gap takes the middle of the 21 grid columns but is not in m_rows, so the arrows step
        // across it.
        grid.Add<ZPanel>("Spacer", false).minimalClientSize = {20, 1};
        addHues(127, value);
    }
    m_rows[0][0]->tabStop = true;
}

void ZColorPalette::AddSwatch(ZLayout& layout, ZColor color)
{
    auto& swatch = layout.Add<ZColorSwatch>(color.ToHexText(), color);
    swatch.SetFramed(false);
    swatch.tabStop = false;
    // With the focus it would take the Enter that is meant for "Ok".
    swatch.focusByKeysOnly = true;
    swatch.OnClick.AddHandler(this, [=, this] { m_pick(color); });
    m_rows.back().push_back(&swatch);
}

bool ZColorPalette::ProcessMouseEvent(ZControl* child, const ZInputEvent& event)
{
    if (event.kind == ZInput::KeyDown) {
        switch (event.key) {
        case ZKey::Left: FocusSwatch(m_row, m_column - 1); return true;
        case ZKey::Right: FocusSwatch(m_row, m_column + 1); return true;
        case ZKey::Up: FocusSwatch(m_row - 1, m_column); return true;
        case ZKey::Down: FocusSwatch(m_row + 1, m_column); return true;
        default: break;
        }
    }
    return ZPanel::ProcessMouseEvent(child, event);
}

void ZColorPalette::FocusSwatch(int32_t row, int32_t column)
{
    m_rows[m_row][m_column]->tabStop = false;
    row = std::clamp(row, 0, int32_t(m_rows.size()) - 1);
    // The greys are wider than the hues.
    const auto from = int32_t(m_rows[m_row].size()), to = int32_t(m_rows[row].size());
    // Scales the middle of the old column to the width of the new row: grey 1 of 9 goes to (2 * 1
    // + 1) * 20 / 18 = 3 of 20. Between rows of one width the column stays.
    m_column = (2 * std::clamp(column, 0, from - 1) + 1) * to / (2 * from);
    m_row = row;
    m_rows[m_row][m_column]->tabStop = true;
    m_rows[m_row][m_column]->SetFocus();
}
