#include <gtest/gtest.h>
#include <juce_gui_basics/juce_gui_basics.h>

TEST (Gallery, DrawsWhatTheLookAndFeelsAreMeantToLookLike)
{
    const auto folder = juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile ("pictures");
    juce::ChildProcess gallery;
    ASSERT_TRUE (gallery.start (juce::StringArray { GALLERY, folder.getFullPathName() }));
    EXPECT_EQ (gallery.readAllProcessOutput(), "");
    EXPECT_EQ (gallery.getExitCode(), 0u);

    const struct { const char* picture; int x, y; juce::uint32 argb; } cases[] = {
        { "menu-preset-list-100",           3, 8,       0xff323232 },
        { "menu-context-150",               5, 3,       0xffffffff },
        { "dialog-create-125",              20, 100,    0xffeeeeee },
    };

    for (const auto& [picture, x, y, argb] : cases)
    {
        const auto image = juce::ImageFileFormat::loadFrom (folder.getChildFile (juce::String (picture) + ".png"));
        EXPECT_EQ (image.getPixelAt (x, y).getARGB(), argb)
            << picture << ", " << x << ", " << y << std::hex << ": " << image.getPixelAt (x, y).getARGB();
    }
}
