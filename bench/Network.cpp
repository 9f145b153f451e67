// What a remote client waits for an answer, and what the meters of many clients cost the engine.

#include "../tests/network/ToyTree.h"
#include "EchoServer.h"
#include "server/mixer/CMxNtwk_Server.h"

#include <algorithm>
#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

namespace
{
constexpr int cRoundTrips = 20000;
// The meters are watched for 300 pulses of 30 ms, which is 9 s.
constexpr int cClients = 64, cChannels = 32, cPulses = 300, cPulseMs = 30;

using Clock = std::chrono::steady_clock;

double microsecondsSince (Clock::time_point start)
{
    return std::chrono::duration<double, std::micro> (Clock::now() - start).count();
}

// Opens a connection to this machine itself. A failure ends the program, since no figure would
// mean anything without it. The caller closes the handle.
int connectTo (int port)
{
    const int handle = ::socket (AF_INET, SOCK_STREAM, 0), on = 1;
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons (static_cast<uint16_t> (port));
    address.sin_addr.s_addr = htonl (INADDR_LOOPBACK);

    if (::connect (handle, reinterpret_cast<sockaddr*> (&address), sizeof (address)) != 0)
        std::exit (1);

    ::setsockopt (handle, IPPROTO_TCP, TCP_NODELAY, &on, sizeof (on));
    // Small requests leave at once: with the usual gathering of small packets, the wait would be
    // measured instead of the server.
    return handle;
}

/** The median time from sending a text to the NUL of its answer. */
double measureRoundTrip (int port, const std::string& text)
{
    // One connection serves all rounds, so the cost of connecting is in none of them. The next
    // request is sent only after the answer to the last one, so there is never more than one under
    // way.
    const int handle = connectTo (port);
    std::vector<double> times;
    char buffer[4096];

    for (int i = 0; i < cRoundTrips; ++i)
    {
        const auto start = Clock::now();
        ::send (handle, text.c_str(), text.size() + 1, 0);

        // An answer may come in several pieces, so it reads on until a piece ends in NUL. This
        // relies on one answer at a time. A closed connection or an error ends the loop too.
        for (ssize_t size = 1; size > 0;)
            if (size = ::recv (handle, buffer, sizeof (buffer), 0); size > 0 && buffer[size - 1] == 0)
                break;

        times.push_back (microsecondsSince (start));
    }

    ::close (handle);
    // Only the middle element has to be in its place, which is cheaper than sorting all times. A
    // few slow rounds don't move it, as they would an average.
    std::nth_element (times.begin(), times.begin() + cRoundTrips / 2, times.end());
    return times[cRoundTrips / 2];
}

// Adds time in the program's own code and in the system on its behalf. The argument chooses the
// whole process or just the calling thread.
double getProcessorSeconds (int who)
{
    rusage usage{};
    ::getrusage (who, &usage);
    const auto seconds = [] (const timeval& time)
    { return static_cast<double> (time.tv_sec) + time.tv_usec * 1e-6; };
    return seconds (usage.ru_utime) + seconds (usage.ru_stime);
}

struct Server : CMxNtwk_Server
{
    Server()
    {
        setBindAddress ("127.0.0.1");
        initializeServer ("_bench._tcp.", "Bench", 0, {}, false);
        ZTSrv_Server::startNetworking();
    }

    // Shuts down while the object is still whole, before the base class's destructor runs.
    ~Server() override { shutdown(); }
};

// The echo server gets the same text over the same kind of connection, so it shows what the
// network and the threads cost alone. A get of 30 us beside an echo of 20 us prints 1.50 times.
void measureGets (int port)
{
    const EchoServer server;
    const auto echo = measureRoundTrip (server.port, "get /devices/0/inputs/0/Gain/value");
    const auto get = measureRoundTrip (port, "get /devices/0/inputs/0/Gain/value");
    std::printf ("get: %.1f us, bare echo: %.1f us, %.2f times\n", get, echo, get / echo);
}

/** Changes every level at each pulse, as the engine's fast timer does. */
struct Meters : juce::Timer
{
    // The timer fires from the message loop, so nothing changes until main runs it. The tree is
    // only referred to and must outlive this object.
    explicit Meters (ToyTree& treeToUse) : tree (treeToUse) { startTimer (cPulseMs); }

    void timerCallback() override
    {
        auto* device = tree.root().FindChild (kMixer, 0);
        ++pulse;

        // Relies on an input for each channel number, which addChannels creates before this object
        // exists. Only a missing meter is skipped.
        for (unsigned channel = 0; channel < cChannels; ++channel)
            if (auto* meter = device->FindChild (kInput, channel)->FindChild (kMeter, 0))
                for (const auto property :
                     { kPropMeterLevel, kPropMeterLevel2, kPropMeterPeakLevel, kPropMeterPeakLevel2 })
                    meter->SetFloat (property,
                                     -static_cast<float> ((pulse + static_cast<int> (channel)) % 60));

        // Set last, when all levels of this pulse are in the tree.
        tree.root().SetInt64 (kPropMeterPulse, static_cast<std::uint64_t> (pulse));
    }

