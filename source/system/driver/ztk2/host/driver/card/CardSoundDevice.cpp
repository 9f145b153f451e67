#include "driver/card/CardSoundDevice.h"

#include "driver/card/CardServo.h"
#include "driver/kernel/IOLog.h"
#include <algorithm>
#include <alsa/asoundlib.h>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <pthread.h>
#include <samplerate.h>
#include <thread>
#include <utility>
#include <vector>

namespace
{
constexpr uint32_t kNumChannels = 2;
constexpr std::chrono::milliseconds kRound{ 2 }, kRetryInterval{ 1000 };

using Clock = std::chrono::steady_clock;

void tellNothing (const char*, int, const char*, int, const char*, ...) {}

struct CloseDevice
{
    void operator() (snd_pcm_t* device) const
    {
        snd_pcm_drop (device);
        snd_pcm_close (device);
    }
};
using Device = std::unique_ptr<snd_pcm_t, CloseDevice>;

/** Frames of two channels from one thread to another. */
class Ring
{
public:
    uint32_t numWaiting() const { return uint32_t (written - read); }

    /** False when there is no room, and nobody who reads. */
    bool write (const float* left, const float* right, uint32_t stride, uint32_t numFrames)
    {
        const uint64_t first = written;
        if (first + numFrames - read > kSize)
            return false;
        for (uint32_t i = 0; i < numFrames; ++i)
        {
            float* const frame = &frames[(first + i) % kSize * kNumChannels];
            frame[0] = left[i * stride];
            frame[1] = right[i * stride];
        }
        written = first + numFrames;
        return true;
    }

    /** As many as there are. */
    uint32_t take (float* left, float* right, uint32_t stride, uint32_t numFrames)
    {
        const uint64_t first = read;
        const uint32_t count = std::min (numFrames, numWaiting());
        for (uint32_t i = 0; i < count; ++i)
        {
            const float* const frame = &frames[(first + i) % kSize * kNumChannels];
            left[i * stride] = frame[0];
            right[i * stride] = frame[1];
        }
        read = first + count;
        return count;
    }

    /** By the reader. */
    void skip (uint32_t numFrames) { read += std::min (numFrames, numWaiting()); }

private:
    static constexpr uint32_t kSize = 1u << 15;
    std::vector<float> frames = std::vector<float> (size_t (kSize) * kNumChannels);
    std::atomic<uint64_t> written{ 0 }, read{ 0 };
};

/** From one rate to another, whose ratio may be a little different each time. */
class Converter
{
public:
    Converter() : state (src_new (SRC_SINC_MEDIUM_QUALITY, kNumChannels, nullptr)) {}
    ~Converter() { src_delete (state); }
    Converter (const Converter&) = delete;
    Converter& operator= (const Converter&) = delete;

    /** The outputs for these inputs, valid until the next call. */
    const std::vector<float>& convert (const std::vector<float>& input, double ratio)
    {
        const auto numFrames = long (input.size() / kNumChannels);
        output.resize (size_t (double (numFrames) * ratio + 64) * kNumChannels);
        SRC_DATA data{};
        data.data_in = input.data();
        data.input_frames = numFrames;
        data.data_out = output.data();
        data.output_frames = long (output.size() / kNumChannels);
        data.src_ratio = ratio;
        src_process (state, &data);
        output.resize (size_t (data.output_frames_gen) * kNumChannels);
        return output;
    }

private:
    SRC_STATE* const state;
    std::vector<float> output;
};
} // namespace

struct CardSoundDevice::Link
{
    Link (Direction wantedDirection, std::string alsaName)
        : direction (wantedDirection), name (std::move (alsaName))
    {
    }

    void run();
    Device open (uint32_t& deviceRate);
    int serveSpeakers (snd_pcm_t* device, uint32_t deviceRate);
    int serveMicrophone (snd_pcm_t* device, uint32_t deviceRate);
    void tell (int error);
    void ranDry();
    void startPlaying (snd_pcm_t* device, uint32_t deviceRate);
    void startRecording (snd_pcm_t* device);
    bool isDead() const;
    bool pause (std::chrono::milliseconds time);

    const Direction direction;
    const std::string name;
    Ring ring; // at the card's rate
    std::atomic<uint32_t> cardRate{ 44100 };
    std::atomic<bool> isAway{ true }; // the microphone's ring is not yet as full as it shall be

    std::mutex lock; // guards the end
    std::condition_variable changed;
    bool ending = false, ended = false;

    CardServo servo;
    std::atomic<double> distance{ kDistance };
    Clock::time_point lastStart, lastDry;
    int lastError = 0;
};

