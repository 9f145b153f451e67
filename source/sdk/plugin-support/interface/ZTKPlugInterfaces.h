#pragma once

#include "interface/ZTK2PluginRecords.h"
#include "interface/ZTK2Status.h"
#include "platform/app/ZTVst2.h"

/** Everything that a DSP plug-in and libztk2-sdk-support.so know of each other.

    Plug-ins that were built long ago call by position: the order of the operations in each class is part of the
    interface, and new ones only come with a new interface version.
*/

#define ZTK_EXPORT __attribute__ ((visibility ("default")))

namespace ZT
{
class CMutex;
}

/** Names an interface, and what the plug-in can do itself. */
enum ZTKInterfaceVersion : uint32_t
{
    kZTKPlugInterface = 101,
    kZTKPlugInterfaceWithText = 102,   // the handler has GetParamTextForValue
    kZTKPlugInterfaceWithEvents = 103, // and everything behind it; effMainsChanged reaches the plug-in
    kZTKTandorInterface = 200,
    kZTKPluginBarInterface = 100 // 102 and 103 name it too
};

//======================================================================================================================
/** The plug-in's effect object, which the effect record's `object` field holds.

    The library asks it through Dispatch() whatever a host would ask the effect, and deletes it when the host closes
    the effect.
*/
class ZTKEffectObject
{
public:
    virtual ~ZTKEffectObject() = default;
    virtual int64_t Dispatch (int32_t opcode, int32_t index, int64_t value, void* pointer, float option) = 0;
};

/** What a plug-in of the maker says of itself when it is asked through Dispatch(). */
constexpr const char* kZTKVendorName = "Zentara Audio";        // effGetVendorString
constexpr const char* kZTKPluginCanDo = "ZTKPluginAPI";        // effCanDo: answers 1
constexpr const char* kZTKChainPluginCanDo = "ChainPluginAPI"; // effCanDo, answered by the library

constexpr int32_t ZTKFourLetters (char a, char b, char c, char d)
{
    return int32_t (uint32_t (uint8_t (a)) << 24 | uint32_t (uint8_t (b)) << 16 | uint32_t (uint8_t (c)) << 8
                    | uint8_t (d));
}

/** Requests with effVendorSpecific, as its `index`. The library answers all but the second. */
enum ZTKEffectRequest : int32_t
{
    kZTKGetPlugInServices = 500,
    kZTKGetPlug = 501, // the effect object stores its IZTKPlug at `pointer`
    kZTKGetUserData = 502,
    kZTKSetUserData = 503,
    kZTKGetNoData = 504,
    kZTKGetParamText = 505,
    kZTKGetState = 506, // `value` is a ZTKStateQuestion
    kZTKEnableCoefCapture = 510,
    kZTKGetCapturedCoefs = 511,
    kZTKNeedsOverlayWindow = 514,
    kZTKSetRemote = 515,
    kZTKGetInt = 516,
    kZTKGetFloat = 517,
    kZTKGetIntArray = 518,
    kZTKGetFloatArray = 519,
    kZTKCopySettings = 520,
    kZTKPasteSettings = 521,
    kZTKCanPasteSettings = 522,
    kZTKSetDeviceSpan = 523,
    kZTKDumpChains = 524,
    kZTKGetActiveSpans = 525,
    kZTKSetCompatibilityMode = 526,
    kZTKAccepted = 527,
    kZTKSuppressOverloadMessages = 528,
    kZTKDiskAboutToBeEnabled = 530,
    kZTKChainChanged = ZTKFourLetters ('C', 'H', 'C', 'C'),
    kZTKChainBypassed = ZTKFourLetters ('C', 'H', 'B', 'P')
};

enum ZTKStateQuestion : int32_t
{
    kZTKIsErrorDisabled = 0,
    kZTKDelayCompIsOverloaded = 1,
    kZTKPowerParameter = 5
};

/** Requests to the host with audioMasterVendorSpecific. */
enum ZTKHostRequest : int32_t
{
    kZTKHostGetNeighbors = ZTKFourLetters ('C', 'H', 'G', 'N'),
    kZTKHostGetMixerInfo = ZTKFourLetters ('C', 'H', 'G', 'M')
};

/** What a console answers to kZTKHostGetMixerInfo. */
struct CChainPluginMixerInfo
{
    uint64_t size = 56;
    uint64_t insertKind = 0; // not 0: an insert of the console
    uint64_t hardwareID = 0;
    uint64_t input1 = kZTK2NoSynchInput;
    uint64_t input2 = kZTK2NoSynchInput;
    uint64_t flags = 0; // bit 0 of the lowest byte: the channel's send point lies behind the plug-in
    uint64_t delayCompGroup = 0;
};
static_assert (sizeof (CChainPluginMixerInfo) == 56);

