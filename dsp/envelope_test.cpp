/*
 * Checks envelopes from single curve segments up to stored settings. Most evaluation tests build
 * an envelope from a few points and compare Evaluate with values worked out by hand; a noise test
 * then holds Fill and Transform to what Evaluate gives. The later tests cover the data around the
 * curve: point spans, sorting after an edit, change notice and the default cycle. The last two
 * send envelopes through an XML element, where stale or damaged attributes must not leak into the
 * result.
 */
#include "dsp/envelope.h"
#include "data/tree/settings_archive.h"
#include "dsp/kernels/testing/variants.h"

#include <cmath>
#include <numbers>

namespace {

using enum ZEnvelopeCurveType;

// Smoothing and flags keep the defaults of ZEnvelopePoint, so a test that needs others sets them
// afterwards.
ZEnvelopePoint Point(double x, double y, ZEnvelopeCurveType type, double curvature = 0, double setting = 0)
{
    ZEnvelopePoint point(x, y, curvature);
    point.type = type;
    point.setting = setting;
    return point;
}

// Lets a test build an envelope in one expression. The points go through SetData, as they do in
// the storage tests.
struct Envelope : ZEnvelope {
    Envelope(std::vector<ZEnvelopePoint> points = {}, ZEnvelopeMode mode = ZEnvelopeMode::Normal)
    {
        SetData({.points = std::move(points), .mode = mode});
    }
};

} // namespace

// The expected shares can be worked out by hand. Quadratic at 0.5 mixes t and t² equally: 0.25 +
// 0.125 = 0.375. Quartic does so with t⁴: 0.25 + 0.03125 = 0.28125. The Power case lies on a
// circle: 1 - sqrt(1 - 0.6²) = 0.2. With four items, Stairs at 0.7 is on step trunc(2.8) = 2, so
// 2/4. Triangles and Sines fit 3.5 periods and thus end at the top: 0.2 is 0.7 of a period, which
// gives 0.6.
TEST(Envelope, EachCurveTypeBetweenTwoPoints)
{
    // From (2, 1) to (4, 3); t and the value are shares of that. A curvature of 0.25 asks for four items.
    const struct {
        ZEnvelopeCurveType type;
        double curvature, setting, t, value;
    } cases[] = {
        {Quadratic, 0.5, 0, 0.5, 0.375},
        {Quartic, 0, 0, 0.3, 0.3},
        {Quartic, 0.5, 0, 0.5, 0.28125},
        {Quartic, -0.5, 0, 0.5, 0.71875},
        {Power, std::numbers::ln2 / 3, 0, 0.6, 0.2},
        {Free, 1, 0, 0.5, 0.25},
        {Free, -1, 1, 0.75, 0.75},
        {Free, 1, 1, 0.75, 0.25},
        {DoubleQuartic, 1, 0, 0.25, 1 / 32.0},
        {DoubleQuartic, 1, 0, 0.75, 31 / 32.0},
        {DoublePower, std::numbers::sqrt2 - 1, 0, 0.3, 0.1},
        {DoublePower, 1 - std::numbers::sqrt2, 0, 0.8, 0.6},
        {SmoothFlat, 0, 0, 0.25, 0.15625},
        {SmoothThrough, 0, 0, 0.25, 0.25},
        {Stairs, 0.25, 0, 0.7, 0.5},
        {Stairs, 0.1, 0, 0.99, 0},
        {Pulses, 0.25, 0, 0.1, 1},
        {Pulses, 0.25, 0, 0.2, 0},
        {Pulses, 0, 0, 0.4, 0},
        {Saw, 0.26, 0, 0.3, 0.2},
        {Saw, -0.25, 0, 0.3, 0.8},
        {Triangles, 0.25, 0, 0.2, 0.6},
        {Sines, 0.25, 0, 1 / 21.0, 0.25},
        {Sines, -0.25, 0, 1 / 21.0, 0.75},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        // A segment takes its type, curvature and setting from its left point, so the end point
        // needs only a position.
        const Envelope envelope({Point(2, 1, c.type, c.curvature, c.setting), {4, 3}});
        EXPECT_NEAR(envelope.Evaluate(2 + 2 * c.t), 1 + 2 * c.value, 1e-12);
        // Before the first point its value holds, and at the last point the end value is met
        // exactly, even by types such as Pulses or a falling Saw.
        EXPECT_EQ(envelope.Evaluate(1), 1);
        EXPECT_EQ(envelope.Evaluate(4), 3);
    }

    ZEnvelopePoint halfTooth = Point(0, 0, Saw);
    // Without this flag, a curvature of 0 gives half a tooth over the segment. Halfway along, it
    // has risen to 0.5 * 0.5 = 0.25.
    halfTooth.flags &= ~ZEnvelopePoint::WholeItemCount;
    EXPECT_EQ(Envelope({halfTooth, {1, 1}}).Evaluate(0.5), 0.25);
}

