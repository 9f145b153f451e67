/*
 * Puts together the report that goes with a message: what the user read, the system, what the
 * driver says of its buses, devices, DSPs and sessions, and the driver's log. WriteLogFile()
 * gathers all of it in a Report in memory, section by section, and writes the file only at the
 * end. What the driver fails to give is noted as a line or left out, and the rest goes on. The log
 * is copied in two passes by one LogCopy: first what is there, then what follows once the driver
 * was told to dump its state.
 */
#include "messages/AsyncMessageDisplay.h"

#include "library/ZTK2PluginSupport.h"
#include "library/ZTK2Ref.h"
#include "library/ZTK2Settings.h"
#include "messages/log/DriverLogReader.h"
#include "messages/log/MessageCatalog.h"
#include "messages/SystemProfile.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"
#include "platform/ZTSystemName.h"
#include "usage/https/VerInfo.h"

#include "ZTToolkit.h"

#include <cstdarg>

namespace
{
constexpr uint32_t numReports = 10;
constexpr uint32_t entriesInBatch = 50, maxEntries = 1000000;

template <size_t count>
const char* NameOf (const char* const (&names)[count], uint32_t number)
{
    // The number comes from the driver and is checked before it becomes an index: 4 as a bus type
    // gives "Unknown".
    return number < count ? names[number] : "Unknown";
}

// The position in these tables is the driver's number, so their order must stay: 3 is USB here.
constexpr const char* busTypes[] = { "PCIe", "1394", "Thunderbolt", "USB" };
constexpr const char* dspStates[] = { "Enabled", "Disabled", "Failed Diagnostics", "Crashed",
                                      "Disconnected" };
constexpr const char* sessionTypes[] = { "Plugin", "Mixer", "Meter" };

template <size_t size>
std::string Text (const char (&characters)[size])
{
    // Stops at the array's end when a text fills it without a final zero.
    return { characters, ::strnlen (characters, size) };
}

/** A text that grows in memory, so that the file is written whole. */
class Report
{
public:
    Report() : stream (::open_memstream (&text, &size)) {}
    ~Report()
    {
        // Closing may still write to the buffer, so it is freed afterwards; it belongs to the
        // caller of open_memstream().
        std::fclose (stream);
        std::free (text);
    }

    void print (const char* format, ...) __attribute__ ((format (printf, 2, 3)))
    {
        va_list arguments;
        va_start (arguments, format);
        std::vfprintf (stream, format, arguments);
        va_end (arguments);
    }

    // Top byte, next byte and low 16 bits: 0x01020003 is printed as 1.02.003. `firstPart` masks
    // the first number: with 0xF, 0x21020003 gives 1.02.003 as well.
    void printVersion (const char* name, uint32_t version, uint32_t firstPart = 0xFF)
    {
        print ("#    %s version: %d.%02d.%03d\n", name, version >> 24 & firstPart, version >> 16 & 0xFF,
               version & 0xFFFF);
    }

    FILE* getStream() { return stream; }

    std::string get()
    {
        // Only after a flush do `text` and `size` cover all that was printed.
        std::fflush (stream);
        return { text, size };
    }

private:
    // open_memstream() keeps the addresses of these two and fills them in. They have to stand
    // before `stream`, or their initialisers would run after it and wipe what it stored.
    char* text = nullptr;
    size_t size = 0;
    FILE* const stream;

