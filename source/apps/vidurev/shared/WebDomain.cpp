#include "shared/WebDomain.h"

#include "library/ZTK2PluginSupport.h"

juce::String GetWebDomain()
{
    constexpr int text = 2; // the store's number for texts
    char domain[256] = {};
    unsigned size = sizeof (domain) - 1;
    const bool isStored = OsDataGetBuf ("Software\\Zentara Audio\\Brannic Plugins\\ZTK-2 Settings",
                                        "WebDomain", text, domain, &size, 0)
                          == 0;
    return isStored && domain[0] != 0 ? juce::String::fromUTF8 (domain) : juce::String ("zentara.example");
}
