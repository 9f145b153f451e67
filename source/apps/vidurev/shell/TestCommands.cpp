#include "shell/TestCommands.h"

#include "engine/channels/CMxInput.h"
#include "engine/channels/IOTypes.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/root/DMixer.h"
#include "engine/services/IdentifyDevice.h"
#include "shell/TestReport.h"

using namespace DMixer;

namespace
{
constexpr float off = -144.0f;
constexpr int spdifInput = 8;

template <typename Value>
struct Word
{
    const char* word;
    Value value;
};

/** The value that stands beside the word, whatever its case, or null. */
template <typename Value, size_t size>
const Value* LookUp (const Word<Value> (&table)[size], const juce::String& word)
{
    for (const auto& row : table)
        if (word.equalsIgnoreCase (row.word))
            return &row.value;
    return nullptr;
}

//======================================================================================================================
/** The first mixer's channels, as the test program numbers them. */
class Bench
{
public:
    explicit Bench (CMxObject& testedMixer) : mixer (testedMixer) {}

    std::vector<CMxObject*> Inputs() const { return Children (kInput); }

    CMxObject* Input (int hardwareIndex) const
    {
        for (auto* input : Inputs())
            if (input->GetInt (kPropFWSynchIn) == hardwareIndex)
                return input;
        return nullptr;
    }

    CMxObject* AuxBus() const { return mixer.FindChild (kAuxBus, 0); }

    CMxObject* LineOutput (int hardwareIndex) const
    {
        for (auto* output : Children (kOutput))
            if (output->GetInt (kPropIOType) == kIOLine && output->GetInt (kPropSynchOut) == hardwareIndex)
                return output;
        return nullptr;
    }

    CMxObject* Monitor() const
    {
        const auto outputs = Children (kOutput);
        for (auto* output : outputs)
            if (output->GetInt (kPropIOType) == kIOMonitor)
                return output;
        return outputs.empty() ? nullptr : outputs.back();
    }

    std::vector<CMxObject*> Children (ObjectType type) const
    {
        std::vector<CMxObject*> children;
        for (int i = 0, end = mixer.NumChildrenOfType (type); i < end; ++i)
            if (auto* child = mixer.FindChild (type, (unsigned) i))
                children.push_back (child);
        return children;
    }

