// The driver channels of a model: which of its route tables holds, and what the rows in it say.

#include "engine/topology/MixerTypeBase.h"

#include "engine/channels/CMxInput.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"

#include <algorithm>

using namespace DMixer;

namespace
{

// The comparison is at or above, so 176400 and 192000 use the Hi tables, while 48000 and 96000
// share the LoMid ones.
constexpr unsigned kHighRate = 176000; ///< from here on the Hi tables hold

/** The mixer's input with this 1-based number among those of its type, or null. */
CMxObject* findInputOfType (CMxMixer& mixer, IOType type, unsigned channel)
{
    // seen goes up only on inputs of the wanted type, since the && stops before the increment on
    // others. Number 3 is thus the third match in child order, and 0 finds nothing.
    unsigned seen = 0;
    for (int i = 0; i < mixer.NumChildrenOfType (kInput); ++i)
    {
        auto* input = mixer.FindChild (kInput, static_cast<unsigned> (i));
        if (input != nullptr && input->GetInt (kPropIOType) == type && ++seen == channel)
            return input;
    }
    return nullptr;
}

// Null means that no input has this channel, which carriesAudio takes as having no left partner.
// Of several inputs on one channel the first child wins.
CMxObject* findInputOnHardwareChannel (CMxMixer& mixer, int hardwareChannel)
{
    for (int i = 0; i < mixer.NumChildrenOfType (kInput); ++i)
    {
        auto* input = mixer.FindChild (kInput, static_cast<unsigned> (i));
        if (input != nullptr && input->GetInt (kPropFWSynchIn) == hardwareChannel)
            return input;
    }
    return nullptr;
}

/** A right channel that is linked works as long as its left one does. */
bool carriesAudio (CMxMixer& mixer, CMxObject& input)
{
    if (input.GetBool (kPropActive))
        return true;

    // Pairs start on even hardware channels. Channel 5 looks for its left partner on 4, while
    // channel 4 is a left one itself and depends on its own active flag alone.
    const int hardwareChannel = input.GetInt (kPropFWSynchIn);
    auto* left = hardwareChannel % 2 != 0 ? findInputOnHardwareChannel (mixer, hardwareChannel - 1) : nullptr;
    return left != nullptr && left->GetBool (kPropStereo) && left->GetBool (kPropActive);
}

} // namespace

// Adds offsets to the direction's first table, so the enumerators have to stay in the order Hi
// master, Hi slave, LoMid master, LoMid slave. An input at 48000 on a unit of order 1 gives
// kInputHiMaster + 2 + 1, the LoMid slave table.
int MixerTypeBase::GetCurrentRouteTableIndex (unsigned rate, unsigned multiUnitOrder,
                                              ZTK2AudioDirection direction) const
{
    return (direction == kZTK2Input ? kInputHiMaster : kOutputHiMaster) + (rate >= kHighRate ? 0 : 2)
           + (multiUnitOrder == 0 ? 0 : 1);
}

// The pointer leads into the model's own table and holds only until that table is resized. Callers
// must stay below rowCount, since an empty table may give a null pointer.
const MixerTypeBase::IORouteInfo* MixerTypeBase::GetCurrentRouteTable (unsigned rate, unsigned multiUnitOrder,
                                                                       ZTK2AudioDirection direction,
                                                                       int* rowCount) const
{
    int index = GetCurrentRouteTableIndex (rate, multiUnitOrder, direction);

    // With two or more units online, the first unit's outputs come from a table of their own if
    // the model has one. The Hi variant alone is tested for both rate ranges, so a model has to
    // fill both or neither.
    const bool isFirstUnitOutput = direction != kZTK2Input && multiUnitOrder == 0;
    if (isFirstUnitOutput && ! GetRouteTable (kOutputHiMasterMultiUnit).empty() && CountOnlineUnits() >= 2)
        index = rate >= kHighRate ? kOutputHiMasterMultiUnit : kOutputLoMidMasterMultiUnit;

    const auto& table = GetRouteTable (index);
    *rowCount = static_cast<int> (table.size());
    return table.data();
}

