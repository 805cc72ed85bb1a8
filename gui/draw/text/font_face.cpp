/*
 * Opens font files with FreeType and renders their characters into masks. Both constructors put
 * the file's bytes into m_content and leave the rest to Load, which opens the face, makes up a
 * missing style and sets the size. GetGlyph finds rendered glyphs without a lock; for a new one
 * AddGlyph takes the one mutex that guards FreeType, renders, and publishes the glyph through an
 * atomic pointer. GetShared remembers its faces by weak pointers, so a face goes with its last
 * user.
 */
#include "gui/draw/text/font_face.h"
#include "data/file/file_stream.h"
#include "data/file/system_path.h"
#include "foundation/text/fold.h"
#include <algorithm>
#include <cmath>
#include <cstring>
#include <ft2build.h>
#include <mutex>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace {

// FreeType is entered by one thread at a time: each glyph comes here once only.
struct FreeType {
    FreeType() { FT_Init_FreeType(&library); }

    // The object is never destroyed, because a face that is closed late in the program's end still
    // needs the library and the mutex.
    static FreeType& Get()
    {
        static FreeType& freeType = *new FreeType;
        return freeType;
    }

    FT_Library library = nullptr;
    // Recursive, since GetShared holds it while the constructor locks it again in Load, and
    // CloseFace once more if loading fails.
    std::recursive_mutex mutex;
};

using FreeTypeLock = std::lock_guard<std::recursive_mutex>;

// A face that GetShared handed out and the request it answers. The weak pointer keeps the list
// from holding the face alive.
struct SharedFace {
    ZString path;
    bool bold;
    bool italic;
    double size;
    double width;
    std::weak_ptr<ZFontFace> face;
};

}

static void CheckOpened(FT_Error error)
{
    if (error)
        throw ZException(ZString("Invalid file contents. ")
                + (error == FT_Err_Unknown_File_Format ? "Unknown font file format." : "Invalid font file format."),
            ZErrorCode::CorruptContent);
}

static ZFontDescriptor Describe(FT_Face face)
{
    if (!face->family_name)
        throw ZException("Invalid font family name.");
    ZFontDescriptor descriptor;
    descriptor.family = face->family_name;
    const ZString style = face->style_name ? face->style_name : "";
    const auto isPlain = [&](const char16_t* name) { return EqualNoCaseFolded(style, name); };
    if (!style.IsEmpty() && !isPlain(u"regular") && !isPlain(u"italic") && !isPlain(u"bold"))
        descriptor.family += " " + style;
    descriptor.italic = face->style_flags & FT_STYLE_FLAG_ITALIC;
    descriptor.bold = face->style_flags & FT_STYLE_FLAG_BOLD;
    return descriptor;
}

void ZFontFace::CloseFace::operator()(FT_Face face) const
{
    // The last user may let go on any thread, and closing a face changes the library's own list of
    // faces.
    const FreeTypeLock lock(FreeType::Get().mutex);
    FT_Done_Face(face);
}

ZFontDescriptor ReadFontDescriptor(const ZString& path)
{
    FreeType& freeType = FreeType::Get();
    const FreeTypeLock lock(freeType.mutex);
    FT_Face face;
    CheckOpened(FT_New_Face(freeType.library, ToSystemPath(path).c_str(), 0, &face));
    // Declared behind the lock, so that the face is closed before the mutex is released, even when
    // Describe throws.
    const std::unique_ptr<FT_FaceRec_, decltype(&FT_Done_Face)> closer(face, FT_Done_Face);
    ZFontDescriptor descriptor = Describe(face);
    descriptor.path = path;
    return descriptor;
}

ZFontFace::ZFontFace(ZStream& stream, bool bold, bool italic, double size, double width)
{
    stream.CopyTo(m_content);
    Load(bold, italic, size, width);
}

ZFontFace::ZFontFace(std::string_view file, bool bold, bool italic, double size, double width)
{
    m_content.Attach(file.data(), int64_t(file.size()));
    Load(bold, italic, size, width);
}

