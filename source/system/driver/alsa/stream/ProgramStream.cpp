#include "ProgramStream.h"

#include <algorithm>
#include <mutex>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/timerfd.h>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>

namespace
{
/** A driver that lives is never silent for so long while it streams. */
constexpr std::chrono::milliseconds kPatience{ 600 };
constexpr long kTimerNanoseconds = 100000000;

/** What this program plays and records, for streams that start together. */
struct Companions
{
    std::mutex lock;
    std::vector<ProgramStream*> streams;
};

Companions& companions()
{
    static auto* all = new Companions; // programs may close their streams after the static objects have gone
    return *all;
}

void drain (int descriptor)
{
    uint64_t count;
    while (::read (descriptor, &count, sizeof (count)) > 0)
    {
    }
}
} // namespace

std::unique_ptr<ProgramStream> ProgramStream::open (Direction direction)
{
    ZTUserClient::SocketOptions options;
    options.arenaSize = uint64_t (256) << 20; // programs that lock their memory count it
    auto client = ZTUserClient::open (kZTK2AudioEngineServiceClass, options);
    if (client == nullptr)
        return nullptr;
    return std::unique_ptr<ProgramStream> (new ProgramStream (direction, std::move (client)));
}

ProgramStream::ProgramStream (Direction streamDirection, std::unique_ptr<ZTUserClient> connection)
    : direction (streamDirection), client (std::move (connection))
{
    waitDescriptor = ::epoll_create1 (EPOLL_CLOEXEC);
    timer = ::timerfd_create (CLOCK_MONOTONIC, TFD_CLOEXEC | TFD_NONBLOCK);
    epoll_event event{};
    event.events = EPOLLIN;
    ::epoll_ctl (waitDescriptor, EPOLL_CTL_ADD, timer, &event);
    const std::lock_guard<std::mutex> held (companions().lock);
    companions().streams.push_back (this);
}

ProgramStream::~ProgramStream()
{
    {
        const std::lock_guard<std::mutex> held (companions().lock);
        auto& streams = companions().streams;
        streams.erase (std::remove (streams.begin(), streams.end(), this), streams.end());
    }
    release();
    ::close (timer);
    ::close (waitDescriptor);
}

ZTK2AudioFormat ProgramStream::format()
{
    ZTK2AudioFormat format{};
    size_t size = sizeof (format);
    if (client->call (kZTK2AudioGetFormat, nullptr, 0, &format, &size) != kIOReturnSuccess)
        return {};
    return format;
}

std::string ProgramStream::channelName (uint32_t channel)
{
    return client->property ((direction == kRecord ? "InputChannel" : "OutputChannel")
                             + std::to_string (channel + 1));
}

// ---- the ring ----

bool ProgramStream::allocate (uint32_t channels, uint32_t periodFrames, uint32_t bufferFrames)
{
    release();
    const ZTK2AudioStreamRequest request{ direction, channels, periodFrames, bufferFrames };
    ZTK2AudioStreamReply reply{};
    size_t size = sizeof (reply);
    if (client->call (kZTK2AudioOpenStream, &request, sizeof (request), &reply, &size) != kIOReturnSuccess)
        return false;
    wakeUp = client->takeDescriptor (reply.address);
    epoll_event event{};
    event.events = EPOLLIN;
    ::epoll_ctl (waitDescriptor, EPOLL_CTL_ADD, wakeUp, &event);
    head = reinterpret_cast<ZTK2AudioStreamHead*> (reply.address);
    samples = reinterpret_cast<float*> (reply.address + kZTK2AudioHeadSize);
    ringFrames = reply.ringFrames;
    numChannels = channels;
    buffer = bufferFrames;
    allocatedRate = head->sampleRate;
    firstSlot = 0;
    prepare();
    return true;
}

void ProgramStream::release()
{
    if (head == nullptr)
        return;
    stop();
    {
        const std::lock_guard<std::mutex> held (companions().lock);
        head = nullptr;
    }
    if (! isFrozen) // else everything ends with the connection, which waits for nobody
        client->call (kZTK2AudioCloseStream, nullptr, 0, nullptr, nullptr);
    ::close (wakeUp);
    wakeUp = -1;
}

/** Playing starts in the slots behind the last run, which the driver may still be reading. A recording has its place by
    the engine's frames. */
