#pragma once

#include <functional>

/** Puts off what others want changed in the mixer tree while a question is open: it runs a message loop
    inside engine code that still uses the objects it has at hand. Message thread only. */
namespace TreeChanges
{
/** Runs the change at once, or after the question is closed and all earlier changes. */
void run (std::function<void()> change);

/** Whether a change would have to wait now. */
bool arePutOff();
} // namespace TreeChanges
