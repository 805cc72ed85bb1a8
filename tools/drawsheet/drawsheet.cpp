// Draws everything that the software drawer can draw onto two sheets, to be looked at closely.
#include "foundation/exception.h"
#include "gui/draw/default_fonts.h"
#include "gui/raster/drawer_to_bitmap.h"
#include <cmath>
#include <cstdio>
#include <functional>
#include <numbers>

static constexpr ZColor Ink = ZColor::Rgb(30, 30, 40);
static constexpr ZColor Paper = ZColor::Rgb(250, 250, 245);

// In the order of ZDrawerStyle::Font.
static constexpr const char* fontNames[] = {"Normal", "Bold", "Italic", "Small", "Large 1", "Large 2", "Large 3", "Large 4"};

struct Fonts {
    Fonts()
    {
        for (size_t i = 0; i < std::size(fonts); ++i)
            LoadDefaultFont(fonts[i], ZDrawerStyle::Font(i));
    }

    ZFont fonts[std::size(fontNames)];
};

struct Colors : ZGraphColors {
    explicit Colors(ZColor color) : color(color) { }
    bool IsUniform() const override { return true; }
    ZColor GetFirstColor(double) const override { return color; }
    ZColor GetSecondColor(double) const override { return color; }
    void ScaleAlpha(double) override { }

    ZColor color;
};

// Every hue, from white at the top to black at the bottom. Never pure: where a channel is 0 or 255, some modes change nothing.
static void FillRamp(ZBitmap& sheet, const ZRect& cell)
{
    for (int32_t y = cell.top; y <= cell.bottom; ++y)
        for (int32_t x = cell.left; x <= cell.right; ++x) {
            const int32_t depth = (y - cell.top) * 511 / cell.Height();
            sheet.GetRow(y)[x] = ZColor::FromHsv({uint8_t((x - cell.left) * 255 / cell.Width()),
                uint8_t(std::min(depth, 150)), uint8_t(std::min(511 - depth, 255))});
        }
}

// A disc with a soft edge on nothing, and a corner that tells where up is.
static ZBitmap MakePicture(int32_t size)
{
    ZBitmap picture(size, size);
    picture.Fill({});
    ZDrawerToZBitmap drawer(&picture);
    drawer.FillCircle({size / 2, size / 2}, size / 2 - 1, ZColor::Rgb(60, 140, 220), ZBlendMode::Overlay);
    drawer.FillTriangle({0, 0}, {size / 2, 0}, {0, size / 2}, ZColor::Rgb(240, 200, 40), ZBlendMode::Overlay);
    // As a style does with its pictures, or their edges would be dark wherever they are scaled.
    picture.BleedIntoTransparent();
    return picture;
}

