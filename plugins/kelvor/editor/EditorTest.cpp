/*
 * Tests the editor together with its processor, and then the needle, the dial, the meter
 * background and the colour table on their own. The editor tests share a fixture that owns both
 * objects: a test sets parameters, plays a tone or moves the mouse, calls tick() in place of the
 * editor's timer, and compares what is shown with what the processor holds. Some changes only
 * arrive through the message queue, so a test has to run the messages after the tick before it can
 * see them. Two tests play on a second thread while this one, as the message thread, works the
 * editor.
 */
#include "kelvor/editor/KelvorEditor.h"
#include "qelt/editor/lookandfeel/Colours.h"
#include "qelt/testing/TestHost.h"
#include "qelt/testing/TestRepaints.h"
#include "testing/WidgetTesting.h"

using namespace qelt;
using namespace qelt::kelvor;
using namespace qelt::testHost;
using namespace widgetTesting;

namespace
{

// The processor is declared before the editor because the editor refers to it: members are built
// in this order and destroyed in the reverse one.
struct Editor : testing::Test
{
    Editor()
    {
        prepare (processor, 44100);
        open();
    }

    ~Editor() override
    {
        // The editor goes first, while the processor and its files are still there. Deleting the
        // data folder then keeps what one test stored from reaching the next.
        editor.reset();
        getUserDataFile().deleteRecursively();
    }

    void open()
    {
        // Without this line make_unique would build the new editor while the old one still lives,
        // since the assignment only deletes the old one afterwards.
        editor.reset();
        editor = std::make_unique<KelvorEditor> (processor);
        tick (4);
    }

    void tick (int count = 1)
    {
        // Calls the timer's callback directly, so a test decides how many frames pass and needn't
        // wait for them. A count of 0 runs none.
        while (--count >= 0)
            editor->timerThreadCallback();
    }

    template <typename Type = juce::Component>
    Type& control (const char* id)
    {
        // The search covers the editor's direct children only. A missing id and a control of
        // another type both end as a null pointer here, and so in the exception that names the id.
        if (auto* found = dynamic_cast<Type*> (editor->findChildWithID (id)))
            return *found;

        throw std::runtime_error (id);
    }

    /** Plays a tone until the compressor has settled. Returns by how many decibels it comes out softer. */
    double playTone (double amplitude)
    {
        // Three seconds at the 44100 Hz the fixture prepares, long enough for slow settings to
        // settle before the end is measured.
        const auto sine = makeSine<double> (amplitude, 3 * 44100);
        juce::AudioBuffer<double> sound (4, int (sine.size()));

        for (int channel = 0; channel < sound.getNumChannels(); ++channel)
            sound.copyFrom (channel, 0, sine.data(), sound.getNumSamples());

        play (processor, sound);
        // Only the last tenth of a second counts, 4410 samples of the first channel. The root of 2
        // turns the RMS of a sine into its amplitude. A tone of 0.5 that comes out at 0.25 has an
        // RMS of 0.177, so the result is 0.5 / 0.25, about 6 dB. A louder output gives a negative
        // result.
        const double level = sound.getRMSLevel (0, sound.getNumSamples() - 4410, 4410) * std::sqrt (2.0);
        return juce::Decibels::gainToDecibels (amplitude / level);
    }

    /** The angle at which the picture of the needle is brightest, between the pivot and the peak's arc. */
    float seeNeedle()
    {
        // Reads the angle from the pixels rather than from the component, so a fault in the
        // painting shows too. It walks along an arc of radius 95 about the pivot and averages the
        // angles, each weighted by the alpha found there. 0 degrees is upright and negative angles
        // lie to the left. With nothing drawn on the arc the weights add up to 0, the result is
        // not a number, and the comparisons fail.
        auto& needle = find<GRMeterVU> (*editor);
        const auto picture = needle.createComponentSnapshot (needle.getLocalBounds());
        const auto pivot = juce::Point (131.0f, 180.0f) * editor->getUiScale();
        float sum = 0, weights = 0;

        for (float angle = -75; angle <= 75; angle += 0.25f)
        {
            // The pivot and the radius are given for a scale of 1 and grow with the editor's
            // scale, as the picture does.
            const auto at = pivot.getPointOnCircumference (95 * editor->getUiScale(), juce::degreesToRadians (angle));
            const float weight = picture.getPixelAt (int (at.x), int (at.y)).getFloatAlpha();
            sum += weight * angle;
            weights += weight;
        }

        return sum / weights;
    }

