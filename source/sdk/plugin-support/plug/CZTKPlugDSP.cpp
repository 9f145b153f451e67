// How an effect gets its DSP and gives it back.

#include "library/CZTK2DriverCachedInfo.h"
#include "library/ZTK2PluginSupport.h"
#include "plug/CPlugInServices.h"
#include "plug/CZTKPlug.h"
#include "plug/PlugSettings.h"
#include "plug/SleepHandler.h"

#include <cstring>
#include <time.h>

namespace
{
constexpr uint32_t kCheckVersion = 1;
constexpr ZTK2Status kZTK2ErrNotWithFireWire = -53;

uint64_t hostClock()
{
    timespec now{};
    ::clock_gettime (CLOCK_MONOTONIC, &now);
    // Seconds are widened before the multiplication, so a 32-bit time can't overflow: 2 s and 5 ns
    // give 2000000005.
    return uint64_t (now.tv_sec) * 1000000000u + uint64_t (now.tv_nsec);
}
} // namespace

// ---- the start ----

void CZTKPlug::ZTKPlugInit()
{
    // This comes before all else because getInstance, setInstance and renewPassThrough lock it
    // without asking whether it exists.
    mainMutex.reset (ZT::CreateZTMutex());
    if (PlugSettings::kSeparateParamMutex.load() != 0)
        paramMutex.reset (ZT::CreateZTMutex());
    host.DisableRTASAdaptorBuffering();

    openChaining();
    ZTK2Status status = kZTK2OK;
    constexpr uint32_t cachedInfo = 9;
    const auto info = ZTK2Ref<IZTK2DriverCachedInfo>::adopt (static_cast<IZTK2DriverCachedInfo*> (
        OpenZTK2Driver2 (host.GetProductString(), cachedInfo, &status, kCheckVersion)));
    // Stays false when the driver can't be asked, so only a clear answer counts as having no such
    // device. allocateAlone takes it back if an allocation fails for that very reason.
    noFireWire = info && ZTSUCCEEDED (status) && info->FirewireDevicePresent() == 0;

    services = ZTK2Ref<CPlugInServices> (new CPlugInServices);
    services->Init (*this);

    deallocOnSuspend = PlugSettings::kDeallocOnSuspend.load() == 1;
    lightweightBypass = PlugSettings::kLightweightBypass.load() == 1;
    resetOnRenderStop = PlugSettings::kResetOnRenderStop.load() == 1;
    paramsAreMeta = PlugSettings::kParamsAreMeta.load() == 1;
    isAdaptorHost = host.CheckRTASAdaptorV2Host();
    isWaitingForSession = isAdaptorHost && PlugSettings::kDisableLoadFix.get() == 0;

    if (handler != nullptr)
        presets.getPresetFolderPath(); // there is a place now to put presets into
    // From here on ZTKResume can start the effect without suspending it first.
    runState = kInitialised;
    PostPluginLoadingOrUnloading (true);
    if (! host.IsCorvaneVidurev()) // the console looks after its inserts itself
        RegisterSleepHandler (*this);
}

void CZTKPlug::openChaining()
{
    for (auto* console : { "Vidurev", "Tarnwell", "ZT VST Host" })
        isConsoleHost = isConsoleHost || host.CheckProductName (console);

    // A console host needs no setting for chaining, but the host must be able to do it in either
    // case.
    wasChainingEvaluated = isConsoleHost || PlugSettings::kChainingEnabled.get() != 0;
    isChaining = wasChainingEvaluated && host.HostCanDoChaining();
    if (! isChaining)
        return;
    ZTK2Status status = kZTK2OK;
    chainManager =
        ZTK2Ref<IZTK2ChainManager>::adopt (OpenZTK2ChainManager (host.GetProductString(), 10, &status));
    if (chainManager)
        birthOrder = chainManager->BirthOrder();
}

// ---- the host starts and stops the effect ----

int CZTKPlug::countPins (int isOutput) const
{
    int connected = 0;
    // The host answers 0 for a connected pin, hence the comparison. Only the first two pins are
    // asked, so the result is 0, 1 or 2.
    for (int pin = 0; pin < 2; ++pin)
        connected += host.DispatchHostMessage (ZTVst2::kHostPinConnected, pin, isOutput) == 0;
    return connected;
}

