#include "strips/CopyMixMenu.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_ContextLookAndFeel.h"
#include "window/Rack_Window.h"

void ShowCopyMixMenu (Rack_Window& window, int input, juce::Rectangle<int> screenArea)
{
    auto& mixer = *window.GetMixer();

    juce::PopupMenu menu;
    menu.setLookAndFeel (GetRackContextLookAndFeel());
    menu.addSectionHeader ("COPY MIX TO");
    for (int send = 0; send < mixer.GetNumSends (kAreaInput, 0); ++send)
        if (mixer.IsSendActive (kAreaInput, input, send))
            menu.addItem (send + 1, mixer.GetChannelName (GetInputSendArea (send), 0));

    menu.showMenuAsync (juce::PopupMenu::Options().withTargetScreenArea (screenArea),
                        [owner = juce::Component::SafePointer<Rack_Window> (&window)] (int item)
                        {
                            if (item > 0 && owner != nullptr)
                                owner->GetMixer()->CopyToSends (item - 1);
                        });
}
