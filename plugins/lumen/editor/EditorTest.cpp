#include "lumen/editor/LumenEditor.h"
#include "lumen/editor/SlopeEditor.h"
#include "lumen/plot/GlProbe.h"
#include "qelt/dsp/Decibels.h"
#include "qelt/testing/TestEditor.h"
#include "qelt/testing/TestHost.h"
#include "testing/Programs.h"
#include "testing/SoundFiles.h"
#include "testing/WidgetTesting.h"
#include "tools/plughost/EditorWindow.h"
#include <csignal>
#include <dlfcn.h>
#include <fcntl.h>
#include <future>
#include <sys/file.h>
#include <unistd.h>

namespace qelt::lumen
{
namespace
{

using namespace widgetTesting;
using testHost::set;

constexpr double rate = 48000.0;
constexpr int ctrl = juce::ModifierKeys::ctrlModifier;

/** The Hann window leaves two thirds of a sine's power in its own bin. */
const double windowLossDb = 10.0 * std::log10 (1.5);

juce::File inHome (const juce::String& name)
{
    return juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile (name);
}

std::optional<juce::PopupMenu::Item> findItem (const juce::PopupMenu& menu, const juce::String& text)
{
    for (juce::PopupMenu::MenuItemIterator items (menu, true); items.next();)
        if (items.getItem().text == text)
            return items.getItem();

    return {};
}

void choose (const juce::PopupMenu& menu, const juce::String& text)
{
    findItem (menu, text).value().action();
}

/** Goes through the open menu by the items' texts. */
void chooseFromOpenMenu (const std::vector<const char*>& path)
{
    for (const juce::String text : path)
    {
        auto& menu = *testEditor::findWindow<juce::Component> ("menu");
        const auto item = std::ranges::find_if (menu.getChildren(), [&] (auto* child)
        {
            return child->getAccessibilityHandler()->getTitle() == text;
        });

        ASSERT_NE (item, menu.getChildren().end()) << text;
        (*item)->getAccessibilityHandler()->getActions().invoke (juce::AccessibilityActionType::press);
    }

    runPendingMessages();
}

void choose (juce::Button& button, const std::vector<const char*>& path)
{
    button.onClick();
    chooseFromOpenMenu (path);
}

/** A Lumen with one raw, fast, unweighted plot of its input. */
struct Instance : LumenProcessor
{
    Instance()
    {
        testHost::prepare (*this, rate);
        set (*this, fftWeighting, "No Weighting");

        for (int plot = 0; plot < numPlots; ++plot)
        {
            set (*this, getPlotParameter (plot, plotVisible), plot == 0 ? "On" : "Off");
            set (*this, getPlotParameter (plot, plotSmoothing), "Raw");
            set (*this, getPlotParameter (plot, plotTiming), "Fast");
            set (*this, getPlotParameter (plot, plotDecode), "LR Avg");
        }
    }

    /** 50 ms of a sine, and of one an octave higher on the sidechain. Returns the output's peak. */
    double play (double frequency, double decibels)
    {
        juce::AudioBuffer<double> sound (4, 2400);

        for (int channel = 0; channel < 4; ++channel)
        {
            const auto sine = makeSine<double> (decibelsToGain (decibels), 2400, frequency * (1 + channel / 2), rate);
            sound.copyFrom (channel, 0, sine.data(), 2400);
        }

        testHost::play (*this, sound);
        return sound.getMagnitude (0, 0, 2400);
    }
};

struct Editor : testing::Test
{
    Editor()        { open(); }

    void open()     { open (processor); }

    void open (LumenProcessor& owner)
    {
        editor.reset();
        editor = std::make_unique<LumenEditor> (owner, false);
        tick();
    }

    void tick()     { editor->timerThreadCallback(); }

    FrequencyMagnitudeDisplay& display()    { return find<FrequencyMagnitudeDisplay> (*editor); }
    PlotLegendPanel& legend()               { return find<PlotLegendPanel> (*editor); }

    /** What the rulers say of the curve's highest point around a frequency. */
    PlotPoint getPeak (size_t plot, float around)
    {
        const auto& scene = display().plot.getScene();
        const int middle = int (scene.state.geometry.xOfFrequency (around));
        juce::Point<float> top (0.0f, 1.0e6f);

        for (int column = middle - 20; column <= middle + 20; ++column)
            if (scene.getCurveY (plot, column) < top.y)
                top = { float (column), scene.getCurveY (plot, column) };

        return scene.state.geometry.getPointAt (top);
    }

    /** Plays a sine of -20 dB until the plot shows the level. */
    [[nodiscard]] bool comesToShow (size_t plot, float frequency, double level, Instance* source = nullptr)
    {
        return runMessagesUntil ([&, held = 0]() mutable
        {
            (source != nullptr ? *source : processor).play (1000.0, -20.0);
            tick();
            const auto peak = getPeak (plot, frequency);
            const bool isThere = std::abs (peak.level - level) < 0.05
                               && std::abs (peak.frequency / frequency - 1.0) < 0.01;
            return (held = isThere ? held + 1 : 0) > 20;
        });
    }

    juce::MouseEvent at (juce::Point<float> position, int modifiers)
    {
        return makeEvent (*editor, modifiers, position - editor->getLocalBounds().getCentre().toFloat());
    }

    juce::MouseEvent at (PlotPoint point, int modifiers)
    {
        return at (display().plot.getGeometry().getPosition (point) + display().getPosition().toFloat(), modifiers);
    }

    void load (int plot, const juce::File& file)
    {
        editor->loadPlotFile (plot, file);
        EXPECT_TRUE (runMessagesUntil ([&] { return tick(), ! editor->getCurves().isLoading (plot); }));
    }

    static juce::File writeSine (const juce::String& name, double frequency, int seconds = 10)
    {
        writeSoundFile (inHome (name), { makeSine<float> (0.1, seconds * 48000, frequency, rate) }, rate);
        return inHome (name);
    }

    /** Files of the same name lie in different folders. */
    static juce::File writeMix (const juce::String& folder, double frequency, int seconds = 1)
    {
        inHome (folder).createDirectory();
        return writeSine (folder + "/mix.wav", frequency, seconds);
    }

    juce::String getSourceText (int plot)   { return legend().rows[plot]->sourceButton.getButtonText(); }

    /** Of the files in the project. */
    juce::String getKeptNames()
    {
        juce::StringArray names;

        for (const auto& place : editor->getFileStore().getPlaces())
            names.add (place.name);

        return names.joinIntoString (" ").trimEnd();
    }

    Instance processor;
    std::unique_ptr<LumenEditor> editor;
};

/** All tests run at once on one display, whose clipboard only one of them may use at a time. */
struct EditorWithClipboard : Editor
{
    EditorWithClipboard()               { flock (program, LOCK_EX); }
    ~EditorWithClipboard() override     { ::close (program); }

