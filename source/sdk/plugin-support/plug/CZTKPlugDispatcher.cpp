// The host's calls to the effect, which reach the plug-in object first.

#include "library/ZTK2PluginSupport.h"
#include "plug/CPlugInServices.h"
#include "plug/CZTKPlug.h"
#include "plug/PlugInCatalogue.h"
#include "plug/PlugSettings.h"
#include "plug/SleepHandler.h"

namespace
{
constexpr int64_t kUserDataKey = 0xBEEDDEEB;

/** Requests of the wrappers that make other formats of an effect. */
enum WrapperRequest : int32_t
{
    kSoftBypass = 300,
    kSoftUnBypass = 301,
    kSoftReset = 302,
    kNotify2 = 200,
    kNotify1 = 201,
    kAreParamsMeta = 203,
    kNotify3 = 204,
    kIsLiveMode = 400,
    kRenderStopped = 401
};

/** Answers 1, as every request that is carried out does. */
template <class Value, class Source>
int64_t store (void* pointer, Source value)
{
    *static_cast<Value*> (pointer) = Value (value);
    return 1;
}

/** Follows kZTKGetIntArray and its like. */
struct ArrayRequest
{
    uint32_t count, stride;
    uint32_t data[1];
};

#pragma pack(push, 1)
struct SpanRequest
{
    uint64_t hardwareID;
    uint32_t values[3];
    int32_t result;
};
struct ActiveSpansRequest
{
    uint64_t hardwareID;
    uint32_t result;
};
#pragma pack(pop)

ZTK2Ref<IZTK2ChainManager> openChainManager()
{
    ZTK2Status status = kZTK2OK;
    return ZTK2Ref<IZTK2ChainManager>::adopt (OpenZTK2ChainManager ("Vidurev", 10, &status));
}
} // namespace

CZTKPlug* CZTKPlug::FromEffectObject (ZTKEffectObject* object)
{
    if (object == nullptr)
        return nullptr;
    char vendor[72] = {};
    if (object->Dispatch (ZTVst2::effCanDo, 0, 0, const_cast<char*> (kZTKPluginCanDo), 0) != 1)
    {
        object->Dispatch (ZTVst2::effGetVendorString, 0, 0, vendor, 0);
        if (std::strcmp (vendor, kZTKVendorName) != 0)
            return nullptr;
    }
    IZTKPlug* plug = nullptr;
    return object->Dispatch (ZTVst2::effVendorSpecific, kZTKGetPlug, 0, &plug, 0) == 1
               ? static_cast<CZTKPlug*> (plug)
               : nullptr;
}

ZTVst2::VstIntPtr CZTKPlug::staticDispatchInterceptor (ZTVst2::AEffect* effect, int opcode, int index,
                                                       ZTVst2::VstIntPtr value, void* const pointer,
                                                       float option)
{
    auto* const object = static_cast<ZTKEffectObject*> (effect->object);
    auto* const plug = FromEffectObject (object);
    if (plug == nullptr)
        return object != nullptr
                   ? ZTVst2::VstIntPtr (object->Dispatch (opcode, index, value, pointer, option))
                   : 0;
    if (opcode != ZTVst2::effClose)
        return ZTVst2::VstIntPtr (plug->dispatchInterceptor (opcode, index, value, pointer, option));

    object->Dispatch (opcode, index, value, pointer, option);
    plug->interceptClose();
    plug->PostPluginLoadingOrUnloading (false);
    delete object; // and the plug-in object with it
    return 1;
}

