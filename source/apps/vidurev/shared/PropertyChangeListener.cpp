#include "shared/PropertyChangeListener.h"

#include <algorithm>

using namespace DMixer;

PropertyChangeListener::~PropertyChangeListener() { RemovePropertyChangeListeners(); }

void PropertyChangeListener::propertyChanged (Property property, const PropValue& value, void* object)
{
    PropertyChangedCallback (property, value, object);
}

void PropertyChangeListener::SetDefaultObject (CMxObject* object)
{
    m_defaultObject = object;
    if (object != nullptr)
        WatchObject (*object);
}

void PropertyChangeListener::AddPropertyChangedCallback (Property property, CMxObject* object)
{
    if (object == nullptr)
        object = m_defaultObject;
    if (object == nullptr)
        return;

    WatchObject (*object);
    const auto call = [] (Property changed, const PropValue& value, void* listener, CMxObject* from) -> Status
    {
        static_cast<PropertyChangeListener*> (listener)->propertyChanged (changed, value, from);
        return kStatusOk;
    };
    std::uint64_t id = 0;
    object->SetPropertyChangeCallback (property, call, this, id);
    if (id != 0)
        m_registrations.push_back ({ object, property, id });
}

void PropertyChangeListener::WatchObject (CMxObject& object)
{
    for (const auto& registration : m_registrations)
        if (registration.object == &object)
            return;
    const auto call = [] (CMxObject* from, ObjectChangeCallbackReason reason, void* listener) -> Status
    {
        if (reason == kObjectRemoved)
            static_cast<PropertyChangeListener*> (listener)->ForgetObject (*from);
        return kStatusOk;
    };
    std::uint64_t id = 0;
    object.SetObjectChangeCallback (call, this, id);
    if (id != 0)
        m_registrations.push_back ({ &object, kPropertyCount, id });
}

void PropertyChangeListener::ForgetObject (CMxObject& object)
{
    if (m_defaultObject == &object)
        m_defaultObject = nullptr;
    const auto isOfObject = [&object] (const Registration& registration)
    { return registration.object == &object; };
    m_registrations.erase (std::remove_if (m_registrations.begin(), m_registrations.end(), isOfObject),
                           m_registrations.end());
}

void PropertyChangeListener::RemovePropertyChangeListeners()
{
    while (! m_registrations.empty())
    {
        const auto last = m_registrations.back();
        m_registrations.pop_back();
        if (last.property == kPropertyCount)
            last.object->RemoveObjectChangeCallback (last.id);
        else
            last.object->RemovePropertyChangeCallback (last.property, last.id);
    }
}
