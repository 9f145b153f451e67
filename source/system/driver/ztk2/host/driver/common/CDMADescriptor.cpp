#include "driver/common/CDMADescriptor.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr uint32_t pageSize = 4096;

/** The descriptors that nobody uses. */
struct Factory
{
    std::mutex lock;
    uint32_t users = 0;
    CDMADescriptor* free = nullptr;
    uint32_t freeCount = 0;

    void push (CDMADescriptor* descriptor)
    {
        descriptor->SetNext (free);
        free = descriptor;
        ++freeCount;
    }
};
Factory factory;

/** The last word may be there in part: buffers are whole pages. */
bool contains (const CMacDMABuffer& buffer, uint32_t offset, uint32_t words)
{
    return uint64_t (offset) + uint64_t (words) * 4 <= uint64_t (buffer.Size()) + 3;
}
} // namespace

ZTK2Status CDMADescriptor::InitializeClassFactory (uint32_t count)
{
    const std::lock_guard<std::mutex> held (factory.lock);
    if (factory.users++ > 0)
        return kZTK2OK;
    while (factory.freeCount < count)
    {
        auto* const descriptor = new (std::nothrow) CDMADescriptor;
        if (! ZTASSERT (descriptor))
            break;
        factory.push (descriptor);
    }
    return kZTK2OK;
}

void CDMADescriptor::ShutdownClassFactory()
{
    const std::lock_guard<std::mutex> held (factory.lock);
    if (! ZTASSERT_MESSAGE (factory.users > 0, "CDMADescriptor Class Factory was not inited.")
        || --factory.users > 0)
        return;
    while (CDMADescriptor* const descriptor = factory.free)
    {
        factory.free = descriptor->m_pNext;
        delete descriptor;
    }
    factory.freeCount = 0;
}

uint32_t CDMADescriptor::FreeCount()
{
    const std::lock_guard<std::mutex> held (factory.lock);
    return factory.freeCount;
}

CDMADescriptor* CDMADescriptor::takeFree()
{
    const std::lock_guard<std::mutex> held (factory.lock);
    CDMADescriptor* const descriptor = factory.free;
    if (descriptor != nullptr)
    {
        factory.free = descriptor->m_pNext;
        --factory.freeCount;
    }
    return descriptor;
}

CDMADescriptor* CDMADescriptor::Alloc (uint32_t count)
{
    CDMADescriptor* chain = nullptr;
    for (uint32_t i = 0; i < count; ++i)
    {
        CDMADescriptor* descriptor = takeFree();
        if (descriptor == nullptr)
            descriptor = new (std::nothrow) CDMADescriptor;
        if (descriptor == nullptr)
        {
            ReleaseList (chain);
            return nullptr;
        }
        descriptor->Reset (0);
        descriptor->m_refCnt = 1;
        descriptor->m_pNext = chain;
        descriptor->m_pHwNext = nullptr;
        chain = descriptor;
    }
    return chain;
}

CDMADescriptor* CDMADescriptor::AllocForRange (CMacDMABuffer* buffer, uint32_t offset, uint32_t words)
{
    if (words == 0 || offset % 4 != 0 || ! contains (*buffer, offset, words))
        return nullptr;

    const uint32_t firstPage = offset / pageSize;
    const uint32_t lastPage = (offset + words * 4 - 1) / pageSize;
    CDMADescriptor* const chain = Alloc (lastPage - firstPage + 1);
    for (CDMADescriptor* descriptor = chain; descriptor != nullptr; descriptor = descriptor->m_pNext)
    {
        const uint32_t piece = std::min (words, (pageSize - offset % pageSize) / 4);
        descriptor->SetMemory (buffer, offset, piece);
        offset += piece * 4;
        words -= piece;
    }
    return chain;
}

CDMADescriptor* CDMADescriptor::Join (CDMADescriptor* first, CDMADescriptor* second)
{
    if (first == nullptr)
        return second;
    CDMADescriptor* last = first;
    while (last->m_pNext != nullptr)
        last = last->m_pNext;
    last->m_pNext = second;
    return first;
}

void CDMADescriptor::ReleaseList (CDMADescriptor* chain)
{
    while (chain != nullptr)
    {
        CDMADescriptor* const next = chain->m_pNext;
        chain->RemoveRef();
        chain = next;
    }
}

