/*
 * Presents the interfaces to the system as one audio engine with an input and an output stream on
 * the device manager's transport buffers. Device events pass through a notification queue to the
 * audio work loop, where they change the sample rate, the clock menu or the whole configuration.
 * End-of-buffer callbacks bypass that queue and take time stamps directly. Initialize connects the
 * callbacks, initHardware builds the streams, and disconnect undoes the connections.
 */
#include "driver/system/macosx/ZTK2AudioEngine.h"

#include "interface/ZTK2Selectors.h"
#include <algorithm>
#include <cmath>

#define ZTLOG_FILE 0x31
#define ZTLOG_FACILITY kZTK2FacAudioEngine

namespace
{
// The order matters: performFormatChange derives the sample rate code from the position, so 44100
// is code 1 and 48000 code 2.
const std::vector<uint32_t> kRates{ 44100, 48000, 88200, 96000, 176400, 192000 };
constexpr uint32_t kNumClockSources = 13;
constexpr uint32_t kTestSignal = 8; // among the diagnostic flags
constexpr uint32_t kExtraOutput = 6;

// Packs what a running engine cannot change into one number that can be compared at once. Each
// byte count has to stay below 65536, or it would run into the field above it.
uint64_t shapeOf (const ZTK2AudioTransportInfo& transport)
{
    return uint64_t (transport.bufferFrameSize) << 32 | uint64_t (transport.inputBytesPerFrame) << 16
           | transport.outputBytesPerFrame;
}
} // namespace

bool com_zentra_driver_ZTK2AudioEngine::Initialize (CDeviceManager* deviceManager)
{
    m_deviceManager = CZTRef<CDeviceManager> (deviceManager);
    m_notificationQueue = std::make_unique<CNotificationQueue>();
    // The queue's callback can outlast the engine, so it holds a weak reference and does nothing
    // once the engine is gone. The engine must already be owned by a shared pointer here.
    const auto self = std::weak_ptr<IOService> (shared_from_this());
    const bool started = m_notificationQueue->Initialize (
        [self] (uint32_t event, uint64_t argument)
        {
            if (const auto engine = std::static_pointer_cast<com_zentra_driver_ZTK2AudioEngine> (self.lock()))
                engine->_notifyRequest (event, argument);
        });
    if (! started)
    {
        ZTLOG (1, 0);
        return false;
    }
    // This callback and the two below hold a plain pointer to the engine, so disconnect has to
    // remove them before it is destroyed.
    m_deviceManager->SetAudioBufferCallback (_bufferCallback, this);
    m_deviceManager->Recordings().SetSoundCard ([this] (uint32_t direction)
                                                { return isStreaming (direction); });
    // Only posts, so whoever raises the event does not wait for the work loop. The queue was set
    // up above, before the first event can arrive.
    m_notification = m_deviceManager->AddNotificationCallback (
        [this] (uint32_t event, uint64_t argument) { m_notificationQueue->Post (event, argument); });
    return true;
}

/** On the queue's thread. */
void com_zentra_driver_ZTK2AudioEngine::_notifyRequest (uint32_t event, uint64_t argument)
{
    if (! isInactive())
        audioWorkLoop()->runAction ([&] { _notificationAction (event, argument); });
}

void com_zentra_driver_ZTK2AudioEngine::_notificationAction (uint32_t event, uint64_t argument)
{
    // Asked again, because the engine may have been stopped while the action waited for the work
    // loop.
    if (! isInactive())
        _handleNotification (event, argument);
}

bool com_zentra_driver_ZTK2AudioEngine::isInUse (uint32_t direction) const
{
    const CRecordingWatch& recordings = m_deviceManager->Recordings();
    return direction == kZTK2Input ? recordings.IsSoundCardRecording() : recordings.IsSoundCardPlaying();
}

/** Neither events nor interrupts reach the engine afterwards. */
void com_zentra_driver_ZTK2AudioEngine::disconnect()
{
    if (m_deviceManager == nullptr)
        return;
    m_deviceManager->SetAudioBufferCallback (nullptr, nullptr);
    m_deviceManager->Recordings().SetSoundCard (nullptr);
    m_deviceManager->RemoveNotificationCallback (m_notification);
}

