#pragma once
#include "foundation/text/exception.h"
#include "platform/memory.h"
#include <cstdlib>
#include <cstring>
#include <memory>
#include <utility>

// The pixels of an image, all zero at first. What is never written to takes no memory, so a file may claim any size.
template <class Pixel> class ZPixels {
public:
    ZPixels() = default;
    explicit ZPixels(size_t count)
        : ZPixels(count > 0 ? std::calloc(count, sizeof(Pixel)) : nullptr, count)
    {
    }
    // For whoever writes them all: they hold anything. Large images get large pages, and so one page fault for 2 MB in
    // place of one for 4 KB, which takes longer than the writing.
    static ZPixels Unwritten(size_t count)
    {
        constexpr size_t LargePage = 2 << 20;
        const size_t size = count * sizeof(Pixel);
        if (size < LargePage)
            return ZPixels(count);
        const size_t wholePages = (size + LargePage - 1) / LargePage * LargePage;
        ZPixels pixels(std::aligned_alloc(LargePage, wholePages), count);
        platform::PreferLargePages(pixels.data(), int64_t(wholePages));
        return pixels;
    }
    ZPixels(const ZPixels& source)
        : ZPixels(source.m_count)
    {
        if (m_count > 0)
            std::memcpy(static_cast<void*>(data()), source.data(), m_count * sizeof(Pixel));
    }
    ZPixels(ZPixels&& source) noexcept
        : m_pixels(std::move(source.m_pixels))
        , m_count(std::exchange(source.m_count, 0))
    {
    }
    ZPixels& operator=(ZPixels source) noexcept
    {
        std::swap(m_pixels, source.m_pixels);
        std::swap(m_count, source.m_count);
        return *this;
    }

    size_t size() const { return m_count; }
    Pixel* data() { return m_pixels.get(); }
    const Pixel* data() const { return m_pixels.get(); }
    Pixel* begin() { return data(); }
    const Pixel* begin() const { return data(); }
    Pixel* end() { return data() + m_count; }
    const Pixel* end() const { return data() + m_count; }
    Pixel& operator[](size_t index) { return m_pixels[index]; }

private:
    struct Free {
        void operator()(Pixel* pixels) const { std::free(pixels); }
    };

    ZPixels(void* block, size_t count)
        : m_pixels(static_cast<Pixel*>(block))
        , m_count(count)
    {
        if (count > 0 && !m_pixels)
            throw ZException("There is not enough memory for an image.");
    }

    std::unique_ptr<Pixel[], Free> m_pixels;
    size_t m_count = 0;
};
