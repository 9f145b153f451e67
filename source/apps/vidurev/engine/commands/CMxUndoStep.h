#pragma once

#include "engine/model/CMxUndoableProperty.h"

#include <memory>
#include <optional>
#include <set>
#include <vector>

/** What one gesture has changed, as one entry of the history.

    While it is open, others may change the same things and end their steps first. Those then take their places before this
    one, so that all steps together lead back to where everything began.
*/
class CMxUndoStep : public juce::UndoableAction
{
public:
    using Actions = std::vector<std::unique_ptr<juce::UndoableAction>>;

    /** What a hand takes for one thing, named by its place and the level: a level and its position on the fader, and a
        setting of a monitor or cue, which all units share. */
    using Control = std::pair<juce::String, DMixer::Property>;

    /** What the step that went back or forward last has moved. Each history has one. */
    struct Moved
    {
        const CMxUndoStep* step = nullptr;
        CMxUndoableProperty::Changes targets; ///< as records of where to

        /** The value that stands there now. A pair shows that of its left channel; the right one's own comes back when the two
            are taken apart. */
        juce::var Read (const CMxUndoableProperty::Target&) const;
    };

    explicit CMxUndoStep (Moved& ofHistory) : moved (ofHistory) {}

    /** Performs the action and keeps it, merged with the last one where that is possible. */
    void Add (std::unique_ptr<juce::UndoableAction>);

    /** Whether there is nothing to take back: no change, or everything has ended where it began. */
    bool IsVoid() const;

    /** Whether going back or forward over it would interrupt a program that records. */
    bool InterruptsRecordings() const;

    /** The other step ends while this one is open. */
    void LetPass (CMxUndoStep& ended);

    /** Whether others change something in an object that this step has changed as a whole, or around it. */
    bool Overlaps (const Actions& others) const;
    /** Whether this step has changed the object, or one around it, as a whole. */
    bool HasChangedWhole (const juce::String& path) const;

    /** Adds the changes of single properties in an object and below it. Of two with the same target, the earlier stays. */
    void CollectChanges (const juce::String& path, CMxUndoableProperty::Changes&);

    /** Exists while others go through the history: this step, which is open, then starts from what they have left. */
    class StFollow
    {
    public:
        explicit StFollow (CMxUndoStep&);
        ~StFollow();

    private:
        CMxUndoStep& step;
        /** Of each change. What the step has changed as a whole afterwards goes back to before that, whatever it is now. */
        std::vector<std::optional<juce::var>> before;
        JUCE_DECLARE_NON_COPYABLE (StFollow)
    };

    /** After that: objects that this step has changed as a whole will go back to how they were left, too. */
    void FollowObjects();

    /** Does nothing the first time, when the step joins the history. */
    bool perform() override;
    bool undo() override;
    int getSizeInUnits() override;

private:
    template <typename Function>
    void ForEachChange (Function&&);
    void NoteTouched (juce::UndoableAction&);
    void AddInFront (std::unique_ptr<CMxUndoableProperty>);

    /** Of the objects that were changed as a whole. */
    static juce::StringArray GetPlaces (Actions::const_iterator first, Actions::const_iterator end);
    static juce::StringArray GetPlaces (const Actions& all) { return GetPlaces (all.begin(), all.end()); }
    static bool IsInOneOf (const juce::StringArray& places, const juce::String& path);

    Moved& moved;
    Actions actions;
    std::map<Control, std::set<CMxUndoableProperty::Target>> touched; ///< while it is open
    bool isJoining = true;
};
