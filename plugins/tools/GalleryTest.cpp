/*
 * Runs the gallery program once and then compares single pixels of its pictures with a table of
 * expected colours. The pictures exist only after the program has ended, so its output and exit
 * code are checked first. A change to the layout in Gallery.cpp moves the pixels and needs new
 * coordinates here.
 */
#include <gtest/gtest.h>
#include <juce_gui_basics/juce_gui_basics.h>

TEST (Gallery, DrawsWhatTheLookAndFeelsAreMeantToLookLike)
{
    const auto folder = juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile ("pictures");
    juce::ChildProcess gallery;
    // GALLERY is the program's path, which the build has to define. Without a running program the
    // rest is pointless, so this ends the test.
    ASSERT_TRUE (gallery.start (juce::StringArray { GALLERY, folder.getFullPathName() }));
    // Waits until the program closes its output. Error messages are captured too, so a failure
    // shows what went wrong.
    EXPECT_EQ (gallery.readAllProcessOutput(), "");
    EXPECT_EQ (gallery.getExitCode(), 0u);

    // The picture's name ends in the scale in percent, and x and y are pixels at that scale. In
    // "controls-lumen-100" the second button starts at 5 + 90 = 95, so x = 102 lies in the one
    // that is on.
    const struct { const char* part; const char* picture; int x, y; juce::uint32 argb; } cases[] = {
        { "the list of presets",            "menu-preset-list-100",         3, 8,       0xff323232 },
        { "a context menu",                 "menu-context-150",             5, 3,       0xffffffff },
        { "a dialog",                       "dialog-create-125",            20, 100,    0xffeeeeee },
        { "a highlighted item",             "overlay-menu-items-100",       195, 70,    0xffcccccc },
        { "a tooltip's frame",              "context-menu-tooltip-150",     0, 3,       0xffb3b3b3 },
        { "a button that is on",            "controls-lumen-100",           102, 21,    0xff637a94 },
        { "a pill that is pressed",         "controls-lumen-symbol-100",    390, 16,    0xff7faad4 },
        { "a knob's ring up to its marker", "controls-lumen-100",           1230, 11,   0xff44646f },
        { "the marker",                     "controls-lumen-gr-slider-100", 160, 10,    0xff4b8699 },
        { "a ring lit from the top",        "controls-lumen-gr-slider-100", 52, 10,     0xff44646f },
        { "its dark half",                  "controls-lumen-gr-slider-100", 58, 10,     0xff3d3e42 },
        { "a large knob's caption",         "controls-lumen-gr-slider-150", 89, 57,     0xffffffff },
        { "Kelvor's button that is on",     "controls-kelvor-100",          102, 16,    0xff323718 },
        { "Kelvor's combo box",             "controls-kelvor-100",          600, 20,    0xff121212 },
        { "the meter's second needle",      "kelvor-meter-100",             70, 101,    0xffba3b3b },
        { "its sign under the mouse",       "kelvor-meter-100",             12, 159,    0xffffffff },
        { "a green needle below the edge",  "kelvor-meter-inset-100",       124, 105,   0xff53d353 },
        { "its scale's white mark at 8 dB", "kelvor-meter-inset-100",       217, 115,   0xffffffff },
        { "a ruler's tick at its frame",    "controls-lumen-ruler-150",     204, 19,    0xffebedee },
    };

    for (const auto& [part, picture, x, y, argb] : cases)
    {
        const auto image = juce::ImageFileFormat::loadFrom (folder.getChildFile (juce::String (picture) + ".png"));
        // A missing picture or a point outside it gives 0, which fails too, as all expected
        // colours are opaque. The remaining cases are still checked.
        EXPECT_EQ (image.getPixelAt (x, y).getARGB(), argb)
            << part << " is " << std::hex << image.getPixelAt (x, y).getARGB();
    }
}