static ZBitmap DrawShapes(const Fonts& fonts)
{
    constexpr int32_t Step = 52;
    constexpr int32_t Left = 150;
    constexpr int32_t Top = 170;
    const ZBitmap picture = MakePicture(20);
    const ZAlphaMask& mask = fonts.fonts[ZDrawerStyle::Large4].GetGlyph('g').mask;
    const ZColor color = ZColor::Rgb(235, 90, 40, 200);
    const ZRect all = ZRect::OfSize(20, 20);

    // Each draws into a cell from (0, 0) to (47, 47).
    using Draw = std::function<void(ZDrawerToZBitmap&, ZPoint, ZBlendMode)>;
    const ZRect area{4, 4, 43, 43};
    const ZPointArray star{{24, 3}, {36, 43}, {4, 18}, {44, 18}, {12, 43}};
    ZPointFArray wave, flat;
    for (int i = 0; i <= 40; ++i) {
        wave.push_back({4.0 + i, 24 - 14 * std::sin(i * 0.3)});
        flat.push_back({4.0 + i, 24 - 5 * std::sin(i * 0.3)});
    }
    const struct {
        const char* name;
        Draw draw;
    } rows[] = {
        {"BitBlt", [&](auto& d, ZPoint at, ZBlendMode m) { d.BitBlt(ZRect{14, 14, 33, 33} + at, picture, {}, 230, m); }},
        {"PatBlt", [&](auto& d, ZPoint at, ZBlendMode m) { d.PatBlt(area + at, picture, all, 230, m); }},
        {"StretchBlt", [&](auto& d, ZPoint at, ZBlendMode m) { d.StretchBlt(area + at, picture, all, 230, m); }},
        {"StretchBltH", [&](auto& d, ZPoint at, ZBlendMode m) { d.StretchBltH(area + at, picture, all, 230, m); }},
        {"StretchBltV", [&](auto& d, ZPoint at, ZBlendMode m) { d.StretchBltV(area + at, picture, all, 230, m); }},
        {"BlitNineSlice", [&](auto& d, ZPoint at, ZBlendMode m) { d.BlitNineSlice(area + at, picture, all, {9, 9}, {}, 230, m); }},
        {"RotatedBlt", [&](auto& d, ZPoint at, ZBlendMode m) { d.RotatedBlt(area + at, picture, all, 0.5f, 230, m); }},
        {"StretchBltArc", [&](auto& d, ZPoint at, ZBlendMode m) { d.StretchBltArc(area + at, picture, all, 0.8, 4.5, 230, m); }},
        {"AlphaMask", [&](auto& d, ZPoint at, ZBlendMode m) {
            const ZPoint corner = at + ZPoint{(48 - mask.GetWidth()) / 2, (48 - mask.GetHeight()) / 2};
            d.AlphaMask(ZRect::OfSize(mask.GetWidth(), mask.GetHeight()) + corner, mask, {}, color, m); }},
        {"AlignedTextOut", [&](auto& d, ZPoint at, ZBlendMode m) {
            d.AlignedTextOut(fonts.fonts[0], area + at, "Text in a cell", ZText_HCenter | ZText_VCenter, color, m); }},
        {"Line", [&](auto& d, ZPoint at, ZBlendMode m) {
            for (int32_t i = 4; i <= 43; i += 13) {
                d.Line(ZPoint{4, 4} + at, ZPoint{43, i} + at, {color, 1, m});
                d.Line(ZPoint{4, 4} + at, ZPoint{i, 43} + at, {color, 1, m});
            } }},
        {"LineF", [&](auto& d, ZPoint at, ZBlendMode m) {
            for (double i = 4; i <= 43; i += 13) {
                d.LineF(ZPointF{4, 4} + at, ZPointF{43, i} + at, {color, 1, m});
                d.LineF(ZPointF{4, 4} + at, ZPointF{i, 43} + at, {color, 1, m});
            } }},
        {"PolyLine", [&](auto& d, ZPoint at, ZBlendMode m) { d.PolyLine(star, {color, 1, m}, at); }},
        {"PolyLineF", [&](auto& d, ZPoint at, ZBlendMode m) { d.PolyLineF(wave, {color, 1, m}, at); }},
        {"Rectangle", [&](auto& d, ZPoint at, ZBlendMode m) { d.Rectangle(area + at, color, m); }},
        {"FillRectangle", [&](auto& d, ZPoint at, ZBlendMode m) { d.FillRectangle(area + at, color, m); }},
        {"Gradient, across", [&](auto& d, ZPoint at, ZBlendMode m) {
            d.FillRectangleGradient(area + at, color, ZColor::Rgb(255, 255, 255, 40), ZDrawer::Direction::LeftToRight, m); }},
        {"Gradient, down", [&](auto& d, ZPoint at, ZBlendMode m) {
            d.FillRectangleGradient(area + at, color, ZColor::Rgb(255, 255, 255, 40), ZDrawer::Direction::TopToBottom, m); }},
        {"RoundRectangle", [&](auto& d, ZPoint at, ZBlendMode m) { d.RoundRectangle(area + at, 9, color, m); }},
        {"FillRoundRectangle", [&](auto& d, ZPoint at, ZBlendMode m) { d.FillRoundRectangle(area + at, 9, color, m); }},
        // Another shape in each column.
        {"PaintBox", [&](auto& d, ZPoint at, ZBlendMode m) {
            d.PaintBox({area + at, m, m, 5, 10, color, Paper, color, ZGradient::Vertical, ZBoxStyle::Shape((int(m) - 1) % 11)}); }},
        {"Circle", [&](auto& d, ZPoint at, ZBlendMode m) { d.Circle(ZPoint{24, 24} + at, 18, color, m); }},
        {"FillCircle", [&](auto& d, ZPoint at, ZBlendMode m) { d.FillCircle(ZPoint{24, 24} + at, 18, color, m); }},
        {"FillTriangle", [&](auto& d, ZPoint at, ZBlendMode m) { d.FillTriangle(ZPoint{4, 4} + at, ZPoint{43, 14} + at, ZPoint{20, 43} + at, color, m); }},
        {"FillPolygon", [&](auto& d, ZPoint at, ZBlendMode m) { d.FillPolygon(star, color, m, at); }},
        {"Graph", [&](auto& d, ZPoint at, ZBlendMode m) { d.PaintHorizontalGraph(wave, 43, Colors(color), m, at); }},
        {"Interval graph", [&](auto& d, ZPoint at, ZBlendMode m) { d.PaintHorizontalIntervalGraph(wave, flat, color, m, at); }},
    };

    ZBitmap sheet(Left + ZBlendModeCount * Step, Top + int32_t(std::size(rows)) * Step);
    sheet.Fill(Paper);
    ZDrawerToZBitmap drawer(&sheet);
    const ZFont& font = fonts.fonts[0];
    for (int32_t mode = 1; mode <= ZBlendModeCount; ++mode) {
        ZAlphaMask name;
        font.RenderTextToAlphaMask(ZBlendModeNames[mode], name, true);
        const ZPoint at{Left + (mode - 1) * Step + (48 - name.GetWidth()) / 2, Top - 8 - name.GetHeight()};
        drawer.AlphaMask(ZRect::OfSize(name.GetWidth(), name.GetHeight()) + at, name, {}, Ink, ZBlendMode::AlphaBlend);
    }
    for (int32_t row = 0; row < int32_t(std::size(rows)); ++row) {
        const int32_t y = Top + row * Step;
        drawer.AlignedTextOut(font, {0, y, Left - 8, y + 47}, rows[row].name, ZText_Right | ZText_VCenter, Ink, ZBlendMode::AlphaBlend);
        for (int32_t mode = 1; mode <= ZBlendModeCount; ++mode) {
            const ZPoint at{Left + (mode - 1) * Step, y};
            const ZRect cell = ZRect::OfSize(48, 48) + at;
            FillRamp(sheet, cell);
            drawer.SetClipRect(cell);
            rows[row].draw(drawer, at, ZBlendMode(mode));
            sheet.ResetClipRect();
        }
    }
    // As on a screen, which has no use for alpha.
    sheet.SetAlpha(255);
    return sheet;
}

