#pragma once

#include <cstdlib>

/** What an environment variable says; for walks that go on longer, or by another way, than the tests' own. */
inline int numberFrom (const char* variable, int otherwise)
{
    const char* const text = std::getenv (variable);
    return text != nullptr ? std::atoi (text) : otherwise;
}
