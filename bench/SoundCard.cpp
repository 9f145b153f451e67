// What playing and recording through the interface costs, through ALSA and the real driver. Every figure stands beside its
// yardstick, which is measured in the same run. One part alone: latency, processor or block.

#include "support/DriverProcess.h"

#include <alsa/asoundlib.h>
#include <atomic>
#include <fstream>
#include <pthread.h>
#include <sstream>
#include <sys/eventfd.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>

namespace
{
using Clock = std::chrono::steady_clock;

// Samples are interleaved 32-bit floats, so a frame takes 32 * 4 = 128 bytes.
constexpr unsigned int cNumChannels = 32;

// Prints a figure, its yardstick and the ratio of the two; the aim is only text and is not
// compared.
void report (const std::string& figure, double value, const char* unit, const std::string& yardstick,
             double measure, const char* aim)
{
    std::printf ("%-50s %9.3f %-7s %-38s %9.3f  x%6.2f  %s\n", figure.c_str(), value, unit, yardstick.c_str(),
                 measure, value / measure, aim);
    // The parts take many seconds; this shows each line at once, even through a pipe.
    std::fflush (stdout);
}

// Changes the calling thread alone. Threads and processes started from it inherit the priority, so
// it is called in threads made for one measurement and not in the main thread.
void becomeRealTimeThread()
{
    sched_param parameters{};
    parameters.sched_priority = 10;
    ::pthread_setschedparam (::pthread_self(), SCHED_FIFO, &parameters);
}

//======================================================================================================================

/** Plays and records at the same time, as recording programs do. */
class Duplex
{
public:
    // Opens both directions with the same format, rate and block size, queues silence and starts
    // them. `block` is declared before `samples`, so it already has its value when the buffer's
    // size is worked out from it.
    Duplex (snd_pcm_uframes_t blockFrames, unsigned int numBlocks)
        : block (blockFrames), samples (block * cNumChannels)
    {
        for (auto* pcm : { &player, &recorder })
        {
            const bool plays = pcm == &player;
            // The mode 0 means blocking: reads and writes wait for the card, and that wait sets
            // the pace of every loop over pass().
            check (snd_pcm_open (pcm, "corvane_hw", plays ? SND_PCM_STREAM_PLAYBACK : SND_PCM_STREAM_CAPTURE,
                                 0));
            snd_pcm_hw_params_t* parameters;
            snd_pcm_hw_params_alloca (&parameters);
            snd_pcm_hw_params_any (*pcm, parameters);
            unsigned int rate = 0;
            snd_pcm_uframes_t wanted = block;
            // Takes the lowest rate that the device offers and then asks for exactly that one, so
            // the device decides the rate and the figures are worked out with it.
            snd_pcm_hw_params_get_rate_min (parameters, &rate, nullptr);
            check (snd_pcm_hw_params_set_access (*pcm, parameters, SND_PCM_ACCESS_RW_INTERLEAVED));
            check (snd_pcm_hw_params_set_format (*pcm, parameters, SND_PCM_FORMAT_FLOAT_LE));
            check (snd_pcm_hw_params_set_channels (*pcm, parameters, cNumChannels));
            check (snd_pcm_hw_params_set_rate (*pcm, parameters, rate, 0));
            check (snd_pcm_hw_params_set_period_size_near (*pcm, parameters, &wanted, nullptr));
            // The buffer holds numBlocks periods, which limits how much can be queued ahead: 2
            // blocks of 64 frames are 128 frames.
            check (snd_pcm_hw_params_set_periods (*pcm, parameters, numBlocks, 0));
            check (snd_pcm_hw_params (*pcm, parameters));
            sampleRate = rate;
        }
        // Fills the buffer with zeros, so that the player has something to play until the first
        // pass() writes.
        for (unsigned int i = 0; i < numBlocks; ++i)
            snd_pcm_writei (player, samples.data(), block);
        // The writes above may already have started the player. Starting it twice is an error, on
        // which check() would end the program.
        if (snd_pcm_state (player) == SND_PCM_STATE_PREPARED)
            check (snd_pcm_start (player));
        check (snd_pcm_start (recorder));
    }
    ~Duplex()
    {
        snd_pcm_close (player);
        snd_pcm_close (recorder);
    }

    /** One block each way; false after an underrun. `delay` receives the frames until the written block is heard. */
    bool pass (snd_pcm_sframes_t* delay = nullptr)
    {
        // Waits until a whole block is recorded. The same buffer is then written to the player, so
        // the recording is what gets played.
        if (snd_pcm_readi (recorder, samples.data(), block) < 0)
            return false;
        // Asked before the write: the frames still queued now are those that play before the new
        // block.
        if (delay != nullptr && snd_pcm_delay (player, delay) < 0)
            return false;
        // A short write counts as a failure too, not only a negative error code.
        return snd_pcm_writei (player, samples.data(), block) == snd_pcm_sframes_t (block);
    }

