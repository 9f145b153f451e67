#pragma once

#include "ZTToolkit.h"

class Ntwk_LogText;

extern const char* const sLogArea_Sockets;
extern const char* const sLogArea_ServerSockets;
extern const char* const cLogArea_Transmitions;
extern const char* const cLogArea_ClientSockets;
extern const char* const sLogArea_ZeroConfig;

/** The network layer's trace: lines for the log views that are open, and for nobody when there are none. */
class Ntwk_Debug
{
public:
    /** Whether an area's lines are wanted; none is in this system. */
    static bool shouldLog (const char* area);

    /** Writes one line, from any thread. Text that comes from outside goes through "%s". */
    static void release_printf (const char* format, ...) __attribute__ ((format (printf, 1, 2)));

    static void addLogText (Ntwk_LogText* view);
    static void removeLogText (Ntwk_LogText* view);
};
