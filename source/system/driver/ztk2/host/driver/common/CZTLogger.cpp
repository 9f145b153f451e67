/*
 * Keeps the driver log as a ring without locks, in which running numbers do the bookkeeping.
 * Except for assertions, entries must pass the level of their facility; append() then claims the
 * next number and fills the slot at that number modulo kSize. Readers turn a range or a tail into
 * such numbers and copy slot by slot through read(), which refuses an entry that is unfinished or
 * overwritten. m_next keeps growing; a reset merely moves m_base, from which the outward numbers
 * count.
 */
#include "driver/common/CZTLogger.h"

#include "driver/common/macosx/CZTMacOS.h"
#include <algorithm>
#include <cstring>

CZTLogger* g_pLogger = nullptr;

void ztk2log_assertfail (uint32_t file, uint32_t line)
{
    if (g_pLogger != nullptr)
        g_pLogger->WriteAssertion (file, line);
}

/** An entry and, published last, the running number under which it is complete. Readers take the words one by
    one and look at the number before and after, so that an entry written meanwhile never passes for a good
    one. */
struct CZTLogger::Slot
{
    // The size of ZTLogEntry must stay a multiple of 8: the division would drop a remainder, and
    // the memcpy in append() would then write past its array.
    static constexpr size_t numWords = sizeof (ZTLogEntry) / sizeof (uint64_t);

    std::atomic<uint64_t> completeNumber{ 0 }; // running number + 1; 0 while somebody writes
    std::atomic<uint64_t> words[numWords]{};
};

// If the ring can't be allocated, m_entries stays null and append() drops whatever comes.
CZTLogger::CZTLogger() : m_entries (new (std::nothrow) Slot[kSize])
{
    ZTASSERT (m_entries);
    const uint8_t level = 4;
    for (LevelTable* table : { &m_levels, &m_printLevels })
        for (auto& entry : table->levels)
            entry = level;
}

// Defined here because deleting the array needs the complete Slot, which the header only declares.
CZTLogger::~CZTLogger() = default;

void CZTLogger::WriteLog (uint32_t code, uint8_t facility, uint8_t level, uint64_t a1, uint64_t a2,
                          uint64_t a3, uint64_t a4)
{
    if (facility < kNumLevels && m_levels.levels[facility] >= level)
        append ({ code, 0, facility, level, 0, { a1, a2, a3, a4 } });
}

void CZTLogger::WriteEntry (const ZTLogEntry& entry)
{
    if (entry.facility < ZTK2FAC_END && m_levels.levels[entry.facility] >= entry.level)
        append (entry);
}

void CZTLogger::WriteAssertion (uint32_t file, uint32_t line)
{
    append ({ (file << 16) | line, 0, 0, 0, 0, { file, line, 0, 0 } });
}

void CZTLogger::append (ZTLogEntry entry)
{
    if (m_entries == nullptr)
        return;
    const uint64_t number = m_next++;
    entry.index = uint16_t (number - m_base);
    entry.time = CZTOS::Uptime();

    uint64_t words[Slot::numWords];
    std::memcpy (words, &entry, sizeof (entry));
    Slot& slot = m_entries[number % kSize];
    // Invalidates the slot before its first word changes. The fence keeps that order for readers:
    // whoever sees a new word also finds the old number gone in the second check of read().
    slot.completeNumber.store (0, std::memory_order_relaxed);
    std::atomic_thread_fence (std::memory_order_release);
    for (size_t i = 0; i < Slot::numWords; ++i)
        slot.words[i].store (words[i], std::memory_order_relaxed);
    slot.completeNumber.store (number + 1, std::memory_order_release);
}

bool CZTLogger::read (uint64_t number, uint64_t base, ZTLogEntry& entry) const
{
    const Slot& slot = m_entries[number % kSize];
    uint64_t words[Slot::numWords];
    if (slot.completeNumber.load (std::memory_order_acquire) != number + 1)
        return false;
    for (size_t i = 0; i < Slot::numWords; ++i)
        words[i] = slot.words[i].load (std::memory_order_relaxed);
    std::atomic_thread_fence (std::memory_order_acquire);
    if (slot.completeNumber.load (std::memory_order_relaxed) != number + 1)
        return false;
    std::memcpy (&entry, words, sizeof (entry));
    // Counted anew, since the base may have moved after the entry was written.
    entry.index = uint16_t (number - base);
    return true;
}