void com_zentra_driver_ZTK2AudioEngine::stop (IOService* provider)
{
    IOAudioEngine::stop (provider);
    disconnect();
}

// ---- set-up ----

bool com_zentra_driver_ZTK2AudioEngine::initHardware (IOService* provider)
{
    ZTK2AudioTransportInfo transport;
    if (! IOAudioEngine::initHardware (provider)
        || ZTFAILED (m_deviceManager->GetAudioTransportInfo (&transport)) || transport.inputBuffer == nullptr
        || transport.outputBuffer == nullptr)
    {
        // The callbacks have been in place since Initialize; an engine that failed to come up must
        // not be called through them.
        disconnect();
        return false;
    }
    // Zeroed, because a failed query is tolerated below and the fields are used all the same. The
    // transport is different: without both of its buffers there is nothing to stream.
    ZTK2AudioDeviceInfo device{};
    const ZTK2Status ztstatus = m_deviceManager->GetAudioDeviceInfo (&device);
    if (ZTFAILED (ztstatus))
        ZTLOG (1, ztstatus); // its audio firmware is silent, or it is being pulled out: no channels for now
    const uint32_t rate = ZTK2SampleRateToHz (ZTK2SampleRate (device.sampleRateCode));
    ZTASSERT_MESSAGE (rate != 0 || ZTFAILED (ztstatus), "Unknown sample rate.");
    setProperty ("IOAudioEngineDescription", "Zentara Audio Thunderbolt");
    // Set before applyTransport, which passes the engine's rate on to the stream formats. With no
    // known rate it starts at 44100 until an event reports another.
    setSampleRate (rate != 0 ? rate : 44100);
    m_clockSource = device.clockSource;

    // Both streams must exist before applyTransport, which sets their formats.
    setStream (createNewAudioStream (kZTK2Input, transport.inputBuffer));
    setStream (createNewAudioStream (kZTK2Output, transport.outputBuffer));
    applyTransport (device, transport);
    _updateClockSourcesMenu();
    return true;
}

std::shared_ptr<IOAudioStream>
com_zentra_driver_ZTK2AudioEngine::createNewAudioStream (uint32_t direction,
                                                         const CZTRef<CMacDMABuffer>& buffer)
{
    ZTLOG (4, direction, buffer->Size());
    const auto stream = std::make_shared<com_zentra_driver_ZTK2AudioStream> (direction);
    // The stream works on the transport's own DMA memory; no second buffer is made.
    stream->setDMABuffer (buffer);
    return stream;
}

/** Several units are further apart. */
void com_zentra_driver_ZTK2AudioEngine::_setSafetyOffset (uint32_t offset, uint32_t units)
{
    // Doubled once, whatever the number of units: 24 frames become 48 with two units and also with
    // three.
    setSampleOffset (units >= 2 ? offset * 2 : offset);
}

// Used at set-up and after each change. ReconfigureEngine calls it without a pause when the layout
// still fits the running engine, so then only latencies, offset and names really differ.
void com_zentra_driver_ZTK2AudioEngine::applyTransport (const ZTK2AudioDeviceInfo& device,
                                                        const ZTK2AudioTransportInfo& transport)
{
    setNumSampleFramesPerBuffer (transport.bufferFrameSize);
    setLatencies (device.additionalInputLatency, device.additionalOutputLatency);
    _setSafetyOffset (transport.safetyOffset, device.numUnits);
    stream (kZTK2Input)->setFormats (device.numInputs, kRates, sampleRate());
    stream (kZTK2Output)->setFormats (device.numOutputs, kRates, sampleRate());
    _updateChannelNames();
}

