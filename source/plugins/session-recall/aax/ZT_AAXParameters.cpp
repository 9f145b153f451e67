#include "aax/ZT_AAXParameters.h"

#include "state/StateContent.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <dlfcn.h>
#include <utility>

extern "C" ZTVst2::AEffect* VSTPluginMain (ZTVst2::audioMasterCallback);

using namespace ZTVst2;

namespace
{
constexpr auto company = "Zentara Audio", bypassID = "MasterBypassID";
constexpr size_t textSize = 128;
constexpr int shellID = 0x5243545a; ///< "ZTCR" in memory
constexpr int valueTextRequest = 505, vst2Version = 11;

constexpr AAX_CTypeID allChunk = 0x416c6c20; ///< "All "
constexpr unsigned char chunkMark[] = { 0x00, 0x00, 0x20, 0x01 };
constexpr size_t chunkTail = sizeof (chunkMark) + 4;
constexpr size_t maxCompared = 1000000;

constexpr int ticksPerQuarter = 960000;
constexpr float sameValue = 0.0001f;

/** Effects whose old settings are plain lists of values. */
constexpr const char* legacyEffects[] = { "ZT04", "ZT35", "ZT06" };
constexpr size_t programNameSize = 64;

/** The instance that a host callback belongs to before the effect knows it. */
thread_local ZT_AAXParameters* instanceBeingCreated = nullptr;

std::uint32_t readBigEndian (const char* data)
{
    const auto* bytes = reinterpret_cast<const unsigned char*> (data);
    return (std::uint32_t) bytes[0] << 24 | (std::uint32_t) bytes[1] << 16 | (std::uint32_t) bytes[2] << 8
           | bytes[3];
}

std::intptr_t copyText (void* destination, const char* text)
{
    std::strcpy (static_cast<char*> (destination), text);
    return 1;
}

int blockSizeFor (double sampleRate) { return sampleRate > 96000 ? 4096 : sampleRate > 48000 ? 2048 : 1024; }

std::intptr_t canDo (const char* question)
{
    constexpr const char* abilities[] = { "sendVstEvents", "sendVstMidiEvent", "sendVstTimeInfo",
                                          "sizeWindow", "supplyIdle" };
    return std::any_of (std::begin (abilities), std::end (abilities),
                        [question] (const char* ability) { return std::strcmp (question, ability) == 0; });
}

/** The file that this code is in. */
const char* ownFile()
{
    static const std::string path = []
    {
        Dl_info own{};
        return std::string (::dladdr (&bypassID, &own) != 0 ? own.dli_fname : "");
    }();
    return path.c_str();
}
} // namespace

//======================================================================================================================
AAX_CInstrumentParameters* ZT_AAXParameters::Create() { return new ZT_AAXParameters; }
ZT_AAXParameters::~ZT_AAXParameters() { DeinstantiateVSTPlugin(); }

AAX_Result ZT_AAXParameters::Initialize (AAX_IController* controller)
{
    const auto result = InstantiateVSTPlugin();
    return result == AAX_SUCCESS ? AAX_CInstrumentParameters::Initialize (controller) : result;
}

AAX_Result ZT_AAXParameters::Uninitialize()
{
    Dispatcher (effMainsChanged, 0, 0);
    const auto result = AAX_CInstrumentParameters::Uninitialize();
    DeinstantiateVSTPlugin();
    return result;
}

AAX_Result ZT_AAXParameters::InstantiateVSTPlugin()
{
    constexpr AAX_Result noEffect = 3;
    instanceBeingCreated = this;
    effect = VSTPluginMain (HostCallback);
    if (effect != nullptr)
    {
        effect->resvd1 = reinterpret_cast<std::intptr_t> (this);
        Dispatcher (effOpen);
    }
    secondary = VSTPluginMain (DummyHostCallback);
    instanceBeingCreated = nullptr;
    return effect != nullptr ? AAX_SUCCESS : noEffect;
}

void ZT_AAXParameters::DeinstantiateVSTPlugin()
{
    Dispatcher (effClose);
    DummyDispatcher (effClose);
    effect = secondary = nullptr;
}

