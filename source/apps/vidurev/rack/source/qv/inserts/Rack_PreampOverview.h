/*
 * Declares a strip cell that holds all its possible contents from the start and shows the one that
 * fits the channel. Nothing is created or removed when the channel or its configuration changes;
 * resized switches visibility instead, and the mixer callbacks lead there or to updateValues.
 */
#pragma once

#include "strips/Rack_ChannelStripSection.h"
#include "widgets/Rack_ButtonOwner.h"
#include "widgets/Rack_StaticText.h"
#include "window/Rack_DoToAllHelper.h"

/* A forward declaration is enough, since the class holds just a reference; code that calls the
   preamp needs its header. */
class Rack_PreampChannelStrip;

/** The top cell of a channel strip: what the input has in front of its converter. A preamp, a reference level, a
    sample-rate converter, or nothing. */
class Rack_PreampOverview : public Rack_ChannelStripSection,
                            public Rack_ButtonOwner,
                            public Rack_DoToAllHelper
{
public:
    explicit Rack_PreampOverview (Rack_Window&);

    void GetHeights (std::vector<int>&) override;
    void updateChannel() override;
    void resized() override;
    void buttonClicked (juce::Button*) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void InsertChanged (EChannelArea, int channel, int slot) override;
    void PowerChanged (EChannelArea, int channel, int slot) override;
    void StereoChannelChanged (EChannelArea, int channel) override;
    void ActiveChannelChanged (EChannelArea, int channel) override;
    void PadChanged (EChannelArea, int channel) override;
    void SRConvertChanged (int channel) override;
    void InputConfigurationChanged (int channel) override;
    void PreampGainChanged (int channel) override;
    void PreampGainInDbChanged (int channel) override;
    void IOTypeChanged (EChannelArea, int channel) override;
    void HiZChanged (int channel) override;
    void Preamp48VChanged (int channel) override;
    void PreampLowCutChanged (int channel) override;
    void PreampPhaseChanged (int channel) override;
    void GainChanged (EChannelArea, int channel) override;
    void SelectedOnFrontChanged (EChannelArea, int channel) override;

private:
    /** A value with its title; a click changes it. */
    struct Toggle
    {
        /* As references, these can't be pointed at other widgets later, and a Toggle can't be
           assigned to. */
        Rack_StaticText &title, &value;
        Rack_TextButton& button;
    };

    Toggle addToggle (const char* title);
    void layOut (Toggle&, bool shown);
    /* Call after layOut, whose button bounds it uses. */
    void updateBackground();
    void updateValues();
    void toggleReferenceLevel();
    void updateIfMine (int channel);
    EInputConfiguration getConfiguration();

    Rack_Background& background;
    Rack_PreampChannelStrip& preamp;
    /* Members are built in the order declared, so addToggle runs after background and preamp
       exist. Keep these last. */
    Toggle referenceLevel, rateConversion;
};
