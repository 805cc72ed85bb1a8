#pragma once
#include "data/stream/memory_stream.h"
#include "gui/draw/text/font.h"
#include <array>
#include <atomic>
#include <deque>

struct FT_FaceRec_;

// One face of one font file, as the list of installed fonts holds it.
struct ZFontDescriptor {
    ZString path;
    // With the style behind it, unless that is regular, bold or italic: "Roboto Light".
    ZString family;
    bool italic = false;
    bool bold = false;
};

// Only the first face of a file counts. Throws when there is none.
ZFontDescriptor ReadFontDescriptor(const ZString& path);

// A face in one size, with the glyphs that were rendered so far. Threads may share it.
class ZFontFace {
public:
    // Reads the rest of the stream. A style that the face lacks is made by slanting or stretching it.
    ZFontFace(ZStream& stream, bool bold, bool italic, double size, double width);
    // Reads the file where it lies: the bytes must outlive the face.
    ZFontFace(std::string_view file, bool bold, bool italic, double size, double width);
    // A face that another font uses already, or a new one.
    static std::shared_ptr<ZFontFace> GetShared(const ZString& path, bool bold, bool italic, double size, double width);

    // The glyph lives as long as the face.
    const ZGlyph& GetGlyph(char16_t code)
    {
        if (const GlyphPage* page = m_pages[code >> 8].load(std::memory_order_acquire))
            if (const ZGlyph* glyph = (*page)[code & 255].load(std::memory_order_acquire))
                return *glyph;
        return AddGlyph(code);
    }

    int32_t GetAscent() const { return m_ascent; }
    int32_t GetDescent() const { return m_descent; }
    int32_t GetLineHeight() const { return m_lineHeight; }

private:
    using GlyphPage = std::array<std::atomic<const ZGlyph*>, 256>;
    struct CloseFace {
        void operator()(FT_FaceRec_* face) const;
    };

    void Load(bool bold, bool italic, double size, double width);
    void MakeStyle(bool bold, bool italic);
    void SetSize(double size, double width);
    const ZGlyph& AddGlyph(char16_t code);
    void RenderGlyph(char16_t code, ZGlyph& glyph);

    // The whole file, as a copy or in place; the face reads from it.
    ZMemoryStream m_content;
    std::unique_ptr<FT_FaceRec_, CloseFace> m_face;
    int32_t m_ascent = 0;
    int32_t m_descent = 0;
    int32_t m_lineHeight = 0;

    std::deque<ZGlyph> m_glyphs;
    std::deque<GlyphPage> m_pageStore;
    std::array<std::atomic<GlyphPage*>, 256> m_pages{};
};
