/*
 * Prints to standard error if ZTK2_DEBUG exists at the first call; that answer holds for the whole
 * process.
 */
#include "library/DebugOutput.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>

void ZTK2DebugPrint (const char* format, ...)
{
    static const bool isWanted = std::getenv ("ZTK2_DEBUG") != nullptr;
    if (! isWanted)
        return;
    va_list arguments;
    va_start (arguments, format);
    std::vfprintf (stderr, format, arguments);
    va_end (arguments);
}
