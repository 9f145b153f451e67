#pragma once

#include "engine/buses/StMetersWanted.h"
#include "engine/model/CMxBase.h"
#include "engine/session/DiskLine.h"
#include "server/pipe/ProjectMixes.h"
#include "server/tree/ZTSrv_Client.h"
#include "vocabulary/PipeConnection.h"

#include <map>
#include <optional>

class PipeServer;

/** A client's private pipe: finds, reads and sets mixer objects by their identifiers, reports their changes,
    and carries whole sessions. All of it happens on the message thread. */
class PipeServerConnection : public PipeConnection, private ProjectMixes::Program
{
public:
    explicit PipeServerConnection (PipeServer& server);
    ~PipeServerConnection() override;

    void connectionLost() override;

    bool hasBeenUsed() const { return mHasBeenUsed; }
    juce::uint32 getAge() const { return juce::Time::getMillisecondCounter() - mStartTime; }

private:
    /** One request of a client to hear of changes. The engine knows it by its address, the client by its
        number. */
    struct Registration
    {
        PipeServerConnection* connection;
        juce::uint32 objectID;
        int property; ///< -1 for changes of the object itself
        std::uint64_t callbackID = 0;
        std::optional<StMetersWanted> meters{}; ///< for the properties that are levels
    };

    /** What a command says, and what it is answered. */
    struct Exchange
    {
        juce::MemoryBlock request;
        juce::uint32 extraLength;
        DMixer::Status status;
        PlugInNote speaker; ///< the plug-in that said that the command is its own
        juce::MemoryBlock payload{}, extra{};

        template <typename Type>
        Type read (size_t offset) const;

        juce::String readText() const;
        CMxBase* findObject (size_t offset) const;
    };

    struct Command
    {
        juce::uint32 code;
        int payloadLength; ///< -1 for any
        void (PipeServerConnection::*run) (Exchange&);
    };

    static const Command cCommands[];

    void dispatchMessage() override;
    void joinDiskLine (DiskLine::Request);
    void takeNote();
    void tell (const PlugInNote&) override;
    void answer (const Header& header, Exchange exchange);
    int dispatchResponse() override { return kPipeOK; }

    void findChild (Exchange& exchange);
    void countChildren (Exchange& exchange);
    void getProperty (Exchange& exchange);
    void setProperty (Exchange& exchange);
    void addPropertyCallback (Exchange& exchange);
    void addObjectCallback (Exchange& exchange);
    void removePropertyCallback (Exchange& exchange);
    void removeObjectCallback (Exchange& exchange);
    void loadSession (Exchange& exchange);
    void saveSession (Exchange& exchange);
    void appendWords (Exchange& exchange);
    void describeProperty (Exchange& exchange);

    void addRegistration (Exchange& exchange, int property);
    void removeRegistration (Exchange& exchange, int property, juce::uint64 handle);
    static DMixer::Status unregister (const Registration& registration);

    static DMixer::Status SendRemotePropertyChangeNotification (DMixer::Property property,
                                                                const DMixer::PropValue& value, void* context,
                                                                DMixer::CMxObject* object);
    static DMixer::Status SendRemoteObjectChangeNotification (DMixer::CMxObject* object,
                                                              DMixer::ObjectChangeCallbackReason reason,
                                                              void* context);

    PipeServer& mServer;
    const ZTSrv_Client::Ptr mClient = std::make_shared<ZTSrv_Client>();
    std::map<juce::uint64, std::unique_ptr<Registration>> mRegistrations;
    PlugInNote mSpeaker; ///< of the next command
    bool mHasBeenUsed = false;
    const juce::uint32 mStartTime;

    JUCE_DECLARE_WEAK_REFERENCEABLE (PipeServerConnection)
};
