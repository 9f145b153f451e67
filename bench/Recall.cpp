// What the recall plug-in adds to saving, opening and closing a project, with four units: its answer to the host beside the
// engine's bare one. With the folder of another build's programs on the command line, such as build/release/bin of an older
// worktree, also beside that build's, measured in turns.

#include "OnScreen.h"
#include "recall/PlugInHost.h"
#include "road/PipeProgram.h"
#include "support/DriverProcess.h"
#include "support/EngineProcess.h"
#include "support/MixerClient.h"
#include "support/PrivateHome.h"

namespace
{
/** In milliseconds. */
struct Figures
{
    // These must stay plain doubles, because measureApart sends the struct through a pipe byte by
    // byte. All zeros stands for a measurement that failed, and main recognises it by save.
    double save, open, reopen, close, openAll, bareSave, bareLoad;
};

// Takes its own copy, because nth_element reorders the times. There must be at least one.
double medianOf (std::vector<double> times)
{
    // An even count gives the upper of the two middle times: of 40, index 20. The three turns of
    // main give index 1, the true middle.
    const auto middle = times.begin() + std::ptrdiff_t (times.size() / 2);
    std::nth_element (times.begin(), middle, times.end());
    return *middle;
}

// Times each round separately, so that one slow round can't shift the result the way it would
// shift a mean.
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
    return medianOf (std::move (times));
}

// The locals go in reverse order, so every plug-in host is gone before the pipe, the programs and
// the toolkit.
Figures measure (const std::string& programs)
{
    const PrivateHome home;
    const juce::ScopedJuceInitialiser_GUI toolkit;
    DriverProcess driver (4);
    EngineProcess engine;
    driver.programFolder = engine.programFolder = programs;
    const auto plugIn = juce::File (programs).getChildFile (PlugInHost::name);
    PipeProgram bare;
    // Each step needs the one before, so the first failure ends the chain and the zeros go back to
    // main.
    if (! driver.start() || ! engine.start() || ! bare.open())
        return {};

    constexpr int rounds = 40, numTracks = 8;
    PlugInHost host (plugIn);
    const auto project = PlugInHost::withSync (host.save());
    // Renaming an input between the two saves makes the projects differ, so opening them in turn
    // always brings a change.
    MixerClient (engine.getPort()).set ("/devices/0/inputs/0/Name", "\"other\"");
    const auto other = PlugInHost::withSync (host.save());
    const auto session = bare.saveSession();
    Figures figures{};
    figures.bareSave = medianOf (rounds, [&] { bare.saveSession(); });
    figures.save = medianOf (rounds, [&] { host.save(); });
    figures.bareLoad = medianOf (rounds, [&] { bare.loadSession (session); });
    // The flag flips before it is read, so round one opens project, while the mixer still holds
    // the other name. Round 40 ends on other.
    figures.open =
        medianOf (rounds, [&, next = false]() mutable { host.open ((next = ! next) ? project : other); });
    // Not timed: it brings project back, so that each round of reopen opens what is already there.
    host.open (project);
    figures.reopen = medianOf (rounds, [&] { host.open (project); });

    // One opened instance for each round of close, since every round destroys one. Fewer than
    // rounds would make pop_back run on an empty vector.
    std::vector<std::unique_ptr<PlugInHost>> songs;
    for (int i = 0; i < rounds; ++i)
        songs.push_back (std::make_unique<PlugInHost> (plugIn));
    for (auto& song : songs)
        song->open (project);
    figures.close = medianOf (rounds, [&] { songs.pop_back(); });

    // Each round also includes making the eight instances and destroying them, as both vectors
    // live inside the work.
    figures.openAll = medianOf (5,
                                [&]
                                {
                                    std::vector<std::unique_ptr<PlugInHost>> tracks;
                                    std::vector<std::thread> threads;
                                    for (int i = 0; i < numTracks; ++i)
                                        tracks.push_back (std::make_unique<PlugInHost> (plugIn));
                                    // Each thread uses its own element of tracks, which must not
                                    // grow or shrink until all have joined.
                                    for (auto& track : tracks)
                                        threads.emplace_back ([&] { track->open (project); });
                                    for (auto& thread : threads)
                                        thread.join();
                                });
    return figures;
}

/** In a process of its own: the toolkit and the plug-in's link live in globals. */
Figures measureApart (const std::string& programs)
{
    int ends[2] = {};
    Figures figures{};
    if (::pipe (ends) != 0)
        return figures;
    // The parent never starts the toolkit itself, so each child begins with untouched globals. If
    // the fork fails, the read below finds no writer and returns 0.
    const auto child = ::fork();
    if (child == 0)
    {
        // Leaving with _exit skips the exit handlers and output buffers inherited from the parent.
        // The locals of measure are already destroyed by then.
        figures = measure (programs);
        ::_exit (::write (ends[1], &figures, sizeof (figures)) == sizeof (figures) ? 0 : 1);
    }
    ::close (ends[1]);
    // The parent's own writing end had to be closed first. Otherwise a child that dies without
    // writing would leave this read waiting forever.
    const auto size = ::read (ends[0], &figures, sizeof (figures));
    ::close (ends[0]);
    ::waitpid (child, nullptr, 0);
    return size == sizeof (figures) ? figures : Figures{};
}

// Takes the median of each figure for itself, so the result can mix turns. A new field of Figures
// must join this list too, or it stays 0.
Figures medianOf (const std::vector<Figures>& all)
{
    Figures median{};
    for (const auto figure : { &Figures::save, &Figures::open, &Figures::reopen, &Figures::close,
                               &Figures::openAll, &Figures::bareSave, &Figures::bareLoad })
    {
        std::vector<double> times;
        for (const auto& figures : all)
            times.push_back (figures.*figure);
        median.*figure = medianOf (std::move (times));
    }
    return median;
}
} // namespace

int main (int count, char** arguments)
{
    constexpr int turns = 3;
    std::vector<Figures> ours, others;
    for (int turn = 0; turn < (count > 1 ? turns : 1); ++turn)
    {
        ours.push_back (measureApart (BinFolder()));
        if (count > 1)
            others.push_back (measureApart (arguments[1]));
        // A save that took no time is the mark of a failed child, so nothing is reported.
        if (ours.back().save <= 0 || (count > 1 && others.back().save <= 0))
            return 1;
    }

    const auto now = medianOf (ours);
    // The aims are text for the reader; missing one doesn't change the exit code.
    report ("project save with the plug-in", now.save, "the engine's bare answer", now.bareSave,
            "aim: x 2 at most");
    report ("project opened with the plug-in", now.open, "the engine's bare load", now.bareLoad,
            "aim: x 2 at most");
    report ("the same while its mix is heard", now.reopen, "the engine's bare load", now.bareLoad,
            "aim: x 1 at most");
    report ("opened on eight tracks and threads", now.openAll, "on one", now.open, "aim: x 5 at most");
    report ("project closed", now.close, "saved", now.save, "aim: x 0.5 at most");
    if (count < 2)
        return 0;

    const auto then = medianOf (others);
    constexpr auto aim = "aim: x 1.1 at most";
    report ("project save", now.save, "by the other build", then.save, aim);
    report ("project opened", now.open, "by the other build", then.open, aim);
    report ("the same while its mix is heard", now.reopen, "by the other build", then.reopen, aim);
    report ("on eight tracks and threads", now.openAll, "by the other build", then.openAll, aim);
    report ("project closed", now.close, "by the other build", then.close, aim);
    return 0;
}
