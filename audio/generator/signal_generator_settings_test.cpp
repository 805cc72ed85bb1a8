/*
 * Tests how a signal generator's settings go into an XML element and come back. Small helpers turn
 * elements into text and back, list their names and hand them to the generator by copy, so a test
 * can store, edit and reload one element. Two tests start from a generator moved far from its
 * defaults, in Normal and in Harmonics mode: one expects the same wave after a round trip, the
 * other damages the stored element at random and expects a wave within -1 to 1 or a ZException.
 * The rest cover which names are stored, older forms, limits, step sequences and custom samples.
 */
#include "audio/generator/signal_generator.h"
#include "data/stream/memory_stream.h"
#include "data/tree/settings_archive.h"
#include "foundation/random.h"
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

namespace {

ZXmlItem Parse(const std::string& text)
{
    ZMemoryStream stream(static_cast<const void*>(text.data()), int64_t(text.size()));
    ZXmlItem item;
    item.LoadChecked(stream);
    return item;
}

std::string ToText(const ZXmlItem& item)
{
    ZMemoryStream stream;
    item.SaveXmlText(stream);
    return std::string(stream.GetBytes());
}

// The names of attributes and sub-elements: "a b Sub(c)".
std::string Outline(const ZXmlItem& item)
{
    // Attributes come first, then sub-elements by recursion, so an empty element shows as
    // "Zoom()". Values are left out: an outline proves which settings were stored, not what they
    // hold.
    ZStringArray names;
    for (const ZXmlAttribute& attribute : item.GetAttributes())
        names.push_back(attribute.key.GetName());
    for (const ZXmlItem& sub : item)
        names.push_back(sub.GetName() + "(" + Outline(sub).c_str() + ")");
    return Join(names, u" ").ToUtf8();
}

// The element is taken by value and returned, so the caller's own stays as it was. Passing a
// filled element stores over its content, which lets a test check that old settings do not
// survive.
ZXmlItem Store(ZSignalGenerator& generator, ZXmlItem element = ZXmlItem("preset"))
{
    generator.SerializeSettings(ZSettingsArchive::Storing(element));
    return element;
}

// Takes a copy, so const elements and temporaries can be loaded. A ZException from the generator
// passes through to the test.
void Load(ZSignalGenerator& generator, ZXmlItem element)
{
    generator.SerializeSettings(ZSettingsArchive::Loading(element));
}

// Moves the shared settings and those of the given mode away from their defaults. The harmonics
// branch returns early and leaves the shape settings alone, because they are not stored in that
// mode and would differ after a round trip.
void ChangeEverything(ZSignalGenerator& g, ZGeneratorMode mode)
{
    g.mode = mode;
    g.normalize = g.interpolateShapeChanges = g.interpolate10 = g.assignable = false;
    g.invert = true;
    g.viewRange = {0.25, 0.5, 0.125, 0.75, true, true};
    g.currentPreset = {"Warm", "Pads~Warm"};
    if (mode == ZGeneratorMode::Harmonics) {
        g.harmonicCount = 256;
        g.harmonics = {{}, 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.05, 0.8, 0.9};
        g.analysis = {.filePath = u"/sounds/flöte.wav",
            .position = 0.7,
            .averaging = 5,
            .detectionMode = ZDetectionMode::Quick,
            .isAvailable = true,
            .harmonics = {{0.5, 1}, {0.25, 0.75}}};
        // Comes after the settings and the analysis are in place, as the tables are made from
        // them.
        g.GenerateHarmonics();
        return;
    }
    g.settings = {7.5, 0.1, 0.2, 0.3, 0.4, 0.5, -0.6, 0.7, 0.8, {0.1, 0, 0, 0, 0, 0, -0.2}, {0.3, 0, 0, 0, 0, 0, 0.4},
        ZShapeSettings::DefaultStepValues, true, false, 0.9, 0.05};
    // The default levels would count as unchanged, so one level within the five steps is altered.
    g.settings.stepValues[4] = 0.5;
    ZShapeData& data = g.shapeData;
    data.steps = {5, {0, 36, 3}, false, 4};
    data.fundamental = 0.5;
    data.transformEnable = data.amplitudeTransformEnable = true;
    for (ZEnvelope* curve : {&data.envelope, &data.transform, &data.amplitudeTransform})
        curve->Edit([](ZEnvelopeData& edited) { edited.points.emplace_back(0.4, 0.6, 0.5); });
    ZAudioSample sample(1, 3);
    sample.GetChannel(0)[1] = 0.9f;
    g.SetCustomSample(sample);
}

TEST(GeneratorSettings, StoresOnlyWhatDiffers)
{
    using G = ZSignalGenerator;
    // STEPPRESET stands for an untouched step sequence and gives way to a Step element once a
    // level or type changes. Step lists the levels that differ from 1: the default eight alternate
    // between 1 and -1, so items 1, 3 and 5 appear beside the altered item 7. The last case also
    // sets a phase, which leaves no trace in Harmonics mode.
    const std::pair<void (*)(G&), const char*> cases[] = {
        {[](G&) {}, "STEPPRESET Zoom()"},
        {[](G& g) { g.isOscillator = true; }, "InterpolateShapeChanges STEPPRESET Zoom()"},
        {[](G& g) { g.viewRange.maxX = 0.5, g.normalize = false; }, "Normalize STEPPRESET Zoom(Zoom(MaxX))"},
        {[](G& g) { g.settings.stepValues[7] = 0.5, g.shapeData.steps.types[2] = 1; },
            "Zoom() Step(Item1 Item3 Item5 Item7 Types2)"},
        {[](G& g) { g.settings.harmonicLevels[1] = 0.5; }, "STEPPRESET Zoom() Operations(Harmonic3)"},
        {[](G& g) { g.shapeData.hasCustomSample = true; }, "STEPPRESET Zoom() CustomSample(Depth flac)"},
        {[](G& g) { g.mode = ZGeneratorMode::Harmonics, g.settings.phase = 1; },
            "Mode Zoom() Harmonics(Count Harmonicity Slope Fullness FundamentalMinimum SampleRatio Seed SamplePosition "
            "SampleFilePath Magnitudes() Phases())"},
    };
    for (const auto& [change, expected] : cases) {
        G generator;
        change(generator);
        EXPECT_EQ(Outline(Store(generator)), expected);
    }
    // The default of interpolateShapeChanges depends on isOscillator. A missing attribute reads as
    // false for an oscillator, which is why the second case above has to store the value true.
    G oscillator;
    oscillator.isOscillator = true;
    Load(oscillator, ZXmlItem());
    EXPECT_FALSE(oscillator.interpolateShapeChanges);
}

TEST(GeneratorSettings, ComeBackFromBothStoredForms)
{
    for (ZGeneratorMode mode : {ZGeneratorMode::Normal, ZGeneratorMode::Harmonics}) {
        for (bool asText : {false, true}) {
            SCOPED_TRACE(testing::Message() << "mode " << int(mode) << ", as text " << asText);
            ZSignalGenerator saved, loaded;
            ChangeEverything(saved, mode);
            // Into an element that holds other settings.
            const ZXmlItem element = Store(saved, Store(loaded));
            // The comparison below reads both wavetables, so the one of saved has to catch up with
            // its settings first. Nothing similar is called on loaded: Load must bring its table
            // up to date by itself.
            saved.RebuildWave();
            Load(loaded, Parse(asText ? ToText(element) : element.SaveToText().ToUtf8()));

            EXPECT_TRUE(loaded.settings == saved.settings);
            EXPECT_TRUE(loaded.shapeData.steps == saved.shapeData.steps);
            EXPECT_TRUE(loaded.harmonics == saved.harmonics);
            EXPECT_TRUE(loaded.analysis.harmonics == saved.analysis.harmonics);
            EXPECT_TRUE(loaded.viewRange == saved.viewRange);
            // The seed is stored in Harmonics mode only. In Normal mode loaded keeps its own,
            // which must differ from that of saved.
            EXPECT_EQ(loaded.seed == saved.seed, mode == ZGeneratorMode::Harmonics);
            EXPECT_EQ(loaded.analysis.filePath, saved.analysis.filePath);
            EXPECT_EQ(loaded.analysis.detectionMode, saved.analysis.detectionMode);
            EXPECT_EQ(loaded.currentPreset.name, "Warm");
            // Runs from one entry before the cycle to two after it, so the guard entries have to
            // match as well.
            for (int32_t i = -1; i < ZWavetable::Size + 2; ++i)
                ASSERT_NEAR(loaded.GetWavetable().Entries()[i], saved.GetWavetable().Entries()[i], 1e-5) << i;

            // Defaults over them leave nothing behind that would be read again.
            ZSignalGenerator fresh;
            Load(loaded, Store(fresh, element));
            // Storing into a new element shows the state of the generator itself, not leftovers in
            // the element it was loaded from.
            EXPECT_EQ(Outline(Store(loaded)), "STEPPRESET Zoom()");
        }
    }
}

TEST(GeneratorSettings, ReadsOlderFormsAndLimitsWhatItReads)
{
    ZSignalGenerator g;
    Load(g, Parse(R"(<p Mode="Saw" Smoothness="2.5" CurrentPresetID="a~b" CurrentPresetName="c">
        <Step StepItemCount="1000" StepQuantization="2000000000" Item0="0.5" Item2="1" Types0="37" Types1="-1" Types31="5" Item40="0"><Item2 value="0,25"/></Step>
        <Operations><Transform><Point X="0.5" Y="1"/></Transform></Operations><Zoom><Zoom MinX="1" MaxX="1"/></Zoom></p>)"));
    // "Saw" is no known mode name and falls back to Normal.
    EXPECT_EQ(g.mode, ZGeneratorMode::Normal);
    EXPECT_EQ(g.settings.smoothness, 1);
    EXPECT_EQ(g.currentPreset.name, "c");
    // The count 1000 comes down to 32 and the quantization 2000000000 to 100. Types 37 and -1 read
    // as 0, while the 5 at index 31 is kept.
    ZStepData steps{.count = 32, .quantization = 100};
    steps.types[31] = 5;
    EXPECT_TRUE(g.shapeData.steps == steps);
    // Item1 is missing and reads as 1, not as the -1 of the default sequence. Item2 is given
    // twice, and the sub-element with the decimal comma, "0,25", wins over the attribute's 1.
    EXPECT_EQ(std::vector(&g.settings.stepValues[0], &g.settings.stepValues[3]), (std::vector{0.5, 1.0, 0.25}));
    // The lone point at height 1 has no effect: the curve still maps 0.5 to 0.5.
    EXPECT_EQ(g.shapeData.transform.Evaluate(0.5), 0.5);
    // A range from 1 to 1 is empty, so the default view is used.
    EXPECT_TRUE(g.viewRange == ZGraphViewRange());

    // With STEPPRESET present the level in Item0 is passed over, while the count of -4 still comes
    // up to 1.
    Load(g, Parse(R"(<p STEPPRESET="9"><Step StepItemCount="-4" Item0="0.5"/></p>)"));
    EXPECT_EQ(g.shapeData.steps.count, 1);
    EXPECT_EQ(g.settings.stepValues, ZShapeSettings::DefaultStepValues);
    EXPECT_THROW(Load(g, Parse("<p><Step><Item3/></Step></p>")), ZException);

    g.analysis.filePath = "kept";
    Load(g,
        Parse(R"(<p Mode="harmonics"><Harmonics Count="9999" X0="1" X1="0.5" Y1="0.25" DetectionMode="quick"/></p>)"));
    // X attributes are levels and Y attributes phases, counted from 0; the missing Y0 gives a
    // phase of 0. Names in small letters are understood, too.
    EXPECT_EQ(g.harmonicCount, 256);
    EXPECT_TRUE(g.harmonics.tables == (ZHarmonicTables{{1, 0.5}, {0, 0.25}}));
    EXPECT_EQ(g.analysis.detectionMode, ZDetectionMode::Quick);
    // The element holds no sample path, so the one set before loading stays.
    EXPECT_EQ(g.analysis.filePath, "kept");

    ZXmlItem element = Parse(R"(<p Mode="Harmonics"><Harmonics Count="3"><Magnitudes/></Harmonics></p>)");
    const float levels[] = {NAN, 0.5, 0.25, 1};
    // Two floats are fewer than the three harmonics of Count, so the third level reads as 0. Of
    // four floats the last lies beyond Count and is dropped. NAN becomes 0 both times.
    for (size_t count : {2, 4}) {
        element.FindSubItemDeep("Magnitudes")->SetValueBuffer(levels, int64_t(count * sizeof(float)), true);
        Load(g, element);
        EXPECT_TRUE(g.harmonics.tables == (ZHarmonicTables{{0, 0.5, count > 2 ? 0.25f : 0}}));
    }
}

TEST(GeneratorSettings, AStepPresetBringsItsBaseUnlessItIsOlder)
{
    ZSignalGenerator g;
    bool& isOn = g.shapeData.steps.baseLowest;
    for (const bool stored : {false, true}) {
        ZXmlItem preset;
        isOn = stored;
        g.SerializeStepSequence(ZSettingsArchive::Storing(preset));
        // Flipping the flag before loading proves that the value comes from the preset.
        isOn = !stored;
        g.SerializeStepSequence(ZSettingsArchive::Loading(preset));
        EXPECT_EQ(isOn, stored);

        // Without the attribute the current value must stay. Running this for false and true rules
        // out a fixed default.
        preset.RemoveAttribute("BaseLowest");
        g.SerializeStepSequence(ZSettingsArchive::Loading(preset));
        EXPECT_EQ(isOn, stored);
    }
}

TEST(GeneratorSettings, TakesOnlyACustomSampleOfTheRightSize)
{
    ZSignalGenerator g;
    ZXmlItem element = Parse(R"(<p><CustomSample Depth="0.5"/></p>)");
    ZXmlItem& stored = element.GetSubItem("CustomSample");
    const std::vector<float> loud(9000, 2.0f);
    // 1000 bytes hold 250 floats, which is too few. The 36000 bytes further down are the whole
    // vector of 9000 floats.
    stored.SetValueBuffer(loud.data(), 1000);
    EXPECT_THROW(Load(g, element), ZException);
    stored.SetValueBuffer(loud.data(), 36000);
    Load(g, element);
    EXPECT_EQ(g.shapeData.customCycle.back(), 2);
    // Raw floats are taken as they are, here 2. Storing writes FLAC, which limits them, so the
    // reloaded value is about 1.
    Load(g, Store(g));
    EXPECT_NEAR(g.shapeData.customCycle.back(), 1, 1e-6);

    // The flag makes the same raw floats count as FLAC data, which they are not.
    stored.SetAttribute("flac", 1);
    EXPECT_THROW(Load(g, element), ZException);
    // FLAC data of either length loads without an error and the depth is kept, but the cycle
    // starts with 0 instead of the sample's 0.5.
    for (int32_t frameCount : {4096, 100000}) {
        ZAudioSample sample(1, frameCount);
        std::fill_n(sample.GetChannel(0), frameCount, 0.5f);
        ZMemoryStream flac;
        sample.SaveFlac(flac);
        stored.SetValueBuffer(flac.GetData(), flac.GetSize());
        Load(g, element);
        EXPECT_TRUE(g.shapeData.hasCustomSample);
        EXPECT_EQ(g.settings.sampleDepth, 0.5);
        EXPECT_EQ(g.shapeData.customCycle[0], 0);
    }
}

// Cuts the bytes of an embedded sample or table short, or overwrites some.
void DamageBytes(ZXmlItem& item, ZRandomState& random)
{
    ZMemoryStream stream;
    item.GetValue().WriteToStream(stream);
    std::string bytes(stream.GetBytes());
    // One time in four the bytes are cut to a length from 0 to one less than before. Otherwise
    // four bytes become 255 and four random: 255 as the top byte of a float gives a huge value, an
    // infinity or NaN. The modulo needs at least one byte, and Damage calls this for non-empty
    // values.
    if (random.NextBits(2) == 0)
        bytes.resize(random.Next() % bytes.size());
    else
        for (int i = 0; i < 8; ++i)
            bytes[random.Next() % bytes.size()] = char(i % 2 ? random.Next() : 255);
    item.SetValueBuffer(bytes.data(), int64_t(bytes.size()));
}

// Damages the element's value and attributes at random, then goes down into the sub-elements that
// it does not remove.
void Damage(ZXmlItem& item, ZRandomState& random)
{
    static const ZVariant wild[] = {1e308, -1e308, 1e15, -1e15, 1e-300, 2e-10, double(NAN), double(INFINITY), INT32_MAX,
        INT32_MIN, 0, 1, -1, "", "nan", "$AAAA", "Bells", "Free 1", "Double 2", "Smooth 2", "Sines"};
    const auto oneIn = [&](uint32_t count) { return random.Next() % count == 0; };
    const auto draw = [&] { return wild[random.Next() % std::size(wild)]; };

    if (!item.GetValue().IsEmpty() && oneIn(3))
        DamageBytes(item, random);
    else if (oneIn(12))
        item.GetValue() = draw();
    for (ZXmlAttribute& attribute : item.GetAttributes())
        if (oneIn(8))
            attribute.value = draw();
    // These are stored only when they differ from their defaults.
    for (const char* name : {"Mode", "Type", "Smoothing", "Setting", "Curvature", "MinX", "MaxX", "MaxY", "flac"})
        if (oneIn(12))
            item.SetAttribute(name, draw());
    // Compressed bytes without this flag are read as raw floats.
    if (oneIn(12))
        item.RemoveAttribute("flac");
    // The iterator moves on before the sub-element is handled, because Remove takes that one out
    // of the list being walked.
    for (auto next = item.begin(); next != item.end();) {
        ZXmlItem& sub = *next++;
        if (oneIn(12))
            sub.Remove();
        else
            Damage(sub, random);
    }
}

TEST(GeneratorSettings, DamagedPresetsGiveAWaveOrAnError)
{
    constexpr int roundCount = 250;
    // The fixed seed gives the same damage on each run, so a failure can be repeated.
    ZRandomState random(1);
    for (ZGeneratorMode mode : {ZGeneratorMode::Normal, ZGeneratorMode::Harmonics}) {
        // One generator serves the rounds of a mode, so a round also starts from what a
        // half-loaded preset left behind.
        ZSignalGenerator g;
        ChangeEverything(g, mode);
        const ZXmlItem good = Store(g);
        int failures = 0;
        for (int round = 0; round < roundCount; ++round) {
            ZXmlItem element = good;
            Damage(element, random);
            try {
                Load(g, element);
            } catch (const ZException&) {
                ++failures;
            }
            // What a user may do next, also with the half of a preset.
            if (round % 4 == 1)
                g.GenerateHarmonics();
            if (round % 4 == 2)
                g.ConvertToHarmonics();
            // No try surrounds this: whatever state the generator is in, its own stored form must
            // load.
            if (round % 16 == 3)
                Load(g, Store(g));
            g.Apply();
            // NaN fails this comparison as well, so it cannot slip through.
            const auto isInRange = [](float value) { return std::abs(value) <= 1; };
            ASSERT_TRUE(std::ranges::all_of(g.GetWavetable().guarded, isInRange)) << ToText(element);
        }
        // Fewer than 125 of the 250 rounds may end in an error, or the test would say little about
        // waves made from damaged settings.
        EXPECT_LT(failures, roundCount / 2);
    }
    // The member is static and outlives these generators, so it is set for the tests that follow.
    ZSignalGenerator::showHighlightPosition = true;
}

} // namespace

TEST(GeneratorSettings, DamageToWhatIsUnusedChangesNoSound)
{
    ZSignalGenerator generator;
    generator.mode = ZGeneratorMode::Harmonics;
    generator.Apply();
    ZXmlItem unused("OtherMode");
    generator.SerializeUnused(ZSettingsArchive::Storing(unused));
    unused.FindSubItem("AllMagnitudes")->SetValue(ZString());
    generator.SerializeUnused(ZSettingsArchive::Loading(unused));
    // Apply filled the wavetable before the damage, whereas RenderShape works from the settings as
    // they are now. Exact equality means that the emptied magnitudes play no part.
    std::array<float, ZWavetable::Size> shown;
    generator.RenderShape(shown);
    EXPECT_TRUE(std::equal(shown.begin(), shown.end(), generator.GetWavetable().Entries()));
}
