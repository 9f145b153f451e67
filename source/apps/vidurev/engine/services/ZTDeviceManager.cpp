#include "engine/services/ZTDeviceManager.h"

#include "engine/services/ZTK2PcieInterface.h"

ZTDeviceManager::ZTDeviceManager() = default;

ZTDeviceManager::~ZTDeviceManager()
{
    UninitializeDeviceInterface();
    CleanupDeviceInterfaces();
}

bool ZTDeviceManager::Initialize (ZTDeviceType newType)
{
    CreateDeviceInterfaces();
    if (current != nullptr && type == newType && initialised)
        return true;

    UninitializeDeviceInterface();
    type = newType;
    return InitializeDeviceInterface();
}

bool ZTDeviceManager::InitializeDeviceInterface()
{
    UninitializeDeviceInterface();

    current = type >= 0 && type < kNumDeviceTypes ? interfaces[type].get() : nullptr;
    if (current == nullptr)
        return false;

    current->addActionListener (this);
    initialised = current->Initialize (this);
    if (! initialised)
    {
        current->Uninitialize();
        current->removeActionListener (this);
    }
    return initialised;
}

void ZTDeviceManager::UninitializeDeviceInterface()
{
    if (current == nullptr || ! initialised)
        return;
    current->Uninitialize();
    current->removeActionListener (this);
    initialised = false;
}

void ZTDeviceManager::CreateDeviceInterfaces()
{
    if (interfaces[kDeviceTypePcie] == nullptr)
        interfaces[kDeviceTypePcie] = std::make_unique<ZTK2PcieInterface>();
}

void ZTDeviceManager::CleanupDeviceInterfaces()
{
    current = nullptr;
    for (auto& each : interfaces)
        each.reset();
}

//======================================================================================================================
bool ZTDeviceManager::IsDeviceOnline() { return current != nullptr && current->IsOnline(); }
bool ZTDeviceManager::IsSampleRateEnabled() { return current != nullptr && current->IsSampleRateEnabled(); }
bool ZTDeviceManager::SetClock (ZTK2SampleRate rate)
{
    return current != nullptr && current->SetClock (rate);
}
ZTK2SampleRate ZTDeviceManager::GetClock() { return current != nullptr ? current->GetClock() : -1; }

void ZTDeviceManager::SetSync (ZTK2ClockSource source)
{
    if (current != nullptr)
        current->SetSync (source);
}

int ZTDeviceManager::GetSync() { return current != nullptr ? current->GetSync() : -1; }

void ZTDeviceManager::UpdateStreamingFormat (ZTK2SampleRate rate)
{
    if (current != nullptr)
        current->UpdateStreamingFormat (rate);
}

void ZTDeviceManager::SetAdditionalLatency (unsigned input, unsigned output)
{
    if (current != nullptr)
        current->SetAdditionalLatency (input, output);
}

unsigned ZTDeviceManager::GetAdditionalInputLatency()
{
    return current != nullptr ? current->GetAdditionalInputLatency() : 0;
}

unsigned ZTDeviceManager::GetAdditionalOutputLatency()
{
    return current != nullptr ? current->GetAdditionalOutputLatency() : 0;
}

juce::StringPairArray ZTDeviceManager::GetClockNames()
{
    return current != nullptr ? current->GetClockNames() : juce::StringPairArray();
}

juce::StringPairArray ZTDeviceManager::GetSyncNames()
{
    return current != nullptr ? current->GetSyncNames() : juce::StringPairArray();
}

bool ZTDeviceManager::GetLockedState() { return current != nullptr && current->GetLockedState(); }

bool ZTDeviceManager::IsMasterClockSource (juce::uint64 id)
{
    return current != nullptr && current->IsMasterClockSource (id);
}

void ZTDeviceManager::SetMasterClockSource (juce::uint64 id)
{
    if (current != nullptr)
        current->SetMasterClockSource (id);
}

void ZTDeviceManager::UpdateAll (bool everything)
{
    if (current != nullptr)
        current->UpdateAll (everything);
}

juce::String ZTDeviceManager::GetDeviceNameFromGuid (juce::uint64 guid)
{
    return current != nullptr ? current->GetDeviceNameFromGuid (guid) : juce::String();
}

void ZTDeviceManager::SetDeviceNameFromGuid (juce::uint64 guid, const juce::String& name)
{
    if (current != nullptr)
        current->SetDeviceNameFromGuid (guid, name);
}

int ZTDeviceManager::GetErrorCount (int kind)
{
    return current != nullptr ? current->GetErrorCount (kind) : 0;
}

void ZTDeviceManager::ClearErrorCounts()
{
    if (current != nullptr)
        current->ClearErrorCounts();
}
