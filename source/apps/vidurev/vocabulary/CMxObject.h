#pragma once

#include "vocabulary/Vocabulary.h"

class ZTSrv_Parameters;

namespace DMixer
{

class CMxObject;

/** Answers kStatusRemoveCallback to be called no more; any other answer is ignored. */
using PropertyChangeCallback = Status (*) (Property, const PropValue&, void* context, CMxObject*);

enum ObjectChangeCallbackReason : std::int32_t
{
    kChildrenChanged = 0, ///< a child was added, or all children were removed
    kObjectRemoved = 1    ///< the object is being destroyed
};

/** The answer is ignored. */
using ObjectChangeCallback = Status (*) (CMxObject*, ObjectChangeCallbackReason, void* context);

/**
    The interface of every node of the mixer tree, all that servers, undo records and proxies see of it.
    Message thread only.
*/
class CMxObject
{
public:
    virtual ~CMxObject() = default;

    //==================================================================================================================
    virtual Status Get (Property, PropValue&) = 0;

    /** Get with the query parameters of a network request. */
    virtual Status GetWithParameters (Property, ZTSrv_Parameters&, PropValue&) = 0;

    /** 0 when the object supplies the value as a dynamic value itself. */
    virtual Status GetAsVar (Property, ZTSrv_Parameters&, juce::var&) { return kStatusUnknownProperty; }

    /** Fails when the object has no default for the property. */
    virtual Status GetDefault (Property, PropValue&) = 0;

    /** The flags are those of SetFlags. */
    virtual Status Set (Property, const PropValue&, unsigned flags = 0) = 0;

    /** Assigns the property's information record to the cell's information slot. */
    virtual Status GetInfo (Property, PropValue&) = 0;

    //==================================================================================================================
    /** Typed reads: 0, false or empty when the property is of another value type or can't be read. */
    virtual int GetInt (Property) = 0;
    virtual int GetBool (Property) = 0; ///< the stored integer, nonzero for true
    virtual float GetFloat (Property) = 0;
    virtual std::uint64_t GetInt64 (Property) = 0;
    virtual juce::String GetString (Property) = 0;
    virtual int GetIntDefault (Property) = 0;
    virtual int GetBoolDefault (Property) = 0;
    virtual float GetFloatDefault (Property) = 0;
    virtual std::uint64_t GetInt64Default (Property) = 0;

    /** Typed writes: kStatusWrongType when the property is of another value type. */
    virtual Status SetInt (Property, int, unsigned flags = 0) = 0;
    virtual Status SetBool (Property, int, unsigned flags = 0) = 0;
    virtual Status SetFloat (Property, float, unsigned flags = 0) = 0;
    virtual Status SetInt64 (Property, std::uint64_t, unsigned flags = 0) = 0;
    virtual Status SetString (Property, const juce::String&, unsigned flags = 0) = 0;

    //==================================================================================================================
    /** The newest registration is called first. The identifier is never 0 and removes the registration. */
    virtual Status SetPropertyChangeCallback (Property, PropertyChangeCallback, void* context,
                                              std::uint64_t& id) = 0;
    virtual Status RemovePropertyChangeCallback (Property, std::uint64_t id) = 0;
    virtual Status SetObjectChangeCallback (ObjectChangeCallback, void* context, std::uint64_t& id) = 0;
    virtual Status RemoveObjectChangeCallback (std::uint64_t id) = 0;

    //==================================================================================================================
    /** Whether the property's value travels as its display text. */
    virtual bool ExportedAsString (Property) = 0;

    /** Null when there is no such child. */
    virtual CMxObject* FindChild (ObjectType, unsigned index) = 0;
    virtual int NumChildrenOfType (ObjectType) = 0;

    //==================================================================================================================
    /** Byte serialisation, which only remote proxies support. */
    virtual Status Serialize (unsigned char*&, unsigned&) { return kStatusNotSupported; }
    virtual void FreeSerializeBuffer (unsigned char*) {}
    virtual Status Unserialize (unsigned char*, unsigned) { return kStatusNotSupported; }

    //==================================================================================================================
    /** Runs a command of this object; kStatusNotFound when it has none of that name. */
    virtual Status ExecuteCommand (const juce::String& name, juce::var& arguments, juce::var& result) = 0;
    virtual bool IsValidCommand (const juce::String& name) = 0;

    //==================================================================================================================
    /** The nearest object of that type above this one, or null. Never the object itself. */
    CMxObject* ParentOfType (ObjectType);
};

/** The object of that kPropObjectID, or null. The engine answers for its tree, a remote copy for its proxies. */
CMxObject* FindObject (std::uint32_t objectID);

} // namespace DMixer
