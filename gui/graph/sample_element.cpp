/*
 * Renders an audio sample as a waveform or a spectrum into an alpha mask and paints that mask into
 * the graph. Paint makes a layer for each chosen channel when there are none, and calls Render
 * when the plot or the mapping differs from the last view. Render walks along the time axis pixel
 * by pixel, lets the layers draw their slice into one shared line of coverage, and copies that
 * line into the mask. SetSample drops the layers and the view, so that the next paint makes both
 * anew.
 */
#include "gui/graph/sample_element.h"
#include "audio/analysis/spectrum_analyser.h"
#include "audio/sample.h"
#include "foundation/text/format.h"
#include "gui/graph/graph_editor.h"
#include <cmath>

// One channel of the sample. It is drawn in slices, each one pixel of time wide.
class ZGraphBitmapElement::Layer {
public:
    struct Slice {
        // Both are included.
        int32_t firstFrame, lastFrame;
        // With the channels before this one. The mapping leads from 0..1 across the graph to an index into it.
        std::span<uint8_t> coverage;
        ZGraphMapping across;
    };

    virtual ~Layer() = default;
    // The coverage may already hold other channels, so an implementation may raise it but must not
    // lower it.
    virtual void Draw(const Slice& slice) = 0;
};

class ZGraphBitmapElement::WaveformLayer : public Layer {
public:
    WaveformLayer(std::span<const float> values, const ZSampleRenderSettings& settings)
        : m_values(values)
        , m_settings(settings)
    {
        // A rest shorter than a block gets no entry here; FindPeaks reads its values directly.
        for (size_t start = 0; start + BlockSize <= values.size(); start += BlockSize)
            m_blocks.push_back(Peaks().Include(values.subspan(start, BlockSize)));
    }

    void Draw(const Slice& slice) override
    {
        // Values outside the range land on its edge. In a range of -1 to 1, 0.5 has a share of
        // 0.75.
        const auto toIndex = [&](float value) {
            const double share = (value - m_settings.lowestValue) / (m_settings.highestValue - m_settings.lowestValue);
            return slice.across.ToWholePixel(std::clamp(share, 0.0, 1.0));
        };
        // FindPeaks leaves out its end, while the slice includes its last frame.
        const Peaks peaks = FindPeaks(size_t(slice.firstFrame), size_t(slice.lastFrame) + 1);
        // Where the mapping runs upwards, the highest value has the smaller index, so the two are
        // sorted.
        const auto [first, last] = std::minmax({toIndex(peaks.lowest), toIndex(peaks.highest)});
        for (int32_t i = std::max(first, 0); i <= last && i < std::ssize(slice.coverage); ++i)
            slice.coverage[i] = 255;
    }

private:
    static constexpr size_t BlockSize = 256;

    struct Peaks {
        Peaks& Include(std::span<const float> values)
        {
            for (const float value : values) {
                lowest = std::min(lowest, value);
                highest = std::max(highest, value);
            }
            return *this;
        }

        // Reversed at first, so that the first value included replaces both.
        float lowest = INFINITY, highest = -INFINITY;
    };

    // Takes whole blocks from m_blocks and reads single values just at the ragged ends. For 200 to
    // 800 it reads 200..255, takes blocks 1 and 2, and reads 768..799.
    Peaks FindPeaks(size_t start, size_t end) const
    {
        Peaks peaks;
        while (start < end) {
            const size_t count = std::min(end - start, BlockSize - start % BlockSize);
            if (count == BlockSize)
                peaks.Include(std::array{m_blocks[start / BlockSize].lowest, m_blocks[start / BlockSize].highest});
            else
                peaks.Include(m_values.subspan(start, count));
            start += count;
        }
        return peaks;
    }

    const std::span<const float> m_values;
    const ZSampleRenderSettings m_settings;
    // The peaks of each whole block: scrolling over minutes of sound must not read all its values again.
    std::vector<Peaks> m_blocks;
};

