#pragma once

#include "server/transport/Ntwk_Server.h"

/** Provides and receives the data that a desk exchanges with this program. */
class DeskS_DataHandler
{
public:
    virtual ~DeskS_DataHandler() = default;

    virtual bool GetData (juce::MemoryBlock& data) = 0;
    virtual bool SetData (const juce::MemoryBlock& data) = 0;
    virtual void connectionMade (Ntwk_Socket* socket) = 0;
    virtual void connectionLost (Ntwk_Socket* socket) = 0;
};

/** Lets mixing desks fetch one block of session data, or leave one. Its owner calls shutdown() before it
    goes. */
class DeskS_Server : public Ntwk_Server
{
public:
    DeskS_Server();

    /** The handler is not owned; without one every transfer is aborted. */
    void setDataHandler (DeskS_DataHandler* handler) { mHandler = handler; }

    /** False when the port can't be had. */
    bool initialize (int port = 4712);
    void shutdown() { shutdownServer(); }
    bool restart();

    bool GetData (juce::MemoryBlock& data) { return mHandler != nullptr && mHandler->GetData (data); }
    bool SetData (const juce::MemoryBlock& data) { return mHandler != nullptr && mHandler->SetData (data); }

    Ntwk_Socket* createSocket (Ntwk_Client* client, const Ntwk_ServerInfo* info) override;
    void connectionMade (Ntwk_Socket* socket) override;
    void connectionLost (Ntwk_Socket* socket) override;

private:
    DeskS_DataHandler* mHandler = nullptr;
    int mDeskPort = 0;
};
