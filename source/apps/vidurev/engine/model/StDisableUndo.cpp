#include "engine/model/StDisableUndo.h"

#include <utility>

namespace
{
bool disabled = false;
}

StDisableUndo::StDisableUndo() : before (std::exchange (disabled, true)) {}
StDisableUndo::~StDisableUndo() { disabled = before; }
bool StDisableUndo::Active() { return disabled; }
