#pragma once

#include "client/MxClnt_Places.h"
#include "client/MxClnt_Presets.h"

#include <deque>

/** All that the console knows of the mixer, and all that it can ask of it. There is one in the program; views reach it
    with GetMixer().

    What belongs to one channel, unit, insert or preamp, or to the mixer as a whole, stands in the data objects that
    this is made of: MxClnt_ChannelData, MxClnt_DeviceData, MxClnt_EffectData, MxClnt_PreampData, MxClnt_PlugInData,
    MxClnt_SystemData and MxClnt_Presets.
*/
class MxClnt_Mixer : public MxClnt_Presets
{
public:
    using PlugInCatalogue = std::multimap<String, String>; ///< category, plug-in

    MxClnt_Mixer (ZTClnt_Application&, MxClnt_Application&);
    ~MxClnt_Mixer() override;

    //==================================================================================================================
    bool IsConnected() override { return connected; }
    void SetConnected (bool on);
    int GetNumInputs() override { return numInputs; }
    void SetNumInputs (int count);
    int GetNumOutputs() override;
    int GetNumAuxes() override;
    int GetNumPlugIns() override;
    int GetNumDevices();
    bool GetHasSoundCheck() const { return hasSoundCheck; }
    void SetHasSoundCheck (bool on);
    /** Whether its inputs have meters before all processing. */
    bool HasRawInputMeters();
    static String GetDeviceTypeString (int type);
    int GetNumStereoChannels();

    //==================================================================================================================
    using MxClnt_EffectData::GetEffectName;

    int GetEffectCount (EChannelArea area, int channel);
    /** 0 when there is none. */
    int GetFirstEffect (EChannelArea area, int channel);
    /** A negative channel asks for any of the area's, a negative insert for any of the channel's. */
    bool HasEffect (EChannelArea area, int channel, int insert) override;
    /** Why an insert that is on isn't heard; empty when it is. Without any unit nothing is heard, and no insert stands out. */
    String GetEffectFailure (EChannelArea area, int channel, int insert) const
    {
        return IsADeviceOnline() ? GetEffectStatus (area, channel, insert) : String();
    }
    /** The longest of the plug-in's names that fits into a width. */
    String GetEffectNameForFont (EChannelArea area, int channel, int insert, const juce::Font* font,
                                 int width);

    bool IsVisiblePlugIn (const String& name) const { return hiddenPlugIns.count (name) == 0; }
    void SetVisiblePlugIn (const String& name, bool visible);
    /** What can go into an insert, or into a preamp, by category. */
    void GetPossiblePlugIns (bool forPreamp, PlugInCatalogue& plugIns);
    void GetTandorPlugIns (PlugInCatalogue& plugIns) { GetPossiblePlugIns (true, plugIns); }

    /** After a load: tells the views when the mixer has other plug-ins than before. */
    void CheckPlugInList();

    //==================================================================================================================
    /** The console's preferences hold what was known last, so that a new start shows it before the mixer answers. */
    void LoadProperties (juce::PropertySet& properties);
    void SaveProperties (juce::PropertySet& properties);

    //==================================================================================================================
    void ClearSolos();
    bool EnableClearSolos();
    void ClearAllClips();
    /** The clips of one channel, or with all of every one. */
    void ClearClips (EChannelArea area, int channel, int side, bool all);
    bool EnableClearClips() { return IsAMeterCliped(); }
    void CopyToSends (int send);
    /** Lets an online unit blink. */
    void IdentifyDevice (int device);
    /** Only what is offline can be removed. */
    void DeleteDevice (int device);
    void NewSession();
    void OpenSession();
    void SaveSession();
    void SaveSessionAs();
    /** In one undoable step. */
    void SetAllRecordPreEffects (EChannelArea area, bool on) override;
    /** The mixer says first which step is the last one: it may have ended a moment ago, and be somebody else's. */
    void Undo() override { goThroughHistory (true); }
    void Redo() override { goThroughHistory (false); }
    /** Until all copies have what that has moved. A hand on a control waits for it. */
    bool IsGoingThroughHistory() const { return ! stepsToTake.empty(); }
    /** Called when they have, and when another session or song has taken the place of everything. */
    std::function<void()> onHistoryMoved;
    void ParseUndoRedoEnable (const juce::var& list);

    //==================================================================================================================
    void SaveRoutesAsPreset (const String& name);
    void DeleteRoutePreset (const String& name);
    void RenameRoutePreset (const String& from, const String& to);
    void ImportRoutePreset();
    void ExportRoutePreset();