    JUCE_DECLARE_NON_COPYABLE (Report)
};

//======================================================================================================================
void PrintBus (Report& report, IZTK2Driver& driver, uint32_t number, uint32_t count)
{
    ZTK2BusInfo info{};
    if (ZTFAILED (driver.GetBusInfo (number - 1, &info, sizeof (info))))
    {
        report.print ("#  Failed to get information for bus %i\n", number);
        return;
    }
    report.print ("#  Info for bus %i/%i:\n#    Index: %llX\n#    Type: %i [%s]\n", number, count,
                  (unsigned long long) info.busID, info.type, NameOf (busTypes, info.type));
    if (info.type == kZTK2BusFirewire)
        report.print ("#    Bandwidth:\n#      Maximum: %i\n#      Limit: %i\n#      Available: %i\n"
                      "#      Allocated: %i\n#      Consumed: %i\n",
                      info.maximumBandwidth, info.usableBandwidth, info.availableBandwidth,
                      info.allocatedBandwidth, info.consumedBandwidth);
}

// `device` is the driver's index from 0, while `number` counts from 1 for the reader: the first
// DSP of the first device comes in as 0 and 1.
void PrintDSP (Report& report, IZTK2Driver& driver, uint32_t device, uint32_t number, uint32_t count)
{
    report.print ("#    DSP %i/%i:\n", number, count);
    ZTK2DSPInfo info{};
    if (ZTFAILED (driver.GetDSPInfo (device, number - 1, &info, sizeof (info))))
    {
        report.print ("#      Failed to get DSP information.\n");
        return;
    }
    report.print ("#      State: %s\n#      Plug-ins: %i  (Synch: %i  Asynch: %i)\n#      Allocated CPU: %i\n"
                  "#      Waits: %i\n",
                  NameOf (dspStates, info.state), info.numPlugins, info.numPlugins - info.numAsynchronous,
                  info.numAsynchronous, info.load, info.completionWaits);
}

void PrintDevice (Report& report, IZTK2Driver& driver, uint32_t number, uint32_t count)
{
    ZTK2DeviceInfo info{};
    if (ZTFAILED (driver.GetDeviceInfo (number - 1, &info, sizeof (info))))
    {
        report.print ("#  Failed to get information for device %i\n", number);
        return;
    }
    unsigned long long bus;
    // The bus number lies in a reserved field; copying its bytes works whatever their alignment.
    // It is printed in hexadecimal like the Index in PrintBus(), so that the two can be compared.
    std::memcpy (&bus, info.reserved3, sizeof (bus));
    report.print ("#  Info for device %i/%i [bus %llX]\n#    Device type: %i [%s]\n#    Number of DSPs: %i\n"
                  "#    Serial number: %s\n",
                  number, count, bus, info.type, Text (info.name).c_str(), info.numDSPs,
                  Text (info.serial).c_str());
    report.printVersion ("Firmware", info.firmwareVersion);
    report.printVersion ("FPGA", info.fpgaRevision, 0xF);
    // A version with all bits set is left out; it would read 255.255.65535.
    if (info.interfaceVersion != 0xFFFFFFFF)
        report.printVersion ("ARM", info.interfaceVersion);
    report.printVersion ("Bootloader", info.bootLoaderVersion);
    report.print ("#    Product Features: 0x%x\n", info.cardDescriptor);
    for (uint32_t dsp = 1; dsp <= info.numDSPs; ++dsp)
        PrintDSP (report, driver, number - 1, dsp, info.numDSPs);
}

void PrintSessions (Report& report, IZTK2Driver& driver, uint32_t count)
{
    uint32_t numPlugins = 0;
    report.print ("#\n#  Open sessions: (%i)\n", count);
    for (uint32_t number = 1; number <= count; ++number)
    {
        report.print ("#  Info for session %i/%i:\n", number, count);
        ZTK2SessionInfo info{};
        if (ZTFAILED (driver.GetSessionInfo (number - 1, &info, sizeof (info))))
        {
            report.print ("#    Failed to get session information.\n");
            // A session that can't be read is missing from the total: of three with 2 plug-ins
            // each, one failing, 4 are counted.
            continue;
        }
        report.print ("#    Name: %s\n#    Session type: %s\n#    Sample rate: %i\n#    Block size: %i\n"
                      "#    Plug-in count: %i\n",
                      Text (info.name).c_str(), NameOf (sessionTypes, info.type), info.sampleRate,
                      info.blockSize, info.numPlugins);
        numPlugins += info.numPlugins;
    }
    report.print ("#  Total number of plug-ins: %i\n", numPlugins);
}

void PrintDriver (Report& report)
{
    const auto driver = ZTK2Ref<IZTK2Driver>::adopt (
        static_cast<IZTK2Driver*> (OpenZTK2Driver2 ("AutoLogInfo", 1, nullptr, 1)));
    ZTK2SystemInfo info{};
    // The size handed to the driver ends just before buildNumber, so nothing printed below may lie
    // at or beyond that field.
    constexpr uint32_t size = offsetof (ZTK2SystemInfo, buildNumber);
    if (! driver)
    {
        report.print ("#  Failed to open ZTK driver\n");
        return;
    }
    if (ZTFAILED (driver->GetSystemInfo (&info, size)))
    {
        report.print ("#  Failed to get system information from driver\n");
        return;
    }

    report.print ("#    Number of ZTK devices: %i\n#    Number of buses: %i\n", info.numDevices,
                  info.numBuses);
    report.printVersion ("System driver", info.driverVersion);
    report.print ("#\n");
    for (uint32_t bus = 1; bus <= info.numBuses; ++bus)
        PrintBus (report, *driver.get(), bus, info.numBuses);
    report.print ("#\n");
    for (uint32_t device = 1; device <= info.numDevices; ++device)
        PrintDevice (report, *driver.get(), device, info.numDevices);
    // The limit counts hundredths of a percent: 8500 becomes 85.0%.
    report.print ("#\n#  DSP Load Limit is %sabled.  Load Limit: %0.1f%%\n",
                  info.loadLimitEnabled != 0 ? "En" : "Dis", info.loadLimit * 100 / 10000.0);
    PrintSessions (report, *driver.get(), info.numSessions);
}

//======================================================================================================================
/** Copies the driver's log into the report, up to a limit for the whole file. */
class LogCopy
{
public:
    explicit LogCopy (Report& target) : report (target) {}

