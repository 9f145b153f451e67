#pragma once

class CZTKPlug;

/** From now on the plug-in hears that the computer goes to sleep, which waits until the last one has heard it, and that
    it woke up. Every few seconds it may ask for a place on a DSP that it has lost.

    One watch serves the whole process, as long as anybody is registered. Any thread.
*/
void RegisterSleepHandler (CZTKPlug&);

/** When it returns, the plug-in is not being told and will not be. */
void UnregisterSleepHandler (CZTKPlug&);
