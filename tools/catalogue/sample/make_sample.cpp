// Makes the sources of the sample catalogue in a folder: the addons, their pictures, and the web pages.
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/tree/tree_file.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "gui/raster/drawer_to_bitmap.h"
#include "gui/style/settings.h"
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <random>

namespace {

// The folder is made first, so callers can name files in folders that don't exist yet.
void Save(const ZString& path, std::string_view content)
{
    ZFile::CreatePath(GetDirectory(path));
    ZAtomicFileStream file(path);
    file.Write(content.data(), int64_t(content.size()));
    file.Commit(ZDurability::System);
}

// --- Sounds ---

constexpr int32_t SampleRate = 48000;
// A full turn in radians. The sounds count their phase in turns, as frequency times time, and
// multiply by this just before taking the sine.
constexpr double Turn = 2 * std::numbers::pi;
using Sound = std::vector<double>;

// The function gets the time in seconds, and a new random number between -1 and 1.
template <class Function> Sound Render(double seconds, Function&& function)
{
    // Each call starts from the default seed, so the noise is the same in every run and the files
    // don't change without need.
    std::minstd_rand random;
    // A part of a sample is cut off. 5 seconds give 240000 samples.
    Sound sound(size_t(seconds * SampleRate));
    // The samples are computed strictly in order, one call for each. HiHat counts on this, as its
    // function remembers the previous random number.
    for (size_t i = 0; i < sound.size(); ++i)
        sound[i] = function(double(i) / SampleRate, 2.0 * double(random()) / double(random.max()) - 1);
    return sound;
}

// Mono, 16 bits.
void SaveWave(const ZString& path, const Sound& sound)
{
    std::string bytes;
    // Appends the lowest bytes of a number, the least significant first, as WAVE files want it.
    // 48000 is BB80 in hexadecimal and is written in 4 bytes as 80 BB 00 00. Negative samples come
    // out as two's complement.
    const auto add = [&](int64_t number, int size) {
        for (int i = 0; i < size; ++i)
            bytes += char(number >> 8 * i);
    };
    const int64_t size = 2 * int64_t(sound.size());
    bytes += "RIFF";
    // This size counts all that follows it: 4 bytes for WAVE, 24 for the format chunk, 8 for the
    // head of the data chunk, and the samples.
    add(36 + size, 4);
    bytes += "WAVEfmt ";
    // The format chunk: its length of 16 bytes, PCM, one channel, samples per second, bytes per
    // second, bytes per sample, bits per sample. The order and the lengths are fixed by the file
    // format.
    for (const auto& [number, length] :
        {std::pair{16, 4}, {1, 2}, {1, 2}, {SampleRate, 4}, {2 * SampleRate, 4}, {2, 2}, {16, 2}})
        add(number, length);
    bytes += "data";
    add(size, 4);
    // Without the clamp a sample beyond 1 would lose its upper bits and jump to the other sign. 1
    // becomes 32767 and -1 becomes -32767.
    for (const double sample : sound)
        add(std::lround(std::clamp(sample, -1.0, 1.0) * 32767), 2);
    Save(path, bytes);
}

// A skin whose pitch falls from the first frequency to the last, with some rattle.
Sound Drum(double firstHz, double lastHz, double decaySeconds, double rattle)
{
    constexpr double FallSeconds = 0.03;
    // After 8 decay times the level is down to about 0.0003, so the sound can end there without a
    // click.
    return Render(8 * decaySeconds, [=](double time, double noise) {
        // The phase is the integral of a frequency that falls exponentially; putting the momentary
        // frequency straight into the sine would give a wrong pitch. With 160 and 48 Hz the pitch
        // starts at 160 Hz, is about 89 Hz after 0.03 seconds, and settles at 48 Hz.
        const double turns = lastHz * time + (firstHz - lastHz) * FallSeconds * (1 - std::exp(-time / FallSeconds));
        return 0.9 * std::exp(-time / decaySeconds) * std::lerp(std::sin(Turn * turns), noise, rattle);
    });
}

Sound HiHat(double decaySeconds)
{
    // The difference between neighbouring random numbers weakens the low frequencies and leaves a
    // hiss. It lies between -2 and 2, so the factor 0.3 keeps the sound within 0.6 and nothing is
    // clipped.
    return Render(8 * decaySeconds, [=, last = 0.0](double time, double noise) mutable {
        return 0.3 * std::exp(-time / decaySeconds) * (noise - std::exchange(last, noise));
    });
}

// --- Pictures ---

// Twice the size of a tile's picture, so that it stays sharp on a scaled desktop.
constexpr int32_t Width = 560;
constexpr int32_t Height = 228;

// Calls paint once, after the background and before saving. Callers rely on that, as some of them
// also collect presets or save sounds while they paint.
template <class Paint> void SavePicture(const ZString& path, Paint&& paint)
{
    ZBitmap picture(Width, Height);
    ZDrawerToZBitmap drawer(&picture);
    drawer.FillRectangleGradient(ZRect::OfSize(Width, Height), ZColor::Rgb(40, 46, 58), ZColor::Rgb(20, 23, 30),
        ZDrawer::Direction::TopToBottom, ZBlendMode::Copy);
    paint(drawer);
    picture.SavePngFile(path);
}

// Each column shows the lowest and the highest sample of its share of the sound.
void PaintWaveform(ZDrawer& drawer, const ZRect& area, const Sound& sound, ZColor color)
{
    // The loudest sample, whatever its sign, sets the scale, so quiet sounds fill the area too. It
    // is a divisor, so the sound must not be all silence.
    const double peak = std::abs(std::ranges::max(sound, {}, [](double sample) { return std::abs(sample); }));
    // The peak lands on the top of the area, 0 in the middle and the negative peak at the bottom,
    // as y grows downwards.
    const auto getY
        = [&](double sample) { return area.top + int32_t(std::lround((1 - sample / peak) * area.Height() / 2)); };
    for (int32_t x = 0; x < area.Width(); ++x) {
        // Multiplying before dividing makes each share end where the next one begins, so no sample
        // is skipped. 1000 samples on 80 columns give 0 to 12, then 12 to 25. The sound needs at
        // least as many samples as there are columns, or a share would be empty and have no lowest
        // sample.
        const auto [low, high] = std::minmax_element(sound.begin() + x * std::ssize(sound) / area.Width(),
            sound.begin() + (x + 1) * std::ssize(sound) / area.Width());
        // The extra row at the top keeps the line visible where both samples fall on the same
        // height.
        drawer.FillRectangle(
            {area.left + x, getY(*high) - 1, area.left + x, getY(*low)}, color, ZBlendMode::AlphaBlend);
    }
}

// --- Addons ---

void MakeColours(const ZString& folder)
{
    constexpr uint8_t hues[] = {0, 20, 38, 100, 145, 195};
    constexpr std::pair<uint8_t, uint8_t> shades[] = {{90, 255}, {170, 240}, {215, 195}, {225, 130}};
    // Filled while the picture is painted, so it is complete only after SavePicture.
    ZXmlItem presets("presets");
    SavePicture(folder + "/colours.png", [&](ZDrawer& drawer) {
        for (int32_t column = 0; column < std::ssize(hues); ++column) {
            for (int32_t row = 0; row < std::ssize(shades); ++row) {
                const ZColor color = ZColor::FromHsv({hues[column], shades[row].first, shades[row].second});
                // Six columns and four rows fill the picture evenly: the last column starts at 456
                // and leaves 26 at the right, the last row starts at 166 and leaves 22 below.
                // Another hue or shade needs new distances.
                drawer.FillRoundRectangle(
                    ZRect::OfSize(78, 40) + ZPoint{26 + 86 * column, 22 + 48 * row}, 8, color, ZBlendMode::AlphaBlend);
                // Taken from the very colour that is painted, so picture and presets can't differ.
                // The presets run down each column in turn.
                presets.AddSubItem("preset").SetAttribute("value", color.ToHexText());
            }
        }
    });
    ZFile::CreatePath(folder + "/colours");
    SaveXmlToFile(presets, folder + "/colours/Presets.xml");
}

// A window with a panel, two lines of text and two buttons.
void PaintScheme(ZDrawer& drawer, ZPoint position, const ZPalette& palette)
{
    // Painted in this order, so the window has to come first and the panel before the text on it.
    const std::pair<ZRect, ZColor> shapes[]
        = {{{0, 0, 121, 85}, palette.window}, {{8, 8, 113, 51}, palette.panel}, {{16, 18, 79, 25}, palette.text},
            {{16, 34, 55, 41}, palette.edge}, {{8, 60, 56, 77}, palette.control}, {{65, 60, 113, 77}, palette.accent}};
    for (const auto& [rect, color] : shapes)
        drawer.FillRoundRectangle(rect + position, 4, color, ZBlendMode::AlphaBlend);
}

void MakeSchemes(const ZString& folder)
{
    constexpr struct {
        const char* name;
        bool invert;
        // In the order of the main colours; those left out are the style's own.
        const char16_t* colors[ZStyleSettings::MainColorCount];
    } schemes[] = {
        {"Harbor", false, {}},
        {"Deep water", false, {u"6CC4FF", u"F0F6FC", u"152030", u"A8CCFF22", u"0C1420"}},
        {"Valve", false, {u"FFB454", u"FAF4EC", u"241E19", u"F0D8BC1E", u"171310"}},
        {"Dusk", false, {u"C9A8FF", u"F6F3FC", u"201B2C", u"D4C4FF20", u"15111E"}},
        {"High contrast", false, {u"FFE14D", u"FFFFFF", u"101010", u"FFFFFF30", u"000000"}},
        {"Harbor light", true, {}},
        {"Paper", true, {u"8A3410", u"120D08", u"FFFCF5", u"4A32141C", u"F4EEE1"}},
        {"Daylight", true, {u"0B4CA8", u"080C14", u"FFFFFF", u"12367A1C", u"EBF1FA"}},
    };
    ZXmlItem presets("presets");
    SavePicture(folder + "/schemes.png", [&](ZDrawer& drawer) {
        for (int32_t place = 0; const auto& scheme : schemes) {
            ZStyleSettings settings(scheme.invert);
            // The first null ends the list, so a scheme can leave out colours only at its end. One
            // without any keeps all the colours that the style has for its value of invert.
            for (size_t i = 0; i < settings.mainColors.size() && scheme.colors[i]; ++i)
                settings.mainColors[i] = ZColor::FromHexText(scheme.colors[i]);
            ZXmlItem& preset = presets.AddSubItem("preset");
            preset.SetAttribute("name", scheme.name);
            settings.Write(preset);
            // Four schemes to a row: number 5 goes to column 1 of row 1, at 154, 118. The eight
            // schemes fill both rows.
            PaintScheme(drawer, {24 + 130 * (place % 4), 24 + 94 * (place / 4)}, ZPalette(settings));
            ++place;
        }
    });
    ZFile::CreatePath(folder + "/schemes");
    SaveXmlToFile(presets, folder + "/schemes/Presets.xml");
}

void MakeSignals(const ZString& folder)
{
    // 18 decibels below full scale, an amplitude of about 0.126.
    const double level = std::pow(10.0, -18.0 / 20);
    // A sweep's frequency is multiplied by the same factor in each second.
    const auto getSweep = [](double time, double firstHz, double growth) {
        // The phase is again an integral, here of a frequency that grows exponentially. The growth
        // is a divisor and must not be 0.
        return std::sin(Turn * firstHz * std::expm1(growth * time) / growth);
    };
    const ZString samples = folder + "/signals/Samples/Test signals/";
    SaveWave(samples + "Sine 1 kHz.wav",
        Render(5, [&](double time, double) { return level * std::sin(Turn * 1000 * time); }));
    // The growth is chosen to multiply the frequency by 1000 in 10 seconds, so the sweep runs from
    // 20 Hz to 20 kHz.
    SaveWave(samples + "Sweep.wav",
        Render(10, [&](double time, double) { return level * getSweep(time, 20, std::log(1000.0) / 10); }));
    SaveWave(samples + "White noise.wav", Render(5, [&](double, double noise) { return level * noise; }));
    // Only the first sample has the time 0 exactly, so a single sample is at full scale and
    // silence follows.
    SaveWave(samples + "Impulse.wav", Render(2, [](double time, double) { return time == 0 ? 1.0 : 0.0; }));

    SavePicture(folder + "/signals.png", [&](ZDrawer& drawer) {
        const ZColor grid = ZColor::Rgb(255, 255, 255, 22);
        // The curve below starts on the first of these lines, at 24, and is 512 wide, which makes
        // eight fields of 64.
        for (int32_t x = 24; x < Width; x += 64)
            drawer.FillRectangle({x, 0, x + 1, Height}, grid, ZBlendMode::AlphaBlend);
        // The third line falls at 113, next to the middle of the picture, around which the curve
        // swings.
        for (int32_t y = 17; y < Height; y += 48)
            drawer.FillRectangle({0, y, Width, y + 1}, grid, ZBlendMode::AlphaBlend);
        // A round pen, moved along the curve in small steps.
        for (double time = 0; time < 1; time += 1.0 / 20000)
            drawer.FillCircle(
                {24 + int32_t(512 * time), Height / 2 - int32_t(std::lround(72 * getSweep(time, 1.6, 3.1)))}, 2,
                ZColor::Rgb(90, 200, 250), ZBlendMode::AlphaBlend);
    });
}

void MakeKit(const ZString& folder)
{
    const struct {
        const char* path;
        // Rendered once, and used for both the file and the waveform.
        Sound sound;
        ZColor color;
    } drums[] = {
        {"kit/Pocket kit/Kick.wav", Drum(160, 48, 0.09, 0.01), ZColor::Rgb(250, 120, 80)},
        {"kit/Pocket kit/Snare.wav", Drum(260, 185, 0.05, 0.55), ZColor::Rgb(250, 200, 80)},
        {"kit/Pocket kit/Closed hi-hat.wav", HiHat(0.015), ZColor::Rgb(120, 220, 150)},
        {"kit2/Pocket kit/Open hi-hat.wav", HiHat(0.12), ZColor::Rgb(90, 200, 250)},
        {"kit2/Pocket kit/Tom.wav", Drum(170, 105, 0.11, 0.03), ZColor::Rgb(190, 150, 250)},
    };
    SavePicture(folder + "/kit.png", [&](ZDrawer& drawer) {
        // Five pads of 96 with a distance of 104: the last one starts at 440 and ends at 536,
        // which leaves the same margin of 24 as at the left.
        ZRect pad = ZRect::OfSize(96, 180) + ZPoint{24, 24};
        for (const auto& drum : drums) {
            SaveWave(folder + u'/' + drum.path, drum.sound);
            drawer.FillRoundRectangle(pad, 10, ZColor::Rgb(255, 255, 255, 18), ZBlendMode::AlphaBlend);
            // Only the first half is shown, which is four decay times. By then the level is below
            // 2 percent, and the rest would look like a flat line.
            PaintWaveform(drawer, {pad.left + 8, pad.top + 20, pad.right - 8, pad.bottom - 20},
                Sound(drum.sound.begin(), drum.sound.begin() + std::ssize(drum.sound) / 2), drum.color);
            pad = pad + ZPoint{104, 0};
        }
    });
}

// --- Web pages ---

// The text is HTML.
void SavePage(const ZString& folder, const ZString& title, const ZString& text)
{
    // The title is plain text and is escaped here, once for both places. The text is inserted as
    // it stands, so callers must escape what isn't HTML.
    const ZString heading = EscapeXmlText(title);
    const ZString page = "<!DOCTYPE html>\n<meta charset=\"utf-8\">\n<title>" + heading
        + " - Corvinta</title>\n"
          "<body style=\"font: 18px/1.5 sans-serif; max-width: 36em; margin: 4em auto; background: #1c2028; color: "
          "#e4e8f0\">\n"
          "<h1>"
        + heading + "</h1>\n<p>" + text + "</p>\n</body>\n";
    Save(folder + "/index.html", page.ToUtf8());
}

void MakePages(const ZXmlItem& description, const ZString& site)
{
    for (const ZXmlItem& category : description.SubItems("category")) {
        for (const ZXmlItem& item : category.SubItems("item")) {
            const ZString name = item.GetAttributeText("name");
            // The description of an item is plain text, unlike an addon's below, which is HTML
            // already. The text sits within one paragraph, so a second one is added by closing the
            // first.
            SavePage(site + u'/' + name, name,
                EscapeXmlText(item.GetAttributeText("about"))
                    + "</p>\n<p>To install it, click its tile in ZHarborkeep and then INSTALL / CHANGE. Let your music "
                      "program "
                      "scan for new plug-ins, and it appears as VST3 and as VST.");
        }
    }
    // The address is joined to the folder without a separator, so it has to bring its own slash at
    // the front.
    for (const ZXmlItem& addon : description.SubItems("addon"))
        SavePage(site + addon.GetAttributeText("www"), addon.GetAttributeText("name"),
            addon.GetValue().ToText() + "</p>\n<p>ZHarborkeep installs it from its tab for addons.");
}

}

int main(int argumentCount, char** arguments)
{
    if (argumentCount != 3) {
        std::fputs(
            "make-sample DESCRIPTION FOLDER\n\nMakes the addons, pictures and web pages of the sample catalogue.\n",
            stderr);
        return 2;
    }
    try {
        const ZString folder = ZString::FromFileName(arguments[2]);
        // The pictures go straight into this folder, so it must exist before the first of them is
        // saved.
        ZFile::CreatePath(folder);
        MakeColours(folder);
        MakeSchemes(folder);
        MakeSignals(folder);
        MakeKit(folder);
        // The description is read last, so an error in it is reported only after sounds and
        // pictures are made.
        MakePages(LoadCheckedFromFile(ZString::FromFileName(arguments[1])), folder + "/site");
        return 0;
    } catch (const ZException& exception) {
        std::fprintf(stderr, "%s\n", exception.GetMessage().ToUtf8().c_str());
        return 1;
    }
}
