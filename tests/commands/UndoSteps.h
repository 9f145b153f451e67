/*
 * Lets tests act as two clients and move through the undo history. The value of kPropUndoRedo is
 * the place in that history: asking for one less undoes a step, asking for one more redoes it.
 * Requests made outside ask(), or with a null client, belong to no client.
 */
#pragma once

#include "commands/CommandsTest.h"
#include "server/tree/ZTSrv_Client.h"

/** Two clients at two channels, and the steps that they leave behind. */
class UndoSteps : public CommandsTest
{
protected:
    int state() { return Root().GetInt (kPropUndoRedo); }
    DMixer::Status stepBack() { return Root().SetInt (kPropUndoRedo, state() - 1); }
    /** False when a step is refused. */
    bool stepBackTo (int start)
    {
        while (state() != start)
            if (stepBack() != DMixer::kStatusOk)
                return false;
        return true;
    }
    DMixer::Status stepForward() { return Root().SetInt (kPropUndoRedo, state() + 1); }

    /** What a client asks for. */
    template <typename Request>
    static void ask (const ZTSrv_Client::Ptr& client, Request&& request)
    {
        /* It needs a name, since a temporary would be gone before the request runs. */
        const ZTSrv_Client::StRequest working (client);
        request();
    }

    void record (const ZTSrv_Client::Ptr& client, bool on)
    {
        ask (client, [&] { Root().SetBool (kPropUndoRecording, on); });
    }
    static void fade (const ZTSrv_Client::Ptr& client, CMxInput& input, std::initializer_list<float> levels)
    {
        for (const float dB : levels)
            ask (client, [&] { input.SetFloat (kPropFaderLevel, dB); });
    }

    ZTSrv_Client::Ptr console = std::make_shared<ZTSrv_Client>(), tablet = std::make_shared<ZTSrv_Client>();
    CMxInput& a = Input (*mixer, 0);
    CMxInput& b = Input (*mixer, 1);
};
