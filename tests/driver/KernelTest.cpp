/*
 * Puts the driver's kernel-side building blocks through their paces: containers, event, timer,
 * tagged memory, notification queue and log. Most of the first tests close an inner scope before
 * their final check, so what the destructors wait for or let go of is part of what is tested.
 * State that a callback touches is declared outside that scope, or shared with the callback,
 * because it has to outlive the object under test. The log tests write and read through a user
 * client, except for the one with several writers, which calls g_pLogger directly.
 */
#include "driver/system/macosx/CNotificationQueue.h"
#include "DriverFixture.h"

namespace
{
// Keeps its count in an integer outside the object, so that the count can still be read when the
// object is gone. That integer must outlive every instance.
struct Counted final : CZTK2Object
{
    explicit Counted (int& counter) : alive (counter) { ++alive; }
    ~Counted() override { --alive; }
    int& alive;
};
} // namespace

TEST (ContainerTest, GrowthKeepsEveryObjectAndTheLastReferenceFreesIt)
{
    int alive = 0;
    {
        CZTDynamicArray<Counted> array;
        CZTTable<Counted> table;
        CZTLinkedList<Counted> list;
        for (int i = 0; i < 17; ++i)
        {
            // The local reference takes over the one that new created and drops it at the end of
            // each round. From then on only the three containers keep the object alive.
            const auto object = CZTRef<Counted>::adopt (new Counted (alive));
            array.Add (object.get());
            table.Add (object.get(), nullptr);
            list.AddToFront (object.get());
        }
        EXPECT_EQ (table.Capacity(), 32u);
        // Adding to the front reverses the order: of 17 objects the first one added ends at index
        // 16.
        EXPECT_EQ (list.FindObject (16), array[0]);
        // A bare pointer holds no reference. It stays valid because the object's places in the
        // containers are not among those removed below.
        Counted* const third = array[2];
        array.RemoveAtIndex (1);
        EXPECT_EQ (array[1], third);
        list.Remove (list.FindObject (16));
        EXPECT_EQ (list.FindObject (16), nullptr);

        // The lowest hole is filled when the next slot is taken.
        table.RemoveAtIndex (3);
        table.RemoveAtIndex (5);
        uint32_t index = 0;
        table.Add (third, &index);
        EXPECT_EQ (index, 3u);
    }
    // Zero shows that neither removal nor destruction of the containers has kept a reference back.
    EXPECT_EQ (alive, 0);
}

TEST (EventTest, SignalFollowedByResetStillWakesTheWaiter)
{
    CMacEvent event;
    EXPECT_NE (event.Wait (0), 0);
    std::atomic<int> numWoken{ 0 };
    for (int round = 0; round < 50; ++round)
    {
        std::atomic<bool> waiting{ false };
        std::thread waiter (
            [&]
            {
                waiting = true;
                numWoken += event.Wait (500) == 0 ? 1 : 0;
            });
        while (! waiting)
            std::this_thread::yield();
        // The flag is set just before Wait is entered, so it doesn't prove that the thread is
        // waiting yet. Without this pause Signal and Reset could both be over before the wait
        // begins.
        std::this_thread::sleep_for (std::chrono::milliseconds (1));
        event.Signal();
        // With no gap after Signal, a waiter that only looked at the state on waking would find it
        // cleared and sleep on until its 500 ms were up.
        event.Reset();
        waiter.join();
    }
    EXPECT_GT (numWoken, 25); // on a busy machine one may come too late
}

TEST (TimerTest, DestructionWaitsForARunningCallback)
{
    const auto loop = std::make_shared<IOWorkLoop>();
    std::atomic<int> started{ 0 }, ended{ 0 };
    {
        CMacTimer timer (loop, true, 5,
                         [&]
                         {
                             ++started;
                             std::this_thread::sleep_for (std::chrono::milliseconds (20));
                             ++ended;
                         });
        timer.Start();
        // Leaving at the start of the second callback makes the destructor run while that callback
        // is most likely still in its 20 ms sleep. Had the destructor not waited, ended would be
        // one behind started.
        while (started < 2)
            std::this_thread::yield();
    }
    EXPECT_EQ (started, ended);
}

TEST (MemoryTest, DamagedTagIsLeftAlone)
{
    auto* const block = static_cast<uint32_t*> (CZTOS::AllocLockedMem (16));
    // The tag stands two words before the address handed out. It is saved here because the block
    // can be freed only with its tag in place.
    const uint32_t tag = std::exchange (block[-2], 0);
    CZTOS::FreeLockedMem (block);
    EXPECT_TRUE (ZTKernelConsole::contains ("ZTASSERT(*pMemory == 'ZTK2') FAILED"));
    block[-2] = tag;
    // The refused call has left the block allocated, so the tag could be written back and this
    // second call does the freeing.
    CZTOS::FreeLockedMem (block);
}

// ---- notification queue ----