std::unique_lock<std::recursive_mutex> CZTKPlug::holdLife()
{
    // With a chain manager the lock comes back without holding the mutex. Otherwise it is held
    // until the caller's variable goes, and it must be recursive because ZTKResume calls
    // ZTKSuspend while holding it.
    return chainManager ? std::unique_lock (life, std::defer_lock) : std::unique_lock (life);
}

/** Twice a second, and not all plug-ins in the same block. */
void CZTKPlug::spreadRunStateChecks()
{
    // At 44100 the interval is 22050 frames. The lower bound of 1 keeps the remainder below from
    // dividing by zero when no sample rate is known yet.
    checkInterval = std::max (1, int32_t (hostSampleRate) / 2);
    checkCountdown = int32_t (hostClock() % uint64_t (checkInterval));
}

CZTKPlug::Topology CZTKPlug::getWantedTopology() const
{
    // At least one channel each way, even if the host reports none. A topology whose counts
    // RemoveZTK2Topology has set to 0 can therefore never equal a wanted one.
    return { uint32_t (std::max (1, numHostInputs)), uint32_t (std::max (1, numHostOutputs)), hostBlockSize,
             hostSampleRate };
}

ZTK2Status CZTKPlug::ZTKResume()
{
    const auto alone = holdLife();
    if (runState == kClosed)
        return kZTK2ErrInitFailed;
    // A running or disabled effect is stopped first, so that each start begins from the same
    // state. That clears isWanted, which is why it is set only afterwards.
    if (runState != kInitialised && runState != kSuspended)
        ZTKSuspend();

    isWanted = true;
    numHostInputs = GetNumHostInputs();
    numHostOutputs = GetNumHostOutputs();
    spreadRunStateChecks();
    // The run state and the bypass must be set before ChangeState: UpdateRsrcProfile does nothing
    // unless the effect is resumed or processing, and asks for no load while it is bypassed.
    runState = kResumed;
    isBypassed = false;
    renewPassThrough();
    if (isRemote) // the other one has the DSP
    {
        ChangeState (1);
        return kZTK2OK;
    }
    CheckRunState();

    const Topology wanted = getWantedTopology();
    // Same channels, block size and sample rate: the instance that was kept over the suspension
    // goes on, and no new one is allocated.
    if (hasPlaceFor (wanted))
    {
        ChangeState (1);
        return kZTK2OK;
    }

    // With deallocOnSuspend set, ZTKSuspend has done this already.
    if (! deallocOnSuspend)
        RemoveZTK2Topology();
    sendEvent (kZTKPlugVendorSpecific_WillCreateDSP);
    CreateZTK2Topology (wanted);
    return kZTK2OK;
}

/** A place on a DSP counts as long as the host wants it and its instance lives. */
bool CZTKPlug::hasPlaceFor (const Topology& wanted) const
{
    return isWanted && ! hasLostPlace && wanted == topology;
}

void CZTKPlug::ZTKSuspend()
{
    const auto alone = holdLife();
    // Cleared even when there is nothing to stop. A host that stops the effect during system sleep
    // finds it suspended and leaves at the next check, yet SystemWake must learn that it isn't to
    // start it.
    isWanted = false;
    if (runState != kResumed && runState != kProcessing && runState != kDisabled)
        return;
    // Order matters here: the bypass makes the load 0, and the run state changes only after
    // ChangeState, because UpdateRsrcProfile wouldn't pass that 0 to the driver for a suspended
    // effect.
    isBypassed = true;
    ChangeState (0);
    runState = kSuspended;
    sendEvent (kZTKPlugVendorSpecific_Suspended);
    if (deallocOnSuspend)
        RemoveZTK2Topology();
}

/** While it is in transition. The effect itself tells its host a new delay, which may have it stop and start the effect in
    the middle of this. */
void CZTKPlug::startAnew()
{
    ZTKSuspend();
    ZTKResume();
    if (chainManager)
        chainManager->ChainChanged (services.get(), 0);
}

/** Starts the effect anew and has the host ask for its delay again. */
bool CZTKPlug::RequestResume()
{
    // Covers the stop, the start and the host's own reaction to the changed delay, and ends only
    // when the host has answered.
    isInTransition = true;
    startAnew();
    const bool isKnown = host.DispatchHostMessage (ZTVst2::kHostIOChanged) != 0;
    isInTransition = false;
    return isKnown;
}

