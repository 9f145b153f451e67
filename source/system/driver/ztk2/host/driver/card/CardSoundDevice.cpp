#include "driver/card/CardSoundDevice.h"

#include "driver/card/CardDistance.h"
#include "driver/card/CardServo.h"
#include "driver/kernel/IOLog.h"
#include <algorithm>
#include <alsa/asoundlib.h>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <mutex>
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

/** With a buffer that sound servers may fill further than the distance, and pieces that are a good deal shorter than that. */
int setUp (snd_pcm_t* device, uint32_t rate)
{
    unsigned int pieceTime = 25000, bufferTime = 200000; // microseconds
    snd_pcm_uframes_t bufferSize = 0, pieceSize = 0;
    snd_pcm_hw_params_t* hardware = nullptr;
    snd_pcm_sw_params_t* software = nullptr;
    snd_pcm_hw_params_alloca (&hardware);
    snd_pcm_sw_params_alloca (&software);
    int error = snd_pcm_hw_params_any (device, hardware);
    const auto set = [&error] (auto&& function, auto... arguments)
    { error = error < 0 ? error : function (arguments...); };
    set (snd_pcm_hw_params_set_rate_resample, device, hardware, 0u);
    set (snd_pcm_hw_params_set_access, device, hardware, SND_PCM_ACCESS_RW_INTERLEAVED);
    set (snd_pcm_hw_params_set_format, device, hardware, SND_PCM_FORMAT_FLOAT);
    set (snd_pcm_hw_params_set_channels, device, hardware, kNumChannels);
    set (snd_pcm_hw_params_set_rate, device, hardware, rate, 0);
    set (snd_pcm_hw_params_set_period_time_near, device, hardware, &pieceTime, nullptr);
    set (snd_pcm_hw_params_set_buffer_time_near, device, hardware, &bufferTime, nullptr);
    set (snd_pcm_hw_params, device, hardware);
    set (snd_pcm_get_params, device, &bufferSize, &pieceSize);
    set (snd_pcm_sw_params_current, device, software);
    set (snd_pcm_sw_params_set_start_threshold, device, software, bufferSize); // it is started by us
    set (snd_pcm_sw_params, device, software);
    return error;
}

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

/** What a device has recorded so far. Answers how many frames that is, or ALSA's error. */
snd_pcm_sframes_t readAll (snd_pcm_t* device, std::vector<float>& samples)
{
    snd_pcm_sframes_t numFrames = snd_pcm_avail (device);
    samples.resize (size_t (std::max (numFrames, 0l)) * kNumChannels);
    if (numFrames > 0)
        numFrames = snd_pcm_readi (device, samples.data(), snd_pcm_uframes_t (numFrames));
    samples.resize (size_t (std::max (numFrames, 0l)) * kNumChannels);
    return numFrames;
}

/** A device that plays. Errors are ALSA's, 0 when there is none. */
class Player
{
public:
    Player (snd_pcm_t* openedDevice, uint32_t deviceRate) : rate (deviceRate), device (openedDevice)
    {
        snd_pcm_uframes_t size = 0, period = 0;
        snd_pcm_get_params (device, &size, &period);
        bufferSize = snd_pcm_sframes_t (size);
    }

    void start (double secondsOfSilence)
    {
        snd_pcm_drop (device);
        snd_pcm_prepare (device);
        waiting = 0;
        writeSilence (secondsOfSilence);
        if (snd_pcm_state (device) == SND_PCM_STATE_PREPARED)
            snd_pcm_start (device);
    }

    /** How much it has taken since the last time, in seconds. */
    int look (double& taken)
    {
        const snd_pcm_sframes_t room = snd_pcm_avail (device);
        if (room < 0)
            return int (room);
        taken = double (std::exchange (waiting, bufferSize - room) - (bufferSize - room)) / rate;
        return 0;
    }