    // The position is in the meter background's own coordinates. There is a mouse down but no
    // mouse up, which is all the meter needs to answer.
    void clickMeter (juce::Point<int> position, int modifiers = left)
    {
        auto& meter = find<GRMeterBackground> (*editor);
        meter.mouseDown (makeEvent (meter, modifiers).withNewPosition (position));
    }

    /** The ids of the dimmed controls, in alphabetical order. */
    juce::String getDimmed()
    {
        // Alpha values follow the parameters only when the editor ticks, so reading them right
        // after set() would give the old state.
        tick (2);
        juce::StringArray ids;

        for (auto* child : editor->getChildren())
            if (child->getAlpha() < 0.5f && child->getComponentID().isNotEmpty())
                ids.add (child->getComponentID());

        // Sorted, the result doesn't depend on the order in which the editor adds its children.
        // Children without an id, such as captions, are left out above.
        ids.sort (false);
        return ids.joinIntoString (" ");
    }

    KelvorProcessor processor;
    std::unique_ptr<KelvorEditor> editor;
};

} // namespace

// Compares three things for several settings and sizes: the reduction measured in the sound, the
// needle in the picture, and the angle the needle component reports.
TEST_F (Editor, TheNeedleShowsTheReductionOfTheOutput)
{
    const struct { float scale; const char *mode, *threshold, *dryMix, *speed, *range; } cases[] = {
        { 1.0f,  "0.0", "-20", "0",   "Slow", "12 dB" },
        { 1.25f, "0.3", "-12", "0",   "Fast", "9 dB" },
        { 1.5f,  "0.5", "-30", "0",   "Slow", "24 dB" },
        { 1.0f,  "0.8", "-30", "40",  "Fast", "9 dB" },
        { 1.25f, "1.0", "-10", "0",   "Slow", "6 dB" },
        { 1.5f,  "0.0", "-30", "100", "Slow", "2 dB" }
    };

    for (const auto& c : cases)
    {
        editor->setUiScale (c.scale);
        set (processor, compressorMode, c.mode);
        set (processor, threshold, c.threshold);
        set (processor, dryMix, c.dryMix);
        set (processor, meterSpeed, c.speed);
        set (processor, meterRange, c.range);
        prepare (processor, 44100);
        const double measured = playTone (0.5);
        tick();

        const float angle = seeNeedle();
        // No reduction is at 60 degrees and the full range at -60, so an angle of 0 in the 12 dB
        // range reads as 6 dB. The number streamed behind a check, here and below, is the index of
        // the failing case.
        EXPECT_NEAR ((60 - angle) / 120 * juce::String (c.range).getFloatValue(), measured, 0.5) << &c - cases;
        EXPECT_NEAR (angle, find<GRMeterVU> (*editor).getNeedleAngle(), 0.5) << &c - cases;
        // Needle and scale are separate components. They agree only if both place their dial in
        // the same area.
        EXPECT_EQ (find<GRMeterScaleVU> (*editor).getDialArea(), find<GRMeterVU> (*editor).getDialArea());
    }

    // The compressor's own gain leaves the dry signal out.
    editor->handleMenuResult (menuMeterSource);
    // This builds on the last case. Its output is all dry and loses nothing, while the compressor
    // works far above its threshold. That gain goes well past the 2 dB range, so the needle now
    // stands at its left end.
    tick();
    EXPECT_NEAR (seeNeedle(), -60, 0.5);
}

// Clicking the title switches the meter to Absolute, in which the right end of the scale stands
// for the gain without reduction instead of for 0 dB.
TEST_F (Editor, ShowsTheTotalGain)
{
    set (processor, meterRange, "12 dB");
    set (processor, threshold, "-30");
    clickMeter ({ 131, 20 });
    EXPECT_EQ (get (processor, meterMode), "Absolute");

    // Without a reduction, the needle points at the gain of the makeup and the dry signal together.
    const struct { const char *makeup, *dryMix; float gainWithoutReduction; } cases[] = {
        { "5", "0", 5.0f }, { "12", "50", 7.9f }, { "-12", "50", -4.1f }, { "12", "100", 0.0f }
    };

    // The expected gains add wet and dry as amplitudes. With 12 dB of makeup and half of it dry,
    // that is 0.5 * 3.98 + 0.5 = 2.49, or 7.9 dB. With all of it dry the makeup has no say and the
    // gain is 0 dB.
    for (const auto& c : cases)
    {
        SCOPED_TRACE (&c - cases);
        set (processor, makeup, c.makeup);
        set (processor, dryMix, c.dryMix);
        const auto loss = float (playTone (0.5));
        tick();

        auto& scale = find<GRMeterScaleVU> (*editor);
        // Marks count reductions, so a gain has to be negated to find its mark. The scale has
        // arrived when that mark is within a degree of 60, the right end.
        const auto hasArrived = [&] { return std::abs (scale.getMarkAngle (-c.gainWithoutReduction) - 60) < 1; };
        // The needle may only be compared once the scale has moved, so messages run until then. If
        // it doesn't get there, the test stops here.
        ASSERT_TRUE (runMessagesUntil (hasArrived));
        EXPECT_NEAR (scale.getMarkAngle (loss), seeNeedle(), 5);
    }
}

