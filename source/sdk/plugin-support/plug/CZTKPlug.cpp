/*
 * Creates the plug-in object, puts it between the host and the effect, and answers questions about
 * both. Creation settles the interface version, then stores the effect's own functions and finally
 * swaps its dispatcher. Parameter calls reach the DSP instance through forward(), under the
 * parameters' mutex. Reads in a remote object go through the host instead, as vendor-specific
 * messages that come back in a block of 32-bit words.
 */
#include "plug/CZTKPlug.h"

#include "messages/AsyncMessageDisplay.h"
#include "platform/ZTHostProcess.h"
#include "plug/CPlugInServices.h"
#include "plug/PlugInCatalogue.h"
#include "shared/WebDomain.h"
#include "usage/DelayedDataReporter.h"

// The array's own lock covers one operation at a time, not a whole loop over the entries.
juce::Array<CZTKPlug*, juce::CriticalSection> CZTKPlug::s_loadedPlugins;

namespace
{
/** Requests to the host of a remote plug-in object, which has the effect's DSP. */
enum RemoteRequest : int
{
    kReadInt = 500,
    kReadFloat = 501,
    kReadIntArray = 502,
    kReadFloatArray = 503
};

// Cuts the text to size bytes, terminator included. A null buffer or a size of 0 or less leaves
// everything as it is.
void copyText (const juce::String& text, char* destination, int size)
{
    if (destination != nullptr && size > 0)
        text.copyToUTF8 (destination, size_t (size));
}
} // namespace

IZTKPlug* ZTK_CreateIZTKPlug (ZTVst2::audioMasterCallback audioMaster, ZTVst2::AEffect* effect,
                              CZTKPlugCallbackHandler* handler, ZTKInterfaceVersion version)
{
    auto plug = std::make_unique<CZTKPlug>();
    void* found = nullptr;
    // Has to come before ZTK_VSTInit, which narrows the flags set here. For an unknown version the
    // object is destroyed and the effect stays untouched. On success the caller owns the object;
    // it doesn't count references, so nothing has to be released.
    if (plug->QueryInterface (version, &found) != kZTK2OK)
        return nullptr;
    plug->ZTK_VSTInit (audioMaster, effect, handler);
    return plug.release();
}

CZTKPlug::CZTKPlug() : isTriumph (VendorInfo::IsAudiofileTriumph()) {}

CZTKPlug::~CZTKPlug()
{
    interceptClose();
    s_loadedPlugins.removeFirstMatchingValue (this);
}

ZTK2Status CZTKPlug::QueryInterface (ZTK2Interface id, void** object)
{
    // Ids are compared by their order, so a later version includes what the earlier ones offer.
    // The cast below matters because the class has two bases: a void pointer can't be adjusted to
    // the right one afterwards.
    const bool isKnown = id >= kZTKPlugInterface && id <= kZTKPlugInterfaceWithEvents;
    *object = isKnown ? static_cast<IZTKPlug*> (this) : nullptr;
    if (! isKnown)
        return kZTK2ErrInvalidInterface;
    hasText = id >= kZTKPlugInterfaceWithText;
    hasEvents = id >= kZTKPlugInterfaceWithEvents;
    return kZTK2OK;
}

void CZTKPlug::ZTK_VSTInit (ZTVst2::audioMasterCallback audioMaster, ZTVst2::AEffect* effect,
                            CZTKPlugCallbackHandler* callbacks)
{
    AsyncMessageDisplay::getInstance(); // before there is any audio
    handler = callbacks;
    // Without a handler both flags are cleared, which lets sendEvent use the handler without a
    // test of its own.
    hasText = hasText && handler != nullptr;
    hasEvents = hasEvents && handler != nullptr;
    host.SetAudioMaster (audioMaster);
    host.SetAEffect (effect);
    // The effect's own dispatcher has to be stored before the last line of this method replaces
    // it; otherwise it would be lost.
    host.SetVSTDispatcher (effect->dispatcher);
    host.SetVSTParameterSet (effect->setParameter);
    host.SetVSTParameterGet (effect->getParameter);
    ZTKPlugInit();
    effect->dispatcher = staticDispatchInterceptor;
}

