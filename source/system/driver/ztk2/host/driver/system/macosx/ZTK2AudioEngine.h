#pragma once

#include "driver/kernel/IOAudioEngine.h"
#include "driver/system/CDeviceManager.h"
#include "driver/system/macosx/CNotificationQueue.h"

/** One direction of all interfaces. */
class com_zentra_driver_ZTK2AudioStream final : public IOAudioStream
{
public:
    using IOAudioStream::IOAudioStream;

    /** Keeps the hardware's buffer for as long as the stream is there. */
    void setDMABuffer (const CZTRef<CMacDMABuffer>& buffer) { m_buffer = buffer; }

private:
    CZTRef<CMacDMABuffer> m_buffer;
};

/** Shows all audio interfaces together as one audio device with an input and an output stream, and follows
    their sample rate, clock and channels.

    Events of the device manager are handled on the audio device's work loop, where configuration changes run
    too.
*/
class com_zentra_driver_ZTK2AudioEngine final : public IOAudioEngine
{
public:
    using IOReturn = ZTKernelReturn;

    const char* className() const override { return kZTK2AudioEngineServiceClass; }

    bool Initialize (CDeviceManager* deviceManager);
    bool initHardware (IOService* provider) override;
    void stop (IOService* provider) override;

    /** Takes over what the interfaces can do now. On the work loop. Whoever plays or records is interrupted only when the
        shape of their buffers has changed; interfaces come and go without.
    */
    void ReconfigureEngine (bool interfacesChanged);

    /** The interfaces are about to sleep. ReconfigureEngine() wakes the engine. */
    void Sleep() { pauseAudioEngine(); }

    /** As long as the driver refuses what would interrupt a take, so that nobody is promised more. */
    bool isInUse (uint32_t direction) const override;

    /** A new rate for all interfaces. */
    IOReturn performFormatChange (uint32_t sampleRate);

    IOAudioSelectorControl& ClockControl() { return m_clockControl; }
    std::string ChannelName (uint32_t direction, uint32_t channel) const; // from 1 on

protected:
    IOReturn performAudioEngineStart() override;
    IOReturn performAudioEngineStop() override;
    uint32_t getCurrentSampleFrame() override;
    void clipOutputSamples (const float* mixBuffer, uint32_t firstFrame, uint32_t numFrames) override;
    void convertInputSamples (float* destination, uint32_t firstFrame, uint32_t numFrames) override;
    void eraseOutputSamples (float* mixBuffer, uint32_t firstFrame, uint32_t numFrames) override;
    void recordingHasBegun() override { m_deviceManager->Recordings().LookAtSoundCard(); }

private:
    void disconnect();
    void _notifyRequest (uint32_t event, uint64_t argument);
    void _notificationAction (uint32_t event, uint64_t argument);
    void _handleNotification (uint32_t event, uint64_t argument);
    std::shared_ptr<IOAudioStream> createNewAudioStream (uint32_t direction,
                                                         const CZTRef<CMacDMABuffer>& buffer);
    void _setSafetyOffset (uint32_t offset, uint32_t units);
    void applyTransport (const ZTK2AudioDeviceInfo& device, const ZTK2AudioTransportInfo& transport);
    bool fitsRunningEngine (const ZTK2AudioDeviceInfo& device, const ZTK2AudioTransportInfo& transport) const;
    void _updateChannelNames();
    void _updateClockSourcesMenu();
    void _clockSourceChangeHandler (uint32_t oldValue, uint32_t newValue);
    uint32_t indexOfClockSource (uint32_t source) const;
    void fillWithTestSignal (const ZTK2AudioTransportInfo& transport, uint32_t diagnosticFlags);
    static void _bufferCallback (uint32_t event, void* engine);

    CZTRef<CDeviceManager> m_deviceManager;
    std::unique_ptr<CNotificationQueue> m_notificationQueue;
    uint32_t m_notification = 0;
    IOAudioSelectorControl m_clockControl{ [this] (uint32_t oldValue, uint32_t newValue)
                                           { _clockSourceChangeHandler (oldValue, newValue); } };
    std::atomic<uint32_t> m_clockSource{ kZTK2ClockSourceNone };
    std::atomic<uint64_t> m_runningShape{ 0 }; // of the interfaces' buffers at the last start
};
