#include "engine/commands/ObjectState.h"

#include "engine/channels/CMxInput.h"
#include "engine/commands/CMxUndoManager.h"
#include "engine/commands/ObjectXml.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/root/DMixer.h"

namespace
{
/** What can be undone on an input and is in no session, in the order in which it can be restored. */
constexpr DMixer::Property notInSessions[] = { kPropSoloSafe,      kPropLLMDiskTrimLevel, kPropLLMDiskEnabled,
                                               kPropLLMDiskSwitch, kPropLLMDiskMix,       kPropIsolate };

juce::StringArray channelsOf (const juce::String& path, CMxInput& input)
{
    bool isRight = false;
    auto* partner = input.GetStereoPartner (&isRight);
    if (partner == nullptr)
        return path;

    const auto partnerPath = CMxPathConverter::ObjectToPath (partner);
    return isRight ? juce::StringArray{ partnerPath, path } : juce::StringArray{ path, partnerPath };
}
} // namespace

ObjectState::Object::Object (const juce::String& objectPath)
    : path (objectPath), state (ObjectXml::take (objectPath))
{
    if (auto* object = CMxPathConverter::PathToObject (path))
        preset = object->GetString (kPropPreset);
    if (auto* undo = DMixer::GetUndoManager())
        halfWay = undo->GetOthersOpenChanges (path);
}

ObjectState::ObjectState (const juce::String& path)
{
    auto* input = dynamic_cast<CMxInput*> (CMxPathConverter::PathToObject (path));
    if (input == nullptr)
    {
        objects.emplace_back (path);
        return;
    }

    for (const auto& channel : channelsOf (path, *input))
    {
        auto* state = objects.emplace_back (channel).state.get();
        auto& object = *static_cast<CMxInput*> (CMxPathConverter::PathToObject (channel));
        for (const auto property : notInSessions)
            CMxBase::AddPropertyXmlElement (state, property, object.GetAsText (property));
    }
}

juce::StringArray ObjectState::GetPlaces() const
{
    juce::StringArray places;
    for (const auto& object : objects)
        places.add (object.path);
    return places;
}

void ObjectState::restore() const
{
    for (const auto& [path, preset, state, halfWay] : objects)
    {
        ObjectXml::load (path, state.get());

        if (auto* object = CMxPathConverter::PathToObject (path))
        {
            object->NamePreset (preset);
            object->DoPropertyChangeCallbacks (kPropPreset);
        }
    }

    for (const auto& object : objects)
        if (object.halfWay != nullptr)
            object.halfWay->undo();
}
