#pragma once

#include "interface/ZTK2Records.h"
#include <string>

/** What a card says about itself, and what follows from it. */
struct PcieCardInfo
{
    uint32_t fpgaRevision = 0;
    uint32_t descriptor = 0; // 0 for cards of the old format
    char serial[16] = {};

    ZTK2DeviceType type = 0; // -1 offline, 0 not recognised
    uint32_t revision = 0;
    uint32_t numDSPs = 0;
};

namespace PcieModels
{
/** Works out type, revision and DSP count from the fields above them. */
void identify (PcieCardInfo& card);

/** The product's name. */
std::string name (const PcieCardInfo& card);

/** How many DSPs a card of the old format has; 0 for an unknown model. */
uint32_t numDSPsOfOldCard (uint32_t fpgaRevision);
} // namespace PcieModels