class ZGraphBitmapElement::SpectrumLayer : public Layer {
public:
    // The hop grows with the sample to bound the number of spectra: 4,096,000 frames give a hop of
    // 2000 and 2049 entries. The extra entry is for the frames after the last whole hop.
    SpectrumLayer(std::span<const float> values, double rate, const ZSampleRenderSettings& settings)
        : m_values(values)
        , m_analyser(rate, settings, BlockSize, 0)
        , m_hop(std::max<int64_t>(BlockSize / 16, std::ssize(values) / MostSpectra))
        , m_spectra(values.size() / size_t(m_hop) + 1)
    {
    }

    void Draw(const Slice& slice) override
    {
        // The hop around the slice's middle stands for the whole slice: frames 1000 to 1100 at a
        // hop of 256 show spectrum 4. The sum is taken in 64 bits, as two frame numbers may exceed
        // 32.
        const std::vector<uint8_t>& spectrum = GetSpectrum((int64_t(slice.firstFrame) + slice.lastFrame) / 2 / m_hop);
        const auto toBin
            = [&](double index) { return int32_t(std::clamp(slice.across.ToValue(index), 0.0, 1.0) * (BinCount - 1)); };
        const auto [first, last] = std::minmax({slice.across.ToWholePixel(0), slice.across.ToWholePixel(1)});
        for (int32_t i = std::max(first, 0); i <= last && i < std::ssize(slice.coverage); ++i) {
            // A pixel shows the loudest bin from half a pixel before it to half a pixel after, so
            // a narrow peak isn't lost where many bins share a pixel.
            const auto [lowest, highest] = std::minmax({toBin(i - 0.5), toBin(i + 0.5)});
            const uint8_t level = *std::max_element(spectrum.begin() + lowest, spectrum.begin() + highest + 1);
            // The louder channel wins, whatever the order of the layers.
            slice.coverage[i] = std::max(slice.coverage[i], level);
        }
    }

private:
    static constexpr int32_t BlockSize = 4096, BinCount = ZSpectrumAnalyser::BinCount;
    static constexpr int32_t MostSpectra = 2048;

    // As coverage, of the block around the middle of that hop. Beyond the sample's ends there is silence.
    const std::vector<uint8_t>& GetSpectrum(int64_t index)
    {
        std::vector<uint8_t>& spectrum = m_spectra[size_t(index)];
        if (!spectrum.empty())
            return spectrum;
        std::array<float, BlockSize> block;
        // Centres the block on the hop. Index 3 at a hop of 256 starts at 768 + 128 - 2048 =
        // -1152, so its first 1152 values are silence.
        int64_t frame = index * m_hop + m_hop / 2 - BlockSize / 2;
        for (float& value : block) {
            value = frame >= 0 && frame < std::ssize(m_values) ? m_values[size_t(frame)] : 0;
            ++frame;
        }
        m_analyser.AddSamples(block.data(), BlockSize);
        // Squared, so that the noise floor doesn't veil the partials.
        for (const float level : m_analyser.GetLevels())
            spectrum.push_back(uint8_t(255 * level * level));
        return spectrum;
    }

    const std::span<const float> m_values;
    ZSpectrumAnalyser m_analyser;
    // Frames from one spectrum to the next. Each is analysed when it first comes into view.
    const int64_t m_hop;
    // Must stay declared after m_hop, which the constructor uses to size it. An empty entry has
    // not been analysed yet.
    std::vector<std::vector<uint8_t>> m_spectra;
};

ZGraphBitmapElement::ZGraphBitmapElement()
{
    opacity = 0.75f;
}

// Defined here because destroying the layers needs their complete type, which the header doesn't
// have.
ZGraphBitmapElement::~ZGraphBitmapElement() = default;

void ZGraphBitmapElement::SetSample(const ZAudioSample* sample)
{
    m_sample = sample;
    m_layers.clear();
    // Otherwise an unchanged plot and mapping would go on showing the old mask.
    m_view.reset();
    Invalidate();
}

