#include "engine/root/StHardwareCache.h"

#include "engine/root/DMixer.h"
#include "vocabulary/HardwareIds.h"

#include <set>

namespace
{
using Input = std::pair<std::uint64_t, int>; ///< hardware id of its unit, index

/** A session knows nothing of who is away. */
std::uint64_t unitOf (DMixer::CMxObject& mixer)
{
    return HardwareIds::withoutOfflineBit (mixer.GetInt64 (kPropDeviceHwID));
}

int sLevel = 0;
std::set<std::uint64_t> sOnline;
std::set<Input> s48V;

void Forget()
{
    sOnline.clear();
    s48V.clear();
}
} // namespace

DMixer::StHardwareCache::StHardwareCache() { ++sLevel; }

DMixer::StHardwareCache::~StHardwareCache()
{
    if (--sLevel == 0)
        Forget();
}

void DMixer::StHardwareCache::initialize (CMxObject* root)
{
    if (sLevel != 1 || root == nullptr)
        return;

    Forget();
    for (int i = 0; i < root->NumChildrenOfType (kMixer); ++i)
    {
        auto* mixer = root->FindChild (kMixer, (unsigned) i);
        if (mixer == nullptr)
            continue;

        const auto id = unitOf (*mixer);
        if (mixer->GetBool (kPropDeviceOnline) != 0)
            sOnline.insert (id);

        for (int k = 0; k < mixer->NumChildrenOfType (kInput); ++k)
            if (auto* input = mixer->FindChild (kInput, (unsigned) k); input->GetBool (kProp48VEnable) != 0)
                s48V.insert ({ id, k });
    }
}

bool DMixer::StHardwareCache::isOpen() { return sLevel > 0; }

bool DMixer::StHardwareCache::wasMixerOnline (CMxObject* mixer)
{
    return mixer != nullptr && ! sOnline.empty() && sOnline.count (unitOf (*mixer)) != 0;
}

bool DMixer::StHardwareCache::was48vOn (CMxObject* input)
{
    auto* mixer = input != nullptr && ! s48V.empty() ? input->ParentOfType (kMixer) : nullptr;
    return mixer != nullptr
           && s48V.count ({ unitOf (*mixer), input->GetInt (kPropParentRelativeIndex) }) != 0;
}