// ---- who is there ----

const char* CZTKPlug::GetName() const { return handler != nullptr ? handler->GetName() : "error"; }
int CZTKPlug::GetPluginId() const { return handler != nullptr ? handler->GetPluginId() : 0; }

bool CZTKPlug::sendEvent (ZTKPlugEvent event, int64_t value, void* pointer, float option)
{
    return hasEvents && handler->ZTKVendorSpecific (event, value, pointer, option);
}

void CZTKPlug::PostPluginLoadingOrUnloading (bool loading)
{
    if (host.IsZTSmokeTestHost() || PlugInCatalogue::get().isUtility (GetPluginId()))
        return;
    const juce::String program = ZTHostProcess::get().name;
    // One of these words anywhere in the program's name, in upper or lower case, keeps the plug-in
    // out of both the list and the reports.
    for (auto* scanner : { "VstProbe", "vstscanner", "vst2xscanner", "auval" })
        if (program.containsIgnoreCase (scanner))
            return;

    // The list changes before the conditions below thin out the reports, so it doesn't depend on
    // them.
    if (loading)
        s_loadedPlugins.addIfNotAlreadyThere (this);
    else
        s_loadedPlugins.removeFirstMatchingValue (this);

    static std::atomic<uint32_t> numAdaptorCalls{ 0 };
    // The counter is shared by all plug-ins and moves on for RTAS ones alone: calls 0, 2 and 4
    // stay silent, 1, 3 and 5 go on.
    if (IsRTASPlugin() && numAdaptorCalls++ % 2 == 0)
        return;
    // Spaces are removed first, so the name matches as one word or two.
    if (program.removeCharacters (" ").equalsIgnoreCase ("protools") && ! isAdaptorHost)
        return;
    DelayedDataReporter::getInstance().postLoadedPluginMessage (this, loading);
}

void CZTKPlug::getWebURL (char* url, int size) const
{
    const auto page = juce::String::fromUTF8 (GetName()).replaceCharacter (' ', '_');
    copyText ("http://" + GetWebDomain() + "/info/en/" + page + ".html", url, size);
    // The handler edits the finished text in the caller's buffer, so this has to come last.
    if (handler != nullptr)
        handler->AdjustWebURL (url, size);
}

void CZTKPlug::GetUpdatesURL (char* url, int32_t length)
{
    copyText ("https://" + GetWebDomain() + "/support", url, length);
}

int64_t CZTKPlug::VendorSpecific (int32_t index, int64_t, void* pointer, float)
{
    constexpr int32_t isSmokeTestHost = 100;
    // 0 means that nothing was answered, 1 that pointer received an int32_t.
    if (index != isSmokeTestHost || pointer == nullptr)
        return 0;
    *static_cast<int32_t*> (pointer) = host.IsZTSmokeTestHost();
    return 1;
}

bool CZTKPlug::isErrorDisabled()
{
    // Read once, so that both comparisons below see the same state even if another thread changes
    // it. An allocation error counts by itself, the other conditions only after a topology has
    // been started.
    const RunState state = runState;
    return hasAllocationError
           || (hasStartedTopology
               && (hasChainError || hasPluginError || state == kDisabled
                   || (state == kProcessing && isBypassed)));
}

int32_t CZTKPlug::GetTickSize()
{
    constexpr float highRate = 150000;
    // A console insert gets 32 at a rate of 96000 and 64 at 192000. Until chaining has been
    // evaluated the answer is 64 at any rate.
    return wasChainingEvaluated && isConsoleInsert && topology.sampleRate < highRate ? 32 : 64;
}

// ---- its effect ----

int CZTKPlug::pluginGetChunk (void** data, bool isPreset) const
{
    // The bool becomes the index: 1 asks for a single program, 0 for the whole bank.
    return int (host.DispatchPluginMessage (ZTVst2::effGetChunk, isPreset, 0, data));
}

