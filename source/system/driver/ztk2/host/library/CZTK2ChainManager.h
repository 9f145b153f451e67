#pragma once

#include "library/ChainSpans.h"
#include "library/CZTK2ChainNode.h"
#include "library/IZTK2ChainManager.h"
#include <cstdio>
#include <memory>
#include <string>

/** The chains of all tracks. One object for the process, under one mutex, which a plug-in may take again when
    it calls back.

    A chain is a row of enabled neighbours that one instance runs, or several when it had to be split. A chain
    that found no place stays on record, so that a change of it is noticed.
*/
class CZTK2ChainManager final : public IZTK2ChainManager
{
public:
    /** The shared object with a reference for the caller. */
    static CZTK2ChainManager* Open (const char* clientName);

    ZTK2Status QueryInterface (ZTK2Interface id, void** object) override;
    uint32_t AddRef() override;
    uint32_t Release() override;

    ZTK2Status ChainChanged (IZTK2Unknown* hostObject, uint32_t transaction) override;
    ZTK2Status PluginWillBeDeleted (IZTK2Unknown* hostObject) override;
    ZTK2Status SetZeroLatency (IZTK2Unknown* hostObject, uint32_t enabled) override;
    ZTK2Status DispatchSubPlugError (IZTK2Unknown* hostObject, ZTK2Status status, uint32_t subPlug) override;
    ZTK2Status DumpChains (const char* path) override;
    uint32_t BirthOrder() override;
    uint32_t GetChainArrayLength (IZTK2Unknown* hostObject) override;
    int32_t GetChainNames (IZTK2Unknown* hostObject, char (*names)[kZTK2ChainNameLength],
                           uint32_t count) override;
    uint32_t GetNextTransactionNumber() override;
    ZTK2Status SetDeviceSpan (uint64_t hardwareID, uint32_t firstInput, uint32_t inputCount,
                              uint32_t extraLatency) override;
    uint32_t GetActiveSpansOnDevice (uint64_t hardwareID) override;

private:
    friend class ChainPlacement;
    using Node = std::shared_ptr<CZTK2ChainNode>;
    using Chain = std::vector<Node>; // head first; empty: a free place in the list

    /** Held during every operation. */
    struct Lock : ZT::StLock<ZT::CStaticMutex>
    {
        Lock();
    };

    explicit CZTK2ChainManager (const char* clientName);
    ~CZTK2ChainManager();

    /** Null when the plug-in is in no chain. */
    const Chain* findChain (const IZTK2Unknown* hostObject) const;
    std::vector<const Chain*> chainsOnTrackOf (const Chain& chain) const;

    bool chainDidChange (const Chain& chain) const;
    void undoChain (Chain chain);

    /** Puts the plug-in and its neighbours on both sides into a chain, and that onto the DSPs. */
    ZTK2Status buildChain (IZTK2Unknown& hostObject, const IZTK2Unknown* deleted);
    Chain collectChain (IZTK2Unknown& hostObject, const IZTK2Unknown* deleted) const;
    Node makeNode (IZTK2Unknown* hostObject, const IZTK2Unknown* deleted) const;
    ZTK2Status placeChain (const Chain& chain);
    bool disableOne (const Chain& chain, ZTK2Status status) const;
    void checkTrack (const Chain& chain) const;
    void freeSpan (CZTK2ChainNode& node);

    void writeChain (std::FILE* file, const Chain& chain) const;

    const std::string m_clientName;
    const bool m_optimizeTransactions, m_splittingEnabled, m_dumpsEnabled;
    uint32_t m_references = 0;
    std::vector<Chain> m_chains;
    ChainSpans m_spans;
    uint32_t m_lastTransaction = 0;
    uint32_t m_birthOrder = 0;
};
