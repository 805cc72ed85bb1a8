#include "qelt/core/NumberText.h"
#include "qelt/core/ParameterKinds.h"
#include <gtest/gtest.h>
#include <cmath>

using namespace qelt;

TEST (NumberText, ReadsWhatATextBeginsWith)
{
    const struct { const char* text; std::optional<double> expected; } cases[] = {
        { "4.5",       4.5 },
        { "  +3 dB",   3.0 },
        { "-0.25ms",   -0.25 },
        { "1e3",       1000.0 },
        { "4,5",       4.0 },
        { "",          {} },
        { "+",         {} },
        { "+-3",       {} },
        { "dB",        {} },
        { "nan",       {} },
        { "-inf",      {} },
        { "1e999",     {} },
    };

    for (const auto& c : cases)
        EXPECT_EQ (readNumber (c.text), c.expected) << c.text;
}

static LogTimeParameter makeAttack()    { return { "Attack", "Attack", 0.1, 600.0, 10.0 }; }
static LogTimeParameter makeRelease()   { return { "Release", "Release", 5.0, 2000.0, 100.0 }; }
static RatioParameter makeRatio()       { return { "Ratio", "Ratio", 1.1, 10.9, 4.0 }; }

TEST (Parameter, ShowsItsValuesAsTexts)
{
    const Parameter tenths ("T", "", "Hz", -12.0, 12.0, 0.0, 1), whole ("W", "", "", -12.0, 12.0, 0.0, 0);
    const Parameter special ("S", "", "dB", 0.0, 10.0, 5.0, 1, "Off|Half|Full");
    const DiscreteParameter window ("D", "", "", 0, 3, 0, "None|Hann|BH4|BH7"), plain ("P", "", "", 0, 100, 0);
    const BooleanParameter toggle ("B", "", "", true, "Off|On");
    const auto attack = makeAttack(), release = makeRelease();
    const auto ratio = makeRatio();

    const struct { const Parameter& parameter; double x; const char* text; const char* withLabel; } cases[] = {
        { tenths,   0.25,    "0.3",   "0.3 Hz" },
        { tenths,   -12.0,   "-12.0", "-12.0 Hz" },
        { whole,    2.5,     "3",     "3" },
        { whole,    -2.5,    "-2",    "-2" },
        { special,  -1.0,    "Off",   "Off" },
        { special,  5.0,     "Half",  "Half dB" },
        { special,  10.0,    "Full",  "Full" },
        { window,   2.4,     "BH4",   "BH4" },
        { window,   -1.0,    "",      "" },
        { window,   4.0,     "",      "" },
        { plain,    99.6,    "100",   "100" },
        { toggle,   0.49,    "Off",   "Off" },
        { toggle,   0.5,     "On",    "On" },
        { attack,   0.1,     "0.10",  "0.10 ms" },
        { attack,   5.55,    "5.6",   "5.6 ms" },
        { attack,   0.997,   "1.00",  "1.00 ms" },
        { attack,   9.97,    "10.0",  "10.0 ms" },
        { attack,   500.0,   "500",   "500 ms" },
        { attack,   500.4,   "500",   "0.5 sec" },
        { attack,   600.0,   "600",   "0.6 sec" },
        { release,  1500.0,  "1500",  "1.5 sec" },
        { ratio,    4.0,     "4.0",   "4.0:1" },
    };

    for (const auto& c : cases)
    {
        EXPECT_EQ (c.parameter.getTextForValue (c.x), c.text) << c.x;
        EXPECT_EQ (c.parameter.getTextWithLabelForValue (c.x), c.withLabel) << c.x;
    }
}

/** A kind whose first quarter takes up half of a control. */
template <typename Kind>
struct Bent : Kind
{
    template <typename... Arguments>
    explicit Bent (Arguments... arguments) : Kind (arguments...)
    {
        this->setResponseCurve ({ { 0.5f, 0.25f }, { 0.75f, 0.5f } });
    }
};

