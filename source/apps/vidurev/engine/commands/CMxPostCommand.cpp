#include "engine/commands/CMxPostCommand.h"

#include "engine/channels/CMxInput.h"
#include "engine/commands/PostCommandFamilies.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/plugins/CMxEffect.h"
#include "platform/app/ZTDialogs.h"

#include <cstring>
#include <set>

namespace
{
/** Takes what a value holds from the room that is left; false as soon as there is none. */
bool fits (const juce::var& value, size_t& room)
{
    const auto take = [&room] (const juce::String& text)
    {
        const auto size = std::strlen (text.toRawUTF8()) + 1; // the toolkit would count letter by letter
        const bool isRoom = size <= room;
        room -= isRoom ? size : 0;
        return isRoom;
    };
    if (const auto* list = value.getArray())
        return take ({})
               && std::all_of (list->begin(), list->end(), [&] (auto& entry) { return fits (entry, room); });
    if (auto* object = value.getDynamicObject())
        return take ({})
               && std::all_of (object->getProperties().begin(), object->getProperties().end(),
                               [&] (auto& entry)
                               { return take (entry.name.toString()) && fits (entry.value, room); });
    return take (value.isString() ? value.toString() : juce::String());
}

/** An empty path names nothing here; elsewhere it is the root. */
CMxBase* objectAt (const juce::String& path)
{
    return path.isNotEmpty() ? CMxPathConverter::PathToObject (path) : nullptr;
}
} // namespace

CMxPostCommand::CMxPostCommand (const juce::String& commandName, std::initializer_list<Argument> args, Disk d)
    : name (commandName), arguments (args), disk (d)
{
}

CMxPostCommand::~CMxPostCommand() = default;

void CMxPostCommand::getCommandInfo (juce::var& info) const
{
    if (auto* record = info.getDynamicObject())
        for (const auto& argument : arguments)
            record->setProperty (argument.key, argument.description);
}

ObjectCommand::Rest CMxPostCommand::begin (const juce::var& in)
{
    if (auto room = getMostBytes(); ! fits (in, room))
        return { [this] (juce::var& out) {
            return SetErrorMessage ("This is longer than " + name + " can need. Nothing was done.", out);
        } };
    if (ZTDialogs::isOpen() && ! canRunBesideDialog())
        return { [] (juce::var&) { return DMixer::kStatusNotFound; } };
    return take (in);
}

ObjectCommand::Rest CMxPostCommand::take (const juce::var& in)
{
    return { [this, in = in] (juce::var& out) mutable {
        return ZTDialogs::isOpen() && ! canRunBesideDialog() ? DMixer::kStatusNotFound : execute (in, out);
    } };
}

ObjectCommand::Rest CMxFileCommand::take (const juce::var& in)
{
    struct Result
    {
        DMixer::Status status = DMixer::kStatusNotFound;
        juce::var out{ new juce::DynamicObject };
    };
    const auto result = std::make_shared<Result>();
    const auto finish = [=] (juce::var& out)
    {
        if (auto* results = out.getDynamicObject())
            for (const auto& [name, value] : result->out.getDynamicObject()->getProperties())
                results->setProperty (name, value);
        if (result->status == DMixer::kStatusOk)
            hasChanged (in);
        return result->status;
    };
    return { finish, [=] { result->status = change (in, result->out); } };
}

DMixer::Status CMxPostCommand::SetErrorMessage (const juce::String& message, juce::var& out)
{
    if (auto* results = out.getDynamicObject())
        results->setProperty ("error", message);
    return kStatusWithMessage;
}

void CMxPostCommand::filterChannelXML (juce::XmlElement* channel)
{
    std::vector<juce::XmlElement*> found;
    for (auto* property : channel->getChildWithTagNameIterator ("property"))
        if (const auto id = PropertyOf (*property); DMixer::IsProperty (id) && CMxInput::StaysWithSocket (id))
            found.push_back (property);

    for (auto* property : found)
        channel->removeChildElement (property, true);
}

std::unique_ptr<juce::XmlElement> CMxPostCommand::copyChannelXML (CMxBase& channel)
{
    auto state = channel.ToXml();
    if (state == nullptr)
        return nullptr;

    filterChannelXML (state.get());
    state->deleteAllChildElementsWithTagName ("preamp_effect");
    for (const auto* name : { "kPropName", "kPropStereoName" })
        state->removeChildElement (state->getChildByAttribute ("id", name), true);
    state->setAttribute (CMxInput::copiedPair, channel.GetBool (kPropStereo));
    return state;
}

CMxBase* CMxPostCommand::findObject (const juce::var& in, const char* key)
{
    return objectAt (in[key].toString());
}

CMxBase* CMxPostCommand::findChannel (const juce::String& path)
{
    auto* object = objectAt (path);
    if (auto* input = dynamic_cast<CMxInput*> (object))
        return &input->GetSpeaker();
    if (auto* insert = dynamic_cast<CMxEffect*> (object); insert != nullptr && ! insert->isPreamp())
        if (auto* input = dynamic_cast<CMxInput*> (insert->ParentOfType (kInput)))
            return input->GetSpeaker().FindChild (kEffect, (unsigned) insert->GetRelativeIndex());
    return object;
}

std::vector<std::unique_ptr<CMxPostCommand>> CreatePostCommands()
{
    PostCommands::List commands;
    PostCommands::addSessionCommands (commands);
    PostCommands::addSnapshotCommands (commands);
    PostCommands::addPresetCommands (commands);
    PostCommands::addIOMapPresetCommands (commands);
    PostCommands::addEditingCommands (commands);
    PostCommands::addWindowCommands (commands);
    PostCommands::addDeviceCommands (commands);
    PostCommands::addHardwareTestCommands (commands);
    return commands;
}
