#include "engine/commands/CMxWholeChange.h"

#include "engine/commands/CMxUndoableObject.h"

namespace
{
class NoChange : public CMxUndoableObject
{
public:
    using CMxUndoableObject::CMxUndoableObject;
    bool redo() override { return true; }
};
} // namespace

std::vector<std::unique_ptr<juce::UndoableAction>> CMxWholeChange::RecordWhatStands() const
{
    std::vector<std::unique_ptr<juce::UndoableAction>> records;
    for (const auto& place : GetPlaces())
        records.push_back (std::make_unique<NoChange> (place));
    return records;
}
