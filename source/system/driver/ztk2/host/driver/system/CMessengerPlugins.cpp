#include "driver/system/CMessenger.h"

#define ZTLOG_FILE 0x2E
#define ZTLOG_FACILITY kZTK2FacMessenger

namespace
{
constexpr uint32_t kNativeSize = sizeof (ZTK2PluginAllocInfo);
constexpr uint32_t kSize32 = sizeof (ZTK2PluginAllocInfo32);

/** Widens a request of a 32-bit program. */
ZTK2PluginAllocInfo widen (const ZTK2PluginAllocInfo32& narrow)
{
    ZTK2PluginAllocInfo info{};
    info.recordSize = kNativeSize;
    info.numResources = narrow.numResources;
    for (uint32_t i = 0; i < std::min (narrow.numResources, kZTK2MaxResources); ++i)
        info.resources[i] = narrow.resources[i];
    info.numBlocks = narrow.numBlocks;
    std::memcpy (info.blocks, narrow.blocks, sizeof (info.blocks));
    info.numReadbackRegions = narrow.numReadbackRegions;
    std::memcpy (info.readbackRegions, narrow.readbackRegions, sizeof (info.readbackRegions));
    std::memcpy (&info.numInputs, narrow.values, sizeof (narrow.values));
    info.firstBlock = narrow.firstBlock;
    info.insertKind = narrow.insertKind;
    info.hardwareID = narrow.hardwareID;
    std::memcpy (&info.synchInput1, narrow.moreValues, sizeof (narrow.moreValues));
    info.dspMask = narrow.dspMask;
    return info;
}

/** {device, size, address} in either width. */
bool readBlock (const MessengerCall& call, ZTK2DataBlock& block)
{
    ZTK2DataBlock32 narrow;
    if (call.inputSize == sizeof (narrow) && call.Read (narrow))
    {
        block = { narrow.device, narrow.size, narrow.address };
        return true;
    }
    return call.inputSize == sizeof (block) && call.Read (block);
}

/** An address as wide as the room that the program gives. */
ZTK2Status replyAddress (MessengerCall& call, uint64_t address)
{
    if (call.capacity == sizeof (uint64_t))
        return call.Reply (address);
    const bool fits = address <= 0xFFFFFFFF;
    return call.capacity == sizeof (uint32_t) && ZTASSERT (fits) ? call.Reply (uint32_t (address))
                                                                 : call.Refuse();
}
} // namespace

bool CMessenger::_convertToNativePluginAllocInfo (const MessengerCall& call, ZTK2PluginAllocInfo& info) const
{
    uint32_t size = 0;
    call.Read (size);
    if (size == kSize32)
    {
        ZTK2PluginAllocInfo32 narrow;
        if (! call.Read (narrow))
            return false;
        info = widen (narrow);
    }
    else if (size != kNativeSize || ! call.Read (info))
    {
        return false;
    }
    info.next = 0; // the driver links the members of a chain itself
    return info.numResources <= kZTK2MaxResources && info.numBlocks <= kZTK2MaxMemoryBlocks
           && info.numReadbackRegions <= kZTK2MaxReadbackRegions;
}

// ---- allocation ----

template <class Address>
ZTK2Status CMessenger::replyAllocation (MessengerCall& call, CPluginInstance* instance, ZTK2Status status)
{
    ZTK2AllocatePluginReply<Address> reply{};
    reply.status = status;
    const auto narrow = [] (uint64_t address)
    {
        const bool fits = address <= std::numeric_limits<Address>::max();
        return ZTASSERT (fits) ? Address (address) : Address (0);
    };
    if (instance != nullptr)
    {
        reply.pluginID = instance->Id();
        reply.inputLength = instance->InputBufferLength();
        reply.outputLength = instance->OutputBufferLength();
        reply.parameters = narrow (instance->UserModeParamBuffer());
        reply.readback = narrow (instance->UserModeReadbackBuffer());
        for (uint32_t i = 0; i < kZTK2MaxInputs; ++i)
            reply.inputs[i] = narrow (instance->UserModeInputBuffer (i));
        for (uint32_t i = 0; i < kZTK2MaxOutputs; ++i)
            reply.outputs[i] = narrow (instance->UserModeOutputBuffer (i));
    }
    call.Reply (reply);
    return status;
}

