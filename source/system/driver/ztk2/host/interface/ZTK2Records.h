#pragma once

#include "interface/ZTK2Status.h"
#include <cstddef>
#include <cstdint>

/** The records that travel between programs and the driver: little-endian, packed, sizes and offsets
    fixed. */

#pragma pack(push, 1)

using ZTK2DeviceType = int32_t;

enum ZTK2AudioDirection : uint32_t
{
    kZTK2Output = 0,
    kZTK2Input = 1,
    kZTK2NumDirections = 2
};

/** 1 = 44100 Hz, 2 = 48000, 3 = 88200, 4 = 96000, 5 = 176400, 6 = 192000. */
using ZTK2SampleRate = int32_t;
constexpr uint32_t kZTK2SampleRates[] = { 0, 44100, 48000, 88200, 96000, 176400, 192000 };

/** The rate in Hz of a sample-rate code, 0 for an unknown code. */
constexpr uint32_t ZTK2SampleRateToHz (ZTK2SampleRate code)
{
    return code >= 1 && code <= 6 ? kZTK2SampleRates[code] : 0;
}

using ZTK2ClockSource = uint32_t;
constexpr ZTK2ClockSource kZTK2ClockSourceNone = 12;
using ZTK2ClockMode = uint32_t;

enum ZTK2BusType : uint32_t
{
    kZTK2BusPcie = 0,
    kZTK2BusFirewire = 1,
    kZTK2BusUSB = 3,
    kZTK2NumBusTypes = 4
};

enum ZTK2SessionType : uint32_t
{
    kZTK2SessionHost = 0,
    kZTK2SessionEngine = 1,
    kZTK2SessionMeter = 2,
    kZTK2SessionUnnamed = 3,
    kZTK2NumSessionTypes = 4
};

constexpr uint32_t kZTK2ClientNameLength = 40;
constexpr uint32_t kZTK2DriverVersion = 0x090D0001;     // in the system information
constexpr uint32_t kZTK2DriverVersionWord = 0x090D0014; // in the device information
constexpr uint32_t kZTK2BuildNumber = 20;

// ---- information records ----

/** Selector 109. */
struct ZTK2SystemInfo
{
    uint32_t recordSize; // 32, or 28 for callers that have room for no more
    uint32_t numDevices;
    uint32_t driverVersion;
    uint32_t numSessions;
    uint32_t loadLimit;
    uint32_t loadLimitEnabled;
    uint32_t numBuses;
    uint32_t buildNumber;
};
static_assert (sizeof (ZTK2SystemInfo) == 32);
static_assert (offsetof (ZTK2SystemInfo, numBuses) == 24);
static_assert (offsetof (ZTK2SystemInfo, buildNumber) == 28);

/** Selector 110. */
struct ZTK2SessionInfo
{
    uint32_t version; // 100
    char name[80];
    uint32_t sampleRate;
    uint32_t blockSize;
    uint32_t numPlugins;
    uint32_t type; // ZTK2SessionType
};
static_assert (sizeof (ZTK2SessionInfo) == 100);
static_assert (offsetof (ZTK2SessionInfo, sampleRate) == 84);
static_assert (offsetof (ZTK2SessionInfo, type) == 96);

/** Selectors 111 and 157. */
struct ZTK2DeviceInfo
{
    uint32_t recordSize; // 164
    ZTK2DeviceType type; // -1 offline, 0 not recognised
    uint32_t revision;
    uint32_t numDSPs;
    uint32_t reserved1;
    uint64_t hardwareID;
    uint32_t driverVersion;
    uint32_t fpgaRevision;
    uint32_t firmwareVersion;
    uint32_t bootLoaderVersion;
    char name[40];
    char serial[16];
    uint8_t reserved2[24];
    uint32_t allocationEnabled;
    uint32_t interfaceVersion; // all ones for types without one
    uint8_t reserved3[12];
    uint32_t cardDescriptor;
    uint64_t hardwareIDCopy; // 0 for types without an interface version
    uint32_t auxiliaryVersion;
    uint32_t present;
};
static_assert (sizeof (ZTK2DeviceInfo) == 164);
static_assert (offsetof (ZTK2DeviceInfo, hardwareID) == 20);
static_assert (offsetof (ZTK2DeviceInfo, driverVersion) == 28);
static_assert (offsetof (ZTK2DeviceInfo, name) == 44);
static_assert (offsetof (ZTK2DeviceInfo, serial) == 84);
static_assert (offsetof (ZTK2DeviceInfo, allocationEnabled) == 124);
static_assert (offsetof (ZTK2DeviceInfo, interfaceVersion) == 128);
static_assert (offsetof (ZTK2DeviceInfo, cardDescriptor) == 144);
static_assert (offsetof (ZTK2DeviceInfo, hardwareIDCopy) == 148);
static_assert (offsetof (ZTK2DeviceInfo, present) == 160);