void com_zentra_driver_ZTK2AudioEngine::_updateChannelNames()
{
    for (const uint32_t direction : { uint32_t (kZTK2Input), uint32_t (kZTK2Output) })
    {
        const char* const prefix = direction == kZTK2Input ? "InputChannel" : "OutputChannel";
        ZTK2ChannelInfo channel;
        uint32_t count = 0;
        // The device manager counts channels from 0, the properties from 1: the increment makes
        // channel 0 "InputChannel1". The loop ends at the first channel that the manager does not
        // know.
        while (ZTSUCCEEDED (m_deviceManager->GetAudioChannelInfo (direction, count, &channel)))
            setProperty (prefix + std::to_string (++count), channel.name);
        // After 8 channels this starts at number 9 and blanks names left from a larger
        // configuration, up to the first one that is empty.
        while (! ChannelName (direction, ++count).empty()) // of channels that are gone
            setProperty (prefix + std::to_string (count), "");
    }
}

std::string com_zentra_driver_ZTK2AudioEngine::ChannelName (uint32_t direction, uint32_t channel) const
{
    return getProperty ((direction == kZTK2Input ? "InputChannel" : "OutputChannel")
                        + std::to_string (channel));
}

// ---- the menu of clock sources ----

uint32_t com_zentra_driver_ZTK2AudioEngine::indexOfClockSource (uint32_t source) const
{
    // A source that is not in the list gives index 0. The index counts all sources, including
    // those that the menu leaves out.
    uint32_t index = 0;
    ZTK2ClockSourceInfo info;
    for (uint32_t i = 0;
         i < kNumClockSources && ZTSUCCEEDED (m_deviceManager->GetAudioClockSourceInfo (i, &info)); ++i)
        if (info.source == source)
            index = i;
    return index;
}

void com_zentra_driver_ZTK2AudioEngine::_updateClockSourcesMenu()
{
    std::vector<IOAudioSelectorControl::Selection> selections;
    ZTK2ClockSourceInfo info;
    for (uint32_t i = 0;
         i < kNumClockSources && ZTSUCCEEDED (m_deviceManager->GetAudioClockSourceInfo (i, &info)); ++i)
        if (m_deviceManager->ClockSourceIsAvailable (info))
            selections.push_back ({ i, info.name });
    m_clockControl.setSelections (std::move (selections));
    // Comes after the new selections, so that the value refers to the menu as it now is.
    m_clockControl.hardwareValueChanged (indexOfClockSource (m_clockSource));
}

void com_zentra_driver_ZTK2AudioEngine::_clockSourceChangeHandler (uint32_t oldValue, uint32_t newValue)
{
    ZTK2ClockSourceInfo info;
    // Only passes the wish on to the device manager. m_clockSource stays as it is until the clock
    // source event reports the change.
    if (oldValue != newValue && ZTSUCCEEDED (m_deviceManager->GetAudioClockSourceInfo (newValue, &info)))
        m_deviceManager->SetAudioClock (info.source, 0);
}

// ---- events ----

void com_zentra_driver_ZTK2AudioEngine::_handleNotification (uint32_t event, uint64_t argument)
{
    switch (event)
    {
        case kZTK2EventSampleRate:
        {
            const uint32_t rate = ZTK2SampleRateToHz (ZTK2SampleRate (argument));
            // An unknown rate is not passed on to the engine, but the event is acknowledged all
            // the same.
            if (ZTASSERT_MESSAGE (rate != 0, "Unknown sample rate."))
                hardwareSampleRateChanged (rate);
            m_deviceManager->AcknowledgeSampleRate (ZTK2SampleRate (argument));
            break;
        }
        case kZTK2EventClockSource:
            // The exchange stores the source and yields the former one in a single step, so an
            // event that repeats the current source leaves the menu alone.
            if (m_clockSource.exchange (uint32_t (argument)) != argument)
                m_clockControl.hardwareValueChanged (indexOfClockSource (uint32_t (argument)));
            break;
        case kZTK2EventLatency:
        case kZTK2EventChannelConfiguration:
            ReconfigureEngine (false);
            break;
        case kZTK2EventClockMaster:
            pauseAudioEngine(); // interfaces start anew in their new part
            ReconfigureEngine (true);
            break;
        default:
            break;
    }
}

