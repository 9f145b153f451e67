#pragma once

#include "support/MixerClient.h"
#include "ZTToolkit.h"

#include <map>
#include <memory>
#include <random>
#include <string>
#include <vector>

/** A remote control that does anything that undo can take back, over connections of its own: single values and whole
    channels, in recordings and without, its own and others' steps back and forward, questions that it leaves to others.
    Now and then it hangs up in the middle of that. The same seed has the same wishes. */
class RandomScript
{
public:
    RandomScript (int port, unsigned seed);

    /** Does one thing, and says what it was. */
    std::string act();
    /** Hangs up, which ends what it has begun. */
    void rest() { client.reset(); }

    int roll (int sides) { return std::uniform_int_distribution (0, sides - 1) (random); }

private:
    struct Control
    {
        std::string path;
        juce::var info;
    };

    void findControls (const std::string& path, const juce::var& object);
    std::string chooseValue (const juce::var& info);
    std::string input()
    {
        return "/devices/" + std::to_string (roll (numUnits)) + "/inputs/"
               + std::to_string (roll (numInputs));
    }
    std::string insert() { return input() + "/effects/" + std::to_string (roll (4)); }
    std::string chooseRequest();
    std::string step (const char* way);

    static constexpr int numInputs = 8; ///< of a unit; few, so that hands meet
    int numUnits = 1;

    const int port;
    std::mt19937 random;
    std::unique_ptr<MixerClient> client;
    std::map<juce::String, std::vector<Control>> controls; ///< by name, so that rare ones get their turn
    std::vector<std::string> plugIns{ "" };
};