TEST (Parameter, ResponseCurveBendsTheMappingOfEachKind)
{
    const Bent<Parameter> plain ("P", "", "", 0.0, 8.0, 2.0, 1);
    const Bent<Parameter> inverted ("I", "", "", 0.0, 8.0, 2.0, 1, "", parameterIsInverted);
    const Bent<LogTimeParameter> release ("Release", "", 5.0, 2000.0, 100.0);
    const Bent<RatioParameter> ratio ("Ratio", "", 1.1, 10.9, 4.0);
    EXPECT_EQ (plain.getNormalisedValue(), 0.5f);

    const struct { const Parameter& parameter; double value; float position; } cases[] = {
        { plain,    0.0,   0.0f },
        { plain,    1.0,   0.25f },
        { plain,    3.0,   0.625f },
        { plain,    6.0,   0.875f },
        { plain,    8.0,   1.0f },
        { inverted, 7.0,   0.25f },
        { release,  100.0, 0.75f },
        { ratio,    2.0,   0.75f },
    };

    for (const auto& c : cases)
    {
        EXPECT_FLOAT_EQ (c.parameter.toNormalised (c.value), c.position) << c.value;
        EXPECT_NEAR (c.parameter.fromNormalised (c.position), c.value, 1.0e-6) << c.value;
    }
}

TEST (Parameter, UnderstandsTexts)
{
    const Parameter level ("L", "", "dB", -12.0, 12.0, 0.0, 1),
                    special ("S", "", "", 0.0, 10.0, 5.0, 1, "Off|Half|Full");
    const DiscreteParameter window ("D", "", "", 0, 3, 0, "None|Hann|BH4|BH7"),
                            range ("R", "", "", 0, 2, 0, "2 dB|3 dB|4 dB"),
                            mode ("M", "", "", 0, 2, 0, "0.0|0.5|1.0"),
                            smoothing ("O", "", "", 0, 2, 0, "Raw|1 oct|1/3 oct");
    const auto attack = makeAttack(), release = makeRelease();
    const auto ratio = makeRatio();

    const struct { const Parameter& parameter; const char* text; std::optional<double> stored, entered; } cases[] = {
        { level,    "1,5 dB",    1.5,     1.5 },
        { level,    "nan",       {},      {} },
        { level,    "loud",      {},      {} },
        { special,  "oFF",       0.0,     0.0 },
        { special,  "half",      5.0,     5.0 },
        { special,  "FULL",      10.0,    10.0 },
        { window,   "hann",      1.0,     1.0 },
        { window,   "2",         2.0,     2.0 },
        { range,    "3 dB",      1.0,     1.0 },
        { range,    " 4",        4.0,     2.0 },
        { range,    "5",         5.0,     {} },
        { mode,     "1",         1.0,     2.0 },
        { mode,     "0,5",       0.0,     1.0 },
        { smoothing, "1",        1.0,     1.0 },
        { smoothing, "1/3",      1.0,     2.0 },
        { smoothing, "",         {},      {} },
        { release,  "1.5 s",     1500.0,  1500.0 },
        { release,  "1,5 SEC",   1500.0,  1500.0 },
        { release,  "150 ms",    150.0,   150.0 },
        { release,  "0.3",       0.3,     300.0 },
        { release,  "0.3ms",     0.3,     0.3 },
        { release,  "3",         3.0,     3.0 },
        { release,  "20",        20.0,    20.0 },
        { attack,   "0.05",      0.05,    50.0 },
        { attack,   "0,1s",      100.0,   100.0 },
        { attack,   "20Ms",      20.0,    20.0 },
        { attack,   "soon",      {},      {} },
        { ratio,    "4:1",       4.0,     4.0 },
        { ratio,    "4,0",       4.0,     4.0 },
        { ratio,    "20",        10.9,    10.9 },
        { ratio,    "0.5",       1.1,     1.1 },
    };

    for (const auto& c : cases)
    {
        EXPECT_EQ (c.parameter.parseText (c.text), c.stored) << c.text;
        EXPECT_EQ (c.parameter.parseEnteredText (c.text), c.entered) << c.text;
    }
}