/** What a host that chains answers to kZTKHostGetNeighbors. */
struct CChainPluginNeighborInfo
{
    uint64_t size = 64;
    uint64_t position = 1;
    uint64_t track = 0x80000000u;
    uint64_t place = 0x80000000u;
    ZTVst2::AEffect* previous = nullptr;
    ZTVst2::AEffect* next = nullptr;
    uint64_t reserved[2] = {};
};
static_assert (sizeof (CChainPluginNeighborInfo) == 64);

//======================================================================================================================
/** `event` of CZTKPlugCallbackHandler::ZTKVendorSpecific. */
enum ZTKPlugEvent : int32_t
{
    kZTKPlugVendorSpecific_WillBuildAllocInfo = 100,
    kZTKPlugVendorSpecific_DSPStarted = 101,
    kZTKPlugVendorSpecific_WillCreateDSP = 102,
    kZTKPlugVendorSpecific_Suspended = 103,
    kZTKPlugVendorSpecific_LoadingPreset = 104, // value 1 before, 0 after
    kZTKPlugVendorSpecific_NeedsRTASOverlayWindow = 105
};

enum kZTKAUNotificationType : int32_t
{
    kZTKAUNotification1 = 1, // with a value
    kZTKAUNotification2 = 2,
    kZTKAUNotification3 = 3 // with a value
};

/** What the plug-in implements for its plug-in object, which calls it on the thread that it was itself called on. */
class CZTKPlugCallbackHandler
{
public:
    /** In hundredths of a percent of a DSP. `forAllocation` is 1 while a place is asked for. */
    virtual int32_t ZTKLoad (int32_t forAllocation) = 0;
    virtual const char* GetName() = 0;
    virtual int32_t GetPluginId() = 0;

    /** Fills the request in; it arrives with zeros. What it points to must live as long as the effect. */
    virtual void GetZTK2PluginAllocInfo (ZTK2PluginAllocInfo* record) = 0;

    /** Of the effect itself, in samples. */
    virtual int32_t GetPluginLatency() = 0;
    virtual void HandleZTKSleep() = 0;

    /** The buffering between host and DSP, in samples; `failed` is 1 when there is no DSP. */
    virtual void HandleSetBufferingLatency (int32_t latency, int32_t failed) = 0;
    virtual int32_t OffersZeroLatency() = 0;

    /** Whether presets of an effect with that unique identifier are this plug-in's. */
    virtual int32_t AcceptsPresetID (int32_t uniqueID) = 0;
    virtual void AdjustPresetFolderPath (char* path, int32_t size) = 0;
    virtual void PluginBarParameterChanged (int32_t parameter, int32_t value) = 0;
    virtual void AdjustManualPath (char* path, int32_t size) = 0;
    virtual void AdjustWebURL (char* url, int32_t size) = 0;
    virtual void Unused() = 0;
    virtual void HandleAUWrapperNotification (int32_t type, int64_t value) = 0;

    /** From interface version 102 on. False leaves the text to the host. */
    virtual bool GetParamTextForValue (int32_t index, float value, char* text) = 0;

    // From interface version 103 on.
    virtual bool ZTKVendorSpecific (int32_t event, int64_t value, void* pointer, float option) = 0;
    virtual void ZTKPrepareDSP (int32_t state) = 0;
    virtual void ZTKStopDSP() = 0;

protected:
    ~CZTKPlugCallbackHandler() = default;
};

/** A plug-in's place on a DSP. The plug-in owns it and deletes it together with its effect.

    Everything with a ZTK2Status goes on to the DSP instance, whose contract holds (IZTK2PlugIn); without one it
    answers kZTK2ErrNullPointer.
*/
class IZTKPlug
{
public:
    virtual ~IZTKPlug() = default;

    /** Both belong to the audio thread. Without a DSP the sound passes as it is. `flag` is not used. */
    virtual void ProcessZTK (float** inputs, float** outputs, int32_t frames, int32_t flag) = 0;
    virtual void ProcessZTKSum (float** inputs, float** outputs, int32_t frames, int32_t flag) = 0;

    /** Held while several parameters are set that belong together. */
    virtual ZT::CMutex* GetParamMutex() = 0;

