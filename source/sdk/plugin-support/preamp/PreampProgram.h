#pragma once

#include "interface/ZTK2PluginRecords.h"

class IZTKPlug;

/** The DSP code that every preamp model runs beside its own: the input stage of the interface. */
namespace PreampProgram
{
/** Whether a plug-in's request can take the code in. */
bool hasRoom (const ZTK2PluginAllocInfo&);

/** Adds the code to a request that has room, and returns the first of its memory blocks. */
uint32_t append (ZTK2PluginAllocInfo&, float sampleRate, uint32_t firstBlockId);

void setInitialParameters (IZTKPlug&, uint32_t firstBlock, float sampleRate);
} // namespace PreampProgram