ZTK2Status CZTLogger::readRange (uint64_t first, uint32_t count, ZTLogEntry* entries) const
{
    const uint64_t base = m_base;
    // Stops at the first entry that can't be read; those before it are already copied. If the log
    // has moved on by a whole ring, the entry is lost, otherwise its writer hasn't finished.
    for (uint32_t i = 0; i < count; ++i)
        if (! read (first + i, base, entries[i]))
            return m_next >= first + i + kSize ? kZTK2ErrInvalidStartIndex : kZTK2ErrInvalidCount;
    return kZTK2OK;
}

ZTK2Status CZTLogger::ReadRange (uint32_t first, uint32_t count, ZTLogEntry* entries) const
{
    // The outward numbers have 32 bits and start again from 0 one day: count back from the newest entry.
    const uint64_t next = m_next;
    // With 100 entries since the reset and first = 90 the age is 10, so a count of 10 passes and
    // 11 is refused. The subtraction in 32 bits survives the wrap: 5 - 0xFFFFFFFE gives 7. A
    // negative age means a number still to come.
    const auto age = int32_t (uint32_t (next - m_base) - first);
    if (age > int32_t (kSize))
        return kZTK2ErrInvalidStartIndex;
    if (age < 0 || uint32_t (age) < count)
        return kZTK2ErrInvalidCount;
    return readRange (next - uint32_t (age), count, entries);
}

ZTK2Status CZTLogger::ReadTail (uint32_t count, ZTLogEntry* entries) const
{
    const uint64_t next = m_next;
    if (count > kSize || count > next - m_base)
        return kZTK2ErrInvalidCount;
    return readRange (next - count, count, entries);
}

// Goes on counting past kSize: after 40000 entries it says 40000, though only the last 32768 can
// still be read.
uint32_t CZTLogger::NumEntries() const { return m_entries != nullptr ? uint32_t (m_next - m_base) : 0; }
void CZTLogger::ResetCounters() { m_base = m_next.load(); }

uint32_t CZTLogger::LevelTable::get (uint8_t* target, uint32_t length) const
{
    const uint32_t count = std::min (length, kNumLevels);
    std::copy (levels, levels + count, target);
    return count;
}

uint32_t CZTLogger::LevelTable::set (const uint8_t* source, uint32_t length)
{
    const uint32_t count = std::min (length, kNumLevels);
    std::copy (source, source + count, levels);
    return count;
}

uint32_t CZTLogger::GetFacilityLevels (uint8_t* levels, uint32_t length) const
{
    return m_levels.get (levels, length);
}
uint32_t CZTLogger::SetFacilityLevels (const uint8_t* levels, uint32_t length)
{
    return m_levels.set (levels, length);
}

uint32_t CZTLogger::GetFacilityDPFLevels (uint8_t* levels, uint32_t length) const
{
    return m_printLevels.get (levels, length);
}

uint32_t CZTLogger::SetFacilityDPFLevels (const uint8_t* levels, uint32_t length)
{
    return m_printLevels.set (levels, length);
}

void CZTLogger::MergeLogEntries (const CZTLogger& other)
{
    const uint64_t end = other.m_next;
    // With 20000 entries and no reset this starts at 3616. Unreadable entries are skipped, and
    // append() gives the others a new number and the time of the merge.
    const uint64_t start = std::max<uint64_t> (other.m_base, end > kSize / 2 ? end - kSize / 2 : 0);
    for (uint64_t number = start; number < end; ++number)
    {
        ZTLogEntry entry;
        if (other.read (number, start, entry) && m_levels.levels[entry.facility % kNumLevels] >= entry.level)
            append (entry);
    }
}

uint32_t CZTLogger::ChangeLogSize (uint32_t)
{
    ZTASSERT_MESSAGE (false, "ChangeLogSize not yet implemented.  Sorry.\n");
    return 0;
}
