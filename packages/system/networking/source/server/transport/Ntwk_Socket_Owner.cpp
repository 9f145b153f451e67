#include "server/transport/Ntwk_Socket_Owner.h"

#include "platform/app/ZTSettingsFile.h"
#include "server/transport/Ntwk_ID.h"
#include "server/transport/Ntwk_Socket.h"
#include "server/transport/Ntwk_Utils.h"

namespace
{
constexpr auto cLinkKey = "linked_networkID";
}

Ntwk_Socket_Owner::Ntwk_Socket_Owner (const juce::String& name, bool customSocket, bool pingPong,
                                      bool swapBytes)
    : mName (name), mCustomSocket (customSocket), mPingPong (pingPong), mSwapBytes (swapBytes)
{
    Ntwk_ID::intialize();
}

void Ntwk_Socket_Owner::httpGetReceived (Ntwk_Socket* socket, const juce::String&)
{
    const juce::String page (
        "<html>\r\n<body>\r\n<h1>Socket owner needs to override!!!</h1>\r\n</body>\r\n</html>\r\n");
    socket->sendHTTPMessage ({ page.toRawUTF8(), page.getNumBytesAsUTF8() });
}

Ntwk_Socket* Ntwk_Socket_Owner::createSocket (Ntwk_Client*, const Ntwk_ServerInfo* info)
{
    return new Ntwk_Socket (*this, info);
}

juce::File Ntwk_Socket_Owner::getLinkFile() const
{
    return Ntwk_Utils::getPropertiesFile (mName + " Linked Network ID");
}

void Ntwk_Socket_Owner::setRequiresLink (bool requiresLink)
{
    mRequiresLink = requiresLink;

    if (! requiresLink)
        return;

    const ZTSettingsFile file (getLinkFile());

    if (file.containsKey (cLinkKey))
        mLinkedNetworkID = file.getValue (cLinkKey);
}

void Ntwk_Socket_Owner::setLinkedNetworkID (const juce::String& id)
{
    mLinkedNetworkID = id;

    ZTSettingsFile file (getLinkFile());
    file.setValue (cLinkKey, id);
    file.save();

    updateLinkedNetworkID();
}
