/*
 * Keeps a ring of samples for each channel: process() writes the new input at writePosition and
 * reads the output `delay` samples behind it. Channels without a ring are copied undelayed. set()
 * only changes the state, and the next process() call acts on it.
 */
#include "library/PlugInBypass.h"

#include <algorithm>
#include <utility>

void PlugInBypass::allocate (uint32_t numChannels, uint32_t newDelay, uint32_t inputTicks)
{
    constexpr uint32_t tickSize = 64;
    delay = newDelay;
    writePosition = 0;
    // One call may bring at most 64 * (inputTicks + 1) samples, or it overwrites samples not yet
    // read. A delay of 100 with 1 input tick gives 228 words, enough for 128 samples a call.
    lines.assign (numChannels, std::vector<uint32_t> (delay + tickSize * (inputTicks + 1), 0));
}

void PlugInBypass::set (bool on)
{
    if (on && ! isOn())
        state = State::entering;
    else if (! on && isOn())
        state = state == State::on ? State::leaving : State::off;
}

bool PlugInBypass::takeLeft()
{
    const bool left = state == State::leaving;
    if (left)
        state = State::off;
    return left;
}

void PlugInBypass::process (const std::vector<const uint32_t*>& inputs, const std::vector<uint32_t*>& outputs,
                            uint32_t numSamples)
{
    // Clears what an earlier bypass left in the rings, which would otherwise be heard again.
    if (std::exchange (state, State::on) == State::entering)
        for (auto& line : lines)
            std::fill (line.begin(), line.end(), 0);

    for (size_t i = 0; i < inputs.size() && i < lines.size(); ++i)
        for (uint32_t n = 0; n < numSamples; ++n)
            lines[i][(writePosition + n) % lines[i].size()] = inputs[i][n];

    for (size_t o = 0; o < outputs.size(); ++o)
    {
        // Without inputs the subtraction wraps, which does no harm because `i` is not used as an
        // index then.
        const size_t i = std::min (o, inputs.size() - 1); // a mono input feeds both sides
        if (inputs.empty())
            std::fill_n (outputs[o], numSamples, 0);
        else if (i >= lines.size())
            std::copy_n (inputs[i], numSamples, outputs[o]);
        else
            for (uint32_t n = 0; n < numSamples; ++n)
                outputs[o][n] = lines[i][(writePosition + n + lines[i].size() - delay) % lines[i].size()];
    }
    if (! lines.empty())
        writePosition = uint32_t ((writePosition + numSamples) % lines[0].size());
}
