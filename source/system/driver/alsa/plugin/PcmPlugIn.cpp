/*
 * Lets ALSA programs play to and record from the interface through an ioplug. PcmPlugIn::open
 * makes the stream, registers the table of callbacks and limits what a program may choose;
 * hw_params then allocates the ring and sw_params brings the thresholds. While it runs, transfer
 * copies between the program's buffer and the ring, pointer tells how far the sound has come and
 * finds xruns, and prepareWaiting sets the position at which a sleeping program wakes. Positions
 * are frames, compared with ALSA's appl_ptr.
 */
#include "../stream/ProgramSound.h"

#include <algorithm>
#include <alsa/asoundlib.h>
#include <alsa/pcm_external.h>
#include <cerrno>
#include <cstring>
#include <poll.h>

/** ALSA's view of a ProgramStream. ALSA calls one function at a time, except for the polling ones. */
namespace
{
constexpr unsigned int kFormats[] = { SND_PCM_FORMAT_FLOAT_LE, SND_PCM_FORMAT_S32_LE };
constexpr unsigned int kAccesses[] = { SND_PCM_ACCESS_MMAP_INTERLEAVED, SND_PCM_ACCESS_MMAP_NONINTERLEAVED,
                                       SND_PCM_ACCESS_RW_INTERLEAVED, SND_PCM_ACCESS_RW_NONINTERLEAVED };
// Holds for both formats above; the byte limits and the test for interleaved buffers rely on it. A
// format of another size would need changes there.
constexpr unsigned int kBytesPerSample = 4;
constexpr unsigned int kSmallestPeriod = 32; // frames
constexpr float kFullScale = 2147483648.0f;  // 2^31

// 0.5 becomes 1073741824 and -1.5 is held at -2147483648. Full scale itself has no positive
// integer of 32 bits, so 1.0 and anything above become 0x7FFFFFFF.
int32_t toInteger (float sample)
{
    // 2^31 - 128, the nearest float below 2^31: floats have 24 significant bits.
    constexpr float largestBelow = 2147483520.0f;
    const float scaled = sample * kFullScale;
    return scaled >= kFullScale ? 0x7FFFFFFF
                                : int32_t (std::max (std::min (scaled, largestBelow), -kFullScale));
}

/** A channel of the program's buffer, or all of them when they lie as in the ring. */
struct Samples
{
    char* first;
    size_t step; // bytes

    template <class Value>
    Value& at (size_t index) const
    {
        return *reinterpret_cast<Value*> (first + index * step);
    }
};

// The source's step is in bytes, the target's in floats. When both sides lie without gaps, the
// plain loop does it; otherwise each side goes by its own step, so that channel 1 of a stereo
// ring, begun at ring + 1 with a step of 2, fills every other float.
template <class Value, class Convert>
void copyFrom (const Samples& source, float* target, size_t targetStep, size_t count, Convert convert)
{
    if (source.step == sizeof (Value) && targetStep == 1)
        for (size_t i = 0; i < count; ++i)
            target[i] = convert (reinterpret_cast<const Value*> (source.first)[i]);
    else
        for (size_t i = 0; i < count; ++i)
            target[i * targetStep] = convert (source.at<Value> (i));
}

// The way back, for recording: here the program's side is the target.
template <class Value, class Convert>
void copyTo (const Samples& target, const float* source, size_t sourceStep, size_t count, Convert convert)
{
    if (target.step == sizeof (Value) && sourceStep == 1)
        for (size_t i = 0; i < count; ++i)
            reinterpret_cast<Value*> (target.first)[i] = convert (source[i]);
    else
        for (size_t i = 0; i < count; ++i)
            target.at<Value> (i) = convert (source[i * sourceStep]);
}

// One open PCM. It belongs to ALSA once open() has succeeded, and the close callback deletes it.
class PcmPlugIn
{
public:
    static int open (snd_pcm_t** pcm, const char* name, snd_pcm_stream_t direction, int mode);

private:
    explicit PcmPlugIn (std::unique_ptr<ProgramStream> openedStream) : stream (std::move (openedStream)) {}

