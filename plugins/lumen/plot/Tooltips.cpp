/*
 * Lays out and paints two kinds of tooltip: one beside the pointer, and one beside an end or the
 * middle of the reference line. In both, show() stores the content, repaints if it changed, and
 * derives size and position from the geometry; paint() then uses the stored scale and content. The
 * heights computed in show() and the row steps in paint() must agree, so a change to one needs the
 * other.
 */
#include "lumen/plot/Tooltips.h"
#include "qelt/core/Fonts.h"
#include <span>

namespace qelt::lumen
{

static constexpr float rowHeight = 18.0f;

static void drawBackground (juce::Graphics& g, juce::Rectangle<float> area, float s)
{
    g.setColour (juce::Colour (0x20101010));
    g.fillRoundedRectangle (area.reduced (s / 2.0f), 4.0f * s);
    g.setColour (juce::Colour (0xff51555b));
    g.fillRoundedRectangle (area.reduced (2.0f * s), 3.0f * s);
    g.setColour (juce::Colour (0xff2f3237));
    // One pixel further in than the fill before it, which leaves a border one pixel wide at any
    // scale.
    g.fillRoundedRectangle (area.reduced (2.0f * s + 1.0f), 3.0f * s - 1.0f);
}

static void drawRow (juce::Graphics& g, const juce::String& text, const juce::Font& font, juce::Rectangle<float> row,
                     juce::Justification justification = juce::Justification::centredRight)
{
    g.setFont (font);
    g.drawFittedText (text, row.toNearestInt(), justification, 1);
}

/** Shows "C#4 7" as a large C#, a small 4 and +07c. */
static void drawNoteRow (juce::Graphics& g, const juce::String& note, juce::Rectangle<float> row, float s)
{
    const int letters = note.containsChar ('#') ? 2 : 1;
    // Only the part after the space is padded, so 7 becomes 07 and a text without a space gives
    // 00. A negative value brings its own sign.
    const auto cents = note.fromFirstOccurrenceOf (" ", false, false).paddedLeft ('0', 2);
    const auto lowered = row.translated (0.0f, std::trunc (2.5f * s));
    const float right = row.getRight();

    g.setColour (juce::Colours::white);
    // At a scale of 1 the letters end 39 before the right edge, the octave ends 32 before it and
    // the cents start 29 before it, so the three never share space.
    drawRow (g, note.substring (0, letters), getBoldFont (18.0f * s),
             row.withLeft (0.0f).withRight (right - 6.0f * s - std::trunc (33.5f * s)));
    drawRow (g, note.substring (letters, letters + 1), getBoldFont (14.0f * s),
             lowered.withRight (right - std::trunc (32.5f * s)));
    drawRow (g, (cents.containsChar ('-') ? "" : "+") + cents + "c", getBoldFont (14.0f * s),
             lowered.withX (right - 29.0f * s), juce::Justification::centredLeft);
}

//==============================================================================
LocalTooltip::LocalTooltip()
{
    setInterceptsMouseClicks (false, false);
}

void LocalTooltip::show (Content newContent, juce::Point<int> pointer, const PlotGeometry& geometry)
{
    // exchange() returns the old content, which is compared with the new one now in the member.
    // newContent has been moved from and must not be read below.
    if (std::exchange (content, std::move (newContent)) != content)
        repaint();

    scale = geometry.scale;
    // Frequency and level are the 2 fixed rows. With a note and 3 curves there are 6 rows, so 6 *
    // 18 + 14 = 122 before scaling.
    const auto numRows = 2 + content.curveLevels.size() + (content.note.isEmpty() ? 0 : 1);
    const int width = geometry.pixels (78), height = geometry.pixels (float (numRows) * rowHeight + 14.0f);
    const int gap = geometry.pixels (30);

    // Each axis flips by itself to the pointer's other side if the tooltip would cross the plot's
    // right or lower edge.
    setBounds (pointer.x + gap + width <= geometry.width ? pointer.x + gap : pointer.x - gap - width,
               pointer.y + gap + height <= geometry.height ? pointer.y + gap : pointer.y - gap - height, width, height);
}

void LocalTooltip::paint (juce::Graphics& g)
{
    const float s = scale, step = rowHeight * s, gap = std::trunc (2.5f * s);
    juce::Rectangle row (6.0f * s, std::trunc (6.0f * s - gap) + gap, float (getWidth()) - 12.0f * s, step);
    drawBackground (g, getLocalBounds().toFloat(), s);

    if (content.note.isNotEmpty())
    {
        drawNoteRow (g, content.note, row, s);
        row.translate (0.0f, step + gap);
    }

    // Only the note row uses the full width, so this has to follow it.
    row.removeFromRight (6.0f * s);
    g.setColour (juce::Colours::white.withAlpha (0.7f));
    drawRow (g, content.frequency, getBoldFont (16.0f * s), row);
    row.translate (0.0f, step);
    drawRow (g, content.level, getBoldFont (14.0f * s), row.translated (0.0f, gap));

    for (const auto& [text, colour] : content.curveLevels)
    {
        row.translate (0.0f, step);
        g.setColour (colour);
        drawRow (g, text, getRegularFont (14.0f * s), row);
    }
}

//==============================================================================
RefLineTooltip::RefLineTooltip (Subject subjectToShow) : subject (subjectToShow)
{
    setInterceptsMouseClicks (false, false);
}

/** There is a gap before each heading but the first. */
float RefLineTooltip::getRowTop (size_t index) const
{
    // The count includes the row itself, and the -1 relies on the first row being a heading. For
    // heading, value, heading, value, row 2 starts at 4 + 36 + 8 = 48 before scaling. An index
    // equal to the number of rows gives the bottom of the last one, from which show() gets the
    // height.
    const auto upToRow = std::span (rows).first (std::min (index + 1, rows.size()));
    const auto numGaps = std::ranges::count (upToRow, Row::Kind::heading, &Row::kind) - 1;
    return (4.0f + float (index) * rowHeight + 8.0f * float (numGaps)) * scale;
}

void RefLineTooltip::show (std::vector<Row> newRows, juce::Line<float> pixels, const PlotGeometry& geometry)
{
    std::erase_if (newRows, [] (const Row& row) { return row.text.isEmpty(); });

    if (std::exchange (rows, std::move (newRows)) != rows)
        repaint();

    scale = geometry.scale;
    // Needs the new rows and scale, and must precede the placing, which reads the width and
    // height.
    setSize (geometry.pixels (subject == Subject::line ? 100 : 74), int (getRowTop (rows.size()) + 8.5f * scale));

    const auto place = subject == Subject::line ? getPlaceAtLine (pixels, geometry) : getPlaceAtEnd (pixels, geometry);
    setBounds (getBounds().withPosition (place).constrainedWithin ({ geometry.width, geometry.height }));
}

static bool isSteep (juce::Line<float> line)
{
    return std::abs (line.getEndX() - line.getStartX()) <= std::abs (line.getEndY() - line.getStartY());
}

/** Where the line would go on; beside a steep line towards the middle. With no room there, above or below the end. */
juce::Point<int> RefLineTooltip::getPlaceAtEnd (juce::Line<float> line, const PlotGeometry& geometry) const
{
    const auto anchor = (subject == Subject::start ? line.getStart() : line.getEnd()).toInt();
    const bool runsRight = line.getEndX() >= line.getStartX();
    const bool toTheRight = isSteep (line) ? anchor.x < geometry.width / 2 : runsRight == (subject == Subject::end);
    const int x = toTheRight ? anchor.x + geometry.pixels (20) : anchor.x - geometry.pixels (20) - getWidth();
    const int y = anchor.y - getHeight() / 2;

    if (x >= 0 && x <= geometry.width - getWidth())
        return { x, y };

    // y is moved by a full height, so the tooltip starts or stops half its height from the end. x
    // may still be outside the plot; show() pulls it back in.
    return { x, y < geometry.height / 2 ? y + getHeight() : y - getHeight() };
}

/** At right angles to the line's middle: below it or to its right, unless the plot's edge is near. */
juce::Point<int> RefLineTooltip::getPlaceAtLine (juce::Line<float> line, const PlotGeometry& geometry) const
{
    const auto middle = line.getPointAlongLineProportionally (0.5f);
    // The second comparison cancels the line's direction. A quarter turn clockwise leads below a
    // line running right but above one running left, so the latter needs three quarter turns to
    // get below too.
    const bool flipped = isSteep (line)
                       ? (middle.x < 0.75f * float (geometry.width)) != (line.getStartY() > line.getEndY())
                       : (middle.y > 0.65f * float (geometry.height)) != (line.getEndX() < line.getStartX());

    const float angle = line.getAngle() + juce::MathConstants<float>::halfPi * (flipped ? 3.0f : 1.0f);
    // Half the diagonal is at most 0.71 of the longer side, so at 0.8 no corner touches the line,
    // whatever its slope.
    const auto centre = middle.getPointOnCircumference (0.8f * float (std::max (getWidth(), getHeight())), angle);
    return centre.toInt() - juce::Point (getWidth() / 2, getHeight() / 2);
}

void RefLineTooltip::paint (juce::Graphics& g)
{
    const float s = scale;
    drawBackground (g, getLocalBounds().toFloat(), s);

    for (size_t i = 0; i < rows.size(); ++i)
    {
        const auto& [kind, text] = rows[i];
        const juce::Rectangle area (10.0f * s, getRowTop (i), float (getWidth()) - 20.0f * s, rowHeight * s);
        g.setColour (kind == Row::Kind::heading ? juce::Colour (0xff808080) : juce::Colours::white);

        if (kind == Row::Kind::heading)
            drawRow (g, text, getBoldFont (15.0f * s), area, juce::Justification::centredLeft);
        else if (kind == Row::Kind::note)
            drawNoteRow (g, text, area.translated (std::trunc (6.5f * s), 0.0f), s);
        else
            drawRow (g, text, getSemiBoldFont (15.0f * s), area);
    }
}

} // namespace qelt::lumen
