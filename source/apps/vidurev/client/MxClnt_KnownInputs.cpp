#include "client/MxClnt_KnownInputs.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"

MxClnt_KnownInputs::MxClnt_KnownInputs (MxClnt_Application& app) : appRef (app) {}

bool MxClnt_KnownInputs::canStay (const MxClnt_Places& order) const
{
    if (! areComplete || ! order.areNewOrderOf (placesInTree))
        return false;

    const auto& mixers = order.getMixers();

    for (int place = 0; place < static_cast<int> (mixers.size()); ++place)
        if (const auto before = placesInTree.find (mixers[size_t (place)]);
            before != place && ! appRef.GetMixer()->HaveSameInputs (place, before))
            return false;

    return true;
}

void MxClnt_KnownInputs::takePlaces (const juce::var& mixersInOrder, bool isLoading)
{
    std::vector<int> order;

    if (const auto* list = mixersInOrder.getArray())
        for (auto& mixer : *list)
            order.push_back (mixer);

    places = MxClnt_Places (std::move (order));

    // values that are on their way may have been read in either order, and what follows from a link waits for the load's end
    const auto isAllThere = areComplete && numAwaited == 0 && ! isLoading;

    if (! places.areKnown() || (! isAllThere && places != placesInTree))
        forget();
}

void MxClnt_KnownInputs::takeTree (bool hasInputs, int load)
{
    const auto before = std::exchange (placesInTree, appRef.GetMixerPaths()->GetPlaces());

    if (! hasInputs)
        return appRef.GetMixer()->MoveInputs (before, placesInTree);

    areComplete = false;
    wholeLoad = load;
}

void MxClnt_KnownInputs::loadHasEnded (int load) { areComplete = areComplete || load == wholeLoad; }

void MxClnt_KnownInputs::await()
{
    if (places != placesInTree)
        return forget(); // the mixer takes the question for one about another unit

    if (std::exchange (willAsk, true))
        return;

    // the questions themselves may leave together at the end of what goes on now
    ++numAwaited;
    juce::MessageManager::callAsync (
        [this, alive = std::weak_ptr<const bool> (life)]
        {
            if (alive.expired())
                return;

            willAsk = false;

            if (! appRef.GetMixerClient()->callWhenCaughtUp ([this] { --numAwaited; }))
                numAwaited = 0;
        });
}

void MxClnt_KnownInputs::forget()
{
    areComplete = false;
    wholeLoad = 0;
}

void MxClnt_KnownInputs::reset()
{
    forget();
    places = {};
    numAwaited = 0;
}

juce::String MxClnt_KnownInputs::getPathHere (const juce::String& path) const
{
    return places != placesInTree && places.areNewOrderOf (placesInTree)
               ? places.findPath (path, placesInTree)
               : path;
}
