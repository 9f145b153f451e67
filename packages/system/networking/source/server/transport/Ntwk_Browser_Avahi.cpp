#include "server/transport/Ntwk_Browser_Avahi.h"

std::unique_ptr<Ntwk_Browser> Ntwk_Browser::create (Ntwk_BrowserOwner& owner, const juce::String& serviceType)
{
    return std::make_unique<Ntwk_Browser_Avahi> (owner, serviceType);
}

Ntwk_Browser_Avahi::~Ntwk_Browser_Avahi() { Ntwk_Browser_Avahi::shutdown(); }

void Ntwk_Browser_Avahi::initialize()
{
    shutdown();
    connect();
}

void Ntwk_Browser_Avahi::shutdown()
{
    ++mSearch;
    disconnect();
    mBrowser = nullptr;
}

void Ntwk_Browser_Avahi::daemonReady (AvahiClient* client)
{
    mClient = client;

    if (mBrowser == nullptr)
        mBrowser = avahi_service_browser_new (client, AVAHI_IF_UNSPEC, AVAHI_PROTO_INET,
                                              getServiceType().trimCharactersAtEnd (".").toRawUTF8(), nullptr,
                                              {}, browserCallback, this);
}

void Ntwk_Browser_Avahi::daemonLost()
{
    if (mBrowser != nullptr)
        avahi_service_browser_free (std::exchange (mBrowser, nullptr));
}

void Ntwk_Browser_Avahi::callLater (std::function<void (Ntwk_Browser_Avahi&)> function)
{
    juce::MessageManager::callAsync (
        [self = juce::WeakReference<Ntwk_Browser_Avahi> (this), search = mSearch.load(),
         function = std::move (function)]
        {
            if (self != nullptr && self->mSearch == search)
                function (*self);
        });
}

void Ntwk_Browser_Avahi::browserCallback (AvahiServiceBrowser*, AvahiIfIndex interface,
                                          AvahiProtocol protocol, AvahiBrowserEvent event, const char* name,
                                          const char* type, const char* domain, AvahiLookupResultFlags,
                                          void* context)
{
    auto& self = *static_cast<Ntwk_Browser_Avahi*> (context);

    if (event == AVAHI_BROWSER_NEW)
        avahi_service_resolver_new (self.mClient, interface, protocol, name, type, domain, AVAHI_PROTO_INET,
                                    {}, resolverCallback, &self);
    else if (event == AVAHI_BROWSER_REMOVE)
        self.callLater (
            [name = juce::String::fromUTF8 (name)] (Ntwk_Browser_Avahi& browser)
            {
                const auto found = browser.getServers().find (name);

                if (found != browser.getServers().end())
                    browser.serverRemoved (Ntwk_ServerInfo (found->second));
            });
}

void Ntwk_Browser_Avahi::resolverCallback (AvahiServiceResolver* resolver, AvahiIfIndex, AvahiProtocol,
                                           AvahiResolverEvent event, const char* name, const char*,
                                           const char* domain, const char* hostName,
                                           const AvahiAddress* address, uint16_t port, AvahiStringList*,
                                           AvahiLookupResultFlags, void* context)
{
    if (event == AVAHI_RESOLVER_FOUND)
    {
        auto& self = *static_cast<Ntwk_Browser_Avahi*> (context);
        char text[AVAHI_ADDRESS_STR_MAX] = "";
        avahi_address_snprint (text, sizeof (text), address);

        self.callLater (
            [info = Ntwk_ServerInfo{ juce::String::fromUTF8 (domain), self.getServiceType(),
                                     juce::String::fromUTF8 (name), juce::String::fromUTF8 (hostName), text,
                                     port }] (Ntwk_Browser_Avahi& browser) { browser.serverAdded (info); });
    }

    avahi_service_resolver_free (resolver);
}
