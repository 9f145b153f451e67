#pragma once

#include "library/IZTK2Driver.h"

#include <functional>

/** Versions inside a firmware image; all ones where the image holds none. */
#pragma pack(push, 1)
struct FWFirmwareUpdatePlainHeader
{
    uint32_t magic;
    uint32_t reserved1[2];
    uint32_t fpgaVersion;
    uint32_t firmwareVersion;
    uint32_t bootLoaderVersion;
    uint32_t reserved2;
    uint32_t armVersion;
};
#pragma pack(pop)
static_assert (offsetof (FWFirmwareUpdatePlainHeader, fpgaVersion) == 12);
static_assert (offsetof (FWFirmwareUpdatePlainHeader, bootLoaderVersion) == 20);
static_assert (offsetof (FWFirmwareUpdatePlainHeader, armVersion) == 28);

enum ZTKLinkBoardType : int32_t
{
    kLinkBoardNone = 0,
    kLinkBoardFirst = 1,
    kLinkBoardSecond = 2
};

/** The engine's one door to the driver, for everything but driver events and the audio clock.

    An instance exists even when the driver cannot be opened: counts are then 0, texts "N/A", statuses
    kZTK2ErrNoDriver, and OpenDevice() tries again. Texts go into buffers of at least 40 bytes. Message
    thread only.
*/
class CZTK2Info
{
protected:
    explicit CZTK2Info (bool versionCheck);
    virtual ~CZTK2Info();

public:
    /** While one lives, the driver is asked once for what it says of a unit or a DSP, however many figures are taken
        from it. Scopes don't nest. */
    class StReadOnce
    {
    public:
        StReadOnce();
        ~StReadOnce();
        StReadOnce (const StReadOnce&) = delete;
        StReadOnce& operator= (const StReadOnce&) = delete;
    };

    /** One of two process-wide instances, made on first use, with a reference for the caller. */
    static CZTK2Info* GetInstance (bool versionCheck);

    virtual uint32_t AddRef();
    virtual uint32_t Release();

    virtual int NumUnits();
    virtual ZTK2Status GetHardwareID (int unit, char* text);
    virtual ZTK2Status GetDeviceInfo (int unit, ZTK2DeviceInfo* info, uint32_t size);
    ZTK2Status GetDeviceInfoForHwID (uint64_t hardwareID, ZTK2DeviceInfo* info, uint32_t size);
    virtual ZTK2Status GetLinkBoardType (int unit, ZTKLinkBoardType* type);

    /** Units that answer, those that are away for a moment included. */
    virtual int NumOnlineUnits();

    //==================================================================================================================
    /** Gives the driver up and opens it again; true when it is there. */
    bool OpenDevice();
    bool CanCommunicateWithDevice (bool probe);
    /** Without a unit the driver runs, but can't be opened. */
    bool IsDriverRunning();
    /** As far as is known without asking it. */
    bool IsDriverMissing() const
    {
        return driver != nullptr ? hasLostDriver : openStatus == kZTK2ErrNoDriver;
    }
    /** Whether a call has found the driver dead since the last question. Later ones may have reached a new driver, which
        knows nothing of what the old one was told. */
    static bool TakeLoss() { return std::exchange (hasLostDriver, false); }
    ZTK2Status DriverStatus() const { return openStatus; }

    //==================================================================================================================
    int NumBusses();
    int NumDSPs (int unit);
    int NumAudioDevices();
    int NumKestrixDevices();
    int NumCorvaneDovraDevices();
    bool IsFWCapableAudioDevicePresentOnTB();
    bool IsFirewireCorvaneOrC16 (int unit);
    bool SupportsMixer (int unit);

    /** -1 when there is none, -2 when the unit is away for a moment. */
    int DeviceType (int unit);
    int CardType (int unit);
    static int CardType (const ZTK2DeviceInfo&);

