#include "engine/channels/PreampModel.h"

#include "engine/channels/CMxInput.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/St48VPower.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/StPellaneXMLMode.h"
#include "engine/plugins/CMxPlugIn.h"
#include "engine/plugins/CMxPreamp.h"
#include "engine/plugins/KeptPlaces.h"
#include "engine/plugins/StEffectLoader.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/StSuppressDirtying.h"
#include "engine/services/MixerPluginManager.h"
#include "shared/ZTPlugInFiles.h"

#include <cassert>

using namespace DMixer;

namespace
{
constexpr char savedTag[] = "preamp_effect";

/** A unit takes some settings at a time, and the next ones when it is read, which each tick does. */
constexpr int ticksUntilGainLeaves = 3;

// A request to a preamp plug-in, and its answer when it wants to be switched on.
constexpr int allocationState = 506;
constexpr int wantsPower = -1;

/** Besides, the model of a channel that becomes a right one is off at once. */
[[maybe_unused]] bool canFollow (PreampModel::Phase now, PreampModel::Phase next)
{
    using P = PreampModel::Phase;
    constexpr std::pair<P, P> ways[] = {
        { P::off, P::awaited },     { P::awaited, P::inPlace }, { P::inPlace, P::leaving },
        { P::leaving, P::off },     { P::awaited, P::leaving }, { P::leaving, P::awaited },
        { P::off, P::inPlace }, // where no unit has to take its gain back
        { P::leaving, P::inPlace },
    };
    return std::find (std::begin (ways), std::end (ways), std::pair (now, next)) != std::end (ways);
}

void requestLatencyWork()
{
    if (auto* root = GetRoot())
    {
        root->RequestDelayCompCheck();
        root->RequestLatencyUpdate();
    }
}
} // namespace

PreampModel::PreampModel (CMxInput& channel) : input (channel) {}
PreampModel::~PreampModel() = default;

void PreampModel::setPhase (Phase next)
{
    assert (canFollow (phase, next) || (next == Phase::off && input.IsLinkedRightChannel()));
    phase = next;
}

//======================================================================================================================
Status PreampModel::choose (ZTPlugInInstance* chosen)
{
    const MixOnItsWay::StTogether fallFirst;
    const St48VPower noPress; // what it switches on by itself
    missing = nullptr;
    auto* previous = plugIn;
    if (previous != nullptr)
    {
        input.AllocateHeaderPlugin (true);
        while (! listeners.empty())
            removeListener (listeners.back()->property, listeners.back()->id);
        CMxPluginHelper::PluginDestroy (previous);
    }

    auto status = kStatusOk;
    plugIn = chosen;
    shown.name.clear();
    shown.power = shown.exists = 0;
    reason.clear();
    askedPower.reset(); // the one before did
    if (plugIn != nullptr)
    {
        shown.name = plugIn->getName();
        shown.exists = 1;

        // It tells its own gain at once, before it is switched on; the channel's is still wanted when it goes.
        const float gain = input.GetOwnPreampGain();
        status = plugIn->ConnectPreamp (PreampCallbacks::For (input)) ? kStatusOk : kStatusMissingArgument;
        input.SetOwnPreampGain (gain);
    }
    else
    {
        if (previous == nullptr)
            input.AllocateHeaderPlugin (false);
        requestLatencyWork();
    }

    for (auto property : { kPropCustomIntegratedPreampName, kPropCustomIntegratedPreampPower,
                           kPropCustomIntegratedPreampExists })
        input.DoPropertyChangeCallbacks (property);
    input.PreampEffectChanged();
    return status;
}

Status PreampModel::setName (const juce::String& newName)
{
    if (newName.isEmpty())
        missing = nullptr;
    if (newName == shown.name)
        return kStatusOk;
    auto* instance =
        MixerPluginManager::getInstance().CreatePluginFromName (ZTPlugInFiles::TruncatePluginName (newName));
    if (instance == nullptr && newName.isNotEmpty())
        return kStatusRefused;

    const auto status = input.Set (kPropCustomIntegratedPreamp, PropValue::FromPointer (instance));
    if (instance != nullptr && status == kStatusOk)
        input.SetBool (kPropCustomIntegratedPreampPower, true);
    return status;
}

