#include "engine/plugins/PlugInsOnTheirWay.h"

#include "device-info/CZTK2Info.h"
#include "device-info/StSettingsTogether.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/plugins/CMxPluginHelper.h"
#include "engine/plugins/KeptPlaces.h"
#include "engine/root/DMixer.h"

namespace
{
constexpr int moveMs = 150;        ///< they glide to new settings, most within a tenth of a second
constexpr int roundMs = 15;        ///< in which a unit says that it has taken all
constexpr int longestWayMs = 2000; ///< for those that don't say they have passed on their settings

double now() { return juce::Time::getMillisecondCounterHiRes(); }
} // namespace

void PlugInsOnTheirWay::changeBegins()
{
    then.emplace();
    if (! chains)
        chains.emplace();
}

void PlugInsOnTheirWay::move (std::uint64_t unit, unsigned channel, bool ofAux)
{
    if (! then) // a hand at one of them
        return;
    moving.insert ({ unit, channel });
    doAuxesMove |= ofAux;
}

/** Plug-ins, links and sources change places each at a pace of their own, and nobody knows what a plug-in's settings do to its
    level. What moves alone, or side by side, stays between the old mix and the new one. */
PlugInsOnTheirWay::Channels PlugInsOnTheirWay::changeEnds (bool doSourcesMove)
{
    doTakesMove = false;
    moves.add (then->findMoves());
    then.reset();
    if (moves.arePlugIns())
        for (const auto* changed : { &moves.channels, &moves.turned })
            moving.insert (changed->begin(), changed->end());

    Channels unheard;
    const int numOthers = numComing + doSourcesMove, areTurned = ! moves.turned.empty();
    if (moves.numPlugIns + moves.areLinks + areTurned + numOthers > 1)
        unheard = moves.channels;
    if (areTurned && numOthers > 0)
        unheard.insert (moves.turned.begin(), moves.turned.end());
    return unheard;
}

void PlugInsOnTheirWay::wire (bool areAwaited)
{
    const ChainWiring::StLater later;
    chains.reset();
    {
        const StSettingsTogether inOnePiece; // places on the DSPs are given back
        for (auto* mixer : Mixers::all())
            mixer->ForEachPluginRow ([] (CMxPluginHelper& row) { row.PluginMakeRoom(); });
    }
    if (areAwaited || isAny())
        await();
}

//======================================================================================================================
void PlugInsOnTheirWay::await()
{
    arrival.reset();
    settings.reset();
    ChainWiring::get().whenDone (
        [wiring = ++numWirings]
        {
            if (auto* mix = MixOnItsWay::get())
                mix->getPlugIns().areWired (wiring);
        });
}

void PlugInsOnTheirWay::areWired (int wiring)
{
    if (wiring != numWirings)
        return;
    arrival = now() + longestWayMs;
    areSettingsKept = true;
}

/** On a busy computer that can be long after they were wired. */
bool PlugInsOnTheirWay::haveSettingsPassed()
{
    if (! arrival || ! std::exchange (areSettingsKept, false))
        return false;
    arrival = now() + moveMs;
    return true;
}

void PlugInsOnTheirWay::followSettings()
{
    if (! settings)
        return;
    if (! units.isAnyAwaited (*settings))
        settings.reset();
    arrival = std::max (*arrival, now() + moveMs - roundMs);
}

bool PlugInsOnTheirWay::haveArrived()
{
    const bool areThere =
        numComing == 0 && arrival && now() >= *arrival && ! bringBack() && ! moveSendPoints();
    if (areThere)
    {
        moving.clear();
        doAuxesMove = false;
        late.clear();
        haveTriedAgain = false;
        arrival.reset();
    }
    if (moving.empty())
        moves = {};
    return areThere;
}

/** While DSPs stood still some may have found no place, or have lost it. They try again before anything rises. */
bool PlugInsOnTheirWay::bringBack()
{
    if (std::exchange (haveTriedAgain, true) || DMixer::GetZTK2Info()->NumCrashedDSPs() == 0
        || KeptPlaces::get().getLoads() > 0)
        return false;
    auto wanting = late;
    for (const auto& channel : moving)
        wanting.insert (channel.first);

    bool areAwaited = ! late.empty(); // others may just have brought some back
    const ChainWiring::StLater inOneGo;
    for (const auto unit : wanting)
        if (auto* mixer = Mixers::find (unit); mixer != nullptr && ! units.isLate (unit))
            areAwaited = mixer->PluginRetryFailed ([] { return true; }) || areAwaited;
    if (areAwaited)
        await();
    return areAwaited;
}

//======================================================================================================================
/** Takes that are to hear their plug-ins do so before anything rises. */
bool PlugInsOnTheirWay::moveSendPoints()
{
    const ChainWiring::StLater inOneGo;
    doTakesMove = false;
    for (auto* mixer : Mixers::all())
        mixer->ForEachPluginRow ([this] (CMxPluginHelper& row)
                                 { doTakesMove = row.PluginMoveSendPoint() || doTakesMove; });
    if (doTakesMove)
        await();
    return doTakesMove;
}

bool PlugInsOnTheirWay::wireTakes (std::uint64_t unit, unsigned channel, int numChannels, bool areInFront)
{
    const bool stay = takesInFront[{ unit, channel }] == numChannels && ! moving.empty();
    areInFront = areInFront || (stay && ! doTakesMove);
    for (int side = 0; side < numChannels; ++side)
        takesInFront[{ unit, channel + static_cast<unsigned> (side) }] = areInFront ? numChannels : 0;
    return areInFront;
}

//======================================================================================================================
StAwaitedPlugIn::StAwaitedPlugIn()
{
    if (auto* mix = MixOnItsWay::get())
        ++mix->getPlugIns().numComing;
}

StAwaitedPlugIn::~StAwaitedPlugIn()
{
    if (auto* mix = MixOnItsWay::get(); mix != nullptr && --mix->getPlugIns().numComing == 0)
        const MixOnItsWay::StTogether begin;
}
