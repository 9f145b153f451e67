#include "shell/TestReport.h"

#include "engine/channels/IOTypes.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/root/DMixer.h"

using namespace DMixer;

namespace
{
constexpr int lastPreampInput = 3;
constexpr int lastPadInput = 7;

juce::String OnOff (CMxObject& object, Property property)
{
    return object.GetBool (property) != 0 ? "on" : "off";
}

int ImpedanceInOhms (CMxObject& input)
{
    const int code = input.GetInt (kPropImpedance);
    return TestReport::impedances[juce::isPositiveAndBelow (code, 4) ? code : 4];
}

void WriteInput (CMxObject& input, juce::String& report)
{
    const int index = input.GetInt (kPropFWSynchIn);
    const auto line =
        [&, number = juce::String (index + 1) + " "] (const char* name, const juce::String& value)
    { report << name << number << value << "\n"; };

    if (juce::isPositiveAndNotGreaterThan (index, lastPreampInput))
    {
        line ("gain", juce::String::formatted ("%f", (double) input.GetFloat (kPropGain)));
        line ("impedance", juce::String (ImpedanceInOhms (input)));
        line ("lowcut", OnOff (input, kPropLowCut));
        line ("phantom", OnOff (input, kProp48VEnable));
        line ("micline", input.GetInt (kPropIOType) == kIOLine ? "line" : "mic");
    }
    if (juce::isPositiveAndNotGreaterThan (index, lastPadInput))
        line ("pad", OnOff (input, kPropPad));
}

juce::String ClockSourceName (int source)
{
    constexpr const char* names[] = { "int", "word", "adat", "spdif" };
    return names[juce::isPositiveAndBelow (source, 4) ? source : 0];
}
} // namespace

bool TestReport::WriteParameters (CMxObject& mixer, CMxObject* monitor, juce::String& report)
{
    for (int i = 0, end = mixer.NumChildrenOfType (kInput); i < end; ++i)
    {
        auto* input = mixer.FindChild (kInput, (unsigned) i);
        if (input == nullptr)
            return false;
        WriteInput (*input, report);
    }
    if (monitor == nullptr)
        return false;

    auto* root = CMxMixerTree::get().GetRoot();
    report << "outlevel " << (int) monitor->GetFloat (kPropCRMonitorLevel) << "\n"
           << "outmute " << OnOff (mixer, kPropOutputsAttenuate) << "\n"
           << "clocksource " << ClockSourceName (root->GetInt (kPropClockSource)) << "\n"
           << "samplerate " << root->GetInt (kPropSampleRate) / 1000 << "\n";

    for (int i = 0, end = mixer.NumChildrenOfType (kOutput); i < end; ++i)
    {
        auto* output = mixer.FindChild (kOutput, (unsigned) i);
        if (output == nullptr)
            return false;
        const int index = output->GetInt (kPropSynchOut);
        if (output->GetInt (kPropIOType) == kIOLine && index >= 8 && index <= 14 && index % 2 == 0)
            report << "outref" << index - 7 << (output->GetBool (kPropPad) != 0 ? " -10" : " +4") << "\n";
    }
    return true;
}

bool TestReport::WriteClockLock (juce::String& report)
{
    const bool isLocked = CMxMixerTree::get().GetRoot()->GetBool (kPropClockLocked) != 0;
    report << "GetClockLockState" << (isLocked ? " 1 " : " 0 ") << "\n";
    return true;
}
