#pragma once

/** One line on standard error for whoever looks for a fault and has set $ZTK2_DEBUG; nobody depends on it. */
void ZTK2DebugPrint (const char* format, ...) __attribute__ ((format (printf, 1, 2)));