std::intptr_t ZT_AAXParameters::Dispatcher (int opcode, int index, std::intptr_t value, void* pointer,
                                            float option) const
{
    if (effect == nullptr)
        return 0;
    ++nesting;
    const auto answer = effect->dispatcher (effect, opcode, index, value, pointer, option);
    --nesting;
    return answer;
}

std::intptr_t ZT_AAXParameters::DummyDispatcher (int opcode, int index, std::intptr_t value, void* pointer,
                                                 float option) const
{
    return secondary != nullptr ? secondary->dispatcher (secondary, opcode, index, value, pointer, option)
                                : 0;
}

//======================================================================================================================
AAX_Result ZT_AAXParameters::EffectInit()
{
    if (effect == nullptr)
        return AAX_ERROR_NOT_INITIALIZED;

    const auto input = Controller()->GetInputStemFormat(), output = Controller()->GetOutputStemFormat();
    if (input == AAX_eStemFormat_Stereo && output == AAX_eStemFormat_Stereo)
        channelMode = stereoToStereo;
    else if (input == AAX_eStemFormat_Mono && output == AAX_eStemFormat_Mono)
        channelMode = monoToMono;
    else if (input == AAX_eStemFormat_Mono && output == AAX_eStemFormat_Stereo)
        channelMode = monoToStereo;

    bypass = mParameterManager.AddParameter (
        std::make_unique<AAX_CParameter> (bypassID, "Master Bypass", 0.0, AAX_CLinearTaper{ 0, 1, true },
                                          AAX_CBinaryDisplay ("bypass", "on"), 2, true));
    for (int index = 0; index < getNumParameters(); ++index)
        addParameter (index);
    return InitializeSettings();
}

void ZT_AAXParameters::addParameter (int index)
{
    const auto name = GetParamName (index);
    const double current = effect->getParameter (effect, index);
    ParameterProperties properties{};
    const bool isDescribed = Dispatcher (kEffectGetParameterProperties, index, 0, &properties) != 0;

    if (GetParameterIsDiscrete (index))
    {
        const AAX_CLinearTaper taper{ (double) properties.minInteger, (double) properties.maxInteger, true };
        const bool hasStep = (properties.flags & ParameterProperties::usesIntegerStep) != 0;
        const int steps =
            hasStep ? properties.stepInteger : properties.maxInteger - properties.minInteger + 1;
        mParameterManager.AddParameter (std::make_unique<AAX_CParameter> (
            name, name, taper.NormalizedToReal (current), taper, AAX_CNumberDisplay(), steps, true));
        return;
    }

    const float step = properties.stepFloat;
    const bool hasStep =
        isDescribed && (properties.flags & ParameterProperties::usesFloatStep) != 0 && step > 0 && step <= 1;
    mParameterManager.AddParameter (std::make_unique<AAX_CParameter> (name, name, current, AAX_CLinearTaper(),
                                                                      AAX_CNumberDisplay(),
                                                                      hasStep ? (int) (1 / step) : 0, false));
}

AAX_Result ZT_AAXParameters::InitializeSettings()
{
    if (effect == nullptr)
        return AAX_ERROR_NULL_OBJECT;
    const auto rate = (float) getSampleRate();
    Dispatcher (effSetSampleRate, 0, 0, nullptr, rate);
    DummyDispatcher (effSetSampleRate, 0, 0, nullptr, rate);
    Dispatcher (effSetBlockSize, 0, getBlockSize());
    Dispatcher (effMainsChanged, 0, 1);
    reportLatency();
    return AAX_SUCCESS;
}

void ZT_AAXParameters::reportLatency()
{
    if (effect != nullptr && Controller() != nullptr)
        Controller()->SetSignalLatency (effect->initialDelay);
}

void ZT_AAXParameters::restart() const
{
    Dispatcher (effMainsChanged, 0, 0);
    Dispatcher (effMainsChanged, 0, 1);
}

AAX_Result ZT_AAXParameters::ResetFieldData (std::int32_t field, void* data, std::uint32_t size) const
{
    restart();
    return AAX_CInstrumentParameters::ResetFieldData (field, data, size);
}

double ZT_AAXParameters::getSampleRate() const
{
    return Controller() != nullptr ? Controller()->GetSampleRate() : 44100.0;
}
int ZT_AAXParameters::getBlockSize() const { return blockSizeFor (getSampleRate()); }
int ZT_AAXParameters::getNumParameters() const { return effect != nullptr ? effect->numParams : 0; }

