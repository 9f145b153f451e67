#include "app/ZTKUpdaterApp.h"

#include <cstdlib>

JUCE_CREATE_APPLICATION_DEFINE (ZTKUpdaterApp)

int main (int argc, char* argv[])
{
    ::setenv ("DISPLAY", "none", 1); // there is no window, and a display that hangs must not hold anything up

    juce::JUCEApplicationBase::createInstance = &juce_CreateApplication;
    return juce::JUCEApplicationBase::main (argc, const_cast<const char**> (argv));
}
