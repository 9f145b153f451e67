#include "driver/card/CardControl.h"
#include "driver/kernel/UserClientServer.h"
#include "driver/pcie/macosx/ZTK2PcieUserClient.h"
#include "DriverFixture.h"
#include "platform/ZTUserClientFrame.h"
#include "support/BinFolder.h"
#include "support/Eventually.h"
#include <csignal>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <poll.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

// ---- the selector table ----

TEST_F (DriverTest, CallsNeedAnOpenConnection)
{
    Program program (nullptr);
    program.client = OpenLocalUserClient (kZTK2SystemServiceClass);
    EXPECT_TRUE (program.words (kZTK2SelAllocatePlugin, Words (700), 304).empty());
    EXPECT_EQ (program.result, kIOReturnBadArgument);
    program.words (kZTK2SelOpen, {}, 0);
    program.words (kZTK2SelOpen, {}, 0);
    EXPECT_EQ (program.words (kZTK2SelGetSystemInfo, {}, 64)[3], 1u); // one session
    program.words (kZTK2SelClose, {}, 0);
    EXPECT_EQ (program.result, kIOReturnSuccess);
    program.words (kZTK2SelClose, {}, 0);
    EXPECT_EQ (program.result, kIOReturnNotOpen);
    program.words (kZTK2SelGetSystemInfo, {}, 64);
    EXPECT_EQ (program.result, kIOReturnBadArgument);
}

TEST_F (DriverTest, UnservedSelectorsAreLogged)
{
    Program program;
    for (const uint32_t selector : { 90u, 103u, 186u, 187u, 188u, 189u, 0xFFFFFFFFu })
    {
        const uint32_t before = g_pLogger->NumEntries();
        program.words (selector, {}, 64);
        EXPECT_EQ (program.result, kIOReturnUnsupported) << selector;
        ZTLogEntry entry;
        ASSERT_EQ (g_pLogger->ReadRange (before, 1, &entry), kZTK2OK);
        EXPECT_EQ (entry.level, 2);
        EXPECT_EQ (entry.arguments[1], selector);
        EXPECT_EQ (entry.arguments[2], 188u);
    }
    EXPECT_EQ (program.words (13, {}, 64), program.words (kZTK2SelGetSystemInfo, {}, 64)); // the older number
    program.words (kZTK2SelAddAudioMixerClient, Words (135), 540);
    EXPECT_EQ (program.result, kIOReturnBadArgument); // the driver has no audio mixer
}

TEST_F (CorvaneTest, RawRequestsGoToOneCard)
{
    Program program;
    EXPECT_EQ (program.words (kZTK2SelPcieIoctl, { 0x00000000, 0x2218 }, 4), Words{ 0x81090020 });
    program.words (kZTK2SelPcieIoctl, { 0x01000000, 0x2218 }, 4);
    EXPECT_EQ (program.result, kIOReturnNoDevice);
    program.call (kZTK2SelPcieIoctl, "\0\0", 3, 4);
    EXPECT_EQ (program.result, kIOReturnInvalid);

    Program card (OpenLocalUserClient (kZTK2PcieServiceClass));
    EXPECT_EQ (card.words (2, { 0, 0x2218 }, 4), Words{ 0x81090020 });
    card.call (2, "\0\0", 3, 4);
    EXPECT_EQ (card.result, kIOReturnBadArgument);
    card.words (3, {}, 4);
    EXPECT_EQ (card.result, kIOReturnUnsupported);
    host.unplug (kCorvaneID);
    card.words (2, { 0, 0x2218 }, 4);
    EXPECT_NE (card.result, kIOReturnSuccess);
}

TEST_F (CorvaneTest, TwoProgramsGetACardEach)
{
    ASSERT_NE (host.plug (CardModel::corvane(), 0x8100), nullptr);
    Program first (OpenLocalUserClient (kZTK2PcieServiceClass));
    Program second (OpenLocalUserClient (kZTK2PcieServiceClass));
    const auto cardOf = [] (Program& program) { return program.words (2, { 0, kRegHardwareID }, 4); };
    EXPECT_EQ (cardOf (first), Words{ uint32_t (kCorvaneID) });
    EXPECT_EQ (cardOf (second), Words{ 0x8100 });
}

