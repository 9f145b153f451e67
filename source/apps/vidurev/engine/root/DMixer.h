#pragma once

#include "vocabulary/CMxObject.h"

class CMxBase;
class CMxRoot;
class CMxUndoManager;
class CZTK2Info;
class DeviceList;
class GlobalSettings;
class IdentifyDevice;
class ZTPlugInInstance;

/** What the whole engine shares: the tree with its object registry, and the services around it. */
namespace DMixer
{

//======================================================================================================================
/** The root of the tree, null before the engine has started and after it has stopped. */
CMxRoot* GetRoot();

GlobalSettings* GetGlobalSettings();   ///< never null: created on first use
DeviceList* GetDeviceList();           ///< never null
IdentifyDevice* GetDeviceIdentifier(); ///< never null

/** The device-information service, null before the engine has started. */
CZTK2Info* GetZTK2Info();

/** The input-header plug-in that keeps the plug-in layer loaded, or null. */
ZTPlugInInstance* GetDummyPlugin();

/** Set by the application before the engine starts, not owned. */
void SetUndoManager (CMxUndoManager*);
CMxUndoManager* GetUndoManager();

//======================================================================================================================
/** Whether the session has unsaved changes. */
bool HasMixerTreeBeenModified();
void MixerTreeHasBeenModified (bool);

/** Whether a session has been built into the tree yet. */
bool GetHaveLoadedSession();
void SetHaveLoadedSession (bool = true);

/** 1 for a software identifier (1 to 32766), 2 for a unit's (32768 and above), 0 for one that names
    nothing. */
int TypeOfDeviceHwID (std::uint64_t);

void VisuallyIdentifyDevice (std::uint64_t hardwareId);

//======================================================================================================================
/** A part of the program that stores its own XML inside saved sessions. */
class ClientDataCallback
{
public:
    virtual ~ClientDataCallback() = default;

    /** The element to store, or null. */
    virtual std::unique_ptr<juce::XmlElement> getClientData (CMxObject* root) = 0;
    virtual juce::String getClientDataID() = 0;

    /** Gets the stored element back; it stays the caller's. */
    virtual void setClientData (CMxObject* root, const juce::XmlElement&) = 0;
};

/** The callback is not owned. The handle is never 0 and removes the registration. */
Status RegisterClientDataCallback (ClientDataCallback*, std::uint64_t& handle);
void UnregisterClientDataCallback (std::uint64_t handle);

/** Appends one "client_data" element for each callback that has data. */
void GetClientData (CMxObject* root, juce::XmlElement& mixerTree);

/** Hands each "client_data" element to the callback of its identifier. */
void SetClientData (CMxObject* root, const juce::XmlElement& mixerTree);

} // namespace DMixer
