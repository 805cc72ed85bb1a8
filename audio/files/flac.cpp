/*
 * Turns a FLAC stream into a ZAudioSample and back through the callback interface of libFLAC. For
 * reading, Read asks the library for one block at a time; the library calls back into the same
 * FlacReader for bytes, stream info and decoded frames, and these callbacks fill the sample.
 * Exceptions raised in the callbacks are stored and rethrown by Read once the library has
 * returned. For writing, SaveFlac encodes interleaved integer blocks into memory and copies the
 * result to the target stream after the encoder has finished.
 */
#include "audio/files/readers.h"
#include "data/stream/memory_stream.h"
#include "dsp/kernels/kernels.h"
#include "foundation/text/number.h"
#include <FLAC/stream_decoder.h>
#include <FLAC/stream_encoder.h>
#include <algorithm>
#include <exception>
#include <memory>

namespace {

[[noreturn]] void ThrowDamaged()
{
    ThrowBadAudio("Could not load FLAC file.");
}

// Serves for one Read. The library holds a pointer to the reader while decoding, so the object
// must stay where it is, and Read moves the sample out at the end.
class FlacReader {
public:
    FlacReader(ZStream& stream, int32_t frameLimit)
        : m_stream(stream)
        , m_wantedFrames(frameLimit)
    {
    }

    ZAudioSample Read()
    {
        const std::unique_ptr<FLAC__StreamDecoder, void (*)(FLAC__StreamDecoder*)> decoder(
            FLAC__stream_decoder_new(), FLAC__stream_decoder_delete);
        if (!decoder)
            throw ZException("Error allocating FLAC decoder.");
        // The null callbacks are those for seeking, length and end of file, so the decoder only
        // reads forward. OnTell is still needed, because the decode position is derived from it.
        if (FLAC__stream_decoder_init_stream(
                decoder.get(), OnRead, nullptr, OnTell, nullptr, nullptr, OnFrames, OnStreamInfo, OnError, this)
            != FLAC__STREAM_DECODER_INIT_STATUS_OK)
            throw ZException("Error initializing FLAC decoder.");

        // What follows the last frame, such as a tag, is never looked at.
        while (m_sample.GetFrameCount() < m_wantedFrames) {
            FLAC__uint64 start = 0;
            // This is the stream's position less the bytes the decoder has buffered but not used,
            // so it marks where the coming block starts. If the last block ends at byte 9000 and
            // so does the stream, both positions are 9000 at the end. With 20 stray bytes the
            // stream stands at 9020, and the two differ.
            FLAC__stream_decoder_get_decode_position(decoder.get(), &start);
            const bool succeeded = FLAC__stream_decoder_process_single(decoder.get());
            // Checked before the state and the result, since a callback's own exception says more
            // than the general failure it causes in the library.
            if (m_failure)
                std::rethrow_exception(m_failure);
            if (FLAC__stream_decoder_get_state(decoder.get()) == FLAC__STREAM_DECODER_END_OF_STREAM) {
                // Only a stream without a stated length may end here, and only between two blocks.
                if (m_statedFrames != 0 || m_sample.GetChannelCount() == 0 || int64_t(start) != m_stream.GetPosition())
                    ThrowDamaged();
                break;
            }
            if (!succeeded)
                ThrowDamaged();
        }
        return std::move(m_sample);
    }

private:
    // No exception may pass through the library: the first one is kept, and ends all further work.
    template <class Work> static bool Run(void* reader, Work work)
    {
        // After a failure the work is skipped and false returned, so later callbacks can neither
        // replace the first exception nor change the sample.
        auto& self = *static_cast<FlacReader*>(reader);
        try {
            if (!self.m_failure)
                work(self);
        } catch (...) {
            self.m_failure = std::current_exception();
        }
        return !self.m_failure;
    }

    static FLAC__StreamDecoderReadStatus OnRead(const FLAC__StreamDecoder*, FLAC__byte* out, size_t* size, void* reader)
    {
        if (!Run(reader, [=](FlacReader& self) { *size = size_t(self.m_stream.Read(out, int64_t(*size))); }))
            return FLAC__STREAM_DECODER_READ_STATUS_ABORT;
        // Zero bytes read is how the end of the stream is recognised; the library must not be told
        // to continue without data.
        return *size ? FLAC__STREAM_DECODER_READ_STATUS_CONTINUE : FLAC__STREAM_DECODER_READ_STATUS_END_OF_STREAM;
    }

