#include "window/Rack_DoToAllHelper.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "settings/DeviceTypes.h"
#include "window/GestureLevels.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"
#include "window/ZTKeys.h"

namespace
{
enum EFlags
{
    kSetToDefault = 1,
    kDoToAll = 2,
    kMaintainOffsets = 4
};

const Rack_TaperConverter s_NullTaperConverter;
const Rack_FaderTaperConverter s_FaderTaperConverter;
const Rack_VeskInputFaderTaperConverter s_VeskInputFaderTaperConverter;
const Rack_PreampGainTaperConverter s_PreampGainTaperConverter (48), s_PreampGain54TaperConverter (54);

/** Between a closed channel and an open one. */
constexpr float noDistance = std::numeric_limits<float>::infinity();
} // namespace

Rack_DoToAllHelper::Rack_DoToAllHelper (Rack_Window& window)
    : Rack_MouseGesture (window), helpedWindow (window), initialConverter (&s_NullTaperConverter),
      rounds (*window.GetMixerClient())
{
}

Rack_DoToAllHelper::~Rack_DoToAllHelper()
{
    isEnding = true; // nothing is left to hear of it
    rounds.finish();
    gesture.reset();
}

int Rack_DoToAllHelper::GetFlags()
{
    const auto keys = juce::ModifierKeys::currentModifiers;
    const auto tradePlaces = helpedWindow.GetMixer()->useAlternateResetKey.Get();
    const auto resets = tradePlaces ? ZTKeys::hasOption (keys) : ZTKeys::hasCommand (keys);
    const auto doesToAll = tradePlaces ? ZTKeys::hasCommand (keys) : ZTKeys::hasOption (keys);

    return (resets ? kSetToDefault : 0) | (doesToAll ? kDoToAll : 0)
           | (doesToAll && ! ZTKeys::hasShift (keys) ? kMaintainOffsets : 0);
}

bool Rack_DoToAllHelper::IsDoToAll() const { return (flags & kDoToAll) != 0; }
bool Rack_DoToAllHelper::DoToAllMaintainsOffset() const { return (flags & kMaintainOffsets) != 0; }

bool Rack_DoToAllHelper::IsSetToDefault() const
{
    return helpedWindow.GetSelection()->GetVidurevOperation() == kVidurevOperationDefault
           || (flags & kSetToDefault) != 0;
}

bool Rack_DoToAllHelper::IsSetToDefault (unsigned flagsToClear)
{
    const auto answer = IsSetToDefault();
    flags &= ~(int) flagsToClear;
    return answer;
}

//======================================================================================================================
void Rack_DoToAllHelper::reset()
{
    rounds.finish(); // a press takes over from the wheel, whose followers may still be on their way
    flags = 0;
    offsets.clear();
    initialConverter = &s_NullTaperConverter;
}

void Rack_DoToAllHelper::StartMouseGesture()
{
    // A control that is held already has its own.
    auto* control = dynamic_cast<juce::Component*> (this);
    if (control == nullptr)
        control = &helpedWindow;

    if (! StGesture::holds (*control))
        gesture = std::make_unique<StGesture> (
            helpedWindow, *control,
            [this]
            {
                if (! isEnding)
                    EndMouseGesture();
            },
            [this] { GoOnFromHere(); });

    reset();
    flags = GetFlags();
    Rack_MouseGesture::StartMouseGesture();
}

void Rack_DoToAllHelper::EndMouseGesture()
{
    reset();
    Rack_MouseGesture::EndMouseGesture();

    if (gesture != nullptr)
    {
        const juce::ScopedValueSetter<bool> ending (isEnding, true);
        gesture->end();
    }
}

void Rack_DoToAllHelper::MouseWheelGesture (bool restart)
{
    const bool isAnother = restart || flags != GetFlags();
    if (isAnother && IsInWheelGesture())
        EndMouseGesture(); // so that each is an undo step of its own
    Rack_MouseGesture::MouseWheelGesture (isAnother);
}

//======================================================================================================================
void Rack_DoToAllHelper::SetInitialValueForDoToAll (int channel, float value, int kind,
                                                    EChannelArea channelArea)
{
    leader = channel;
    area = channelArea;
    areLevels = kind == kTaperInputFader || kind == kTaperFader || kind == kTaperSend;
    areGains = kind == kTaperPreampGain;
    balance = helpedWindow.GetGestureLevels()->startBalance();
    initialValue = value;
    initialConverter = GetTaperConverter (channel, kind);
}

void Rack_DoToAllHelper::CalculateDoToAllOffset (int channel, float value, int kind)
{
    const auto* converter = GetTaperConverter (channel, kind);
    offsets.insert ({ channel, { getOffset (channel, value, *converter), converter, value } });
}

