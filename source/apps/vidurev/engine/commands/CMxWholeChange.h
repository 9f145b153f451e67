#pragma once

#include "ZTToolkit.h"

#include <memory>
#include <vector>

/** What records have in common that bring back objects as a whole, with all that is below them. */
class CMxWholeChange
{
public:
    virtual ~CMxWholeChange() = default;

    /** The paths of these objects. */
    virtual juce::StringArray GetPlaces() const = 0;

    /** Records of no change, which lead back to how these objects stand now. */
    virtual std::vector<std::unique_ptr<juce::UndoableAction>> RecordWhatStands() const;

    static bool IsIn (const juce::String& path, const juce::String& place)
    {
        return path == place || path.startsWith (place + "/");
    }
};
