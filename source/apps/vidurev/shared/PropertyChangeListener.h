#pragma once

#include "vocabulary/CMxObject.h"

#include <vector>

/** Mix-in of something that listens to properties of mixer objects. A registration ends with the listener
    or with the object, whichever goes first. Message thread only. */
class PropertyChangeListener
{
public:
    explicit PropertyChangeListener (DMixer::CMxObject* object = nullptr) : m_defaultObject (object) {}
    virtual ~PropertyChangeListener();

    /** Without an object, the listener's default one is meant. */
    void AddPropertyChangedCallback (DMixer::Property, DMixer::CMxObject* = nullptr);
    void RemovePropertyChangeListeners();

protected:
    virtual void propertyChanged (DMixer::Property, const DMixer::PropValue&, void* object);
    virtual void PropertyChangedCallback (DMixer::Property, const DMixer::PropValue&, void* /*object*/) {}

    void SetDefaultObject (DMixer::CMxObject*);
    DMixer::CMxObject* GetDefaultObject() const { return m_defaultObject; }

private:
    struct Registration
    {
        DMixer::CMxObject* object;
        DMixer::Property property; ///< kPropertyCount: the object's removal
        std::uint64_t id;
    };

    void WatchObject (DMixer::CMxObject&);
    void ForgetObject (DMixer::CMxObject&);

    DMixer::CMxObject* m_defaultObject;
    std::vector<Registration> m_registrations;

    JUCE_DECLARE_NON_COPYABLE (PropertyChangeListener)
};
