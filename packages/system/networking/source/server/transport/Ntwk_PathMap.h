#pragma once

#include "ZTToolkit.h"

#include <cstring>
#include <string_view>
#include <unordered_map>

/** For tables with thousands of paths: the toolkit's own hash and comparison take texts apart letter by letter. */
struct Ntwk_PathHash
{
    size_t operator() (const juce::String& path) const noexcept
    {
        return std::hash<std::string_view>() (path.toRawUTF8());
    }
};

struct Ntwk_SamePath
{
    bool operator() (const juce::String& a, const juce::String& b) const noexcept
    {
        return a.toRawUTF8() == b.toRawUTF8() || std::strcmp (a.toRawUTF8(), b.toRawUTF8()) == 0;
    }
};

template <typename Value>
using Ntwk_PathMap = std::unordered_map<juce::String, Value, Ntwk_PathHash, Ntwk_SamePath>;
