#include "platform/ZTFolders.h"
#include "shell/CommandLine.h"
#include "shell/ZTKVidurevApp.h"

#include <cstdlib>
#include <malloc.h>

namespace
{
bool isSet (const char* variable)
{
    const auto* value = std::getenv (variable);
    return value != nullptr && *value != 0;
}
} // namespace

JUCE_CREATE_APPLICATION_DEFINE (ZTKVidurevApp)

int main (int argc, char* argv[])
{
    juce::StringArray tokens;
    for (int i = 1; i < argc; ++i)
        tokens.add (juce::CharPointer_UTF8 (argv[i]));
    if (const auto exitCode = CommandLine::answer (tokens))
        return *exitCode;

    // What a long message has needed goes back to the system at once, and is not kept for the next one.
    constexpr int longMessage = 1 << 20;
    ::mallopt (M_MMAP_THRESHOLD, longMessage);

    // Without a display the toolkit takes the first one that it finds, which is somebody else's.
    if (! isSet ("DISPLAY") && ! isSet ("WAYLAND_DISPLAY"))
        ::setenv ("DISPLAY", "none", 1);
    ZTFolders::goOnWithoutDisk();

    juce::JUCEApplicationBase::createInstance = &juce_CreateApplication;
    return juce::JUCEApplicationBase::main (argc, const_cast<const char**> (argv));
}
