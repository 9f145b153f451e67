#pragma once

#include <cstdint>

// The words of the AAX plug-in interface, as far as this system's plug-ins speak it. Host and plug-in are built together:
// there is no agreement with programs from elsewhere.

using AAX_Result = std::int32_t;
using AAX_CTypeID = std::uint32_t; ///< four letters
using AAX_CParamID = const char*;

constexpr AAX_Result AAX_SUCCESS = 0;
constexpr AAX_Result AAX_ERROR_NULL_OBJECT = -20004;
constexpr AAX_Result AAX_ERROR_INVALID_CHUNK_INDEX = -20006;
constexpr AAX_Result AAX_ERROR_NOT_INITIALIZED = -20011;
constexpr AAX_Result AAX_ERROR_INCORRECT_CHUNK_SIZE = -20026;

enum AAX_EStemFormat : std::uint32_t
{
    AAX_eStemFormat_Mono = 0x00000001,
    AAX_eStemFormat_Stereo = 0x00010002,
    AAX_eStemFormat_None = 0xFFFF0000
};

/** Who a parameter's new value comes from. */
enum AAX_EUpdateSource : std::int32_t
{
    AAX_eUpdateSource_Unspecified = 0, ///< the host: a hand or its automation
    AAX_eUpdateSource_Parameter = 1,   ///< the plug-in itself
    AAX_eUpdateSource_Chunk = 2        ///< settings that the plug-in has taken over already
};

enum AAX_EProcType : std::int32_t
{
    kAAX_ProcPtrID_Create_EffectParameters = 0,
    kAAX_ProcPtrID_Create_EffectGUI = 1
};

constexpr std::int32_t AAX_eResourceType_PageTable = 1;

/** One piece of a plug-in's settings, in the host's memory. */
struct AAX_SPlugInChunk
{
    AAX_CTypeID fChunkID = 0;
    std::int32_t fVersion = 0;
    char fName[32] = {};
    std::int32_t fSize = 0; ///< of the data; before GetChunk() it is the room that the host has made
    char* fData = nullptr;
};

/** One block of sound. There are as many channels as the stem formats say. */
struct AAX_SInstrumentRenderInfo
{
    const float* const* mAudioInputs = nullptr;
    float* const* mAudioOutputs = nullptr;
    std::int32_t mNumSamples = 0;
};

struct AAX_Point
{
    float vert = 0, horz = 0;
};
