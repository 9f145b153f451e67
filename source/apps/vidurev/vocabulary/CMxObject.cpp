/*
 * Finds an object's nearest ancestor of a given type by looking up one parent ID after another.
 */
#include "vocabulary/CMxObject.h"

namespace DMixer
{

CMxObject* CMxObject::ParentOfType (ObjectType wanted)
{
    for (auto* object = this;;)
    {
        PropValue parentID;
        // An object without a readable parent ID ends the climb.
        if (object->Get (kPropParentID, parentID) != kStatusOk)
            return nullptr;

        object = FindObject (static_cast<std::uint32_t> (parentID.GetInt()));
        PropValue type;
        if (object == nullptr || object->Get (kPropType, type) != kStatusOk)
            return nullptr;

        if (type.GetInt() == wanted)
            return object;
    }
}

} // namespace DMixer
