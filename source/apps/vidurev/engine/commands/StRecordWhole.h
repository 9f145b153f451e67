#pragma once

#include "engine/model/StDisableUndo.h"

#include <memory>

class CMxBase;

/** All that happens to a channel or an insert while this lives is one change of the whole, for undo.

    Whoever loads a state into one says so with it, before anything else. No other record could lead back from there, and
    the older ones name inserts by their places. A whole unit, and anything else that no record can bring back, ends the
    history instead, as a session does.
*/
class StRecordWhole
{
public:
    explicit StRecordWhole (CMxBase&);
    ~StRecordWhole();

private:
    class Change;

    std::unique_ptr<Change> change; ///< none where the history ends
    const StDisableUndo noOtherRecords;
    JUCE_DECLARE_NON_COPYABLE (StRecordWhole)
};
