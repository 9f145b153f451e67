#pragma once

#include "ZTToolkit.h"

class ZTSrv_Client;

/** What the engine asks of whoever serves it to others. There may be nobody: then the engine works alone. */
class EngineServers
{
public:
    /** Whoever serves now, or null. */
    static EngineServers* Get() { return current; }

    /** Whether somebody wants to see levels move. */
    virtual bool AreMetersWanted() const = 0;

    /** Sends all changes that wait to be sent. */
    virtual void SendChangesNow() = 0;

    /** Tells every client, whatever it has subscribed to. */
    virtual void TellAll (const juce::String& path, const juce::var& data) = 0;

    /** Tells one client. */
    virtual void Tell (const ZTSrv_Client&, const juce::String& path, const juce::var& data) = 0;

protected:
    EngineServers() { current = this; }
    virtual ~EngineServers() { current = nullptr; }

private:
    static inline EngineServers* current = nullptr;

    JUCE_DECLARE_NON_COPYABLE (EngineServers)
};