/** Size, use and scratch of one data memory, in DSP words. */
struct ZTK2DSPMemoryInfo
{
    uint32_t size; // less scratch
    uint32_t used;
    uint32_t scratch;
};
static_assert (sizeof (ZTK2DSPMemoryInfo) == 12);

enum ZTK2DSPState : uint32_t
{
    kDSPEnabled = 0,
    kDSPFailedDiagnostics = 2,
    kDSPCrashed = 3, // it takes nothing, but may go on
    kDSPNone = 4
};

/** Selector 112. The caller sets `measuredLoad` to ask for it. */
struct ZTK2DSPInfo
{
    uint32_t recordSize; // 80
    uint32_t state;      // ZTK2DSPState
    uint32_t architecture;
    uint32_t reserved;
    uint32_t numPlugins;
    uint32_t codeSize;
    uint32_t codeUsed;
    ZTK2DSPMemoryInfo pm;
    ZTK2DSPMemoryInfo dm;
    ZTK2DSPMemoryInfo sdram;
    uint32_t load; // hundredths of a percent
    uint32_t measuredLoad;
    uint32_t completionWaits;
    uint32_t numAsynchronous;
};
static_assert (sizeof (ZTK2DSPInfo) == 80);
static_assert (offsetof (ZTK2DSPInfo, pm) == 28);
static_assert (offsetof (ZTK2DSPInfo, load) == 64);
static_assert (offsetof (ZTK2DSPInfo, measuredLoad) == 68);
static_assert (offsetof (ZTK2DSPInfo, numAsynchronous) == 76);

/** Selector 137. Bandwidths are in bytes per second. */
struct ZTK2BusInfo
{
    uint32_t type; // ZTK2BusType
    uint64_t busID;
    uint32_t flags;
    uint32_t maximumBandwidth;
    uint32_t usableBandwidth;    // the limit that the user has set
    uint32_t availableBandwidth; // that nobody has taken on the bus
    uint32_t allocatedBandwidth; // taken on the bus for plug-ins
    uint32_t consumedBandwidth;  // used by the plug-ins that are loaded
};
static_assert (sizeof (ZTK2BusInfo) == 36);
static_assert (offsetof (ZTK2BusInfo, maximumBandwidth) == 16);
static_assert (offsetof (ZTK2BusInfo, usableBandwidth) == 20);

/** Selector 114. */
struct ZTK2PluginInfo
{
    uint32_t recordSize; // 20
    uint32_t deviceIndex;
    uint32_t dspIndex;  // within the device
    uint32_t dspNumber; // over all devices
    uint32_t value;
};
static_assert (sizeof (ZTK2PluginInfo) == 20);

/** Selector 158: all units together, as the operating system sees them. */
struct ZTK2AudioDeviceInfo
{
    uint64_t hardwareID; // of the clock master
    char name[32];
    uint32_t numClockSources;
    uint32_t clockSource;
    uint32_t lockState;
    uint32_t sampleRateCode;
    uint32_t sampleRateHz;
    uint32_t infoWord;
    uint32_t numInputs;
    uint32_t reserved1;
    uint32_t numOutputs;
    uint32_t reserved2;
    uint32_t outputLatency;
    uint32_t inputLatency;
    uint32_t additionalOutputLatency;
    uint32_t additionalInputLatency;
    uint32_t reserved3;
    uint32_t numUnits;
    uint64_t unitIDs[8]; // the master first
};
static_assert (sizeof (ZTK2AudioDeviceInfo) == 168);
static_assert (offsetof (ZTK2AudioDeviceInfo, numClockSources) == 40);
static_assert (offsetof (ZTK2AudioDeviceInfo, numInputs) == 64);
static_assert (offsetof (ZTK2AudioDeviceInfo, numOutputs) == 72);
static_assert (offsetof (ZTK2AudioDeviceInfo, outputLatency) == 80);
static_assert (offsetof (ZTK2AudioDeviceInfo, additionalOutputLatency) == 88);
static_assert (offsetof (ZTK2AudioDeviceInfo, numUnits) == 100);
static_assert (offsetof (ZTK2AudioDeviceInfo, unitIDs) == 104);

