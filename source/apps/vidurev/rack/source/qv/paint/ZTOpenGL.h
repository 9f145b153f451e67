#pragma once

/** Whether windows may be drawn by a graphics card. */
namespace ZTOpenGL
{
/** Decided once, on a connection of its own: the toolkit fails badly on a display without OpenGL.

    They are only where $ZT_NO_OPENGL is 0. The console's own painter needs a few percent of a processor, and no driver.
*/
bool IsUsable();

/** For a driver that accepted the question and then refused: says why on standard error, once, and IsUsable() is false
    from now on. */
void Refuse (const char* reason);
} // namespace ZTOpenGL
