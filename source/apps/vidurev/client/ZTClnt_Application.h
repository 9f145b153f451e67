#pragma once

#include "ZTToolkit.h"

class ZTClnt_Client;

/** What a program with clients of object-tree servers answers and hears. */
class ZTClnt_Application
{
public:
    virtual ~ZTClnt_Application() = default;

    /** The server's tree has been read, and everybody follows its paths again. */
    virtual void ClientConnected (ZTClnt_Client*) = 0;
    /** All first values are there. */
    virtual void ClientLoaded (ZTClnt_Client*) = 0;

    /** May be asked while the application's members are still being made. */
    virtual ZTClnt_Client* GetZTClient (int index) = 0;
    /** The identity that a user has set; empty for the machine's own. */
    virtual juce::String GetZTNetworkID() = 0;
};

/** How an object reaches its application's clients. */
class ZTClnt_ApplicationRef
{
public:
    explicit ZTClnt_ApplicationRef (ZTClnt_Application& app) : clientApplication (app) {}
    virtual ~ZTClnt_ApplicationRef() = default;

    ZTClnt_Client* GetZTClient (int index) const { return clientApplication.GetZTClient (index); }

protected:
    ZTClnt_Application& clientApplication;
};