    const int program = ::open ("/proc/self/exe", O_RDONLY | O_CLOEXEC);
};

//==============================================================================
TEST_F (Editor, ShowsASineAtItsFrequencyAndLevel)
{
    set (processor, getPlotParameter (1, plotVisible), "On");
    set (processor, getPlotParameter (1, plotSource), "Sidechain");
    EXPECT_TRUE (comesToShow (0, 1000.0f, -20.0 - windowLossDb));
    EXPECT_TRUE (comesToShow (1, 2000.0f, -20.0 - windowLossDb));

    set (processor, fftWeighting, "Slope 6 dB/Oct");
    set (processor, getPlotParameter (1, plotOffset), "-10");
    EXPECT_TRUE (comesToShow (1, 2000.0f, -20.0 - windowLossDb + 6.0));

    choose (editor->createSourceMenu (1), "Show Calibration Slider");
    set (processor, fftWeighting, "A-weighting");
    set (processor, fftBandwidth, "Bandwidth: Auditory");
    EXPECT_TRUE (comesToShow (1, 2000.0f, -20.0 - windowLossDb + 1.2 - 10.0));

    set (processor, fftWindowType, "None");
    EXPECT_TRUE (comesToShow (0, 1000.0f, -20.0));
}

TEST_F (Editor, ShowsAnotherInstanceUntilThatIsGone)
{
    // The other instance's own plots don't matter.
    auto other = std::make_unique<Instance>();
    set (*other, getPlotParameter (0, plotVisible), "Off");
    EXPECT_FALSE (findItem (editor->createSourceMenu (0), processor.getInstanceName()));
    choose (editor->createSourceMenu (0), other->getInstanceName());
    EXPECT_TRUE (comesToShow (0, 1000.0f, -20.0 - windowLossDb, other.get()));
    EXPECT_EQ (getSourceText (0), other->getInstanceName());

    // Only the settings of the one that shows it count.
    setChoice (processor, fftPrecision, int (Precision::low));
    setChoice (processor, fftWindowType, int (Window::none));
    EXPECT_TRUE (comesToShow (0, 1000.0f, -20.0, other.get()));
    setChoice (processor, fftWindowType, int (Window::hann));
    EXPECT_TRUE (comesToShow (0, 1000.0f, -20.0 - windowLossDb, other.get()));

    processor.getPresetState().copyAToB();
    other->renameInstance ("Drums");
    set (*other, getPlotParameter (0, plotVisible), "On");
    set (*other, getPlotParameter (0, plotSource), "Sidechain");
    EXPECT_TRUE (comesToShow (0, 1000.0f, -20.0 - windowLossDb, other.get()));
    EXPECT_EQ (getSourceText (0), "Drums");
    processor.getPresetState().selectB();
    tick();
    EXPECT_EQ (getSourceText (0), "Drums");

    other.reset();
    tick();
    EXPECT_EQ (getSourceText (0), "Drums (missing)");
    EXPECT_NEAR (getPeak (0, 1000.0f).level, -20.0 - windowLossDb, 0.05);
}

TEST_F (Editor, ForgetsTheSoundOfAnEarlierSource)
{
    Instance other;

    for (const auto* timing : { "Infinite", "Fast" })
    {
        set (processor, getPlotParameter (0, plotTiming), timing);
        choose (editor->createSourceMenu (0), other.getInstanceName());
        EXPECT_TRUE (comesToShow (0, 1000.0f, -20.0 - windowLossDb, &other));
        other.renameInstance (timing);
        tick();
        EXPECT_NEAR (getPeak (0, 1000.0f).level, -20.0 - windowLossDb, 0.05);
        choose (editor->createSourceMenu (0), "Input");

        for (int i = 0; i < 100; ++i)
            tick();

        EXPECT_LT (getPeak (0, 1000.0f).level, -100.0) << timing;
    }

    set (processor, getPlotParameter (0, plotTiming), "Infinite");
    EXPECT_TRUE (comesToShow (0, 1000.0f, -20.0 - windowLossDb));
    set (processor, getPlotParameter (0, plotDecode), "Diff");
    tick();
    EXPECT_LT (getPeak (0, 1000.0f).level, -100.0);
}

TEST_F (Editor, FollowsARenamedInstanceInWhatCanComeBack)
{
    Instance other;
    other.play (1000.0, -20.0);
    auto& state = processor.getPresetState();
    choose (editor->createSourceMenu (0), other.getInstanceName());
    state.setCurrentProgram (1);
    other.renameInstance ("Drums");
    state.setCurrentProgram (0);
    tick();
    EXPECT_EQ (getSourceText (0), "Drums");

    choose (editor->createSourceMenu (0), "Input");
    other.renameInstance ("Bass");
    ASSERT_TRUE (state.undo());
    tick();
    EXPECT_EQ (getSourceText (0), "Bass");
}

TEST_F (Editor, APauseKeepsWhatIsShown)
{
    const double level = -20.0 - windowLossDb;
    set (processor, getPlotParameter (1, plotVisible), "On");
    load (1, writeSine ("reference.wav", 500.0));
    ASSERT_TRUE (comesToShow (0, 1000.0f, level));
    set (processor, getPlotParameter (1, plotVisible), "Off");
    tick();
    click (find<juce::Button> (*editor, "Pause"));
    const auto getTable = [&] { return editor->getCurves().getTableText().fromFirstOccurrenceOf ("\n", true, false); };
    const auto table = getTable();

    const auto expectHeld = [&]
    {
        for (int i = 0; i < 20; ++i)
        {
            processor.play (3000.0, -20.0);
            tick();
        }

        EXPECT_NEAR (getPeak (0, 1000.0f).level, level, 0.05);
        EXPECT_TRUE (getTable() == table);
    };

    expectHeld();
    load (0, inHome ("reference.wav"));
    expectHeld();
    setChoice (processor, fftPrecision, int (Precision::low));
    set (processor, fftWeighting, "Slope 6 dB/Oct");
    set (processor, getPlotParameter (0, plotDecode), "Left");
    set (processor, getPlotParameter (0, plotTiming), "Infinite");
    click (legend().maskingButton);
    testHost::prepare (processor, 96000.0);
    expectHeld();
    editor->savePlotFile (0, inHome ("held.lumen"));
    editor->savePlotFile (1, inHome ("hidden.lumen"));

    // What was hidden has no curve of this moment.
    set (processor, getPlotParameter (1, plotVisible), "On");
    tick();
    EXPECT_LT (getPeak (1, 500.0f).level, -100.0f);

    testHost::prepare (processor, rate);
    set (processor, fftWeighting, "No Weighting");
    setChoice (processor, fftPrecision, int (Precision::medium));
    click (find<juce::Button> (*editor, "Pause"));
    tick();
    EXPECT_NEAR (getPeak (0, 500.0f).level, level, 0.05);
    EXPECT_NEAR (getPeak (1, 500.0f).level, level, 0.05);
    load (0, inHome ("held.lumen"));
    EXPECT_NEAR (getPeak (0, 1000.0f).level, level, 0.05);
    load (0, inHome ("hidden.lumen"));
    EXPECT_NEAR (getPeak (0, 500.0f).level, level, 0.05);
}

TEST_F (Editor, ShowsAShortSoundInALargeBlock)
{
    setChoice (processor, fftPrecision, int (Precision::low));
    set (processor, getPlotParameter (0, plotDetection), "Peak");
    set (processor, getPlotParameter (0, plotTiming), "Infinite");
    tick();

    // The first frame, to its last sample: nothing waits for the analysis any more when the plot shows it.
    for (int i = 0; i < 2; ++i)
        processor.play (2000.0, -20.0);

    ASSERT_TRUE (runMessagesUntil ([&] { return tick(), getPeak (0, 2000.0f).level > -30.0f; }));

    // The short sound fills one frame, and others only in part.
    juce::AudioBuffer<double> sound (4, 16384);
    sound.clear();

    for (int channel = 0; channel < 4; ++channel)
        sound.copyFrom (channel, 4800, makeSine<double> (0.1, 4800, 1000.0, rate).data(), 4800);

    testHost::play (processor, sound, sound.getNumSamples());
    EXPECT_TRUE (runMessagesUntil ([&]
    {
        return tick(), std::abs (getPeak (0, 1000.0f).level + 20.0 + windowLossDb) < 0.05;
    }));
}

TEST_F (Editor, AResetAtPlaybackStartKeepsTheFirstMoment)
{
    testHost::PlayHead playHead;
    processor.setPlayHead (&playHead);
    auto& settings = processor.getPresetState().getSettings();
    ASSERT_TRUE (settings.setSetting ("plots", "resetOnPlaybackStart", "1"));
    setChoice (processor, fftPrecision, int (Precision::low));
    set (processor, getPlotParameter (0, plotTiming), "Infinite");
    tick();

    for (int i = 0; i < 4; ++i)
        processor.play (1000.0, -20.0);

    ASSERT_TRUE (runMessagesUntil ([&] { return tick(), getPeak (0, 1000.0f).level > -30.0f; }));

    const auto getLastSpectrum = [&]
    {
        return LumenProcessor::getSpectraOfInstance (processor.getInstanceName(), Precision::low, Window::hann).back();
    };

    const int before = getLastSpectrum()->playback;
    juce::AudioBuffer<double> sound (4, 9600);
    sound.clear();
    testHost::play (processor, sound);

    // The playback begins with a short sound, and the plot sees all of the large block at once: its end is silent.
    for (int channel = 0; channel < 4; ++channel)
        sound.copyFrom (channel, 0, makeSine<double> (0.1, 2400, 3000.0, rate).data(), 2400);

    playHead.playing = true;
    testHost::play (processor, sound, sound.getNumSamples());
    ASSERT_TRUE (runMessagesUntil ([&]
    {
        const auto last = getLastSpectrum();
        return last->playback > before && std::ranges::all_of (last->bins, [] (auto& bin)
        {
            return bin.getPower()[0] <= Spectrum::silentPower;
        });
    }));
    tick();
    tick();
    EXPECT_GT (getPeak (0, 3000.0f).level, -30.0f);
    EXPECT_LT (getPeak (0, 1000.0f).level, -40.0f);
    ASSERT_TRUE (settings.setSetting ("plots", "resetOnPlaybackStart", "0"));
    processor.setPlayHead (nullptr);

    const std::function<void()> resets[] = {
        [&] { choose (editor->createSettingsMenu ({}), "Reset Hold"); },
        [&] { editor->mouseDoubleClick (at (PlotPoint { 440.0f, -30.0f }, left)); },
    };

    for (const auto& reset : resets)
    {
        const auto isHeld = [&] { return tick(), getPeak (0, 1000.0f).level > -30.0f; };
        ASSERT_TRUE (runMessagesUntil ([&] { return processor.play (1000.0, -20.0), isHeld(); }));
        EXPECT_TRUE (runMessagesUntil ([&] { return reset(), ! isHeld(); })) << &reset - resets;
    }
}

TEST_F (Editor, DrawsNothingWhileFrozenOrSilent)
{
    const auto comesToRest = [&] (double decibels)
    {
        return runMessagesUntil ([&, resting = 0, frames = 0]() mutable
        {
            processor.play (1000.0, decibels - (decibels > -100.0 ? resting % 10 : 0));
            tick();
            const int now = display().plot.getNumFramesRequested();
            return (resting = std::exchange (frames, now) == now ? resting + 1 : 0) > 100;
        });
    };

    ASSERT_TRUE (comesToShow (0, 1000.0f, -20.0 - windowLossDb));
    click (find<juce::Button> (*editor, "Pause"));
    EXPECT_TRUE (comesToRest (-50.0));
    EXPECT_NEAR (getPeak (0, 1000.0f).level, -20.0 - windowLossDb, 0.05);

    click (find<juce::Button> (*editor, "Pause"));
    const auto hasFallen = [&] { return processor.play (1000.0, -400.0), getPeak (0, 1000.0f).level < -100.0f; };
    EXPECT_TRUE (runMessagesUntil (hasFallen));
    EXPECT_TRUE (comesToRest (-400.0));
}

TEST_F (Editor, DrawsNothingWhileItsHostHidesIt)
{
    // Hidden behind JUCE's back, as by a host.
    editor->setVisible (true);
    editor->addToDesktop (0);
    editor->getPeer()->setVisible (false);

    EXPECT_TRUE (runMessagesUntil ([&, round = 0, resting = 0, frames = 0]() mutable
    {
        processor.play (1000.0, -20.0 - ++round % 10);
        tick();
        const int now = display().plot.getNumFramesRequested();
        return (resting = std::exchange (frames, now) == now ? resting + 1 : 0) > 100;
    }));

    editor->getPeer()->setVisible (true);
    EXPECT_TRUE (comesToShow (0, 1000.0f, -20.0 - windowLossDb));
}

TEST_F (Editor, MarksWhatASineMasks)
{
    click (legend().maskingButton);

    // The sine lies between two bins, so that it leaks into all others.
    const auto masksItsNeighbours = [&] (size_t index)
    {
        const auto& plot = display().plot;
        const auto textAt = [&] (float frequency)
        {
            return plot.getValueTextAt (index, plot.getGeometry().xOfFrequency (frequency) + 0.5f);
        };

        return runMessagesUntil ([&]
        {
            processor.play (1002.5, -20.0);
            tick();
            return textAt (1000.0f).startsWith ("-22") && textAt (1200.0f).startsWith ("M -59");
        });
    };

    EXPECT_TRUE (masksItsNeighbours (0));

    // Also below a reference.
    set (processor, getPlotParameter (1, plotVisible), "On");
    load (0, writeSine ("reference.wav", 5000.0, 1));
    EXPECT_TRUE (masksItsNeighbours (1));
}

TEST_F (Editor, NothingStaysMaskedByASoundThatIsHidden)
{
    click (legend().maskingButton);
    set (processor, getPlotParameter (1, plotVisible), "On");
    load (1, writeSine ("reference.wav", 1100.0, 1));

    const auto isMasked = [&]
    {
        const auto& plot = display().plot;
        return plot.getValueTextAt (1, plot.getGeometry().xOfFrequency (1100.0f) + 0.5f).startsWith ("M ");
    };

    ASSERT_TRUE (runMessagesUntil ([&] { return processor.play (1000.0, 40.0), tick(), isMasked(); }));
    set (processor, getPlotParameter (0, plotVisible), "Off");
    EXPECT_TRUE (runMessagesUntil ([&] { return tick(), ! isMasked(); }));
}

TEST_F (Editor, APlotMasksUnlessAnEarlierOneHasItsSourceOrDecode)
{
    click (legend().maskingButton);
    set (processor, getPlotParameter (1, plotVisible), "On");
    set (processor, getPlotParameter (1, plotSource), "Sidechain");

    // A soft input, and a loud side chain beside it.
    juce::AudioBuffer<double> sound (4, 2400);

    for (int channel = 0; channel < 4; ++channel)
        sound.copyFrom (channel, 0, makeSine<double> (channel < 2 ? 0.001 : 1.0, 2400, channel < 2 ? 1100.0 : 1000.0,
                                                      rate).data(), 2400);

    const auto showsSoftSound = [&] (const char* text)
    {
        return runMessagesUntil ([&]
        {
            auto block = sound;
            testHost::play (processor, block);
            tick();
            const auto& plot = display().plot;
            const float x = plot.getGeometry().xOfFrequency (1100.0f) + 0.5f;
            return plot.getValueTextAt (0, x).startsWith (text);
        });
    };

    set (processor, getPlotParameter (1, plotDecode), "Left");
    EXPECT_TRUE (showsSoftSound ("M -61"));
    set (processor, getPlotParameter (1, plotDecode), "LR Avg");
    EXPECT_TRUE (showsSoftSound ("-61"));

    // A file masks nothing, so it keeps nothing from masking.
    writeSoundFile (inHome ("soft.wav"), { makeSine<float> (0.001, 48000, 1100.0, rate) }, rate);
    load (0, inHome ("soft.wav"));
    EXPECT_TRUE (showsSoftSound ("M -61"));
}

TEST_F (Editor, PlaysAToneAtThePointerWhileCtrlAndTheButtonAreDown)
{
    const auto getOutputDb = [&]
    {
        tick();

        for (int i = 0; i < 30; ++i)
            processor.play (1000.0, -400.0);

        return gainToDecibels (processor.play (1000.0, -400.0));
    };

    editor->mouseDown (at (PlotPoint { 440.0f, -30.0f }, left));
    EXPECT_LT (getOutputDb(), -200.0);
    editor->mouseDrag (at (PlotPoint { 440.0f, -30.0f }, left | ctrl));
    EXPECT_NEAR (getOutputDb(), -30.0, 0.4);
    editor->mouseDrag (at (PlotPoint { 440.0f, 5.0f }, left | ctrl));
    EXPECT_NEAR (getOutputDb(), -6.0, 0.1);

    // The host closes the editor under the mouse.
    open();
    EXPECT_LT (getOutputDb(), -200.0);
}

TEST_F (Editor, KeepsTheReferenceLineUntilADoubleClick)
{
    editor->mouseDown (at (PlotPoint { 100.0f, -20.0f }, left | alt));
    editor->mouseDrag (at (PlotPoint { 400.0f, -30.0f }, left | right | alt));
    editor->mouseUp (at (PlotPoint { 400.0f, -30.0f }, left));
    open();

    const auto& line = display().referenceLine;
    EXPECT_NEAR (line.getStart().frequency, 100.0f, 1.0f);
    EXPECT_NEAR ((line.getEnd().level - line.getStart().level) / line.getOctaves(), -6.0, 0.001);

    editor->mouseDown (at (PlotPoint { 200.0f, -26.0f }, left));
    editor->mouseDrag (at (PlotPoint { 2000.0f, -46.0f }, left));
    editor->mouseUp (at (PlotPoint { 2000.0f, -46.0f }, left));
    EXPECT_NEAR (line.getEnd().frequency, 4000.0f, 1.0f);
    EXPECT_NEAR (line.getStart().level, -40.0f, 0.3f);

    // Without a movement, Alt and the right button open the menu, which has one item more.
    editor->mouseDown (at (PlotPoint { 1000.0f, -80.0f }, right | alt));
    editor->mouseUp (at (PlotPoint { 1000.0f, -80.0f }, right | alt));
    EXPECT_TRUE (juce::PopupMenu::dismissAllActiveMenus());
    EXPECT_NEAR (line.getEnd().frequency, 4000.0f, 1.0f);

    // Away from the line, the right button alone opens it, too.
    const std::vector<const char*> switches[] = { { "Inspection (Mouse Down)", "Hide Legend" },
                                                  { "Inspection (Mouse Down)", "Freeze Plots" },
                                                  { "Tooltip", "Show Note" }, { "High Contrast" } };

    for (const auto& path : switches)
    {
        const auto isOn = [&] { return findItem (editor->createSettingsMenu ({}), path.back())->isTicked; };

        for (const bool wanted : { ! isOn(), isOn() })
        {
            editor->mouseDown (at (PlotPoint { 1000.0f, -80.0f }, right));
            chooseFromOpenMenu (path);
            EXPECT_EQ (isOn(), wanted) << path.back();
        }
    }

    editor->mouseDoubleClick (at (PlotPoint { 2000.0f, -46.0f }, left));
    open();
    EXPECT_FALSE (display().referenceLine.isPresent());
}

TEST_F (Editor, KeepsItsSizeAndItsLegendInTheProject)
{
    editor->setUiScale (1.5f);
    EXPECT_EQ (editor->getLocalBounds(), juce::Rectangle (1032, 817));
    editor->setUiScale (1.0f);
    EXPECT_EQ (editor->getLocalBounds(), juce::Rectangle (688, 545));
    editor->setEditorSize (1376, 1090);
    EXPECT_EQ (legend().getPosition(), juce::Point (290, 647));
    editor->setSize (1, 1);
    editor->setSize (1376, 1090);
    EXPECT_EQ (legend().getPosition(), juce::Point (290, 647));
    editor->setEditorSize (100, 20000);
    EXPECT_EQ (editor->getLocalBounds(), juce::Rectangle (590, 8192));

    const auto middle = editor->getLocalBounds().getCentre().toFloat();
    editor->mouseDown (at (juce::Point (589.0f, 8191.0f), left));
    editor->mouseDrag (at (middle + juce::Point (900.0f - 590.0f, 700.0f - 8192.0f), left));
    editor->mouseUp (at (middle, left));
    const auto start = legend().getPosition();
    drag (legend(), { 300.0f, -200.0f });
    click (legend().closeButton);
    open();
    EXPECT_EQ (editor->getLocalBounds(), juce::Rectangle (900, 700));
    EXPECT_EQ (legend().getPosition(), start + juce::Point (300, -200));
    EXPECT_FALSE (legend().isVisible());

    choose (editor->createSettingsMenu ({}), "Reset Plugin Size To Default");
    EXPECT_EQ (editor->getLocalBounds(), juce::Rectangle (688, 545));
    EXPECT_EQ (legend().getPosition(), juce::Point (90, 300));

    for (const auto* attribute : { "width", "legendX", "refLineStartX", "refLineEndY" })
        processor.setProjectAttribute (attribute, "-1e300");

    open();
    EXPECT_TRUE (display().getLocalBounds().contains (legend().getBounds()));
    editor->createComponentSnapshot (editor->getLocalBounds());
}

TEST_F (Editor, ThePlotsRestWhileAnEdgeIsDragged)
{
    const double level = -20.0 - windowLossDb;
    const auto corner = editor->getLocalBounds().getBottomRight().toFloat() - juce::Point (5.0f, 5.0f);
    set (processor, getPlotParameter (0, plotSource), "Sidechain");
    ASSERT_TRUE (comesToShow (0, 2000.0f, level));

    // Otherwise a new weighting shows at once.
    editor->mouseDown (at (corner, left));
    editor->mouseDrag (at (corner + juce::Point (50.0f, 50.0f), left));
    set (processor, fftWeighting, "Slope 6 dB/Oct");
    tick();
    EXPECT_NEAR (getPeak (0, 2000.0f).level, level, 0.05);
    editor->mouseUp (at (corner, left));
    tick();
    EXPECT_NEAR (getPeak (0, 2000.0f).level, level + 6.0, 0.05);
}

TEST_F (Editor, ItsControlsReachTheHostAsOneGestureEach)
{
    Host host (processor);
    auto& row = *legend().rows[2];

    const struct { std::function<void()> use; int parameter; const char* text; } cases[] =
    {
        { [&] { click (row.visibilityButton); },                getPlotParameter (2, plotVisible),   "On" },
        { [&] { turnWheel (row.smoothingCombo, -1.0f); },       getPlotParameter (2, plotSmoothing), "1 oct" },
        { [&] { turnWheel (row.colourButton, 1.0f); },          getPlotParameter (2, plotColour),    "Red" },
        { [&] { turnWheel (legend().weightingButton, -1.0f); }, fftWeighting,   "Slope 1.5 dB/Oct" },
        { [&] { click (legend().auditoryBandwidthButton); },    fftBandwidth,   "Bandwidth: Auditory" },
        { [&] { click (legend().systemBandwidthButton); },      fftBandwidth,   "Bandwidth: System" },
        { [&] { choose (editor->createSettingsMenu ({}), "Bandpass"); }, toneGeneratorMode, "Bandpass" },
        { [&] { editor->mouseWheelMove (at (juce::Point (20.0f, 200.0f), alt), { 0.0f, 1.0f }); }, fftMax, "-10 dB" },
    };

    for (const auto& c : cases)
    {
        c.use();
        runPendingMessages();
        tick();
        EXPECT_EQ (testHost::get (processor, c.parameter), c.text);
        EXPECT_EQ (host.heard(), "(v)") << c.text;
    }
}

TEST_F (Editor, AListKeepsAChoiceWhileAPlotsOffsetIsAutomated)
{
    auto& row = *legend().rows[1];
    set (processor, getPlotParameter (0, plotOffsetActive), "On");
    const std::pair<ComboSlider*, int> cases[] =
    {
        { &row.decodeCombo,    getPlotParameter (1, plotDecode) },
        { &row.detectionCombo, getPlotParameter (1, plotDetection) },
        { &row.timingCombo,    getPlotParameter (1, plotTiming) },
        { &row.smoothingCombo, getPlotParameter (1, plotSmoothing) },
        { &row.styleCombo,     getPlotParameter (1, plotStyle) },
        { &legend().rangeCombo, fftRange },
        { &legend().maxCombo,   fftMax },
    };

    for (int offset = 0; const auto& [list, parameter] : cases)
    {
        // As by its menu: it tells of the choice a moment later.
        const int choice = (list->getSelectedItemIndex() + 1) % list->getNumItems();
        list->setSelectedItemIndex (choice);
        set (processor, getPlotParameter (0, plotOffset), juce::String (--offset).toRawUTF8());
        tick();
        runPendingMessages();
        EXPECT_EQ (processor.getParams().getParameter (parameter).getIntValue(), choice) << list->getName();
    }
}

TEST_F (Editor, AltAndAClickOnAListChooseThePresentDefault)
{
    auto& presetState = processor.getPresetState();
    juce::XmlElement values ("Values");
    set (processor, getPlotParameter (0, plotDecode), "Diff");
    ASSERT_TRUE (presetState.saveAsUserPreset ("Diff"));
    presetState.writeLiveState (values);

    // Then the preset changes no value, but the default.
    const int preset = processor.getCurrentProgram();
    processor.setCurrentProgram (0);
    presetState.loadStateFromXml (values);
    tick();
    processor.setCurrentProgram (preset);
    tick();
    drag (legend().rows[0]->decodeCombo, {}, left | alt);
    EXPECT_EQ (testHost::get (processor, getPlotParameter (0, plotDecode)), "Diff");
}

TEST_F (Editor, ItsLegendsMenusSetWhatTheyShow)
{
    set (processor, getPlotParameter (0, plotStyle), "Fill");
    ASSERT_TRUE (comesToShow (0, 1000.0f, -20.0 - windowLossDb));

    // Right below the curve's peak.
    const auto getColour = [&]
    {
        tick();
        const auto place = display().plot.getGeometry().getPosition (getPeak (0, 1000.0f)).toInt();
        return display().createComponentSnapshot (display().getLocalBounds()).getPixelAt (place.x, place.y + 2);
    };

    choose (legend().rows[0]->colourButton, { "Red" });
    EXPECT_GT (getColour().getRed(), getColour().getBlue() + 50);
    choose (legend().rows[0]->colourButton, { "Blue" });
    EXPECT_GT (getColour().getBlue(), getColour().getRed() + 50);

    choose (legend().weightingButton, { "SPL Weighting", "A" });
    choose (legend().precisionButton, { "High" });
    tick();
    EXPECT_EQ (legend().weightingButton.getButtonText(), "A-weighting");
    EXPECT_EQ (legend().precisionButton.getButtonText(), "Precision High");

    juce::ModifierKeys::currentModifiers = alt;
    choose (legend().precisionButton, { "FFT Window Type", "None" });
    juce::ModifierKeys::currentModifiers = {};
    EXPECT_EQ (testHost::get (processor, fftWindowType), "None");

    choose (legend().weightingButton, { "Slope Editor" });
    EXPECT_NE (testEditor::findWindow<QeltDialog>(), nullptr);
}

TEST_F (Editor, ANewInstanceHasTheSizeThatTheUserHasMadeTheDefault)
{
    Instance second, third;
    editor->setEditorSize (900, 700);
    drag (legend(), { 300.0f, -200.0f });
    const auto place = legend().getPosition();
    choose (editor->createSettingsMenu ({}), "Use This Plugin's Size As New Default");

    open (second);
    EXPECT_EQ (editor->getLocalBounds(), juce::Rectangle (900, 700));
    choose (editor->createSettingsMenu ({}), "Reset Plugin Size To Default");
    EXPECT_EQ (legend().getPosition(), place);
    choose (editor->createSettingsMenu ({}), "Revert To Factory Settings");

    open (third);
    EXPECT_EQ (editor->getLocalBounds(), juce::Rectangle (688, 545));
    editor.reset();
}

TEST_F (Editor, ItsHelpNamesWhatLiesUnderThePointer)
{
    editor->setVisible (true);
    editor->addToDesktop (0);
    set (processor, getPlotParameter (2, plotVisible), "On");
    click (find<juce::Button> (*editor, "Help"));
    const auto& help = find<DynamicHelpOverlay> (*editor);
    const auto& row = *legend().rows[0];
    const auto getArea = [&] (const juce::Component& part)
    {
        return editor->getLocalArea (&part, part.getLocalBounds());
    };

    const auto expectTitles = [&] (std::initializer_list<std::pair<juce::Point<int>, const char*>> places)
    {
        tick();

        for (const auto& [place, title] : places)
        {
            const auto* area = help.findHelpArea (place);
            ASSERT_NE (area, nullptr) << title;
            EXPECT_EQ (help.getTexts().find (area->id).title, title);
        }
    };

    const auto centre = [&] (const juce::Component& part) { return getArea (part).getCentre(); };
    const auto corner = editor->getLocalBounds().getBottomRight() - juce::Point (5, 5);
    expectTitles ({ { corner, "Plugin Window Resize" },
                    { { 5, 200 }, "DC Level Indicator" },
                    { { 300, 100 }, "Filter Magnitude Display" },
                    { centre (find<juce::Button> (*editor, "Pause")), "Pause" },
                    { centre (legend().settingsButton), "Plot Configuration" },
                    { centre (row), "Plot Legend" },
                    { getArea (legend()).getTopLeft() + juce::Point (20, 10), "*BLIND*" } });

    // One tip for all visible plots, above them.
    const auto* plots = help.findHelpArea (centre (*legend().rows[2]));
    EXPECT_EQ (plots, help.findHelpArea (centre (row)));
    EXPECT_EQ (plots->side, HelpSide::above);
    EXPECT_EQ (plots->area, getArea (row).getUnion (getArea (*legend().rows[2])));

    click (legend().settingsButton);
    expectTitles ({ { centre (legend().settingsButton), "Compact Mode" },
                    { centre (row.decodeCombo), "Plot Decoding" },
                    { centre (legend().rows[3]->colourButton), "Plot Colour" },
                    { centre (legend().weightingButton), "Analyser Weighting and masking" },
                    { centre (legend().maxCombo), "Analyser Maximum" } });
}

TEST_F (Editor, ShowsOneChannelOfAMonoBus)
{
    set (processor, getPlotParameter (0, plotDecode), "Diff");
    ASSERT_TRUE (testHost::setLayout (processor, 1, 1, 0));
    testHost::prepare (processor, rate);
    EXPECT_TRUE (comesToShow (0, 1000.0f, -20.0 - windowLossDb));
    EXPECT_EQ (legend().rows[0]->getSummaryText(), "Mono, Peak Fast");
    EXPECT_FALSE (findItem (editor->createSourceMenu (0), "Sidechain")->isEnabled);

    set (processor, getPlotParameter (0, plotSource), "Sidechain");
    EXPECT_TRUE (comesToShow (0, 1000.0f, -20.0 - windowLossDb));
    EXPECT_EQ (getSourceText (0), "Sidechain");
}

TEST_F (Editor, ShowsBothChannelsOfOtherSourcesOnAMonoTrack)
{
    // All have a sound in the right channel only.
    ASSERT_TRUE (testHost::setLayout (processor, 1, 1, 2));
    testHost::prepare (processor, rate);
    Instance other;
    const auto sine = makeSine<float> (0.1, 48000, 1000.0, rate);
    writeSoundFile (inHome ("right.wav"), { std::vector<float> (48000), sine }, rate);
    load (0, inHome ("right.wav"));
    const auto sources = { juce::String ("right.wav"), juce::String ("Sidechain"), other.getInstanceName() };

    for (const auto& source : sources)
    {
        SCOPED_TRACE (source);
        choose (editor->createSourceMenu (0), source);

        for (const bool isRight : { false, true })
        {
            set (processor, getPlotParameter (0, plotDecode), isRight ? "Right" : "Left");

            EXPECT_TRUE (runMessagesUntil ([&]
            {
                for (QeltProcessor* instance : std::initializer_list<QeltProcessor*> { &processor, &other })
                {
                    juce::AudioBuffer<double> sound (instance->getTotalNumInputChannels(), 2400);
                    sound.clear();
                    const int right = instance == &other ? 1 : 2;

                    for (int i = 0; i < 2400; ++i)
                        sound.setSample (right, i, double (sine[size_t (i)]));

                    testHost::play (*instance, sound);
                }

                tick();
                const float level = getPeak (0, 1000.0f).level;
                return isRight ? std::abs (level + 20.0 + windowLossDb) < 0.5 : level < -100.0f;
            })) << isRight;
        }

        EXPECT_TRUE (legend().rows[0]->decodeCombo.isEnabled());
    }

    choose (editor->createSourceMenu (0), "Input");
    tick();
    EXPECT_FALSE (legend().rows[0]->decodeCombo.isEnabled());
    choose (editor->createSourceMenu (0), "Sidechain");
    tick();
    EXPECT_EQ (legend().rows[0]->decodeCombo.getText(), "Right");

    // A mono instance says so.
    ASSERT_TRUE (testHost::setLayout (other, 1, 1, 0));
    testHost::prepare (other, rate);
    choose (editor->createSourceMenu (0), other.getInstanceName());
    tick();
    EXPECT_EQ (legend().rows[0]->getSummaryText(), "Mono, Peak Fast");
}

//==============================================================================
TEST_F (Editor, KeepsAFilesCurveInTheProjectAndInAPlotFile)
{
    const auto sound = writeSine ("a.flac", 500.0);
    load (0, sound);
    const auto peak = getPeak (0, 500.0f);
    EXPECT_NEAR (peak.level, -20.0 - windowLossDb, 0.05);

    editor->savePlotFile (0, inHome ("saved"));
    set (processor, getPlotParameter (1, plotVisible), "On");
    load (1, inHome ("saved.lumen"));
    EXPECT_EQ (getPeak (1, 500.0f), peak);

    click (legend().rows[0]->moveDownButton);
    tick();
    EXPECT_EQ (legend().rows[0]->sourceButton.getButtonText(), "saved");
    EXPECT_EQ (legend().rows[1]->sourceButton.getButtonText(), "a");

    juce::MemoryBlock project;
    processor.getStateInformation (project);
    sound.deleteFile();
    Instance reopened;
    reopened.setStateInformation (project.getData(), int (project.getSize()));
    open (reopened);
    EXPECT_EQ (getPeak (1, 500.0f), peak);
    EXPECT_TRUE (findItem (editor->createSourceMenu (1), "a.flac")->isTicked);

    // Not every project says where its files were.
    for (int i = 0; i < numPlots; ++i)
    {
        reopened.setProjectAttribute ("plotSourceFilePath_" + juce::String (i), {});
        reopened.getPresetState().setStringParameter (getPathKey (i), {});
    }

    open (reopened);
    EXPECT_EQ (getPeak (1, 500.0f), peak);
    EXPECT_TRUE (findItem (editor->createSourceMenu (1), "a.flac")->isTicked);
    editor.reset();
}

TEST_F (Editor, TheDesktopsFileWindowBeginsInTheLastFolder)
{
    // The test is the desktop's program for it.
    makeProgram ("zenity", "echo \"$@\" >~/question\ncat ~/answer");
    const auto answer = inHome ("answer"), question = inHome ("question");
    const auto sound = writeMix ("v1", 500.0), saved = sound.getSiblingFile ("saved.lumen");
    answer.replaceWithText (sound.getFullPathName());
    choose (editor->createSourceMenu (0), "Load...");
    EXPECT_TRUE (runMessagesUntil ([&]
    {
        return tick(), getSourceText (0) == "mix" && ! editor->getCurves().isLoading (0);
    }));

    answer.replaceWithText (saved.getFullPathName());
    choose (editor->createSourceMenu (0), "Save Plot...");
    EXPECT_TRUE (runMessagesUntil ([&] { return saved.existsAsFile(); }));
    const auto folder = sound.getParentDirectory().getFullPathName();
    EXPECT_TRUE (question.loadFileAsString().trim().endsWith ("=" + folder + "/"));
    load (1, saved);
    EXPECT_EQ (getSourceText (1), "saved");
}

TEST_F (Editor, FollowsAProjectThatTheHostLoadsWhileItIsOpen)
{
    load (0, writeSine ("mix.wav", 500.0, 2));
    const auto peak = getPeak (0, 500.0f);
    juce::MemoryBlock project;
    processor.getStateInformation (project);

    load (0, writeSine ("mix.wav", 5000.0, 2));
    editor->mouseDown (at (PlotPoint { 100.0f, -20.0f }, left | alt));
    editor->mouseDrag (at (PlotPoint { 400.0f, -30.0f }, left | alt));
    editor->mouseUp (at (PlotPoint { 400.0f, -30.0f }, left));

    processor.setStateInformation (project.getData(), int (project.getSize()));
    tick();
    EXPECT_NEAR (getPeak (0, 500.0f).level, peak.level, 0.05);
    EXPECT_FALSE (display().referenceLine.isPresent());
}

TEST_F (Editor, AFifthFileTakesTheSlotThatNoPlotShows)
{
    for (int i = 0; i < 5; ++i)
        load (i == 2 ? 1 : i % 4, writeSine (juce::String (i) + ".wav", 500.0, 1));

    EXPECT_EQ (getKeptNames(), "4.wav 1.wav 2.wav 3.wav");
    load (3, writeSine ("5.wav", 2000.0, 1));
    EXPECT_EQ (getKeptNames(), "4.wav 5.wav 2.wav 3.wav");

    choose (editor->createSourceMenu (0), "5.wav");
    tick();
    EXPECT_NEAR (getPeak (0, 2000.0f).level, -20.0 - windowLossDb, 0.5);
}

TEST_F (Editor, UndoAnalysesAFileAgainWhosePlaceAnotherHasTaken)
{
    for (int i = 0; i < 4; ++i)
        load (i, writeSine (juce::String (i) + ".wav", 500.0, 1));

    juce::Thread::sleep (60);       // or it would be one step
    load (0, writeSine ("4.wav", 2000.0, 1));
    auto& state = processor.getPresetState();

    const auto shows = [&] (const juce::String& text, float frequency)
    {
        return runMessagesUntil ([&]
        {
            tick();
            const bool hasCurve = std::abs (getPeak (0, frequency).level + 20.0 + windowLossDb) < 0.5;
            return getSourceText (0) == text && hasCurve != text.contains ("missing");
        });
    };

    // The fourth file keeps its curve, so it may be gone.
    inHome ("4.wav").deleteFile();

    while (getSourceText (0) == "4" && state.undo())
        tick();

    EXPECT_TRUE (shows ("0", 500.0f));
    EXPECT_EQ (getKeptNames(), "4.wav 1.wav 2.wav 3.wav");

    while (getSourceText (0) == "0" && state.redo())
        tick();

    EXPECT_TRUE (shows ("4", 2000.0f));
    inHome ("0.wav").deleteFile();

    while (getSourceText (0) == "4" && state.undo())
        tick();

    EXPECT_TRUE (shows ("0 (missing)", 500.0f));
}

TEST_F (Editor, TellsTwoFilesOfTheSameNameApart)
{
    const auto expectFirst = [&] (const char* text, float frequency)
    {
        EXPECT_TRUE (runMessagesUntil ([&] { return tick(), ! editor->getCurves().isLoading (0); }));
        EXPECT_EQ (getSourceText (0), text);
        EXPECT_NEAR (getPeak (0, frequency).level, -20.0 - windowLossDb, 0.5);
    };

    // The next bounce has the name of the one before.
    load (0, writeMix ("v1", 500.0));
    juce::Thread::sleep (60);       // or it would be one step
    load (0, writeMix ("v2", 1000.0));
    expectFirst ("mix", 1000.0f);
    EXPECT_EQ (getKeptNames(), "mix.wav");

    ASSERT_TRUE (processor.getPresetState().undo());
    tick();
    expectFirst ("mix", 500.0f);
    ASSERT_TRUE (processor.getPresetState().redo());
    tick();
    expectFirst ("mix", 1000.0f);

    // Two at once. The first one is still being analysed when the second one comes.
    set (processor, getPlotParameter (1, plotVisible), "On");
    editor->loadPlotFile (0, writeMix ("v2", 1000.0));
    load (1, writeMix ("v3", 2000.0));
    expectFirst ("mix", 1000.0f);
    EXPECT_EQ (getSourceText (1), "mix (2)");
    EXPECT_NEAR (getPeak (1, 2000.0f).level, -20.0 - windowLossDb, 0.5);
}

TEST_F (Editor, AUserPresetFindsItsFilesInAnotherProject)
{
    set (processor, getPlotParameter (1, plotVisible), "On");
    load (0, writeMix ("v1", 500.0));
    editor->savePlotFile (0, inHome ("saved.lumen"));
    load (1, inHome ("saved.lumen"));
    ASSERT_TRUE (processor.getPresetState().saveAsUserPreset ("With references"));
    const int program = processor.getParams().getCurrentProgram();

    Instance other;
    open (other);
    load (0, writeMix ("v2", 2000.0));

    const auto expectFiles = [&] (const juce::String& names)
    {
        EXPECT_TRUE (runMessagesUntil ([&]
        {
            return tick(), ! editor->getCurves().isLoading (0) && ! editor->getCurves().isLoading (1);
        }));
        tick();
        EXPECT_EQ (getSourceText (0) + ", " + getSourceText (1), names);
    };

    other.setCurrentProgram (program);
    expectFiles ("mix, saved");
    EXPECT_NEAR (getPeak (0, 500.0f).level, -20.0 - windowLossDb, 0.5);
    EXPECT_NEAR (getPeak (1, 500.0f).level, -20.0 - windowLossDb, 0.5);
    EXPECT_FALSE (other.getPresetState().isPresetModified());

    // The project loses no curve of its own, not even when its places are full.
    ASSERT_TRUE (inHome ("v2/mix.wav").deleteFile());
    ASSERT_TRUE (other.getPresetState().undo());
    expectFiles ("mix, Input");
    EXPECT_NEAR (getPeak (0, 2000.0f).level, -20.0 - windowLossDb, 0.5);

    for (int i = 0; i < 4; ++i)
        load (i, writeSine (juce::String (i) + ".wav", 2000.0, 1));

    const auto kept = getKeptNames();
    other.setCurrentProgram (0);
    other.setCurrentProgram (program);
    expectFiles ("mix, saved");
    EXPECT_NEAR (getPeak (0, 500.0f).level, -20.0 - windowLossDb, 0.5);
    EXPECT_EQ (getKeptNames(), kept);

    // A file that is gone is missed, whatever else has its name; and found once it is back.
    const auto file = inHome ("v1/mix.wav"), elsewhere = inHome ("elsewhere.wav");
    ASSERT_TRUE (file.moveFileTo (elsewhere));
    Instance third;
    open (third);
    load (0, writeMix ("v2", 2000.0));
    third.setCurrentProgram (program);
    expectFiles ("mix (missing), saved");
    ASSERT_TRUE (elsewhere.moveFileTo (file));
    editor->mouseEnter (at (PlotPoint { 100.0f, -20.0f }, 0));
    expectFiles ("mix, saved");
    EXPECT_NEAR (getPeak (0, 500.0f).level, -20.0 - windowLossDb, 0.5);
    editor.reset();
    ASSERT_TRUE (third.getPresetState().deleteUserPreset (program, "With references"));
}

TEST_F (Editor, AnAnalysisNeverReachesAnotherProject)
{
    const auto projectsFile = writeMix ("v1", 500.0, 1), otherFile = writeMix ("v2", 2000.0, 60);
    const auto third = writeSine ("third.wav", 2000.0, 60);

    for (const bool hasCurve : { false, true })
    {
        SCOPED_TRACE (hasCurve ? "with its curve" : "saved during the analysis");
        open();

        if (hasCurve)
            load (0, projectsFile);
        else
            editor->loadPlotFile (0, projectsFile);

        juce::MemoryBlock project;
        processor.getStateInformation (project);
        Instance other;
        open (other);
        editor->loadPlotFile (0, otherFile);
        tick();
        other.setStateInformation (project.getData(), int (project.getSize()));

        // This one takes as long as the other file, and begins later.
        load (1, third);
        EXPECT_TRUE (runMessagesUntil ([&] { return tick(), ! editor->getCurves().isLoading (0); }));
        EXPECT_EQ (getSourceText (0), "mix");
        EXPECT_NEAR (getPeak (0, 500.0f).level, -20.0 - windowLossDb, 0.5);
        EXPECT_EQ (other.getProjectAttribute ("plotSourceFilePath_0"), projectsFile.getFullPathName());
        editor.reset();
    }
}

TEST_F (EditorWithClipboard, ASharedStateNamesItsFilesWithoutTheirFolders)
{
    const auto file = writeMix ("v1", 500.0);
    load (0, file);
    load (1, file);
    editor->copyStateToClipboard();
    const auto text = juce::SystemClipboard::getTextFromClipboard();
    EXPECT_TRUE (text.contains ("mix.wav"));
    EXPECT_FALSE (text.contains ("v1"));

    // Who has a file of that name sees it.
    Instance other;
    open (other);
    load (0, writeSine ("other.wav", 1000.0, 1));
    load (1, writeMix ("v2", 2000.0));
    editor->pasteStateFromClipboard();
    tick();
    EXPECT_EQ (getSourceText (0), "mix");
    EXPECT_NEAR (getPeak (0, 2000.0f).level, -20.0 - windowLossDb, 0.5);

    Instance third;
    open (third);
    editor->pasteStateFromClipboard();
    tick();
    tick();
    EXPECT_EQ (getSourceText (0), "mix (missing)");

    // Or loads it, and then has it in all plots that wait for it.
    load (0, file);
    EXPECT_EQ (getSourceText (0), "mix");
    EXPECT_EQ (getSourceText (1), "mix");
    editor.reset();
}

TEST_F (Editor, AFileIsStillLoadingInTheRowToWhichItsPlotMoves)
{
    editor->loadPlotFile (0, writeSine ("long.wav", 500.0, 120));
    tick();
    click (legend().rows[0]->moveDownButton);
    tick();
    EXPECT_TRUE (findItem (editor->createSourceMenu (0), "Load..."));
    EXPECT_TRUE (findItem (editor->createSourceMenu (1), "Loading..."));
}

TEST_F (Editor, AnalysesAFileAnewIfItWasClosedMeanwhile)
{
    editor->loadPlotFile (0, writeSine ("long.wav", 500.0, 60));
    juce::MemoryBlock project;
    processor.getStateInformation (project);
    editor.reset();

    Instance reopened;
    reopened.setStateInformation (project.getData(), int (project.getSize()));

    for (auto* instance : { &processor, &reopened })
    {
        open (*instance);
        EXPECT_EQ (getSourceText (0), "long");
        EXPECT_TRUE (runMessagesUntil ([&] { return tick(), ! editor->getCurves().isLoading (0); }));
        EXPECT_NEAR (getPeak (0, 500.0f).level, -20.0 - windowLossDb, 0.05);
    }

    editor.reset();
}

TEST_F (Editor, KeepsAFilesCurveUntilItsNextVersionIsAnalysed)
{
    load (0, writeSine ("mix.wav", 500.0, 1));
    const auto file = writeSine ("mix.wav", 2000.0, 60), elsewhere = inHome ("elsewhere.wav");
    editor->loadPlotFile (0, file);
    juce::MemoryBlock project;
    processor.getStateInformation (project);
    editor.reset();
    ASSERT_TRUE (file.moveFileTo (elsewhere));

    Instance reopened;
    reopened.setStateInformation (project.getData(), int (project.getSize()));

    for (const float frequency : { 500.0f, 2000.0f })
    {
        open (reopened);
        EXPECT_TRUE (runMessagesUntil ([&] { return tick(), ! editor->getCurves().isLoading (0); }));
        EXPECT_EQ (getSourceText (0), "mix");
        EXPECT_NEAR (getPeak (0, frequency).level, -20.0 - windowLossDb, 0.5);
        editor.reset();
        elsewhere.moveFileTo (file);
    }
}

TEST_F (Editor, AFileIsAnalysedOnceWithTheSettingsOfThatMoment)
{
    // After a change of the precision, a tone is at its level only if it is analysed again.
    const double level = -20.0 - windowLossDb, factorOfTwoDb = 10.0 * std::log10 (2.0);
    const auto file = writeSine ("mix.wav", 500.0, 1);
    load (0, file);
    const auto data = processor.getProjectAttribute ("plotSourceFileData_0");
    setChoice (processor, fftPrecision, int (Precision::high));

    for (const bool isReopened : { false, true })
    {
        if (isReopened)
            open();

        tick();
        EXPECT_FALSE (editor->getCurves().isLoading (0));
        EXPECT_NEAR (getPeak (0, 500.0f).level, level - factorOfTwoDb, 0.5);
    }

    EXPECT_EQ (processor.getProjectAttribute ("plotSourceFileData_0"), data);
    load (0, file);
    EXPECT_NEAR (getPeak (0, 500.0f).level, level, 0.5);
}

/** Makes a file behave as if its drive didn't answer: whoever opens it waits until wakeUp, or for 45 seconds. */
class SleepingFile
{
public:
    /** Waits until the file is closed everywhere. */
    explicit SleepingFile (const juce::File& file)
        : path (file.getFullPathName()), lease (::open (path.toRawUTF8(), O_RDONLY))
    {
        // The system tells of those who wait by a signal, and this one does nothing.
        fcntl (lease, F_SETSIG, SIGURG);
        EXPECT_TRUE (runMessagesUntil ([&] { return fcntl (lease, F_SETLEASE, F_WRLCK) == 0; })) << strerror (errno);
    }

