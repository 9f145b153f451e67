#pragma once

#include <cstdint>

/** The registers of a card: byte offsets from the start of its register window. The audio side's are in
    PcieAudioRegisters.h. */
enum PcieRegister : uint32_t
{
    kRegBootLoaderVersion = 0x0004,
    kRegFirmwareVersion = 0x0008,
    kRegSerialNumber = 0x0020, // 16 characters
    kRegHardwareID = 0x0030,   // 64 bits
    kRegDSPReset = 0x01A8,
    kRegInterfaceVersion = 0x01AC,

    kRegDMAControl = 0x2200, // bit 0 all, bit d + 1 DSP d, bit d + 9 resets the engine of DSP d
    kRegInterruptEnable = 0x2204,
    kRegInterruptStatus = 0x2208, // write ones to acknowledge
    kRegWallClock = 0x220C,       // 64 bits
    kRegFPGARevision = 0x2218,
    kRegDSPHardReset = 0x221C,
    kRegInitialise = 0x2220,
    kRegCardDescriptor = 0x2234,
    kRegAuxiliaryVersion = 0x2238,
    kRegInterruptStatus2 = 0x2264, // vectors 32 to 63
    kRegInterruptEnable2 = 0x2268,

    kRegMixerWindow = 0x3800,
    kRegPresence = 0x39F8
};

constexpr uint32_t kDSPResetRequest = 0x0BE0DEAF;

/** What identifies a card: its FPGA revision and, for newer cards, its descriptor. */
namespace PcieCard
{
constexpr uint32_t kFamilyWithoutAudio = 6;
constexpr uint32_t kFamilyOffline = 63;
constexpr uint32_t kMaxDSPs = 8;

constexpr bool isNewFormat (uint32_t fpgaRevision) { return fpgaRevision >> 31 != 0; }
constexpr uint32_t oldModel (uint32_t fpgaRevision) { return fpgaRevision >> 28; }
constexpr uint32_t revision (uint32_t descriptor) { return descriptor >> 4 & 0xF; }
constexpr uint32_t numDSPs (uint32_t descriptor) { return descriptor >> 8 & 0xFF; }
constexpr uint32_t family (uint32_t descriptor) { return descriptor >> 20 & 0x3F; }
} // namespace PcieCard

/** The two rings of a DSP, and the registers of each. */
enum PcieRingRegister : uint32_t
{
    kRingPages = 0x00, // four 64-bit bus addresses
    kRingInterruptThreshold = 0x20,
    kRingProducer = 0x24,
    kRingConsumer = 0x28,
    kRingResponse = 0x40 // the response ring's registers follow the command ring's
};
constexpr uint32_t PcieRingBase (uint32_t dsp) { return (dsp < 4 ? 0x2000 : 0x5E00) + 128 * dsp; }

/** The window into a DSP's own memory. */
enum PcieDSPRegister : uint32_t
{
    kDSPRegStatus = 0x00,
    kDSPRegCodeSize = 0x10,
    kDSPRegDMSize = 0x14,
    kDSPRegPMSize = 0x18,
    kDSPRegSDRAMSize = 0x1C,
    kDSPRegMessageIndex = 0x40,
    kDSPRegMessages = 0x44, // 16 entries of 5 words
    kDSPRegCodeStart = 0x184,
    kDSPRegDMStart = 0x188,
    kDSPRegPMStart = 0x18C,
    kDSPRegSDRAMStart = 0x190,
    kDSPRegDMScratch = 0x194,
    kDSPRegPMScratch = 0x198,
    kDSPRegSDRAMScratch = 0x19C,
    kDSPRegStartUp = 0x1A4,
    kDSPRegMeasuredLoad = 0x3C0,
    kDSPRegArchitecture = 0x3C4,
    kDSPRegWatchdog = 0x3C8,
    kDSPRegFault = 0x3CC,
    kDSPRegTakesConnect = 0x3D0
};
constexpr uint32_t PcieDSPBase (uint32_t dsp) { return 0x800 * dsp + (dsp > 3 ? 0x2000 : 0); }

constexpr uint32_t DSP_RAM_STATUS_ERRORS = 0x0080007F;
constexpr uint32_t DSP_RAM_STATUS_SLV1 = 1u << 10;
constexpr uint32_t DSP_RAM_STATUS_SLV2 = 1u << 11;
constexpr uint32_t DSP_RAM_STATUS_SLV3 = 1u << 12;
constexpr uint32_t kDSPNotStarted = 0xA8CAED0F;

constexpr uint32_t kNumRingEntries = 1024;
constexpr uint32_t kRingEntrySize = 16;
constexpr uint32_t kRingPageSize = 4096;
constexpr uint32_t kNumFIFOMessages = 16;
constexpr uint32_t kFIFOMessageWords = 5;
