#include "usage/ReportTransport.h"

#include "library/ZTK2PluginSupport.h"
#include "library/ZTK2Ref.h"
#include "library/ZTK2Settings.h"
#include "platform/app/ZTSafeParser.h"
#include "usage/DataReporterHelpers.h"
#include "usage/https/VerInfo.h"

#include <algorithm>

using namespace DataReporterHelpers;

namespace
{
constexpr auto scheme = "https://";

std::string QueryFor (const std::string& deviceUUID) { return "hwID[]=" + deviceUUID; }

/** Answers that say nothing against the report itself: it is worth another try. */
bool IsServerInTrouble (int status)
{
    return status == 401 || status == 403 || status == 408 || status == 429 || status >= 500;
}

bool IsJsonValue (const juce::String& text)
{
    const auto list = ZTSafeParser::parseJson ("[" + text + "]");
    return list.isArray() && list.size() == 1;
}
} // namespace

ZTK2Status reloadHardwareIdInfo (const std::string& driverClientName, std::vector<HardwareInfo>& units)
{
    constexpr uint32_t refuseOtherVersions = 1;
    ZTK2Status status = kZTK2ErrNoDriver;
    const auto driver = ZTK2Ref<IZTK2Driver>::adopt (static_cast<IZTK2Driver*> (
        OpenZTK2Driver2 (driverClientName.c_str(), 1, &status, refuseOtherVersions)));
    if (! driver)
        return ZTFAILED (status) ? status : kZTK2ErrNoDriver;

    ZTK2SystemInfo system{};
    if (ZTFAILED (driver->GetSystemInfo (&system, offsetof (ZTK2SystemInfo, buildNumber))))
        system.numDevices = 0;

    units.clear();
    for (uint32_t i = 0; i < system.numDevices; ++i)
    {
        ZTK2DeviceInfo info{};
        if (ZTSUCCEEDED (driver->GetDeviceInfo (i, &info, sizeof (info))))
            units.push_back (HardwareInfo (info.hardwareID, info.type));
    }
    return kZTK2OK;
}

//======================================================================================================================
ReportTransport::ReportTransport (std::string driverClientName, std::function<bool()> mustStop)
    : m_driverClientName (std::move (driverClientName)), m_mustStop (std::move (mustStop)),
      m_useProductionServer (ZTK2Settings::Get ("UserMetricsUsesProductionServer", 1) == 1),
      m_context ("\"none\""), m_userID (unknownUserID)
{
}

bool ReportTransport::hasConsent()
{
    unsigned int consent = 0;
    ZT::OsDataLoadVal ("Software\\Zentara Audio\\SendUserMetrics", "SendUserMetrics", &consent, 0, 1);
    return consent != 0;
}

std::string ReportTransport::getUserID() const
{
    const std::lock_guard<std::mutex> guard (m_lock);
    return m_userID;
}

std::string ReportTransport::getContext() const
{
    const std::lock_guard<std::mutex> guard (m_lock);
    return m_context;
}

ZTK2Status ReportTransport::sendMessageToServer (const MessageData& message)
{
    const bool isBatch = message.m_type == MessageData::e_messageTypeBatch;
    const bool isWhole = isBatch || message.m_type == MessageData::e_messageTypeCached;

    auto status =
        configureSegmentURL (isBatch ? e_requestTypeBatch : e_requestTypeTrack, message.m_deviceUUID);
    if (! isValidUserID (getUserID()))
        status = ZTFAILED (status) ? status : kZTK2ErrNotFound;
    if (ZTFAILED (status) || ! (isWhole || message.isTrackable()))
        return status;

    return post (isWhole ? message.m_body
                         : "{\n  \"userId\": \"" + jsonEscaped (getUserID())
                               + "\",\n  \"context\": " + getContext() + ",\n  " + message.m_body + "\n}");
}

/** The only way out. */
ZTHttps::Answer ReportTransport::ask (ZTHttps::Request request) const
{
    if (! hasConsent())
        return {};
    request.userAgent = VerInfo::getUserAgent();
    return ZTHttps::send (request, m_mustStop);
}

ZTK2Status ReportTransport::post (const std::string& body) const
{
    ZTHttps::Request request;
    request.url = m_segmentURL;
    request.userName = m_writeKey;
    request.headers = { "Content-Type: application/json" };
    request.isPost = true;
    request.body = body;
    const auto answer = ask (std::move (request));
    const bool isSent = answer.status != 0 && ! IsServerInTrouble (answer.status);
    return isSent ? ZTK2Status (kZTK2OK) : kZTK2ErrNetwork;
}

