#pragma once

#include "engine/model/CMxBase.h"
#include "engine/model/CMxPropertyOwner.h"

/** An object that shows properties of another one as its own: those with an entry in m_owner are read there and set
    there, all others are the base class's. */
template <typename Base>
class CMxBorrowing : public Base
{
public:
    /** Announces a change of the owner's property here. False when this object doesn't show it. */
    bool AnnounceOwnerChange (DMixer::Property property, const DMixer::PropValue& value)
    {
        if (! m_owner.IsTranslatedProperty (property))
            return false;
        this->CallPropertyChangeCallbacks (m_owner.TranslateProperty (property), value);
        return true;
    }

protected:
    using Base::Base;
    using Property = DMixer::Property;
    using PropValue = DMixer::PropValue;
    using Status = DMixer::Status;

    Status GetProperty (Property property, PropValue& value) override
    {
        auto* owner = m_owner.GetPropertyOwner (property);
        return owner != nullptr ? owner->Get (m_owner.GetTranslatedProperty (property), value)
                                : Base::GetProperty (property, value);
    }

    Status GetPropertyInfo (Property property, PropValue& value) override
    {
        auto* owner = m_owner.GetPropertyOwner (property);
        return owner != nullptr ? owner->GetInfo (m_owner.GetTranslatedProperty (property), value)
                                : Base::GetPropertyInfo (property, value);
    }

    Status GetPropertyDefault (Property property, PropValue& value) override
    {
        auto* owner = m_owner.GetPropertyOwner (property);
        return owner != nullptr ? owner->GetDefault (m_owner.GetTranslatedProperty (property), value)
                                : Base::GetPropertyDefault (property, value);
    }

    Status SetProperty (Property property, const PropValue& value, unsigned flags) override
    {
        return m_owner.GetPropertyOwner (property) != nullptr ? m_owner.SetOnOwner (property, value, flags)
                                                              : Base::SetProperty (property, value, flags);
    }

    CMxPropertyOwner m_owner;
};