//======================================================================================================================
std::string ZT_AAXParameters::readText (int opcode, int index, bool fromSecondary) const
{
    char text[textSize] = {};
    if (fromSecondary)
        DummyDispatcher (opcode, index, 0, text);
    else
        Dispatcher (opcode, index, 0, text);
    return { text, strnlen (text, textSize) };
}

std::string ZT_AAXParameters::GetParamName (int index) const
{
    return std::to_string (index) + ": " + readText (effGetParamName, index);
}

int ZT_AAXParameters::ParamIDtoIndex (AAX_CParamID id)
{
    int index = 0;
    return std::sscanf (id, "%d:", &index) == 1 ? index : 0;
}

bool ZT_AAXParameters::GetParameterIsDiscrete (int index) const
{
    constexpr int discrete = ParameterProperties::isSwitch | ParameterProperties::usesIntegerMinMax;
    ParameterProperties properties{};
    return index >= 0 && index < getNumParameters()
           && Dispatcher (kEffectGetParameterProperties, index, 0, &properties) != 0
           && properties.maxInteger > 0 && (properties.flags & discrete) != 0;
}

void ZT_AAXParameters::SetIndexedParameterNormalizedValue (int index, float value)
{
    SetParameterNormalizedValue (GetParamName (index).c_str(), value);
}

double ZT_AAXParameters::GetIndexedParameterNormalizedValue (int index) const
{
    double value = 0;
    GetParameterNormalizedValue (GetParamName (index).c_str(), value);
    return value;
}

AAX_Result ZT_AAXParameters::UpdateParameterNormalizedValue (AAX_CParamID id, double value,
                                                             AAX_EUpdateSource source)
{
    const auto result = AAX_CInstrumentParameters::UpdateParameterNormalizedValue (id, value, source);
    if (source != AAX_eUpdateSource_Unspecified || effect == nullptr || std::strcmp (id, bypassID) == 0)
        return result;
    const int index = ParamIDtoIndex (id);
    if (index >= 0 && index < getNumParameters() && effect->getParameter (effect, index) != (float) value)
        effect->setParameter (effect, index, (float) value);
    return result;
}

AAX_Result ZT_AAXParameters::GetParameterValueString (AAX_CParamID id, std::string& text,
                                                      std::int32_t maxLength) const
{
    if (std::strcmp (id, bypassID) == 0)
        return AAX_CInstrumentParameters::GetParameterValueString (id, text, maxLength);
    if (const int index = ParamIDtoIndex (id); index >= 0 && index < getNumParameters())
        text = readText (effGetParamDisplay, index).substr (0, (size_t) std::max (0, maxLength));
    return AAX_SUCCESS;
}

AAX_Result ZT_AAXParameters::GetParameterStringFromValue (AAX_CParamID id, double value, std::string& text,
                                                          std::int32_t maxLength) const
{
    if (std::strcmp (id, bypassID) == 0)
        return AAX_CInstrumentParameters::GetParameterStringFromValue (id, value, text, maxLength);

    const int index = ParamIDtoIndex (id);
    char own[textSize] = {};
    if (Dispatcher (effVendorSpecific, valueTextRequest, index, own, (float) value) == 1 && own[0] != 0)
    {
        text.assign (own, strnlen (own, textSize));
    }
    else if (secondary != nullptr && index >= 0 && index < getNumParameters())
    {
        refreshSecondary();
        secondary->setParameter (secondary, index, (float) value);
        text = readText (effGetParamDisplay, index, true) + readText (effGetParamLabel, index, true);
    }
    text = text.substr (0, (size_t) std::max (0, maxLength));
    return AAX_SUCCESS;
}

/** How a value reads may depend on the other settings. */
void ZT_AAXParameters::refreshSecondary() const
{
    if (std::exchange (secondaryStamp, GetNumberOfChanges()) == GetNumberOfChanges())
        return;
    auto chunk = readChunk();
    if (! chunk.empty())
        DummyDispatcher (effSetChunk, 0, (std::intptr_t) chunk.size(), chunk.data());
    DummyDispatcher (effSetProgram, 0, Dispatcher (effGetProgram));
}

