// What clients ask about an object's properties: information records, enabled states, the exported list.

#include "engine/model/CMxBase.h"
#include "engine/model/CMxPathConverter.h"

using namespace DMixer;

namespace
{

/** A record being put together, its keys in the order they were set. */
struct Record
{
    // Being set in the constructor, the type is the first key of each record.
    explicit Record (const char* type) { Add ("type", type); }

    Record& Add (const char* key, const juce::var& value)
    {
        object->setProperty (key, value);
        return *this;
    }

    Record& AddRange (const PropDesc& description)
    {
        // Both limits go out as doubles, also for the integer types.
        return Add ("min", static_cast<double> (description.minimum))
            .Add ("max", static_cast<double> (description.maximum));
    }

    Record& AddFlags (const PropDesc& description)
    {
        CMxBase::getPropertyInfoFlags (description, *object);
        return *this;
    }

    // Counted, so copies of a Record share one object. A var made from get() takes its own
    // reference before a temporary Record goes, which keeps the object alive.
    const juce::DynamicObject::Ptr object = new juce::DynamicObject();
};

// Doesn't check the number, so callers must have a valid property. GetInfo makes sure of that with
// IsProperty.
const PropDesc& Describe (Property property) { return g_PropertyDescriptions[property]; }

} // namespace

// Every builder below ends here. A value without an info slot is reported as a missing argument
// and nothing is written.
Status CMxBase::writeVarToValue (const juce::var& record, PropValue& value)
{
    auto* slot = value.GetInfoSlot();
    if (slot == nullptr)
        return kStatusMissingArgument;
    *slot = record;
    return kStatusOk;
}

// Flags are written only when they are set, so a client has to read a missing key as false.
void CMxBase::getPropertyInfoFlags (const PropDesc& description, juce::DynamicObject& record)
{
    if ((description.flags & PropDesc::kReadOnly) != 0)
        record.setProperty ("readonly", true);
    if ((description.flags & PropDesc::kNotRemote) != 0)
        record.setProperty ("noremote", true);
}

Status CMxBase::GetInfo (Property property, PropValue& value)
{
    return IsProperty (property) ? GetPropertyInfo (property, value) : kStatusUnknownProperty;
}

// Picks the builder by the type in the property's description, then adds the enabled state to what
// it built. CMxBorrowing overrides this to ask the owner of a borrowed property instead.
Status CMxBase::GetPropertyInfo (Property property, PropValue& value)
{
    // Returns before the state is added: this record is shared by all objects, so an "enabled" key
    // set for one would show up in the others.
    if (property == kPropType)
        return getTypePropertyInfo (property, value);

    const auto build = [&]() -> Status
    {
        switch (Describe (property).type)
        {
            case kPTBoolean:
                return getBoolPropertyInfo (property, value);
            case kPTFloat:
                return getFloatPropertyInfo (property, value);
            case kPTInt:
                return getIntPropertyInfo (property, value);
            case kPTString:
                return getStringPropertyInfo (property, value);
            case kPTInt64:
                return getInt64PropertyInfo (property, value);
            case kPTObjectType:
                return getObjectTypePropertyInfo (property, value);
            case kPTPointer:
                return getPointerPropertyInfo (property, value);
            default:
                return kStatusUnknownProperty;
        }
    };

    const auto status = build();
    // The builders here succeed only when writeVarToValue found a slot, so it can be dereferenced.
    // After a failure it may be null.
    if (status == kStatusOk)
        GetPropertyStateInfo (property, *value.GetInfoSlot());
    return status;
}

Status CMxBase::getTypePropertyInfo (Property, PropValue& value)
{
    // whoever reads a whole tree asks each of its objects
    static const auto record = []() -> juce::var
    {
        // Built on the first call and kept. Callers get a reference to the same object, not a
        // copy, so they must not change it.
        juce::Array<juce::var> types;
        for (int type = kRoot; type < kObjectTypeCount; ++type)
        {
            auto* entry = new juce::DynamicObject();
            entry->setProperty ("value", type);
            entry->setProperty ("string", CMxPathConverter::TypeToString (static_cast<ObjectType> (type)));
            types.add (entry);
        }
        // The lambda's return type turns the raw pointer into a var, which takes its reference
        // before the temporary Record is destroyed.
        return Record ("int").Add ("readonly", true).Add ("values", types).object.get();
    }();
    return writeVarToValue (record, value);
}

Status CMxBase::getPointerPropertyInfo (Property, PropValue& value)
{
    return writeVarToValue (Record ("pointer").Add ("readonly", true).object.get(), value);
}

