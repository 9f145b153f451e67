#pragma once

#include "engine/commands/CMxWholeChange.h"
#include "engine/model/CMxUndoableAction.h"

#include <memory>
#include <vector>

class CMxBase;
class CMxEffect;

/** An insert moved or copied to another slot, with the inserts in its way pushed towards the nearest free
    slot. Inserts come in banks of four and are never pushed from one bank into the other. The move is made
    while the record is built. */
class CMxMoveInsertAction : public CMxUndoableAction, public CMxWholeChange
{
public:
    /** `source` is the insert at that index of the source channel, or null to put nothing but to make
        room. */
    CMxMoveInsertAction (CMxBase* sourceChannel, int sourceIndex, CMxEffect* source,
                         CMxBase& destinationChannel, int destinationIndex, bool copy);

    bool undo() override;
    bool redo() override;
    juce::StringArray GetPlaces() const override;

private:
    using State = std::unique_ptr<juce::XmlElement>;

    /** A slot that gets another content. */
    struct Change
    {
        juce::String path;
        State before;
        State after;
    };

    void makeRoom (CMxBase& channel, int index);
    void fill (CMxBase& channel, int index, State content);
    void apply (State Change::*state) const;

    std::vector<Change> changes;
    juce::String emptiedPath; ///< the slot that a moved insert has left, empty for a copy
    State emptiedState;
};
