#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>

/** For how long each DSP of a unit has taken none of the commands that wait for it. The DSPs share one, since whoever
    waits for a DSP may do so while its unit goes. */
class DSPPauses
{
public:
    static constexpr uint32_t kMaxDSPs = 8;

    void note (uint32_t dsp, bool hasTaken, bool hasMore)
    {
        if (! hasTaken && hasMore && m_since[dsp] != kNever)
            return;
        if (isLong (dsp))
            m_wentOn[dsp] = now();
        m_since[dsp] = hasMore ? now() : kNever;
    }

    /** Holds until the DSP goes on. */
    void giveUp (uint32_t dsp)
    {
        if (m_since[dsp] != kNever)
            m_since[dsp] = now() - kLongestMs;
    }

    /** Whether commands wait that it hasn't taken. */
    bool isUnderWay (uint32_t dsp) const { return m_since[dsp] != kNever; }

    bool isLong (uint32_t dsp) const { return hasLasted (dsp, kLongestMs); }

    /** Nobody counts on that DSP any more. */
    bool isHopeless (uint32_t dsp) const { return hasLasted (dsp, 2000); }

    /** Also for a while afterwards: programs look once a second. */
    bool wasLong (uint32_t dsp) const
    {
        constexpr int64_t shownMs = 2000;
        return isLong (dsp) || now() - m_wentOn[dsp] < shownMs;
    }

    bool anyIsLong() const
    {
        for (uint32_t dsp = 0; dsp < kMaxDSPs; ++dsp)
            if (isLong (dsp))
                return true;
        return false;
    }

private:
    static constexpr int64_t kNever = 0; // no command waits
    static constexpr int64_t kLongestMs = 600;

    bool hasLasted (uint32_t dsp, int64_t milliseconds) const
    {
        const int64_t since = m_since[dsp];
        return since != kNever && now() - since >= milliseconds;
    }

    static int64_t now()
    {
        const auto time = std::chrono::steady_clock::now().time_since_epoch();
        return std::chrono::duration_cast<std::chrono::milliseconds> (time).count();
    }

    std::atomic<int64_t> m_since[kMaxDSPs] = {};  // when
    std::atomic<int64_t> m_wentOn[kMaxDSPs] = {}; // after a long one
};