static ZBitmap DrawTexts(const Fonts& fonts)
{
    const ZString sample = u"The quick brown fox (1234) – Ταχεία αλεπού – Съешь ещё этих мягких булок";
    ZBitmap sheet(1500, 940);
    sheet.Fill(Paper);
    ZDrawerToZBitmap drawer(&sheet);
    const auto write = [&](const ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags) {
        drawer.AlignedTextOut(font, rect, text, flags, Ink, ZBlendMode::AlphaBlend);
    };

    int32_t y = 10;
    for (size_t i = 0; i < std::size(fontNames); ++i) {
        const int32_t height = fonts.fonts[i].GetLineHeight();
        write(fonts.fonts[0], {10, y, 90, y + height - 1}, fontNames[i], ZText_VCenter);
        write(fonts.fonts[i], {100, y, 1490, y + height - 1}, sample, ZText_SingleLine);
        y += height + 6;
    }

    // Light on dark, with and without a shadow.
    drawer.FillRectangle({0, y, 1499, y + 49}, ZColor::Rgb(80, 105, 130), ZBlendMode::AlphaBlend);
    drawer.AlignedTextOut(fonts.fonts[ZDrawerStyle::Large1], {100, y, 700, y + 49}, "Light on dark", ZText_VCenter, Paper, ZBlendMode::AlphaBlend);
    drawer.textShadowStrength = 160;
    drawer.AlignedTextOut(fonts.fonts[ZDrawerStyle::Large1], {400, y, 1000, y + 49}, "with a shadow", ZText_VCenter, Paper, ZBlendMode::AlphaBlend);
    drawer.textShadowStrength = 0;
    y += 60;

    // Every alignment in a box, wrapped and on one line.
    const struct {
        const char* name;
        uint8_t flags;
    } across[] = {{"left", 0}, {"centre", ZText_HCenter}, {"right", ZText_Right}, {"justified", ZText_Justify}},
      down[] = {{"top", 0}, {"middle", ZText_VCenter}, {"bottom", ZText_Bottom}};
    for (const uint8_t singleLine : {uint8_t(0), uint8_t(ZText_SingleLine)})
        for (const auto& vertical : down) {
            const int32_t height = singleLine ? 50 : 130;
            for (int32_t column = 0; column < 4; ++column) {
                const ZRect box{10 + column * 372, y, 10 + column * 372 + 355, y + height - 1};
                drawer.Rectangle(box, ZColor::Rgb(200, 120, 120), ZBlendMode::AlphaBlend);
                const ZString name = ZString(across[column].name) + ", " + vertical.name;
                write(fonts.fonts[column == 3 ? ZDrawerStyle::Large1 : ZDrawerStyle::Normal], box,
                    singleLine ? name + ", on one line\nand not beyond it"
                               : name + ": lines are broken between words where the box ends, and go on below.\nA new paragraph begins here.",
                    across[column].flags | vertical.flags | singleLine);
            }
            y += height + 10;
        }
    return sheet;
}

int main(int argc, char** argv)
{
    if (argc != 3) {
        std::fprintf(stderr, "usage: drawsheet SHAPES.png TEXTS.png\n");
        return 2;
    }
    try {
        const Fonts fonts;
        DrawShapes(fonts).SavePngFile(ZString::FromUtf8(argv[1]));
        DrawTexts(fonts).SavePngFile(ZString::FromUtf8(argv[2]));
    } catch (const ZException& exception) {
        std::fprintf(stderr, "%s\n", exception.GetMessage().ToUtf8().c_str());
        return 1;
    }
    return 0;
}