ZTK2Status CMessenger::DispatchAllocatePlugin (MessengerCall& call)
{
    const bool wide = call.capacity == sizeof (ZTK2AllocatePluginReply64);
    if (! ZTASSERT_MESSAGE (wide || call.capacity == sizeof (ZTK2AllocatePluginReply32),
                            "Unexpected size of an allocation reply."))
        return call.Refuse();
    ZTK2PluginAllocInfo info{};
    if (! _convertToNativePluginAllocInfo (call, info))
        return call.Refuse();
    ZTLOG (2, call.session.SessionType(), info.pluginID);

    CPluginInstance::Members members{ info };
    const CZTRef<CChain> chain = call.session.FindChain (info.chainID);
    if (chain != nullptr)
    {
        const CPluginInstance::Members others = chain->Members();
        members.insert (members.end(), others.begin(), others.end());
    }

    CZTRef<CPluginInstance> instance;
    ZTK2Status status = m_pDeviceManager->CheckForSleepyFirewireDevices()
                            ? kZTK2ErrSleepNotSupported
                            : m_pAllocator->CreatePluginInstance (members, call.session, &instance);
    if (ZTSUCCEEDED (status))
    {
        uint32_t id = 0;
        status = call.session.AddPluginInstance (instance.get(), &id);
        if (call.session.IsClosed())
            status = kZTK2ErrNotAllocated; // the program died meanwhile, and its session was cleared already
        if (ZTFAILED (status))
        {
            m_pAllocator->FreePluginInstance (*instance);
            instance = nullptr;
        }
    }
    if (ZTFAILED (status))
    {
        ZTLOG (1, info.pluginID, status);
        if (chain != nullptr)
            call.session.RemoveChain (info.chainID);
    }
    return wide ? replyAllocation<uint64_t> (call, instance.get(), status)
                : replyAllocation<uint32_t> (call, instance.get(), status);
}

ZTK2Status CMessenger::DispatchAllocateChain (MessengerCall& call)
{
    if (! ZTASSERT (call.capacity == sizeof (uint32_t)))
        return call.Refuse();
    const auto chain = CZTRef<CChain>::adopt (new CChain);
    uint32_t id = 0xFFFFFFFF;
    if (ZTFAILED (call.session.AddChain (chain.get(), &id)))
        id = 0xFFFFFFFF;
    return call.Reply (id);
}

ZTK2Status CMessenger::DispatchAddSubPluginToChain (MessengerCall& call)
{
    ZTK2PluginAllocInfo info{};
    if (! ZTASSERT (call.capacity == sizeof (uint32_t)) || ! _convertToNativePluginAllocInfo (call, info))
        return call.Refuse();
    if (m_pDeviceManager->CheckForSleepyFirewireDevices())
        return call.ReplyStatus (kZTK2ErrSleepNotSupported);
    const CZTRef<CChain> chain = call.session.FindChain (info.chainID);
    if (chain == nullptr)
        return call.Refuse (kZTK2ErrInvalidChain);
    const ZTK2Status status = chain->AddSubPlugin (info);
    if (ZTFAILED (status))
        call.session.RemoveChain (info.chainID);
    return call.ReplyStatus (status);
}

// ---- requests to one instance ----

CZTRef<CPluginInstance> CMessenger::_checkPluginArguments (MessengerCall& call, ZTK2PluginRequest& request,
                                                           ZTK2Status& refusal) const
{
    if (! call.Read (request) || call.capacity < sizeof (ZTK2PluginReply))
    {
        ZTLOG (1, call.inputSize, sizeof (request), call.capacity, sizeof (ZTK2PluginReply));
        refusal = call.Refuse (kZTK2ErrInvalidParameter);
        return nullptr;
    }
    CZTRef<CPluginInstance> instance = call.session.FindPluginInstance (request.pluginID);
    if (instance == nullptr)
        refusal = call.Refuse (kZTK2ErrInvalidPlugin);
    return instance;
}

ZTK2Status CMessenger::DispatchFreePlugin (MessengerCall& call)
{
    ZTK2PluginRequest request;
    ZTK2Status refusal;
    const auto instance = _checkPluginArguments (call, request, refusal);
    if (instance == nullptr)
        return refusal;
    ZTLOG (3, call.session.SessionType(), request.pluginID);
    m_pAllocator->FreePluginInstance (*instance);
    call.session.RemovePluginInstance (*instance);
    if (const int32_t chain = instance->AllocInfo().chainID; chain >= 0)
        call.session.RemoveChain (chain);
    return call.Reply (ZTK2PluginReply{});
}

