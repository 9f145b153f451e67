#pragma once

#include "platform/ZTFolders.h"
#include "root/RunningEngine.h"

/** A running engine with units that only note what they are sent. */
struct EngineWithUnits : RunningEngine
{
    static constexpr std::uint64_t firstUnit = 0x00A1B2C3;
    static constexpr unsigned workingFirmware = 0x09000000;

    /** The code of a Corvane on Thunderbolt. */
    explicit EngineWithUnits (int units = 1, ZTK2DeviceType type = 5, unsigned numDSPs = 4)
    {
        for (int i = 0; i < units; ++i)
            driver.AddUnit (firstUnit + (unsigned) i, type, numDSPs).info.firmwareVersion = workingFirmware;
        DontWaitForUnits();
        Start();
        for (int tries = 0; tries < 100 && Root().OnlineMixerCount() < units; ++tries)
            RunFor (50);
        driver.ForgetCalls();
    }

    /** Real units need seconds to settle after they have come online. */
    static void DontWaitForUnits()
    {
        juce::File (ZTFolders::preferences())
            .getChildFile ("ZT Mixer Engine.ini")
            .replaceWithText (R"(<PROPERTIES><VALUE name="MsecToWaitOnHWConnect" val="1"/></PROPERTIES>)");
    }

    /** The code and value of each unit-wide parameter sent since the last ForgetCalls. */
    std::vector<std::pair<int, int>> SentToUnit (std::uint64_t unit = firstUnit) const
    {
        std::vector<std::pair<int, int>> sent;
        for (const auto& call : driver.CallsTo ("SetMixerOtherParam"))
            if (call.arguments[0] == unit)
                sent.emplace_back ((int) call.arguments[1], (int) call.arguments[2]);
        return sent;
    }
};
