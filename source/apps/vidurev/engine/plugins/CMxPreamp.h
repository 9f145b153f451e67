#pragma once

#include "engine/model/CMxBorrowing.h"
#include "engine/plugins/CMxEffect.h"

class CMxInput;

/** The preamp controls of an input, shown as a node of their own. The values are the input's. */
class CMxPreamp : public CMxBorrowing<CMxBase>
{
public:
    explicit CMxPreamp (CMxInput& input);

    /** Announces a change of an input on its preamp node or on that node's effect, whichever shows the
        property. False when neither does. */
    static bool AnnounceChange (CMxBase& channel, DMixer::Property, const DMixer::PropValue&);

    void AddedToParent() override;
    std::unique_ptr<juce::XmlElement> ToXml() override { return nullptr; }
    bool GetPropertyState (DMixer::Property) override;
    bool HasPropertyState (DMixer::Property) override;
    void GetExportedProperties (std::set<DMixer::Property>&) override;
    std::unique_ptr<juce::UndoableAction> CreateUndoableAction (DMixer::Property,
                                                                const DMixer::PropValue& newValue) override;

private:
    CMxInput& m_input;
};

/** The plug-in in an input's preamp slot, shown as any other insert. The input keeps its state. */
class CMxPreampEffect : public CMxBorrowing<CMxEffect>
{
public:
    explicit CMxPreampEffect (CMxInput& input);

    /** The input calls it whenever another plug-in sits in its preamp slot. */
    void PreampEffectChanged();

    ZTPlugInInstance* getAudioPluginInstance() override;
    int getUserInsertFXIndexBase() override { return GetInt (kPropParentRelativeIndex); }
    bool IsWanted() override;
    bool isPreamp() const override { return true; }
    void NamePreset (const juce::String&) override;

    void AddedToParent() override;
    DMixer::Status SaveStateToXml (juce::XmlElement*) override;
    DMixer::Status RestoreStateFromXml (const juce::XmlElement&) override;
    /** A plug-in's standard, not the input's. */
    DMixer::Status GetPropertyDefault (DMixer::Property property, DMixer::PropValue& value) override
    {
        return CMxEffect::GetPropertyDefault (property, value);
    }
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;

private:
    CMxInput& m_input;
};
