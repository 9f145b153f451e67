#include "vocabulary/PropValue.h"

namespace DMixer
{

juce::String PropValue::GetString() const
{
    const auto* text = reinterpret_cast<const char*> (bytes);
    return juce::String::fromUTF8 (text, static_cast<int> (strnlen (text, kSize)));
}

void PropValue::SetString (const juce::String& text)
{
    text.copyToUTF8 (reinterpret_cast<char*> (bytes), kMaxTextBytes + 1);
}

} // namespace DMixer
