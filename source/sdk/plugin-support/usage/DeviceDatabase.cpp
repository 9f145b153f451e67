#include "usage/DeviceDatabase.h"

#include "platform/app/ZTSafeParser.h"
#include "platform/HardwareIdText.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"
#include "platform/ZTTurn.h"
#include "usage/DataReporterHelpers.h"
#include "usage/UsageStatus.h"

namespace
{
constexpr auto documentType = "<!DOCTYPE xml>";
constexpr std::chrono::milliseconds patience{ 2000 };

std::string TextOf (uint64_t hardwareID)
{
    char text[128];
    FormatHardwareIdText (hardwareID, text);
    return text;
}
} // namespace

HardwareInfo::HardwareInfo (uint64_t hardwareID, ZTK2DeviceType type)
    : hardwareID (hardwareID), type (type), deviceUUID (TextOf (hardwareID))
{
}

//======================================================================================================================
DeviceDatabase& DeviceDatabase::getInstance()
{
    static DeviceDatabase database;
    return database;
}

DeviceDatabase::DeviceDatabase() { read (m_entries); }

std::string DeviceDatabase::getFullPath() { return ZTFolders::preferences() + "/.ZTK-user-metrics-db"; }

std::string DeviceDatabase::getUserIDForDeviceUUID (const std::string& deviceUUID)
{
    const std::lock_guard<std::mutex> guard (lock);
    for (const auto& entry : m_entries)
        if (entry.deviceUUID == deviceUUID)
            return entry.userID;
    return DataReporterHelpers::unknownUserID;
}

void DeviceDatabase::addEntry (const std::string& deviceUUID, const std::string& userID)
{
    if (deviceUUID.empty() || ! DataReporterHelpers::isValidUserID (userID)
        || DataReporterHelpers::isValidUserID (getUserIDForDeviceUUID (deviceUUID)))
        return;
    const std::lock_guard<std::mutex> guard (lock);
    m_entries.push_back ({ deviceUUID, userID });
}

/** False for a file that makes no sense. */
bool DeviceDatabase::read (std::vector<Entry>& entries)
{
    const juce::File file (juce::String::fromUTF8 (getFullPath().c_str()));
    if (! file.existsAsFile())
        return true;
    const auto root = ZTSafeParser::parseXml (file.loadFileAsString().replace (documentType, {}));
    if (root == nullptr)
        return false;
    for (const auto* device : root->getChildIterator())
    {
        const Entry entry{ device->getStringAttribute ("hwIdStr").toStdString(),
                           device->getStringAttribute ("userIdStr").toStdString() };
        if (! entry.deviceUUID.empty() && DataReporterHelpers::isValidUserID (entry.userID))
            entries.push_back (entry);
    }
    return true;
}

ZTK2Status DeviceDatabase::writeToFile()
{
    const ZTTurn fileLock (ZTFolders::runtime(), "DeviceDatabase.lock", patience);
    const std::lock_guard<std::mutex> guard (lock);
    if (m_entries.empty())
        return kZTK2OK;
    if (! fileLock.isOurs())
        return kZTK2ErrTimedOut;

    std::vector<Entry> all;
    if (! read (all))
        ZTFileOps::keepDamaged (getFullPath());
    for (const auto& entry : m_entries)
        if (std::none_of (all.begin(), all.end(),
                          [&] (auto& other) { return other.deviceUUID == entry.deviceUUID; }))
            all.push_back (entry);
    m_entries = all;

    juce::XmlElement root ("hardware");
    for (const auto& entry : all)
    {
        auto* device = root.createNewChildElement ("device");
        device->setAttribute ("hwIdStr", juce::String::fromUTF8 (entry.deviceUUID.c_str()));
        device->setAttribute ("userIdStr", juce::String::fromUTF8 (entry.userID.c_str()));
    }
    juce::XmlElement::TextFormat format;
    format.dtd = documentType;
    format.lineWrapLength = 120;
    return ZTFileOps::writeWhole (getFullPath(), root.toString (format).toStdString()) ? kZTK2OK
                                                                                       : kZTK2ErrFile;
}
