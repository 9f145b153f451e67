#pragma once

#include "ZTToolkit.h"

/** Lets others remember an object that may go at any time: a posted message, say. They keep GetRef(), and ask it for
    the object when they need it. */
class Rack_RefObject
{
public:
    class CRef : public juce::ReferenceCountedObject
    {
    public:
        explicit CRef (Rack_RefObject* objectToName) : object (objectToName) {}

        /** The object as whatever it also is; null once it has gone. */
        template <typename T>
        T* Get() const
        {
            return dynamic_cast<T*> (object);
        }

    private:
        friend class Rack_RefObject;
        Rack_RefObject* object;
    };

    using Ref = juce::ReferenceCountedObjectPtr<CRef>;

    Rack_RefObject() : ref (new CRef (this)) {}
    virtual ~Rack_RefObject() { ref->object = nullptr; }

    Ref GetRef() const { return ref; }

private:
    const Ref ref;

    JUCE_DECLARE_NON_COPYABLE (Rack_RefObject)
};
