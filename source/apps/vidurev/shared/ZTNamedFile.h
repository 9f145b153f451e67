#pragma once

#include "ZTToolkit.h"

/** The file or folder that a client names below a folder, whether it exists or not. File() for an empty
    name and for one that leads out of the folder. The suffix is ours and no part of the name. */
juce::File FindNamedFile (const juce::File& folder, const juce::String& name,
                          const juce::String& suffix = {});
