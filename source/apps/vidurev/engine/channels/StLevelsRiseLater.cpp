#include "engine/channels/StLevelsRiseLater.h"

#include "device-info/CZTK2Info.h"
#include "engine/buses/CMxAuxBus.h"
#include "engine/channels/ChannelSends.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/plugins/ChainWiring.h"
#include "engine/root/DMixer.h"

#include <map>
#include <set>
#include <tuple>

namespace
{
constexpr int plugInsMoveMs = 150; ///< they glide to new settings, most within a tenth of a second

/** Less than a card plays on with a chain that is loaded anew. */
constexpr int levelsTravelMs = 16;
constexpr int readbackMs = 8;

int numScopes = 0, numLoads = 0, numAwaited = 0;
bool anyHasFallen = false, isSilencing = false;

/** What the units were sent last, by unit, channel, bus and side. The channels there may be made anew. */
std::map<std::tuple<std::uint64_t, unsigned, unsigned, unsigned>, float> sent;

/** Channels of units that have been silenced for their plug-ins. */
std::set<std::pair<std::uint64_t, unsigned>> silenced;

/** Whether there have been plug-ins on the way, by the channel's identifier and its bus: the tree may lose it. */
std::map<std::pair<std::uint32_t, unsigned>, bool> waiting;

void sendAllThat (bool (*isReady) (CMxChannel&, unsigned bus, bool metPlugIns))
{
    for (const auto& [place, metPlugIns] : std::map (waiting))
    {
        const auto [id, bus] = place;
        auto* channel = dynamic_cast<CMxChannel*> (DMixer::FindObject (id));
        if (channel != nullptr && ! isReady (*channel, bus, metPlugIns))
            continue;
        waiting.erase (place);
        if (channel != nullptr)
            channel->FeedBusLevels (bus);
    }
}

/** True when a level must not rise yet. */
bool holds (CMxChannel& channel, const StLevelsRiseLater::Place& place)
{
    const std::pair key (channel.GetObjectID(), place.bus);
    const bool wasSilenced = silenced.count ({ place.unit, place.channel }) > 0;
    if (numScopes == 0 && ! wasSilenced)
        return waiting.count (key) > 0;
    waiting[key] |= wasSilenced || channel.MeetsPlugIns (place.bus);
    return true;
}

/** All that still waits, unless something else has been loaded meanwhile. Timers may come early after a long load. */
void releaseAt (double due, int load)
{
    if (load != numLoads || numAwaited > 0) // the last of them begins it anew
        return;
    if (const auto left = due - juce::Time::getMillisecondCounterHiRes(); left > 0)
        return juce::Timer::callAfterDelay ((int) std::ceil (left), [=] { releaseAt (due, load); });
    silenced.clear();
    sendAllThat ([] (CMxChannel&, unsigned, bool) { return true; });
}

void silence (CMxChannel& channel)
{
    channel.FeedBusLevels (0);
    for (const auto& send : kChannelSends)
        channel.FeedBusLevels (send.bus);
}
} // namespace

StLevelsRiseLater::StLevelsRiseLater() { ++numScopes; }

StLevelsRiseLater::~StLevelsRiseLater()
{
    if (--numScopes > 0)
        return;
    sendAllThat ([] (CMxChannel& channel, unsigned bus, bool metPlugIns)
                 { return ! metPlugIns && ! channel.MeetsPlugIns (bus); });
    if (waiting.empty() && silenced.empty())
        return;

    const ChainWiring::StLater later;
    ChainWiring::get().whenDone (
        [load = ++numLoads] { releaseAt (juce::Time::getMillisecondCounterHiRes() + plugInsMoveMs, load); });
}

float StLevelsRiseLater::limit (CMxChannel& channel, const Place& place, float level)
{
    float& last =
        sent.try_emplace ({ place.unit, place.channel, place.bus, place.side }, level).first->second;
    if (isSilencing)
    {
        silenced.insert ({ place.unit, place.channel });
        level = 0;
    }
    else if (level > std::max (last, 0.0f) && holds (channel, place))
    {
        level = last;
    }
    anyHasFallen |= level < last && (isSilencing || (numScopes > 0 && channel.MeetsPlugIns (place.bus)));
    return last = level;
}

void StLevelsRiseLater::isSet (const Place& place, float level)
{
    sent[{ place.unit, place.channel, place.bus, place.side }] = level;
}

void StLevelsRiseLater::awaitPlugIn (CMxChannel& channel, unsigned bus)
{
    const StLevelsRiseLater plugInFirst;
    waiting[{ channel.GetObjectID(), bus }] = true;
}

bool StLevelsRiseLater::isAwaited (CMxChannel& channel, unsigned bus)
{
    return waiting.count ({ channel.GetObjectID(), bus }) > 0;
}

StLevelsRiseLater::StAwaited::StAwaited() { ++numAwaited; }

StLevelsRiseLater::StAwaited::~StAwaited()
{
    if (--numAwaited == 0)
        const StLevelsRiseLater begin;
}

void StLevelsRiseLater::silencePlugIns()
{
    {
        const juce::ScopedValueSetter<bool> silencing (isSilencing, true);
        for (auto* mixer : Mixers::all())
        {
            for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
                if (input->HasPlugIns())
                    silence (*input);
            for (auto* aux : TypedChildren<CMxAuxBus> (*mixer, kAuxBus))
                if (aux->HasInserts())
                    silence (*aux);
        }
    }
    waitForFallen();
}

void StLevelsRiseLater::waitForFallen()
{
    if (! std::exchange (anyHasFallen, false))
        return;
    // A unit takes some settings at a time. The driver hands on the next ones when it is read; what was gathered leaves
    // before the first question.
    const auto readUnits = []
    {
        for (auto* mixer : Mixers::all())
            if (auto* unit = DMixer::GetZTK2Info(); unit != nullptr && mixer->IsOnline())
            {
                std::uint32_t word = 0;
                unit->GetMixerReadback (mixer->GetDeviceHwID(), 1, 0, &word);
            }
    };
    readUnits();
    for (int waited = 0; waited < levelsTravelMs; waited += readbackMs)
    {
        juce::Thread::sleep (readbackMs);
        readUnits();
    }
}
