#pragma once

#include "server/transport/Ntwk_AvahiClient.h"
#include "server/transport/Ntwk_Browser.h"

#include <avahi-client/lookup.h>

/** Looks for servers through the Avahi daemon. A server is listed once its address is known. */
class Ntwk_Browser_Avahi : public Ntwk_Browser, private Ntwk_AvahiClient
{
public:
    using Ntwk_Browser::Ntwk_Browser;
    ~Ntwk_Browser_Avahi() override;

    void initialize() override;
    void shutdown() override;

private:
    void daemonReady (AvahiClient* client) override;
    void daemonLost() override;

    static void browserCallback (AvahiServiceBrowser* browser, AvahiIfIndex interface, AvahiProtocol protocol,
                                 AvahiBrowserEvent event, const char* name, const char* type,
                                 const char* domain, AvahiLookupResultFlags flags, void* context);

    static void resolverCallback (AvahiServiceResolver* resolver, AvahiIfIndex interface,
                                  AvahiProtocol protocol, AvahiResolverEvent event, const char* name,
                                  const char* type, const char* domain, const char* hostName,
                                  const AvahiAddress* address, uint16_t port, AvahiStringList* texts,
                                  AvahiLookupResultFlags flags, void* context);

    /** Calls on the message thread, unless this search has been stopped by then. */
    void callLater (std::function<void (Ntwk_Browser_Avahi&)> function);

    AvahiClient* mClient = nullptr;
    AvahiServiceBrowser* mBrowser = nullptr; ///< goes with the client
    std::atomic<int> mSearch{ 0 };

    JUCE_DECLARE_WEAK_REFERENCEABLE (Ntwk_Browser_Avahi)
};
