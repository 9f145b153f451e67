#pragma once

#include "library/CZTK2DriverPlugin.h"
#include "library/SubPlugIn.h"
#include <map>

/** The parameters of a plug-in instance: what the host has written, and what of it the DSP does not know yet.

    Every word has a shadow on the host's side. Reading and writing may happen on any thread at any time;
    sending belongs to whoever drives the link.
*/
class PlugInParameters
{
public:
    ZTK2Status init (const ZTK2PluginAllocInfo* record) { return subs.init (record); }
    const SubPlugIns& layout() const { return subs; }

    /** There is a DSP, which knows nothing yet. Calls of 0 frames bring no audio that timed words could go
        with.
    */
    void connect (CZTK2DriverPlugin& newLink, uint32_t maxFrames, bool hasAudio);
    void disconnect();

    /** Forgets the audio that is under way. */
    void restartLink (uint32_t latency);

    // Value i is the word at values + i * stride.
    ZTK2Status set (uint32_t sub, ZTK2MemSpec spec, const void* values, uint32_t count, uint32_t stride,
                    bool force);
    ZTK2Status get (uint32_t sub, ZTK2MemSpec spec, void* values, uint32_t count, uint32_t stride);

    /** Lets the words of the timed block change at a frame of the next call. */
    ZTK2Status setTimed (uint32_t sub, ZTK2MemSpec spec, const void* values, uint32_t count, uint32_t stride,
                         uint32_t frame, bool force);

    ZTK2Status exclude (uint32_t sub, ZTK2MemSpec begin, ZTK2MemSpec end);
    void includeAll (uint32_t sub);

    // ---- sending ----

    /** Puts changed words into the parameter areas of the next request; false when there are none. */
    bool pack();

    /** Empties the areas. */
    void packNothing();

    /** Adds the changes that belong to the next ticks to their audio. `sent` is false when the DSP will not
        hear it: then they go out as ordinary words.
    */
    void packTimed (uint32_t ticks, bool sent);

    /** After the DSP has lost them: everything again, in as many requests as it takes. `sent`: there is
        something in the areas for the next one.
    */
    ZTK2Status resendAll (bool& sent);

    // ---- what plug-ins write, for whoever wants to look at it ----

    static void setCapturing (bool on) { sCaptureCoefs = on; }
    uint32_t* copyCaptured();

private:
    /** Words that change with one tick. */
    struct TimedWords
    {
        uint64_t changed = 0;
        uint32_t values[64];
    };
    class Resend;

    ZTK2PlugInMemInfo* _getMemInfo (uint32_t sub, ZTK2MemSpec spec, uint32_t count);
    void capture (ZTK2MemSpec spec, const void* values, uint32_t count, uint32_t stride);
    bool sendsTimed (uint32_t sub, ZTK2MemSpec spec) const
    {
        return ! ticks.empty() && subs.isTimed (sub, spec);
    }

    SubPlugIns subs;
    ZT::CStaticMutex mutex; // everything below, and the shadows except for reading them
    CZTK2DriverPlugin* link = nullptr;
    uint32_t areaWords = 0; // that one request may carry for a sub-plug-in
    uint32_t maxFrames = 0;
    uint32_t carriedFrames = 0;    // of the last call, which the next one begins with
    std::vector<TimedWords> ticks; // a ring
    size_t firstTick = 0;

    static std::atomic<bool> sCaptureCoefs;
    std::map<ZTK2MemSpec, std::vector<uint32_t>> captured;
};
