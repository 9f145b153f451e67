#pragma once

class Rack_Window;

/** Gives a window that was opened for plug-ins the size of their editors, from a later turn of the message loop. Does
    nothing for other windows. */
void PostAdjustPlugInWindow (Rack_Window&);
