#pragma once

#include "bar/PluginBarSupport.h"
#include "gui/ZTKHostThread.h"
#include "interface/ZTKPlugInterfaces.h"
#include "library/IZTK2ChainManager.h"
#include "library/IZTK2PlugIn.h"
#include "library/ZTK2Ref.h"
#include "library/ZTPrimitives.h"
#include "plug/PassThrough.h"
#include "plug/VendorInfo.h"
#include "presets/ZTKPresets.h"
#include "ZTToolkit.h"

#include <atomic>
#include <memory>
#include <mutex>

class CPlugInServices;

/** One effect of the maker, between its host and its DSP.

    The host's calls reach it before the effect: what starts and stops the effect gives it a place on a DSP and takes it
    away again. Sound that no DSP can take passes as it is.

    Host calls come on the host's threads, processing on its audio thread. The chain manager calls back while it holds
    its own lock, and for as long as another thread may wait for that: nothing here calls it with a mutex held.
*/
class CZTKPlug : public IZTK2Unknown, public IZTKPlug
{
public:
    enum RunState : uint32_t
    {
        kClosed,
        kInitialised,
        kResumed, ///< waiting for audio
        kSuspended,
        kProcessing,
        kDisabled ///< by an error, until the host resumes it
    };

    CZTKPlug();
    ~CZTKPlug() override;

    /** Takes the effect's dispatcher over. */
    void ZTK_VSTInit (ZTVst2::audioMasterCallback, ZTVst2::AEffect*, CZTKPlugCallbackHandler*);

    /** The plug-in object behind an effect's own object; null when that is none of the maker's. */
    static CZTKPlug* FromEffectObject (ZTKEffectObject*);

    /** All that live, but for the maker's own tools and what scanners load. */
    static juce::Array<CZTKPlug*, juce::CriticalSection> s_loadedPlugins;

    // ---- what it is ----

    const char* GetName() const;
    int GetPluginId() const;
    const VendorInfo& GetHost() const { return host; }
    CZTKPlugCallbackHandler* GetHandler() const { return handler; }
    RunState GetState() const { return runState; }
    bool IsDisabled() const { return isBypassed || runState == kDisabled; }
    bool IsRTASPlugin() const { return isAdaptorHost && ! host.IsAAXPlugin(); }

    /** Whether another plug-in object, elsewhere, has the effect's DSP. */
    bool IsRemote() const { return isRemote; }

    /** Whether the effect models a preamp, as far as it has asked for a DSP. */
    bool _isIntegratedPreamp() const { return isIntegratedPreamp; }

    /** Units on FireWire know no zero latency. */
    bool HasNoFireWire() const { return noFireWire; }

    /** Which parameter switches the effect on and off: its index, with the highest bit for a kind of its own; all ones
        when it has none. */
    uint32_t GetPowerParameterInfo() const;

    /** The plug-in's page for its users. */
    void getWebURL (char* url, int size) const;

    // ---- its effect, past the library ----

    ZTVst2::AEffect* getAeffect() const { return host.GetAEffect(); }
    int getVstUniqueID() const { return host.GetVstUniqueID(); }
    int getVstFlags() const { return host.GetVstFlags(); }
    int getNumParameters() const { return host.GetNumParameters(); }
    void setParameterValue (int index, float value) { host.SetParameterValue (index, value); }
    float getParameterValue (int index) const { return host.GetParameterValue (index); }

    /** The data stays the effect's. Returns its size. */
    int pluginGetChunk (void** data, bool isPreset) const;
    void pluginSetChunk (const void* data, int size, bool isPreset);
    void setProgramName (const char* name);

    /** `name` has room for 64 bytes. */
    void getProgramName (char* name) const;
    int getVendorVersion() const;
    void updateDisplay() const;

    // ---- presets: the user chooses a file, or the clipboard has the settings ----

    void loadVSTPreset() { presets.loadVSTPreset(); }
    void saveVSTPreset() { presets.saveVSTPreset(); }
    void copyVSTPreset() { presets.copyVSTPreset(); }
    void pasteVSTPreset() { presets.pasteVSTPreset(); }
    bool isClipboardPasteAvailable() { return presets.isClipboardPasteAvailable(); }

    /** For what the user does in the plug-in bar. */
    ZTKHostThread& GetHostThread() { return hostThread; }

    // ---- IZTK2Unknown: the plug-in owns the object, whatever is counted ----

    ZTK2Status QueryInterface (ZTK2Interface id, void** object) override;
    uint32_t AddRef() override { return 0; }
    uint32_t Release() override { return 0; }

    // ---- IZTKPlug ----

