#include "usage/DataReporter.h"

#include "platform/app/ZTSafeParser.h"
#include "platform/ZTHostProcess.h"
#include "usage/DataReporterHelpers.h"
#include "usage/LoadedPlugIns.h"

#include <ctime>

using namespace DataReporterHelpers;

namespace
{
std::string Quoted (const std::string& text) { return "\"" + jsonEscaped (text) + "\""; }

/** The time now, in UTC. */
std::string Timestamp()
{
    const auto now = std::time (nullptr);
    std::tm utc{};
    ::gmtime_r (&now, &utc);
    char text[32];
    std::strftime (text, sizeof (text), "%Y-%m-%dT%H:%M:%SZ", &utc);
    return text;
}

/** The members of a JSON object, a line for each. */
class Members
{
public:
    explicit Members (int indent) : indent (size_t (indent), ' ') {}

    Members& add (const char* name, const std::string& text) { return addValue (name, Quoted (text)); }

    /** The value is JSON already. */
    Members& addValue (const char* name, const std::string& value)
    {
        lines += (lines.empty() ? "" : ",\n") + indent + "\"" + name + "\": " + value;
        return *this;
    }

    /** With the brackets of the object around them. */
    std::string object() const { return "{\n" + lines + "\n" + indent.substr (2) + "}"; }

private:
    const std::string indent;
    std::string lines;
};

std::string EventBody (const std::string& name, const std::string& properties)
{
    return "\"event\": " + Quoted (name) + ",\n  \"properties\": " + properties;
}

std::string TrackingID (const MessageData& message) { return std::to_string (message.m_trackingID); }

//======================================================================================================================
enum Connection
{
    unknown,
    pcie,
    firewire,
    thunderbolt
};

constexpr const char* connectionNames[] = { "\"unknown\"", "\"pcie\"", "\"firewire\"", "\"thunderbolt\"" };

/** By device type. */
constexpr Connection connections[] = {
    pcie,        unknown,     firewire,    firewire,    thunderbolt, thunderbolt, firewire,    thunderbolt,
    thunderbolt, firewire,    firewire,    thunderbolt, thunderbolt, thunderbolt, thunderbolt, thunderbolt,
    unknown,     unknown,     thunderbolt, thunderbolt, thunderbolt, thunderbolt, thunderbolt, thunderbolt,
    thunderbolt, thunderbolt, thunderbolt, unknown,     thunderbolt,
};

const char* getConnectionTypeString (ZTK2DeviceType type)
{
    return connectionNames[type >= 0 && size_t (type) < std::size (connections) ? connections[type]
                                                                                : unknown];
}

std::string DeviceList (const std::vector<HardwareInfo>& units)
{
    std::string list;
    for (const auto& unit : units)
        list += (list.empty() ? "" : ", ") + std::string ("{\"device_id\": ") + Quoted (unit.deviceUUID)
                + ", \"connection\": " + getConnectionTypeString (unit.type) + "}";
    return "[" + list + "]";
}

std::string getPluginListInfo()
{
    std::string list;
    for (const auto& plug : GetLoadedPlugIns())
        list += (list.empty() ? "" : ",\n") + std::string ("  {\n    \"name\": ") + Quoted (plug.name)
                + ",\n    \"format\": " + Quoted (plug.format) + ",\n    \"tandor\": "
                + (plug.isPreamp ? "true" : "false") + ",\n    \"state\": " + Quoted (plug.state) + "\n  }";
    return "[" + list + (list.empty() ? "]" : "\n]");
}

//======================================================================================================================
/** What a program tells of the DSPs that work together: each value stands between two marks. */
std::string SpanValue (const std::string& info, const std::string& name)
{
    const std::string mark = "ztk_metric_";
    const auto found = info.find (mark + name + ":");
    if (found == std::string::npos)
        return {};
    const auto start = found + mark.size() + name.size() + 1;
    return info.substr (start, info.find (mark, start) - start);
}

struct SpanReport
{
    const char* event;
    std::vector<std::pair<const char*, const char*>>
        values; ///< the report's name and the mark's; "" is the count
};

const SpanReport spanReports[] = {
    { "Span Count Changed",
      { { "spanCount", "" },
        { "spansChanged", "change" },
        { "deviceName", "name" },
        { "deviceId", "dev_id" },
        { "deviceOrder", "index" },
        { "deviceName", "name" } } },
    { "Span Error DSP Full",
      { { "spanCount", "" },
        { "deviceName", "name" },
        { "pluginName", "plug" },
        { "deviceId", "dev_id" },
        { "deviceOrder", "index" },
        { "activePairs", "active" } } },
    { "Span Active Pairs",
      { { "activePairs", "active" },
        { "deviceName", "name" },
        { "deviceId", "dev_id" },
        { "deviceOrder", "index" } } },
};
} // namespace

