#pragma once

#include "engine/model/CMxBase.h"
#include "engine/model/CMxPropertyOwner.h"
#include "engine/plugins/CMxEffect.h"

class CMxInput;

/** The preamp controls of an input, shown as a node of their own. The values are the input's. */
class CMxPreamp : public CMxBase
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
    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyDefault (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;
    std::unique_ptr<juce::UndoableAction> CreateUndoableAction (DMixer::Property,
                                                                const DMixer::PropValue& newValue) override;

private:
    CMxPropertyOwner m_owner;
    CMxInput& m_input;
};

/** The plug-in in an input's preamp slot, shown as any other insert. The input keeps its state. */
class CMxPreampEffect : public CMxEffect
{
public:
    explicit CMxPreampEffect (CMxInput& input);

    bool AnnounceInputChange (DMixer::Property, const DMixer::PropValue&);
    /** The input calls it whenever another plug-in sits in its preamp slot. */
    void PreampEffectChanged();

    ZTPlugInInstance* getAudioPluginInstance() override;
    int getUserInsertFXIndexBase() override { return GetInt (kPropParentRelativeIndex); }
    bool isPreamp() const override { return true; }

    void AddedToParent() override;
    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;

private:
    CMxPropertyOwner m_owner;
    CMxInput& m_input;
};
