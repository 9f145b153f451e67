#pragma once

#include "interface/ZTK2Records.h"

/** The names of an interface's clock sources and channels. */
namespace AudioNames
{
constexpr uint32_t kMaxClockSources = 16;
using Name = char[32];

/** Splits the firmware's text: names end with a backslash, the list with a second one. Returns their
    number. */
uint32_t parseClockSources (const char* text, uint32_t length, Name (&names)[kMaxClockSources]);

/** "ADAT 3", "AUX1 L": the high byte of the identifier is the kind, the low byte the number. */
void makeChannelName (uint16_t channelID, Name& name);
} // namespace AudioNames
