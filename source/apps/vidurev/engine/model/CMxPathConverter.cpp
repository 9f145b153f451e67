#include "engine/model/CMxPathConverter.h"

#include "engine/model/CMxContainer.h"
#include "engine/model/CMxMixerTree.h"
#include "interface/ZTK2Models.h"

using namespace DMixer;

namespace
{

constexpr std::array<const char*, kObjectTypeCount> kTypeWords{
    "root",   "device", "input",      "aux",         "output",    "effect", "parameter", "meter",
    "preamp", "send",   "inputroute", "outputroute", "container", "plugin", "asioinput", "asiooutput"
};

/** Units are found by their place in the system, everything else by its place below its parent. */
int PathIndexOf (CMxObject& object, ObjectType type)
{
    PropValue index;
    const auto byOrder = type == kMixer && ! ZTK2Models::IsRackSystem (object.GetInt (kPropMixerTypeId));
    object.Get (byOrder ? kPropMultiUnitOrder : kPropParentRelativeIndex, index);
    return index.GetInt();
}

ObjectType TypeOf (CMxObject& object)
{
    PropValue type;
    object.Get (kPropType, type);
    return static_cast<ObjectType> (type.GetInt());
}

CMxObject* ParentOf (CMxObject& object)
{
    PropValue parentID;
    return object.Get (kPropParentID, parentID) == kStatusOk
               ? CMxMixerTree::get().Find (static_cast<std::uint32_t> (parentID.GetInt()))
               : nullptr;
}

} // namespace

juce::String CMxPathConverter::TypeToString (ObjectType type)
{
    return IsObjectType (type) ? kTypeWords[static_cast<std::size_t> (type)] : "";
}

juce::String CMxPathConverter::TypeToPluralString (ObjectType type) { return TypeToString (type) + "s"; }

ObjectType CMxPathConverter::PluralStringToObjectType (const juce::String& word)
{
    static const auto types = []
    {
        std::map<juce::String, ObjectType> map;
        for (int type = kRoot; type < kObjectTypeCount; ++type)
            map.emplace (TypeToPluralString (static_cast<ObjectType> (type)), static_cast<ObjectType> (type));
        return map;
    }();

    const auto entry = types.find (word);
    return entry != types.end() ? entry->second : static_cast<ObjectType> (-1);
}

juce::String CMxPathConverter::ObjectToPath (CMxObject* object)
{
    if (object == nullptr)
        return {};

    // A container is no child of anybody: its path is that of the children it stands for.
    if (auto* container = dynamic_cast<CMxContainer*> (object))
    {
        const auto owner = ObjectToPath (container->GetOwner());
        return (owner == "/" ? juce::String() : owner) + "/" + TypeToPluralString (container->GetChildType());
    }

    const auto type = TypeOf (*object);
    if (type == kRoot)
        return "/";

    auto* parent = ParentOf (*object);
    const auto prefix =
        parent != nullptr && TypeOf (*parent) != kRoot ? ObjectToPath (parent) : juce::String();
    return prefix + "/" + TypeToPluralString (type) + "/" + juce::String (PathIndexOf (*object, type));
}

CMxBase* CMxPathConverter::PathToObject (const juce::String& path, juce::String* remainder)
{
    auto* object = CMxMixerTree::get().GetRoot();
    if (object == nullptr || path == "/")
        return object;
    if (path.isNotEmpty() && ! path.containsChar ('/'))
        return nullptr;

    const auto words = juce::StringArray::fromTokens (path, "/", {});
    for (int i = 0; i < words.size(); ++i)
    {
        if (words[i].isEmpty())
            continue;

        const auto type = PluralStringToObjectType (words[i]);
        const auto isLast = i + 1 == words.size();
        if (IsObjectType (type) && isLast)
            return CMxContainerObjects::Get (*object, type);

        const auto index = words[i + 1].getIntValue();
        const auto isIndex = index != 0 || words[i + 1] == "0";
        auto* child = IsObjectType (type) && isIndex ? object->FindChild (type, static_cast<unsigned> (index))
                                                     : nullptr;
        if (child == nullptr)
            return RemainingToObject (object, words, i, remainder);

        object = child;
        ++i;
    }
    return object;
}

CMxBase* CMxPathConverter::RemainingToObject (CMxBase* object, const juce::StringArray& words, int first,
                                              juce::String* remainder)
{
    if (remainder == nullptr)
        return nullptr;
    *remainder = words.joinIntoString ("/", first);
    return object;
}