    void ProcessZTK (float** inputs, float** outputs, int32_t frames, int32_t) override
    {
        process (inputs, outputs, frames, false);
    }
    void ProcessZTKSum (float** inputs, float** outputs, int32_t frames, int32_t) override
    {
        process (inputs, outputs, frames, true);
    }
    ZT::CMutex* GetParamMutex() override
    {
        return paramMutex != nullptr ? paramMutex.get() : mainMutex.get();
    }
    int32_t GetPluginType() override { return isConsoleInsert ? 2 : 1; }
    int32_t GetNumInputs() override { return int32_t (topology.numInputs); }
    int32_t GetNumOutputs() override { return int32_t (topology.numOutputs); }
    int32_t GetBlockSize() override { return int32_t (topology.blockSize); }
    float GetSampleRate() override { return topology.sampleRate; }
    int32_t GetZeroLatency() override { return zeroLatency; }
    int32_t GetZeroLatencyRequest() override { return zeroLatency; }
    bool isErrorDisabled() override;
    void GetUpdatesURL (char* url, int32_t length) override;
    bool IsAudioUnit() override { return host.IsAudioUnit(); }
    bool CheckRTASAdaptorV2Host() override { return host.CheckRTASAdaptorV2Host(); }

    ZTK2Status BeginAtomic (uint32_t begin, uint32_t end, uint32_t* counter) override;
    ZTK2Status EndAtomic (uint32_t begin, uint32_t value) override;
    ZTK2Status SetIntVar (uint32_t address, int32_t value, uint32_t force) override;
    ZTK2Status SetFloatVar (uint32_t address, float value, uint32_t force) override;
    ZTK2Status SetIntArray (uint32_t address, const int32_t* values, uint32_t count, uint32_t stride,
                            uint32_t force) override;
    ZTK2Status SetFloatArray (uint32_t address, const float* values, uint32_t count, uint32_t stride,
                              uint32_t force) override;
    ZTK2Status GetIntVar (uint32_t address, int32_t* value) override;
    ZTK2Status GetFloatVar (uint32_t address, float* value) override;
    ZTK2Status GetIntArray (uint32_t address, int32_t* values, uint32_t count, uint32_t stride) override;
    ZTK2Status GetFloatArray (uint32_t address, float* values, uint32_t count, uint32_t stride) override;
    ZTK2Status SetRamp (uint32_t address, uint32_t target, double rate, double seconds) override;
    ZTK2Status SetTimedIntVar (uint32_t address, int32_t value, uint32_t frame, uint32_t force) override;
    ZTK2Status SetTimedFloatVar (uint32_t address, float value, uint32_t frame, uint32_t force) override;
    ZTK2Status SetTimedIntArray (uint32_t address, const int32_t* values, uint32_t count, uint32_t stride,
                                 uint32_t frame, uint32_t force) override;
    ZTK2Status SetTimedFloatArray (uint32_t address, const float* values, uint32_t count, uint32_t stride,
                                   uint32_t frame, uint32_t force) override;
    ZTK2Status SetBypassInDSP (uint32_t bypassed) override;
    const char* StatusString (ZTK2Status status) override;
    int32_t UpdateRsrcProfile (bool showErrors) override;
    void NotifyAUBeginAutomationGesture() override { host.NotifyAUBeginAutomationGesture(); }
    void NotifyAUEndAutomationGesture() override { host.NotifyAUEndAutomationGesture(); }
    int32_t GetTickSize() override;
    bool IsInvalid() override { return runState == kClosed; }
    bool HostCanDoTempo() override { return host.HostCanDoTempo(); }
    int32_t SetZeroLatency (int32_t request) override;
    int64_t VendorSpecific (int32_t index, int64_t value, void* pointer, float option) override;
    void PreparePlugin() override { ZTKResume(); }
    void StopPlugin() override { ZTKSuspend(); }

    // ---- its life on a DSP ----

    /** The host starts and stops the effect. */
    ZTK2Status ZTKResume();
    void ZTKSuspend();

    /** Starts and stops the effect on the DSP that it has. */
    void ChangeState (int on);

    /** All chains on the effect's track; the second returns the entry of its own, -1 without one. */
    uint32_t GetChainArrayLength();
    int32_t GetChainNames (char (*names)[kZTK2ChainNameLength], int32_t count);

    /** The computer goes to sleep and wakes up. */
    void SystemSleep();
    void SystemWake();

    /** For an effect that has lost its place on a DSP, or has found none, and which the host still wants. Nobody hears or
        sees a try in vain, and no audio waits for it. False when it was one. */
    bool AskForPlaceAgain();

    /** Shows what a status means to the user, soon; any thread. `isSynchronous` is 0 for what went wrong by itself. */
    void DisplayMessage (ZTK2Status status, int isSynchronous);

private:
    static constexpr uint64_t kMaxArrayEntries = 65536; ///< that one request may read

    friend class CPlugInServices;
    friend class ZTKPresets;

