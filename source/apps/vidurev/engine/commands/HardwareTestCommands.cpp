#include "engine/channels/CMxInput.h"
#include "engine/channels/IOTypes.h"
#include "engine/channels/TypedChildren.h"
#include "engine/commands/PostCommandFamilies.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/root/DMixer.h"
#include "engine/services/IdentifyDevice.h"

#include <optional>

namespace
{
constexpr auto failed = DMixer::kStatusUnknownProperty;
constexpr float silent = -144.0f;

/** The hardware channel of the digital inputs. */
constexpr int digitalInput = 8;

struct Keyword
{
    const char* word;
    int value;
};

bool hasWord (const juce::String& text, const juce::String& word)
{
    return text.containsWholeWordIgnoreCase (word);
}

template <size_t size>
std::optional<int> findKeyword (const juce::String& text, const Keyword (&keywords)[size])
{
    for (const auto& keyword : keywords)
        if (hasWord (text, keyword.word))
            return keyword.value;
    return {};
}

int channelOf (CMxBase& object)
{
    return object.GetInt (object.GetType() == kInput ? kPropFWSynchIn : kPropSynchOut);
}
int kindOf (CMxBase& object) { return object.GetInt (kPropIOType); }

/** Null when the mixer has no outputs. */
CMxBase* monitorOutput (CMxBase& mixer)
{
    for (auto* output : mixer.ChildrenOfType (kOutput))
        if (kindOf (*output) == DMixer::kIOMonitor)
            return output;
    return mixer.ChildrenOfType (kOutput).getLast();
}

void setLevels (CMxBase* object, std::initializer_list<DMixer::Property> properties, float dB)
{
    if (object != nullptr)
        for (const auto property : properties)
            object->SetFloat (property, dB);
}

void setSwitches (CMxBase* object, std::initializer_list<DMixer::Property> properties, bool on)
{
    if (object != nullptr)
        for (const auto property : properties)
            object->SetBool (property, on);
}

void setDestination (CMxBase* object, int output)
{
    if (object != nullptr)
        object->SetInt (kPropOutputDestination, output);
}

//======================================================================================================================
/** A test station's command for one unit. */
class HardwareTest : public CMxPostCommand
{
public:
    explicit HardwareTest (const juce::String& name) : CMxPostCommand (name, { { "path", "<path>" } }) {}

    DMixer::Status execute (juce::var& in, juce::var& out) override
    {
        auto* mixer = isObject (in) ? dynamic_cast<CMxMixer*> (findObject (in, "path")) : nullptr;
        return mixer != nullptr ? run (*mixer, in, out) : failed;
    }

protected:
    virtual DMixer::Status run (CMxMixer&, const juce::var& in, juce::var& out) = 0;
};

/** Lights the front panel in a given pattern. */
class CMxLEDTest : public HardwareTest
{
public:
    CMxLEDTest() : HardwareTest ("Ledtest") {}