void CZTKPlug::pluginSetChunk (const void* data, int size, bool isPreset)
{
    host.DispatchPluginMessage (ZTVst2::effSetChunk, isPreset, size, const_cast<void*> (data));
}

void CZTKPlug::setProgramName (const char* name)
{
    host.DispatchPluginMessage (ZTVst2::effSetProgramName, 0, 0, const_cast<char*> (name));
}

void CZTKPlug::getProgramName (char* name) const
{
    host.DispatchPluginMessage (ZTVst2::effGetProgramName, 0, 0, name);
}
int CZTKPlug::getVendorVersion() const
{
    return int (host.DispatchPluginMessage (ZTVst2::effGetVendorVersion));
}
void CZTKPlug::updateDisplay() const { host.DispatchHostMessage (ZTVst2::kHostUpdateDisplay); }

// ---- parameters ----

ZTK2Status CZTKPlug::BeginAtomic (uint32_t begin, uint32_t end, uint32_t* counter)
{
    // The mutex is taken for this call alone and isn't held until EndAtomic. Without a DSP
    // instance the answer is kZTK2ErrNullPointer, here and in the other forwarded calls.
    return forward (&IZTK2PlugIn::BeginAtomic, begin, end, counter);
}

ZTK2Status CZTKPlug::EndAtomic (uint32_t begin, uint32_t value)
{
    return forward (&IZTK2PlugIn::EndAtomic, begin, value);
}

ZTK2Status CZTKPlug::SetIntVar (uint32_t address, int32_t value, uint32_t force)
{
    return forward (&IZTK2PlugIn::SetIntVar, address, value, force);
}

ZTK2Status CZTKPlug::SetFloatVar (uint32_t address, float value, uint32_t force)
{
    return forward (&IZTK2PlugIn::SetFloatVar, address, value, force);
}

ZTK2Status CZTKPlug::SetIntArray (uint32_t address, const int32_t* values, uint32_t count, uint32_t stride,
                                  uint32_t force)
{
    return forward (&IZTK2PlugIn::SetIntArray, address, values, count, stride, force);
}

ZTK2Status CZTKPlug::SetFloatArray (uint32_t address, const float* values, uint32_t count, uint32_t stride,
                                    uint32_t force)
{
    return forward (&IZTK2PlugIn::SetFloatArray, address, values, count, stride, force);
}

ZTK2Status CZTKPlug::SetRamp (uint32_t address, uint32_t target, double rate, double seconds)
{
    return forward (&IZTK2PlugIn::SetRamp, address, target, rate, seconds);
}

ZTK2Status CZTKPlug::SetTimedIntVar (uint32_t address, int32_t value, uint32_t frame, uint32_t force)
{
    return forward (&IZTK2PlugIn::SetTimedIntVar, address, value, frame, force);
}

ZTK2Status CZTKPlug::SetTimedFloatVar (uint32_t address, float value, uint32_t frame, uint32_t force)
{
    return forward (&IZTK2PlugIn::SetTimedFloatVar, address, value, frame, force);
}

ZTK2Status CZTKPlug::SetTimedIntArray (uint32_t address, const int32_t* values, uint32_t count,
                                       uint32_t stride, uint32_t frame, uint32_t force)
{
    return forward (&IZTK2PlugIn::SetTimedIntArray, address, values, count, stride, frame, force);
}

ZTK2Status CZTKPlug::SetTimedFloatArray (uint32_t address, const float* values, uint32_t count,
                                         uint32_t stride, uint32_t frame, uint32_t force)
{
    return forward (&IZTK2PlugIn::SetTimedFloatArray, address, values, count, stride, frame, force);
}

ZTK2Status CZTKPlug::SetBypassInDSP (uint32_t bypassed)
{
    return forward (&IZTK2PlugIn::SetBypassInDSP, bypassed);
}

