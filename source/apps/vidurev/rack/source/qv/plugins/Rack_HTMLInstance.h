#pragma once

#include "plugins/Rack_RemoteInstance.h"

#include <optional>

/** A plug-in whose editor is a web page. */
class Rack_HTMLInstance final : public Rack_RemoteInstance
{
public:
    struct Page
    {
        juce::String address;
        int width, height;
    };

    /** The page that an entry such as "page.800x600.html" of the plug-in's list means; none for any other text. */
    static std::optional<Page> FindPage (const juce::String& entry, const juce::String& plugIn,
                                         const juce::String& host, const juce::String& insertPath);

    Rack_HTMLInstance (Rack_Window&, const juce::String& plugIn, const Page&);
    ~Rack_HTMLInstance() override;

    void fillInPluginDescription (juce::PluginDescription&) const override;
    juce::AudioProcessorEditor* createEditor() override;

private:
    const Page page;
};
