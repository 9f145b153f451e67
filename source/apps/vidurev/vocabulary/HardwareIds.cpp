#include "vocabulary/HardwareIds.h"

#include <cctype>
#include <cstdlib>

namespace
{
std::uint64_t parse (const juce::String& text, int base)
{
    const auto* digits = text.toRawUTF8();
    return std::isxdigit ((unsigned char) *digits) ? std::strtoull (digits, nullptr, base) : 0;
}
} // namespace

namespace HardwareIds
{
std::uint64_t fromDecimal (const juce::String& text) { return parse (text, 10); }
std::uint64_t fromHex (const juce::String& text) { return parse (text, 16); }
juce::String toDecimal (std::uint64_t id) { return juce::String (id); }
juce::String toHex (std::uint64_t id) { return juce::String::toHexString (id); }
} // namespace HardwareIds
