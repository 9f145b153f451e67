#include "shell/MonitorOutput.h"

#include "engine/channels/IOTypes.h"
#include "engine/model/DMixer.h"
#include "engine/root/CMxRoot.h"

DMixer::CMxObject* FindMonitorOutput()
{
    using namespace DMixer;
    auto* root = GetRoot();
    CMxObject* mixer = root != nullptr ? root->FindChild (kMixer, 0) : nullptr;
    for (int i = 0, end = mixer != nullptr ? mixer->NumChildrenOfType (kOutput) : 0; i < end; ++i)
        if (auto* output = mixer->FindChild (kOutput, (unsigned) i);
            output != nullptr && output->GetInt (kPropIOType) == kIOMonitor)
            return output;
    return nullptr;
}
