#pragma once

#include <cstdint>

/** What plug-in instances cost the DSP beyond their programs, in hundredths of a percent of it. */
namespace PlugInLoad
{
/** Moving the audio between the host and the DSP. */
int32_t ofTransport (uint32_t numPrograms, uint32_t numStreams, uint32_t sampleRate);

/** An insert in a unit's mixer. */
struct ConsoleInsert
{
    uint32_t sampleRate;
    uint32_t numBuses; // of the mixer
    bool isAux;
    bool isStereo;
    bool isSpanner; // brings no input strip of its own
    bool hasDelayCompensation;
};
int32_t ofConsoleInsert (const ConsoleInsert& insert);
} // namespace PlugInLoad
