#include "engine/commands/CMxUndoManager.h"

#include "engine/commands/StDisableUndo.h"
#include "engine/model/CMxMixerTree.h"
#include "server/tree/ZTSrv_Server.h"

namespace
{
constexpr int maxStoredUnits = 30000;
constexpr int minTransactions = 30;

juce::var describe (int value, const char* type, bool enabled)
{
    auto* entry = new juce::DynamicObject;
    entry->setProperty ("value", value);
    entry->setProperty ("type", type);
    entry->setProperty ("enabled", enabled);
    return entry;
}
} // namespace

CMxUndoManager::CMxUndoManager() : UndoManager (maxStoredUnits, minTransactions), CMxBase (kRoot, "Base") {}
CMxUndoManager::~CMxUndoManager() = default;

void CMxUndoManager::AddUndoableAction (std::unique_ptr<juce::UndoableAction> action)
{
    std::vector<std::unique_ptr<juce::UndoableAction>> actions;
    actions.push_back (std::move (action));
    AddUndoableActions (std::move (actions));
}

void CMxUndoManager::AddUndoableActions (std::vector<std::unique_ptr<juce::UndoableAction>> actions)
{
    actions.erase (std::remove (actions.begin(), actions.end(), nullptr), actions.end());
    // What happens because of an undo belongs to it.
    if (actions.empty() || isPerformingUndoRedo())
        return;

    endAbandonedRecording();
    if (! recording)
        beginNewTransaction();
    bool performed = false;
    for (auto& action : actions)
        performed = perform (action.release()) || performed;
    if (performed && ! recording)
        countStep();
}

void CMxUndoManager::countStep()
{
    state = stateAfter (1);
    if (auto* root = CMxMixerTree::get().GetRoot())
        root->CallPropertyChangeCallbacks (kPropUndoRedo, DMixer::PropValue::FromInt (state));
}

//======================================================================================================================
DMixer::Status CMxUndoManager::GetProperty (DMixer::Property property, DMixer::PropValue& value)
{
    if (property == kPropUndoRedo)
        value.SetInt (state);
    else if (property == kPropUndoRecording)
        value.SetBool (isRecording());
    return DMixer::kStatusOk;
}

DMixer::Status CMxUndoManager::GetPropertyInfo (DMixer::Property property, DMixer::PropValue& value)
{
    if (property != kPropUndoRedo)
        return CMxBase::GetPropertyInfo (property, value);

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
    if (property == kPropUndoRecording)
    {
        endAbandonedRecording();
        setRecording (value.GetBool());
    }
    return DMixer::kStatusOk;
}

DMixer::Status CMxUndoManager::undoOrRedo (int newState)
{
    // Ending a recording counts a step, of which the client doesn't know yet.
    const bool back = newState == stateAfter (-1);
    const bool forward = newState == stateAfter (1);
    endAbandonedRecording();

    const StDisableUndo noRecords;
    if ((back && ! undo()) || (forward && ! redo()))
        return DMixer::kStatusRefused;

    state = newState;
    return DMixer::kStatusOk;
}

void CMxUndoManager::setRecording (bool on)
{
    recording = on;
    recordingClientHasGone = nullptr;
    if (const auto client = ZTSrv_Server::StInSet::sSocket; on && client != nullptr)
        recordingClientHasGone = [client] { return client == nullptr; };

    if (on)
        beginNewTransaction();
    else
        countStep();
}

bool CMxUndoManager::isRecording() const
{
    return recording && (recordingClientHasGone == nullptr || ! recordingClientHasGone());
}

void CMxUndoManager::endAbandonedRecording()
{
    if (recording && ! isRecording())
        setRecording (false);
}
