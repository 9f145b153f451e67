#include "engine/model/CMxBase.h"

#include "engine/model/CMxContainer.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/model/CMxUndoableProperty.h"
#include "engine/model/GivenName.h"
#include "engine/model/ObjectCommand.h"
#include "engine/model/PropertyVar.h"
#include "engine/model/StCaptureForUndo.h"
#include "engine/model/StCollectChildChanges.h"
#include "engine/model/StDisableUndo.h"
#include "vocabulary/HardwareIds.h"

using namespace DMixer;

namespace
{

/** Callback registrations are numbered upwards, so a list in the order made is sorted by identifier. */
std::uint64_t NextCallbackID()
{
    static std::uint64_t next = 0;
    return ++next;
}

/** False when the value can't be used at all. */
bool ClampToRange (const PropDesc& description, PropValue& value)
{
    if (description.type == kPTFloat)
    {
        if (! std::isfinite (value.GetFloat()))
            return false;
        value.SetFloat (juce::jlimit (description.minimum, description.maximum, value.GetFloat()));
    }
    else if (description.type == kPTInt)
    {
        const auto number = static_cast<float> (value.GetInt());
        if (number < description.minimum)
            value.SetInt (static_cast<int> (description.minimum));
        else if (number > description.maximum)
            value.SetInt (static_cast<int> (description.maximum));
    }
    return true;
}

/** Lists and dictionaries are never equal. */
bool AreEqual (const PropValue& a, const PropValue& b, PropertyType type)
{
    switch (type)
    {
        case kPTBoolean:
        case kPTInt:
        case kPTObjectID:
        case kPTObjectType:
            return a.GetInt() == b.GetInt();
        case kPTFloat:
            return std::abs (a.GetFloat() - b.GetFloat()) <= 1e-8f;
        case kPTPointer:
        case kPTInt64:
            return a.GetInt64() == b.GetInt64();
        case kPTString:
            return a.GetString() == b.GetString();
        default:
            return false;
    }
}

/** Reading one of these makes a new list that somebody has to delete. */
bool IsListType (PropertyType type) { return type == kPTList || type == kPTDictionary; }

} // namespace

//======================================================================================================================
CMxBase::CMxBase (ObjectType t, const juce::String& objectName) : CMxBase (t, objectName, XmlVersion (t)) {}

CMxBase::CMxBase (ObjectType t, const juce::String& objectName, int xmlVersion)
    : name (objectName), type (t), version (xmlVersion), objectID (kNoObjectID), parentID (kNoObjectID)
{
}

CMxBase::~CMxBase()
{
    CallObjectChangeCallbacks (kObjectRemoved);
    masterReference.clear();
    removeFromObjectList (this);
    StCollectChildChanges::remove (this);
    CMxContainerObjects::OwnerDestroyed (*this);
    commands.clear();

    for (auto list = children.rbegin(); list != children.rend(); ++list)
        while (! list->isEmpty())
            list->removeLast();
}

//======================================================================================================================
Status CMxBase::Get (Property property, PropValue& value)
{
    return IsProperty (property) ? GetProperty (property, value) : kStatusUnknownProperty;
}

Status CMxBase::GetWithParameters (Property property, ZTSrv_Parameters& parameters, PropValue& value)
{
    return IsProperty (property) ? GetPropertyWithParameters (property, parameters, value)
                                 : kStatusUnknownProperty;
}

Status CMxBase::GetDefault (Property property, PropValue& value)
{
    return IsProperty (property) ? GetPropertyDefault (property, value) : kStatusUnknownProperty;
}

Status CMxBase::GetProperty (Property property, PropValue& value)
{
    switch (property)
    {
        case kPropType:
            value.SetInt (type);
            return kStatusOk;
        case kPropAbsoluteIndex:
        case kPropObjectID:
            value.SetInt (static_cast<int> (objectID));
            return kStatusOk;
        case kPropParentRelativeIndex:
            value.SetInt (relativeIndex);
            return kStatusOk;
        case kPropParentID:
            if (type == kRoot)
                return kStatusUnknownProperty;
            value.SetInt (static_cast<int> (parentID));
            return kStatusOk;
        case kPropName:
            value.SetString (name);
            return kStatusOk;
        case kPropID:
            value.SetString (idText);
            return kStatusOk;
        case kPropIsolate:
            value.SetBool (isolated);
            return kStatusOk;
        case kPropActive:
            value.SetBool (active);
            return kStatusOk;
        case kPropExportedProperties:
            GetExportedPropertiesValue (value);
            return kStatusOk;
        default:
            return kStatusUnknownProperty;
    }
}