    struct Topology
    {
        uint32_t numInputs = 0;
        uint32_t numOutputs = 0;
        uint32_t blockSize = 0;
        float sampleRate = 0;

        bool operator== (const Topology& other) const
        {
            return numInputs == other.numInputs && numOutputs == other.numOutputs
                   && blockSize == other.blockSize && sampleRate == other.sampleRate;
        }
    };

    // What the host calls (CZTKPlugDispatcher.cpp).
    static ZTVst2::VstIntPtr staticDispatchInterceptor (ZTVst2::AEffect*, int opcode, int index,
                                                        ZTVst2::VstIntPtr value, void* const pointer,
                                                        float option);
    int64_t dispatchInterceptor (int opcode, int index, int64_t value, void* pointer, float option);
    int64_t setFormat (uint32_t blockSize, float sampleRate, int64_t effectsAnswer);
    int64_t interceptSetEditKnobMode (int requested);
    int64_t interceptVendorSpecific (int index, int64_t value, void* pointer, float option);
    std::optional<int64_t> answerWrapper (int index, int64_t value, void* pointer);
    std::optional<int64_t> answerChain (int index, int64_t value, void* pointer);
    std::optional<int64_t> answerState (int64_t question, void* pointer);
    std::optional<int64_t> answerDSP (int index, int64_t value, void* pointer);
    void askForOverlayWindow (int64_t value, void* pointer, float option);
    void interceptClose();
    void HostSoftBypass (bool fromReset);
    void HostSoftUnBypass (bool fromReset);
    void HostSoftReset();

    // Who is there.
    void PostPluginLoadingOrUnloading (bool loading);
    void LLMDiskAboutToBeEnabled() { PostPluginLoadingOrUnloading (true); }
    bool sendEvent (ZTKPlugEvent event, int64_t value = 0, void* pointer = nullptr, float option = 0);

    // The DSP (CZTKPlugDSP.cpp).
    void ZTKPlugInit();
    void openChaining();
    int GetNumHostInputs() const { return countPins (0); }
    int GetNumHostOutputs() const { return countPins (1); }
    int countPins (int isOutput) const;
    std::unique_lock<std::recursive_mutex> holdLife();
    void spreadRunStateChecks();
    Topology getWantedTopology() const;
    bool CreateZTK2Topology (const Topology& wanted);
    ZTK2Ref<IZTK2Driver> openDriver (ZTK2Status& status) const;
    ZTK2Status placeTopology();
    ZTK2Ref<IZTK2PlugIn> createInstance (ZTK2PluginAllocInfo& record, const Topology&, ZTK2Status&);
    ZTK2Status allocateAlone (ZTK2PluginAllocInfo& record);
    bool isWaitingForPlace() const;
    bool takePlaceAgain (ZTK2Ref<IZTK2PlugIn> created, const Topology&, const int32_t* loadingWord);
    void tellChangedLatency();
    void fillAllocInfo (ZTK2PluginAllocInfo& record);
    void tellBufferingLatency();
    void tellBufferingLatency (uint32_t latency, bool hasFailed);
    void renewPassThrough();
    bool hasPlaceFor (const Topology& wanted) const;
    void RemoveZTK2Topology();
    ZTK2Ref<IZTK2PlugIn> getInstance();
    IZTK2PlugIn* setInstance (IZTK2PlugIn* next);
    ZTK2Ref<IZTK2PlugIn> takeInstance();
    void removeInstance();
    void leaveDSP();
    void ZTKPrepareDSP();
    void ZTKStopDSP();
    void startAnew();
    bool RequestResume();

    // Audio (CZTKPlugProcess.cpp).
    void process (float** inputs, float** outputs, int32_t frames, bool sum);
    bool canProcess (int32_t frames) const;
    bool processOnDSP (float** inputs, float** outputs, int32_t frames, bool sum);
    bool handleProcessError (ZTK2Status status, int32_t subPlug);
    void passThrough (float** inputs, float** outputs, int32_t frames, bool sum, bool isHeard);
    void passLate (float** inputs, int numInputs, float** outputs, int numOutputs, int32_t frames, bool sum,
                   bool isHeard);
    void giveLate (float** outputs, int numOutputs, int first, int count, bool sum);
    void bridgeDelay (float** outputs, int32_t frames, bool sum);
    void CheckRunState();
    void disable();

    // Messages (CZTKPlugMessages.cpp).
    bool isExpectedSynchronousError (ZTK2Status status) const;
    bool isExpectedAsynchronousError (ZTK2Status status) const;

    // Chains (CZTKPlugChain.cpp).
    ZTK2Status ActivateInChain (IZTK2PlugIn* instance);
    ZTK2Status DeactivateInChain();
    void HandleError (ZTK2Status status, bool fromChain);
    bool GetErrorState() const;
    ZTK2Status GetNeighbors (IZTK2Unknown** previous, IZTK2Unknown** next, int32_t* disabled, int32_t* track,
                             int32_t* place);
    void completeAllocInfo (ZTK2PluginAllocInfo& record);

