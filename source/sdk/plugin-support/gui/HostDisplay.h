#pragma once

/** The toolkit's connection to the window system, in a program that knows nothing of it. Message thread only. */
namespace HostDisplay
{
/** From now on neither an error on this connection nor its loss ends the program. */
void open();
void close();
} // namespace HostDisplay
