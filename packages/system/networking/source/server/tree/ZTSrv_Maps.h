#pragma once

#include "ZTToolkit.h"

#include <map>

/** One object of a served tree. Servers pass it around and never look inside. */
class ZTSrv_Object;

/** Names one property of a served tree; -1 for none. */
using ZTSrv_Property = int;
using ZTSrv_ObjectType = int;

/** Turns the paths and names of the protocol into objects and properties, and back. */
class ZTSrv_Maps
{
public:
    virtual ~ZTSrv_Maps() = default;

    /** The object that the whole path names, or null. */
    virtual ZTSrv_Object* getObject (const juce::String& path) = 0;

    /** The object and the property that the path names, or null. */
    virtual ZTSrv_Object* getObjectAndProperty (const juce::String& path, ZTSrv_Property& property) = 0;

    /** The object and the command that the path names, or null. */
    virtual ZTSrv_Object* getObjectAndCommand (const juce::String& path, juce::String& command) = 0;

    virtual juce::String getObjectPath (ZTSrv_Object* object) = 0;

    /** The properties the server offers for the object, in order. */
    virtual void getObjectProperties (ZTSrv_Object* object, std::vector<ZTSrv_Property>& properties) = 0;

    /** The name of the property's value type. */
    virtual juce::String getPropertyType (ZTSrv_Property property) = 0;
    virtual juce::String propertyToString (ZTSrv_Property property) = 0;

    /** The property of that name, or -1. */
    ZTSrv_Property stringToPropertyType (const juce::String& name) const;

    /** The properties of the object that the path names. */
    void getPathProperties (const juce::String& path, std::vector<ZTSrv_Property>& properties);

    juce::String getPropertyPath (ZTSrv_Object* object, ZTSrv_Property property);
    bool isRootObject (ZTSrv_Object* object);

protected:
    std::map<juce::String, ZTSrv_Property> mPropertiesByName; ///< filled by the derived class
};