    static FLAC__StreamDecoderTellStatus OnTell(const FLAC__StreamDecoder*, FLAC__uint64* position, void* reader)
    {
        *position = FLAC__uint64(static_cast<FlacReader*>(reader)->m_stream.GetPosition());
        return FLAC__STREAM_DECODER_TELL_STATUS_OK;
    }

    static void OnStreamInfo(const FLAC__StreamDecoder*, const FLAC__StreamMetadata* metadata, void* reader)
    {
        // By default the library passes on the STREAMINFO block alone, so this member of the union
        // can be read without a look at the block's type.
        Run(reader, [&info = metadata->data.stream_info](FlacReader& self) {
            self.m_sample = BeginSample(info.channels, info.sample_rate, int32_t(info.bits_per_sample));
            self.m_statedFrames = int64_t(info.total_samples);
            if (self.m_statedFrames == 0)
                return;
            // With a limit of 1000 and a stated length of 300, 300 frames are wanted, and Read
            // stops there. Without a stated length the caller's limit stays and the end of the
            // stream decides.
            self.m_wantedFrames = int32_t(std::min<int64_t>(self.m_wantedFrames, self.m_statedFrames));
            // Said at once, and not after gigabytes have been decoded.
            if (self.m_wantedFrames > ZAudioSample::MaxValues / self.m_sample.GetChannelCount())
                ThrowTooLong();
        });
    }

    static FLAC__StreamDecoderWriteStatus OnFrames(
        const FLAC__StreamDecoder*, const FLAC__Frame* frame, const FLAC__int32* const* channels, void* reader)
    {
        return Run(reader, [=](FlacReader& self) { self.Append(frame->header, channels); })
            ? FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE
            : FLAC__STREAM_DECODER_WRITE_STATUS_ABORT;
    }

    static void OnError(const FLAC__StreamDecoder*, FLAC__StreamDecoderErrorStatus, void* reader)
    {
        // The library only reports the error and might go on to the next block, so it is stored as
        // a failure that Read finds after the current step.
        Run(reader, [](FlacReader&) { ThrowDamaged(); });
    }

    void Append(const FLAC__FrameHeader& header, const FLAC__int32* const* channels)
    {
        // Each block repeats the format in its header. It must agree with the stream info, as the
        // sample has one format for its whole length, and no block may go beyond the stated
        // length.
        if (int32_t(header.channels) != m_sample.GetChannelCount() || header.sample_rate != m_sample.GetRate()
            || int32_t(header.bits_per_sample) != m_sample.GetDepth()
            || (m_statedFrames != 0 && header.blocksize > m_statedFrames - m_sample.GetFrameCount()))
            ThrowDamaged();
        // Must be worked out before Extend changes the frame count. With 5000 frames wanted and
        // blocks of 4096, the first block gives 4096 and the second 904.
        const int32_t count = std::min(int32_t(header.blocksize), m_wantedFrames - m_sample.GetFrameCount());
        const int32_t first = m_sample.Extend(count);
        // Maps full scale to 1: at 16 bits the factor is 1/32768, so -32768 becomes -1 and 16384
        // becomes 0.5.
        const float scale = std::ldexp(1.0f, 1 - m_sample.GetDepth());
        for (int32_t channel = 0; channel < m_sample.GetChannelCount(); ++channel) {
            float* out = m_sample.GetChannel(channel) + first;
            std::transform(
                channels[channel], channels[channel] + count, out, [=](int32_t value) { return float(value) * scale; });
            // A forged stream can leave the range of its depth.
            ClampFloats(out, out, count, -100, 100);
        }
    }

