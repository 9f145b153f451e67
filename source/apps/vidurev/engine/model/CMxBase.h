#pragma once

#include "vocabulary/CMxObject.h"

#include <array>
#include <bitset>
#include <map>
#include <memory>
#include <set>
#include <vector>

class ObjectCommand;

/** The engine's two periodic ticks. */
enum class MixerTimerPriority
{
    high = 0, ///< meters and front panel, every 30 ms by default
    low = 1   ///< everything slow, every 1000 ms by default
};

/**
    The base class of every node of the mixer tree.

    A class answers its own properties in GetProperty and SetProperty and hands the rest to its base class; it
    sends stored values to the unit in UpdateHardwareState. Everybody else goes through Get and Set, which add
    the range, the unchanged-value shortcut, undo, tracking and the change callbacks. Parents own their
    children.
*/
class CMxBase : public DMixer::CMxObject
{
public:
    /** The identifier of an object that has none yet, and the answer where an object is missing. */
    static constexpr std::uint32_t kNoObjectID = 0x12345678;

    CMxBase (DMixer::ObjectType, const juce::String& name);

    /** With another XML version than that of the type. */
    CMxBase (DMixer::ObjectType, const juce::String& name, int version);
    ~CMxBase() override;

    //==================================================================================================================
    DMixer::Status Get (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetWithParameters (DMixer::Property, ZTSrv_Parameters&, DMixer::PropValue&) override;
    DMixer::Status GetDefault (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetInfo (DMixer::Property, DMixer::PropValue&) override;

    /** Clamps, skips an unchanged value, records undo, then does what ActuallySetProperty does. */
    DMixer::Status Set (DMixer::Property, const DMixer::PropValue&, unsigned flags = 0) override;

    /** Stores, marks the session modified, pushes to the hardware and calls the change callbacks; no
        clamping, no shortcut, no undo. For a class that applies one set to several objects.

        @param isStored  becomes true for a value that has been taken, also when the hardware refuses it then */
    DMixer::Status ActuallySetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags,
                                        bool* isStored = nullptr);

    int GetInt (DMixer::Property) override;
    int GetBool (DMixer::Property) override;
    float GetFloat (DMixer::Property) override;
    std::uint64_t GetInt64 (DMixer::Property) override;
    juce::String GetString (DMixer::Property) override;
    int GetIntDefault (DMixer::Property) override;
    int GetBoolDefault (DMixer::Property) override;
    float GetFloatDefault (DMixer::Property) override;
    std::uint64_t GetInt64Default (DMixer::Property) override;

    DMixer::Status SetInt (DMixer::Property, int, unsigned flags = 0) override;
    DMixer::Status SetBool (DMixer::Property, int, unsigned flags = 0) override;
    DMixer::Status SetFloat (DMixer::Property, float, unsigned flags = 0) override;
    DMixer::Status SetInt64 (DMixer::Property, std::uint64_t, unsigned flags = 0) override;
    DMixer::Status SetString (DMixer::Property, const juce::String&, unsigned flags = 0) override;

    //==================================================================================================================
    DMixer::Status SetPropertyChangeCallback (DMixer::Property, DMixer::PropertyChangeCallback, void* context,
                                              std::uint64_t& id) override;
    DMixer::Status RemovePropertyChangeCallback (DMixer::Property, std::uint64_t id) override;
    DMixer::Status SetObjectChangeCallback (DMixer::ObjectChangeCallback, void* context,
                                            std::uint64_t& id) override;
    DMixer::Status RemoveObjectChangeCallback (std::uint64_t id) override;

    /** Tells the property's listeners a value, newest registration first. Override to tell more objects. */
    virtual void CallPropertyChangeCallbacks (DMixer::Property, const DMixer::PropValue&);

    /** Announces the current value of a property that changed without a set. Of a list, listeners learn only
        that it changed. */
    void DoPropertyChangeCallbacks (DMixer::Property);

    void CallObjectChangeCallbacks (DMixer::ObjectChangeCallbackReason);
    int GetNumberOfPropertyChangeCallbacks() const;

    //==================================================================================================================
    /** Takes the child in at the end of its type's list and gives it its identifiers. */
    virtual DMixer::Status AddChild (std::unique_ptr<CMxBase>);

    /** Deletes a child and closes the gap. The parent's listeners hear nothing, the child's do. */
    virtual void RemoveChild (DMixer::ObjectType, unsigned index);
    virtual void RemoveAllChildrenOfType (DMixer::ObjectType);
    virtual DMixer::Status RemoveAllChildren();

    /** Called on a child when it has joined its parent. */
    virtual void AddedToParent() {}

    CMxBase* FindChild (DMixer::ObjectType, unsigned index) override;
    int NumChildrenOfType (DMixer::ObjectType) override;

    /** The children as they are stored, whatever order FindChild of a class goes by. */
    const juce::OwnedArray<CMxBase>& ChildrenOfType (DMixer::ObjectType) const;

    DMixer::ObjectType GetType() const { return type; }
    std::uint32_t GetObjectID() const { return objectID; }
    int GetRelativeIndex() const { return relativeIndex; }

    /** The hardware identifier of the unit this object belongs to; kStatusMissingArgument without a mixer
        above. */
    virtual DMixer::Status GetDeviceHwID (std::uint64_t*);
    /** The same without the mark of one that is away: what the unit's settings are kept by. 0 without a mixer above. */
    std::uint64_t GetUnit();

    /** The insert positions of a channel on the mixer above. */
    virtual int GetNumInserts();

    //==================================================================================================================
    // What the objects of a tree ask of its root.

    /** A set has changed the object. With isTracked, the session has to be saved for it. */
    virtual void ObjectHasChanged (CMxBase&, bool isTracked) {}

    /** An empty object for session XML to fill, or null for a type that isn't restored. */
    virtual std::unique_ptr<CMxBase> CreateObject (DMixer::ObjectType) { return nullptr; }

    //==================================================================================================================
    /** Sends one stored property to the hardware. */
    virtual DMixer::Status UpdateHardwareState (DMixer::Property) { return DMixer::kStatusOk; }

    /** Sends everything to the hardware. */
    virtual void PushStateToHardware() {}

    /** While suspended, sets of this object are not sent to the hardware. */
    void SetHardwareUpdatesSuspended (bool suspended) { hardwareUpdatesSuspended = suspended; }
    bool AreHardwareUpdatesSuspended() const { return hardwareUpdatesSuspended; }

    /** Off, a set runs even when the value is the current one. */
    void SetCompareBeforeSet (bool compare) { compareBeforeSet = compare; }
    bool GetCompareBeforeSet() const { return compareBeforeSet; }

    /** While on, the property is being read from the hardware and its sets are not sent back. */
    void SetInTimerCallbackForProperty (DMixer::Property, bool on);
    bool IsInTimerCallbackForProperty (DMixer::Property property) const { return inTimerProperty == property; }

    /** Runs the periodic work of this object and of everything below it, undo disabled. */
    void CallTimerCallbacks (MixerTimerPriority);

    //==================================================================================================================
    /** Whether clients may change the property now. Listeners hear of a change, not of the first state. */
    virtual void SetPropertyState (DMixer::Property, bool enabled);
    virtual bool GetPropertyState (DMixer::Property);
    virtual bool HasPropertyState (DMixer::Property);

    /** Recomputes the states here and below. Override for the own ones, then call the base version. */
    virtual void UpdatePropertyStates();

    /** Adds the properties this object offers to clients. */
    virtual void GetExportedProperties (std::set<DMixer::Property>&);

    /** Adds "readonly" and "noremote" where the description has them. */
    static void getPropertyInfoFlags (const PropDesc&, juce::DynamicObject& record);

    bool ExportedAsString (DMixer::Property) override;

    //==================================================================================================================
    virtual bool CanUndo (DMixer::Property);

    /** Whether a value of that record still belongs here; CMxUndoableProperty counts them. */
    virtual bool CanComeBack (DMixer::Property, std::int64_t /*record*/) { return true; }

    /** The undo record of a set that is about to happen, or null. */
    virtual std::unique_ptr<juce::UndoableAction> CreateUndoableAction (DMixer::Property,
                                                                        const DMixer::PropValue& newValue);

    //==================================================================================================================
    /** This object and everything below it as one element, or null for a class that is not saved. */
    virtual std::unique_ptr<juce::XmlElement> ToXml();

    /** Restores this object and everything below it. With createNew, every child element makes a new
        object. A nonzero hardware identifier is the one whose mixer takes the mixer element. */
    DMixer::Status FromXml (const juce::XmlElement&, bool createNew, std::uint64_t hardwareId);

    /** The same with an element that nobody needs afterwards and whose version has been looked at. It is brought up to
        date in place. */
    virtual DMixer::Status FromOwnXml (juce::XmlElement&, bool createNew, std::uint64_t hardwareId);

    /** A property as session XML has it. */
    virtual juce::String GetAsText (DMixer::Property);

    /** Adds a "property" element at the position, or at the end for a negative one, and returns it. */
    static juce::XmlElement* AddPropertyXmlElement (juce::XmlElement* parent, DMixer::Property,
                                                    const juce::String& text, int position = -1);

    /** Turns a channel whose inserts are properties of its own into one with effect objects. */
    DMixer::Status translateEffectsInXML (juce::XmlElement& channel, bool noPreampName);

    //==================================================================================================================
    DMixer::Status ExecuteCommand (const juce::String& name, juce::var& arguments,
                                   juce::var& result) override;
    bool IsValidCommand (const juce::String& name) override;

    /** Null when there is none of that name. */
    ObjectCommand* FindCommand (const juce::String& name) const;

    /** Takes the command over, unless there is one of its name: then the first stays. */
    void InsertCommand (std::unique_ptr<ObjectCommand>);

    /** The record of all commands, for the information slot. */
    DMixer::Status getCommandInfo (DMixer::PropValue&);

    /** Says which preset the settings are from, without loading it. */
    virtual void NamePreset (const juce::String&) {}

    //==================================================================================================================
    /** Appends the folder's files of that extension (with its dot) and its folders to the list. A depth of
        -1 descends without limit, 0 lists files only. True when something in it is not writable. */
    static bool GetDirectoryInfo (const juce::String& folder, const juce::String& extension, juce::var& list,
                                  int depth);

    //==================================================================================================================
    /** Between a fader position and decibels, over a table of values at evenly spaced positions; without a
        table, over the default one. */
    virtual float taperTodB (float taper, const float* table = nullptr, unsigned count = 0);
    virtual float dBToTaper (float dB, const float* table = nullptr, unsigned count = 0);

protected:
    //==================================================================================================================
    /** The class's own values. Hand every other property to the base class. */
    virtual DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&);
    virtual DMixer::Status GetPropertyWithParameters (DMixer::Property, ZTSrv_Parameters&,
                                                      DMixer::PropValue&);
    virtual DMixer::Status GetPropertyDefault (DMixer::Property, DMixer::PropValue&);
    virtual DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&);

    /** Stores a value, already clamped. kStatusSilentlyRefused and kStatusStoredDifferently have their
        meaning here. */
    virtual DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags);

    /** Periodic work of this object alone. */
    virtual void TimerCallback (MixerTimerPriority) {}

    /** Whether a set marks the session modified. */
    virtual bool TrackChanges (DMixer::Property);

    /** Whether a failed set tells the setter. */
    virtual bool ShouldPropagateError (DMixer::Property, DMixer::Status);

    /** Whether setting a text to the text it has is skipped. */
    virtual bool CheckStringsForValueChange (DMixer::Property) { return false; }

    //==================================================================================================================
    /** Writes attributes and properties of this object alone. Call the base version first. */
    virtual DMixer::Status SaveStateToXml (juce::XmlElement*);

    /** Applies the property elements; kStatusStopRestoring leaves the children unread. */
    virtual DMixer::Status RestoreStateFromXml (const juce::XmlElement&);

    /** Brings an older element of this class up to date before it is read. */
    virtual DMixer::Status UpdateXml (juce::XmlElement&) { return DMixer::kStatusOk; }

    /** Whether a property element is applied; may change its text. */
    virtual bool ShouldLoadPropertyOnRestoreState (DMixer::Property, juce::String& text);

    DMixer::Status ChildrenFromXml (juce::XmlElement&, bool createNew, std::uint64_t hardwareId);
    CMxBase* FindMixerObjectForXML (const juce::XmlElement& mixerElement, std::uint64_t hardwareId);

    //==================================================================================================================
    /** Information records by value type, for classes to start their own from. */
    DMixer::Status getTypePropertyInfo (DMixer::Property, DMixer::PropValue&);
    DMixer::Status getBoolPropertyInfo (DMixer::Property, DMixer::PropValue&);
    DMixer::Status getFloatPropertyInfo (DMixer::Property, DMixer::PropValue&);
    DMixer::Status getIntPropertyInfo (DMixer::Property, DMixer::PropValue&);
    DMixer::Status getInt64PropertyInfo (DMixer::Property, DMixer::PropValue&);
    DMixer::Status getObjectTypePropertyInfo (DMixer::Property, DMixer::PropValue&);
    DMixer::Status getPointerPropertyInfo (DMixer::Property, DMixer::PropValue&);
    DMixer::Status getStringPropertyInfo (DMixer::Property, DMixer::PropValue&);

    /** Adds "enabled" when there is a state. */
    void GetPropertyStateInfo (DMixer::Property, juce::var& record);

    /** Assigns a finished record to the cell's information slot; fails without one. */
    static DMixer::Status writeVarToValue (const juce::var& record, DMixer::PropValue&);

    void GetExportedPropertiesValue (DMixer::PropValue&);

    //==================================================================================================================
    /** For a root that is not numbered by its first child. */
    void SetObjectID (std::uint32_t id) { objectID = id; }

    juce::String name;       ///< kPropName
    juce::String secondName; ///< a channel's other name: mono while it is stereo, stereo while it is mono
    juce::String idText;     ///< kPropID

