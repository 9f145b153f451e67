#include "samples/common/SampleEffect.h"

#include "interface/ZTK2PluginWords.h"
#include "platform/app/ZTVst2Scale.h"
#include "samples/common/SampleEditor.h"

#include <cmath>

namespace
{
// The program's first memory block: what every program has there, then a word for each parameter.
constexpr uint32_t programBlock = 0, blockLength = 32;
constexpr uint32_t addressOf (int parameter)
{
    return programBlock << 24 | (kWordFirstParameter + uint32_t (parameter));
}

constexpr int version = 100;
constexpr size_t nameLength = 24; // what hosts have room for

int64_t give (const juce::String& text, void* destination, size_t size = nameLength)
{
    text.copyToUTF8 (static_cast<char*> (destination), size);
    return 1;
}

bool isSame (const void* text, const char* other)
{
    return std::strcmp (static_cast<const char*> (text), other) == 0;
}
} // namespace

SampleEffect::SampleEffect (ZTVst2::audioMasterCallback h, Facts f)
    : host (h), facts (std::move (f)), program (uint32_t (facts.id), kResourceCode),
      values (facts.parameters.size())
{
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = facts.parameters[i].initial;

    effect.magic = ZTVst2::kEffectMagic;
    effect.dispatcher = [] (ZTVst2::AEffect* e, int opcode, int index, ZTVst2::VstIntPtr value,
                            void* const pointer, float option)
    { return ZTVst2::VstIntPtr (of (e).Dispatch (opcode, index, value, pointer, option)); };
    effect.setParameter = [] (ZTVst2::AEffect* e, int index, float value) { of (e).setValue (index, value); };
    effect.getParameter = [] (ZTVst2::AEffect* e, int index)
    { return juce::isPositiveAndBelow (index, e->numParams) ? of (e).getValue (index) : 0; };
    effect.process = [] (ZTVst2::AEffect* e, float** inputs, float** outputs, int frames)
    { of (e).plug->ProcessZTKSum (inputs, outputs, frames, 0); };
    effect.processReplacing = [] (ZTVst2::AEffect* e, float** inputs, float** outputs, int frames)
    { of (e).plug->ProcessZTK (inputs, outputs, frames, 0); };
    effect.numPrograms = 1;
    effect.numParams = int (values.size());
    effect.numInputs = effect.numOutputs = 2;
    effect.flags = ZTVst2::effFlagsHasEditor | ZTVst2::effFlagsCanReplacing
                   | (facts.usesChunk ? ZTVst2::effFlagsProgramChunks : 0);
    effect.object = static_cast<ZTKEffectObject*> (this);
    effect.uniqueID = facts.id;
    effect.version = version;
}

SampleEffect::~SampleEffect() = default;

ZTVst2::AEffect* SampleEffect::start()
{
    plug.reset (ZTK_CreateIZTKPlug (host, &effect, this, facts.version));
    return plug != nullptr ? &effect : nullptr;
}

int64_t SampleEffect::askHost (int opcode, int index, float option)
{
    return host (&effect, opcode, index, 0, nullptr, option);
}

// ---- the DSP ----

void SampleEffect::GetZTK2PluginAllocInfo (ZTK2PluginAllocInfo* record)
{
    record->recordSize = sizeof (*record);
    record->numResources = 1;
    record->resources[0] = reinterpret_cast<uint64_t> (&program.header);
    record->numBlocks = 1;
    record->blocks[programBlock] = { kResourceDM, blockLength, kZTK2NoLocation, 0 };
    record->numInputs = record->numOutputs = 2;
    record->pluginID = uint32_t (facts.id);
    record->load = uint32_t (facts.load);
    record->synchInput2 = kZTK2NoSynchInput;
}

void SampleEffect::HandleSetBufferingLatency (int32_t latency, int32_t)
{
    if (std::exchange (effect.initialDelay, latency) != latency)
        askHost (ZTVst2::kHostIOChanged);
}

void SampleEffect::sendToDSP (int parameter)
{
    plug->SetFloatVar (addressOf (parameter), getValue (parameter), 0);
    if (facts.parameters[size_t (parameter)].kind != SampleParameter::power)
        return;
    if (! isOn())
        plug->SetBypassInDSP (true);
    // The load is asked for before the effect is heard, and given back after it. Without room it stays off.
    if (plug->UpdateRsrcProfile (true) != 0 && isOn())
        edit (parameter, 0);
    else if (isOn())
        plug->SetBypassInDSP (false);
}

/** A new place on a DSP knows none of them. */
void SampleEffect::sendParameters()
{
    plug->SetIntVar (programBlock << 24 | kWordProgram, facts.id, 0);
    plug->SetFloatVar (programBlock << 24 | kWordSampleRate, plug->GetSampleRate(), 0);
    for (int i = 0; i < effect.numParams; ++i)
        plug->SetFloatVar (addressOf (i), getValue (i), 0);
    plug->SetBypassInDSP (! isOn());
}

// ---- parameters ----

void SampleEffect::setValue (int parameter, float value)
{
    if (! juce::isPositiveAndBelow (parameter, effect.numParams) || ! std::isfinite (value))
        return;
    value = juce::jlimit (0.0f, 1.0f, value);
    if (values[size_t (parameter)].exchange (value) == value)
        return;
    sendToDSP (parameter);
    parameterChanged (parameter);
}

void SampleEffect::edit (int parameter, float value)
{
    setValue (parameter, value);
    askHost (ZTVst2::audioMasterAutomate, parameter, getValue (parameter));
}

