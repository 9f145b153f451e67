/*
 * Announces the desk service, makes a DeskS_Server_Connection for each socket asked of it, and
 * passes connection events to the data handler if there is one.
 */
#include "server/desk/DeskS_Server.h"

#include "server/desk/DeskS_Server_Connection.h"

DeskS_Server::DeskS_Server() : Ntwk_Server ("Tarnwell", false, true, false) {}

bool DeskS_Server::initialize (int port)
{
    // Kept even if starting fails, so that restart() uses the same port.
    mDeskPort = port;
    return initializeServer ("_ztdesk._tcp.", "ZT Desk Server", port,
                             "This is a Zentara Audio to desk server.", false);
}

bool DeskS_Server::restart()
{
    shutdownServer();
    return initialize (mDeskPort);
}

Ntwk_Socket* DeskS_Server::createSocket (Ntwk_Client*, const Ntwk_ServerInfo*)
{
    return new DeskS_Server_Connection (*this);
}

void DeskS_Server::connectionMade (Ntwk_Socket* socket)
{
    Ntwk_Server::connectionMade (socket);

    if (mHandler != nullptr)
        mHandler->connectionMade (socket);
}

void DeskS_Server::connectionLost (Ntwk_Socket* socket)
{
    // The handler hears of a loss before the base class does, the reverse of connectionMade().
    if (mHandler != nullptr)
        mHandler->connectionLost (socket);

    Ntwk_Server::connectionLost (socket);
}
