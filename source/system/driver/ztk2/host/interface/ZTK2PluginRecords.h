#pragma once

#include "interface/ZTK2Records.h"

/** The records of DSP plug-in instances, chains, shared buffers and shared resources. */

#pragma pack(push, 1)

constexpr uint32_t kZTK2MaxResources = 48;
constexpr uint32_t kZTK2MaxMemoryBlocks = 128;
constexpr uint32_t kZTK2MaxReadbackRegions = 32;
constexpr uint32_t kZTK2MaxInputs = 32; // inputs and side-chain inputs together
constexpr uint32_t kZTK2MaxOutputs = 2;
constexpr uint32_t kZTK2NoSynchInput = 32;

enum ZTK2AllocFlags : uint32_t
{
    ZTK2_AF_FIXED_DSP = 0x1, // only on `fixedDSP`
    ZTK2_AF_CHAIN_MEMBER = 0x4,
    ZTK2_AF_LIMIT_PARAM_RATE = 0x8, // three parameter rounds, parameters only when the request says so
    ZTK2_AF_SYNCH_PLUGIN = 0x10,    // runs inside an interface's mixer
    ZTK2_AF_NOT_COUNTED = 0x20,
    ZTK2_AF_INTEGRATED_PREAMP = 0x40,
    ZTK2_AF_ADAPTOR_HOST = 0x80, // the effect runs behind an adaptor for other plug-in formats
    ZTK2_AF_SPANNER = 0x100      // together with ZTK2_AF_INTEGRATED_PREAMP
};

/** A block of DSP memory that belongs to the instance alone. */
struct ZTK2MemoryBlock
{
    uint32_t kind;     // resource type
    uint32_t length;   // in DSP words
    uint32_t location; // all ones, or the memory into which it points: resource << 24 | offset
    uint32_t flags;    // 18: a side-chain input
};
constexpr uint32_t kZTK2NoLocation = 0xFFFFFFFF;
constexpr uint32_t kZTK2SideChainBlock = 18;

struct ZTK2ReadbackRegion
{
    uint32_t id;
    uint32_t length; // in words
};

/** What a program asks for when it allocates one sub-plug-in (selectors 113 and 129). */
struct ZTK2PluginAllocInfo
{
    uint32_t recordSize; // 2800
    uint32_t numResources;
    uint64_t resources[kZTK2MaxResources]; // low 32 bits: id, and the architecture in the top byte
    uint32_t numBlocks;
    ZTK2MemoryBlock blocks[kZTK2MaxMemoryBlocks];
    uint32_t numReadbackRegions;
    ZTK2ReadbackRegion readbackRegions[kZTK2MaxReadbackRegions];
    uint32_t numInputs;
    uint32_t numOutputs;
    uint32_t scratchPM;
    uint32_t scratchDM;
    uint32_t scratchSDRAM;
    uint32_t pluginID;
    uint32_t load;  // hundredths of a percent of a DSP
    uint32_t flags; // ZTK2AllocFlags
    uint32_t fixedDSP;
    uint32_t latency; // worst case of the instance, for its delay-compensation group
    int32_t chainID;  // -1: none
    uint64_t next;    // next member of a chain. Never taken from a client
    uint32_t firstBlock;
    uint32_t insertKind; // 1 console, 2 host
    uint64_t hardwareID; // unit of a synchronous instance
    uint32_t synchInput1;
    uint32_t synchInput2; // kZTK2NoSynchInput: none
    uint32_t bufferDelay; // in samples
    uint32_t numSideChainInputs;
    uint32_t delayCompGroup;
    uint64_t dspMask;
};
static_assert (sizeof (ZTK2PluginAllocInfo) == 2800);
static_assert (offsetof (ZTK2PluginAllocInfo, numBlocks) == 392);
static_assert (offsetof (ZTK2PluginAllocInfo, numReadbackRegions) == 2444);
static_assert (offsetof (ZTK2PluginAllocInfo, numInputs) == 2704);
static_assert (offsetof (ZTK2PluginAllocInfo, pluginID) == 2724);
static_assert (offsetof (ZTK2PluginAllocInfo, flags) == 2732);
static_assert (offsetof (ZTK2PluginAllocInfo, chainID) == 2744);
static_assert (offsetof (ZTK2PluginAllocInfo, next) == 2748);
static_assert (offsetof (ZTK2PluginAllocInfo, insertKind) == 2760);
static_assert (offsetof (ZTK2PluginAllocInfo, hardwareID) == 2764);
static_assert (offsetof (ZTK2PluginAllocInfo, numSideChainInputs) == 2784);
static_assert (offsetof (ZTK2PluginAllocInfo, dspMask) == 2792);