const char* CZTKPlug::StatusString (ZTK2Status status)
{
    // forward() can return nothing but a status, so its lock and its null test are repeated here
    // for a text.
    const ZT::StLock lock (*GetParamMutex());
    return instanceOfParameters != nullptr ? instanceOfParameters->StatusString (status)
                                           : "could not get status";
}

// ---- reading ----

ZTK2Status CZTKPlug::GetIntVar (uint32_t address, int32_t* value)
{
    // In a remote object the DSP belongs to another plug-in object, so the value has to be fetched
    // through the host.
    return isRemote ? RemoteGetIntVar (address, value) : forward (&IZTK2PlugIn::GetIntVar, address, value);
}

ZTK2Status CZTKPlug::GetFloatVar (uint32_t address, float* value)
{
    return isRemote ? RemoteGetFloatVar (address, value)
                    : forward (&IZTK2PlugIn::GetFloatVar, address, value);
}

ZTK2Status CZTKPlug::GetIntArray (uint32_t address, int32_t* values, uint32_t count, uint32_t stride)
{
    return isRemote ? RemoteGetIntArray (address, values, count, stride)
                    : forward (&IZTK2PlugIn::GetIntArray, address, values, count, stride);
}

ZTK2Status CZTKPlug::GetFloatArray (uint32_t address, float* values, uint32_t count, uint32_t stride)
{
    return isRemote ? RemoteGetFloatArray (address, values, count, stride)
                    : forward (&IZTK2PlugIn::GetFloatArray, address, values, count, stride);
}

ZTK2Status CZTKPlug::RemoteGetIntVar (uint32_t address, int32_t* value)
{
    return readRemote (kReadInt, address, value, 1, 1);
}

ZTK2Status CZTKPlug::RemoteGetFloatVar (uint32_t address, float* value)
{
    return readRemote (kReadFloat, address, value, 1, 1);
}

ZTK2Status CZTKPlug::RemoteGetIntArray (uint32_t address, int32_t* values, uint32_t count, uint32_t stride)
{
    return readRemote (kReadIntArray, address, values, count, stride);
}

ZTK2Status CZTKPlug::RemoteGetFloatArray (uint32_t address, float* values, uint32_t count, uint32_t stride)
{
    return readRemote (kReadFloatArray, address, values, count, stride);
}

/** The host fills the entries in where the caller wants them: one in each stride. */
ZTK2Status CZTKPlug::readRemote (int request, uint32_t address, void* values, uint32_t count, uint32_t stride)
{
    constexpr size_t spareWords = 25; // plug-ins expect room behind the entries
    // Multiplied in 64 bits: in 32, a count and stride of 65536 each would give 0 and pass the
    // limit below.
    const uint64_t numWords = uint64_t (count) * stride;
    if (! isRemote)
        return kZTK2ErrInvalidArgument;
    if (numWords > kMaxArrayEntries)
        return kZTK2ErrInvalidParameter;

    const bool isArray = request == kReadIntArray || request == kReadFloatArray;
    // For arrays the block starts with count and stride, and the entries follow; a single value
    // starts at word 0.
    const size_t headerWords = isArray ? 2 : 0;
    // Filled with zeros, so an entry that the host leaves alone reads as 0. A count of 3 with a
    // stride of 2 makes 2 + 6 + 25 = 33 words.
    std::vector<uint32_t> block (headerWords + size_t (numWords) + spareWords);
    if (isArray)
    {
        block[0] = count;
        block[1] = stride;
    }
    host.DispatchHostMessage (ZTVst2::kHostVendorSpecific, request, address, block.data());
    // With count 3 and stride 2, words 0, 2 and 4 are copied and those between keep the caller's
    // values. A stride of 0 makes numWords 0, so the loop isn't entered and can't run forever.
    // Copying bits serves integers and floats alike.
    for (size_t i = 0; i < numWords; i += stride)
        std::memcpy (static_cast<uint32_t*> (values) + i, &block[headerWords + i], sizeof (uint32_t));
    return kZTK2OK;
}
