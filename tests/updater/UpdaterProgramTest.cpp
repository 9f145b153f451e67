// The updater as other programs start it: they go by its exit code and read what it prints.

#include "updater/TestPackage.h"

#include "platform/ZTFolders.h"
#include "platform/ZTTurn.h"
#include "support/BinFolder.h"
#include <gtest/gtest.h>
#include <thread>

namespace
{
struct Answer
{
    juce::String text;
    int exitCode;
};

Answer run (juce::StringArray arguments, int output = juce::ChildProcess::wantStdOut)
{
    juce::ChildProcess process;
    arguments.insert (0, juce::String (BinFolder()) + "/ztk-updater");
    if (! process.start (arguments, output))
        return { "it did not start", -1 };
    const auto text = process.readAllProcessOutput();
    process.waitForProcessToFinish (10000);
    return { text, (int) process.getExitCode() };
}
} // namespace

TEST (UpdaterProgram, AnswersEveryCommandLine)
{
    const auto good = makePackage ("one").write (inHome ("It's \"so\" $HOME.ztk")).getFullPathName();
    const auto nameless = makePackage ("one", "").write (inHome ("nameless.ztk")).getFullPathName();
    const juce::String done = "Update Complete. \n",
                       notInstalled = "HandleZTKFile error: Updater Validation error: ";
    const juce::String noName =
        "Updater Installation error: failed to get plugin name from manifest in .ztk file x32\n";

    const struct
    {
        juce::StringArray arguments;
        int exitCode;
        juce::String text;
        bool goesOn = false;
    } cases[] = {
        { {}, 255, "invalid syntax: no updater file specified \n" },
        { { "-u" }, 0, "" },
        { { "some.ztk" }, 255, "error: file not found: some.ztk\n" },
        { { "/x.ZTK" }, 255, "Unknown file typeThis file cannot be loaded by the ZTK Meter. /x.ZTK" },
        { { nameless },
          255,
          "HandleZTKFile error: " + noName + "ZTK Updater error: Unable to Install\n" + noName },
        { { "-v", good }, 255, notInstalled, true },
        { { good }, 0, "ZTK Updater: Begin Installation \n" + done },
        { { "-v", good }, 0, done },
        { { nameless, "-v", good }, 255, "HandleZTKFile error: ", true },
        { { "-quit", "-n", "-v", good }, 0, done },
        { { good, "-u", good, "-v", good }, 0, "ZTK Updater: Begin Installation \n" + done + done + done },
        { { good }, 0, "ZTK Updater: Begin Installation \n" + done },
        { { "-n" }, 0, "" },
        { { "-v", good }, 255, notInstalled, true },
    };
    for (const auto& each : cases)
    {
        const auto answer = run (each.arguments);
        const auto line = each.arguments.joinIntoString (" ");
        EXPECT_EQ (answer.exitCode, each.exitCode) << line;
        EXPECT_EQ (each.goesOn ? answer.text.substring (0, each.text.length()) : answer.text, each.text)
            << line;
    }
}

TEST (UpdaterProgram, SaysInPlainWordsWhyItFails)
{
    const auto path = [] (const char* name) { return inHome (name).getFullPathName(); };
    inHome ("text.ztk").replaceWithText ("no package");
    makePackage ("one").withWrongChecksum().write (inHome ("damaged.ztk"));
    ZipMaker().file ("a.txt", "x").write (inHome ("other.ztk"));
    ZipMaker().file ("manifest.json", "{ \"name\": \"Tube\" }").write (inHome ("half.ztk"));
    const struct
    {
        juce::StringArray arguments;
        const char* says;
    } cases[] = {
        { { path ("text.ztk") }, "text.ztk could not be installed: it is damaged, or no plug-in package (" },
        { { path ("damaged.ztk") },
          "damaged.ztk could not be installed: it is damaged, or no plug-in package (" },
        { { path ("other.ztk") },
          "other.ztk could not be installed: it is no plug-in package: it has no manifest.json." },
        { { path ("half.ztk") },
          "half.ztk could not be installed: it is incomplete: it has no bin/Release-VST." },
        { { "-u", path ("none.ztk") }, "none.ztk could not be removed: " },
        { { "some.ztk" }, "some.ztk could not be installed: it isn't named by its full path." },
    };
    for (const auto& each : cases)
    {
        const auto answer = run (each.arguments, juce::ChildProcess::wantStdErr);
        EXPECT_TRUE (answer.text.startsWith (each.says)) << answer.text;
        EXPECT_EQ (answer.text.indexOfChar ('\n'), answer.text.length() - 1) << answer.text;
    }
}

TEST (UpdaterProgram, SaysWhereItCantWrite)
{
    const juce::String caches (std::getenv ("XDG_CACHE_HOME"));
    ::setenv ("XDG_CACHE_HOME", "/proc", 1);
    const auto answer = run ({ "/some.ztk" }, juce::ChildProcess::wantStdErr);
    ::setenv ("XDG_CACHE_HOME", caches.toRawUTF8(), 1);
    EXPECT_EQ (answer.text, "The folder /proc/Zentara Audio can't be written. Nothing was done.\n");
    EXPECT_EQ (answer.exitCode, 255);
}

TEST (UpdaterProgram, WaitsForAnotherOneAndThenWorks)
{
    const auto package = makePackage ("one").write (inHome ("some.ztk")).getFullPathName();
    auto turn = std::make_unique<ZTTurn> (ZTFolders::caches(), "updater.lock");
    ASSERT_TRUE (turn->isOurs());

    const auto started = std::chrono::steady_clock::now();
    std::thread other (
        [&turn]
        {
            std::this_thread::sleep_for (std::chrono::milliseconds (700));
            turn = nullptr;
        });
    const auto answer = run ({ package });
    other.join();
    EXPECT_GE (std::chrono::steady_clock::now() - started, std::chrono::milliseconds (700));
    EXPECT_EQ (answer.exitCode, 0);
    EXPECT_TRUE (inSupport ("Dist/Tube.ztk").exists());
}
