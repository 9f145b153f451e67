/*
 * Checks that a unit's settings arrive intact when they pass to another hardware identifier. Tests
 * store settings under one identifier, then move, copy or load them under another and read them
 * back from the channels, headphones, surround and orders members. The number given to fill runs
 * through the values, so a result such as NAME 3 shows whose settings arrived.
 */
#include "engine/settings/UnitSettings.h"

#include <gtest/gtest.h>

namespace
{
constexpr std::uint64_t makeshift = 100, a = 0x00A1B2C3, b = 0x00A1B2C4, c = 0x00A1B2C5;

/** A unit with one setting of each kind, and all of them different from another number's. */
void fill (UnitSettings& units, std::uint64_t id, int number)
{
    // The number is the pad's index here, so filling with 2 and then 3 switches on two pads and
    // neither overwrites the other.
    units.channels.setPad (id, true, number, true);
    units.channels.setOpticalInput (id, (unsigned) number);
    units.channels.setChannelName (id, 0, false, "NAME " + juce::String (number));
    units.headphones.set (id, 1, number);
    units.surround.setDeviceMode (id, number);
}

juce::String nameOf (const UnitSettings& units, std::uint64_t id)
{
    return units.channels.getChannelName (id, 0, false);
}
} // namespace

TEST (UnitSettings, WhatWasSetWithoutAUnitGoesToTheOneThatComes)
{
    UnitSettings units;
    fill (units, a, 2);
    fill (units, makeshift, 3);
    units.channels.setChannelName (a, 7, true, "DRUMS");

    // The first pass empties makeshift, so the second has to leave everything a received as it
    // was.
    for (int times = 0; times < 2; ++times)
    {
        // Results are read under plain a, so the offline bit must not count as part of the
        // identifier.
        units.move (makeshift, a | HardwareIds::offlineBit);
        EXPECT_EQ (nameOf (units, a), "NAME 3");
        EXPECT_TRUE (units.channels.getPad (a, true, 3, false));
        EXPECT_TRUE (units.channels.getPad (a, true, 2, false)) << "nobody has set that one meanwhile";
        EXPECT_EQ (units.channels.getChannelName (a, 7, true), "DRUMS");
        EXPECT_EQ (units.headphones.get (a, 1), 3);
        EXPECT_EQ (units.surround.getDeviceMode (a), 3);
        EXPECT_EQ (nameOf (units, makeshift), "") << "the next mixer with this identifier starts as new";
    }

    // This mode must not replace the 3 that a holds by now, although the earlier move did replace
    // its 2.
    units.surround.setDeviceMode (makeshift, kSurroundStereo); // as every first mixer does by itself
    units.move (makeshift, a);
    EXPECT_EQ (units.surround.getDeviceMode (a), 3);
}

TEST (UnitSettings, AStandInGetsWhatItHasNotAndTakesNothing)
{
    UnitSettings units;
    fill (units, a, 2);
    units.channels.setChannelName (b, 0, false, "OWN");
    units.orders.setPosition ({ a, c }, c, 0);

    units.takeOver (a | HardwareIds::offlineBit, b);
    EXPECT_EQ (nameOf (units, b), "OWN");
    EXPECT_TRUE (units.channels.getPad (b, true, 2, false));
    EXPECT_EQ (units.headphones.get (b, 1), 2);
    // The order belongs to a set of units, so b has to take the place of a inside the set too.
    EXPECT_EQ (units.orders.getPosition ({ b, c }, c), 0);
    EXPECT_EQ (nameOf (units, a), "NAME 2");
    EXPECT_EQ (units.headphones.get (a, 1), 2);
    EXPECT_EQ (units.orders.getPosition ({ a, c }, c), 0);
}

TEST (UnitSettings, AMixTakesThemAlongUnderAnotherIdentifier)
{
    UnitSettings studio, home;
    fill (home, makeshift, 3);
    fill (home, a, 4);
    fill (studio, a, 5);
    const auto saved = home.toXml (makeshift);
    EXPECT_EQ (UnitSettings::savedId (*saved), makeshift);

    studio.fromXml (*saved, 101, UnitCopy::replacesOwn);
    studio.fromXml (*saved, b, UnitCopy::keepsOwn);
    studio.fromXml (*saved, a, UnitCopy::keepsOwn);
    for (const auto id : { std::uint64_t (101), b })
    {
        EXPECT_EQ (nameOf (studio, id), "NAME 3");
        EXPECT_EQ (studio.headphones.get (id, 1), 3);
        EXPECT_EQ (studio.surround.getDeviceMode (id), 3);
    }
    EXPECT_EQ (nameOf (studio, a), "NAME 5") << "a unit that is there has its own";
}

TEST (UnitSettings, ChannelsThatNoUnitHasAreLeftOut)
{
    // 10597059 is 0x00A1B2C3, the identifier a, while 100 is the saved session's own. Of the four
    // pads only the last has both that identifier and a usable index, and it arrives under b.
    const auto saved = juce::parseXML (
        "<unit_settings id=\"100\"><IOPads>"
        "<PadV2 HardwareID=\"100\" IsOutput=\"1\" Index=\"2000000000\" Value=\"1\"/>"
        "<PadV2 HardwareID=\"100\" IsOutput=\"1\" Index=\"-1\" Value=\"1\"/>"
        "<PadV2 HardwareID=\"10597059\" IsOutput=\"1\" Index=\"1\" Value=\"1\"/>"
        "<PadV2 HardwareID=\"100\" IsOutput=\"1\" Index=\"1\" Value=\"1\"/></IOPads></unit_settings>");
    UnitSettings units;
    units.fromXml (*saved, b, UnitCopy::replacesOwn);
    EXPECT_TRUE (units.channels.getPad (b, true, 1, false));
    EXPECT_FALSE (units.channels.getPad (b, true, 2000000000, false));
    EXPECT_FALSE (units.channels.getPad (b, true, -1, false));
    EXPECT_FALSE (units.channels.getPad (a, true, 1, false)) << "a session speaks for its own mixer alone";
}
