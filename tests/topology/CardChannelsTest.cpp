// What the engine asks a unit for is what its card has. Any other row is silence in a take, or a program that nobody hears.

#include "driver/card/CardFactors.h"
#include "engine/buses/CMxIORoutes.h"
#include "engine/topology/MixerTypeBase.h"
#include "mixer/TestEngine.h"

using namespace DMixer;

namespace
{
/** Where a mixer has what its driver channels are named after. */
class Places
{
public:
    // Sorts the synch inputs of the mixer's strips by kind, in the order of the strips. A route's
    // index is later used as the position in its kind's list, so that order matters. The topology
    // is kept by reference, and the mixer must outlive this object.
    explicit Places (CMxMixer& mixer) : model (*mixer.GetTopology())
    {
        for (int i = 0; i < mixer.NumChildrenOfType (kInput); ++i)
        {
            auto& input = TestEngine::Input (mixer, unsigned (i));
            inputs[kindOf (input.GetIOType())].push_back (uint32_t (input.GetInt (kPropFWSynchIn)));
        }
    }

    CardSignal find (ZTK2AudioDirection direction, IOType type, uint32_t index) const
    {
        // Cue and aux buses are listed by the first channel of each stereo pair: index 5 is the
        // right side, 1, of pair 2.
        const uint32_t pair = index / 2, side = index % 2;
        switch (type)
        {
            case kIODisk:
                return CardSignal::none();
            case kIOMonitor:
                return CardSignal::output (index);
            case kIOCue:
                return CardSignal::output (CardBuses::cueOutputs[pair] + side);
            case kIOAux:
                return CardSignal::input (CardBuses::auxReturns[pair] + side);
            case kIOTalkbackMic: // the unused input beside it belongs to no strip
                return CardSignal::input (inputs.at (type).front() + index);
            default:
                // Virtual channels are looked up among the inputs in both directions. The at()
                // calls throw for a kind or an index that the mixer doesn't have, which fails the
                // test instead of reading past a list. Outputs come from the topology, which
                // counts from 1.
                return direction == kZTK2Input || type == kIOVirtual
                           ? CardSignal::input (inputs.at (kindOf (type)).at (index))
                           : CardSignal::output (
                               uint32_t (model.SynchOutForChannelTypeAndIndex (type, index + 1)));
        }
    }

private:
    /** Analog inputs are counted together, whatever their sockets take. */
    static IOType kindOf (int type)
    {
        // Used both for filling the lists and for looking things up, so the keys agree: a line
        // input and a microphone input share one list and one count.
        return type == kIOLine || type == kIOMicLineHiZ ? kIOMic
               : type == kIOAesEbu                      ? kIODigital
                                                        : IOType (type);
    }

    const MixerTypeBase& model;
    std::map<IOType, std::vector<uint32_t>> inputs;
};
} // namespace

class CardChannels : public TestEngine
{
};

TEST_F (CardChannels, AreThoseThatTheEngineAsksFor)
{
    // Counts the models really compared, since a lookup that found no card at all would otherwise
    // let the test pass without checking anything.
    int numCards = 0;
    for (const auto& model : ZTK2Models::models)
    {
        const auto* const card = CardModel::find (model.type);
        if (card == nullptr)
            continue;
        ++numCards;
        auto& mixer = AddMixer (model.mixerTypeId);
        const Places places (mixer);
        for (const auto direction : { kZTK2Input, kZTK2Output })
            for (const unsigned rate : { 44100u, 192000u })
                for (const unsigned order : { 0u, 1u })
                {
                    SCOPED_TRACE (juce::String (model.name) + ", " + juce::String (rate) + " Hz, unit "
                                  + juce::String (order));
                    CardSettings settings;
                    settings.sampleRate = rate;
                    // Built anew for each rate, because which signals are silent can depend on it.
                    const CardFactors factors (*card, settings);
                    const auto& channels =
                        direction == kZTK2Input ? card->inputChannels : card->outputChannels;

                    int numRows = 0;
                    const auto* rows =
                        mixer.GetTopology()->GetCurrentRouteTable (rate, order, direction, &numRows);
                    // Only the first unit must use exactly as many rows as the card has channels.
                    // The rows of the second are still checked one by one below.
                    if (order == 0)
                        EXPECT_EQ (channels.size(), size_t (numRows));
                    for (const auto* row = rows; row != rows + numRows; ++row)
                    {
                        SCOPED_TRACE (row->name);
                        // The channel type sits above the low byte and the index, counted from 1,
                        // within it: type 3 with index 4 gives 3 * 256 + 5 = 773.
                        const int id = CMxIORoutes::ZTChanTypeFromIOType (row->type) << 8 | (row->index + 1);
                        const auto found = std::find_if (channels.begin(), channels.end(),
                                                         [id] (auto& channel) { return channel.id == id; });
                        if (found == channels.end())
                        {
                            // Doesn't end the test, so one run lists all missing channels. The row
                            // has to be skipped, as there is no channel to look into.
                            ADD_FAILURE() << "the card has no such channel";
                            continue;
                        }
                        const auto place = places.find (direction, row->type, uint32_t (row->index));
                        EXPECT_EQ (found->signal.index, place.index) << "it is at another place";
                        // The place must exist before its index is used in the table of silent
                        // signals. Rows that are inactive at this rate may be silent.
                        if (row->active && place.exists())
                            EXPECT_FALSE (factors.silent[place.index]) << "it has no sound at this rate";
                    }
                }
    }
    // A model added with a card, or one that loses its card, has to be reflected here.
    EXPECT_EQ (numCards, 6);
}
