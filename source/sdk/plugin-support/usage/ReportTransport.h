#pragma once

#include "usage/DeviceDatabase.h"
#include "usage/https/ZTHttps.h"
#include "usage/MessageData.h"
#include "usage/UsageStatus.h"

#include <functional>
#include <mutex>
#include <string>
#include <vector>

/** The units that are connected now, in the driver's order. The status is that of opening the driver. */
ZTK2Status reloadHardwareIdInfo (const std::string& driverClientName, std::vector<HardwareInfo>& units);

/** Takes one report at a time to the maker. The version service says before each where reports go, and who the user is.

    Without the user's consent, the setting "SendUserMetrics", there is no request at all. One thread at a time.
*/
class ReportTransport
{
public:
    /** A transfer ends soon after `mustStop` says so. */
    ReportTransport (std::string driverClientName, std::function<bool()> mustStop);

    static bool hasConsent();

    /** Answers 0 when the report has arrived, else why it has to be kept. */
    ZTK2Status sendMessageToServer (const MessageData& message);

    /** Asks whose unit this is; the device database keeps the answer. */
    void pingServerForUserID (const std::string& deviceUUID);

    /** As the service last said it; any thread. */
    std::string getUserID() const;
    std::string getContext() const;

private:
    enum RequestType
    {
        e_requestTypeTrack,
        e_requestTypeBatch
    };

    ZTK2Status configureSegmentURL (RequestType type, const std::string& deviceUUID);
    ZTK2Status initSegmentURL (const std::string& deviceUUID);
    ZTK2Status takeServerInfo (const std::string& answer, std::string& userID);
    void chooseUserID (const std::vector<HardwareInfo>& units);
    ZTK2Status post (const std::string& body) const;
    ZTHttps::Answer ask (ZTHttps::Request request) const;

    const std::string m_driverClientName;
    const std::function<bool()> m_mustStop;
    const bool m_useProductionServer;

    std::string m_segmentURL, m_baseURL, m_writeKey;

    mutable std::mutex m_lock; ///< guards these two
    std::string m_context, m_userID;
};
