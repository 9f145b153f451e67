// The two files that the maker's support asks for.

#include "messages/log/DriverLogReader.h"
#include "messages/log/MessageCatalog.h"
#include "meter/requests/ZTKSystemLogger.h"
#include "meter/ZTKMeterApp.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTOutside.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTSystemName.h"

namespace
{
/** On the desktop, whose folder may not be there yet. */
juce::File onDesktop (const char* name)
{
    const auto desktop = juce::File::getSpecialLocation (juce::File::userDesktopDirectory);
    // createDirectory() also succeeds when the folder is there already, so it can be called before
    // each use.
    desktop.createDirectory();
    return desktop.getChildFile (name);
}

/** Each entry of the driver's log as a line. It ends after as many as the log holds: the driver goes on writing. */
std::string readDriverLog()
{
    // logSize counts entries, not bytes. The total is tested only before a read, so the last batch
    // may pass it: with full batches of 50, 655 reads make 32750 and one more is made, which ends
    // at 32800.
    constexpr uint32_t batch = 50, logSize = 32768;
    DriverLogReader reader;
    const MessageCatalog catalog (nullptr);

    char* text = nullptr;
    size_t length = 0;
    auto* const stream = ::open_memstream (&text, &length);
    ZTLogEntry entries[batch];
    for (uint32_t total = 0, count = 0; total < logSize && (count = reader.Read (entries, batch)) > 0;
         total += count)
        catalog.Write (stream, entries, count, nullptr);
    // The stream sets text and length for good only when it is closed, so both may be read only
    // after this line. The buffer then belongs to this function, which has to free it.
    std::fclose (stream);

    const std::string result (text, length);
    std::free (text);
    return result;
}
} // namespace

void ZTKMeterApp::DumpLoggingInfo()
{
    const auto head = "#  Log generated " + juce::Time::getCurrentTime().toString (true, true, true, false)
                      + "\n#  Software Version " + softwareVersion.text + "\n#  OS version "
                      + ZTSystemName::get() + "\n#\n";
    try
    {
        ZTFileOps::writeWhole (onDesktop ("ZTKDriverLog.txt").getFullPathName().toStdString(),
                               head.toStdString() + readDriverLog());
    }
    catch (const std::runtime_error& error)
    {
        std::fprintf (stderr, "No driver log written: %s\n", error.what());
    }
}

bool ZTKMeterApp::GenerateSystemProfile (bool askForFile)
{
    auto file = onDesktop ("ZTKSystemProfile.txt");
    if (askForFile)
    {
        const bool wasOnTop = IsMainWindowAlwaysOnTop();
        // Windows that stay on top could cover the file dialog. The former state is put back right
        // after it, before the answer is looked at, so that a cancelled dialog restores it too.
        SetAppWindowsAlwaysOnTop (false);
        file = ZTDialogs::chooseFileToSave ("Save File As", file, "*.txt");
        SetAppWindowsAlwaysOnTop (wasOnTop);
        // An empty File means that nothing was chosen. That counts as success, so that false is
        // left for a profile that could not be written.
        if (file == juce::File())
            return true;
    }

    // The profile must hold an object although its values aren't used afterwards: without one the
    // logger leaves the units out of the text as well.
    juce::var profile (new juce::DynamicObject);
    const auto written = ZTKSystemLogger::Log (file.getFullPathName(), ZTK2InfoRef().get(), profile);
    if (written.isEmpty())
    {
        if (askForFile)
            DisplayMessage ({}, "System Profile", "Could not write the system profile.");
        return false;
    }

    // The question is put only after a dialog; otherwise the file opens at once.
    if (! askForFile || DisplayMessage ({}, "System Profile", "Would you like to open the file ?", true) == 1)
        ZTOutside::open (written);
    return true;
}