    ~SleepingFile()                 { wakeUp(); }

    void wakeUp()                   { ::close (std::exchange (lease, -1)); }

    bool isAwaited() const          { return fcntl (lease, F_GETLEASE) != F_WRLCK; }

    /** Whether somebody has waited for the 45 seconds. */
    bool hasHeldUpSomebody() const
    {
        const int opened = ::open (path.toRawUTF8(), O_RDONLY | O_NONBLOCK);
        ::close (opened);
        return opened >= 0;
    }

private:
    const juce::String path;
    int lease;
};

TEST_F (Editor, WaitsForNoDriveUnlessAFileIsLoaded)
{
    const auto file = writeSine ("mix.wav", 500.0, 60);
    const auto comesToItsLevel = [&]
    {
        return runMessagesUntil ([&]
        {
            return tick(), std::abs (getPeak (0, 500.0f).level + 20.0 + windowLossDb) < 0.5;
        });
    };

    // The editor was closed during the analysis.
    editor->loadPlotFile (0, file);
    editor.reset();
    SleepingFile drive (file);
    open();
    EXPECT_TRUE (runMessagesUntil ([&] { return drive.isAwaited(); }));
    editor.reset();
    EXPECT_FALSE (drive.hasHeldUpSomebody());
    drive.wakeUp();
    open();
    EXPECT_TRUE (comesToItsLevel());
}

TEST_F (Editor, TheLibraryStaysForAThreadThatADriveHoldsUp)
{
    if (! EditorWindow::isDisplayAvailable())
        GTEST_SKIP() << "There is no display.";

    const auto file = writeSine ("mix.wav", 500.0, 60);
    editor->loadPlotFile (0, file);
    editor.reset();
    juce::MemoryBlock project;
    processor.getStateInformation (project);
    SleepingFile drive (file);

    {
        HostedPlugin plugin { juce::File (PLUGIN_VST) };
        juce::VSTPluginFormat::setChunkData (&plugin.getInstance(), project.getData(), int (project.getSize()), false);
        const EditorWindow window (plugin);
        EXPECT_TRUE (runMessagesUntil ([&] { return drive.isAwaited(); }));
    }

    EXPECT_FALSE (drive.hasHeldUpSomebody());
    EXPECT_NE (dlopen (PLUGIN_VST, RTLD_LAZY | RTLD_NOLOAD), nullptr);
}

TEST_F (Editor, WhatCantBeReadChangesNothing)
{
    load (0, writeSine ("good.wav", 500.0, 1));
    const auto peak = getPeak (0, 500.0f);

    for (const auto* name : { "damaged.lumen", "damaged.wav", "damaged.ogg" })
        inHome (name).replaceWithText ("3000000000.AAAA");

    // Only small letters make the extension of a plot file, so what is saved gets one that can be loaded.
    editor->savePlotFile (0, inHome ("CAPITALS.LUMEN"));
    ASSERT_TRUE (inHome ("CAPITALS.LUMEN.lumen").moveFileTo (inHome ("CAPITALS.LUMEN")));

    for (const auto* name : { "damaged.lumen", "damaged.wav", "damaged.ogg", "CAPITALS.LUMEN", "missing.wav" })
    {
        load (0, inHome (name));
        EXPECT_EQ (juce::Component::getCurrentlyModalComponent(), nullptr) << name;
        EXPECT_EQ (getSourceText (0), "good") << name;
        EXPECT_EQ (getPeak (0, 500.0f), peak) << name;
    }

    processor.setProjectAttribute ("plotSourceFileData_0", "-1.AAAA");
    open();
    EXPECT_LT (getPeak (0, 500.0f).level, -100.0f);
}

TEST_F (EditorWithClipboard, CopiesTheVisibleCurvesAsATable)
{
    EXPECT_FALSE (findItem (editor->createSettingsMenu ({}), "Copy Data"));
    set (processor, getPlotParameter (2, plotVisible), "On");
    load (2, writeSine ("b.wav", 500.0));

    for (int plot = 0; plot < numPlots; ++plot)
    {
        set (processor, getPlotParameter (plot, plotOffset), "-7");
        set (processor, getPlotParameter (plot, plotOffsetActive), "On");
    }

    tick();
    choose (editor->createSettingsMenu (alt), "Copy Data");
    const auto lines = juce::StringArray::fromLines (juce::SystemClipboard::getTextFromClipboard());
    EXPECT_EQ (lines[0], "Freq\tPlot 1\tb.wav");
    EXPECT_TRUE (lines[100].startsWith ("500.0\t-210.000000\t-28.76")) << lines[100];
}

//==============================================================================
TEST_F (Editor, ItsSlopeEditorCopiesSavesAndDeletesPrograms)
{
    load (0, writeSine ("c.wav", 500.0));
    set (processor, fftWeighting, "A-weighting");
    EditSlopeWindow window (processor);
    auto& code = find<juce::CodeEditorComponent> (window);
    const auto press = [&] (const char* name) { click (find<juce::Button> (window, name)), tick(); };
    const auto getWeight = [&] { return getPeak (0, 500.0f).level + 20.0 + windowLossDb; };
    EXPECT_TRUE (code.isReadOnly());

    press ("Copy");
    EXPECT_EQ (testHost::get (processor, fftWeighting), "User 1");
    EXPECT_NEAR (getWeight(), -3.2, 0.1);

    set (processor, fftWeighting, "Slope 4.5 dB/Oct");
    EditSlopeWindow ofSlope (processor);
    click (find<juce::Button> (ofSlope, "Copy"));
    tick();
    EXPECT_EQ (testHost::get (processor, fftWeighting), "User 2");
    EXPECT_NEAR (getWeight(), -4.5, 0.05);
    set (processor, fftWeighting, "User 1");

    code.loadContent ("function main (f) { return g; }(");
    press ("Save");
    EXPECT_TRUE (find<juce::Label> (window, "Status").getText().isNotEmpty());
    EXPECT_TRUE (find<InfoBanner> (*editor).getMessage().startsWith ("<User_1> Line 1:"));

    // Meanwhile the host chooses another weighting.
    code.loadContent ("function main (f) { return 7; }");
    find<juce::TextEditor> (window).setText ("Room weighting 7");
    set (processor, fftWeighting, "User 2");
    press ("Save");
    choose (createWeightingMenu (processor, [&] (int value) { setChoice (processor, fftWeighting, value); }),
            "Room weighting 7");
    tick();
    EXPECT_NEAR (getWeight(), 7.0, 0.05);
    EXPECT_EQ (legend().weightingButton.getButtonText(), "Room weighting 7");
    EXPECT_EQ (findOrNull<InfoBanner> (*editor, {}), nullptr);

    code.loadContent ("function main (f) { return f < 1000 ? -Infinity : 0; }");
    press ("Save");
    EXPECT_LT (getPeak (0, 500.0f).level, -100.0f);

    press ("Delete");
    EXPECT_TRUE (processor.hasUserSlopeScript (firstUserWeighting));
    click (find<juce::Button> (*juce::Component::getCurrentlyModalComponent(), "Yes, Delete"));
    EXPECT_TRUE (runMessagesUntil ([&] { return ! processor.hasUserSlopeScript (firstUserWeighting); }));
    tick();
    EXPECT_NEAR (getWeight(), 0.0, 0.05);
}

TEST_F (Editor, ItsSlopeEditorLosesNoTextUnasked)
{
    ASSERT_TRUE (processor.setUserSlopeScript (firstUserWeighting, "////Tilt\nold"));
    set (processor, fftWeighting, "User 1");
    std::unique_ptr<EditSlopeWindow> window;
    const auto reopen = [&] { window.reset(), window = std::make_unique<EditSlopeWindow> (processor); };
    const auto getCode = [&] { return find<juce::CodeEditorComponent> (*window).getDocument().getAllContent(); };
    const auto type = [&] { find<juce::CodeEditorComponent> (*window).getDocument().insertText (0, "new "); };
    const auto answer = [&] (const char* button)
    {
        auto* question = juce::Component::getCurrentlyModalComponent();
        ASSERT_NE (question, nullptr);
        click (find<juce::Button> (*question, button));
        runPendingMessages();       // the answer, which the click has posted
    };

    reopen();
    type();
    click (find<juce::Button> (*window, "Copy"));
    answer ("Cancel");
    EXPECT_EQ (testHost::get (processor, fftWeighting), "User 1");

    // The host closes the editor, and the user opens it again.
    reopen();
    EXPECT_EQ (getCode(), "new old");
    EXPECT_EQ (find<juce::TextEditor> (*window).getText(), "Tilt");

    window->userTriedToClose();
    auto& question = *juce::Component::getCurrentlyModalComponent();
    auto* focused = question.createKeyboardFocusTraverser()->getDefaultComponent (&question);
    focused->keyPressed (juce::KeyPress (juce::KeyPress::returnKey));
    EXPECT_TRUE (runMessagesUntil ([] { return juce::Component::getCurrentlyModalComponent() == nullptr; }));
    EXPECT_FALSE (window->isClosing());
    window->userTriedToClose();
    answer ("Yes, Discard");
    EXPECT_TRUE (window->isClosing());

    reopen();
    EXPECT_EQ (getCode(), "old");
    type();
    click (find<juce::Button> (*window, "Save"));
    window->userTriedToClose();
    EXPECT_TRUE (window->isClosing());

    // Another instance saves the program that this one has a draft of.
    reopen();
    type();
    ASSERT_TRUE (processor.setUserSlopeScript (firstUserWeighting, "////Tilt\ntheirs"));
    reopen();
    EXPECT_TRUE (find<juce::Label> (*window, "Status").getText().isNotEmpty());
    click (find<juce::Button> (*window, "Save"));
    answer ("Cancel");
    EXPECT_EQ (processor.getUserSlopeScript (firstUserWeighting), "////Tilt\ntheirs");
    click (find<juce::Button> (*window, "Save"));
    answer ("Yes, Overwrite");
    EXPECT_EQ (processor.getUserSlopeScript (firstUserWeighting), "////Tilt\nnew new old");

    // Another instance deletes a program that this project has a draft of.
    reopen();
    type();
    reopen();
    ASSERT_TRUE (processor.setUserSlopeScript (firstUserWeighting, {}));
    set (processor, fftWeighting, "A-weighting");
    reopen();
    const auto original = getCode();
    click (find<juce::Button> (*window, "Copy"));
    EXPECT_EQ (testHost::get (processor, fftWeighting), "User 1");
    EXPECT_EQ (getCode(), original);
}

TEST (JavascriptTokeniser, TellsTheKindsOfTokens)
{
    juce::CodeDocument document;
    document.insertText (0, juce::CharPointer_UTF8 (
        "function $ä(Mathx) { return Math.PI --1 -2.5 /* a */ 'b'; } # // c"));
    juce::CodeDocument::Iterator source (document);
    juce::String types;

    while (! source.isEOF())
        types << JavascriptTokeniser().readNextToken (source);

    EXPECT_EQ (types, "2484882294356179801");
}

//==============================================================================
// QELT_ROUNDS makes a long run of it.
TEST_F (Editor, OpensAndClosesWhileSoundAndAutomationRun)
{
    const int numOpenings = juce::SystemStats::getEnvironmentVariable ("QELT_ROUNDS", "12").getIntValue();
    const auto sound = writeSine ("long.wav", 500.0, 120);
    std::atomic<int> opened { 0 };
    editor.reset();

    auto audio = std::async (std::launch::async, [&]
    {
        return testHost::playWhile (processor, [&] (int round)
        {
            processor.getParameters()[round % numParameters]->setValue (float (round % 7) / 6.0f);
            juce::Thread::sleep (1);
            return opened == numOpenings;
        });
    });

    for (; opened < numOpenings; ++opened)
    {
        editor = std::make_unique<LumenEditor> (processor, opened % 5 != 4 && openGlUsable());
        editor->setVisible (true);
        editor->addToDesktop (0);
        juce::MessageManager::getInstance()->runDispatchLoopUntil (opened % 3 * 20);

        switch (opened % 6)
        {
            case 0:  editor->loadPlotFile (opened % numPlots, sound); break;
            case 1:  click (legend().rows[0]->sourceButton); break;
            case 2:  editor->showDialog (std::make_unique<EditSlopeWindow> (processor), true); break;
            case 3:  editor->setFullScreen (true); break;
            case 4:  choose (editor->createSourceMenu (0), "Save Plot..."); break;
            default: editor->mouseDown (at (PlotPoint { 440.0f, -30.0f }, left | ctrl)); break;
        }

        tick();
        editor.reset();
    }

    EXPECT_EQ (audio.get(), RealtimeUse());
    EXPECT_TRUE (runMessagesUntil ([] { return juce::Desktop::getInstance().getNumComponents() == 0; }));
}

TEST_F (Editor, LeavesFullScreenOrGoesWithItsHostsWindow)
{
    // As JUCE's VST2 wrapper holds it.
    juce::Component window;
    editor.reset();
    const juce::Component::SafePointer shown (new LumenEditor (processor, openGlUsable()));
    window.setSize (700, 600);
    window.addAndMakeVisible (*shown);
    window.setVisible (true);
    window.addToDesktop (0);

    const auto screen = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay()->totalArea;
    shown->setScaleFactor (2.0f);
    choose (shown->createSettingsMenu ({}), "Fullscreen");
    EXPECT_EQ (shown->getScreenBounds(), screen);
    EXPECT_EQ (shown->getLocalBounds(), screen.withZeroOrigin() / 2);
    shown->keyPressed (juce::KeyPress (juce::KeyPress::escapeKey));
    runPendingMessages();
    EXPECT_EQ (window.getChildren(), juce::Array<juce::Component*> { shown });
    EXPECT_EQ (shown->getBounds(), juce::Rectangle (688, 545));

    // The window is uncovered, and tells each OpenGL context that it knows.
    window.setSize (800, 600);
    juce::MessageManager::getInstance()->runDispatchLoopUntil (100);

    // A late click gives the keyboard to the emptied window. (Again and again, since tests beside this one take it.)
    shown->setFullScreen (true);
    window.getPeer()->grabFocus();
    EXPECT_TRUE (runMessagesUntil ([&]
    {
        return shown->getPeer()->isFocused() || (window.getPeer()->grabFocus(), false);
    }));

    shown->getPeer()->handleUserClosingWindow();
    runPendingMessages();
    EXPECT_FALSE (shown->isFullScreen());

    shown->setFullScreen (true);
    window.deleteAllChildren();
    EXPECT_EQ (shown, nullptr);
}

} // namespace
} // namespace qelt::lumen