//======================================================================================================================
void ZT_AAXParameters::DelayRing::write (const float* source, int count)
{
    for (int i = 0; i < count; ++i)
    {
        position = (position + 1) & mask;
        samples[(size_t) position] = source[i];
    }
}

void ZT_AAXParameters::DelayRing::read (float* destination, int count, int delay) const
{
    for (int i = 0; i < count; ++i)
        destination[i] = samples[(size_t) ((position + i - delay - count + 1) & mask)];
}

void ZT_AAXParameters::RenderAudio (const AAX_SInstrumentRenderInfo& block)
{
    const int count = block.mNumSamples;
    const bool hasStereoInput = channelMode == stereoToStereo,
               hasStereoOutput = channelMode >= stereoToStereo;
    const float* left = block.mAudioInputs[0];
    const float* right = hasStereoInput ? block.mAudioInputs[1] : left;
    rings[0].write (left, count);
    rings[1].write (right, count);

    if (bypass != nullptr && bypass->GetValueAsBool())
    {
        const int latency = Controller()->GetSignalLatency();
        for (int channel = 0; channel < (hasStereoOutput ? 2 : 1); ++channel)
            rings[(size_t) channel].read (block.mAudioOutputs[channel], count, latency);
        return;
    }
    if (effect == nullptr)
        return;

    // An effect takes and fills all its channels, also those that this place in the mixer doesn't have.
    if ((int) silence.size() < count)
    {
        silence.assign ((size_t) count, 0.0f);
        unheard.assign ((size_t) count, 0.0f);
    }
    constexpr int maxChannels = 64;
    float *inputs[maxChannels], *outputs[maxChannels];
    std::fill (std::begin (inputs), std::end (inputs), silence.data());
    std::fill (std::begin (outputs), std::end (outputs), unheard.data());
    inputs[0] = const_cast<float*> (left);
    if (channelMode != monoToMono)
        inputs[1] = const_cast<float*> (right);
    for (int channel = 0; channel < (hasStereoOutput ? 2 : 1); ++channel)
        outputs[channel] = block.mAudioOutputs[channel];
    effect->processReplacing (effect, inputs, outputs, count);
}

//======================================================================================================================
AAX_Result ZT_AAXParameters::GetNumberOfChunks (std::int32_t& count) const
{
    count = 1;
    return AAX_SUCCESS;
}

AAX_Result ZT_AAXParameters::GetChunkIDFromIndex (std::int32_t index, AAX_CTypeID& id) const
{
    if (index != 0)
        return AAX_ERROR_INVALID_CHUNK_INDEX;
    id = allChunk;
    return AAX_SUCCESS;
}

std::vector<char> ZT_AAXParameters::readChunk() const
{
    void* data = nullptr;
    const auto size = Dispatcher (effGetChunk, 0, 0, &data);
    const auto* bytes = static_cast<const char*> (data);
    return size > 0 && bytes != nullptr ? std::vector<char> (bytes, bytes + size) : std::vector<char>();
}

AAX_Result ZT_AAXParameters::GetChunkSize (AAX_CTypeID id, std::uint32_t& size) const
{
    size = 0;
    if (id != allChunk)
        return AAX_SUCCESS;
    announcedChunk = readChunk();
    if (announcedChunk.empty())
        return AAX_ERROR_INCORRECT_CHUNK_SIZE;

    const auto program = (std::uint32_t) Dispatcher (effGetProgram);
    announcedChunk.insert (announcedChunk.end(), std::begin (chunkMark), std::end (chunkMark));
    for (const int shift : { 24, 16, 8, 0 })
        announcedChunk.push_back ((char) (program >> shift));
    size = (std::uint32_t) announcedChunk.size();
    return AAX_SUCCESS;
}