    /** Writes one batch and answers how many entries there were. */
    uint32_t copy()
    {
        ZTLogEntry entries[entriesInBatch];
        // The last batch is cut to what the limit leaves: after 999980 entries, 20 are asked for.
        // `written` goes on through both passes, so the limit covers them together.
        const uint32_t count = reader.Read (entries, std::min (entriesInBatch, maxEntries - written));
        catalog.Write (report.getStream(), entries, count, nullptr);
        written += count;
        return count;
    }

private:
    Report& report;
    DriverLogReader reader;
    const MessageCatalog catalog{ nullptr };
    uint32_t written = 0;
};

/** Has the driver note how it is. False when it did not do all of it. */
bool DumpDriverState (ZTK2Handle device)
{
    constexpr int watchdogPauseMs = 200;
    const auto dump = [device] (uint32_t selector)
    {
        uint32_t count = 0, size = 0;
        // Success also needs an answer of exactly 4 bytes; the count itself isn't used.
        return ZTSUCCEEDED (ZTK2Ioctl (device, selector, nullptr, 0, &count, sizeof (count), &size))
               && size == sizeof (count);
    };
    if (! dump (kZTK2SelDumpStateToLog) || ! dump (kZTK2SelDumpWatchdogTimersToLog))
        return false;
    // The timers are noted twice, 200 ms apart, so that the log has two readings to compare.
    juce::Thread::sleep (watchdogPauseMs);
    return dump (kZTK2SelDumpWatchdogTimersToLog);
}

void PrintDriverState (Report& report, LogCopy* log)
{
    const auto device = OpenZTK2SystemDevice();
    if (device == 0)
    {
        report.print ("# Failed to open ZTK driver.\n");
        return;
    }
    // The first dump that fails ends the series, and then nothing more is copied. The device is
    // needed only for the dumps; the entries come through the reader in `log`.
    const bool isThere = DumpDriverState (device);
    CloseZTK2SystemDevice (device);
    while (isThere && log != nullptr && log->copy() > 0)
        ;
}
} // namespace

std::string AsyncMessageDisplay::WriteLogFile (QuilletUserMsg id, const std::string& text)
{
    // A stored 9 gives file 9 and leaves 0 for the next, so ten files are overwritten in turn. The
    // index moves on before anything is written, so a failed write uses up its number, too.
    const uint32_t number = ZTK2Settings::Get ("DriverLogFileIndex", 0) % numReports;
    ZTK2Settings::Set ("DriverLogFileIndex", (number + 1) % numReports);

    Report report;
    report.print ("#  Log generation date: %s  (Message ID %i)\n",
                  juce::Time::getCurrentTime().toString (true, true, true, false).toRawUTF8(), id);
    // Each line break is followed by the prefix again, so that a text of several lines stays
    // within the "#" lines.
    report.print ("#\n#  Message text:\n#    %s\n#\n", juce::String::fromUTF8 (text.c_str())
                                                           .replace ("\n", "\n#    ")
                                                           .replace ("\r", "\r#    ")
                                                           .toRawUTF8());
    report.print ("#  OS version: %s\n", ZTSystemName::get().c_str());
    report.print ("#  Build Number: %i  ( %s)\n#\n#  System profile:\n", 0,
                  VerInfo::getSoftwareVersion().c_str());
    PrintDriver (report);

    report.print ("#\n#  Mac OSX System Profile Data:\n#\n");
    for (const auto& line : SystemProfile::getLines())
        report.print ("#  %s\n", line.toRawUTF8());

    std::unique_ptr<LogCopy> log;
    try
    {
        // When the constructor throws, `log` stays empty: PrintDriverState() still asks for the
        // dumps but copies nothing.
        log = std::make_unique<LogCopy> (report);
        while (log->copy() > 0)
            ;
    }
    catch (const std::runtime_error&)
    {
        // Without a driver the rest is all the more worth knowing.
    }
    report.print ("#\n#  Dumping driver state to log\n#\n");
    PrintDriverState (report, log.get());

    const auto path = ZTFolders::logs() + "/ZTK-Driver-Log-" + std::to_string (number) + ".log";
    // On failure the path is empty, and show() then uploads nothing even when the answer is
    // "Send".
    if (ZTFileOps::writeWhole (path, report.get()))
        return path;
    std::fprintf (stderr, "The driver's log could not be written to %s.\n", path.c_str());
    return {};
}
