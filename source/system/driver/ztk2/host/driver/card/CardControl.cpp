#include "driver/card/CardControl.h"

#include <algorithm>
#include <cstring>
#include <poll.h>
#include <sstream>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace
{
bool parseHex (const std::string& text, uint64_t& value)
{
    char* end = nullptr;
    value = std::strtoull (text.c_str(), &end, 16);
    return ! text.empty() && *end == 0;
}

uint32_t number (const std::string& text) { return uint32_t (std::strtoul (text.c_str(), nullptr, 10)); }

std::string hex (uint32_t value)
{
    char text[16];
    std::snprintf (text, sizeof (text), "%08x", value);
    return text;
}

/** Four letters, where a number stands for some. */
std::string letters (uint32_t value)
{
    std::string text;
    for (int shift = 24; shift >= 0; shift -= 8)
        text += char (value >> shift & 0xff);
    const auto isLetter = [] (unsigned char c) { return std::isalnum (c) != 0; };
    return std::all_of (text.begin(), text.end(), isLetter) ? text : hex (value);
}
} // namespace

struct CardControl::Command
{
    const char* name;
    const char* arguments;
    size_t minWords, maxWords; // with the name
    std::string (CardControl::*run) (const Words&);
    const char* meaning;
};

const CardControl::Command CardControl::commands[] = {
    { "plug", "NAME [HWID]", 2, 3, &CardControl::plug, "puts a card into a slot" },
    { "unplug", "HWID", 2, 2, &CardControl::unplug, "pulls it out while everything runs" },
    { "peek", "HWID OFFSET", 3, 3, &CardControl::peek, "reads a register" },
    { "poke", "HWID OFFSET VALUE", 4, 4, &CardControl::poke, "writes a register" },
    { "trace", "HWID", 2, 2, &CardControl::trace,
      "what the card took from its command rings since the last trace" },
    { "level", "HWID INPUT DB|off", 4, 4, &CardControl::level,
      "a test tone in the place of what lies on a hardware input" },
    { "panel", "HWID SETTING MASK VALUE", 5, 5, &CardControl::panel,
      "somebody turns the unit's own controls" },
    { "freeze", "HWID DSP", 3, 3, &CardControl::freeze, "a DSP takes nothing any more" },
    { "thaw", "HWID DSP", 3, 3, &CardControl::thaw, "it goes on" },
    { "programs", "HWID", 2, 2, &CardControl::programs,
      "what runs in the strip of each input, in its order" },
    { "feed", "HWID FILE|band|off", 3, 3, &CardControl::feed,
      "lays a WAV file or a small band on the inputs, over and over" },
    { "record", "HWID FILE|off", 3, 3, &CardControl::record,
      "writes what leaves the 24 outputs to such a file" },
    { "help", "", 1, 1, &CardControl::help, "this list" },
};

std::string CardControl::run (const std::string& line)
{
    std::istringstream stream (line);
    Words words;
    for (std::string word; stream >> word;)
        words.push_back (word);
    for (const Command& command : commands)
        if (! words.empty() && words[0] == command.name)
            return words.size() >= command.minWords && words.size() <= command.maxWords
                       ? (this->*command.run) (words)
                       : "error: wrong number of arguments for " + words[0] + "\n";
    return "error: unknown command\n";
}

std::string CardControl::help (const Words&)
{
    constexpr size_t width = 32;
    std::string text;
    for (const Command& command : commands)
    {
        std::string usage = std::string (command.name) + " " + command.arguments;
        usage.resize (std::max (width, usage.size() + 1), ' ');
        text += usage + command.meaning + "\n";
    }
    return text + "Numbers are hexadecimal, except inputs, DSPs and decibels.\n";
}

std::string CardControl::parseHardwareID (const std::string& text, uint64_t& id)
{
    if (! parseHex (text, id))
        return "not a hardware id: " + text;
    return id < kFirstHardwareID ? "hardware ids begin at " + hex (kFirstHardwareID) + ": " + text : "";
}

std::string CardControl::plug (const Words& words)
{
    const CardModel* const model = CardModel::find (words[1]);
    if (model == nullptr)
        return "error: there is no card named " + words[1] + "\n";
    uint64_t id = model->hardwareID();
    if (const auto wrong = words.size() > 2 ? parseHardwareID (words[2], id) : ""; ! wrong.empty())
        return "error: " + wrong + "\n";
    return host.plug (*model, id) != nullptr ? "" : "error: the driver did not take the card\n";
}

std::string CardControl::unplug (const Words& words)
{
    uint64_t id = 0;
    return parseHex (words[1], id) && host.unplug (id) ? "" : "error: no such card\n";
}

namespace
{
std::shared_ptr<VirtualCard> findCard (const DriverHost& host, const std::string& word)
{
    uint64_t id = 0;
    return parseHex (word, id) ? host.findCard (id) : nullptr;
}
constexpr const char* kNoCard = "error: no such card\n";
constexpr const char* kNoRegister = "error: no such register\n";
} // namespace

std::string CardControl::peek (const Words& words)
{
    const auto card = findCard (host, words[1]);
    uint64_t offset = 0;
    if (card == nullptr)
        return kNoCard;
    if (! parseHex (words[2], offset) || offset % 4 != 0 || offset >= card->registerSpaceSize())
        return kNoRegister;
    return hex (card->peek (uint32_t (offset))) + "\n";
}

std::string CardControl::poke (const Words& words)
{
    const auto card = findCard (host, words[1]);
    uint64_t offset = 0, value = 0;
    if (card == nullptr)
        return kNoCard;
    if (! parseHex (words[2], offset) || ! parseHex (words[3], value) || offset % 4 != 0
        || offset >= card->registerSpaceSize())
        return kNoRegister;
    card->poke (uint32_t (offset), uint32_t (value));
    return {};
}