// ---- the DSP under it ----

bool CZTKPlug::CreateZTK2Topology (const Topology& wanted)
{
    hasStartedTopology = true;
    hasLostPlace = false;
    // Set before the placing, since allocateAlone takes its format from here.
    topology = wanted;
    const bool hasFormat = wanted.blockSize != 0 && wanted.sampleRate != 0;
    const ZTK2Status status = hasFormat ? placeTopology() : kZTK2ErrInvalidParameter;
    if (ZTSUCCEEDED (status))
        return true;

    // A missing block size or sample rate fails without a message, as do the errors that are
    // expected.
    if (hasFormat && ! isExpectedSynchronousError (status))
        DisplayMessage (status, 0);
    tellBufferingLatency (0, true);
    RemoveZTK2Topology();
    // RemoveZTK2Topology has just set this, so it can be cleared only after that call. The
    // disabled state, with isWanted still set, is what lets AskForPlaceAgain try later if there is
    // no chain manager.
    isDirty = false;
    runState = kDisabled;
    return false;
}

ZTK2Ref<IZTK2Driver> CZTKPlug::openDriver (ZTK2Status& status) const
{
    constexpr uint32_t version = 1;
    status = kZTK2OK;
    auto driver = ZTK2Ref<IZTK2Driver>::adopt (static_cast<IZTK2Driver*> (
        OpenZTK2Driver2 (host.GetProductString(), version, &status, kCheckVersion)));
    // A null driver with a good status becomes an error, because placeTopology returns the status
    // as its own result and would otherwise report success.
    if (! driver && ZTSUCCEEDED (status))
        status = kZTK2ErrNoDriver;
    return driver;
}

/** In a chain only the request is known now: the chain manager activates the instance. */
ZTK2Status CZTKPlug::placeTopology()
{
    CChainPluginMixerInfo mixer;
    isConsoleInsert = host.GetMixerInfo (mixer) && mixer.size != 0 && mixer.insertKind != 0;
    hasASIOSend = isConsoleInsert && (mixer.flags & 1) != 0;
    // The console looks after the sleep of its inserts, and whether this is one may become known
    // only now, after ZTKPlugInit has registered the effect.
    if (isConsoleInsert)
        UnregisterSleepHandler (*this);

    ZTK2Status status = kZTK2OK;
    const auto driver = openDriver (status);
    if (! driver)
        return status;

    ZTK2PluginAllocInfo record{};
    // The effect hears of this before its handler is asked for the record, so it can still prepare
    // what goes into it.
    sendEvent (kZTKPlugVendorSpecific_WillBuildAllocInfo);
    fillAllocInfo (record);
    hasAllocationError = false;
    if (isChaining && chainManager)
        birthOrder = chainManager->BirthOrder();
    else if (! isChaining)
        status = allocateAlone (record);
    sharedLoadingWord = driver->GetSharedMemoryPointer();
    return status;
}

void CZTKPlug::fillAllocInfo (ZTK2PluginAllocInfo& record)
{
    // The handler writes first and the host's facts go on top. The other way round, the handler
    // could overwrite the flags and the mixer's values.
    if (handler != nullptr)
        handler->GetZTK2PluginAllocInfo (&record);
    isIntegratedPreamp = (record.flags & ZTK2_AF_INTEGRATED_PREAMP) != 0;
    if (isAdaptorHost)
        record.flags |= ZTK2_AF_ADAPTOR_HOST;

    CChainPluginMixerInfo mixer;
    if (! host.GetMixerInfo (mixer) || mixer.size == 0 || mixer.insertKind == 0)
        return;
    record.flags |= ZTK2_AF_SYNCH_PLUGIN;
    record.insertKind = uint32_t (mixer.insertKind);
    record.hardwareID = mixer.hardwareID;
    record.synchInput1 = uint32_t (mixer.input1);
    record.synchInput2 = uint32_t (mixer.input2);
    record.delayCompGroup = uint32_t (mixer.delayCompGroup);
}

