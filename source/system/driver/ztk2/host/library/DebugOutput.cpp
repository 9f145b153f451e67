#include "library/DebugOutput.h"

#include <cstdarg>
#include <cstdio>

void ZTK2DebugPrint (const char* format, ...)
{
    va_list arguments;
    va_start (arguments, format);
    std::vfprintf (stderr, format, arguments);
    va_end (arguments);
}
