#pragma once

#include "ZTToolkit.h"

/** Asks the maker's server for the newest software version. The answer comes as a command. */
class ServerRequestVerInfo
{
public:
    bool StartRequest (bool manual, bool retry, juce::CommandID command);
    void StopRequest();
};