/** Selector 159. */
struct ZTK2ClockSourceInfo
{
    uint32_t index;
    uint32_t source;
    char name[32];
};
static_assert (sizeof (ZTK2ClockSourceInfo) == 40);

/** Selector 160. */
struct ZTK2ChannelInfo
{
    uint32_t direction;
    uint32_t index;
    uint32_t type; // high byte of the identifier
    uint32_t channelID;
    char name[32];
};
static_assert (sizeof (ZTK2ChannelInfo) == 48);

/** One line of the table that maps the channels of the operating system to those of the units. */
struct ZTK2DriverIoRouting
{
    uint64_t hardwareID;
    uint32_t channelID;
    uint32_t flags; // in requests: kZTK2RoutingSet*
    char name[32];
};
static_assert (sizeof (ZTK2DriverIoRouting) == 48);

constexpr uint32_t kZTK2RoutingSetChannel = 1;
constexpr uint32_t kZTK2RoutingSetName = 2;
constexpr uint32_t kZTK2MaxRoutings = 192;

/** An information reply: a status, then one of the records above, padded. */
template <class Info, size_t replySize>
struct ZTK2InfoReply
{
    ZTK2Status status;
    Info info;
    uint8_t padding[replySize - sizeof (ZTK2Status) - sizeof (Info)];
};
using ZTK2SessionInfoReply = ZTK2InfoReply<ZTK2SessionInfo, 168>;
using ZTK2DSPInfoReply = ZTK2InfoReply<ZTK2DSPInfo, 168>;
using ZTK2BusInfoReply = ZTK2InfoReply<ZTK2BusInfo, 168>;
using ZTK2PluginInfoReply = ZTK2InfoReply<ZTK2PluginInfo, 168>;

/** Selectors 111 and 157. */
struct ZTK2DeviceInfoReply
{
    ZTK2Status status;
    ZTK2DeviceInfo info;
};
static_assert (sizeof (ZTK2DeviceInfoReply) == 168);
static_assert (offsetof (ZTK2DeviceInfoReply, info) == 4);

/** Selectors 158 to 160: the data start at the eighth byte. */
template <class Info>
struct ZTK2AudioInfoReply
{
    ZTK2Status status;
    uint32_t reserved;
    Info info;
    uint8_t padding[176 - 8 - sizeof (Info)];
};
template <>
struct ZTK2AudioInfoReply<ZTK2AudioDeviceInfo>
{
    ZTK2Status status;
    uint32_t reserved;
    ZTK2AudioDeviceInfo info;
};
static_assert (sizeof (ZTK2AudioInfoReply<ZTK2AudioDeviceInfo>) == 176);
static_assert (sizeof (ZTK2AudioInfoReply<ZTK2ClockSourceInfo>) == 176);
static_assert (sizeof (ZTK2AudioInfoReply<ZTK2ChannelInfo>) == 176);
static_assert (sizeof (ZTK2SessionInfoReply) == 168 && sizeof (ZTK2PluginInfoReply) == 168);

// ---- requests ----

/** Selector 102. Rate and block size 0 leave the format as it is. */
struct ZTK2SetSessionFormat
{
    uint32_t sampleRate;
    uint32_t blockSize;
    char name[kZTK2ClientNameLength];
};
static_assert (sizeof (ZTK2SetSessionFormat) == 48);

/** Selector 112. */
struct ZTK2GetDSPInfo
{
    uint32_t device;
    uint32_t dsp;
    uint32_t measuredLoad;
};
static_assert (sizeof (ZTK2GetDSPInfo) == 12);

