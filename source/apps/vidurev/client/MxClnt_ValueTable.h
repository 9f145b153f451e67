#pragma once

#include "client/MxClnt_Listener.h"
#include "client/ZTClnt_Key.h"

/** By which number each copied value of the mixer reports its changes. */
enum MxClnt_ValueID : int
{
    kValueSilent = 0, ///< nobody hears of it
#define MX_VALUE(id, name, callback, keys, selector, undo) kValue##name = id,
#include "client/MxClnt_Values.inc"
#undef MX_VALUE
    kValueMeterLevel = 117,
    kValueMeterPeakLevel = 118,
    kValueSupportsMixToMono = 135,
    kValueSupportsSurroundStereoFoldDown = 149
};

/** What a change of a value leads to. */
struct MxClnt_ValueInfo
{
    MxClnt_Listener::ESelector selector = MxClnt_Listener::kNoSelector;
    int keys = 0; ///< the kinds of key with which a change is delivered
    void (*call) (MxClnt_Listener&, const ZTClnt_Key&) = nullptr;
    bool isGesture = false; ///< whether one undo takes back what its control has changed

    /** For a number that is no value's: without selector. */
    static const MxClnt_ValueInfo& get (int valueID);
};