int64_t CZTKPlug::dispatchInterceptor (int opcode, int index, int64_t value, void* pointer, float option)
{
    const auto passOn = [&] { return host.DispatchPluginMessage (opcode, index, value, pointer, option); };
    switch (opcode)
    {
        case ZTVst2::effSetSampleRate:
            return setFormat (hostBlockSize, option, passOn());
        case ZTVst2::effSetBlockSize:
            return setFormat (uint32_t (value), hostSampleRate, passOn());
        case ZTVst2::kEffectSetBlockSizeAndSampleRate:
            return setFormat (uint32_t (value), option, passOn());
        case ZTVst2::effMainsChanged:
            if (hasEvents)
                return passOn();
            if (value != 0)
                ZTKResume();
            else
                ZTKSuspend();
            return 0;
        case ZTVst2::effEditOpen:
            if (isEditorOpen) // some hosts forget to close it
                host.DispatchPluginMessage (ZTVst2::effEditClose);
            interceptSetEditKnobMode (editKnobMode);
            isEditorOpen = true;
            return passOn();
        case ZTVst2::effEditIdle:
            hostThread.hostComesBy (true);
            return passOn();
        case ZTVst2::effEditClose:
            presets.stopAsking();
            hostThread.hostComesBy (false);
            return std::exchange (isEditorOpen, false) ? passOn() : 0;
        case ZTVst2::effVendorSpecific:
            return interceptVendorSpecific (index, value, pointer, option);
        case ZTVst2::effCanDo:
            if (pointer != nullptr
                && std::strcmp (static_cast<const char*> (pointer), kZTKChainPluginCanDo) == 0)
                return isChaining;
            return passOn();
        case ZTVst2::kEffectSetEditKnobMode:
            editKnobMode = int (value);
            return interceptSetEditKnobMode (editKnobMode);
        default:
            return passOn();
    }
}

/** Some hosts set both for each file, while the effect runs, and some tell it the length of each block. */
int64_t CZTKPlug::setFormat (uint32_t blockSize, float sampleRate, int64_t effectsAnswer)
{
    const bool isRunning = isWanted && ! isAsleep && ! isRemote;
    if (isRunning && sampleRate == hostSampleRate && blockSize <= topology.blockSize)
        return effectsAnswer;
    hostBlockSize = blockSize;
    hostSampleRate = sampleRate;
    if (isRunning)
    {
        isInTransition = true;
        startAnew();
        isInTransition = false;
    }
    return effectsAnswer;
}

int64_t CZTKPlug::interceptSetEditKnobMode (int requested)
{
    const uint32_t chosen = PlugSettings::kEditMode.load();
    const int mode =
        (chosen & ZTK2EditMode::kHostDecides) != 0 ? requested : int (chosen & ZTK2EditMode::kKnobModeBits);
    return host.DispatchPluginMessage (ZTVst2::kEffectSetEditKnobMode, 0, mode);
}

void CZTKPlug::interceptClose()
{
    UnregisterSleepHandler (*this); // before anything that it uses
    if (runState != kClosed)
        leaveDSP();
    runState = kClosed;
    if (services)
        services->unbind();
    services = {};
}

/** For good: no instance, and no chain. */
void CZTKPlug::leaveDSP()
{
    if (services && chainManager)
        chainManager->PluginWillBeDeleted (services.get());
    chainManager = {};
    RemoveZTK2Topology();
}

// ---- requests in the maker's own numbers ----

