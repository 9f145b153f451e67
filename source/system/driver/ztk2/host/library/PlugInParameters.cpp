/*
 * Keeps a shadow of every parameter word and carries changes to the DSP. set() puts a word into
 * the shadow and marks it for pack(), while setTimed() files it in a ring of ticks that
 * packTimed() empties in step with the audio. get() answers from the shadow, or from the DSP's
 * report for words in a readback region. connect() has to come before pack(), packTimed(),
 * restartLink() and resendAll(), which use the link without a test. resendAll() fills a fresh DSP
 * memory from the shadow.
 */
#include "library/PlugInParameters.h"

#include "library/DebugOutput.h"
#include <cstdlib>
#include <cstring>

// One switch for all instances; the captured words themselves are kept by each instance.
std::atomic<bool> PlugInParameters::sCaptureCoefs{ false };

namespace
{
using Lock = ZT::StLock<ZT::CStaticMutex>;

// Programs hand over integers and floats alike.
uint32_t wordAt (const void* values, uint64_t index)
{
    // Copied bytewise because reading a float through an integer pointer is not allowed in C++.
    uint32_t word;
    std::memcpy (&word, static_cast<const char*> (values) + index * sizeof (word), sizeof (word));
    return word;
}

void setWordAt (void* values, uint64_t index, uint32_t word)
{
    std::memcpy (static_cast<char*> (values) + index * sizeof (word), &word, sizeof (word));
}
} // namespace

void PlugInParameters::connect (CZTK2DriverPlugin& newLink, uint32_t newMaxFrames, bool hasAudio)
{
    constexpr uint32_t oneMessage = 8;
    const Lock lock (mutex);
    link = &newLink;
    maxFrames = newMaxFrames;
    // Two words for each frame within bounds: 64 frames give 128 words, 2 frames are raised to 8,
    // and from 512 frames on it stays at 1024, unless kParameterWords is lower.
    areaWords = std::clamp (2 * std::min (maxFrames, 512u), oneMessage, CZTK2DriverPlugin::kParameterWords);
    // Carried frames are fewer than a tick and `frame` is below maxFrames, so the tick number
    // computed in setTimed() is at most maxFrames / kTickSize + 1. The 2 extra places keep two
    // ticks of one call from sharing a slot.
    if (subs.hasTimedBlock() && hasAudio)
        ticks.resize (maxFrames / CZTK2DriverPlugin::kTickSize + 2); // a call may begin and end within a tick
    // The new link has seen none of the words, so every one is due again.
    for (SubPlugIn& sub : subs.all)
        for (ZTK2PlugInMemInfo& block : sub.blocks)
            block.markAllDirty();
}

void PlugInParameters::disconnect()
{
    const Lock lock (mutex);
    link = nullptr;
    // An empty ring makes setTimed() fall back to set(). Timed words still waiting are not lost,
    // as the shadow already holds them and connect() marks everything dirty.
    ticks.clear();
    // The next ring may have another size, in which an old index could lie outside.
    firstTick = 0;
    carriedFrames = 0;
}

void PlugInParameters::restartLink (uint32_t latency)
{
    const Lock lock (mutex); // nobody may look at the readback
    link->InitializeDataBuffers (latency);
    carriedFrames = 0;
}

/** Null, and a line for the developer, when the host cannot reach all of the words. */
ZTK2PlugInMemInfo* PlugInParameters::_getMemInfo (uint32_t sub, ZTK2MemSpec spec, uint32_t count)
{
    ZTK2PlugInMemInfo* const info = sub < subs.all.size() ? subs.all[sub].findBlock (spec, count) : nullptr;
    if (info == nullptr)
        ZTK2DebugPrint ("CZTK2PlugIn error. Set or get request for invalid parameter: subPlug %d, block %d, "
                        "offset %d, count %d\n",
                        int (sub), int (ZTK2MemSpecBlock (spec)), int (ZTK2MemSpecOffset (spec)),
                        int (count));
    return info;
}

// ---- reading and writing ----

