#pragma once

#include <gtest/gtest.h>
#include <juce_core/juce_core.h>

#include <cstdlib>

/** Puts a shell script in the place of a program of the desktop, such as "zenity". It lies in the tests' home folder,
    which the script knows as "~". */
inline void makeProgram (const juce::String& name, const juce::String& script)
{
    const juce::File program ("~/bin/" + name);
    ASSERT_TRUE (program.create().wasOk());
    ASSERT_TRUE (program.replaceWithText ("#!/bin/sh\n" + script + "\n", false, false, "\n"));
    ASSERT_TRUE (program.setExecutePermission (true));
    const auto path = program.getParentDirectory().getFullPathName() + ":"
                    + juce::SystemStats::getEnvironmentVariable ("PATH", {});
    setenv ("PATH", path.toRawUTF8(), 1);
}
