#include "engine/commands/StRecordUndo.h"

#include "engine/commands/CMxUndoManager.h"
#include "engine/root/DMixer.h"

namespace
{
bool isRecording()
{
    auto* undo = DMixer::GetUndoManager();
    return undo != nullptr && undo->GetBool (kPropUndoRecording);
}

void setRecording (bool on)
{
    if (auto* undo = DMixer::GetUndoManager())
        undo->SetBool (kPropUndoRecording, on);
}
} // namespace

StRecordUndo::StRecordUndo() : before (isRecording()) { setRecording (true); }
StRecordUndo::~StRecordUndo() { setRecording (before); }
