// Draws everything that the software drawer can draw onto two sheets, to be looked at closely.
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "gui/draw/text/default_fonts.h"
#include "gui/raster/drawer_to_bitmap.h"
#include <cmath>
#include <cstdio>
#include <functional>
#include <numbers>

static constexpr ZColor Ink = ZColor::Rgb(30, 30, 40);
static constexpr ZColor Paper = ZColor::Rgb(250, 250, 245);

// The standard fonts, loaded once and shared by both sheets. A ZStdFont's number is the index of
// its font, and the array ends at Large4, so a kind with a higher number would lie outside of it.
struct Fonts {
    Fonts()
    {
        for (size_t i = 0; i < std::size(fonts); ++i)
            LoadDefaultFont(fonts[i], ZStdFont(i));
    }

    ZFont fonts[size_t(ZStdFont::Large4) + 1];
};

// The graph's painter asks such an object for its colours. This one gives the same colour at every
// position, and the request to scale the alpha changes nothing, so the colour's own alpha stays as
// it was given.
struct Colors : ZGraphColors {
    explicit Colors(ZColor color)
        : color(color)
    {
    }
    bool IsUniform() const override { return true; }
    ZColor GetFirstColor(double) const override { return color; }
    ZColor GetSecondColor(double) const override { return color; }
    void ScaleAlpha(double) override { }

    ZColor color;
};

// Every hue, from white at the top to black at the bottom. Never pure: where a channel is 0 or 255, some modes change
// nothing.
static void FillRamp(ZBitmap& sheet, const ZRect& cell)
{
    // Right and bottom belong to the cell, as everywhere in this program: a cell of 48 pixels ends
    // at 47.
    for (int32_t y = cell.top; y <= cell.bottom; ++y)
        for (int32_t x = cell.left; x <= cell.right; ++x) {
            // In the upper half the saturation grows up to 150 with the value at 255, in the lower
            // half the value falls. A depth of 100 gives saturation 100 and value 255, a depth of
            // 400 gives saturation 150 and value 511 - 400 = 111.
            const int32_t depth = (y - cell.top) * 511 / cell.Height();
            sheet.GetRow(y)[x] = ZColor::FromHsv({uint8_t((x - cell.left) * 255 / cell.Width()),
                uint8_t(std::min(depth, 150)), uint8_t(std::min(511 - depth, 255))});
        }
}

// A disc with a soft edge on nothing, and a corner that tells where up is.
static ZBitmap MakePicture(int32_t size)
{
    ZBitmap picture(size, size);
    // What the two shapes don't cover stays transparent, so the cells also show how a function
    // treats the empty parts of a picture.
    picture.Fill({});
    ZDrawerToZBitmap drawer(&picture);
    // For a size of 20 the centre is at 10 and the radius is 9, which leaves a pixel for the soft
    // edge within the picture.
    drawer.FillCircle({size / 2, size / 2}, size / 2 - 1, ZColor::Rgb(60, 140, 220), ZBlendMode::Overlay);
    drawer.FillTriangle({0, 0}, {size / 2, 0}, {0, size / 2}, ZColor::Rgb(240, 200, 40), ZBlendMode::Overlay);
    // As a style does with its pictures, or their edges would be dark wherever they are scaled.
    picture.BleedIntoTransparent();
    return picture;
}

