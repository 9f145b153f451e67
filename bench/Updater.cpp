// What it takes to install a plug-in package, beside unpacking it alone: time and memory for a small and a large one.

#include "platform/ZTArchive.h"
#include "support/BinFolder.h"
#include "support/PrivateHome.h"
#include "ZTToolkit.h"

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{
juce::File makePackage (const juce::File& folder, int megabytes)
{
    // Like programs, half of it can be packed.
    juce::MemoryBlock code (1 << 20);
    // A fixed seed gives the same random half in every run, so that the times can be compared.
    juce::Random random (1);
    random.fillBitsRandomly (code.getData(), code.getSize() / 2);

    const auto plugIn = folder.getChildFile ("plug-in");
    {
        // Closed at the end of this block, so that the whole file is on the disk before the
        // builder reads it.
        juce::FileOutputStream out (plugIn);
        // A third of the size, because the same file goes into the package three times: 100 MB for
        // the package of 300.
        for (int i = 0; i < megabytes / 3; ++i)
            out.write (code.getData(), code.getSize());
    }
    juce::ZipFile::Builder builder;
    const auto add = [&] (const juce::String& name) { builder.addFile (plugIn, 1, name); };
    for (const char* format : { "VST/ZTK Large.vst", "VST-Select/Large.vst", "AU-Select/Large.component" })
        add ("bin/Release-" + juce::String (format));
    // The first pair fixes the element type for the other two, which are bare braces.
    for (const auto& [name, text] : { std::pair ("manifest.json", "{ \"name\": \"Large\" }"),
                                      { "version/dsp", "1" },
                                      { "bin/Release-AAX-Select/x", "" } })
        builder.addEntry (new juce::MemoryInputStream (text, std::strlen (text), true), 1, name,
                          juce::Time::getCurrentTime());

    const auto package = folder.getChildFile ("package" + juce::String (megabytes) + ".ztk");
    // Closed when the function returns, so the caller gets a package that is completely written.
    juce::FileOutputStream out (package);
    builder.writeToStream (out, nullptr);
    return package;
}

double secondsFor (const std::function<void()>& work)
{
    const auto start = juce::Time::getMillisecondCounterHiRes();
    work();
    return (juce::Time::getMillisecondCounterHiRes() - start) / 1000;
}

/** Its exit code, and the most memory that it had, in MB. */
std::pair<int, double> runUpdater (const juce::File& package)
{
    // Runs the updater as a separate program, so that its memory can be told apart from that of
    // this one. The code 127 means that it could not be run.
    const auto process = ::fork();
    if (process == 0)
    {
        ::execl ((BinFolder() + "/ztk-updater").c_str(), "ztk-updater", package.getFullPathName().toRawUTF8(),
                 nullptr);
        ::_exit (127);
    }
    int status = 0;
    // Filled by wait4 for this one child, whereas the figure for all children would keep the
    // largest so far. Linux gives the memory in KB, hence the division.
    rusage used{};
    ::wait4 (process, &status, 0, &used);
    return { WEXITSTATUS (status), (double) used.ru_maxrss / 1024 };
}
} // namespace

int main()
{
    // Has to come before HOME is read, as the packages and the unpacked files go there.
    const PrivateHome home;
    const juce::File folder (juce::SystemStats::getEnvironmentVariable ("HOME", {}));
    for (const int megabytes : { 3, 300 })
    {
        const auto package = makePackage (folder, megabytes);
        const auto alone = folder.getChildFile ("alone" + juce::String (megabytes));
        alone.createDirectory();

        bool isUnpacked = false;
        std::pair<int, double> updater;
        // The yardstick: the same package unpacked in this process, into an empty folder of its
        // own.
        const auto unpacking = secondsFor (
            [&]
            {
                isUnpacked = ZTArchive (package.getFullPathName().toStdString())
                                 .unpack (alone.getFullPathName().toStdString());
            });
        // The order matters: the first run finds nothing installed, and the second meets what the
        // first has left, which makes it an update.
        const auto installing = secondsFor ([&] { updater = runUpdater (package); });
        const auto updating = secondsFor ([&] { runUpdater (package); });
        // Marked as failed unless the unpacking worked and the first run of the updater returned
        // 0.
        std::printf ("%3d MB: unpacking %.2f s, installing %.2f s (x%.2f), updating %.2f s (x%.2f), memory "
                     "%.1f MB%s\n",
                     megabytes, unpacking, installing, installing / unpacking, updating, updating / unpacking,
                     updater.second, isUnpacked && updater.first == 0 ? "" : "  FAILED");
    }
    return 0;
}
