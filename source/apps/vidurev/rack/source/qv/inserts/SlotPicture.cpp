/*
 * Draws a plug-in slot with its name in a strip at the bottom and its icon, faded by the slot's
 * state, in the space above, while an empty name from the mixer puts a plus in the whole area.
 */
#include "inserts/SlotPicture.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "plugins/Rack_PlugInImages.h"
#include "window/Rack_Window.h"

float SlotPicture::getIconOpacity (Rack_Window& window, EChannelArea area, int channel, int slot)
{
    auto* mixer = window.GetMixer();
    // A failure counts only while the effect has power, and then gives 0.65 whatever operation is
    // armed. A failed effect without power falls through to the test below.
    if (mixer->GetEffectPower (area, channel, slot)
        && mixer->GetEffectFailure (area, channel, slot).isNotEmpty())
        return 0.65f;
    return window.GetSelection()->GetVidurevOperation() == kVidurevOperationNone ? 0.5f : 1.0f;
}

void SlotPicture::paint (juce::Graphics& g, juce::Rectangle<int> area, Rack_Window& window,
                         EChannelArea channelArea, int channel, int slot)
{
    constexpr int nameHeight = 15;
    auto* look = GetRackLookAndFeel();
    g.setFont (look->getFont (2, juce::Font::plain));
    g.setColour (look->getColor (RackColor::value));

    auto text = window.GetMixer()->GetEffectName (channelArea, channel, slot, true);
    if (text.isEmpty())
        text = "+";
    else
    {
        // This cuts 16 off the bottom of area itself, so the icon is centred in the rest. A name
        // without an image is still drawn in its strip.
        const auto name = area.removeFromBottom (nameHeight + 1);
        if (auto* icon =
                Rack_PlugInImages::GetImage (text, getIconOpacity (window, channelArea, channel, slot)))
            Rack_Images::DrawImageWithin (g, *icon, area.getX(), area.getY(), area.getWidth(),
                                          area.getHeight(), juce::RectanglePlacement::centred);
        area = name;
    }
    look->drawText (g, text, area.getX(), area.getY(), area.getWidth(), area.getHeight(),
                    juce::Justification::centred, 1);
}
