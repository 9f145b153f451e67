#pragma once

#include "engine/model/EngineServers.h"
#include "engine/session/DiskLine.h"
#include "server/mixer/CMxNtwk_Maps.h"
#include "server/mixer/CMxNtwk_ObjectCallbacks.h"
#include "server/tree/ZTSrv_Server.h"

#include <optional>

/** Serves the mixer tree on the mixer port. The console reaches the engine this way like any other client. */
class CMxNtwk_Server : public ZTSrv_Server, public EngineServers
{
public:
    CMxNtwk_Server();
    ~CMxNtwk_Server() override;

    bool AreMetersWanted() const override { return ClientsRequireMeters(); }
    void SendChangesNow() override { SendUpdateQueue (mUpdateQueue, true); }
    void TellAll (const juce::String& path, const juce::var& data) override;
    void Tell (const ZTSrv_Client&, const juce::String& path, const juce::var& data) override;

    /** Starts serving. False without a tree, or when the port can't be had; the engine works on without. */
    bool initialize() override;
    void shutdown() override;
    bool startNetworking() override;

    /** A page for people who try the port with a browser. */
    void httpGetReceived (Ntwk_Socket* socket, const juce::String& url) override;
    void commandReceived (Ntwk_Socket* socket, Ntwk_Command& command) override;

    ZTSrv_Maps* getMaps() override { return &mMaps; }
    void addPropertyCallback (ZTSrv_Object* object, ZTSrv_Property property) override;
    int setObjectValue (ZTSrv_Object* object, ZTSrv_Property property, const Ntwk_SetCommand& command,
                        int flags) override;
    juce::String whyRefused (ZTSrv_Object* object, ZTSrv_Property property) override;
    std::shared_ptr<void> readTogether() override;
    void startTellingPlaces (Ntwk_Socket*) override;
    bool mayInterrupt (const juce::URL& url) override;
    int postCommand (ZTSrv_Object* object, juce::String& name, juce::var& arguments,
                     juce::var& result) override;
    void beginPost (Ntwk_Socket* socket, ZTSrv_Object* object, const juce::String& name,
                    const juce::var& arguments, const Run& run) override;
    void sendUpdateCommand (const juce::String& url, Ntwk_Socket* socket, ZTSrv_Object* object,
                            ZTSrv_Property property) override;
    void subscribeToObjectChildren (ZTSrv_Object* object, ZTSrv_Parameters& parameters, Ntwk_Socket* socket,
                                    bool subscribe) override;
    void addPropertyArrayEntry (ZTSrv_Object* object, ZTSrv_Property property,
                                Ntwk_UpdateCommand& update) override;
    void getObjectCommandVar (ZTSrv_Object* object, ZTSrv_Parameters& parameters,
                              juce::var& description) override;
    bool getPropertyVar (ZTSrv_Object* object, ZTSrv_Property property, ZTSrv_Parameters& parameters,
                         juce::var& description) override;
    void getCommandVar (ZTSrv_Object* object, const juce::String& name, ZTSrv_Parameters& parameters,
                        juce::var& description) override;
    void getObjectInfoVar (ZTSrv_Object* object, ZTSrv_Parameters& parameters,
                           juce::var& description) override;

private:
    static DMixer::Status _propertyChangeCallback (DMixer::Property property, const DMixer::PropValue& value,
                                                   void* context, DMixer::CMxObject* object);
    void propertyChangeCallback (DMixer::Property property, const DMixer::PropValue& value, CMxBase* object);
    void handleMixerState (int state);
    void placesHaveChanged();
    /** Tells who wants to know when paths begin to lead elsewhere, between what was meant by them before and now. */
    void checkPlaces (int state);
    void tellPlaces (const std::set<Ntwk_Socket*>&);
    /** Whether the command may be meant for another unit than the one at its path by now. */
    bool isOutdated (Ntwk_Socket* socket, const Ntwk_Command& command);
    bool isPlayed (const juce::URL& url);
    std::optional<DMixer::Property> findFileProperty (const Ntwk_Command& command);

    /** This client's next request waits a moment for his turn, since it may build on that. */
    static void joinDiskLine (Ntwk_Socket*, DiskLine::Request);

    std::unique_ptr<Ntwk_UpdateCommand> createPropertyValueCmd (CMxBase* object, DMixer::Property property,
                                                                const DMixer::PropValue& value,
                                                                const juce::String& url);
    void AddUpdateCommandToQueue (UpdateQueue& queue, const juce::String& path,
                                  std::unique_ptr<Ntwk_UpdateCommand> command);
    void getFolderInfoVar (CMxBase* object, DMixer::ObjectType type, ZTSrv_Parameters& parameters,
                           juce::var& out);

    CMxNtwk_Maps mMaps;
    int mMixerState = 1; ///< the last one that meant ready or unloaded
    int mLastState = 1;
    CMxNtwk_ObjectCallbacks mObjectCallbacks;

    /** Clients that have asked for nothing since units changed places. */
    std::set<std::weak_ptr<ZTSrv_Client>, std::owner_less<>> mUninformed;
    juce::uint32 mPlacesChangedAt = 0;
    int mNumPlaceChanges = 0;
    juce::Array<juce::var> mPlaces;               ///< as clients were told
    std::map<juce::String, juce::var> mLastLists; ///< of files, by path, for when their disk gives no answer

    JUCE_DECLARE_WEAK_REFERENCEABLE (CMxNtwk_Server)
};
