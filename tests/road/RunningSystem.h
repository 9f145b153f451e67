#pragma once

#include "driver/pcie/PcieMixerRegisters.h"
#include "driver/pcie/PcieRegisters.h"
#include "interface/ZTK2MixerWords.h"
#include "platform/app/ZTSafeParser.h"
#include "road/CardCables.h"
#include "road/WalkedCard.h"
#include "support/DriverProcess.h"
#include "support/EngineProcess.h"

#include <cmath>
#include <gtest/gtest.h>
#include <map>
#include <sstream>

/** Driver and engine as a user starts them, with one virtual card or more. What lies on their sockets and leaves them is
    there for each by its CardCables. */
class RunningSystem : public testing::Test
{
protected:
    explicit RunningSystem (int numUnits = 1) : driver (numUnits) {}

    void SetUp() override
    {
        ASSERT_TRUE (driver.start());
        ASSERT_TRUE (engine.start());
    }

    /** The identifier of a unit by its number, from 0 on, as the virtual cards are called. */
    static std::string cardOf (int unit) { return "a1b2c" + std::to_string (3 + unit); }

    void pull (int unit = 0) { driver.control ("unplug " + cardOf (unit)); }
    void plug (int unit = 0)
    {
        driver.control ("plug " + DriverProcess::modelOf (unit) + " " + cardOf (unit));
    }

    /** True when the mixer with this number gets its unit, or loses it. */
    bool isOnline (bool online, int device = 0) const
    {
        MixerClient client (engine.getPort());
        const auto path = "/devices/" + std::to_string (device) + "/DeviceOnline";
        return eventually ([&] { return client.get (path) == (online ? "true" : "false"); });
    }

    /** With units or without. */
    int countMixers() const
    {
        const auto tree = ZTSafeParser::parseJson (juce::String::fromUTF8 (
            MixerClient (engine.getPort()).ask ("get /devices?properties=0&levels=1&commands=0").c_str()));
        auto* numbers = tree["children"].getDynamicObject();
        return numbers != nullptr ? numbers->getProperties().size() : 0;
    }

    /** What the card took from its command rings up to now: whole messages as hexadecimal words, the DSP in
        front. */
    std::vector<std::string> takeMessages()
    {
        std::istringstream answer (driver.control ("trace " + card));
        std::vector<std::string> messages;

        for (std::string line; std::getline (answer, line);)
            if (line.size() > 1)
                messages.push_back (line);

        return messages;
    }

    /** True when the card takes this message from its rings. */
    bool cardTakes (const std::string& message)
    {
        return eventually (
            [&]
            {
                const auto messages = takeMessages();
                return std::find (messages.begin(), messages.end(), message) != messages.end();
            });
    }

    /** True when the levels of an input in the main mix become these. */
    bool cardMixes (unsigned input, double left, double right)
    {
        return eventually (
            [&]
            {
                for (const auto& message : takeMessages())
                    noteLevel (message);

                const auto isClose = [&] (unsigned side, double level)
                {
                    const auto found = levels.find ({ input, side });
                    return found != levels.end() && std::abs (found->second - level) < 1e-4;
                };
                return isClose (0, left) && isClose (1, right);
            });
    }

    /** True when the bits of a word that the card reports become these. The registers that settings go out by tell
        nothing: they are emptied as soon as the card has taken them. */
    bool cardShows (ZTK2ReadbackWord word, std::uint32_t mask, std::uint32_t value)
    {
        std::ostringstream command;
        command << "peek " << card << " " << std::hex << kRegMixerWindow + kMixerReadback + 4 * word;
        return eventually (
            [&]
            {
                const auto text = driver.control (command.str());
                return (std::strtoul (text.c_str(), nullptr, 16) & mask) == value;
            });
    }

    const std::string card = cardOf (0);
    const WalkedCard& firstModel = WalkedCard::of (0);
    const std::string input = "/devices/0/inputs/0", secondInput = "/devices/0/inputs/1",
                      monitor = "/devices/0/outputs/" + std::to_string (firstModel.monitor);
    DriverProcess driver;
    EngineProcess engine;

private:
    /** Remembers the level that a message gives an input on the main mix bus of the first DSP. */
    void noteLevel (const std::string& message)
    {
        unsigned dsp, header, channel, place, bits;

        if (std::sscanf (message.c_str(), "%u %x %x %x %x", &dsp, &header, &channel, &place, &bits) != 5
            || dsp != 0 || header != 0x001d0004 || (place & 0xffffff) != 0)
            return;

        float level;
        std::memcpy (&level, &bits, sizeof (level));
        levels[{ channel, place >> 24 }] = level;
    }

    std::map<std::pair<unsigned, unsigned>, float> levels;
};
