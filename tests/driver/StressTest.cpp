#include "card/LocalStream.h"
#include "driver/kernel/UserClientServer.h"
#include "driver/system/macosx/ZTK2AudioEngine.h"
#include "DriverFixture.h"
#include <dirent.h>
#include <random>
#include <unistd.h>

namespace
{
/** $ZT_STRESS_ROUNDS for a long run by hand. */
int numRounds (int usual)
{
    const char* const rounds = std::getenv ("ZT_STRESS_ROUNDS");
    return rounds != nullptr ? std::atoi (rounds) : usual;
}

int numOpenFiles()
{
    int count = 0;
    DIR* const folder = ::opendir ("/proc/self/fd");
    while (::readdir (folder) != nullptr)
        ++count;
    ::closedir (folder);
    return count;
}

/** What programs do all day, whatever becomes of the cards. */
void useDriver (std::unique_ptr<ZTUserClient> client, const std::atomic<bool>& done, uint32_t kind)
{
    Program program (std::move (client));
    ZTK2SetSessionFormat format{ 44100, 256, "Host" };
    program.call (kZTK2SelSetSessionFormat, &format, sizeof (format), 4);
    for (uint32_t i = 0; ! done; ++i)
    {
        if (kind == 0)
        {
            std::vector<uint32_t> request{ uint32_t (kCorvaneID), 0, i % 32, 2, 0, 0, i, 1, 1, i };
            request.resize (34);
            program.status (kZTK2SelSetMixerBusParam, request);
            program.status (kZTK2SelSetMixerParam, { uint32_t (kCorvaneID), 0, 1, i % 32, i % 23, i });
            program.words (kZTK2SelGetMixerReadback, { uint32_t (kCorvaneID), 0, 40, 0 }, 164);
        }
        else if (kind == 1)
        {
            program.words (kZTK2SelGetDeviceInfo, { 0 }, 168);
            program.words (kZTK2SelGetDSPInfo, { 0, i % 4, 1 }, 168);
            program.words (kZTK2SelGetAudioDeviceInfo, {}, 176);
            program.status (kZTK2SelSetAudioClock, { i % 2 != 0 ? 0u : 5u, 0 });
        }
        else
        {
            const auto info = stereoEffect (100);
            ZTK2AllocatePluginReply64 reply{};
            const auto bytes = program.call (kZTK2SelAllocatePlugin, &info, sizeof (info), sizeof (reply));
            std::copy_n (bytes.begin(), bytes.size(), reinterpret_cast<uint8_t*> (&reply));
            ZTK2PluginRequest request{};
            request.pluginID = reply.pluginID;
            request.process.numTicks = 2;
            request.process.numTicksToCollect = 2;
            for (int call = 0; reply.status == 0 && call < 20; ++call)
                program.call (kZTK2SelProcessPlugin, &request, sizeof (request), 24);
            if (reply.status == 0 && i % 3 != 0)
                program.call (kZTK2SelFreePlugin, &request, sizeof (request), 24);
        }
    }
}
} // namespace

TEST_F (DriverTest, CardsComeAndGoUnderLoad)
{
    const std::string path = "/tmp/ztk2-stress-" + std::to_string (::getpid()) + ".sock";
    UserClientServer server;
    std::string error;
    ASSERT_TRUE (server.start (path, error)) << error;
    host.plug (CardModel::corvane(), kCorvaneID);
    host.unplug (kCorvaneID);
    const int filesBefore = numOpenFiles();

    std::atomic<bool> done{ false };
    std::vector<std::thread> programs;
    for (uint32_t kind = 0; kind < 3; ++kind)
        for (const bool local : { true, false })
            programs.emplace_back (
                [&done, &path, kind, local]
                {
                    useDriver (local ? OpenLocalUserClient (kZTK2SystemServiceClass)
                                     : ZTUserClient::openSocket (kZTK2SystemServiceClass, { path }),
                               done, kind);
                });

    const int rounds = numRounds (12);
    for (int round = 0; round < rounds; ++round)
    {
        ASSERT_NE (host.plug (CardModel::corvane(), kCorvaneID), nullptr);
        std::unique_ptr<ProgramStream> player;
        if (round % 2 == 0)
            player = startLocalStream (ProgramStream::kPlay, 46);
        std::this_thread::sleep_for (std::chrono::milliseconds (round % 4 * 10));
        const auto start = std::chrono::steady_clock::now();
        ASSERT_TRUE (host.unplug (kCorvaneID));
        EXPECT_LT (std::chrono::steady_clock::now() - start, std::chrono::seconds (5));
        EXPECT_EQ (host.systemDevice()->DeviceManager()->NumDevices(), 0u);
        EXPECT_EQ (host.systemDevice()->AudioEngine(), nullptr);
    }
    done = true;
    for (std::thread& program : programs)
        program.join();
    server.stop();
    CZTOS::WaitForScheduledRequests();
    EXPECT_LE (numOpenFiles(), filesBefore);

    // And the next card is as good as the first.
    Program program;
    host.plug (CardModel::corvane(), kCorvaneID);
    EXPECT_EQ (program.words (kZTK2SelGetSystemInfo, {}, 64)[3], 1u);
    EXPECT_EQ (program.words (kZTK2SelGetDSPInfo, { 0, 0, 0 }, 168)[17], 110u);
}

