/*
 * Names mixers, hands out identifiers for software devices and keeps the order of several units.
 * Orders are worked out on demand: invalidateMultiUnitOrders remembers how the mixers stand and
 * marks the orders stale, and the next updateMultiUnitOrders stores new ones in the mixers. It
 * then reports a change if the same mixers stand in another order. Identifiers stay reserved in
 * softwareHwIDs until deleteSoftwareDeviceHwID gives them back.
 */
#include "engine/root/CMxMixerManager.h"

#include "engine/mixer/CMxMixer.h"
#include "engine/model/StMixerState.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/MixerFactory.h"
#include "engine/services/DeviceList.h"
#include "engine/settings/GlobalSettings.h"

using namespace DMixer;

CMxMixerManager* CMxMixerManager::instance = nullptr;

CMxMixerManager* CMxMixerManager::get()
{
    // Made at the first call. The destructor clears the pointer, so a call after that makes a new
    // one.
    if (instance == nullptr)
        instance = new CMxMixerManager();
    return instance;
}

CMxMixerManager::~CMxMixerManager() { instance = nullptr; }

//======================================================================================================================
void CMxMixerManager::getHwIDSet (std::set<std::uint64_t>& ids)
{
    auto* root = GetRoot();
    if (root == nullptr)
        return;

    for (auto* mixer : root->MixersInStorageOrder())
    {
        // One rack system stands for all devices in the list, so no further mixer is looked at.
        // Identifiers of mixers before it stay in the set.
        if (ZTK2Models::IsRackSystem (mixer->GetInt (kPropMixerTypeId)))
        {
            const auto* devices = GetDeviceList();
            for (int i = 0; i < devices->NumDeviceHwIds(); ++i)
                ids.insert (devices->GetDeviceHwId (i));
            return;
        }
        ids.insert (mixer->GetInt64 (kPropDeviceHwID));
    }
}

juce::String CMxMixerManager::getNameForMixer (CMxBase* mixer)
{
    juce::String name;
    if (mixer != nullptr)
    {
        // The device's own name goes first, then the model's; "Unknown" is left for when both are
        // empty.
        name = GetDeviceList()->GetNameFromHwId (mixer->GetInt64 (kPropDeviceHwID));
        if (name.isEmpty())
            name = getModelName (*mixer);
    }
    return name.isNotEmpty() ? name : juce::String ("Unknown");
}

juce::String CMxMixerManager::getModelName (CMxBase& mixer) const
{
    const auto type = mixer.GetInt (kPropMixerTypeId);
    const auto name = MixerFactory::get().GetMixerNameFromTypeId (type);

    // Numbers mixers of one type by their position: the second of three gets " - 2" behind its
    // name, while a single one keeps the plain name.
    int count = 0, place = 0;
    if (auto* root = GetRoot())
        for (auto* other : root->MixersByPosition())
            if (other->GetInt (kPropMixerTypeId) == type)
            {
                ++count;
                if (other == &mixer)
                    place = count;
            }
    return name.isNotEmpty() && count > 1 ? name + " - " + juce::String (place) : name;
}

//======================================================================================================================
std::uint64_t CMxMixerManager::createSoftwareDeviceHwID (CMxBase* mixer)
{
    if (mixer == nullptr)
        return 0;

    // A mixer without a model has type -1 and starts where type 0 does: 0 means "none".
    auto id = static_cast<std::uint64_t> (100 * std::max (0, mixer->GetInt (kPropMixerTypeId)) + 100);
    // Type 2 starts at 300 and gets 302 if 300 and 301 are taken. The search may run on into the
    // numbers of the next type, as each candidate is checked against all mixers and not just those
    // of its type.
    while (softwareHwIDs.count (id) != 0 || isHeldByOther (id, *mixer))
        ++id;

    softwareHwIDs.insert (id);
    // The number may have belonged to another mixer before it was given back.
    GetGlobalSettings()->Units().forget (id);
    return id;
}

void CMxMixerManager::deleteSoftwareDeviceHwID (std::uint64_t id) { softwareHwIDs.erase (id); }

bool CMxMixerManager::isHeldByOther (std::uint64_t id, const CMxBase& mixer) const
{
    auto* root = GetRoot();
    // Compared without the offline bit on both sides, so that a mixer whose unit is away still
    // holds its identifier. Zero counts as held by nobody, however many mixers have it.
    id = HardwareIds::withoutOfflineBit (id);
    if (root == nullptr || id == 0)
        return false;

    const auto mixers = root->MixersInStorageOrder();
    return std::any_of (mixers.begin(), mixers.end(),
                        [&] (auto* other) {
                            return other != &mixer
                                   && HardwareIds::withoutOfflineBit (other->GetStoredDeviceHwID()) == id;
                        });
}

//======================================================================================================================
void CMxMixerManager::updateMultiUnitOrders()
{
    // Reading a mixer's hardware identifier may make the mixer ask for its order.
    if (ordersValid || isUpdating)
        return;

    auto* root = GetRoot();
    if (root != nullptr)
    {
        // ordersValid is still false in here, so this flag alone stops a nested call from starting
        // over. It is put back at the end of the block, before the change is reported.
        const juce::ScopedValueSetter<bool> updating (isUpdating, true);
        std::set<std::uint64_t> ids;
        getHwIDSet (ids);
        for (auto* mixer : root->MixersInStorageOrder())
            mixer->StoreMultiUnitOrder (
                GetGlobalSettings()->GetMultiUnitOrder (ids, mixer->GetInt64 (kPropDeviceHwID)));
    }
    // Set before the report, so that a request for the orders made during it returns at once.
    // Without a root there is nothing to store, and the orders count as valid until they are
    // invalidated.
    ordersValid = true;

    if (root != nullptr && isNewOrderOfSameMixers (root->MixersByPosition()))
        StMixerState().SetMixerState (kMixerStateOrderChanged);
}

bool CMxMixerManager::isNewOrderOfSameMixers (const std::vector<CMxMixer*>& current) const
{
    // True when A, B has become B, A. False when a mixer has come or gone, as the lengths or
    // members then differ, and also when the previous order was forgotten.
    return previousMixers != current
           && std::is_permutation (previousMixers.begin(), previousMixers.end(), current.begin(),
                                   current.end());
}

void CMxMixerManager::invalidateMultiUnitOrders (bool forgetPreviousOrder)
{
    // Once the orders are stale, the remembered one has to stay: a second change before the next
    // update would otherwise replace it with an order in between, and the comparison would miss
    // the first change.
    if (! ordersValid)
        return;

    previousMixers.clear();
    if (auto* root = GetRoot(); root != nullptr && ! forgetPreviousOrder)
        previousMixers = root->MixersByPosition();
    ordersValid = false;
}