    int write (const std::vector<float>& samples)
    {
        const auto numFrames = snd_pcm_sframes_t (samples.size() / kNumChannels);
        const snd_pcm_sframes_t written =
            numFrames > 0 ? snd_pcm_writei (device, samples.data(), snd_pcm_uframes_t (numFrames)) : 0;
        hasRoom = written == numFrames;
        waiting += std::max (written, 0l);
        return written >= 0 || written == -EAGAIN ? 0 : int (written);
    }

    int writeSilence (double seconds)
    {
        return write (std::vector<float> (size_t (std::max (seconds, 0.0) * rate) * kNumChannels));
    }

    /** It didn't take all of the last sound. */
    bool isFull() const { return ! hasRoom; }
    /** Until it is heard what it gets now, as the device says. Nobody knows while it stands still. */
    double getDelay() const
    {
        snd_pcm_sframes_t delay = 0;
        return snd_pcm_delay (device, &delay) == 0 ? double (delay) / rate : getWaiting();
    }
    /** What it was given and hasn't taken, in seconds. */
    double getWaiting() const { return double (waiting) / rate; }

    const double rate;

private:
    snd_pcm_t* const device;
    snd_pcm_sframes_t bufferSize = 0, waiting = 0;
    bool hasRoom = true;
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
    void tellDistance();
    void look (double moved);
    void startPlaying (Player&);
    double getDelay (const Player&) const;
    int waitFor (Player&);
    int passOn (Player&, Converter&, uint32_t rate);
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
    CardDistance apart;
    std::atomic<double> distance{ CardDistance::kReserve }; // the same, for the card's thread
    double toldDistance = CardDistance::kReserve, headStart = 0;
    Clock::time_point lastStart, lastLook;
    bool isTooOld = false; // what waits in the loudspeakers' device
    std::vector<float> samples;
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
            apart.forgetPieces();
            lastLook = Clock::now();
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
            error = setUp (opened, rate);
            if (error < 0)
                continue;
            deviceRate = rate;
            return device;
        }
    }
    tell (error);
    return nullptr;
}

void CardSoundDevice::Link::tellDistance()
{
    constexpr double worthAWord = 0.002;
    if (std::abs (apart.getWanted() - toldDistance) < worthAWord)
        return;
    toldDistance = apart.getWanted();
    IOLog ("ZTK2System: %s %.0f ms away from the card, at '%s'.\n",
           direction == kSpeakers ? "the speakers are" : "the microphone is", 1000 * toldDistance,
           name.c_str());
}

/** Each round, with the seconds that have changed hands since the last. */
void CardSoundDevice::Link::look (double moved)
{
    const auto now = Clock::now();
    apart.look (moved, std::chrono::duration<double> (now - std::exchange (lastLook, now)).count());
    distance = apart.get();
    if (apart.isKnown())
        tellDistance();
}

/** With silence: as long as the distance, or until that is known. */
void CardSoundDevice::Link::startPlaying (Player& player)
{
    apart.arrive();
    headStart = apart.isKnown() ? apart.get() : CardDistance::kLongest;
    isTooOld = ! apart.isKnown();
    ring.skip (ring.numWaiting());
    player.start (headStart);
    servo.restart();
    lastStart = Clock::now();
}

void CardSoundDevice::Link::startRecording (snd_pcm_t* device)
{
    headStart = CardDistance::kReserve;
    snd_pcm_prepare (device);
    snd_pcm_start (device);
    lastStart = Clock::now();
}

/** A device that is only late has sound, or room for some, for a while after each start. One that fails before has nobody
    behind it any more, as after a restart of the sound server. */
bool CardSoundDevice::Link::isDead() const
{
    return Clock::now() - lastStart < std::chrono::duration<double> (headStart);
}

