#pragma once

#include "engine/channels/UnitProgress.h"
#include "engine/plugins/PlugInsOnTheirWay.h"

#include <map>
#include <optional>
#include <set>

class CZTK2Info;

/** The mix on its way from the mixers to the units.

    Every level passes here, and every setting that makes the sound another one. What changes together leaves in three steps:
    first what falls, then what changes places, last what rises. Each begins when the units play the one before. So no mix is
    louder on the way than before or after.

    Values belong to places at a unit, not to the channels that send them: what was said last arrives, whatever has become of
    the channel meanwhile. The root owns the only one. Message thread only.
*/
class MixOnItsWay : private juce::Timer
{
public:
    static MixOnItsWay* get(); ///< null while there is no root

    /** Where a value counts. */
    struct Place
    {
        enum Kind
        {
            setting,     ///< of an input, by its code
            level,       ///< of an input, by the bus and its side
            returnLevel, ///< the same of an aux
            unitSetting  ///< by its code, without a channel
        };

        std::uint64_t unit;
        Kind kind;
        unsigned channel, code, side = 0;

        bool operator<(const Place&) const;
        bool isOfSameBus (const Place&) const;
    };

    /** A value as the unit takes it, and how loud it is among those of its place. Without that it changes places. */
    struct Value
    {
        std::int32_t word;
        std::optional<float> loudness;
        bool isOnPanel = false; ///< the unit has a switch for it
    };
    static Value levelOf (float);

    using Message = std::pair<Place, Value>;
    using Messages = std::vector<Message>;

    /** Answers what the driver says, which can mean an earlier message. */
    int send (const Messages&);
    void sendUnitSetting (std::uint64_t unit, unsigned code, int value);

    /** While one exists, everything that is sent waits, and then changes together: a session, a pasted channel, a step of
        undo. */
    class StTogether
    {
    public:
        StTogether();
        ~StTogether();

    private:
        JUCE_DECLARE_NON_COPYABLE (StTogether)
    };

    //==================================================================================================================
    /** What rises together with them waits until they are in place and have moved there. */
    PlugInsOnTheirWay& getPlugIns() { return plugIns; }

    /** What rises there from now on waits for these plug-ins, too, although it is sent later. */
    void hold (const Place&);

    /** Whether plug-ins keep new settings to themselves: something is still to fall. */
    bool holdsPlugIns() const { return step == falls; }

    /** To be called when all plug-ins have passed on what they are set to. */
    void plugInsHavePassedSettings();

    /** At once, for a channel that plays on while its plug-ins are taken down. */
    void silence (std::uint64_t unit, unsigned channel);

    /** The same until all that changes together is in place. */
    void silenceMeanwhile (std::uint64_t unit, unsigned channel);
    bool doesMuchChange() const { return numScopes > 0; }

    //==================================================================================================================
    /** Behind a setting that has left without passing here. */
    UnitProgress::Mark markSent (std::uint64_t unit);
    bool hasReached (std::uint64_t unit, UnitProgress::Mark);

    /** True while a unit may still report settings from before. */
    bool isAheadOf (std::uint64_t unit) const;

    /** Somebody has changed it at the unit: what comes next is compared with that. */
    void unitHas (const Place&, const Value&);

    /** The unit has just been switched on, and plays nothing. */
    void forget (std::uint64_t unit);

    /** What was on its way to a unit that goes would meet a new one there, with other gains. It gets everything anew when its
        mixer has found it again, and nothing before. */
    void unitHasGone (std::uint64_t unit);
    void unitIsBack (std::uint64_t unit) { gone.erase (unit); }

private:
    enum Step
    {
        falls,
        changesPlaces,
        rises
    };

    struct Waiting
    {
        Value value;
        bool isTogether; ///< with others
        double since;
        UnitProgress::Mark after;  ///< what a hand's value waits for
        std::optional<Value> next; ///< a louder one, for when this has left
    };

    Step stepOf (const Message&) const;
    bool mayLeave (const Place&, const Waiting&) const;
    void askUnits();
    void catchUp (std::uint64_t unit);
    void put (const Place&, const Value&);
    UnitProgress::Mark findLastSetting (const Place&) const;
    bool isChannelBehind (const Place&, const Waiting&) const;
    bool waitsForPlugIns (const Place&) const;
    int sendAllThatMay();
    int leave (const Messages&);
    int sendLevels (CZTK2Info&, Place);
    void note (const Message&);

    void begin();
    bool doSourcesMove() const;
    void goOn();
    void keepGoing();
    void sendStep();
    bool hasStepArrived();
    void timerCallback() override { goOn(); }

    int numScopes = 0;
    Step step = rises; ///< as far as what changes together has come
    UnitProgress::Mark stepSent = 0;

    std::map<Place, Waiting> waiting;
    std::map<Place, Value> sent;
    std::map<std::uint64_t, double> leftLate; ///< when a unit got the last setting that had to wait
    std::set<std::uint64_t> gone;             ///< units
    UnitProgress units;
    std::map<std::pair<std::uint64_t, unsigned>, UnitProgress::Mark> lastSettings; ///< of each channel

    PlugInsOnTheirWay plugIns{ units };
    std::set<Place> held; ///< until they have arrived
};
