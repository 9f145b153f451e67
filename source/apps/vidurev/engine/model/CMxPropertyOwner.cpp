#include "engine/model/CMxPropertyOwner.h"

using namespace DMixer;

namespace
{

template <typename Value>
Value Find (const std::map<Property, Value>& map, Property key, Value otherwise)
{
    const auto entry = map.find (key);
    return entry != map.end() ? entry->second : otherwise;
}

} // namespace

void CMxPropertyOwner::AddOwnerMapEntry (CMxObject* owner, Property local, Property ownerProperty)
{
    localToOwner.emplace (local, ownerProperty);
    ownerToLocal.emplace (ownerProperty, local);
    owners.emplace (local, owner);
    owners.emplace (ownerProperty, owner);
}

CMxObject* CMxPropertyOwner::GetPropertyOwner (Property property) const
{
    return Find<CMxObject*> (owners, property, nullptr);
}

Property CMxPropertyOwner::GetTranslatedProperty (Property local) const
{
    return Find (localToOwner, local, local);
}

Property CMxPropertyOwner::TranslateProperty (Property ownerProperty) const
{
    return Find (ownerToLocal, ownerProperty, ownerProperty);
}

Status CMxPropertyOwner::SetOnOwner (Property property, const PropValue& value, unsigned flags) const
{
    auto* owner = GetPropertyOwner (property);
    if (owner == nullptr)
        return kStatusSilentlyRefused;
    const auto status = owner->Set (GetTranslatedProperty (property), value, flags);
    return status == kStatusOk ? kStatusStoredDifferently : status;
}

bool CMxPropertyOwner::IsLocalTranslatedProperty (Property property) const
{
    return localToOwner.count (property) != 0;
}

bool CMxPropertyOwner::IsTranslatedProperty (Property property) const
{
    return ownerToLocal.count (property) != 0;
}

void CMxPropertyOwner::GetOwnerExportedProperties (std::set<Property>& properties) const
{
    for (const auto& entry : localToOwner)
        properties.insert (entry.first);
}
