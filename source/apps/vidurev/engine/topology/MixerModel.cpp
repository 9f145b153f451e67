#include "engine/topology/MixerModel.h"

using namespace DMixer;

void MixerModel::AddTalkback (int hardwareInput)
{
    talkback = true;
    talkbackInput = hardwareInput;
    inputs.push_back ({ kIOTalkbackMic, 1, {}, ChannelRule::talkback });
    inputRoutes.push_back ({ "TALKBACK 1", 2, kIOTalkbackMic, 0, "1111" });
}

void MixerModel::AddTalkbackToSession (int hardwareInput)
{
    session.inputs.push_back ({ "TALKBACK", 1, kIOTalkbackMic, hardwareInput });
    session.inputs.push_back (
        { "UNAVAILABLE", 1, kIOUnassigned, hardwareInput + 1, FactorySession::disabled });
}
