#include "engine/root/UnitArrivals.h"

#include "engine/buses/CMxOutput.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/IOTypes.h"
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
#include "engine/settings/GlobalSettings.h"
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

/** Whether a unit of that model can play a mix that was made for this one. */
bool canPlay (int type, int mixType)
{
    const auto* model = MixerFactory::get().GetMixerType (mixType);
    return model != nullptr && (type == mixType || model->CanBeConvertedTo (type));
}

UnitArrivals::Aside* find (UnitArrivals::Asides& asides, std::uint64_t unit)
{
    const auto found = std::find_if (asides.begin(), asides.end(),
                                     [unit] (const auto& aside) { return aside.unit == unit; });
    return found != asides.end() ? &*found : nullptr;
}

void forget (UnitArrivals::Asides& asides, std::uint64_t unit)
{
    asides.erase (std::remove_if (asides.begin(), asides.end(),
                                  [unit] (const auto& aside) { return aside.unit == unit; }),
                  asides.end());
}

void add (UnitArrivals::Asides& asides, UnitArrivals::Aside aside)
{
    forget (asides, aside.unit);
    asides.push_back (std::move (aside));
    if (asides.size() > mostAsides)
        asides.erase (asides.begin());
}

/** Of a mix that leaves its session. */
std::unique_ptr<juce::XmlElement> copyOf (const juce::XmlElement& mix, const juce::XmlElement& mixerTree)
{
    auto copy = std::make_unique<juce::XmlElement> (mix);
    if (! SessionMixers::haveNames (mixerTree))
        SessionMixers::removeNames (*copy);
    return copy;
}

/** What a session has put aside, as far as it makes sense. */
UnitArrivals::Asides asidesOf (juce::XmlElement& mixerTree)
{
    UnitArrivals::Asides asides;
    const auto* element = mixerTree.getChildByName (asidesTag);
    if (element == nullptr)
        return asides;

    const auto mixers = SessionMixers::list (mixerTree);
    for (const auto* entry : element->getChildWithTagNameIterator (asideTag))
    {
        const auto unit = HardwareIds::fromDecimal (entry->getStringAttribute (unitAttribute));
        const auto* mix = entry->getChildByName ("mixer_object");
        const auto hasMixer = [&]
        {
            return std::any_of (mixers.begin(), mixers.end(),
                                [unit] (const auto& mixer) { return mixer.hardwareId == unit; });
        };
        if (TypeOfDeviceHwID (unit) != 2 || mix == nullptr || find (asides, unit) != nullptr || hasMixer())
            continue;
        if (asides.size() == mostAsides)
            break;
        asides.push_back ({ unit, static_cast<std::uint32_t> (entry->getIntAttribute (mixerAttribute, -1)),
                            copyOf (*mix, mixerTree) });
    }
    return asides;
}

//======================================================================================================================
/** Calls the function with the socket of each preamp in a saved mix, and with its phantom power. */
template <typename Function>
void forEachMicrophone (const juce::XmlElement& mix, Function&& function)
{
    for (auto* input : mix.getChildWithTagNameIterator ("mixer_object"))
        if (auto* power = FindPropertyElement (*input, kProp48VEnable))
            if (const auto* socket = FindPropertyElement (*input, kPropFWSynchIn))
                function (socket->getAllSubText().getIntValue(), *power);
}

bool isOn (const juce::XmlElement& power) { return power.getAllSubText().getIntValue() != 0; }

/** Also where nobody has agreed to it yet. */
bool wantsPhantomPower (const juce::XmlElement& mix, int socket)
{
    bool wants = false;
    forEachMicrophone (mix, [&] (int s, auto& power) { wants = wants || (s == socket && isOn (power)); });
    return wants;
}

/** A pair has it when both microphones want it. */
void returnPhantomPower (CMxMixer& mixer, const juce::XmlElement& ownMix)
{
    const auto wants = [&ownMix] (CMxInput* microphone)
    { return microphone == nullptr || wantsPhantomPower (ownMix, microphone->GetHardwareChannel()); };
    for (auto* input : TypedChildren<CMxInput> (mixer, kInput))
        if (input->SupportsPreamp() && ! input->IsLinkedRightChannel())
            input->SetBool (kProp48VEnable, wants (input) && wants (input->GetLinkedRightChannel()));
}

void returnPhantomPower (juce::XmlElement& mix, const juce::XmlElement& ownMix)
{
    forEachMicrophone (mix, [&] (int socket, auto& power)
                       { SessionMixers::setText (power, wantsPhantomPower (ownMix, socket) ? "1" : "0"); });
}