Status MixerTypeBase::GetDefaultASIOChannelInfo (CMxMixer* mixer, ZTK2AudioDirection direction,
                                                 unsigned index, Property property, PropValue& value) const
{
    // Answers for an index past the last row, so that the caller gets an unassigned, inactive
    // channel instead of a read beyond the table.
    static const IORouteInfo beyondTable{ "N/A", kIOUnassigned, 0, false };

    if (mixer == nullptr)
        return kStatusStopRestoring;

    const auto rate = GetSampleRate (mixer);
    const auto order = static_cast<unsigned> (mixer->GetInt (kPropMultiUnitOrder));
    int rowCount = 0;
    const auto* table = GetCurrentRouteTable (rate, order, direction, &rowCount);
    const auto& row = index < static_cast<unsigned> (rowCount) ? table[index] : beyondTable;

    switch (property)
    {
        case kPropName:
        {
            // The prefix tells units apart and is added just when two or more are online. Without
            // a root the plain row name is used.
            auto* root = CountOnlineUnits() >= 2 ? GetRoot() : nullptr;
            value.SetString (root != nullptr ? root->IORouteNameAddPrefix (row.name, mixer, true) : row.name);
            return kStatusOk;
        }
        case kPropIOType:
            value.SetInt (row.type);
            return kStatusOk;
        case kPropDriverRouteChanIndex:
            // Rows count from 0 and this property from 1, so row index 7 is reported as 8.
            value.SetInt (row.index + 1);
            return kStatusOk;
        case kPropActive:
        {
            const auto tableIndex =
                static_cast<unsigned> (GetCurrentRouteTableIndex (rate, order, direction));
            value.SetBool (row.active && IsChannelActiveForIORoute (mixer, index, tableIndex));
            return kStatusOk;
        }
        default:
            return kStatusUnknownProperty;
    }
}

// channel counts from 1, the rows from 0. The checks run in order: talkback master, surround,
// table row and optical mode, then the input object for inputs, or sync out, spans and cue buses
// for outputs.
bool MixerTypeBase::GetIOIsActive (CMxMixer* mixer, ZTK2AudioDirection direction, IOType type,
                                   unsigned channel) const
{
    if (mixer == nullptr || (type == kIOTalkbackMic && ! IsTalkbackMaster (mixer)))
        return false;

    const unsigned index = channel - 1;
    // This comes before the table lookup, so an output that carries surround is active whatever
    // its row or its sync out says.
    if (IOIsInUseBySurround (mixer, direction, type, index))
        return true;

    int rowCount = 0;
    const auto* table = GetCurrentRouteTable (GetSampleRate (mixer),
                                              static_cast<unsigned> (mixer->GetInt (kPropMultiUnitOrder)),
                                              direction, &rowCount);
    const auto* end = table + rowCount;
    const auto* row = std::find_if (table, end,
                                    [type, index] (const IORouteInfo& r)
                                    { return r.type == type && static_cast<unsigned> (r.index) == index; });
    const bool isOutput = direction != kZTK2Input;
    if (row == end || ! row->active || ! IsChannelShownForIORoute (mixer, type, channel, isOutput, false))
        return false;

    if (! isOutput)
    {
        // An input the mixer has no object for counts as active, as there is no flag to ask.
        auto* input = findInputOfType (*mixer, type, channel);
        return input == nullptr || carriesAudio (*mixer, *input);
    }

    const int syncOut = SynchOutForChannelTypeAndIndex (type, channel);
    if (syncOut != -1)
        return mixer->IsSyncOutEnabled (syncOut, -1, false, false, nullptr);

    // Spanned DSPs take virtual channels away. A difference below zero admits them all.
    if (type == kIOVirtual)
        return index < static_cast<unsigned> (2 * mixer->GetInt (kPropDefaultSpans)
                                              - mixer->GetInt (kPropMaxSpans));

    // Cue channels that get this far have no jack. Two channels share a bus: channel 5 has index
    // 4, so pair 2, and needs at least three cue buses. Other types are active here.
    return type != kIOCue || static_cast<int> (index / 2) < mixer->GetInt (kPropCueBusCount);
}

// An index past the table has no type that the optical mode could drop, so it gives true. Tables
// from kOutputHiMaster on are taken as outputs, which requires the input tables to be numbered
// below it.
bool MixerTypeBase::IsChannelActiveForIORoute (CMxMixer* mixer, unsigned index, unsigned tableIndex) const
{
    const auto& table = GetRouteTable (static_cast<int> (tableIndex));
    return index >= table.size()
           || ! IsDroppedByOpticalMode (mixer, table[index].type, tableIndex >= kOutputHiMaster);
}

