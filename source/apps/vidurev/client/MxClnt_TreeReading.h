#pragma once

#include "client/MxClnt_KnownInputs.h"
#include "client/MxClnt_LateSets.h"
#include "client/ZTClnt_ChangedValueCache.h"

/** How far the mixer's tree is known here.

    It is asked for after each connection, and whenever the mixer is ready again. When it has come it is taken: everybody
    follows their paths anew. That begins a load, which ends when the last first value is there. More may change at any
    time; then another tree is asked for, and only the newest load has an end.
*/
class MxClnt_TreeReading
{
public:
    explicit MxClnt_TreeReading (MxClnt_Application&);

    void connectionHasChanged (bool isThere);
    void connectionIsLost();

    /** What a state of the mixer asks for. */
    enum class Answer
    {
        nothing,
        showMixer,
        showMixerAndRead,
        showNoMixer
    };
    Answer takeState (int state);
    void takePlaces (const juce::var& mixersInOrder);

    void hasBeenAsked() { ++numComing; }
    void hasCome();
    bool isComing() const { return numComing > 0; }

    /** Whether the next tree can do without the inputs: what is known of them goes along with their units. */
    bool canInputsStay() const { return inputs.canStay(); }
    /** False for a tree without inputs when more has changed since it was asked for. */
    bool canTake (const juce::var& tree, bool hasInputs);

    /** Nobody hears of changes until the load ends. Answers its number. */
    int beginLoad();
    /** The paths are those of the new tree. */
    void pathsAreKnown (bool hasInputs);

    /** The tree is being taken as long as it lives. */
    class StTaking : juce::ScopedValueSetter<int>
    {
    public:
        StTaking (MxClnt_TreeReading& r, bool hasInputs)
            : ScopedValueSetter (r.taken, hasInputs ? all : allButInputs)
        {
        }
    };
    /** Whether the inputs are still followed, and have their values, while all other paths are added anew. */
    bool areInputsStaying() const { return taken == allButInputs; }

    /** False when that load is not the newest one. */
    bool endLoad (int load);
    /** What has kept the changes back; its end tells everybody of them. */
    std::unique_ptr<ZTClnt_ChangedValueCache> takeChanges() { return std::move (changes); }

    /** Some values of inputs have been asked for anew. */
    void awaitInputs() { inputs.await(); }

    /** How a path that the mixer means now is called in the tree that everybody here knows; empty when it isn't there. */
    juce::String getPathHere (const juce::String& path) const { return inputs.getPathHere (path); }

    /** True when nobody can tell what the path leads to at the mixer: the value is sent later, or is for nobody. */
    bool putsOff (const juce::String& path, const juce::var& value);
    void sendLater (const juce::String& path, const juce::var& value) { lateSets.add (path, value); }
    /** What can be sent now, with its present paths. */
    std::map<juce::String, juce::var> takeLateSets();

private:
    enum Taken
    {
        nothing,
        all,
        allButInputs
    };

    /** What the mixer's next state means. */
    enum class NextState
    {
        news,
        ofConnection, ///< the tree has been asked for after it
        afterUnload   ///< it tells whether units only change places
    };

    MxClnt_KnownInputs inputs;
    MxClnt_LateSets lateSets;
    NextState nextState = NextState::news;
    int numComing = 0; ///< trees that were asked for on this connection
    int taken = nothing;
    int currentLoad = 0;
    std::unique_ptr<ZTClnt_ChangedValueCache> changes; ///< exists during a load
};