ZTK2Status PlugInParameters::set (uint32_t sub, ZTK2MemSpec spec, const void* values, uint32_t count,
                                  uint32_t stride, bool force)
{
    // The mutex must be recursive: set() and setTimed() call each other with the lock held.
    const Lock lock (mutex);
    capture (spec, values, count, stride);
    // Words of the timed block take the same route as timed ones, at frame 0, so that they keep
    // their order with them. sendsTimed() must be false while `ticks` is empty, or the two
    // functions would call each other without end.
    if (sendsTimed (sub, spec))
        return setTimed (sub, spec, values, count, stride, 0, force);
    ZTK2PlugInMemInfo* const info = _getMemInfo (sub, spec, count);
    if (info == nullptr)
        return kZTK2ErrInvalidParameter;
    for (uint32_t i = 0; i < count; ++i)
    {
        const uint32_t offset = ZTK2MemSpecOffset (spec) + i;
        const uint32_t value = wordAt (values, uint64_t (i) * stride);
        // An unchanged word costs no room in the next request unless the caller insists.
        if (force || value != info->shadow[offset])
            info->set (offset, value);
    }
    return kZTK2OK;
}

ZTK2Status PlugInParameters::setTimed (uint32_t sub, ZTK2MemSpec spec, const void* values, uint32_t count,
                                       uint32_t stride, uint32_t frame, bool force)
{
    const Lock lock (mutex);
    ZTK2PlugInMemInfo* const info = _getMemInfo (sub, spec, count);
    if (info == nullptr || ! subs.isTimed (sub, spec))
        return kZTK2ErrInvalidParameter;
    // This test comes before the one on `frame`, so without audio any frame number is accepted and
    // ignored.
    if (ticks.empty()) // there is no audio to go with
        return set (sub, spec, values, count, stride, force);
    if (frame >= maxFrames)
        return kZTK2ErrInvalidParameter;

    // The frame is counted from the start of the tick that the last call left unfinished. If a
    // tick had 64 frames, 40 carried ones and frame 30 would give 70 / 64, the second tick.
    const uint32_t tick = (carriedFrames + frame) / CZTK2DriverPlugin::kTickSize;
    TimedWords& words = ticks[(firstTick + tick) % ticks.size()];
    for (uint32_t i = 0; i < count; ++i)
    {
        const uint32_t offset = ZTK2MemSpecOffset (spec) + i;
        const uint32_t value = wordAt (values, uint64_t (i) * stride);
        // The shadow holds the word set last for any tick, whether or not it has been sent yet.
        if (! force && value == info->shadow[offset])
            continue;
        info->shadow[offset] = value;
        // A second change within the same tick replaces the first; the DSP sees one value for each
        // word and tick.
        words.values[offset] = value;
        // One bit for each word, so the offsets of a timed block must stay below 64.
        words.changed |= uint64_t (1) << offset;
    }
    return kZTK2OK;
}

ZTK2Status PlugInParameters::get (uint32_t sub, ZTK2MemSpec spec, void* values, uint32_t count,
                                  uint32_t stride)
{
    const ZTK2PlugInMemInfo* const info = _getMemInfo (sub, spec, count);
    if (info == nullptr)
        return kZTK2ErrInvalidParameter;
    const uint32_t first = ZTK2MemSpecOffset (spec);
    if (info->regions.empty())
    {
        for (uint32_t i = 0; i < count; ++i)
            setWordAt (values, uint64_t (i) * stride, info->shadow[first + i]);
        return kZTK2OK;
    }

    const Lock lock (mutex);
    std::vector<uint32_t>& readback = subs.all[sub].readback;
    // The report is fetched at most once for a call, and only when a word needs it, so all
    // readback words of one call come from the same report.
    bool isUpdated = false;
    for (uint32_t i = 0; i < count; ++i)
    {
        const auto* const region = info->findRegion (first + i);
        uint32_t value = info->shadow[first + i];
        if (region != nullptr)
        {
            if (! isUpdated)
            {
                const ZTK2Status status =
                    link != nullptr ? link->CopyReadbackData (readback.data(), sub) : kZTK2ErrNoReadback;
                // With nothing new the words of the last report still hold.
                if (ZTFAILED (status) && status != kZTK2ErrNoNewReadback)
                {
                    // The word that could not be read becomes 0; those before it are already
                    // filled in, and those after it stay as the caller left them.
                    setWordAt (values, uint64_t (i) * stride, 0);
                    return status;
                }
                isUpdated = true;
            }
            // A region packs its words into the report: if it starts at word 8 and lies at
            // position 20, word 10 is found at 22.
            value = readback[region->position + first + i - region->first];
        }
        setWordAt (values, uint64_t (i) * stride, value);
    }
    return kZTK2OK;
}