/** The order counts: what one row leaves open, the next ones may answer, and the effect in the end. */
int64_t CZTKPlug::interceptVendorSpecific (int index, int64_t value, void* pointer, float option)
{
    if (const auto answer = answerWrapper (index, value, pointer))
        return *answer;

    const bool hasKey = value == kUserDataKey && pointer != nullptr;
    switch (index)
    {
        case kZTKGetUserData:
            if (hasKey)
                return store<void*> (pointer, hostUserData);
            break;
        case kZTKSetUserData:
            if (value == kUserDataKey)
            {
                hostUserData = pointer;
                return 1;
            }
            break;
        case kZTKGetNoData:
            if (hasKey)
                return store<void*> (pointer, nullptr);
            break;
        case kZTKGetState:
            if (const auto answer = answerState (value, pointer))
                return *answer;
            break;
        case kZTKSuppressOverloadMessages:
            suppressesOverloadMessages = value != 0;
            return 1;
        case kZTKAccepted:
            return 1;
        case kZTKDiskAboutToBeEnabled:
            LLMDiskAboutToBeEnabled();
            return 1;
        case kZTKGetParamText:
            if (pointer != nullptr && hasText
                && handler->GetParamTextForValue (int32_t (value), option, static_cast<char*> (pointer)))
                return 1;
            break;
        case kZTKNeedsOverlayWindow:
            if (isAdaptorHost && pointer != nullptr)
            {
                askForOverlayWindow (value, pointer, option);
                return 1;
            }
            break;
        case kZTKSetRemote:
            isRemote = value == 1;
            isChaining = false;
            if (isRemote)
                leaveDSP();
            break;
        case kZTKCopySettings:
            copyVSTPreset();
            return 1;
        case kZTKPasteSettings:
            pasteVSTPreset();
            return 1;
        case kZTKCanPasteSettings:
            if (pointer != nullptr)
                return store<int32_t> (pointer, isClipboardPasteAvailable());
            break;
        default:
            break;
    }

    if (const auto answer = answerDSP (index, value, pointer))
        return *answer;
    if (isChaining)
        if (const auto answer = answerChain (index, value, pointer))
            return *answer;
    return host.DispatchPluginMessage (ZTVst2::effVendorSpecific, index, value, pointer, option);
}

std::optional<int64_t> CZTKPlug::answerWrapper (int index, int64_t value, void* pointer)
{
    switch (index)
    {
        case kSoftBypass:
            HostSoftBypass (false);
            return 1;
        case kSoftUnBypass:
            HostSoftUnBypass (false);
            return 1;
        case kSoftReset:
            HostSoftReset();
            return 1;
        default:
            break;
    }
    if (! host.IsAudioUnit() || handler == nullptr)
        return {};
    switch (index)
    {
        case kNotify2:
            handler->HandleAUWrapperNotification (kZTKAUNotification2, 0);
            return 1;
        case kNotify1:
            handler->HandleAUWrapperNotification (kZTKAUNotification1, value);
            return 1;
        case kNotify3:
            handler->HandleAUWrapperNotification (kZTKAUNotification3, value);
            return 1;
        case kAreParamsMeta:
            if (pointer != nullptr)
                store<int32_t> (pointer, paramsAreMeta);
            return 1;
        case kIsLiveMode:
            if (pointer != nullptr)
                return store<int32_t> (pointer, PlugSettings::kLiveMode.load() == 1);
            [[fallthrough]];
        case kRenderStopped:
            if (resetOnRenderStop)
                HostSoftReset();
            return 1;
        default:
            return {};
    }
}

std::optional<int64_t> CZTKPlug::answerState (int64_t question, void* pointer)
{
    if (pointer == nullptr)
        return {};
    switch (question)
    {
        case kZTKIsErrorDisabled:
            return store<int32_t> (pointer, isErrorDisabled());
        case kZTKDelayCompIsOverloaded:
        {
            const ZT::StLock lock (*mainMutex);
            return store<int32_t> (pointer, instance != nullptr && instance->DelayCompIsOverloaded() != 0);
        }
        case kZTKPowerParameter:
            return store<uint32_t> (pointer, GetPowerParameterInfo());
        default:
            return {};
    }
}

