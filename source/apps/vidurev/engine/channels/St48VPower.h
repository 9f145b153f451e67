#pragma once

#include "ZTToolkit.h"

#include <cstdint>
#include <vector>

class CMxInput;

/** While a session loads, phantom power is not switched on; when the load ends, the user is asked for each
    input.

    Scopes nest, the outermost one asks. The questions come one after the other, in the order of the tree, and
    hold nothing up. An input without an answer stays off.
*/
class St48VPower
{
public:
    St48VPower();
    ~St48VPower();

    static bool isActive() { return s48VPower != nullptr; }
    static void set48VPowerLater (const CMxInput&);

private:
    std::vector<std::uint32_t> m_requested; ///< object identifiers
    static St48VPower* s48VPower;

    JUCE_DECLARE_NON_COPYABLE (St48VPower)
};