void ZFontFace::Load(bool bold, bool italic, double size, double width)
{
    FreeType& freeType = FreeType::Get();
    const FreeTypeLock lock(freeType.mutex);
    FT_Face face;
    CheckOpened(FT_New_Memory_Face(freeType.library, m_content.GetData(), FT_Long(m_content.GetSize()), 0, &face));
    // Owned from here on, so a throw below closes it. m_content is declared before m_face and is
    // therefore destroyed after it: the face never outlives its bytes.
    m_face.reset(face);
    MakeStyle(bold, italic);
    SetSize(size, width);
}

std::shared_ptr<ZFontFace> ZFontFace::GetShared(const ZString& path, bool bold, bool italic, double size, double width)
{
    static std::vector<SharedFace>& faces = *new std::vector<SharedFace>;
    // Guards the list too. It is held while the file loads, so two threads with the same request
    // don't both load it.
    const FreeTypeLock lock(FreeType::Get().mutex);
    std::erase_if(faces, [](const SharedFace& shared) { return shared.face.expired(); });
    // Sizes reach FreeType in 1/64 point: 12 and 12.00001 both become 768. A face can still expire
    // after the clean-up above, as its users let go without this lock, so lock() may return null.
    for (const SharedFace& shared : faces)
        if (shared.path == path && shared.bold == bold && shared.italic == italic && std::abs(shared.size - size) < 1e-4
            && std::abs(shared.width - width) < 1e-4)
            if (auto face = shared.face.lock())
                return face;
    ZFileStream file(path);
    auto face = std::make_shared<ZFontFace>(file, bold, italic, size, width);
    faces.push_back({path, bold, italic, size, width, face});
    return face;
}

void ZFontFace::MakeStyle(bool bold, bool italic)
{
    const ZFontDescriptor own = Describe(m_face.get());
    // Only what the file lacks is made up. Stretching multiplies x by 1.25 (0x14000 / 0x10000),
    // slanting adds a quarter of the height to it (0x4000 / 0x10000).
    const bool stretch = bold && !own.bold;
    const bool slant = italic && !own.italic;
    if (!stretch && !slant)
        return;
    // In 1/65536.
    FT_Matrix matrix = {stretch ? 0x14000 : 0x10000, slant ? 0x4000 : 0, 0, 0x10000};
    // FreeType applies this to the outline and the advance of each glyph it loads, so a stretched
    // glyph also takes a quarter more room.
    FT_Set_Transform(m_face.get(), &matrix, nullptr);
}

void ZFontFace::SetSize(double size, double width)
{
    // Larger than any screen. A glyph still takes no more than some megabytes.
    constexpr double Largest = 4096;
    FT_Face face = m_face.get();
    // Infinity becomes 4096 here, which also keeps the casts below in range. A NaN passes through.
    size = std::clamp(size, -Largest, Largest);
    width = std::clamp(width, -Largest, Largest);
    // One negative value makes both count as pixels. At FreeType's default of 72 dpi a size of 12
    // and one of -12 both give 12 pixels.
    const auto accepts = [&] {
        const FT_Error error = width < 0 || size < 0
            ? FT_Set_Pixel_Sizes(face, FT_UInt(std::abs(width)), FT_UInt(std::abs(size)))
            : FT_Set_Char_Size(face, FT_F26Dot6(64 * width), FT_F26Dot6(64 * size), 0, 0);
        return !error && face->size->metrics.height > 0;
    };
    // NaN is tested first because it must not reach the casts in accepts. A refused size shrinks
    // by a tenth per round.
    while (std::isnan(size) || std::isnan(width) || !accepts()) {
        size *= 0.9f;
        // Written as a negation so that NaN, which fails every such comparison, ends here instead
        // of looping for ever.
        if (!(size > 1))
            throw ZException("Unable to accept required font size.");
    }
    const FT_Size_Metrics& metrics = face->size->metrics;
    m_ascent = int32_t(metrics.ascender / 64);
    // FreeType counts downwards as negative, in 1/64 pixel: -200 becomes 3.
    m_descent = int32_t(-(metrics.descender / 64));
    m_lineHeight = std::max(int32_t(metrics.height / 64), m_ascent + m_descent);
}