    /** Other routes of that name get a number behind theirs. An empty name is the default one. */
    void SetRouteName (EChannelArea area, int route, const String& name) override;
    String GetDefaultRouteName (EChannelArea area, int route);
    bool RouteNameExists (EChannelArea area, int skip, const String& name);
    void ClearRoute (EChannelArea area, int route);
    void ClearMatchingRoutes (EChannelArea area, int skip, long long hwID, const String& type, int index);

    //==================================================================================================================
    bool IsSendActive (EChannelArea area, int channel, int send);
    bool IsSendAux (EChannelArea area, int channel, int send);
    int GetNumActiveSends (EChannelArea area, int channel);
    int GetNumActiveAuxSends (EChannelArea area, int channel);
    int GetNumActiveCueSends (EChannelArea area, int channel);

    int GetNumCueOutputs() const { return static_cast<int> (cueOutputs.size()); }
    /** Both -1 for none. */
    int CueToOutput (int cue) const;
    int OutputToCue (int output) const;
    bool IsCueActive (int cue);
    bool IsCueSetToMonitor (int cue);

    /** Pairs of outputs to which the monitor mix can be switched. */
    int GetNumAltMons();
    void SetNumAltMons (int count);
    bool IsAltEnabled (int pair);
    float GetAltTrim (int pair);
    void SetAltTrim (int pair, float trim);
    void SetDefaultAltTrim (int pair);

    /** The outputs that play the channels of the surround mix, in its order. */
    const std::vector<int>& GetSurroundChannelsList() const { return surroundChannels; }
    int GetNumSurroundChannels() const { return static_cast<int> (surroundChannels.size()); }

    //==================================================================================================================
    /** Whether two units have the same kinds of inputs, so that one's paths and abilities are the other's. */
    bool HaveSameInputs (int device, int otherDevice);
    /** Units have changed places: their inputs' values go along. */
    void MoveInputs (const MxClnt_Places& from, const MxClnt_Places& to);

    void forgetPaths() override {} ///< resetPaths() knows which of them stay
    void resetPaths() override;
    void updatePath (const String& path, const juce::var& data, const juce::var& parameters) override;
    bool ParsePlugInPresets (const String& name, const juce::var& data) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void ServerConnectionChanged() override;
    void PlugInCategoriesChanged (String plugIn) override;
    void PlugInTandorChanged (String plugIn) override;
    void UndoRedoChanged() override;
    void IOTypeChanged (EChannelArea area, int channel) override;
    void PlugInListChanged() override;
    void ParseInsertParameters (EChannelArea area, int channel, int insert,
                                const juce::var& description) override;
    void RoutesPresetChanged() override;
    void FlexRouteChanged (EChannelArea area, int channel) override;
    void StereoChannelChanged (EChannelArea area, int channel) override;
    void ClockSourceListChanged() override;
    void SampleRateChanged() override;
    void SampleRateListChanged() override;
    void TOSLinkChanged (int device) override;
    void TOSLinkOutputChanged (int device) override;
    void ModifiedSessionsChanged() override;
    void PlugInNameChanged (int plugIn) override;
    void DeviceListChanged() override;
    void TalkbackEnabledChanged() override;
    void TalkbackMasterDeviceChanged() override;
    void SurroundMonitorModeChanged() override;
    void SurroundOutputEnabledChanged() override;

private:
    void goThroughHistory (bool back);
    void takeStep();
    void askForHistory (std::function<void()> thenCall);
    void AddPathsOfInputs();
    void watchUnitOrder (int device);
    void makeCatalogues();

    void LoadCachedProperties (juce::PropertySet&);
    void SaveCachedProperties (juce::PropertySet&);
    void loadChannel (const juce::XmlElement&);

    void AdjustOtherRouteNames (EChannelArea area, int route, const String& name);
    void CreateCueToOutputMap();
    void UpdateSurroundChannelsList();
    void UpdateTalkback();
    void UpdateInputsHaveFlexRouting();
    /** The outputs that can be alternate monitors, two to a pair. */
    std::vector<int> getAltOutputs();

    bool connected = false;
    bool hasSoundCheck = false;
    int numInputs = 8;
    std::set<String> hiddenPlugIns;
    bool cataloguesAreValid = false;
    PlugInCatalogue plugInCatalogue, tandorCatalogue;
    std::vector<String> loadedPlugIns;          ///< the names that the last load brought
    std::unordered_map<String, int> unitOrders; ///< by path, -1 as long as nobody knows
    std::deque<bool> stepsToTake;               ///< through the history, true for back; one at a time
    std::vector<int> cueOutputs;
    std::vector<int> surroundChannels;
};
