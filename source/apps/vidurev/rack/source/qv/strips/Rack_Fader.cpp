#include "strips/Rack_Fader.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"
#include "strips/CopyMixMenu.h"
#include "strips/StripChannels.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"
#include "window/SetShown.h"
#include "window/ZTKeys.h"

namespace
{
constexpr auto wheelPauseMs =
    250; ///< for so long the fader shows its own value, or it would twitch with each echo
constexpr auto fineFactor = 0.25f;
constexpr auto highestFireWireSend = 0.78181f; ///< 0 dB
constexpr auto knobHeight = 40, narrowestKnobSlot = 7;
} // namespace

Rack_Fader::Rack_Fader (Rack_Window& window)
    : Rack_Refs (window), Rack_MixerListener (window), Rack_DoToAllHelper (window), knob (window)
{
    setComponentID ("Fader");
    knob.setRange (0, 1, 0);
    knob.SetKnobInfoID ("Level-Small");
    knob.setLookAndFeel (GetRackLookAndFeel());
    knob.addListener (this);
    knob.TurnLikeFader();
    knob.gestureStarted = [this] { noteOffsets (knob); };
    addChildComponent (knob);
}

Rack_Fader::~Rack_Fader() { knob.setLookAndFeel (nullptr); }

void Rack_Fader::SetFaderInfo (EChannelArea area, int channel)
{
    if (area == channelArea && channel == channelIndex)
        return;

    if (press != Press::none || IsInWheelGesture())
        EndMouseGesture();
    lastWheelTime.reset();
    channelArea = area;
    channelIndex = channel;
    SetShown (knob, GetFaderValue (channel));
    repaint();
}

void Rack_Fader::SetFaderInfoID (const juce::String& newId)
{
    if (newId == infoId)
        return;

    infoId = newId;
    info = nullptr;
    resized();
    repaint();
}

Rack_FaderInfo* Rack_Fader::GetFaderInfo() const
{
    if (info == nullptr && infoId.isNotEmpty())
        info = Rack_LookAndFeelMgr::Get()->GetFaderInfo (infoId);
    return info;
}

//======================================================================================================================

FaderGeometry Rack_Fader::getGeometry() const
{
    const auto* record = GetFaderInfo();
    if (record == nullptr)
        return {};
    return { record->heightMargin, record->heightCap, record->overlapCap, record->heightSlot != 0 };
}

int Rack_Fader::GetTopOfFaderSlot() const { return getGeometry().slotTop(); }
int Rack_Fader::GetBottomOfFaderSlot() const { return getGeometry().slotBottom (getHeight()); }

juce::Font Rack_Fader::GetMarkFont() const
{
    const auto* record = GetFaderInfo();
    return record != nullptr ? record->GetFont (ZTLocalizationMgr::Get()->GetLanguage()) : juce::Font();
}

juce::Colour Rack_Fader::GetMarkColor() const
{
    const auto* record = GetFaderInfo();
    return record != nullptr ? record->colorOn : juce::Colour();
}

bool Rack_Fader::ShowKnob()
{
    const auto* record = GetFaderInfo();
    return record != nullptr && record->widthSlot >= narrowestKnobSlot && getHeight() < lowestWithCap;
}

void Rack_Fader::resized()
{
    knob.setVisible (ShowKnob());
    knob.setBounds (0, getHeight() - knobHeight, getWidth(), knobHeight);
}

void Rack_Fader::paint (juce::Graphics& g)
{
    if (! ShowKnob())
        PaintFader (g, 0, 0, static_cast<float> (getWidth()), static_cast<float> (getHeight()),
                    GetFaderValue (channelIndex));
}

