#pragma once

#include "ZTToolkit.h"

/** This user's identity in the network protocol, the same in every program and every run. */
class Ntwk_ID
{
public:
    /** Reads the identity, or makes one when there is none yet. */
    static void intialize();

    static const juce::String& get() { return sID; }

private:
    static juce::String sID;
};
