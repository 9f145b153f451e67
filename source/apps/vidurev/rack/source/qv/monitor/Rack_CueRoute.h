/*
 * Declares a row bound for life to one cue output, or to the titles. The fixed switches are
 * references set in the constructor, whereas the headphone switches live in a map of plain
 * pointers that is emptied and filled again while the row exists. That rebuild is put off through
 * the AsyncUpdater base, because the need for it may be noticed during a click on one of the
 * switches it deletes.
 */
#pragma once

#include "monitor/Rack_FlexRouteListBox.h"
#include "widgets/Rack_ComboBox.h"
#include "widgets/Rack_StaticText.h"
#include "window/AddOwned.h"
#include "window/Rack_Section.h"

/** A row of the cue outputs: what one of them plays, where else it goes, and which headphones listen to it. */
class Rack_CueRoute : public Rack_Section,
                      public Rack_MixerListener,
                      public Rack_ButtonOwner,
                      public juce::ComboBox::Listener,
                      public Rack_DoToAllHelper,
                      private juce::AsyncUpdater
{
public:
    /** In place of an output: the row that holds the columns' titles. */
    static constexpr int headerRow = -200;

    /* Takes the index of an output, not that of a cue, or headerRow. */
    Rack_CueRoute (Rack_Window&, int output);
    ~Rack_CueRoute() override;

    int GetIdealWidth();
    bool SupportsFlexRouting();
    bool DeviceSupportsCue (int device);
    void UpdateMixInSource();
    void UpdateMixToMono();
    void UpdateMirrorPopup();
    void UpdateHeadphoneSource();
    void SetHeadphoneSource (int headphones);

    void paint (juce::Graphics&) override;
    void resized() override;
    void buttonClicked (juce::Button*) override;
    void comboBoxChanged (juce::ComboBox*) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void ChannelNameChanged (EChannelArea, int) override;
    void FlexRouteChanged (EChannelArea, int) override;
    void SupportsFlexRoutingChanged (EChannelArea, int) override;
    void MixInSourceChanged (int) override;
    void MixToMonoChanged (EChannelArea, int) override;

private:
    /** The headphone outputs of one unit. */
    struct Device
    {
        /* Set as soon as the unit is entered in the map, so other methods use it without a test
           for null. rebuildHeadphones() deletes it together with the switches. */
        Rack_StaticText* name;
        std::map<int, Rack_TextButton*> headphones;
    };

    bool isHeader() const { return output == headerRow; }
    bool isHeadphones (int output);
    std::map<int, std::set<int>> findHeadphones();
    bool isLastActiveCue();
    void updateName();
    void rebuildHeadphones();
    void placeHeadphones (int left, int top, int labelTop);
    void handleAsyncUpdate() override { rebuildHeadphones(); }
    Rack_TextButton& addSwitch (const juce::String& text);
    Rack_StaticText& addLabel (const juce::String& text);

    const int output;
    Rack_StaticText& name;
    Rack_TextButton& mix;
    Rack_TextButton& cue;
    Rack_TextButton& mono;
    Rack_ComboBox& mirror;
    /* In the order of the popup: the choice at index i has the id i + 1 there. Both have to be
       replaced together, as UpdateMirrorPopup() does. */
    std::vector<Rack_FlexRouteChoice> mirrorChoices;
    Rack_StaticText& sourceTitle;
    Rack_StaticText& mixTitle;
    Rack_StaticText& mirrorTitle;
    /* The outer key is the unit's number, the inner one the number of the headphone output. */
    std::map<int, Device> devices;
    int idealWidth = 0;
};