// A tone of amplitude 4, about 12 dB above full scale, meets a threshold of -48 dB, which needs
// more than the 24 dB of the range.
TEST_F (Editor, TheRangeWidensButNotFromInsideATick)
{
    set (processor, threshold, "-48");
    set (processor, meterRange, "24 dB");
    playTone (4.0);

    Host host (processor);
    tick();
    // The tick itself must not touch the parameter. It leaves a request, which the message queue
    // carries out in runPendingMessages(), and only then does the host hear one complete gesture.
    // Each call of heard() starts afresh, so the later checks see only what is new.
    EXPECT_EQ (host.heard(), "");
    runPendingMessages();
    EXPECT_EQ (get (processor, meterRange), "32 dB");
    EXPECT_EQ (host.heard(), "(v)");

    tick (60);
    runPendingMessages();
    EXPECT_EQ (host.heard(), "");

    // The request outlives the editor.
    set (processor, meterRange, "2 dB");
    // The needle repeats its request every 26 frames, as a test below shows, so 26 ticks are sure
    // to leave one in the queue. When it is handled the editor is gone, and it must change
    // nothing.
    tick (26);
    editor.reset();
    runPendingMessages();
    EXPECT_EQ (get (processor, meterRange), "2 dB");
}

TEST_F (Editor, TheMeterAnswersTheMouse)
{
    const struct { juce::Point<int> position; const char *range, *mode; } clicks[] = {
        { { 130, 100 }, "9 dB", "Relative" },   { { 131, 100 }, "6 dB", "Relative" },
        { { 10, 20 },   "6 dB", "Relative" },   { { 131, 35 },  "6 dB", "Relative" },
        { { 20, 10 },   "6 dB", "Absolute" },   { { 200, 29 },  "6 dB", "Relative" }
    };

    // Each click starts from the state the one before it left. The two halves of the dial meet at
    // x = 131: a click at 130 widens the range from 6 to 9 dB, one at 131 narrows it again. Near
    // the top, clicks inside the title switch the mode and those beside or below it do nothing.
    for (const auto& c : clicks)
    {
        clickMeter (c.position);
        EXPECT_EQ (get (processor, meterRange) + get (processor, meterMode), juce::String (c.range) + c.mode)
            << &c - clicks;
    }

    // Ten notches are more than there are steps below 6 dB, so this also shows that the range
    // stops at its lowest value and doesn't wrap round.
    for (int notch = 0; notch < 10; ++notch)
        turnWheel (find<GRMeterBackground> (*editor), -0.2f);

    EXPECT_EQ (get (processor, meterRange), "2 dB");

    // The menu's ids are a base plus the index of the choice.
    editor->handleMenuResult (menuMeterRange + 8);
    editor->handleMenuResult (menuMeterSpeed + 1);
    EXPECT_EQ (get (processor, meterRange) + get (processor, meterSpeed), "32 dBFast");
}

