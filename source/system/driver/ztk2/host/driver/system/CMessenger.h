/*
 * Gives each kind of program request its own member function, all with one signature, so that a
 * single Operation pointer can stand for any of them. FindOperation turns a selector into such a
 * pointer, and the member is then run on a MessengerCall, which carries the input, the room for
 * the output and the session. In the audio, mixer and log groups a handler copies its record out
 * of the call, asks the device manager, the audio mixer or the global logger, and writes the
 * answer back into the same call. Initialize has to supply the objects before any handler that
 * uses them runs.
 */
#pragma once

#include "driver/system/CDeviceManager.h"
#include "driver/system/MessengerCall.h"

// The mixer classes are only declared here, which is enough for pointers and references. Code that
// calls into them has to include CZTK2AudioMixer.h itself, as CMessengerAudioMixer.cpp does.
class CZTK2AudioMixer;
class CZTK2AudioMixerClient;

/** Carries out the requests of programs: checks the record, asks the right object, writes the reply. Any
    number of requests may run at the same time; a unit is held only for the length of one request. */
class CMessenger final : public CZTK2Object
{
public:
    // Takes no arguments: the manager, the allocator and the optional mixer are handed over in
    // Initialize, so a messenger that is merely constructed cannot serve requests yet.
    CMessenger();

    using Operation = ZTK2Status (CMessenger::*) (MessengerCall&);

    /** The audio mixer may be null: its requests are refused then. */
    ZTK2Status Initialize (CDeviceManager* pDevMgr, CAllocator* pAllocator, CZTK2AudioMixer* audioMixer);

    // Dereferences the member without a test, so it may be called only while a device manager is
    // set. The plain reference does not keep the manager alive; a caller must not hold it longer
    // than the messenger.
    CDeviceManager& DeviceManager() const { return *m_pDeviceManager; }
    // The same precondition holds here: there must be an allocator, because a null one is not
    // caught.
    CAllocator& Allocator() const { return *m_pAllocator; }

    /** What serves a selector from 100 on; null for a selector that nobody serves. */
    static Operation FindOperation (uint32_t selector);

    /** A session is over: counts it out and lets go of everything that was made for it. */
    void EndSession (CSession& session);

    // Sessions, system and settings.
    ZTK2Status DispatchSetSessionFormat (MessengerCall& call);
    ZTK2Status DispatchSetSessionName (MessengerCall& call);
    ZTK2Status DispatchIsSessionStillLoading (MessengerCall& call);
    ZTK2Status DispatchReinitializeTransport (MessengerCall& call);
    ZTK2Status DispatchGetSystemInfo (MessengerCall& call);
    ZTK2Status DispatchGetSessionInfo (MessengerCall& call);
    ZTK2Status DispatchGetDeviceInfo (MessengerCall& call);
    ZTK2Status DispatchGetDeviceInfoForHwID (MessengerCall& call);
    ZTK2Status DispatchGetDSPInfo (MessengerCall& call);
    ZTK2Status DispatchGetBusInfo (MessengerCall& call);
    ZTK2Status DispatchSetMaximumUsableBusBandwidth (MessengerCall& call);
    ZTK2Status DispatchSetMaxBusSpeed (MessengerCall& call);
    ZTK2Status DispatchSetBandwidthPercentHeadroom (MessengerCall& call);
    ZTK2Status DispatchSetLoadLimit (MessengerCall& call);
    ZTK2Status DispatchSetAllocationWeighting (MessengerCall& call);
    ZTK2Status DispatchAdjustAllocation (MessengerCall& call);
    ZTK2Status DispatchSetAllocationEnabled (MessengerCall& call);
    ZTK2Status DispatchSendSystemMessage (MessengerCall& call);
    ZTK2Status DispatchFlashLED (MessengerCall& call);
    ZTK2Status DispatchDeviceRequest (MessengerCall& call);
    ZTK2Status DispatchSetTransportLatency (MessengerCall& call);
    ZTK2Status DispatchDumpStateToLog (MessengerCall& call);
    ZTK2Status DispatchDumpWatchdogTimersToLog (MessengerCall& call);
    ZTK2Status DispatchSetDriverParameter (MessengerCall& call);
    ZTK2Status DispatchGetDriverParameter (MessengerCall& call);
    ZTK2Status DispatchOpenDriverCom (MessengerCall& call);
    ZTK2Status DispatchMapSharedResponseEvent (MessengerCall& call);

