#include "engine/commands/CMxUndoManager.h"

#include "engine/channels/MixOnItsWay.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/model/StDisableUndo.h"
#include "engine/plugins/StSuspendResume.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"

#include <deque>

namespace
{
constexpr int maxStoredUnits = 30000;
constexpr int minTransactions = 30;

/** The name of a step that can't be undone or redone while a program records. */
constexpr const char* interruptingStep = "interrupts";

juce::var describe (int value, const char* type, bool enabled)
{
    auto* entry = new juce::DynamicObject;
    entry->setProperty ("value", value);
    entry->setProperty ("type", type);
    entry->setProperty ("enabled", enabled);
    return entry;
}

void tellClients (DMixer::Property property, const DMixer::PropValue& value)
{
    if (auto* root = CMxMixerTree::get().GetRoot())
        root->CallPropertyChangeCallbacks (property, value);
}
} // namespace

CMxUndoManager::CMxUndoManager()
    : UndoManager (maxStoredUnits, minTransactions), CMxBase (kRoot, "Base"),
      openSteps (
          [this] (Step step)
          {
              join (std::move (step));
              tellWhetherAnybodyRecords (true);
          })
{
}
CMxUndoManager::~CMxUndoManager() = default;

void CMxUndoManager::AddUndoableAction (std::unique_ptr<juce::UndoableAction> action)
{
    CMxUndoStep::Actions actions;
    actions.push_back (std::move (action));
    AddUndoableActions (std::move (actions));
}

void CMxUndoManager::AddUndoableActions (CMxUndoStep::Actions actions)
{
    actions.erase (std::remove (actions.begin(), actions.end(), nullptr), actions.end());
    // What happens because of an undo belongs to it.
    if (actions.empty() || isPerformingUndoRedo())
        return;

    endStepsOver (actions);
    if (auto* open = openSteps.find())
    {
        const bool hadBegun = hasBegun();
        for (auto& action : actions)
            (*open)->Add (std::move (action));
        endStepsBefore (**open);
        if (hasBegun() != hadBegun)
            tellState(); // it is the same, but not what can be undone from there
        return;
    }

    auto step = std::make_unique<CMxUndoStep> (moved);
    for (auto& action : actions)
        step->Add (std::move (action));
    endStepsBefore (*step);
    join (std::move (step));
}

/** Whether whoever is at work has an open step with something in it. */
bool CMxUndoManager::hasBegun()
{
    bool hasBegun = false;
    openSteps.forEachOfUser ([&] (Step& open) { hasBegun = hasBegun || ! open->IsVoid(); });
    return hasBegun;
}

void CMxUndoManager::BeginStep()
{
    const bool anybodyRecorded = ! openSteps.isEmpty();
    if (auto& step = openSteps.get(); step == nullptr)
        step = std::make_unique<CMxUndoStep> (moved);
    tellWhetherAnybodyRecords (anybodyRecorded);
}

void CMxUndoManager::EndStep()
{
    if (! HasOpenStep())
        return;

    if (isPerformingUndoRedo())
        endedMeanwhile.push_back (openSteps.take());
    else
        join (openSteps.take());
    tellWhetherAnybodyRecords (true);
}

/** What is still to come is another step. */
void CMxUndoManager::endSoFar (Step& open)
{
    join (std::exchange (open, std::make_unique<CMxUndoStep> (moved)));
}

/** An open step may have changed a whole object that others now go on with. Then it has to be undone after theirs, so what
    it holds up to now joins the history first. */
void CMxUndoManager::endStepsOver (const CMxUndoStep::Actions& actions)
{
    const auto* own = openSteps.find();
    openSteps.forEach (
        [&] (Step& open)
        {
            if (&open != own && open->Overlaps (actions))
                endSoFar (open);
        });
}

/** Whoever is at work now has done what he has in his other hands before that. */
void CMxUndoManager::endStepsBefore (CMxUndoStep& present)
{
    openSteps.forEachOfUser (
        [&] (Step& open)
        {
            if (open.get() == &present)
                return;
            present.LetPass (*open);
            endSoFar (open);
        });
}

void CMxUndoManager::join (Step step)
{
    openSteps.forEach ([&step] (Step& open) { open->LetPass (*step); });
    if (step->IsVoid())
        return;

    beginNewTransaction (step->InterruptsRecordings() ? interruptingStep : "");
    perform (step.release());
    state = stateAfter (1);
    tellState();
}

void CMxUndoManager::tellState() { tellClients (kPropUndoRedo, DMixer::PropValue::FromInt (state)); }

