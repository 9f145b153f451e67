#include "engine/settings/HiddenChannelCache.h"

#include "engine/model/CMxMixerTree.h"
#include "platform/app/ZTSafeParser.h"

namespace
{
/** The input that an entry of the cache is about, -1 for none. */
int channelOf (const juce::var& entry)
{
    for (const auto* key : { "channelIndex", "channel" })
        if (entry.hasProperty (key))
            return entry[key];
    return -1;
}
} // namespace

void HiddenChannelCache::markSet (std::uint64_t id) { unitsSet.insert (HardwareIds::withoutOfflineBit (id)); }

void HiddenChannelCache::clearSet (std::uint64_t id)
{
    if (id == 0)
        unitsSet.clear();
    else
        unitsSet.erase (HardwareIds::withoutOfflineBit (id));
}

bool HiddenChannelCache::isSet (std::uint64_t id) const { return unitsSet.count (id) != 0; }

void HiddenChannelCache::copyUnit (const HiddenChannelCache& source, std::uint64_t from, std::uint64_t to)
{
    if (source.isSet (from))
        markSet (to);
}

void HiddenChannelCache::forgetUnits (const UnitFilter& filter)
{
    for (auto unit = unitsSet.begin(); unit != unitsSet.end();)
        unit = filter (*unit) ? unitsSet.erase (unit) : std::next (unit);
}

void HiddenChannelCache::applyToTree() const
{
    auto* root = CMxMixerTree::get().GetRoot();
    if (sessionHasData || root == nullptr)
        return;

    const auto entries = ZTSafeParser::parseJson (cache);
    if (! entries.isArray())
        return;

    // Hiding a channel marks its unit, so the units are chosen before the first one is touched.
    std::vector<CMxBase*> mixers;
    for (auto* mixer : root->ChildrenOfType (kMixer))
        if (! isSet (mixer->GetUnit()))
            mixers.push_back (mixer);

    std::set<std::pair<std::uint64_t, int>> hidden;
    for (const auto& entry : *entries.getArray())
        for (auto* mixer : mixers)
            if (const auto id = (std::uint64_t) (juce::int64) entry["hwId"]; id == mixer->GetUnit())
                hidden.insert ({ id, channelOf (entry) });

    if (hidden.empty())
        return;

    for (auto* mixer : mixers)
    {
        const auto id = mixer->GetUnit();
        for (int i = 0; i < mixer->NumChildrenOfType (kInput); ++i)
            mixer->FindChild (kInput, (unsigned) i)
                ->SetBool (kPropChannelHidden, hidden.count ({ id, i }) != 0, DMixer::kSetUntracked);
    }
}