// Goes both ways for each control: a mouse action has to reach the parameter and the host, and a
// change of the parameter has to reach the control.
TEST_F (Editor, EveryControlReachesTheHostAsOneGestureAndFollowsItsParameter)
{
    const struct { const char* id; ParameterIndex index; } controls[] = {
        { "thresholdSlider", threshold },   { "makeupSlider", makeup },     { "outputSlider", output },
        { "kneeSlider", knee },             { "ratioSlider", ratio },       { "attackSlider", attack },
        { "releaseSlider", release },       { "dryMixSlider", dryMix },     { "alphaSigmaSlider", compressorMode },
        { "scHPSlider", sideHP },           { "qualityCombo", quality },    { "stereoTypeCombo", stereoMode },
        { "scCombo", sidechainMode },       { "deltaButton", deltaMode },   { "scHPButton", sideHPOn },
        { "bypassButton", bypass }
    };

    const HelpTexts help (kelvorProduct);
    Host host (processor);

    for (const auto& [id, index] : controls)
    {
        SCOPED_TRACE (id);
        auto& component = control (id);
        auto* slider = dynamic_cast<juce::Slider*> (&component);
        auto* combo = dynamic_cast<juce::ComboBox*> (&component);
        auto* key = dynamic_cast<juce::Button*> (&component);
        // Shows the value as text whatever the type of control, so that it can be compared with
        // the parameter's own text. If it is neither a slider nor a list, it must be a button, and
        // the pointer is used unchecked.
        const auto getShown = [&]
        {
            return slider != nullptr ? slider->getTextFromValue (slider->getValue())
                 : combo != nullptr ? combo->getText() : key->getToggleState() ? "On" : "Off";
        };

        const auto before = get (processor, index);
        EXPECT_EQ (getShown(), before);
        EXPECT_TRUE (help.find (id).title.isNotEmpty());

        if (key != nullptr)
            click (*key);
        else
            drag (component, { 0, index == sidechainMode ? 60.0f : -60.0f });

        // The whole action arrives as one gesture: its start, a value and its end.
        EXPECT_EQ (host.heard(), "(v)");
        EXPECT_NE (get (processor, index), before);
        EXPECT_EQ (getShown(), get (processor, index));

        // Putting the value back tests the other direction and also clears the way for the next
        // control, since delta mode or bypass would stay on otherwise. The control must follow
        // without sending a gesture of its own, hence the empty string at the end.
        set (processor, index, before.toRawUTF8());
        tick();
        runPendingMessages();
        EXPECT_EQ (getShown(), before);
        EXPECT_EQ (host.heard(), "");
    }
}

// The default is saved as Live before the value moves on to Eco. Only a control that looks up the
// default at the time of the click can come back to Live.
TEST_F (Editor, AltAndAClickOnAListChooseThePresentDefault)
{
    set (processor, quality, "Live");
    ASSERT_TRUE (processor.getPresetState().saveAsDefaultPreset());
    set (processor, quality, "Eco");
    tick();
    // A drag over no distance is a click.
    drag (control ("qualityCombo"), {}, left | alt);
    EXPECT_EQ (get (processor, quality), "Live");
}

TEST_F (Editor, ADragInAFieldStartsAtItsValue)
{
    auto& field = control<juce::Slider> ("outputSlider");
    // With velocity mode on, the result would depend on the speed of the mouse as well as on the
    // distance.
    field.setVelocityBasedMode (false);
    drag (field, { 0, -10 });
    EXPECT_EQ (get (processor, output), "0.4");
}

// Velocity mode stays on here, unlike in the test above. A knob with coarse steps must still go
// further than the distance alone would take it.
TEST_F (Editor, KnobsWithStepsFollowTheVelocityToo)
{
    drag (control ("alphaSigmaSlider"), { 0, -100 });
    EXPECT_EQ (get (processor, compressorMode), "0.3") << "the way alone gives 0.2";
}

TEST_F (Editor, AnOpenValueBoxGetsTheFocusBack)
{
    editor->setVisible (true);
    editor->addToDesktop (0);
    // Only a visible component on the desktop can hold the keyboard focus, and the system may
    // grant it late. So each round asks again and then checks, by way of the comma operator.
    ASSERT_TRUE (runMessagesUntil ([&] { return editor->grabKeyboardFocus(), editor->hasKeyboardFocus (true); }));

    auto& label = find<juce::Label> (control ("ratioSlider"));
    label.showEditor();
    label.grabKeyboardFocus();
    tick();
    // The order matters: a label that isn't being edited has no text editor, and the second half
    // would use a null pointer. Passing false asks for the box itself, not one of its children.
    EXPECT_TRUE (label.isBeingEdited() && label.getCurrentTextEditor()->hasKeyboardFocus (false));
}

// The cases come in pairs, on and off, so that each pair ends with nothing dimmed. The expected
// ids are in the order in which getDimmed() sorts them.
TEST_F (Editor, ControlsWithoutEffectAreDimmed)
{
    const auto* all = "alphaSigmaSlider attackSlider deltaButton dryMixSlider kneeSlider makeupSlider outputSlider "
                      "ratioSlider releaseSlider scHPButton scHPSlider stereoTypeCombo thresholdSlider";

    const struct { ParameterIndex index; const char *text, *dimmed; } cases[] = {
        { deltaMode, "On", "makeupSlider outputSlider" },   { deltaMode, "Off", "" },
        { sideHPOn, "Off", "scHPSlider" },                  { sideHPOn, "On", "" },
        { bypass, "On", all },                              { bypass, "Off", "" }
    };

    for (const auto& c : cases)
    {
        set (processor, c.index, c.text);
        EXPECT_EQ (getDimmed(), c.dimmed);
        // A caption has to fade together with its control.
        EXPECT_EQ (find<ControlLabel> (*editor, "MAKEUP").getAlpha(), control ("makeupSlider").getAlpha());
    }

    // An empty block is enough: the call alone tells the processor that the host bypasses it,
    // which must look the same as the bypass parameter.
    juce::AudioBuffer<double> block (4, 0);
    juce::MidiBuffer midi;
    processor.processBlockBypassed (block, midi);
    EXPECT_EQ (getDimmed(), all);

    // One channel in, one out and no sidechain leave nothing to choose in the stereo and sidechain
    // lists. Everything else is bright again, so the host's bypass must not linger after
    // preparing.
    ASSERT_TRUE (setLayout (processor, 1, 1, 0));
    prepare (processor, 44100);
    EXPECT_EQ (getDimmed(), "scCombo stereoTypeCombo");
}