Status CMxBase::GetPropertyWithParameters (Property property, ZTSrv_Parameters&, PropValue& value)
{
    return GetProperty (property, value);
}

Status CMxBase::GetPropertyDefault (Property property, PropValue& value)
{
    const auto& description = g_PropertyDescriptions[property];
    if (! description.HasStandard())
        return kStatusUnknownProperty;
    if (description.type == kPTFloat)
        value.SetFloat (description.standard);
    else
        value.SetInt (static_cast<int> (description.standard));
    return kStatusOk;
}

Status CMxBase::SetProperty (Property property, const PropValue& value, unsigned)
{
    switch (property)
    {
        case kPropName:
            name = GivenName (value);
            return kStatusOk;
        case kPropIsolate:
            isolated = value.GetBool();
            return kStatusOk;
        case kPropActive:
            active = value.GetBool();
            return kStatusOk;
        default:
            return kStatusUnknownProperty;
    }
}

//======================================================================================================================
Status CMxBase::Set (Property property, const PropValue& given, unsigned flags)
{
    if (! IsProperty (property))
        return kStatusUnknownProperty;

    const auto& description = g_PropertyDescriptions[property];
    PropValue value;
    if ((flags & kSetDefault) == 0 || GetPropertyDefault (property, value) != kStatusOk)
    {
        CopyPropValue (given, value, description.type);
        if (! ClampToRange (description, value))
            return kStatusRefused;
    }

    const auto alwaysRuns =
        ! compareBeforeSet || (flags & (kSetDefault | kSetOthersToo | kSetUnchanged)) != 0;
    if (! alwaysRuns && HasValue (property, value))
        return kStatusOk;

    StCaptureForUndo undo (*this, property, value);
    bool isStored = false;
    const auto status = ActuallySetProperty (property, value, flags, &isStored);
    if (status == kStatusOk || isStored)
        undo.Capture();
    return status;
}

bool CMxBase::HasValue (Property property, const PropValue& value)
{
    const auto valueType = g_PropertyDescriptions[property].type;
    if (IsListType (valueType) || (valueType == kPTString && ! CheckStringsForValueChange (property)))
        return false;

    PropValue current;
    return Get (property, current) == kStatusOk && AreEqual (current, value, valueType);
}

Status CMxBase::ActuallySetProperty (Property property, const PropValue& value, unsigned flags,
                                     bool* isStored)
{
    auto status = SetProperty (property, value, flags);
    if (status != kStatusOk && status != kStatusStoredDifferently)
        return ShouldPropagateError (property, status) ? status : kStatusOk;
    if (isStored != nullptr)
        *isStored = true;

    if (const auto isTracked = TrackChanges (property);
        (flags & kSetUntracked) == 0 && (isTracked || CanUndo (property)))
        if (auto* root = CMxMixerTree::get().GetRoot())
            root->ObjectHasChanged (*this, isTracked);

    if (! hardwareUpdatesSuspended && property != inTimerProperty)
        if (const auto pushed = UpdateHardwareState (property); pushed != kStatusOk)
            status = pushed;

    // A listener may destroy this object, so everything that needs it comes before the callbacks.
    const auto announceStored = status != kStatusOk;
    if (status == kStatusStoredDifferently || ! ShouldPropagateError (property, status))
        status = kStatusOk;

    if (announceStored)
        DoPropertyChangeCallbacks (property);
    else
        CallPropertyChangeCallbacks (property, value);
    return status;
}

bool CMxBase::TrackChanges (Property property)
{
    return (g_PropertyDescriptions[property].flags & PropDesc::kTracked) != 0;
}

bool CMxBase::ShouldPropagateError (Property property, Status status)
{
    return status != kStatusSilentlyRefused
           && (g_PropertyDescriptions[property].flags & PropDesc::kKeepErrors) == 0;
}

//======================================================================================================================
bool CMxBase::CanUndo (Property property)
{
    return (g_PropertyDescriptions[property].flags & PropDesc::kUndoable) != 0;
}

