#include "driver/card/CardControl.h"
#include "driver/card/DriverPower.h"
#include "driver/kernel/UserClientServer.h"
#include "platform/ZTOptions.h"
#include "platform/ZTUserClient.h"

#include <csignal>
#include <cstdio>
#include <cstring>
#include <sys/resource.h>
#include <systemd/sd-daemon.h>

namespace
{
struct Options
{
    struct Card
    {
        const CardModel* model = nullptr;
        uint64_t hardwareID;
    };
    std::vector<Card> cards;
    std::string socketPath = ZTUserClient::defaultSocketPath();
    std::string controlPath;
    std::string feed = "off", speakers, microphone;
};

constexpr int kAnotherRuns = 3;

const ZTOptions kProgram{
    "ztk2-system",
    "ZTK2System",
    "[option value] ...",
    "The driver of Zentara Audio interfaces, with virtual ones behind it. It runs until it is stopped.",
    {
        { "--card NAME[:HWID]",
          "a virtual card: corvane, corvane_8, corvane_16mkii, corvane_r8, corvane_r8p or corvane_brisa_mk2; "
          "HWID in hexadecimal, from 8000 on; each model has its own when it is left out" },
        { "--feed FILE|band",
          "what lies on the first card's inputs, over and over: a WAV file or a small band; else silence" },
        { "--speakers DEVICE", "an ALSA name, such as default: it plays the first card's monitors" },
        { "--microphone DEVICE",
          "its two channels lie on the first card's inputs 1 and 2, unless something is fed" },
        { "--socket PATH",
          "where programs reach the driver; else $ZTK2_SOCKET, else driver.sock in the runtime folder" },
        { "--control PATH", "a socket that takes commands for the cards, for tests" },
    },
    "It ends with 3 when another driver answers there already, and with 1 or 2 when something else is wrong."
};

int fail (const std::string& message)
{
    std::fprintf (stderr, "ztk2-system: %s\n", message.c_str());
    return 1;
}

bool parseCard (const std::string& text, Options::Card& card)
{
    const size_t colon = text.find (':');
    card.model = CardModel::find (text.substr (0, colon));
    if (card.model == nullptr)
        return false;
    card.hardwareID = card.model->hardwareID();
    if (colon != std::string::npos)
        if (const auto wrong = CardControl::parseHardwareID (text.substr (colon + 1), card.hardwareID);
            ! wrong.empty())
        {
            fail (wrong);
            return false;
        }
    return true;
}

/** Answers the argument that makes no sense, null when all do. */
const char* parseOptions (int argc, char** argv, Options& options)
{
    for (int i = 1; i < argc; i += 2)
    {
        const std::string name = argv[i];
        if (i + 1 == argc)
            return argv[i];
        const std::string value = argv[i + 1];
        if (name == "--card")
        {
            options.cards.emplace_back();
            if (! parseCard (value, options.cards.back()))
                return argv[i + 1];
        }
        else if (name == "--socket")
            options.socketPath = value;
        else if (name == "--feed")
            options.feed = value;
        else if (name == "--speakers")
            options.speakers = value;
        else if (name == "--microphone")
            options.microphone = value;
        else if (name == "--control")
            options.controlPath = value;
        else
            return argv[i];
    }
    return nullptr;
}

std::shared_ptr<CardSoundDevice> makeDevice (CardSoundDevice::Direction direction, const std::string& name)
{
    return name.empty() ? nullptr : std::make_shared<CardSoundDevice> (direction, name);
}

/** Each connection takes a descriptor, and the usual limit is for programs that still use select(). */
void allowManyConnections()
{
    rlimit descriptors;
    if (::getrlimit (RLIMIT_NOFILE, &descriptors) == 0)
    {
        descriptors.rlim_cur = descriptors.rlim_max;
        ::setrlimit (RLIMIT_NOFILE, &descriptors);
    }
}
} // namespace

int main (int argc, char** argv)
{
    if (const auto exitCode = kProgram.answer (argc, argv))
        return *exitCode;
    Options options;
    if (const auto* const wrong = parseOptions (argc, argv, options))
        return kProgram.refuse (wrong);

    // Every thread inherits the mask: the signals that end the driver are waited for here.
    sigset_t endSignals;
    sigemptyset (&endSignals);
    sigaddset (&endSignals, SIGINT);
    sigaddset (&endSignals, SIGTERM);
    pthread_sigmask (SIG_BLOCK, &endSignals, nullptr);
    std::signal (SIGPIPE, SIG_IGN);

    allowManyConnections();
    DriverHost host;
    if (! host.isRunning())
        return fail ("the driver did not start");
    for (const Options::Card& card : options.cards)
        if (host.plug (*card.model, card.hardwareID) == nullptr)
            return fail ("the driver did not take the card " + card.model->name);

    CardSockets* const sockets =
        options.cards.empty()
            ? nullptr
            : &host.findCard (options.cards[0].hardwareID)->audioSide().cardStreams().cardSockets();
    std::string error;
    if (sockets != nullptr && ! sockets->feed (options.feed, error))
        return fail (error);

    UserClientServer server;
    server.turnAwayOwnProcess();
    if (! server.start (options.socketPath, error))
    {
        fail (error);
        return server.hasFoundAnother() ? kAnotherRuns : 1;
    }
    if (sockets != nullptr)
        sockets->connect (makeDevice (CardSoundDevice::kSpeakers, options.speakers),
                          makeDevice (CardSoundDevice::kMicrophone, options.microphone));
    const DriverPower power (host);
    CardControlServer control (host);
    if (! options.controlPath.empty() && ! control.start (options.controlPath))
        return fail ("cannot listen on '" + options.controlPath + "'");

    std::printf ("ZTK2System: %zu cards, listening on %s\n", options.cards.size(),
                 options.socketPath.c_str());
    std::fflush (stdout);
    sd_notify (0, "READY=1"); // the desktop's sound waits for it
    int signal = 0;
    sigwait (&endSignals, &signal);
    return 0;
}