// ---- over the socket ----

class SocketTest : public CorvaneTest
{
protected:
    void SetUp() override
    {
        CorvaneTest::SetUp();
        path = "/tmp/ztk2-test-" + std::to_string (::getpid()) + ".sock";
        std::string error;
        ASSERT_TRUE (server.start (path, error)) << error;
    }

    std::unique_ptr<ZTUserClient> connect (uint64_t arenaBase = 0, uint64_t arenaSize = uint64_t (16) << 30)
    {
        return ZTUserClient::openSocket (kZTK2SystemServiceClass, { path, arenaBase, arenaSize });
    }

    std::string path;
    UserClientServer server;
};

TEST_F (SocketTest, SharedBuffersAppearBeforeTheReply)
{
    Program program (connect());
    Words size{ 100000 };
    for (int round = 0; round < 20; ++round)
    {
        uint64_t address = 0;
        std::memcpy (&address, program.call (kZTK2SelAllocateSharedDMABuffer, size.data(), 4, 8).data(), 8);
        auto* const bytes = reinterpret_cast<uint8_t*> (address);
        EXPECT_EQ (bytes[99999], 0);
        bytes[99999] = 1;
        program.call (kZTK2SelFreeSharedDMABuffer, &address, 8, 0);
    }
    EXPECT_EQ (program.client->property ("BuildNumber"), "20");

    // A program with 32-bit addresses.
    Program narrow (connect (0x40000000, 1 << 24));
    EXPECT_EQ (narrow.call (kZTK2SelAllocateSharedDMABuffer, size.data(), 4, 4).size(), 4u);
    size = { 1 << 23 };
    EXPECT_NE (narrow.words (kZTK2SelAllocateSharedDMABuffer, size, 4)[0], 0u);
    EXPECT_EQ (narrow.words (kZTK2SelAllocateSharedDMABuffer, size, 4)[0], 0u); // no room left
}

TEST_F (SocketTest, ABlockedCallKeepsNoOtherCallWaiting)
{
    Program program (connect());
    ZTK2SetSessionFormat format{ 44100, 64, "Host" };
    program.call (kZTK2SelSetSessionFormat, &format, sizeof (format), 4);
    EXPECT_EQ (program.status (kZTK2SelAdjustAllocation, { 1 }), 0);
    std::vector<std::thread> allocations;
    std::atomic<int> numDone{ 0 };
    for (int i = 0; i < 8; ++i)
        allocations.emplace_back (
            [&]
            {
                ZTK2PluginAllocInfo info{};
                info.recordSize = sizeof (info);
                std::vector<uint8_t> reply (304);
                size_t length = reply.size();
                EXPECT_EQ (program.client->call (kZTK2SelAllocatePlugin, &info, sizeof (info), reply.data(),
                                                 &length),
                           kIOReturnSuccess);
                ++numDone;
            });
    // So long that the driver is asked whether it is frozen.
    std::this_thread::sleep_for (std::chrono::milliseconds (2500));
    EXPECT_EQ (numDone, 0);
    EXPECT_EQ (program.status (kZTK2SelAdjustAllocation, { 2 }), 0);
    for (std::thread& allocation : allocations)
        allocation.join();
}