std::unique_ptr<juce::UndoableAction> CMxBase::CreateUndoableAction (Property property,
                                                                     const PropValue& newValue)
{
    PropValue current;
    juce::var before, after;
    if (Get (property, current) != kStatusOk || ! DMixer::getPropertyValueVar (property, current, before)
        || ! DMixer::getPropertyValueVar (property, newValue, after))
        return nullptr;

    return std::make_unique<CMxUndoableProperty> (CMxPathConverter::ObjectToPath (this), property, before,
                                                  after);
}

//======================================================================================================================
PropValue CMxBase::ReadTyped (Property property, PropertyType wanted, Reader read)
{
    PropValue value;
    if (! IsProperty (property) || g_PropertyDescriptions[property].type != wanted
        || (this->*read) (property, value) != kStatusOk)
        value = {};
    return value;
}

int CMxBase::GetInt (Property p) { return ReadTyped (p, kPTInt, &CMxBase::Get).GetInt(); }
int CMxBase::GetBool (Property p) { return ReadTyped (p, kPTBoolean, &CMxBase::Get).GetInt(); }
float CMxBase::GetFloat (Property p) { return ReadTyped (p, kPTFloat, &CMxBase::Get).GetFloat(); }
std::uint64_t CMxBase::GetInt64 (Property p) { return ReadTyped (p, kPTInt64, &CMxBase::Get).GetInt64(); }
juce::String CMxBase::GetString (Property p) { return ReadTyped (p, kPTString, &CMxBase::Get).GetString(); }

int CMxBase::GetIntDefault (Property p) { return ReadTyped (p, kPTInt, &CMxBase::GetDefault).GetInt(); }
int CMxBase::GetBoolDefault (Property p) { return ReadTyped (p, kPTBoolean, &CMxBase::GetDefault).GetInt(); }
float CMxBase::GetFloatDefault (Property p)
{
    return ReadTyped (p, kPTFloat, &CMxBase::GetDefault).GetFloat();
}
std::uint64_t CMxBase::GetInt64Default (Property p)
{
    return ReadTyped (p, kPTInt64, &CMxBase::GetDefault).GetInt64();
}

Status CMxBase::SetTyped (Property property, PropertyType given, const PropValue& value, unsigned flags)
{
    if (! IsProperty (property))
        return kStatusUnknownProperty;
    return g_PropertyDescriptions[property].type == given ? Set (property, value, flags) : kStatusWrongType;
}

Status CMxBase::SetInt (Property p, int v, unsigned flags)
{
    return SetTyped (p, kPTInt, PropValue::FromInt (v), flags);
}

Status CMxBase::SetBool (Property p, int v, unsigned flags)
{
    return SetTyped (p, kPTBoolean, PropValue::FromInt (v), flags);
}

Status CMxBase::SetFloat (Property p, float v, unsigned flags)
{
    return SetTyped (p, kPTFloat, PropValue::FromFloat (v), flags);
}

Status CMxBase::SetInt64 (Property p, std::uint64_t v, unsigned flags)
{
    return SetTyped (p, kPTInt64, PropValue::FromInt64 (v), flags);
}

Status CMxBase::SetString (Property p, const juce::String& v, unsigned flags)
{
    return SetTyped (p, kPTString, PropValue::FromString (v), flags);
}

//======================================================================================================================
Status CMxBase::SetPropertyChangeCallback (Property property, PropertyChangeCallback callback, void* context,
                                           std::uint64_t& id)
{
    if (callback == nullptr)
        return type == kRoot ? kStatusNotSupported : kStatusMissingArgument;
    if (! IsProperty (property))
        return kStatusUnknownProperty;

    id = NextCallbackID();
    propertyCallbacks.push_back ({ id, property, callback, context });
    propertiesWithCallbacks.set (static_cast<std::size_t> (property));
    return kStatusOk;
}

Status CMxBase::RemovePropertyChangeCallback (Property property, std::uint64_t id)
{
    if (id == 0)
        return kStatusMissingArgument;
    if (! IsProperty (property))
        return kStatusUnknownProperty;

    auto& all = propertyCallbacks;
    all.erase (std::remove_if (all.begin(), all.end(),
                               [=] (const auto& info) { return info.id == id && info.property == property; }),
               all.end());
    propertiesWithCallbacks.set (
        static_cast<std::size_t> (property),
        std::any_of (all.begin(), all.end(), [=] (const auto& info) { return info.property == property; }));
    return kStatusOk;
}

