#pragma once

#include "driver/common/CZTContainers.h"
#include "driver/common/macosx/CMacDMABuffer.h"
#include "driver/system/CChain.h"
#include "driver/system/CPluginInstance.h"
#include <functional>

/** One program's dealings with the driver: its plug-in instances, chains and shared buffers. Ending the
    session unloads whatever the program left behind. */
class CSession final : public CZTK2Object
{
public:
    using NotificationCallback = std::function<void (uint32_t event, uint64_t argument)>;

    explicit CSession (task_t client) : m_client (std::move (client)) {}

    const task_t& Client() const { return m_client; }

    void SetName (const char* name, uint32_t maxLength);
    ZTK2SessionType SessionType() const;
    void GetInfo (ZTK2SessionInfo* info) const;

    /** -31 for a rate outside 44100..192000, -30 for a block size of 0. */
    ZTK2Status SetSessionFormat (uint32_t sampleRate, uint32_t blockSize);
    uint32_t SampleRate() const { return m_sampleRate; }
    uint32_t BlockSize() const { return m_blockSize; }

    /** Marks the session as started (or ended) and returns whether it was started before. `type` is the one
        under which the device manager counts it from start to end, whatever it is renamed to. */
    bool MarkStarted (ZTK2SessionType& type);
    bool MarkEnded (ZTK2SessionType& type);

    /** Held around either and what follows from it, so that the end is never counted before the start. */
    CMacMutex& TransportLock() { return m_transportLock; }

    ZTK2Status AddPluginInstance (CPluginInstance* instance, uint32_t* id);
    CZTRef<CPluginInstance> FindPluginInstance (uint32_t id) const;
    void RemovePluginInstance (const CPluginInstance& instance);

    /** Calls back for each instance, outside the session's lock. */
    void ForEachPluginInstance (const std::function<void (CPluginInstance&)>& visit) const;

    ZTK2Status AddChain (CChain* chain, uint32_t* id);
    CZTRef<CChain> FindChain (int32_t id) const;
    void RemoveChain (int32_t id);

    /** The buffer's address in the program, 0 when it cannot be had. */
    uint64_t AllocSharedDMABuffer (uint32_t size);

    /** The buffer that holds this address of the program. */
    CZTRef<CMacDMABuffer> FindSharedDMABuffer (uint64_t address) const;
    bool HasSharedDMABuffers() const;
    void FreeSharedDMABuffer (uint64_t address);

    /** Null ends the notifications; one that was on its way may still come. */
    void RegisterNotificationCallback (NotificationCallback callback);
    void SendNotification (uint32_t event, uint64_t argument) const;

    /** The program is gone: whoever waits on its behalf gives up. */
    void SetClosed() { m_closed = true; }
    bool IsClosed() const { return m_closed; }

    void DumpStateToLog() const;

private:
    ~CSession() override;

    const task_t m_client;
    std::atomic<bool> m_closed{ false };
    CMacMutex m_transportLock; // taken before the mutex
    mutable CMacMutex m_mutex; // "CSession mutex"
    char m_name[kZTK2ClientNameLength + 1] = {};
    std::atomic<uint32_t> m_sampleRate{ 0 }, m_blockSize{ 0 };
    bool m_started = false;
    ZTK2SessionType m_startedType = kZTK2SessionHost;
    CZTTable<CPluginInstance> m_instances;
    CZTTable<CChain> m_chains;
    CZTDynamicArray<CMacDMABuffer> m_sharedBuffers;
    NotificationCallback m_callback;
};