TEST_F (SocketTest, PostedLevelsArriveInOrderAndTellOfFailuresOnce)
{
    Program program (connect());
    Words request{ uint32_t (kCorvaneID), 0, 5, 1, 0, 0, 0 };
    request.resize (34);
    const auto post = [&]
    {
        uint32_t status = 0;
        EXPECT_EQ (program.client->post (kZTK2SelSetMixerBusParam, request.data(), 136, &status),
                   kIOReturnSuccess);
        return int32_t (status);
    };

    Trace sent;
    for (uint32_t level = 1; level <= 400; ++level)
    {
        request[6] = level;
        EXPECT_EQ (post(), 0);
        sent.push_back ({ 0, { 0x001D0004, 5, 0, level } });
    }
    program.words (kZTK2SelGetSystemInfo, {}, 64); // comes after them
    EXPECT_EQ (traceOf (*card), sent);

    request[2] = 999; // no such input
    EXPECT_EQ (post(), 0);
    program.words (kZTK2SelGetSystemInfo, {}, 64);
    request[2] = 5;
    EXPECT_EQ (post(), kZTK2ErrInvalidArgument);
    EXPECT_EQ (post(), 0);

    request[2] = 999;
    program.client->tell (kZTK2SelSetMixerBusParam, request.data(), 136, 4);
    program.words (kZTK2SelGetSystemInfo, {}, 64);
    request[2] = 5;
    EXPECT_EQ (post(), 0) << "nobody has asked";
}

TEST_F (SocketTest, EventsArriveWithTheirReference)
{
    Program program (connect());
    std::mutex lock;
    std::vector<ZTUserClientNotification> received;
    program.client->setNotificationHandler (
        [&] (const ZTUserClientNotification& notification)
        {
            program.words (kZTK2SelGetSystemInfo, {}, 64); // a handler may call
            const std::lock_guard<std::mutex> held (lock);
            received.push_back (notification);
        });
    EXPECT_TRUE (program.words (kZTK2SelSetNotificationParams, Words (4), 0).empty());
    EXPECT_EQ (program.result, kIOReturnBadArgument);
    const ZTK2SetNotificationParams params{ 1, 11, 22 };
    program.call (kZTK2SelSetNotificationParams, &params, sizeof (params), 0);
    EXPECT_EQ (program.result, kIOReturnSuccess);
    host.unplug (kCorvaneID);
    eventually (
        [&]
        {
            const std::lock_guard<std::mutex> held (lock);
            return received.size() > 1;
        });
    const std::lock_guard<std::mutex> held (lock);
    ASSERT_EQ (received.size(), 2u);
    EXPECT_EQ (received[0].result, kZTK2EventStreamingStopped); // how things are
    EXPECT_EQ (received[1].callback, 11u);
    EXPECT_EQ (received[1].reference, 22u);
    EXPECT_EQ (received[1].result, 2u);
    EXPECT_EQ (received[1].arguments[0], 2u);
    EXPECT_EQ (received[1].arguments[1], kCorvaneID);
}

TEST_F (SocketTest, MalformedFramesEndTheConnectionOnly)
{
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    std::strcpy (address.sun_path, path.c_str());
    for (const uint32_t length : { 0xFFFFFFFFu, 0u, 12u })
        for (uint32_t kind = 0; kind < 10; ++kind)
        {
            const int socket = ::socket (AF_UNIX, SOCK_STREAM, 0);
            ASSERT_EQ (::connect (socket, reinterpret_cast<sockaddr*> (&address), sizeof (address)), 0);
            ZTUserClientFrame::Header header;
            header.length = length;
            header.kind = kind;
            header.value = 0x1000;
            header.capacity = 0xFFFFFFFF;
            ::send (socket, &header, sizeof (header), MSG_NOSIGNAL);
            ::send (socket, "0123456789ab", std::min (length, 12u), MSG_NOSIGNAL);
            ::close (socket);
        }
    EXPECT_EQ (Program (connect()).words (kZTK2SelGetSystemInfo, {}, 64).size(), 8u);
}