    DMixer::Status execute (juce::var& in, juce::var& out) override
    {
        auto* object = isObject (in) ? findObject (in, "path") : nullptr;
        if (object == nullptr)
            return failed;
        return dynamic_cast<CMxMixer*> (object) != nullptr ? HardwareTest::execute (in, out)
                                                           : DMixer::kStatusOk;
    }

protected:
    DMixer::Status run (CMxMixer& mixer, const juce::var& in, juce::var&) override
    {
        DMixer::GetDeviceIdentifier()->Test (mixer.GetInt64 (kPropDeviceHwID),
                                             in["mode"].toString().getIntValue());
        return DMixer::kStatusOk;
    }
};

//======================================================================================================================
/** An analog input pair to the S/PDIF output. */
class CMxConnectToSpdifTest : public HardwareTest
{
public:
    CMxConnectToSpdifTest() : HardwareTest ("Connecttospdiftest") {}

protected:
    DMixer::Status run (CMxMixer& mixer, const juce::var& in, juce::var&) override
    {
        static constexpr Keyword pairs[] = { { "in1", 0 },  { "in3", 2 },   { "in5", 4 },   { "in7", 6 },
                                             { "in9", 12 }, { "in11", 14 }, { "in13", 20 }, { "in15", 22 } };
        const auto left = findKeyword (in["input"].toString(), pairs);
        if (! left)
            return failed;

        for (auto* input : mixer.ChildrenOfType (kInput))
            prepare (*input, channelOf (*input), *left);

        auto* monitor = monitorOutput (mixer);
        setSwitches (monitor, { kPropCRToSPDIF }, true);
        setLevels (monitor, { kPropCRMonitorLevel }, 0);
        return DMixer::kStatusOk;
    }

private:
    static void prepare (CMxBase& input, int channel, int left)
    {
        const bool isTested = channel == left || channel == left + 1;

        setSwitches (&input, { kPropStereo }, false);
        setLevels (&input, { kPropAux1SendLevel, kPropAux2SendLevel, kPropHP1SendLevel, kPropHP2SendLevel },
                   silent);
        if (isTested)
        {
            input.SetFloat (kPropCRPanPosition, channel == left ? -1.0f : 1.0f);
            input.SetFloat (kPropFaderLevel, 0);
        }
        setSwitches (&input, { kPropMute }, ! isTested);
        setSwitches (&input, { kPropSolo }, false);
        setLevels (&input, { kPropGain }, 0);
        setSwitches (&input, { kPropPad }, false);
        if (channel >= 0 && channel <= 3)
            setSwitches (&input, { kProp48VEnable, kPropPhaseInvert, kPropLowCut }, false);
    }
};

//======================================================================================================================
/** The digital input to an output of choice. */
class DigitalInputTest : public HardwareTest
{
public:
    using HardwareTest::HardwareTest;

protected:
    /** The number of a line output or one of these. */
    enum Target
    {
        controlRoom = -1,
        headphones1 = -2,
        headphones2 = -3
    };

    virtual std::optional<int> findTarget (const juce::String& text) const = 0;
    virtual void connectLineOutput (CMxMixer&, CMxBase& input, int output) const = 0;

    DMixer::Status run (CMxMixer& mixer, const juce::var& in, juce::var&) final
    {
        const auto target = findTarget (in["output"].toString());
        if (! target)
            return failed;

        for (auto* input : TypedChildren<CMxInput> (mixer, kInput))
        {
            if (input->IsLinkedRightChannel())
                continue; // the left one speaks for both
            setLevels (input, { kPropHP1SendLevel, kPropHP2SendLevel, kPropAux2SendLevel }, silent);
            if (channelOf (*input) == digitalInput)
            {
                setSwitches (input, { kPropStereo }, true);
                setSwitches (input, { kPropMute, kPropSolo }, false);
                setLevels (input, { kPropFaderLevel }, 0);
                setSwitches (input, { kPropPhaseInvert }, false);
                connect (mixer, *input, *target);
            }
            else
            {
                setSwitches (input, { kPropMute }, true);
                setLevels (input, { kPropAux1SendLevel }, silent);
            }
        }
        return DMixer::kStatusOk;
    }

private:
    void connect (CMxMixer& mixer, CMxBase& input, int target) const
    {
        if (target == controlRoom)
        {
            auto* monitor = monitorOutput (mixer);
            setSwitches (monitor, { kPropMute }, false);
            setLevels (monitor, { kPropCRMonitorLevel }, 0);
        }
        else if (target == headphones1 || target == headphones2)
        {
            setLevels (&input, { kPropHP1SendLevel }, target == headphones1 ? 0 : silent);
            setLevels (&input, { kPropHP2SendLevel }, target == headphones2 ? 0 : silent);
            setLevels (mixer.FindChild (kAuxBus, 0), { kPropHP1SendLevel }, silent);
        }
        else
        {
            connectLineOutput (mixer, input, target);
        }
    }
};

class CMxConnectFromSpdifTest : public DigitalInputTest
{
public:
    CMxConnectFromSpdifTest() : DigitalInputTest ("Connectfromspdiftest") {}

protected:
    std::optional<int> findTarget (const juce::String& text) const override
    {
        static constexpr Keyword outputs[] = { { "out1", 8 },         { "out3", 10 },
                                               { "out5", 12 },        { "out7", 14 },
                                               { "CR", controlRoom }, { "HP1", headphones1 },
                                               { "HP2", headphones2 } };
        return findKeyword (text, outputs);
    }

