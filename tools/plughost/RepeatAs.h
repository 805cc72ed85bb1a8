#pragma once

#include <gtest/gtest.h>
#include <juce_core/juce_core.h>

/** Runs the test once more as another host, which plug-ins know by its program's name. Is true in there. */
inline bool repeatAs (const char* host)
{
    const auto program = juce::File::getSpecialLocation (juce::File::hostApplicationPath);
    const auto copy = juce::File ("~").getChildFile (host);

    if (program.getFileName() == host)
        return true;

    EXPECT_TRUE (program.copyFileTo (copy));
    EXPECT_TRUE (copy.setExecutePermission (true));
    const auto* test = testing::UnitTest::GetInstance()->current_test_info();
    juce::ChildProcess process;
    EXPECT_TRUE (process.start (juce::StringArray {
        copy.getFullPathName(), juce::String ("--gtest_filter=") + test->test_suite_name() + "." + test->name() }));
    const auto output = process.readAllProcessOutput();
    process.waitForProcessToFinish (-1);
    EXPECT_EQ (process.getExitCode(), 0u) << output;
    return false;
}