// Draws a table with a row for each entry of rows and a column for each blend mode. A cell is
// filled with the ramp first, then the row's function draws over it in the column's mode.
static ZBitmap DrawShapes(const Fonts& fonts)
{
    // A cell has 48 pixels, which leaves 4 between neighbours. Left and Top keep space for the
    // names of the rows and of the modes. The third mode in the third row, for example, starts at
    // x = 150 + 2 * 52 = 254 and y = 170 + 2 * 52 = 274.
    constexpr int32_t Step = 52;
    constexpr int32_t Left = 150;
    constexpr int32_t Top = 170;
    const ZBitmap picture = MakePicture(20);
    const ZAlphaMask& mask = fonts.fonts[size_t(ZStdFont::Large4)].GetGlyph('g').mask;
    // The alpha of 200 lets the ramp show through, even in a mode that would cover it with an
    // opaque colour.
    const ZColor color = ZColor::Rgb(235, 90, 40, 200);
    // The whole picture as the source, so this has to agree with the size given to MakePicture.
    const ZRect all = ZRect::OfSize(20, 20);

    // Each draws into a cell from (0, 0) to (47, 47).
    using Draw = std::function<void(ZDrawerToZBitmap&, ZPoint, ZBlendMode)>;
    // From 4 to 43 are 40 pixels, with 4 left free on each side of the cell.
    const ZRect area{4, 4, 43, 43};
    // The points go to every second corner of a pentagon, so the edges cross and the middle is
    // enclosed twice. That shows how FillPolygon fills such a place.
    const ZPointArray star{{24, 3}, {36, 43}, {4, 18}, {44, 18}, {12, 43}};
    ZPointFArray wave, flat;
    // Both curves have 41 points, one pixel apart, and swing around 24: wave between 10 and 38,
    // flat between 19 and 29. They cross wherever the sine changes its sign, so in the interval
    // graph the upper and the lower curve change places.
    for (int i = 0; i <= 40; ++i) {
        wave.push_back({4.0 + i, 24 - 14 * std::sin(i * 0.3)});
        flat.push_back({4.0 + i, 24 - 5 * std::sin(i * 0.3)});
    }
    // The functions give their shapes in the cell's own coordinates and move them by at, the
    // cell's upper left corner. The sheet's height follows from the number of entries, so a new
    // row needs nothing but its entry here.
    const struct {
        const char* name;
        Draw draw;
    } rows[] = {
        {"BitBlt",
            [&](auto& d, ZPoint at, ZBlendMode m) { d.BitBlt(ZRect{14, 14, 33, 33} + at, picture, {}, 230, m); }},
        {"PatBlt", [&](auto& d, ZPoint at, ZBlendMode m) { d.PatBlt(area + at, picture, all, 230, m); }},
        {"StretchBlt", [&](auto& d, ZPoint at, ZBlendMode m) { d.StretchBlt(area + at, picture, all, 230, m); }},
        {"StretchBltH", [&](auto& d, ZPoint at, ZBlendMode m) { d.StretchBltH(area + at, picture, all, 230, m); }},
        {"StretchBltV", [&](auto& d, ZPoint at, ZBlendMode m) { d.StretchBltV(area + at, picture, all, 230, m); }},
        {"BlitNineSlice",
            [&](auto& d, ZPoint at, ZBlendMode m) { d.BlitNineSlice(area + at, picture, all, {9, 9}, {}, 230, m); }},
        {"RotatedBlt", [&](auto& d, ZPoint at, ZBlendMode m) { d.RotatedBlt(area + at, picture, all, 0.5f, 230, m); }},
        {"StretchBltArc",
            [&](auto& d, ZPoint at, ZBlendMode m) { d.StretchBltArc(area + at, picture, all, 0.8, 4.5, 230, m); }},
        {"AlphaMask",
            [&](auto& d, ZPoint at, ZBlendMode m) {
                // Puts the glyph into the middle of the cell: one that is 20 pixels wide starts at
                // (48 - 20) / 2 = 14.
                const ZPoint corner = at + ZPoint{(48 - mask.GetWidth()) / 2, (48 - mask.GetHeight()) / 2};
                d.AlphaMask(ZRect::OfSize(mask.GetWidth(), mask.GetHeight()) + corner, mask, {}, color, m);
            }},
        {"AlignedTextOut",
            [&](auto& d, ZPoint at, ZBlendMode m) {
                d.AlignedTextOut(fonts.fonts[0], area + at, "Text in a cell", ZText_HCenter | ZText_VCenter, color, m);
            }},
        {"Line",
            [&](auto& d, ZPoint at, ZBlendMode m) {
                // A fan from the upper left corner to 4, 17, 30 and 43 on the right and the lower
                // edge. At 43 both lines end in the same corner, so the diagonal is blended twice.
                for (int32_t i = 4; i <= 43; i += 13) {
                    d.Line(ZPoint{4, 4} + at, ZPoint{43, i} + at, {color, 1, m});
                    d.Line(ZPoint{4, 4} + at, ZPoint{i, 43} + at, {color, 1, m});
                }
            }},
        {"LineF",
            [&](auto& d, ZPoint at, ZBlendMode m) {
                // The same fan as in the row above, so the two can be compared. The steps are
                // whole numbers, which a double holds exactly, so the last one at 43 isn't lost to
                // rounding.
                for (double i = 4; i <= 43; i += 13) {
                    d.LineF(ZPointF{4, 4} + at, ZPointF{43, i} + at, {color, 1, m});
                    d.LineF(ZPointF{4, 4} + at, ZPointF{i, 43} + at, {color, 1, m});
                }
            }},
        {"PolyLine", [&](auto& d, ZPoint at, ZBlendMode m) { d.PolyLine(star, {color, 1, m}, at); }},
        {"PolyLineF", [&](auto& d, ZPoint at, ZBlendMode m) { d.PolyLineF(wave, {color, 1, m}, at); }},
        {"Rectangle", [&](auto& d, ZPoint at, ZBlendMode m) { d.Rectangle(area + at, color, m); }},
        {"FillRectangle", [&](auto& d, ZPoint at, ZBlendMode m) { d.FillRectangle(area + at, color, m); }},
        {"Gradient, across",
            [&](auto& d, ZPoint at, ZBlendMode m) {
                // Runs from the row's colour to a white that is nearly transparent, so alpha and
                // colour change together.
                d.FillRectangleGradient(
                    area + at, color, ZColor::Rgb(255, 255, 255, 40), ZDrawer::Direction::LeftToRight, m);
            }},
        {"Gradient, down",
            [&](auto& d, ZPoint at, ZBlendMode m) {
                d.FillRectangleGradient(
                    area + at, color, ZColor::Rgb(255, 255, 255, 40), ZDrawer::Direction::TopToBottom, m);
            }},
        {"RoundRectangle", [&](auto& d, ZPoint at, ZBlendMode m) { d.RoundRectangle(area + at, 9, color, m); }},
        {"FillRoundRectangle", [&](auto& d, ZPoint at, ZBlendMode m) { d.FillRoundRectangle(area + at, 9, color, m); }},
        // Another shape in each column.
        {"PaintBox",
            [&](auto& d, ZPoint at, ZBlendMode m) {
                // Modes count from 1 and shapes from 0: mode 1 shows shape 0, mode 11 shows shape
                // 10, and a mode 12 would start with shape 0 again.
                d.PaintBox({area + at, m, m, 5, 10, color, Paper, color, ZGradient::Vertical,
                    ZBoxStyle::Shape((int(m) - 1) % 11)});
            }},
        {"Circle", [&](auto& d, ZPoint at, ZBlendMode m) { d.Circle(ZPoint{24, 24} + at, 18, color, m); }},
        {"FillCircle", [&](auto& d, ZPoint at, ZBlendMode m) { d.FillCircle(ZPoint{24, 24} + at, 18, color, m); }},
        {"FillTriangle",
            [&](auto& d, ZPoint at, ZBlendMode m) {
                d.FillTriangle(ZPoint{4, 4} + at, ZPoint{43, 14} + at, ZPoint{20, 43} + at, color, m);
            }},
        {"FillPolygon", [&](auto& d, ZPoint at, ZBlendMode m) { d.FillPolygon(star, color, m, at); }},
        {"Graph", [&](auto& d, ZPoint at, ZBlendMode m) { d.PaintHorizontalGraph(wave, 43, Colors(color), m, at); }},
        {"Interval graph",
            [&](auto& d, ZPoint at, ZBlendMode m) { d.PaintHorizontalIntervalGraph(wave, flat, color, m, at); }},
    };

    ZBitmap sheet(Left + ZBlendModeCount * Step, Top + int32_t(std::size(rows)) * Step);
    sheet.Fill(Paper);
    ZDrawerToZBitmap drawer(&sheet);
    const ZFont& font = fonts.fonts[0];
    // The modes run from 1 up to and including ZBlendModeCount, and the names are indexed by the
    // same number. Column positions therefore use mode - 1.
    for (int32_t mode = 1; mode <= ZBlendModeCount; ++mode) {
        ZAlphaMask name;
        // Turned counterclockwise, since a column is too narrow for a name that lies flat.
        font.RenderTextToAlphaMask(ZBlendModeNames[mode], name, true);
        // Centred over the column, with its end 8 pixels above the first row. A name 100 pixels
        // long begins at 170 - 8 - 100 = 62; one longer than 162 would be cut at the sheet's upper
        // edge.
        const ZPoint at{Left + (mode - 1) * Step + (48 - name.GetWidth()) / 2, Top - 8 - name.GetHeight()};
        drawer.AlphaMask(ZRect::OfSize(name.GetWidth(), name.GetHeight()) + at, name, {}, Ink, ZBlendMode::AlphaBlend);
    }
    for (int32_t row = 0; row < int32_t(std::size(rows)); ++row) {
        const int32_t y = Top + row * Step;
        drawer.AlignedTextOut(
            font, {0, y, Left - 8, y + 47}, rows[row].name, ZText_Right | ZText_VCenter, Ink, ZBlendMode::AlphaBlend);
        for (int32_t mode = 1; mode <= ZBlendModeCount; ++mode) {
            const ZPoint at{Left + (mode - 1) * Step, y};
            const ZRect cell = ZRect::OfSize(48, 48) + at;
            // The ramp goes straight into the pixels, without the drawer, and has to be there
            // before the row's function runs: the blend modes need something below to work on.
            FillRamp(sheet, cell);
            // Whatever a function draws beyond its cell would otherwise spoil the neighbours.
            drawer.SetClipRect(cell);
            rows[row].draw(drawer, at, ZBlendMode(mode));
            // The name of the next row and its ramps lie outside this cell, so the clipping must
            // not outlast it.
            sheet.ResetClipRect();
        }
    }
    // As on a screen, which has no use for alpha.
    sheet.SetAlpha(255);
    return sheet;
}