uint64_t ProgramStream::slotOf (uint64_t frame) const
{
    return (frame + (direction == kPlay ? firstSlot : firstFrame.load())) & (ringFrames - 1);
}

float* ProgramStream::frames (uint64_t frame, uint32_t& count) const
{
    const uint64_t slot = slotOf (frame);
    count = std::min (count, uint32_t (ringFrames - slot));
    return samples + slot * numChannels;
}

void ProgramStream::setEnd (uint64_t frame) { head->end = frame; }

// ---- start and stop ----

void ProgramStream::prepare()
{
    if (head == nullptr)
        return;
    stop();
    firstSlot = uint32_t (slotOf (end()));
    head->end = 0;
}

void ProgramStream::start()
{
    if (head == nullptr)
        return;
    interruptions = head->interruptions;
    isPlaced = false;
    standingStill = {};
    lastLook = Clock::now();
    run = std::max (run + 1, 1u);
    if (direction == kPlay)
    {
        head->firstSlot = firstSlot;
        head->run = run;
        // The driver answers with its next block. Only then is it known when the first frame is heard.
        while (head->startedRun != run && state() == kFine)
            std::this_thread::sleep_for (std::chrono::microseconds (100));
        firstFrame =
            head->startedRun == run ? head->firstFrame.load() : UINT64_MAX; // never, and state() says why
    }
    else
    {
        head->run = run;
        firstFrame = head->position.load();
    }
    startWithOthers();
    started = true;
    setTimer (true);
}

/** Programs start one stream after the other, and mean both. What the recording has missed meanwhile is still there. */
void ProgramStream::startWithOthers()
{
    const std::lock_guard<std::mutex> held (companions().lock);
    for (ProgramStream* const other : companions().streams)
    {
        if (other->direction == direction || ! other->started || other->head == nullptr)
            continue;
        ProgramStream& player = direction == kPlay ? *this : *other;
        ProgramStream& recorder = direction == kPlay ? *other : *this;
        const uint64_t now = recorder.head->position, patience = recorder.buffer / 2;
        if (recorder.isPlaced || now >= player.firstFrame + patience || now >= recorder.firstFrame + patience)
            continue;
        recorder.firstFrame = player.firstFrame.load();
        recorder.isPlaced = true;
    }
}

void ProgramStream::stop()
{
    started = false;
    setTimer (false);
    if (head != nullptr)
        head->run = 0;
}

uint64_t ProgramStream::position() const
{
    if (! started || head == nullptr)
        return 0;
    const uint64_t now = head->position, first = firstFrame;
    if (now <= first)
        return 0;
    isPlaced = true;
    return now - first;
}

/** A computer that slept, or was busy elsewhere, has kept the driver from its work, too: only the time between two looks
    that lie close together counts. */
bool ProgramStream::hasStoodStill()
{
    constexpr std::chrono::milliseconds longestGap{ 150 };
    const Clock::time_point now = Clock::now();
    const auto gap = std::min<Clock::duration> (now - std::exchange (lastLook, now), longestGap);
    const bool hasMoved = head->position != std::exchange (lastPosition, head->position.load());
    standingStill = hasMoved || head->isPaused != 0 ? Clock::duration::zero() : standingStill + gap;
    isFrozen |= standingStill > kPatience;
    return isFrozen;
}

ProgramStream::State ProgramStream::state()
{
    if (head == nullptr || head->sampleRate == 0 || ! client->isConnected())
        return kGone;
    if (hasStoodStill())
        return kGone;
    if (head->sampleRate != allocatedRate || head->interruptions != interruptions)
        return kInterrupted;
    return direction == kPlay && run != 0 && head->starvedRun == run ? kStarved : kFine;
}

// ---- waiting ----

void ProgramStream::setTimer (bool on)
{
    itimerspec interval{};
    interval.it_value.tv_nsec = interval.it_interval.tv_nsec = on ? kTimerNanoseconds : 0;
    ::timerfd_settime (timer, 0, &interval, nullptr);
}

void ProgramStream::wakeAt (uint64_t frame)
{
    if (head == nullptr)
        return;
    drain (timer);
    drain (wakeUp);
    head->wakeAt = firstFrame + frame;
    if (frame > position())
        return;
    const uint64_t one = 1; // it was passed meanwhile
    [[maybe_unused]] const ssize_t written = ::write (wakeUp, &one, sizeof (one));
}