AAX_Result ZT_AAXParameters::GetChunk (AAX_CTypeID id, AAX_SPlugInChunk& chunk) const
{
    if (effect == nullptr)
        return AAX_ERROR_NULL_OBJECT;
    if (id != allChunk)
        return AAX_SUCCESS;

    std::uint32_t size = 0;
    if (announcedChunk.empty())
        if (const auto result = GetChunkSize (id, size); result != AAX_SUCCESS)
            return result;
    const auto data = std::exchange (announcedChunk, {});
    if (chunk.fData == nullptr || chunk.fSize < (std::int32_t) data.size())
        return AAX_ERROR_INCORRECT_CHUNK_SIZE;
    std::copy (data.begin(), data.end(), chunk.fData);
    chunk.fSize = (std::int32_t) data.size();
    chunk.fVersion = 1;
    std::strcpy (chunk.fName, "VST Plug-In");
    return AAX_SUCCESS;
}

AAX_Result ZT_AAXParameters::CompareActiveChunk (const AAX_SPlugInChunk& chunk, bool& isEqual) const
{
    isEqual = true;
    if (chunk.fChunkID != allChunk)
        return AAX_SUCCESS;
    const auto current = readChunk();
    if (current.empty())
        return AAX_ERROR_NULL_OBJECT;
    if (current.size() <= maxCompared)
        isEqual = chunk.fSize >= (std::int32_t) chunkTail
                  && getStateContent (current.data(), current.size())
                         == getStateContent (chunk.fData, (size_t) chunk.fSize - chunkTail);
    return AAX_SUCCESS;
}

AAX_Result ZT_AAXParameters::SetChunk (AAX_CTypeID id, const AAX_SPlugInChunk& chunk)
{
    constexpr int smallest = 12;
    if (effect == nullptr)
        return AAX_ERROR_NULL_OBJECT;
    if (id != allChunk)
        return AAX_SUCCESS;
    if (chunk.fSize < smallest || chunk.fData == nullptr)
        return AAX_ERROR_INCORRECT_CHUNK_SIZE;

    const auto size = (size_t) chunk.fSize;
    const bool isTaken = Dispatcher (effSetChunk, 0, (std::intptr_t) (size - chunkTail), chunk.fData) != 0;
    const bool isLegacy = std::any_of (std::begin (legacyEffects), std::end (legacyEffects),
                                       [this] (const char* letters)
                                       { return std::memcmp (&effect->uniqueID, letters, 4) == 0; });
    if (isLegacy && ! isTaken)
        loadLegacyBank (chunk.fData, size);
    else
        Dispatcher (effSetProgram, 0, (std::intptr_t) readBigEndian (chunk.fData + size - 4));

    for (int index = 0; index < getNumParameters(); ++index)
        UpdateParameterNormalizedValue (GetParamName (index).c_str(), effect->getParameter (effect, index),
                                        AAX_eUpdateSource_Chunk);
    ++mNumPlugInChanges;
    return AAX_SUCCESS;
}

/** Counts of parameters and programs, then for each program its name and values. Only what is there is read. */
void ZT_AAXParameters::loadLegacyBank (const char* data, size_t size)
{
    const auto numValues = std::min (readBigEndian (data), (std::uint32_t) effect->numParams);
    const auto numPrograms = std::min (readBigEndian (data + 4), (std::uint32_t) effect->numPrograms);
    const size_t recordSize = programNameSize + numValues * 4;
    size_t position = 8;
    for (std::uint32_t program = 0; program < numPrograms && position + recordSize <= size; ++program)
    {
        char name[programNameSize + 1] = {};
        std::memcpy (name, data + position, programNameSize);
        Dispatcher (effSetProgram, 0, program);
        Dispatcher (effSetProgramName, 0, 0, name);
        for (std::uint32_t index = 0; index < numValues; ++index)
        {
            const auto bits = readBigEndian (data + position + programNameSize + index * 4);
            float value;
            std::memcpy (&value, &bits, sizeof (value));
            if (std::isfinite (value))
                effect->setParameter (effect, (int) index, value);
        }
        position += recordSize;
    }
}

