// What the QELT editors share: an idle tick, opening and closing, and the toolbar's buttons beside JUCE's own look.
// Links: qelt_editor_base
#include "bench/compare.h"
#include "qelt/editor/base/TestEditor.h"

#include <ctime>

using namespace qelt;

namespace {

// Processor time of this thread, which a busy machine doesn't stretch.
template <class Job> void PrintCost(const char* name, double limitMs, int repeats, Job job)
{
    const auto now = [] {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
    };
    const double start = now();
    for (int i = 0; i < repeats; ++i)
        job();
    std::printf("%-48s %8.4f ms  (at most %g)\n", name, (now() - start) / repeats, limitMs);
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

}

int main()
{
    const juce::ScopedJuceInitialiser_GUI juce;

    // The editor stores settings, which mustn't be the user's.
    const auto home = juce::File::createTempFile("");
    setenv("HOME", home.getFullPathName().toRawUTF8(), 1);
    {
        testEditor::Processor processor;
        const auto openAndPaint = [&] {
            testEditor::Editor editor(processor);
            editor.tick(4);
            editor.createComponentSnapshot(editor.getLocalBounds());
        };
        PrintCost("first editor: open, paint, close", 100, 1, openAndPaint);
        PrintCost("later editors: open, paint, close", 100, 50, openAndPaint);

        testEditor::Editor editor(processor);
        editor.tick(50);
        PrintCost("idle tick", 0.05, 100000, [&] { editor.tick(); });

        LookAndFeelToolbar ours;
        juce::LookAndFeel_V4 theirs;
        CompareSpeed(
            "200 toolbar buttons", "JUCE's LookAndFeel_V4", [&] { return PaintButtons(ours); },
            [&] { return PaintButtons(theirs); }, "Ours have three gradients and a shadow under the text.");
    }
    home.deleteRecursively();
}