// Filled from the top, one section below the other.
class TextSheet {
public:
    // Draws all sections at once, so the bitmap is complete as soon as the object exists.
    explicit TextSheet(const Fonts& fonts);

    // Stands before m_drawer, which takes its address: members are constructed in the order of
    // their declaration. The height is fixed and not derived from the sections, so a section that
    // is added or grows needs a larger number here.
    ZBitmap bitmap{Width, 1210};

private:
    static constexpr int32_t Width = 1280;
    static constexpr int32_t Margin = 20;
    static constexpr int32_t Gap = 12;
    // (1280 - 2 * 20 - 3 * 12) / 4 = 301 pixels for each of the four boxes in a row.
    static constexpr int32_t ColumnWidth = (Width - 2 * Margin - 3 * Gap) / 4;
    // Latin, Greek and Cyrillic letters in one line, so a font that lacks one of these scripts
    // stands out.
    static constexpr const char16_t* Sample = u"The quick brown fox (1234) – Ταχεία αλεπού – Съешь ещё этих булок";

    void DrawKinds();
    void DrawSizes();
    void DrawSettings();
    void DrawColors();
    void DrawAlignments(uint8_t singleLine);

    const ZFont& Font(ZStdFont kind = ZStdFont::Normal) const { return m_fonts.fonts[size_t(kind)]; }
    void Write(const ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color = Ink)
    {
        m_drawer.AlignedTextOut(font, rect, text, flags, color, ZBlendMode::AlphaBlend);
    }
    void Heading(const ZString& text);
    void SampleLine(const ZString& name, const ZFont& font);
    // Draws one of four boxes side by side and gives the place for its text.
    ZRect Box(int32_t column, int32_t height, ZColor color = ZColor::Rgb(255, 255, 255));

