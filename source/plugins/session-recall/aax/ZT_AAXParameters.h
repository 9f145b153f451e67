/*
 * Carries calls between an AAX host and a VST2 effect. Host calls arrive in the overridden AAX
 * methods and reach the effect as numbered opcodes through Dispatcher(), while the effect's own
 * requests come back through the static HostCallback(). The host knows a parameter by a text ID
 * and the effect knows it by index, so IndexToParamID() and ParamIDtoIndex() have to stay exact
 * opposites. Settings travel as a chunk, and the host must ask for its size before it asks for the
 * chunk.
 */
#pragma once

#include "platform/aax/AAX_CInstrumentParameters.h"
#include "platform/app/ZTVst2.h"

#include <array>

/** The AAX form of a VST2 effect of this same shared object: parameters, sound, settings and editor all come from there.

    A second instance of the effect writes parameter values as texts, so that asking doesn't disturb the first.
*/
class ZT_AAXParameters : public AAX_CInstrumentParameters
{
public:
    static AAX_CInstrumentParameters* Create();
    ~ZT_AAXParameters() override;

    AAX_Result Initialize (AAX_IController*) override;
    AAX_Result Uninitialize() override;
    AAX_Result EffectInit() override;

    AAX_Result UpdateParameterNormalizedValue (AAX_CParamID, double, AAX_EUpdateSource) override;
    AAX_Result GetParameterValueString (AAX_CParamID, std::string&, std::int32_t maxLength) const override;
    AAX_Result GetParameterStringFromValue (AAX_CParamID, double, std::string&,
                                            std::int32_t maxLength) const override;

    void RenderAudio (const AAX_SInstrumentRenderInfo&) override;

    AAX_Result GetNumberOfChunks (std::int32_t&) const override;
    AAX_Result GetChunkIDFromIndex (std::int32_t, AAX_CTypeID&) const override;
    AAX_Result GetChunkSize (AAX_CTypeID, std::uint32_t&) const override;
    AAX_Result GetChunk (AAX_CTypeID, AAX_SPlugInChunk&) const override;
    AAX_Result SetChunk (AAX_CTypeID, const AAX_SPlugInChunk&) override;
    AAX_Result CompareActiveChunk (const AAX_SPlugInChunk&, bool& isEqual) const override;
    AAX_Result ResetFieldData (std::int32_t field, void* data, std::uint32_t size) const override;

    /** "0: Session State" for the first parameter, and back. */
    std::string GetParamName (int index) const;
    std::string IndexToParamID (int index) const { return GetParamName (index); }
    // Static, so it has no effect to ask for names: the index must come from the ID alone, which
    // is why the number stands in front. That number also keeps two parameters of the same name
    // apart.
    static int ParamIDtoIndex (AAX_CParamID);
    bool GetParameterIsDiscrete (int index) const;

    // The value passes through a float, where 0.1 becomes about 0.1000000015, so compare values
    // with a tolerance.
    void SetIndexedParameterNormalizedValue (int index, float value);
    double GetIndexedParameterNormalizedValue (int index) const;

    /** Calls the effect; 0 when there is none. */
    std::intptr_t Dispatcher (int opcode, int index = 0, std::intptr_t value = 0, void* pointer = nullptr,
                              float option = 0) const;

private:
    /** The last samples of a channel, from which a bypassed effect takes its delayed sound. */
    struct DelayRing
    {
        // One less than a power of two, so that "& mask" wraps an index: 8192 & 8191 is 0. The
        // array size must keep this form.
        static constexpr int mask = 8191;
        std::array<float, mask + 1> samples{};
        int position = 0;

        void write (const float* source, int count);
        // The delay and the count together can't exceed the 8192 samples held: with a block of
        // 1024 already written, the longest delay is 7168.
        void read (float* destination, int count, int delay) const;
    };

    enum ChannelMode
    {
        unknown = 0,
        monoToMono = 1,
        stereoToStereo = 2,
        monoToStereo = 3
    };

    AAX_Result InstantiateVSTPlugin();
    void DeinstantiateVSTPlugin();
    AAX_Result InitializeSettings();
    void addParameter (int index);
    void reportLatency();
    void restart() const;
    double getSampleRate() const;
    int getBlockSize() const;
    int getNumParameters() const;

    std::intptr_t DummyDispatcher (int opcode, int index = 0, std::intptr_t value = 0,
                                   void* pointer = nullptr, float option = 0) const;
    std::string readText (int opcode, int index, bool fromSecondary = false) const;
    void refreshSecondary() const;

    std::vector<char> readChunk() const;
    void loadLegacyBank (const char* data, size_t size);

    // VST2 calls back through a plain function pointer, which carries no object, hence static. An
    // effect may call while it is still being created, when its AEffect pointer is null.
    static ZTVst2::VstIntPtr HostCallback (ZTVst2::AEffect*, int opcode, int index, ZTVst2::VstIntPtr value,
                                           void* const pointer, float option);
    static ZTVst2::VstIntPtr DummyHostCallback (ZTVst2::AEffect*, int opcode, int index,
                                                ZTVst2::VstIntPtr value, void* const pointer, float option);
    std::intptr_t answerEffect (int opcode, int index, void* pointer, float option);
    void idle();
    void updateDisplay();
    ZTVst2::VstTimeInfo* getTime();

    ZTVst2::AEffect *effect = nullptr, *secondary = nullptr;
    // Mutable because const methods such as Dispatcher() reach the effect too, and atomic so that
    // several threads can count at once.
    mutable std::atomic<int> nesting{ 0 };
    ZTVst2::VstTimeInfo time{};
    mutable std::int32_t secondaryStamp = 0;
    mutable std::vector<char> announcedChunk; ///< GetChunk() hands out what GetChunkSize() has measured
    AAX_CParameter* bypass = nullptr;
    ChannelMode channelMode = unknown;
    // One ring for each channel, as no channel mode goes beyond stereo.
    std::array<DelayRing, 2> rings;
    std::vector<float> silence, unheard;
};