/** The same request from a 32-bit program. */
struct ZTK2PluginAllocInfo32
{
    uint32_t recordSize; // 2604
    uint32_t numResources;
    uint32_t resources[kZTK2MaxResources];
    uint32_t numBlocks;
    ZTK2MemoryBlock blocks[kZTK2MaxMemoryBlocks];
    uint32_t numReadbackRegions;
    ZTK2ReadbackRegion readbackRegions[kZTK2MaxReadbackRegions];
    uint32_t values[11]; // numInputs to chainID
    uint32_t next;
    uint32_t firstBlock;
    uint32_t insertKind;
    uint64_t hardwareID;
    uint32_t moreValues[5]; // synchInput1 to delayCompGroup
    uint64_t dspMask;
};
static_assert (sizeof (ZTK2PluginAllocInfo32) == 2604);
static_assert (offsetof (ZTK2PluginAllocInfo32, values) == 2512);
static_assert (offsetof (ZTK2PluginAllocInfo32, next) == 2556);
static_assert (offsetof (ZTK2PluginAllocInfo32, dspMask) == 2596);

/** The answer to selector 113, with addresses as wide as the program's. */
template <class Address>
struct ZTK2AllocatePluginReply
{
    uint32_t pluginID; // within the session
    ZTK2Status status;
    uint32_t inputLength; // words of each input buffer
    uint32_t outputLength;
    Address parameters;
    Address readback;
    Address inputs[kZTK2MaxInputs];
    Address outputs[kZTK2MaxOutputs];
};
using ZTK2AllocatePluginReply64 = ZTK2AllocatePluginReply<uint64_t>;
using ZTK2AllocatePluginReply32 = ZTK2AllocatePluginReply<uint32_t>;
static_assert (sizeof (ZTK2AllocatePluginReply64) == 304 && sizeof (ZTK2AllocatePluginReply32) == 160);

/** What the DSP is to do with an instance's buffers in one call; all offsets in words. */
struct PluginProcessParams
{
    uint32_t commandFlags;
    uint32_t inputOffset;
    uint32_t outputOffset;
    uint32_t parameterOffset;
    uint32_t readbackOffset;
    uint16_t numTicks;          // to submit now
    uint16_t numTicksToCollect; // to wait for first
    uint32_t flags;             // PluginProcessFlags
};
static_assert (sizeof (PluginProcessParams) == 28);

enum PluginProcessFlags : uint32_t
{
    kPluginProcessReadback = 0x2,
    kPluginProcessAnyFormat = 0x4,
    kPluginProcessParameters = 0x8
};

/** Selectors 117, 118, 119 and 132. */
struct ZTK2PluginRequest
{
    uint32_t pluginID;
    uint32_t argument;
    PluginProcessParams process;
};
static_assert (sizeof (ZTK2PluginRequest) == 36);

struct ZTK2PluginReply
{
    ZTK2Status status;
    uint32_t numTicks;
    uint32_t reserved[4];
};
static_assert (sizeof (ZTK2PluginReply) == 24);

/** Data inside a shared buffer, meant for one device (selectors 105, 106 and 127). */
struct ZTK2DataBlock
{
    uint32_t device;
    uint32_t size;
    uint64_t address;
};
static_assert (sizeof (ZTK2DataBlock) == 16);

struct ZTK2DataBlock32
{
    uint32_t device;
    uint32_t size;
    uint32_t address;
};
static_assert (sizeof (ZTK2DataBlock32) == 12);

constexpr uint32_t kZTK2MaxSharedBufferSize = 16000000;

enum ZTK2ResourceType : uint32_t
{
    kResourceCode = 0,
    kResourceDM = 1,
    kResourcePM = 2,
    kResourceSDRAM = 3,
    kResourceDMOverwritable = 4, // lives in the DM memory
    kZTK2NumPools = 4
};

/** In front of every resource image; `length` bytes of data follow. */
struct PluginResourceHeader
{
    uint32_t magic; // kPluginResourceMagic or kPluginResourceMagicHost
    uint32_t id;
    uint16_t type; // ZTK2ResourceType
    uint8_t version;
    uint8_t architecture;    // 0 any, 1 the older DSP, 2 the newer one
    uint32_t length;         // bytes after the header
    uint32_t functionalSize; // in 32-bit words
};
static_assert (sizeof (PluginResourceHeader) == 20);
static_assert (offsetof (PluginResourceHeader, architecture) == 11);

constexpr uint32_t kPluginResourceMagic = 0x62697551;
constexpr uint32_t kPluginResourceMagicHost = 0x6E726154;

#pragma pack(pop)
