#include "engine/commands/CMxMoveInsertAction.h"

#include "engine/commands/ObjectXml.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/StPellaneXMLMode.h"
#include "engine/plugins/CMxEffect.h"

namespace
{
constexpr int bankSize = 4;

CMxEffect* insertAt (CMxBase* channel, int index)
{
    return channel != nullptr ? dynamic_cast<CMxEffect*> (channel->FindChild (kEffect, (unsigned) index))
                              : nullptr;
}

std::unique_ptr<juce::XmlElement> contentOf (CMxBase* channel, int index)
{
    auto* insert = insertAt (channel, index);
    return insert != nullptr ? insert->ToXml() : nullptr;
}

bool isFree (CMxBase& channel, int index)
{
    auto* insert = insertAt (&channel, index);
    return insert == nullptr || insert->getAudioPluginInstance() == nullptr;
}

void clearPlugIn (const juce::String& path)
{
    if (auto* insert = CMxPathConverter::PathToObject (path))
        insert->SetString (kPropEffectName, {});
}
} // namespace

CMxMoveInsertAction::CMxMoveInsertAction (CMxBase* sourceChannel, int sourceIndex, CMxEffect* source,
                                          CMxBase& destinationChannel, int destinationIndex, bool copy)
{
    const StDisableUndo noRecords;
    const StPellaneXMLMode fragment;

    auto content = contentOf (sourceChannel, sourceIndex);
    if (source != nullptr && content == nullptr)
        return;

    if (source != nullptr && ! copy)
    {
        emptiedPath = CMxPathConverter::ObjectToPath (source);
        emptiedState = std::make_unique<juce::XmlElement> (*content);
        clearPlugIn (emptiedPath);
    }

    if (! isFree (destinationChannel, destinationIndex))
        makeRoom (destinationChannel, destinationIndex);
    if (content != nullptr)
        fill (destinationChannel, destinationIndex, std::move (content));

    apply (&Change::after);
}

void CMxMoveInsertAction::makeRoom (CMxBase& channel, int index)
{
    const int count = channel.NumChildrenOfType (kEffect);
    const int first = index >= bankSize ? bankSize : 0;
    const int end = count <= bankSize ? count : juce::jmin (count, first + bankSize);

    for (int free = index; free >= first; --free)
    {
        if (! isFree (channel, free))
            continue;
        for (int slot = free; slot < index; ++slot)
            fill (channel, slot, contentOf (&channel, slot + 1));
        return;
    }

    for (int free = index; free < end; ++free)
    {
        if (! isFree (channel, free))
            continue;
        for (int slot = free; slot > index; --slot)
            fill (channel, slot, contentOf (&channel, slot - 1));
        return;
    }
}

void CMxMoveInsertAction::fill (CMxBase& channel, int index, State content)
{
    if (auto* insert = insertAt (&channel, index))
        changes.push_back ({ CMxPathConverter::ObjectToPath (insert), insert->ToXml(), std::move (content) });
}

/** Every plug-in goes before the first one is loaded: none may be in two slots. */
void CMxMoveInsertAction::apply (State Change::*state) const
{
    for (const auto& change : changes)
        clearPlugIn (change.path);
    for (const auto& change : changes)
        ObjectXml::load (change.path, (change.*state).get());
}

juce::StringArray CMxMoveInsertAction::GetPlaces() const
{
    juce::StringArray places;
    for (const auto& change : changes)
        places.add (change.path);
    if (emptiedPath.isNotEmpty())
        places.add (emptiedPath);
    return places;
}

bool CMxMoveInsertAction::redo()
{
    if (emptiedPath.isNotEmpty())
        clearPlugIn (emptiedPath);
    apply (&Change::after);
    return true;
}

bool CMxMoveInsertAction::undo()
{
    apply (&Change::before);
    ObjectXml::load (emptiedPath, emptiedState.get());
    return true;
}
