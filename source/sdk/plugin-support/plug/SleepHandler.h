#pragma once

class CZTKPlug;

/** Tells plug-in objects that the computer goes to sleep, which waits until the last one has heard it, and that it woke
    up.

    One watch serves the whole process, as long as anybody is registered. Any thread.
*/
namespace SleepHandler
{
void add (CZTKPlug&);

/** When it returns, the plug-in is not being told and will not be. */
void remove (CZTKPlug&);
} // namespace SleepHandler
