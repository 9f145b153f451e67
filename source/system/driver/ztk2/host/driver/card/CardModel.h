#pragma once

#include <cstdint>
#include <string>
#include <vector>

/** What makes one kind of card different from another. */
struct CardModel
{
    std::string name;
    uint16_t deviceID = 2;
    uint16_t subsystem = 2;
    uint32_t fpgaRevision = 0x81090020;
    uint32_t descriptor = 0x80100410;
    std::string serial = "ZTA0202400001700";
    uint32_t firmwareVersion = 0x090D0014;
    std::vector<uint16_t> inputChannels;
    std::vector<uint16_t> outputChannels;

    uint32_t numDSPs() const { return descriptor >> 8 & 0xFF; }

    /** The interface with 4 DSPs. */
    static CardModel corvane();

    /** The model that people call by this name; false when there is none. */
    static bool find (const std::string& name, CardModel& model);
};