/** Null when there is no place, and the status says why. */
ZTK2Ref<IZTK2PlugIn> CZTKPlug::createInstance (ZTK2PluginAllocInfo& record, const Topology& wanted,
                                               ZTK2Status& status)
{
    record.latency = handler != nullptr ? uint32_t (handler->GetPluginLatency()) : 0;
    // Starts out as belonging to no chain.
    record.chainID = -1;
    status = kZTK2OK;
    auto created = ZTK2Ref<IZTK2PlugIn>::adopt (CreateZTK2PlugIn2 (kIZTK2PlugIn4, &record, &status));
    if (created)
    {
        // Told before Allocate, so the driver knows the wish when it looks for a place.
        created->SetZeroLatency (uint32_t (zeroLatency));
        const uint32_t load = handler != nullptr ? uint32_t (handler->ZTKLoad (1)) : 0;
        status = created->Allocate (&load, host.GetProductString(), uint32_t (wanted.sampleRate),
                                    wanted.blockSize, wanted.numInputs, wanted.numOutputs);
    }
    else if (ZTSUCCEEDED (status))
        status = kZTK2ErrNotEnoughMem;
    // When Allocate fails, the new object is let go on return and the caller sees only null and
    // the status.
    return ZTSUCCEEDED (status) ? std::move (created) : ZTK2Ref<IZTK2PlugIn>();
}

ZTK2Status CZTKPlug::allocateAlone (ZTK2PluginAllocInfo& record)
{
    ZTK2Status status = kZTK2OK;
    auto created = createInstance (record, topology, status);
    if (! created)
    {
        hasAllocationError = true;
        noFireWire = noFireWire && status != kZTK2ErrNotWithFireWire;
        return status;
    }
    // The reference moves from the local holder to the member without being counted again. The
    // latency is asked after this, because tellBufferingLatency reads it from the current
    // instance.
    setInstance (created.release());
    isChainEnd = true;
    sendEvent (kZTKPlugVendorSpecific_DSPStarted);
    tellBufferingLatency();
    ChangeState (1);
    hasInstance = true;
    return kZTK2OK;
}

void CZTKPlug::tellBufferingLatency()
{
    uint32_t latency = 0;
    // Without an instance the latency told is 0. The local reference keeps the instance alive
    // during the call, which is made without a mutex.
    if (const auto current = getInstance())
        current->GetLatency (&latency);
    tellBufferingLatency (latency, false);
}

void CZTKPlug::tellBufferingLatency (uint32_t latency, bool hasFailed)
{
    // The handler goes first: it may change the effect's initialDelay, and renewPassThrough takes
    // its length from there.
    if (handler != nullptr)
        handler->HandleSetBufferingLatency (int32_t (latency), hasFailed);
    renewPassThrough();
}

/** As late as the host has been told, and without what was heard before. */
void CZTKPlug::renewPassThrough()
{
    constexpr int longestDelay = 1 << 20;
    const auto* const effect = host.GetAEffect();
    // Held between 0 and 1048576 frames, so a senseless delay can't ask for endless memory. With 0
    // there is no delay line at all.
    const int delay = effect != nullptr ? std::clamp (int (effect->initialDelay), 0, longestDelay) : 0;
    // The larger of the two block sizes counts, as they may differ while a new topology is
    // awaited: 512 and 256 give 512.
    const uint32_t longestBlock = std::max ({ hostBlockSize, topology.blockSize, 1u });
    auto next = delay > 0 ? std::make_unique<PassThrough> (uint32_t (delay), longestBlock) : nullptr;
    // The new delay line is built before the lock and only swapped under it. The old one is then
    // freed after the unlocking, since next was declared before lock and so is destroyed later.
    // Audio thus waits for no memory allocation.
    const ZT::StLock lock (*mainMutex);
    std::swap (late, next);
}

void CZTKPlug::RemoveZTK2Topology()
{
    // Counts of 0 make hasPlaceFor fail at the next start, so a new topology is created even when
    // the host's format hasn't changed.
    topology.numInputs = topology.numOutputs = 0;
    isDirty = true;
    if (! chainManager) // else it takes the instance back itself
        removeInstance();
}

/** For what may take the driver a while: no audio waits for it. */
ZTK2Ref<IZTK2PlugIn> CZTKPlug::getInstance()
{
    // The reference is taken under the mutex, so another thread that swaps the instance right
    // afterwards can't destroy it under the caller.
    const ZT::StLock lock (*mainMutex);
    return ZTK2Ref<IZTK2PlugIn> (instance);
}

