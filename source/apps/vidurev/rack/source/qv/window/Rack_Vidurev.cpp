#include "window/Rack_Vidurev.h"

#include "strips/Rack_ChannelStripsContainer.h"
#include "window/Rack_Selection.h"
#include "window/ZTKeys.h"

Rack_Vidurev::Rack_Vidurev (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window), strips (*new Rack_ChannelStripsContainer (window))
{
    addAndMakeVisible (strips);
}

bool Rack_Vidurev::ShowInsertOperations() { return strips.ShowInsertOperations(); }

void Rack_Vidurev::resized()
{
    strips.setBounds (getLocalBounds());
    updateVisiblity();
}

void Rack_Vidurev::updateVisiblity()
{
    strips.setVisible (GetPage() == kPageVidurev
                       && GetSelection()->GetVidurevDisplay() <= kVidurevDisplaySends);
}

void Rack_Vidurev::SelectionChanged()
{
    updateVisiblity();
    resized();
}

void Rack_Vidurev::preferenceChanged (ERackPreference preference)
{
    if (preference == kRackPrefSafeMode)
        SelectionChanged();
}

void Rack_Vidurev::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kStereoChannelChanged);
    RegisterMixerCallback (kActiveChannelChanged);
}

void Rack_Vidurev::StereoChannelChanged (EChannelArea, int)
{
    SelectionChanged();
    repaint();
}

void Rack_Vidurev::ActiveChannelChanged (EChannelArea area, int channel)
{
    StereoChannelChanged (area, channel);
}

void Rack_Vidurev::mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    constexpr float channelsPerTurn = 20.0f;

    // Most wheels turn one way only.
    const auto sideways = wheel.deltaX == 0.0f && ZTKeys::hasShift (event.mods) ? wheel.deltaY : wheel.deltaX;
    const auto before = (int) wheelMovement;
    wheelMovement += channelsPerTurn * sideways;
    if (const auto steps = before - (int) wheelMovement; steps != 0)
        GetSelection()->SetLeftDisplayChannel (GetSelection()->GetLeftDisplayChannel() + steps);
}