CardSoundDevice::CardSoundDevice (Direction direction, std::string alsaName)
    : link (std::make_shared<Link> (direction, std::move (alsaName)))
{
    snd_lib_error_set_handler (tellNothing); // one line of ours is enough
    std::thread (
        [link = link]
        {
            sched_param parameters{};
            parameters.sched_priority = 30;
            ::pthread_setschedparam (::pthread_self(), SCHED_FIFO, &parameters); // where the user may have it
            ::pthread_setname_np (::pthread_self(), "card-device");
            link->run();
            const std::lock_guard<std::mutex> held (link->lock);
            link->ended = true;
            link->changed.notify_all();
        })
        .detach();
}

CardSoundDevice::~CardSoundDevice()
{
    constexpr auto patience = std::chrono::seconds (1);
    std::unique_lock<std::mutex> held (link->lock);
    link->ending = true;
    link->changed.notify_all();
    link->changed.wait_for (held, patience, [this] { return link->ended; });
}

void CardSoundDevice::play (const float* left, const float* right, uint32_t numFrames, uint32_t sampleRate)
{
    link->cardRate = sampleRate;
    link->ring.write (left, right, 1, numFrames);
}

void CardSoundDevice::record (float* left, float* right, uint32_t numFrames, uint32_t sampleRate)
{
    link->cardRate = sampleRate;
    const auto wanted = uint32_t (link->distance * sampleRate);
    if (link->isAway && link->ring.numWaiting() >= wanted)
    {
        link->ring.skip (link->ring.numWaiting() - wanted);
        link->isAway = false;
    }
    uint32_t count = link->isAway ? 0 : link->ring.take (left, right, 1, numFrames);
    link->isAway = count < numFrames;
    std::fill (left + count, left + numFrames, 0.0f);
    std::fill (right + count, right + numFrames, 0.0f);
}

// ---- the device's thread ----

/** False when the thread has to end. */
bool CardSoundDevice::Link::pause (std::chrono::milliseconds time)
{
    std::unique_lock<std::mutex> held (lock);
    return ! changed.wait_for (held, time, [this] { return ending; });
}

void CardSoundDevice::Link::tell (int error)
{
    if ((std::exchange (lastError, error) != 0) == (error != 0))
        return;
    const char* const what = direction == kSpeakers ? "speakers" : "microphone";
    if (error != 0)
        IOLog ("ZTK2System: no %s at '%s' (%s); the card goes on, and tries again every second.\n", what,
               name.c_str(), snd_strerror (error));
    else
        IOLog ("ZTK2System: '%s' has the card's %s.\n", name.c_str(), what);
}

/** A device that fails is opened anew at once: a sound server that restarts may be back already. */
void CardSoundDevice::Link::run()
{
    int numFailures = 0; // in a row
    bool goesOn = true;
    while (goesOn)
    {
        uint32_t deviceRate = cardRate;
        int error = -ENODEV;
        const auto start = Clock::now();
        if (const Device device = open (deviceRate))
        {
            tell (0);
            servo.restart();
            // Until the device fails, which is the answer, or the card has another rate.
            error = direction == kSpeakers ? serveSpeakers (device.get(), deviceRate)
                                           : serveMicrophone (device.get(), deviceRate);
            isAway = true;
        }
        if (error == 0 || Clock::now() - start >= kRetryInterval)
            numFailures = 0;
        numFailures += error != 0;
        if (numFailures > 1)
            tell (error);
        goesOn = pause (numFailures > 1 ? kRetryInterval : kRound);
    }
}

Device CardSoundDevice::Link::open (uint32_t& deviceRate)
{
    constexpr uint32_t bufferTime = 100000; // microseconds; what it holds is up to the servo
    const auto way = direction == kSpeakers ? SND_PCM_STREAM_PLAYBACK : SND_PCM_STREAM_CAPTURE;
    int error = 0;
    // Devices that don't know floats or two channels get ALSA's own conversion in front.
    for (const std::string& each : { name, "plug:'" + name + "'" })
    {
        snd_pcm_t* opened = nullptr;
        error = snd_pcm_open (&opened, each.c_str(), way, SND_PCM_NONBLOCK);
        if (error < 0)
            break;
        Device device (opened);
        for (const uint32_t rate : { deviceRate, 48000u, 44100u })
        {
            error = snd_pcm_set_params (opened, SND_PCM_FORMAT_FLOAT, SND_PCM_ACCESS_RW_INTERLEAVED,
                                        kNumChannels, rate, 0, bufferTime);
            if (error < 0)
                continue;
            deviceRate = rate;
            return device;
        }
    }
    tell (error);
    return nullptr;
}

