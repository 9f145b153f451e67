// A sound card for ALSA that needs somebody behind it, as those of sound servers do.

#include "support/DyingSoundServer.h"

#include <alsa/asoundlib.h>
#include <alsa/pcm_external.h>
#include <chrono>
#include <memory>

namespace
{
using Clock = std::chrono::steady_clock;

DyingSoundServer server;

struct Device
{
    snd_pcm_ioplug_t io{};
    const int number = server.number;
    Clock::time_point start;
};
Device& of (snd_pcm_ioplug_t* io) { return *static_cast<Device*> (io->private_data); }

/** Starting it still works when nobody is there any more. */
const snd_pcm_ioplug_callback_t callbacks = []
{
    snd_pcm_ioplug_callback_t table{};
    table.start = [] (snd_pcm_ioplug_t* io)
    {
        of (io).start = Clock::now();
        return 0;
    };
    table.stop = [] (snd_pcm_ioplug_t*) { return 0; };
    table.pointer = [] (snd_pcm_ioplug_t* io) -> snd_pcm_sframes_t
    {
        if (of (io).number != server.number)
            return -EPIPE;
        const std::chrono::duration<double> elapsed = Clock::now() - of (io).start;
        return snd_pcm_sframes_t (elapsed.count() * io->rate) % snd_pcm_sframes_t (io->buffer_size);
    };
    table.transfer =
        [] (snd_pcm_ioplug_t* io, const snd_pcm_channel_area_t*, snd_pcm_uframes_t, snd_pcm_uframes_t size)
    {
        server.framesHeard += of (io).number == server.number ? long (size) : 0;
        return snd_pcm_sframes_t (size);
    };
    table.close = [] (snd_pcm_ioplug_t* io)
    {
        delete &of (io);
        return 0;
    };
    return table;
}();

int setConstraints (snd_pcm_ioplug_t& io)
{
    const unsigned int access = SND_PCM_ACCESS_RW_INTERLEAVED, format = SND_PCM_FORMAT_FLOAT;
    snd_pcm_ioplug_set_param_list (&io, SND_PCM_IOPLUG_HW_ACCESS, 1, &access);
    snd_pcm_ioplug_set_param_list (&io, SND_PCM_IOPLUG_HW_FORMAT, 1, &format);
    snd_pcm_ioplug_set_param_minmax (&io, SND_PCM_IOPLUG_HW_CHANNELS, 2, 2);
    snd_pcm_ioplug_set_param_minmax (&io, SND_PCM_IOPLUG_HW_RATE, 44100, 44100);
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
        device->io.private_data = device.get();
        int error = snd_pcm_ioplug_create (&device->io, name, stream, mode);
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