ZTK2Status PlugInParameters::exclude (uint32_t sub, ZTK2MemSpec begin, ZTK2MemSpec end)
{
    const Lock lock (mutex);
    // An unknown sub-plug-in counts as an invalid range, so it is printed below as well.
    const ZTK2Status status =
        sub < subs.all.size() ? subs.all[sub].exclude (begin, end) : kZTK2ErrInvalidRange;
    if (status == kZTK2ErrInvalidRange)
        ZTK2DebugPrint ("CZTK2PlugIn error. Invalid exclusion range: beginMemSpec 0x%x, endMemSpec 0x%x\n",
                        begin, end);
    return status;
}

void PlugInParameters::includeAll (uint32_t sub)
{
    const Lock lock (mutex);
    if (sub < subs.all.size())
        subs.all[sub].excluded = {};
}

// ---- sending ----

bool PlugInParameters::pack()
{
    const Lock lock (mutex);
    bool hasWords = false;
    for (uint32_t sub = 0; sub < subs.all.size(); ++sub)
    {
        ParameterArea area (link->ParamBuffer (sub), areaWords);
        subs.all[sub].pack (area);
        // Needed even for an empty area, where the words of an earlier request might still stand.
        area.end();
        hasWords = hasWords || ! area.isEmpty();
    }
    return hasWords;
}

// A 0 in the first word ends the area at once, so the DSP reads no message from it.
void PlugInParameters::packNothing()
{
    for (uint32_t sub = 0; sub < subs.all.size(); ++sub)
        link->ParamBuffer (sub)[0] = 0;
}

void PlugInParameters::packTimed (uint32_t numTicks, bool sent)
{
    const Lock lock (mutex);
    // setTimed() counts from here until the next call. It comes before the test for an empty ring,
    // so the number is right in either case.
    carriedFrames = link->BufferedFrames() % CZTK2DriverPlugin::kTickSize;
    if (ticks.empty())
        return;

    SubPlugIn& sub = subs.all[subs.timedSub];
    const ZTK2MemSpec block = ZTK2MakeMemSpec (sub.info.firstBlock + subs.timedBlock, 0);
    // Takes the oldest ticks from the ring, one for each tick of the link. Whether or not they are
    // sent, their slots end up empty and can be used again.
    for (uint32_t tick = 0; tick < numTicks; ++tick)
    {
        TimedWords& words = ticks[firstTick];
        ParameterArea area (link->TimedParameters (tick), CZTK2DriverPlugin::kTimedWords);
        // Clears the lowest set bit each time, so the offsets rise and addWord() can extend its
        // message. Bits 2 and 4 give offset 2, then offset 4 with one word left out.
        for (; words.changed != 0; words.changed &= words.changed - 1)
        {
            const auto offset = uint32_t (__builtin_ctzll (words.changed));
            // Unsent words become ordinary changes for a later pack(). They take the value of the
            // shadow, not that of the tick, so an older tick cannot bring back a value that a
            // later one replaced.
            if (! sent)
                sub.blocks[subs.timedBlock].set (offset, sub.blocks[subs.timedBlock].shadow[offset]);
            else
                area.addWord (block + offset, words.values[offset]);
        }
        area.end();
        firstTick = (firstTick + 1) % ticks.size();
    }
}

/** Writes one sub-plug-in's words after the other, and sends the areas when one is full. */
class PlugInParameters::Resend
{
public:
    // All areas are emptied first, since the first flush() sends them together and must not carry
    // old words of sub-plug-ins whose turn has not come.
    explicit Resend (PlugInParameters& p) : parameters (p), link (*p.link) { parameters.packNothing(); }

    ZTK2Status sendSub (uint32_t index)
    {
        sub = index;
        area = newArea();
        const SubPlugIn& plugIn = parameters.subs.all[sub];
        ZTK2Status status = kZTK2OK;
        for (uint32_t b = 0; b < plugIn.blocks.size() && ZTSUCCEEDED (status); ++b)
            status = sendBlock (plugIn, b);
        area.end();
        // Remembers that words wait in some area, this one or that of an earlier sub-plug-in.
        hasWords = hasWords || ! area.isEmpty();
        return status;
    }

    bool hasWords = false;

private:
    // Uses the full size, not the smaller areaWords of pack(), because here everything has to go
    // across.
    ParameterArea newArea() const { return { link.ParamBuffer (sub), CZTK2DriverPlugin::kParameterWords }; }

