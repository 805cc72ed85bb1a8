/*
 * Finds texts and icons by drawing them as masks and searching a screenshot of the front window
 * for them, then clicks or types there. A label goes from FindAll, which draws the masks, through
 * FindMask, which compares pixels, and comes back as points on the screen. Nothing is remembered
 * between searches: WaitUntil repeats them on new pictures until one succeeds or a minute has
 * passed. Actions that close a window go through End, which returns only when that window is gone.
 */
#include "apps/manager/window/testing/screen_user.h"
#include "data/file/file.h"
#include "foundation/text/format.h"
#include "gui/draw/text/text_layout.h"
#include <algorithm>
#include <bit>
#include <cmath>
#include <gtest/gtest.h>
#include <thread>

using namespace std::chrono_literals;
using platform::window::testing::Screenshot;

namespace {

// Differences in the green channel: the least between a label and its ground, the least for an enabled label, and the
// most between a pixel and its prediction.
constexpr int32_t LeastContrast = 50;
// Lies above LeastContrast so that a greyed label is neither clickable nor gone: at a contrast of
// 80 Locate goes on waiting for it, and so does SeesNo.
constexpr int32_t EnabledContrast = 110;
// Must stay below LeastContrast. Otherwise bare ground could pass where the mask has a full
// stroke.
constexpr int32_t Tolerance = 20;

ZAlphaMask RenderText(const ZString& text, const ZFont& font, bool standsAlone)
{
    // Wider than a blank, and no wider than the gap between a text and its icon.
    const int32_t margin = standsAlone ? font.GetTextWidth(u" ") + 3 : 0;
    // The margin on both sides is part of the mask and must match as bare ground, so a
    // neighbouring letter spoils the match. With a text 30 wide and a blank of 4, the margin is 7
    // and the mask 44 wide.
    ZAlphaMask mask(font.GetTextWidth(text) + 2 * margin, font.GetLineHeight());
    // Unlike the mask's DrawText, a drawer blends glyphs that overlap.
    ZStringTextSource source(text, font);
    ZTextLayout layout(mask.GetClipRect(), source, ZText_SingleLine | ZText_HCenter);
    for (ZLayoutItem glyph; layout.NextGlyph(glyph);)
        for (int32_t y = 0; glyph.mask && y < glyph.mask->GetHeight(); ++y)
            for (int32_t x = 0; x < glyph.mask->GetWidth(); ++x)
                if (const ZPoint at = glyph.maskPosition + ZPoint{x, y}; mask.GetClipRect().Contains(at)) {
                    uint8_t& coverage = mask.GetRow(at.y)[at.x];
                    // Covers only what is still open, so overlaps can't overflow the byte: 128
                    // over 128 gives 128 + 127 * 128 / 255 = 191, where a plain sum would wrap to
                    // 0.
                    coverage += uint8_t((255 - coverage) * glyph.mask->GetRow(y)[x] / 255);
                }
    return mask;
}

// The middles of all places where the picture shows the mask, in any one colour on any plain ground. The mask's first
// pixel must be blank.
std::vector<ScreenUser::Point> FindMask(const Screenshot& picture, const ZAlphaMask& mask, int32_t leastContrast)
{
    const int32_t width = mask.GetWidth(), height = mask.GetHeight();
    // Read as one run of width * height bytes, so the rows must follow each other without padding.
    // Some pixel must have ink, since the fullest coverage is a divisor below.
    const uint8_t* coverage = mask.GetRow(0);
    const auto fullest = int32_t(std::max_element(coverage, coverage + width * height) - coverage);
    // The same pixel counted in the picture's rows: in a mask 10 wide, index 23 is row 2, column
    // 3, and in a picture 400 wide that is offset 803.
    const int32_t inkOffset = fullest / width * picture.size.width + fullest % width;
    const auto green = [](const uint32_t* pixel) { return int32_t(*pixel >> 8 & 0xFF); };
    const auto fits = [&](const uint32_t* corner) {
        const int32_t ground = green(corner);
        const int32_t ink = green(corner + inkOffset) - ground;
        // Scales the contrast up to full coverage: at coverage 204 a difference of 40 counts as
        // 50. The sign is ignored, so light text on dark fits too, and plain ground is rejected
        // before the loop.
        if (std::abs(ink) * 255 < leastContrast * coverage[fullest])
            return false;
        for (int32_t y = 0; y < height; ++y)
            for (int32_t x = 0; x < width; ++x) {
                // With ground 240 and ink -200 at a fullest coverage of 250, a pixel of coverage
                // 125 should be 140, and 120 to 160 will pass.
                const int32_t predicted = ground + ink * coverage[y * width + x] / coverage[fullest];
                if (std::abs(green(corner + y * picture.size.width + x) - predicted) > Tolerance)
                    return false;
            }
        return true;
    };
    std::vector<ScreenUser::Point> places;
    for (int32_t y = 0; y + height <= picture.size.height; ++y)
        for (int32_t x = 0; x + width <= picture.size.width; ++x)
            if (fits(picture.pixels.data() + y * picture.size.width + x))
                places.push_back({x + width / 2, y + height / 2});
    return places;
}

ZString Describe(const ScreenUser::Label& label)
{
    const auto* text = std::get_if<ZString>(&label);
    return text ? ZFormat("\"{0}\"", *text) : ZFormat("icon {0}", int32_t(std::get<ZStdIcon>(label)));
}

}

