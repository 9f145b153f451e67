#pragma once

#include "platform/ZTRunMark.h"
#include "ZTToolkit.h"

/** Which plug-ins may be loaded, after what earlier runs have ended with.

    Whoever was being loaded when the program ended may only have been disturbed, and is loaded again. One that is met a second
    time in a row is a suspect: its settings when they were the same both times, else the plug-in itself. It is passed over
    until its file is replaced, or somebody has it tried again. Where two starts in a row end at different ones, the third
    loads none. So no third start in a row fails.
*/
class PlugInTrials
{
public:
    /** A plug-in's file as it is now, or as it was when it became known, and settings that it is to get, if any. */
    struct Item
    {
        Item() = default;
        explicit Item (const juce::File& plugIn);
        explicit Item (const juce::PluginDescription& known);
        Item (const juce::PluginDescription& known, const juce::MemoryBlock& settings);

        bool operator== (const Item& other) const
        {
            return plugIn == other.plugIn && settings == other.settings;
        }

        juce::String plugIn, settings;
    };

    explicit PlugInTrials (const std::string& folder);

    /** Whoever ends the program as he should leaves no trace. */
    ~PlugInTrials();

    bool loadsNone() const { return none; }
    bool isSuspect (const Item&) const;
    void tryAllAgain();

    /** Whether the last start got no further than a plug-in. */
    bool hasEndedLastStart() const { return endedLastStart; }
    void startHasSucceeded();

    /** While one lives, a plug-in is being loaded, or gets settings. */
    class StLoading
    {
    public:
        StLoading (PlugInTrials&, Item);
        ~StLoading();

    private:
        PlugInTrials& trials;
        const Item item;
        JUCE_DECLARE_NON_COPYABLE (StLoading)
    };

private:
    enum Phase
    {
        notAtAll, ///< or it ended well
        starting,
        running,
        longAgo ///< a start has got through since: only the very same counts
    };
    struct Run
    {
        static Run fromText (const juce::String&);
        juce::String toText() const;

        Phase phase = notAtAll;
        Item item; ///< what is being loaded
    };
    void judge (const Run& last);
    void write();

    ZTRunMark mark;
    Run now, before;
    bool hasLoadedAgain = false; ///< what the run before had ended with
    juce::StringArray suspects;
    bool none = false, endedLastStart = false;

    JUCE_DECLARE_NON_COPYABLE (PlugInTrials)
};
