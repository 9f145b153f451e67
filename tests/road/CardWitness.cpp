#include "road/CardWitness.h"

#include "platform/app/ZTSafeParser.h"

#include <set>
#include <sstream>

namespace
{
using Programs = std::multiset<std::string>;

/** Those that come with the programs, by what their names hold. The input stages of all strips are none of the user's. */
constexpr std::pair<const char*, const char*> plugIns[] = { { "Sample Strip", "ZTSs" },
                                                            { "Sample Preamp", "ZTSp" } };

/** The first parts of a path: two name a unit, four a strip. */
std::string begin (const std::string& path, int numParts)
{
    size_t end = 0;
    while (numParts-- > 0 && end != std::string::npos)
        end = path.find ('/', end + 1);
    return path.substr (0, end);
}

/** By the strips' paths. */
std::map<std::string, Programs> findShown (const CardWitness::Copies& copies)
{
    const std::string name = "/EffectName/value";
    const auto valueOf = [&copies] (const std::string& path)
    {
        const auto found = copies.find (path);
        return found != copies.end() ? found->second : juce::var();
    };

    std::map<std::string, Programs> shown;
    for (const auto& [path, value] : copies)
    {
        if (path.size() <= name.size() || path.compare (path.size() - name.size(), name.size(), name) != 0)
            continue;
        const auto insert = path.substr (0, path.size() - name.size());
        auto& programs = shown[begin (path, 4)];
        if (valueOf (insert + "/Power/value")
            && valueOf (insert + "/EffectStatus/value").toString().isEmpty())
            for (const auto& [plugIn, id] : plugIns)
                if (value.toString().contains (plugIn))
                    programs.insert (id);
    }
    return shown;
}

/** By the number of the input. */
std::map<int, Programs> findRunning (const std::string& card, const DriverProcess& driver)
{
    std::map<int, Programs> running;
    std::istringstream strips (driver.control ("programs " + card));
    for (std::string line; std::getline (strips, line);)
    {
        std::istringstream words (line);
        int input = 0;
        if (words >> input)
            for (std::string id; words >> id;)
                if (std::any_of (std::begin (plugIns), std::end (plugIns),
                                 [&id] (const auto& plugIn) { return id == plugIn.second; }))
                    running[input].insert (id);
    }
    return running;
}

std::string toText (const Programs& programs)
{
    std::string text;
    for (const auto& program : programs)
        text += " " + program;
    return text.empty() ? " nothing" : text;
}
} // namespace

std::vector<std::string> CardWitness::findDifferences (const Copies& copies, MixerClient& mixer,
                                                       const DriverProcess& driver)
{
    std::vector<std::string> differences;
    std::map<std::string, std::map<int, Programs>> cards; ///< by unit
    for (const auto& [strip, shown] : findShown (copies))
    {
        const auto unit = begin (strip, 2);
        if (mixer.get (strip + "/Active") != "true")
            continue; // the right channel of a pair, say

        const auto [card, isNew] = cards.try_emplace (unit);
        if (isNew)
        {
            const auto id = std::strtoull (mixer.get (unit + "/DeviceHwID").c_str(), nullptr, 10);
            card->second = findRunning (juce::String::toHexString ((juce::int64) id).toStdString(), driver);
        }
        const auto running = card->second[std::atoi (mixer.get (strip + "/FWSynchIn").c_str())];
        if (running != shown)
            differences.push_back (strip + ": the console shows" + toText (shown) + ", the card runs"
                                   + toText (running));
    }
    return differences;
}