//======================================================================================================================
VstIntPtr ZT_AAXParameters::HostCallback (AEffect* caller, int opcode, int index, VstIntPtr,
                                          void* const pointer, float option)
{
    auto* instance = caller != nullptr ? reinterpret_cast<ZT_AAXParameters*> (caller->resvd1) : nullptr;
    if (instance == nullptr)
        instance = instanceBeingCreated;

    switch (opcode)
    {
        case audioMasterVersion:
            return vst2Version;
        case audioMasterCurrentId:
            return shellID;
        case kHostNeedIdle:
            return 1;
        case audioMasterGetVendorString:
            return copyText (pointer, company);
        case audioMasterGetProductString:
            return copyText (pointer, "ZTKAAXPlugin");
        case audioMasterCanDo:
            return canDo (static_cast<const char*> (pointer));
        case kHostGetDirectory:
            return reinterpret_cast<VstIntPtr> (ownFile());
        case audioMasterGetSampleRate:
            return instance != nullptr ? (VstIntPtr) instance->getSampleRate() : 44100;
        case audioMasterGetBlockSize:
            return instance != nullptr ? instance->getBlockSize() : blockSizeFor (44100);
        default:
            return instance != nullptr ? instance->answerEffect (opcode, index, pointer, option) : 0;
    }
}

std::intptr_t ZT_AAXParameters::answerEffect (int opcode, int index, void*, float option)
{
    switch (opcode)
    {
        case audioMasterAutomate:
            SetIndexedParameterNormalizedValue (index, option);
            return 0;
        case kHostIdle:
            idle();
            return 0;
        case kHostPinConnected:
            return channelMode == monoToMono && index != 0;
        case audioMasterGetTime:
            return reinterpret_cast<std::intptr_t> (getTime());
        case audioMasterTempoAt:
            return Controller() != nullptr
                       ? (std::intptr_t) (Controller()->GetTransport().GetCurrentTempo() * 10000)
                       : 0;
        case kHostIOChanged:
            restart();
            reportLatency();
            return 0;
        case kHostUpdateDisplay:
            updateDisplay();
            return 0;
        case audioMasterBeginEdit:
            if (Controller() != nullptr)
                Controller()->TouchParameter (GetParamName (index).c_str());
            return 1;
        case audioMasterEndEdit:
            if (Controller() != nullptr)
                Controller()->ReleaseParameter (GetParamName (index).c_str());
            return 1;
        default:
            return 0;
    }
}

void ZT_AAXParameters::idle()
{
    static std::atomic<bool> isIdling{ false };
    if (isIdling.exchange (true))
        return;
    Dispatcher (effEditIdle);
    isIdling = false;
}

void ZT_AAXParameters::updateDisplay()
{
    for (int index = 0; index < getNumParameters(); ++index)
        if (const float value = effect->getParameter (effect, index);
            std::abs (value - (float) GetIndexedParameterNormalizedValue (index)) >= sameValue)
            SetIndexedParameterNormalizedValue (index, value);
}

VstTimeInfo* ZT_AAXParameters::getTime()
{
    if (Controller() == nullptr)
        return nullptr;
    constexpr int frameRates[] = { 0, 0, 1, 2, 4, 3, 5, 10 };
    constexpr int validFields = 0x6600, isPlaying = 2;

    const auto& transport = Controller()->GetTransport();
    std::int32_t numerator = 0, denominator = 0, rateIndex = 0, offset = 0;
    transport.GetCurrentMeter (numerator, denominator);
    transport.GetTimeCodeInfo (rateIndex, offset);

    time = {};
    time.samplePos = (double) transport.GetCurrentNativeSampleLocation();
    time.sampleRate = getSampleRate();
    time.ppqPos = (double) transport.GetCurrentTickPosition() / ticksPerQuarter;
    time.tempo = transport.GetCurrentTempo();
    time.timeSigNumerator = numerator;
    time.timeSigDenominator = denominator;
    time.smpteOffset = offset;
    time.smpteFrameRate =
        rateIndex >= 0 && rateIndex < (int) std::size (frameRates) ? frameRates[rateIndex] : 0;
    time.flags = validFields | (transport.IsTransportPlaying() ? isPlaying : 0);
    return &time;
}

VstIntPtr ZT_AAXParameters::DummyHostCallback (AEffect*, int opcode, int, VstIntPtr, void* const pointer,
                                               float)
{
    switch (opcode)
    {
        case audioMasterVersion:
            return vst2Version;
        case audioMasterCurrentId:
            return shellID;
        case audioMasterGetSampleRate:
            return 44100;
        case audioMasterGetVendorString:
            return copyText (pointer, company);
        case audioMasterGetProductString:
            return copyText (pointer, "ZTKAAXSecondaryPlugin");
        default:
            return 0;
    }
}
