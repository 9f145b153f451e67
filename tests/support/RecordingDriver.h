/*
 * Lets a test run code against a driver whose state lies open in public fields. The test sets up
 * units, rates and routings, runs the code, and compares what has gathered in calls; with Notify
 * it plays the events that a unit would send. Operations answered in the class body return fixed
 * values or fields, the others are in the .cpp file. References are counted but own nothing, so
 * the test has to keep the object alive until its holders have released it.
 */
#pragma once

#include "library/IZTK2Driver.h"

#include <functional>
#include <string>
#include <vector>

/** A driver object without a driver behind it: notes what the engine sends, and answers from units that a
    test sets up.

    While one lives, the device services open it instead of the real one. Destroy whatever holds the device
    services first.
*/
class RecordingDriver : public IZTK2Driver, public IZTK2MixerProgress
{
public:
    // What the driver knows of one plugged-in unit: the record that the device queries copy out,
    // and the words that GetMixerReadback delivers.
    struct Unit
    {
        ZTK2DeviceInfo info{};
        uint32_t readback[kZTK2NumReadbackWords] = {}; ///< the check words are filled in on reading
    };

    /** One call, with its numbers in the order of the operation's arguments. Levels are the bits of the
        floats. */
    struct Call
    {
        // The method's name as it is passed to Note, such as "SetMixerBusParam"; CallsTo compares
        // it exactly.
        std::string operation;
        std::vector<uint64_t> arguments;

        // Lets a test compare a whole call, or a vector of calls, with what it expects.
        bool operator== (const Call& other) const
        {
            return operation == other.operation && arguments == other.arguments;
        }
    };

    RecordingDriver();
    virtual ~RecordingDriver();

    /** Plugs a unit in. The type is the code of the information record: 5 with 4 DSPs is a Corvane on
        Thunderbolt. */
    Unit& AddUnit (uint64_t hardwareID, ZTK2DeviceType type, uint32_t numDSPs);
    // Only takes the unit out of the list; a test that wants the engine told calls Notify itself.
    void RemoveUnit (uint64_t hardwareID);

    /** Delivers a driver event to the registered callback, on the calling thread. */
    void Notify (uint32_t event);

    /** The calls of one operation since the last ForgetCalls. */
    std::vector<Call> CallsTo (const std::string& operation) const;
    // Empties only the record of calls; units, routings and rates stay as they are.
    void ForgetCalls() { calls.clear(); }

    // The position in this list is the device index that operations take, and the first unit is
    // the clock master until another is set.
    std::vector<Unit> units;
    std::vector<Call> calls;
    // One table for each direction, written and read back through the routing operations. A test
    // may also fill it directly, which leaves no call behind.
    std::vector<ZTK2DriverIoRouting> routings[kZTK2NumDirections];
    // A code, not a frequency; ZTK2SampleRateToHz turns it into hertz wherever that is asked for.
    ZTK2SampleRate sampleRate = 2;
    ZTK2ClockSource clockSource = 0;
    // GetAudioClockSourceInfo delivers these by index, and their number goes into the audio device
    // record.
    std::vector<ZTK2ClockSourceInfo> clockSources;
    // Handed out unchanged as the infoWord of the audio device record.
    uint32_t rateCapabilities = 0x78;
    // While false, MixerHasTakenAll says no for each unit but promptUnit.
    bool takesSettings = true; ///< at once, that is
    uint64_t promptUnit = 0;   ///< takes them all the same
    // When set, the first question with a new mark gets a no, and a repeated one may get a yes.
    bool takesTime = false;    ///< until it is asked again
    // When false, MixerHasTakenAll returns an error and sets its result to false, though
    // QueryInterface still hands the interface out.
    bool knowsMixerProgress = true;
    uint32_t dspLoad = 0; ///< of each DSP, in hundredths of a percent
    uint32_t dspState = kDSPEnabled;

