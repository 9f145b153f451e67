#include "engine/model/CMxUndoableAction.h"

#include <utility>

bool CMxUndoableAction::perform() { return std::exchange (firstPerform, false) || redo(); }
