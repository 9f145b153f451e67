#pragma once

#include "engine/commands/CMxUndoStep.h"
#include "engine/model/CMxBase.h"
#include "engine/model/UndoKeeper.h"
#include "server/tree/ZTSrv_Client.h"

#include <vector>

/** The one undo history of the mixer.

    Clients reach it through two properties of the root: "kPropUndoRedo", a counter that goes up with every
    step and is set one back to undo and one forward to redo, and "kPropUndoRecording". While a client has set
    that to true, all that it changes itself is gathered; with false, or with the client's end, it joins the
    history as one step. What others change meanwhile are steps of their own. Message thread only.

    Whoever goes through the history takes back what he has done last, finished or not: his open step ends first, as far as
    it has come, and what he still does begins another one. Steps that others have open stay open. The user at this computer
    is one person, at a console or in a plug-in's own editor: what he does with one hand ends what the other has begun.
*/
class CMxUndoManager : private juce::UndoManager, public CMxBase, public UndoKeeper
{
public:
    CMxUndoManager();
    ~CMxUndoManager() override;

    /** Performs the action and keeps it. */
    void AddUndoableAction (std::unique_ptr<juce::UndoableAction>);
    /** The same with several that are one step. Null ones are left out. */
    void AddUndoableActions (CMxUndoStep::Actions) override;
    bool IsSteppingThroughHistory() const override { return isPerformingUndoRedo(); }

    /** For whoever's request is being worked on. */
    bool canUndo() { return hasBegun() || juce::UndoManager::canUndo(); }
    bool canRedo() { return ! hasBegun() && juce::UndoManager::canRedo(); }

    /** Begins and ends a step of whoever's request is being worked on. Neither says so twice. */
    void BeginStep();
    void EndStep();
    /** Whether there is such a step. */
    bool HasOpenStep() { return openSteps.find() != nullptr; }

    /** What other clients have changed in an object and below it, in steps that are still open; null for nothing. */
    std::unique_ptr<CMxUndoableProperty> GetOthersOpenChanges (const juce::String& path);

    /** Forgets all steps. Those that are open go on, with what is still to come. */
    void Clear();

    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;

private:
    using Step = std::unique_ptr<CMxUndoStep>;

    DMixer::Status undoOrRedo (int newState);
    int findWay (int newState);
    bool hasBegun();
    void endSoFar (Step& open);
    void endStepsOver (const CMxUndoStep::Actions&);
    void endStepsBefore (CMxUndoStep& present);
    void join (Step);
    void tellState();
    void tellWhetherAnybodyRecords (bool didBefore);

    /** Clients may set the counter to any number, so it goes round at the ends. */
    int stateAfter (int steps) const { return add (state, steps); }
    static int add (int number, int steps)
    {
        return static_cast<int> (static_cast<unsigned> (number) + static_cast<unsigned> (steps));
    }

    int state = 0;
    ZTSrv_ClientRecords<int> toldStates; ///< when each has last asked where undo and redo lead to
    CMxUndoStep::Moved moved;
    ZTSrv_ClientRecords<Step> openSteps;
    /** While the history moves: a plug-in that goes takes its editor along, and the hand that turns a knob there. */
    std::vector<Step> endedMeanwhile;

    JUCE_DECLARE_NON_COPYABLE (CMxUndoManager)
};