    CMxObject& mixer;
};

void SetLevels (CMxObject& object, std::initializer_list<Property> properties, float level)
{
    for (const auto property : properties)
        object.SetFloat (property, level);
}

void SetSwitches (CMxObject& object, std::initializer_list<Property> properties, bool on)
{
    for (const auto property : properties)
        object.SetBool (property, on);
}

//======================================================================================================================
bool SetClock (const juce::StringArray& tokens)
{
    constexpr Word<int> sources[] = { { "word", 1 }, { "spdif", 3 }, { "adat", 2 } };
    constexpr Word<int> rates[] = { { "44", 44100 }, { "48", 48000 },   { "88", 88200 },
                                    { "96", 96000 }, { "176", 176400 }, { "192", 192000 } };
    if (tokens.size() < 4)
        return false;
    const auto* source = LookUp (sources, tokens[2]);
    const auto* rate = LookUp (rates, tokens[3]);
    auto& root = *CMxMixerTree::get().GetRoot();
    root.SetInt (kPropClockSource, source != nullptr ? *source : 0);
    root.SetInt (kPropSampleRate, rate != nullptr ? *rate : 48000);
    return true;
}

/** Sends a pair of inputs, panned apart, to the digital output. */
bool ConnectToSpdif (const Bench& bench, const juce::StringArray& tokens)
{
    constexpr Word<int> pairs[] = { { "in1", 0 }, { "in3", 2 }, { "in5", 4 }, { "in7", 6 } };
    const auto* pair = LookUp (pairs, tokens[2]);
    if (pair == nullptr)
        return false;

    for (auto* input : bench.Inputs())
    {
        const int index = input->GetInt (kPropFWSynchIn);
        const bool inPair = index == *pair || index == *pair + 1;
        input->SetBool (kPropStereo, false);
        SetLevels (*input,
                   { kPropAux1SendLevel, kPropAux2SendLevel, kPropHP1SendLevel, kPropHP2SendLevel,
                     kPropHP3SendLevel, kPropHP4SendLevel },
                   off);
        if (inPair)
        {
            input->SetFloat (kPropCRPanPosition, index == *pair ? -1.0f : 1.0f);
            input->SetFloat (kPropFaderLevel, 0.0f);
        }
        input->SetBool (kPropMute, ! inPair);
        input->SetBool (kPropSolo, false);
        input->SetFloat (kPropGain, 0.0f);
        input->SetBool (kPropPad, false);
        if (auto* channel = dynamic_cast<CMxInput*> (input); channel != nullptr && channel->SupportsPreamp())
            SetSwitches (*input, { kProp48VEnable, kPropPhaseInvert, kPropLowCut }, false);
    }

    auto* monitor = bench.Monitor();
    if (monitor == nullptr)
        return false;
    monitor->SetBool (kPropCRToSPDIF, true);
    monitor->SetFloat (kPropCRMonitorLevel, 0.0f);
    return true;
}

/** What its left channel is told holds for both. */
bool IsSecondOfPair (CMxObject* input)
{
    auto* channel = dynamic_cast<CMxInput*> (input);
    return channel != nullptr && channel->IsLinkedRightChannel();
}

void MuteAllInputsBut (const Bench& bench, std::initializer_list<CMxObject*> kept)
{
    for (auto* input : bench.Inputs())
        if (std::find (kept.begin(), kept.end(), input) == kept.end() && ! IsSecondOfPair (input))
        {
            input->SetBool (kPropMute, true);
            input->SetFloat (kPropAux1SendLevel, off);
        }
}

void SetUpStereoInput (CMxObject& input, bool muted)
{
    input.SetBool (kPropStereo, true);
    input.SetBool (kPropMute, muted);
    input.SetBool (kPropSolo, false);
    input.SetFloat (kPropFaderLevel, 0.0f);
}

bool RouteThroughAux (const Bench& bench, CMxObject& input, int destination)
{
    auto* aux = bench.AuxBus();
    if (aux == nullptr)
        return false;
    input.SetFloat (kPropAux1SendLevel, 0.0f);
    aux->SetFloat (kPropFaderLevel, 0.0f);
    aux->SetInt (kPropOutputDestination, destination);
    return true;
}

/** Sends the digital input to a pair of outputs, the monitor or a headphone mix. */
bool ConnectFromSpdif (const Bench& bench, const juce::StringArray& tokens)
{
    constexpr Word<int> lineOutputs[] = { { "out1", 8 }, { "out3", 10 }, { "out5", 12 }, { "out7", 14 } };
    constexpr Word<bool> headphones[] = { { "HP1", true }, { "HP2", false } };

    const auto& target = tokens[2];
    const auto* destination = LookUp (lineOutputs, target);
    const auto* first = LookUp (headphones, target);
    const bool toMonitor = target.equalsIgnoreCase ("CR");
    auto* input = bench.Input (spdifInput);
    if (input == nullptr || (destination == nullptr && first == nullptr && ! toMonitor))
        return false;

    for (auto* each : bench.Inputs())
        SetLevels (*each, { kPropHP1SendLevel, kPropHP2SendLevel, kPropAux2SendLevel }, off);
    SetUpStereoInput (*input, false);
    input->SetBool (kPropPhaseInvert, false);

    if (destination != nullptr)
    {
        if (! RouteThroughAux (bench, *input, *destination))
            return false;
        for (auto* output : bench.Children (kOutput))
            if (output->GetInt (kPropIOType) == kIOLine)
                output->SetBool (kPropPad, false);
    }
    else if (first != nullptr)
    {
        auto* aux = bench.AuxBus();
        if (aux == nullptr)
            return false;
        input->SetFloat (kPropHP1SendLevel, *first ? 0.0f : off);
        input->SetFloat (kPropHP2SendLevel, *first ? off : 0.0f);
        SetLevels (*aux, { kPropHP1SendLevel, kPropHP2SendLevel }, off);
    }
    else
    {
        auto* monitor = bench.Monitor();
        if (monitor == nullptr)
            return false;
        monitor->SetBool (kPropMute, false);
        monitor->SetFloat (kPropCRMonitorLevel, 0.0f);
    }

    MuteAllInputsBut (bench, { input });
    return true;
}

/** Sends the digital input to a pair of optical outputs and hears a pair of optical inputs. */
bool ConnectFromAndToSpdif (const Bench& bench, const juce::StringArray& tokens)
{
    struct Pair
    {
        int input, destination;
    };
    constexpr Word<Pair> pairs[] = {
        { "adat1", { 12, 16 } }, { "adat3", { 14, 18 } }, { "adat5", { 20, 20 } }, { "adat7", { 22, 22 } }
    };
    const auto* pair = LookUp (pairs, tokens[2]);
    auto* spdif = bench.Input (spdifInput);
    auto* adat = pair != nullptr ? bench.Input (pair->input) : nullptr;
    if (spdif == nullptr || adat == nullptr)
        return false;

    for (auto* each : bench.Inputs())
        SetLevels (*each, { kPropHP1SendLevel, kPropHP2SendLevel, kPropAux2SendLevel }, off);

    SetUpStereoInput (*spdif, true);
    spdif->SetBool (kPropPhaseInvert, false);
    if (! RouteThroughAux (bench, *spdif, pair->destination))
        return false;

    SetUpStereoInput (*adat, false);
    adat->SetFloat (kPropAux1SendLevel, off);
    MuteAllInputsBut (bench, { spdif, adat });

    auto* monitor = bench.Monitor();
    if (monitor == nullptr)
        return false;
    monitor->SetBool (kPropCRToSPDIF, true);
    monitor->SetBool (kPropMute, false);
    monitor->SetFloat (kPropCRMonitorLevel, 0.0f);
    return true;
}

//======================================================================================================================
/** A parameter name ends in the number of its channel, counted from 1; the last one listed serves every
    other ending. */
CMxObject* NumberedInput (const Bench& bench, const juce::String& name, const char* parameter,
                          std::initializer_list<int> indices)
{
    int number = 1;
    for (const int index : indices)
        if (number == (int) indices.size() || name.equalsIgnoreCase (parameter + juce::String (number)))
            return bench.Input (index);
        else
            ++number;
    return nullptr;
}

CMxObject* ReferenceOutput (const Bench& bench, const juce::String& name)
{
    constexpr Word<int> outputs[] = { { "outref1", 8 },  { "outref2", 8 },  { "outref3", 10 },
                                      { "outref4", 10 }, { "outref5", 12 }, { "outref6", 12 } };
    const auto* index = LookUp (outputs, name);
    return bench.LineOutput (index != nullptr ? *index : 14);
}

bool SetOnOff (CMxObject* object, Property property, const juce::String& value, const char* on = "on")
{
    if (object != nullptr)
        object->SetBool (property, value.equalsIgnoreCase (on));
    return object != nullptr;
}

bool SetImpedance (CMxObject* input, const juce::String& ohms)
{
    for (int code = 0; input != nullptr && code < (int) std::size (TestReport::impedances); ++code)
        if (ohms.getIntValue() == TestReport::impedances[code])
        {
            input->SetInt (kPropImpedance, code);
            return true;
        }
    return false;
}

bool SetLevel (CMxObject* object, Property property, const juce::String& value)
{
    if (object != nullptr)
        object->SetFloat (property, value.getFloatValue());
    return object != nullptr;
}

bool SetParam (const Bench& bench, const juce::StringArray& tokens)
{
    if (tokens.size() < 4)
        return false;
    const auto& name = tokens[2];
    const auto& value = tokens[3];
    const auto input = [&] (const char* parameter) {
        return NumberedInput (bench, name, parameter, { 0, 1, 2, 3 });
    };

    // "outref1" also contains "out": the order counts.
    if (name.containsIgnoreCase ("outref"))
    {
        auto* output = ReferenceOutput (bench, name);
        if (output != nullptr)
            output->SetBool (kPropPad, value != "+4");
        return output != nullptr;
    }
    if (name.equalsIgnoreCase ("outlevel"))
        return SetLevel (bench.Monitor(), kPropCRMonitorLevel, value);
    if (name.equalsIgnoreCase ("outmute"))
        return SetOnOff (&bench.mixer, kPropOutputsAttenuate, value);
    if (name.containsIgnoreCase ("out"))
        return false;
    if (name.containsIgnoreCase ("gain"))
        return SetLevel (input ("gain"), kPropGain, value);
    if (name.containsIgnoreCase ("pad"))
        return SetOnOff (
            NumberedInput (bench, name, "pad", { 0, 1, 2, 3, 4, 5, 6, 7, 12, 13, 14, 15, 20, 21, 22, 23 }),
            kPropPad, value);
    if (name.containsIgnoreCase ("impedance"))
        return SetImpedance (input ("impedance"), value);
    if (name.containsIgnoreCase ("lowcut"))
        return SetOnOff (input ("lowcut"), kPropLowCut, value);
    if (name.containsIgnoreCase ("phantom"))
        return SetOnOff (input ("phantom"), kProp48VEnable, value);
    if (name.containsIgnoreCase ("micline"))
        return SetOnOff (input ("micline"), kPropIOType, value, "line");
    return false;
}

bool SetLEDMode (const Bench& bench, const juce::StringArray& tokens)
{
    return GetDeviceIdentifier()->Test (bench.mixer.GetInt64 (kPropDeviceHwID), tokens[2].getIntValue())
           == kZTK2OK;
}

bool GetParams (const Bench& bench, const juce::StringArray& tokens)
{
    const bool clockOnly = tokens[2].equalsIgnoreCase ("GetClockLockState");
    const auto path = tokens[clockOnly ? 3 : 2].unquoted();
    if (! juce::File::isAbsolutePath (path))
        return false;

    juce::String report;
    const bool complete = clockOnly ? TestReport::WriteClockLock (report)
                                    : TestReport::WriteParameters (bench.mixer, bench.Monitor(), report);
    return juce::File (path).replaceWithText (report, false, false, "\n") && complete;
}
} // namespace

bool HandleTestProgramCommand (const juce::StringArray& tokens)
{
    auto* root = CMxMixerTree::get().GetRoot();
    auto* mixer = root != nullptr ? root->FindChild (kMixer, 0) : nullptr;
    if (mixer == nullptr || tokens.size() < 3)
        return false;

    const Bench bench (*mixer);
    using Command = bool (*) (const Bench&, const juce::StringArray&);
    constexpr Word<Command> commands[] = {
        { "Clock", [] (const Bench&, const juce::StringArray& t) { return SetClock (t); } },
        { "ConnectToSpdif", ConnectToSpdif },
        { "ConnectFromSpdif", ConnectFromSpdif },
        { "ConnectFromAndToSpdif", ConnectFromAndToSpdif },
        { "SetParam", SetParam },
        { "SetLEDMode", SetLEDMode },
        { "GetParams", GetParams },
    };
    const auto* command = LookUp (commands, tokens[1]);
    return command != nullptr && (*command) (bench, tokens);
}
