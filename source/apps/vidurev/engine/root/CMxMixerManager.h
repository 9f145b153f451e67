#pragma once

#include "engine/model/CMxBase.h"

class CMxMixer;

/** Software hardware identifiers, display names and the unit order of the root's mixers. */
class CMxMixerManager : private juce::DeletedAtShutdown
{
public:
    static CMxMixerManager* get();

    ~CMxMixerManager() override;

    /** Adds the hardware identifiers that the unit order is kept for. */
    void getHwIDSet (std::set<std::uint64_t>&);

    /** The user's name for the unit, else the model's, numbered when there are several. Never empty. */
    juce::String getNameForMixer (CMxBase*);

    /** An identifier for a mixer without a unit, 0 for null. It stays taken until it is deleted. */
    std::uint64_t createSoftwareDeviceHwID (CMxBase* mixer);
    void deleteSoftwareDeviceHwID (std::uint64_t);

    /** Whether another mixer has this identifier, be its unit there or not. */
    bool isHeldByOther (std::uint64_t id, const CMxBase& mixer) const;

    /** Gives every mixer its kPropMultiUnitOrder when the orders are stale. */
    void updateMultiUnitOrders();

    /** The set of mixers or units has changed. */
    void invalidateMultiUnitOrders (bool forgetPreviousOrder);

private:
    CMxMixerManager() = default;

    juce::String getModelName (CMxBase& mixer) const;
    bool isNewOrderOfSameMixers (const std::vector<CMxMixer*>& current) const;

    bool ordersValid = false;
    bool isUpdating = false;
    std::set<std::uint64_t> softwareHwIDs;
    std::vector<CMxMixer*> previousMixers; ///< only ever compared
    static CMxMixerManager* instance;
};