std::string CardControl::trace (const Words& words)
{
    const auto card = findCard (host, words[1]);
    if (card == nullptr)
        return kNoCard;
    std::string text;
    for (const VirtualCard::TraceEntry& entry : card->takeTrace())
    {
        text += std::to_string (entry.dsp);
        for (const uint32_t word : entry.words)
            text += " " + hex (word);
        text += "\n";
    }
    return text;
}

std::string CardControl::level (const Words& words)
{
    const auto card = findCard (host, words[1]);
    if (card == nullptr)
        return kNoCard;
    if (words[3] == "off")
        card->clearTestTone (number (words[2]));
    else
        card->setTestTone (number (words[2]), std::strtod (words[3].c_str(), nullptr));
    return {};
}

std::string CardControl::panel (const Words& words)
{
    const auto card = findCard (host, words[1]);
    uint64_t setting = 0, mask = 0, value = 0;
    if (card == nullptr)
        return kNoCard;
    if (! parseHex (words[2], setting) || ! parseHex (words[3], mask) || ! parseHex (words[4], value)
        || setting >= CardMixer::kNumSettings)
        return "error: no such setting\n";
    card->turnPanel (uint32_t (setting), uint32_t (mask), uint32_t (value));
    return {};
}

std::string CardControl::freeze (const Words& words)
{
    const auto card = findCard (host, words[1]);
    if (card == nullptr)
        return kNoCard;
    card->freeze (number (words[2]), words[0] == "freeze");
    return {};
}

std::string CardControl::thaw (const Words& words) { return freeze (words); }

std::string CardControl::programs (const Words& words)
{
    const auto card = findCard (host, words[1]);
    if (card == nullptr)
        return kNoCard;
    std::string text;
    const auto strips = card->strips().read();
    for (size_t input = 0; input < strips->chains.size(); ++input)
    {
        const auto& running = strips->chains[input].programs;
        if (running.empty())
            continue;
        text += std::to_string (input);
        for (const CardProgram& program : running)
            text += " " + letters (program.id);
        text += "\n";
    }
    return text;
}

std::string CardControl::feed (const Words& words)
{
    const auto card = findCard (host, words[1]);
    if (card == nullptr)
        return kNoCard;
    std::string error;
    card->audioSide().cardStreams().cardSockets().feed (words[2], error);
    return error.empty() ? "" : "error: " + error + "\n";
}

std::string CardControl::record (const Words& words)
{
    const auto card = findCard (host, words[1]);
    if (card == nullptr)
        return kNoCard;
    std::string error;
    std::shared_ptr<CardRecorder> recorder;
    if (words[2] != "off")
        recorder = CardRecorder::create (words[2], card->audioSide().sampleRate(),
                                         uint32_t (card->model().outputSockets.size()), error);
    if (! error.empty())
        return "error: " + error + "\n";
    const auto former = card->audioSide().cardStreams().cardSockets().record (std::move (recorder));
    const uint64_t numLost = former != nullptr ? former->numLostFrames() : 0;
    return numLost == 0 ? "" : "error: the disk was too slow for " + std::to_string (numLost) + " frames\n";
}

// ---- the socket ----

bool CardControlServer::start (const std::string& path)
{
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    if (path.empty() || path.size() >= sizeof (address.sun_path))
        return false;
    std::memcpy (address.sun_path, path.c_str(), path.size());
    ::unlink (path.c_str());
    listener = ::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const mode_t previousMask = ::umask (0177);
    const bool bound = ::bind (listener, reinterpret_cast<sockaddr*> (&address), sizeof (address)) == 0;
    ::umask (previousMask);
    if (! bound || ::listen (listener, 4) != 0 || ::pipe (wakeUp) != 0)
        return false;
    socketPath = path;
    thread = std::thread ([this] { serve(); });
    return true;
}

CardControlServer::~CardControlServer()
{
    if (thread.joinable())
    {
        ::close (wakeUp[1]);
        thread.join();
        ::close (wakeUp[0]);
        ::unlink (socketPath.c_str());
    }
    if (listener >= 0)
        ::close (listener);
}

/** One conversation at a time; the end of the program interrupts it. */
void CardControlServer::serve()
{
    pollfd events[] = { { listener, POLLIN, 0 }, { wakeUp[0], POLLIN, 0 } };
    while (::poll (events, 2, -1) >= 0 && events[1].revents == 0)
    {
        const int socket = ::accept4 (listener, nullptr, nullptr, SOCK_CLOEXEC);
        if (socket < 0)
            continue;
        converse (socket);
        ::close (socket);
    }
}

void CardControlServer::converse (int socket)
{
    constexpr size_t maxLine = 4096;
    std::string received;
    pollfd events[] = { { socket, POLLIN, 0 }, { wakeUp[0], POLLIN, 0 } };
    while (::poll (events, 2, -1) >= 0 && events[1].revents == 0)
    {
        char buffer[512];
        const ssize_t got = ::recv (socket, buffer, sizeof (buffer), 0);
        if (got <= 0 || received.size() + size_t (got) > maxLine)
            return;
        received.append (buffer, size_t (got));
        for (size_t end; (end = received.find ('\n')) != std::string::npos; received.erase (0, end + 1))
        {
            const std::string answer = control.run (received.substr (0, end)) + ".\n";
            for (size_t sent = 0; sent < answer.size();)
            {
                const ssize_t count =
                    ::send (socket, answer.data() + sent, answer.size() - sent, MSG_NOSIGNAL);
                if (count <= 0)
                    return;
                sent += size_t (count);
            }
        }
    }
}
