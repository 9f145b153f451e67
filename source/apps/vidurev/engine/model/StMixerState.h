#pragma once

#include "ZTToolkit.h"

/** The values of the root's kPropMixerState. */
enum EMixerState
{
    kMixerStateCleared = 0, ///< the tree has just been cleared
    kMixerStateReady = 1,
    kMixerStateBuilding = 2,    ///< mixers are being built, added, removed or assigned to devices
    kMixerStateUnloaded = 3,    ///< clients treat the engine as disconnected
    kMixerStateOrderChanged = 4 ///< the same mixers in another order
};

/** Publishes what a long operation does to the tree. The end of the outermost guard makes the engine ready
    again. */
class StMixerState
{
public:
    StMixerState();
    virtual ~StMixerState();

    /** Sets the state and has the server send its queued updates at once. */
    void SetMixerState (int state);

    JUCE_DECLARE_NON_COPYABLE (StMixerState)
};
