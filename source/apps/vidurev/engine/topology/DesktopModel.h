/*
 * Builds mixer descriptions in layers: DesktopModel fills in the shared traits, and
 * OpticalDesktopModel starts from that and adds channels, routes and the contents of the factory
 * session. Both return a value, so a caller can go on changing its own model.
 */
#pragma once

#include "engine/topology/MixerModel.h"

/** What the two-preamp desktop interfaces share. Their headphone jack and line outputs 3 and 4 carry the
    first cue buses. */
inline MixerModel DesktopModel()
{
    MixerModel m;
    m.preamps = 2;
    m.instrumentInputs = 1;
    m.digitalMirror = false;
    m.outputPads = MixerModel::monitorAndLine34Pads;
    /* The session writer looks at this too: without direct outputs it leaves out the destination
       and monitor mix properties of inputs. */
    m.directOutputs = false;
    m.headphoneLevels = MixerModel::firstHeadphoneLevel;
    m.monitorFocusSwitch = true;
    m.cue1SendName = "HP";
    m.cue2SendName = "LINE 3-4";
    m.cueDestinations = false;
    m.cueOutputsOfFirstUnit = 2;
    m.session.mixerVersion = 3;
    m.session.integratedPreamps = true;
    return m;
}

/** The desktop interfaces with an optical port. Their sessions all list a talkback input. */
inline MixerModel OpticalDesktopModel (int talkbackInput)
{
    using namespace DMixer;

    auto m = DesktopModel();
    /* ADAT has 8 channels, 4 from 88200 and 2 from 176400. These counts must agree with adatCounts
       below, which has 8, 4 and 2 at its own limits. */
    m.inputs = { { kIOMic, 2 },
                 { kIOLine, 2 },
                 { kIODigital, 2, { { 176400, 0 } }, ChannelRule::opticalSPDIF },
                 { kIOAdat, 8, { { 88200, 4 }, { 176400, 2 } }, ChannelRule::opticalADAT },
                 { kIOVirtual, 4, { { 176400, 0 } } } };
    m.outputs = { { kIOLine, 2 },
                  { kIODigital, 2 },
                  { kIOHeadphone, 4, { { 176400, 2 } }, ChannelRule::cueBuses },
                  { kIOCue, 4, { { 176400, 2 } }, ChannelRule::cueBuses },
                  { kIOVirtual, 4, { { 176400, 0 } } } };

    /* ADAT takes two rows, 2 channels from index 0 and 6 from index 2, because their last columns
       differ. */
    m.inputRoutes = { { "MIC/LINE/HIZ 1", 1, kIOMicLineHiZ, 0, "1111" },
                      { "MIC/LINE 2", 1, kIOMicLineHiZ, 1, "1111" },
                      { "MON L", 2, kIOMonitor, 0, "11--" },
                      { "VIRTUAL 1", 4, kIOVirtual, 0, "0101" },
                      { "ADAT 1", 2, kIOAdat, 0, "1111" },
                      { "ADAT 3", 6, kIOAdat, 2, "0101" },
                      { "S/PDIF L", 2, kIODigital, 0, "0101" },
                      { "AUX1 L", 2, kIOAux, 0, "11--" },
                      { "AUX2 L", 2, kIOAux, 2, "01--" } };
    m.outputRoutes = { { "MON L", 2, kIOMonitor, 0, "111111" },     { "LINE 3", 2, kIOCue, 2, "11----" },
                       { "VIRTUAL 1", 4, kIOVirtual, 0, "010101" }, { "HP L", 2, kIOCue, 0, "11----" },
                       { "CUE1 L", 2, kIOCue, 0, "----11" },        { "CUE2 L", 2, kIOCue, 2, "----11" },
                       { "RESERVED 1", 10, kIODisk, 0, "010101" } };

    /* Hardware inputs count up by one within a run, so ADAT needs two: 12 to 15, then 20 to 23. */
    m.session.inputs = {
        { "ANALOG 1", 2, kIOMic, 0 },       { "ADAT 1", 4, kIOAdat, 12 },
        { "ADAT 5", 4, kIOAdat, 20 },       { "S/PDIF L", 2, kIODigital, 8 },
        { "VIRTUAL 1", 4, kIOVirtual, 24 }, { "VIRTUAL 5", 4, kIOVirtual, 28, FactorySession::disabled }
    };
    /* Has to follow the assignment above, which would throw the talkback input away. */
    m.AddTalkbackToSession (talkbackInput);
    /* Stereo outputs take two sync outputs each, so the two from "CUE 3" use 24 to 27 and the
       headphone pair starts at 28. */
    m.session.outputs = { { "HP", 1, kIOCue, 2 },           { "LINE 3/4", 1, kIOCue, 4, 2 },
                          { "CUE 3", 2, kIOCue, 24 },       { "MONITOR", 1, kIOMonitor, 0 },
                          { "HP", 1, kIOHeadphone, 28, 1 }, { "LINE 3/4", 1, kIOHeadphone, 30, 2 } };

    m.opticalPort = MixerModel::oneOpticalMode;
    m.adatCounts = { { 0, 8 }, { 50001, 4 }, { 150001, 2 } };
    m.halvesAdatAtMidRates = true;
    m.virtualChannels = 4;
    m.altMonitors = MixerModel::line34;
    m.remoteController = true;
    m.maxCueBuses = 2;
    m.cueJacks = { kSyncOutHeadphone, kSyncOutLine34 };
    m.diskPorts = { 20, 21, 22, 23, 60, 61, 62, 63, 30, 31 };
    m.dspSpans = 2;
    return m;
}
