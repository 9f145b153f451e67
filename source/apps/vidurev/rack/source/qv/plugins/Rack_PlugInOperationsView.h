/*
 * Declares a small component that holds an insert's address and two buttons, and listens both to
 * those buttons and to the mixer. Whoever moves it to another insert uses one of the two setters,
 * which store the address and refresh at once; the fields should not change without that refresh.
 */
#pragma once

#include "client/MxClnt_Types.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Refs.h"

/** Switches the plug-in of one insert on and off, and removes it. Nothing shows for an empty insert. */
class Rack_PlugInOperationsView : public juce::Component,
                                  public Rack_Refs,
                                  public Rack_MixerListener,
                                  public Rack_ButtonOwner
{
public:
    Rack_PlugInOperationsView (Rack_Window&, EChannelArea, int channel, int slot);

    void SetInsert (int newSlot) { SetChannelInfo (area, channel, newSlot); }
    void SetChannelInfo (EChannelArea, int channel, int slot);
    void UpdateGUI();

    void resized() override;
    void buttonClicked (juce::Button*) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void InsertChanged (EChannelArea, int channel, int slot) override;
    void PowerChanged (EChannelArea, int channel, int slot) override;
    void StatusChanged (EChannelArea, int channel, int slot) override;

private:
    EChannelArea area;
    /* A slot below 0 is allowed and stands for no insert. */
    int channel, slot;
    Rack_TextButton power{ "", nullptr }, remove{ "REMOVE", nullptr };
};