// Language and size are chosen in one editor and looked for in the next, as if the user had closed
// and opened the window.
TEST_F (Editor, LanguageAndSizeStayAndEveryCaptionFits)
{
    const struct { int sizeId, width, height; } sizes[] = {
        { menuScale125, 837, 495 }, { menuScale150, 1004, 593 }, { menuScale100, 669, 395 }
    };

    for (const auto& [languageId, caption] : { std::pair (menuRussian, "ПОРОГ"), { menuEnglish, "THRESHOLD" } })
    {
        for (const auto& [sizeId, width, height] : sizes)
        {
            editor->handleMenuResult (languageId);
            editor->handleMenuResult (sizeId);
            // This is a copy of the rectangle, so it stays valid when open() deletes the editor
            // with the label in it.
            const auto label = find<ControlLabel> (*editor, juce::String::fromUTF8 (caption)).getBounds();

            open();
            EXPECT_EQ (find<ControlLabel> (*editor, juce::String::fromUTF8 (caption)).getBounds(), label);
            EXPECT_EQ (editor->getLocalBounds(), juce::Rectangle (width, height));

            for (auto* child : editor->getChildren())
            {
                if (dynamic_cast<ControlLabel*> (child) != nullptr)
                {
                    // The name of a caption is its text. Its width in the font at the present size
                    // has to leave 2 pixels free, which matters for both languages at every size.
                    EXPECT_LE (getSemiBoldFont (14 * editor->getUiScale()).getStringWidth (child->getName()),
                               child->getWidth() - 2) << child->getName();
                }
            }
        }
    }
}

// First the tone stays far below the threshold and nothing moves, then it gets 1.6 dB louder and
// one arc grows a little.
TEST_F (Editor, OnlyWhatMovesIsPaintedAgain)
{
    // At its lowest the makeup knob has no arc.
    set (processor, makeup, "-12");
    set (processor, threshold, "0");
    playTone (0.01);
    tick();

    auto& repaints = RepaintSpy::attach (*editor);
    // The meter has settled by now, so 400 further ticks may open no file, allocate nothing and
    // repaint nothing.
    const auto use = watchRealtime ([&] { tick (400); });
    EXPECT_EQ (use.files, 0);
    EXPECT_EQ (use.allocations, 0);
    EXPECT_TRUE (repaints.take().isEmpty());

    // A little more level moves the end of the threshold's arc, over a background that stays in its buffer.
    auto& background = find<Background> (*editor);
    EXPECT_NE (background.getCachedComponentImage(), nullptr);
    auto& backgroundRepaints = RepaintSpy::attach (background);
    // Discards what has been repainted so far, so that the next call sees only the effect of the
    // louder tone.
    repaints.take();

    playTone (0.012);
    tick();
    const auto sliver = repaints.take();
    // The area must also not be empty, or a display that had stopped moving would pass.
    EXPECT_TRUE (control ("thresholdSlider").getBounds().contains (sliver) && ! sliver.isEmpty());
    EXPECT_LT (sliver.getWidth() * sliver.getHeight(), 200);
    EXPECT_TRUE (backgroundRepaints.take().isEmpty());
}

// The flags and the result are declared before the thread. It joins when it is destroyed, which
// happens before they go.
TEST_F (Editor, TheAudioThreadNeitherAllocatesNorWaitsForIt)
{
    // This thread is the message thread, so the other one plays.
    std::atomic<bool> done { false };
    std::atomic<int> ticks { 0 };
    RealtimeUse use;

    const std::jthread audio ([&]
    {
        // The result is written before the flag is set. The message thread reads it after it has
        // seen the flag, so the two never touch it at once.
        use = playWhile (processor, [&] (int) { juce::Thread::sleep (1); return ticks > 100; });
        done = true;
    });

    runMessagesUntil ([&]
    {
        // Turning up and down by turns keeps the parameter changing without letting it run to one
        // end.
        turnWheel (control ("thresholdSlider"), ++ticks % 2 == 0 ? 0.2f : -0.2f);
        tick();
        return done.load();
    });

    EXPECT_EQ (use, RealtimeUse());
}

