#include "engine/root/DMixer.h"

#include "engine/model/CMxMixerTree.h"
#include "engine/root/CMxRoot.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/settings/HardwareIds.h"

namespace
{

CMxUndoManager* s_UndoManager = nullptr;
bool s_haveLoadedSession = false;
bool s_shouldDisplayDialogOnSessionVersionMismatch = true;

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

void SetUndoManager (CMxUndoManager* manager) { s_UndoManager = manager; }
CMxUndoManager* GetUndoManager() { return s_UndoManager; }

//==========================================================================================================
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

void MixerHasBeenChanged (CMxBase& object)
{
    if (auto* root = GetRoot())
        root->MixerHasBeenChanged (object);
}

bool GetHaveLoadedSession() { return s_haveLoadedSession; }
void SetHaveLoadedSession (bool loaded) { s_haveLoadedSession = loaded; }

bool GetDisplayDialogOnSessionVersionMismatch() { return s_shouldDisplayDialogOnSessionVersionMismatch; }
void SetDisplayDialogOnSessionVersionMismatch (bool display)
{
    s_shouldDisplayDialogOnSessionVersionMismatch = display;
}

int TypeOfDeviceHwID (std::uint64_t id)
{
    constexpr std::uint64_t firstHardwareID = 32768;
    if (id >= firstHardwareID)
        return 2;
    return id >= 1 && id <= HardwareIds::lastSoftwareId ? 1 : 0;
}

//==========================================================================================================
void addToObjectList (CMxBase* object)
{
    if (object != nullptr)
        CMxMixerTree::get().Add (*object);
}

void removeFromObjectList (CMxBase* object)
{
    if (object != nullptr)
        CMxMixerTree::get().Remove (*object);
}

CMxObject* FindObject (std::uint32_t objectID) { return CMxMixerTree::get().Find (objectID); }

} // namespace DMixer
