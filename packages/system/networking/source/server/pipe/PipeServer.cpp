#include "server/pipe/PipeServer.h"

#include "server/pipe/PipeServerConnection.h"
#include "server/pipe/PipeServerControl.h"

namespace
{
constexpr auto cControlPipe = "ZTPipeServerControlConnection";
constexpr auto cClientPipe = "ZTPipeClient-";
constexpr int cMaxDigits = 16;

/** A client that asked for a pipe opens it at once, unless it has died. */
constexpr juce::uint32 cAbandonedMs = 30000;

bool isClientName (const juce::String& name)
{
    const auto number = name.fromFirstOccurrenceOf (cClientPipe, false, false);
    return name.startsWith (cClientPipe) && number.isNotEmpty() && number.length() <= cMaxDigits
           && number.containsOnly ("0123456789abcdefABCDEF");
}
} // namespace

PipeServer::PipeServer() = default;
PipeServer::~PipeServer() = default;

int PipeServer::Init()
{
    mControl = std::make_unique<PipeServerControl> (*this);
    return mControl->create (cControlPipe, true);
}

int PipeServer::AddConnection (const juce::String& name)
{
    removeAbandoned();

    // asking the file system would look like a peer that came and went
    const auto isTaken = std::any_of (mConnections.begin(), mConnections.end(),
                                      [&] (const auto& other) { return other->getPipeName() == name; });

    if (isTaken || ! isClientName (name))
        return DMixer::kStatusRefused;

    auto connection = std::make_unique<PipeServerConnection> (*this);
    const auto status = connection->create (name);

    if (status == kPipeOK)
        mConnections.push_back (std::move (connection));

    return status;
}

void PipeServer::RemoveConnection (PipeServerConnection* connection)
{
    const auto isConnection = [connection] (const auto& other) { return other.get() == connection; };
    mConnections.erase (std::remove_if (mConnections.begin(), mConnections.end(), isConnection),
                        mConnections.end());
}

void PipeServer::removeAbandoned()
{
    const auto isAbandoned = [] (const auto& connection)
    { return ! connection->hasBeenUsed() && connection->getAge() > cAbandonedMs && ! connection->hasPeer(); };

    mConnections.erase (std::remove_if (mConnections.begin(), mConnections.end(), isAbandoned),
                        mConnections.end());
}