/** What a program sends costs the driver no more than the program itself. */
TEST_F (SocketTest, FramesCostNeitherDescriptorsNorMemoryNorTime)
{
    const auto numOpen = []
    {
        const std::filesystem::directory_iterator files ("/proc/self/fd");
        return std::distance (begin (files), end (files));
    };
    const auto residentBytes = []
    {
        uint64_t pages = 0;
        std::ifstream ("/proc/self/statm") >> pages >> pages;
        return pages * 4096;
    };
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    std::strcpy (address.sun_path, path.c_str());
    int sockets[12];
    for (int& socket : sockets)
        socket = ::socket (AF_UNIX, SOCK_STREAM, 0);
    const auto connectSocket = [&] (int socket)
    { return ::connect (socket, reinterpret_cast<sockaddr*> (&address), sizeof (address)) == 0; };

    // Two descriptors with each frame.
    ASSERT_TRUE (connectSocket (sockets[0]));
    pollfd accepted{ sockets[0], POLLIN, 0 };
    ASSERT_EQ (::poll (&accepted, 1, 5000), 1);
    const auto before = numOpen();
    for (int i = 0; i < 50; ++i)
    {
        ZTUserClientFrame::Header header;
        header.kind = ZTUserClientFrame::kGetProperty;
        iovec part{ &header, sizeof (header) };
        const int given[2] = { 0, 1 };
        alignas (cmsghdr) char control[CMSG_SPACE (sizeof (given))] = {};
        msghdr message{};
        message.msg_iov = &part;
        message.msg_iovlen = 1;
        message.msg_control = control;
        message.msg_controllen = sizeof (control);
        cmsghdr* const rights = CMSG_FIRSTHDR (&message);
        rights->cmsg_level = SOL_SOCKET;
        rights->cmsg_type = SCM_RIGHTS;
        rights->cmsg_len = CMSG_LEN (sizeof (given));
        std::memcpy (CMSG_DATA (rights), given, sizeof (given));
        ASSERT_EQ (::sendmsg (sockets[0], &message, 0), ssize_t (sizeof (header)));
    }
    constexpr int ofOtherThreads = 10; // which open and close their own all the time
    EXPECT_TRUE (eventually ([&] { return numOpen() <= before + ofOtherThreads; }));

    // Headers that promise 60 MB each.
    const uint64_t memoryBefore = residentBytes();
    for (int i = 1; i < 11; ++i)
    {
        ASSERT_TRUE (connectSocket (sockets[i]));
        ZTUserClientFrame::Header header;
        header.kind = ZTUserClientFrame::kCall;
        header.length = 60u << 20;
        ::send (sockets[i], &header, sizeof (header), 0);
    }
    std::this_thread::sleep_for (std::chrono::milliseconds (200));
    EXPECT_LT (residentBytes(), memoryBefore + (100u << 20));

    // No descriptor left for one more program: it waits, and the driver does not spin.
    rlimit files{};
    ::getrlimit (RLIMIT_NOFILE, &files);
    const rlimit none{ 3, files.rlim_max };
    ::setrlimit (RLIMIT_NOFILE, &none);
    const bool isQueued = connectSocket (sockets[11]);
    const std::clock_t used = std::clock();
    std::this_thread::sleep_for (std::chrono::milliseconds (600));
    const double seconds = double (std::clock() - used) / CLOCKS_PER_SEC;
    ::setrlimit (RLIMIT_NOFILE, &files);
    EXPECT_TRUE (isQueued);
    EXPECT_LT (seconds, 0.3);
    pollfd greeting{ sockets[11], POLLIN, 0 };
    EXPECT_EQ (::poll (&greeting, 1, 5000), 1);
    for (const int socket : sockets)
        ::close (socket);
}