/** Selector 138. */
struct ZTK2SetBusBandwidth
{
    uint32_t busType;
    uint64_t busID;
    uint32_t percent;
    uint32_t apply;
    uint32_t reserved;
};
static_assert (sizeof (ZTK2SetBusBandwidth) == 24);
static_assert (offsetof (ZTK2SetBusBandwidth, percent) == 12);

/** One level of selector 130: the level is a 32-bit float. */
struct ZTK2MixerLevel
{
    uint32_t bus;
    uint32_t side;
    uint32_t level;
};
static_assert (sizeof (ZTK2MixerLevel) == 12);

/** Selector 130: levels of one mixer input. */
struct ZTK2SetMixerBusParam
{
    uint64_t hardwareID;
    uint32_t input;
    uint32_t count;
    ZTK2MixerLevel levels[10];
};
static_assert (sizeof (ZTK2SetMixerBusParam) == 136);
static_assert (offsetof (ZTK2SetMixerBusParam, levels) == 16);

/** Selector 131. What a, b and c are depends on the kind. */
struct ZTK2SetMixerParam
{
    uint64_t hardwareID;
    uint32_t kind; // ZTK2MixerParamKind
    uint32_t a;
    uint32_t b;
    int32_t c;
};
static_assert (sizeof (ZTK2SetMixerParam) == 24);
static_assert (offsetof (ZTK2SetMixerParam, a) == 12);

enum ZTK2MixerParamKind : uint32_t
{
    kZTK2MixerBusEnable = 0,     // bus, enable
    kZTK2MixerInput = 1,         // input, parameter, value
    kZTK2MixerOther = 2,         // parameter, value
    kZTK2MixerAckSampleRate = 3, // rate
    kZTK2MixerGather = 16        // 1: what follows waits; 0: it leaves, all together
};

enum ZTK2MixerQuestion : uint32_t
{
    kZTK2MixerEnabledBuses = 0, // bit b: bus b
    kZTK2MixerHasTakenAll = 1   // 1 when the unit plays everything that it was sent before the mark
};

/** Selector 170. */
struct ZTK2GetMixerParam
{
    uint64_t hardwareID;
    uint32_t kind; // ZTK2MixerQuestion
    uint32_t mark; // stands for the moment in which it is first asked with; 0 for now
    uint32_t reserved;
};
static_assert (sizeof (ZTK2GetMixerParam) == 20);

/** Selector 170. */
struct ZTK2GetMixerParamReply
{
    ZTK2Status status;
    uint32_t value;
};
static_assert (sizeof (ZTK2GetMixerParamReply) == 8);

constexpr uint32_t kZTK2NumReadbackWords = 40;

/** Selector 136. */
struct ZTK2GetMixerReadback
{
    uint64_t hardwareID;
    uint32_t count;
    uint32_t first;
};
static_assert (sizeof (ZTK2GetMixerReadback) == 16);

/** Word 38 is the XOR of the words before it, word 39 its complement. */
struct ZTK2MixerReadbackReply
{
    ZTK2Status status;
    uint32_t words[kZTK2NumReadbackWords];
};
static_assert (sizeof (ZTK2MixerReadbackReply) == 164);

/** Selector 166. */
struct ZTK2SetDriverParameter
{
    uint32_t parameter;
    uint32_t reserved;
    uint64_t value;
};
static_assert (sizeof (ZTK2SetDriverParameter) == 16);

/** Selector 167: the parameter number, or all ones when there is no such parameter. */
struct ZTK2GetDriverParameterReply
{
    uint32_t parameter;
    uint32_t reserved;
    uint64_t value;
};
static_assert (sizeof (ZTK2GetDriverParameterReply) == 16);

/** Selector 171; `count` routings follow. */
struct ZTK2SetIoRoutings
{
    uint32_t reserved;
    uint32_t direction;
    uint32_t first;
    uint32_t count;
};
static_assert (sizeof (ZTK2SetIoRoutings) == 16);

/** Selector 172; `count` routings follow. Requests have the same form. */
struct ZTK2IoRoutingsReply
{
    ZTK2Status status;
    uint32_t direction;
    uint32_t first;
    uint32_t count;
};
static_assert (sizeof (ZTK2IoRoutingsReply) == 16);