TEST(Envelope, FewPointsJumpsAndNarrowSegments)
{
    // No points give 0, and a single point gives its value everywhere.
    EXPECT_EQ(Envelope().Evaluate(0.5), 0);
    EXPECT_EQ(Envelope({{0.5, 7}}).Evaluate(0.9), 7);
    // Two points at the same position make a jump, and exactly there the later one counts. A NaN
    // position gives the value at the end.
    const Envelope jump({{0, 0}, {0.5, 0}, {0.5, 1}, {1, 1}});
    EXPECT_EQ(jump.Evaluate(0.499), 0);
    EXPECT_EQ(jump.Evaluate(0.5), 1);
    EXPECT_EQ(jump.Evaluate(NaN), 1);
    // The segment is only 1e-6 wide, so the division by its width loses digits; hence the wider
    // tolerance.
    EXPECT_NEAR(Envelope({Point(0.9, 0, SmoothFlat), {0.900001, 1}}).Evaluate(0.9000005), 0.5, 1e-6);

    // Ten steps of 0.1 end just before 1, where the last tooth would already begin anew.
    float values[11];
    Envelope({Point(0, 0, Saw, 0.25), {1, 1}}).Fill(values, 0, 0.1, 11);
    EXPECT_EQ(values[10], 1);
}

TEST(Envelope, SmoothCurvesJoinWithoutACorner)
{
    // The slope at the middle point is that of the line between its neighbours, (6 - 0) / (3 - 0)
    // = 2, although the two segments have mean slopes of 1 and 2.5. Difference quotients on both
    // sides must find it.
    const Envelope envelope({Point(0, 0, SmoothThrough), Point(1, 1, SmoothThrough), {3, 6}});
    EXPECT_NEAR((envelope.Evaluate(1) - envelope.Evaluate(1 - 1e-6)) * 1e6, 2, 1e-4);
    EXPECT_NEAR((envelope.Evaluate(1 + 1e-6) - envelope.Evaluate(1)) * 1e6, 2, 1e-4);
}

TEST(Envelope, SmoothingRoundsTheCornerWithinItsSpan)
{
    // The rounding runs from (1.5, 1.5), with slope 1, to (2.5, 1.5), with slope -2.
    using enum ZEnvelopeSmoothingType;
    for (const auto& [type, top] : {std::pair{TowardsPoint, 1.75}, {AlongSlopes, 1.8125}}) {
        // With curvature 1 the segment to (6, -30) is 2 - 2 (x - 2)², which is 0 at 3. The
        // positions 1.4 and 3 lie outside the rounding, where the curve must be unchanged.
        // TowardsPoint at 2 is halfway along a parabola pulled to the corner: 1.5 / 4 + 2 / 2 +
        // 1.5 / 4 = 1.75.
        ZEnvelopePoint corner = Point(2, 2, Quadratic, 1);
        corner.smoothing = 0.5;
        corner.smoothingType = type;
        const Envelope envelope({{0, 0}, corner, {6, -30}});
        EXPECT_DOUBLE_EQ(envelope.Evaluate(1.4), 1.4);
        EXPECT_DOUBLE_EQ(envelope.Evaluate(2), top);
        EXPECT_DOUBLE_EQ(envelope.Evaluate(3), 0);
    }
}

TEST(Envelope, BellsStandOnTheLineBetweenTheEnds)
{
    // The line between the ends is 1.5 at 1 and 1.75 at 1.5. The bell adds 3 at its centre and 3/e
    // half a unit beside it. Beyond the last point the value there holds, with whatever the bell
    // still adds.
    const Envelope envelope({{0, 1}, Point(1, 4, Quartic, 0, 0.75), {2, 2}}, ZEnvelopeMode::Bells);
    EXPECT_DOUBLE_EQ(envelope.Evaluate(1), 4.5);
    EXPECT_DOUBLE_EQ(envelope.Evaluate(1.5), 1.75 + 3 / std::numbers::e);
    EXPECT_EQ(envelope.Evaluate(5), envelope.Evaluate(2));
}