TEST (NotificationQueueTest, DeliversInOrderAndDropsTheEighth)
{
    std::vector<uint32_t> delivered;
    CMacEvent entered, release;
    {
        CNotificationQueue queue;
        queue.Initialize (
            [&] (uint32_t event, uint64_t)
            {
                entered.Signal();
                release.Wait (5000);
                delivered.push_back (event);
            });
        queue.Post (0, 0);
        // Event 0 must be inside the callback before the others are posted. It is held there while
        // 1 to 6 wait behind it, which makes seven, and event 7 finds no room.
        entered.Wait (5000);
        for (uint32_t event = 1; event < 7; ++event)
            EXPECT_TRUE (queue.Post (event, 0));
        EXPECT_FALSE (queue.Post (7, 0));
        release.Signal();
    }
    // The vector is read without a lock, which works because the queue is destroyed by then and
    // has delivered what it accepted.
    EXPECT_EQ (delivered, (std::vector<uint32_t>{ 0, 1, 2, 3, 4, 5, 6 }));
}

TEST (NotificationQueueTest, DoesNotWaitForACallbackThatHangs)
{
    const auto release = std::make_shared<CMacEvent>();
    const auto calls = std::make_shared<std::atomic<int>> (0);
    {
        CNotificationQueue queue;
        queue.Initialize (
            [release, calls] (uint32_t, uint64_t)
            {
                ++*calls;
                release->Wait (5000);
            });
        for (uint32_t event = 0; event < 7; ++event)
            queue.Post (event, 0);
    }
    release->Signal();
    std::this_thread::sleep_for (std::chrono::milliseconds (20));
    EXPECT_EQ (*calls, 1); // nothing more after the queue is gone
}

// ---- log ----

class LogTest : public DriverTest
{
protected:
    // Returns the running number after the write, not a result of the write itself: entries that
    // the level filter drops simply don't raise it.
    Words write (uint32_t count, uint8_t facility, uint8_t level)
    {
        std::vector<ZTLogEntry> entries (count);
        for (ZTLogEntry& entry : entries)
            entry = { 7, 0, facility, level, 0, { 1, 2, 3, 4 } };
        program.call (kZTK2SelLogWrite, entries.data(), entries.size() * sizeof (ZTLogEntry), 0);
        return program.words (kZTK2SelLogGetIndex, {}, 4);
    }

    Program program;
};

TEST_F (LogTest, RingKeepsTheNewestEntriesByRunningNumber)
{
    std::vector<uint8_t> levels (64, 0);
    levels[14] = 1;
    EXPECT_EQ (program.call (kZTK2SelLogSetFacilityLevels, levels.data(), levels.size(), 4)[0], 64);
    program.words (kZTK2SelLogReset, {}, 0);
    EXPECT_EQ (write (40000, 14, 1), Words{ 40000 });
    const auto read = [this] (uint32_t count, uint32_t first, size_t capacity) {
        return program.words (kZTK2SelLogReadEntries, { 0, 0, count, first }, capacity);
    };
    EXPECT_TRUE (read (1, 0, 48).empty());     // overwritten
    EXPECT_TRUE (read (1, 40000, 48).empty()); // not written yet
    // Entry 7232 has 32767 newer ones behind it and is still there. Its number, 0x1C40, comes back
    // in the lower half of the second word.
    const Words entry = read (1, 7232, 48);
    ASSERT_EQ (entry.size(), 12u);
    EXPECT_EQ (entry[0], 7u);
    EXPECT_EQ (entry[1] & 0xFFFF, 0x1C40u);
    // Four entries of 48 bytes need 192. One byte less refuses the whole call instead of
    // shortening the reply.
    EXPECT_TRUE (read (4, 7300, 191).empty());
    EXPECT_EQ (read (4, 7300, 192).size(), 48u);
    // 0x05555556 times 48 is 2^32 + 32, which in 32 bits would shrink to 32 and seem to fit.
    EXPECT_TRUE (read (0x05555556, 7300, 192).empty());
    EXPECT_TRUE (read (0, 7300, 192).empty());

    EXPECT_EQ (write (1, 14, 2), Words{ 40000 }); // above the level
    EXPECT_EQ (write (1, 21, 0), Words{ 40000 }); // no such facility
}

TEST_F (LogTest, ReadersNeverSeeHalfAnEntry)
{
    std::atomic<bool> done{ false };
    std::vector<std::thread> writers;
    for (uint64_t writer = 1; writer <= 3; ++writer)
        writers.emplace_back (
            [&done, writer]
            {
                // All four arguments carry the same value, so an entry put together from two
                // writes shows up as a first and last argument that differ.
                for (uint64_t i = 0; ! done; ++i)
                    g_pLogger->WriteLog (5, 13, 1, i * writer, i * writer, i * writer, i * writer);
            });
    uint32_t numRead = 0;
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds (5);
    while (numRead < 20000 && std::chrono::steady_clock::now() < deadline)
    {
        // The oldest entries are the ones that are being overwritten.
        ZTLogEntry entries[16];
        const uint32_t written = g_pLogger->NumEntries();
        const uint32_t first = written > CZTLogger::kSize ? written - CZTLogger::kSize + 1 : 0;
        // A failed read is no error here, as the writers may overtake the range in the meantime.
        // The next round starts from a fresh position.
        if (ZTFAILED (g_pLogger->ReadRange (first, 16, entries)))
            continue;
        for (const ZTLogEntry& entry : entries)
            if (entry.code == 5)
            {
                ++numRead;
                ASSERT_TRUE (entry.arguments[0] == entry.arguments[3] && entry.facility == 13);
            }
    }
    // Must come before the joins, because the writers run until they see it.
    done = true;
    for (std::thread& writer : writers)
        writer.join();
    EXPECT_GT (numRead, 0u);
}
