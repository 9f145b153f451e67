/*
 * Describes the computer as lines of text, in a fixed order of software, hardware and then the two
 * buses. Single values come from uname, JUCE and the first matching line of files under /proc and
 * /sys, while each bus is listed from its folder of devices. Nothing here reports an error: a
 * value that can't be read leaves its label with nothing after it.
 */
#include "messages/SystemProfile.h"

#include "platform/ZTSystemName.h"

#include <sys/utsname.h>

namespace
{
// A file without a line break is returned whole, and one that can't be read gives an empty string.
juce::String ReadLine (const juce::File& file)
{
    return file.loadFileAsString().upToFirstOccurrenceOf ("\n", false, false);
}

/** The value after a name, as files such as /proc/cpuinfo have it. */
juce::String ReadValue (const char* path, const juce::String& name, const char* separator)
{
    // Such files don't know their length.
    juce::StringArray lines;
    lines.addLines (juce::File (path).loadFileAsString());
    // The first line that begins with the name wins, so a processor name that is repeated for each
    // core is taken once. "MemTotal:  16000 kB" with ":" gives "16000 kB".
    for (const auto& line : lines)
        if (line.startsWith (name))
            return line.fromFirstOccurrenceOf (separator, false, false).trim().unquoted();
    return {};
}

void AddBus (juce::StringArray& lines, const char* title, const char* folder,
             std::initializer_list<const char*> attributes)
{
    lines.add (title);
    bool isEmpty = true;
    for (const auto& entry :
         juce::RangedDirectoryIterator (juce::File (folder), false, "*", juce::File::findFilesAndDirectories))
    {
        juce::StringArray values;
        for (const auto* attribute : attributes)
            values.add (ReadLine (entry.getFile().getChildFile (attribute)));
        // Attributes that a device lacks were read as empty strings. Without them an entry "0-1"
        // with the values "A", "" and "B" becomes "  0-1: A B", and an entry with no values at all
        // is left out.
        values.removeEmptyStrings();
        if (values.isEmpty())
            continue;
        lines.add ("  " + entry.getFile().getFileName() + ": " + values.joinIntoString (" "));
        isEmpty = false;
    }
    // Also reached when the folder doesn't exist.
    if (isEmpty)
        lines.add ("  No devices");
}
} // namespace

juce::StringArray SystemProfile::getLines()
{
    // Zeroed, so that the fields are empty strings if uname fails.
    utsname kernel{};
    ::uname (&kernel);

    juce::StringArray lines;
    lines.add ("Software:");
    lines.add ("  System: " + juce::String (ZTSystemName::get()));
    lines.add (juce::StringArray ({ "  Kernel:", kernel.sysname, kernel.release, kernel.version })
                   .joinIntoString (" "));
    lines.add ("Hardware:");
    lines.add ("  Model: " + ReadLine (juce::File ("/sys/class/dmi/id/product_name")));
    lines.add ("  Processor: " + ReadValue ("/proc/cpuinfo", "model name", ":"));
    lines.add ("  Cores: " + juce::String (juce::SystemStats::getNumCpus()));
    lines.add ("  Memory: " + ReadValue ("/proc/meminfo", "MemTotal", ":"));
    AddBus (lines, "FireWire:", "/sys/bus/firewire/devices", { "vendor_name", "model_name", "guid" });
    AddBus (lines, "Thunderbolt:", "/sys/bus/thunderbolt/devices",
            { "vendor_name", "device_name", "unique_id" });
    return lines;
}
