// What the recall plug-in adds to saving and opening a project, with four units: its answer to the host beside the engine's
// bare one.

#include "OnScreen.h"
#include "recall/PlugInHost.h"
#include "road/PipeProgram.h"
#include "support/DriverProcess.h"
#include "support/EngineProcess.h"
#include "support/PrivateHome.h"

namespace
{
template <typename Work>
double medianOf (int rounds, Work&& work)
{
    std::vector<double> times;
    for (int round = 0; round < rounds; ++round)
    {
        const auto start = juce::Time::getMillisecondCounterHiRes();
        work();
        times.push_back (juce::Time::getMillisecondCounterHiRes() - start);
    }
    std::nth_element (times.begin(), times.begin() + rounds / 2, times.end());
    return times[(size_t) rounds / 2];
}
} // namespace

int main()
{
    const PrivateHome home;
    const juce::ScopedJuceInitialiser_GUI toolkit;
    DriverProcess driver (4);
    EngineProcess engine;
    if (! driver.start() || ! engine.start())
        return 1;

    PipeProgram bare;
    PlugInHost host;
    if (! bare.open() || host.save().isEmpty())
        return 1;

    constexpr int rounds = 40;
    size_t size = 0;
    const auto answer = medianOf (rounds, [&] { size = bare.saveSession().size(); });
    const auto save = medianOf (rounds, [&] { host.save(); });
    std::printf ("session of %d KB\n", (int) (size / 1024));
    report ("project save with the plug-in", save, "the engine's bare answer", answer, "aim: x 2 at most");

    const auto project = PlugInHost::withSync (host.save());
    const auto session = bare.saveSession();
    const auto load = medianOf (rounds, [&] { bare.loadSession (session); });
    const auto open = medianOf (rounds, [&] { host.open (project); });
    report ("project opened with the plug-in", open, "the engine's bare load", load, "aim: x 2 at most");

    constexpr int numTracks = 8;
    const auto openAll = medianOf (5,
                                   [&]
                                   {
                                       std::vector<std::unique_ptr<PlugInHost>> tracks;
                                       std::vector<std::thread> threads;
                                       for (int i = 0; i < numTracks; ++i)
                                           tracks.push_back (std::make_unique<PlugInHost>());
                                       for (auto& track : tracks)
                                           threads.emplace_back ([&] { track->open (project); });
                                       for (auto& thread : threads)
                                           thread.join();
                                   });
    report ("the same on eight tracks and threads", openAll, "on one", open, "aim: x 5 at most");
    return 0;
}