private:
    struct PropertyChangeCallbackInfo
    {
        std::uint64_t id;
        DMixer::Property property;
        DMixer::PropertyChangeCallback callback;
        void* context;
    };

    struct ObjectChangeCallbackInfo
    {
        std::uint64_t id;
        DMixer::ObjectChangeCallback callback;
        void* context;
    };

    static std::uint32_t getNextObjectID();
    using Reader = DMixer::Status (CMxBase::*) (DMixer::Property, DMixer::PropValue&);
    /** The value in its cell, or an empty cell when the property is of another type or can't be read. */
    DMixer::PropValue ReadTyped (DMixer::Property, PropertyType, Reader);
    bool HasValue (DMixer::Property, const DMixer::PropValue&);
    DMixer::Status SetTyped (DMixer::Property, PropertyType, const DMixer::PropValue&, unsigned flags);
    DMixer::Status RestoreProperty (DMixer::Property, const juce::String& typeName, const juce::String& text);
    DMixer::Status NewChildFromXml (DMixer::ObjectType, juce::XmlElement&, bool createNew);

    const DMixer::ObjectType type;
    const int version;
    std::uint32_t objectID;
    std::uint32_t parentID;
    int relativeIndex = 0;
    bool hardwareUpdatesSuspended = false;
    bool compareBeforeSet = true;
    bool isolated = false;
    bool active = true;
    DMixer::Property inTimerProperty = DMixer::kPropertyCount;

    std::array<juce::OwnedArray<CMxBase>, DMixer::kObjectTypeCount> children;
    std::vector<PropertyChangeCallbackInfo> propertyCallbacks;
    std::bitset<DMixer::kPropertyCount> propertiesWithCallbacks;
    std::vector<ObjectChangeCallbackInfo> objectCallbacks;
    std::map<juce::String, std::unique_ptr<ObjectCommand>> commands;
    std::map<DMixer::Property, bool> propertyStates;

    JUCE_DECLARE_WEAK_REFERENCEABLE (CMxBase)
    JUCE_DECLARE_NON_COPYABLE (CMxBase)
};
