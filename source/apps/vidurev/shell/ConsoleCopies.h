#pragma once

#include "client/MxClnt_Mixer.h"
#include "server/automation/JSrvr_Command.h"

/** Tells tests what the console believes: for each of the mixer's values its path and the console's copy. */
class ConsoleCopies : public JSrvr_Command
{
public:
    explicit ConsoleCopies (MxClnt_Mixer& consolesMixer) : JSrvr_Command ("copies"), mixer (consolesMixer) {}

    int execute (const juce::var&, juce::var& output) override
    {
        juce::Array<juce::var> copies;
        for (const auto& [path, value] : mixer.getValueList().getPaths())
            copies.add (juce::Array<juce::var> (path, value->getCopy (path)));
        output = copies;
        return 0;
    }

private:
    MxClnt_Mixer& mixer;
};