    // Loads in percent; those of a unit are averages over its DSPs.
    float MeasuredDSPLoad (int unit);
    float MeasuredDSPLoad (int unit, int dsp);
    float AllocatedDSPLoad (int unit);
    float AllocatedDSPLoad (int unit, int dsp);
    float MemLoad (int unit);
    float MemLoad (int unit, int dsp);
    float ProgramMemLoad (int unit);
    float ProgramMemLoad (int unit, int dsp);
    void GetAllocatedLoads (int unit, float* dsp, float* program, float* memory, unsigned* dspCount);
    struct Loads
    {
        float dsp = 0, program = 0, memory = 0;
        float getSum() const { return dsp + program + memory; }
    };
    /** Averages over all DSPs of all units. */
    Loads GetTotalLoads();
    int NumCrashedDSPs();
    void InternalMemLoad (int unit, int dsp, float& first, float& second, float& third);
    int NumPluginsRunning (int unit, bool asynchronous);
    int NumPluginsRunning (int unit, int dsp, bool asynchronous);

    // Versions and names.
    ZTK2Status GetSystemDriverVersion (char* text);
    ZTK2Status GetCardDriverVersion (int unit, char* text);
    ZTK2Status GetFPGAVersion (int unit, char* text);
    uint32_t GetFPGAVersion (int unit);
    ZTK2Status GetAuxFPGAVersion (int unit, char* text);
    uint32_t GetAuxFPGAVersion (int unit);
    ZTK2Status GetFirmwareVersion (int unit, char* text);
    uint32_t GetFirmwareVersion (int unit);
    ZTK2Status GetBootLoaderVersion (int unit, char* text);
    uint32_t GetBootLoaderVersion (int unit);
    ZTK2Status GetArmVersion (int unit, char* text, char* controller);
    uint32_t GetArmVersion (int unit);
    ZTK2Status GetCyfx3Versions (int unit, char* first, char* second, char* third);
    ZTK2Status GetSerialNumber (int unit, char* text);
    ZTK2Status GetShortStatus (int unit, char* text);
    const char* GetStatusString (ZTK2Status);

    bool Enabled (int unit);
    bool SetEnabled (int unit, bool);

    //==================================================================================================================
    // Straight to the driver.
    ZTK2Status GetSystemInfo (ZTK2SystemInfo* info, uint32_t size);
    ZTK2Status GetSessionInfo (int session, ZTK2SessionInfo* info, uint32_t size);
    ZTK2Status GetBusInfo (int bus, ZTK2BusInfo* info, uint32_t size);
    ZTK2Status SetMaximumUsableBusBandwidth (uint32_t busType, uint64_t busID, uint32_t percent);
    ZTK2Status SetMaximumBusSpeed (uint32_t busType, uint32_t speed);
    ZTK2Status GetMaximumBusSpeed (uint32_t busType, uint32_t* speed);
    uint32_t GetMaximumUsableBusBandwidth (uint32_t busType, uint64_t busID);
    bool FirewireDevicePresent();
    ZTK2Status SetFirewireLatency (uint32_t factor);
    uint32_t FirewireLatency();
    ZTK2Status GetMixerReadback (uint64_t hardwareID, uint32_t count, uint32_t first, uint32_t* words);
    ZTK2Status SetSessionFormat (uint32_t sampleRate, uint32_t blockSize);
    ZTK2Status SetDriverParameter (ZTK2DriverParameter, uint64_t value);
    ZTK2Status GetDriverParameter (ZTK2DriverParameter, uint64_t* value);
    ZTK2Status SetAllocationWeighting (uint32_t load, uint32_t memory);
    ZTK2Status SetMixerBusEnable (uint64_t hardwareID, uint32_t bus, int enabled);
    ZTK2Status SetMixerBusParam (uint64_t hardwareID, uint32_t input, uint32_t bus, uint32_t side,
                                 float level);
    ZTK2Status SetMixerBusParams (uint64_t hardwareID, uint32_t input, const uint32_t* buses, uint32_t count,
                                  const uint32_t* sides, const float* levels);
    ZTK2Status SetMixerInputParam (uint64_t hardwareID, uint32_t input, uint32_t parameter, int32_t value);
    ZTK2Status SetMixerOtherParam (uint64_t hardwareID, uint32_t parameter, int32_t value);
    /** Whether the unit plays everything that it was sent before it was first asked with this mark, whatever has come later.
        Who gets a no asks again soon. */
    ZTK2Status MixerHasTakenAll (uint64_t hardwareID, uint32_t mark, bool& hasTaken);
    ZTK2Status SetMaximumDelayComp (uint32_t samples);
    ZTK2Status AckMixerSampleRateChange (uint64_t hardwareID, uint32_t sampleRate);
    ZTK2Status GetDriverIoRoutings (ZTK2AudioDirection, uint32_t first, ZTK2DriverIoRouting*,
                                    uint32_t* count);
    ZTK2Status SetDriverIoRoutings (ZTK2AudioDirection, uint32_t first, const ZTK2DriverIoRouting*,
                                    uint32_t count);
    ZTK2Status SetDriverIoRoutingCount (ZTK2AudioDirection, uint32_t count);