Status PreampModel::setPreset (const juce::String& preset)
{
    const St48VPower noPress;
    std::string data;
    if (plugIn == nullptr || ! CMxPlugIn::ReadPreset (plugIn->getName(), preset, data)
        || ! plugIn->LoadPreset (data.data(), data.size()))
        return kStatusStoredDifferently;
    shown.preset = preset;
    return kStatusOk;
}

Status PreampModel::setPower (int power)
{
    askedPower.reset(); // what the plug-in said before is older
    lacksPlace = false;
    if (std::exchange (reason, {}).isNotEmpty())
        input.TellPluginStatus();
    if (power == shown.power)
        return kStatusOk;
    if (power != 0 && StEffectLoader::isActive())
    {
        StEffectLoader::loadTandorPowerLater (input, true);
        shown.power = 0;
        return kStatusStoredDifferently;
    }
    if (power != 0 || plugIn == nullptr)
        switchTo (power);
    else
        KeptPlaces::get().switchOff (input, *plugIn, [this] { switchTo (0); });
    return kStatusOk;
}

void PreampModel::switchTo (int power)
{
    const MixOnItsWay::StTogether fallFirst;
    if (power != 0 && input.GetFixedLineMode())
        input.SetBool (kPropPGADisabledInLineMode, false);
    shown.power = power;
    // Before the gain becomes that of another preamp.
    input.DoPropertyChangeCallbacks (kPropCustomIntegratedPreampPower);
    input.AllocateHeaderPlugin (false);
    requestLatencyWork();
}

//======================================================================================================================
void PreampModel::toXml (juce::XmlElement& channel) const
{
    const bool hasPreamp = input.SupportsPreamp();
    const auto write = [&channel] (Property property, const juce::String& text)
    { CMxBase::AddPropertyXmlElement (&channel, property, text); };

    if (plugIn != nullptr)
        CMxPluginHelper::PluginSaveStateToXml (plugIn, channel.createNewChildElement (savedTag));
    else if (missing != nullptr)
        channel.addChildElement (new juce::XmlElement (*missing));
    else if (hasPreamp)
        write (kPropCustomIntegratedPreampName, input.GetAsText (kPropCustomIntegratedPreampName));

    // One that found no room is off, but nobody has chosen that.
    const bool isWanted = reason.isNotEmpty() && ! StPellaneXMLMode::Active();
    if (hasPreamp)
        write (kPropCustomIntegratedPreampPower,
               isWanted ? "1" : input.GetAsText (kPropCustomIntegratedPreampPower));
}

void PreampModel::fromXml (const juce::XmlElement& channel)
{
    missing = nullptr;
    for (auto* saved : channel.getChildWithTagNameIterator (savedTag))
        restore (*saved);
}

void PreampModel::fromPreset (const juce::XmlElement& channel)
{
    if (const auto* saved = channel.getChildByName (savedTag))
        restore (*saved);
    else
        input.Set (kPropCustomIntegratedPreamp, PropValue::FromPointer (nullptr));
    missing = nullptr;
}

/** The same model plays on with other settings. */
void PreampModel::restore (const juce::XmlElement& saved)
{
    auto* restored = CMxPluginHelper::PluginRestoreStateFromXml (saved);
    if (restored != nullptr && plugIn != nullptr && restored->getName() == plugIn->getName()
        && CMxPluginHelper::CanTakeSettings (*plugIn, saved))
    {
        CMxPluginHelper::PluginDestroy (restored);
        CMxPluginHelper::LoadStateInformation (plugIn, saved);

        // What it says of its power is older than the session's own word, which follows.
        askedPower.reset();
        input.DoPropertyChangeCallbacks (kPropCustomIntegratedPreampPower);
        if (auto* effect = input.GetPreampEffect())
            effect->ParametersChanged();
        return;
    }

    input.Set (kPropCustomIntegratedPreamp, PropValue::FromPointer (restored));
    if (restored == nullptr && saved.getNumChildElements() > 0)
        missing = std::make_unique<juce::XmlElement> (saved);
}

