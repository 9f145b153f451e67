/*
 * Installs the build once for the whole suite with CMake. DESTDIR puts the files below a root of
 * the test's own, while the prefix stays /usr/local, as the programs would know it.
 */
#pragma once

#include "platform/ZTFolders.h"
#include "support/BinFolder.h"
#include "ZTToolkit.h"

#include <gtest/gtest.h>

/** The programs of this build, installed under /usr/local of a folder of its own. */
struct Installation : testing::Test
{
    static void SetUpTestSuite()
    {
        juce::ChildProcess install;
        ::setenv ("DESTDIR", root().c_str(), 1);
        install.start (juce::StringArray{ "cmake", "--install", buildFolder(), "--prefix", "/usr/local" });
        /* Reading comes before waiting, as a full pipe would block the installer. */
        output = install.readAllProcessOutput();
        install.waitForProcessToFinish (60000);
        ::unsetenv ("DESTDIR");
        ASSERT_EQ (install.getExitCode(), 0u) << output;
    }

    static std::string buildFolder() { return std::filesystem::path (BinFolder()).parent_path().string(); }
    static std::string root() { return ZTFolders::home() + "/root"; }
    static std::string prefix() { return root() + "/usr/local"; }

    static inline juce::String output;
};
