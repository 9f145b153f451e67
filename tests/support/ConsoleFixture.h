#pragma once

#include "client/MxClnt_Mixer.h"
#include "support/HiddenDisplay.h"
#include "support/MixerTree.h"
#include "window/Rack_Application.h"
#include "window/Rack_Window.h"

#include <gtest/gtest.h>

/** A console that knows a mixer of one unit, and is connected to none. What it sets stays in its own data. */
class ConsoleFixture : public testing::Test
{
protected:
    /** One unit with those inputs; each has that many inserts, and sends to as many aux buses. */
    void makeMixer (int numInputs, int numInserts = 4, int numAuxes = 2)
    {
        MixerTree::load (console, numInputs, numInserts, numAuxes, plugIns);
    }

    /** The channel's other slots are empty then. */
    void insert (EChannelArea area, int channel, const juce::StringArray& names)
    {
        for (int slot = 0; slot < mixer.GetNumInserts (area, channel, kAllInserts); ++slot)
            mixer.SetEffectName (area, channel, slot, names[slot], false);
    }

    juce::String plugInsOf (EChannelArea area, int channel)
    {
        juce::StringArray names;
        for (int slot = 0; slot < mixer.GetNumInserts (area, channel, kAllInserts); ++slot)
        {
            const auto name = mixer.GetEffectName (area, channel, slot, false);
            names.add (name.isEmpty() ? "-" : name);
        }
        return names.joinIntoString (" ");
    }

    /** The first component of that kind inside another one. */
    template <typename T>
    T& find (juce::Component& in)
    {
        T* found = nullptr;
        const std::function<void (juce::Component&)> look = [&] (juce::Component& component)
        {
            if (found == nullptr)
                found = dynamic_cast<T*> (&component);
            for (auto* child : component.getChildren())
                look (*child);
        };
        look (in);
        return *found;
    }

    juce::StringArray plugIns; ///< what the mixer can load; set it before makeMixer()
    Rack_Application console;
    MxClnt_Mixer& mixer = *console.GetMixer();
};
