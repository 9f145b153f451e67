#pragma once

#include "usage/BackgroundWork.h"
#include "usage/ReportTransport.h"
#include "usage/UsageCache.h"

#include <deque>

/** What reports tell of a plug-in. */
struct ReportedPlugIn
{
    std::string name;
    const char* format = "vst";
    bool isPreamp = false;
    const char* state = "unknown";
};

/** Sends reports of how the product is used to the maker: what happened, with which units, in which program.

    Nothing leaves the computer without the user's consent. Reports wait in a queue, which a thread sends one after the
    other; what can't be sent goes into a file for another time. Nobody who reports something waits for the network.
*/
class DataReporter
{
public:
    /** The name is the one under which this process opens the driver. */
    explicit DataReporter (std::string driverClientName = "user_metrics");

    ~DataReporter() { stop(); }

    /** Breaks off what is being sent, and keeps what waits. Nothing is sent any more. */
    void stop();

    /** While anything is being sent, or users are asked for. */
    bool isRunning() const
    {
        return m_sending.isRunning() || m_caching.isRunning() || m_harvesting.isRunning();
    }

    // ---- what happened ----
    //
    // These answer 0, also without the user's consent, or why the report makes no sense.

    ZTK2Status sendLoadedPluginMessage (const ReportedPlugIn* plug, bool loaded);
    ZTK2Status sendOutOfDSPMessage() { return sendExceededResourceLimitMessage ("dsp"); }
    ZTK2Status sendExceededResourceLimitMessage (const std::string& resource);

    /** The profile is a JSON object that lists the units under "hardware_ids". */
    ZTK2Status sendConnectEventMessage (const std::string& profileJSON);

    enum DSPSpanInfoType
    {
        e_spanInfoCountChanged,
        e_spanInfoDSPFull,
        e_spanInfoActivePairs
    };

    /** `info` is a row of "ztk_metric_…:" marks, each with its value behind it. */
    ZTK2Status addDSPSpanInfo (DSPSpanInfoType type, int count, const std::string& info);

    /** Sends again what the file holds. */
    ZTK2Status sendCachedData();

    static std::string getHostExecutableName();

private:
    // The queue.
    bool addDataToMessageQueue (MessageData message);
    void run();
    bool takeMessage (MessageData& message);
    void noteResult (const MessageData& message, ZTK2Status status);
    void harvestUserIDs (const std::string& profile);
    std::string getDeviceListInfo() const;

    // What could not be sent (CachedData.cpp).
    void writeMessageToCacheFile (const MessageData& message);
    void repairUserID (std::string& record) const;
    void runCachePass();
    std::vector<MessageData> packRecords (const UsageCache::Records& records, bool asBatches) const;
    void noteCachedResult (const MessageData& message, ZTK2Status status);

    const std::string m_driverClientName;

    std::mutex m_queueLock; ///< guards these three
    std::deque<MessageData> m_messageQueue;
    bool m_isQueueServed = false;
    std::string m_connectProfile;

    std::mutex m_cacheLock; ///< guards these three
    UsageCache m_cache;
    size_t m_numBatches = 0; ///< on their way, of what was taken out of the file
    UsageCache::Records m_failedRecords;

    BackgroundWork m_sending, m_caching, m_harvesting;
    ReportTransport m_transport;
};
