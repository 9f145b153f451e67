/*
 * Keeps one table of output names for the whole program, filled by addSynchOutName and searched by
 * synchOut. Lookups made before the first entry get a placeholder text.
 */
#include "engine/topology/CMxStrings.h"

#include <map>
#include <tuple>

namespace
{

struct Names
{
    juce::String longName, shortName;
};

/** By model, stereo and output. */
std::map<std::tuple<int, bool, int>, Names>& SynchOutNames()
{
    // Built on the first call, so names can be added during static initialisation, whatever the
    // order of the source files.
    static std::map<std::tuple<int, bool, int>, Names> names;
    return names;
}

} // namespace

void CMxStrings::addSynchOutName (eMixerTypeId type, bool stereo, int synchOut, const char* longName,
                                  const char* shortName)
{
    SynchOutNames().emplace (std::tuple (type, stereo, synchOut), Names{ longName, shortName });
}

juce::String CMxStrings::synchOut (eMixerTypeId type, bool stereo, int synchOut, bool shortName)
{
    const auto& names = SynchOutNames();
    if (names.empty())
        return "<uninitialized>";

    const auto entry = names.find ({ type, stereo, synchOut });
    if (entry == names.end())
        return {};
    return shortName ? entry->second.shortName : entry->second.longName;
}
