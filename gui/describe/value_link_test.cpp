/*
 * Checks the value links against results worked out beforehand. A link gets a range and either a
 * value of its own or a variable, is moved by its setters, and is read back as a value, a text or
 * a position. The setters answer whether the value changed, so an EXPECT_FALSE around one means
 * that the value stayed. Links keep their state from one statement to the next, so the order
 * within a test matters.
 */
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "gui/describe/link_types.h"
#include "gui/describe/named_value.h"
#include "gui/describe/names.h"
#include "gui/describe/unit_links.h"
#include "gui/draw/style_names.h"
#include <cmath>
#include <gtest/gtest.h>

static ZXmlItem Element(std::initializer_list<std::pair<const char*, const char*>> attributes)
{
    ZXmlItem item("value");
    for (const auto& [name, value] : attributes)
        item.SetAttribute(name, ZString(value));
    return item;
}

TEST(ValueBinding, HoldsItsOwnValueOrAVariable)
{
    int32_t variable = 7;
    ZValueBinding<int32_t> binding = 1;
    ZValueBinding<int32_t> copy = binding;
    // The copy has its own value, so setting it leaves the first binding at 1.
    EXPECT_TRUE(copy.Set(2));
    EXPECT_EQ(binding.Get(), 1);

    EXPECT_TRUE(binding.Assign(&variable));
    EXPECT_FALSE(binding.Assign(7));
    // A literal 0 is taken as a number, not as a null pointer: the binding stays on the variable
    // and writes to it.
    EXPECT_TRUE(binding.Assign(0));
    EXPECT_EQ(variable, 0);
    // Without a variable the binding returns to its own value, still 1 because the writes in
    // between went to the variable.
    EXPECT_TRUE(binding.Bind(nullptr));
    EXPECT_EQ(binding.Get(), 1);
}

// Whoever opens the text entry and confirms it as it is keeps the value.
TEST(ValueLink, ReadsWhatItShows)
{
    ZDoubleParameter plain;
    ZPercentParameter percent;
    ZPhaseParameter phase;
    ZVolumeParameter volume;
    ZPanoramaParameter panorama;
    ZPitchParameter pitch;
    ZTimeMsParameter time;
    ZSignalShapeParameter shape;
    ZFrequencyParameter frequency;
    ZLinearFrequencyParameter linear;
    ZLogFrequencyParameter logarithmic;
    ZSquareLawValueLink averaging(1, 1, 256);
    averaging.format = "{0.1}x";
    const struct {
        ZDoubleParameter& link;
        double value;
        ZString text;
    } cases[] = {{plain, 0.5, "0.5000"}, {percent, 0.005, "0.50%"}, {percent, 0.25, "25.0%"},
        {phase, 0.25, u"90° (25.0%)"}, {volume, 0.01, "-40.0 dB"}, {volume, 0, "silence"},
        {panorama, -0.25, "25% left"}, {panorama, 0, "center"}, {panorama, 1, "100% right"}, {pitch, 0, "0"},
        {pitch, 1.5, "+1.50"}, {pitch, -12, "-12.00"}, {time, 0.25, "250 ms"}, {shape, 5, "Sine"},
        {shape, 5.25, "75% Sine, 25% Harmonics"}, {shape, 15, "Mess"}, {frequency, 440, "440.0 Hz"},
        {linear, 12500, "12.5 kHz"}, {logarithmic, 3, "1000 Hz"}, {averaging, 16.5, "16.5x"}};
    for (const auto& [link, value, text] : cases) {
        SCOPED_TRACE(text.ToUtf8());
        // Moves the link off the expected value, so that ParseValue has a change to report.
        link.SetNormalised(0.777);
        EXPECT_TRUE(link.ParseValue(text));
        EXPECT_NEAR(link.GetValue(), value, 1e-9);
        EXPECT_EQ(link.GetDisplayText(), text);
        // The same round trip by way of a position, which must not lose digits that the text
        // shows.
        EXPECT_EQ(link.FormatNormalised(link.ParseToNormalised(text)), text);
        for (const char* unreadable : {"", "-", "loud"})
            EXPECT_FALSE(link.ParseValue(unreadable));
        EXPECT_EQ(link.GetDisplayText(), text);
    }
    // The "x" of the format may be left out when typing.
    EXPECT_TRUE(averaging.ParseValue("4"));
    // 0 Hz has no logarithm, so the text counts as unreadable and isn't limited to 20 Hz.
    EXPECT_FALSE(logarithmic.ParseValue("0"));
}

