#pragma once

#include "ZTToolkit.h"

class CMxInput;

/** While a session is loaded, the levels of inputs only fall. Those that rise follow when the input's plug-ins are in
    place and have moved to their new settings: the new fader with the old insert could be far too loud meanwhile.

    Message thread only.
*/
class StLevelsRiseLater
{
public:
    StLevelsRiseLater();
    ~StLevelsRiseLater();

    /** True when a level must not rise yet. All levels of the input are then sent once more, later. */
    static bool holds (const CMxInput&);

    /** To be told of each level that is lowered. */
    static void hasFallen (const CMxInput&);
    /** Returns when the units play the lowered levels of inputs with plug-ins. The plug-ins' own settings would overtake
        them. */
    static void waitForFallen();

private:
    JUCE_DECLARE_NON_COPYABLE (StLevelsRiseLater)
};
