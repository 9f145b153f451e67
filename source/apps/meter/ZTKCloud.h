#pragma once

#include "device-info/CZTK2Info.h"
#include "ZTToolkit.h"

/** Which of the maker's servers the program talks to: the usual ones, or another environment that a file in the support
    folder names. It is read once, at the start. */
class ZTKCloud
{
public:
    ZTKCloud();
    virtual ~ZTKCloud();

    /** The environment's name in front of the maker's domain. */
    juce::String GetZentraDomain() const;

    /** Adds what the server chooses by: the software's version, unless it is empty, and each unit's hardware. False
        when a unit didn't answer; what was added before stays. */
    static bool CreateLegacyServerURL (CZTK2Info*, juce::URL&, const juce::String& softwareVersion);

private:
    bool loadXtraConfigFile();

    juce::String environment;

    JUCE_DECLARE_NON_COPYABLE (ZTKCloud)
};

/** The domain of the running program's environment; empty without one. */
juce::String GetZentraDomain();

/** False, and the address as it was, without a running program. */
bool CreateLegacyServerURL (CZTK2Info*, juce::URL&, const juce::String& softwareVersion);
