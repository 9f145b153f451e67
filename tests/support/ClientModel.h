#pragma once

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "client/MxClnt_Snapshots.h"

/** The data model as the console holds it, with nothing on top. It is on its own until it is connected to a server. */
template <typename Client>
struct ClientModel : ZTClnt_Application, MxClnt_Application
{
    ~ClientModel() override { client.shutdown(); }

    void ClientConnected (ZTClnt_Client*) override { ++numConnects; }
    void ClientLoaded (ZTClnt_Client*) override { ++numLoads; }
    ZTClnt_Client* GetZTClient (int) override { return &client; }
    juce::String GetZTNetworkID() override { return {}; }
    MxClnt_Mixer* GetMixer() override { return &mixer; }
    MxClnt_Client* GetMixerClient() override { return &client; }
    MxClnt_Paths* GetMixerPaths() override { return &paths; }
    MxClnt_Snapshots* GetMixerSnapshots() override { return &snapshots; }

    Client client{ *this, *this };
    MxClnt_Mixer mixer{ *this, *this };
    MxClnt_Paths paths{ *this };
    MxClnt_Snapshots snapshots{ *this, *this };
    int numConnects = 0, numLoads = 0;
};
