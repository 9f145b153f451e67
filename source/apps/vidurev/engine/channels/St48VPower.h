#pragma once

#include "ZTToolkit.h"

#include <cstdint>
#include <utility>
#include <vector>

class CMxInput;

/** Phantom power, which ruins some microphones: one has it only when somebody has given it to this very one.

    Mixes move between units and take their strips along. The list of those who were given it, by unit and socket, doesn't, and
    what isn't in it is never switched on at a unit. A press puts a microphone there, at a console or by a script, the unit's own
    switch, a yes to the question, undo and redo; so does the state with which the program starts. It leaves when somebody
    switches it off, and when no mix wants it on any more.

    While a scope lives, a session loads or a unit takes over a mix. What is switched in between is nobody's word, so the list
    stands as it was before. Who isn't in it and should have power stays off; when the scope ends, the user is asked for each.

    Scopes nest, the outermost one asks. The questions come one after the other, in the order of the tree, and
    hold nothing up. Where nobody could see them they wait for a console. An input without an answer stays off, but
    sessions keep what it was loaded with.
*/
class St48VPower
{
public:
    enum class Reason
    {
        session,
        otherUnit
    };

    explicit St48VPower (Reason = Reason::session);
    ~St48VPower();

    static bool isActive() { return s48VPower != nullptr; }
    static void set48VPowerLater (const CMxInput&);

    /** Of a pair, both microphones. */
    static bool isGiven (CMxInput&);
    static bool isGiven (std::uint64_t unit, int socket);

    /** The input's power has been switched. That is somebody's word for its microphones, unless a scope lives. */
    static void wasSwitched (CMxInput&, bool on);

    /** The program's start takes its session's word. */
    static void giveAsSaved (std::uint64_t unit, int socket);

    /** Nobody has been given any more what no mix wants. */
    static void keepWanted();

    /** The mixers have gone, and the program with them. */
    static void forgetAll();

    /** Call it now and then: asks what has waited for a console. */
    static void askWhatWaits();

    /** Somebody has switched the input's power, linked it or taken its pair apart, so there is nothing to ask any more. */
    static void wasChanged (const CMxInput&);

    /** While one lives, a whole session is saved. */
    class StSaving
    {
    public:
        StSaving() : before (std::exchange (active, true)) {}
        ~StSaving() { active = before; }

    private:
        friend class St48VPower;
        static inline bool active = false;
        const bool before;
    };

    /** In a session that is saved, says what the input was loaded with while there is no answer. */
    static void writeUnanswered (CMxInput&, juce::XmlElement& power);

    /** The same in the saved mix of a unit that is away. */
    static void markUnanswered (juce::XmlElement& power);

    /** Whether a saved "on" is one that nobody has agreed to. */
    static bool isUnanswered (const juce::XmlElement& power);

    /** The program's start asks nobody what its session says. True when that had no answer yet: then it says "off". */
    static bool takeUnanswered (juce::XmlElement& power);

private:
    const Reason reason;
    std::vector<std::uint32_t> m_requested; ///< object identifiers
    static St48VPower* s48VPower;

    JUCE_DECLARE_NON_COPYABLE (St48VPower)
};