Status CMxBase::getBoolPropertyInfo (Property property, PropValue& value)
{
    return writeVarToValue (Record ("bool").AddFlags (Describe (property)).object.get(), value);
}

Status CMxBase::getObjectTypePropertyInfo (Property property, PropValue& value)
{
    // Clients see an object type as a plain "int" with its range; no default is given.
    const auto& description = Describe (property);
    return writeVarToValue (Record ("int").AddRange (description).AddFlags (description).object.get(), value);
}

Status CMxBase::getInt64PropertyInfo (Property property, PropValue& value)
{
    const auto& description = Describe (property);
    return writeVarToValue (Record ("int64").AddRange (description).AddFlags (description).object.get(),
                            value);
}

Status CMxBase::getFloatPropertyInfo (Property property, PropValue& value)
{
    const auto& description = Describe (property);
    auto record = Record ("float").AddRange (description);
    // The default is optional: when GetDefault fails, the key is left out and the record is still
    // returned as valid.
    if (PropValue standard; GetDefault (property, standard) == kStatusOk)
        record.Add ("default", static_cast<double> (standard.GetFloat()));
    return writeVarToValue (record.AddFlags (description).object.get(), value);
}

Status CMxBase::getIntPropertyInfo (Property property, PropValue& value)
{
    const auto& description = Describe (property);
    auto record = Record ("int").AddRange (description);
    if (PropValue standard; GetDefault (property, standard) == kStatusOk)
        record.Add ("default", standard.GetInt());
    return writeVarToValue (record.AddFlags (description).object.get(), value);
}

Status CMxBase::getStringPropertyInfo (Property property, PropValue& value)
{
    auto record = Record ("string").AddFlags (Describe (property));
    // An empty default is treated like none, so clients get no "default" key in either case.
    if (PropValue standard; GetDefault (property, standard) == kStatusOk && standard.GetString().isNotEmpty())
        record.Add ("default", standard.GetString());
    return writeVarToValue (record.object.get(), value);
}

//======================================================================================================================
void CMxBase::GetPropertyStateInfo (Property property, juce::var& record)
{
    // Only properties whose state was once set get the key. The others are enabled too, but their
    // records don't mention it.
    if (auto* object = record.getDynamicObject(); object != nullptr && HasPropertyState (property))
        object->setProperty ("enabled", GetPropertyState (property));
}

void CMxBase::SetPropertyState (Property property, bool enabled)
{
    // emplace leaves an existing entry alone, so the first call for a property stores its state
    // without announcing it, even when it is false. After false, false, true only the third call
    // reaches the callbacks.
    const auto [state, isFirst] = propertyStates.emplace (property, enabled);
    if (isFirst || state->second == enabled)
        return;

    state->second = enabled;
    DoPropertyChangeCallbacks (property);
}

bool CMxBase::GetPropertyState (Property property)
{
    const auto state = propertyStates.find (property);
    // A property without an entry counts as enabled.
    return state == propertyStates.end() || state->second;
}

bool CMxBase::HasPropertyState (Property property) { return propertyStates.count (property) != 0; }

void CMxBase::UpdatePropertyStates()
{
    // The base class has no states of its own to work out; it only hands the call down the tree.
    for (const auto& list : children)
        for (int i = 0; i < list.size(); ++i)
            list.getUnchecked (i)->UpdatePropertyStates();
}

//======================================================================================================================
void CMxBase::GetExportedProperties (std::set<Property>& properties)
{
    // Sorts the descriptions by object type once, so later calls only copy the list for their own
    // type instead of asking IsOfferedBy for every property again.
    static const auto ofEachType = []
    {
        std::array<std::vector<Property>, kObjectTypeCount> lists;
        for (const auto& description : g_PropertyDescriptions)
            for (int t = kRoot; t < kObjectTypeCount; ++t)
                if (description.IsOfferedBy (static_cast<ObjectType> (t)))
                    lists[static_cast<size_t> (t)].push_back (description.property);
        return lists;
    }();

    // The type is exported by every object, whatever its description says. If the list has it as
    // well, the set keeps it once.
    properties.insert (kPropType);
    const auto& offered = ofEachType[static_cast<size_t> (type)];
    properties.insert (offered.begin(), offered.end());
}

bool CMxBase::ExportedAsString (Property property) { return property == kPropType; }

void CMxBase::GetExportedPropertiesValue (PropValue& value)
{
    // The set also orders the result, so the numbers go out ascending, for instance as "3,7,12".
    std::set<Property> properties;
    GetExportedProperties (properties);

    juce::StringArray numbers;
    for (const auto property : properties)
        numbers.add (juce::String (static_cast<int> (property)));
    value.SetString (numbers.joinIntoString (","));
}
