#pragma once

#include "ZTToolkit.h"

/** A record of a change that has already been made when it joins the history, so performing it for the
    first time does nothing. Records name their objects by path and do nothing when the object is gone. */
class CMxUndoableAction : public juce::UndoableAction
{
public:
    bool perform() final;
    virtual bool redo() = 0;

    /** Whether undoing or redoing it would interrupt a program that records. */
    virtual bool interruptsRecordings() const { return false; }

protected:
    /** The change is in the tree: the next perform() is a redo, or the history taking over a merged
        record. */
    bool firstPerform = true;
};
