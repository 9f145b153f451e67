#pragma once

#include "client/ZTClnt_Application.h"
#include "server/transport/Ntwk_PathMap.h"

#include <map>
#include <unordered_set>

enum ZTClnt_ESubscribe
{
    kDontSubscribe = 0, ///< hears what arrives for the path anyway, such as answers
    kSubscribe = 1      ///< gets the present value, and every later one
};

/** Follows paths of the server. From its construction to its destruction it belongs to one client; after every
    connection it is asked to add its paths again. */
class ZTClnt_PathListener : public ZTClnt_ApplicationRef
{
public:
    explicit ZTClnt_PathListener (ZTClnt_Application&);
    ~ZTClnt_PathListener() override;

    /** Those with priority hear of an update before all others of its path. */
    virtual bool isPriority() { return false; }
    /** The objects behind the paths may be others now. */
    virtual void forgetPaths() { removePaths(); }
    /** Adds the paths again: all have been dropped. */
    virtual void resetPaths() {}
    virtual void updatePath (const juce::String& path, const juce::var& data, const juce::var& parameters) {}
    virtual void updatePaths (std::map<juce::String, juce::var>& updates);

    ZTClnt_Client* getClient() const { return GetZTClient (clientIndex); }
    /** Changes to another of the application's clients, and drops all paths. */
    void setClient (int index);

    void addPath (const juce::String& path, ZTClnt_ESubscribe subscribe);
    /** Follows this path only. */
    void setPath (const juce::String& path);
    void removePath (const juce::String& path);
    void removePaths();

    void getValue (const juce::String& path);
    /** With an echo, everybody who follows the path here has the value at once. */
    void setValue (const juce::String& path, const juce::var& value, bool echo);
    void postCommand (const juce::String& path, const juce::var& arguments);
    /** Delivers a value as if it had arrived; nothing is sent. */
    void emulateSetValue (const juce::String& path, const juce::var& value);

    /** Collects updates and delivers the last one of each path when the period ends. */
    void setupPathTimer (bool enabled, int periodMs);
    /** Delivers what has been collected so far. */
    void handleCachedData();

    /** For the client: an update of one of this listener's paths. */
    void handleUpdatePath (const juce::String& path, const juce::var& data, const juce::var& parameters);

protected:
    using Paths = std::unordered_set<juce::String, Ntwk_PathHash, Ntwk_SamePath>;

    const Paths& getPaths() const { return paths; }

private:
    struct ZTClnt_PathListenerTimer : juce::Timer
    {
        explicit ZTClnt_PathListenerTimer (ZTClnt_PathListener& l) : listener (l) {}
        void timerCallback() override;

        ZTClnt_PathListener& listener;
    };

    int clientIndex = 0;
    Paths paths;
    bool timerEnabled = false;
    int timerPeriod = 0;
    std::map<juce::String, juce::var> cachedUpdates;
    ZTClnt_PathListenerTimer timer{ *this };

    JUCE_DECLARE_NON_COPYABLE (ZTClnt_PathListener)
};
