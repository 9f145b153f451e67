#pragma once

#include <cstdint>

/** Turns a unit's hardware id into the identifier that people and reports see: 23 characters and a NUL. */
void FormatHardwareIdText (std::uint64_t hardwareId, char* text);

/** The same for an id that has been scrambled already. */
void FormatScrambledIdText (std::uint64_t scrambled, char* text);
