#include "remote/DMixerRemote.h"

#include "remote/RemoteTree.h"

using namespace DMixer;

CMxObject* DMixer::GetRoot() { return DMixerRemote::RemoteTree::get().getRoot(); }
CMxObject* DMixer::FindObject (std::uint32_t objectID)
{
    return DMixerRemote::RemoteTree::get().find (objectID);
}

namespace DMixerRemote
{
namespace
{
constexpr int loadPollMs = 100;

bool isMessageThread() { return juce::MessageManager::existsAndIsLockedByCurrentThread(); }

/** Calls a function with every "kPropMixerTypeId" of the session's mixers until it answers false. */
template <typename Function>
void forEachMixerType (const juce::XmlElement* session, Function&& function)
{
    const auto* tree = session != nullptr && session->hasTagName ("ztk_mixer_session")
                           ? session->getChildByName ("mixer_tree")
                           : session;
    const auto* root =
        tree != nullptr && tree->hasTagName ("mixer_tree") ? tree->getChildByName ("mixer_object") : nullptr;
    if (root == nullptr)
        return;
    for (const auto* object : root->getChildWithTagNameIterator ("mixer_object"))
        if (object->getStringAttribute ("type") == "kMixer")
            for (const auto* property : object->getChildWithTagNameIterator ("property"))
                if (property->getStringAttribute ("id") == "kPropMixerTypeId"
                    && ! function (property->getAllSubText().getIntValue()))
                    return;
}
} // namespace

void Join()
{
    auto& link = EngineLink::get();
    link.setListener ([] { RemoteTree::get().update(); });
    link.addReference();
}

bool Initialize (int limitMs)
{
    Join();
    return WaitForMixer (limitMs);
}

void Cleanup()
{
    if (EngineLink::get().removeReference() && isMessageThread())
        RemoteTree::get().DeleteMixerTree (false);
}

bool WaitForMixer (int limitMs)
{
    const bool isUp = EngineLink::get().request (limitMs) != nullptr;
    if (isUp && isMessageThread())
        RemoteTree::get().update();
    return isUp;
}

void ExcludeObjectType (ObjectType type) { EngineLink::get().ExcludeObjectType (type); }

//======================================================================================================================
juce::MemoryBlock SaveToText (PlugInNote* speaker)
{
    juce::MemoryBlock text;
    if (const auto engine = EngineLink::get().getClient())
        engine->SaveToSessionText (text, speaker);
    return text;
}

std::unique_ptr<juce::XmlElement> SaveToXml()
{
    std::unique_ptr<juce::XmlElement> session;
    if (const auto engine = EngineLink::get().getClient())
        engine->SaveToSessionXml (session);
    return session;
}

Status LoadFromXml (const juce::XmlElement& session)
{
    return LoadFromText (session.toString (juce::XmlElement::TextFormat().singleLine()), nullptr);
}

Status LoadFromText (const juce::String& session, PlugInNote* speaker)
{
    const auto engine = EngineLink::get().getClient();
    return engine != nullptr ? engine->LoadFromSessionText (session, speaker) : PipeClient::noAnswer;
}

void Introduce (const PlugInNote& note, bool isNews) { EngineLink::get().introduce (note, isNews); }
void Dismiss (const juce::String& plugIn, bool isNews) { EngineLink::get().dismiss (plugIn, isNews); }

bool WaitUntilLoaded (int limitMs)
{
    const auto end = juce::Time::getMillisecondCounterHiRes() + limitMs;
    while (const auto engine = EngineLink::get().getClient())
    {
        if (EngineLink::isMixerReady (*engine))
            return true;
        if (juce::Time::getMillisecondCounterHiRes() > end)
            break;
        juce::Thread::sleep (loadPollMs);
    }
    return false;
}

PropValue GetRootProperty (Property property)
{
    PropValue value;
    if (const auto engine = EngineLink::get().getClient())
        engine->GetProperty (0, property, value);
    return value;
}

Status SetRootProperty (Property property, const PropValue& value)
{
    const auto engine = EngineLink::get().getClient();
    return engine != nullptr ? engine->SetProperty (0, property, value) : PipeClient::noAnswer;
}

bool IsFromOwnLoad()
{
    const auto* engine = RemoteTree::get().getClient();
    return engine != nullptr && engine->isFromOwnLoad();
}

//======================================================================================================================
void AddTreeListener (TreeListener& listener) { RemoteTree::get().listeners.add (&listener); }
void RemoveTreeListener (TreeListener& listener) { RemoteTree::get().listeners.remove (&listener); }
CMxObject* GetMonitorOutput() { return RemoteTree::get().getMonitorOutput(); }
void RebuildMixerTree() { EngineLink::get().readTree(); }

//======================================================================================================================
int GetXmlMixerType (const juce::XmlElement* session)
{
    int first = -1;
    forEachMixerType (session,
                      [&] (int type)
                      {
                          first = type;
                          return false;
                      });
    return first;
}

bool IsMixedMultiUnitXml (const juce::XmlElement* session)
{
    const int first = GetXmlMixerType (session);
    bool isMixed = false;
    forEachMixerType (session, [&] (int type) { return ! (isMixed = type != first); });
    return isMixed;
}
} // namespace DMixerRemote
