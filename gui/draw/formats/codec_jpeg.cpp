#include "data/stream/stream.h"
#include "gui/draw/image.h"
#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <exception>
// Needs size_t and FILE.
#include <jerror.h>
#include <jpeglib.h>

namespace {
// An error leaves libjpeg by its own road, a longjmp to the function that called it. That function holds nothing that
// would have to be destroyed; everything stands here, in the frame of its caller.
struct JpegReader {
    explicit JpegReader(ZStream& source)
        : stream(source)
    {
    }
    ~JpegReader() { jpeg_destroy_decompress(&info); }

    [[noreturn]] void Fail() const
    {
        if (failure)
            std::rethrow_exception(failure);
        throw ZException(ZString("Error loading JPEG file - ") + message);
    }

    static JpegReader& Of(j_common_ptr info) { return *static_cast<JpegReader*>(info->client_data); }
    static JpegReader& Of(j_decompress_ptr info) { return *static_cast<JpegReader*>(info->client_data); }

    ZStream& stream;
    jpeg_decompress_struct info{};
    jpeg_error_mgr errors;
    jpeg_source_mgr source{};
    jpeg_progress_mgr progress{};
    jmp_buf failed;
    char message[JMSG_LENGTH_MAX] = "";
    // What the stream threw.
    std::exception_ptr failure;
    int64_t bytesRead = 0;
    JOCTET buffer[16384];
};
}

static boolean FillBuffer(j_decompress_ptr info)
{
    JpegReader& reader = JpegReader::Of(info);
    int64_t count = 0;
    try {
        count = reader.stream.Read(reader.buffer, sizeof reader.buffer);
    } catch (...) {
        reader.failure = std::current_exception();
    }
    if (reader.failure)
        ERREXIT(info, JERR_FILE_READ);
    if (count <= 0) {
        if (reader.bytesRead == 0)
            ERREXIT(info, JERR_INPUT_EMPTY);
        // Half a picture is better than none.
        WARNMS(info, JWRN_JPEG_EOF);
        reader.buffer[0] = 0xFF;
        reader.buffer[1] = JPEG_EOI;
        count = 2;
    } else {
        reader.bytesRead += count;
    }
    reader.source.next_input_byte = reader.buffer;
    reader.source.bytes_in_buffer = size_t(count);
    return TRUE;
}

static void Skip(j_decompress_ptr info, long count)
{
    jpeg_source_mgr& source = *info->src;
    while (count > long(source.bytes_in_buffer)) {
        count -= long(source.bytes_in_buffer);
        FillBuffer(info);
    }
    if (count > 0) {
        source.next_input_byte += count;
        source.bytes_in_buffer -= size_t(count);
    }
}

// A few bytes may claim any size and any number of passes over it, and the library makes up whatever they leave out.
static void LimitWork(j_common_ptr common)
{
    // Twice what Huffman codes can hold. Small pictures may be cut anywhere.
    constexpr int64_t MaxPixelsPerByte = 1024;
    constexpr int64_t SmallPicture = 1 << 24;
    constexpr int MaxPasses = 200;
    const JpegReader& reader = JpegReader::Of(common);
    const jpeg_decompress_struct& info = reader.info;
    const int64_t pixels = int64_t(info.input_iMCU_row) * info.max_v_samp_factor * DCTSIZE * info.image_width;
    if (pixels > SmallPicture + reader.bytesRead * MaxPixelsPerByte)
        ERREXIT(common, JERR_INPUT_EOF);
    if (info.input_scan_number > MaxPasses)
        ERREXIT1(common, JERR_BAD_SCAN_SCRIPT, info.input_scan_number);
}

static bool ReadHeader(JpegReader& reader)
{
    reader.info.err = jpeg_std_error(&reader.errors);
    reader.info.client_data = &reader;
    reader.errors.error_exit = [](j_common_ptr info) {
        JpegReader& job = JpegReader::Of(info);
        info->err->format_message(info, job.message);
        std::longjmp(job.failed, 1);
    };
    reader.errors.output_message = [](j_common_ptr) { };
    if (setjmp(reader.failed))
        return false;

    jpeg_create_decompress(&reader.info);
    // Pictures in several passes are held as a whole, in up to 6 bytes a pixel.
    reader.info.mem->max_memory_to_use = 1 << 30;
    reader.source.init_source = [](j_decompress_ptr) { };
    reader.source.fill_input_buffer = FillBuffer;
    reader.source.skip_input_data = Skip;
    reader.source.resync_to_restart = jpeg_resync_to_restart;
    reader.source.term_source = [](j_decompress_ptr) { };
    reader.info.src = &reader.source;
    reader.progress.progress_monitor = LimitWork;
    reader.info.progress = &reader.progress;

    jpeg_read_header(&reader.info, TRUE);
    const bool isCmyk = reader.info.jpeg_color_space == JCS_CMYK || reader.info.jpeg_color_space == JCS_YCCK;
    reader.info.out_color_space = isCmyk ? JCS_CMYK : JCS_EXT_BGRA;
    return true;
}

static bool Start(JpegReader& reader)
{
    if (setjmp(reader.failed))
        return false;
    jpeg_start_decompress(&reader.info);
    return true;
}

// Some rows, as many as the library has ready.
static bool ReadRows(JpegReader& reader, JSAMPROW* rows, int32_t count)
{
    if (setjmp(reader.failed))
        return false;
    jpeg_read_scanlines(&reader.info, rows, JDIMENSION(count));
    return true;
}

// In place, from cyan, magenta, yellow and black. By an old habit most files hold them inverted, and say so by a
// marker.
static void ConvertCmyk(ZColor* row, int32_t width, bool isInverted)
{
    const int flip = isInverted ? 0 : 255;
    for (int32_t x = 0; x < width; ++x) {
        const ZColor ink = row[x];
        const int black = ink.alpha ^ flip;
        const auto light = [&](uint8_t color) { return uint8_t(((color ^ flip) * black + 127) / 255); };
        row[x] = ZColor::Rgb(light(ink.blue), light(ink.green), light(ink.red));
    }
}

void ZBitmap::LoadJpeg(ZStream& stream)
{
    JpegReader reader(stream);
    if (!ReadHeader(reader))
        reader.Fail();
    SetClaimedSize(
        reader.info.image_width, reader.info.image_height, "Error loading JPEG file - the image is too large");
    if (!Start(reader))
        reader.Fail();
    while (reader.info.output_scanline < reader.info.output_height) {
        constexpr int32_t AtOnce = 16;
        const auto first = int32_t(reader.info.output_scanline);
        const int32_t count = std::min(AtOnce, GetHeight() - first);
        JSAMPROW targets[AtOnce];
        for (int32_t i = 0; i < count; ++i)
            targets[i] = reinterpret_cast<JSAMPROW>(GetRow(first + i));
        if (!ReadRows(reader, targets, count))
            reader.Fail();
        if (reader.info.out_color_space == JCS_CMYK)
            for (auto y = first; y < int32_t(reader.info.output_scanline); ++y)
                ConvertCmyk(GetRow(y), GetWidth(), reader.info.saw_Adobe_marker);
    }
}