void CMxBase::CallPropertyChangeCallbacks (Property property, const PropValue& value)
{
    if (! IsProperty (property) || ! propertiesWithCallbacks.test (static_cast<std::size_t> (property)))
        return;

    // Callbacks add and remove registrations, and may destroy this object. Going down by identifier calls
    // each one at most once, whatever happens to the list meanwhile.
    const juce::WeakReference<CMxBase> self (this);
    for (auto id = std::numeric_limits<std::uint64_t>::max();;)
    {
        const auto next =
            std::find_if (propertyCallbacks.rbegin(), propertyCallbacks.rend(),
                          [=] (const auto& info) { return info.id < id && info.property == property; });
        if (next == propertyCallbacks.rend())
            return;

        const auto info = *next;
        id = info.id;
        const auto answer = info.callback (property, value, info.context, this);
        if (self == nullptr)
            return;
        if (answer == kStatusRemoveCallback)
            RemovePropertyChangeCallback (property, id);
    }
}

void CMxBase::DoPropertyChangeCallbacks (Property property)
{
    if (! IsProperty (property))
        return;

    PropValue value;
    if (! IsListType (g_PropertyDescriptions[property].type))
        Get (property, value);
    CallPropertyChangeCallbacks (property, value);
}

int CMxBase::GetNumberOfPropertyChangeCallbacks() const
{
    return static_cast<int> (propertyCallbacks.size());
}

Status CMxBase::SetObjectChangeCallback (ObjectChangeCallback callback, void* context, std::uint64_t& id)
{
    if (callback == nullptr)
        return kStatusMissingArgument;

    id = NextCallbackID();
    objectCallbacks.push_back ({ id, callback, context });
    return kStatusOk;
}

Status CMxBase::RemoveObjectChangeCallback (std::uint64_t id)
{
    if (id == 0)
        return kStatusMissingArgument;

    auto& all = objectCallbacks;
    all.erase (std::remove_if (all.begin(), all.end(), [=] (const auto& info) { return info.id == id; }),
               all.end());
    return kStatusOk;
}

void CMxBase::CallObjectChangeCallbacks (ObjectChangeCallbackReason reason)
{
    if (reason == kChildrenChanged && StCollectChildChanges::active())
    {
        StCollectChildChanges::add (*this, reason);
        return;
    }
    if (objectCallbacks.empty())
        return;

    const juce::WeakReference<CMxBase> self (this);
    for (auto id = std::numeric_limits<std::uint64_t>::max();;)
    {
        const auto next = std::find_if (objectCallbacks.rbegin(), objectCallbacks.rend(),
                                        [=] (const auto& info) { return info.id < id; });
        if (next == objectCallbacks.rend())
            return;

        const auto info = *next;
        id = info.id;
        info.callback (this, reason, info.context);
        if (self == nullptr)
            return;
    }
}

//======================================================================================================================
std::uint32_t CMxBase::getNextObjectID()
{
    static std::uint32_t counter = 1;
    if (counter == kNoObjectID)
        ++counter;
    return counter++;
}

Status CMxBase::AddChild (std::unique_ptr<CMxBase> newChild)
{
    if (newChild == nullptr)
        return kStatusMissingArgument;

    auto& list = children[static_cast<std::size_t> (newChild->type)];
    newChild->relativeIndex = list.size();
    auto* child = list.add (newChild.release());

    if (child->objectID == kNoObjectID)
        child->objectID = getNextObjectID();
    if (objectID == kNoObjectID)
    {
        const bool isListed = FindObject (objectID) == this; // as the root of the tree is
        removeFromObjectList (this);
        objectID = getNextObjectID();
        if (isListed)
            addToObjectList (this);
    }
    child->parentID = objectID;

    addToObjectList (child);
    child->AddedToParent();
    CallObjectChangeCallbacks (kChildrenChanged);
    return kStatusOk;
}

void CMxBase::RemoveChild (ObjectType childType, unsigned index)
{
    if (! IsObjectType (childType))
        return;

    auto& list = children[static_cast<std::size_t> (childType)];
    if (index >= static_cast<unsigned> (list.size()))
        return;

    // The gap is closed first, so that whoever hears of the removal sees a sound tree.
    const std::unique_ptr<CMxBase> child (list.removeAndReturn (static_cast<int> (index)));
    for (auto i = static_cast<int> (index); i < list.size(); ++i)
        --list.getUnchecked (i)->relativeIndex;
}

