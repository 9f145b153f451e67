#include "engine/commands/StRecordUndo.h"

#include "engine/commands/CMxUndoManager.h"
#include "engine/root/DMixer.h"

StRecordUndo::StRecordUndo()
    : begins (DMixer::GetUndoManager() != nullptr && ! DMixer::GetUndoManager()->HasOpenStep())
{
    if (begins)
        DMixer::GetUndoManager()->BeginStep();
}

StRecordUndo::~StRecordUndo()
{
    if (begins && DMixer::GetUndoManager() != nullptr)
        DMixer::GetUndoManager()->EndStep();
}
