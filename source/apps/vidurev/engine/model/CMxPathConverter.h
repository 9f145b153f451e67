#pragma once

#include "engine/model/CMxBase.h"

/** Names objects by path: /devices/0/inputs/3 is input 3 of the unit at position 0. */
class CMxPathConverter
{
public:
    static juce::String TypeToString (DMixer::ObjectType);                    ///< "input"
    static juce::String TypeToPluralString (DMixer::ObjectType);              ///< "inputs"
    static DMixer::ObjectType PluralStringToObjectType (const juce::String&); ///< -1 for any other word

    /** "/" for the root, empty for null. */
    static juce::String ObjectToPath (DMixer::CMxObject*);

    /** The object the path names, or null. A path that ends in a plural word names a container. What
        follows the last object goes into the remainder; without one, a path that goes on names nothing. */
    static CMxBase* PathToObject (const juce::String& path, juce::String* remainder = nullptr);

private:
    static CMxBase* RemainingToObject (CMxBase*, const juce::StringArray& words, int first,
                                       juce::String* remainder);
};
