#include "engine/commands/CMxSetStereo.h"

#include "engine/channels/CMxInput.h"
#include "engine/model/CMxPathConverter.h"

namespace
{
CMxInput* inputAt (const juce::String& path)
{
    return dynamic_cast<CMxInput*> (CMxPathConverter::PathToObject (path));
}
} // namespace

CMxSetStereo::CMxSetStereo (const juce::String& inputPath, bool on)
    : path (inputPath), stereo (on), before (inputPath)
{
    auto* input = inputAt (path);
    pairedSince = on || input == nullptr ? CMxUndoableProperty::GetNumRecords() : input->GetPairedSince();
}

void CMxSetStereo::set (bool on) const
{
    if (auto* input = inputAt (path))
    {
        input->SetBool (kPropStereo, on);
        input->SetPairedSince (pairedSince);
    }
}

bool CMxSetStereo::redo()
{
    set (stereo);
    return true;
}

bool CMxSetStereo::undo()
{
    set (! stereo);
    before.restore();
    return true;
}