TEST (Parameter, MapsItsRangeToAControl)
{
    const Parameter inverted ("I", "", "", 10.0, 20.0, 10.0, 0, {}, parameterIsInverted);
    const auto attack = makeAttack(), release = makeRelease();
    const auto ratio = makeRatio();

    const struct { const Parameter& parameter; double value; float position; double tolerance; } cases[] = {
        { inverted, 10.0,   1.0f,     0.0 },
        { inverted, 20.0,   0.0f,     0.0 },
        { release,  100.0,  0.5f,     1.0e-4 },
        { attack,   7.746,  0.5f,     1.0e-3 },
        { attack,   10.0,   0.52937f, 1.0e-3 },
        { ratio,    1.1,    0.0f,     0.0 },
        { ratio,    1.4,    0.25f,    0.0 },
        { ratio,    2.0,    0.5f,     0.0 },
        { ratio,    3.4,    0.75f,    0.0 },
        { ratio,    5.8,    0.9f,     0.0 },
        { ratio,    10.9,   1.0f,     0.0 },
    };

    for (const auto& c : cases)
    {
        EXPECT_NEAR (c.parameter.fromNormalised (c.position), c.value, c.tolerance) << c.value;
        EXPECT_NEAR (c.parameter.toNormalised (c.value), c.position, 0.02) << c.value;
    }

    EXPECT_NEAR (ratio.toNormalised (1.5), 0.2963, 1.0e-4);
    EXPECT_NEAR (ratio.toNormalised (4.0), 0.8062, 1.0e-4);
}

TEST (Parameter, GivesSignalProcessingItsOwnUnits)
{
    DecibelParameter level ("L", "", "dB", -48.0, 12.0, -6.02);
    auto attack = makeAttack();
    EXPECT_NEAR (level.getProcessingValue(), 0.5012, 1.0e-4);

    for (const auto& [value, expected] : { std::pair (0.123, 0.12), { 5.55, 5.6 }, { 123.4, 123.0 } })
    {
        attack.setValue (value, false);
        EXPECT_DOUBLE_EQ (attack.getProcessingValue(), expected);
    }
}

TEST (Parameter, TellsEachReaderOnceOfAChange)
{
    Parameter level ("L", "", "", 0.0, 10.0, 5.0, 1);
    level.setValue (5.0, false);
    EXPECT_FALSE (level.testChangeBits (changedForAll));

    level.setValue (5.0, true);
    EXPECT_TRUE (level.testAndClearChangeBits (changedForEditor));
    EXPECT_FALSE (level.testAndClearChangeBits (changedForEditor));
    EXPECT_TRUE (level.testAndClearChangeBits (changedForHost));

    DiscreteParameter choice ("C", "", "", 0, 3, 0);
    choice.setNormalisedValue (0.1f, false, changedForAll);
    EXPECT_FALSE (choice.testChangeBits (changedForAll)) << "still the same step";
    EXPECT_EQ (choice.getNormalisedValue(), 0.1f);
    choice.setNormalisedValue (0.3f, false, changedForAllButHost);
    EXPECT_TRUE (choice.testChangeBits (changedForProcessing));
    EXPECT_FALSE (choice.testChangeBits (changedForHost));
}

TEST (Parameter, CopiesAreOfTheSameKindAndHoldTheSame)
{
    const Bent<Parameter> plain ("P|Old", "Plain", "Hz", 0.0, 8.0, 2.0, 1, "Off|Half|Full");
    const DiscreteParameter choice ("D", "", "", 0, 3, 1, "None|Hann|BH4|BH7");
    const BooleanParameter toggle ("B", "", "", true, "Off|On");
    const DecibelParameter level ("L", "", "dB", -48.0, 12.0, -6.0);
    const TimeParameter time ("T", "", 1.0, 100.0, 20.0);
    const auto attack = makeAttack();
    const auto ratio = makeRatio();

    const std::pair<const Parameter&, const char*> cases[] = {
        { plain, "Parameter" },         { choice, "DiscreteParameter" },    { toggle, "BooleanParameter" },
        { level, "DecibelParameter" },  { time, "TimeParameter" },          { attack, "LogTimeParameter" },
        { ratio, "RatioParameter" },
    };

    for (const auto& [parameter, typeName] : cases)
    {
        SCOPED_TRACE (typeName);
        const auto original = parameter.clone();
        original->setNormalisedValue (0.7f, true, changedForHost);
        original->makeDefaultSnapPoints();

        const auto copy = original->clone();
        EXPECT_EQ (parameter.getTypeName(), typeName);
        EXPECT_EQ (copy->getTypeName(), typeName);
        EXPECT_EQ (copy->getAlternativeName(), parameter.getAlternativeName());
        EXPECT_EQ (copy->getTextWithLabel(), original->getTextWithLabel());
        EXPECT_EQ (copy->getProcessingValue(), original->getProcessingValue());
        EXPECT_EQ (copy->getSnapPointsText(), original->getSnapPointsText());
        EXPECT_TRUE (copy->testChangeBits (changedForHost));
        EXPECT_FALSE (copy->testChangeBits (changedForEditor));

        original->setNormalisedValue (0.1f, true, changedForAll);
        EXPECT_EQ (copy->getNormalisedValue(), 0.7f);
    }
}

