// A sound card for ALSA that needs somebody behind it, as those of sound servers do.

#include "support/DyingSoundServer.h"

#include <algorithm>
#include <alsa/asoundlib.h>
#include <alsa/pcm_external.h>
#include <chrono>
#include <cmath>
#include <memory>
#include <utility>

namespace
{
using Clock = std::chrono::steady_clock;

// The one state that all devices of this library share, and that dyingSoundServer() hands out.
DyingSoundServer server;

constexpr int kRate = 44100;

struct Device
{
    snd_pcm_ioplug_t io{};
    // The server's number at the time of opening. Once the server has another one, this device has
    // nobody behind it: pointer() fails and what is played goes unheard.
    const int number = server.number;
    Clock::time_point lastLook;
    double played = 0;           // frames, by the server's clock
    snd_pcm_uframes_t moved = 0; // in pieces, as the program sees it
    snd_pcm_uframes_t given = 0; // by the program, or to it
    bool isDry = false;

    void restart()
    {
        lastLook = Clock::now();
        played = 0;
        moved = given = 0;
        isDry = false;
    }

    /** It takes what it will play next, and brings what it has heard. That it keeps until somebody reads it, however late. */
    void goOn()
    {
        const auto now = Clock::now();
        // The time is taken even while the server stands still, so that the pause is not made up
        // for afterwards.
        const std::chrono::duration<double> elapsed = now - std::exchange (lastLook, now);
        if (server.isStandingStill)
            return;
        played += elapsed.count() * kRate;
        // At least one frame, or the loop below would never end.
        const auto piece = snd_pcm_uframes_t (std::max (server.pieceTime * kRate / 1000, 1));
        const bool plays = io.stream == SND_PCM_STREAM_PLAYBACK;
        // Playback fetches a piece ahead, recording delivers only full ones. With pieces of 441
        // frames and 1102 played, moved becomes 1323 for playback and 882 for recording.
        while (moved + (plays ? 0 : piece) <= snd_pcm_uframes_t (played))
        {
            if (plays)
            {
                server.framesWaiting = int (given - moved);
                // With 1000 frames given and 882 moved, a piece of 441 would need 1323, so the
                // device runs dry and stays so until restart().
                isDry |= given < moved + piece;
            }
            else if (moved + piece - given >= io.buffer_size)
                break;
            moved += piece;
        }
    }
};
Device& of (snd_pcm_ioplug_t* io) { return *static_cast<Device*> (io->private_data); }

void listen (const snd_pcm_channel_area_t& area, snd_pcm_uframes_t first, snd_pcm_uframes_t size)
{
    // ALSA gives first and step in bits, hence the division by the 32 bits of a float. In
    // interleaved stereo the step is 64, which is every second float.
    const auto* const samples = static_cast<const float*> (area.addr) + area.first / 32;
    for (auto i = first; i < first + size; ++i)
        if (std::abs (samples[i * area.step / 32]) > 0.01f)
            ++server.framesHeard;
        else if (server.framesHeard > 0)
            ++server.framesOfSilence;
}

/** The time of each frame, in seconds since the start. */
void speak (const Device& device, const snd_pcm_channel_area_t& area, snd_pcm_uframes_t first,
            snd_pcm_uframes_t size)
{
    auto* const samples = static_cast<float*> (area.addr) + area.first / 32;
    for (snd_pcm_uframes_t i = 0; i < size; ++i)
        samples[(first + i) * area.step / 32] = float (device.given + i) / kRate;
}

/** Starting it still works when nobody is there any more. */
const snd_pcm_ioplug_callback_t callbacks = []
{
    snd_pcm_ioplug_callback_t table{};
    table.prepare = [] (snd_pcm_ioplug_t* io)
    {
        of (io).restart();
        return 0;
    };
    table.start = [] (snd_pcm_ioplug_t* io)
    {
        // Only the clock starts anew, so the time since prepare() is not counted, while frames
        // written before the start remain.
        of (io).lastLook = Clock::now();
        return 0;
    };
    table.stop = [] (snd_pcm_ioplug_t*) { return 0; };
    table.pointer = [] (snd_pcm_ioplug_t* io) -> snd_pcm_sframes_t
    {
        // Checked before anything else, so an orphaned device fails in whatever state it is.
        if (of (io).number != server.number)
            return -EPIPE;
        if (io->state == SND_PCM_STATE_RUNNING)
            of (io).goOn();
        if (of (io).isDry)
            return -EPIPE;
        return snd_pcm_sframes_t (of (io).moved % io->buffer_size);
    };
    table.transfer = [] (snd_pcm_ioplug_t* io, const snd_pcm_channel_area_t* areas, snd_pcm_uframes_t offset,
                         snd_pcm_uframes_t size)
    {
        if (io->stream == SND_PCM_STREAM_CAPTURE)
            for (unsigned channel = 0; channel < io->channels; ++channel)
                speak (of (io), areas[channel], offset, size);
        else if (of (io).number == server.number)
            listen (areas[0], offset, size);
        // Moves on only after all channels are filled, so that they carry the same times.
        of (io).given += size;
        return snd_pcm_sframes_t (size);
    };
    // Frees what the open function released.
    table.close = [] (snd_pcm_ioplug_t* io)
    {
        delete &of (io);
        return 0;
    };
    return table;
}();

// The sample arithmetic in listen() and speak() rests on the float format set here. A frame has 8
// bytes, so a period lies between 64 and 8192 frames.
int setConstraints (snd_pcm_ioplug_t& io)
{
    const unsigned int access = SND_PCM_ACCESS_RW_INTERLEAVED, format = SND_PCM_FORMAT_FLOAT;
    snd_pcm_ioplug_set_param_list (&io, SND_PCM_IOPLUG_HW_ACCESS, 1, &access);
    snd_pcm_ioplug_set_param_list (&io, SND_PCM_IOPLUG_HW_FORMAT, 1, &format);
    snd_pcm_ioplug_set_param_minmax (&io, SND_PCM_IOPLUG_HW_CHANNELS, 2, 2);
    snd_pcm_ioplug_set_param_minmax (&io, SND_PCM_IOPLUG_HW_RATE, kRate, kRate);
    snd_pcm_ioplug_set_param_minmax (&io, SND_PCM_IOPLUG_HW_PERIOD_BYTES, 512, 1 << 16);
    return snd_pcm_ioplug_set_param_minmax (&io, SND_PCM_IOPLUG_HW_PERIODS, 2, 64);
}
} // namespace

extern "C"
{
#pragma GCC visibility push(default)
    DyingSoundServer* dyingSoundServer() { return &server; }

    SND_PCM_PLUGIN_DEFINE_FUNC (dying)
    {
        (void) root;
        (void) conf;
        auto device = std::make_unique<Device>();
        device->io.version = SND_PCM_IOPLUG_VERSION;
        device->io.name = "A sound server";
        device->io.callback = &callbacks;
        // of() gets back from the callbacks' argument to the Device through this pointer.
        device->io.private_data = device.get();
        int error = snd_pcm_ioplug_create (&device->io, name, stream, mode);
        // The device is still owned here and is freed on return.
        if (error < 0)
            return error;
        auto* const pcm = device->io.pcm;
        error = setConstraints (device.release()->io); // it ends with the PCM from now on
        *pcmp = pcm;
        return error;
    }
    SND_PCM_PLUGIN_SYMBOL (dying)
#pragma GCC visibility pop
}