    void connectLineOutput (CMxMixer& mixer, CMxBase& input, int line) const override
    {
        setLevels (&input, { kPropAux1SendLevel }, 0);

        auto* aux = mixer.FindChild (kAuxBus, 0);
        setLevels (aux, { kPropFaderLevel }, 0);
        setDestination (aux, line);
        setLevels (aux, { kPropHP2SendLevel }, 0);

        for (auto* output : mixer.ChildrenOfType (kOutput))
        {
            if (kindOf (*output) == DMixer::kIOCue)
                output->SetInt (kPropMixInSource, 2);
            else if (kindOf (*output) == DMixer::kIOLine)
                output->SetBool (kPropPad, false);
        }
    }
};

class CMxConnectFromAesTest : public DigitalInputTest
{
public:
    CMxConnectFromAesTest() : DigitalInputTest ("Connectfromaestest") {}

protected:
    std::optional<int> findTarget (const juce::String& text) const override
    {
        static constexpr Keyword outputs[] = {
            { "out1", 8 },         { "out3", 10 },         { "out5", 12 },        { "out7", 14 },
            { "out9", 16 },        { "out11", 18 },        { "out13", 20 },       { "out15", 22 },
            { "CR", controlRoom }, { "HP1", headphones1 }, { "HP2", headphones2 }
        };
        return findKeyword (text, outputs);
    }

    void connectLineOutput (CMxMixer& mixer, CMxBase& input, int line) const override
    {
        setLevels (&input, { kPropAux1SendLevel }, silent);
        setLevels (&input, { kPropHP1SendLevel }, 0);

        auto* first = mixer.FindChild (kOutput, 0);
        setLevels (first, { kPropFaderLevel }, 0);
        setDestination (first, line);

        for (auto* output : mixer.ChildrenOfType (kOutput))
            if (kindOf (*output) == DMixer::kIOCue && channelOf (*output) == 2)
                setDestination (output, line);
    }
};

//======================================================================================================================
/** The S/PDIF input to an ADAT output and an ADAT input back to the monitor output. The S/PDIF signal
    takes the pre-fader aux send, so that its channel can be muted. */
class CMxConnectFromAndToSpdifTest : public HardwareTest
{
public:
    CMxConnectFromAndToSpdifTest() : HardwareTest ("Connectfromandtospdiftest") {}

    DMixer::Status execute (juce::var& in, juce::var& out) override
    {
        if (! isObject (in))
            return failed;
        return dynamic_cast<CMxMixer*> (findObject (in, "path")) != nullptr ? HardwareTest::execute (in, out)
                                                                            : DMixer::kStatusOk;
    }

protected:
    DMixer::Status run (CMxMixer& mixer, const juce::var& in, juce::var&) override
    {
        struct Loop
        {
            const char* word;
            int output;
            int input;
        };
        static constexpr Loop loops[] = {
            { "adat1", 16, 12 }, { "adat3", 18, 14 }, { "adat5", 20, 20 }, { "adat7", 22, 22 }
        };

        mixer.SetBool (kPropAux1SendPostFader, false);

        const auto text = in["input"].toString();
        const auto* loop =
            std::find_if (std::begin (loops), std::end (loops),
                          [&] (const Loop& candidate) { return hasWord (text, candidate.word); });
        if (loop == std::end (loops))
            return failed;

        for (auto* input : TypedChildren<CMxInput> (mixer, kInput))
        {
            if (input->IsLinkedRightChannel())
                continue; // the left one speaks for both
            const int channel = channelOf (*input);
            const bool isSource = channel == digitalInput;
            const bool isReturn = channel == loop->input;

            setLevels (input, { kPropHP1SendLevel, kPropHP2SendLevel, kPropAux2SendLevel }, silent);
            if (isSource || isReturn)
                setSwitches (input, { kPropStereo }, true);
            setSwitches (input, { kPropMute }, ! isReturn);
            setLevels (input, { kPropAux1SendLevel }, isSource ? 0 : silent);
            if (isSource || isReturn)
            {
                setSwitches (input, { kPropSolo }, false);
                setLevels (input, { kPropFaderLevel }, 0);
            }
            if (isSource)
            {
                auto* aux = mixer.FindChild (kAuxBus, 0);
                setSwitches (input, { kPropPhaseInvert }, false);
                setLevels (aux, { kPropFaderLevel }, 0);
                setDestination (aux, loop->output);
            }
        }

        auto* monitor = monitorOutput (mixer);
        setSwitches (monitor, { kPropCRToSPDIF }, true);
        setSwitches (monitor, { kPropMute }, false);
        setLevels (monitor, { kPropCRMonitorLevel }, 0);
        return DMixer::kStatusOk;
    }
};

//======================================================================================================================
/** One setting of one channel, named by words like "gain3" or "outref2". */
class CMxSetParamTest : public HardwareTest
{
public:
    CMxSetParamTest() : HardwareTest ("Setparamtest") {}

protected:
    DMixer::Status run (CMxMixer& mixer, const juce::var& in, juce::var&) override
    {
        const auto param = in["param"].toString();
        const auto value = in["value"].toString();

        if (param.containsIgnoreCase ("outref"))
            return setReferenceLevel (mixer, param, value);
        if (param.containsIgnoreCase ("out"))
            return setOutput (mixer, param, value);
        for (const auto& setting : inputSettings())
            if (param.containsIgnoreCase (setting.word))
                return setInput (mixer, setting, param, value);
        return failed;
    }

private:
    struct InputSetting
    {
        const char* word;

