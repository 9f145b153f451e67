/*
 * Chooses how a plug-in that runs elsewhere is shown here. CreateRemotePlugInInstance tries a
 * local mirror first, then a web page that the mixer names, and settles for a
 * Rack_DynamicInstance. Each attempt returns null when it can't serve, which passes the choice on
 * to the next.
 */
#include "plugins/RemoteInstances.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "platform/ZTPrograms.h"
#include "plugins/Rack_DynamicInstance.h"
#include "plugins/Rack_HTMLInstance.h"
#include "plugins/Rack_ProxyInstance.h"
#include "shared/ZTPlugInLoader.h"
#include "window/Rack_Application.h"

namespace
{
std::unique_ptr<Rack_RemoteInstance> createRemoteProxyPlugInInstance (Rack_Window& window,
                                                                      const juce::String& plugIn,
                                                                      EChannelArea area, int channel,
                                                                      int insert)
{
    auto mirror = ZTPlugInLoader::lent != nullptr ? ZTPlugInLoader::lent->create (plugIn) : nullptr;
    // A mirror is there to be looked at, so one without an editor is discarded and the next kind
    // gets its chance.
    if (mirror == nullptr || ! mirror->hasEditor())
        return nullptr;

    return std::make_unique<Rack_ProxyInstance> (window, plugIn, std::move (mirror), area, channel, insert);
}

std::unique_ptr<Rack_RemoteInstance> createRemoteHTMLInstance (Rack_Window& window,
                                                               const juce::String& plugIn, EChannelArea area,
                                                               int channel, int insert)
{
    const Rack_ApplicationRef console (window);
    std::vector<juce::String> pages;
    auto& application = console.GetApplication();
    application.GetMixer()->GetPlugInRemoteGUIs (plugIn, pages);
    // Needs both a page from the mixer and the program that shows it. Of several pages only the
    // first is tried.
    if (pages.empty() || ZTPrograms::find (ZTPrograms::webView).empty())
        return nullptr;

    const auto page =
        Rack_HTMLInstance::FindPage (pages.front(), plugIn, application.GetMixerClient()->getCurrentHostStr(),
                                     application.GetMixerPaths()->GetInsertPath (area, channel, insert));
    return page ? std::make_unique<Rack_HTMLInstance> (window, plugIn, *page) : nullptr;
}
} // namespace

std::unique_ptr<Rack_RemoteInstance> CreateRemotePlugInInstance (Rack_Window& window,
                                                                 const juce::String& plugIn,
                                                                 EChannelArea area, int channel, int insert)
{
    // The order is the preference, and the first instance made wins. A new kind must take the same
    // arguments and return null when it can't serve.
    for (const auto create : { createRemoteProxyPlugInInstance, createRemoteHTMLInstance })
        if (auto instance = create (window, plugIn, area, channel, insert))
            return instance;

    // Depends on no condition, so the caller gets an instance even when both attempts fail.
    return std::make_unique<Rack_DynamicInstance> (window, plugIn, area, channel, insert);
}