    // The mixers inside the interfaces.
    ZTK2Status DispatchSetMixerBusParam (MessengerCall& call);
    ZTK2Status DispatchSetMixerParam (MessengerCall& call);
    ZTK2Status DispatchGetMixerParam (MessengerCall& call);
    ZTK2Status DispatchGetMixerReadback (MessengerCall& call);

    // Audio clocks and channels.
    ZTK2Status DispatchGetAudioDeviceInfo (MessengerCall& call);
    ZTK2Status DispatchGetAudioClockSourceInfo (MessengerCall& call);
    ZTK2Status DispatchGetAudioChannelInfo (MessengerCall& call);
    // Works with or without an audio mixer, unlike the mixer requests further down. It is
    // implemented beside them because a running mixer transport has to be stopped while the rate
    // changes.
    ZTK2Status DispatchSetAudioSampleRate (MessengerCall& call);
    // Names the device by a 64-bit hardware ID, whereas the clock and latency requests that follow
    // send two 32-bit words.
    ZTK2Status DispatchSetAudioClockMaster (MessengerCall& call);
    ZTK2Status DispatchSetAudioClock (MessengerCall& call);
    ZTK2Status DispatchSetAudioAdditionalLatency (MessengerCall& call);
    ZTK2Status DispatchSetDriverIoRoutings (MessengerCall& call);
    // One record type serves both ways: the program sends direction, first and count in it, and
    // the reply starts with the same fields and a status.
    ZTK2Status DispatchGetDriverIoRoutings (MessengerCall& call);
    ZTK2Status DispatchSetDriverIoRoutingCount (MessengerCall& call);
    ZTK2Status DispatchEnableCLI (MessengerCall& call);
    ZTK2Status DispatchSendCLICommand (MessengerCall& call);
    // Sending a command returns only a status, so the text that the firmware answers has to be
    // fetched with this separate request.
    ZTK2Status DispatchGetCLIResponse (MessengerCall& call);

    // The driver log.
    ZTK2Status DispatchLogGetIndex (MessengerCall& call);
    ZTK2Status DispatchLogSetFacilityLevels (MessengerCall& call);
    ZTK2Status DispatchLogGetFacilityLevels (MessengerCall& call);
    ZTK2Status DispatchLogReadEntries (MessengerCall& call);
    ZTK2Status DispatchLogReadTail (MessengerCall& call);
    ZTK2Status DispatchLogGetSize (MessengerCall& call);
    ZTK2Status DispatchLogReset (MessengerCall& call);
    ZTK2Status DispatchLogWrite (MessengerCall& call);
    ZTK2Status DispatchLogSetFacilityDPFLevels (MessengerCall& call);
    ZTK2Status DispatchLogGetFacilityDPFLevels (MessengerCall& call);

    // Plug-in instances, chains, shared buffers and resources, firmware.
    ZTK2Status DispatchAllocatePlugin (MessengerCall& call);
    ZTK2Status DispatchGetPluginInfo (MessengerCall& call);
    ZTK2Status DispatchFreePlugin (MessengerCall& call);
    ZTK2Status DispatchAdjustPluginLoad (MessengerCall& call);
    ZTK2Status DispatchProcessPlugin (MessengerCall& call);
    ZTK2Status DispatchReadPluginMessage (MessengerCall& call);
    ZTK2Status DispatchPluginEnableSynchProcessing (MessengerCall& call);
    ZTK2Status DispatchAllocateChain (MessengerCall& call);
    ZTK2Status DispatchAddSubPluginToChain (MessengerCall& call);
    ZTK2Status DispatchAllocateSharedDMABuffer (MessengerCall& call);
    ZTK2Status DispatchFreeSharedDMABuffer (MessengerCall& call);
    ZTK2Status DispatchUnregisterSharedResource (MessengerCall& call);
    ZTK2Status DispatchRegisterSharedResource (MessengerCall& call);
    ZTK2Status DispatchRegisterSharedResourceDMA (MessengerCall& call);
    ZTK2Status DispatchLoadFirmware (MessengerCall& call);
    ZTK2Status DispatchLoadFPGAImage (MessengerCall& call);

