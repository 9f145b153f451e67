#include "usage/DataReporter.h"

#include "usage/DataReporterHelpers.h"

namespace
{
/** Who the users are may take long to find out. Nobody waits longer for that. */
void WaitFor (const BackgroundWork& other, const BackgroundWork& own)
{
    constexpr auto step = std::chrono::milliseconds (50), patience = std::chrono::milliseconds (5000);
    for (auto waited = step; other.isRunning() && ! own.mustStop() && waited <= patience; waited += step)
        std::this_thread::sleep_for (step);
}

bool IsFromCache (const MessageData& message)
{
    return message.m_type == MessageData::e_messageTypeBatch
           || message.m_type == MessageData::e_messageTypeCached;
}
} // namespace

DataReporter::DataReporter (std::string driverClientName)
    : m_driverClientName (std::move (driverClientName)),
      m_transport (m_driverClientName, [this] { return m_sending.mustStop(); })
{
    DeviceDatabase::getInstance(); // from now on, so that it outlives a reporter that ends with the program
}

void DataReporter::stop()
{
    for (auto* work : { &m_sending, &m_caching, &m_harvesting })
        work->askToStop();
    for (auto* work : { &m_caching, &m_harvesting, &m_sending })
        work->stop();

    MessageData message (MessageData::e_messageTypeNone);
    while (takeMessage (message))
        noteResult (message, kZTK2ErrTimedOut);
}

/** False when the user does not want it. */
bool DataReporter::addDataToMessageQueue (MessageData message)
{
    if (! ReportTransport::hasConsent())
        return false;

    bool mustServe;
    {
        const std::lock_guard<std::mutex> guard (m_queueLock);
        m_messageQueue.push_back (std::move (message));
        mustServe = ! std::exchange (m_isQueueServed, true);
    }
    // The thread that served it before may still be on its way out.
    while (mustServe && ! m_sending.mustStop() && ! m_sending.start ([this] { run(); }))
        std::this_thread::yield();
    return true;
}

bool DataReporter::takeMessage (MessageData& message)
{
    const std::lock_guard<std::mutex> guard (m_queueLock);
    m_isQueueServed = ! m_messageQueue.empty();
    if (! m_isQueueServed)
        return false;
    message = std::move (m_messageQueue.front());
    m_messageQueue.pop_front();
    return true;
}

void DataReporter::run()
{
    {
        const std::lock_guard<std::mutex> guard (m_cacheLock);
        m_cache.loadXtraConfigFile();
    }
    WaitFor (m_harvesting, m_sending);
    MessageData message (MessageData::e_messageTypeNone);
    while (! m_sending.mustStop() && takeMessage (message))
        noteResult (message, m_transport.sendMessageToServer (message));
}

void DataReporter::noteResult (const MessageData& message, ZTK2Status status)
{
    if (IsFromCache (message))
        noteCachedResult (message, status);
    else if (ZTFAILED (status) && ReportTransport::hasConsent())
        writeMessageToCacheFile (message);
}

/** Asks for the users of those units of a profile that nobody knows. */
void DataReporter::harvestUserIDs (const std::string& profile)
{
    using namespace DataReporterHelpers;
    ReportTransport transport (m_driverClientName, [this] { return m_harvesting.mustStop(); });
    for (const auto& deviceUUID : jsonToStringArray (jsonGetValueForKey (profile, "hardware_ids")))
        if (! m_harvesting.mustStop()
            && ! isValidUserID (DeviceDatabase::getInstance().getUserIDForDeviceUUID (deviceUUID)))
            transport.pingServerForUserID (deviceUUID);
}

ZTK2Status DataReporter::sendCachedData()
{
    if (ReportTransport::hasConsent())
        m_caching.start ([this] { runCachePass(); });
    return kZTK2OK;
}

void DataReporter::runCachePass()
{
    UsageCache::Records records;
    bool asBatches;
    {
        const std::lock_guard<std::mutex> guard (m_cacheLock);
        m_cache.loadXtraConfigFile();
        asBatches = m_cache.getSettings().cacheSendAsBatch;
        records = m_cache.beginPass();
    }
    if (records.empty())
        return;

    WaitFor (m_harvesting, m_caching);
    std::string profile;
    {
        const std::lock_guard<std::mutex> guard (m_queueLock);
        profile = m_connectProfile;
    }
    m_harvesting.start ([this, profile] { harvestUserIDs (profile); });
    WaitFor (m_harvesting, m_caching);

    for (auto& record : records)
        repairUserID (record);
    const auto messages = packRecords (records, asBatches);
    {
        const std::lock_guard<std::mutex> guard (m_cacheLock);
        m_numBatches = messages.size();
        m_failedRecords.clear();
    }
    for (const auto& message : messages)
        if (! addDataToMessageQueue (message))
            noteCachedResult (message, kZTK2ErrNetwork);
}