    /** 2 in an insert of the console, else 1. */
    virtual int32_t GetPluginType() = 0;

    // The DSP's format.
    virtual int32_t GetNumInputs() = 0;
    virtual int32_t GetNumOutputs() = 0;
    virtual int32_t GetBlockSize() = 0;
    virtual float GetSampleRate() = 0;
    virtual int32_t GetZeroLatency() = 0;
    virtual int32_t GetZeroLatencyRequest() = 0;
    virtual bool isErrorDisabled() = 0;

    virtual void GetUpdatesURL (char* url, int32_t length) = 0;
    virtual bool IsAudioUnit() = 0;
    virtual bool CheckRTASAdaptorV2Host() = 0;

    virtual ZTK2Status BeginAtomic (uint32_t begin, uint32_t end, uint32_t* counter) = 0;
    virtual ZTK2Status EndAtomic (uint32_t begin, uint32_t value) = 0;
    virtual ZTK2Status SetIntVar (uint32_t address, int32_t value, uint32_t force) = 0;
    virtual ZTK2Status SetFloatVar (uint32_t address, float value, uint32_t force) = 0;
    virtual ZTK2Status SetIntArray (uint32_t address, const int32_t* values, uint32_t count, uint32_t stride,
                                    uint32_t force) = 0;
    virtual ZTK2Status SetFloatArray (uint32_t address, const float* values, uint32_t count, uint32_t stride,
                                      uint32_t force) = 0;
    virtual ZTK2Status GetIntVar (uint32_t address, int32_t* value) = 0;
    virtual ZTK2Status GetFloatVar (uint32_t address, float* value) = 0;
    virtual ZTK2Status GetIntArray (uint32_t address, int32_t* values, uint32_t count, uint32_t stride) = 0;
    virtual ZTK2Status GetFloatArray (uint32_t address, float* values, uint32_t count, uint32_t stride) = 0;
    virtual ZTK2Status SetRamp (uint32_t address, uint32_t target, double rate, double seconds) = 0;
    virtual ZTK2Status SetTimedIntVar (uint32_t address, int32_t value, uint32_t frame, uint32_t force) = 0;
    virtual ZTK2Status SetTimedFloatVar (uint32_t address, float value, uint32_t frame, uint32_t force) = 0;
    virtual ZTK2Status SetTimedIntArray (uint32_t address, const int32_t* values, uint32_t count,
                                         uint32_t stride, uint32_t frame, uint32_t force) = 0;
    virtual ZTK2Status SetTimedFloatArray (uint32_t address, const float* values, uint32_t count,
                                           uint32_t stride, uint32_t frame, uint32_t force) = 0;
    virtual ZTK2Status SetBypassInDSP (uint32_t bypassed) = 0;
    virtual const char* StatusString (ZTK2Status status) = 0;

    /** Tells the driver how much load the plug-in takes now. 1 when the DSP has not that much left. */
    virtual int32_t UpdateRsrcProfile (bool showErrors) = 0;

    virtual void NotifyAUBeginAutomationGesture() = 0;
    virtual void NotifyAUEndAutomationGesture() = 0;

    /** The frames that the DSP processes at a time. */
    virtual int32_t GetTickSize() = 0;
    virtual bool IsInvalid() = 0;
    virtual bool HostCanDoTempo() = 0;
    virtual int32_t SetZeroLatency (int32_t request) = 0;
    virtual int64_t VendorSpecific (int32_t index, int64_t value, void* pointer, float option) = 0;
    virtual void PreparePlugin() = 0;
    virtual void StopPlugin() = 0;
};

//======================================================================================================================
/** What a preamp plug-in and the channel that it runs in keep in step. */
enum ZTKTandorProperty : uint32_t
{
    kZTKTandorGain,
    kZTKTandorOutputLevel,
    kZTKTandorCleanOutputLevel,
    kZTKTandorIOType,
    kZTKTandorHiZ,
    kZTKTandorPad,
    kZTKTandorPhase,
    kZTKTandorLowCut,
    kZTKTandorSelectedParam,
    kZTKTandorPower,
    kZTKNumTandorProperties
};

/** The channel changed a property: switches as 0 or 1. */
using ZTKTandorCallback = void (*) (void* userData, ZTKTandorProperty property, float value);

