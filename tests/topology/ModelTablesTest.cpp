/*
 * Compares the fixed tables and answers of the mixer models with expected numbers, from route
 * table sizes and latencies to impedance codes and device families. The models come straight from
 * CreateMixerTypes, without an engine or a unit, and Models finds one by its type id.
 * MixerTypeVesk is constructed by hand, since that list does not contain it.
 */
#include "engine/topology/MixerTypeBase.h"
#include "engine/topology/MixerTypes.h"
#include "engine/topology/MixerTypeVesk.h"

#include <gtest/gtest.h>

namespace
{

// Owns one instance of each model. The operator searches by type id because the list is not sorted
// by it, and the reference it returns is valid only as long as the Models object; an unknown id
// throws.
struct Models
{
    std::vector<std::unique_ptr<MixerTypeBase>> all = CreateMixerTypes();

    MixerTypeBase& operator[] (int typeId) const
    {
        for (auto& type : all)
            if (type->GetMixerType() == typeId)
                return *type;
        throw std::out_of_range ("no such model");
    }
};

// The table itself is ignored; its length comes back through the last argument.
int countRows (const MixerTypeBase& type, unsigned rate, unsigned order, ZTK2AudioDirection direction)
{
    int rows = 0;
    type.GetCurrentRouteTable (rate, order, direction, &rows);
    return rows;
}

} // namespace

TEST (Models, StandInTheOrderThatDecidesWhoGetsADevice)
{
    std::vector<int> order;
    for (auto& type : CreateMixerTypes())
        order.push_back (type->GetMixerType());

    // The position counts here, not the id: 2 stands behind 12, and 16 comes before 15.
    const std::vector<int> known{ 0, 1, 4, 5, 6, 9, 10, 11, 12, 2, 7, 8, 16, 15, 13, 14 };
    // Has to stop the test, since resize would fill a shorter list up with zeros.
    ASSERT_GE (order.size(), known.size());
    order.resize (known.size()); // new ones come behind them
    EXPECT_EQ (order, known);
}

TEST (Models, ListAsManyDriverChannelsAsTheirDriverHas)
{
    struct Expected
    {
        int typeId, masterInputs, slaveInputs, masterOutputs, slaveOutputs;
    };
    // A slave lists six inputs fewer than a master in each row, and 2, 4 or 8 outputs fewer: model
    // 7 goes from 24 and 20 to 18 and 16. The same numbers hold at both rates, so the tables do
    // not shrink at 192 kHz.
    const Expected models[] = { { 0, 32, 26, 46, 38 },  { 1, 32, 26, 52, 44 },  { 2, 22, 16, 20, 16 },
                                { 4, 32, 26, 52, 44 },  { 5, 32, 26, 50, 42 },  { 6, 32, 26, 52, 44 },
                                { 7, 24, 18, 20, 16 },  { 8, 10, 4, 12, 10 },   { 9, 32, 26, 50, 42 },
                                { 10, 34, 28, 52, 44 }, { 11, 34, 28, 52, 44 }, { 12, 34, 28, 52, 44 },
                                { 13, 24, 18, 20, 16 }, { 14, 30, 24, 44, 36 }, { 15, 10, 4, 12, 10 },
                                { 16, 10, 4, 12, 10 } };
    const Models types;
    for (const auto& m : models)
        for (const unsigned rate : { 48000u, 192000u })
        {
            SCOPED_TRACE ("type " + std::to_string (m.typeId) + " at " + std::to_string (rate));
            EXPECT_EQ (countRows (types[m.typeId], rate, 0, kZTK2Input), m.masterInputs);
            EXPECT_EQ (countRows (types[m.typeId], rate, 1, kZTK2Input), m.slaveInputs);
            EXPECT_EQ (countRows (types[m.typeId], rate, 0, kZTK2Output), m.masterOutputs);
            EXPECT_EQ (countRows (types[m.typeId], rate, 1, kZTK2Output), m.slaveOutputs);
        }
}

TEST (Models, SwitchTheirRouteTablesAt176kHzAndByPlaceInTheChain)
{
    const Models types;
    const auto& type = types[0];
    // 176000 is the first rate that uses the high table; 175999 still belongs to the low and
    // middle one.
    EXPECT_EQ (type.GetCurrentRouteTableIndex (175999, 0, kZTK2Input), kInputLoMidMaster);
    EXPECT_EQ (type.GetCurrentRouteTableIndex (176000, 0, kZTK2Input), kInputHiMaster);
    // Only order 0 is the master. The -1 turns into the largest unsigned value and counts as a
    // slave, as does 3.
    EXPECT_EQ (type.GetCurrentRouteTableIndex (48000, static_cast<unsigned> (-1), kZTK2Output),
               kOutputLoMidSlave);
    EXPECT_EQ (type.GetCurrentRouteTableIndex (192000, 3, kZTK2Output), kOutputHiSlave);
}

TEST (Models, ReachFullLevelAtTheEndOfTheMonitorKnob)
{
    for (auto& type : CreateMixerTypes())
    {
        SCOPED_TRACE (type->GetMixerName());
        const float* table = nullptr;
        const int steps = type->GetCRPGATaperTodBTable (&table);
        EXPECT_EQ (steps, type->LEDSteps());
        // The table has one entry more than it has steps, from index 0 to index steps inclusive,
        // hence the + 1 for the end of the range.
        EXPECT_TRUE (std::is_sorted (table, table + steps + 1));
        EXPECT_EQ (table[0], -96.0f);
        EXPECT_EQ (table[steps], 0.0f);
    }
}