template <class Work>
ZTK2Status CMessenger::carryOut (MessengerCall& call, Work work)
{
    ZTK2PluginRequest request;
    ZTK2Status status;
    const auto instance = _checkPluginArguments (call, request, status);
    if (instance == nullptr)
        return status;
    uint32_t completedTicks = 0;
    status = work (*instance, request, completedTicks);
    call.Reply (ZTK2PluginReply{ status, completedTicks, {} });
    return status;
}

ZTK2Status CMessenger::DispatchAdjustPluginLoad (MessengerCall& call)
{
    return carryOut (call, [] (CPluginInstance& instance, const ZTK2PluginRequest& request, uint32_t&)
                     { return instance.AdjustLoad (request.argument); });
}

ZTK2Status CMessenger::DispatchProcessPlugin (MessengerCall& call)
{
    return carryOut (
        call, [&call] (CPluginInstance& instance, const ZTK2PluginRequest& request, uint32_t& completedTicks)
        { return instance.Process (request.process, call.session, completedTicks); });
}

ZTK2Status CMessenger::DispatchPluginEnableSynchProcessing (MessengerCall& call)
{
    return carryOut (call, [] (CPluginInstance& instance, const ZTK2PluginRequest& request, uint32_t&)
                     { return instance.EnableSynchProcessing (request.argument != 0); });
}

ZTK2Status CMessenger::DispatchReadPluginMessage (MessengerCall& call)
{
    ZTK2PluginRequest request;
    if (! call.Read (request))
    {
        ZTLOG (1, call.inputSize, sizeof (request));
        return call.Refuse();
    }
    const auto instance = call.session.FindPluginInstance (request.pluginID);
    if (instance == nullptr)
        return call.Refuse (kZTK2ErrInvalidPlugin);
    constexpr size_t maxMessages = 256;
    std::vector<ZTK2Message> messages (std::min (call.capacity / sizeof (ZTK2Message), maxMessages));
    const uint32_t count = instance->ReadMessages (messages.data(), uint32_t (messages.size()));
    call.ReplyArray (0, messages.data(), count);
    return kZTK2OK;
}

ZTK2Status CMessenger::DispatchGetPluginInfo (MessengerCall& call)
{
    uint32_t id;
    if (! call.Read (id))
        return call.Refuse();
    ZTK2PluginInfoReply reply{};
    reply.status = kZTK2ErrInvalidPlugin;
    if (const auto instance = call.session.FindPluginInstance (id))
    {
        const auto manager = instance->DSPResourceManager();
        const auto dsp = manager != nullptr ? manager->DSP() : nullptr;
        reply.status = dsp != nullptr ? kZTK2OK : kZTK2ErrUnplugged;
        reply.info.recordSize = sizeof (reply.info);
        if (dsp != nullptr)
        {
            reply.info.deviceIndex = m_pDeviceManager->IndexOfDevice (dsp->Device());
            reply.info.dspIndex = dsp->Index();
            reply.info.dspNumber = uint32_t (m_pAllocator->IndexOfDSP (dsp.get()));
            reply.info.value = instance->AllocInfo().pluginID;
        }
    }
    return call.ReplyInfo (reply);
}

// ---- shared buffers ----

ZTK2Status CMessenger::DispatchAllocateSharedDMABuffer (MessengerCall& call)
{
    uint32_t size;
    if (! call.Read (size) || size > kZTK2MaxSharedBufferSize)
        return call.Refuse (kZTK2ErrInvalidParameter);
    if (call.capacity != sizeof (uint32_t) && call.capacity != sizeof (uint64_t))
    {
        ZTLOG (1, call.capacity);
        return call.Refuse();
    }
    const uint64_t address = call.session.AllocSharedDMABuffer (size);
    const ZTK2Status status = replyAddress (call, address);
    if (ZTFAILED (status))
        call.session.FreeSharedDMABuffer (address); // the program never learns of it
    return status;
}

