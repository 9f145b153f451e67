#pragma once

/** The areas of channels that the console shows. Any value between two named ones is the send of that number. */
enum EChannelArea : int
{
    kNoArea = -1,       ///< none; where an operation says so, every area
    kAreaInputGain = 0, ///< an input's own gain stage, and its meters before processing
    kAreaInput = 1,     ///< also: input routes
    kAreaOutput = 2,    ///< also: output routes
    kAreaAux = 3,
    kAreaPreamp = 4,    ///< the preamp of an input, by the input's index
    kAreaInputSend = 5, ///< 5 to 13: the first to ninth send of the inputs
    kAreaAuxSend = 14,  ///< 14 to 22: the first to ninth send of the aux buses
    kAreaEnd = 23
};

inline EChannelArea GetInputSendArea (int send) { return static_cast<EChannelArea> (kAreaInputSend + send); }
inline EChannelArea GetAuxSendArea (int send) { return static_cast<EChannelArea> (kAreaAuxSend + send); }
inline bool IsInputSendArea (int area) { return area >= kAreaInputSend && area < kAreaAuxSend; }
inline bool IsAuxSendArea (int area) { return area >= kAreaAuxSend && area < kAreaEnd; }

/** Whose channels the channels of an area are: inputs, outputs, aux buses, or nobody's. */
inline EChannelArea GetOwnerArea (int area)
{
    if (area == kAreaInput || area == kAreaPreamp || IsInputSendArea (area))
        return kAreaInput;

    if (area == kAreaAux || IsAuxSendArea (area))
        return kAreaAux;

    return area == kAreaOutput ? kAreaOutput : kNoArea;
}

enum ELoadArea : int
{
    kLoadDSP = 0,
    kLoadProgram = 1,
    kLoadMemory = 2
};

/** What an input has in front of its converter, by which its cell is drawn. */
enum EInputConfiguration : int
{
    kInputUnknown = 0,
    kInputHasPreamp = 1,
    kInputHasPad = 2,
    kInputHasSRConvert = 3,
    kInputHasGain = 4
};

enum ENumInserts : int
{
    kShownInserts = 0, ///< four at most, unless another program has taken over the mixer
    kAllInserts = 1
};