    static PcmPlugIn& of (snd_pcm_ioplug_t* io) { return *static_cast<PcmPlugIn*> (io->private_data); }
    bool isPlaying() const { return io.stream == SND_PCM_STREAM_PLAYBACK; }

    int setConstraints();
    int allocate();
    snd_pcm_sframes_t pointer();
    snd_pcm_uframes_t available() const;
    snd_pcm_sframes_t transfer (const snd_pcm_channel_area_t* areas, snd_pcm_uframes_t offset,
                                snd_pcm_uframes_t size);
    void copy (const Samples& samples, float* ring, size_t ringStep, size_t count) const;
    bool prepareWaiting();
    unsigned short events();
    snd_pcm_chmap_t* channelMap (unsigned int numChannels);
    snd_pcm_chmap_query_t** channelMaps();

    static const snd_pcm_ioplug_callback_t callbacks;

    // Must stay above the sound, which is built from it and has to be destroyed first.
    const std::unique_ptr<ProgramStream> stream;
    ProgramSound sound{ *stream };
    // ALSA keeps a pointer to this member and the callbacks get it back, so the object must not
    // move.
    snd_pcm_ioplug_t io{};
    // Set by sw_params. Until then a boundary of 0 means that positions are not wrapped.
    snd_pcm_uframes_t boundary = 0, availMin = 1, stopThreshold = 0;
};

// Tells ALSA which settings a program may choose. The rate is fixed to the one the stream has now.
// It needs a PCM that snd_pcm_ioplug_create has made, and the first error ends the work.
int PcmPlugIn::setConstraints()
{
    const ZTK2AudioFormat format = stream->format();
    const unsigned int numChannels = format.numChannels[isPlaying() ? 0 : 1];
    if (format.sampleRate == 0 || numChannels == 0)
        return -ENODEV;
    // Of a mono file both loudspeakers get their share; a recording of one channel is input 1.
    const unsigned int fewestChannels = isPlaying() ? std::min (2u, numChannels) : 1;
    // 4 MiB. A period may take half of it, so that two always fit. At the lower end, stereo
    // playback has periods of 32 * 2 * 4 = 256 bytes and a buffer of 512.
    constexpr unsigned int largestBuffer = 4u << 20;
    const struct
    {
        int parameter;
        unsigned int least, most;
    } ranges[] = { { SND_PCM_IOPLUG_HW_CHANNELS, fewestChannels, numChannels },
                   { SND_PCM_IOPLUG_HW_RATE, format.sampleRate, format.sampleRate },
                   { SND_PCM_IOPLUG_HW_PERIOD_BYTES, kSmallestPeriod * fewestChannels * kBytesPerSample,
                     largestBuffer / 2 },
                   { SND_PCM_IOPLUG_HW_BUFFER_BYTES, 2 * kSmallestPeriod * fewestChannels * kBytesPerSample,
                     largestBuffer },
                   { SND_PCM_IOPLUG_HW_PERIODS, 2, 1024 } };
    int error =
        snd_pcm_ioplug_set_param_list (&io, SND_PCM_IOPLUG_HW_ACCESS, std::size (kAccesses), kAccesses);
    if (error >= 0)
        error = snd_pcm_ioplug_set_param_list (&io, SND_PCM_IOPLUG_HW_FORMAT, std::size (kFormats), kFormats);
    for (const auto& range : ranges)
        if (error >= 0)
            error = snd_pcm_ioplug_set_param_minmax (&io, range.parameter, range.least, range.most);
    return error;
}

// Makes the ring for the settings that ALSA has put into io. It is used by hw_params, and by
// prepare when the stream's rate has changed.
int PcmPlugIn::allocate()
{
    return sound.allocate (io.rate, io.channels, uint32_t (io.period_size), uint32_t (io.buffer_size))
               ? 0
               : -ENODEV;
}

// ---- positions ----

/** As ALSA counts it: what can be written, or read. */
snd_pcm_uframes_t PcmPlugIn::available() const
{
    const auto passed = snd_pcm_uframes_t (sound.position());
    // Playing with a buffer of 1024, 1500 written and 1000 passed leaves 1000 + 1024 - 1500 = 524
    // frames free; recording with 1500 passed and 1000 read leaves 500 to read. The signed type
    // lets a program that is ahead come out below zero, and so as 0 rather than as a huge number.
    const auto used =
        snd_pcm_sframes_t (isPlaying() ? passed + io.buffer_size - io.appl_ptr : passed - io.appl_ptr);
    return snd_pcm_uframes_t (std::max<snd_pcm_sframes_t> (used, 0));
}

// Besides the position it gives the verdict on the stream: -EPIPE makes ALSA report an xrun.
// Outside running and draining nothing is judged.
snd_pcm_sframes_t PcmPlugIn::pointer()
{
    // Wrapped at the boundary, not at the buffer's size, as the flag set in open() promises.
    const auto position = snd_pcm_sframes_t (boundary != 0 ? sound.position() % boundary : sound.position());
    if (io.state != SND_PCM_STATE_RUNNING && io.state != SND_PCM_STATE_DRAINING)
        return position;
    switch (stream->state())
    {
        case ProgramStream::kGone:
            // The state carries the news, not the result; events() looks at it after calling this.
            snd_pcm_ioplug_set_state (&io, SND_PCM_STATE_DISCONNECTED);
            return position;
        case ProgramStream::kInterrupted:
            return -EPIPE;
        case ProgramStream::kStarved:
            // A stop threshold above the buffer's size is how a program asks to go on through
            // gaps. While draining, running dry is expected and no error.
            return io.state == SND_PCM_STATE_RUNNING && stopThreshold <= io.buffer_size ? -EPIPE : position;
        case ProgramStream::kFine:
            break;
    }
    // With threshold and buffer both 1024, playback stops when all 1024 frames are free, which
    // means that nothing written is left.
    return io.state == SND_PCM_STATE_RUNNING && available() >= stopThreshold ? -EPIPE : position;
}

// ---- samples ----

void PcmPlugIn::copy (const Samples& samples, float* ring, size_t ringStep, size_t count) const
{
    const auto asItIs = [] (float sample) { return sample; };
    // Divides by 2^31, so the lowest integer becomes exactly -1.0.
    const auto toFloat = [] (int32_t sample) { return float (sample) / kFullScale; };
    // Anything else is S32, since setConstraints allows only these two.
    const bool isFloat = io.format == SND_PCM_FORMAT_FLOAT_LE;
    if (isPlaying())
        isFloat ? copyFrom<float> (samples, ring, ringStep, count, asItIs)
                : copyFrom<int32_t> (samples, ring, ringStep, count, toFloat);
    else
        isFloat ? copyTo<float> (samples, ring, ringStep, count, asItIs)
                : copyTo<int32_t> (samples, ring, ringStep, count, toInteger);
}

// Copies between the program's buffer, from the given offset, and the ring, from appl_ptr. The two
// wrap at different places, so they are addressed separately.
snd_pcm_sframes_t PcmPlugIn::transfer (const snd_pcm_channel_area_t* areas, snd_pcm_uframes_t offset,
                                       snd_pcm_uframes_t size)
{
    const size_t numChannels = io.channels;
    const auto samplesOf = [&] (size_t channel, size_t frame)
    {
        const snd_pcm_channel_area_t& area = areas[channel];
        // ALSA gives first and step in bits. For channel 1 of interleaved stereo, first is 32 and
        // step 64, so frame 10 lies (32 + 640) / 8 = 84 bytes in.
        return Samples{ static_cast<char*> (area.addr) + (area.first + (offset + frame) * area.step) / 8,
                        area.step / 8 };
    };
    // True when the buffer lies as the ring does: one address, channels 32 bits apart, frames
    // without gaps. Then all channels are copied in one run, otherwise one by one.
    bool isInterleaved = true;
    for (size_t channel = 0; channel < numChannels; ++channel)
        isInterleaved &= areas[channel].addr == areas[0].addr && areas[channel].step == numChannels * 32
                         && areas[channel].first == areas[0].first + channel * 32;

    for (size_t done = 0; done < size;)
    {
        auto count = uint32_t (size - done);
        // The loop goes on by what count holds after this call, so if fewer frames are given than
        // were asked for, the next round takes the rest.
        float* const ring = sound.frames (io.appl_ptr + done, count);
        if (isInterleaved)
            copy ({ samplesOf (0, done).first, kBytesPerSample }, ring, 1, count * numChannels);
        else
            for (size_t channel = 0; channel < numChannels; ++channel)
                copy (samplesOf (channel, done), ring + channel, numChannels, count);
        done += count;
    }
    // Comes after the copying, so that the end never covers frames not yet written. ALSA moves
    // appl_ptr on only after the return, hence the added size.
    if (isPlaying())
        sound.setEnd (io.appl_ptr + size, false);
    return snd_pcm_sframes_t (size);
}

// ---- waiting ----

/** True when there is nothing to wait for; else the descriptor becomes readable in time. */
bool PcmPlugIn::prepareWaiting()
{
    const bool isDraining = io.state == SND_PCM_STATE_DRAINING;
    // Tells the sound that nothing will follow what has been written.
    if (isDraining && isPlaying())
        sound.setEnd (io.appl_ptr, true);
    const snd_pcm_uframes_t used = isPlaying() ? io.appl_ptr - io.buffer_size : io.appl_ptr;
    // The position at which availMin frames are ready. Playing with a buffer of 1024, 1500 written
    // and an availMin of 256, that is 1500 - 1024 + 256 = 732. Draining waits for appl_ptr itself,
    // where the last written frame has passed.
    const auto wanted = isDraining ? snd_pcm_sframes_t (io.appl_ptr) : snd_pcm_sframes_t (used + availMin);
    // Early in playback the wanted position lies below zero, such as 0 - 1024 + 256 = -768. The
    // wake-up is then set to 0, while the comparison below keeps the sign and finds nothing to
    // wait for.
    sound.wakeAt (uint64_t (std::max<snd_pcm_sframes_t> (wanted, 0)));
    // The position is read after the wake-up is set, so one that is reached in between is noticed
    // here.
    return wanted <= snd_pcm_sframes_t (sound.position());
}

// Turns a wake-up of the descriptor into what the program polls for. The descriptor only ever
// becomes readable, even when playing, so POLLOUT has to be made here.
unsigned short PcmPlugIn::events()
{
    const unsigned short ready = isPlaying() ? POLLOUT : POLLIN;
    const bool isRunning = io.state == SND_PCM_STATE_RUNNING || io.state == SND_PCM_STATE_DRAINING;
    // Called for its verdict, as a program that only polls would otherwise not hear of an xrun.
    if (isRunning && pointer() < 0)
        snd_pcm_ioplug_set_state (&io, SND_PCM_STATE_XRUN);
    if (io.state == SND_PCM_STATE_XRUN || io.state == SND_PCM_STATE_DISCONNECTED)
        return ready | POLLERR;
    // With 0 the program sleeps on, and the wake-up has just been set anew for it.
    return prepareWaiting() ? ready : 0;
}

// ---- names of channels ----

snd_pcm_chmap_t* PcmPlugIn::channelMap (unsigned int numChannels)
{
    const struct
    {
        // Compared letter for letter, with both spaces.
        const char* name;
        unsigned int position;
    } known[] = { { "MON  L", SND_CHMAP_FL }, { "MON  R", SND_CHMAP_FR } };
    // The map is a count followed by one position for each channel, hence the one more. It comes
    // from calloc because whoever receives it releases it with free.
    auto* const map = static_cast<snd_pcm_chmap_t*> (std::calloc (numChannels + 1, sizeof (unsigned int)));
    if (map == nullptr)
        return nullptr;
    map->channels = numChannels;
    for (unsigned int channel = 0; channel < numChannels; ++channel)
    {
        map->pos[channel] = SND_CHMAP_UNKNOWN;
        const std::string name = stream->channelName (channel);
        // A position is given once: a second channel of the same name stays unknown.
        for (const auto& entry : known)
            if (name == entry.name && std::count (map->pos, map->pos + channel, entry.position) == 0)
                map->pos[channel] = entry.position;
    }
    return map;
}

// Answers with a list of one map that covers all channels of the stream, not just those the
// program has chosen.
snd_pcm_chmap_query_t** PcmPlugIn::channelMaps()
{
    const unsigned int numChannels = stream->format().numChannels[isPlaying() ? 0 : 1];
    snd_pcm_chmap_t* const map = channelMap (numChannels);
    // The second pointer stays null and ends the list.
    auto** const maps = static_cast<snd_pcm_chmap_query_t**> (std::calloc (2, sizeof (void*)));
    // Two more than the channels: the type and the count come before the positions.
    auto* const entry =
        static_cast<snd_pcm_chmap_query_t*> (std::calloc (numChannels + 2, sizeof (unsigned int)));
    if (map != nullptr && maps != nullptr && entry != nullptr)
    {
        // The program can't rearrange the channels.
        entry->type = SND_CHMAP_TYPE_FIXED;
        entry->map.channels = numChannels;
        std::copy_n (map->pos, numChannels, entry->map.pos);
        maps[0] = entry;
        std::free (map);
        return maps;
    }
    // Reached when any of the three could not be allocated; free does nothing with a null pointer.
    std::free (map);
    std::free (maps);
    std::free (entry);
    return nullptr;
}

// ---- ALSA's table ----

const snd_pcm_ioplug_callback_t PcmPlugIn::callbacks = []
{
    // Lambdas without captures turn into the plain function pointers ALSA wants, and each finds
    // its object through of().
    snd_pcm_ioplug_callback_t table{};
    table.start = [] (snd_pcm_ioplug_t* io)
    {
        of (io).stream->start();
        // Sets the first wake-up, now that the state and the position count.
        of (io).prepareWaiting();
        return 0;
    };
    table.stop = [] (snd_pcm_ioplug_t* io)
    {
        of (io).stream->stop();
        return 0;
    };
    table.pointer = [] (snd_pcm_ioplug_t* io) { return of (io).pointer(); };
    table.transfer = [] (snd_pcm_ioplug_t* io, const snd_pcm_channel_area_t* areas, snd_pcm_uframes_t offset,
                         snd_pcm_uframes_t size) { return of (io).transfer (areas, offset, size); };
    table.close = [] (snd_pcm_ioplug_t* io)
    {
        // The io lies within the object and is gone afterwards.
        delete &of (io);
        return 0;
    };
    table.hw_params = [] (snd_pcm_ioplug_t* io, snd_pcm_hw_params_t*) { return of (io).allocate(); };
    table.hw_free = [] (snd_pcm_ioplug_t* io)
    {
        of (io).stream->release();
        return 0;
    };
    // Copies what pointer() and prepareWaiting() need. It has to come before the start: with a
    // stop threshold still at 0, any running stream would count as an xrun.
    table.sw_params = [] (snd_pcm_ioplug_t* io, snd_pcm_sw_params_t* parameters)
    {
        PcmPlugIn& self = of (io);
        snd_pcm_sw_params_get_boundary (parameters, &self.boundary);
        snd_pcm_sw_params_get_avail_min (parameters, &self.availMin);
        snd_pcm_sw_params_get_stop_threshold (parameters, &self.stopThreshold);
        return 0;
    };
    table.prepare = [] (snd_pcm_ioplug_t* io)
    {
        PcmPlugIn& self = of (io);
        const ZTK2AudioFormat format = self.stream->format();
        // A rate of 0 stands for a device that can't be used now, as in setConstraints.
        if (format.sampleRate == 0)
            return -ENODEV;
        // The mixer's rate has changed: the program goes on at its own, until it asks for another one.
        if (format.sampleRate != self.stream->sampleRate())
        {
            self.setConstraints();
            if (const int error = self.allocate(); error < 0)
                return error;
        }
        self.sound.prepare();
        // Comes after the sound has been prepared, because it compares with the sound's position.
        self.prepareWaiting();
        return 0;
    };
    table.poll_revents = [] (snd_pcm_ioplug_t* io, pollfd*, unsigned int, unsigned short* events)
    {
        *events = of (io).events();
        return 0;
    };
    // Frames between the program and the device, with the stream's own latency on top. 1500
    // written, 1000 passed and a latency of 64 make 564.
    table.delay = [] (snd_pcm_ioplug_t* io, snd_pcm_sframes_t* delay)
    {
        const auto passed = snd_pcm_sframes_t (of (io).sound.position());
        const auto written = snd_pcm_sframes_t (io->appl_ptr);
        *delay = (of (io).isPlaying() ? written - passed : passed - written)
                 + snd_pcm_sframes_t (of (io).stream->latency());
        return 0;
    };
    table.query_chmaps = [] (snd_pcm_ioplug_t* io) { return of (io).channelMaps(); };
    // Unlike the query above, this covers only the channels in use.
    table.get_chmap = [] (snd_pcm_ioplug_t* io) { return of (io).channelMap (io->channels); };
    return table;
}();

// Ownership changes hands halfway: up to snd_pcm_ioplug_create the unique_ptr cleans up after a
// failure, afterwards ALSA does, through the close callback.
int PcmPlugIn::open (snd_pcm_t** pcm, const char* name, snd_pcm_stream_t direction, int mode)
{
    auto stream = ProgramStream::open (direction == SND_PCM_STREAM_PLAYBACK ? ProgramStream::kPlay
                                                                            : ProgramStream::kRecord);
    if (stream == nullptr)
        return -ENODEV;
    std::unique_ptr<PcmPlugIn> plugIn (new PcmPlugIn (std::move (stream)));
    snd_pcm_ioplug_t& io = plugIn->io;
    io.version = SND_PCM_IOPLUG_VERSION;
    io.name = "Zentara Audio";
    // Lets pointer() count up to the boundary instead of the buffer's size, so that a full buffer
    // can be told from an empty one.
    io.flags = SND_PCM_IOPLUG_FLAG_BOUNDARY_WA;
    io.callback = &callbacks;
    io.private_data = plugIn.get();
    io.poll_fd = plugIn->stream->descriptor();
    io.poll_events = POLLIN;
    int error = snd_pcm_ioplug_create (&io, name, direction, mode);
    if (error < 0)
        return error;
    // Must happen before setConstraints can fail, since snd_pcm_ioplug_delete leads to the close
    // callback and a unique_ptr still in charge would delete the object a second time.
    PcmPlugIn* const created = plugIn.release(); // ALSA closes it from here on
    error = created->setConstraints();
    if (error < 0)
    {
        snd_pcm_ioplug_delete (&created->io);
        return error;
    }
    *pcm = created->io.pcm;
    return 0;
}
} // namespace

extern "C"
{
#pragma GCC visibility push(default)
    // ALSA looks this function up by the type "ztk2" in its configuration. Fields other than the
    // three known ones are refused, so a misspelt one is reported rather than ignored.
    SND_PCM_PLUGIN_DEFINE_FUNC (ztk2)
    {
        (void) root;
        snd_config_iterator_t i, next;
        snd_config_for_each (i, next, conf)
        {
            const char* id = nullptr;
            if (snd_config_get_id (snd_config_iterator_entry (i), &id) < 0)
                continue;
            if (std::strcmp (id, "comment") != 0 && std::strcmp (id, "type") != 0
                && std::strcmp (id, "hint") != 0)
            {
                SNDERR ("Unknown field %s", id);
                return -EINVAL;
            }
        }
        return PcmPlugIn::open (pcmp, name, stream, mode);
    }
    SND_PCM_PLUGIN_SYMBOL (ztk2)
#pragma GCC visibility pop
}