TEST_F (SocketTest, AFaderIsOnTheRingQuickly)
{
    Program program (connect());
    Words request{ uint32_t (kCorvaneID), 0, 5, 1, 0, 0, 0 };
    request.resize (34);
    std::vector<double> microseconds;
    for (uint32_t i = 0; i < 300; ++i)
    {
        request[6] = i;
        const auto start = std::chrono::steady_clock::now();
        const uint32_t before = card->peek (0x2024);
        ASSERT_EQ (program.status (kZTK2SelSetMixerBusParam, request), 0);
        EXPECT_NE (card->peek (0x2024), before);
        microseconds.push_back (
            std::chrono::duration<double, std::micro> (std::chrono::steady_clock::now() - start).count());
    }
    std::nth_element (microseconds.begin(), microseconds.begin() + 150, microseconds.end());
    RecordProperty ("medianMicroseconds", int (microseconds[150]));
    std::printf ("fader to ring and back: median %.0f us\n", microseconds[150]);
    EXPECT_LT (microseconds[150], 20000); // a loaded machine may be slow, a wait would be slower
}

// ---- the program itself ----

class ProcessTest : public testing::Test
{
protected:
    void SetUp() override
    {
        folder = "/tmp/ztk2-process-" + std::to_string (::getpid());
        ::system (("rm -rf " + folder + " && mkdir " + folder).c_str());
        driver = ::fork();
        if (driver == 0)
        {
            ::execl ((BinFolder() + "/ztk2-system").c_str(), "ztk2-system", "--card", "corvane", "--socket",
                     socketPath().c_str(), "--control", (folder + "/control").c_str(), nullptr);
            ::_exit (127);
        }
        // The control socket is the last thing that opens.
        eventually ([this] { return ! control ("peek 00A1B2C3 2218").empty(); });
    }

    void TearDown() override
    {
        ::kill (driver, SIGTERM);
        ::kill (driver, SIGCONT);
        int status = -1;
        ::waitpid (driver, &status, 0);
        EXPECT_EQ (status, 0);
        ::system (("rm -rf " + folder).c_str());
    }

    std::string socketPath() const { return folder + "/driver.sock"; }
    std::unique_ptr<ZTUserClient> connect() const
    {
        return ZTUserClient::openSocket (kZTK2SystemServiceClass, { socketPath() });
    }

    std::string control (const std::string& line) const
    {
        sockaddr_un address{};
        address.sun_family = AF_UNIX;
        std::strcpy (address.sun_path, (folder + "/control").c_str());
        const int socket = ::socket (AF_UNIX, SOCK_STREAM, 0);
        std::string answer;
        if (::connect (socket, reinterpret_cast<sockaddr*> (&address), sizeof (address)) == 0)
        {
            const std::string text = line + "\n";
            ::send (socket, text.data(), text.size(), MSG_NOSIGNAL);
            char byte;
            while (answer != ".\n" && (answer.size() < 3 || answer.substr (answer.size() - 3) != "\n.\n")
                   && ::recv (socket, &byte, 1, 0) == 1)
                answer += byte;
        }
        ::close (socket);
        return answer;
    }

    std::string folder;
    pid_t driver = -1;
};

TEST_F (ProcessTest, ControlSocketHandlesCards)
{
    EXPECT_EQ (control ("peek 00A1B2C3 2218"), "81090020\n.\n");
    EXPECT_EQ (control ("poke 00A1B2C3 5000 beef"), ".\n");
    EXPECT_EQ (control ("peek 00A1B2C3 5000"), "0000beef\n.\n");
    control ("trace 00A1B2C3");
    Program program (connect());
    program.status (kZTK2SelSetMixerParam, { uint32_t (kCorvaneID), 0, 0, 3, 0, 0 });
    const std::string expected = "2 001c0003 00000003 00000000\n";
    std::string trace;
    EXPECT_TRUE (eventually (
        [&]
        {
            trace += control ("trace 00A1B2C3");
            return trace.find (expected) != std::string::npos;
        }))
        << trace;
    EXPECT_EQ (control ("plug corvane_r8"), ".\n") << "another model isn't the same card";
    EXPECT_EQ (control ("unplug 00A1B2C3"), ".\n");
    EXPECT_EQ (control ("unplug 00A1B2C3").substr (0, 5), "error");
    EXPECT_EQ (control ("plug corvane 8123"), ".\n");
    EXPECT_EQ (program.words (kZTK2SelGetSystemInfo, {}, 64)[1], 2u);
}

