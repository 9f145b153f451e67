#pragma once

#include "engine/model/CMxBase.h"

#include <functional>
#include <vector>

/** The one undo history of the mixer.

    Clients reach it through two properties of the root: "kPropUndoRedo", a counter that goes up with every
    step and is set one back to undo and one forward to redo, and "kPropUndoRecording", which gathers all
    changes in one step while it is true. Message thread only.
*/
class CMxUndoManager : public juce::UndoManager, public CMxBase
{
public:
    CMxUndoManager();
    ~CMxUndoManager() override;

    /** Performs the action and keeps it. */
    void AddUndoableAction (std::unique_ptr<juce::UndoableAction>);
    /** The same with several that are one step. Null ones are left out. */
    void AddUndoableActions (std::vector<std::unique_ptr<juce::UndoableAction>>);

    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;

private:
    DMixer::Status undoOrRedo (int newState);
    void setRecording (bool on);
    void countStep();

    /** A client that goes away while it records would leave all later changes in one step. */
    void endAbandonedRecording();
    bool isRecording() const;

    /** Clients may set the counter to any number, so it goes round at the ends. */
    int stateAfter (int steps) const
    {
        return static_cast<int> (static_cast<unsigned> (state) + static_cast<unsigned> (steps));
    }

    int state = 0;
    bool recording = false;
    std::function<bool()> recordingClientHasGone; ///< null while no client records

    JUCE_DECLARE_NON_COPYABLE (CMxUndoManager)
};
