#pragma once

#include "ZTToolkit.h"

#include <cstdint>
#include <vector>

class CMxInput;

/** While a session loads or a unit takes over another one's mix, phantom power is not switched on; when that ends, the
    user is asked for each input.

    Scopes nest, the outermost one asks. The questions come one after the other, in the order of the tree, and
    hold nothing up. An input without an answer stays off.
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

private:
    const Reason reason;
    std::vector<std::uint32_t> m_requested; ///< object identifiers
    static St48VPower* s48VPower;

    JUCE_DECLARE_NON_COPYABLE (St48VPower)
};