    //==================================================================================================================
    ZTK2Status QueryInterface (ZTK2Interface, void**) override;
    uint32_t AddRef() override;
    uint32_t Release() override;
    ZTK2Status SetSessionFormat (uint32_t, uint32_t) override;
    // Follows sampleRate, so it changes with SetAudioSampleRate or when a test sets the field.
    uint32_t SampleRate() override { return ZTK2SampleRateToHz (sampleRate); }
    uint32_t BlockSize() override { return 512; }
    ZTK2Status LoadFirmware (uint32_t, void*, uint32_t) override;
    ZTK2Status GetSystemInfo (ZTK2SystemInfo*, uint32_t) override;
    ZTK2Status GetSessionInfo (uint32_t, ZTK2SessionInfo*, uint32_t) override
    {
        return kZTK2ErrInvalidParameter;
    }
    ZTK2Status GetDeviceInfo (uint32_t, ZTK2DeviceInfo*, uint32_t) override;
    ZTK2Status GetDSPInfo (uint32_t, uint32_t, ZTK2DSPInfo*, uint32_t) override;
    void* AllocateDMABuffer (uint32_t size) override;
    ZTK2Status FreeDMABuffer (void*) override;
    // Like the other operations answered in the class body, this leaves nothing in calls, so
    // CallsTo can't show that it was used.
    ZTK2Status SendSystemMessage (const ZTK2Message*) override { return kZTK2OK; }
    void SetLEDState (uint32_t, uint32_t) override {}
    ZTK2Status SetLoadLimit (uint32_t, uint32_t) override;
    ZTK2Status AdjustAllocation (uint32_t) override;
    ZTK2Status SetAllocationEnabled (uint32_t, uint32_t) override;
    ZTK2Status SetGlobalBypass (uint32_t) override;
    uint32_t GlobalBypassEnabled() override { return 0; }
    // Gives the frames back as they are, so the driver adds no latency of its own.
    uint32_t Latency (uint32_t frames, uint32_t, uint32_t) override { return frames; }
    void SetCompatibilityMode (uint32_t) override {}
    const char* StatusString (ZTK2Status) override { return ""; }
    ZTK2Status SetMixerBusEnable (uint64_t, uint32_t, uint32_t) override;
    ZTK2Status SetMixerBusParam (uint64_t, uint32_t, uint32_t, uint32_t, float) override;
    ZTK2Status SetMixerBusParams (uint64_t, uint32_t, const uint32_t*, uint32_t, const uint32_t*,
                                  const float*) override;
    ZTK2Status SetMixerInputParam (uint64_t, uint32_t, uint32_t, int32_t) override;
    ZTK2Status SetMixerOtherParam (uint64_t, uint32_t, int32_t) override;
    ZTK2Status SetAllocationWeighting (uint32_t, uint32_t) override { return kZTK2OK; }
    ZTK2Status GetMixerReadback (uint64_t, uint32_t, uint32_t, uint32_t*) override;
    ZTK2Status AckMixerSampleRateChange (uint64_t, uint32_t) override;
    ZTK2Status GetBusInfo (uint32_t, ZTK2BusInfo*, uint32_t) override { return kZTK2ErrInvalidParameter; }
    ZTK2Status SetMaximumUsableBusBandwidth (uint32_t, uint64_t, uint32_t) override { return kZTK2OK; }
    ZTK2Status SetMaximumBusSpeed (uint32_t, uint32_t) override { return kZTK2OK; }
    ZTK2Status SetBandwidthPercentHeadroom (uint32_t, uint32_t) override { return kZTK2OK; }
    ZTK2Status GetMaximumBusSpeed (uint32_t, uint32_t*) override { return kZTK2ErrInvalidArgument; }
    uint32_t GetMaximumUsableBusBandwidth (uint32_t, uint64_t) override { return 0; }
    uint32_t FirewireDevicePresent() override { return 0; }
    ZTK2Status SetMaximumDelayComp (uint32_t) override;
    uint32_t MaximumDelayComp() override { return 0; }
    bool IsPluginLoading() override { return false; }
    void SetPluginIsLoading (bool) override {}
    int32_t* GetSharedMemoryPointer() override { return nullptr; }
    ZTK2Status GetDeviceInterfaceByIndex (uint32_t, ZTK2Interface, void**) override
    {
        return kZTK2ErrInvalidInterface;
    }
    ZTK2Status SetFirewireLatency (uint32_t) override { return kZTK2OK; }
    uint32_t FirewireLatency() override { return 1; }
    ZTK2Status GetDeviceInfoForHwID (uint64_t, ZTK2DeviceInfo*, uint32_t) override;
    ZTK2Status GetAudioDeviceInfo (ZTK2AudioDeviceInfo*, uint32_t) override;
    ZTK2Status GetAudioClockSourceInfo (uint32_t, ZTK2ClockSourceInfo*, uint32_t) override;
    ZTK2Status GetAudioChannelInfo (uint32_t, uint32_t, ZTK2ChannelInfo*, uint32_t) override;