// Brings the engine in line with the interfaces, pausing it only if the change cannot be made
// while it runs. Runs on the work loop when an event calls for it.
void com_zentra_driver_ZTK2AudioEngine::ReconfigureEngine (bool interfacesChanged)
{
    if (m_deviceManager == nullptr)
        return;
    ZTK2AudioDeviceInfo device{};
    ZTK2AudioTransportInfo transport;
    // Called twice: first to judge whether a pause is needed, then again after the pause and the
    // sleep, when the values may have changed.
    const auto readInformation = [&]
    {
        return ZTSUCCEEDED (m_deviceManager->GetAudioTransportInfo (&transport))
               && ZTSUCCEEDED (m_deviceManager->GetAudioDeviceInfo (&device));
    };
    if (interfacesChanged)
        m_deviceManager->ShareSampleClock();
    const uint32_t sleepTime = m_deviceManager->GetReconfigSleepTime();
    // The order of the conditions counts: joinHardware is tried only when no sleep is wanted, the
    // information could be read and the layout fits. If it fails, the engine pauses like in the
    // other cases.
    if (sleepTime != 0 || ! readInformation() || ! fitsRunningEngine (device, transport)
        || (interfacesChanged && ! joinHardware ([this] { return m_deviceManager->JoinAudio(); })))
        pauseAudioEngine();
    if (sleepTime != 0)
        CZTOS::Sleep (sleepTime);
    // If the information cannot be read now, the earlier configuration stays, but the steps after
    // this block still take place.
    if (readInformation())
    {
        applyTransport (device, transport);
        _updateClockSourcesMenu();
    }
    m_deviceManager->NewIOCountReady();
    resumeAudioEngine(); // also when it could not resume after an earlier change
}

/** New names and latencies need no pause. */
bool com_zentra_driver_ZTK2AudioEngine::fitsRunningEngine (const ZTK2AudioDeviceInfo& device,
                                                           const ZTK2AudioTransportInfo& transport) const
{
    // The shape is the one noted at the last start, so a different buffer length or frame size
    // asks for a pause even when the channel counts agree.
    return device.numInputs == numBufferChannels (kZTK2Input)
           && device.numOutputs == numBufferChannels (kZTK2Output) && shapeOf (transport) == m_runningShape;
}

ZTKernelReturn com_zentra_driver_ZTK2AudioEngine::performFormatChange (uint32_t newRate)
{
    const auto found = std::find (kRates.begin(), kRates.end(), newRate);
    if (found == kRates.end())
        return kIOReturnInvalid;
    // The position gives the code: 96000 is at index 3 and becomes 4. The engine's handling of the
    // new rate follows with the sample rate event.
    m_deviceManager->SetAudioSampleRate (ZTK2SampleRate (found - kRates.begin()) + 1, true);
    return kIOReturnSuccess;
}

// ---- transport ----

ZTKernelReturn com_zentra_driver_ZTK2AudioEngine::performAudioEngineStart()
{
    ZTK2AudioTransportInfo transportInfo;
    if (ZTFAILED (m_deviceManager->GetAudioTransportInfo (&transportInfo))
        || transportInfo.outputBuffer == nullptr)
    {
        ZTLOG (2, 0); // the last interface is being pulled out
        return kIOReturnError;
    }
    // Starts at 0, so that without a stored parameter no test signal is written.
    uint64_t flags = 0;
    m_deviceManager->GetDriverParameter (kZTK2ParamDiagnosticFlags, &flags);
    // Filled in before StartAudio, so the signal is there from the first frame that is played.
    if ((flags & kTestSignal) != 0)
        fillWithTestSignal (transportInfo, uint32_t (flags));

    // Noted for fitsRunningEngine, which compares later transports with it.
    m_runningShape = shapeOf (transportInfo);
    uint64_t startTime = 0;
    if (ZTFAILED (m_deviceManager->StartAudio (&startTime)))
        return kIOReturnError;
    // False, because the start is not a completed pass through the buffer; the stamps from
    // _bufferCallback pass true and count one each.
    takeTimeStamp (false, startTime);
    return kIOReturnSuccess;
}

