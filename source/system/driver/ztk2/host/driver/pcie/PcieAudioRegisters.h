#pragma once

#include <cstdint>

/** The registers of a card's audio side: byte offsets from the start of its register window. */
enum PcieAudioRegister : uint32_t
{
    kAudioBufferFrames = 0x2240, // less one
    kAudioPosition = 0x2244,
    kAudioControl = 0x2248, // PcieAudioControl
    kAudioLoopBack = 0x224C,
    kAudioNumOutputs = 0x2250,
    kAudioSafetyOffsetTaken = 0x2254,
    kAudioSafetyOffset = 0x2258,
    kAudioNumInputs = 0x225C,
    kAudioDoorbell = 0x2260, // PcieAudioDoorbell
    kAudioBufferKWords = 0x226C,
    kAudioPeriodicInterval = 0x2270,
    kAudioPeerRoutes = 0x2280, // eight 64-bit bus addresses
    kAudioPostWrites = 0x22C0,
    kAudioPeerEnable = 0x22C4,
    kAudioPeerLatencyIndex = 0x22C8,
    kAudioPeerLatencyTrigger = 0x22CC,
    kAudioPeerLatencies = 0x22D0,

    kAudioPeerWindow = 0x7000,  // where other units write their samples, 512 bytes for each channel group
    kAudioOutputPages = 0x8000, // 1024 64-bit bus addresses
    kAudioInputPages = 0xA000,

    // The mailbox, shared with the audio firmware.
    kAudioHeader = 0xC000,
    kAudioInfo = 0xC028,
    kAudioInputs = 0xC1A4,
    kAudioOutputs = 0xC2C4,
    kAudioCLIEnable = 0xC3F4,
    kAudioCLICommandLength = 0xC3F8,
    kAudioCLIResponseLength = 0xC3FC,
    kAudioCLICommand = 0xC400,
    kAudioCLIResponse = 0xC480,
    kAudioPllPhase = 0xC5BC,
    kAudioWindowEnd = 0x10000
};

enum PcieAudioControl : uint32_t
{
    kAudioStop = 0,
    kAudioPrepared = 1,
    kAudioRun = 15,
    kAudioRunFromSource10 = 527,
    kAudioPositionPending = 0x20,
    kAudioError1 = 0x80,
    kAudioError2 = 0x100
};

enum PcieAudioDoorbell : uint32_t
{
    kDoorbellConnect = 1,
    kDoorbellClock = 4,
    kDoorbellDisconnect = 16,
    kDoorbellPhase = 32
};

/** What the firmware wants to say, in kInfoFlags. */
enum PcieAudioFlags : uint32_t
{
    kAudioFlagOutputs = 0x1,
    kAudioFlagInputs = 0x2,
    kAudioFlagClockStatus = 0x10,
    kAudioFlagClockChanged = 0x20,
    kAudioFlagReserved = 0x40,
    kAudioFlagPhaseTaken = 0x80,
    kAudioFlagConnected = 0x200000,
    kAudioFlagSampleRate = 0x400000
};

/** Words of the information block. */
enum PcieAudioInfoWord : uint32_t
{
    kInfoConnectRequest = 1,
    kInfoFlags = 2,
    kInfoClock = 19, // source | rate code << 8
    kInfoClockStatus = 21,
    kInfoClockValue = 22,
    kInfoSampleRate = 23,   // in Hz
    kInfoClockSources = 25, // bits 16 to 31
    kInfoClockNames = 26,
    kInfoOutputLatency = 92,
    kInfoInputLatency = 93,
    kNumInfoWords = 95
};
constexpr uint32_t kNumClockNameWords = 64;

/** Words of the two channel blocks. */
constexpr uint32_t kChannelsInputCount = 3;
constexpr uint32_t kChannelsOutputCount = 4;
constexpr uint32_t kChannelsIDs = 6; // 16 bits each
constexpr uint32_t kNumChannelWords = 72;
constexpr uint32_t kMaxAudioChannels = 128;

constexpr uint32_t kNumAudioHeaderWords = 10;
constexpr uint32_t kAudioBufferSize = 0x400000; // each direction

/** Written into kInfoConnectRequest; host and firmware know each other by it. */
constexpr uint32_t kAudioConnectionMagic = 0x5A544131;
