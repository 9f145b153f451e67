#include "engine/commands/StRecordWhole.h"

#include "engine/commands/CMxUndoableObject.h"
#include "engine/commands/CMxUndoManager.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/root/DMixer.h"

#include <optional>

class StRecordWhole::Change : public CMxUndoableObject
{
public:
    using CMxUndoableObject::CMxUndoableObject;

    void HasBeenMade() { after.emplace (path); }

    bool redo() override
    {
        after->restore();
        return true;
    }

private:
    std::optional<ObjectState> after;
};

namespace
{
bool canComeBack (CMxBase& object)
{
    switch (object.GetType())
    {
        case kInput:
        case kAuxBus:
        case kOutput:
        case kEffect:
            return true;
        default:
            return false;
    }
}
} // namespace

StRecordWhole::StRecordWhole (CMxBase& object)
    : change (canComeBack (object) ? std::make_unique<Change> (CMxPathConverter::ObjectToPath (&object))
                                   : nullptr)
{
}

StRecordWhole::~StRecordWhole()
{
    auto* undo = DMixer::GetUndoManager();
    if (undo == nullptr)
        return;

    if (change != nullptr)
    {
        change->HasBeenMade();
        undo->AddUndoableAction (std::move (change));
        return;
    }

    undo->Clear();
    if (auto* root = CMxMixerTree::get().GetRoot())
        root->DoPropertyChangeCallbacks (kPropUndoRedo);
}