/** Takes over the caller's reference, and returns what was there with one. */
IZTK2PlugIn* CZTKPlug::setInstance (IZTK2PlugIn* next)
{
    {
        // Parameters have their own pointer and mutex. The first lock is released before the
        // second is taken, so the two are not nested here and no lock order has to be kept.
        const ZT::StLock lock (*GetParamMutex());
        instanceOfParameters = next;
    }
    const ZT::StLock lock (*mainMutex);
    return std::exchange (instance, next);
}

ZTK2Ref<IZTK2PlugIn> CZTKPlug::takeInstance()
{
    hasInstance = false;
    isBypassedByDSP = false; // the next one tells anew
    sharedLoadingWord = nullptr;
    framesToBridge = 0;
    // Adopts the reference that setInstance gives back, so the caller decides when the instance
    // dies. With no instance the result is null, and a second removal does nothing.
    return ZTK2Ref<IZTK2PlugIn>::adopt (setInstance (nullptr));
}

void CZTKPlug::removeInstance()
{
    if (const auto removed = takeInstance())
        removed->Deallocate(); // no mutex is held: this may take the driver a while
}

// ---- the effect on it ----

void CZTKPlug::ZTKPrepareDSP()
{
    if (hasEvents)
    {
        handler->ZTKPrepareDSP (1);
        sendEvent (kZTKPlugVendorSpecific_DSPStarted);
        return;
    }
    // An effect without events hears the plain host message. If it is on already it is turned off
    // first, so two starts in a row reach it as on, off, on.
    if (std::exchange (isResumed, true))
        host.DispatchPluginMessage (ZTVst2::effMainsChanged, 0, 0);
    host.DispatchPluginMessage (ZTVst2::effMainsChanged, 0, 1);
}

void CZTKPlug::ZTKStopDSP()
{
    if (hasEvents)
        return handler->ZTKStopDSP();
    isResumed = false;
    host.DispatchPluginMessage (ZTVst2::effMainsChanged, 0, 0);
}

void CZTKPlug::ChangeState (int on)
{
    if (on == 0)
    {
        ZTKStopDSP();
        // After the stop, so that the driver is told the lower load only when the effect no longer
        // works.
        UpdateRsrcProfile (true);
        return;
    }
    ZTKPrepareDSP();
    // While AskForPlaceAgain is trying, a refusal stays silent, or each try would show the message
    // again.
    if (UpdateRsrcProfile (! isAskingAgain) != 0)
    {
        ZTKStopDSP();
        // The topology still matches after a refused load, so hasLostPlace has to keep hasPlaceFor
        // from taking the old instance for a good one. That instance stays until it is removed or
        // taken out.
        isBypassed = hasLostPlace = true;
        runState = kDisabled;
        return;
    }
    if (const auto current = getInstance())
    {
        // Old sound is cleared first, then the instance gets the whole set of parameters, since it
        // may be new and know none of them.
        current->ClearOldSamples();
        current->SendAllParameters();
    }
}

int32_t CZTKPlug::UpdateRsrcProfile (bool showErrors)
{
    if ((runState != kResumed && runState != kProcessing) || handler == nullptr)
        return 0;
    const uint32_t load = isBypassed ? 0 : uint32_t (handler->ZTKLoad (0));
    const auto current = getInstance();
    // No instance counts as success, so an effect whose DSP is elsewhere, or which the chain
    // manager has yet to activate, isn't disabled.
    const ZTK2Status status = current ? current->AdjustLoad (load) : kZTK2OK;
    if (ZTFAILED (status) && showErrors && ! isExpectedSynchronousError (status))
        DisplayMessage (status, 1);
    return ZTFAILED (status);
}

// ---- sleep ----

void CZTKPlug::SystemSleep()
{
    if (runState == kResumed || runState == kProcessing)
    {
        isInTransition = true;
        ZTKSuspend();
        // Sleep gives the DSP back even where an ordinary suspension would keep it.
        if (! deallocOnSuspend)
            RemoveZTK2Topology();
        // ZTKSuspend has just cleared isWanted. It is set again because the host hasn't stopped
        // the effect, and SystemWake starts only what is still wanted.
        isAsleep = isWanted = true;
        if (chainManager)
            chainManager->ChainChanged (services.get(), 0);
        isInTransition = false;
    }
    if (handler != nullptr)
        handler->HandleZTKSleep();
}