    /** Parameters: the DSP instance under the mutex that plug-ins hold while they set some. */
    template <class... Parameters, class... Arguments>
    ZTK2Status forward (ZTK2Status (IZTK2PlugIn::*operation) (Parameters...), Arguments... arguments)
    {
        const ZT::StLock lock (*GetParamMutex());
        return instanceOfParameters != nullptr ? (instanceOfParameters->*operation) (arguments...)
                                               : kZTK2ErrNullPointer;
    }

    // What a remote plug-in object reads from the one that has the DSP; kZTK2ErrInvalidArgument in all others.
    ZTK2Status RemoteGetIntVar (uint32_t address, int32_t* value);
    ZTK2Status RemoteGetFloatVar (uint32_t address, float* value);
    ZTK2Status RemoteGetIntArray (uint32_t address, int32_t* values, uint32_t count, uint32_t stride);
    ZTK2Status RemoteGetFloatArray (uint32_t address, float* values, uint32_t count, uint32_t stride);
    ZTK2Status readRemote (int request, uint32_t address, void* values, uint32_t count, uint32_t stride);

    VendorInfo host;
    CZTKPlugCallbackHandler* handler = nullptr;
    bool hasText = false;   ///< the handler knows GetParamTextForValue
    bool hasEvents = false; ///< and what came after it

    // As the host last said.
    uint32_t hostBlockSize = 0;
    float hostSampleRate = 0;
    void* hostUserData = nullptr;
    int editKnobMode = 0;
    bool isEditorOpen = false;
    int numHostInputs = 0, numHostOutputs = 0; ///< connected ones, 0 to 2
    bool isRemote = false;
    bool needsOverlayWindow = false;
    bool suppressesOverloadMessages = false;

    // Settings and facts that hold from the start on.
    bool deallocOnSuspend = true;
    bool lightweightBypass = true;
    bool resetOnRenderStop = false;
    bool paramsAreMeta = true;
    bool isAdaptorHost = false;
    bool isConsoleHost = false;
    bool isTriumph = false;

    std::atomic<RunState> runState{ kClosed };
    std::atomic<bool> isBypassed{ false };     ///< the DSP is stopped
    std::atomic<bool> isInTransition{ false }; ///< audio passes through meanwhile
    std::atomic<bool> isWaitingForSession{ false };
    std::atomic<bool> isIntegratedPreamp{ false };
    std::atomic<bool> hasAllocationError{ false }, hasChainError{ false }, hasPluginError{ false };
    bool isBypassedByDSP = false; ///< what the DSP last said
    bool isResumed = false;       ///< the effect was sent effMainsChanged 1
    bool isAsleep = false;
    std::atomic<bool> isWanted{ false };     ///< the host has started the effect
    std::atomic<bool> hasLostPlace{ false }; ///< an error has ended the instance's life
    bool hasStartedTopology = false;         ///< ever

    /** Held while the effect starts or stops, by whoever has it do so. Not in hosts that chain: there the chain manager
        may be the one who waits. */
    std::recursive_mutex life;
    bool isAskingAgain = false;

    Topology topology;
    std::atomic<int32_t> checkInterval{ 1 }, checkCountdown{ 0 }; ///< in samples
    bool isConsoleInsert = false;
    bool hasASIOSend = false;
    int32_t zeroLatency = 0;
    bool isZeroLatencyPending = false;
    bool noFireWire = false;

    // The instance is one, but seen under two mutexes: so neither audio nor parameters wait for the other.
    std::unique_ptr<ZT::CMutex> mainMutex, paramMutex;
    IZTK2PlugIn* instance = nullptr;             ///< under the main mutex
    std::unique_ptr<PassThrough> late;           ///< too; null while the host was told of no delay
    std::atomic<int32_t> framesToBridge{ 0 };    ///< until the first sample of a new place is back
    IZTK2PlugIn* instanceOfParameters = nullptr; ///< under the parameters' mutex
    std::atomic<bool> hasInstance{ false };
    std::atomic<bool> isChainEnd{ true };
    std::atomic<const int32_t*> sharedLoadingWord{ nullptr };

    bool isChaining = false;
    bool wasChainingEvaluated = false;
    bool isDirty = false; ///< the chain manager has to place it anew
    uint32_t birthOrder = 0;
    ZTK2Ref<IZTK2ChainManager> chainManager;
    ZTK2Ref<CPlugInServices> services;

    const StPluginBarSupport barSupport;
    ZTKHostThread hostThread;
    ZTKPresets presets{ *this };

    JUCE_DECLARE_NON_COPYABLE (CZTKPlug)
};
