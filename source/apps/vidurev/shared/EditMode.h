#pragma once

#include "ZTToolkit.h"

/** How knobs and modifier keys work in all programs of the maker; kept in the settings store that they
    share. */
namespace EditMode
{
/** 0 circular, 1 relative circular, 2 linear. */
int GetKnobMode();
void SetKnobMode (int mode);
} // namespace EditMode

/** Whether Option, and not Command, sets a control to its default. */
bool SetToDefaultUsesOptionKey();
