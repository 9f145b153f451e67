/*
 * Builds the complete table of facts for a model with four preamps, then hands it to Describe,
 * from which the base class answers its queries. It starts from an empty MixerModel and not from a
 * shared rack or desktop table, so a field left out here keeps its default. The one override
 * follows a global setting instead of the table.
 */
#include "engine/topology/MixerTypeOrsena.h"

#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"

using namespace DMixer;

MixerTypeOrsena::MixerTypeOrsena() : MixerTypeBase (kMixerTypeOrsena)
{
    MixerModel m;
    // The ADAT inputs step down twice: 8 at 48000 Hz, 4 at 96000 Hz and 2 at 192000 Hz. S/PDIF and
    // virtual inputs are gone at 192000 Hz.
    m.inputs = { { kIOMic, 4 },
                 { kIOLine, 4 },
                 { kIODigital, 2, { { 176400, 0 } }, ChannelRule::opticalSPDIF },
                 { kIOAdat, 8, { { 88200, 4 }, { 176400, 2 } }, ChannelRule::opticalADAT },
                 { kIOVirtual, 8, { { 176400, 0 } } } };
    m.outputs = { { kIOLine, 4 },
                  { kIODigital, 2, {}, ChannelRule::opticalSPDIF },
                  { kIOAdat, 8, { { 176000, 4 } }, ChannelRule::opticalADAT },
                  { kIOHeadphone, 4, { { 176000, 2 } }, ChannelRule::cueBuses },
                  { kIOCue, 4, { { 176000, 2 } }, ChannelRule::cueBuses },
                  { kIOVirtual, 8, { { 176400, 0 } } } };

    // Names count from 1 and channels from 0, so ADAT 3 starts at channel 2. ADAT takes two runs
    // because its first pair is active at all four flag positions and the other six channels at
    // only two.
    m.inputRoutes = { { "MIC/LINE/HIZ 1", 2, kIOMicLineHiZ, 0, "1111" },
                      { "MIC/LINE 3", 2, kIOMic, 2, "1111" },
                      { "ADAT 1", 2, kIOAdat, 0, "1111" },
                      { "ADAT 3", 6, kIOAdat, 2, "0101" },
                      { "S/PDIF L", 2, kIODigital, 0, "0101" },
                      { "VIRTUAL 1", 8, kIOVirtual, 0, "0101" },
                      { "MON L", 2, kIOMonitor, 0, "11--" },
                      { "AUX1 L", 2, kIOAux, 0, "11--" },
                      { "AUX2 L", 2, kIOAux, 2, "01--" } };
    m.outputRoutes = { { "MON L", 2, kIOMonitor, 0, "1111" },    { "LINE 1", 4, kIOLine, 0, "1111" },
                       { "ADAT 1", 2, kIOAdat, 0, "1111" },      { "ADAT 3", 6, kIOAdat, 2, "0101" },
                       { "S/PDIF L", 2, kIODigital, 0, "0101" }, { "VIRTUAL 1", 8, kIOVirtual, 0, "0101" },
                       { "CUE1 L", 2, kIOCue, 0, "11--" },       { "CUE2 L", 2, kIOCue, 2, "11--" },
                       { "CUE3 L", 2, kIOCue, 4, "01--" },       { "CUE4 L", 2, kIOCue, 6, "01--" },
                       { "RESERVED 1", 12, kIODisk, 0, "0101" } };

    m.session.mixerVersion = 3;
    m.session.integratedPreamps = true;
    // ADAT is split because its numbers are not continuous: 12 to 15, then 20 to 23. No run covers
    // 10, which the talkback calls below use.
    m.session.inputs = { { "ORSENA ANALOG 1", 1, kIOMic, 0 }, { "ANALOG 2", 3, kIOMic, 1 },
                         { "ADAT 1", 4, kIOAdat, 12 },        { "ADAT 5", 4, kIOAdat, 20 },
                         { "S/PDIF L", 2, kIODigital, 8 },    { "VIRTUAL 1", 8, kIOVirtual, 24 } };
    m.session.outputs = { { "ANALOG 1", 4, kIOLine, 8 },      { "ADAT 1", 8, kIOAdat, 16 },
                          { "S/PDIF L", 2, kIODigital, 6 },   { "CUE 1", 2, kIOCue, 2 },
                          { "CUE 3", 2, kIOCue, 24 },         { "MONITOR", 1, kIOMonitor, 0 },
                          { "HP 1", 1, kIOHeadphone, 28, 1 }, { "HP 2", 1, kIOHeadphone, 30, 2 } };
    m.AddTalkback (10);
    // Stays below the assignments to m.session, which would discard anything added to those lists
    // earlier.
    m.AddTalkbackToSession (10);

    m.preamps = 4;
    m.instrumentInputs = 2;
    m.opticalPort = MixerModel::opticalModePerDirection;
    // An output port without a stored mode carries S/PDIF, so the ADAT outputs are not available
    // until the mode changes.
    m.defaultOpticalOutput = kOpticalSPDIF;
    // The limits lie between the usual rates: 48000 Hz gives 8, 88200 and 96000 Hz give 4, 176400
    // Hz gives 2. Keep them in step with the ADAT input row above.
    m.adatCounts = { { 0, 8 }, { 50001, 4 }, { 150001, 2 } };
    m.halvesAdatAtMidRates = true;
    m.virtualChannels = 8;
    m.outputNames = { 4, true };
    m.headphoneLevels = MixerModel::allHeadphoneLevels;
    m.altMonitorSwitch = true;
    m.monitorFocusSwitch = true;
    m.remoteController = true;
    m.remoteTalkbackMaster = true;
    m.inputLatency = { 103, 75, 141, 141 };
    m.outputLatency = { 17, 17, 17, 17 };
    Describe (std::move (m));
}

int MixerTypeOrsena::SupportsDirectOutput() const
{
    // Read at each call, so a change of the setting takes effect without describing the model
    // again.
    return GetGlobalSettings()->GetEnableHiddenFlexRouting() ? 1 : 0;
}