/** A new mix says nothing of the microphones that hang there. */
void keepPhantomPower (CMxMixer& mixer)
{
    for (auto* input : TypedChildren<CMxInput> (mixer, kInput))
        if (input->SupportsPreamp() && St48VPower::isGiven (*input))
            input->SetBool (kProp48VEnable, true, kSetUntracked);
}

/** Of one that its unit doesn't take up again, as soon as the session that is being loaded has its name. */
void keepCopyLater (std::uint32_t mixer, std::unique_ptr<juce::XmlElement> ownMix)
{
    juce::MessageManager::callAsync (
        [mixer, mix = std::shared_ptr<const juce::XmlElement> (std::move (ownMix))]
        {
            const auto* present = dynamic_cast<CMxMixer*> (FindObject (mixer));
            if (auto* sessions = getSessionFileManager(); sessions != nullptr && present != nullptr)
                sessions->KeepMix (*present, *mix);
        });
}

/** Units keep the names and pads of their microphones by themselves, but sessions have them, too. While one lives, the
    mixer changes its unit and not these. */
class StSameMicrophones
{
public:
    explicit StSameMicrophones (CMxMixer& mixer)
    {
        const bool sessionsHaveNames = GetGlobalSettings()->GetEnableSessionChannelNames();
        for (auto* input : TypedChildren<CMxInput> (mixer, kInput))
        {
            if (sessionsHaveNames)
                for (const auto name : { kPropName, kPropStereoName })
                    values.push_back ({ input, name, PropValue::FromString (input->GetString (name)) });
            if (input->SupportsPreamp())
                values.push_back ({ input, kPropPad, PropValue::FromInt (input->GetBool (kPropPad)) });
        }
    }
    ~StSameMicrophones()
    {
        for (const auto& [input, property, value] : values)
            input->Set (property, value);
    }

private:
    struct Kept
    {
        CMxInput* input;
        Property property;
        PropValue value;
    };
    std::vector<Kept> values;

    JUCE_DECLARE_NON_COPYABLE (StSameMicrophones)
};
} // namespace

//======================================================================================================================
void UnitArrivals::take (std::vector<std::uint64_t> units)
{
    // Those that were here before come first, or a stranger would take a mixer that is about to be wanted.
    std::stable_partition (units.begin(), units.end(),
                           [this] (std::uint64_t unit) { return find (asides, unit) != nullptr; });
    for (const auto unit : units)
        if (! root.isDeviceAssignedToMixer (unit, false)
            && root.DoesUnitAnswer (unit)) // else at the next look
            take (unit);

    if (auto* sessions = getSessionFileManager())
        sessions->StateHasChanged(); // the user's session is unchanged, and who has which mix is not
}

void UnitArrivals::take (std::uint64_t unit)
{
    const StMixerState state;
    auto* aside = find (asides, unit);
    const St48VPower askAfterwards (aside != nullptr ? St48VPower::Reason::session
                                                     : St48VPower::Reason::otherUnit);

    if (aside != nullptr)
    {
        const auto own = std::move (aside->mix);
        auto* old = dynamic_cast<CMxMixer*> (FindObject (aside->mixer));
        forget (asides, unit);
        if (old != nullptr && canTake (*old, unit))
        {
            const auto now = old->ToXml();
            auto* sessions = getSessionFileManager();
            if (sessions != nullptr && now != nullptr && ! SessionMixers::haveSameMix (*own, *now))
                sessions->KeepMix (*old, *own);
            return give (*old, unit, own.get());
        }

        return AddMixer (*own, unit);
    }

    if (auto* mixer = findMixerFor (unit))
        return give (*mixer, unit, nullptr);

    AddMixer (typeOf (unit), unit);
    for (auto* mixer : root.MixersInStorageOrder())
        if (mixer->GetUnit() == unit)
            keepPhantomPower (*mixer);
}

bool UnitArrivals::canTake (CMxMixer& mixer, std::uint64_t unit)
{
    return ! mixer.IsOnline() && ! root.isDeviceInSystem (mixer.GetUnit())
           && canPlay (typeOf (unit), mixer.GetMixerTypeId()) && root.CanComeOnline (mixer, unit);
}

