#pragma once
#include <cstdint>

// While it exists, the image readers on its thread throw for a file that claims more pixels, before they decode it. For
// pictures from outside: a megabyte of PNG can hold a gigabyte of pixels.
class ZPixelLimit {
public:
    explicit ZPixelLimit(int64_t pixels);
    ~ZPixelLimit();
    ZPixelLimit(const ZPixelLimit&) = delete;
    ZPixelLimit& operator=(const ZPixelLimit&) = delete;

private:
    const int64_t m_former;
};