void ZGraphBitmapElement::MakeLayers()
{
    for (int32_t channel = 0; channel < m_sample->GetChannelCount(); ++channel) {
        // A chosen channel that the sample doesn't have leaves no layers, and the mask stays
        // empty.
        if (settings.channel != ZSampleRenderSettings::AllChannels && settings.channel != channel)
            continue;
        // The layers keep this span and not the values, so they must be dropped before the
        // sample's memory goes.
        const std::span values(m_sample->GetChannel(channel), size_t(m_sample->GetFrameCount()));
        if (picture == Picture::Spectrum)
            m_layers.push_back(std::make_unique<SpectrumLayer>(values, m_sample->GetRate(), settings));
        else
            m_layers.push_back(std::make_unique<WaveformLayer>(values, settings));
    }
}

void ZGraphBitmapElement::Render(const View& view)
{
    m_view = view;
    m_mask.SetSize(view.plot.Width(), view.plot.Height());
    const bool isAlongX = timeAxis == ZAxis::Horizontal;
    // From here on, pixels are the mask's.
    ZAxes<ZGraphMapping> mapping = view.mapping;
    // Moves the plot's top left corner to the mask's pixel (0, 0).
    mapping.x.origin -= view.plot.left;
    mapping.y.origin -= view.plot.top;
    const ZGraphMapping &time = mapping[timeAxis], &across = isAlongX ? mapping.y : mapping.x;
    const double frameCount = m_sample->GetFrameCount();
    // The clamp keeps the index valid at the very end: of 1000 frames, 0.5 gives frame 500, and
    // 1.0 gives 999 instead of 1000.
    const auto frameAt
        = [&](int32_t pixel) { return int32_t(std::clamp(time.ToValue(pixel) * frameCount, 0.0, frameCount - 1)); };

    std::vector<uint8_t> coverage(size_t(isAlongX ? m_mask.GetHeight() : m_mask.GetWidth()));
    for (int32_t at = 0; at < (isAlongX ? m_mask.GetWidth() : m_mask.GetHeight()); ++at) {
        // Neighbours share a frame, so that a steep wave has no gaps.
        const auto [firstFrame, lastFrame] = std::minmax({frameAt(at), frameAt(at + 1)});
        // The line is reused, and the layers don't clear what the previous slice left in it.
        std::ranges::fill(coverage, 0);
        for (const auto& layer : m_layers)
            layer->Draw({firstFrame, lastFrame, coverage, across});
        for (int32_t i = 0; i < std::ssize(coverage); ++i)
            (isAlongX ? m_mask.GetRow(i)[at] : m_mask.GetRow(at)[i]) = coverage[i];
    }
    m_mask.Touch();
}

void ZGraphBitmapElement::Paint(ZGraphEditor& graph, ZDrawer& drawer)
{
    if (!m_sample || !m_sample->HasData())
        return;
    if (m_layers.empty())
        MakeLayers();
    const ZRect plot = graph.GetPlotRect();
    if (const View view{plot, GetMapping()}; view != m_view)
        Render(view);
    drawer.AlphaMask(plot, m_mask, {}, GetColor(graph), ZBlendMode::AlphaBlend);
    if (showsLength)
        PaintLength(plot, drawer);
}

void ZGraphBitmapElement::PaintLength(const ZRect& plot, ZDrawer& drawer) const
{
    ZDrawerStyle& style = *drawer.GetStyle();
    // Rounded before it is split, so that 1.9996 seconds become 2000 milliseconds and carry into
    // the seconds.
    const int64_t milliseconds = std::llround(1000.0 * m_sample->GetFrameCount() / m_sample->GetRate());
    drawer.AlignedTextOut(style.GetStdFont(ZStdFont::Large1), ZInsets{4, 4, 4, 4}.Shrink(plot),
        ZFormat("{0}.{1;03}", milliseconds / 1000, milliseconds % 1000), ZText_Right | ZText_Bottom,
        style.GetStdColor(ZStdColor::Text), ZBlendMode::AlphaBlend);
}
