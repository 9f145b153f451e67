#pragma once

/** The toolkit's connection to the window system, in a program that knows nothing of it. Message thread only. */
namespace HostDisplay
{
/** From now on neither an error on this connection nor its loss ends the program. When it is lost, `lost` is called; without
    one the toolkit just hears no more of it, and its message loop goes on. */
void open (void (*lost)() = nullptr);
void close();
} // namespace HostDisplay
