#include "engine/root/UnitArrivals.h"

#include "engine/channels/CMxInput.h"
#include "engine/channels/St48VPower.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/model/StMixerState.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/IsolatedInputs.h"
#include "engine/root/MixerFactory.h"
#include "engine/root/MixerSet.h"
#include "engine/root/SessionMixers.h"
#include "engine/root/StSuppressDirtying.h"
#include "engine/services/DeviceList.h"
#include "engine/session/SessionFileManager.h"
#include "engine/topology/MixerTypeBase.h"
#include "vocabulary/HardwareIds.h"

using namespace DMixer;

namespace
{
constexpr auto asidesTag = "absent_units", asideTag = "absent_unit";
constexpr auto unitAttribute = "hwID", mixerAttribute = "mixer";

/** More than any studio has; each is as large as a session of one unit. */
constexpr size_t mostAsides = 16;

int typeOf (std::uint64_t unit)
{
    return MixerFactory::get().GetMixerTypeIdForDevice (
        static_cast<unsigned> (GetDeviceList()->GetDeviceType (unit)));
}

std::uint64_t unitOf (CMxMixer& mixer) { return HardwareIds::withoutOfflineBit (mixer.GetDeviceHwID()); }

bool hadPhantomPower (const juce::XmlElement* mix, int input)
{
    const auto* saved = mix != nullptr ? SessionMixers::findInput (*mix, input) : nullptr;
    const auto* power = saved != nullptr ? FindPropertyElement (*saved, kProp48VEnable) : nullptr;
    return power != nullptr && power->getAllSubText().getIntValue() != 0;
}

/** Before the unit is sent anything: nobody has seen what hangs on its inputs now. */
void askForPhantomPower (CMxMixer& mixer, const juce::XmlElement* ownMix)
{
    for (auto* input : TypedChildren<CMxInput> (mixer, kInput))
        if (input->SupportsPreamp() && input->GetBool (kProp48VEnable) != 0
            && ! hadPhantomPower (ownMix, input->GetRelativeIndex()))
        {
            St48VPower::set48VPowerLater (*input);
            input->SetBool (kProp48VEnable, false);
        }
}

/** To a mixer that has lost it while another unit had it, or that was read like a session. */
void returnPhantomPower (CMxMixer& mixer, const juce::XmlElement& ownMix)
{
    for (auto* input : TypedChildren<CMxInput> (mixer, kInput))
        if (input->SupportsPreamp() && hadPhantomPower (&ownMix, input->GetRelativeIndex()))
            input->SetBool (kProp48VEnable, true);
}
} // namespace

//======================================================================================================================
void UnitArrivals::take (std::vector<std::uint64_t> units)
{
    // Those that were here before come first, or a stranger would take a mixer that is about to be wanted.
    std::stable_partition (units.begin(), units.end(),
                           [this] (std::uint64_t unit) { return findAside (unit) != nullptr; });
    for (const auto unit : units)
        if (! root.isDeviceAssignedToMixer (unit, false))
            take (unit);

    if (auto* sessions = getSessionFileManager())
        sessions->StateHasChanged(); // the user's session is unchanged, and who has which mix is not
}

void UnitArrivals::take (std::uint64_t unit)
{
    const StMixerState state;
    const St48VPower askAfterwards (St48VPower::Reason::otherUnit);

    if (auto* aside = findAside (unit))
    {
        const auto own = std::move (aside->mix);
        auto* old = dynamic_cast<CMxMixer*> (FindObject (aside->mixer));
        forget (unit);
        if (old != nullptr && canTake (*old, unit))
            return give (*old, unit, own.get());

        AddMixer (*own, unit);
        for (auto* mixer : root.MixersInStorageOrder())
            if (unitOf (*mixer) == unit)
                returnPhantomPower (*mixer, *own);
        return;
    }

    if (auto* mixer = findMixerFor (unit))
        give (*mixer, unit, nullptr);
    else
        AddMixer (typeOf (unit), unit);
}

bool UnitArrivals::canTake (CMxMixer& mixer, std::uint64_t unit)
{
    const int type = typeOf (unit);
    return ! mixer.IsOnline() && mixer.GetTopology() != nullptr && ! root.isDeviceInSystem (unitOf (mixer))
           && (mixer.GetMixerTypeId() == type || mixer.GetTopology()->CanBeConvertedTo (type))
           && root.CanComeOnline (mixer, unit);
}

