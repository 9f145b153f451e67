#include "engine/channels/St48VPower.h"

#include "engine/channels/CMxInput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "platform/app/ZTDialogs.h"

using namespace DMixer;

St48VPower* St48VPower::s48VPower = nullptr;

namespace
{
using Inputs = std::vector<std::uint32_t>;

Inputs inTreeOrder (const Inputs& requested)
{
    Inputs ordered;
    if (auto* root = GetRoot())
        for (auto* mixer : root->MixersInStorageOrder())
            for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
                if (std::find (requested.begin(), requested.end(), input->GetObjectID()) != requested.end())
                    ordered.push_back (input->GetObjectID());
    return ordered;
}

/** Asks for the first input that still has a preamp, and after the answer for the others. The answer for the left
    channel of a pair holds for both. */
void askFor (Inputs inputs)
{
    while (! inputs.empty())
    {
        const auto id = inputs.front();
        inputs.erase (inputs.begin());
        auto* input = dynamic_cast<CMxInput*> (FindObject (id));
        if (input == nullptr || ! input->SupportsPreamp() || input->IsLinkedRightChannel())
            continue;

        ZTDialogs::askLater (
            "+48V Enabled In Session",
            "Channel " + input->GetString (kPropName)
                + " currently has +48v disabled, but +48v is enabled for this channel in the session you are "
                  "loading. Do you want to enable +48v for this channel?",
            { "OK", "Cancel" },
            [id, inputs] (int answer)
            {
                auto* answered = dynamic_cast<CMxInput*> (FindObject (id));
                if (answer == 0 && answered != nullptr && answered->SupportsPreamp())
                    answered->SetBool (kProp48VEnable, true);
                askFor (inputs);
            });
        return;
    }
}
} // namespace

St48VPower::St48VPower()
{
    if (s48VPower == nullptr)
        s48VPower = this;
}

St48VPower::~St48VPower()
{
    if (s48VPower != this)
        return;
    s48VPower = nullptr;
    askFor (inTreeOrder (m_requested));
}

void St48VPower::set48VPowerLater (const CMxInput& input)
{
    if (s48VPower != nullptr)
        s48VPower->m_requested.push_back (input.GetObjectID());
}