/** Also the other end of what a remote plug-in object reads. */
std::optional<int64_t> CZTKPlug::answerDSP (int index, int64_t value, void* pointer)
{
    const auto address = uint32_t (value);
    switch (index)
    {
        case kZTKSetCompatibilityMode:
        {
            constexpr uint32_t version = 1;
            if (const auto driver = ZTK2Ref<IZTK2Driver>::adopt (static_cast<IZTK2Driver*> (
                    OpenZTK2Driver2 (host.GetProductString(), version, nullptr, 1))))
                driver->SetCompatibilityModeOverride (value != 0);
            return 1;
        }
        case kZTKEnableCoefCapture:
        {
            const ZT::StLock lock (*GetParamMutex());
            if (instanceOfParameters != nullptr)
                instanceOfParameters->EnableCoefCapture (value != 0);
            return 1;
        }
        default:
            break;
    }
    if (pointer == nullptr)
        return {};
    switch (index)
    {
        case kZTKGetCapturedCoefs:
        {
            const ZT::StLock lock (*GetParamMutex());
            store<uint32_t*> (pointer, instanceOfParameters != nullptr
                                           ? instanceOfParameters->GetCapturedCoefs()
                                           : nullptr);
            return 1;
        }
        case kZTKGetInt:
            forward (&IZTK2PlugIn::GetIntVar, address, static_cast<int32_t*> (pointer));
            return 1;
        case kZTKGetFloat:
            forward (&IZTK2PlugIn::GetFloatVar, address, static_cast<float*> (pointer));
            return 1;
        case kZTKGetIntArray:
        case kZTKGetFloatArray:
        {
            auto& request = *static_cast<ArrayRequest*> (pointer);
            if (uint64_t (request.count) * request.stride > kMaxArrayEntries)
                return kZTK2ErrInvalidParameter;
            if (index == kZTKGetIntArray)
                forward (&IZTK2PlugIn::GetIntArray, address, reinterpret_cast<int32_t*> (request.data),
                         request.count, request.stride);
            else
                forward (&IZTK2PlugIn::GetFloatArray, address, reinterpret_cast<float*> (request.data),
                         request.count, request.stride);
            return 1;
        }
        default:
            return {};
    }
}

std::optional<int64_t> CZTKPlug::answerChain (int index, int64_t value, void* pointer)
{
    switch (index)
    {
        case kZTKChainChanged:
            if (chainManager)
                chainManager->ChainChanged (services.get(), uint32_t (value));
            return 1;
        case kZTKChainBypassed:
            return 1;
        default:
            break;
    }
    if (pointer == nullptr)
        return {};
    switch (index)
    {
        case kZTKGetPlugInServices:
            return store<IPlugInServices*> (pointer, services.get());
        case kZTKSetDeviceSpan:
            if (const auto manager = openChainManager())
            {
                auto& span = *static_cast<SpanRequest*> (pointer);
                span.result =
                    manager->SetDeviceSpan (span.hardwareID, span.values[0], span.values[1], span.values[2]);
            }
            return 1;
        case kZTKDumpChains:
            if (const auto manager = openChainManager())
                manager->DumpChains (static_cast<const char*> (pointer));
            return 1;
        case kZTKGetActiveSpans:
            if (const auto manager = openChainManager())
            {
                auto& spans = *static_cast<ActiveSpansRequest*> (pointer);
                spans.result = manager->GetActiveSpansOnDevice (spans.hardwareID);
            }
            return 1;
        default:
            return {};
    }
}

/** The handler knows best, then the effect, then the catalogue. */
void CZTKPlug::askForOverlayWindow (int64_t value, void* pointer, float option)
{
    const bool isAnswered = sendEvent (kZTKPlugVendorSpecific_NeedsRTASOverlayWindow, value, pointer, option)
                            || host.DispatchPluginMessage (ZTVst2::effVendorSpecific, kZTKNeedsOverlayWindow,
                                                           value, pointer, option)
                                   != 0;
    if (! isAnswered)
        store<int32_t> (pointer, PlugInCatalogue::get().NeedsRTASOverlayHack (GetPluginId()));
    needsOverlayWindow = *static_cast<int32_t*> (pointer) == 1;
}

// ---- bypass by the host ----

void CZTKPlug::HostSoftBypass (bool fromReset)
{
    if (fromReset)
    {
        isBypassed = true;
        ChangeState (0);
    }
    else if (! lightweightBypass)
        ZTKSuspend();
}

void CZTKPlug::HostSoftUnBypass (bool fromReset)
{
    if (fromReset)
    {
        isBypassed = false;
        ChangeState (1);
    }
    else if (! lightweightBypass)
        ZTKResume();
}

void CZTKPlug::HostSoftReset()
{
    HostSoftBypass (true);
    HostSoftUnBypass (true);
}
