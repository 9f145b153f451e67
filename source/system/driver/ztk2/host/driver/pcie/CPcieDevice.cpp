#include "driver/pcie/CPcieDevice.h"

#include "driver/pcie/PcieRegisters.h"
#include "interface/ZTK2MixerWords.h"
#include "interface/ZTK2Models.h"
#include <algorithm>
#include <cstring>

#define ZTLOG_FILE 0x15
#define ZTLOG_FACILITY kZTK2FacPcieDevice

namespace
{
constexpr uint32_t kUnplugged = 0xFFFFFFFF;
constexpr uint32_t kBusCapacity = 0x32000000;
constexpr uint32_t kMuteMs = 50;
} // namespace

CPcieDevice::CPcieDevice (std::shared_ptr<IOPCIDevice> provider, bool diagnosticMode)
    : CZTK2Device (std::move (provider), diagnosticMode)
{
}

CPcieDevice::~CPcieDevice()
{
    UnmapHardware();
    if (m_pDeviceMixer != nullptr)
        m_pDeviceMixer->DetachDevice();
}

ZTK2Status CPcieDevice::Initialize (CPcieIntrManager* interrupts)
{
    m_interrupts = CZTRef<CPcieIntrManager> (interrupts);
    return CZTK2Device::Initialize();
}

uint32_t CPcieDevice::read (uint32_t offset) const
{
    volatile uint32_t* const base = m_base;
    return base != nullptr ? CZTOS::ReadReg (base + offset / 4) : kUnplugged;
}

void CPcieDevice::write (uint32_t offset, uint32_t value)
{
    if (volatile uint32_t* const base = m_base)
        CZTOS::WriteReg (base + offset / 4, value);
}

// ---- identity ----

bool CPcieDevice::GetCapabilities (PcieCardInfo& card)
{
    const CZTLock held (m_registerLock);
    card = {};
    card.fpgaRevision = read (kRegFPGARevision);
    const bool newFormat = PcieCard::isNewFormat (card.fpgaRevision);
    if (newFormat)
        card.descriptor = read (kRegCardDescriptor);
    if (card.fpgaRevision == kUnplugged || card.descriptor == kUnplugged)
    {
        ZTLOG (1, card.fpgaRevision, card.descriptor);
        card.type = -1;
        return false;
    }
    if (newFormat)
        for (uint32_t i = 0; i < sizeof (card.serial); i += 4)
        {
            const uint32_t word = read (kRegSerialNumber + i);
            std::memcpy (card.serial + i, &word, sizeof (word));
        }
    PcieModels::identify (card);
    if (m_reduced && ZTK2Models::Has (card.type, ZTK2Model::sixDSPs))
        card.numDSPs = 2;
    return true;
}

std::string CPcieDevice::Name()
{
    PcieCardInfo card;
    GetCapabilities (card);
    return PcieModels::name (card);
}

uint64_t CPcieDevice::Hwid()
{
    if (m_hwid == 0)
    {
        const CZTLock held (m_registerLock);
        const uint32_t low = read (kRegHardwareID);
        const uint32_t high = read (kRegHardwareID + 4);
        if (low != kUnplugged || high != kUnplugged)
            m_hwid = low | uint64_t (high) << 32;
        ZTASSERT (m_diagMode || m_hwid);
    }
    return m_hwid;
}