    ZStream& m_stream;
    // Starts as the caller's limit; OnStreamInfo may lower it, never raise it.
    int32_t m_wantedFrames;
    // 0 in a stream that was written into a pipe.
    int64_t m_statedFrames = 0;
    ZAudioSample m_sample;
    std::exception_ptr m_failure;
};

// The encoder's callbacks, all on a ZMemoryStream: it goes back at the end to write length and checksum.

FLAC__StreamEncoderWriteStatus WriteEncoded(
    const FLAC__StreamEncoder*, const FLAC__byte* bytes, size_t size, uint32_t, uint32_t, void* stream)
{
    // The encoder is C code, so a failed write is reported as a status, which makes the encoder's
    // call in SaveFlac fail.
    return Attempt("FLAC", [=] { static_cast<ZMemoryStream*>(stream)->Write(bytes, int64_t(size)); })
        ? FLAC__STREAM_ENCODER_WRITE_STATUS_OK
        : FLAC__STREAM_ENCODER_WRITE_STATUS_FATAL_ERROR;
}

FLAC__StreamEncoderSeekStatus SeekEncoded(const FLAC__StreamEncoder*, FLAC__uint64 position, void* stream)
{
    static_cast<ZMemoryStream*>(stream)->Seek(int64_t(position));
    return FLAC__STREAM_ENCODER_SEEK_STATUS_OK;
}

FLAC__StreamEncoderTellStatus TellEncoded(const FLAC__StreamEncoder*, FLAC__uint64* position, void* stream)
{
    *position = FLAC__uint64(static_cast<ZMemoryStream*>(stream)->GetPosition());
    return FLAC__STREAM_ENCODER_TELL_STATUS_OK;
}

} // namespace

// The decoder reads ahead into its buffer, so the stream may be left beyond the last block used.
ZAudioSample ReadFlac(ZStream& stream, int32_t frameLimit)
{
    return FlacReader(stream, frameLimit).Read();
}

void ZAudioSample::SaveFlac(ZStream& stream) const
{
    // Declared before the encoder so that it is destroyed after it: deleting an encoder also
    // finishes it, which may still call the callbacks with this stream.
    ZMemoryStream encoded;
    const std::unique_ptr<FLAC__StreamEncoder, void (*)(FLAC__StreamEncoder*)> encoder(
        FLAC__stream_encoder_new(), FLAC__stream_encoder_delete);
    if (!encoder)
        throw ZException("Error allocating FLAC encoder.");
    const bool isDeep = m_depth >= 24;
    const int32_t channelCount = GetChannelCount();
    // Makes the encoder decode its own output and compare, so that a mismatch fails the encoding.
    // The settings must all come before the initialization, after which the library refuses them.
    FLAC__stream_encoder_set_verify(encoder.get(), true);
    FLAC__stream_encoder_set_compression_level(encoder.get(), 8);
    FLAC__stream_encoder_set_channels(encoder.get(), channelCount);
    FLAC__stream_encoder_set_bits_per_sample(encoder.get(), isDeep ? 24 : 16);
    FLAC__stream_encoder_set_sample_rate(encoder.get(), RoundToInt(m_rate));
    if (FLAC__stream_encoder_init_stream(encoder.get(), WriteEncoded, SeekEncoded, TellEncoded, nullptr, &encoded)
        != FLAC__STREAM_ENCODER_INIT_STATUS_OK)
        throw ZException("Error initializing FLAC encoder.");

    constexpr int32_t blockFrames = 4096;
    const double scale = isDeep ? 8388605 : 32765;
    std::vector<FLAC__int32> block(blockFrames * channelCount);
    for (int32_t first = 0; first < m_frameCount; first += blockFrames) {
        // The last block may be shorter: 10000 frames are passed as 4096, 4096 and 1808.
        const int32_t count = std::min(blockFrames, m_frameCount - first);
        FLAC__int32* out = block.data();
        // Interleaves the channels frame by frame. NaN is replaced first because clamp lets it
        // through and its conversion to an integer is undefined. The conversion cuts off the
        // fraction: at 16 bits 0.5 gives 16382.5 and is stored as 16382.
        for (int32_t i = first; i < first + count; ++i)
            for (const float* channel : m_channels)
                *out++ = std::isnan(channel[i]) ? 0 : FLAC__int32(std::clamp(channel[i], -1.0f, 1.0f) * scale);
        // The count is in frames, not in single values.
        if (!FLAC__stream_encoder_process_interleaved(encoder.get(), block.data(), count))
            throw ZException("Error encoding FLAC stream.");
    }
    // The encoder may still hold frames back, so the memory stream is complete only after this
    // call.
    if (!FLAC__stream_encoder_finish(encoder.get()))
        throw ZException("Error finishing FLAC stream.");
    // Written in one go, so an encoding that fails leaves the target stream untouched.
    stream.Write(encoded.GetData(), encoded.GetSize());
}
