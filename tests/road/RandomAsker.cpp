#include "road/RandomAsker.h"

namespace
{
const std::string sessionWithPower = "Four microphones";
} // namespace

RandomAsker::RandomAsker (int mixerPort, std::function<int (int)> r) : port (mixerPort), roll (std::move (r))
{
}

MixerClient& RandomAsker::getClient()
{
    if (client == nullptr || client->get ("/MixerState").empty())
        client = std::make_unique<MixerClient> (port);
    return *client;
}

void RandomAsker::prepare()
{
    const auto switchAll = [this] (const std::string& power)
    {
        for (int channel = 0; channel < 4; ++channel)
            getClient().set ("/devices/0/inputs/" + std::to_string (channel) + "/48V", power);
    };
    switchAll ("true");
    getClient().ask ("post /SaveSessionAs {\"name\": \"" + sessionWithPower + ".ztkmix\"}");
    switchAll ("false");
}

std::string RandomAsker::act()
{
    switch (roll (6))
    {
        case 0:
            getClient().ask (R"(post /OpenWindow {"type": "Vidurev"})");
            return "somebody opens the console";
        case 1:
        {
            const auto path = "/devices/0/inputs/" + std::to_string (roll (8)) + "/effects/0";
            getClient().ask (R"(post /OpenWindow {"type": "Plug-In", "path": ")" + path + "\"}");
            return "somebody opens " + path;
        }
        case 2:
        case 3:
            getClient().set ("/Session", "\"" + sessionWithPower + "\"");
            return "somebody opens a session with 48 V";
        default:
            getClient().ask ("post /NewSession {}");
            return "somebody asks for a new session";
    }
}
