#pragma once

#include "engine/channels/IOTypes.h"
#include "engine/topology/MixerModel.h"
#include "interface/ZTK2Models.h"
#include "interface/ZTK2Records.h"
#include "vocabulary/Vocabulary.h"

#include <array>
#include <vector>

class CMxInput;
class CMxMixer;
class CMxOutput;

/**
    What one interface model can do: its channels at each sample rate, its front panel, its driver channels
    and its factory session. Nothing else in the engine tests a model by name.

    A model is a small class whose constructor hands over a MixerModel, the table of its facts. It overrides a
    query only when the answer is no plain fact. MixerFactory owns one object of each model; mixers point to
    it.

    Every query is answered at the moment of use from the root's sample rate, the connection, the online units
    and the settings, so ask again instead of keeping an answer. Message thread only.
*/
class MixerTypeBase
{
public:
    /** What stands behind one driver channel. */
    struct IORouteInfo
    {
        juce::String name;
        DMixer::IOType type;
        int index;   ///< channel number within its type, from 0
        bool active; ///< false: listed, but idle at this rate
    };

    virtual ~MixerTypeBase() = default;

    juce::String GetMixerName() const;
    int GetMixerType() const { return m_typeId; }
    /** The version of the model's mixer elements in session files, 0 when sessions carry none. */
    int GetXmlDeviceVersion() const { return m_model.xmlDeviceVersion; }
    /** Whether the descriptor answers for cards of this number. */
    bool SupportsDevice (int card) const;
    /** Whether the mixer is the unit that owns talkback. */
    static bool IsTalkbackMaster (CMxMixer*);

    //==================================================================================================================
    /** A complete session document with one mixer of this model in its factory state. */
    virtual juce::String GetFactoryDefaultXml() const;

    /** The inputs (kInput) or outputs (any other object type) of an I/O type that the unit has now. */
    virtual int ChannelCount (CMxMixer*, unsigned objectType, unsigned ioType) const;

    //==================================================================================================================
    /** Steps of the gain knob's ring of LEDs, 0 without one. */
    virtual int LEDSteps() const;
    virtual bool SPDIFIsAESEBU() const;
    /** Hands a new input the meters and sends it has on this model. */
    virtual void InputAddedToParent (CMxInput*) const;
    virtual int DefaultDelayCompGroup() const;
    virtual bool InputPadsArePaired (CMxInput*) const;
    virtual bool InputSupportsPreamp (CMxInput*) const;
    virtual bool InputSupportsHiZ (CMxInput*) const;
    virtual bool InputSupportsTalkback (CMxInput*) const;
    virtual bool OutputSupportsPad (CMxOutput*) const;
    /** The alternate monitor an output is, 0 for none. Without an output: whether the model has any. */
    virtual int SupportsAltMon (CMxOutput*) const;
    virtual int SupportsAltMonEnabled (CMxOutput*) const;
    /** Sets the table to n + 1 ascending levels in dB and answers n. */
    virtual int GetCRPGATaperTodBTable (const float** table) const;
    virtual bool SupportsOutputsAttenuate() const;
    virtual bool SupportsSingleUnitFlexSort() const;
    virtual bool AsioOrderAndMultiUnitOrderAreDecoupled() const;
    virtual int PreampCount() const;
    virtual bool ReportsLinkBoardMod() const;
    /** ADAT channels each way at a rate; 0 puts no limit on the ADAT outputs. */
    virtual int ADATCountForSampleRate (unsigned rate) const;
    virtual int SupportsDirectOutput() const;
    virtual bool SupportsAuxDirectOutput() const;
    virtual bool SupportsOutputObjects() const;
    virtual bool SupportsSettableTOSLinkInputType() const;
    virtual bool SupportsSettableTOSLinkOutputType() const;
    virtual bool SupportsMADIChannelBlockIndex() const;
    virtual int DefaultCueBusCount() const;
    /** The names of the sockets that the first cue buses have to themselves; empty on most models. */
    std::vector<const char*> CueSockets() const;
    virtual bool SupportsUnprocessedInputMeters() const;
    virtual int MaxInsertCount() const;
    /** The latency in samples that the driver must add for a delay compensation. Answers the output
        latency too. */
    virtual int GetAsioLatencyForDelayComp (unsigned delayComp, unsigned rate, int* inputLatency,
                                            int* outputLatency) const;
    /** Whether the two aux buses run at a rate. Answers aux 2. */
    virtual int AuxAvailable (unsigned rate, int* aux1, int* aux2) const;
    virtual bool SupportsCueOutputDestination() const;
    virtual bool SupportsMixInSource() const;
    virtual bool SupportsPhysicalHPMixInSource() const;
    virtual bool SupportsDim() const;
    virtual bool InputSupportsHiZImpedance (CMxInput*) const;
    virtual bool SupportsCRPGARelay() const;
    virtual int SupportsRemoteMonitorController() const;
    virtual bool SupportsRemoteTalkbackMaster() const;
    virtual bool SupportsSoftFuncSwitch() const;
    virtual bool SupportsFuncSwitchMode (int mode) const;
    virtual bool SupportsLinePGADisable (CMxInput*) const;
    virtual bool SupportsClockSource (int source, CMxMixer*) const;
    virtual bool SupportsSampleRate (unsigned rate) const;