// QELT_ROUNDS makes a long run of it.
TEST_F (Editor, OpensAndClosesWhileItPlays)
{
    // Each of these leaves something open or half done, such as a menu, a button's click still in
    // the queue, a drag without its end or a text box. The editor is deleted in that state.
    const std::function<void()> activities[] = {
        [&] { clickMeter ({ 100, 100 }, right); },
        [&] { control<juce::ComboBox> ("qualityCombo").showPopup(); },
        [&] { control<juce::Button> ("bypassButton").triggerClick(); },
        [&] { control ("attackSlider").mouseDown (makeEvent (control ("attackSlider"), left)); },
        [&] { control<juce::Slider> ("kneeSlider").showTextBox(); },
        [&] { editor->handleMenuResult (menuMeterMode + 1); editor->handleMenuResult (menuMeterRange); },
        [&] { click (find<juce::Button> (*editor, "Help")); },
        [&] { click (find<juce::Button> (*editor, "Settings")); }
    };

    const std::jthread audio ([this] (std::stop_token stop)
    {
        const auto sine = makeSine<float> (0.9, 441);
        juce::AudioBuffer<float> buffer (4, 441);
        juce::MidiBuffer midi;

        for (int block = 0; ! stop.stop_requested(); ++block, juce::Thread::sleep (5))
        {
            // processBlock() writes its output into the same buffer, so the tone has to be copied
            // in again for each block.
            for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
                buffer.copyFrom (channel, 0, sine.data(), 441);

            // Threshold and makeup take turns and step through their whole range in tenths. Block
            // 13, for instance, sets the makeup to 13 % 11 / 10 = 0.2.
            processor.getParameters()[block % 2 == 0 ? threshold : makeup]->setValue (float (block % 11) / 10);
            // Held during the block, as a host does, so that code taking the callback lock can
            // keep the audio out.
            const juce::ScopedLock lock (processor.getCallbackLock());
            processor.processBlock (buffer, midi);
        }
    });

    // By default each of the eight activities comes up twice.
    const int rounds = juce::SystemStats::getEnvironmentVariable ("QELT_ROUNDS", "16").getIntValue();

    for (int round = 0; round < rounds; ++round)
    {
        open();
        editor->addToDesktop (0);
        editor->setVisible (true);
        // Makes the editor paint itself once, even if the window never gets to it.
        editor->createComponentSnapshot (editor->getLocalBounds());
        activities[size_t (round) % std::size (activities)]();
        tick();
        editor.reset();

        // JUCE deletes the window of a menu later.
        ASSERT_TRUE (runMessagesUntil ([] { return juce::Desktop::getInstance().getNumComponents() == 0; })) << round;
        EXPECT_EQ (juce::Component::getNumCurrentlyModalComponents(), 0) << round;
    }
}

//==============================================================================
TEST (Needle, AsksForMoreRangeAtOnceAndThenEvery26thFrame)
{
    // The needle starts with a range of 6 dB. Frame 61 is exactly at its end, which doesn't exceed
    // it and ends the wait, so frame 62 asks at once instead of waiting until frame 79.
    GRMeterVU needle;
    std::vector<int> frames;
    int frame = 0;
    needle.onRangeExceeded = [&] { frames.push_back (frame); };

    for (frame = 1; frame <= 62; ++frame)
        needle.setGainDb (frame == 61 ? -6.0f : -6.5f);

    EXPECT_EQ (frames, std::vector ({ 1, 27, 53, 62 }));
    // 6.5 dB lie beyond the scale, but the needle stops at its end.
    EXPECT_FLOAT_EQ (needle.getNeedleAngle(), -60);
}

TEST (Needle, HoldsItsPeakAndThenLetsItFall)
{
    // The peak stays at 5 dB for 80 frames and then falls by 0.075 dB a frame: 4.925 after one,
    // 0.05 after 65 more. The next step would go below 0 and is held there. The steps add up, as
    // the needle isn't reset between them, and 6 dB over 120 degrees make 20 degrees per dB.
    GRMeterVU needle;
    needle.setGainDb (-5);
    needle.updatePeaks();
    needle.setGainDb (0);

    const struct { int frames; float peakDb; } steps[] = {
        { 80, 5 }, { 1, 4.925f }, { 65, 0.05f }, { 1, 0 }, { 9, 0 }
    };

    for (const auto& [frames, peakDb] : steps)
    {
        for (int i = 0; i < frames; ++i)
            needle.updatePeaks();

        EXPECT_NEAR (needle.getPeakAngle(), 60 - 20 * peakDb, 0.01) << frames;
    }
}