void ReportTransport::pingServerForUserID (const std::string& deviceUUID)
{
    sendMessageToServer (
        MessageData (MessageData::e_messageTypePing, "\"event\":\"Ping for User ID\"", deviceUUID));
}

ZTK2Status ReportTransport::configureSegmentURL (RequestType type, const std::string& deviceUUID)
{
    const auto status = initSegmentURL (deviceUUID);
    m_segmentURL = ZTFAILED (status)
                       ? std::string()
                       : scheme + m_baseURL + "/" + (type == e_requestTypeBatch ? "batch" : "track");
    return status;
}

ZTK2Status ReportTransport::initSegmentURL (const std::string& deviceUUID)
{
    const auto host =
        ZTK2Settings::GetText (m_useProductionServer ? "VersionInfoHost" : "VersionInfoStagingHost");
    if (host.empty())
        return kZTK2ErrNetwork;

    std::vector<HardwareInfo> units;
    auto status = reloadHardwareIdInfo (m_driverClientName, units);
    if (ZTFAILED (status))
        return status;

    std::string query = deviceUUID.empty() ? "" : QueryFor (deviceUUID);
    if (deviceUUID.empty())
        for (const auto& unit : units)
            query += (query.empty() ? "" : "&") + QueryFor (unit.deviceUUID);

    ZTHttps::Request request;
    request.url = scheme + host + "/verinfo?" + query;
    const auto answer = ask (std::move (request));
    if (! answer.isGood())
        return kZTK2ErrNetwork;

    std::string userID;
    status = takeServerInfo (answer.body, userID);
    if (ZTFAILED (status))
        return status;

    auto& database = DeviceDatabase::getInstance();
    if (! deviceUUID.empty() && isValidUserID (userID)
        && ! isValidUserID (database.getUserIDForDeviceUUID (deviceUUID)))
    {
        database.addEntry (deviceUUID, userID);
        status = database.writeToFile();
    }
    if (deviceUUID.empty() && ! userID.empty())
    {
        const std::lock_guard<std::mutex> guard (m_lock);
        m_userID = userID;
    }
    chooseUserID (units);
    return status;
}

/** Takes an answer over when all of it makes sense. */
ZTK2Status ReportTransport::takeServerInfo (const std::string& answer, std::string& userID)
{
    if (answer.empty())
        return kZTK2OK;
    const auto root = ZTSafeParser::parseXml (juce::String::fromUTF8 (answer.c_str()));
    if (root == nullptr)
        return kZTK2ErrNullPointer;
    const auto* segment = root->hasTagName ("ztkparams") ? root->getChildByName ("segment") : nullptr;
    if (segment == nullptr)
        return kZTK2OK;

    const auto* context = segment->getChildByName ("context");
    if (context != nullptr && ! IsJsonValue (context->getAllSubText()))
        return kZTK2ErrNullPointer;

    if (const auto* key = segment->getChildByName ("writekey"))
        m_writeKey = key->getAllSubText().trim().toStdString();
    if (const auto* url = segment->getChildByName ("base_url"))
        m_baseURL = url->getAllSubText().fromFirstOccurrenceOf (scheme, false, true).trim().toStdString();
    if (const auto* user = segment->getChildByName ("user_id"))
        userID = user->getAllSubText().trim().toStdString();
    if (context != nullptr)
    {
        const std::lock_guard<std::mutex> guard (m_lock);
        m_context = context->getAllSubText().toStdString();
    }
    return kZTK2OK;
}

/** The device database goes before the service, when all units belong to the same user. */
void ReportTransport::chooseUserID (const std::vector<HardwareInfo>& units)
{
    if (units.empty())
        return;
    auto& database = DeviceDatabase::getInstance();
    const auto userID = database.getUserIDForDeviceUUID (units.front().deviceUUID);
    const bool isOne = std::all_of (units.begin(), units.end(),
                                    [&] (auto& unit)
                                    { return database.getUserIDForDeviceUUID (unit.deviceUUID) == userID; });
    const std::lock_guard<std::mutex> guard (m_lock);
    if (isOne && isValidUserID (userID))
        m_userID = userID;
}
