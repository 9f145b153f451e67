#pragma once

class Rack_Window;

/** Removes a unit that is away from the mixer. When somebody has changed its mix, the user is asked first; the answer
    means that unit, wherever it stands by then. */
void RemoveDevice (Rack_Window&, int device);
