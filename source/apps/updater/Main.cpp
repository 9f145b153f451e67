/*
 * Starts the updater as a program without a window. The description of the options may settle the
 * call by itself, and then no application is made. Otherwise the toolkit creates the application
 * and runs it with the same arguments.
 */
#include "app/ZTKUpdaterApp.h"
#include "platform/ZTOptions.h"

#include <cstdlib>

JUCE_CREATE_APPLICATION_DEFINE (ZTKUpdaterApp)

int main (int argc, char* argv[])
{
    const ZTOptions program{
        "ztk-updater",
        "ZTK Updater",
        "[option ...] /full/path/of/a/package.ztk ...",
        "Installs plug-in packages for this user. An option holds for the packages behind it.",
        { { "-u", "remove them" },
          { "-v", "only look whether they are installed; after -u, whether they are gone" },
          { "-n", "remove all that were ever installed" },
          { "-quit", "let a -n behind it do nothing" } },
        "Presets that you have made or changed stay. The exit code is 0 when all went well.",
    };
    // Tests whether there is an exit code, not its value, so 0 ends the program here too.
    if (const auto exitCode = program.answer (argc, argv))
        return *exitCode;

    ::setenv ("DISPLAY", "none", 1); // there is no window, and a display that hangs must not hold anything up

    // Must be set before the call below, which creates the application through it.
    juce::JUCEApplicationBase::createInstance = &juce_CreateApplication;
    return juce::JUCEApplicationBase::main (argc, const_cast<const char**> (argv));
}
