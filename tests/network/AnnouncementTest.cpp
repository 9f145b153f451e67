/*
 * Checks that announcing a service and withdrawing it each return within five seconds when the
 * message bus takes connections but never replies. SilentBus listens on a socket and names it in
 * the environment, so it has to exist before initialize() looks for the bus.
 */
#include "server/transport/Ntwk_Service.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace
{
/** The system's message bus, on which nobody ever answers. */
class SilentBus
{
public:
    SilentBus()
    {
        sockaddr_un address{};
        address.sun_family = AF_UNIX;
        auto* const any = reinterpret_cast<sockaddr*> (&address);
        socklen_t size = sizeof (sa_family_t); // the system finds a name that no file has
        EXPECT_EQ (0, ::bind (listener, any, size));
        EXPECT_EQ (0, ::listen (listener, 5));
        // getsockname reads the room from size and writes the real length back.
        size = sizeof (address);
        EXPECT_EQ (0, ::getsockname (listener, any, &size));

        // An abstract name follows a NUL byte and has no end mark, so its length comes from size:
        // 8 bytes less 2 for the family and 1 for the NUL leave 5.
        const std::string name (address.sun_path + 1, size - sizeof (sa_family_t) - 1);
        ::setenv ("DBUS_SYSTEM_BUS_ADDRESS", ("unix:abstract=" + name).c_str(), 1);
    }
    ~SilentBus()
    {
        ::unsetenv ("DBUS_SYSTEM_BUS_ADDRESS");
        ::close (listener); // which ends the waiting
    }

    // Waits up to ten seconds for a caller, who is never accepted and so gets no answer.
    bool isAsked() const
    {
        pollfd caller{ listener, POLLIN, 0 };
        return ::poll (&caller, 1, 10000) == 1;
    }

private:
    const int listener = ::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
};
} // namespace

TEST (Announcement, NobodyWaitsForADaemonThatHangs)
{
    auto service = Ntwk_Service::create();
    const SilentBus bus;
    const auto start = juce::Time::getMillisecondCounterHiRes();
    service->initialize ("_test._tcp.", "Test", 4710, {});
    EXPECT_LT (juce::Time::getMillisecondCounterHiRes() - start, 5000.0);

    if (! bus.isAsked())
        GTEST_SKIP() << "this process has another bus already";

    const auto end = juce::Time::getMillisecondCounterHiRes();
    Ntwk_Service::withdraw (std::move (service));
    EXPECT_LT (juce::Time::getMillisecondCounterHiRes() - end, 5000.0);
}