TEST (Models, AddTheirOwnLatency)
{
    struct Expected
    {
        std::vector<int> typeIds;
        int latencies[6]; ///< input and output at 48, 96 and 192 kHz
    };
    // Models in the same braces share one set of latencies.
    const Expected models[] = {
        { { 0, 1 }, { 284, 14, 284, 10, 345, 10 } },      { { 2 }, { 284, 20, 284, 16, 345, 16 } },
        { { 4, 5 }, { 284, 12, 284, 12, 345, 13 } },      { { 6 }, { 284, 43, 284, 15, 345, 15 } },
        { { 7 }, { 277, 17, 277, 17, 344, 17 } },         { { 8, 16 }, { 288, 19, 288, 19, 349, 19 } },
        { { 9, 10, 11 }, { 284, 41, 284, 13, 345, 18 } }, { { 12 }, { 284, 11, 284, 10, 345, 15 } },
        { { 13, 15 }, { 309, 17, 281, 17, 347, 17 } },    { { 14 }, { 303, 17, 275, 17, 341, 17 } }
    };

    const Models types;
    for (const auto& m : models)
        for (const int typeId : m.typeIds)
            for (const int i : { 0, 1, 2 })
            {
                SCOPED_TRACE ("type " + std::to_string (typeId) + ", rate " + std::to_string (i));
                int input = 0, output = 0;
                // Shifting 48000 by 0, 1 and 2 gives 48, 96 and 192 kHz. The same i picks the pair
                // at 2 * i and 2 * i + 1: for model 0 and i = 2 these are entries 4 and 5, so 345
                // for input and 10 for output.
                types[typeId].GetAsioLatencyForDelayComp (200, 48000u << i, &input, &output);
                EXPECT_EQ (input, m.latencies[2 * i]);
                EXPECT_EQ (output, m.latencies[2 * i + 1]);
            }
}

TEST (Models, TranslatePreampImpedances)
{
    struct Case
    {
        int typeId, impedance, code;
    };
    const Models types;
    // The code depends on the model as well as on the impedance: 1700 is 8 on model 1 but 1 on
    // model 0. A negative impedance still yields a code, 7 on model 13.
    for (const auto& c : { Case{ 0, 0, 15 },
                           { 1, 0, 7 },
                           { 7, 4, 0 },
                           { 4, 224, 15 },
                           { 9, 224, 7 },
                           { 1, 1700, 8 },
                           { 0, 1700, 1 },
                           { 13, -5, 7 },
                           { 2, 5800, 0 },
                           { 12, 5800, 0 } })
        EXPECT_EQ (types[c.typeId].ConvertImpedanceToHWCode (c.impedance), c.code)
            << c.typeId << " " << c.impedance;
}

TEST (Models, HaveADspPortForEachDiskChannel)
{
    struct Case
    {
        int typeId;
        unsigned channel;
        int port;
    };
    const Models types;
    // Channels count from 0, and one beyond the model's last port gives -1: model 4 has port 95
    // for channel 15 and none for 16.
    for (const auto& c : { Case{ 0, 8, 30 },
                           { 0, 10, -1 },
                           { 4, 15, 95 },
                           { 4, 16, -1 },
                           { 7, 7, 63 },
                           { 7, 10, -1 },
                           { 8, 4, 60 },
                           { 8, 6, -1 },
                           { 14, 15, 95 } })
        EXPECT_EQ (types[c.typeId].GetDSPSportIOForLLMDiskChannelNumber (c.channel), c.port)
            << c.typeId << " " << c.channel;
}

TEST (Models, TakeOverOnlyDevicesOfTheirOwnFamily)
{
    // The relation need not work both ways: 12 can become 1, but 1 can become only 6. No model
    // lists itself, and one without an entry, such as 5, can become nothing else.
    const std::map<int, std::set<int>> families = { { 0, { 4 } },      { 4, { 0 } },     { 1, { 6 } },
                                                    { 6, { 1 } },      { 12, { 1 } },    { 2, { 7, 13 } },
                                                    { 7, { 2, 13 } },  { 13, { 2, 7 } }, { 8, { 15, 16 } },
                                                    { 15, { 8, 16 } }, { 16, { 8, 15 } } };
    for (auto& type : CreateMixerTypes())
        for (int other = -1; other <= 17; ++other)
        {
            const auto family = families.find (type->GetMixerType());
            EXPECT_EQ (type->CanBeConvertedTo (other),
                       family != families.end() && family->second.count (other) == 1)
                << type->GetMixerType() << " " << other;
        }
}

TEST (Models, DescribeTheMadiInterfaceWithoutRegisteringIt)
{
    const MixerTypeVesk vesk;
    // Starts at 1 so that the 0 expected in aux1 shows that the call wrote it.
    int aux1 = 1, aux2 = 1;
    EXPECT_TRUE (vesk.SupportsDevice (16));
    EXPECT_EQ (countRows (vesk, 48000, 0, kZTK2Output), 16);
    EXPECT_EQ (vesk.AuxAvailable (48000, &aux1, &aux2), 0);
    EXPECT_EQ (aux1, 0);
    EXPECT_EQ (vesk.SupportsAltMon (nullptr), 0);

    // No listed model may claim the interface's device number, or a lookup by device would end at
    // the wrong model.
    for (auto& type : CreateMixerTypes())
        EXPECT_FALSE (type->SupportsDevice (16)) << type->GetMixerName();
}
