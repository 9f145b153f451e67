#include "engine/model/StCaptureForUndo.h"

#include "engine/model/CMxBase.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/UndoKeeper.h"

namespace
{
/** The undoable change that is being made: what it changes besides belongs to it. */
StCaptureForUndo* current = nullptr;
} // namespace

StCaptureForUndo::StCaptureForUndo (CMxBase& object, DMixer::Property property,
                                    const DMixer::PropValue& newValue)
    : before (current)
{
    if (current != nullptr || StDisableUndo::Active() || ! object.CanUndo (property))
        return;

    current = this;
    actions.push_back (object.CreateUndoableAction (property, newValue));
}

StCaptureForUndo::~StCaptureForUndo() { current = before; }

void StCaptureForUndo::Capture()
{
    if (auto* keeper = UndoKeeper::Get())
        keeper->AddUndoableActions (std::move (actions));
}

void StCaptureForUndo::AddFollower (CMxBase& object, DMixer::Property property,
                                    const DMixer::PropValue& newValue)
{
    if (current != nullptr)
        current->actions.push_back (object.CreateUndoableAction (property, newValue));
}
