#pragma once

#include "interface/ZTK2Records.h"

#include <mutex>
#include <string>
#include <vector>

/** A unit that is connected. Reports name it by an identifier made from its hardware id. */
struct HardwareInfo
{
    HardwareInfo (uint64_t hardwareID, ZTK2DeviceType type);

    uint64_t hardwareID;
    ZTK2DeviceType type;
    std::string deviceUUID;
};

/** Whose unit is whose: the user's identifier at the maker for each unit that was ever asked about. All programs of this
    user share it. */
class DeviceDatabase
{
public:
    static DeviceDatabase& getInstance();

    /** DataReporterHelpers::unknownUserID when nobody knows. */
    std::string getUserIDForDeviceUUID (const std::string& deviceUUID);

    /** What is known already stays. */
    void addEntry (const std::string& deviceUUID, const std::string& userID);

    /** Brings file and memory together, so that nothing that other programs have learnt is lost. */
    ZTK2Status writeToFile();

    static std::string getFullPath();

private:
    struct Entry
    {
        std::string deviceUUID, userID;
    };

    DeviceDatabase();
    static bool read (std::vector<Entry>& entries);

    std::mutex lock;
    std::vector<Entry> m_entries;
};
