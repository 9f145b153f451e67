#pragma once

#include "usage/https/ZTHttps.h"
#include "ZTToolkit.h"

/** Asks the maker's server for something on a thread of its own. When that is done, also without an answer, a command of
    the program is invoked; from then on the answer can be read. Message thread only. */
class ServerRequest : private juce::Thread
{
public:
    ServerRequest();
    ~ServerRequest() override;

    /** A request that nobody asked for may be tried three times. While one is under way no other starts, but it becomes a
        manual one when this is. */
    bool StartRequest (bool manual, bool retry, juce::CommandID command);

    /** Breaks the request off and waits for its end. */
    void StopRequest();

    /** Somebody waits for the answer. */
    bool IsManual() const { return isManual; }

    /** The server has sent what was asked for. */
    bool HasSucceeded() const { return answer.status == 200; }

    /** Both are false when there is no text. */
    bool GetDataStr (juce::String&) const;
    bool GetErrMsg (juce::String&) const;

protected:
    /** The page with its parameters; empty when there is none to ask. */
    virtual juce::String MakeAddress (bool manual) = 0;

private:
    void run() override;
    ZTHttps::Answer PerformRequest();
    void finish (const ZTHttps::Answer&);

    bool isManual = false, isUnderWay = false;
    juce::CommandID commandWhenDone = 0;
    ZTHttps::Answer answer;

    // Set before the thread starts, and left alone while it runs.
    ZTHttps::Request request;
    int attempts = 1;
    juce::WeakReference<ServerRequest> self;

    JUCE_DECLARE_WEAK_REFERENCEABLE (ServerRequest)
    JUCE_DECLARE_NON_COPYABLE (ServerRequest)
};

/** Asks for the newest software version. The server chooses by the units that are there. */
class ServerRequestVerInfo : public ServerRequest
{
public:
    /** Without one there is nobody to ask. */
    static bool HasServer();

private:
    juce::String MakeAddress (bool manual) override;
};
