#include "server/mixer/CMxNtwk_ObjectCallbacks.h"

CMxNtwk_ObjectCallbacks::CMxNtwk_ObjectCallbacks (DMixer::PropertyChangeCallback function, void* context)
    : mFunction (function), mContext (context)
{
}

CMxNtwk_ObjectCallbacks::~CMxNtwk_ObjectCallbacks()
{
    for (auto& [object, registrations] : mRegistrations)
    {
        for (auto& [property, id] : registrations.properties)
            object->RemovePropertyChangeCallback (property, id);

        object->RemoveObjectChangeCallback (registrations.removal);
    }
}

void CMxNtwk_ObjectCallbacks::addPropertyCallback (CMxBase* object, DMixer::Property property)
{
    if (object == nullptr)
        return;

    auto& registrations = mRegistrations[object];

    if (registrations.removal == 0)
        object->SetObjectChangeCallback (objectChanged, this, registrations.removal);

    auto& id = registrations.properties[property];

    if (id == 0)
        object->SetPropertyChangeCallback (property, mFunction, mContext, id);
}

DMixer::Status CMxNtwk_ObjectCallbacks::objectChanged (DMixer::CMxObject* object,
                                                       DMixer::ObjectChangeCallbackReason reason,
                                                       void* context)
{
    if (reason == DMixer::kObjectRemoved)
        static_cast<CMxNtwk_ObjectCallbacks*> (context)->mRegistrations.erase (object);

    return DMixer::kStatusOk;
}
