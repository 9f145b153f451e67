#pragma once

#include "ZTToolkit.h"

#include <cstdint>
#include <memory>
#include <vector>

class CMxMixer;
class CMxRoot;

/** Who plays which mix: when units come, and when a session is loaded.

    A unit that has no mix takes one that was prepared and never had a unit, else that of the unit that went last, else a
    new one. So a single mix follows its user from one studio to the next. The absent unit's mix is put aside, whole.

    When that unit returns, it takes the mixer that it had, with all that was changed meanwhile; if there is anything, what was put
    aside goes to the modified sessions. If another unit has that mixer now, it gets a new one with the mix that was put aside.
    It never takes anybody else's.

    A session replaces the mixes and what was put aside. The units that are on choose among its mixes as if they came just
    then, and what a stand-in takes is put aside as it was saved.

    The microphones stay where they are. A unit that returns has the phantom power of its own mix, whoever has played it meanwhile;
    St48VPower knows who may have it.
*/
class UnitArrivals
{
public:
    /** The mix of an absent unit whose mixer another one has. */
    struct Aside
    {
        std::uint64_t unit;
        std::uint32_t mixer; ///< the one that it had, by "kPropObjectID"; in a session, its place there
        std::unique_ptr<juce::XmlElement> mix;
    };
    using Asides = std::vector<Aside>; ///< the latest last

    explicit UnitArrivals (CMxRoot& r) : root (r) {}

    /** Gives a mixer to each of these units that has none. */
    void take (std::vector<std::uint64_t> units);

    /** Writes into a session which unit plays each of its mixes. The answer is what it has put aside then. */
    Asides settle (juce::XmlElement& mixerTree) const;
    /** Replaces what was put aside, when the session is loaded. */
    void keep (Asides, const std::vector<CMxMixer*>& mixersOfSession);

    /** Whether the mix of that unit, absent or not, wants power for the microphone at that socket. Of a unit that has none yet,
        nobody has said that it doesn't. */
    bool wantsPhantomPower (std::uint64_t unit, int socket) const;

    /** What was put aside belongs to the session, and is saved with it. */
    void toXml (juce::XmlElement& mixerTree) const;

private:
    /** A mixer of the tree, or one of a session. */
    struct Mix
    {
        std::uint64_t unit; ///< whose it is, 0 or a makeshift one when it never had any
        int type, place;
        bool isFree;              ///< for the unit that chooses
        bool isItsOwnNow = false; ///< whether that unit stands in for the absent one already
    };
    /** The rule for a unit that has no mix of its own. The answer is an index, or -1 for a new one. */
    static int choose (const std::vector<Mix>&, int type);

    void take (std::uint64_t unit);
    void settleMonitorLevel (std::uint64_t unit);
    void putAside (CMxMixer&);
    CMxMixer* findMixerFor (std::uint64_t unit);
    bool canTake (CMxMixer&, std::uint64_t unit);
    void give (CMxMixer&, std::uint64_t unit, const juce::XmlElement* ownMix);

    void settle (CMxMixer&, juce::XmlElement& mixerTree, Asides&) const;
    bool standsInFor (const CMxMixer&, std::uint64_t unit) const;

    CMxRoot& root;
    Asides asides;
};