TEST(ValueLink, Positions)
{
    ZIntegerParameter integer(0, 0, 3);
    // 0.5 of the way from 0 to 3 is 1.5, which rounds to 2.
    EXPECT_TRUE(integer.SetNormalised(0.5));
    EXPECT_EQ(integer.GetValue(), 2);
    EXPECT_EQ(integer.GetStepCount(), 4);
    EXPECT_EQ(integer.GetIndexText(1), "1");

    ZFloatParameter quantised(0.3f);
    // Five steps lie at 0, 0.25, 0.5, 0.75 and 1; 0.3 is drawn at the nearest.
    quantised.quantisationSteps = 5;
    EXPECT_EQ(quantised.GetNormalisedQuantised(), 0.25);

    // 64.75 is a quarter of the way from 1 to 256, and the root of 0.25 is 0.5.
    ZSquareLawValueLink square(64.75, 1, 256);
    EXPECT_EQ(square.GetNormalised(), 0.5);
    ZFourthPowerValueLink steep(0, 0, 16);
    // 0.5 to the fourth power is 1/16, and 1/16 of the range is 1.
    EXPECT_TRUE(steep.SetNormalised(0.5));
    EXPECT_EQ(steep.GetValue(), 1);
    EXPECT_EQ(steep.GetNormalised(), 0.5);

    // The middle of a logarithmic scale is the geometric mean: the root of 20 * 20000 is about
    // 632.456.
    EXPECT_NEAR(ZFrequencyParameter(632.456).GetNormalised(), 0.5, 1e-6);
    // A minimum of 0 has no logarithm, yet the maximum must still be at position 1.
    EXPECT_EQ(ZFrequencyParameter(100, 0, 100).GetNormalised(), 1);
    // An empty range must not lead to a division by 0.
    EXPECT_EQ(ZDoubleParameter(1, 2, 2).GetNormalised(), 0);
    EXPECT_EQ(ZDoubleParameter(NAN, 2, 3).GetValue(), 2);
}

TEST(ValueLink, MapsWholeArraysOfPositions)
{
    // The expected values belong to the positions 0, 0.25 and 1.
    const auto check = [](const auto& link, const std::vector<double>& expected) {
        std::vector<double> doubles = {0, 0.25, 1};
        std::vector<float> floats = {0, 0.25f, 1};
        link.NormalisedToValues(doubles);
        link.NormalisedToValues(floats);
        for (size_t i = 0; i < expected.size(); ++i) {
            EXPECT_NEAR(doubles[i], expected[i], 1e-12);
            EXPECT_EQ(floats[i], expected[i]);
        }
    };
    check(ZPitchParameter(), {-12, -6, 12});
    // Arrays aren't rounded to whole numbers, so an integer link gives 1.5 here.
    check(ZIntegerParameter(1, 1, 3), {1, 1.5, 3});
    // 0.25 squared is 0.0625; times the range of 255, plus 1, that is 16.9375.
    check(ZSquareLawValueLink(1, 1, 256), {1, 16.9375, 256});
    check(ZFourthPowerValueLink(1, 1, 257), {1, 2, 257});
    // A quarter of the way on a logarithmic scale from 100 to 1600 is a factor of 2, the fourth
    // root of 16.
    check(ZFrequencyParameter(100, 100, 1600), {100, 200, 1600});
}

TEST(ValueLink, WheelAndSteps)
{
    ZIntegerParameter integer(50, 0, 100);
    // 3 notches are one step up to 51, then 8 are two steps down to 49.
    integer.Nudge(3);
    integer.Nudge(-8);
    EXPECT_EQ(integer.GetValue(), 49);
    // The doubling stops at the largest increment, here 10, so two increments add 20.
    integer.Step(2, 5);
    EXPECT_EQ(integer.GetValue(), 69);

    ZFrequencyParameter frequency(1000);
    frequency.Nudge(1);
    // A notch moves the position by 0.00025, which on this scale multiplies the value by 1000 to
    // the power of 0.00025.
    EXPECT_NEAR(frequency.GetValue(), 1001.728, 1e-3);
    // A period of 1 µs is 1 MHz, which is limited to 20 kHz; from there a notch upwards changes
    // nothing.
    frequency.SetFromPeriod(1e-6);
    EXPECT_FALSE(frequency.Nudge(1));
    EXPECT_EQ(frequency.GetValue(), 20000);

    ZStepDoubleParameter stepped(0.6, 0, 1, 0.25);
    EXPECT_EQ(stepped.GetValue(), 0.5);
    stepped.Nudge(1);
    EXPECT_EQ(stepped.GetValue(), 0.75);
    // Without a step the 0.6 is no longer rounded to 0.5.
    stepped.ReadDescription(Element({{"step", "0"}, {"value", "0.6"}}));
    EXPECT_EQ(stepped.GetValue(), 0.6);
}

TEST(ValueLink, WideRangesDontOverflow)
{
    ZInt64Parameter wide(0, INT64_MIN, INT64_MAX);
    // The range has 2^64 values, more than the count can hold, so the count stops at the largest
    // int32_t.
    EXPECT_EQ(wide.GetStepCount(), INT32_MAX);
    EXPECT_EQ(wide.GetNormalised(), 0.5);
    wide.Step(INT32_MAX, 1000);
    EXPECT_EQ(wide.GetValue(), INT64_MAX);
    // Read by way of a double, this number would lose its last digit.
    wide.SetText("-9223372036854775807");
    EXPECT_EQ(wide.GetText(), "-9223372036854775807");
    EXPECT_EQ(wide.FormatNormalised(1), "9223372036854775807");

    ZInt16Parameter narrow(0, -30000, 30000);
    // 70000 has to be limited before it's narrowed: cut to 16 bits it would be 4464.
    narrow.ParseValue("70000");
    EXPECT_EQ(narrow.GetValue(), 30000);
}