ZTK2Status CPcieDevice::fillDeviceInfo (ZTK2DeviceInfo& info)
{
    PcieCardInfo card;
    if (m_base == nullptr || ! GetCapabilities (card))
        return kZTK2ErrUnplugged;
    const bool hasInterfaceVersion = ZTK2Models::Streams (card.type);

    info.recordSize = sizeof (info);
    info.type = card.type;
    info.revision = card.revision;
    info.numDSPs = m_numDSPs;
    info.hardwareID = Hwid();
    info.driverVersion = kZTK2DriverVersionWord;
    std::snprintf (info.name, sizeof (info.name), "%s", PcieModels::name (card).c_str());
    std::memcpy (info.serial, card.serial, sizeof (info.serial));
    info.allocationEnabled = AllocationEnabled();
    info.cardDescriptor = card.descriptor;
    info.hardwareIDCopy = hasInterfaceVersion ? info.hardwareID : 0;

    const CZTLock held (m_registerLock);
    info.fpgaRevision = read (kRegFPGARevision);
    info.firmwareVersion = read (kRegFirmwareVersion);
    info.bootLoaderVersion = read (kRegBootLoaderVersion);
    info.auxiliaryVersion = read (kRegAuxiliaryVersion);
    info.interfaceVersion = hasInterfaceVersion ? read (kRegInterfaceVersion) : kUnplugged;
    info.present = ! ZTK2Models::Has (card.type, ZTK2Model::sixDSPs) || (read (kRegPresence) & 0xFF) == 1;
    const bool unplugged = info.fpgaRevision == kUnplugged || info.firmwareVersion == kUnplugged
                           || info.bootLoaderVersion == kUnplugged || info.auxiliaryVersion == kUnplugged
                           || (hasInterfaceVersion && info.interfaceVersion == kUnplugged);
    return unplugged ? kZTK2ErrUnplugged : kZTK2OK;
}

ZTK2Status CPcieDevice::GetDeviceInfo (void* info, uint32_t size)
{
    if (size > sizeof (ZTK2DeviceInfo))
        return kZTK2ErrInvalidArgument;
    if (! m_online)
    {
        ZTLOG (2, size);
        return kZTK2ErrDeviceOffline;
    }
    ZTK2DeviceInfo record{};
    const ZTK2Status status = fillDeviceInfo (record);
    if (ZTSUCCEEDED (status))
        std::memcpy (info, &record, size);
    else
        ZTLOG (2, status);
    return status;
}

// ---- bring-up ----

ZTK2Status CPcieDevice::MapHardware (volatile uint32_t* base, uint32_t length, uint64_t barAddress)
{
    const uint32_t size = length;
    if (! ZTASSERT (size > 0x2800) || base == nullptr)
        return kZTK2ErrInvalidArgument;
    m_base = base;
    m_registerSpaceSize = length;
    m_barValue = barAddress;
    write (kRegInitialise, 0);
    m_interrupts->MapHardware (base);

    PcieCardInfo card;
    if (! GetCapabilities (card))
    {
        ZTASSERT (ZTSUCCEEDED (kZTK2ErrDeviceOffline));
        return kZTK2ErrDeviceOffline;
    }
    m_fpgaRevision = card.fpgaRevision;
    m_type = card.type;

    bool hasMixer = ZTK2Models::IsInterface (card.type);
    if (PcieCard::isNewFormat (card.fpgaRevision)
        && PcieCard::family (card.descriptor) != PcieCard::kFamilyWithoutAudio)
    {
        auto extension = CZTRef<CPcieAudioExtension>::adopt (new CPcieAudioExtension (DMAContext()));
        if (ZTFAILED (extension->Initialize (card.type, m_interrupts.get())))
            return kZTK2ErrNotEnoughMem;
        if (ZTSUCCEEDED (extension->MapHardware (base, length, barAddress)))
            m_audioExtension = extension;
        else
            hasMixer = false;
    }
    if (hasMixer)
    {
        m_pDeviceMixer = CZTRef<CPcieDeviceMixer>::adopt (new CPcieDeviceMixer);
        m_pDeviceMixer->Initialize (this, base, card.type);
    }
    return _allocateDSPs (card);
}