    /** Changes the rate and reports event 103, as a unit does. */
    ZTK2Status SetAudioSampleRate (ZTK2SampleRate) override;
    ZTK2Status SetAudioClockMaster (uint64_t) override;
    ZTK2Status SetAudioClock (ZTK2ClockSource, ZTK2ClockMode) override;
    ZTK2Status SetAudioAdditionalLatency (uint32_t, uint32_t) override;
    ZTK2Status AddNotificationCallback (ZTK2NotificationCallback, void*) override;
    ZTK2Status RemoveNotificationCallback (ZTK2NotificationCallback, void*) override;
    ZTK2Status PauseNotificationDispatch() override { return kZTK2OK; }
    ZTK2Status ResumeNotificationDispatch() override { return kZTK2OK; }
    ZTK2Status SetDriverParameter (ZTK2DriverParameter, uint64_t) override;
    // Refuses in every case: a value passed to SetDriverParameter can be seen in calls but not
    // read back here.
    ZTK2Status GetDriverParameter (ZTK2DriverParameter, uint64_t*) override
    {
        return kZTK2ErrInvalidParameter;
    }
    ZTK2Status SetDriverIoRoutings (uint32_t, uint32_t, const ZTK2DriverIoRouting*, uint32_t) override;
    ZTK2Status GetDriverIoRoutings (uint32_t, uint32_t, ZTK2DriverIoRouting*, uint32_t*) override;
    ZTK2Status EnableCLI (uint32_t, uint32_t) override { return kZTK2OK; }
    ZTK2Status SendCLICommand (uint32_t, const char*) override { return kZTK2OK; }
    ZTK2Status GetCLIResponse (uint32_t, char*) override { return kZTK2OK; }
    ZTK2Status SetDriverIoRoutingCount (uint32_t, uint32_t) override;
    void WriteLog (uint32_t, uint8_t, uint8_t, uint64_t, uint64_t, uint64_t, uint64_t) override {}
    // The operations for audio mixer clients, from here to GetAudioMixerLatency, all report that
    // they aren't implemented and leave their output arguments untouched.
    ZTK2Status AddAudioMixerClient (void*) override { return kZTK2ErrNotImplemented; }
    ZTK2Status RemoveAudioMixerClient (uint32_t) override { return kZTK2ErrNotImplemented; }
    ZTK2Status SetAudioMixerBlockSize (uint32_t) override { return kZTK2ErrNotImplemented; }
    ZTK2Status GetAudioMixerBlockSize (uint32_t*) override { return kZTK2ErrNotImplemented; }
    ZTK2Status AllocateAudioMixerClientBuffer (uint32_t, uint32_t, uint32_t, uint32_t, void**) override
    {
        return kZTK2ErrNotImplemented;
    }
    ZTK2Status DeallocateAudioMixerClientBuffer (uint32_t, uint32_t, uint32_t) override
    {
        return kZTK2ErrNotImplemented;
    }
    ZTK2Status GetAudioMixerStatistics (void*) override { return kZTK2ErrNotImplemented; }
    ZTK2Status ResetAudioMixerStatistics() override { return kZTK2ErrNotImplemented; }
    ZTK2Status SetAudioMixerBufferOffsets (uint32_t, uint32_t) override { return kZTK2ErrNotImplemented; }
    ZTK2Status WaitForBufferSwitch (void*) override { return kZTK2ErrNotImplemented; }
    ZTK2Status GetAudioMixerLatency (uint32_t*, uint32_t*) override { return kZTK2ErrNotImplemented; }
    void SetCompatibilityModeOverride (uint32_t) override {}
    ZTK2Status MixerHasTakenAll (uint64_t hardwareID, uint32_t mark, uint32_t* hasTaken) override
    {
        // The mark is remembered even when the answer is no. With takesTime on and nothing else in
        // the way, the marks 5, 5, 6 get no, yes, no. As lastMark starts at 0, a first mark of 0
        // counts as a repeated one.
        const bool isFirst = std::exchange (lastMark, mark) != mark;
        *hasTaken =
            (takesSettings || hardwareID == promptUnit) && knowsMixerProgress && ! (takesTime && isFirst);
        return knowsMixerProgress ? kZTK2OK : kZTK2ErrInvalidArgument;
    }

private:
    // Appends to calls and returns kZTK2OK.
    ZTK2Status Note (const char* operation, std::vector<uint64_t> arguments);
    // The pointer leads into units and holds only until that list changes.
    Unit* Find (uint64_t hardwareID);

    // Goes up with each opening, AddRef and successful QueryInterface, and down with Release; the
    // destructor expects 0.
    int references = 0;
    // The mark of the latest question to MixerHasTakenAll, shared by all units: a second unit
    // asked with the same mark isn't the first to ask.
    uint32_t lastMark = 0;
    // A hardware ID, or 0 while none was chosen. It isn't checked against units.
    uint64_t clockMaster = 0;
    // Null while nobody is registered. Removing it takes the same function and context that were
    // added.
    ZTK2NotificationCallback callback = nullptr;
    void* callbackContext = nullptr;
};
