#include "engine/commands/CMxSetStereo.h"

#include "engine/model/CMxPathConverter.h"

CMxSetStereo::CMxSetStereo (const juce::String& inputPath, bool on)
    : path (inputPath), stereo (on), before (inputPath)
{
}

bool CMxSetStereo::redo()
{
    if (auto* input = CMxPathConverter::PathToObject (path))
        input->SetBool (kPropStereo, stereo);
    return true;
}

bool CMxSetStereo::undo()
{
    if (auto* input = CMxPathConverter::PathToObject (path))
        input->SetBool (kPropStereo, ! stereo);
    before.restore();
    return true;
}
