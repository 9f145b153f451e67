#include "engine/mixer/Mixers.h"

#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"

using DMixer::GetRoot;

namespace Mixers
{
std::vector<CMxMixer*> all()
{
    auto* root = GetRoot();
    return root != nullptr ? root->MixersInStorageOrder() : std::vector<CMxMixer*>();
}

std::vector<CMxMixer*> byPosition()
{
    auto* root = GetRoot();
    return root != nullptr ? root->MixersByPosition() : std::vector<CMxMixer*>();
}

CMxMixer* at (unsigned position)
{
    auto* root = GetRoot();
    return root != nullptr ? root->MixerAt (position) : nullptr;
}

CMxMixer* find (std::uint64_t id)
{
    auto* root = GetRoot();
    return root != nullptr ? root->GetMixerObjectFromDeviceHwId (id) : nullptr;
}

int countOnline()
{
    auto* root = GetRoot();
    return root != nullptr ? root->OnlineMixerCount() : 0;
}

bool useFirewire()
{
    auto* root = GetRoot();
    return root != nullptr && root->IsInFirewireMode();
}
} // namespace Mixers
