#include "engine/commands/CMxChangeIOMap.h"

#include "engine/commands/CMxSaveIOMapPreset.h"
#include "engine/commands/CMxUndoManager.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"

CMxChangeIOMap::CMxChangeIOMap() : before (take())
{
    if (auto* undo = DMixer::GetUndoManager())
        for (const auto& place : GetPlaces())
            if (auto changes = undo->GetOthersOpenChanges (place))
                halfWay.push_back (std::move (changes));
}

std::vector<std::unique_ptr<juce::UndoableAction>> CMxChangeIOMap::RecordWhatStands() const
{
    std::vector<std::unique_ptr<juce::UndoableAction>> records;
    records.push_back (std::make_unique<CMxChangeIOMap>());
    return records;
}

CMxChangeIOMap::State CMxChangeIOMap::take()
{
    auto* root = CMxMixerTree::get().GetRoot();
    return { CMxSaveIOMapPreset::SaveGlobalIOMapToXml(), CMxSaveIOMapPreset::s_currentIOPreset,
             DMixer::GetGlobalSettings()->GetIOMapPresetFile(), root->GetBool (kPropIOMapUsingDefault) != 0,
             root->GetBool (kPropIOMapPresetDirty) != 0 };
}

void CMxChangeIOMap::apply (const State& state)
{
    auto* root = CMxMixerTree::get().GetRoot();
    if (state.map != nullptr)
        CMxSaveIOMapPreset::ApplyMap (*state.map);
    if (state.usingDefault)
        root->SetBool (kPropIOMapUsingDefault, true, DMixer::kSetUnchanged);

    CMxSaveIOMapPreset::s_currentIOPreset = state.preset;
    DMixer::GetGlobalSettings()->SetIOMapPresetFile (state.presetForNextStart);
    root->DoPropertyChangeCallbacks (kPropIOMapPreset);
    root->SetBool (kPropIOMapPresetDirty, state.presetDirty);
}

bool CMxChangeIOMap::undo()
{
    after = take();
    apply (before);
    for (const auto& changes : halfWay)
        changes->undo();
    return true;
}

bool CMxChangeIOMap::redo()
{
    apply (after);
    return true;
}
