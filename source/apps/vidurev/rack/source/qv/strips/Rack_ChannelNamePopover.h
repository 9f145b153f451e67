#pragma once

#include "client/MxClnt_ChannelKey.h"
#include "client/MxClnt_Types.h"
#include "paint/Rack_SilkScreen.h"
#include "widgets/Rack_CalloutBoxHeader.h"
#include "widgets/Rack_EditText.h"
#include "widgets/Rack_Popover.h"
#include "window/Rack_DoToAllHelper.h"
#include "window/Rack_MixerListener.h"

/** Renames a channel, and links it with its neighbour. Its arrows go on to the next channel, for as long as the listener
    finds one. */
class Rack_ChannelNamePopover : public Rack_Popover,
                                public Rack_MixerListener,
                                public Rack_EditTextListener,
                                public Rack_DoToAllHelper,
                                public juce::Timer
{
public:
    static Rack_ChannelNamePopover* show (Rack_Window&, juce::Component* anchor, EChannelArea, int channel,
                                          Rack_PopoverListener*);

    Rack_ChannelNamePopover (Rack_Window&, EChannelArea, int channel, Rack_PopoverListener*);
    /** What is being typed stays when something takes the popover away. */
    ~Rack_ChannelNamePopover() override;

    void SetChannel (int channel);
    /** What was typed, or the channel's default name for an empty field. */
    juce::String getTypedName() const;
    juce::String GetNameFromEditText();
    /** Keeps what was typed: nothing happens to a name that was left alone, an empty field means the default name. */
    void StoreName();

    bool StaysWhileReading() override;
    /** The channel may have another number by now, and another strip. */
    void TreeWasRead() override;
    bool CanMoveSelection (EPopoverSelDir) override;

    void resized() override;
    void visibilityChanged() override;
    void buttonClicked (juce::Button*) override;
    void UpdateGUI() override;

    void ReturnKeyPressed (Rack_EditText*) override;
    void EscapeKeyPressed (Rack_EditText*) override;
    /** Goes on to the next channel, or back to the last one with Shift. */
    bool TabKeyPressed (Rack_EditText*, bool shift) override;
    /** Also a click elsewhere keeps the name that was typed. */
    void TextWasEdited (Rack_EditText*) override;

    void RegisterMixerCallbackMethods() override;
    void ChannelNameChanged (EChannelArea, int) override;
    void ChannelDefaultNameChanged (EChannelArea, int) override;
    void ActiveChannelChanged (EChannelArea, int) override;
    void ChannelShownChanged (EChannelArea, int) override;
    void ChannelHiddenChanged (EChannelArea, int) override;
    void StereoChannelChanged (EChannelArea, int) override;
    void DeviceListChanged() override;

    void timerCallback() override;

private:
    /** Under the hands of whoever writes. */
    void closeByItself();
    void showName();
    /** Whether he has begun to write something. */
    bool isBeingWritten() const;

    const EChannelArea area;
    int channel;            ///< -1 while channels have no numbers
    MxClnt_ChannelKey key;  ///< of the channel, whatever its number is
    juce::String shownName; ///< as the field had it before anybody typed
    juce::String typedName; ///< the last one that was stored for this channel

    Rack_CalloutBoxHeader header{ {} };
    Rack_SilkScreen nameCaption{ "NAME" };
    Rack_EditText name{ {} };
    Rack_SilkScreen stereoCaption{ "STEREO" };
    Rack_TextButton link{ "LINK", nullptr };
};
