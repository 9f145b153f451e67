/*
 * Builds a text profile of the software, the units, the computer and its FireWire buses, and sets
 * some of the same values as properties of a var on the way. Both public ways in go through
 * describe(), which runs the sections in a fixed order into one memory stream. Log() then writes
 * that text to a file, while LogConnectEventProfile() drops it and leaves only the properties to
 * its caller. What is said of a unit beyond its own answers is chosen by its type, with the help
 * of ZTK2Models.
 */
#include "meter/requests/ZTKSystemLogger.h"

#include "device-info/ZTK2BusStats.h"
#include "interface/ZTK2Models.h"
#include "meter/ZTKMeter.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTSystemName.h"

namespace
{
using Text = juce::OutputStream;

/** The driver has the card among those of the computer. */
bool isOnUSB (const ZTK2Model& model) { return model.bus == ZTK2Model::usb || model.type == kZTK2PcieCard; }

/** Made for FireWire, and reached through a card that is put in. */
bool hasOptionCard (const ZTK2Model& model)
{
    return model.bus == ZTK2Model::thunderbolt
           && ZTK2Models::IsMixedOn (model.cards[0].number, ZTK2Model::firewire);
}

struct Unit
{
    // The defaults make an empty Unit usable: the name can go into a String as it is, and the null
    // connection is what the caller tests for.
    const char *name = "", *connection = nullptr;
};

/** Without a connection for a type that nobody knows. */
Unit unitOfType (int type)
{
    static constexpr Unit oldCards[] = { { "ZTK-2 Internal", "PCIE" }, { "ZTK-2 Laptop", "PCIE" } };
    // The type itself is the index here, so types 0 and 1 are answered from this table and never
    // reach ZTK2Models. A type of -1, used for a unit that gave no information, fails this test.
    if (juce::isPositiveAndBelow (type, (int) std::size (oldCards)))
        return oldCards[type];

    const auto* model = ZTK2Models::Find (type);
    if (model == nullptr)
        return {};
    // The order matters: isOnUSB goes first because it also accepts a unit by its type, whatever
    // its bus field says. Each bus that is left after both tests is named "Firewire".
    return { model->name, isOnUSB (*model)                       ? "USB"
                          : model->bus == ZTK2Model::thunderbolt ? "Thunderbolt"
                                                                 : "Firewire" };
}

const char* editionOf (uint32_t numDSPs)
{
    // A unit that gave no information comes in with 0 DSPs and gets "...", as does a count without
    // an edition, such as 3.
    switch (numDSPs)
    {
        case 1:
            return "- EINS";
        case 2:
            return "- ZWO";
        case 4:
            return "- VIER";
        case 6:
            return "- SECH";
        case 8:
            return "- ACHT";
        default:
            return "...";
    }
}

void set (juce::var& profile, const char* name, const juce::var& value)
{
    // When the var holds no object the value is dropped silently, so the sections can write their
    // text without checking the profile first.
    if (auto* object = profile.getDynamicObject())
        object->setProperty (name, value);
}

const auto separator = juce::String::repeatedString ("-", 75) + "\n";

//======================================================================================================================
void LogGeneralInfo (Text& text, juce::var& profile)
{
    text << "Zentara Audio\n"
         << "ZTK System Info\t\t\t\t\tDate: "
         << juce::Time::getCurrentTime().toString (true, true, true, false) << "\n"
         << separator << "\t\t\t ZTK Software \t\t\t\n\n"
         << "ZTK Software Release Version: \t\t " << GetSwVersion() << "\n";
    set (profile, "software_version", GetSwVersion());
    // The date in the text is in local time, but this property is in UTC; the two may differ by
    // hours.
    set (profile, "timestamp", ZTKSystemLogger::getTimeStamp());
}

void LogZTK2SoftwareVersion (Text& text, CZTK2Info& info)
{
    char version[128] = {};
    info.GetSystemDriverVersion (version);
    text << "ZTK-2 Engine Version: \t\t\t " << version << "\n";
}

void LogHardwareHeadingInfo (Text& text, CZTK2Info& info, juce::var& profile)
{
    const int count = info.NumUnits();
    text << separator << "\t\t\t ZTK Hardware \t\t\t\n\n"
         << "Number of Devices:\t\t\t " << count << "\n"
         << separator << "\n";
    set (profile, "number_of_devices", count);
}

/** A line with one of the texts that a unit tells of itself. */
void writeUnitText (Text& text, CZTK2Info& info, int unit, const char* label,
                    ZTK2Status (CZTK2Info::*read) (int, char*))
{
    // The readers share one signature, so a pointer to the member function is enough to choose
    // among them. The buffer starts zeroed: if a reader leaves it untouched, the label stands
    // alone on its line.
    char value[128] = {};
    (info.*read) (unit, value);
    text << label << value << "\n";
}

void logUSBVersions (Text& text, CZTK2Info& info, int unit)
{
    char firmware[128] = {}, interface[128] = {}, kit[128] = {};
    // A negative status means failure. The three buffers are printed only otherwise, so the
    // versions appear together or not at all.
    if (info.GetCyfx3Versions (unit, firmware, interface, kit) < 0)
        text << "USB Version information unavailable\n";
    else
        text << "USB Firmware Version: \t\t\t " << firmware << "\n"
             << "USB Firmware API Version: \t\t " << interface << "\n"
             << "USB SDK Version: \t\t\t " << kit << "\n";
}

/** What a unit has beyond the others, by its type. */
void logExtras (Text& text, CZTK2Info& info, int unit, int type)
{
    if (ZTK2Models::Has (type, ZTK2Model::sixDSPs))
        writeUnitText (text, info, unit, "Aux FPGA version: \t\t\t ", &CZTK2Info::GetAuxFPGAVersion);

    // Set before the call, so that a unit which leaves the value alone counts as having no link
    // board and gets no line.
    auto linkBoard = kLinkBoardNone;
    info.GetLinkBoardType (unit, &linkBoard);
    if (linkBoard != kLinkBoardNone)
        text << "ADLB version: \t\t\t\t " << (linkBoard == kLinkBoardSecond ? "1100U" : "1100D") << "\n";

    char version[128] = {}, chip[128] = {};
    info.GetArmVersion (unit, version, chip);
    // An empty version is taken as the sign that there is nothing to tell, and the line is left
    // out instead of being printed with an empty value.
    if (version[0] != 0)
        text << "Microprocessor version: \t\t " << version << " " << chip << "\n";

    if (ZTK2Models::Is (type, isOnUSB))
        logUSBVersions (text, info, unit);
    if (info.IsUsbSlowerThanSuperSpeed())
        text << "\nA USB ZTK-2 device is present on a non-SuperSpeed link\n";
}

void LogZTK2HardwareInfo (Text& text, CZTK2Info& info, juce::var& profile)
{
    juce::var connections, ids, names;
    for (int unit = 0, end = info.NumUnits(); unit < end; ++unit)
    {
        ZTK2DeviceInfo device{};
        const bool answers = info.GetDeviceInfo (unit, &device, sizeof (device)) == kZTK2OK;
        // A unit that doesn't answer is still listed, with type -1 and 0 DSPs. Its name becomes an
        // empty model, a space and "...", and the type finds no connection.
        const int type = answers ? (int) device.type : -1;
        const auto [model, connection] = unitOfType (type);
        const auto name = juce::String (model) + " " + editionOf (answers ? device.numDSPs : 0);
        // Only known connections are added, while names and ids get an entry for each unit. With
        // three units of which one is unknown there are two connections and three names, so the
        // lists must not be matched by index.
        if (connection != nullptr)
            connections.append (connection);
        names.append (name);

        char id[128] = {};
        info.GetHardwareID (unit, id);
        ids.append (id);

        // The text counts units from 1, but the calls to the driver count from 0: "Device # : 1"
        // is unit 0.
        text << "Device # :\t\t\t\t " << unit + 1 << "\n"
             << "Device Type: \t\t\t\t " << name
             << (ZTK2Models::Is (type, hasOptionCard) ? " with Thunderbolt Option Card" : "") << "\n"
             << "Hardware ID: \t\t\t\t " << id << "\n";
        writeUnitText (text, info, unit, "Serial number: \t\t\t\t ", &CZTK2Info::GetSerialNumber);
        writeUnitText (text, info, unit, "ZTK-2 driver version: \t\t\t ", &CZTK2Info::GetCardDriverVersion);
        writeUnitText (text, info, unit, "DSP Bootloader version: \t\t ", &CZTK2Info::GetBootLoaderVersion);
        writeUnitText (text, info, unit, "DSP Framework version: \t\t\t ", &CZTK2Info::GetFirmwareVersion);
        writeUnitText (text, info, unit, "FPGA version: \t\t\t\t ", &CZTK2Info::GetFPGAVersion);
        logExtras (text, info, unit, type);
        text << "\n";
    }
    set (profile, "connections_types", connections);
    set (profile, "hardware_ids", ids);
    set (profile, "device_names", names);
}

juce::String readComputerModel()
{
    // The order decides: the second file is tried only when the first can't be read or has no
    // bytes. When neither gives anything the model is an empty text.
    for (const auto* file : { "/sys/class/dmi/id/product_name", "/proc/device-tree/model" })
    {
        juce::MemoryBlock bytes;
        if (juce::File (file).loadFileAsData (bytes) && ! bytes.isEmpty())
            return juce::String::createStringFromData (bytes.getData(), (int) bytes.getSize()).trim();
    }
    return {};
}

void LogHostSystemInfo (Text& text, juce::var& profile)
{
    using Stats = juce::SystemStats;
    const juce::String system (ZTSystemName::get()), model (readComputerModel());
    // A computer with 8 processors at 3200 MHz gives "3200 MHz (x8)". The same text goes into the
    // file and into the profile.
    const auto cpu =
        juce::String::formatted ("%d MHz (x%d)", Stats::getCpuSpeedInMegahertz(), Stats::getNumCpus());
    const int ram = Stats::getMemorySizeInMegabytes();

    text << separator << "\t\t\t Host System Info \t\t\t\n\n"
         << "OS Version: \t\t\t " << system << "\n"
         << "Mac Model: \t\t\t " << model << "\n" // what support looks for, whatever the computer is
         << "CPU: \t\t\t\t " << cpu << "\n"
         << "RAM: \t\t\t\t " << ram << " MB\n";
    set (profile, "os_version", system);
    set (profile, "cpu", cpu);
    set (profile, "ram", ram);
    set (profile, "model_name", model);
}

void LogFirewireInfo (Text& text, CZTK2Info& info)
{
    text << separator << "\t\t\t FireWire System Info \t\t\t\n\n";
    // Without a FireWire bus the loop doesn't run and the section is only its heading.
    const ZTK2BusStats buses (kZTK2BusFirewire, &info);
    for (int i = 0; i < buses.NumBusses(); ++i)
    {
        const auto bus = buses.GetBusInfo (i);
        // Each value is widened to uint64_t so that one loop can print them all. The reserved
        // bandwidth is worked out by ZTK2BusStats; the others are fields of the bus.
        const std::pair<const char*, uint64_t> lines[] = {
            { "Bus ID:", uint64_t (bus.busID) },
            { "Maximum Bandwidth:", bus.maximumBandwidth },
            { "Bandwidth Limit:", bus.usableBandwidth },
            { "Available Bandwidth:", bus.availableBandwidth },
            { "Allocated Bandwidth:", bus.allocatedBandwidth },
            { "Consumed Bandwidth:", bus.consumedBandwidth },
            { "Reserved Bandwidth:", ZTK2BusStats::GetBandwidthReserved (&bus) },
        };
        text << "FW-" << i << ":\n";
        for (const auto& [label, value] : lines)
            text << "\t" << label << juce::String (value) << "\n";
    }
}

juce::MemoryBlock describe (CZTK2Info& info, juce::var& profile)
{
    juce::MemoryOutputStream text;
    LogGeneralInfo (text, profile);
    LogZTK2SoftwareVersion (text, info);
    LogHardwareHeadingInfo (text, info, profile);
    // Without an object the units are skipped altogether, in the text too, while the other
    // sections are still written.
    if (profile.isObject())
        LogZTK2HardwareInfo (text, info, profile);
    LogHostSystemInfo (text, profile);
    LogFirewireInfo (text, info);
    return text.getMemoryBlock();
}
} // namespace

juce::String ZTKSystemLogger::Log (const juce::String& path, CZTK2Info* info, juce::var& profile)
{
    // The information is dereferenced without a test, so the pointer must not be null. The profile
    // is filled before the file is written and keeps its values even when writing fails.
    const auto text = describe (*info, profile);
    return ZTFileOps::writeWhole (path.toStdString(), text.toString().toStdString()) ? path : juce::String();
}

void ZTKSystemLogger::LogConnectEventProfile (CZTK2Info* info, juce::var& profile)
{
    // The returned text is thrown away; the call is made for the properties it sets. Here too the
    // pointer must not be null.
    describe (*info, profile);
}

juce::String ZTKSystemLogger::getTimeStamp()
{
    const auto now = ::time (nullptr);
    // gmtime_r fills this local struct instead of a shared one, so calls from several threads
    // don't disturb each other. It gives UTC, which is what the "Z" at the end promises. The
    // result has 20 characters and fits well into the buffer.
    tm parts{};
    char text[80] = {};
    ::strftime (text, sizeof (text), "%Y-%m-%dT%H:%M:%SZ", ::gmtime_r (&now, &parts));
    return text;
}