// Without reduction the needle is at one end of the sweep, on the right or the left. Over 100
// degrees for 8 dB, each dB is 12.5 degrees, so 2 dB from the left end give -50 + 25 = -25. A gain
// of 0.5 dB goes past the zero mark, to 60 + 10 = 70.
TEST (Needle, SwingsFromEitherSideAndAsFarAsTheScale)
{
    const struct { float sweep; bool fromRight; float range, gain, angle; } cases[] = {
        { 120, true,  6, 0.5f, 70 },    { 120, true,  6, -3, 0 },   { 120, true,  6, -6, -60 },
        { 100, false, 8, 0, -50 },      { 100, false, 8, -2, -25 }, { 100, false, 8, -8, 50 }
    };

    for (const auto& c : cases)
    {
        GRMeterScaleVU dialScale;
        GRMeterVU needles;

        // The needles and the scale keep their own range and sweep, so both must be told. The ends
        // are shifted by 1 dB on purpose of the check: only their distance may count.
        for (auto* view : std::initializer_list<DialView*> { &dialScale, &needles })
        {
            view->setRange (-c.range - 1, -1);
            view->setSweep (c.sweep, c.fromRight);
        }

        needles.setGainDb (c.gain, 1);
        EXPECT_FLOAT_EQ (needles.getNeedleAngle (1), c.angle) << &c - cases;
        EXPECT_FLOAT_EQ (dialScale.getMarkAngle (-c.gain), c.angle) << &c - cases;
        // Only the needle with index 1 has been moved. The other still rests on the mark for no
        // reduction.
        EXPECT_FLOAT_EQ (needles.getNeedleAngle (0), dialScale.getMarkAngle (0)) << &c - cases;
    }
}

// The background only reports steps and leaves it to its listener to apply them. Here they are
// just written down, so the wheel starts from the same index as the click before it.
TEST (MeterBackground, StepsAsItsModeSays)
{
    using enum GRMeterBackground::StepMode;

    // Of three ranges. In the title strip, only the middle is the title.
    const struct
    {
        GRMeterBackground::StepMode mode;
        int index;
        juce::Point<int> click;
        float wheel;
        const char* heard;
    }
    // When wrapping, a click on either half goes one up, and from the last of three back to the
    // first, a step of -2. By halves, the left half gives 1 and the right half -1, even at the
    // ends, so the listener has to limit the index. In mode none the title is silent too.
    cases[] = {
        { none,     1, { 100, 100 },  0.2f, "" },           { none,     1, { 100, 20 },  -0.2f, "" },
        { wrapping, 1, { 100, 100 },  0.2f, "1 1 " },       { wrapping, 1, { 300, 100 }, -0.2f, "1 -1 " },
        { wrapping, 2, { 300, 100 },  0.2f, "-2 -2 " },     { wrapping, 0, { 100, 100 }, -0.2f, "1 2 " },
        { byHalves, 2, { 100, 100 },  0.2f, "1 1 " },       { byHalves, 0, { 300, 100 }, -0.2f, "-1 -1 " },
        { wrapping, 1, { 31, 20 },    0.0f, "title " },     { byHalves, 1, { 29, 20 },    0.0f, "" }
    };

    for (const auto& c : cases)
    {
        juce::String heard;
        GRMeterBackground background;
        background.onRangeStep = [&] (int step) { heard << step << " "; };
        background.onModeClick = [&] { heard << "title "; };
        background.stepMode = c.mode;
        background.setSelectedIndex (c.index, 3);
        // At this scale 393 by 264 pixels stand for 262 by 176, and clicks are in scaled pixels.
        // The title's left edge therefore lies between 29 and 31, that is about 20 unscaled.
        background.setScale (1.5f);
        background.setSize (393, 264);

        background.mouseDown (makeEvent (background, left).withNewPosition (c.click));
        turnWheel (background, c.wheel);
        EXPECT_EQ (heard, c.heard) << &c - cases;
    }
}

