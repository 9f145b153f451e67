#pragma once

#include "vocabulary/CMxObject.h"

#include <map>
#include <set>

/** Mix-in of an object that shows properties of another object under identifiers of its own. The first
    entry of an identifier stays. */
class CMxPropertyOwner
{
public:
    /** Under the local identifier this object answers with the owner's property. */
    void AddOwnerMapEntry (DMixer::CMxObject* owner, DMixer::Property local, DMixer::Property ownerProperty);

    /** The owner entered for an identifier of either side, or null. */
    DMixer::CMxObject* GetPropertyOwner (DMixer::Property) const;

    /** From the local identifier to the owner's, and back. An identifier without an entry stays as it is. */
    DMixer::Property GetTranslatedProperty (DMixer::Property local) const;
    DMixer::Property TranslateProperty (DMixer::Property ownerProperty) const;

    /** Hands a set on to the owner; without one nothing happens. The owner may keep another value, so the
        answer of a successful set makes the object announce what it reads afterwards. */
    DMixer::Status SetOnOwner (DMixer::Property, const DMixer::PropValue&, unsigned flags) const;

    /** Whether the identifier is one of this object's own. */
    bool IsLocalTranslatedProperty (DMixer::Property) const;

    /** Whether the identifier is one of the owner's. */
    bool IsTranslatedProperty (DMixer::Property) const;

    /** Adds every local identifier. */
    void GetOwnerExportedProperties (std::set<DMixer::Property>&) const;

private:
    std::map<DMixer::Property, DMixer::Property> localToOwner;
    std::map<DMixer::Property, DMixer::Property> ownerToLocal;
    std::map<DMixer::Property, DMixer::CMxObject*> owners;
};
