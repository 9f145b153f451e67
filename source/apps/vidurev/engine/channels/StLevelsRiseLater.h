#pragma once

#include "ZTToolkit.h"

class CMxChannel;

/** While a session or a channel is loaded, the levels of inputs and aux buses only fall. Those that rise follow when the
    plug-ins on their way are in place and have moved to their new settings: the new fader with the old insert could be
    far too loud meanwhile.

    Message thread only.
*/
class StLevelsRiseLater
{
public:
    StLevelsRiseLater();
    ~StLevelsRiseLater();

    /** Where a level counts. */
    struct Place
    {
        std::uint64_t unit;
        unsigned channel, bus, side;
    };

    /** What the unit is to be sent now in the place of a level. If that is less, the channel is asked for all of the bus
        once more, later. */
    static float limit (CMxChannel&, const Place&, float level);

    /** For a level that somebody has changed at the unit: what comes next is compared with that. */
    static void isSet (const Place&, float level);

    /** For a plug-in that comes or goes, by hand too: the channel's levels on that bus wait for it in the same way. */
    static void awaitPlugIn (CMxChannel&, unsigned bus);
    /** True while a level there may be held back. */
    static bool isAwaited (CMxChannel&, unsigned bus);

    /** Before the mixers are taken down: their units play on, but without the plug-ins. */
    static void silencePlugIns();

    /** Returns when the units play the lowered levels of what has plug-ins. The plug-ins' own settings would overtake
        them. */
    static void waitForFallen();

    /** A plug-in that is still to come. As long as one exists, none of the levels that wait rises. */
    class StAwaited
    {
    public:
        StAwaited();
        ~StAwaited();

    private:
        JUCE_DECLARE_NON_COPYABLE (StAwaited)
    };

private:
    JUCE_DECLARE_NON_COPYABLE (StLevelsRiseLater)
};
