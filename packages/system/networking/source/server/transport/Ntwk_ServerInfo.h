#pragma once

#include "ZTToolkit.h"

/** Describes one server: what discovery found, or what a client was told to connect to. */
struct Ntwk_ServerInfo
{
    juce::String mDomain;
    juce::String mType; ///< the announced service type, such as "_ztmixer._tcp."
    juce::String mName;
    juce::String mHostName;
    juce::String mIPAddress;
    int mPort = 0;

    bool operator== (const Ntwk_ServerInfo& other) const
    {
        return mDomain == other.mDomain && mType == other.mType && mName == other.mName
               && mHostName == other.mHostName && mIPAddress == other.mIPAddress && mPort == other.mPort;
    }

    bool operator!= (const Ntwk_ServerInfo& other) const { return ! (*this == other); }
};