bool SampleEffect::GetParamTextForValue (int32_t index, float value, char* text)
{
    if (! juce::isPositiveAndBelow (index, effect.numParams))
        return false;
    return give (facts.parameters[size_t (index)].textOf (value), text) != 0;
}

int64_t SampleEffect::describe (int index, ZTVst2::ParameterProperties& properties) const
{
    const auto& parameter = facts.parameters[size_t (index)];
    properties = {};
    give (parameter.name, properties.label, sizeof (properties.label));
    if (parameter.numSteps() == 2)
        properties.flags = ZTVst2::ParameterProperties::isSwitch;
    else if (parameter.numSteps() > 2)
    {
        properties.flags =
            ZTVst2::ParameterProperties::usesIntegerMinMax | ZTVst2::ParameterProperties::usesIntegerStep;
        properties.maxInteger = parameter.numSteps() - 1;
        properties.stepInteger = properties.largeStepInteger = 1;
    }
    return properties.flags != 0;
}

// ---- settings in one piece ----

int64_t SampleEffect::getChunk (void** data)
{
    juce::MemoryOutputStream stream (chunk, false);
    for (const auto& value : values)
        stream.writeFloatBigEndian (value);
    stream.flush();
    *data = chunk.getData();
    return int64_t (chunk.getSize());
}

void SampleEffect::setChunk (const void* data, size_t size)
{
    juce::MemoryInputStream stream (data, size, false);
    if (size == values.size() * sizeof (float))
        for (int i = 0; i < effect.numParams; ++i)
            setValue (i, stream.readFloatBigEndian());
}

// ---- what a host asks ----

ZTVst2::ERect* SampleEffect::getEditorSize()
{
    const auto size = SampleEditor::getSize (facts, editorScale);
    editorSize = { 0, 0, short (size.y + SampleEditor::getBarHeight (editorScale)), short (size.x) };
    return &editorSize;
}

void SampleEffect::setEditorScale (float scale)
{
    editorScale = std::isfinite (scale) ? juce::jlimit (1.0f, 4.0f, scale) : 1.0f;
    if (editor != nullptr)
        editor->setScale (editorScale);
}

int64_t SampleEffect::Dispatch (int32_t opcode, int32_t index, int64_t value, void* pointer, float option)
{
    const bool isParameter = juce::isPositiveAndBelow (index, effect.numParams);
    const auto* const parameter = isParameter ? &facts.parameters[size_t (index)] : nullptr;
    switch (opcode)
    {
        case ZTVst2::effMainsChanged:
            if (facts.version >= kZTKPlugInterfaceWithEvents)
                value != 0 ? plug->PreparePlugin() : plug->StopPlugin();
            else if (value != 0)
                sendParameters();
            return 0;

        case ZTVst2::effSetProgramName:
            programName = juce::String::fromUTF8 (static_cast<const char*> (pointer));
            return 0;
        case ZTVst2::effGetProgramName:
        case ZTVst2::effGetProgramNameIndexed:
            return give (programName, pointer);
        case ZTVst2::effGetChunk:
            return facts.usesChunk ? getChunk (static_cast<void**> (pointer)) : 0;
        case ZTVst2::effSetChunk:
            if (facts.usesChunk && value > 0)
                setChunk (pointer, size_t (value));
            return 0;

        case ZTVst2::effGetParamName:
            return parameter != nullptr ? give (parameter->name, pointer) : 0;
        case ZTVst2::effGetParamLabel:
            return parameter != nullptr ? give (parameter->unit, pointer) : 0;
        case ZTVst2::effGetParamDisplay:
            return parameter != nullptr ? give (parameter->textOf (getValue (index)), pointer) : 0;
        case ZTVst2::effCanBeAutomated:
            return isParameter;
        case ZTVst2::kEffectGetParameterProperties:
            return isParameter ? describe (index, *static_cast<ZTVst2::ParameterProperties*> (pointer)) : 0;

        case ZTVst2::effEditGetRect:
            *static_cast<ZTVst2::ERect**> (pointer) = getEditorSize();
            return 1;
        case ZTVst2::effEditOpen:
            editor = SampleEditor::open (*this, *plug, pointer, editorScale);
            return editor != nullptr;
        case ZTVst2::effEditClose:
            editor = nullptr;
            return 1;
        case ZTVst2::effEditIdle:
            if (editor != nullptr)
                editor->idle();
            return 0;

        case ZTVst2::kEffectSetEditKnobMode:
            knobMode = KnobMode (juce::jlimit<int64_t> (circular, linear, value));
            return 1;

        case ZTVst2::effGetEffectName:
        case ZTVst2::effGetProductString:
            return give (facts.name, pointer, 64);
        case ZTVst2::effGetVendorString:
            return give (kZTKVendorName, pointer, 64);
        case ZTVst2::effGetVendorVersion:
            return version;
        case ZTVst2::effGetVstVersion:
            return 2400;
        case ZTVst2::effGetPlugCategory:
            return ZTVst2::kPlugCategEffect;
        case ZTVst2::effCanDo:
            return isSame (pointer, kZTKPluginCanDo) || isSame (pointer, ZTVst2Scale::canDo);
        case ZTVst2::effVendorSpecific:
            if (index == ZTVst2Scale::request && value == ZTVst2Scale::value)
            {
                setEditorScale (option);
                return 1;
            }
            if (index != kZTKGetPlug)
                return vendorSpecific (index, value, pointer, option);
            *static_cast<IZTKPlug**> (pointer) = plug.get();
            return 1;
        default:
            return 0;
    }
}
