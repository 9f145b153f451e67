#include "ZTKCoreAudioCPApp.h"

#include "platform/ZTOptions.h"

JUCE_CREATE_APPLICATION_DEFINE (ZTKCoreAudioCPApp)

int main (int argc, char* argv[])
{
    const ZTOptions program{
        "zt-coreaudio-panel",
        "ZT Audio Settings",
        "",
        "Opens the settings of the mixer's interfaces, and starts the mixer for it. Arguments are ignored.",
        {}
    };
    if (const auto exitCode = program.answer (argc, argv))
        return *exitCode;

    juce::JUCEApplicationBase::createInstance = &juce_CreateApplication;
    return juce::JUCEApplicationBase::main (argc, const_cast<const char**> (argv));
}