ZTK2Status CPcieDevice::_allocateDSPs (const PcieCardInfo& card)
{
    const uint32_t count = m_reduced ? 2 : card.numDSPs;
    if (! ZTASSERT_MESSAGE (count > 0 && count <= kMaxDSPs, "Unexpected FPGA revision"))
    {
        ZTLOG (1, card.fpgaRevision, card.descriptor);
        return kZTK2ErrBrokenDSP;
    }

    ZTK2Status status = kZTK2OK;
    for (uint32_t i = 0; i < count && ZTSUCCEEDED (status); ++i)
    {
        m_dsps[i] = CZTRef<CPcieDSP>::adopt (new CPcieDSP (m_diagMode));
        status = m_dsps[i]->Initialize (i, m_interrupts.get(), this, m_dsps[0].get());
        const CZTLock held (m_bufferLock);
        for (const ZTK2DSPProperty ring : { kDSPCommandRing, kDSPResponseRing })
        {
            uint64_t memory = 0;
            m_dsps[i]->GetProperty (ring, &memory, sizeof (memory));
            m_buffers[2 * i + (ring - kDSPCommandRing)] =
                CZTRef<CMacDMABuffer> (reinterpret_cast<CMacDMABuffer*> (memory));
        }
    }
    if (ZTSUCCEEDED (status) && (read (PcieDSPBase (0) + kDSPRegStatus) & DSP_RAM_STATUS_ERRORS) != 0)
    {
        ZTLOG (1, read (PcieDSPBase (0) + kDSPRegStatus));
        status = kZTK2ErrBrokenDSP;
    }
    if (ZTFAILED (status))
    {
        std::fill (std::begin (m_dsps), std::end (m_dsps), nullptr);
        return status;
    }
    m_numDSPs = count;
    return kZTK2OK;
}

void CPcieDevice::SetBarValue (uint64_t barAddress)
{
    m_barValue = barAddress;
    if (m_audioExtension != nullptr)
        m_audioExtension->SetBusAddress (barAddress);
}

ZTK2Status CPcieDevice::ProgramRegisters()
{
    const uint32_t revision = read (kRegFPGARevision);
    if (revision != m_fpgaRevision)
    {
        ZTASSERT (0);
        ZTLOG (1, revision, m_fpgaRevision);
        return kZTK2ErrInitFailed;
    }
    write (kRegInitialise, 0);
    m_interrupts->ProgramRegisters (m_base);
    m_interrupts->ResetDMAEngines();
    write (kRegInterruptStatus, 0xFFFFFFFF);

    for (uint32_t i = 0; i < m_numDSPs; ++i)
    {
        const ZTK2Status status = m_dsps[i]->ProgramRegisters (m_base);
        if (ZTSUCCEEDED (status))
            continue;
        ZTLOG (1, i, status);
        if (i != 2 || m_numDSPs != 6)
            return status;

        // The other four share a board: the card works without it.
        m_reduced = true;
        m_numDSPs = 2;
        std::fill (std::begin (m_dsps) + 2, std::end (m_dsps), nullptr);
    }
    return m_audioExtension != nullptr ? m_audioExtension->ProgramRegisters() : kZTK2OK;
}

ZTK2Status CPcieDevice::Connect (bool argument)
{
    m_interrupts->EnableInterrupts();
    m_online = true;
    if (m_audioExtension != nullptr)
        m_audioExtension->Connect(); // a silent firmware leaves the unit usable, without audio
    if (ZTK2Models::IsOn (m_type, ZTK2Model::thunderbolt))
        _connectToDsps (argument, true);
    SetConnected (true);
    SetOutputMute (false);
    return _checkDSPs();
}

ZTK2Status CPcieDevice::_checkDSPs()
{
    for (uint32_t i = 0; i < m_numDSPs && ! m_diagMode; ++i)
    {
        const uint32_t dspStatus = m_dsps[i]->ReadStatus();
        ZTASSERT ((m_numDSPs > 1)
                  || ! (dspStatus & (DSP_RAM_STATUS_SLV1 | DSP_RAM_STATUS_SLV2 | DSP_RAM_STATUS_SLV3)));
        if ((dspStatus & DSP_RAM_STATUS_ERRORS) != 0)
        {
            ZTLOG (1, i, dspStatus);
            ZTASSERT (0);
            return kZTK2ErrBrokenDSP;
        }
    }
    return kZTK2OK;
}

