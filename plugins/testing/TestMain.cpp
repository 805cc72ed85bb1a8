#include <gtest/gtest.h>
#include <juce_gui_basics/juce_gui_basics.h>

#include <cstdlib>

int main (int argc, char** argv)
{
    testing::InitGoogleTest (&argc, argv);

    // Settings files and the like go here, not to the home of whoever runs the tests.
    char home[] = "/tmp/plugin-test-XXXXXX";

    if (mkdtemp (home) == nullptr || setenv ("HOME", home, 1) != 0)
    {
        std::perror ("no temporary home folder");
        return 1;
    }

    // JUCE tells its log about each plug-in it loads.
    struct : juce::Logger { void logMessage (const juce::String&) override { } } silentLogger;
    juce::Logger::setCurrentLogger (&silentLogger);
    int result;

    {
        juce::ScopedJuceInitialiser_GUI juce;
        result = RUN_ALL_TESTS();
    }

    juce::Logger::setCurrentLogger (nullptr);
    juce::File (home).deleteRecursively();
    return result;
}
