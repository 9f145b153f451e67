#include "engine/session/SessionDocument.h"

#include "engine/model/SessionUpgrade.h"
#include "engine/model/StLastUsedSession.h"
#include "engine/root/SessionTree.h"
#include "platform/ZTFileOps.h"

namespace
{
constexpr auto settingsTag = "vidurev_settings";

/** Takes what a state says of isolation out of it for as long as one exists. */
class StWithoutIsolation
{
public:
    explicit StWithoutIsolation (juce::XmlElement& tree) { takeFrom (tree); }
    ~StWithoutIsolation()
    {
        for (auto& [object, isolation] : taken)
            object->insertChildElement (isolation.release(), place);
    }

private:
    void takeFrom (juce::XmlElement& element)
    {
        for (auto* object : element.getChildWithTagNameIterator ("mixer_object"))
        {
            auto* isolation = object->getChildElement (place);
            if (isolation != nullptr && IsPropertyElement (*isolation, kPropIsolate))
            {
                object->removeChildElement (isolation, false);
                taken.emplace_back (object, isolation);
            }
            takeFrom (*object);
        }
    }

    static constexpr int place = 1; ///< behind the name
    std::vector<std::pair<juce::XmlElement*, std::unique_ptr<juce::XmlElement>>> taken;

    JUCE_DECLARE_NON_COPYABLE (StWithoutIsolation)
};
} // namespace

std::unique_ptr<juce::XmlElement> SessionDocument::make()
{
    auto tree = DMixer::SaveToXml();
    if (tree == nullptr)
        return nullptr;

    auto document = std::make_unique<juce::XmlElement> ("ztk_mixer_session");
    document->createNewChildElement (settingsTag)->setAttribute ("version", 1);
    document->addChildElement (tree.release());
    return document;
}

std::unique_ptr<juce::XmlElement> SessionDocument::makeState()
{
    const StLastUsedSession lastUsed;
    return make();
}

juce::XmlElement* SessionDocument::getSettings (const juce::XmlElement& document)
{
    return document.getChildByName (settingsTag);
}

bool SessionDocument::write (const juce::XmlElement& document, const juce::File& file)
{
    return ZTFileOps::writeWhole (file.getFullPathName().toStdString(), document.toString().toStdString());
}

bool SessionDocument::writeAsSession (juce::XmlElement& state, const juce::File& file)
{
    const StWithoutIsolation session (*state.getChildByName ("mixer_tree"));
    return write (state, file);
}