TEST(ValueLink, DescriptionAndState)
{
    int32_t variable = 0;
    ZIntegerParameter link(&variable);
    link.ReadDescription(
        Element({{"id", "n"}, {"max", "100"}, {"default", "20"}, {"value", "500"}, {"format", "{0} ms"}}));
    // The 500 is limited to the new maximum, and the bound variable gets the result.
    EXPECT_EQ(variable, 100);
    EXPECT_FALSE(link.ParseValue("long"));
    EXPECT_TRUE(link.ParseValue("30 ms"));
    // A malformed format throws and leaves the earlier one in use.
    EXPECT_THROW(link.ReadDescription(Element({{"format", "{0"}})), ZException);
    EXPECT_EQ(link.GetDisplayText(), "30 ms");

    ZXmlItem state;
    link.SaveState(state);
    link.LoadState(ZXmlItem());
    EXPECT_EQ(variable, 20);
    link.LoadState(state);
    EXPECT_EQ(variable, 30);
    link.ResetToDefault();
    // The item still has "n" from the first save; saving the default has to remove it.
    link.SaveState(state);
    EXPECT_FALSE(state.HasAttribute("n"));
}

TEST(ValueLink, AsksForANoteEditorOnlyInTheAudibleRange)
{
    EXPECT_EQ(ZLogFrequencyParameter().GetEditorRequest(), ZValueEditorRequest::Note);
    EXPECT_EQ(ZFrequencyParameter(1, 0.1, 20).GetEditorRequest(), ZValueEditorRequest::None);
}

TEST(ValueLink, TypeWordsAndTheirDefaults)
{
    // The type words are read in any case, as "INT" shows.
    const std::pair<ZString, const char*> cases[] = {{"INT", "0"}, {"frequency", "20.00 Hz"},
        {"frequencylog", "440.0 Hz"}, {"frequencylinear", "1000 Hz"}, {"volume", "0.00 dB"}, {"timems", "1000 ms"},
        {"signalgeneratorshape", "Sine"}, {"stdcolor", "shape"}, {"verticalobjectlayout", "Center"},
        {"language", "English"}, {"threadpriority", "Normal"}, {"controltype", "window"}};
    for (const auto& [type, text] : cases) {
        const auto link = CreateValueLink(type);
        ASSERT_TRUE(link) << type.ToUtf8();
        link->ResetToDefault();
        EXPECT_EQ(link->GetDisplayText(), text);
    }
    EXPECT_FALSE(CreateValueLink(u"integer"));
}

TEST(NamedValue, UnknownWordsAreTheFallback)
{
    ZNamedValue language(ZLanguageNames, 31);
    EXPECT_FALSE(language.IsDefault());
    // "CZECH" is matched in any case. "7" is no name, so the value becomes the fallback, English,
    // and not the new default.
    language.ReadDescription(Element({{"default", "CZECH"}, {"value", "7"}}));
    EXPECT_EQ(language.GetText(), "English");
    language.ResetToDefault();
    EXPECT_EQ(language.GetText(), "Czech");

    ZNamedValue bitmap(ZStdBitmapNames, 0);
    // The five names share the positions in equal parts: 0.19 * 5 is below 1 and gives the first
    // name, 0.2 * 5 is 1 and gives the second.
    for (const auto& [position, name] : {std::pair{0.0, "yes"}, {0.19, "yes"}, {0.2, "no"}, {1.0, "exclamation"}})
        EXPECT_EQ(bitmap.FormatNormalised(position), name);
    EXPECT_FALSE(bitmap.Nudge(-1));
    // 8 notches are two steps, to the third of five names.
    EXPECT_TRUE(bitmap.Nudge(8));
    EXPECT_EQ(bitmap.GetNormalised(), 0.5);
}

TEST(NamedValue, AListKeepsItsIndexInRange)
{
    int32_t index = 9;
    // The constructor already brings the variable into the range, from 9 to 2.
    ZNamedValue list({"Latest", u"Béta", "Old"}, &index);
    EXPECT_EQ(index, 2);
    EXPECT_FALSE(list.ParseValue("unknown"));
    // Neither case nor accents matter when a name is typed.
    EXPECT_TRUE(list.ParseValue("beta"));
    EXPECT_EQ(index, 1);
    // Written behind the link's back, so reading must cope with an index outside the list.
    index = -5;
    EXPECT_EQ(list.GetDisplayText(), "Latest");
    list.SetIndex(1000);
    EXPECT_FALSE(list.Step(INT32_MAX));
    EXPECT_EQ(index, 2);
    // An empty list has no name to show; its text is empty and its index 0.
    list.SetNames({});
    EXPECT_EQ(list.GetDisplayText(), "");
    EXPECT_EQ(list.GetIndex(), 0);
}
