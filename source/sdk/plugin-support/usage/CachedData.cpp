#include "usage/DataReporter.h"

#include "usage/DataReporterHelpers.h"

using namespace DataReporterHelpers;

namespace
{
constexpr size_t maxBatch = 500000;
const std::string batchStart = "{\"batch\":[", batchEnd = "]}", separator = ",\n";

UsageCache::Records RecordsOf (const MessageData& message)
{
    if (message.m_type == MessageData::e_messageTypeCached)
        return { message.m_body };

    UsageCache::Records records;
    const auto& text = message.m_body;
    for (auto start = text.find ('{', batchStart.size()); start != std::string::npos;)
    {
        const auto end = jsonGetValueEndIndex (text, start);
        if (end == std::string::npos)
            break;
        records.push_back (text.substr (start, end - start));
        start = text.find ('{', end);
    }
    return records;
}
} // namespace

void DataReporter::writeMessageToCacheFile (const MessageData& message)
{
    auto userID = m_transport.getUserID();
    if (! isValidUserID (userID))
        userID = DeviceDatabase::getInstance().getUserIDForDeviceUUID (jsonGetDeviceUuid (message.m_body));
    const auto record = "{\n  \"type\": \"track\",\n  \"userId\": \"" + jsonEscaped (userID)
                        + "\",\n  \"context\": " + m_transport.getContext() + ",\n  " + message.m_body
                        + "\n}";

    const std::lock_guard<std::mutex> guard (m_cacheLock);
    if (ZTFAILED (m_cache.append ({ record })))
        std::fprintf (stderr, "A usage report could not be kept in %s.\n", m_cache.getFullPath().c_str());
}

/** Reports that were kept while nobody knew the user get one now. */
void DataReporter::repairUserID (std::string& record) const
{
    if (isValidUserID (jsonGetValueForKey (record, "userId")))
        return;
    auto userID = DeviceDatabase::getInstance().getUserIDForDeviceUUID (jsonGetDeviceUuid (record));
    if (! isValidUserID (userID))
        userID = m_transport.getUserID();
    if (isValidUserID (userID))
        jsonUpdateValueForKey (record, "userId", jsonEscaped (userID));
}

std::vector<MessageData> DataReporter::packRecords (const UsageCache::Records& records, bool asBatches) const
{
    std::vector<MessageData> messages;
    if (! asBatches)
    {
        for (const auto& record : records)
            messages.emplace_back (MessageData::e_messageTypeCached, record);
        return messages;
    }

    for (auto record = records.begin(); record != records.end();)
    {
        auto batch = batchStart + *record;
        while (++record != records.end()
               && batch.size() + separator.size() + record->size() + batchEnd.size() < maxBatch)
            batch += separator + *record;
        messages.emplace_back (MessageData::e_messageTypeBatch, batch + batchEnd);
    }
    return messages;
}

/** What failed goes back into the file once the last result is there. */
void DataReporter::noteCachedResult (const MessageData& message, ZTK2Status status)
{
    const std::lock_guard<std::mutex> guard (m_cacheLock);
    if (ZTFAILED (status))
        for (auto& record : RecordsOf (message))
            m_failedRecords.push_back (std::move (record));
    if (--m_numBatches == 0)
        m_cache.endPass (m_failedRecords);
}
