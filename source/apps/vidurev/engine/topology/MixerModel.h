#pragma once

#include "engine/channels/IOTypes.h"
#include "engine/topology/FactorySession.h"

#include <array>
#include <vector>

/** What an optical port carries, the value of "kPropTOSLINKType" and "kPropTOSLINKOutputType". */
enum OpticalMode : int
{
    kOpticalSPDIF = 2,
    kOpticalADAT = 3
};

/** Where a unit's physical outputs start. The numbers are those of "kPropSynchOut". */
enum SyncOut : int
{
    kSyncOutMonitorPair = -1, ///< the name of the monitor outputs, which are 0 and 1
    kSyncOutMonitor = 0,
    kSyncOutDigital = 6,
    kSyncOutLine = 8,
    kSyncOutAdat = 16,
    kSyncOutHeadphone = 28,
    kSyncOutLine34 = 30 ///< on the desktop interfaces
};

/** The route tables of a model. The first eight are chosen by direction, sample rate and place in the
    chain of units; the last two stand in for the first unit's outputs while further units are online, on
    models that have them. */
enum RouteTableIndex : int
{
    kInputHiMaster,
    kInputHiSlave,
    kInputLoMidMaster,
    kInputLoMidSlave,
    kOutputHiMaster,
    kOutputHiSlave,
    kOutputLoMidMaster,
    kOutputLoMidSlave,
    kOutputHiMasterMultiUnit,
    kOutputLoMidMasterMultiUnit,
    kRouteTableCount
};

/**
    Driver channels that stand together in every route table of a direction, their names and channel numbers
    counting up.

    The tables have a letter each, in the order Hi master, LoMid master, Hi slave, LoMid slave and, for
    outputs of models that need them, Hi and LoMid master with further units online: '1' active, '0' idle, '-'
    when the table lacks the channels.
*/
struct RouteRun
{
    const char* firstName;
    int count;
    DMixer::IOType type;
    int firstIndex;
    const char* tables;
};

/** How many channels of an I/O type a unit has. */
struct ChannelRule
{
    enum Condition
    {
        always,
        opticalSPDIF, ///< only while the optical port of that direction carries S/PDIF
        opticalADAT,  ///< only while it carries ADAT
        cueBuses,     ///< one for each cue bus in use, up to the count
        talkback      ///< only on the unit that owns talkback
    };

    /** From this sample rate on there are so many instead. */
    struct Step
    {
        unsigned rate;
        int count;
    };

    DMixer::IOType type;
    int count;
    std::vector<Step> steps = {}; ///< by ascending rate
    Condition condition = always;
};

/** The facts of an interface model. A field that a model leaves alone has the answer most models give. */
struct MixerModel
{
    //==================================================================================================================
    std::vector<ChannelRule> inputs, outputs;
    std::vector<RouteRun> inputRoutes, outputRoutes;
    FactorySession session;
    int xmlDeviceVersion = 0;       ///< of its mixer elements in session files
    std::vector<int> convertibleTo; ///< types whose devices an offline mixer of this one may take over

    //==================================================================================================================
    // Analog inputs, by their hardware numbers from 0: the preamps come first, the instrument jacks first of
    // all.
    int preamps = 0;
    int instrumentInputs = 0;
    bool instrumentImpedance = true; ///< their impedance can be chosen
    bool wideImpedanceRange = false; ///< of the preamps
    int firstReferenceLevelInput = 0, referenceLevelInputs = 0;
    bool bypassesPreampForLine = false;

    //==================================================================================================================
    enum OpticalPort
    {
        noOpticalPort,
        oneOpticalMode, ///< the mode of the input holds for both directions
        opticalModePerDirection
    };
    OpticalPort opticalPort = noOpticalPort;
    OpticalMode defaultOpticalInput = kOpticalSPDIF, defaultOpticalOutput = kOpticalADAT;
    std::vector<ChannelRule::Step>
        adatCounts;                    ///< ADAT channels from a rate on; empty: no limit on the ADAT outputs
    bool halvesAdatAtMidRates = false; ///< routes to ADAT 5 to 8 are not offered between 50 and 150 kHz
    int virtualChannels = 0;   ///< routes to virtual channels beyond these are not offered; 0: no limit
    bool aesebu = false;       ///< the digital pair is AES/EBU, not S/PDIF
    bool digitalMirror = true; ///< it can mirror the monitor, unless its port carries ADAT
    bool digitalClocks = true; ///< the clock can come from a digital input

    //==================================================================================================================
    /** The outputs that have names to choose them by: the monitor, the digital pair, line outputs and ADAT
        channels. */
    struct OutputNames
    {
        int lines = 0; ///< 0: the model registers no names at all
        bool adat = false;
    };
    OutputNames outputNames;

    enum OutputPads
    {
        noPads,
        linePads,
        lineAndMonitorPads,
        monitorAndLine34Pads
    };
    OutputPads outputPads = lineAndMonitorPads;
    bool attenuatesOutputs = true;
    bool directOutputs = true; ///< inputs can go straight to an output

    enum HeadphoneLevels
    {
        noHeadphoneLevels,
        firstHeadphoneLevel,
        allHeadphoneLevels
    };
    HeadphoneLevels headphoneLevels = noHeadphoneLevels;

    //==================================================================================================================
    // Monitor section and front panel
    enum AltMonitors
    {
        noAltMonitors,
        linePairs, ///< line 1/2 is ALT 1 and line 3/4 is ALT 2
        line34     ///< line 3/4 is ALT 1
    };
    AltMonitors altMonitors = linePairs;
    bool altMonitorSwitch = false;
    bool delaysAltMonitorReadback = false; ///< the panel reports the old selection for a moment
    bool monitorRelay = false;             ///< the gain stage of the monitor output can be bypassed
    bool monitorFocusSwitch = false;       ///< the knob switches between monitor, headphone and preamp
    int functionSwitchModes = 0;           ///< 0: no function switch
    bool remoteController = false;         ///< a further unit can control the monitor
    bool has24dBMode = false;
    bool talkback = false;
    int talkbackInput = 10; ///< hardware number of its microphone
    bool remoteTalkbackMaster = false;

    //==================================================================================================================
    int defaultCueBuses = 2;
    int maxCueBuses = 4;
    const char* cue1SendName = "CUE 1";
    const char* cue2SendName = "CUE 2";
    bool cueDestinations = true; ///< cue buses can go to any output

    // Some models have their first cue buses wired to jacks of their own.
    std::vector<int> cueJacks;      ///< first sync-out of each
    int cueOutputsOfFirstUnit = 0;  ///< the first unit has no more cue outputs than these; 0: no limit
    bool cuesNeedFirstUnit = false; ///< and there are none while no unit is the first one

    //==================================================================================================================
    std::vector<int> diskPorts = { 80, 81, 82, 83, 84, 85, 86, 87, 88, 89, 90, 91, 92, 93, 94, 95 };
    int spanLatency = 69;
    int dspSpans = 4;
    bool spansDSPs = true;

    /** Extra driver latency in samples: below 50, 100 and 150 kHz, and above. */
    using Latency = std::array<int, 4>;
    Latency inputLatency = { 84, 84, 145, 145 };
    Latency outputLatency = { 14, 10, 10, 10 };

    //==================================================================================================================
    /** Adds a talkback microphone on that hardware input. */
    void AddTalkback (int hardwareInput);
    /** Adds the talkback input of the factory session and the unused input beside it. */
    void AddTalkbackToSession (int hardwareInput);
};
