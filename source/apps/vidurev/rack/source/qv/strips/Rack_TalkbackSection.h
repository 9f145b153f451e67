#pragma once

#include "strips/Rack_ChannelStrip.h"

/** The strip of the talkback input, apart from the others. */
class Rack_TalkbackSection : public Rack_Section, public Rack_ButtonOwner, public Rack_MixerListener
{
public:
    explicit Rack_TalkbackSection (Rack_Window&);

    void UpdateGUI();

    void resized() override;
    void SelectionChanged() override { UpdateGUI(); }
    void preferenceChanged (ERackPreference) override;

    void RegisterMixerCallbackMethods() override;
    void HasTalkbackChanged() override { UpdateGUI(); }
    void TalkbackMasterDeviceChanged() override { UpdateGUI(); }
    void TalkbackChannelChanged() override { UpdateGUI(); }

private:
    Rack_ChannelStrip strip;
    Rack_Background blankPanel{ "Aux-Blank-Panel" };
    Rack_Background divider{ "Aux-Divider" };
};
