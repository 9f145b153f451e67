#pragma once

#include "client/MxClnt_Application.h"
#include "client/MxClnt_Places.h"

/** Whether all is known of the units' inputs, which is nearly all there is to know, so that it can go along with the units
    to new places instead of being read anew.

    After a whole load it is. From then on the mixer tells each new order in the moment from which on it means its paths by
    it, while everybody here still knows the places in the last tree.
*/
class MxClnt_KnownInputs
{
public:
    explicit MxClnt_KnownInputs (MxClnt_Application&);

    /** Whether they stay known when units change places. */
    bool outliveChanges() const { return areComplete && places.areKnown(); }

    /** Whether they go along into the mixer's order, or into that of a tree. */
    bool canStay() const { return canStay (places); }
    bool canStay (const MxClnt_Places& order) const;

    void takePlaces (const juce::var& mixersInOrder, bool isLoading);
    /** The load of a new tree has begun. When it has no inputs, what is known of them moves to their new places. */
    void takeTree (bool hasInputs, int load);
    void loadHasEnded (int load);

    /** Some values have been asked for anew: as long as they are on their way, not all is known. */
    void await();
    /** All of them have to be read again. */
    void forget();
    /** For a mixer that is lost. */
    void reset();

    /** How a path that the mixer means now is called in the tree that everybody here knows; empty when it isn't there. */
    juce::String getPathHere (const juce::String& path) const;

private:
    MxClnt_ApplicationRef appRef;
    MxClnt_Places places, placesInTree; ///< the mixer's are unknown when it doesn't tell
    bool areComplete = false;
    int wholeLoad = 0; ///< at whose end they are
    int numAwaited = 0;
    bool willAsk = false;
    const std::shared_ptr<const bool> life = std::make_shared<bool> (true);
};