    const snd_pcm_uframes_t block;
    unsigned int sampleRate = 0;

private:
    // ALSA reports errors as negative numbers. Without a working card there is nothing to measure,
    // so the whole program ends.
    static void check (int result)
    {
        if (result >= 0)
            return;
        std::fprintf (stderr, "The sound card refuses: %s\n", snd_strerror (result));
        std::exit (1);
    }

    snd_pcm_t *player = nullptr, *recorder = nullptr;
    std::vector<float> samples;
};

// Takes the median delay of up to 400 passes for each block size. At 48,000 frames a second, a
// block of 64 frames lasts 1.33 ms, and two of them 2.67 ms.
void measureLatency()
{
    becomeRealTimeThread();
    for (const snd_pcm_uframes_t block : { 64u, 256u, 1024u })
    {
        // Made anew for each size; the devices are closed at the end of the round, before the next
        // one opens them.
        Duplex duplex (block, 2);
        std::vector<snd_pcm_sframes_t> delays;
        for (int i = 0; i < 400; ++i)
            if (snd_pcm_sframes_t delay = 0; duplex.pass (&delay))
                delays.push_back (delay);
        // Without a single good pass there is no median to index.
        if (delays.empty())
            continue;
        std::nth_element (delays.begin(), delays.begin() + long (delays.size() / 2), delays.end());
        report ("from write to the card's output, " + std::to_string (block) + " frames",
                double (delays[delays.size() / 2]) * 1000 / duplex.sampleRate, "ms", "one block, ms",
                double (block) * 1000 / duplex.sampleRate, "2 blocks");
    }
}

//======================================================================================================================

double processorSeconds (int who)
{
    // Adds the time in the program and in the kernel. For RUSAGE_CHILDREN, the system counts only
    // children that have ended and been waited for.
    rusage usage{};
    ::getrusage (who, &usage);
    const auto seconds = [] (const timeval& time)
    { return double (time.tv_sec) + double (time.tv_usec) / 1e6; };
    return seconds (usage.ru_utime) + seconds (usage.ru_stime);
}

/** Of the driver's threads without those that stand for the card. */
double driverSeconds (pid_t driver)
{
    // Each folder under task is one thread, and the first number in its schedstat is its time on a
    // processor in nanoseconds. A thread that ends before its file is read adds nothing.
    double seconds = 0;
    for (const auto& thread : juce::File ("/proc/" + juce::String (driver) + "/task")
                                  .findChildFiles (juce::File::findDirectories, false))
    {
        std::ifstream file ((thread.getFullPathName() + "/schedstat").toStdString());
        double nanoseconds = 0;
        file >> nanoseconds;
        // Threads whose names start with "card-" play the part of the hardware and are not a cost
        // of the driver.
        if (! juce::File (thread.getFullPathName() + "/comm").loadFileAsString().startsWith ("card-"))
            seconds += nanoseconds / 1e9;
    }
    return seconds;
}

/** Two programs that pass the same samples each way through shared memory, a block at a time. */
double copySeconds (size_t block, unsigned int sampleRate, double seconds)
{
    // One direction for one block: 256 frames * 32 channels * 4 bytes = 32,768 bytes. The mapping
    // holds two such halves, the first from parent to child and the second back.
    const size_t size = block * cNumChannels * sizeof (float);
    auto* const shared = static_cast<char*> (
        ::mmap (nullptr, 2 * size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    // Two counters that start at zero. A read waits until the other process has written, then sets
    // the counter back to zero, so the two take turns.
    const int there = ::eventfd (0, 0), back = ::eventfd (0, 0);
    const auto numBlocks = int (seconds * sampleRate / double (block));
    std::vector<char> own (2 * size);
    // The private buffer has two halves as well: the first goes out, the second receives. The
    // arguments are offsets in the shared memory, which parent and child pass the other way round.
    const auto copyBlock = [&] (size_t out, size_t in)
    {
        std::memcpy (shared + out, own.data(), size);
        std::memcpy (own.data() + size, shared + in, size);
    };
    uint64_t count = 1;
    // The mapping and the counters must exist by now, so that both processes share them; `own`
    // becomes a separate copy in each.
    const pid_t child = ::fork();
    // The child answers every block and leaves with _exit, so that it neither flushes output
    // copied from the parent nor runs its destructors.
    if (child == 0)
    {
        for (int i = 0; i < numBlocks; ++i)
        {
            if (::read (there, &count, sizeof (count)) < 0)
                ::_exit (1);
            copyBlock (size, 0);
            // The read has overwritten count with the counter's value; the answer must add one.
            count = 1;
            if (::write (back, &count, sizeof (count)) < 0)
                ::_exit (1);
        }
        ::_exit (0);
    }
    // The children's figure may hold earlier children already, so only the difference counts.
    const double before = processorSeconds (RUSAGE_SELF), childrenBefore = processorSeconds (RUSAGE_CHILDREN);
    auto next = Clock::now();
    for (int i = 0; i < numBlocks; ++i)
    {
        // Each wake-up is set from the one planned before, not from the present, so lateness does
        // not add up. 256 frames at 48,000 a second are 5,333,333 ns.
        std::this_thread::sleep_until (next +=
                                       std::chrono::nanoseconds (uint64_t (block) * 1000000000 / sampleRate));
        // Sends this round's block and fetches the answer to the previous one, since the child has
        // not been woken yet.
        copyBlock (0, size);
        count = 1;
        if (::write (there, &count, sizeof (count)) < 0 || ::read (back, &count, sizeof (count)) < 0)
            break;
    }
    // Taken before the wait. The child's share can only be read after it, because it is counted
    // once the child has been collected.
    const double own_ = processorSeconds (RUSAGE_SELF) - before;
    ::waitpid (child, nullptr, 0);
    const double used = own_ + processorSeconds (RUSAGE_CHILDREN) - childrenBefore;
    ::munmap (shared, 2 * size);
    ::close (there);
    ::close (back);
    return used;
}

void measureProcessorTime (const DriverProcess& driver)
{
    becomeRealTimeThread(); // after an underrun there would be nothing to measure
    constexpr double seconds = 10;
    for (const snd_pcm_uframes_t block : { 256u, 1024u })
    {
        Duplex duplex (block, 3);
        // Read after the devices are open, so that setting them up does not count. The sum covers
        // this process and the driver.
        const double before = processorSeconds (RUSAGE_SELF) + driverSeconds (driver.id());
        // 10 seconds of sound: at 48,000 a second, 1,875 blocks of 256 frames. As the card sets
        // the pace, used / seconds is a share of one processor.
        for (int i = 0; i < int (seconds * duplex.sampleRate / double (block)); ++i)
            duplex.pass();
        const double used = processorSeconds (RUSAGE_SELF) + driverSeconds (driver.id()) - before;
        report ("32 channels both ways, " + std::to_string (block) + " frames", 100 * used / seconds, "%",
                "copied through shared memory, %",
                100 * copySeconds (block, duplex.sampleRate, seconds) / seconds, "under 5 times");
    }
}

//======================================================================================================================

/** How late a thread of the same priority wakes on this machine at worst, in ms. */
double worstWakeUp (double seconds)
{
    double worst = 0;
    for (const auto end = Clock::now() + std::chrono::duration<double> (seconds); Clock::now() < end;)
    {
        const auto start = Clock::now();
        std::this_thread::sleep_for (std::chrono::milliseconds (1));
        // Keeps the longest excess over the millisecond asked for: a sleep of 1.2 ms counts as
        // 0.2.
        worst =
            std::max (worst, std::chrono::duration<double, std::milli> (Clock::now() - start).count() - 1);
    }
    return worst;
}

// Loads every processor with a spinning thread and tries block sizes from small to large until one
// lasts five seconds without a failure.
void measureSmallestBlock()
{
    std::atomic<bool> done{ false };
    std::vector<std::thread> busy;
    for (unsigned int i = 0; i < std::thread::hardware_concurrency(); ++i)
        busy.emplace_back (
            [&done]
            {
                // Volatile, so that the compiler has to keep the calculation.
                volatile double x = 1;
                while (! done)
                    x = std::sqrt (x + 1);
            });
    // A thread of its own takes the real-time priority; the busy threads come from the main thread
    // and stay ordinary.
    std::thread player (
        []
        {
            becomeRealTimeThread();
            constexpr double seconds = 5;
            // The sizes must rise, since the first one to pass is reported as the smallest.
            for (const snd_pcm_uframes_t block : { 32u, 64u, 128u, 256u, 512u, 1024u, 2048u })
            {
                Duplex duplex (block, 3);
                const auto numBlocks = int (seconds * duplex.sampleRate / double (block));
                int passed = 0;
                // Stops at the first failure, which leaves passed below numBlocks and moves on to
                // the next size.
                while (passed < numBlocks && duplex.pass())
                    ++passed;
                if (passed < numBlocks)
                    continue;
                // The yardstick is taken in this same thread while the busy threads still run, so
                // both figures meet the same load.
                report ("smallest block without an underrun, busy machine",
                        double (block) * 1000 / duplex.sampleRate, "ms", "latest wake-up of a thread, ms",
                        worstWakeUp (seconds), "");
                return;
            }
            std::printf ("no block is large enough for this machine\n");
        });
    // The load has to last until the player is finished, and the flag must be set before the busy
    // threads are joined, or they would never end.
    player.join();
    done = true;
    for (auto& thread : busy)
        thread.join();
}
} // namespace

int main (int argc, char** argv)
{
    const std::string part = argc > 1 ? argv[1] : "";
    DriverProcess driver;
    if (! driver.start())
        return std::fprintf (stderr, "The driver did not start.\n"), 1;
    ::setenv ("ALSA_CONFIG_PATH", ZTK2_ALSA_CONFIGURATION, 1);
    // Each part runs in a thread of its own, so its priority ends with it, and is joined before
    // the next begins. Without an argument all three run.
    if (part.empty() || part == "latency")
        std::thread (measureLatency).join();
    if (part.empty() || part == "processor")
        std::thread ([&driver] { measureProcessorTime (driver); }).join();
    if (part.empty() || part == "block")
        measureSmallestBlock();
}
