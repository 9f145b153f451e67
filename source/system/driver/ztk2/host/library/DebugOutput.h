#pragma once

/** One line for whoever looks for a fault; nobody depends on it. */
void ZTK2DebugPrint (const char* format, ...) __attribute__ ((format (printf, 1, 2)));
