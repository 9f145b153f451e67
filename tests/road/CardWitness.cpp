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

/** What a card runs in the strips of its inputs. */
struct Running
{
    std::map<int, Programs> strips; ///< by the input's number
    std::vector<Programs> rests;    ///< of strips that had no room on one DSP, and go on in a virtual channel
};

Running findRunning (const std::string& card, const DriverProcess& driver)
{
    const std::string link =
        "000008d9"; // the input stage of a virtual channel that goes on with another one's sound
    Running running;
    std::istringstream strips (driver.control ("programs " + card));
    for (std::string line; std::getline (strips, line);)
    {
        std::istringstream words (line);
        int input = 0;
        if (! (words >> input))
            continue; // the answer's end

        Programs programs;
        for (std::string id; words >> id;)
            if (std::any_of (std::begin (plugIns), std::end (plugIns),
                             [&id] (const auto& plugIn) { return id == plugIn.second; }))
                programs.insert (id);
        if (line.find (link) != std::string::npos)
            running.rests.push_back (std::move (programs));
        else
            running.strips[input] = std::move (programs);
    }
    return running;
}

/** Whether what a strip lacks goes on elsewhere, on both sides of a pair. That is taken then. */
bool takeRest (std::vector<Programs>& rests, const Programs& shown, const Programs& here, int numSides)
{
    Programs lacks;
    std::set_difference (shown.begin(), shown.end(), here.begin(), here.end(),
                         std::inserter (lacks, lacks.end()));
    if (lacks.size() + here.size() != shown.size()
        || std::count (rests.begin(), rests.end(), lacks) < numSides)
        return false;
    while (numSides-- > 0)
        rests.erase (std::find (rests.begin(), rests.end(), lacks));
    return true;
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
    std::map<std::string, Running> cards; ///< by unit
    for (const auto& [strip, shown] : findShown (copies))
    {
        const auto unit = begin (strip, 2);
        const auto [card, isNew] = cards.try_emplace (unit);
        if (isNew)
        {
            const auto id = std::strtoull (mixer.get (unit + "/DeviceHwID").c_str(), nullptr, 10);
            card->second = findRunning (juce::String::toHexString ((juce::int64) id).toStdString(), driver);
        }
        if (mixer.get (strip + "/Active") != "true")
            continue; // the right channel of a pair, say

        auto& [strips, rests] = card->second;
        const auto here = strips[std::atoi (mixer.get (strip + "/FWSynchIn").c_str())];
        const int numSides = mixer.get (strip + "/Stereo") == "true" ? 2 : 1;
        if (here != shown && ! takeRest (rests, shown, here, numSides))
            differences.push_back (strip + ": the console shows" + toText (shown) + ", the card runs"
                                   + toText (here));
    }
    for (const auto& [unit, card] : cards)
        for (const auto& rest : card.rests)
            differences.push_back (unit + ": a virtual channel runs" + toText (rest) + " for nobody");
    return differences;
}