/** Selectors 173 to 175. */
struct ZTK2CLIRecord
{
    uint32_t device;
    char text[128];
};
static_assert (sizeof (ZTK2CLIRecord) == 132);

/** Selector 165. A callback of 0 ends the notifications. */
struct ZTK2SetNotificationParams
{
    uint64_t is64Bit;
    uint64_t callback;
    uint64_t reference;
};
static_assert (sizeof (ZTK2SetNotificationParams) == 24);

/** Selector 144; the request body follows. */
struct ZTK2DeviceRequestHeader
{
    uint32_t device;
    uint32_t request;
};
static_assert (sizeof (ZTK2DeviceRequestHeader) == 8);

/** A message to or from DSP programs (selectors 120 and 123). */
struct ZTK2Message
{
    uint32_t word0; // 0x80000000: to every instance
    uint32_t type;  // also the identity under which a waiting message is replaced
    uint32_t reserved[2];
    uint32_t values[4];
};
static_assert (sizeof (ZTK2Message) == 32);
static_assert (offsetof (ZTK2Message, values) == 16);

constexpr uint32_t kZTK2MessageToAll = 0x80000000;
constexpr uint32_t kZTK2MessageBypass = 9;
constexpr uint32_t kZTK2MessageDelayComp = 10;

// ---- driver log ----

/** One entry of the driver log. */
struct ZTLogEntry
{
    uint32_t code;
    uint16_t index; // low 16 bits of the running number
    uint8_t facility;
    uint8_t level;
    uint64_t time;
    uint64_t arguments[4];
};
static_assert (sizeof (ZTLogEntry) == 48);
static_assert (offsetof (ZTLogEntry, facility) == 6);
static_assert (offsetof (ZTLogEntry, time) == 8);
static_assert (offsetof (ZTLogEntry, arguments) == 16);

/** Selector 149. */
struct ZTK2LogReadEntries
{
    uint32_t reserved[2];
    uint32_t count;
    uint32_t first;
};
static_assert (sizeof (ZTK2LogReadEntries) == 16);
static_assert (offsetof (ZTK2LogReadEntries, count) == 8);

// ---- audio mixer clients ----

/** Selector 177, both ways. */
struct ZTK2AudioClientRequest
{
    ZTK2Status status;
    union
    {
        char name[512];
        uint32_t clientID; // in the reply
    };
    uint32_t bufferSizeInFrames;
    uint32_t flags;
    uint64_t user1; // handed back unchanged
    uint64_t user2;
};
static_assert (sizeof (ZTK2AudioClientRequest) == 540);
static_assert (offsetof (ZTK2AudioClientRequest, bufferSizeInFrames) == 516);
static_assert (offsetof (ZTK2AudioClientRequest, user1) == 524);
static_assert (offsetof (ZTK2AudioClientRequest, user2) == 532);

/** Selector 184, one for each client. */
struct AudioMixerClientStats
{
    char name[512];
    uint32_t blockSize;
    uint64_t counters[5];
};
static_assert (sizeof (AudioMixerClientStats) == 556);

constexpr uint32_t kAudioMixerStatsBins = 1024;

/** Selector 184. */
struct AudioMixerStats
{
    uint32_t transportRunning;
    uint32_t sampleRateHz;
    uint32_t hardwareBlockSize;
    uint64_t counters[3];
    uint32_t numClients;
    uint8_t reserved[8928];
    uint64_t periodicCalls;
    uint32_t numBins;
    uint64_t histogram[kAudioMixerStatsBins];
    uint64_t lateCalls;
};
static_assert (sizeof (AudioMixerStats) == 17180);
static_assert (offsetof (AudioMixerStats, numClients) == 36);

/** Selector 184. */
struct ZTK2AudioMixerStatsReply
{
    ZTK2Status status;
    AudioMixerStats mixer;
    AudioMixerClientStats clients[16];
};
static_assert (sizeof (ZTK2AudioMixerStatsReply) == 26080);
static_assert (offsetof (ZTK2AudioMixerStatsReply, clients) == 17184);

#pragma pack(pop)
