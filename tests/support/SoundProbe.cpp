// Any program that plays or records, on the command line: NAME [SECONDS]. It opens the device through ALSA, records for so long and
// prints how many frames it got without a hole.

#include <alsa/asoundlib.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <vector>

int main (int count, char** words)
{
    constexpr unsigned rate = 44100;
    const char* const name = count > 1 ? words[1] : "null";
    const long wanted = count > 2 ? std::atol (words[2]) * long (rate) : 0;

    snd_pcm_t* device = nullptr;
    int status = snd_pcm_open (&device, name, SND_PCM_STREAM_CAPTURE, 0);
    if (status == 0)
        status = snd_pcm_set_params (device, SND_PCM_FORMAT_S16_LE, SND_PCM_ACCESS_RW_INTERLEAVED, 2, rate, 1,
                                     500000);
    std::vector<short> frames (2 * 4096);
    long got = 0;
    while (status >= 0 && got < wanted)
    {
        const auto most = std::min (4096L, wanted - got);
        status = int (snd_pcm_readi (device, frames.data(), snd_pcm_uframes_t (most)));
        got += std::max (0, status);
    }
    if (device != nullptr)
        snd_pcm_close (device);
    if (status < 0)
        return std::fprintf (stderr, "%s: %s\n", name, snd_strerror (status)), 1;
    std::printf ("%ld frames\n", got);
    return 0;
}
