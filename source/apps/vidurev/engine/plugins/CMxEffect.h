#pragma once

#include "engine/model/CMxBase.h"
#include "engine/plugins/CMxInsertEffectInfo.h"

class CMxParameter;
class CMxPluginHelper;

/** The node of one insert slot of an input or aux bus, empty or with a plug-in.

    The plug-in runs in the channel's plug-in row; this node shows its name, power, preset and parameters,
    keeps its settings in the session and answers what clients ask of it.
*/
class CMxEffect : public CMxBase, private juce::AudioProcessorListener
{
public:
    /** @param writtenToXml false keeps the insert out of sessions while its bank is empty; it still travels
        when an object is copied */
    explicit CMxEffect (bool writtenToXml);
    ~CMxEffect() override;

    /** The plug-in shown here, or null. */
    virtual ZTPlugInInstance* getAudioPluginInstance() { return m_insert.instance; }
    /** The slot of the channel's plug-in row that belongs to this node. */
    virtual int getUserInsertFXIndexBase() { return GetInt (kPropParentRelativeIndex) + 1; }
    /** Whether it is on, or would be if it had found room. */
    virtual bool IsWanted() { return GetBool (kPropPower) != 0; }
    virtual bool isPreamp() const { return false; }

    /** Gives the plug-in that is here settings from a session. */
    void RestorePlugInSettings (const juce::XmlElement& saved);

    /** The plug-in row of the channel, or null. */
    CMxPluginHelper* getPluginHelper();

    enum EContext
    {
        kInactive = 0,   ///< the plug-in is off
        kLastActive = 1, ///< no powered insert follows
        kFollowed = 2
    };
    EContext getEffectContext();
    /** Tells all who listen which plug-in is shown here. */
    void AnnouncePlugIn();
    /** The delay in samples that the plug-in adds to the channel as things are. */
    int getLatency();
    /** Announce what the plug-ins of the channel have changed about this one. */
    void updateStatus (CMxPluginHelper& row);
    void updateLatency();

    /** Makes one parameter node for each parameter of the plug-in, in its order. */
    void AddPluginControls();
    void RemovePluginControls() { RemoveAllChildren(); }
    /** Announces all parameters, whoever changed them. */
    void ParametersChanged();

    /** Copy and paste between the plug-in's settings and the clipboard that all of the maker's plug-ins
        share. */
    void PluginBarCopySettings();
    void PluginBarPasteSettings();
    bool PluginBarCanPasteSettings();
    void updatePluginBarCanPasteSettings();

    DMixer::Status RestoreIsolatedStateFromXml (const juce::XmlElement& element)
    {
        return RestoreStateFromXml (element);
    }

    DMixer::Status GetAsVar (DMixer::Property, ZTSrv_Parameters& parameters, juce::var& result) override;
    std::unique_ptr<juce::XmlElement> ToXml() override;
    void NamePreset (const juce::String& name) override { m_presetName = name; }
    std::unique_ptr<juce::UndoableAction> CreateUndoableAction (DMixer::Property,
                                                                const DMixer::PropValue& newValue) override;
    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;
    bool TrackChanges (DMixer::Property) override;
    bool CheckStringsForValueChange (DMixer::Property) override;
    void CallPropertyChangeCallbacks (DMixer::Property, const DMixer::PropValue&) override;
    DMixer::Status SaveStateToXml (juce::XmlElement* element) override;
    DMixer::Status RestoreStateFromXml (const juce::XmlElement& element) override;
    DMixer::Status UpdateXml (juce::XmlElement& element) override;

protected:
    /** Listens to the plug-in shown here and to no other; null to none. */
    void ListenTo (ZTPlugInInstance* instance);

private:
    /** The input or aux bus that this insert belongs to, or null. */
    DMixer::CMxObject* GetChannel();
    /** The insert whose plug-in is the pair's, asked of one at its right channel; null otherwise. */
    CMxEffect* GetInsertOfPair();
    /** The one at the right channel that shows this plug-in, too. */
    CMxEffect* GetInsertAtRight();
    /** Says which plug-in there is, and is shown at both channels of a pair. */
    static bool IsShown (DMixer::Property);
    /** The plug-in that was chosen. A preamp that is switched off is not the one shown. */
    ZTPlugInInstance* GetInstance();
    DMixer::Status SetInstanceFrom (const void* pointer);
    DMixer::Status SetByName (const juce::String& name);
    DMixer::Status SetPower (bool on);
    DMixer::Status LoadPreset (const juce::String& preset);
    void RestorePlugIn (const juce::XmlElement& saved, const juce::XmlElement& element);
    bool IsSecondBankInUse();
    CMxParameter* FindParameter (juce::AudioProcessor* processor, int index);

    void audioProcessorParameterChanged (juce::AudioProcessor*, int index, float) override;
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override;
    void audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int index) override;
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int index) override;

    CMxInsertEffectInfo m_insert;
    juce::String m_presetName;
    bool m_canPastePluginBarSettings = false;
    juce::String m_status; ///< as it was told last
    int m_toldLatency = 0;
    const bool m_writtenToXml;
    std::uint64_t m_listeningTo = 0; ///< number of the instance, which may be gone

    /** The settings of a plug-in that is not installed. They are saved again until the insert is used
        otherwise. */
    std::unique_ptr<juce::XmlElement> m_missingPlugIn;
    bool m_missingPlugInPower = false;
};
