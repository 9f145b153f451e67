#pragma once

#include <cstdint>
#include <vector>

/** Takes audio past the DSP, as late as it would come through the plug-in. */
class PlugInBypass
{
public:
    /** `delay` in samples. Without this call audio is not delayed. */
    void allocate (uint32_t numChannels, uint32_t delay, uint32_t inputTicks);

    void set (bool on);
    bool isOn() const { return state == State::entering || state == State::on; }

    /** Once after the bypass was left. */
    bool takeLeft();

    /** Copies the same number of samples of each channel. */
    void process (const std::vector<const uint32_t*>& inputs, const std::vector<uint32_t*>& outputs,
                  uint32_t numSamples);

private:
    enum class State
    {
        off,
        entering,
        on,
        leaving
    };

    State state = State::off;
    std::vector<std::vector<uint32_t>> lines; // one for each channel
    uint32_t delay = 0;
    uint32_t writePosition = 0;
};