    // Only a reference, so the fonts have to outlive the sheet.
    const Fonts& m_fonts;
    ZDrawerToZBitmap m_drawer{&bitmap};
    // Where the next thing goes. Heading and SampleLine move it on themselves; Box doesn't, since
    // boxes stand side by side, so whoever draws a row of them adds its height afterwards.
    int32_t m_top = 0;
};

// The order of the calls is the order on the sheet, as each section starts where m_top was left by
// the one before.
TextSheet::TextSheet(const Fonts& fonts)
    : m_fonts(fonts)
{
    bitmap.Fill(Paper);
    DrawKinds();
    DrawSizes();
    DrawSettings();
    DrawColors();
    Heading("Aligned and wrapped");
    DrawAlignments(0);
    Heading("Aligned on a single line, which ends at the first line feed");
    DrawAlignments(ZText_SingleLine);
}

void TextSheet::Heading(const ZString& text)
{
    // The text stands at the bottom of a strip of 27 pixels, which keeps it apart from the section
    // above. The 34 below leave 7 pixels before its own section.
    Write(Font(ZStdFont::Bold), {Margin, m_top, Width, m_top + 27}, text, ZText_Bottom, ZColor::Rgb(170, 70, 30));
    m_top += 34;
}

void TextSheet::SampleLine(const ZString& name, const ZFont& font)
{
    // Puts the name on the baseline of the sample. With an ascent of 30 for the sample and 12 for
    // the normal font, the name starts 18 pixels lower.
    const int32_t nameTop = m_top + font.GetAscent() - Font().GetAscent();
    Write(Font(), {Margin, nameTop, Width, nameTop}, name, ZText_SingleLine, ZColor::Rgb(110, 110, 120));
    Write(font, {110, m_top, Width, m_top}, Sample, ZText_SingleLine);
    // A small font still takes 16 pixels, or the names at the left, which are always in the normal
    // font, would run into each other.
    m_top += std::max(font.GetLineHeight(), 16) + 2;
}

