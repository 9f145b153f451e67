#pragma once

#include "driver/common/macosx/CMacDMABuffer.h"
#include "driver/common/macosx/CZTMacOS.h"

/** One entry of a DSP's ring: a short command, or a range of memory that the DSP reads or fills.

    Descriptors come from a free list that is filled when the driver loads. Callers link them into chains; a
    ring takes a reference to each descriptor of the chains it is given and calls back when the card has
    passed it.
*/
class CDMADescriptor final
{
public:
    using Callback = void (*) (void* context, ZTK2Status status);

    static constexpr uint32_t kMemoryFlag = 0x80000000; // in word 0: words 2 and 3 are a bus address
    static constexpr uint32_t kMaxWords = 0xFFFF;

    enum Flags : uint32_t
    {
        kDMADescriptorFlagDoNotRelease = 1 // belongs to the free list of a plug-in instance
    };

    // The driver calls each of these once for every module that uses descriptors; the first fills, the last
    // frees.
    static ZTK2Status InitializeClassFactory (uint32_t count);
    static void ShutdownClassFactory();
    static uint32_t FreeCount();

    /** A chain of `count` fresh descriptors with one reference each, or null. */
    static CDMADescriptor* Alloc (uint32_t count);

    /** A chain in the memory form over any range of the buffer, one descriptor for each page that it touches.
        Null when it is empty, misaligned or outside the buffer. */
    static CDMADescriptor* AllocForRange (CMacDMABuffer* buffer, uint32_t offset, uint32_t words);

    /** Appends one chain to another; either may be null. */
    static CDMADescriptor* Join (CDMADescriptor* first, CDMADescriptor* second);

    /** Drops one reference of each descriptor of the chain. */
    static void ReleaseList (CDMADescriptor* chain);

    int32_t AddRef();
    int32_t RemoveRef();
    int32_t RefCount() const { return m_refCnt; }

    void Reset (uint32_t flags);

    /** The inline form: up to four words, the low half of the first one being their number. */
    void SetCommand (uint32_t word0, uint32_t word1 = 0, uint32_t word2 = 0, uint32_t word3 = 0);

    /** The memory form over a range of the buffer, which the descriptor holds until it is freed. The range
        may not cross a page. -8 for a range that does, is misaligned or longer than kMaxWords. */
    ZTK2Status SetMemory (CMacDMABuffer* buffer, uint32_t offset, uint32_t words);

    /** Is called once, when the card has passed the descriptor or the ring gives it up. */
    void SetCallback (Callback callback, void* context);

    /** For whoever stops waiting: afterwards the callback is not running and never runs. */
    void DetachCallback();

    /** Turns the descriptor into one that the card skips, unless it is on the ring already. */
    void Invalidate();

    void Complete (ZTK2Status status);

    /** Copies words out of the range or the command; false when there are not as many. */
    bool Read (uint32_t* target, uint32_t firstWord, uint32_t count) const;
    void Print (const char* label) const;

    const uint32_t* HardwareWords() const { return m_words; }
    ZTK2Status Status() const { return m_status; }

    void SetTag (uint32_t cycle, uint32_t tag)
    {
        m_cycle = cycle;
        m_tag = tag;
    }

    CDMADescriptor* Next() const { return m_pNext; }
    void SetNext (CDMADescriptor* next) { m_pNext = next; }
    CDMADescriptor* HwNext() const { return m_pHwNext; }
    void SetHwNext (CDMADescriptor* next) { m_pHwNext = next; }

private:
    CDMADescriptor() = default;
    ~CDMADescriptor() = default;
    static CDMADescriptor* takeFree();
    void free();

    uint32_t m_words[4] = {};
    std::atomic<int32_t> m_refCnt{ 0 };
    uint32_t m_flags = 0;
    uint32_t m_magic = 0xDEADBEEF;
    const uint32_t* m_data = m_words;
    Callback m_callback = nullptr;
    void* m_context = nullptr;
    ZTK2Status m_status = kZTK2OK;
    CZTRef<CMacDMABuffer> m_buffer;
    CDMADescriptor* m_pNext = nullptr;
    CDMADescriptor* m_pHwNext = nullptr;
    CMacMutex m_lock; // between completion and whoever gives up
    uint32_t m_cycle = 0;
    uint32_t m_tag = 0;
};

/** Releases a chain at the end of its scope. */
class CZTDescriptorList
{
public:
    explicit CZTDescriptorList (CDMADescriptor* chain) : head (chain) {}
    ~CZTDescriptorList() { CDMADescriptor::ReleaseList (head); }
    CZTDescriptorList (const CZTDescriptorList&) = delete;
    CZTDescriptorList& operator= (const CZTDescriptorList&) = delete;

    CDMADescriptor* get() const { return head; }
    CDMADescriptor* operator->() const { return head; }
    explicit operator bool() const { return head != nullptr; }

private:
    CDMADescriptor* const head;
};
