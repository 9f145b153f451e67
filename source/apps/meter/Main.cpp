#include "meter/ZTKMeterApp.h"

#include <cstdlib>

namespace
{
bool isSet (const char* variable)
{
    const auto* value = std::getenv (variable);
    return value != nullptr && *value != 0;
}
} // namespace

JUCE_CREATE_APPLICATION_DEFINE (ZTKMeterApp)

int main (int argc, char* argv[])
{
    if (const auto exitCode = MeterJob::describe().answer (argc, argv))
        return *exitCode;

    // Without a display the toolkit takes the first one that it finds, which is somebody else's.
    if (! isSet ("DISPLAY") && ! isSet ("WAYLAND_DISPLAY"))
        ::setenv ("DISPLAY", "none", 1);

    juce::JUCEApplicationBase::createInstance = &juce_CreateApplication;
    return juce::JUCEApplicationBase::main (argc, const_cast<const char**> (argv));
}