int UnitArrivals::choose (const std::vector<Mix>& mixes, int type)
{
    // A mix of the unit's own model goes before one that has to be converted. Of several absent units the one that
    // went last is missed most: those that are on stand in front, so it stands before the others.
    const auto rank = [type] (const Mix& mix)
    {
        const bool hasOwner = mix.unit != 0 && ! HardwareIds::isMakeshift (mix.unit);
        return std::tuple (! mix.isFree, mix.type != type, hasOwner, ! mix.isItsOwnNow, mix.place);
    };
    const auto best = std::min_element (mixes.begin(), mixes.end(),
                                        [&rank] (const Mix& a, const Mix& b) { return rank (a) < rank (b); });
    return best != mixes.end() && best->isFree ? static_cast<int> (best - mixes.begin()) : -1;
}

CMxMixer* UnitArrivals::findMixerFor (std::uint64_t unit)
{
    const auto mixers = root.MixersInStorageOrder();
    std::vector<Mix> mixes;
    for (auto* mixer : mixers)
        mixes.push_back ({ mixer->GetUnit(), mixer->GetMixerTypeId(), mixer->GetInt (kPropMultiUnitOrder),
                           canTake (*mixer, unit) });
    const int found = choose (mixes, typeOf (unit));
    return found != -1 ? mixers[static_cast<size_t> (found)] : nullptr;
}

void UnitArrivals::give (CMxMixer& mixer, std::uint64_t unit, const juce::XmlElement* ownMix)
{
    const auto before = mixer.GetUnit();
    const StSuppressDirtying unmodified;
    if (! HardwareIds::isMakeshift (before) && ! ZTK2Models::IsRackSystem (mixer.GetMixerTypeId()))
    {
        putAside (mixer);
        settleMonitorLevel (unit);
    }

    StMixerState().SetMixerState (kMixerStateBuilding); // names and channels may be others
    {
        const StSameMicrophones goAlong (mixer);
        mixer.SetInt64 (kPropDeviceHwID, unit);
    }
    const int type = typeOf (unit);
    const bool isConverted = type != mixer.GetMixerTypeId();
    if (isConverted)
        mixer.SetInt (kPropMixerTypeId, type);
    if (ownMix != nullptr)
        returnPhantomPower (mixer, *ownMix);
    if (! isConverted)
        RestoreIsolatedStateFromOrphanXML (unit, &mixer);
    mixer.SetBool (kPropDeviceOnline, true);
    if (isConverted)
        mixer.DoMixerConversionUpdates (before, unit);
}

/** Loudspeakers differ. One that takes over another one's mix plays as loud as it did last, or softly when it is new. Where
    others play already, nobody gets louder by it. */
void UnitArrivals::settleMonitorLevel (std::uint64_t unit)
{
    constexpr float softly = -30;
    auto& settings = *GetGlobalSettings();
    const auto now = static_cast<float> (settings.GetControlRoomMonitorLevel());
    const float own = settings.Units().monitors.get (unit).value_or (std::min (now, softly));
    auto* master = root.MixerAt (0);
    if (auto* monitor = master != nullptr ? master->FindOutput (kIOMonitor) : nullptr)
        monitor->SetFloat (kPropCRMonitorLevel, root.OnlineMixerCount() > 0 ? std::min (now, own) : own);
}

void UnitArrivals::putAside (CMxMixer& mixer)
{
    const St48VPower::StSaving keepWhatHasNoAnswer;
    auto mix = mixer.ToXml();
    if (mix == nullptr)
        return forget (asides, mixer.GetUnit());
    if (! GetGlobalSettings()->GetEnableSessionChannelNames())
        SessionMixers::removeNames (*mix);
    add (asides, { mixer.GetUnit(), mixer.GetObjectID(), std::move (mix) });
}

//======================================================================================================================
UnitArrivals::Asides UnitArrivals::settle (juce::XmlElement& mixerTree) const
{
    const auto saved = SessionMixers::list (mixerTree);
    std::set<std::uint64_t> units;
    for (const auto& mix : saved) // no two mixers share one
        if (mix.hardwareId != 0 && ! units.insert (mix.hardwareId).second)
            SessionMixers::setUnit (*mix.element, 0);

    auto absent = asidesOf (mixerTree);
    const auto rank = [&] (CMxMixer* mixer)
    {
        const bool standsIn =
            std::any_of (saved.begin(), saved.end(),
                         [&] (const auto& mix) { return standsInFor (*mixer, mix.hardwareId); });
        return find (absent, mixer->GetUnit()) != nullptr ? 0 : standsIn ? 1 : 2;
    };
    auto mixers = root.MixersInStorageOrder();
    mixers.erase (
        std::remove_if (mixers.begin(), mixers.end(), [] (CMxMixer* mixer) { return ! mixer->IsOnline(); }),
        mixers.end());
    std::stable_sort (mixers.begin(), mixers.end(), [&] (auto* a, auto* b) { return rank (a) < rank (b); });
    for (auto* mixer : mixers)
        settle (*mixer, mixerTree, absent);
    return absent;
}

