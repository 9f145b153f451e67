#include "shared/WebDomain.h"

#include "library/ZTK2Settings.h"

juce::String GetWebDomain()
{
    const auto domain = ZTK2Settings::GetText ("WebDomain");
    return domain.empty() ? juce::String ("zentara.example") : juce::String::fromUTF8 (domain.c_str());
}