    ZTK2Status sendBlock (const SubPlugIn& plugIn, uint32_t b)
    {
        const auto& shadow = plugIn.blocks[b].shadow;
        const SubPlugIn::Range& excluded = plugIn.excluded;
        if (excluded.block != b)
            return sendRuns (ZTK2MakeMemSpec (b, 0), shadow.begin(), shadow.end());

        // The DSP gets back what it had when the range was set.
        const auto& copy = plugIn.blocks[b].copy;
        // `last` belongs to the range. With first 4 and last 6, words 0 to 3 come from the shadow,
        // 4 to 6 from the copy, and the rest from 7 on from the shadow.
        const auto begin = ptrdiff_t (excluded.first), end = ptrdiff_t (excluded.last) + 1;
        ZTK2Status status = sendRuns (ZTK2MakeMemSpec (b, 0), shadow.begin(), shadow.begin() + begin);
        if (ZTSUCCEEDED (status))
            status = sendRuns (ZTK2MakeMemSpec (b, excluded.first), copy.begin() + begin, copy.begin() + end);
        if (ZTSUCCEEDED (status))
            status = sendRuns (ZTK2MakeMemSpec (b, excluded.last + 1), shadow.begin() + end, shadow.end());
        return status;
    }

    /** A fresh DSP memory holds zeros, so only the others are worth a word. */
    template <class Values>
    ZTK2Status sendRuns (ZTK2MemSpec spec, Values begin, Values end)
    {
        const auto isSet = [] (uint32_t word) { return word != 0; };
        // The words 0, 5, 6, 0, 7 become two arrays: two words at offset 1 and one at offset 4.
        for (Values run = std::find_if (begin, end, isSet); run != end;)
        {
            const Values runEnd = std::find_if_not (run, end, isSet);
            while (run != runEnd)
            {
                // Takes as much of the run as fits. The rest follows with its own address, in a
                // new area if need be.
                const uint32_t added =
                    area.addArray (spec + uint32_t (run - begin), run, uint32_t (runEnd - run));
                run += added;
                // Nothing fitted, so the area is sent and the same words are tried again. This
                // ends only because an empty area has room for at least one value.
                if (added == 0)
                    if (const ZTK2Status status = flush(); ZTFAILED (status))
                        return status;
            }
            run = std::find_if (runEnd, end, isSet);
        }
        return kZTK2OK;
    }

    ZTK2Status flush()
    {
        area.end();
        const ZTK2Status status = link.Process (0, true, false, 0);
        // The words of all sub-plug-ins have just gone out, so their areas are emptied lest the
        // next request repeat them. That is also why hasWords starts again at false.
        parameters.packNothing();
        area = newArea();
        hasWords = false;
        return status;
    }

    PlugInParameters& parameters;
    CZTK2DriverPlugin& link;
    uint32_t sub = 0;
    ParameterArea area{ nullptr, 0 };
};

ZTK2Status PlugInParameters::resendAll (bool& sent)
{
    const Lock lock (mutex);
    Resend resend (*this);
    ZTK2Status status = kZTK2OK;
    for (uint32_t sub = 0; sub < subs.all.size() && ZTSUCCEEDED (status); ++sub)
        status = resend.sendSub (sub);
    // True means that the last words still wait in the areas and the caller has to send them; only
    // full areas have gone out by now.
    sent = resend.hasWords;
    return status;
}

// ---- capturing ----

void PlugInParameters::capture (ZTK2MemSpec spec, const void* values, uint32_t count, uint32_t stride)
{
    if (! sCaptureCoefs)
        return;
    // The first write to an address wins: later ones find the entry there and add nothing. An
    // array is kept whole under the address of its first word.
    const auto [entry, isNew] = captured.try_emplace (spec);
    for (uint32_t i = 0; i < count && isNew; ++i)
        entry->second.push_back (wordAt (values, uint64_t (i) * stride));
}

uint32_t* PlugInParameters::copyCaptured()
{
    const Lock lock (mutex);
    size_t count = 0;
    for (const auto& entry : captured)
        count += entry.second.size();
    // One word for the count and two for each value, so 3 captured words take 7. It comes from
    // malloc, and the caller has to release it with free; nothing captured and no memory both give
    // null.
    auto* const copy =
        count > 0 ? static_cast<uint32_t*> (std::malloc ((1 + 2 * count) * sizeof (uint32_t))) : nullptr;
    if (copy == nullptr)
        return nullptr;
    uint32_t* next = copy;
    *next++ = uint32_t (count);
    for (const auto& [spec, values] : captured)
        for (const uint32_t value : values)
        {
            *next++ = spec;
            *next++ = value;
        }
    return copy;
}
