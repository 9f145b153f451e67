#pragma once

#include "server/transport/Ntwk_Command.h"
#include "server/transport/Ntwk_Server.h"
#include "server/transport/Ntwk_Socket.h"
#include "server/tree/ZTSrv_Client.h"
#include "server/tree/ZTSrv_Maps.h"
#include "server/tree/ZTSrv_Parameters.h"
#include "server/tree/ZTSrv_PathCallbacks.h"
#include "server/tree/ZTSrv_StMultiUpdates.h"

/** An update that waits to be sent, and the set that caused it, if any. */
struct ZTSrv_UpdateInfo
{
    std::unique_ptr<Ntwk_UpdateCommand> mCommand;
    juce::WeakReference<Ntwk_Socket> mSocket;
    juce::URL mURL;
};

/** Serves a tree of objects with properties and commands to the clients of a TCP port.

    Clients read, set and describe by path, post commands, and subscribe to changes. The tree itself is known
    to the derived class alone. Changes wait in two queues, one update for each path: the first leaves every
    66 ms, the one for meters when the derived class says so. Message thread only.
*/
class ZTSrv_Server : public Ntwk_Server
{
public:
    using UpdateQueue = std::map<juce::String, ZTSrv_UpdateInfo>;

    ZTSrv_Server();
    ~ZTSrv_Server() override;

    /** The process's server of this kind, or null. */
    static ZTSrv_Server* get();

    /** Exists while a client's set is carried out, and tells whoever reacts to the change where it came
        from. */
    class StInSet
    {
    public:
        StInSet (Ntwk_Socket* socket, const juce::URL* url);
        ~StInSet();

        static bool sValue;
        static juce::WeakReference<Ntwk_Socket> sSocket; ///< null again once the client has gone
        static juce::URL sURL;                           ///< with its query

    private:
        const bool mValue;
        const juce::WeakReference<Ntwk_Socket> mSocket;
        const juce::URL mURL;

        JUCE_DECLARE_NON_COPYABLE (StInSet)
    };

    void connectionLost (Ntwk_Socket* socket) override;
    void commandReceived (Ntwk_Socket* socket, Ntwk_Command& command) override;
    Ntwk_Socket* createSocket (Ntwk_Client* client, const Ntwk_ServerInfo* info) override;
    void timerCallback (int timerID) override;

    //==============================================================================================================
    virtual bool initialize() { return true; }

    /** Drops every subscription. */
    virtual void shutdown();
    virtual bool startNetworking();
    virtual void stopNetworking();

    /** Called when the tree is taken down: only the root object's subscriptions stay, and those of clients that hear of
        places. */
    virtual void unloadSession();
    virtual void reloadSession() {}

    //==============================================================================================================
    // The tree. Results are 0 for success, else a failure status.

    virtual ZTSrv_Maps* getMaps() = 0;

    /** Makes the tree report changes of the property from now on; called for every subscription. */
    virtual void addPropertyCallback (ZTSrv_Object* object, ZTSrv_Property property) = 0;

    virtual int setObjectValue (ZTSrv_Object* object, ZTSrv_Property property, const Ntwk_SetCommand& command,
                                int flags) = 0;

    /** What a client is told behind the status of a set that has failed. */
    virtual juce::String whyRefused (ZTSrv_Object*, ZTSrv_Property) { return {}; }

    /** While the result is kept, many properties are read more quickly. */
    virtual std::shared_ptr<void> readTogether() { return {}; }

    /** A client wants to know in which order the objects stand whose places change. It is one of getPlacesSockets()
        afterwards. */
    virtual void startTellingPlaces (Ntwk_Socket*) {}

    /** Whether the set is carried out even while an earlier one waits for somebody's answer. */
    virtual bool mayInterrupt (const juce::URL&) { return false; }

    /** Runs a command; the result is an object, which may tell what went wrong in its member "error". */
    virtual int postCommand (ZTSrv_Object* object, juce::String& name, juce::var& arguments,
                             juce::var& result) = 0;

    /** Has a client's command run, now or in its turn. The object stays as long as the server.
        @param run  gets what runs the command, and answers the client */
    using Run = std::function<void (const std::function<int (juce::var& result)>&)>;
    virtual void beginPost (Ntwk_Socket* socket, ZTSrv_Object* object, const juce::String& name,
                            const juce::var& arguments, const Run& run);

