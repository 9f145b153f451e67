/*
 * Checks the lookups that lead from a type id, a list index or a device number to a mixer model,
 * and the names CMxStrings gives to a model's outputs. Those names exist only once
 * MixerFactory::get() has been called, so the SynchOutNames test has to run in a process where
 * nothing has fetched the factory before.
 */
#include "engine/root/MixerFactory.h"
#include "engine/topology/CMxStrings.h"
#include "engine/topology/MixerTypeBase.h"

#include <gtest/gtest.h>

TEST (MixerFactory, KnowsEveryModelButTheOldestDesk)
{
    const auto& factory = MixerFactory::get();
    // One less than the number of type ids, because kMixerTypeVesk has an id but is not
    // registered.
    constexpr int supported = kMixerTypeCount - 1;
    EXPECT_EQ (factory.GetMixerTypes().size(), supported);
    for (int type = kMixerTypeCorvane; type < kMixerTypeCount; ++type)
    {
        const auto isSupported = type != kMixerTypeVesk;
        EXPECT_EQ (factory.MixerTypeIsSupported (type), isSupported) << type;
        EXPECT_EQ (factory.GetMixerNameFromTypeId (type).isNotEmpty(), isSupported) << type;
        EXPECT_EQ (factory.GetFactoryDefaultXml (type).contains ("ztk_mixer_session"), isSupported) << type;
    }
    EXPECT_FALSE (factory.MixerTypeIsSupported (-1));
    // Indices run over the registered models from 0 to supported - 1; the values just outside that
    // range give kMixerTypeNone.
    EXPECT_EQ (factory.GetMixerTypeIdFromIndex (9), kMixerTypeBrevlin);
    EXPECT_EQ (factory.GetMixerTypeIdFromIndex (-1), kMixerTypeNone);
    EXPECT_EQ (factory.GetMixerTypeIdFromIndex (supported), kMixerTypeNone);
}

TEST (MixerFactory, FindsTheModelOfADevice)
{
    // Device 16 is known to MixerTypeVesk alone, which the factory leaves out, so it ends as
    // kMixerTypeNone just like the unknown 999.
    const std::pair<unsigned, int> cases[] = { { 6, kMixerTypeCorvane },       { 13, kMixerTypeC16 },
                                               { 19, kMixerTypeCorvaneBlack }, { 29, kMixerTypeKelmoor },
                                               { 41, kMixerTypeHalmir },       { 42, kMixerTypeOrsena },
                                               { 16, kMixerTypeNone },         { 999, kMixerTypeNone } };
    for (const auto& [device, type] : cases)
        EXPECT_EQ (MixerFactory::get().GetMixerTypeIdForDevice (device), type) << device;
}

TEST (SynchOutNames, ComeFromTheModels)
{
    // Must stay ahead of the call to get(), which fills in the names.
    EXPECT_EQ (CMxStrings::synchOut (kMixerTypeCorvane, true, 9, false), "<uninitialized>");
    MixerFactory::get();

    struct Case
    {
        eMixerTypeId type;
        bool stereo;
        int synchOut;
        const char *longName, *shortName;
    };
    const Case cases[] = {
        { kMixerTypeCorvane, true, 9, "Line 1-2", "L1-2" },
        { kMixerTypeCorvane, false, 7, "S/PDIF R", "S/PDIF R" },
        { kMixerTypeOrsena, false, 11, "Line 4", "L4" },
        { kMixerTypeOrsena, false, 12, "", "" },
        { kMixerTypeDastrel, true, 22, "ADAT 7-8", "A7-8" },
        { kMixerTypeC16, false, 23, "Line 16", "L16" },
        { kMixerTypeTalvik16, true, 6, "AES/EBU", "AES/EBU" },
        { kMixerTypeTalvik8, false, -1, "Monitor", "Mon" },
        { kMixerTypeBrevlin, false, 8, "", "" },
        { kMixerTypeCorvane, false, 23, "ADAT 8", "A8" },
        { kMixerTypeC16, true, 17, "Line 9-10", "L9-10" },
        { kMixerTypeTalvik16, false, 6, "AES/EBU L", "AES/EBU L" },
        { kMixerTypeTalvik2, true, -1, "Monitor", "Mon" },
        { kMixerTypeTalvik2, true, 14, "", "" },
        { kMixerTypeOrsena, true, 12, "", "" },
        { kMixerTypeKelmoor, true, 8, "", "" },
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ (CMxStrings::synchOut (c.type, c.stereo, c.synchOut, false), c.longName)
            << c.type << " " << c.synchOut;
        EXPECT_EQ (CMxStrings::synchOut (c.type, c.stereo, c.synchOut, true), c.shortName)
            << c.type << " " << c.synchOut;
    }
}