// The table is written as a difference, so a change to the shared one may reach it. Here it stands in full.
TEST (LookAndFeelCustom, HasItsWholeColourTable)
{
    const ColourEntry table[] = {
        { 0x1000100, 0xff3f441d }, { 0x1000101, 0xff333718 }, { 0x1000103, 0xf0666a4e }, { 0x1000102, 0xffffffff },
        { 0x1006501, 0xffffffff }, { 0x1000200, 0xffe0e0e0 }, { 0x1000201, 0xff000000 }, { 0x1000202, 0xffaaaaaa },
        { 0x1000203, 0xff000000 }, { 0x1000205, 0x00000000 }, { 0x1000206, 0x00000000 }, { 0x1000207, 0x38000000 },
        { 0x1000204, 0xff000000 }, { 0x1000280, 0x00000000 }, { 0x1000281, 0xffffffff }, { 0x1000282, 0x00000000 },
        { 0x1000300, 0x00000000 }, { 0x1000400, 0xffffffff }, { 0x1000501, 0x4c000000 }, { 0x1000500, 0x00000000 },
        { 0x1000502, 0x80ff0000 }, { 0x1000700, 0xff151515 }, { 0x1000600, 0xffffffff }, { 0x1000601, 0x66ffffff },
        { 0x1000800, 0xffffffff }, { 0x1000900, 0xff323232 }, { 0x1000d00, 0xffbbbbff }, { 0x1000c00, 0xb2808080 },
        { 0x1000a00, 0xffffffff }, { 0x1000b00, 0xff000000 }, { 0x1000e00, 0x99000000 }, { 0x100e401, 0xffffffff },
        { 0x100e402, 0xff000000 }, { 0x100e403, 0xb2808080 }, { 0x1002800, 0xffffffff }, { 0x1002810, 0xb2808080 },
        { 0x1002820, 0xff000000 }, { 0x1001200, 0x00000000 }, { 0x1001300, 0xff333718 }, { 0x1001310, 0x7fffffff },
        { 0x1001311, 0x7f0000ff }, { 0x1001312, 0x66000000 }, { 0x1001400, 0xff000000 }, { 0x1001500, 0xffffffff },
        { 0x1001600, 0xffaaaaaa }, { 0x1001700, 0xb2808080 }, { 0x1005700, 0xff777777 }, { 0x1001800, 0xffededed },
        { 0x1001810, 0xff000000 }, { 0x1001820, 0xff666666 }, { 0x1001900, 0xffeeeeee }, { 0x1001a00, 0xffaaaaee },
        { 0x1001b00, 0xffffffff }, { 0x1001c00, 0xff000000 }, { 0x1001c10, 0x4c000000 }, { 0x1005800, 0x00000000 },
        { 0x1005801, 0xff777777 }, { 0x1005812, 0x80000000 }, { 0x1005814, 0x90000000 }, { 0x1003200, 0xfff6f8f9 },
        { 0x1003210, 0x4c000000 }, { 0x1003220, 0x4c0000ff }, { 0x1003230, 0x800000ff }, { 0x1003240, 0xff000000 },
        { 0x1003250, 0xffff0000 }, { 0x1004010, 0xff000000 }, { 0x1004013, 0xff000000 }, { 0x1004011, 0x00000000 },
        { 0x1004012, 0xaabbbbff }, { 0x1001f00, 0xcc1111ee }, { 0x1005400, 0x66000000 }, { 0x1005410, 0xff000000 },
        { 0x1000af0, 0xeeeeeebb }, { 0x1000af1, 0x77000000 }, { 0x1000540, 0xffaaaaaa }, { 0x1000541, 0xff000000 },
        { 0x1000284, 0xff000000 }, { 0x1000440, 0x66dddddd }, { 0x1000441, 0x99111111 }, { 0x1005000, 0xffffffff },
        { 0x1005001, 0xff000000 }, { 0x1005002, 0x66000000 }, { 0x1005003, 0x80ffff00 }, { 0x1005004, 0xffb6b600 },
        { 0x1005005, 0xff000000 }, { 0x1004000, 0xffd3d3d3 }, { 0x1004001, 0xff000000 }, { 0x1004500, 0xffffffff },
        { 0x1004502, 0xffaaaaaa }, { 0x1004503, 0xff000000 }, { 0x1004504, 0x44999999 }, { 0x1004505, 0x44000000 },
        { 0x1007000, 0xffe5e5e5 }, { 0x1007001, 0xffffffff }, { 0x100ad00, 0x00000000 }, { 0x100ad01, 0xff000000 },
        { 0x1004100, 0xffffffff }, { 0x1000850, 0xff000000 },
    };

    const LookAndFeelCustom lookAndFeel;

    // Only the ids in the table are checked, so a colour added elsewhere needs its own entry here.
    // A failure prints the id in hexadecimal, as the table writes it.
    for (const auto& [id, argb] : table)
        EXPECT_EQ (lookAndFeel.findColour (id).getARGB(), argb) << std::hex << id;
}