TEST (Parameter, NeverHoldsWhatIsNoNumber)
{
    Parameter level ("L", "", "", 0.0, 10.0, 5.0, 1);
    level.setValue (std::nan (""), true);
    level.setNormalisedValue (std::nanf (""), true, changedForAll);
    EXPECT_FALSE (level.setValueFromText ("nan"));
    EXPECT_EQ (level.getValue(), 5.0);
}

TEST (Parameter, RangeAndLimitsMove)
{
    Parameter level ("old|older", "", "", 0.0, 10.0, 12.0, 1);
    EXPECT_EQ (level.getName(), "old");
    EXPECT_EQ (level.getAlternativeName(), "older");
    EXPECT_EQ (level.getHostName(), "old|older");
    EXPECT_EQ (level.getValue(), 10.0);
    EXPECT_EQ (level.getDefault(), 12.0);

    level.setLimits (2.0, 8.0, 5.0, 1);
    EXPECT_EQ (level.getValue(), 8.0);
    EXPECT_TRUE (level.testAndClearChangeBits (changedForEditor));
    level.setRange (0.0, 20.0, 5.0, 1, true);
    EXPECT_EQ (level.getValue(), 10.0);
    EXPECT_EQ (level.getNormalisedValue(), 0.5f);
    level.setRange (0.0, 40.0, 5.0, 1, false);
    EXPECT_EQ (level.getValue(), 20.0);

    BooleanParameter toggle ("B", "", "", true, "Off|On");
    toggle.setRange (-5.0, 5.0, 1.0, 0, true);
    EXPECT_EQ (toggle.getMaximum(), 1.0);
}

TEST (Parameter, SnapsToPoints)
{
    Parameter level ("L", "", "", -12.0, 12.0, 0.0, 1), steps ("S", "", "", 0.0, 10.0, 0.0, 0),
              odd ("O", "", "", 0.0, 2.0, 0.0, 0);
    auto attack = makeAttack();

    const struct { Parameter& parameter; const char* description; const char* points; } cases[] = {
        { level,  "-6,0,6",      "-12.0,-6.0,0.0,6.0,12.0" },
        { steps,  ":0:10:2",     "0,2,4,6,8,10" },
        { steps,  ":::5",        "0,5,10" },
        { steps,  "::6:-1",      "" },
        { steps,  ":::4S",       "0,3,5,8,10" },
        { odd,    "x,1",         "1,2" },
        { attack, ":100:400:100L", "100,200,300,400" },
    };

    for (const auto& c : cases)
    {
        c.parameter.setSnapPoints (c.description);
        EXPECT_EQ (c.parameter.getSnapPointsText(), c.points) << c.description;
    }

    level.setSnapPoints ("-6,0,6");
    EXPECT_EQ (level.getNearestSnapPointNormalised (0.375f), 0.25f) << "halfway: the earlier one";
    EXPECT_EQ (level.getNearestSnapPointIndex (0.4f), 2);
    EXPECT_DOUBLE_EQ (niceIntervalCount (200.0, 0.0, 20.0, 15.0), 10.0);

    steps.makeDefaultSnapPoints();
    EXPECT_EQ (steps.getSnapPointsText(), "0,1,2,3,4,5,6,7,8,9,10");
}