TEST_F (ProcessTest, KilledProgramsLeaveNothingBehind)
{
    Program survivor (connect());
    for (int round = 0; round < 8; ++round)
    {
        const pid_t child = ::fork();
        if (child == 0)
        {
            Program program (connect());
            ZTK2SetSessionFormat format{ 44100, 256, "Host" };
            program.call (kZTK2SelSetSessionFormat, &format, sizeof (format), 4);
            const auto info = stereoEffect (500);
            program.call (kZTK2SelAllocatePlugin, &info, sizeof (info), 304);
            if (round % 2 == 0)
                program.status (kZTK2SelAdjustAllocation, { 1 }); // and the gate is closed
            ::raise (SIGKILL);
        }
        ::waitpid (child, nullptr, 0);
    }
    const auto whatIsThere = [&survivor] // sessions, and the load of each DSP
    {
        std::vector<uint32_t> numbers{ survivor.words (kZTK2SelGetSystemInfo, {}, 64)[3] };
        for (uint32_t dsp = 0; dsp < 4; ++dsp)
            numbers.push_back (survivor.words (kZTK2SelGetDSPInfo, { 0, dsp, 0 }, 168)[17]);
        return numbers;
    };
    const std::vector<uint32_t> nothingElse{ 1, 110, 110, 110, 110 };
    eventually ([&] { return whatIsThere() == nothingElse; });
    EXPECT_EQ (whatIsThere(), nothingElse);
}

TEST_F (ProcessTest, AFrozenDriverHoldsNobodyForLong)
{
    Program caller (connect()), poster (connect()), idle (connect());
    const auto secondsOf = [] (auto&& work)
    {
        const auto start = std::chrono::steady_clock::now();
        work();
        return std::chrono::duration<double> (std::chrono::steady_clock::now() - start).count();
    };
    constexpr double patience = 2, busyMachine = 8;
    std::vector<uint32_t> level{ uint32_t (kCorvaneID), 0, 5, 1, 0, 0, 0xFFFF };
    level.resize (34);

    ::kill (driver, SIGSTOP);
    ::waitpid (driver, nullptr, WUNTRACED); // its last thread may still have answered
    std::thread posting (
        [&, level]
        {
            uint32_t status = 0;
            while (poster.client->post (kZTK2SelSetMixerBusParam, level.data(), 136, &status)
                   == kIOReturnSuccess)
                continue; // until the socket is full, and then until it breaks
        });
    EXPECT_LT (secondsOf ([&] { caller.words (kZTK2SelGetSystemInfo, {}, 64); }), patience + busyMachine);
    EXPECT_EQ (caller.result, kIOReturnNotResponding);
    posting.join();
    const auto open100Times = [&]
    {
        for (int i = 0; i < 100; ++i)
            EXPECT_EQ (connect(), nullptr);
    };
    EXPECT_LT (secondsOf (open100Times), busyMachine);

    ::kill (driver, SIGCONT);
    std::unique_ptr<ZTUserClient> connection;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds (20);
    while (connection == nullptr && std::chrono::steady_clock::now() < end)
        connection = connect();
    ASSERT_NE (connection, nullptr);
    Program next (std::move (connection));
    level[6] = 0xABCD;
    EXPECT_EQ (next.status (kZTK2SelSetMixerBusParam, level), 0);
    EXPECT_EQ (idle.words (kZTK2SelGetSystemInfo, {}, 64)[1], 1u); // it had asked for nothing

    // What was posted to the frozen driver does not come after what was set since.
    std::this_thread::sleep_for (std::chrono::milliseconds (200));
    const std::string trace = control ("trace 00A1B2C3"), last = " 0000abcd\n.\n";
    EXPECT_NE (trace.find (" 0000ffff\n"), std::string::npos);
    EXPECT_EQ (trace.substr (trace.size() - std::min (trace.size(), last.size())), last);
}
