#pragma once

#include "engine/channels/UnitProgress.h"
#include "engine/plugins/ChainWiring.h"
#include "engine/plugins/PlugInMoves.h"

#include <map>
#include <optional>
#include <set>

/** Plug-ins that come, go or get other settings, on their way to where the mix wants them. MixOnItsWay says when it is their
    turn, and lets nothing rise that waits for them.

    They are in place once their chains are wired and their settings have passed, and then need a moment to move there.
*/
class PlugInsOnTheirWay
{
public:
    using Channels = PlugInMoves::Channels;

    explicit PlugInsOnTheirWay (const UnitProgress& progress) : units (progress) {}

    //==================================================================================================================
    /** Rows that are taken apart from now on stay as they are at the units. */
    void changeBegins();
    bool keepsChains() const { return chains.has_value(); }

    /** A row of the channel changes, in front of an aux or behind its own inputs. */
    void move (std::uint64_t unit, unsigned channel, bool ofAux);

    /** Answers in which channels they can meet others at their loudest, and so have to move unheard. */
    Channels changeEnds (bool doSourcesMove);

    /** It is their turn. Somebody may wait for them although none has moved. */
    void wire (bool areAwaited);

    /** DSPs that stood still so long may have lost theirs. */
    void mayBeLostAt (std::uint64_t unit) { late.insert (unit); }

    //==================================================================================================================
    /** To be called when all have passed on what they are set to. True when that is news. */
    bool haveSettingsPassed();
    /** The DSPs have their settings once the unit has come that far. */
    void awaitSettings (UnitProgress::Mark mark) { settings = mark; }
    void followSettings();

    /** True once: from then on nobody waits for them any more. */
    bool haveArrived();

    bool isAny() const { return ! moving.empty() || ! late.empty(); }
    /** Until then nothing rises in a change. */
    bool areOnTheirWay() const { return moves.arePlugIns(); }
    const Channels& channels() const { return moving; }
    bool areAuxes() const { return doAuxesMove; }

    //==================================================================================================================
    /** A chain is wired for one channel or two, whose takes want to hear it in front of its inserts or behind them. Answers
        whether they do so in front: they stay there as long as plug-ins are on their way. */
    bool wireTakes (std::uint64_t unit, unsigned channel, int numChannels, bool areInFront);

private:
    friend class StAwaitedPlugIn;

    void await();
    void areWired (int wiring);
    bool bringBack();
    bool moveSendPoints();

    const UnitProgress& units;
    std::optional<ChainWiring::StLater> chains; ///< until it is their turn
    std::optional<PlugInsThen> then;            ///< when the change began
    PlugInMoves moves;                          ///< that haven't arrived
    Channels moving;
    bool doAuxesMove = false;
    std::set<std::uint64_t> late;
    bool haveTriedAgain = false;

    int numComing = 0, numWirings = 0;
    std::optional<double> arrival;              ///< unset while chains are wired
    bool areSettingsKept = false;               ///< since they were wired
    std::optional<UnitProgress::Mark> settings; ///< behind them, until the DSPs have taken them

    std::map<std::pair<std::uint64_t, unsigned>, int>
        takesInFront; ///< how many channels the chain has; 0 is behind
    bool doTakesMove = false;
};

/** A plug-in that is still to come. As long as one exists, nothing rises that waits for plug-ins. */
class StAwaitedPlugIn
{
public:
    StAwaitedPlugIn();
    ~StAwaitedPlugIn();

private:
    JUCE_DECLARE_NON_COPYABLE (StAwaitedPlugIn)
};
