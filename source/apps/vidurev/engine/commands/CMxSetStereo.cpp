#include "engine/commands/CMxSetStereo.h"

#include "engine/channels/CMxInput.h"
#include "engine/commands/ObjectXml.h"
#include "engine/model/CMxPathConverter.h"

namespace
{
/** What linking changes besides the state that sessions keep. */
constexpr DMixer::Property notInSessions[] = { kPropSoloSafe, kPropIsolate };

/** Both inputs of the pair that an input belongs to, left one first; none without a partner. */
juce::StringArray pairOf (const juce::String& path)
{
    auto* input = dynamic_cast<CMxInput*> (CMxPathConverter::PathToObject (path));
    bool isRight = false;
    auto* partner = input != nullptr ? input->GetStereoPartner (&isRight) : nullptr;
    if (partner == nullptr)
        return {};
    const auto partnerPath = CMxPathConverter::ObjectToPath (partner);
    return isRight ? juce::StringArray{ partnerPath, path } : juce::StringArray{ path, partnerPath };
}
} // namespace

CMxSetStereo::CMxSetStereo (const juce::String& inputPath, bool on) : path (inputPath), stereo (on)
{
    for (const auto& channel : pairOf (path))
    {
        auto state = ObjectXml::take (channel);
        auto* input = CMxPathConverter::PathToObject (channel);
        for (const auto property : notInSessions)
            CMxBase::AddPropertyXmlElement (state.get(), property, juce::String (input->GetBool (property)));
        before.emplace_back (channel, std::move (state));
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

    for (const auto& [channel, state] : before)
        ObjectXml::load (channel, state.get());
    return true;
}
