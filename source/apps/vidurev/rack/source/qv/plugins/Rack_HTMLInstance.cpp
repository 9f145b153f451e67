/*
 * Describes a plug-in whose editor is a page served over HTTP. FindPage comes first: it checks a
 * list entry and builds the address and size, which the constructor keeps until createEditor hands
 * them to the view. The instance is in the registry for as long as it lives.
 */
#include "plugins/Rack_HTMLInstance.h"

#include "plugins/Rack_HTMLView.h"
#include "shared/ZTAudioPluginInstanceRegistry.h"

namespace
{
constexpr int pageServerPort = 4713, largestSize = 8192;

/** All but letters, digits and "-_.~/" in the form for addresses. */
juce::String escape (const juce::String& text)
{
    // Slashes are put back after escaping, so "a b/c" becomes "a%20b/c" and keeps its levels.
    return juce::URL::addEscapeChars (text, true).replace ("%2F", "/");
}
} // namespace

std::optional<Rack_HTMLInstance::Page> Rack_HTMLInstance::FindPage (const juce::String& entry,
                                                                    const juce::String& plugIn,
                                                                    const juce::String& host,
                                                                    const juce::String& insertPath)
{
    // "page.800x600.html" gives the size "800x600", then 800 and 600. Reading a missing element of
    // a StringArray yields an empty string, so short entries get as far as the check below, where
    // "page.html" fails for want of two numbers.
    const auto parts = juce::StringArray::fromTokens (entry, ".", ""),
               size = juce::StringArray::fromTokens (parts[1], "x", "");
    const int width = size[0].getIntValue(), height = size[1].getIntValue();
    // Text that isn't a number reads as 0 and is refused here.
    const auto isSize = [] (int length) { return length > 0 && length <= largestSize; };
    if (parts.size() < 3 || size.size() != 2 || ! isSize (width) || ! isSize (height) || host.isEmpty()
        || insertPath.isEmpty())
        return {};

    return Page{ "http://" + host + ":" + juce::String (pageServerPort) + "/" + escape (plugIn) + "/"
                     + escape (entry) + "?host=" + escape (host) + "&path=" + escape (insertPath),
                 width, height };
}

Rack_HTMLInstance::Rack_HTMLInstance (Rack_Window& window, const juce::String& plugIn, const Page& p)
    : Rack_RemoteInstance (window, plugIn), page (p)
{
    ZTAudioPluginInstanceRegistry::get().registerInstance (this);
}

Rack_HTMLInstance::~Rack_HTMLInstance() { ZTAudioPluginInstanceRegistry::get().unregisterInstance (this); }

void Rack_HTMLInstance::fillInPluginDescription (juce::PluginDescription& description) const
{
    description.name = getName();
    description.descriptiveName = "HTML remote interface for " + getName();
}

juce::AudioProcessorEditor* Rack_HTMLInstance::createEditor()
{
    return new Rack_HTMLView (*this, page.address, page.width, page.height);
}
