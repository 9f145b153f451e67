#pragma once

/** Whether windows may be drawn by a graphics card. */
namespace ZTOpenGL
{
/** Decided once, on a connection of its own: the toolkit fails badly on a display without OpenGL.

    A card that the processor has to play counts as none, since the console's own painter is quicker. $ZT_NO_OPENGL
    decides otherwise: 1 is always no, 0 takes such a card too.
*/
bool IsUsable();

/** How many milliseconds a window waits for the card to take its programs, before it is drawn without. */
int GetLongestStart();

/** For a driver that accepted the question and then refused: says why on standard error, once, and IsUsable() is false
    from now on. */
void Refuse (const char* reason);
} // namespace ZTOpenGL
