#include "server/transport/Ntwk_Service_Avahi.h"

#include <avahi-common/alternative.h>
#include <avahi-common/error.h>
#include <avahi-common/malloc.h>

std::unique_ptr<Ntwk_Service> Ntwk_Service::create() { return std::make_unique<Ntwk_Service_Avahi>(); }

Ntwk_Service_Avahi::~Ntwk_Service_Avahi() { disconnect(); }

void Ntwk_Service_Avahi::initialize (const juce::String& serviceType, const juce::String& serviceName,
                                     int port, const juce::String&)
{
    disconnect();
    mType = serviceType.trimCharactersAtEnd (".");
    mName = serviceName;
    mPort = port;
    mGroup = nullptr;
    connect();
}

void Ntwk_Service_Avahi::daemonReady (AvahiClient* client)
{
    if (mGroup == nullptr)
        mGroup = avahi_entry_group_new (client, groupCallback, this);

    publish();
}

void Ntwk_Service_Avahi::daemonLost()
{
    if (mGroup != nullptr)
        avahi_entry_group_free (std::exchange (mGroup, nullptr));
}

void Ntwk_Service_Avahi::publish()
{
    if (mGroup == nullptr)
        return;

    const auto add = [this]
    {
        return avahi_entry_group_add_service (mGroup, AVAHI_IF_UNSPEC, AVAHI_PROTO_UNSPEC, {},
                                              mName.toRawUTF8(), mType.toRawUTF8(), nullptr, nullptr,
                                              static_cast<uint16_t> (mPort), nullptr);
    };

    auto result = add();

    // another program on this machine; a name taken elsewhere on the network is reported later
    while (result == AVAHI_ERR_COLLISION)
    {
        takeOtherName();
        result = add();
    }

    if (result == AVAHI_OK)
        avahi_entry_group_commit (mGroup);
}

void Ntwk_Service_Avahi::takeOtherName()
{
    auto* name = avahi_alternative_service_name (mName.toRawUTF8());
    mName = juce::String::fromUTF8 (name);
    avahi_free (name);
}

void Ntwk_Service_Avahi::groupCallback (AvahiEntryGroup* group, AvahiEntryGroupState state, void* context)
{
    if (state != AVAHI_ENTRY_GROUP_COLLISION)
        return;

    auto& self = *static_cast<Ntwk_Service_Avahi*> (context);
    self.mGroup = group;
    self.takeOtherName();
    avahi_entry_group_reset (group);
    self.publish();
}
