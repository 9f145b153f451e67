/*
 * Keeps one list of supported mixer types and answers lookups in it by type id, list index or
 * device code. The list and the default type are set up once, when get() first constructs the
 * object, so the global settings must exist by then.
 */
#include "engine/root/MixerFactory.h"

#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"
#include "engine/topology/MixerTypes.h"
#include "interface/ZTK2Models.h"

MixerFactory* MixerFactory::instance = nullptr;

MixerFactory& MixerFactory::get()
{
    if (instance == nullptr)
        instance = new MixerFactory();
    return *instance;
}

MixerFactory::MixerFactory() : defaultMixerType (DMixer::GetGlobalSettings()->GetDefaultMixerType())
{
    for (auto& type : CreateMixerTypes())
        mixerTypes.add (type.release());

    // Can only be checked once the list above is filled. A setting that names an unsupported type
    // falls back to Kelmoor.
    if (! MixerTypeIsSupported (defaultMixerType))
        defaultMixerType = kMixerTypeKelmoor;
}

// Clearing the pointer keeps get() from returning a deleted object; a later call would build a new
// one.
MixerFactory::~MixerFactory() { instance = nullptr; }

MixerTypeBase* MixerFactory::GetMixerType (int typeId) const
{
    const auto type = std::find_if (mixerTypes.begin(), mixerTypes.end(),
                                    [=] (auto* t) { return t->GetMixerType() == typeId; });
    return type != mixerTypes.end() ? *type : nullptr;
}

int MixerFactory::GetMixerTypeIdFromIndex (int index) const
{
    // OwnedArray returns null for an index outside its range, negative ones included.
    const auto* type = mixerTypes[index];
    return type != nullptr ? type->GetMixerType() : kMixerTypeNone;
}

juce::String MixerFactory::GetMixerNameFromTypeId (int typeId) const
{
    const auto* type = GetMixerType (typeId);
    return type != nullptr ? type->GetMixerName() : juce::String();
}

int MixerFactory::GetMixerTypeIdForDevice (unsigned deviceType) const
{
    const auto type = ZTK2Models::MixerTypeOfCard (static_cast<int> (deviceType));
    return MixerTypeIsSupported (type) ? type : kMixerTypeNone;
}

bool MixerFactory::MixerTypeIsSupported (int typeId) const { return GetMixerType (typeId) != nullptr; }

juce::String MixerFactory::GetFactoryDefaultXml (int typeId) const
{
    auto* type = GetMixerType (typeId);
    return type != nullptr ? type->GetFactoryDefaultXml() : juce::String();
}

// FireWire mode overrides the setting for as long as it lasts, so the answer can change between
// calls. Without a root the setting counts.
int MixerFactory::GetDefaultMixerType() const
{
    auto* root = DMixer::GetRoot();
    return root != nullptr && root->IsInFirewireMode() ? kMixerTypeCorvane : defaultMixerType;
}