void CMxUndoManager::tellWhetherAnybodyRecords (bool didBefore)
{
    if (const bool does = ! openSteps.isEmpty(); does != didBefore)
        tellClients (kPropUndoRecording, DMixer::PropValue::FromBool (does));
}

std::unique_ptr<CMxUndoableProperty> CMxUndoManager::GetOthersOpenChanges (const juce::String& path)
{
    CMxUndoableProperty::Changes changes;
    const auto* own = openSteps.find();
    openSteps.forEach (
        [&] (Step& open)
        {
            if (&open != own && ! open->HasChangedWhole (path)) // that one ends first
                open->CollectChanges (path, changes);
        });
    return changes.empty() ? nullptr : std::make_unique<CMxUndoableProperty> (std::move (changes));
}

void CMxUndoManager::Clear()
{
    clearUndoHistory();
    openSteps.forEach ([this] (Step& open) { open = std::make_unique<CMxUndoStep> (moved); });
    tellState();
}

//======================================================================================================================
DMixer::Status CMxUndoManager::GetProperty (DMixer::Property property, DMixer::PropValue& value)
{
    if (property == kPropUndoRedo)
        value.SetInt (state);
    else if (property == kPropUndoRecording)
        // Whoever sets it is asked about his own: what is true already, nobody would set.
        value.SetBool (ZTSrv_Client::current() != nullptr ? HasOpenStep() : ! openSteps.isEmpty());
    return DMixer::kStatusOk;
}

DMixer::Status CMxUndoManager::GetPropertyInfo (DMixer::Property property, DMixer::PropValue& value)
{
    if (property != kPropUndoRedo)
        return CMxBase::GetPropertyInfo (property, value);

    toldStates.get() = state;
    auto* info = new juce::DynamicObject;
    info->setProperty ("type", "int");
    info->setProperty ("values", juce::Array<juce::var>{ describe (stateAfter (-1), "undo", canUndo()),
                                                         describe (state, "current", true),
                                                         describe (stateAfter (1), "redo", canRedo()) });
    return writeVarToValue (info, value);
}

DMixer::Status CMxUndoManager::SetProperty (DMixer::Property property, const DMixer::PropValue& value,
                                            unsigned)
{
    if (property == kPropUndoRedo)
        return undoOrRedo (value.GetInt());

    if (value.GetBool())
        BeginStep();
    else
        EndStep();
    return DMixer::kStatusSilentlyRefused; // all have been told whether anybody records
}

/** -1 is back, 1 forward, and 0 a mere number. A step may have ended since its sender asked for the numbers, such as his own
    run of the wheel. */
int CMxUndoManager::findWay (int newState)
{
    const auto* told = toldStates.find();
    for (const int known : { state, told != nullptr ? *told : state })
        for (const int way : { -1, 1 })
            if (newState == add (known, way))
                return way;
    return 0;
}

DMixer::Status CMxUndoManager::undoOrRedo (int newState)
{
    const int way = findWay (newState);
    const bool back = way == -1, forward = way == 1;
    if (back || forward)
        openSteps.forEachOfUser ([this] (Step& own) { endSoFar (own); });

    const auto* root = DMixer::GetRoot();
    const auto step = back ? getUndoDescription() : forward ? getRedoDescription() : juce::String();
    if (step == interruptingStep && root != nullptr && root->IsRecording())
        return DMixer::kStatusRefused; // the toolkit would forget everything if the step itself said no

    const StDisableUndo noRecords;
    const MixOnItsWay::StTogether fallFirst;
    bool isRefused = false;
    {
        std::deque<CMxUndoStep::StFollow> followers;
        openSteps.forEach ([&followers] (Step& open) { followers.emplace_back (*open); });
        const StSuspendResume wireOnce; // channels that come back as a whole have their plug-ins loaded anew
        isRefused = (back && ! undo()) || (forward && ! redo());
    }
    auto ended = std::exchange (endedMeanwhile, {});
    if (! isRefused)
    {
        openSteps.forEach ([] (Step& open) { open->FollowObjects(); });
        for (auto& open : ended)
            open->FollowObjects();
        state = back ? stateAfter (-1) : forward ? stateAfter (1) : newState;
    }
    for (auto& open : ended)
        join (std::move (open));
    if (isRefused)
        return DMixer::kStatusRefused;

    return state == newState ? DMixer::kStatusOk
                             : DMixer::kStatusStoredDifferently; // with the step that has just ended
}
