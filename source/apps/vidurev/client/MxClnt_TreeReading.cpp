#include "client/MxClnt_TreeReading.h"

#include "client/MxClnt_Paths.h"

namespace
{
enum MixerState
{
    kMixerReady = 1,
    kMixerUnloaded = 3,
    kMixerOrderChanged = 4
};
} // namespace

MxClnt_TreeReading::MxClnt_TreeReading (MxClnt_Application& app) : inputs (app), lateSets (app) {}

void MxClnt_TreeReading::connectionHasChanged (bool isThere)
{
    numComing = 0;
    nextState = isThere ? NextState::ofConnection : NextState::news;
}

void MxClnt_TreeReading::connectionIsLost()
{
    ++currentLoad; // half a load is not what the next connection's marker ends
    if (nextState == NextState::afterUnload)
        nextState = NextState::news;
    inputs.reset();
    lateSets.forget();
}

MxClnt_TreeReading::Answer MxClnt_TreeReading::takeState (int state)
{
    const auto expected = std::exchange (nextState, NextState::news);

    switch (state)
    {
        case kMixerReady:
            return expected == NextState::ofConnection ? Answer::showMixer : Answer::showMixerAndRead;

        case kMixerOrderChanged:
            return Answer::nothing;

        case kMixerUnloaded:
            if (! inputs.outliveChanges())
                return Answer::showNoMixer;

            nextState = NextState::afterUnload;
            return Answer::nothing;

        default: // busy with other mixers than before; it says so when it has done
            inputs.forget();
            return expected == NextState::afterUnload ? Answer::showNoMixer : Answer::nothing;
    }
}

void MxClnt_TreeReading::takePlaces (const juce::var& mixersInOrder)
{
    inputs.takePlaces (mixersInOrder, changes != nullptr);
}

void MxClnt_TreeReading::hasCome()
{
    if (nextState == NextState::ofConnection)
        nextState = NextState::news;
    numComing = std::max (0, numComing - 1);
}

bool MxClnt_TreeReading::canTake (const juce::var& tree, bool hasInputs)
{
    if (hasInputs || inputs.canStay (MxClnt_Paths::ReadPlaces (tree)))
        return true;

    inputs.forget();
    return false;
}

int MxClnt_TreeReading::beginLoad()
{
    if (changes == nullptr)
        changes = std::make_unique<ZTClnt_ChangedValueCache>();

    return ++currentLoad;
}

void MxClnt_TreeReading::pathsAreKnown (bool hasInputs)
{
    inputs.takeTree (hasInputs, currentLoad);
    lateSets.placesAreKnown();
}

bool MxClnt_TreeReading::endLoad (int load)
{
    if (load != currentLoad || changes == nullptr)
        return false;

    inputs.loadHasEnded (load);
    return true;
}

/** Units may have changed places since the last tree: a fader that is held then would move another unit's. */
bool MxClnt_TreeReading::putsOff (const juce::String& path, const juce::var& value)
{
    if (! path.startsWith ("/devices/") || (! isComing() && taken == nothing))
        return false;

    // gestures that end with the old tree have its numbers, and the new one's paths
    const bool hasMeaning = taken == nothing || lateSets.isForMonitor (path);
    if (hasMeaning && ! isComing())
        return false;
    if (hasMeaning)
        lateSets.add (path, value);
    return true;
}

std::map<juce::String, juce::var> MxClnt_TreeReading::takeLateSets()
{
    return isComing() ? std::map<juce::String, juce::var>() : lateSets.take();
}