const ZGlyph& ZFontFace::AddGlyph(char16_t code)
{
    const FreeTypeLock lock(FreeType::Get().mutex);
    // The high byte chooses the page, the low byte the place in it: 0x0416 is place 0x16 of page
    // 4. Both are looked at again under the lock, as another thread may have filled them since
    // GetGlyph missed.
    GlyphPage* page = m_pages[code >> 8];
    if (!page) {
        // A deque doesn't move its elements when it grows at the end, so pointers that other
        // threads hold stay valid.
        page = &m_pageStore.emplace_back();
        m_pages[code >> 8] = page;
    }
    std::atomic<const ZGlyph*>& place = (*page)[code & 255];
    if (!place) {
        ZGlyph& glyph = m_glyphs.emplace_back();
        Guard("ZFontFace::RenderGlyph", [&] { RenderGlyph(code, glyph); });
        // Stored only after rendering: from now on GetGlyph reads the glyph without a lock, so it
        // must not change any more.
        place = &glyph;
    }
    return *place;
}

// Below this many pixels, fitting stems to the grid takes up the gaps between letters and words.
static constexpr int32_t SmallestFullyHintedSize = 10;

// Gives a glyph that was not hinted across an advance of whole pixels with room beside its ink, and centres it there.
static void SpaceTinyGlyph(FT_GlyphSlot slot)
{
    // In 1/64 of a pixel.
    constexpr FT_Pos LeastGap = 32, LeastBlank = 128;
    FT_BBox ink;
    FT_Outline_Get_CBox(&slot->outline, &ink);
    // From 1/65536 to 1/64 pixel. A character without an advance, such as a combining mark, stays
    // as it is.
    const FT_Pos natural = slot->linearHoriAdvance / 1024;
    if (natural == 0)
        return;
    const FT_Pos least = slot->outline.n_points ? ink.xMax - ink.xMin + LeastGap : LeastBlank;
    // Rounded to whole pixels. Ink from 10 to 290 with a natural advance of 300 needs 312 and gets
    // 320; it then moves by 10 and has 20 free on either side.
    slot->advance.x = (std::max(natural, least) + 32) / 64 * 64;
    FT_Outline_Translate(&slot->outline, (slot->advance.x - ink.xMin - ink.xMax) / 2, 0);
}

// What can't be rendered takes no room and isn't drawn.
void ZFontFace::RenderGlyph(char16_t code, ZGlyph& glyph)
{
    glyph.index = int32_t(FT_Get_Char_Index(m_face.get(), code));
    const bool isTiny = m_face->size->metrics.y_ppem < SmallestFullyHintedSize;
    // Light hinting fits outlines to the grid vertically only and leaves the widths to
    // SpaceTinyGlyph. Bitmaps embedded in the font are passed over.
    const FT_Int32 flags = FT_LOAD_FORCE_AUTOHINT | FT_LOAD_NO_BITMAP | (isTiny ? FT_LOAD_TARGET_LIGHT : 0);
    if (!glyph.index || FT_Load_Glyph(m_face.get(), FT_UInt(glyph.index), flags))
        return;
    const FT_GlyphSlot slot = m_face->glyph;
    if (isTiny && slot->format == FT_GLYPH_FORMAT_OUTLINE)
        SpaceTinyGlyph(slot);
    if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL))
        return;
    glyph.advance = int32_t(slot->advance.x);
    glyph.verticalAdvance = int32_t(slot->advance.y / 64);
    glyph.left = slot->bitmap_left;
    glyph.top = slot->bitmap_top;
    const FT_Bitmap& bitmap = slot->bitmap;
    if (bitmap.rows && bitmap.width && bitmap.pixel_mode == FT_PIXEL_MODE_GRAY) {
        glyph.mask.SetSize(int32_t(bitmap.width), int32_t(bitmap.rows));
        // Copied row by row, since the bitmap's rows lie pitch bytes apart, which can differ from
        // the width.
        for (int32_t y = 0; y < glyph.mask.GetHeight(); ++y)
            std::memcpy(glyph.mask.GetRow(y), bitmap.buffer + ptrdiff_t(y) * bitmap.pitch, bitmap.width);
    }
}
