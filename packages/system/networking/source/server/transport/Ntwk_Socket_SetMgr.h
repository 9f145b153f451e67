#pragma once

#include "ZTToolkit.h"

#include <map>

class Ntwk_Client;
class Ntwk_Socket;
class Ntwk_UpdateCommand;

/** Numbers the sets that a client sends, so that it can tell late echoes of an older set from news.

    A set that no update confirms within half a second is followed by one get of its path.
*/
class Ntwk_Socket_SetMgr : private juce::Timer
{
public:
    explicit Ntwk_Socket_SetMgr (Ntwk_Client& client);

    /** Sends the value; the path gets the transaction's number as a query parameter. */
    void setValue (Ntwk_Socket* socket, const juce::var& value, juce::String& path);

    /** Whether a received update is to be applied: false for the echo of a set that has been followed by
        another. */
    bool shouldUpdate (Ntwk_Socket* socket, juce::String path, const juce::var& parameters);

    int getNextTransactionID();
    void addTransaction (Ntwk_Socket* socket, const juce::String& path, int transactionID);
    void clearTransaction (Ntwk_Socket* socket, const juce::String& path);

    /** 0 when none is under way, or none is named. */
    int currentTransaction (Ntwk_Socket* socket, const juce::String& path) const;
    static int getTransactionIDFromVar (const juce::var& parameters);
    static int getTransactionID (const Ntwk_UpdateCommand& update);

    void timerCallback() override;

private:
    Ntwk_Client& mClient;
    int mLastTransactionID = 1;

    /** The newest set of each socket and path, and when it was sent. */
    std::map<std::pair<Ntwk_Socket*, juce::String>, std::pair<int, juce::uint32>> mTransactions;
};