    /** Sends the property's value to the socket, or adds it to the active collection of updates. */
    virtual void sendUpdateCommand (const juce::String& url, Ntwk_Socket* socket, ZTSrv_Object* object,
                                    ZTSrv_Property property) = 0;

    /** Calls subscribeToObject() for each child. */
    virtual void subscribeToObjectChildren (ZTSrv_Object* object, ZTSrv_Parameters& parameters,
                                            Ntwk_Socket* socket, bool subscribe) = 0;

    /** Adds the property's name and value, as text, to the update's list "values". */
    virtual void addPropertyArrayEntry (ZTSrv_Object* object, ZTSrv_Property property,
                                        Ntwk_UpdateCommand& update) = 0;

    // Each describes something in the given object, as far as the parameters ask for it.
    virtual void getObjectCommandVar (ZTSrv_Object* object, ZTSrv_Parameters& parameters,
                                      juce::var& description) = 0;
    virtual bool getPropertyVar (ZTSrv_Object* object, ZTSrv_Property property, ZTSrv_Parameters& parameters,
                                 juce::var& description) = 0;
    virtual void getCommandVar (ZTSrv_Object* object, const juce::String& name, ZTSrv_Parameters& parameters,
                                juce::var& description) = 0;
    virtual void getObjectInfoVar (ZTSrv_Object* object, ZTSrv_Parameters& parameters,
                                   juce::var& description) = 0;

    //==============================================================================================================
    /** Sends to one socket, or to every client when it is null. */
    void sendCommand (Ntwk_Command& command, Ntwk_Socket* socket, const juce::URL* url = nullptr);
    void sendErrorMessage (const juce::URL& url, const juce::String& text, Ntwk_Socket* socket);
    void sendLogMessage (const juce::URL& url, const juce::String& text, Ntwk_Socket* socket);
    void sendUserMessage (Ntwk_Socket* socket, const char* format, ...)
        __attribute__ ((format (printf, 3, 4)));

    /** Whether the client's user interface sleeps. */
    bool GetSleepMode (Ntwk_Socket* socket) const;
    void SetSleepMode (const Ntwk_SetCommand& command, Ntwk_Socket* socket);
    /** Whether a set concerns nothing but the client's own sleep. It never waits: one that was overtaken would leave the
        client asleep with its windows open. */
    static bool setsSleepMode (const juce::URL&);

    /** Whether any client is awake to look at meters. */
    bool ClientsRequireMeters() const;

    void getCommandParameters (const Ntwk_Command& command, ZTSrv_Parameters& parameters) const;

    /** For getObjectInfoVar(): describes an object below the present one, at once or in its turn. */
    void describeChild (ZTSrv_Object* child, ZTSrv_Parameters& parameters, juce::var& description);

    /** The "properties" of an object's description. */
    void getObjectPropertyVar (ZTSrv_Object* object, ZTSrv_Parameters& parameters, juce::var& description);

    /** For subscribeToObjectChildren(). */
    void subscribeToObject (ZTSrv_Object* object, ZTSrv_Parameters& parameters, Ntwk_Socket* socket,
                            bool subscribe);
    void disconnectPath (const juce::String& path, Ntwk_Socket* socket)
    {
        mPathCallbacks.remove (path, socket);
    }
    bool isPathConnected (const juce::String& path, Ntwk_Socket* socket) const;

    /** Sends what the socket's updates were collected for; with ignoreSleep false, sleeping clients are left
        out. */
    void sendMultiUpdates (ZTSrv_MultiUpdates& updates, bool ignoreSleep);

    /** Whether the client takes several updates in one message. */
    bool isMultiModeSubscribe (Ntwk_Socket* socket) const { return mMultiModeSockets.count (socket) != 0; }

protected:
    /** The path without the first of the endings that it has. */
    static juce::String withoutEnding (const juce::String& path, std::initializer_list<const char*> endings);

    /** Who is at the other end of the connection. */
    static ZTSrv_Client::Ptr getClient (Ntwk_Socket* socket);

    /** For a set that was put off and whose sender's connection has ended meanwhile. */
    void receiveSetOfGoneClient (const Ntwk_SetCommand& command, const ZTSrv_Client::Ptr& client);

