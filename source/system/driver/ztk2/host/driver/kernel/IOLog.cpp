#include "driver/kernel/IOLog.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <deque>
#include <mutex>

extern void ztk2log_assertfail (uint32_t file, uint32_t line);

namespace
{
constexpr size_t maxLines = 1000;
std::mutex consoleLock;

std::deque<std::string>& newestLines()
{
    static auto* lines = new std::deque<std::string>; // outlives every static object that may still print
    return *lines;
}

/** The path from the source tree's root on, whatever folder the build ran in. */
const char* pathInSourceTree (const char* file)
{
    const char* const found = std::strstr (file, "source/system/driver/");
    return found != nullptr ? found : file;
}

/** Log entries carry numbers only: a file is known by the checksum of its path. */
uint32_t fileNumber (const char* path)
{
    uint32_t hash = 2166136261u;
    for (; *path != 0; ++path)
        hash = (hash ^ uint8_t (*path)) * 16777619u;
    return 0x8000 | (hash & 0x7FFF);
}
} // namespace

void IOLog (const char* format, ...)
{
    char text[1024];
    va_list arguments;
    va_start (arguments, format);
    std::vsnprintf (text, sizeof (text), format, arguments);
    va_end (arguments);

    const std::lock_guard<std::mutex> lock (consoleLock);
    std::fputs (text, stderr);
    auto& lines = newestLines();
    if (lines.size() == maxLines)
        lines.pop_front();
    lines.emplace_back (text);
}

bool ZTKernelConsole::contains (const std::string& text)
{
    const std::lock_guard<std::mutex> lock (consoleLock);
    for (const std::string& line : newestLines())
        if (line.find (text) != std::string::npos)
            return true;
    return false;
}

void ZTKernelConsole::clear()
{
    const std::lock_guard<std::mutex> lock (consoleLock);
    newestLines().clear();
}

bool ZTAssertionFailed (const char* expression, const char* file, int line)
{
    const char* const path = pathInSourceTree (file);
    IOLog ("ZTASSERT(%s) FAILED IN %s AT LINE %d\n", expression, path, line);
    ztk2log_assertfail (fileNumber (path), uint32_t (line));
    return false;
}

bool ZTAssertionFailedWithMessage (const char* message, const char* file, int line)
{
    const char* const path = pathInSourceTree (file);
    IOLog ("ZTASSERT FAILED, %s IN %s AT LINE %d\n", message, path, line);
    ztk2log_assertfail (fileNumber (path), uint32_t (line));
    return false;
}
