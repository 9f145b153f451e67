/*
 * Describes the smallest desktop model and supplies the starting table for its relatives. A
 * subclass passes its type id to the protected constructor, takes a copy of the shared table,
 * changes what differs and calls Describe.
 */
#pragma once

#include "engine/topology/DesktopModel.h"
#include "engine/topology/MixerTypeBase.h"

/** The small desktop interface without digital channels. */
class MixerTypeFennick : public MixerTypeBase
{
public:
    MixerTypeFennick() : MixerTypeFennick (kMixerTypeFennick)
    {
        // The shared table sets no conversion targets of its own, so each family member names the
        // other two.
        auto m = AnalogDesktopModel();
        m.convertibleTo = { kMixerTypeJorvex, kMixerTypeCorvaneDovra };
        Describe (std::move (m));
    }

protected:
    // Sets only the type id, so a constructor that uses it must call Describe itself. Going
    // through the public constructor instead would give a subclass the wrong id and describe it
    // twice.
    MixerTypeFennick (eMixerTypeId typeId) : MixerTypeBase (typeId) {}

    /** What the three interfaces of the family share. */
    static MixerModel AnalogDesktopModel()
    {
        using namespace DMixer;

        auto m = DesktopModel();
        m.inputs = { { kIOMic, 2 }, { kIOLine, 2 }, { kIOVirtual, 2, { { 176400, 0 } } } };
        m.outputs = { { kIOLine, 2 },
                      { kIOHeadphone, 4, { { 176400, 2 } }, ChannelRule::cueBuses },
                      { kIOCue, 4, { { 176400, 2 } }, ChannelRule::cueBuses },
                      { kIOVirtual, 2, { { 176400, 0 } } } };

        // The two sockets need a row each because their names follow different patterns. A run
        // such as VIRTUAL 1 with a count of 2 covers channels 0 and 1.
        m.inputRoutes = { { "MIC/LINE/HIZ 1", 1, kIOMicLineHiZ, 0, "1111" },
                          { "MIC/LINE 2", 1, kIOMicLineHiZ, 1, "1111" },
                          { "MON L", 2, kIOMonitor, 0, "11--" },
                          { "VIRTUAL 1", 2, kIOVirtual, 0, "0101" },
                          { "AUX1 L", 2, kIOAux, 0, "11--" },
                          { "AUX2 L", 2, kIOAux, 2, "01--" } };
        // HP and CUE1 are two names for the same cue channels 0 and 1. Their flags are set at
        // different positions, the first two and the last two, so the pair is never active under
        // both names at once.
        m.outputRoutes = { { "MON L", 2, kIOMonitor, 0, "111111" },
                           { "VIRTUAL 1", 2, kIOVirtual, 0, "010101" },
                           { "HP L", 2, kIOCue, 0, "11----" },
                           { "CUE1 L", 2, kIOCue, 0, "----11" },
                           { "RESERVED 1", 6, kIODisk, 0, "010101" } };

        // The last input has always stood at place 19; sessions refer to it there.
        m.session.inputs = { { "ANALOG 1", 2, kIOMic, 0 },
                             { "VIRTUAL 1", 4, kIOVirtual, 24 },
                             { "VIRTUAL 5", 3, kIOVirtual, 28, FactorySession::disabled },
                             { "VIRTUAL 8", 1, kIOVirtual, 31, FactorySession::disabled, 19 } };
        m.session.outputs = { { "HP", 1, kIOCue, 2 },
                              { "CUE 2", 1, kIOCue, 4 },
                              { "CUE 3", 2, kIOCue, 24 },
                              { "MONITOR", 1, kIOMonitor, 0 },
                              { "HP", 1, kIOHeadphone, 28, 1 } };

        m.digitalClocks = false;
        // Matches the two virtual channels in the lists and routes above. The session still holds
        // eight virtual inputs, the last four disabled.
        m.virtualChannels = 2;
        m.altMonitors = MixerModel::noAltMonitors;
        m.maxCueBuses = 1;
        m.cueJacks = { kSyncOutHeadphone };
        // Six ports, one for each channel of the RESERVED run in the output routes.
        m.diskPorts = { 20, 21, 22, 23, 60, 61 };
        m.spansDSPs = false;
        m.inputLatency = { 88, 88, 155, 149 };
        m.outputLatency = { 19, 19, 19, 19 };
        return m;
    }
};