TEST(Envelope, AnyEnvelopeStaysBetweenItsPointsAndFillsAsItEvaluates)
{
    // Each point uses eight noise numbers, for nine points per seed. The seed in the trace is
    // enough to repeat a failure.
    for (int seed = 0; seed < 300; ++seed) {
        SCOPED_TRACE(seed);
        const Doubles noise = MakeNoise<double>(8 * 9, seed);
        std::vector<ZEnvelopePoint> points;
        for (auto r = noise.begin(); r != noise.end(); r += 8) {
            // Coarse positions make jumps; settings beyond their range end at its limits.
            auto& point = points.emplace_back(
                Point(std::round(r[0] * 20) / 20, r[1], ZEnvelopeCurveType(r[2] * 13), 3 * r[3] - 1.5, 3 * r[4] - 1.5));
            point.smoothing = 3 * r[5] - 1;
            point.smoothingType = ZEnvelopeSmoothingType(r[6] * 2);
            point.flags = int32_t(r[7] * 256);
        }
        const Envelope envelope(points);
        Doubles positions(601), values(601);
        // The positions run from -0.1 to 1.1 and so cover both sides of the points as well.
        FillRampDouble(positions.data(), 601, -0.1, 0.002);
        envelope.Fill(values.data(), -0.1, 0.002, 601);
        // Transform works in place here and gets falling positions, so it can't count on rising
        // input. Its element 600 - i belongs to position i, rounded to float.
        Floats backwards(positions.rbegin(), positions.rend());
        envelope.Transform(backwards.data(), backwards.data(), 601);
        for (size_t i = 0; i < values.size(); ++i) {
            // A centre of 0.5 with a tolerance of 0.5 means 0..1, and it also fails for NaN.
            ASSERT_NEAR(values[i], 0.5, 0.5) << i;
            ASSERT_NEAR(values[i], envelope.Evaluate(positions[i]), 1e-3) << i;
            ASSERT_NEAR(backwards[600 - i], envelope.Evaluate(float(positions[i])), 1e-3) << i;
        }
    }
}

TEST(Envelope, PointSpans)
{
    ZEnvelopeData data{.points = {{0, 0}, {2, 0}, {6, 0}}};
    // With the default flags the span is symmetric and reaches halfway to the nearer neighbour: 2
    // ± 1.
    EXPECT_EQ(data.GetPointSpan(1), (ZEnvelopeRange{1, 3}));
    for (ZEnvelopePoint& point : data.points)
        point.flags = 0;
    // Without flags each side reaches halfway to its own neighbour, so point 1 spans 1 to 4. An
    // end point has one neighbour and mirrors that distance: 0 ± 1 and 6 ± 2.
    EXPECT_EQ(data.GetPointSpan(0), (ZEnvelopeRange{-1, 1}));
    EXPECT_EQ(data.GetPointSpan(1), (ZEnvelopeRange{1, 4}));
    EXPECT_EQ(data.GetPointSpan(2), (ZEnvelopeRange{4, 8}));
    data.mode = ZEnvelopeMode::Bells;
    EXPECT_EQ(data.GetPointSpan(1), (ZEnvelopeRange{1.8, 2.2}));
}

TEST(Envelope, EditsSortThePointsAndKeepTheEndsOutside)
{
    ZEnvelope envelope;
    envelope.ResetToTwoPoints(1, 6);
    const int64_t changes = envelope.GetChangeCount();
    // The y values number the expected order. The NaN position is dropped, and 0.5 + 1e-11 counts
    // as equal to 0.5, so 3 stays before 4 as inserted. The points of the reset, 1 and 6, stay
    // outermost even beside points inserted at 0 and 1.
    envelope.Edit([](ZEnvelopeData& data) {
        data.points.insert(data.points.begin(), {{1, 5}, {0.5 + 1e-11, 3}, {NaN, 0}, {0.5, 4}, {0, 2}});
    });
    Doubles values;
    for (const ZEnvelopePoint& point : envelope.GetData().points)
        values.push_back(point.y);
    EXPECT_EQ(values, (Doubles{1, 2, 3, 4, 5, 6}));
    EXPECT_GT(envelope.GetChangeCount(), changes);

    ZEventTarget editor;
    ZEventArgs heard;
    envelope.OnChange.AddHandler(&editor, [&](ZEventArgs& args) { heard = args; });
    envelope.NotifyChange(&editor);
    EXPECT_EQ(heard.sender, &editor);
    EXPECT_EQ(heard.value, -1);
}

