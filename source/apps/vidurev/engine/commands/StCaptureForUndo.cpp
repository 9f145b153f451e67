#include "engine/commands/StCaptureForUndo.h"

#include "engine/commands/CMxUndoManager.h"
#include "engine/commands/StDisableUndo.h"
#include "engine/model/DMixer.h"

namespace
{
/** On while an undoable change is being made: what it changes besides belongs to it. */
bool capturing = false;
} // namespace

StCaptureForUndo::StCaptureForUndo (CMxBase& object, DMixer::Property property,
                                    const DMixer::PropValue& newValue)
    : before (capturing)
{
    if (capturing || StDisableUndo::Active() || ! object.CanUndo (property))
        return;

    capturing = true;
    action = object.CreateUndoableAction (property, newValue);
}

StCaptureForUndo::~StCaptureForUndo() { capturing = before; }

void StCaptureForUndo::Capture()
{
    if (auto* undo = DMixer::GetUndoManager())
        undo->AddUndoableAction (std::move (action));
}
