#pragma once

#include "server/transport/Ntwk_AvahiClient.h"
#include "server/transport/Ntwk_Service.h"

#include <avahi-client/publish.h>

/** Announces a service through the Avahi daemon. A name that is taken gets a number. */
class Ntwk_Service_Avahi : public Ntwk_Service, private Ntwk_AvahiClient
{
public:
    ~Ntwk_Service_Avahi() override;

    void initialize (const juce::String& serviceType, const juce::String& serviceName, int port,
                     const juce::String& description) override;

private:
    void daemonReady (AvahiClient* client) override;
    void daemonLost() override;
    void publish();
    void takeOtherName();
    static void groupCallback (AvahiEntryGroup* group, AvahiEntryGroupState state, void* context);

    juce::String mType, mName;
    int mPort = 0;
    AvahiEntryGroup* mGroup = nullptr; ///< goes with the client
};
