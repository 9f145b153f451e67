#pragma once

#include "driver/common/CZTK2Object.h"
#include "interface/ZTK2Records.h"
#include <memory>

/** Who writes to the driver log. Each has a level of its own: entries above it are dropped. */
enum ZTK2LogFacility : uint8_t
{
    kZTK2FacGeneral = 0,
    kZTK2FacSystem = 1,
    kZTK2FacSystemClient = 2,
    kZTK2FacMessenger = 3,
    kZTK2FacPcieDevice = 4,
    kZTK2FacPcieDSP = 5,
    kZTK2FacPcieInterrupts = 6,
    kZTK2FacPcieService = 7,
    kZTK2FacDeviceMixer = 8,
    kZTK2FacDeviceManager = 9,
    kZTK2FacAllocator = 10,
    kZTK2FacSession = 11,
    kZTK2FacResourceManager = 12,
    kZTK2FacPlugin = 13,
    kZTK2FacAudioExtension = 14,
    kZTK2FacAudioEngine = 15,
    kZTK2FacAudioMixer = 16,
    kZTK2FacNotifications = 17,
    kZTK2FacDeviceBus = 18,
    kZTK2FacDMA = 19,
    kZTK2FacLibrary = 20, // entries that programs write
    ZTK2FAC_END = 21
};

/** The driver log: a ring of fixed-size entries of numbers. Any thread may write, interrupt filters included,
    and nobody ever waits; the oldest entries are overwritten. */
class CZTLogger final : public CZTK2Object
{
public:
    static constexpr uint32_t kNumLevels = 64; // room for facilities in the level tables
    static constexpr uint32_t kSize = 32768;

    CZTLogger();

    void WriteLog (uint32_t code, uint8_t facility, uint8_t level, uint64_t a1 = 0, uint64_t a2 = 0,
                   uint64_t a3 = 0, uint64_t a4 = 0);

    /** Takes over an entry that a program wrote, if its facility exists and admits its level. */
    void WriteEntry (const ZTLogEntry& entry);

    /** Always written, whatever the levels. */
    void WriteAssertion (uint32_t file, uint32_t line);

    /** Copies entries by running number. -104: already overwritten; -103: not written yet. */
    ZTK2Status ReadRange (uint32_t first, uint32_t count, ZTLogEntry* entries) const;

    /** Copies the newest entries, oldest first. */
    ZTK2Status ReadTail (uint32_t count, ZTLogEntry* entries) const;

    /** The number of entries written since the last reset. */
    uint32_t NumEntries() const;
    uint32_t Size() const { return m_entries != nullptr ? kSize : 0; }

    /** Running numbers start again from 0. */
    void ResetCounters();

    // Levels by facility. Each copies at most kNumLevels bytes and returns how many.
    uint32_t GetFacilityLevels (uint8_t* levels, uint32_t length) const;
    uint32_t SetFacilityLevels (const uint8_t* levels, uint32_t length);
    uint32_t GetFacilityDPFLevels (uint8_t* levels, uint32_t length) const;
    uint32_t SetFacilityDPFLevels (const uint8_t* levels, uint32_t length);

    /** Appends the newer half of another log. */
    void MergeLogEntries (const CZTLogger& other);

    uint32_t ChangeLogSize (uint32_t size);

private:
    struct Slot;
    struct LevelTable
    {
        std::atomic<uint8_t> levels[kNumLevels];
        uint32_t get (uint8_t* target, uint32_t length) const;
        uint32_t set (const uint8_t* source, uint32_t length);
    };

    ~CZTLogger() override;
    void append (ZTLogEntry entry);
    bool read (uint64_t number, uint64_t base, ZTLogEntry& entry) const;
    ZTK2Status readRange (uint64_t first, uint32_t count, ZTLogEntry* entries) const;

    LevelTable m_levels, m_printLevels;
    std::unique_ptr<Slot[]> m_entries;
    std::atomic<uint64_t> m_next{ 0 }; // running number of the next entry, never reset
    std::atomic<uint64_t> m_base{ 0 }; // running number that counts as 0
};

/** The driver log, from load to unload of the driver. */
extern CZTLogger* g_pLogger;

/** Notes a failed assertion. */
void ztk2log_assertfail (uint32_t file, uint32_t line);

/** Writes an entry whose message code is (source-file number << 16) | line. A source file that logs defines
    ZTLOG_FILE and ZTLOG_FACILITY first. */
#define ZTLOG(level, ...)                                                                                    \
    ZTLogMessage ((uint32_t (ZTLOG_FILE) << 16) | __LINE__, ZTLOG_FACILITY, level, ##__VA_ARGS__)

template <class... Arguments>
void ZTLogMessage (uint32_t code, uint8_t facility, uint8_t level, Arguments... arguments)
{
    if (g_pLogger != nullptr)
        g_pLogger->WriteLog (code, facility, level, uint64_t (arguments)...);
}