    /** In samples, 0 without a driver. */
    uint32_t GetDriverLatency (uint32_t blockSize, uint32_t forOutput, uint32_t sampleRate);

    //==================================================================================================================
    void CPULoadLimit (int& percent, int& realTime);
    bool SetCPULoadLimit (int percent, bool realTime);
    bool ForcePluginReallocation();

    /** Around a shut-down or sleep; the driver's events wait meanwhile. */
    void SetShutdownInProgress();
    void ClearShutdownInProgress();

    void SetGlobalBypass (bool);
    bool GlobalBypassEnabled();
    void SetStrictVSTCompatibilityMode (bool);

    // Kept in the settings store that all programs of the system share; on unless switched off.
    void SetMaxLoadMode (bool);
    bool MaxLoadModeEnabled();
    void SetSystemThreadMode (bool);
    bool SystemThreadModeEnabled();
    void SetChainingEnabled (bool);
    bool IsChainingEnabled();
    bool StrictVSTCompatibilityModeEnabled();

    //==================================================================================================================
    // The format of the host's audio session, or the usual one when no host runs.
    uint32_t SampleRate();
    uint32_t BufferSize();
    double BufferPeriod(); ///< in milliseconds
    uint32_t AssumedBandwidthPerPlugin (uint32_t sampleRate);

    /** 2 and 1: the image is newer, by its major version or otherwise; -2 and -1: older; 0: the same. */
    int CompareFirmwareVersion (int unit, const FWFirmwareUpdatePlainHeader&);

    /** 3 for a firmware image, 0 for anything else. */
    int GetFileType (const void* data, uint32_t length);
    ZTK2Status LoadBinFile (int unit, const void* data, uint32_t length);
    bool IsUsbSlowerThanSuperSpeed();

private:
    template <typename... Parameters, typename... Arguments>
    ZTK2Status Call (ZTK2Status (IZTK2Driver::*operation) (Parameters...), Arguments... arguments);

    bool GetDSPInfo (int unit, int dsp, ZTK2DSPInfo&, bool measured);
    int CountUnits (const std::function<bool (int type)>& wanted);
    float AverageOverDSPs (int unit, const std::function<float (int dsp)>& load);

    /** Writes "N/A" when the unit does not answer, else leaves the text to `describe`. */
    ZTK2Status DescribeUnit (int unit, char* text,
                             const std::function<void (const ZTK2DeviceInfo&)>& describe);
    uint32_t DeviceWord (int unit, uint32_t ZTK2DeviceInfo::*field, uint32_t whenUnavailable);

    /** The first session of an audio host that `accept` likes; false when there is none. */
    bool HostSession (ZTK2SessionInfo&, const std::function<bool (const ZTK2SessionInfo&)>& accept);

    static inline bool hasLostDriver = false;
    IZTK2Driver* driver = nullptr;
    ZTK2Status openStatus = kZTK2OK;
    uint32_t references = 0;
    bool checksVersion;
};

struct CZTK2InfoFactory
{
    static CZTK2Info* GetInstance() { return CZTK2Info::GetInstance (true); }
};
