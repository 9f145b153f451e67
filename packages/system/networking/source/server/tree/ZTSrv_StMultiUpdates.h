#pragma once

#include "ZTToolkit.h"

#include <map>

class Ntwk_Command;
class Ntwk_Socket;
class ZTSrv_Server;

/** Updates that leave together: for each socket one message of the path "multi", whose data lists them in
    order. */
class ZTSrv_MultiUpdates
{
public:
    /** Adds an update in the text it would have had as a message of its own. */
    void add (Ntwk_Socket* socket, const std::shared_ptr<const std::string>& updateText);

    /** Sends what was collected for the sockets that the filter lets through, and forgets it. */
    void send (const std::function<bool (Ntwk_Socket*)>& filter);

    /** The bytes of all updates collected so far. */
    size_t getSize() const { return mSize; }

private:
    size_t mSize = 0;
    std::map<Ntwk_Socket*, std::vector<std::shared_ptr<const std::string>>> mUpdates;
};

/** While it exists and is active, the values that a server sends are collected and leave in one message at
    its end. */
class ZTSrv_StMultiUpdates
{
public:
    /** Without a server it does nothing. */
    ZTSrv_StMultiUpdates (ZTSrv_Server* server, bool active);

    /** Adds to a collection that somebody else will send; null does nothing. */
    explicit ZTSrv_StMultiUpdates (ZTSrv_MultiUpdates* collection);
    virtual ~ZTSrv_StMultiUpdates();

    /** The collection of the active scope, or null. */
    static ZTSrv_MultiUpdates* GetMultiUpdates();

private:
    static ZTSrv_StMultiUpdates* sCurrent;

    ZTSrv_Server* const mServer;
    ZTSrv_MultiUpdates mUpdates;
    ZTSrv_MultiUpdates* const mCollection;

    JUCE_DECLARE_NON_COPYABLE (ZTSrv_StMultiUpdates)
};
