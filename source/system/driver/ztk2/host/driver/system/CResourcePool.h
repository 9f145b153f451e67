#pragma once

#include "driver/common/IZTK2Device.h"
#include "driver/system/CResource.h"
#include <vector>

/** One memory of a DSP, and which resource lies where in it. Addresses and sizes are in DSP words.

    Code is packed from the bottom of its memory. In the data memories a scratch area takes up the bottom, and
    resources are packed from the top. When no hole is large enough the pool moves its blocks together, and
    tells the DSP.

    A pool without a DSP only plans. Used under its resource manager's mutex.
*/
class CResourcePool
{
public:
    /** How a change may be carried out. */
    struct Load
    {
        bool real;              // else only the books change, and nothing moves
        bool audioCapable;      // synchronous plug-ins run on the unit: they pause while memory moves
        bool compacted = false; // set when memory was moved: all addresses are to be sent again
        CZTLock memoryLock{};   // closed before the first block moves, and until all addresses are sent
    };

    ZTK2Status Initialize (IZTK2DSP* dsp, ZTK2ResourceType type, uint32_t start, uint32_t size,
                           uint32_t scratch);
    void RemoveDSP() { m_dsp = nullptr; }

    /** Finds room and brings the resource to the DSP; a shared one that is there already is only counted.
        `mapped` tells whether it has to be unmapped again, also after a failure. */
    ZTK2Status MapResource (CResource* resource, Load& load, bool& mapped);

    /** `quiet`: the DSP is not told, and may go on with it. As long as there is other room, nobody gets its place. -20 when
        the resource is not here. */
    ZTK2Status UnmapResource (const CResource* resource, bool quiet);

    ZTK2Status ChangeScratchSize (uint32_t size, Load& load);

    /** CResource::kNotMapped when the resource is not here. */
    uint32_t ResourceAddress (const CResource* resource) const;

    uint32_t Start() const { return m_startAddr; }
    uint32_t Size() const { return m_size; }
    uint32_t Free() const { return m_free; }
    uint32_t ScratchSize() const { return m_currScratchSize; }
    const char* PoolName() const;

    static constexpr uint32_t RoundUpToEven (uint32_t value) { return value + (value & 1); }

    /** Synchronous plug-ins stand still while their DSP's memory moves. */
    static void PauseSynchronousPlugins (IZTK2DSP& dsp, bool pause);

private:
    struct Mapping
    {
        CZTRef<CResource> resource; // null: free
        uint32_t startAddr;
        uint32_t size;
        uint32_t useCount;
        bool mayBeInUse = false; // free, but the DSP was not told
    };

    bool isCode() const { return m_type == kResourceCode; }
    std::vector<Mapping>::iterator find (const CResource* resource);
    std::vector<Mapping>::iterator _mapResource (CResource* resource);
    void _compact (Load& load);
    void merge (size_t block);
    void takeBackAll();
    ZTK2Status announce (const CResource& resource, uint32_t address);
    ZTK2Status _transmitResource (const CSharedResource& resource, uint32_t address);
    ZTK2Status sendBlock (const CSharedResource& resource, uint32_t address);
    ZTK2Status sendOverwritableData (const CSharedResource& resource, uint32_t address);

    ZTK2ResourceType m_type = kResourceCode;
    CZTRef<IZTK2DSP> m_dsp;
    std::vector<Mapping>
        m_blocks; // the last one is free and borders the scratch area, or the top of the code memory
    uint32_t m_startAddr = 0;
    uint32_t m_size = 0;
    uint32_t m_free = 0;
    uint32_t m_currScratchSize = 0;
    uint32_t m_minScratchSize = 0;
};
