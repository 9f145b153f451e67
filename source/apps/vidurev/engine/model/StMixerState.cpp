#include "engine/model/StMixerState.h"

#include "engine/model/CMxMixerTree.h"
#include "engine/model/EngineServers.h"

static StMixerState* outermost = nullptr;

StMixerState::StMixerState()
{
    if (outermost == nullptr && CMxMixerTree::get().GetRoot() != nullptr)
        outermost = this;
}

StMixerState::~StMixerState()
{
    if (outermost != this)
        return;

    outermost = nullptr;
    SetMixerState (kMixerStateReady);
}

void StMixerState::SetMixerState (int state)
{
    if (auto* root = CMxMixerTree::get().GetRoot())
    {
        root->SetInt (kPropMixerState, state);
        if (auto* servers = EngineServers::Get())
            servers->SendChangesNow();
    }
}