void CMxBase::RemoveAllChildrenOfType (ObjectType childType)
{
    if (! IsObjectType (childType))
        return;

    auto& list = children[static_cast<std::size_t> (childType)];
    while (! list.isEmpty())
        list.removeLast();
}

Status CMxBase::RemoveAllChildren()
{
    for (int childType = kRoot; childType < kObjectTypeCount; ++childType)
    {
        const auto& list = children[static_cast<std::size_t> (childType)];
        for (int i = 0; i < list.size(); ++i)
            list.getUnchecked (i)->RemoveAllChildren();
        RemoveAllChildrenOfType (static_cast<ObjectType> (childType));
    }
    CallObjectChangeCallbacks (kChildrenChanged);
    return kStatusOk;
}

CMxBase* CMxBase::FindChild (ObjectType childType, unsigned index)
{
    return ChildrenOfType (childType)[static_cast<int> (std::min (index, 0x7fffffffu))];
}

int CMxBase::NumChildrenOfType (ObjectType childType) { return ChildrenOfType (childType).size(); }

const juce::OwnedArray<CMxBase>& CMxBase::ChildrenOfType (ObjectType childType) const
{
    static const juce::OwnedArray<CMxBase> none;
    return IsObjectType (childType) ? children[static_cast<std::size_t> (childType)] : none;
}

Status CMxBase::GetDeviceHwID (std::uint64_t* id)
{
    auto* mixer = dynamic_cast<CMxBase*> (ParentOfType (kMixer));
    return mixer != nullptr ? mixer->GetDeviceHwID (id) : kStatusMissingArgument;
}

std::uint64_t CMxBase::GetUnit()
{
    std::uint64_t id = 0;
    GetDeviceHwID (&id);
    return HardwareIds::withoutOfflineBit (id);
}

int CMxBase::GetNumInserts()
{
    constexpr int withoutMixer = 4;
    auto* mixer = dynamic_cast<CMxBase*> (ParentOfType (kMixer));
    return mixer != nullptr ? mixer->GetNumInserts() : withoutMixer;
}

//======================================================================================================================
void CMxBase::SetInTimerCallbackForProperty (Property property, bool on)
{
    if (on)
        inTimerProperty = property;
    else if (inTimerProperty == property)
        inTimerProperty = kPropertyCount;
}

void CMxBase::CallTimerCallbacks (MixerTimerPriority priority)
{
    const StDisableUndo noUndo;
    TimerCallback (priority);

    for (int childType = kMixer; childType < kObjectTypeCount; ++childType)
    {
        // A callback may remove children.
        const auto& list = children[static_cast<std::size_t> (childType)];
        for (auto i = list.size() - 1; i >= 0; i = std::min (i, list.size()) - 1)
            list.getUnchecked (i)->CallTimerCallbacks (priority);
    }
}

//======================================================================================================================
void CMxBase::InsertCommand (std::unique_ptr<ObjectCommand> command)
{
    if (command != nullptr)
    {
        const auto commandName = command->getName();
        commands.emplace (commandName, std::move (command));
    }
}

bool CMxBase::IsValidCommand (const juce::String& commandName) { return commands.count (commandName) != 0; }

ObjectCommand* CMxBase::FindCommand (const juce::String& commandName) const
{
    const auto command = commands.find (commandName);
    return command != commands.end() ? command->second.get() : nullptr;
}

Status CMxBase::ExecuteCommand (const juce::String& commandName, juce::var& arguments, juce::var& result)
{
    auto* const command = FindCommand (commandName);
    return command != nullptr ? command->Post (arguments, result) : kStatusNotFound;
}

Status CMxBase::getCommandInfo (PropValue& value)
{
    auto* descriptions = new juce::DynamicObject();
    auto* record = new juce::DynamicObject();
    const juce::var info (record);
    record->setProperty ("commands", descriptions);

    for (const auto& [commandName, command] : commands)
    {
        juce::var description (new juce::DynamicObject());
        command->getCommandInfo (description);
        descriptions->setProperty (commandName, description);
    }
    return writeVarToValue (info, value);
}