int CardSoundDevice::Link::serveSpeakers (snd_pcm_t* device, uint32_t deviceRate)
{
    const uint32_t rate = cardRate;
    Player player (device, deviceRate);
    Converter converter;
    CardDistance beforeItWasDry = apart;
    startPlaying (player);
    while (cardRate == rate)
    {
        if (! pause (kRound))
            return 0;
        double taken = 0;
        int error = player.look (taken);
        if (error == 0)
        {
            look (taken);
            error = isTooOld ? waitFor (player) : passOn (player, converter, rate);
        }
        if (error == -EPIPE && ! isDead())
        {
            beforeItWasDry = apart;
            apart.ranDry();
            startPlaying (player);
        }
        else if (error != 0)
        {
            apart = beforeItWasDry; // it was no lack of time
            return error;
        }
    }
    return 0;
}

/** While other programs come and go, a sound server may say for a while that its delay, or what waits there, is longer than it
    is. It doesn't do so with both. */
double CardSoundDevice::Link::getDelay (const Player& player) const
{
    return std::min (player.getDelay(), player.getWaiting() + apart.inDevice());
}

/** What the device still has is silence, or too old, as when a sound server has stood still. Nothing follows until that has
    gone: it would be too late for ever. */
int CardSoundDevice::Link::waitFor (Player& player)
{
    constexpr double standsStill = 0.1, patience = 3;
    const double sinceLastPiece = apart.getTimeSinceLastPiece();
    ring.skip (ring.numWaiting());
    if (sinceLastPiece > patience)
        return -EAGAIN;
    if (! apart.isKnown())
        return player.writeSilence (CardDistance::kLongest - player.getWaiting());
    isTooOld = sinceLastPiece > standsStill || getDelay (player) > apart.get();
    servo.restart();
    return 0;
}

/** Everything goes on to the device at once, whose buffer is the distance. */
int CardSoundDevice::Link::passOn (Player& player, Converter& converter, uint32_t rate)
{
    const uint32_t numFrames = ring.numWaiting();
    if (numFrames == 0)
        return 0;
    const double elapsed = double (numFrames) / rate;
    const double behind = getDelay (player) + elapsed;
    const double speed = servo.follow (behind - apart.getPlace (behind), elapsed);
    samples.resize (size_t (numFrames) * kNumChannels);
    ring.take (samples.data(), samples.data() + 1, kNumChannels, numFrames);
    const int error = player.write (converter.convert (samples, player.rate / rate / speed));
    isTooOld = player.isFull() || servo.getTooFar() > CardDistance::kReserve;
    return error;
}

/** Reads whatever there is, also when nobody wants it: a sound server would keep it, and it would be late for ever. */
int CardSoundDevice::Link::serveMicrophone (snd_pcm_t* device, uint32_t deviceRate)
{
    const uint32_t rate = cardRate;
    bool wasAway = true;
    Converter converter;
    startRecording (device);
    while (cardRate == rate)
    {
        if (! pause (kRound))
            return 0;
        const snd_pcm_sframes_t numFrames = readAll (device, samples);
        if (numFrames == -EPIPE && ! isDead())
            startRecording (device);
        else if (numFrames < 0 && numFrames != -EAGAIN)
            return int (numFrames);

        const double brought = double (std::max (numFrames, 0l)) / deviceRate;
        const bool isTooOld = brought > CardDistance::kLongest; // no piece, but what has waited
        look (isTooOld ? 0 : brought);
        if (! std::exchange (wasAway, isAway) && wasAway)
            apart.ranDry();
        const double tooFar = double (ring.numWaiting()) / rate + brought - apart.get();
        if (brought <= 0 || isTooOld || ! apart.isKnown() || tooFar > CardDistance::kReserve)
            continue;
        const double speed = isAway ? 1 : servo.follow (tooFar, brought);
        const auto& output = converter.convert (samples, double (rate) / deviceRate / speed);
        ring.write (output.data(), output.data() + 1, kNumChannels, uint32_t (output.size() / kNumChannels));
    }
    return 0;
}
