#include "plug/VendorInfo.h"

#include "platform/ZTHostProcess.h"
#include "plug/PlugSettings.h"

#include <cstring>

namespace
{
/** Requests to the host in the maker's own numbers. */
enum HostRequest : int
{
    kCheckMASWindow = 1,
    kCheckDigiWindow = 2,
    kCheckTDM = 3,
    kDisableBuffering = 200,
    kGetCarbonPane = 300,
    kBeginGesture = 301,
    kEndGesture = 302
};

bool isSame (const char* name, const char* text)
{
    return text != nullptr && std::strncmp (name, text, VendorInfo::kNameLength) == 0;
}
} // namespace

VendorInfo::VendorInfo (ZTVst2::audioMasterCallback hostCallback, ZTVst2::AEffect* e, Dispatcher d)
    : effect (e), dispatcher (d)
{
    SetAudioMaster (hostCallback);
}

void VendorInfo::SetAudioMaster (ZTVst2::audioMasterCallback hostCallback)
{
    host = hostCallback;
    std::memset (vendor, 0, sizeof (vendor));
    std::memset (product, 0, sizeof (product));
    if (host == nullptr)
        return;
    host (nullptr, ZTVst2::audioMasterGetVendorString, 0, 0, vendor, 0);
    host (nullptr, ZTVst2::audioMasterGetProductString, 0, 0, product, 0);
    vendor[kNameLength - 1] = product[kNameLength - 1] = 0;
}

// ---- the effect ----

int64_t VendorInfo::DispatchPluginMessage (int opcode, int index, int64_t value, void* pointer,
                                           float option) const
{
    return effect != nullptr && dispatcher != nullptr
               ? dispatcher (effect, opcode, index, ZTVst2::VstIntPtr (value), pointer, option)
               : 0;
}

void VendorInfo::SetParameterValue (int index, float value) const
{
    if (effect != nullptr && parameterSetter != nullptr)
        parameterSetter (effect, index, value);
}

float VendorInfo::GetParameterValue (int index) const
{
    return effect != nullptr && parameterGetter != nullptr ? parameterGetter (effect, index) : 0;
}

// ---- what the host is ----

void VendorInfo::CopyVendorString (char* destination) const
{
    if (destination != nullptr)
        std::memcpy (destination, vendor, sizeof (vendor));
}

void VendorInfo::CopyProductString (char* destination) const
{
    if (destination != nullptr)
        std::memcpy (destination, product, sizeof (product));
}

bool VendorInfo::CheckVendorName (const char* text) const { return isSame (vendor, text); }
bool VendorInfo::CheckProductName (const char* text) const { return isSame (product, text); }

bool VendorInfo::CheckProductNameContains (const char* text) const
{
    return text != nullptr && std::strstr (product, text) != nullptr;
}

bool VendorInfo::isHost (const char* vendorName, const char* productName) const
{
    return CheckVendorName (vendorName) && CheckProductName (productName);
}

bool VendorInfo::IsAudioUnit() const
{
    if (! isAudioUnit)
        isAudioUnit = PlugSettings::kForceAUMode.get() != 0 || CheckVendorName ("ZTKAudioUnit");
    return *isAudioUnit;
}

bool VendorInfo::IsSonar() const
{
    return (CheckVendorName ("Cakewalk, Inc") && CheckProductNameContains ("SONAR"))
           || (CheckVendorName ("Twelve Tone Systems") && CheckProductNameContains ("Cakewalk"));
}

bool VendorInfo::IsAudiofileTriumph()
{
    const auto identifier = PlugSettings::getText ("AudiofileTriumphIdentifier");
    return ! identifier.empty() && identifier == ZTHostProcess::get().identifier;
}

bool VendorInfo::CheckRTASAdaptorV2Host() const
{
    return IsAAXPlugin() || isHost ("FXpansion", "Vst2Rtas2")
           || isHost ("TC Works Soft- & Hardware GmbH", "TCAU") || isHost ("Zentara Audio", "Vst2Rtas2");
}

// ---- what the host does ----

int64_t VendorInfo::DispatchHostMessage (int opcode, int index, int64_t value, void* pointer,
                                         float option) const
{
    return effect != nullptr && host != nullptr
               ? host (effect, opcode, index, ZTVst2::VstIntPtr (value), pointer, option)
               : 0;
}

bool VendorInfo::hostCanDo (const char* question) const
{
    return DispatchHostMessage (ZTVst2::audioMasterCanDo, 0, 0, const_cast<char*> (question)) != 0;
}

int64_t VendorInfo::askHost (int request, void* pointer) const
{
    return DispatchHostMessage (ZTVst2::kHostVendorSpecific, request, 0, pointer);
}

int64_t VendorInfo::askHostWithoutEffect (int request) const
{
    return host != nullptr ? host (nullptr, ZTVst2::kHostVendorSpecific, request, 0, nullptr, 0) : 0;
}

int64_t VendorInfo::CheckZTKMAS_NoGUI() const
{
    return CheckMASHost() ? askHostWithoutEffect (kCheckMASWindow) : 0;
}

int64_t VendorInfo::CheckZTKDIGI_NoGUI() const
{
    return CheckVendorName ("ZTKDigiProcess") ? askHostWithoutEffect (kCheckDigiWindow) : 0;
}

int64_t VendorInfo::CheckSupportTDM() const { return askHostWithoutEffect (kCheckTDM); }

bool VendorInfo::DisableRTASAdaptorBuffering() const
{
    return CheckRTASAdaptorV1Host() && askHost (kDisableBuffering) != 0;
}

void* VendorInfo::GetAUCarbonPane() const
{
    void* pane = nullptr;
    if (IsAudioUnit())
        askHost (kGetCarbonPane, &pane);
    return pane;
}

void VendorInfo::NotifyAUBeginAutomationGesture() const { askHost (kBeginGesture); }
void VendorInfo::NotifyAUEndAutomationGesture() const { askHost (kEndGesture); }

bool VendorInfo::GetNeighbors (CChainPluginNeighborInfo& record) const
{
    return askHost (kZTKHostGetNeighbors, &record) != 0;
}

bool VendorInfo::GetMixerInfo (CChainPluginMixerInfo& record) const
{
    return askHost (kZTKHostGetMixerInfo, &record) != 0;
}

uint32_t GetPluginHostSignature() { return uint32_t (ZTKFourLetters ('?', '?', '?', '?')); }
