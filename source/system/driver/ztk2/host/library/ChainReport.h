#pragma once

#include <cstdint>

/** What the input with this number is called; "INVALID" behind the last one. */
const char* inputName (uint32_t input);