    /** Clients that hear of places. */
    const std::set<Ntwk_Socket*>& getPlacesSockets() const { return mPlacesSockets; }
    /** Whether the client asks what is where after each change, however late it hears of that. */
    bool alwaysAsks (Ntwk_Socket* socket) const { return mAskingSockets.count (socket) != 0; }

    /** Empties the queue into the subscribed sockets. */
    void SendUpdateQueue (UpdateQueue& queue, bool ignoreSleep);

    /** Sends what is meant by the paths as they are, before they begin to lead elsewhere. */
    void sendAllThatWaits();

    UpdateQueue mUpdateQueue, mMeterQueue;

private:
    /** How long a request for much keeps the others waiting before it lets them pass. */
    static constexpr juce::uint32 cSliceMs = 10;

    /** A description that is made in slices. */
    struct Description;

    /** What is left of a request to subscribe or unsubscribe. */
    struct SubscribeRequest;

    void receiveGet (const Ntwk_GetCommand& command, Ntwk_Socket* socket);
    void receiveSet (const Ntwk_SetCommand& command, Ntwk_Socket* socket);
    void tellOfFailure (const juce::URL& url, std::function<bool()> waitForDisk,
                        const juce::WeakReference<Ntwk_Socket>& socket);
    void receivePost (const Ntwk_PostCommand& command, Ntwk_Socket* socket);
    void answerPost (const juce::URL& url, int status, const juce::var& result,
                     std::function<bool()> waitForDisk, Ntwk_Socket* socket);
    void sendResult (const juce::URL& url, const juce::var& result, std::function<bool()> waitForDisk,
                     Ntwk_Socket* socket);
    void receiveSubscribe (const Ntwk_Command& command, Ntwk_Socket* socket, bool subscribe);
    void receiveGetPing (Ntwk_Socket* socket);
    void receiveGetSleepMode (Ntwk_Socket* socket);

    void sendObjectInfo (const juce::URL& url, const juce::String& path, const ZTSrv_Parameters& parameters,
                         Ntwk_Socket* socket);
    void goOnDescribing (const std::shared_ptr<Description>& description, Ntwk_Socket* socket);
    void sendPropertyInfo (const juce::URL& url, ZTSrv_Object* object, ZTSrv_Property property,
                           ZTSrv_Parameters& parameters, Ntwk_Socket* socket);
    void sendCommandInfo (const juce::URL& url, ZTSrv_Object* object, const juce::String& name,
                          ZTSrv_Parameters& parameters, Ntwk_Socket* socket);
    void sendPropertyAttr (const juce::URL& url, const juce::String& path, Ntwk_Socket* socket);

    void setSubscribeMode (const juce::String& text, Ntwk_Socket* socket);
    void goOnSubscribing (const std::shared_ptr<SubscribeRequest>& request, Ntwk_Socket* socket);
    void subscribeToPath (const juce::String& path, ZTSrv_Parameters& parameters, Ntwk_Socket* socket,
                          bool subscribe);
    void subscribeToProperty (ZTSrv_Object* object, ZTSrv_Property property, const juce::String& path,
                              const juce::String& askedPath, Ntwk_Socket* socket, bool subscribe);
    void subscribeToProperties (const juce::String& objectPath, Ntwk_Socket* socket, bool subscribe);
    void sendUpdateValue (const juce::URL& url, Ntwk_Socket* socket);
    bool isUpdateWaiting (const juce::String& propertyPath) const;
    void sendObjectValue (const juce::URL& url, ZTSrv_Object* object, Ntwk_Socket* socket);
    void sendCommandToConnections (const juce::String& path, const ZTSrv_UpdateInfo& info,
                                   ZTSrv_MultiUpdates& updates, bool ignoreSleep);
    void sendMissedUpdates (Ntwk_Socket* socket);

    bool mIsInSet = false;
    Description* mDescription = nullptr;           ///< while a slice of it is made
    SubscribeRequest* mSubscribeRequest = nullptr; ///< while one is carried out
    ZTSrv_PathCallbacks mPathCallbacks;
    std::set<Ntwk_Socket*> mMultiModeSockets, mPlacesSockets, mAskingSockets;
    std::map<Ntwk_Socket*, bool> mSleepModes;
    std::map<Ntwk_Socket*, ZTSrv_MultiUpdates> mFirstValues;       ///< of lists that are being subscribed to
    std::map<Ntwk_Socket*, std::set<juce::String>> mMissedUpdates; ///< of clients that sleep
};
