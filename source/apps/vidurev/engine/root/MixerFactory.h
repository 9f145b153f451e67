#pragma once

#include "interface/ZTK2Models.h"
#include "ZTToolkit.h"

class MixerTypeBase;

/** The supported interface models. Made on first use, deleted at shutdown. */
class MixerFactory : private juce::DeletedAtShutdown
{
public:
    static MixerFactory& get();

    ~MixerFactory() override;

    /** Null for a model that is not supported. */
    MixerTypeBase* GetMixerType (int typeId) const;
    const juce::OwnedArray<MixerTypeBase>& GetMixerTypes() const { return mixerTypes; }

    int GetMixerTypeIdFromIndex (int index) const; ///< -1 outside the list
    juce::String GetMixerNameFromTypeId (int typeId) const;

    /** The model that handles a device type code, -1 when none does. */
    int GetMixerTypeIdForDevice (unsigned deviceType) const;
    bool MixerTypeIsSupported (int typeId) const;

    /** The session a new mixer of that model starts with, empty for one that is not supported. */
    juce::String GetFactoryDefaultXml (int typeId) const;

    /** The model a mixer without a unit gets. */
    int GetDefaultMixerType() const;

private:
    MixerFactory();

    juce::OwnedArray<MixerTypeBase> mixerTypes;
    int defaultMixerType;
    static MixerFactory* instance;
};
