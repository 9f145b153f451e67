#pragma once

#include "widgets/Rack_ListBox.h"
#include "window/Rack_ApplicationRef.h"
#include "window/Rack_DoToAllHelper.h"
#include "window/Rack_MixerListener.h"

/** A place where a channel's signal can go, as the engine and as the user call it. */
struct Rack_FlexRouteChoice
{
    juce::String route, text;

    /** Those that the channel may have now, in the engine's order. */
    static std::vector<Rack_FlexRouteChoice> getAll (MxClnt_Mixer&, EChannelArea, int channel);

    /** The text of the one that it has. As long as the control room doesn't hear the talkback, that channel's "MONITOR"
        is called "NONE". */
    static juce::String getCurrentText (MxClnt_Mixer&, EChannelArea, int channel);
};

/** The list in which the user chooses where a channel's signal goes. */
class Rack_FlexRouteListBox : private Rack_ListOwner,
                              public Rack_ListBox,
                              public Rack_ApplicationRef,
                              public Rack_MixerListener,
                              public Rack_DoToAllHelper
{
public:
    /** Shows nothing as long as the channel is below 0. */
    Rack_FlexRouteListBox (Rack_Window&, EChannelArea, int channel);

    void SetChannel (int);
    void UpdateGUI();

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void FlexRouteChanged (EChannelArea, int) override;

private:
    using Rack_ListBox::selectedRowsChanged;
    void selectedRowsChanged (Rack_ListBox*, bool byKeyboard) override;
    void selectedRowTaken (Rack_ListBox* list) override { selectedRowsChanged (list, false); }
    void choose (const juce::String& route);

    const EChannelArea area;
    int channel;
    std::vector<Rack_FlexRouteChoice> choices;
    std::vector<juce::String> texts;
};