/** A preamp plug-in's side of the channel whose preamp it models. The plug-in owns it. */
class IZTKTandor
{
public:
    /** Takes every effVendorSpecific that the plug-in gets; 0 when it is none of these. */
    virtual int64_t vendorSpecific (int32_t selector, int64_t value, void* data, float option) = 0;
    virtual void InstallMixerServerCallbacks() = 0;
    virtual void RemoveMixerServerCallbacks() = 0;
    virtual bool IsTandorMode() = 0;
    virtual void ConfigurePrimaryGainKnob (int32_t a, int32_t b) = 0;
    virtual void SetNumGainStages (uint32_t count) = 0;
    virtual void SetGainKnob (ZTKTandorProperty knob, float tapered, float display, const char* text) = 0;
    virtual void SetPower (bool on) = 0;
    virtual void SetImpedance (int32_t impedance) = 0;
    virtual int32_t GetImpedance() = 0;
    virtual void SetHiZImpedance (int32_t ohms) = 0;
    virtual int32_t GetHiZImpedance() = 0;
    virtual void SetCutFilter (bool on) = 0;
    virtual bool GetCutFilter() = 0;
    virtual void SetPGAGain (float gain) = 0;
    virtual float GetPGAGain() = 0;
    virtual void SetInputMeterHeadroom (float headroom) = 0;
    virtual float GetInputMeterHeadroom() = 0;
    virtual void SetPad (bool on) = 0;
    virtual bool GetPad() = 0;
    virtual bool GetHiZ() = 0;
    virtual void SetIOType (uint32_t type) = 0;
    virtual int32_t GetIOType() = 0;

    /** Adds the preamp to the plug-in's own request for a place on a DSP. */
    virtual void AdjustZTK2PluginAllocInfo (ZTK2PluginAllocInfo* record, float sampleRate,
                                            uint32_t firstBlock) = 0;

    /** Called once that place is there. */
    virtual void DSPSetInitialParameters (IZTKPlug* plug) = 0;

    virtual ~IZTKTandor() = default;
};

//======================================================================================================================
/** The strip with settings, zero latency and help at the lower edge of a plug-in's editor. The plug-in owns it. */
class IZTKPluginBar
{
public:
    virtual ~IZTKPluginBar() = default;
    virtual void* GetWindowHandle() = 0;

    /** Within the editor's window. */
    virtual void SetBounds (int32_t x, int32_t y, int32_t width, int32_t height) = 0;
};

//======================================================================================================================
extern "C"
{
    /** Puts the library between host and effect: from now on the host's calls reach it first. Null when it does not
        know the interface version. */
    ZTK_EXPORT IZTKPlug* ZTK_CreateIZTKPlug (ZTVst2::audioMasterCallback audioMaster, ZTVst2::AEffect* effect,
                                             CZTKPlugCallbackHandler* handler, ZTKInterfaceVersion version);

    /** The four letters of the running program's creator; question marks where there are none. */
    ZTK_EXPORT uint32_t GetPluginHostSignature();

    ZTK_EXPORT IZTKTandor* ZTK_CreateIZTKTandor (ZTKTandorCallback callback, void* userData,
                                                 uint32_t version);

    // What of a channel came after its interface.
    ZTK_EXPORT void ZTK_SetTandorPhase (IZTKTandor*, bool isInverted);
    ZTK_EXPORT bool ZTK_GetTandorLowNoisePreamp (IZTKTandor*);

    /** `hostView` is the editor's own window, with room for the bar at its lower edge: some hosts take the size of
        whatever lies in theirs for the editor's. Null while the bar is switched off. */
    ZTK_EXPORT IZTKPluginBar* ZTK_CreatePluginBar (void* hostView, IZTKPlug* plug,
                                                   CZTKPlugCallbackHandler* handler, int32_t features,
                                                   ZTKInterfaceVersion version);
    ZTK_EXPORT int32_t ZTK_GetPluginBarHeight();
    ZTK_EXPORT bool InitPluginBarSupport (bool toolkitRunning);
    ZTK_EXPORT bool StopPluginBarSupport();
    ZTK_EXPORT bool isPluginBarDisabled();

    /** Usage reports, which leave the computer only with the user's consent: a plug-in has run out of a resource, or a DSP
        helps another one. Both answer 0, or why the report makes no sense.
    */
    ZTK_EXPORT ZTK2Status ZTK_SendExceededResourceLimit (const char* resource);
    ZTK_EXPORT ZTK2Status ZTK_AddDSPSpanInfo (int32_t type, int32_t count, const char* info);

    /** Show all messages that plug-ins may show, or any one of them. */
    ZTK_EXPORT void testMessages();
    ZTK_EXPORT void testRandomMessage();
}
