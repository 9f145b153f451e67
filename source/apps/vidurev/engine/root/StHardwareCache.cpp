#include "engine/root/StHardwareCache.h"

#include "engine/root/DMixer.h"

#include <set>

namespace
{
using Input = std::pair<std::uint64_t, int>; ///< hardware id of its unit, index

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

        const auto id = mixer->GetInt64 (kPropDeviceHwID);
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
    return mixer != nullptr && ! sOnline.empty() && sOnline.count (mixer->GetInt64 (kPropDeviceHwID)) != 0;
}

bool DMixer::StHardwareCache::was48vOn (CMxObject* input)
{
    auto* mixer = input != nullptr && ! s48V.empty() ? input->ParentOfType (kMixer) : nullptr;
    return mixer != nullptr
           && s48V.count ({ mixer->GetInt64 (kPropDeviceHwID), input->GetInt (kPropParentRelativeIndex) })
                  != 0;
}
