#pragma once

#include "window/Rack_ApplicationRef.h"

#include <map>

/** Notes how the DSPs of a unit are used together. It sends nothing: nothing leaves the process. */
class Rack_DataReporter : public Rack_ApplicationRef, private juce::DeletedAtShutdown
{
public:
    static void createInstance (Rack_Application&);
    static void deleteInstance();
    /** Null before the console has started. */
    static Rack_DataReporter* getInstance() { return instance; }

    /** Does nothing for a unit that isn't there. */
    void UpdateLastSpans (int unit);

    void reportSpanCount (int, int) {}
    void reportActiveSpans (int) {}
    juce::String gatherDeviceData (int unit);

private:
    explicit Rack_DataReporter (Rack_Application&);
    ~Rack_DataReporter() override;

    std::map<int, int> lastMaxSpans, lastActivePairs;

    static Rack_DataReporter* instance;
};