        /** The channels of "word1", "word2" and so on; the last one is also that of any other number. */
        std::vector<int> channels;

        /** False for a value that there is none of. */
        bool (*apply) (CMxBase& input, const juce::String& value);
    };

    template <DMixer::Property property>
    static bool applySwitch (CMxBase& input, const juce::String& value)
    {
        input.SetBool (property, hasWord (value, "on"));
        return true;
    }

    static bool applyGain (CMxBase& input, const juce::String& value)
    {
        input.SetFloat (kPropGain, value.getFloatValue());
        return true;
    }

    static bool applyImpedance (CMxBase& input, const juce::String& value)
    {
        static const std::map<int, int> codes{ { 150, 0 }, { 300, 1 }, { 600, 2 }, { 2400, 3 }, { 9200, 4 } };
        const auto code = codes.find (value.getIntValue());
        if (code == codes.end())
            return false;
        input.SetInt (kPropImpedance, code->second);
        return true;
    }

    static bool applyKind (CMxBase& input, const juce::String& value)
    {
        input.SetInt (kPropIOType, hasWord (value, "line") ? DMixer::kIOLine : DMixer::kIOMic);
        return true;
    }

    static const std::vector<InputSetting>& inputSettings()
    {
        static const std::vector<int> firstEight{ 0, 1, 2, 3, 4, 5, 6, 7 };
        static const std::vector<int> all{ 0, 1, 2, 3, 4, 5, 6, 7, 12, 13, 14, 15, 20, 21, 22, 23 };
        static const std::vector<InputSetting> settings{
            { "gain", firstEight, applyGain },
            { "pad", all, applySwitch<kPropPad> },
            { "impedance", firstEight, applyImpedance },
            { "lowcut", { 0, 1, 2, 3 }, applySwitch<kPropLowCut> },
            { "phantom", firstEight, applySwitch<kProp48VEnable> },
            { "micline", firstEight, applyKind },
        };
        return settings;
    }

    static DMixer::Status setInput (CMxMixer& mixer, const InputSetting& setting, const juce::String& param,
                                    const juce::String& value)
    {
        size_t number = 1;
        while (number < setting.channels.size() && ! hasWord (param, setting.word + juce::String (number)))
            ++number;

        for (auto* input : mixer.ChildrenOfType (kInput))
            if (channelOf (*input) == setting.channels[number - 1])
                return setting.apply (*input, value) ? DMixer::kStatusOk : failed;
        return failed;
    }

    static DMixer::Status setOutput (CMxMixer& mixer, const juce::String& param, const juce::String& value)
    {
        if (hasWord (param, "outlevel"))
            setLevels (monitorOutput (mixer), { kPropCRMonitorLevel }, value.getFloatValue());
        else if (hasWord (param, "outmute"))
            mixer.SetBool (kPropOutputsAttenuate, hasWord (value, "on"));
        else
            return failed;
        return DMixer::kStatusOk;
    }