float Rack_DoToAllHelper::getOffset (int channel, float value, const Rack_TaperConverter& converter) const
{
    const auto real = initialConverter->GetRealValue (initialValue) - converter.GetRealValue (value);
    if (! areLevels)
        return real;

    const auto& levels = *helpedWindow.GetGestureLevels();
    const auto own = levels.find (area, leader), other = levels.find (area, channel);
    if (own && other && own->balance == other->balance)
        return own->dB - other->dB;

    const bool isLeaderClosed = initialValue <= 0.0f, isClosed = value <= 0.0f;
    if (isLeaderClosed && isClosed && ! own && ! other)
        return 0.0f;
    return isLeaderClosed || isClosed ? noDistance : real;
}

float Rack_DoToAllHelper::getPosition (const OffsetInfo& follower, float leaderValue) const
{
    if (follower.offset == noDistance)
        return follower.start;
    if (areLevels && leaderValue <= 0.0f)
        return 0.0f;
    return follower.converter->GetTaperedValue (initialConverter->GetRealValue (leaderValue)
                                                - follower.offset);
}

float Rack_DoToAllHelper::GetDoToAllValueWithOffset (int channel, float leaderValue) const
{
    const auto entry = offsets.find (channel);
    return DoToAllMaintainsOffset() && entry != offsets.end() ? getPosition (entry->second, leaderValue)
                                                              : leaderValue;
}

/** Somebody else has moved it since. */
bool Rack_DoToAllHelper::hasBeenTaken (int channel, const OffsetInfo& follower) const
{
    if (! follower.place)
        return false;
    if (areLevels)
        return ! helpedWindow.GetGestureLevels()->find (area, channel);

    // the mixer puts gains on steps, of which models of preamps may have few
    const auto steps = areGains ? helpedWindow.GetMixer()->GetPreampKnobUISteps (channel) : 0;
    const auto rounding = 0.6f / static_cast<float> (steps > 0 ? steps : 48);
    return std::abs (readValue (channel) - *follower.place) > rounding;
}

void Rack_DoToAllHelper::startFrom (float position, OffsetInfo& follower) const
{
    follower.place.reset();
    follower.start = position;
    follower.offset = areLevels && position <= 0.0f
                          ? noDistance
                          : leaderLevel - follower.converter->GetRealValue (position);
}

void Rack_DoToAllHelper::moveFollower (int channel, OffsetInfo& follower, float leaderValue, float level,
                                       const std::function<void (int, float)>& move)
{
    if (follower.offset == noDistance || hasBeenTaken (channel, follower))
        return; // its next place is counted from there

    move (channel, getPosition (follower, leaderValue));
    follower.place = readValue (channel);
    if (areLevels)
        helpedWindow.GetGestureLevels()->keep (area, channel,
                                               { *follower.place, level - follower.offset, balance });
}

void Rack_DoToAllHelper::MoveFollowers (const std::vector<int>& channels, float leaderValue,
                                        std::function<void (int, float)> move)
{
    const auto keepsDistance = DoToAllMaintainsOffset();
    if (keepsDistance)
        for (auto& [channel, follower] : offsets)
            if (hasBeenTaken (channel, follower))
                startFrom (readValue (channel), follower);

    leaderLevel = initialConverter->GetRealValue (leaderValue);
    if (keepsDistance && areLevels)
        helpedWindow.GetGestureLevels()->keep (area, leader, { leaderValue, leaderLevel, balance });

    rounds.send (
        [this, channels, leaderValue, level = leaderLevel, keepsDistance, move = std::move (move)]
        {
            for (const auto channel : channels)
                if (const auto entry = offsets.find (channel); keepsDistance && entry != offsets.end())
                    moveFollower (channel, entry->second, leaderValue, level, move);
                else
                    move (channel, leaderValue);
        });
}

int Rack_DoToAllHelper::GetDeviceType (int channel)
{
    const auto device = helpedWindow.GetMixerPaths()->GetDeviceForInput (channel);
    return DeviceTypes::find (helpedWindow.GetMixer()->GetDeviceType (device));
}

const Rack_TaperConverter* Rack_DoToAllHelper::GetTaperConverter (int channel, int kind)
{
    if (kind == kTaperInputFader && DeviceTypes::isRackSystem (GetDeviceType (channel)))
        return &s_VeskInputFaderTaperConverter;

    if (kind == kTaperInputFader || kind == kTaperFader || kind == kTaperSend)
        return &s_FaderTaperConverter;

    if (kind != kTaperPreampGain)
        return &s_NullTaperConverter;

    return DeviceTypes::getKnobSteps (GetDeviceType (channel)) == 54 ? &s_PreampGain54TaperConverter
                                                                     : &s_PreampGainTaperConverter;
}