    //==================================================================================================================
    /** The driver's channels. Channels of the driver count from 0, channels of an I/O type from 1. */
    virtual int GetCurrentRouteTableIndex (unsigned rate, unsigned multiUnitOrder, ZTK2AudioDirection) const;
    virtual const IORouteInfo* GetCurrentRouteTable (unsigned rate, unsigned multiUnitOrder,
                                                     ZTK2AudioDirection, int* rowCount) const;
    /** Name, I/O type, 1-based channel number or active state of a driver channel. */
    virtual DMixer::Status GetDefaultASIOChannelInfo (CMxMixer*, ZTK2AudioDirection, unsigned index,
                                                      DMixer::Property, DMixer::PropValue&) const;
    /** Whether a route to this channel carries audio now. */
    virtual bool GetIOIsActive (CMxMixer*, ZTK2AudioDirection, DMixer::IOType, unsigned channel) const;
    /** Whether the channel is offered at all. The driver's own list keeps channels that only this rate
        takes away. */
    virtual bool IsChannelShownForIORoute (CMxMixer*, DMixer::IOType, unsigned channel, bool isOutput,
                                           bool forDriverList) const;
    /** Sets the name and answers true when the model replaces the name of this driver channel. */
    virtual bool GetCustomDefaultRouteName (CMxMixer*, unsigned index, ZTK2AudioDirection,
                                            juce::String& name) const;

    //==================================================================================================================
    virtual bool SupportsMonPreampSwitch() const;
    virtual bool SupportsMonHPSwitch() const;
    virtual bool SupportsSettableCueBusCount() const;
    virtual int MaxCueBusCountAsMaster() const;
    virtual bool SupportsAltMonSwitch() const;
    /** Driver channels of the first and of a further unit, at most and in the mixer's present mode. */
    virtual void ASIOChannelCountMaster (unsigned* inputs, unsigned* outputs) const;
    virtual void ASIOChannelCountExpander (unsigned* inputs, unsigned* outputs) const;
    virtual void CurrentModeASIOChannelCountMaster (CMxMixer*, unsigned* inputs, unsigned* outputs) const;
    virtual void CurrentModeASIOChannelCountExpander (CMxMixer*, unsigned* inputs, unsigned* outputs) const;
    /** Optical port modes of a unit without a stored one, as in OpticalMode. */
    virtual int DefaultTOSLinkInputType() const;
    virtual int DefaultTOSLinkOutputType() const;
    /** Whether an offline mixer of this model may take over a device of that type id. */
    virtual bool CanBeConvertedTo (int typeId) const;
    virtual bool InputSupportsLineReferenceLevel (CMxInput*) const;
    virtual bool DigitalMirrorAvailable (CMxMixer*) const;
    virtual bool SupportsHPMonitorLevel (CMxOutput*) const;
    virtual int DefaultHiZImpedance() const;
    virtual bool SupportsTalkback() const;
    virtual bool SupportsTalkbackSwitch() const;
    virtual int GetTalkbackSynchInChannel() const;
    /** The code of a preamp impedance, which is a choice (0 to 4) or a number of ohms. */
    virtual int ConvertImpedanceToHWCode (int impedance) const;
    virtual bool Supports24dBMode() const;

    //==================================================================================================================
    /** Surround monitoring. Asked with mode 0: whether the model has it. */
    virtual bool SupportsSurroundMonitorMode (int mode) const;
    virtual bool IOIsInUseBySurround (CMxMixer*, ZTK2AudioDirection, DMixer::IOType, unsigned index) const;
    virtual void SurroundModeChanged (CMxMixer*, int mode, bool apply);
    virtual bool OutputSupportsSurround (CMxOutput*) const;
    virtual bool OutputSupportsSurroundMetering (CMxOutput*) const;
    virtual bool OutputSupportsSurroundFoldDown (CMxOutput*) const;
    virtual int GetSurroundChannelIndex (CMxOutput*) const;

    //==================================================================================================================
    /** Low-latency disk channels, and the DSP port of one of them (-1 beyond the last). */
    virtual int GetLLMDiskChannelCount() const;
    virtual int GetDSPSportIOForLLMDiskChannelNumber (unsigned channel) const;
    virtual bool SupportsSettableBusToPhysicalOutputMappingWhenMixMaster() const;
    virtual bool NeedsDelayForAltMonSelectionReadback() const;
    virtual int SpanLatency() const;
    virtual int DefaultDSPSpans() const;
    virtual int SupportsDSPSpanning() const;
    /** The model's veto on the active flag of a row in one of the eight tables. */
    virtual bool IsChannelActiveForIORoute (CMxMixer*, unsigned index, unsigned tableIndex) const;
    /** The sync-out behind a channel of an I/O type, -1 for none. */
    virtual int SynchOutForChannelTypeAndIndex (DMixer::IOType, unsigned channel) const;

protected:
    using RouteTable = std::vector<IORouteInfo>;

    explicit MixerTypeBase (eMixerTypeId);

    /** Takes over the facts, lays out the route tables and registers the names of the outputs. */
    void Describe (MixerModel);

    const MixerModel& Model() const { return m_model; }
    const RouteTable& GetRouteTable (int tableIndex) const
    {
        return m_routeTables[static_cast<size_t> (tableIndex)];
    }
    RouteTable& GetRouteTable (int tableIndex) { return m_routeTables[static_cast<size_t> (tableIndex)]; }

    // What answers may depend on beside the unit itself
    static bool IsInFirewireMode();
    static int CountOnlineUnits();
    static unsigned GetSampleRate (CMxMixer*); ///< in Hz, 0 for a mixer outside the tree

private:
    int CountCueOutputs (CMxMixer&, int available) const;
    /** What the optical port of a direction carries; ADAT without a mixer. */
    int GetOpticalMode (CMxMixer*, bool isOutput) const;
    bool IsDroppedByOpticalMode (CMxMixer*, DMixer::IOType, bool isOutput) const;
    void SubtractDroppedChannels (CMxMixer*, unsigned& inputs, unsigned& outputs) const;

    eMixerTypeId m_typeId;
    MixerModel m_model;
    std::array<RouteTable, kRouteTableCount> m_routeTables;

    JUCE_DECLARE_NON_COPYABLE (MixerTypeBase)
};
