#pragma once

#include "ZTToolkit.h"

/** How texts with Arabic or Hebrew letters are read: from the right, with Arabic letters joined. */
namespace ZTReadingOrder
{
using Letters = std::vector<juce::juce_wchar>;

/** Whether the text has such letters. */
bool matters (const juce::String&);

/** The letters as they stand on the paper, from the left. There are as many as in the text: one that has gone into the one
    before is isInvisible(). */
Letters fromTheLeft (const juce::String&);

/** A name for the beginning of a text of ours, which is still read from the left then. */
juce::String isolate (const juce::String& name);

/** Joiners, marks of direction and the like have no width and no shape. */
bool isInvisible (juce::juce_wchar);

/** What of a text fits into the width. The toolkit leaves out what stands at the right, where such a text begins; here it is
    the text's end. Others are handed back as they are. */
juce::String cutToFit (const juce::String&, const juce::Font&, float width);
} // namespace ZTReadingOrder
