/*
 * Carries out the command line from left to right and turns the outcome into an exit code. Work
 * begins only when this updater has its turn. Options switch modes that hold for the packages
 * behind them, and each package goes down through HandlePackagePath, HandleFile and HandleZTKFile,
 * whose error text grows on the way back. Standard output gets the fixed texts, the error output a
 * sentence for people.
 */
#include "app/ZTKUpdaterApp.h"

#include "package/PlainReason.h"
#include "package/ZTKUpdaterZip.h"
#include "platform/ZTFolders.h"
#include "platform/ZTTurn.h"
#include "shared/ZTPlugInFiles.h"

using juce::Result;

void ZTKUpdaterApp::initialise (const juce::String&)
{
    // The joined text breaks paths that hold quotes.
    const auto tokens = getCommandLineParameterArray();
    // Lives until the end of this method, so the turn spans all packages and not just one.
    const ZTTurn turn (ZTFolders::caches(), ZTPlugInFiles::updatersTurn, std::chrono::seconds (60));
    if (tokens.isEmpty())
    {
        std::printf ("invalid syntax: no updater file specified \n");
        std::fprintf (stderr, "Nothing was done: no package was named.\n");
        returnCode = -1;
    }
    else if (! turn.isOurs())
    {
        if (turn.isPossible())
            std::fprintf (stderr, "Another updater is still at work. Nothing was done.\n");
        else
            std::fprintf (stderr, "The folder %s can't be written. Nothing was done.\n",
                          ZTFolders::caches().c_str());
        returnCode = -1;
    }
    else
    {
        // Done only with the turn in hand, and before new work begins.
        ZTKUpdaterZip::MendLeftovers();
        HandleCommandLine (tokens);
    }
    setApplicationReturnValue (returnCode);
    quit();
}

// No option switches a mode off again: "-u a.ztk -v b.ztk" with full paths removes a, then checks
// that b is gone. A failure doesn't stop the packages behind it, but the exit code stays -1.
void ZTKUpdaterApp::HandleCommandLine (const juce::StringArray& tokens)
{
    for (const auto& token : tokens)
        if (token == "-quit")
            shutdown();
        else if (token == "-u")
            uninstallMode = true;
        else if (token == "-v")
            validateMode = true;
        else if (token != "-n")
            HandlePackagePath (token);
        else if (const auto result = updater.Uninstall(); result.failed())
        {
            std::fprintf (stderr, "Not everything was removed: %s\n", result.getErrorMessage().toRawUTF8());
            returnCode = -1;
        }
}

void ZTKUpdaterApp::HandlePackagePath (const juce::String& token)
{
    const auto path = token.unquoted();
    // Discards a reason left from the package before, which would otherwise be told for this one.
    PlainReason::take();
    auto result = Result::fail ("it isn't named by its full path");
    if (path.startsWithChar ('/') || path.startsWithChar ('~'))
        result = HandleFile (path);
    else
        std::printf ("error: file not found: %s\n", token.toRawUTF8());
    if (result.wasOk())
        return;

    returnCode = -1;
    // Keeps the text behind the last line end, or all of it if there is none. "Unable to
    // Install\nUpdater Installation error: x" becomes "Updater Installation error: x".
    PlainReason::note (result.getErrorMessage().fromLastOccurrenceOf ("\n", false, false));
    const char* const what = validateMode && uninstallMode ? "is still there"
                             : validateMode                ? "is not installed"
                             : uninstallMode               ? "could not be removed"
                                                           : "could not be installed";
    // Brings out the buffered text first, so that the two outputs keep their order when they go to
    // the same place.
    std::fflush (stdout);
    std::fprintf (stderr, "%s %s: %s.\n",
                  juce::File::createFileWithoutCheckingPath (path).getFileName().toRawUTF8(), what,
                  PlainReason::take().toRawUTF8());
}

Result ZTKUpdaterApp::HandleFile (const juce::String& path)
{
    // Capitals matter here: a name that ends in ".ZTK" is refused.
    if (! path.endsWith (".ztk"))
    {
        const auto message = "This file cannot be loaded by the ZTK Meter. " + path;
        std::printf ("Unknown file type%s", message.toRawUTF8());
        return Result::fail (message);
    }

    auto result = HandleZTKFile (path, uninstallMode, validateMode);
    if (result.failed())
        result = Result::fail ("Unable to Install\n" + result.getErrorMessage());
    std::printf ("%s\n", result.wasOk() ? "Update Complete. "
                                        : ("ZTK Updater error: " + result.getErrorMessage()).toRawUTF8());
    return result;
}

Result ZTKUpdaterApp::HandleZTKFile (const juce::String& path, bool uninstall, bool validate)
{
    // Reads the manifest again for each package, so that a new record joins what the file holds
    // now.
    updater.Initialize();
    // Validation goes first: with both modes on nothing is removed, and uninstall only turns the
    // question round.
    const auto result = validate    ? ZTKUpdaterZip::ValidateUpdaterZip (path, uninstall)
                        : uninstall ? updater.UninstallPackage (path)
                                    : updater.InstallPackage (path);
    if (result.wasOk())
        return result;

    const juce::String prefix = validate    ? "Updater Validation error: "
                                : uninstall ? "Updater Uninstall error: "
                                            : "Updater Installation error: ";
    std::printf ("HandleZTKFile error: %s\n", (prefix + result.getErrorMessage()).toRawUTF8());
    return Result::fail (prefix + result.getErrorMessage());
}