void CPcieDevice::Shutdown()
{
    m_online = false;
    SetConnected (false);
    SetOutputMute (true);
    m_interrupts->ResetDMAEngines();
    if (m_audioExtension != nullptr)
        m_audioExtension->Shutdown();
}

void CPcieDevice::HardResetDSPs()
{
    if (! ZTK2Models::IsOn (m_type, ZTK2Model::thunderbolt))
    {
        ZTLOG (3, m_type.load());
        return;
    }
    const CZTLock held (m_registerLock);
    if (m_firmwareLoaded)
    {
        write (kRegDSPReset, kDSPResetRequest);
        return;
    }
    write (kRegDSPHardReset, 1);
    write (kRegDSPHardReset, 0);
}

void CPcieDevice::SetOutputMute (bool mute)
{
    if (! ZTK2Models::Has (m_type, ZTK2Model::outputMute) || ! ZTASSERT (m_pDeviceMixer))
        return;
    m_pDeviceMixer->SetOtherParam (kZTK2UnitOutputsMuted, mute);
    if (mute)
        CZTOS::Sleep (kMuteMs);
}

void CPcieDevice::UnmapHardware()
{
    SetConnected (false); // first: nobody is to be sent here any more
    for (const auto& dsp : m_dsps)
        if (dsp != nullptr)
            dsp->UnmapHardware();
    if (m_audioExtension != nullptr)
        m_audioExtension->UnmapHardware();
    if (m_pDeviceMixer != nullptr)
        m_pDeviceMixer->UnmapHardware();
    const CZTLock held (m_registerLock);
    m_base = nullptr;
}

// ---- the rest of the device interface ----

ZTK2Status CPcieDevice::QueryInterface (ZTK2DeviceInterface id, CZTK2Object** result)
{
    *result = nullptr;
    if (id == kZTK2InterfaceMixer)
        *result = m_pDeviceMixer.get();
    else if (id == kZTK2InterfaceAudio)
        *result = m_audioExtension.get();
    if (*result == nullptr)
        return kZTK2ErrInvalidInterface;
    (*result)->AddRef();
    return kZTK2OK;
}

IZTK2DSP* CPcieDevice::DSP (uint32_t index)
{
    if (index < m_numDSPs)
        return m_dsps[index].get();
    ZTLOG (2, index);
    return nullptr;
}

ZTK2Status CPcieDevice::StartTransport (uint32_t, uint32_t flags)
{
    if ((flags & 1) != 0 && ZTK2Models::IsOn (m_type, ZTK2Model::thunderbolt))
        _connectToDsps (true, false);
    return kZTK2OK;
}

ZTK2Status CPcieDevice::ChangeTransportBandwidth (uint32_t)
{
    ZTASSERT (0);
    return kZTK2ErrNotImplemented;
}

void CPcieDevice::GetBandwidthMetrics (ZTK2BandwidthMetrics& metrics)
{
    metrics = { kBusCapacity, kBusCapacity, kBusCapacity, 0, 0 };
}

bool CPcieDevice::ClockSourceIsAvailable (const ZTK2ClockSourceInfo& source)
{
    // A unit without audio has no say: beside it, the interfaces keep their clocks.
    return m_pDeviceMixer == nullptr || m_pDeviceMixer->ClockSourceIsAvailable (source);
}

void CPcieDevice::DumpStateToLog()
{
    ZTLOG (3, m_type.load(), m_numDSPs.load(), Connected(), m_hwid.load());
    m_interrupts->DumpState();
    for (uint32_t i = 0; i < m_numDSPs; ++i)
        ZTLOG (3, i, m_dsps[i]->ReadStatus(), m_dsps[i]->NumPendingMessages(),
               m_dsps[i]->Property (kDSPWatchdog));
}

uint32_t CPcieDevice::DumpWatchdogTimersToLog()
{
    for (uint32_t i = 0; i < m_numDSPs; ++i)
        ZTLOG (3, i, m_dsps[i]->Property (kDSPWatchdog));
    return 1;
}