CMxMixer* UnitArrivals::findMixerFor (std::uint64_t unit)
{
    // A mixer of the unit's own model goes before one that has to be converted. Of several absent units the one that
    // went last is missed most: those that are on stand in front, so it stands before the others.
    const int type = typeOf (unit);
    const auto rank = [type] (CMxMixer* mixer)
    {
        return std::tuple (mixer->GetMixerTypeId() != type, ! HardwareIds::isMakeshift (unitOf (*mixer)),
                           mixer->GetInt (kPropMultiUnitOrder));
    };

    auto mixers = root.MixersInStorageOrder();
    std::stable_sort (mixers.begin(), mixers.end(),
                      [&rank] (CMxMixer* a, CMxMixer* b) { return rank (a) < rank (b); });
    const auto found =
        std::find_if (mixers.begin(), mixers.end(), [&] (CMxMixer* mixer) { return canTake (*mixer, unit); });
    return found != mixers.end() ? *found : nullptr;
}

void UnitArrivals::give (CMxMixer& mixer, std::uint64_t unit, const juce::XmlElement* ownMix)
{
    const auto before = unitOf (mixer);
    if (! HardwareIds::isMakeshift (before) && ! ZTK2Models::IsRackSystem (mixer.GetMixerTypeId()))
        putAside (mixer);

    const StSuppressDirtying unmodified;
    StMixerState().SetMixerState (kMixerStateBuilding); // names and channels may be others
    askForPhantomPower (mixer, ownMix);
    if (ownMix != nullptr)
        returnPhantomPower (mixer, *ownMix);
    mixer.SetInt64 (kPropDeviceHwID, unit);

    if (const int type = typeOf (unit); type != mixer.GetMixerTypeId())
    {
        mixer.SetInt (kPropMixerTypeId, type);
        mixer.SetBool (kPropDeviceOnline, true);
        mixer.DoMixerConversionUpdates (before, unit);
        return;
    }

    RestoreIsolatedStateFromOrphanXML (unit, &mixer);
    mixer.SetBool (kPropDeviceOnline, true);
}

//======================================================================================================================
void UnitArrivals::putAside (CMxMixer& mixer)
{
    forget (unitOf (mixer));
    if (auto mix = mixer.ToXml())
        asides.push_back ({ unitOf (mixer), mixer.GetObjectID(), std::move (mix) });
    if (asides.size() > mostAsides)
        asides.erase (asides.begin());
}

UnitArrivals::Aside* UnitArrivals::findAside (std::uint64_t unit)
{
    const auto found = std::find_if (asides.begin(), asides.end(),
                                     [unit] (const Aside& aside) { return aside.unit == unit; });
    return found != asides.end() ? &*found : nullptr;
}

void UnitArrivals::forget (std::uint64_t unit)
{
    asides.erase (std::remove_if (asides.begin(), asides.end(),
                                  [unit] (const Aside& aside) { return aside.unit == unit; }),
                  asides.end());
}

void UnitArrivals::toXml (juce::XmlElement& mixerTree) const
{
    if (asides.empty())
        return;

    auto* element = mixerTree.createNewChildElement (asidesTag);
    const auto mixers = root.MixersInStorageOrder();
    for (const auto& aside : asides)
    {
        const auto mixer = std::find_if (mixers.begin(), mixers.end(),
                                         [&aside] (CMxMixer* m) { return m->GetObjectID() == aside.mixer; });
        auto* entry = element->createNewChildElement (asideTag);
        entry->setAttribute (unitAttribute, HardwareIds::toDecimal (aside.unit));
        if (mixer != mixers.end())
            entry->setAttribute (mixerAttribute, static_cast<int> (mixer - mixers.begin()));
        entry->addChildElement (new juce::XmlElement (*aside.mix));
    }
}

void UnitArrivals::fromXml (const juce::XmlElement& mixerTree)
{
    asides.clear();
    const auto* element = mixerTree.getChildByName (asidesTag);
    if (element == nullptr)
        return;

    for (const auto* entry : element->getChildWithTagNameIterator (asideTag))
    {
        const auto unit = HardwareIds::fromDecimal (entry->getStringAttribute (unitAttribute));
        const auto* mix = entry->getChildByName ("mixer_object");
        if (TypeOfDeviceHwID (unit) != 2 || mix == nullptr || findAside (unit) != nullptr)
            continue;
        if (asides.size() == mostAsides)
            return;

        const int place = entry->getIntAttribute (mixerAttribute, -1);
        const auto* mixer = place >= 0 ? root.BaseFindMixer (static_cast<unsigned> (place)) : nullptr;
        asides.push_back ({ unit, mixer != nullptr ? mixer->GetObjectID() : CMxBase::kNoObjectID,
                            std::make_unique<juce::XmlElement> (*mix) });
    }
}
