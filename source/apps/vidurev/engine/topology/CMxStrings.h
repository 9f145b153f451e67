#pragma once

#include "interface/ZTK2Models.h"
#include "ZTToolkit.h"

/** The names of the sync outputs of each model, entered by the models themselves. */
class CMxStrings
{
public:
    /** An output that has names keeps them. */
    static void addSynchOutName (eMixerTypeId, bool stereo, int synchOut, const char* longName,
                                 const char* shortName);

    /** Empty for an output without a name, "<uninitialized>" before any model exists. */
    static juce::String synchOut (eMixerTypeId, bool stereo, int synchOut, bool shortName);
};
