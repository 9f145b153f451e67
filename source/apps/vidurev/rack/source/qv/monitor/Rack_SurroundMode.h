#pragma once

#include "client/MxClnt_Mixer.h"

/** How the monitor's views show one of the eight surround modes.

    An entry is a place in the order of the mode's channels: that of the monitor output's sub-channels, and of the
    mixer's list of surround channels.
*/
struct Rack_SurroundMode
{
    /** The meters of the monitor section. */
    enum EMeter
    {
        kL,
        kC,
        kS,
        kRs,
        kCs,
        kLs,
        kRsr,
        kLsr,
        kLFE,
        kR,
        kNumMeters
    };

    /** The places of speakers on the plan. */
    enum ESurroundChannels
    {
        kTopLeft,
        kTopRight,
        kTopCenter,
        kBottomCenter,
        kBottomLeft,
        kBottomRight,
        kMiddleLeft,
        kMiddleRight,
        kSubwoofer
    };

    struct Meter
    {
        EMeter meter;
        int entry;
        const char* record;
        int width;        ///< in pixels; 0 or less: that much narrower than the record says
        int letterOffset; ///< from the meter's left edge, in modes with letters
    };

    struct Speaker
    {
        ESurroundChannels position;
        int entry;
    };

    /** Where the trim of an entry stands in the calibration, and what it is called there. */
    struct Trim
    {
        const char* label;
        int column, row; ///< of 5 and 3
    };

    enum EName
    {
        kLetters,     ///< a letter below each meter
        kName,        ///< the mode's name below all of them
        kNameInMiddle ///< the same, over the middle half
    };

    const char* name;
    std::vector<Meter> meters; ///< from left to right
    bool centred;              ///< the row of meters stands in the middle, `left` pixels further right
    int left;                  ///< of the first meter
    int gap;
    int scaleOffset;      ///< of the left scale, from the first meter
    int rightScaleOffset; ///< of the right scale, from the last meter's right edge
    EName naming;
    std::vector<Speaker> speakers;
    std::vector<Trim> trims; ///< by entry

    bool isStereo() const { return this == &all()[0]; }

    static const std::vector<Rack_SurroundMode>& all();

    /** The mode of the first unit; stereo for a unit without such modes and for an unknown one. */
    static const Rack_SurroundMode& current (MxClnt_Mixer&);
};
