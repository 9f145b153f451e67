#include "engine/root/CMxOverridingApp.h"

#include "server/transport/Ntwk_Server.h"
#include "server/tree/ZTSrv_Server.h"

CMxOverridingApp::CMxOverridingApp (DMixer::CMxObject& object) : owner (object) {}

bool CMxOverridingApp::Set (const juce::String& newName)
{
    auto* current = ZTSrv_Server::StInSet::sSocket.get();
    if (current != socket && current != nullptr && socket != nullptr)
        return false;

    name = newName;
    socket = name.isNotEmpty() ? current : nullptr;
    return true;
}

void CMxOverridingApp::ConnectionsChanged()
{
    if (socket == nullptr)
        return;

    for (auto* server : GetServers())
        if (server->getSockets().count (socket) != 0)
            return;

    socket = nullptr;
    owner.SetString (kPropOverridingApp, {});
}