bool UnitArrivals::standsInFor (const CMxMixer& mixer, std::uint64_t unit) const
{
    return std::any_of (asides.begin(), asides.end(),
                        [&] (const Aside& aside)
                        { return aside.unit == unit && aside.mixer == mixer.GetObjectID(); });
}

void UnitArrivals::settle (CMxMixer& mixer, juce::XmlElement& mixerTree, Asides& absent) const
{
    const auto unit = mixer.GetUnit();
    const int type = mixer.GetMixerTypeId();
    const auto saved = SessionMixers::list (mixerTree);
    std::vector<Mix> mixes;
    for (const auto& mix : saved)
    {
        if (mix.hardwareId == unit)
            return;
        const bool isFree = ! root.isDeviceInSystem (mix.hardwareId) && canPlay (type, mix.type);
        mixes.push_back ({ mix.hardwareId, mix.type, static_cast<int> (mixes.size()), isFree,
                           standsInFor (mixer, mix.hardwareId) });
    }

    auto* aside = find (absent, unit);
    if (aside != nullptr && (aside->mixer >= mixes.size() || ! mixes[aside->mixer].isFree))
    {
        const auto own = SessionMixers::describe (*aside->mix);
        if (own.type != type || ! SessionMixers::canBeLoaded (own))
            return; // it is read when the unit comes
        SessionMixers::setUnit (*own.element, unit);
        mixerTree.getChildByName ("mixer_object")->addChildElement (aside->mix.release());
        return forget (absent, unit);
    }

    const int place = aside != nullptr ? static_cast<int> (aside->mixer) : choose (mixes, type);
    if (place == -1)
        return;

    const auto& mix = saved[static_cast<size_t> (place)];
    auto asSaved = copyOf (*mix.element, mixerTree);
    if (aside != nullptr)
        returnPhantomPower (*mix.element, *aside->mix);
    if (aside == nullptr || SessionMixers::haveSameMix (*aside->mix, *asSaved))
        forget (absent, unit); // else a copy is to be kept of it
    if (TypeOfDeviceHwID (mix.hardwareId) == 2)
        add (absent, { mix.hardwareId, static_cast<std::uint32_t> (place), std::move (asSaved) });
    SessionMixers::setType (*mix.element, type);
    SessionMixers::setUnit (*mix.element, unit);
}

void UnitArrivals::keep (Asides absent, const std::vector<CMxMixer*>& mixersOfSession)
{
    asides.clear();
    for (auto& aside : absent)
    {
        auto* mixer = aside.mixer < mixersOfSession.size() ? mixersOfSession[aside.mixer] : nullptr;
        aside.mixer = mixer != nullptr ? mixer->GetObjectID() : CMxBase::kNoObjectID;
        if (mixer != nullptr && mixer->GetUnit() == aside.unit)
        {
            keepCopyLater (aside.mixer, std::move (aside.mix));
            continue;
        }
        if (! GetHaveLoadedSession())
            forEachMicrophone (*aside.mix,
                               [&aside] (int socket, auto& power)
                               {
                                   if (isOn (power) && ! St48VPower::isUnanswered (power))
                                       St48VPower::giveAsSaved (aside.unit, socket);
                               });
        asides.push_back (std::move (aside));
    }
}

bool UnitArrivals::wantsPhantomPower (std::uint64_t unit, int socket) const
{
    for (auto* mixer : root.MixersInStorageOrder())
        for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
            if (mixer->GetUnit() == unit && input->GetHardwareChannel() == socket && input->SupportsPreamp())
                return input->GetBool (kProp48VEnable) != 0;

    for (const auto& aside : asides)
        if (aside.unit == unit)
            return ::wantsPhantomPower (*aside.mix, socket);
    return root.isDeviceInSystem (unit);
}

//======================================================================================================================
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
        auto* mix = new juce::XmlElement (*aside.mix);
        forEachMicrophone (*mix,
                           [&aside] (int socket, auto& power)
                           {
                               if (isOn (power) && ! St48VPower::isGiven (aside.unit, socket))
                                   St48VPower::markUnanswered (power);
                           });
        entry->addChildElement (mix);
    }
}