void CZTKPlug::SystemWake()
{
    if (! std::exchange (isAsleep, false) || ! isWanted) // the host may have stopped it meanwhile
        return;
    isInTransition = true;
    ZTKResume();
    if (chainManager)
        chainManager->ChainChanged (services.get(), 0);
    isInTransition = false;
}

// ---- a place that was lost ----

bool CZTKPlug::isWaitingForPlace() const
{
    // With a chain manager, placing is its business, and a sleeping effect waits for SystemWake
    // instead.
    return runState == kDisabled && isWanted && ! isAsleep && ! isRemote && ! chainManager;
}

/** The driver is asked without any mutex. The host may start, stop and play the effect meanwhile: it has the last word, and
    never waits for this. */
bool CZTKPlug::AskForPlaceAgain()
{
    Topology wanted;
    ZTK2Ref<IZTK2PlugIn> lost;
    {
        // Returns true when there is nothing to wait for or the mutex is busy, and false only when
        // the effect still has no place.
        const std::unique_lock alone (life, std::try_to_lock);
        if (! alone || ! isWaitingForPlace())
            return true;
        wanted = getWantedTopology();
        // Only taken out under the mutex. Deallocate follows outside this block, because the
        // driver may be slow.
        lost = takeInstance();
        hasAllocationError = true; // as long as it has none
    }
    if (lost)
        lost->Deallocate();

    ZTK2Status status = kZTK2OK;
    const auto driver = openDriver (status);
    if (! driver)
        return false;
    ZTK2PluginAllocInfo record{};
    sendEvent (kZTKPlugVendorSpecific_WillCreateDSP);
    sendEvent (kZTKPlugVendorSpecific_WillBuildAllocInfo);
    fillAllocInfo (record);
    auto created = createInstance (record, wanted, status);
    if (! created)
        return false;
    isInTransition = true; // the sound comes back when the host knows its delay
    const bool isBack = takePlaceAgain (std::move (created), wanted, driver->GetSharedMemoryPointer());
    // takePlaceAgain has let go of the mutex by now, so the host can stop and start the effect in
    // answer to a new delay.
    if (isBack)
        tellChangedLatency();
    isInTransition = false;
    return isBack;
}

bool CZTKPlug::takePlaceAgain (ZTK2Ref<IZTK2PlugIn> created, const Topology& wanted,
                               const int32_t* loadingWord)
{
    const std::unique_lock alone (life, std::try_to_lock);
    // Everything is checked again, because the mutex was free while the driver worked. If the host
    // has gone from blocks of 512 to 256 meanwhile, this instance no longer fits: it goes back,
    // and the answer is true because the host's own start has replaced this try.
    if (! alone || ! isWaitingForPlace() || ! (wanted == getWantedTopology()))
    {
        created->Deallocate();
        return true;
    }
    uint32_t latency = 0;
    created->GetLatency (&latency);
    topology = wanted;
    hasLostPlace = isBypassed = false;
    isChainEnd = true;
    sharedLoadingWord = loadingWord;
    // Must be resumed, not bypassed and with the instance in place before ChangeState, or the
    // driver would not be asked for the real load.
    runState = kResumed;
    setInstance (created.release());
    sendEvent (kZTKPlugVendorSpecific_DSPStarted);
    isAskingAgain = true;
    ChangeState (1);
    isAskingAgain = false;
    // Set after setInstance and ChangeState, with the latency that was read from the new instance.
    // takeInstance sets it back to 0.
    framesToBridge = int32_t (latency);
    // ChangeState disables the effect again if the load is refused. Then there is no instance to
    // play, the allocation error stays, and the result false says that the place is still missing.
    hasInstance = runState == kResumed;
    hasAllocationError = ! hasInstance;
    return hasInstance;
}

/** A host that knows the delay already isn't disturbed. */
void CZTKPlug::tellChangedLatency()
{
    const auto told = [this] { return host.GetAEffect() != nullptr ? host.GetAEffect()->initialDelay : 0; };
    const auto before = told();
    uint32_t latency = 0;
    if (const auto current = getInstance())
        current->GetLatency (&latency);
    // The handler is called directly, because tellBufferingLatency would renew the delay line in
    // any case and lose the sound in it. If the delay was 64 and still is, the line stays; if it
    // becomes 128, a new one is made.
    if (handler != nullptr)
        handler->HandleSetBufferingLatency (int32_t (latency), false);
    if (told() != before)
        renewPassThrough();
}
