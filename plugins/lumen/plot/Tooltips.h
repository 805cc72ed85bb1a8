#pragma once
#include "lumen/plot/PlotGeometry.h"
#include <juce_gui_basics/juce_gui_basics.h>

namespace qelt::lumen
{

/** Tells what is at the pointer. */
class LocalTooltip : public juce::Component
{
public:
    struct Content
    {
        juce::String note, frequency, level;        // the note may be empty
        std::vector<std::pair<juce::String, juce::Colour>> curveLevels;

        bool operator== (const Content&) const = default;
    };

    LocalTooltip();

    /** Takes the size that the content needs, and a place beside the pointer inside the plot. */
    void show (Content, juce::Point<int> pointer, const PlotGeometry&);
    const Content& getContent() const       { return content; }

    void paint (juce::Graphics&) override;

private:
    Content content;
    float scale = 1.0f;
};

/** Tells of one end of the reference line, or of the way from one end to the other. */
class RefLineTooltip : public juce::Component
{
public:
    enum class Subject { start, end, line };

    struct Row
    {
        enum class Kind { heading, note, value } kind;
        juce::String text;

        bool operator== (const Row&) const = default;
    };

    explicit RefLineTooltip (Subject);

    /** Takes the size that the rows need, and a place beside the line. Rows without a text are left out. */
    void show (std::vector<Row>, juce::Line<float> pixels, const PlotGeometry&);
    const std::vector<Row>& getRows() const     { return rows; }

    void paint (juce::Graphics&) override;

private:
    juce::Point<int> getPlaceAtEnd (juce::Line<float>, const PlotGeometry&) const;
    juce::Point<int> getPlaceAtLine (juce::Line<float>, const PlotGeometry&) const;
    float getRowTop (size_t index) const;

    const Subject subject;
    std::vector<Row> rows;
    float scale = 1.0f;
};

} // namespace qelt::lumen
