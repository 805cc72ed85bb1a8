// Links: gui_raster PkgConfig::pixman
#include "bench/compare.h"
#include "data/file/file.h"
#include "gui/draw/text/default_fonts.h"
#include "gui/draw/text/font_scan.h"
#include "gui/raster/drawer_to_bitmap.h"
#include <filesystem>
#include <pixman.h>

// Text on a page: we break lines, place the letters and draw them; pixman gets letters that are placed already.
static void CompareText(const char* job, const ZFont& font, const ZString& text, const ZRect& place, int32_t repeats)
{
    ZBitmap ours(1000, 1000), theirs(1000, 1000);
    const ZColor color = ZColor::Rgb(20, 40, 80);
    ZDrawerToZBitmap drawer(&ours);

    // pixman takes 16 bits a channel. Multiplying by 257 repeats the byte, so 20 becomes 0x1414
    // and 255 would become 0xFFFF. As the colour is opaque, it needs no multiplication by its
    // alpha.
    const pixman_color_t value{20 * 257, 40 * 257, 80 * 257, 0xFFFF};
    pixman_image_t* const solid = pixman_image_create_solid_fill(&value);
    // The image draws straight into the bitmap's own memory, so "theirs" must outlive it. A row is
    // 1000 pixels of 4 bytes, hence 4000.
    pixman_image_t* const target
        = pixman_image_create_bits(PIXMAN_x8r8g8b8, 1000, 1000, reinterpret_cast<uint32_t*>(theirs.GetPixels()), 4000);
    pixman_glyph_cache_t* const cache = pixman_glyph_cache_create();
    // pixman accepts new glyphs only while the cache is frozen, and the pointers in "glyphs" stay
    // valid because nothing is evicted until the thaw.
    pixman_glyph_cache_freeze(cache);
    std::vector<pixman_glyph_t> glyphs;
    ZStringTextSource source(text, font);
    ZTextLayout layout(place, source, 0);
    for (ZLayoutItem item; layout.NextGlyph(item);) {
        if (!item.mask)
            continue;
        // The address of the mask is the key, so a letter that comes again with the same mask is
        // put into the cache once.
        void* const key = const_cast<ZAlphaMask*>(item.mask);
        const void* glyph = pixman_glyph_cache_lookup(cache, key, nullptr);
        if (!glyph) {
            const ZAlphaMask& mask = *item.mask;
            // Without memory of ours, pixman allocates the image and chooses the distance between
            // rows, a multiple of four bytes: a mask 5 wide gets rows of 8. The copy below
            // therefore goes row by row.
            pixman_image_t* const image
                = pixman_image_create_bits(PIXMAN_a8, mask.GetWidth(), mask.GetHeight(), nullptr, 0);
            for (int32_t y = 0; y < mask.GetHeight(); ++y)
                std::copy_n(mask.GetRow(y), mask.GetWidth(),
                    reinterpret_cast<uint8_t*>(pixman_image_get_data(image)) + y * pixman_image_get_stride(image));
            glyph = pixman_glyph_cache_insert(cache, key, nullptr, 0, 0, image);
            // The cache has made its own copy, so our reference can go.
            pixman_image_unref(image);
        }
        glyphs.push_back({item.maskPosition.x, item.maskPosition.y, glyph});
    }

    const auto drawOurs = [&] {
        for (int32_t i = 0; i < repeats; ++i)
            drawer.AlignedTextOut(font, place, text, 0, color, ZBlendMode::AlphaBlend);
        return glyphs.size();
    };
    const auto drawTheirs = [&] {
        for (int32_t i = 0; i < repeats; ++i)
            pixman_composite_glyphs_no_mask(
                PIXMAN_OP_OVER, solid, target, 0, 0, 0, 0, cache, int(glyphs.size()), glyphs.data());
        return glyphs.size();
    };
    // Each side draws once before the comparison. The timed runs blend the text over itself many
    // times, which would change the soft edges.
    drawer.AlignedTextOut(font, place, text, 0, color, ZBlendMode::AlphaBlend);
    pixman_composite_glyphs_no_mask(
        PIXMAN_OP_OVER, solid, target, 0, 0, 0, 0, cache, int(glyphs.size()), glyphs.data());
    // Green stands for all channels, and a difference of up to 3 passes as rounding. Index 25,310
    // is reported as 310, 25.
    for (int32_t i = 0; i < 1000 * 1000; ++i)
        if (std::abs(ours.GetPixels()[i].green - theirs.GetPixels()[i].green) > 3) {
            std::printf("%s: the pictures differ at %d, %d\n", job, i % 1000, i / 1000);
            std::exit(1);
        }
    CompareSpeed(job, "pixman, placed glyphs", drawOurs, drawTheirs);

    // pixman wants the cache thawed before it is destroyed.
    pixman_glyph_cache_thaw(cache);
    pixman_glyph_cache_destroy(cache);
    pixman_image_unref(target);
    pixman_image_unref(solid);
}

// What a start costs when nothing has changed, beside the walk through the folders alone.
static void CompareFontScan()
{
    const std::string cacheFolder = (std::filesystem::temp_directory_path() / "text_draw_bench").string();
    std::filesystem::create_directories(cacheFolder);
    const auto scan = [&] {
        return ZSystemFonts({"/usr/share/fonts"}, ZString::FromFileName(cacheFolder)).EnsureSystemFonts().size();
    };
    // Fills the cache, so that the timed scans find it full.
    const size_t count = scan();
    CompareSpeed("Font scan, full cache", "std::filesystem, walk alone", scan, [&] {
        size_t files = 0;
        for (const auto& entry : std::filesystem::recursive_directory_iterator("/usr/share/fonts"))
            files += entry.is_regular_file();
        // The walk counts files and the scan counts fonts, so the walk returns the scan's number
        // to give the same result. Testing "files" keeps the walk in use.
        return files ? count : 0;
    });
    std::filesystem::remove_all(cacheFolder);
}

int main()
{
    ZFont font, large;
    LoadDefaultFont(font, ZStdFont::Normal);
    LoadDefaultFont(large, ZStdFont::Large4, 2);

    const ZString sentence = u"Attack and release follow the programme. Ταχύτητα και ένταση. Громкость и частота. ";
    // Whole sentences of 83 characters are added, so the page gets 121 of them, 10,043 characters.
    ZString page;
    while (page.Length() < 10000)
        page += sentence;
    CompareText("Text of 10,000 letters", font, page, {0, 0, 999, 999}, 1);
    CompareText("1,000 labels of 9 letters", font, "Threshold", {5, 5, 200, 30}, 1000);
    CompareText("1,000 titles of 9 letters, 56 pixels", large, "Threshold", {5, 5, 400, 90}, 1000);
    CompareFontScan();
}
