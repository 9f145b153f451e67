// What the sound of the virtual cards costs. Every figure stands beside its yardstick, which is measured in the same run.

#include "card/LocalStream.h"
#include "driver/card/DriverHost.h"
#include "Figures.h"

#include <atomic>
#include <cmath>
#include <dirent.h>
#include <fstream>
#include <pthread.h>

namespace
{
constexpr uint32_t numBusSides = CardFactor::kNumBusSides;

/** Nanoseconds of one call, the shortest of many. */
template <typename Function>
double shortest (Function&& function)
{
    constexpr int numRounds = 200, numCalls = 100;
    double best = 1e9;
    for (int round = 0; round < numRounds; ++round)
    {
        const auto start = Clock::now();
        for (int i = 0; i < numCalls; ++i)
            function();
        best = std::min (best, 1e6 * millisecondsSince (start) / numCalls);
    }
    return best;
}

/** A step with all strips in all mixes, beside the multiplications that it can't do without. */
void measureStep (uint32_t numFrames, uint32_t sampleRate)
{
    const CardModel model = CardModel::corvane();
    CardSettings settings;
    settings.sampleRate = sampleRate;
    for (auto& input : settings.inputs)
        for (auto& bus : input.levels)
            bus[0] = bus[1] = 0.1f;
    const CardFactors factors (model, settings);
    const CardStrips strips;
    CardDesk desk;
    const auto step = [&]
    {
        desk.clearInputs (numFrames);
        for (uint32_t n = 0; n < CardSignal::kNumInputs; ++n)
            std::fill_n (desk.input (n), numFrames, 0.01f * float (n));
        desk.process (factors, strips, numFrames, sampleRate);
    };
    for (int i = 0; i < 1000; ++i)
        step();

    std::vector<float> inputs (CardSignal::kNumInputs * numFrames, 0.01f), buses (numBusSides * numFrames);
    const auto multiply = [&]
    {
        std::fill (buses.begin(), buses.end(), 0.0f);
        for (uint32_t side = 0; side < numBusSides; ++side)
            for (uint32_t n = 0; n < CardSignal::kNumInputs; ++n)
                for (uint32_t i = 0; i < numFrames; ++i)
                    buses[side * numFrames + i] += 0.1f * inputs[n * numFrames + i];
        asm volatile("" : : "r"(buses.data()) : "memory");
    };
    report ("a step of " + std::to_string (numFrames) + " frames, every send up", shortest (step) / 1000,
            "us", "32 inputs times 14 bus sides, us", shortest (multiply) / 1000, "under 3 times");
}

/** Of this program's threads with that name. */
double processorSeconds (const std::string& name)
{
    double seconds = 0;
    const std::string folder = "/proc/self/task/";
    DIR* const tasks = ::opendir (folder.c_str());
    while (const dirent* const task = ::readdir (tasks))
    {
        std::string found;
        double nanoseconds = 0;
        std::ifstream (folder + task->d_name + "/comm") >> found;
        std::ifstream (folder + task->d_name + "/schedstat") >> nanoseconds;
        seconds += found == name ? nanoseconds / 1e9 : 0;
    }
    ::closedir (tasks);
    return seconds;
}

double load (const std::string& thread, double seconds)
{
    const double before = processorSeconds (thread);
    std::this_thread::sleep_for (std::chrono::duration<double> (seconds));
    return 100 * (processorSeconds (thread) - before) / seconds;
}

/** Eight sines for each frame of each card, scaled for 32 inputs: a thread that plays them in the cards' steps. */
double loadOfTestTones (uint32_t sampleRate, uint32_t numCards)
{
    std::atomic<bool> done{ false };
    std::thread player (
        [&]
        {
            constexpr uint32_t numTones = 8, numFrames = 64;
            ::pthread_setname_np (::pthread_self(), "tones");
            std::vector<int32_t> samples (CardSignal::kNumInputs);
            uint64_t frame = 0;
            for (auto next = Clock::now(); ! done; std::this_thread::sleep_until (next))
            {
                next += std::chrono::nanoseconds (uint64_t (numFrames) * 1000000000 / sampleRate);
                for (uint32_t i = 0; i < numFrames * numCards; ++i, ++frame)
                {
                    double tones[numTones];
                    for (uint32_t tone = 0; tone < numTones; ++tone)
                        tones[tone] = std::sin (double (frame) * 0.0627 * (1 + tone)) * 0x7FFFFFFF;
                    for (uint32_t n = 0; n < samples.size(); ++n)
                        samples[n] = int32_t (0.1f * tones[n % numTones]);
                    asm volatile("" : : "r"(samples.data()) : "memory");
                }
            }
        });
    const double result = load ("tones", 5);
    done = true;
    player.join();
    return result;
}

void measureCards()
{
    constexpr uint32_t numCards = 4, fastest = 6;
    DriverHost host;
    for (uint32_t card = 0; card < numCards; ++card)
        host.plug (CardModel::corvane(), 0xA1B2C3 + card);
    report ("a card that nobody uses, 44.1 kHz", load ("card-streams", 3) / numCards, "%", "one core, %", 100,
            "");

    const auto client = OpenLocalUserClient (kZTK2SystemServiceClass);
    client->call (kZTK2SelOpen, nullptr, 0, nullptr, nullptr);
    int32_t status = 0;
    size_t size = sizeof (status);
    client->call (kZTK2SelSetAudioSampleRate, &fastest, sizeof (fastest), &status, &size);
    const auto recorder = startLocalStream (ProgramStream::kRecord, 32 * numCards);
    std::this_thread::sleep_for (std::chrono::seconds (1));
    report ("four cards record at 192 kHz", load ("card-streams", 5), "%", "test tones for them, %",
            loadOfTestTones (192000, numCards), "about the same");
}
} // namespace

int main()
{
    measureStep (16, 44100);
    measureStep (64, 192000);
    measureCards();
}
