#include "window/Rack_DoToAllHelper.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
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

const Rack_TaperConverter plain;
const Rack_FaderTaperConverter fader;
const Rack_VeskInputFaderTaperConverter veskInputFader;
const Rack_PreampGainTaperConverter preampGain48 (48), preampGain54 (54);

struct DeviceType
{
    const char* name;
    int number;
    const Rack_TaperConverter& inputFader;
    const Rack_TaperConverter& preampGain;
};

const DeviceType deviceTypes[] = { { "Corvane", 0, fader, preampGain48 },
                                   { "Corvane 16", 1, fader, preampGain48 },
                                   { "Corvane Brisa", 2, fader, preampGain54 },
                                   { "Tarnwell", 3, veskInputFader, preampGain48 },
                                   { "Corvane 8", 4, fader, preampGain48 },
                                   { "Corvane 8p", 5, fader, preampGain48 },
                                   { "Corvane 16 MkII", 6, fader, preampGain48 },
                                   { "Corvane Brisa MkII", 7, fader, preampGain54 },
                                   { "Kestrix", 8, fader, preampGain54 },
                                   { "Corvane r6", 9, fader, preampGain48 },
                                   { "Corvane r8", 10, fader, preampGain48 },
                                   { "Corvane r8p", 11, fader, preampGain48 },
                                   { "Corvane r16", 12, fader, preampGain48 },
                                   { "Corvane Brisa X", 13, fader, preampGain54 },
                                   { "Corvane r4", 14, fader, preampGain54 },
                                   { "Corvane Dovra USB", 15, fader, preampGain54 },
                                   { "Corvane Dovra", 16, fader, preampGain54 } };

const DeviceType unknownDevice{ "", -1, fader, preampGain48 };

const DeviceType& findDeviceType (Rack_Window& window, int channel)
{
    const auto name = window.GetMixer()->GetDeviceType (window.GetMixerPaths()->GetDeviceForInput (channel));
    for (const auto& type : deviceTypes)
        if (name == type.name)
            return type;

    return unknownDevice;
}
} // namespace

Rack_DoToAllHelper::Rack_DoToAllHelper (Rack_Window& window)
    : Rack_MouseGesture (window), helpedWindow (window), initialConverter (&plain)
{
}

Rack_DoToAllHelper::~Rack_DoToAllHelper()
{
    isEnding = true; // nothing is left to hear of it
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
    flags = 0;
    offsets.clear();
    initialConverter = &plain;
}

void Rack_DoToAllHelper::StartMouseGesture()
{
    // A control that is held already has its own.
    auto* control = dynamic_cast<juce::Component*> (this);
    if (control == nullptr)
        control = &helpedWindow;

    if (! StGesture::holds (*control))
        gesture = std::make_unique<StGesture> (helpedWindow, *control,
                                               [this]
                                               {
                                                   if (! isEnding)
                                                       EndMouseGesture();
                                               });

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
    Rack_MouseGesture::MouseWheelGesture (restart || flags != GetFlags());
}

//======================================================================================================================
void Rack_DoToAllHelper::SetInitialValueForDoToAll (int channel, float value, int kind)
{
    initialValue = value;
    initialConverter = GetTaperConverter (channel, kind);
}

void Rack_DoToAllHelper::CalculateDoToAllOffset (int channel, float value, int kind)
{
    const auto* converter = GetTaperConverter (channel, kind);
    offsets.insert (
        { channel, { initialConverter->GetRealValue (initialValue) - converter->GetRealValue (value), converter } });
}

float Rack_DoToAllHelper::GetDoToAllValueWithOffset (int channel, float leaderValue) const
{
    const auto entry = offsets.find (channel);
    if (! DoToAllMaintainsOffset() || entry == offsets.end())
        return leaderValue;

    return entry->second.converter->GetTaperedValue (initialConverter->GetRealValue (leaderValue)
                                                     - entry->second.offset);
}

int Rack_DoToAllHelper::GetDeviceType (int channel) { return findDeviceType (helpedWindow, channel).number; }

const Rack_TaperConverter* Rack_DoToAllHelper::GetTaperConverter (int channel, int kind)
{
    switch (kind)
    {
        case kTaperInputFader:
            return &findDeviceType (helpedWindow, channel).inputFader;
        case kTaperFader:
        case kTaperSend:
            return &fader;
        case kTaperPreampGain:
            return &findDeviceType (helpedWindow, channel).preampGain;
        default:
            return &plain;
    }
}