ZTK2Status CMessenger::DispatchFreeSharedDMABuffer (MessengerCall& call)
{
    uint64_t address = 0;
    if (call.inputSize != sizeof (uint32_t) && call.inputSize != sizeof (uint64_t))
        return call.Refuse();
    std::memcpy (&address, call.input, call.inputSize);
    call.session.FreeSharedDMABuffer (address);
    return kZTK2OK;
}

/** The shared buffer in which a block lies, and where. */
ZTK2Status CMessenger::findBlock (const CSession& session, const ZTK2DataBlock& block,
                                  CZTRef<CMacDMABuffer>& buffer, uint32_t& offset) const
{
    buffer = session.FindSharedDMABuffer (block.address);
    if (buffer == nullptr)
    {
        ZTLOG (1, block.size);
        return session.HasSharedDMABuffers() ? kZTK2ErrInvalidBufferOffset : kZTK2ErrInvalidArgument;
    }
    offset = uint32_t (block.address - buffer->UserModeVirtualAddr());
    if (uint64_t (offset) + block.size <= buffer->Size())
        return kZTK2OK;
    ZTLOG (1, offset, block.size, buffer->Size());
    return kZTK2ErrInvalidSize;
}

// ---- shared resources ----

ZTK2Status CMessenger::DispatchUnregisterSharedResource (MessengerCall& call)
{
    uint32_t id;
    return call.ReadRequest (id) ? call.ReplyStatus (m_pAllocator->UnregisterSharedResource (id))
                                 : call.Refuse();
}

ZTK2Status CMessenger::DispatchRegisterSharedResource (MessengerCall& call)
{
    if (call.inputSize < sizeof (PluginResourceHeader) + sizeof (uint32_t)
        || call.capacity < sizeof (ZTK2Status))
        return call.Refuse();
    return call.ReplyStatus (m_pAllocator->RegisterSharedResource (
        std::vector<uint8_t> (call.input, call.input + call.inputSize)));
}

ZTK2Status CMessenger::DispatchRegisterSharedResourceDMA (MessengerCall& call)
{
    ZTK2DataBlock block;
    if (! readBlock (call, block) || call.capacity < sizeof (ZTK2Status))
    {
        ZTLOG (1, call.inputSize);
        return call.Refuse();
    }
    CZTRef<CMacDMABuffer> buffer;
    uint32_t offset = 0;
    if (ZTFAILED (findBlock (call.session, block, buffer, offset)) || block.size == 0)
        return call.ReplyStatus (kZTK2ErrInvalidArgument);
    // Copied once: the program can still write to the buffer while the image is checked.
    const uint8_t* const data = buffer->VirtualAddr (offset);
    return call.ReplyStatus (
        m_pAllocator->RegisterSharedResource (std::vector<uint8_t> (data, data + block.size)));
}

// ---- firmware ----

ZTK2Status CMessenger::_loadBlock (MessengerCall& call, bool firmware)
{
    ZTK2DataBlock block;
    if (! readBlock (call, block) || call.capacity < sizeof (ZTK2Status))
    {
        ZTLOG (1, call.inputSize);
        return call.Refuse();
    }
    CZTRef<CMacDMABuffer> buffer;
    uint32_t offset = 0;
    ZTK2Status status = findBlock (call.session, block, buffer, offset);
    if (ZTFAILED (status))
        return call.ReplyStatus (status);

    const CRecordingWatch& recordings = m_pDeviceManager->Recordings();
    if (firmware && (recordings.IsSoundCardRecording() || recordings.IsSoundCardPlaying()))
    {
        ZTLOG (2, block.device);
        return call.ReplyStatus (kZTK2ErrDeviceOffline);
    }
    const CZTLockedDevice device (*m_pDeviceManager, uint32_t (block.device));
    if (! device)
    {
        ZTLOG (1, block.device);
        return call.ReplyStatus (kZTK2ErrInvalidDevice);
    }
    status = buffer->MapForDevice (device->DMAContext());
    if (ZTSUCCEEDED (status))
        status = firmware ? device->LoadFirmware (buffer.get(), offset, block.size) : kZTK2ErrNotImplemented;
    return call.ReplyStatus (status);
}

ZTK2Status CMessenger::DispatchLoadFirmware (MessengerCall& call) { return _loadBlock (call, true); }
ZTK2Status CMessenger::DispatchLoadFPGAImage (MessengerCall& call) { return _loadBlock (call, false); }