bool MixerTypeBase::IsChannelShownForIORoute (CMxMixer* mixer, IOType type, unsigned channel, bool isOutput,
                                              bool forDriverList) const
{
    if (IsDroppedByOpticalMode (mixer, type, isOutput))
        return false;

    // With virtualChannels at 0 the model sets no limit here, and the channel is shown.
    if (type == kIOVirtual && m_model.virtualChannels > 0)
        return channel <= static_cast<unsigned> (m_model.virtualChannels);

    // Such a model shows four ADAT channels at the middle rates: channel 5 is hidden at 96000 but
    // passes this test at 48000 and 192000. A driver list skips the test, so its channels don't
    // depend on the rate here.
    if (type == kIOAdat && channel > 4 && m_model.halvesAdatAtMidRates && ! forDriverList)
    {
        const auto rate = GetSampleRate (mixer);
        return rate <= 50000 || rate >= 150000;
    }
    return true;
}

bool MixerTypeBase::GetCustomDefaultRouteName (CMxMixer*, unsigned, ZTK2AudioDirection, juce::String&) const
{
    return false;
}

int MixerTypeBase::SynchOutForChannelTypeAndIndex (IOType type, unsigned channel) const
{
    const int number = static_cast<int> (channel);
    switch (type)
    {
        case kIOMic:
        case kIOLine:
        case kIOMadi:
        case kIOMicLineHiZ:
            return number + 7;
        case kIODigital:
        case kIOAesEbu:
            return number + 5;
        case kIOAdat:
            return number + 15;
        case kIOCue:
        {
            // Both channels of a pair share one jack: channels 3 and 4 both give pair 1. A pair
            // beyond the list gives -1.
            const auto pair = (channel - 1) / 2;
            return pair < m_model.cueJacks.size() ? m_model.cueJacks[pair] : -1;
        }
        default:
            return -1;
    }
}

//======================================================================================================================
bool MixerTypeBase::IsDroppedByOpticalMode (CMxMixer* mixer, IOType type, bool isOutput) const
{
    if (m_model.opticalPort == MixerModel::noOpticalPort || (type != kIOAdat && type != kIODigital))
        return false;

    const int mode = GetOpticalMode (mixer, isOutput);
    return (mode == kOpticalSPDIF && type == kIOAdat) || (mode == kOpticalADAT && type == kIODigital);
}

// Works on the counts in place. They are unsigned and would wrap around if the dropped channels
// were not already counted in them.
void MixerTypeBase::SubtractDroppedChannels (CMxMixer* mixer, unsigned& inputs, unsigned& outputs) const
{
    // The tables list the S/PDIF pair and the eight ADAT channels, of which a port carries one kind.
    if (m_model.opticalPort != MixerModel::noOpticalPort)
        inputs -= GetOpticalMode (mixer, false) == kOpticalADAT ? 2 : 8;
    // Outputs lose channels only when each direction has its own mode. With ADAT in force 18
    // outputs become 16, otherwise 10.
    if (m_model.opticalPort == MixerModel::opticalModePerDirection)
        outputs -= GetOpticalMode (mixer, true) == kOpticalADAT ? 2 : 8;
}

// Counts all rows of the LoMid tables, inactive ones included, whatever the current rate is.
void MixerTypeBase::ASIOChannelCountMaster (unsigned* inputs, unsigned* outputs) const
{
    *inputs = static_cast<unsigned> (GetRouteTable (kInputLoMidMaster).size());
    *outputs = static_cast<unsigned> (GetRouteTable (kOutputLoMidMaster).size());
}

void MixerTypeBase::ASIOChannelCountExpander (unsigned* inputs, unsigned* outputs) const
{
    *inputs = static_cast<unsigned> (GetRouteTable (kInputLoMidSlave).size());
    *outputs = static_cast<unsigned> (GetRouteTable (kOutputLoMidSlave).size());
}

// The full counts must be written first, since the subtraction starts from the values it finds
// there.
void MixerTypeBase::CurrentModeASIOChannelCountMaster (CMxMixer* mixer, unsigned* inputs,
                                                       unsigned* outputs) const
{
    ASIOChannelCountMaster (inputs, outputs);
    SubtractDroppedChannels (mixer, *inputs, *outputs);
}

void MixerTypeBase::CurrentModeASIOChannelCountExpander (CMxMixer* mixer, unsigned* inputs,
                                                         unsigned* outputs) const
{
    ASIOChannelCountExpander (inputs, outputs);
    SubtractDroppedChannels (mixer, *inputs, *outputs);
}