int32_t CDMADescriptor::AddRef()
{
    ZTASSERT (m_magic == 0xdeadbeef);
    return ++m_refCnt;
}

int32_t CDMADescriptor::RemoveRef()
{
    ZTASSERT (m_magic == 0xdeadbeef);
    const int32_t count = --m_refCnt;
    ZTASSERT (count >= 0);
    if (count == 0 && ZTASSERT (! (m_flags & kDMADescriptorFlagDoNotRelease)))
        free();
    return count;
}

void CDMADescriptor::free()
{
    Reset (0);
    {
        const std::lock_guard<std::mutex> held (factory.lock);
        if (factory.users > 0)
            return factory.push (this);
    }
    delete this;
}

void CDMADescriptor::Reset (uint32_t flags)
{
    SetCommand (0);
    m_callback = nullptr;
    m_context = nullptr;
    m_status = kZTK2OK;
    SetTag (0, 0);
    m_flags = flags;
}

void CDMADescriptor::SetCommand (uint32_t word0, uint32_t word1, uint32_t word2, uint32_t word3)
{
    const uint32_t words[] = { word0, word1, word2, word3 };
    std::copy (std::begin (words), std::end (words), m_words);
    m_data = m_words;
    m_buffer = nullptr;
}

ZTK2Status CDMADescriptor::SetMemory (CMacDMABuffer* buffer, uint32_t offset, uint32_t words)
{
    if (! ZTASSERT_MESSAGE (words <= kMaxWords, "Descriptor size is suspiciously large.")
        || ! ZTASSERT_MESSAGE (offset % 4 == 0, "Memory range base is not 4-byte aligned.")
        || ! ZTASSERT (offset % pageSize + words * 4 <= pageSize)
        || ! ZTASSERT (contains (*buffer, offset, words)))
        return kZTK2ErrInvalidArgument;

    const uint64_t busAddress = buffer->BusAddr (offset);
    m_words[0] = kMemoryFlag | words;
    m_words[1] = 0;
    m_words[2] = uint32_t (busAddress);
    m_words[3] = uint32_t (busAddress >> 32);
    m_data = buffer->Words (offset / 4);
    m_buffer = CZTRef<CMacDMABuffer> (buffer);
    return kZTK2OK;
}

void CDMADescriptor::SetCallback (Callback callback, void* context)
{
    const CZTLock held (m_lock);
    m_callback = callback;
    m_context = context;
}

void CDMADescriptor::DetachCallback() { SetCallback (nullptr, nullptr); }

void CDMADescriptor::Invalidate()
{
    const CZTLock held (m_lock);
    m_words[0] = kMemoryFlag;
    m_words[1] = m_words[2] = m_words[3] = 0;
}

void CDMADescriptor::Complete (ZTK2Status status)
{
    const CZTLock held (m_lock);
    m_status = status;
    if (const Callback callback = std::exchange (m_callback, nullptr))
        callback (m_context, status);
}

bool CDMADescriptor::Read (uint32_t* target, uint32_t firstWord, uint32_t count) const
{
    const uint32_t available = m_buffer != nullptr ? m_words[0] & kMaxWords : 4;
    if (! ZTASSERT (uint64_t (firstWord) + count <= available))
        return false;
    std::copy (m_data + firstWord, m_data + firstWord + count, target);
    return true;
}

void CDMADescriptor::Print (const char* label) const
{
    IOLog ("%s Descriptor %p  virt addr %p refcnt %d cycle 0x%x tag 0x%x\n", label,
           static_cast<const void*> (this), static_cast<const void*> (m_data), RefCount(), m_cycle, m_tag);
    const uint32_t count = m_buffer != nullptr ? std::min<uint32_t> (m_words[0] & kMaxWords, 16) : 4;
    for (uint32_t first = 0; first < count; first += 4)
    {
        char row[64] = "  ";
        for (uint32_t i = first; i < std::min (first + 4, count); ++i)
            std::snprintf (row + std::strlen (row), sizeof (row) - std::strlen (row), "  0x%08x", m_data[i]);
        IOLog ("%s\n", row);
    }
}