void ScreenUser::WaitUntil(const ZString& what, const std::function<bool()>& condition)
{
    // The condition is tested before the clock, so one that already holds returns without a sleep.
    for (const auto end = std::chrono::steady_clock::now() + 1min; !condition(); std::this_thread::sleep_for(20ms))
        if (std::chrono::steady_clock::now() > end)
            throw std::runtime_error(("Waited in vain for " + what + ". " + SaveFrontWindow()).ToUtf8());
}

ZString ScreenUser::SaveFrontWindow() const
{
    const std::optional<Shown> window = GetFrontWindow();
    if (!window)
        return "No window is shown.";
    const Screenshot picture = m_display.screenshot(window->area);
    ZBitmap bitmap(picture.size.width, picture.size.height);
    std::ranges::transform(
        picture.pixels, bitmap.GetRow(0), [](uint32_t pixel) { return std::bit_cast<ZColor>(pixel); });
    // Named after the running test, so this must be called within one, and a later failure in the
    // same test overwrites the picture.
    const ZString path
        = ZFile::NormalizePath(ZString(testing::UnitTest::GetInstance()->current_test_info()->name()) + ".png");
    bitmap.SavePngFile(path);
    return "The front window's picture is " + path;
}

std::optional<ScreenUser::Shown> ScreenUser::GetFrontWindow() const
{
    const std::vector<Shown> windows = m_display.windows();
    return windows.empty() ? std::nullopt : std::optional(windows.back());
}

std::vector<ScreenUser::Point> ScreenUser::FindAll(const Label& label, Match match)
{
    std::vector<ZAlphaMask> masks;
    if (const auto* text = std::get_if<ZString>(&label)) {
        // The caller doesn't say which font a label has, so each of these is tried. A place may be
        // found twice, which doesn't matter to callers that take the nearest or ask whether there
        // is one.
        for (const ZStdFont font : {ZStdFont::Normal, ZStdFont::Bold, ZStdFont::Large1, ZStdFont::Large2})
            masks.push_back(RenderText(*text, m_style.GetFont(font, nullptr, 0), match != Match::Words));
    } else {
        masks.push_back(m_style.GetStdIcon(std::get<ZStdIcon>(label)));
    }
    // Having no window is no error: Locate and Reads go on waiting, while SeesNo takes the label
    // as gone.
    const std::optional<Shown> window = GetFrontWindow();
    if (!window)
        return {};
    const Screenshot picture = m_display.screenshot(window->area);
    std::vector<Point> places;
    for (const ZAlphaMask& mask : masks)
        for (const Point place :
            FindMask(picture, mask, match == Match::EnabledLabel ? EnabledContrast : LeastContrast))
            places.push_back(place + window->area.position());
    return places;
}

ScreenUser::Point ScreenUser::Locate(const Label& label, Point near)
{
    std::vector<Point> places;
    // Keeps the places of the last search, which can't be empty once WaitUntil returns; min needs
    // at least one.
    WaitUntil(Describe(label), [&] { return !(places = FindAll(label, Match::EnabledLabel)).empty(); });
    return std::ranges::min(places, {}, [&](Point place) { return std::hypot(place.x - near.x, place.y - near.y); });
}

void ScreenUser::SeesNo(const Label& label)
{
    WaitUntil("the end of " + Describe(label), [&] { return FindAll(label, Match::Label).empty(); });
}

void ScreenUser::Reads(const ZString& words)
{
    WaitUntil(Describe(words), [&] { return !FindAll(words, Match::Words).empty(); });
}

void ScreenUser::WaitForFocus()
{
    WaitUntil("the keyboard focus", [&] { return GetFrontWindow().value_or(Shown()).hasFocus; });
}

void ScreenUser::Type(std::u32string_view text)
{
    WaitForFocus();
    m_display.type(text);
}

void ScreenUser::Press(platform::window::Key key, platform::window::Modifiers modifiers)
{
    WaitForFocus();
    m_display.pressKey(key, modifiers);
}

void ScreenUser::WaitForBox(const ZString& words)
{
    WaitUntil("a box with " + Describe(words), [&] {
        // The title is tested first, so the same words in an ordinary window don't count as a box.
        const std::string title = GetFrontWindow().value_or(Shown()).title;
        return (title == "Information" || title == "Question" || title == "Error")
            && !FindAll(words, Match::Words).empty();
    });
}

void ScreenUser::Answer(const ZString& words, const ZString& button)
{
    WaitForBox(words);
    EndWith(button);
}

void ScreenUser::Answer(const ZString& words, platform::window::Key key)
{
    WaitForBox(words);
    End([&] { Press(key); });
}

void ScreenUser::EndWith(const ZString& button)
{
    const Point place = Locate(button);
    End([&] { m_display.click(place); });
}

void ScreenUser::End(const std::function<void()>& act)
{
    // Taken before the act, since another window may be in front afterwards. The id tells apart
    // two boxes with the same title.
    const Shown window = GetFrontWindow().value();
    act();
    WaitUntil("the end of the window " + ZString::FromUtf8(window.title),
        [&] { return std::ranges::count(m_display.windows(), window.id, &Shown::id) == 0; });
    // The toolkit ignores presses for 100 ms, counted from before the window vanishes.
    std::this_thread::sleep_for(100ms);
}
