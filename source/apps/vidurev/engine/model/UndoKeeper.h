#pragma once

#include "ZTToolkit.h"

#include <memory>
#include <vector>

/** Whoever keeps the records of changes, for undo. There may be nobody: then no change can be undone. */
class UndoKeeper
{
public:
    static UndoKeeper* Get() { return current; }

    /** Not owned; null for nobody. */
    static void Set (UndoKeeper* keeper) { current = keeper; }

    /** Keeps several records as one step. Null ones are left out. */
    virtual void AddUndoableActions (std::vector<std::unique_ptr<juce::UndoableAction>>) = 0;

    /** Whether a step is being undone or redone. It holds all that has changed, so nothing has to follow. */
    virtual bool IsSteppingThroughHistory() const = 0;

protected:
    ~UndoKeeper() = default;

private:
    static inline UndoKeeper* current = nullptr;
};
