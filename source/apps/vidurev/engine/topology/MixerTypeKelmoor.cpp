/*
 * Makes headphone outputs answer as alternate monitor 2.
 */
#include "engine/topology/MixerTypeKelmoor.h"

#include "engine/buses/CMxOutput.h"

int MixerTypeKelmoor::SupportsAltMonEnabled (CMxOutput* output) const
{
    // Clearing the lowest bit lets two neighbouring sync-outs match; a null output gets the base
    // answer.
    const bool isHeadphone = output != nullptr && (output->GetInt (kPropSynchOut) & ~1) == kSyncOutHeadphone;
    return isHeadphone ? 2 : SupportsAltMon (output);
}
