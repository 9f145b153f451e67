/*
 * Searches the outputs of mixer 0 in order and returns the first whose type is monitor. Without a
 * root or a mixer the count is 0, so the loop never runs and the result is null.
 */
#include "shell/MonitorOutput.h"

#include "engine/channels/IOTypes.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/root/DMixer.h"

DMixer::CMxObject* FindMonitorOutput()
{
    using namespace DMixer;
    auto* root = CMxMixerTree::get().GetRoot();
    CMxObject* mixer = root != nullptr ? root->FindChild (kMixer, 0) : nullptr;
    for (int i = 0, end = mixer != nullptr ? mixer->NumChildrenOfType (kOutput) : 0; i < end; ++i)
        if (auto* output = mixer->FindChild (kOutput, (unsigned) i);
            output != nullptr && output->GetInt (kPropIOType) == kIOMonitor)
            return output;
    return nullptr;
}
