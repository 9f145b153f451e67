/*
 * A mix is read from the mixer as one tree, flattened into a map from path to value, and compared
 * with another reading of the same kind. The constructor asks for the whole tree and add() walks
 * down it, keeping what hasToComeBack() lets through. whenAtRest() takes one reading after another
 * until two neighbours agree, and it finds that out with findDifferences(), as a caller with two
 * records of its own would. Values are compared by isSame(), since plain equality would report
 * mere rounding.
 */
#include "road/MixRecord.h"

#include "platform/app/ZTSafeParser.h"
#include "support/Eventually.h"
#include "vocabulary/Vocabulary.h"

#include <cmath>

namespace
{
/** What nobody sets, and may differ all the same. */
constexpr std::pair<const char*, const char*> mayDiffer[] = {
    { "TotalDSPLoad", "it is measured" },
    { "TotalPGMLoad", "it is measured" },
    { "TotalMEMLoad", "it is measured" },
    { "EffectInstance", "a plug-in that comes back is another one with the same settings" },
    { "Active", "it follows the sample rate and the settings of the studio" },
    { "Question", "it is answered by whoever is there" },
    { "CanPastePluginBarSettings", "what somebody has copied stays copied" },
};

/** Undo leaves alone what somebody has set and it doesn't cover, as the clock. */
bool hasToComeBack (const juce::String& name, const juce::var& info)
{
    // The last part of the path alone decides, whatever object it belongs to. The second half of
    // an entry is only for the reader.
    return (MixRecord::isUndoable (name) || info["readonly"])
           && std::none_of (std::begin (mayDiffer), std::end (mayDiffer),
                            [&name] (auto& entry) { return name == entry.first; });
}

/** Levels travel as positions, too, and come back rounded. */
bool isSame (const juce::var& a, const juce::var& b)
{
    // One double is enough to compare both as numbers. The margin is 0.011 up to 11 and a
    // thousandth beyond that: at -60 it is 0.06, so -60.05 still passes.
    if (a.isDouble() || b.isDouble())
        return std::abs ((double) a - (double) b) < std::max (0.011, 0.001 * std::abs ((double) a));
    return a == b;
}
} // namespace

MixRecord::MixRecord (MixerClient& client)
{
    add ({}, ZTSafeParser::parseJson (juce::String::fromUTF8 (client.ask ("get /?recursive=1").c_str())));
}

std::optional<MixRecord> MixRecord::whenAtRest (MixerClient& client)
{
    constexpr std::chrono::milliseconds aTick{ 1200 }; // latencies are worked out once a second
    std::optional<MixRecord> record (client);
    const auto isSame = [&]
    {
        std::this_thread::sleep_for (aTick);
        // The newer reading goes into the record and the older one comes out, so each round
        // compares neighbours a tick apart, and what is returned in the end is the latest.
        const auto before = std::exchange (*record, MixRecord (client));
        return ! before.values.empty()
               && before.findDifferences (*record).empty(); // a busy mixer may give no answer
    };
    return eventually (isSame) ? record : std::nullopt;
}

bool MixRecord::isUndoable (const juce::String& name)
{
    const auto property = DMixer::GetPropertyOfPathName (name);
    // kPropertyCount is no property, so it has to be ruled out before the result serves as an
    // index.
    return property != DMixer::kPropertyCount
           && (g_PropertyDescriptions[property].flags & PropDesc::kUndoable) != 0;
}

void MixRecord::add (const juce::String& path, const juce::var& object)
{
    if (auto* properties = object["properties"].getDynamicObject())
        for (const auto& [name, info] : properties->getProperties())
            if (hasToComeBack (name.toString(), info))
                values[path + "/" + name.toString()] = info["value"];

    if (auto* children = object["children"].getDynamicObject())
        for (const auto& [name, child] : children->getProperties())
            add (path + "/" + name.toString(), child);
}

std::vector<std::string> MixRecord::findDifferences (const MixRecord& later) const
{
    std::vector<std::string> differences;
    const auto compare = [&] (const juce::String& path, const juce::var& before, const juce::var& now)
    {
        if (! isSame (before, now))
            differences.push_back ((path + ": " + juce::JSON::toString (before, true) + " before, "
                                    + juce::JSON::toString (now, true) + " now")
                                       .toStdString());
    };
    const auto find = [] (const MixRecord& record, const juce::String& path)
    {
        const auto entry = record.values.find (path);
        return entry != record.values.end() ? entry->second : juce::var();
    };

    for (const auto& [path, value] : values)
        compare (path, value, find (later, path));
    // The loop above has dealt with paths that both have and with those that are gone. This one
    // adds those that are new, so no path is reported twice.
    for (const auto& [path, value] : later.values)
        if (values.count (path) == 0)
            compare (path, {}, value);
    return differences;
}