ZTKernelReturn com_zentra_driver_ZTK2AudioEngine::performAudioEngineStop()
{
    m_deviceManager->StopAudio();
    return kIOReturnSuccess;
}

/** A sine in every channel, and the frame's number in the extra one. */
void com_zentra_driver_ZTK2AudioEngine::fillWithTestSignal (const ZTK2AudioTransportInfo& transport,
                                                            uint32_t diagnosticFlags)
{
    // The sine runs on smoothly from the buffer's end to its start if the buffer length is a
    // multiple of this.
    constexpr uint32_t period = 256;
    const uint32_t wordsPerFrame = transport.outputBytesPerFrame / 4;
    for (uint32_t frame = 0; frame < transport.bufferFrameSize; ++frame)
    {
        uint32_t* const samples = transport.outputBuffer->Words (frame * wordsPerFrame);
        const double phase = 2 * 3.14159265358979323846 * (frame % period) / period;
        // Frame 64 is a quarter period and gives 0x7FFFFFFF. The detour through int32_t is needed
        // because converting a negative double straight to an unsigned type is undefined.
        std::fill_n (samples, transport.numOutputs, uint32_t (int32_t (std::sin (phase) * 0x7FFFFFFF)));
        // Either of the two bits in the mask is enough. The word lies behind the regular outputs,
        // so a frame must be longer than numOutputs words. The shift keeps the low 8 bits of the
        // frame number: frame 257 gives 0x01BADA00.
        if ((diagnosticFlags & kExtraOutput) != 0)
            samples[transport.numOutputs] = frame << 24 | 0xBADA00;
    }
}

void com_zentra_driver_ZTK2AudioEngine::_bufferCallback (uint32_t event, void* engine)
{
    // The time is read here at once; a detour through the queue would add its delay to the stamp.
    if (event == kZTK2EventEndOfBuffer)
        static_cast<com_zentra_driver_ZTK2AudioEngine*> (engine)->takeTimeStamp (true, CZTOS::AudioTime());
}

uint32_t com_zentra_driver_ZTK2AudioEngine::getCurrentSampleFrame()
{
    const uint32_t frame = m_deviceManager->GetAudioSampleFrame();
    if (frame <= numSampleFramesPerBuffer())
        return frame;
    ZTLOG (2, frame);
    return 0;
}

void com_zentra_driver_ZTK2AudioEngine::clipOutputSamples (const float* mixBuffer, uint32_t firstFrame,
                                                           uint32_t numFrames)
{
    const uint32_t numChannels = numBufferChannels (kZTK2Output);
    // The mix buffer is addressed from its beginning, so the first frame is skipped here: frame
    // 512 of two channels starts at sample 1024. The destination in convertInputSamples, by
    // contrast, is filled from its first sample.
    m_deviceManager->WriteAudioOutputData (firstFrame, mixBuffer + size_t (firstFrame) * numChannels,
                                           numFrames, numChannels);
}

void com_zentra_driver_ZTK2AudioEngine::convertInputSamples (float* destination, uint32_t firstFrame,
                                                             uint32_t numFrames)
{
    m_deviceManager->ReadAudioInputData (firstFrame, destination, numFrames, numBufferChannels (kZTK2Input));
}

void com_zentra_driver_ZTK2AudioEngine::eraseOutputSamples (float* mixBuffer, uint32_t firstFrame,
                                                            uint32_t numFrames)
{
    // As a size_t it makes the products below 64 bits wide on a 64-bit system.
    const size_t numChannels = numBufferChannels (kZTK2Output);
    std::fill_n (mixBuffer + firstFrame * numChannels, numFrames * numChannels, 0.0f);
    // The hardware's buffer is cleared as well as the mix; otherwise the old samples would sound
    // again on the next pass through the ring.
    m_deviceManager->ClearAudioOutputData (firstFrame, numFrames);
}
