#pragma once

#include "paint/ZTPaint.h"

#include <functional>
#include <vector>

/** The pictures and typefaces that are compiled into the programs. */
namespace ZTBuiltIn
{
struct File
{
    juce::String name;
    juce::MemoryBlock data;
};
using Files = std::vector<File>;

/** Sizes are pixels of the file; the picture is painted at drawn sizes when `scale` is 2. */
File picture (const juce::String& name, float width, float height, const std::function<void (ZTCanvas&)>&,
              float scale = 1);
/** The usual picture, and one with twice as many pixels, whose name ends in "_large". */
void addForAllScreens (Files&, const juce::String& name, float width, float height,
                       const std::function<void (ZTCanvas&)>&);
File drawing (const juce::String& name, const juce::String& svg);

/** What the console has built in, and what every window of the toolkit's own has. */
Files console();
Files toolkit();

Files recallPlugIn();
Files plugInBar();

/** Units and cards from their front, up to 100 by 46, which the toolkit's windows show. */
Files units();

/** Writes a header and a source file with all of them, by name, in namespaces of their own. */
bool write (const juce::File& folder);
} // namespace ZTBuiltIn