    // Programs that stream audio beside the operating system.
    ZTK2Status DispatchAddAudioMixerClient (MessengerCall& call);
    // Takes the client ID that DispatchAddAudioMixerClient replied. The ID is useful only to the
    // session that added the client; from another session it counts as not found.
    ZTK2Status DispatchRemoveAudioMixerClient (MessengerCall& call);
    ZTK2Status DispatchSetAudioMixerBlockSize (MessengerCall& call);
    ZTK2Status DispatchGetAudioMixerBlockSize (MessengerCall& call);
    ZTK2Status DispatchAllocateAudioMixerClientBuffer (MessengerCall& call);
    ZTK2Status DispatchDeallocateAudioMixerClientBuffer (MessengerCall& call);
    ZTK2Status DispatchSetAudioMixerBufferOffsets (MessengerCall& call);
    ZTK2Status DispatchGetAudioMixerStats (MessengerCall& call);
    ZTK2Status DispatchResetAudioMixerStats (MessengerCall& call);

private:
    // Private, so that a messenger can neither live on the stack nor be deleted directly by code
    // outside the class.
    ~CMessenger() override;

    ZTK2Status replyDeviceInfo (MessengerCall& call, const CZTLockedDevice& device);
    CZTRef<CZTK2DeviceMixer> findMixer (const CZTLockedDevice& device, ZTK2Status& status) const;

    // The device manager counts the sessions whose transports run.
    void startTransport (CSession& session);
    void endTransport (CSession& session);

    bool _convertToNativePluginAllocInfo (const MessengerCall& call, ZTK2PluginAllocInfo& info) const;
    CZTRef<CPluginInstance> _checkPluginArguments (MessengerCall& call, ZTK2PluginRequest& request,
                                                   ZTK2Status& refusal) const;

    /** Has an instance do something for the program, and replies how that went: `work (instance, request,
        completedTicks)` answers a status. */
    template <class Work>
    ZTK2Status carryOut (MessengerCall& call, Work work);
    template <class Address>
    ZTK2Status replyAllocation (MessengerCall& call, CPluginInstance* instance, ZTK2Status status);
    ZTK2Status _loadBlock (MessengerCall& call, bool firmware);
    ZTK2Status findBlock (const CSession& session, const ZTK2DataBlock& block, CZTRef<CMacDMABuffer>& buffer,
                          uint32_t& offset) const;

    // Has to be the first test in a mixer handler, before anything dereferences m_pAudioMixer. It
    // is const and yet has a side effect: it changes the call, not the messenger, when there is no
    // mixer.
    bool hasAudioMixer (MessengerCall& call) const;
    // Uses m_pAudioMixer without a test, so hasAudioMixer must have answered true before. Null
    // stands both for an unknown ID and for a client of another session; the caller cannot tell
    // the two apart.
    CZTRef<CZTK2AudioMixerClient> findAudioMixerClient (const MessengerCall& call, uint32_t id) const;

    CZTRef<CDeviceManager> m_pDeviceManager;
    CZTRef<CAllocator> m_pAllocator;
    // The one reference here that may stay null in normal operation. New code has to go through
    // hasAudioMixer or, like DispatchSetAudioSampleRate, test the pointer itself.
    CZTRef<CZTK2AudioMixer> m_pAudioMixer;
};
