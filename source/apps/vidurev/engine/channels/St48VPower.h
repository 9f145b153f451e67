#pragma once

#include "ZTToolkit.h"

#include <cstdint>
#include <vector>

class CMxInput;

/** While a session loads or a unit takes over another one's mix, phantom power is not switched on; when that ends, the
    user is asked for each input.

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

    /** Call it now and then: asks what has waited for a console. */
    static void askWhatWaits();

    /** Somebody has switched the input's power, linked it or taken its pair apart, so there is nothing to ask any more. */
    static void wasChanged (const CMxInput&);

    /** While one lives, a whole session is saved. */
    class StSaving
    {
    public:
        StSaving() { active = true; }
        ~StSaving() { active = false; }

    private:
        friend class St48VPower;
        static inline bool active = false;
    };

    /** In a session that is saved, says what the input was loaded with while there is no answer. */
    static void writeUnanswered (CMxInput&, juce::XmlElement& power);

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
