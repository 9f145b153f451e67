#pragma once

#include "engine/topology/MixerModel.h"

/** What distinguishes the rack interfaces with ADAT and S/PDIF from each other. */
struct AdatRack
{
    int lineOutputs;
    std::vector<RouteRun> analogRoutes;
    std::vector<FactorySession::Inputs> analogInputs; ///< of the factory session
    const char* digitalInputTables = "1111";          ///< route tables in which the S/PDIF inputs are active
    int diskChannels = 16;
    FactorySession::EnabledByUser virtual7 = FactorySession::notStated;
};

/** The routes, names and factory session of a rack interface with ADAT and S/PDIF. */
inline MixerModel AdatRackModel (const AdatRack& rack)
{
    using namespace DMixer;

    MixerModel m;
    m.adatCounts = { { 0, 8 }, { 150001, 4 } };
    m.outputNames = { rack.lineOutputs, true };

    m.inputRoutes = rack.analogRoutes;
    m.inputRoutes.insert (m.inputRoutes.end(), { { "ADAT 1", 4, kIOAdat, 0, "1111" },
                                                 { "ADAT 5", 4, kIOAdat, 4, "0101" },
                                                 { "S/PDIF L", 2, kIODigital, 0, rack.digitalInputTables },
                                                 { "VIRTUAL 1", 8, kIOVirtual, 0, "0101" },
                                                 { "MON L", 2, kIOMonitor, 0, "11--" },
                                                 { "AUX1 L", 2, kIOAux, 0, "11--" },
                                                 { "AUX2 L", 2, kIOAux, 2, "01--" } });
    m.outputRoutes = { { "MON L", 2, kIOMonitor, 0, "1111" },
                       { "LINE 1", rack.lineOutputs, kIOLine, 0, "1111" },
                       { "ADAT 1", 4, kIOAdat, 0, "1111" },
                       { "ADAT 5", 4, kIOAdat, 4, "0101" },
                       { "S/PDIF L", 2, kIODigital, 0, "1111" },
                       { "VIRTUAL 1", 8, kIOVirtual, 0, "0101" },
                       { "CUE1 L", 2, kIOCue, 0, "11--" },
                       { "CUE2 L", 2, kIOCue, 2, "11--" },
                       { "CUE3 L", 2, kIOCue, 4, "01--" },
                       { "CUE4 L", 2, kIOCue, 6, "01--" },
                       { "RESERVED 1", rack.diskChannels, kIODisk, 0, "0101" } };

    m.session.inputs = rack.analogInputs;
    m.session.inputs.insert (m.session.inputs.end(), { { "ADAT 1", 4, kIOAdat, 12 },
                                                       { "ADAT 5", 4, kIOAdat, 20 },
                                                       { "S/PDIF L", 2, kIODigital, 8 },
                                                       { "VIRTUAL 1", 6, kIOVirtual, 24 },
                                                       { "VIRTUAL 7", 1, kIOVirtual, 30, rack.virtual7 },
                                                       { "VIRTUAL 8", 1, kIOVirtual, 31 } });
    m.session.outputs = { { "ANALOG 1", rack.lineOutputs, kIOLine, 8 },
                          { "ADAT 1", 8, kIOAdat, 16 },
                          { "S/PDIF L", 2, kIODigital, 6 },
                          { "CUE 1", 2, kIOCue, 2 },
                          { "CUE 3", 2, kIOCue, 24 },
                          { "MONITOR", 1, kIOMonitor, 0 },
                          { "HP 1", 1, kIOHeadphone, 28, 1 },
                          { "HP 2", 1, kIOHeadphone, 30, 2 } };
    return m;
}

/** The rack interfaces with sixteen line inputs and outputs and an AES/EBU pair. */
inline MixerModel LineRackModel()
{
    using namespace DMixer;

    MixerModel m;
    m.aesebu = true;
    m.referenceLevelInputs = 24;
    m.defaultCueBuses = 4;
    m.outputNames = { 16, false };

    m.inputs = { { kIOLine, 16 }, { kIODigital, 2 }, { kIOVirtual, 8, { { 176000, 0 } } } };
    m.outputs = { { kIOLine, 16 },
                  { kIODigital, 2 },
                  { kIOCue, 4, { { 176000, 2 } }, ChannelRule::cueBuses },
                  { kIOVirtual, 8, { { 176000, 0 } } } };

    m.inputRoutes = { { "LINE 1", 16, kIOLine, 0, "1111" },      { "AES/EBU L", 2, kIOAesEbu, 0, "1111" },
                      { "VIRTUAL 1", 8, kIOVirtual, 0, "0101" }, { "MON L", 2, kIOMonitor, 0, "11--" },
                      { "AUX1 L", 2, kIOAux, 0, "11--" },        { "AUX2 L", 2, kIOAux, 2, "01--" } };
    m.outputRoutes = { { "MON L", 2, kIOMonitor, 0, "1111" },    { "LINE 1", 16, kIOLine, 0, "1111" },
                       { "AES/EBU L", 2, kIOAesEbu, 0, "1111" }, { "VIRTUAL 1", 8, kIOVirtual, 0, "0101" },
                       { "CUE1 L", 2, kIOCue, 0, "11--" },       { "CUE2 L", 2, kIOCue, 2, "11--" },
                       { "CUE3 L", 2, kIOCue, 4, "01--" },       { "CUE4 L", 2, kIOCue, 6, "01--" },
                       { "RESERVED 1", 16, kIODisk, 0, "0101" } };

    m.session.converterMode = true;
    m.session.inputs = { { "ANALOG 1", 8, kIOLine, 0 },
                         { "ANALOG 9", 4, kIOLine, 12 },
                         { "ANALOG 13", 4, kIOLine, 20 },
                         { "AES/EBU 1", 2, kIODigital, 8 },
                         { "VIRTUAL 1", 8, kIOVirtual, 24 } };
    m.session.outputs = { { "ANALOG 1", 16, kIOLine, 8 },
                          { "AES/EBU 1", 2, kIODigital, 6 },
                          { "CUE 1", 2, kIOCue, 2 },
                          { "CUE 3", 2, kIOCue, 24 },
                          { "MONITOR", 1, kIOMonitor, 0 } };
    return m;
}
