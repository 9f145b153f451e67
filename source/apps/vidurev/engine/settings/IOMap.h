#pragma once

#include "ZTToolkit.h"

#include <array>
#include <memory>
#include <vector>

/** Which channel of which unit one of the computer's audio channels is connected to. */
struct SIOMapEntry
{
    juce::String hwID;   ///< the unit's 64-bit identifier in decimal
    juce::String hwType; ///< the name of its model
    juce::String name;
    juce::String channelType;
    int channel = 0;
};

/** The saved routes of the computer's audio inputs and outputs. A direction is 1 for inputs and 0 for
    outputs. */
class IOMap
{
public:
    static constexpr unsigned maxEntries = 192;

    SIOMapEntry* getEntry (unsigned index, int direction);

    /** Grows the list as far as it must. */
    void setEntry (unsigned index, int direction, const SIOMapEntry&);

    /** Cuts or extends the list; a size of maxEntries or more is ignored. */
    void setSize (int direction, unsigned size);

    /** Null when the list is empty. */
    std::unique_ptr<juce::XmlElement> toXml (int direction) const;

    /** Replaces each direction that the element has a child for. */
    void fromXml (const juce::XmlElement& parent);

    /** The preset the map was last saved to or recalled from. */
    juce::String presetName;

    /** Answers whether the file had a map. */
    bool read (const juce::PropertySet&);

    /** Stores the preset's name and a map that changed. Nothing of the default map is stored. */
    void write (juce::PropertySet&, bool usingDefault);

private:
    using Entries = std::vector<SIOMapEntry>;

    Entries& list (int direction) { return lists[direction == 1 ? 1 : 0]; }
    static const char* keyOf (int direction);
    static void replace (Entries&, const juce::XmlElement&);

    std::array<Entries, 2> lists;
    bool changed = false;
};
