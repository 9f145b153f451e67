// What it costs the console to know the mixer: a load and a pulse of all meters, each beside a client that sends the
// same and only parses the answers, and the memory after many loads: a thousand, or as many as the command line says.
// Four virtual units.

#include "support/ClientModel.h"
#include "server/transport/Ntwk_ID.h"
#include "server/transport/Ntwk_Socket.h"
#include "support/DriverProcess.h"
#include "support/EngineProcess.h"
#include "support/PrivateHome.h"

#include <fstream>

namespace
{
using Clock = std::chrono::steady_clock;

double millisecondsSince (Clock::time_point start)
{
    return std::chrono::duration<double, std::milli> (Clock::now() - start).count();
}

// The condition is checked on this thread between slices of one millisecond of the message loop,
// so messages are handled meanwhile. There is no time limit: a condition that never holds keeps
// the program here.
template <typename Condition>
void runUntil (Condition&& condition)
{
    while (! condition())
        juce::MessageManager::getInstance()->runDispatchLoopUntil (1);
}

/** Keeps what it sends, as long as there is a list for it. */
struct RecordingSocket : Ntwk_Socket
{
    using List = std::optional<std::vector<std::string>>;

    RecordingSocket (Ntwk_Socket_Owner& owner, const Ntwk_ServerInfo* info, List& list)
        : Ntwk_Socket (owner, info), sent (list)
    {
    }
    // Disconnects while the override and the reference of this class still exist, not as late as
    // in the base's destructor.
    ~RecordingSocket() override { disconnect(); }

    bool sendMessage (const juce::MemoryBlock& message) override
    {
        // The bytes are taken as text up to the first zero, so a message has to end with one.
        if (sent.has_value())
            sent->emplace_back (message.begin());
        return Ntwk_Socket::sendMessage (message);
    }

    // Belongs to the client, which can drop the list and so end the recording without a new
    // connection.
    List& sent;
};

struct Client : MxClnt_Client
{
    using MxClnt_Client::handleUpdate;
    using MxClnt_Client::MxClnt_Client;

    Ntwk_Socket* createSocket (Ntwk_Client*, const Ntwk_ServerInfo* info) override
    {
        return new RecordingSocket (*this, info, sent);
    }

    // Starts with an empty list rather than with none, so that the first request is recorded
    // already.
    RecordingSocket::List sent{ std::in_place };
};

using Console = ClientModel<Client>;

/** Sends the same requests, and parses all that comes until the answer to the last of them. */
double measureBareClient (int port, const std::vector<std::string>& requests)
{
    const auto start = Clock::now();
    MixerClient client (port);
    std::string marker;

    for (auto& request : requests)
    {
        client.send (request);

        // The 12 skips the length of "mixerInfoID=". A later request with an ID replaces the
        // marker of an earlier one.
        if (request.find ("mixerInfoID") != std::string::npos)
            marker = request.substr (request.find ("mixerInfoID=") + 12);
    }

    // A request carries the ID as a parameter, the answer as JSON: from "mixerInfoID=7&a=1" the
    // marker is cut to 7, and the text to wait for is "mixerInfoID": 7.
    const auto end = "\"mixerInfoID\": " + marker.substr (0, marker.find ('&'));

    for (auto message = client.next(); ! message.empty(); message = client.next())
    {
        // The result is dropped, since only the time that parsing takes is wanted.
        juce::JSON::parse (juce::String (message.c_str()));

        if (message.find (end) != std::string::npos)
            break;
    }

    return millisecondsSince (start);
}

// The second number in statm counts resident pages, taken here as 4 KB each: 2500 pages give 10000
// KB.
long getMemoryKilobytes()
{
    std::ifstream file ("/proc/self/statm");
    long total = 0, resident = 0;
    file >> total >> resident;
    return resident * 4;
}

/** All meters of the mixer in one message, as the engine sends them. */
std::string makePulse (Console& console)
{
    juce::Array<juce::var> updates;
    int level = 0;

    for (auto& [path, value] : console.mixer.getValueList().getPaths())
        if (value->getID() == kValueMeterLevel || value->getID() == kValueMeterPeakLevel)
        {
            const juce::var update (new juce::DynamicObject());
            update.getDynamicObject()->setProperty ("path", path);
            // The first meter gets -0.5, the 99th -49.5 and the hundredth 0, then it begins again,
            // so neighbours differ.
            update.getDynamicObject()->setProperty ("data", -0.5 * (++level % 100));
            updates.add (update);
        }

    Ntwk_UpdateCommand pulse (juce::URL ("multi"), updates);
    return pulse.StreamOut()->begin();
}

void measurePulse (Console& console)
{
    const auto text = makePulse (console);
    const juce::MemoryBlock message (text.c_str(), text.size() + 1);
    // The least of 200 rounds is kept, as the one least disturbed; both begin far above a real
    // time so that the first round replaces them.
    double parsing = 1.0e9, taking = 1.0e9;

    for (int i = 0; i < 200; ++i)
    {
        auto start = Clock::now();
        Ntwk_Command parsed;
        parsed.StreamIn (message);
        parsing = std::min (parsing, millisecondsSince (start));

        start = Clock::now();
        Ntwk_Command command;
        command.StreamIn (message);
        // The message was parsed within this time too, so the ratio shows what the model adds to
        // parsing.
        console.client.commandReceived (console.client.getSocket(), command);
        taking = std::min (taking, millisecondsSince (start));
    }

    std::printf ("meter pulse of %zu KB: %.2f ms, parsing alone: %.2f ms, %.2f times\n", text.size() >> 10,
                 taking, parsing, taking / parsing);
}
} // namespace

int main (int argc, char* argv[])
{
    // The first memory figure is taken after the tenth round, so 11 is the least that leaves a
    // round to compare: "5" becomes 11.
    const int loads = argc > 1 ? std::max (11, std::atoi (argv[1])) : 1000;
    std::setvbuf (stdout, nullptr, _IOLBF, 0);
    const PrivateHome home;
    const juce::ScopedJuceInitialiser_GUI toolkit;
    Ntwk_ID::intialize();
    DriverProcess driver (4);
    EngineProcess engine;

    if (! driver.start() || ! engine.start())
        return 1;

    Console console;
    const auto start = Clock::now();
    console.client.SetServerInfo ({ {}, "_ztmixer._tcp.", {}, {}, "127.0.0.1", engine.getPort() });
    runUntil ([&] { return console.numLoads == 1; });
    const auto load = millisecondsSince (start);
    // Takes the requests out and leaves no list, or the recording itself would add to the memory
    // measured below.
    const auto requests = *std::exchange (console.client.sent, std::nullopt);
    const auto bare = measureBareClient (engine.getPort(), requests);
    std::printf ("load of %zu paths: %.0f ms, bare client: %.0f ms, %.2f times\n",
                 console.mixer.getValueList().getPaths().size(), load, bare, load / bare);

    measurePulse (console);

    long before = 0;

    for (int i = 0; i < loads; ++i)
    {
        console.client.GetMixerInfo();
        // One load was done before the loop, so round 0 waits for the second.
        runUntil ([&] { return console.numLoads == i + 2; });

        if (i == 9)
            before = getMemoryKilobytes();
    }

    std::printf ("memory after 10 loads: %ld KB, after %d: %ld KB\n", before, loads, getMemoryKilobytes());
}
