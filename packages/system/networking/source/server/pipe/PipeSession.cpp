#include "server/pipe/PipeSession.h"

#include "engine/model/CMxMixerTree.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/root/DMixer.h"
#include "engine/root/SessionTree.h"
#include "engine/root/StHardwareCache.h"
#include "engine/services/PluginWindow.h"
#include "engine/session/MixPrint.h"
#include "engine/session/SessionFileManager.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFolders.h"

namespace
{
/** The session that has arrived and not been loaded yet. */
std::unique_ptr<juce::XmlElement> gRemoteSessionXmlToLoad;
bool sIsLoading = false;

juce::String sessionName() { return juce::String (ZTFolders::preferences()) + "/extAppSyncSession"; }

DMixer::Status build (const juce::XmlElement& session)
{
    auto* root = CMxMixerTree::get().GetRoot();
    auto* sessions = getSessionFileManager();

    if (root == nullptr)
        return DMixer::kStatusNotFound;

    if (sessions != nullptr && ! sessions->SessionMatchesHardware (&session))
        return DMixer::kStatusRefused;

    DMixer::StHardwareCache hardware;
    hardware.initialize (root);
    PluginWindow::closeAllCurrentlyOpenWindows (true);

    // A recording project that opens can't ask. Its mixer comes as far as this version knows it.
    DMixer::SetDisplayDialogOnSessionVersionMismatch (false);
    const auto status = DMixer::BuildMixerTreeFromXMLElement (session);

    if (status == DMixer::kStatusOk)
    {
        if (sessions != nullptr)
            sessions->ClearCurSession(); // or saving would put the project's mixer into the user's file
        root->SetString (kPropSessionGetName, sessionName());
        DMixer::MixerTreeHasBeenModified (false);
    }
    else if (sessions != nullptr && root->ChildrenOfType (kMixer).isEmpty())
        sessions->SessionLoadFailed (true); // else the mixers are as they were

    return status;
}

juce::String textOf (std::unique_ptr<juce::XmlElement> tree)
{
    juce::XmlElement::TextFormat format;
    format.newLineChars = nullptr;
    return tree != nullptr ? tree->toString (format) : juce::String();
}

/** What is replaced counts as saved; if nothing is, it has its changes again. A session with a file of its own isn't a project's. */
class StKeptElsewhere
{
public:
    explicit StKeptElsewhere (bool isKept)
    {
        auto* root = CMxMixerTree::get().GetRoot();
        mustPutBack = isKept && root != nullptr && root->GetBool (kPropDirty)
                      && root->GetString (kPropSessionGetName) == sessionName();
        if (mustPutBack)
            DMixer::MixerTreeHasBeenModified (false);
    }
    ~StKeptElsewhere()
    {
        if (mustPutBack && session == DMixer::GetSessionNumber())
            DMixer::MixerTreeHasBeenModified (true);
    }

private:
    bool mustPutBack = false;
    const int session = DMixer::GetSessionNumber();
};
} // namespace

DMixer::Status PipeSession::load (const juce::String& xml, bool isPresentKept)
{
    auto session = ZTSafeParser::parseXml (xml);

    if (session == nullptr)
        return DMixer::kStatusBadXml;

    const StKeptElsewhere kept (isPresentKept);

    gRemoteSessionXmlToLoad = std::move (session);

    if (sIsLoading)
        return DMixer::kStatusOk;

    const juce::ScopedValueSetter<bool> loading (sIsLoading, true, false);
    auto status = DMixer::kStatusOk;

    while (gRemoteSessionXmlToLoad != nullptr)
        status = build (*std::exchange (gRemoteSessionXmlToLoad, nullptr));

    return status;
}

juce::String PipeSession::save() { return textOf (DMixer::SaveToXml()); }

juce::String PipeSession::handOut()
{
    auto xml = save();
    if (auto* sessions = getSessionFileManager())
        sessions->MixWasSaved ([xml] { return getPrint (xml); });
    return xml;
}

juce::int64 PipeSession::getPrint()
{
    const auto tree = DMixer::SaveToXml();
    return tree != nullptr ? getMixPrint (*tree) : 0;
}

juce::int64 PipeSession::getPrint (const juce::String& xml)
{
    const auto tree = ZTSafeParser::parseXml (xml);
    return tree != nullptr ? getMixPrint (*tree) : 0;
}

/** Whoever has read a session writes its empty properties in a short form. */
bool PipeSession::isHeard (const juce::String& xml)
{
    const auto treeIn = [] (const juce::String& document)
    {
        const std::string_view text (document.toRawUTF8());
        return text.substr (std::min (text.find ("<mixer_tree"), text.size()));
    };
    constexpr std::string_view emptyThere = "/>", emptyHere = "></property>";
    const auto now = save();
    auto there = treeIn (xml), here = treeIn (now);
    while (! there.empty() && ! here.empty())
    {
        const auto [end, other] = std::mismatch (there.begin(), there.end(), here.begin(), here.end());
        there.remove_prefix (size_t (end - there.begin()));
        here.remove_prefix (size_t (other - here.begin()));
        if (there.substr (0, emptyThere.size()) != emptyThere
            || here.substr (0, emptyHere.size()) != emptyHere)
            break;
        there.remove_prefix (emptyThere.size());
        here.remove_prefix (emptyHere.size());
    }
    return there.empty() && here.empty();
}
