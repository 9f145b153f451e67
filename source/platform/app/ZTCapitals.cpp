#include "platform/app/ZTCapitals.h"

#include <clocale>
#include <cwctype>

juce::String ZTCapitals (const juce::String& text)
{
    static const auto letters = ::newlocale (LC_CTYPE_MASK, "C.UTF-8", nullptr);
    if (letters == nullptr)
        return text.toUpperCase();

    juce::String capitals;
    capitals.preallocateBytes (text.getNumBytesAsUTF8() + 1);
    for (auto letter = text.getCharPointer(); ! letter.isEmpty(); ++letter)
        capitals +=
            static_cast<juce::juce_wchar> (::towupper_l (static_cast<std::wint_t> (*letter), letters));
    return capitals;
}
