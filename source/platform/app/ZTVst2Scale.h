#pragma once

#include <cstdint>

/** How hosts tell a plug-in's editor the scale of their screen: a vendor's call with these two, and the scale as its option.
    Plug-ins that follow it can do "supportsViewDpiScaling". */
namespace ZTVst2Scale
{
constexpr int32_t fourLetters (char a, char b, char c, char d)
{
    return (a << 24) + (b << 16) + (c << 8) + d;
}

constexpr int32_t request = fourLetters ('P', 'r', 'e', 'S'), value = fourLetters ('A', 'e', 'C', 's');
constexpr auto canDo = "supportsViewDpiScaling";
} // namespace ZTVst2Scale
