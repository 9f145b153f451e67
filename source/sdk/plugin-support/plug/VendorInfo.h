#pragma once

#include "interface/ZTKPlugInterfaces.h"

#include <optional>

/** The host and the effect as a plug-in object sees them. Without a host or an effect every question answers 0. */
class VendorInfo
{
public:
    using Dispatcher = decltype (ZTVst2::AEffect::dispatcher);
    using ParameterSetter = decltype (ZTVst2::AEffect::setParameter);
    using ParameterGetter = decltype (ZTVst2::AEffect::getParameter);

    explicit VendorInfo (ZTVst2::audioMasterCallback host = nullptr, ZTVst2::AEffect* effect = nullptr,
                         Dispatcher dispatcher = nullptr);

    /** Asks the host for its names at once. */
    void SetAudioMaster (ZTVst2::audioMasterCallback host);
    void SetAEffect (ZTVst2::AEffect* newEffect) { effect = newEffect; }
    void SetVSTDispatcher (Dispatcher own) { dispatcher = own; }
    void SetVSTParameterSet (ParameterSetter own) { parameterSetter = own; }
    void SetVSTParameterGet (ParameterGetter own) { parameterGetter = own; }
    ZTVst2::AEffect* GetAEffect() const { return effect; }

    // ---- the effect, past the library ----

    int64_t DispatchPluginMessage (int opcode, int index = 0, int64_t value = 0, void* pointer = nullptr,
                                   float option = 0) const;
    int GetNumParameters() const { return effect != nullptr ? effect->numParams : 0; }
    int GetVstUniqueID() const { return effect != nullptr ? effect->uniqueID : 0; }
    int GetVstFlags() const { return effect != nullptr ? effect->flags : 0; }
    void SetParameterValue (int index, float value) const;
    float GetParameterValue (int index) const;

    // ---- what the host is ----

    static constexpr size_t kNameLength = 128;
    const char* GetProductString() const { return product; }
    void CopyVendorString (char* destination) const;
    void CopyProductString (char* destination) const;
    bool CheckVendorName (const char* text) const;
    bool CheckProductName (const char* text) const;
    bool CheckProductNameContains (const char* text) const;

    /** Stays as it was first answered. */
    bool IsAudioUnit() const;
    bool IsAAXPlugin() const { return isHost ("Zentara Audio", "ZTKAAXPlugin"); }
    bool IsCorvaneVidurev() const { return isHost ("Vidurev", "Vidurev") || isHost ("Tarnwell", "Tarnwell"); }
    bool IsZTSmokeTestHost() const { return isHost ("Zentara Audio", "ZTK Smoke Test Host"); }
    bool IsSonar() const;
    static bool IsAudiofileTriumph();
    bool UniqueAudioMasterPerInstance() const { return isHost ("Ableton", "Live"); }
    bool CheckMASHost() const { return CheckVendorName ("ZTKMasEffect"); }
    bool CheckRTASAdaptorV1Host() const { return isHost ("FXpansion", "Vst2Rtas"); }
    bool CheckRTASAdaptorV2Host() const;
    bool Check_NoGUI() const { return ! CheckMASHost() && ! CheckVendorName ("ZTKDigiProcess"); }

    // ---- what the host does ----

    int64_t DispatchHostMessage (int opcode, int index = 0, int64_t value = 0, void* pointer = nullptr,
                                 float option = 0) const;
    bool HostCanDoTempo() const { return hostCanDo ("sendVstTimeInfo"); }
    bool HostCanDoChaining() const { return hostCanDo (kZTKChainPluginCanDo); }

    int64_t CheckZTK_NoGUI() const { return CheckZTKMAS_NoGUI(); }
    int64_t CheckZTKMAS_NoGUI() const;
    int64_t CheckZTKDIGI_NoGUI() const;
    int64_t CheckSupportTDM() const;
    bool DisableRTASAdaptorBuffering() const;
    void* GetAUCarbonPane() const;
    void NotifyAUBeginAutomationGesture() const;
    void NotifyAUEndAutomationGesture() const;
    void SetLogicToLiveMode (int) const {}

    /** False when the host answers nothing; the record is then as it was. */
    bool GetNeighbors (CChainPluginNeighborInfo& record) const;
    bool GetMixerInfo (CChainPluginMixerInfo& record) const;

private:
    bool isHost (const char* vendorName, const char* productName) const;
    bool hostCanDo (const char* question) const;
    int64_t askHost (int request, void* pointer = nullptr) const;
    int64_t askHostWithoutEffect (int request) const;

    ZTVst2::audioMasterCallback host = nullptr;
    ZTVst2::AEffect* effect = nullptr;
    Dispatcher dispatcher = nullptr;
    ParameterSetter parameterSetter = nullptr;
    ParameterGetter parameterGetter = nullptr;
    char vendor[kNameLength] = {};
    char product[kNameLength] = {};
    mutable std::optional<bool> isAudioUnit;
};