    ToyTree& tree;
    int pulse = 0;
};

void addChannels (ToyTree& tree)
{
    using Value = DMixer::PropValue;
    auto* device = tree.root().FindChild (kMixer, 0);
    // Drops the inputs that the tree comes with, so that the numbers 0 to 31 stand for the ones
    // added here.
    device->RemoveAllChildren();

    for (int i = 0; i < cChannels; ++i)
    {
        device->AddChild (std::make_unique<ToyNode> (
            kInput, std::map<DMixer::Property, Value>{ { kPropGain, Value::FromFloat (20) } }));
        // Each meter has six properties, of which the timer changes four. The two for clipping
        // stay as they are.
        std::map<DMixer::Property, Value> levels;

        for (const auto property : { kPropMeterLevel, kPropMeterLevel2, kPropMeterPeakLevel,
                                     kPropMeterPeakLevel2, kPropMeterClip, kPropMeterClip2 })
            levels[property] = {};

        device->FindChild (kInput, static_cast<unsigned> (i))
            ->AddChild (std::make_unique<ToyNode> (kMeter, levels));
    }
}

void measureMeters (int port)
{
    // One message subscribes to the pulse and to the meters of all channels, as a list of paths in
    // JSON.
    std::string subscription = "subscribe {\"paths\": [\"/MeterPulse\"";

    for (int i = 0; i < cChannels; ++i)
        subscription += ", \"/devices/0/inputs/" + std::to_string (i) + "/meters/0\"";

    subscription += "]}";
    std::vector<pollfd> clients;

    for (int i = 0; i < cClients; ++i)
    {
        // The length of 21 is the 20 characters of the text and its closing NUL, which ends each
        // message.
        clients.push_back ({ connectTo (port), POLLIN, 0 });
        ::send (clients.back().fd, "subscribe mode=multi", 21, 0);
        ::send (clients.back().fd, subscription.c_str(), subscription.size() + 1, 0);
    }

    std::vector<char> buffer (1u << 20);
    std::vector<int> numMessages (clients.size());
    const auto start = Clock::now();
    // The clients run in the engine's process, so their thread's time is noted as well, to be
    // taken off later.
    const auto before = getProcessorSeconds (RUSAGE_SELF), ownBefore = getProcessorSeconds (RUSAGE_THREAD);

    while (microsecondsSince (start) < 1e3 * cPulses * cPulseMs)
    {
        ::poll (clients.data(), clients.size(), 10);

        for (size_t i = 0; i < clients.size(); ++i)
            if (clients[i].revents != 0)
            {
                // Doesn't wait, so one client can't hold up the others. One large buffer serves
                // them all, since its content is only counted.
                const auto size = ::recv (clients[i].fd, buffer.data(), buffer.size(), MSG_DONTWAIT);
                // Each message ends in one NUL, so counting those works even if a message is split
                // over two reads. A failed read gives -1, which is taken as 0 bytes.
                numMessages[i] += static_cast<int> (
                    std::count (buffer.begin(), buffer.begin() + std::max<ssize_t> (0, size), 0));
            }
    }

    const auto own = getProcessorSeconds (RUSAGE_THREAD) - ownBefore;
    const auto seconds = microsecondsSince (start) * 1e-6;
    const auto [least, most] = std::minmax_element (numMessages.begin(), numMessages.end());
    // What remains without the clients' own thread is the server and the timer that changes the
    // levels: 0.9 s of processor time in 9 s are 10 % of a core. The fewest and most messages show
    // whether all clients were served alike.
    std::printf ("meters of %d channels to %d clients: %.0f%% of a core, %d to %d messages in %.1f s\n",
                 cChannels, cClients, 100 * (getProcessorSeconds (RUSAGE_SELF) - before - own) / seconds,
                 *least, *most, seconds);

    for (auto& client : clients)
        ::close (client.fd);
}
} // namespace

int main()
{
    const juce::ScopedJuceInitialiser_GUI toolkit;
    ToyTree tree;
    Server server;

    // clients live beside the message loop, which runs as in the program
    std::thread clients (
        [port = server.getBoundPort()]
        {
            measureGets (port);
            measureMeters (port);
            // Posted as a message, so the loop ends on its own thread, and only after both
            // measurements.
            juce::MessageManager::callAsync ([] { juce::MessageManager::getInstance()->stopDispatchLoop(); });
        });

    addChannels (tree);
    const Meters meters (tree);
    juce::MessageManager::getInstance()->runDispatchLoop();
    // The thread must be over before the server and the tree are destroyed.
    clients.join();
}
