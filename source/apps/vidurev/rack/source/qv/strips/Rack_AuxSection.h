#pragma once

#include "strips/Rack_ChannelStrip.h"

class Rack_Preferences;

/** The strips of the aux buses, at the right of the inputs. It is as wide as they are. */
class Rack_AuxSection : public Rack_Section, public Rack_MixerListener
{
public:
    explicit Rack_AuxSection (Rack_Window&);

    void CreateChannelStrips();
    void UpdateLayout();

    /** How high the bar with the meter bridge is, beside which the strips begin. */
    static int GetTopOfStrips (const Rack_Preferences&);

    void resized() override;
    void paint (juce::Graphics&) override {}
    void SelectionChanged() override { CreateChannelStrips(); }
    void preferenceChanged (ERackPreference) override;

    void RegisterMixerCallbackMethods() override;
    void ActiveChannelChanged (EChannelArea, int) override;

private:
    struct Column
    {
        explicit Column (Rack_Window& window) : strip (window) {}

        Rack_Background blankPanel{ "Aux-Blank-Panel" };
        Rack_ChannelStrip strip;

        void setVisible (bool);
    };
    int getNumAuxes();

    std::vector<std::unique_ptr<Column>> columns;
    Rack_Background divider{ "Aux-Divider" };
};
