#pragma once

#include "driver/common/CZTK2Object.h"
#include "interface/ZTK2PluginRecords.h"
#include <atomic>
#include <mutex>
#include <vector>

/** Something that takes up memory of a DSP. */
class CResource : public CZTK2Object
{
public:
    static constexpr uint32_t kNotMapped = 0xFFFFFFFF; // in place of an address

    uint32_t Type() const { return m_type; } // ZTK2ResourceType

    /** The memory in which it lies. */
    ZTK2ResourceType Pool() const
    {
        return m_type == kResourceDMOverwritable ? kResourceDM : ZTK2ResourceType (m_type);
    }

    /** In DSP words. */
    uint32_t FunctionalSize() const { return m_functionalSize; }

    /** 0 for a private block. */
    uint32_t Id() const { return m_id; }
    virtual bool IsShared() const { return false; }

protected:
    CResource (uint32_t type, uint32_t functionalSize, uint32_t id)
        : m_type (type), m_functionalSize (functionalSize), m_id (id)
    {
    }

    const uint32_t m_type;
    const uint32_t m_functionalSize;
    const uint32_t m_id;
};

/** A block of memory that one plug-in instance has for itself. */
class CPrivateResource final : public CResource
{
public:
    explicit CPrivateResource (const ZTK2MemoryBlock& block)
        : CResource (block.kind, block.length, 0), m_location (block.location), m_flags (block.flags)
    {
    }

    /** Where the block points: resource << 24 | offset, or kZTK2NoLocation. */
    uint32_t Location() const { return m_location; }
    bool IsSideChain() const { return m_flags == kZTK2SideChainBlock; }

    /** Where the instance's DSP has it now. Stays true until it is used for whoever holds the DSP's memory in
        place: CDSPResourceManager::MemoryLock(). */
    uint32_t Address() const { return m_address; }
    void SetAddress (uint32_t address) { m_address = address; }

private:
    const uint32_t m_location;
    const uint32_t m_flags;
    std::atomic<uint32_t> m_address{ kNotMapped };
};

/** A program or table that a host uploads once and many instances use. Keeps a copy of the image.

    An overwritable one is first loaded with placeholder data; the real data follow as an overwrite. That way
    hosts can bring new data of the same size later.
*/
class CSharedResource final : public CResource
{
public:
    /** Null, with a failed assertion, for an image that contradicts itself. `image` is the header and its
        data. */
    static CSharedResource* Create (const std::vector<uint8_t>& image);

    /** The key under which hosts ask for it: id, and the architecture in the top byte. */
    uint32_t Key() const { return m_id | uint32_t (m_architecture) << 24; }

    /** 0: any DSP; 1: the older DSP (architecture 0); 2: the newer one (architecture 1). */
    bool SupportsArchitecture (uint32_t dspArchitecture) const;

    bool IsShared() const override { return true; }
    bool IsOverwritable() const;

    /** What the DSP is sent, header included, as 32-bit words. */
    std::vector<uint32_t> Data() const;

    /** Data() with the overwritable part replaced by a sequence that follows from the id. */
    std::vector<uint32_t> GetOverwritableResourceAlgorithmicData() const;

    /** The part that can be overwritten: the last words of the data. */
    std::vector<uint32_t> OverwritableData() const;

    /** Takes over the overwritable part of a newer image. True when something changed. */
    bool Update (const std::vector<uint8_t>& image);

private:
    CSharedResource (const PluginResourceHeader& header, const std::vector<uint8_t>& image);

    const uint8_t m_architecture;
    const uint32_t m_tailWords; // functional size in 32-bit words

    mutable std::mutex m_lock; // guards what Update() changes
    uint8_t m_version;
    std::vector<uint32_t> m_image;
};
