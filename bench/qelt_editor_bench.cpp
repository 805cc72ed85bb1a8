// QELT Kelvor's editor and what the QELT editors share: opening and closing, ticks, and the toolbar's buttons beside
// JUCE's own look.
// Links: kelvor_editor
#include "bench/compare.h"
#include "kelvor/editor/KelvorEditor.h"
#include "qelt/testing/TestEditor.h"

#include <ctime>

using namespace qelt;

namespace {

// Processor time of this thread, which a busy machine doesn't stretch.
template <class Job> void PrintCost(const std::string& name, double limitMs, int repeats, Job job)
{
    const auto now = [] {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
    };
    const double start = now();
    for (int i = 0; i < repeats; ++i)
        job();
    std::printf("%-48s %8.4f ms  (at most %g)\n", name.c_str(), (now() - start) / repeats, limitMs);
}

size_t PaintButtons(juce::LookAndFeel& lookAndFeel)
{
    juce::Image image(juce::Image::RGB, 60, 22, true);
    juce::TextButton button("A > B");
    button.setLookAndFeel(&lookAndFeel);
    button.setBounds(image.getBounds());
    for (int i = 0; i < 200; ++i) {
        juce::Graphics g(image);
        button.paintEntireComponent(g, false);
    }
    return 0;
}

template <class Processor, class Editor> void MeasureEditor(const std::string& name)
{
    Processor processor;
    const auto tick = [](Editor& editor, int count) {
        for (int i = 0; i < count; ++i)
            editor.timerThreadCallback();
    };
    const auto openAndPaint = [&] {
        Editor editor(processor);
        tick(editor, 4);
        editor.createComponentSnapshot(editor.getLocalBounds());
    };
    PrintCost(name + ", first time: open, paint, close", 100, 1, openAndPaint);
    PrintCost(name + ", later: open, paint, close", 100, 50, openAndPaint);

    Editor editor(processor);
    tick(editor, 50);
    PrintCost(name + ": idle tick", 0.05, 100000, [&] { tick(editor, 1); });
}

}

int main()
{
    const juce::ScopedJuceInitialiser_GUI juce;

    // The editor stores settings, which mustn't be the user's.
    const auto home = juce::File::createTempFile("");
    setenv("HOME", home.getFullPathName().toRawUTF8(), 1);
    {
        // Kelvor goes first, so that its first opening also reads the fonts.
        MeasureEditor<KelvorProcessor, kelvor::KelvorEditor>("Kelvor");
        MeasureEditor<testEditor::Processor, testEditor::Editor>("toolbar alone");

        LookAndFeelToolbar ours;
        juce::LookAndFeel_V4 theirs;
        CompareSpeed(
            "200 toolbar buttons", "JUCE's LookAndFeel_V4", [&] { return PaintButtons(ours); },
            [&] { return PaintButtons(theirs); }, "Ours have three gradients and a shadow under the text.");
    }
    home.deleteRecursively();
}