TEST(Envelope, ABentTriangleIsNotTheDefaultCycle)
{
    ZEnvelope envelope;
    envelope.ResetToDefaultCycle();
    Floats values(8);
    envelope.Fill(values.data(), 0, 0.125, 8);
    EXPECT_EQ(values, (Floats{0, 0.5, 1, 0.5, 0, -0.5, -1, -0.5}));
    EXPECT_EQ(envelope.GetData().yRange, (ZEnvelopeRange{-1, 1}));
    EXPECT_TRUE(envelope.IsDefaultCycle());
    // The points stay where they were, so the curvature alone has to make the difference.
    envelope.Edit([](ZEnvelopeData& data) { data.points[1].curvature = 0.5; });
    EXPECT_FALSE(envelope.IsDefaultCycle());
}

TEST(Envelope, StoresAndLoadsEverythingAlsoOverOlderSettings)
{
    ZEnvelopePoint point = Point(-1, 3, Sines, 0.5, -0.25);
    point.flags = 7;
    point.smoothing = 0.75;
    point.smoothingType = ZEnvelopeSmoothingType::AlongSlopes;
    // Filled by position, so this list must follow the order of the fields in ZEnvelopeData.
    const ZEnvelopeData special{
        {point, {0, 0}, {2, 1}}, {-1, 2}, {-3, 4}, ZEnvelopeMode::Bells, true, Saw, true, true, 3, 5};
    const ZEnvelopeData plain{.points = {{0.5, 0.5}}};

    ZXmlItem element;
    element.SetAttribute("ENVPRESET", 0);
    ZEnvelope source, target;
    // The second plain pass stores over the attributes of the special one, which must vanish, and
    // loads into a target that still holds special data. ENVPRESET has to go with the first
    // storing, since an element that has it loads as the default line.
    for (const ZEnvelopeData& data : {plain, special, plain}) {
        source.SetData(data);
        source.Serialize(ZSettingsArchive::Storing(element));
        target.Serialize(ZSettingsArchive::Loading(element));
        EXPECT_EQ(target.GetData(), data);
        EXPECT_EQ(element.GetAttributeText("Mode"), data == special ? "Bells" : "");
    }
    EXPECT_TRUE(element.GetAttributes().empty());

    // A preset neither holds nor changes how the editor snaps.
    element.SetFlags(ZSettingsArchive::PresetFlag);
    const auto preset = ZSettingsArchive::Storing(element.AddSubItem("Preset"));
    source.SetData(special);
    source.Serialize(preset);
    EXPECT_FALSE(preset.GetElement().HasAttribute("SnapToGridX"));
    // The source still has its snapping from SetData; loading must leave it alone rather than
    // reset it for lack of an attribute.
    source.Serialize(ZSettingsArchive::Loading(preset.GetElement()));
    EXPECT_EQ(source.GetData(), special);
}

TEST(Envelope, DamagedSettingsLoadAsDefaults)
{
    ZXmlItem element;
    element.SetAttribute("Mode", "Whistles");
    element.SetAttribute("MinX", 5);
    element.SetAttribute("MaxY", NaN);
    element.AddSubItem("Point").SetAttribute("Y", 1e300);
    ZEnvelope envelope, line;
    line.ResetToTwoPoints(0, 1);
    envelope.Serialize(ZSettingsArchive::Loading(element));
    // The point with the huge Y is dropped, which leaves none, so the default line takes over.
    EXPECT_EQ(envelope.GetData(), line.GetData());

    ZXmlItem& point = element.AddSubItem("Point");
    point.SetAttribute("Type", "sTAIRS");
    point.SetAttribute("SmoothingType", 9);
    point.SetAttribute("Curvature", 1e9);
    envelope.Serialize(ZSettingsArchive::Loading(element));
    // Only the good point remains. Its type is matched regardless of case, the unknown smoothing
    // type falls back to the default, and the curvature ends at its limit of 1.
    EXPECT_EQ(envelope.GetData().points, std::vector{Point(0, 0, Stairs, 1)});

    // With this attribute present, the points and the other attributes are ignored.
    element.SetAttribute("ENVPRESET", 0);
    envelope.Serialize(ZSettingsArchive::Loading(element));
    EXPECT_EQ(envelope.GetData(), line.GetData());
}
