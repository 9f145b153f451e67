#include "engine/root/DMixer.h"

#include "engine/commands/CMxUndoManager.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/root/CMxRoot.h"
#include "engine/settings/GlobalSettings.h"
#include "vocabulary/HardwareIds.h"

namespace
{

bool s_haveLoadedSession = false;

} // namespace

namespace DMixer
{

CMxRoot* GetRoot() { return dynamic_cast<CMxRoot*> (CMxMixerTree::get().GetRoot()); }

GlobalSettings* GetGlobalSettings()
{
    // The toolkit deletes it at shutdown.
    static auto* const settings = new GlobalSettings();
    return settings;
}

void SetUndoManager (CMxUndoManager* manager) { UndoKeeper::Set (manager); }
CMxUndoManager* GetUndoManager() { return static_cast<CMxUndoManager*> (UndoKeeper::Get()); }

//======================================================================================================================
bool HasMixerTreeBeenModified()
{
    const auto* root = GetRoot();
    return root != nullptr && root->HasMixerTreeBeenModified();
}

void MixerTreeHasBeenModified (bool modified)
{
    if (auto* root = GetRoot())
        root->MixerTreeHasBeenModified (modified);
}

bool GetHaveLoadedSession() { return s_haveLoadedSession; }
void SetHaveLoadedSession (bool loaded) { s_haveLoadedSession = loaded; }

int TypeOfDeviceHwID (std::uint64_t id)
{
    constexpr std::uint64_t firstHardwareID = 32768;
    if (id >= firstHardwareID)
        return 2;
    return id >= 1 && id <= HardwareIds::lastSoftwareId ? 1 : 0;
}

} // namespace DMixer
