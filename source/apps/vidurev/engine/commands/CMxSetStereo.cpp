#include "engine/commands/CMxSetStereo.h"

#include "engine/channels/CMxInput.h"
#include "engine/model/CMxPathConverter.h"

namespace
{
/** Both inputs of the pair that an input belongs to, left one first; null without a partner. */
std::pair<CMxInput*, CMxInput*> pairOf (const juce::String& path)
{
    auto* input = dynamic_cast<CMxInput*> (CMxPathConverter::PathToObject (path));
    bool isRight = false;
    auto* partner = input != nullptr ? input->GetStereoPartner (&isRight) : nullptr;
    if (partner == nullptr)
        return {};
    return isRight ? std::make_pair (partner, input) : std::make_pair (input, partner);
}
} // namespace

CMxSetStereo::CMxSetStereo (const juce::String& inputPath, bool on) : path (inputPath), stereo (on)
{
    if (const auto [leftInput, rightInput] = pairOf (path); leftInput != nullptr)
    {
        left = leftInput->ToXml();
        right = rightInput->ToXml();
    }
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

    const auto [leftInput, rightInput] = pairOf (path);
    if (leftInput != nullptr && left != nullptr)
        leftInput->FromXml (*left, false, 0);
    if (rightInput != nullptr && right != nullptr)
        rightInput->FromXml (*right, false, 0);
    return true;
}