void Rack_Fader::PaintFader (juce::Graphics& g, float x, float y, float width, float height, float value)
{
    const auto* record = GetFaderInfo();
    if (record == nullptr)
        return;

    auto& painter = Rack_Painter::Get();
    const auto geometry = getGeometry();
    const auto whole = static_cast<int> (height);

    if (auto* slot = record->GetSlotImage())
    {
        auto top = geometry.slotIsWhole ? geometry.margin : geometry.slotTop();
        auto slotHeight = whole - 2 * top;
        if (! geometry.slotIsWhole && record->widthSlot >= 4)
        {
            top -= 2;
            slotHeight += 4;
        }
        const auto left = static_cast<int> (width * 0.5f + x - static_cast<float> (record->widthSlot / 2));
        painter.Draw9SliceImage (g, record->imgSlot.toStdString(), *slot, left, top, record->widthSlot,
                                 slotHeight, record->retnaSlot);
    }

    if (const auto* cap = record->GetCapImage())
        painter.DrawImage (g, g.getClipBounds(), record->imgCap.toStdString(), *cap,
                           getWidth() / 2 - record->widthCap / 2,
                           static_cast<int> (geometry.GetFaderTop (value, whole) + y), record->widthCap,
                           record->heightCap, 0, 0, cap->getWidth(), cap->getHeight());
}

//======================================================================================================================

bool Rack_Fader::IsMouseWheelMoving() const
{
    return lastWheelTime && juce::Time::getMillisecondCounter() - *lastWheelTime < wheelPauseMs;
}

float Rack_Fader::GetFaderValue (int channel)
{
    return channel == channelIndex && showsOwnValue() ? localValue
                                                      : GetMixer()->GetGain (channelArea, channel);
}

void Rack_Fader::SetFaderValue (int channel, float value, bool doToAll)
{
    value = juce::jlimit (0.0f, 1.0f, value);
    GetMixer()->SetGain (channelArea, channel, value);

    if (doToAll)
        setFollowers (*this, value);
}

void Rack_Fader::setFollowers (Rack_DoToAllHelper& gesture, float value)
{
    if (! gesture.IsDoToAll())
        return;

    gesture.MoveFollowers (StripChannels::others (*GetWindow(), channelArea, channelIndex), value,
                           [mixer = GetMixer(), area = channelArea] (int other, float position)
                           { mixer->SetGain (area, other, juce::jlimit (0.0f, 1.0f, position)); });
}

void Rack_Fader::SetDefaultValue (const Rack_DoToAllHelper& gesture)
{
    GetMixer()->SetDefaultGain (channelArea, channelIndex);
    if (gesture.IsDoToAll())
        for (const auto other : StripChannels::others (*GetWindow(), channelArea, channelIndex))
            GetMixer()->SetDefaultGain (channelArea, other);
}

void Rack_Fader::noteOffsets (Rack_DoToAllHelper& gesture)
{
    const auto kind = channelArea == kAreaInput ? kTaperInputFader
                      : channelArea == kAreaAux ? kTaperFader
                                                : kTaperSend;
    StripChannels::noteOffsets (gesture, channelArea, channelIndex,
                                StripChannels::others (*GetWindow(), channelArea, channelIndex), kind,
                                [this] (int channel) { return GetFaderValue (channel); });
}

void Rack_Fader::StartMouseGesture()
{
    Rack_DoToAllHelper::StartMouseGesture();
    noteOffsets (*this);
}

void Rack_Fader::EndMouseGesture()
{
    press = Press::none;
    Rack_DoToAllHelper::EndMouseGesture();
    repaint();
}

void Rack_Fader::GoOnFromHere()
{
    Rack_DoToAllHelper::GoOnFromHere();
    lastWheelTime.reset();
    startValue = localValue = GetMixer()->GetGain (channelArea, channelIndex);
    wayToStart = way;
    noteOffsets (*this);
    repaint();
}

//======================================================================================================================

void Rack_Fader::mouseDown (const juce::MouseEvent& event)
{
    lastWheelTime.reset();
    if (ZTKeys::isPopupClick (event))
        return HandlePopupMenu (event);

    isFine = ZTKeys::hasShift (event.mods);
    startValue = GetFaderValue (channelIndex);
    way = wayToStart = 0;
    StartMouseGesture();

    if (IsSetToDefault())
    {
        press = Press::sweepToDefault;
        originalValues = { { channelIndex, startValue } };
        sweepEnd = channelIndex;
        SetDefaultValue (*this);
        return;
    }

    localValue = startValue;
    press =
        getGeometry().capHolds (event.position.y, startValue, getHeight()) ? Press::drag : Press::besideCap;
}