    static DMixer::Status setReferenceLevel (CMxMixer& mixer, const juce::String& param,
                                             const juce::String& value)
    {
        int number = 1;
        while (number <= 16 && ! hasWord (param, "outref" + juce::String (number)))
            ++number;

        CMxBase* output = nullptr;
        if (number > 16)
            output = findOutput (mixer, [] (CMxBase& o) { return kindOf (o) == DMixer::kIOMonitor; });
        if (output == nullptr)
        {
            const int line = 8 + 2 * ((juce::jmin (number, 16) - 1) / 2);
            output = findOutput (mixer,
                                 [line] (CMxBase& o)
                                 {
                                     return (kindOf (o) == DMixer::kIOLine && channelOf (o) == line)
                                            || (kindOf (o) == DMixer::kIOCue && channelOf (o) == line / 2);
                                 });
        }
        if (output == nullptr)
            return failed;

        output->SetBool (kPropPad, ! hasWord (value, "+4"));
        return DMixer::kStatusOk;
    }

    template <typename Condition>
    static CMxBase* findOutput (CMxMixer& mixer, Condition&& condition)
    {
        for (auto* output : mixer.ChildrenOfType (kOutput))
            if (condition (*output))
                return output;
        return nullptr;
    }
};

//======================================================================================================================
class CMxSetMADIConverterTest : public HardwareTest
{
public:
    CMxSetMADIConverterTest() : HardwareTest ("Setmadiconvertertest") {}

protected:
    DMixer::Status run (CMxMixer&, const juce::var& in, juce::var&) override
    {
        static constexpr Keyword modes[] = { { "0", 0 }, { "1", 1 }, { "2", 2 }, { "3", 3 } };
        return CMxMixerTree::get().GetRoot()->SetInt (
            kPropConverterMode, findKeyword (in["value"].toString(), modes).value_or (0));
    }
};

class CMxSetHiZOnOffTest : public HardwareTest
{
public:
    CMxSetHiZOnOffTest() : HardwareTest ("Sethizonofftest") {}

protected:
    DMixer::Status run (CMxMixer& mixer, const juce::var& in, juce::var&) override
    {
        for (auto* input : mixer.ChildrenOfType (kInput))
            if (kindOf (*input) == DMixer::kIOMic || kindOf (*input) == DMixer::kIOLine)
                input->SetBool (kPropHiZ, hasWord (in["value"].toString(), "true"));
        return mixer.NumChildrenOfType (kInput) > 0 ? DMixer::kStatusOk : failed;
    }
};

/** The answer is a number instead of an object: the ohms, or the status of a failure. */
class CMxSetHiZImpedanceTest : public HardwareTest
{
public:
    CMxSetHiZImpedanceTest() : HardwareTest ("Sethizimpedancetest") {}

protected:
    DMixer::Status run (CMxMixer& mixer, const juce::var& in, juce::var& out) override
    {
        static constexpr Keyword impedances[] = { { "2.2m", 2200000 }, { "1m", 1000000 },  { "453k", 453000 },
                                                  { "232k", 232000 },  { "100k", 100000 }, { "70k", 70000 },
                                                  { "47k", 47000 } };
        const int ohms = findKeyword (in["value"].toString(), impedances).value_or (22100);

        DMixer::Status status = failed;
        out = status;
        for (auto* input : mixer.ChildrenOfType (kInput))
        {
            status = input->SetInt (kPropHiZImpedance, ohms);
            out = status != DMixer::kStatusOk ? status : ohms;
        }
        return status;
    }
};

class CMxSetHPLevelTest : public HardwareTest
{
public:
    CMxSetHPLevelTest() : HardwareTest ("Sethpleveltest") {}

protected:
    DMixer::Status run (CMxMixer& mixer, const juce::var& in, juce::var&) override
    {
        static constexpr Keyword levels[] = { { "min", -96 }, { "mid", -13 } };
        const int index = in["index"].toString().getIntValue();
        const auto level = (float) findKeyword (in["value"].toString(), levels).value_or (0);

        DMixer::Status status = failed;
        for (auto* output : mixer.ChildrenOfType (kOutput))
            if (kindOf (*output) == DMixer::kIOHeadphone && (channelOf (*output) - 28) / 2 == index)
                status = output->SetFloat (kPropCRMonitorLevel, level, DMixer::kSetUnchanged);
        return status;
    }
};
} // namespace

void PostCommands::addHardwareTestCommands (List& list)
{
    add<CMxLEDTest, CMxConnectToSpdifTest, CMxConnectFromSpdifTest, CMxConnectFromAesTest,
        CMxConnectFromAndToSpdifTest, CMxSetParamTest, CMxSetMADIConverterTest, CMxSetHiZOnOffTest,
        CMxSetHiZImpedanceTest, CMxSetHPLevelTest> (list);
}
