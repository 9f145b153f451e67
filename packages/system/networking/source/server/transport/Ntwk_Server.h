#pragma once

#include "server/transport/Ntwk_Service.h"
#include "server/transport/Ntwk_Socket_Owner.h"
#include "server/transport/Ntwk_Socket_Server.h"

#include <optional>

/** An endpoint that listens on a TCP port, announces itself, and drops connections found dead.

    Its owner calls shutdownServer() before it goes. Timer 0 watches the address and timer 1 the connections;
    the other identifiers belong to derived classes.
*/
class Ntwk_Server : public Ntwk_Socket_Owner, public juce::MultiTimer
{
public:
    Ntwk_Server (const juce::String& name, bool pingPong, bool swapBytes, bool customSocket);
    ~Ntwk_Server() override;

    /** Keeps the description of the service and starts the server. */
    bool initializeServer (const juce::String& serviceType, const juce::String& serviceName, int port,
                           const juce::String& description, bool requiresLink);

    using Ntwk_Socket_Owner::startServer;

    /** False when the port can't be had; it is then tried again every few seconds. A line on standard error says
        what is the case, whenever that changes. */
    bool startServer();
    void stopServer() { shutdownServer(); }

    /** Stops listening and deletes the accepted sockets. */
    void shutdownServer();

    /** Restricts listening to one address, from the next start on; empty means all of them. */
    void setBindAddress (const juce::String& address) { mBindAddress = address; }

    void updateLinkedNetworkID() override;
    void connectionMade (Ntwk_Socket* socket) override;
    void connectionLost (Ntwk_Socket* socket) override;
    void timerCallback (int timerID) override;

    Ntwk_Sockets getSockets() const;
    const juce::String& getServiceName() const { return mServiceName; }

    /** The port it listens on, 0 when it doesn't. */
    int getBoundPort() const { return mListener.getBoundPort(); }

    /** Where clients in this program reach its own server for a port. That is another one when somebody else has been
        quicker, as when two users are logged in. */
    static int getPortWithinProgram (int port);

protected:
    void deleteSocket (Ntwk_Socket* socket);

private:
    bool listen();
    void stopListening();
    void dropDeadSockets();

    Ntwk_Socket_Server mListener;
    Ntwk_Socket_Server mListenerWithin; ///< for this program's clients, once they have found the port taken
    std::unique_ptr<Ntwk_Service> mService;
    juce::String mServiceType, mServiceName, mDescription, mBindAddress;
    int mPort = 0;
    std::optional<bool> mToldThatListening;
    bool mMustLink = false;
    std::set<Ntwk_Socket*> mSuspects; ///< found dead by the last sweep
};