/** A device, or a machine, to which that happens often needs a longer distance. */
void CardSoundDevice::Link::ranDry()
{
    constexpr auto soon = std::chrono::minutes (1);
    constexpr double longer = 0.01, longest = 0.08;
    const auto now = Clock::now();
    if (now - std::exchange (lastDry, now) > soon || distance >= longest)
        return;
    distance = distance + longer;
    IOLog ("ZTK2System: '%s' needs time: it is %.0f ms away from the card now.\n", name.c_str(),
           1000 * distance);
}

/** With silence as long as the distance. */
void CardSoundDevice::Link::startPlaying (snd_pcm_t* device, uint32_t deviceRate)
{
    const std::vector<float> silence (size_t (distance * deviceRate) * kNumChannels);
    ring.skip (ring.numWaiting());
    snd_pcm_drop (device);
    snd_pcm_prepare (device);
    snd_pcm_writei (device, silence.data(), silence.size() / kNumChannels);
    if (snd_pcm_state (device) == SND_PCM_STATE_PREPARED)
        snd_pcm_start (device);
    servo.restart();
    lastStart = Clock::now();
}

void CardSoundDevice::Link::startRecording (snd_pcm_t* device)
{
    snd_pcm_prepare (device);
    snd_pcm_start (device);
    lastStart = Clock::now();
}

/** A device that is only late has sound, or room for some, for as long as the distance after each start. One that fails
    before has nobody behind it any more, as after a restart of the sound server. */
bool CardSoundDevice::Link::isDead() const
{
    return Clock::now() - lastStart < std::chrono::duration<double> (distance);
}

/** Everything goes on to the device at once, whose buffer is the distance. */
int CardSoundDevice::Link::serveSpeakers (snd_pcm_t* device, uint32_t deviceRate)
{
    const uint32_t rate = cardRate;
    std::optional<Clock::time_point> fullSince;
    Converter converter;
    std::vector<float> input;
    startPlaying (device, deviceRate);
    while (cardRate == rate)
    {
        if (! pause (kRound))
            return 0;
        const uint32_t numFrames = ring.numWaiting();
        if (numFrames == 0)
            continue;
        snd_pcm_sframes_t delay = 0;
        snd_pcm_delay (device, &delay);
        const double inDevice = double (delay) / deviceRate, behind = inDevice + double (numFrames) / rate;
        if (fullSince && inDevice > distance) // what it still has is old
        {
            if (Clock::now() - *fullSince >= kRetryInterval)
                return -EAGAIN;
            ring.skip (numFrames);
            continue;
        }
        fullSince.reset();
        const double speed = servo.follow (behind - distance, double (numFrames) / rate);
        input.resize (size_t (numFrames) * kNumChannels);
        ring.take (input.data(), input.data() + 1, kNumChannels, numFrames);
        const auto& output = converter.convert (input, double (deviceRate) / rate / speed);
        const snd_pcm_sframes_t written =
            snd_pcm_writei (device, output.data(), output.size() / kNumChannels);
        if (written == -EAGAIN) // it stands still, as while a sound server looks for a place for it
        {
            fullSince = Clock::now();
            servo.restart();
        }
        else if (written == -EPIPE && ! isDead()) // it has run dry
        {
            ranDry();
            startPlaying (device, deviceRate);
        }
        else if (written < 0)
            return int (written);
    }
    return 0;
}

int CardSoundDevice::Link::serveMicrophone (snd_pcm_t* device, uint32_t deviceRate)
{
    const uint32_t rate = cardRate;
    bool wasAway = true;
    Converter converter;
    std::vector<float> input;
    startRecording (device);
    while (cardRate == rate)
    {
        if (! pause (kRound))
            return 0;
        const uint32_t numWaiting = ring.numWaiting();
        if (! std::exchange (wasAway, isAway) && wasAway)
            ranDry();
        if (numWaiting > 2 * distance * rate)
            continue; // the device has no time of its own
        input.resize (size_t (kDistance * deviceRate) * kNumChannels);
        const snd_pcm_sframes_t numFrames = snd_pcm_readi (device, input.data(), input.size() / kNumChannels);
        const bool isLate = numFrames == -EPIPE;
        if (numFrames < 0 && numFrames != -EAGAIN && (! isLate || isDead()))
            return int (numFrames);
        if (isLate)
            startRecording (device);
        if (numFrames <= 0)
            continue;
        input.resize (size_t (numFrames) * kNumChannels);
        const double elapsed = double (numFrames) / deviceRate;
        const double speed =
            isAway ? 1 : servo.follow (double (numWaiting) / rate + elapsed - distance, elapsed);
        const auto& output = converter.convert (input, double (rate) / deviceRate / speed);
        ring.write (output.data(), output.data() + 1, kNumChannels, uint32_t (output.size() / kNumChannels));
    }
    return 0;
}
