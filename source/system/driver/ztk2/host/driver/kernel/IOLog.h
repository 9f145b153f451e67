#pragma once

#include <cstdint>
#include <string>

/** Prints to the kernel console: standard error, a line at a time. */
void IOLog (const char* format, ...) __attribute__ ((format (printf, 1, 2)));

namespace ZTKernelConsole
{
/** True once a line that holds this text was printed since the last clear(). The console keeps its newest
    lines. */
bool contains (const std::string& text);
void clear();
} // namespace ZTKernelConsole

/** Prints the failed assertion and writes it to the driver log. Always false, so that the caller can recover:
    `if (! ZTASSERT (x)) return ...`. */
bool ZTAssertionFailed (const char* expression, const char* file, int line);
bool ZTAssertionFailedWithMessage (const char* message, const char* file, int line);

#define ZTASSERT(expression)                                                                                 \
    (static_cast<bool> (expression) || ZTAssertionFailed (#expression, __FILE__, __LINE__))
#define ZTASSERT_MESSAGE(expression, message)                                                                \
    (static_cast<bool> (expression) || ZTAssertionFailedWithMessage (message, __FILE__, __LINE__))

/** For an object that could not be made. */
#define ZTOUT_OF_MEMORY() ZTASSERT (ZTSUCCEEDED (kZTK2ErrNotEnoughMem))
