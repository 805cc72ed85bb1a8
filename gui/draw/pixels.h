#pragma once
#include "foundation/text/exception.h"
#include <cstdlib>
#include <cstring>
#include <memory>
#include <utility>

// The pixels of an image, all zero at first. What is never written to takes no memory, so a file may claim any size.
template <class Pixel> class ZPixels {
public:
    ZPixels() = default;
    explicit ZPixels(size_t count)
        : m_pixels(count > 0 ? static_cast<Pixel*>(std::calloc(count, sizeof(Pixel))) : nullptr)
        , m_count(count)
    {
        if (count > 0 && !m_pixels)
            throw ZException("There is not enough memory for an image.");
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

    std::unique_ptr<Pixel[], Free> m_pixels;
    size_t m_count = 0;
};