ZRect TextSheet::Box(int32_t column, int32_t height, ZColor color)
{
    // Column 2, for example, starts at 20 + 2 * (301 + 12) = 646.
    const ZRect box = ZRect::OfSize(ColumnWidth, height) + ZPoint{Margin + column * (ColumnWidth + Gap), m_top};
    m_drawer.PaintBox(
        {.box = box, .frameColor = ZColor::Rgb(200, 200, 195), .fillColor = color, .secondFillColor = color});
    return {box.left + 6, box.top + 4, box.right - 6, box.bottom - 4};
}

void TextSheet::DrawKinds()
{
    Heading("A style's fonts");
    // The names' index is also the index into the fonts, so there must not be more names than the
    // array in Fonts has places.
    for (int kind = 0; kind < ZStdFontNames.GetCount(); ++kind)
        SampleLine(ZStdFontNames[kind], Font(ZStdFont(kind)));
}

void TextSheet::DrawSizes()
{
    Heading("The normal font at other scales of the display");
    for (const int32_t percent : {75, 125, 150, 200, 250}) {
        ZFont font;
        // A font is loaded anew for each scale, 75 % as 0.75, since the shared ones exist at one
        // scale only.
        LoadDefaultFont(font, ZStdFont::Normal, percent / 100.0);
        SampleLine(ZFormat("{0} %", percent), font);
    }
}

void TextSheet::DrawSettings()
{
    constexpr int32_t Height = 76;
    Heading("Settings of a font, long words, turned text");
    ZFont font;
    // A font of its own, because the settings below are changed and the shared fonts are constant.
    LoadDefaultFont(font, ZStdFont::Normal);
    font.upperCase = true;
    // 64 makes the one pixel that the text speaks of, so the unit is a 64th of a pixel. The
    // vertical space further down counts whole pixels.
    font.spacing = 64;
    Write(font, Box(0, Height), "Upper case, with one pixel more between the letters", 0);
    // Both settings go back before the next box, which is to show the space between lines alone.
    font.upperCase = false;
    font.spacing = 0;
    font.verticalSpace = 8;
    Write(font, Box(1, Height), u"Eight pixels more between the lines\nΟκτώ εικονοστοιχεία\nВосемь пикселей", 0);
    Write(Font(), Box(2, Height),
        u"A word that is wider than its place is cut: "
        u"Höchstfrequenzübertragungsgeschwindigkeitsbegrenzungseinstellung",
        0);

    // Three words turned one way and the same three turned the other way share the last box. Each
    // gets a strip of 48 pixels; six of them take 288 of the 289 that are left inside the box.
    ZRect place = Box(3, Height);
    for (const bool counterClockwise : {true, false})
        for (const char16_t* word : {u"Level", u"Ένταση", u"Уровень"}) {
            ZAlphaMask mask;
            Font().RenderTextToAlphaMask(word, mask, counterClockwise);
            const ZRect area{place.left, place.top, place.left + 47, place.bottom};
            m_drawer.BlitMaskFitted(area, mask, mask.GetClipRect(), 0, Ink, ZBlendMode::AlphaBlend);
            place.left = area.right + 1;
        }
    m_top += Height;
}

