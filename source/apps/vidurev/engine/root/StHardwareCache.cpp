#include "engine/root/StHardwareCache.h"

#include "engine/channels/CMxInput.h"
#include "engine/channels/St48VPower.h"
#include "engine/root/DMixer.h"
#include "vocabulary/HardwareIds.h"

#include <set>

namespace
{
/** A session knows nothing of who is away. */
std::uint64_t unitOf (DMixer::CMxObject& mixer)
{
    return HardwareIds::withoutOfflineBit (mixer.GetInt64 (kPropDeviceHwID));
}

int sLevel = 0;
std::set<std::uint64_t> sOnline;
} // namespace

DMixer::StHardwareCache::StHardwareCache() { ++sLevel; }

DMixer::StHardwareCache::~StHardwareCache()
{
    if (--sLevel == 0)
        sOnline.clear();
}

void DMixer::StHardwareCache::initialize (CMxObject* root)
{
    if (sLevel != 1 || root == nullptr)
        return;

    sOnline.clear();
    for (int i = 0; i < root->NumChildrenOfType (kMixer); ++i)
    {
        auto* mixer = root->FindChild (kMixer, (unsigned) i);
        if (mixer != nullptr && mixer->GetBool (kPropDeviceOnline) != 0)
            sOnline.insert (unitOf (*mixer));
    }
}

bool DMixer::StHardwareCache::wasMixerOnline (CMxObject* mixer)
{
    return mixer != nullptr && ! sOnline.empty() && sOnline.count (unitOf (*mixer)) != 0;
}

bool DMixer::StHardwareCache::was48vOn (CMxObject* object)
{
    auto* input = dynamic_cast<CMxInput*> (object);
    return input != nullptr && St48VPower::isGiven (*input);
}