//======================================================================================================================
Status PreampModel::addListener (Property property, PreampCallbacks::Changed changed, void* refcon,
                                 std::uint64_t& id)
{
    if (changed == nullptr)
        return kStatusMissingArgument;
    auto listener = std::make_unique<Listener> (Listener{ property, changed, refcon, 0 });
    const auto call = [] (Property p, const PropValue& value, void* context, CMxObject*) -> Status
    {
        auto* registered = static_cast<Listener*> (context);
        registered->changed (p, value, registered->refcon);
        return kStatusOk;
    };
    const auto status = input.SetPropertyChangeCallback (property, call, listener.get(), listener->id);
    if (status == kStatusOk)
    {
        id = listener->id;
        listeners.push_back (std::move (listener));
    }
    return status;
}

Status PreampModel::removeListener (Property property, std::uint64_t id)
{
    const auto status = input.RemovePropertyChangeCallback (property, id);
    const auto isRemoved = [id] (const auto& listener) { return listener->id == id; };
    listeners.erase (std::remove_if (listeners.begin(), listeners.end(), isRemoved), listeners.end());
    return status;
}

void PreampModel::askForPower (bool on)
{
    if (input.PluginGraphIsRunning())
        askedPower = on;
}

void PreampModel::foundNoPlace()
{
    askForPower (false);
    lacksPlace = true;
}

//======================================================================================================================
bool PreampModel::mayTakePlace()
{
    if (phase == Phase::awaited)
        return levelsWait == nullptr; // the tick that brings it

    input.SetFloat (kPropPreampInputPGAGain, 0, kSetUnchanged);
    if (! input.IsOnline() || ! input.GetPreampSwitch().isGainTakenBack())
        return true;

    levelsWait = std::make_unique<StAwaitedPlugIn>();
    ticksForGain = ticksUntilGainLeaves;
    setPhase (Phase::awaited);
    input.PreampEffectChanged(); // its parameters can be set from now on
    return false;
}

void PreampModel::hasTakenPlace() { setPhase (Phase::inPlace); }

void PreampModel::hasLeft()
{
    levelsWait = nullptr;
    setPhase (Phase::leaving);
}

void PreampModel::becomesRight()
{
    levelsWait = nullptr;
    askedPower.reset();
    setPhase (Phase::off);
}

//======================================================================================================================
void PreampModel::tick()
{
    takePlaceOnceGainIsDown();
    followPlugIn();
    if (phase == Phase::leaving && ! input.IsAnyMicrophone (&PreampSwitch::isSwitching))
    {
        setPhase (Phase::off);
        input.SetFloat (kPropGain, input.GetOwnPreampGain(), kSetUnchanged | kSetUntracked);
    }
}

void PreampModel::takePlaceOnceGainIsDown()
{
    if (phase != Phase::awaited || --ticksForGain > 0 || input.IsAnyMicrophone (&PreampSwitch::isGainFalling))
        return;

    const StSuppressDirtying suppress; // that was when it was switched on
    const StDisableUndo noUndo;
    const auto levelsStay = std::move (levelsWait);
    input.AllocateHeaderPlugin (false);
    input.UpdateHardwareState (kPropCustomIntegratedPreampPower);
    input.GetPreampSwitch().setBehind (true); // the gain that it wants of the unit
}

void PreampModel::followPlugIn()
{
    const bool foundNone = std::exchange (lacksPlace, false);
    if (const auto power = std::exchange (askedPower, std::nullopt))
    {
        if (foundNone)
            giveUp();
        else if (*power || shown.power != 0) // it may repeat what it was told
            input.SetBool (kPropCustomIntegratedPreampPower, *power);
    }

    if (plugIn != nullptr && phase != Phase::inPlace)
    {
        int state = 0;
        if (plugIn->vendorSpecific (allocationState, 0, &state) != 0 && state == wantsPower)
            input.SetBool (kPropCustomIntegratedPreampPower, true);
    }
}

/** The unit's own preamp takes its place. Nobody has chosen that: it is no step of undo, and the session is as it was. */
void PreampModel::giveUp()
{
    const auto why = input.PluginStatus (0);
    if (why.isEmpty() || ! GetRoot()->DoesUnitAnswer (input.GetHwId()))
        return; // it has found one meanwhile, or gets one when the unit is back

    const StSuppressDirtying suppress;
    const StDisableUndo noUndo;
    reason = why;
    switchTo (0);
}
