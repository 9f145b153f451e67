#pragma once

#include "engine/model/CMxBase.h"

#include "interface/ZTK2Records.h"

class CMxMixer;
class MixerTypeBase;

/** The node of one audio channel that a unit offers to the driver. Its model answers for it, according to
    the present sample rate and the place of the unit. Not saved. */
class CMxASIORoutes : public CMxBase
{
public:
    /** Whether the channel takes part in the routing in the unit's present mode. */
    bool ShowInCurrentMode (CMxMixer*);

    /** Tells whoever listens which answers have changed since the last call. */
    void UpdatePropertyStates() override;

    std::unique_ptr<juce::XmlElement> ToXml() override { return nullptr; }
    bool ExportedAsString (DMixer::Property) override;

protected:
    CMxASIORoutes (DMixer::ObjectType, const juce::String& name, ZTK2AudioDirection);

    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;
    DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&) override;

private:
    static constexpr DMixer::Property ofModel[] = { kPropName, kPropIOType, kPropDeviceHwID,
                                                    kPropDriverRouteChanIndex, kPropActive };

    static bool IsOfModel (DMixer::Property);

    const ZTK2AudioDirection m_direction;
    juce::String told[std::size (ofModel)]; ///< in their order
};

class CMxASIORoutesInputs : public CMxASIORoutes
{
public:
    CMxASIORoutesInputs();
};

class CMxASIORoutesOutputs : public CMxASIORoutes
{
public:
    CMxASIORoutesOutputs();
};