std::string DataReporter::getHostExecutableName()
{
    const auto name = ZTHostProcess::get().name;
    return name.find ("zt-mixer-engine") != std::string::npos ? "Vidurev" : name;
}

ZTK2Status DataReporter::sendLoadedPluginMessage (const ReportedPlugIn* plug, bool loaded)
{
    if (plug == nullptr)
        return kZTK2ErrNullPointer;
    MessageData message (loaded ? MessageData::e_messageTypeLoadedPlugin
                                : MessageData::e_messageTypeUnloadedPlugin);
    std::vector<HardwareInfo> units;
    if (loaded)
        reloadHardwareIdInfo (m_driverClientName, units);
    if (units.empty())
        return kZTK2OK;

    const auto version = getAppVersion();
    message.m_body =
        EventBody ("Loaded Plugin",
                   Members (4)
                       .add ("_tracking_id", TrackingID (message))
                       .add ("name", plug->name)
                       .add ("format", plug->format)
                       .add ("platform", juce::SystemStats::getOperatingSystemName().toStdString())
                       .add ("app", getHostExecutableName())
                       .add ("app_version", version)
                       .add ("bit_size", "64")
                       .add ("occurred_at", Timestamp())
                       .addValue ("plugin", Members (6).addValue ("devices", DeviceList (units)).object())
                       .object());
    addDataToMessageQueue (std::move (message));
    return kZTK2OK;
}

ZTK2Status DataReporter::sendExceededResourceLimitMessage (const std::string& resource)
{
    std::vector<HardwareInfo> units;
    reloadHardwareIdInfo (m_driverClientName, units);

    MessageData message (resource == "dsp" ? MessageData::e_messageTypeOutOfDSP
                                           : MessageData::e_messageTypeExceededResourceLimit);
    const auto lists =
        Members (6).addValue ("devices", DeviceList (units)).addValue ("plugins", getPluginListInfo());
    message.m_body =
        EventBody ("Exceeded Resource Limit",
                   Members (4)
                       .add ("_tracking_id", TrackingID (message))
                       .add ("app", getHostExecutableName())
                       .add ("app_version", getAppVersion())
                       .add ("platform", juce::SystemStats::getOperatingSystemName().toStdString())
                       .add ("name", resource)
                       .add ("occurred_at", Timestamp())
                       .addValue ("resource", lists.object())
                       .object());
    addDataToMessageQueue (std::move (message));
    return kZTK2OK;
}

ZTK2Status DataReporter::sendConnectEventMessage (const std::string& profile)
{
    const auto units = jsonGetValueForKey (profile, "hardware_ids");
    if (units.empty() || units == "null")
        return kZTK2OK;
    if (! ZTSafeParser::parseJson (juce::String::fromUTF8 (profile.c_str())).isObject())
        return kZTK2ErrInvalidArgument;

    {
        const std::lock_guard<std::mutex> guard (m_queueLock);
        m_connectProfile = profile;
    }
    if (! ReportTransport::hasConsent())
        return kZTK2OK;
    m_harvesting.start ([this, profile] { harvestUserIDs (profile); });

    MessageData message (MessageData::e_messageTypeConnectEvent);
    auto properties = profile;
    properties.insert (properties.find ('{') + 1, "\n  \"_tracking_id\": \"" + TrackingID (message) + "\",");
    message.m_body =
        EventBody ("Connected ZTK Device", properties) + ",\n  \"sentAt\": \"" + Timestamp() + "\"";
    addDataToMessageQueue (std::move (message));
    return kZTK2OK;
}

ZTK2Status DataReporter::addDSPSpanInfo (DSPSpanInfoType type, int count, const std::string& info)
{
    if (type < 0 || size_t (type) >= std::size (spanReports))
        return kZTK2ErrInvalidParameter;

    const auto& report = spanReports[type];
    MessageData message (MessageData::e_messageTypeAddDSPSpanInfo);
    Members members (4);
    members.add ("_tracking_id", TrackingID (message));
    for (const auto& [name, mark] : report.values)
        members.add (name, *mark == 0 ? std::to_string (count) : SpanValue (info, mark));
    members.add ("sentAt", Timestamp());
    message.m_body = EventBody (report.event, members.object());
    addDataToMessageQueue (std::move (message));
    return kZTK2OK;
}