void TextSheet::DrawColors()
{
    constexpr int32_t Height = 40;
    const struct {
        const char* text;
        ZColor ink, ground;
        uint8_t shadow;
    } cases[] = {
        {"Light on dark", Paper, ZColor::Rgb(35, 38, 45), 0},
        {"Half transparent", ZColor::Rgb(250, 250, 245, 128), ZColor::Rgb(35, 38, 45), 0},
        {"Light, with a shadow", Paper, ZColor::Rgb(80, 125, 170), 160},
        {"Dark, with a shadow", Ink, ZColor::Rgb(170, 180, 190), 160},
    };
    Heading("Colours and shadows");
    int32_t column = 0;
    for (const auto& c : cases) {
        // The strength belongs to the drawer and not to a single call, so each case sets it, even
        // to 0. After the loop it is cleared, or the sections that follow would have shadows too.
        m_drawer.textShadowStrength = c.shadow;
        Write(Font(ZStdFont::Large1), Box(column++, Height, c.ground), c.text, ZText_HCenter | ZText_VCenter, c.ink);
    }
    m_drawer.textShadowStrength = 0;
    m_top += Height;
}

// Draws three rows of four boxes, one for each pair of a vertical and a horizontal alignment. The
// argument is a flag that is added to all of them, with 0 for wrapped text.
void TextSheet::DrawAlignments(uint8_t singleLine)
{
    const struct {
        const char* name;
        uint8_t flags;
    } across[] = {{"Left", 0}, {"Centre", ZText_HCenter}, {"Right", ZText_Right}, {"Justified", ZText_Justify}},
      down[] = {{"top", 0}, {"middle", ZText_VCenter}, {"bottom", ZText_Bottom}};
    const int32_t height = singleLine ? 50 : 116;
    // The text behind the line feed tells at a glance whether the single line really ends there.
    const ZString rest = singleLine
        ? u"\nThis is not drawn."
        : u": a line is broken at the last space that fits. Το κείμενο συνεχίζεται από κάτω. "
          u"И так до конца абзаца.\nA new paragraph begins here.";
    for (const auto& vertical : down) {
        for (int32_t column = 0; column < std::ssize(across); ++column)
            Write(Font(), Box(column, height), ZString(across[column].name) + ", " + vertical.name + rest,
                across[column].flags | vertical.flags | singleLine);
        m_top += height + Gap;
    }
    // Heading brings its own space, so the gap after the last row is taken back. Wrapped, the
    // three rows take 3 * 116 + 2 * 12 = 372 pixels.
    m_top -= Gap;
}

// Ends with 2 for a wrong number of arguments, with 1 when a ZException stops the drawing or
// saving, and with 0 otherwise. The shapes are saved before the texts are drawn, so the first file
// may exist after a failure.
int main(int argc, char** argv)
{
    if (argc != 3) {
        std::fprintf(stderr, "usage: drawsheet SHAPES.png TEXTS.png\n");
        return 2;
    }
    try {
        const Fonts fonts;
        DrawShapes(fonts).SavePngFile(ZString::FromUtf8(argv[1]));
        TextSheet(fonts).bitmap.SavePngFile(ZString::FromUtf8(argv[2]));
    } catch (const ZException& exception) {
        std::fprintf(stderr, "%s\n", exception.GetMessage().ToUtf8().c_str());
        return 1;
    }
    return 0;
}