void Rack_Fader::mouseDrag (const juce::MouseEvent& event)
{
    if (press == Press::sweepToDefault)
        MouseDragDefault (event);

    way = event.position.y - event.mouseDownPosition.y; // the strips may move under the pointer
    if (press != Press::drag || GetFaderInfo() == nullptr || GetMixer()->IsGoingThroughHistory())
        return;

    // The fader of a pair's right channel moves the pair.
    const auto isRight =
        GetOwnerArea (channelArea) == kAreaInput && GetMixer()->IsRightChannel (kAreaInput, channelIndex);
    const auto change =
        getGeometry().PixelsToValueDelta (way - wayToStart, getHeight()) * (isFine ? fineFactor : 1.0f);
    localValue = juce::jlimit (0.0f, 1.0f, startValue - change);
    SetFaderValue (isRight ? channelIndex - 1 : channelIndex, localValue, true);
    repaint();
}

void Rack_Fader::mouseUp (const juce::MouseEvent&)
{
    if (press == Press::none)
        return;

    EndMouseGesture();
    limitGain();
}

void Rack_Fader::HandlePopupMenu (const juce::MouseEvent& event)
{
    if (channelArea == kAreaInput && ! IsTalkbackChannel (channelArea, channelIndex))
        ShowCopyMixMenu (*GetWindow(), channelIndex,
                         localAreaToGlobal (juce::Rectangle (event.x - 5, 0, 10, getHeight())));
}

void Rack_Fader::MouseDragDefault (const juce::MouseEvent& event)
{
    if (IsDoToAll())
        return;

    const auto swept =
        StripChannels::between (*GetWindow(), channelArea, channelIndex, GetCurrentChannel (event));
    for (const auto channel : swept)
        if (CaptureOriginalValue (channel))
            GetMixer()->SetDefaultGain (channelArea, channel);
    RestoreOriginalValues (swept);
}

int Rack_Fader::GetCurrentChannel (const juce::MouseEvent& event)
{
    return sweepEnd = StripChannels::underMouse (*this, event, channelArea).value_or (sweepEnd);
}

bool Rack_Fader::CaptureOriginalValue (int channel)
{
    return originalValues.emplace (channel, GetFaderValue (channel)).second;
}

void Rack_Fader::RestoreOriginalValues (const std::vector<int>& exceptFor)
{
    for (auto value = originalValues.begin(); value != originalValues.end();)
    {
        const auto& [channel, before] = *value;
        if (std::find (exceptFor.begin(), exceptFor.end(), channel) != exceptFor.end())
        {
            ++value;
            continue;
        }
        GetMixer()->SetGain (channelArea, channel, before);
        value = originalValues.erase (value);
    }
}

void Rack_Fader::mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    if (channelIndex < 0 || press != Press::none || GetMixer()->IsGoingThroughHistory())
        return;

    MouseWheelGesture (false);

    localValue =
        Rack_FaderTaperConverter::turn (GetFaderValue (channelIndex), ZTKeys::getNotches (event, wheel));
    lastWheelTime = juce::Time::getMillisecondCounter();
    SetFaderValue (channelIndex, localValue, true);
    repaint();
}

void Rack_Fader::sliderValueChanged (juce::Slider*)
{
    if (knob.SettingDefault())
        return SetDefaultValue (knob);

    const auto value = static_cast<float> (knob.getValue());
    GetMixer()->SetGain (channelArea, channelIndex, value);
    setFollowers (knob, value);
}

//======================================================================================================================

void Rack_Fader::RegisterMixerCallbackMethods() { RegisterMixerCallback (kGainChanged); }

void Rack_Fader::GainChanged (EChannelArea area, int channel)
{
    if (area != channelArea || channel != channelIndex)
        return;

    if (IsMouseWheelMoving())
        startTimer (wheelPauseMs);
    limitGain();
    SetShown (knob, GetFaderValue (channelIndex));
    repaint();
}

void Rack_Fader::timerCallback()
{
    if (IsMouseWheelMoving())
        return;

    stopTimer();
    repaint();
}

void Rack_Fader::limitGain()
{
    if (IsAuxSendArea (channelArea) && GetMixer()->IsUsingFWDeviceConnectionMode()
        && GetMixer()->GetGain (channelArea, channelIndex) > highestFireWireSend)
        GetMixer()->SetGain (channelArea, channelIndex, highestFireWireSend);
}
