#pragma once

#include "ZTToolkit.h"

#include <cstdint>
#include <memory>
#include <vector>

class CMxMixer;
class CMxRoot;

/** Who gets which mix when units come.

    A unit that has no mixer takes one that was prepared and never had a unit, else that of the unit that went last,
    else a new one. So a single mix follows its user from one studio to the next. The absent unit's mix is put aside,
    whole.

    When that unit returns, it takes its old mixer, with all that was changed meanwhile. If another unit has that one
    now, it gets a new mixer with the mix that was put aside. It never takes anybody else's.

    Phantom power stays on only where a unit had it before. For all others the user is asked.
*/
class UnitArrivals
{
public:
    explicit UnitArrivals (CMxRoot& r) : root (r) {}

    /** Gives a mixer to each of these units that has none. */
    void take (std::vector<std::uint64_t> units);

    /** What was put aside belongs to the session, and is saved with it. */
    void toXml (juce::XmlElement& mixerTree) const;
    /** Takes over what a session has put aside, when its mixers are there. */
    void fromXml (const juce::XmlElement& mixerTree);

private:
    struct Aside
    {
        std::uint64_t unit;
        std::uint32_t mixer; ///< the one that it had, by "kPropObjectID"
        std::unique_ptr<juce::XmlElement> mix;
    };

    void take (std::uint64_t unit);
    void putAside (CMxMixer&);
    Aside* findAside (std::uint64_t unit);
    void forget (std::uint64_t unit);

    CMxMixer* findMixerFor (std::uint64_t unit);
    bool canTake (CMxMixer&, std::uint64_t unit);
    void give (CMxMixer&, std::uint64_t unit, const juce::XmlElement* ownMix);

    CMxRoot& root;
    std::vector<Aside> asides; ///< the latest last
};