namespace
{
uint32_t below (uint32_t end, std::mt19937& random) { return uint32_t (random()) % end; }

/** A plug-in with two inputs, two outputs and blocks of any size, on the first DSP. */
ZTK2PluginAllocInfo anyEffect (std::mt19937& random, uint32_t maxBlock)
{
    ZTK2PluginAllocInfo info{};
    info.recordSize = sizeof (info);
    info.numBlocks = 1 + below (4, random);
    for (uint32_t i = 0; i < info.numBlocks; ++i)
        info.blocks[i] = { i == 0 ? uint32_t (kResourceDM) : kResourceDM + below (2, random),
                           64 + below (maxBlock, random), i == 0 ? kZTK2NoLocation : 0, 0 };
    info.numInputs = info.numOutputs = 2;
    info.load = 100;
    info.chainID = -1;
    info.synchInput2 = kZTK2NoSynchInput;
    info.dspMask = 1;
    return info;
}

ZTK2AllocatePluginReply64 allocate (Program& program, const ZTK2PluginAllocInfo& info)
{
    ZTK2AllocatePluginReply64 reply{};
    const auto bytes = program.call (kZTK2SelAllocatePlugin, &info, sizeof (info), sizeof (reply));
    std::copy_n (bytes.begin(), bytes.size(), reinterpret_cast<uint8_t*> (&reply));
    return reply;
}

int32_t process (Program& program, uint32_t plugin, uint16_t ticks, uint16_t ticksToCollect)
{
    ZTK2PluginRequest request{};
    request.pluginID = plugin;
    request.process.numTicks = ticks;
    request.process.numTicksToCollect = ticksToCollect;
    request.process.parameterOffset = ticks > 0 ? 0 : 1024;
    int32_t status = INT32_MIN;
    const auto reply = program.call (kZTK2SelProcessPlugin, &request, sizeof (request), 24);
    std::copy_n (reply.begin(), std::min (reply.size(), sizeof (status)),
                 reinterpret_cast<uint8_t*> (&status));
    return status;
}
/** Plays through a plug-in; returns how many ticks came back wrong. */
uint32_t playThrough (Program& player, const ZTK2AllocatePluginReply64& plugin, uint32_t numTicks)
{
    const auto words = [] (uint64_t address) { return reinterpret_cast<uint32_t*> (address); };
    uint32_t numWrong = 0;
    for (uint32_t tick = 0; tick < numTicks; ++tick)
    {
        const uint32_t channels[] = { 2 * tick, 2 * tick + 1 };
        for (uint32_t i = 0; i < 2; ++i)
        {
            std::fill_n (words (plugin.inputs[i]) + 2, 64, channels[i]);
            words (plugin.inputs[i])[66] = 0;
        }
        // That there are two channels stands in the instance's own memory.
        const uint32_t parameters[] = { 0x00070005, 0, 0x40000000, 2, 2, 0 };
        int32_t status = kZTK2ErrRebalanced;
        while (status == kZTK2ErrRebalanced)
        {
            std::copy (std::begin (parameters), std::end (parameters), words (plugin.parameters));
            status = process (player, plugin.pluginID, 1, 0);
        }
        while (process (player, plugin.pluginID, 0, 1) == kZTK2ErrRebalanced)
            continue;
        bool isWhole = status == 0;
        for (uint32_t i = 0; i < 2; ++i)
            isWhole = isWhole && words (plugin.outputs[i])[4] == channels[i]
                      && words (plugin.outputs[i])[67] == channels[i];
        numWrong += isWhole ? 0 : 1;
    }
    return numWrong;
}
} // namespace

TEST_F (CorvaneTest, SoundStaysWholeWhileOthersComeAndGo)
{
    const ZTK2SetSessionFormat format{ 44100, 128, "Host" };
    std::atomic<bool> done{ false };
    std::vector<std::thread> others, players;
    for (uint32_t seed = 1; seed <= 3; ++seed)
        others.emplace_back (
            [&, seed]
            {
                std::mt19937 random (seed);
                while (! done)
                {
                    Program program; // takes its plug-ins with it when it ends
                    program.call (kZTK2SelSetSessionFormat, &format, sizeof (format), 4);
                    for (uint32_t i = below (8, random); i > 0; --i)
                        allocate (program, anyEffect (random, 12000));
                }
            });
    for (uint32_t seed = 11; seed <= 14; ++seed)
        players.emplace_back (
            [&, seed]
            {
                std::mt19937 random (seed);
                Program program;
                program.call (kZTK2SelSetSessionFormat, &format, sizeof (format), 4);
                ZTK2AllocatePluginReply64 plugin{};
                do
                    plugin = allocate (program, anyEffect (random, 1000));
                while (plugin.status == kZTK2ErrNotEnoughDSPMem);
                ASSERT_EQ (plugin.status, 0);
                EXPECT_EQ (playThrough (program, plugin, uint32_t (numRounds (12)) * 100), 0u);
            });
    for (std::thread& player : players)
        player.join();
    done = true;
    for (std::thread& other : others)
        other.join();
}
