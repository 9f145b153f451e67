#include "driver/kernel/UserClientServer.h"
#include "driver/system/macosx/ZTK2AudioEngine.h"
#include "DriverFixture.h"
#include <dirent.h>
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
            ZTK2PluginAllocInfo info{};
            info.recordSize = sizeof (info);
            info.numBlocks = 1;
            info.blocks[0] = { kResourceDM, 64, kZTK2NoLocation, 0 };
            info.numInputs = info.numOutputs = 2;
            info.load = 100;
            info.chainID = -1;
            info.dspMask = ~uint64_t (0);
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
        const auto engine = host.systemDevice()->AudioEngine();
        if (engine != nullptr && round % 2 == 0)
            engine->addClient ([] (const float*, float*, uint32_t) {});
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
