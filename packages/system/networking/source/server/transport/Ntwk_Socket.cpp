#include "server/transport/Ntwk_Socket.h"

#include "server/transport/Ntwk_ID.h"
#include "server/transport/Ntwk_Socket_Owner.h"
#include "server/transport/Ntwk_Utils.h"

namespace
{
constexpr auto cNetworkID = "networkID";
constexpr auto cProcessID = "processID";
constexpr auto cLinkedNetworkID = "linked_networkID";

std::atomic<int> sLastSocketID{ 0 };

/** To read a longer one would take more than a moment, and others wait for the message thread. */
constexpr size_t cLongMessage = 64u << 10;

/** To give it back takes its time, too, so nobody does that on the message thread. */
struct LongMessage
{
    static std::shared_ptr<LongMessage> make (juce::MemoryBlock text)
    {
        return { new LongMessage{ std::move (text) },
                 [] (LongMessage* old) { ZTBackground::run ([old] { delete old; }); } };
    }

    juce::MemoryBlock text;
    Ntwk_Command command{};
    int code = Ntwk_Command::unknown;
};
} // namespace

Ntwk_Socket::Ntwk_Socket (Ntwk_Socket_Owner& owner, const Ntwk_ServerInfo* info)
    : mOwner (owner), mPingPong (*this), mServerInfo (info != nullptr ? *info : Ntwk_ServerInfo()),
      mSocketID (++sLastSocketID)
{
}

Ntwk_Socket::~Ntwk_Socket() { disconnect(); }

bool Ntwk_Socket::useCustomSocket() { return mOwner.usesCustomSocket(); }
void Ntwk_Socket::connectionMade() { mOwner.connectionMade (this); }
void Ntwk_Socket::connectionLost() { mOwner.connectionLost (this); }
void Ntwk_Socket::commandReceived (Ntwk_Command& command) { mOwner.commandReceived (this, command); }
void Ntwk_Socket::httpGetReceived (const juce::String& url) { mOwner.httpGetReceived (this, url); }

void Ntwk_Socket::reportLostLater()
{
    callAfterMessages ([this] { connectionLost(); });
}

bool Ntwk_Socket::sendCommand (Ntwk_Command& command, const juce::URL* url)
{
    return isConnected() && sendMessage (*command.StreamOut (url));
}

bool Ntwk_Socket::sendMessage (const juce::MemoryBlock& message)
{
    mLastUse = juce::Time::getMillisecondCounter();
    return Ntwk_Connection::sendMessage (message);
}

//==================================================================================================================

void Ntwk_Socket::messageReceived (const juce::MemoryBlock& message)
{
    mLastUse = juce::Time::getMillisecondCounter();

    if (mPingPong.handlePingPong (message))
        return;

    if (message.getSize() <= cLongMessage)
    {
        Ntwk_Command command;
        const auto code = command.StreamIn (message);
        return takeCommand (code, command, message);
    }

    const auto read = LongMessage::make (takePresentMessage());
    continueAfter (
        [read]
        {
            read->code = read->command.StreamIn (read->text);
            if (read->code != Ntwk_Command::unknown)
                read->text.reset();
        },
        [this, read] { takeCommand (read->code, read->command, read->text); });
}

void Ntwk_Socket::takeCommand (int code, Ntwk_Command& command, const juce::MemoryBlock& message)
{
    const auto path = command.getURL().toString (false);

    switch (code)
    {
        case Ntwk_Command::unknown:
            mOwner.messageReceived (this, message);
            return;

        case Ntwk_Command::get:
            if (answerGet (path))
                return;

            break;

        case Ntwk_Command::set:
            if (takeSet (command, path))
                return;

            break;

        case Ntwk_Command::post:
            if (! isLinked())
            {
                refuseUnlinked();
                return;
            }

            break;

        case Ntwk_Command::data:
            takeUpdate (command, path);
            break;

        default:
            break;
    }

    commandReceived (command);
}

bool Ntwk_Socket::answerGet (const juce::String& path)
{
    const auto isNetworkID = path == cNetworkID;

    if (! isNetworkID && path != cProcessID)
        return false;

    Ntwk_UpdateCommand answer (juce::URL (path), isNetworkID ? Ntwk_ID::get() : Ntwk_Utils::getProcessID());
    sendCommand (answer);
    return true;
}

/** Returns true when the set goes no further. */
bool Ntwk_Socket::takeSet (const Ntwk_Command& command, const juce::String& path)
{
    const auto isLinkRequest = path == cLinkedNetworkID;

    // the first peer links itself; from then on the link is only its own to give away
    const auto mayLink = mOwner.getLinkedNetworkID().isEmpty() || mIsLinked;

    if (isLinkRequest ? mayLink : isLinked())
    {
        if (isLinkRequest && command.getData().isString())
            mOwner.setLinkedNetworkID (command.getData().toString());

        return isLinkRequest;
    }

    refuseUnlinked();
    return true;
}

void Ntwk_Socket::takeUpdate (const Ntwk_Command& command, const juce::String& path)
{
    const auto value = command.getData().toString();

    if (path == cNetworkID)
    {
        mPeerNetworkID = value;

        if (mOwner.requiresLink())
            mOwner.updateLinkedNetworkID();
    }
    else if (path == cProcessID)
        mPeerProcessID = value;
    else if (path == cLinkedNetworkID && ! mOwner.requiresLink())
        mIsLinked = value == Ntwk_ID::get();
}

void Ntwk_Socket::refuseUnlinked()
{
    Ntwk_UpdateCommand answer (juce::URL ("status"));
    answer.AddEntry ("values", "requires_link");
    sendCommand (answer);
}

void Ntwk_Socket::linkToServer()
{
    Ntwk_SetCommand link (cLinkedNetworkID, Ntwk_ID::get());
    sendCommand (link);
}

bool Ntwk_Socket::isLinked() const { return ! mOwner.requiresLink() || mIsLinked; }

juce::String Ntwk_Socket::getHostName() const
{
    return mServerInfo.mHostName.isNotEmpty() ? mServerInfo.mHostName : getConnectedHostName();
}
