#include "engine/root/OverriddenSession.h"

#include "engine/channels/CMxInput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/session/SessionFileManager.h"
#include "platform/ZTFolders.h"

bool OverriddenSession::Save()
{
    auto* manager = getSessionFileManager();
    if (manager == nullptr || root.IsOverridden())
        return true;

    const auto target =
        juce::File (ZTFolders::caches())
            .getNonexistentChildFile ("OverriddenSession", SessionFileManager::extension, false);
    if (! manager->SaveWithOrigPathAndState (target))
    {
        juce::Logger::writeToLog ("The session could not be saved to " + target.getFullPathName()
                                  + ": the mixer is not handed over to another application");
        return false;
    }

    manager->SaveLastUsedSession(); // after a crash the next start must have the user's mixer
    copy = target;
    file = manager->GetCurSession();
    name = root.GetString (kPropSessionGetName);
    isDirty = root.HasMixerTreeBeenModified();
    manager->ClearCurSession(); // or saving would put the application's mixer into the user's file
    return true;
}

void OverriddenSession::Restore()
{
    constexpr unsigned kUserInserts = 4;

    auto* manager = getSessionFileManager();
    if (manager == nullptr || ! copy.existsAsFile())
        return;

    for (auto* mixer : root.MixersByPosition())
    {
        mixer->DisableLLMDiskChannels();
        mixer->ResetToDefaultPostFaderState();
        for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
        {
            input->SetBool (kPropSoloSafe, false);
            for (unsigned i = kUserInserts; auto* effect = input->FindChild (kEffect, i); ++i)
                effect->SetString (kPropEffectName, {});
        }
    }

    // A copy of the application's mixer would take the place of one that the user needs.
    root.SetBool (kPropDirty, false);
    if (manager->Open (copy, false) != DMixer::kStatusOk)
    {
        juce::Logger::writeToLog ("The session from before could not be restored; it is kept in "
                                  + copy.getFullPathName());
        return;
    }

    copy.deleteFile();
    copy = juce::File();
    manager->SetCurSession (file);
    root.SetString (kPropSessionGetName, name); // a recording project's has no file
    root.SetBool (kPropDirty, isDirty);
}
