#pragma once

#include "plugins/Rack_RemoteInstance.h"

/** What shows a plug-in of an engine elsewhere: the same plug-in if it is installed here, else its web page, else the
    grid of its parameters. */
std::unique_ptr<Rack_RemoteInstance> CreateRemotePlugInInstance (Rack_Window&, const juce::String& plugIn,
                                                                 EChannelArea, int channel, int insert);
