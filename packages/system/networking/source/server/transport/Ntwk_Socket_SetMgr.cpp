#include "server/transport/Ntwk_Socket_SetMgr.h"

#include "server/transport/Ntwk_Client.h"
#include "server/transport/Ntwk_Socket.h"
#include "server/transport/Ntwk_Utils.h"

namespace
{
constexpr auto cTransactionKey = "trnsID";
constexpr int cTickMs = 250, cUnconfirmedMs = 500;
} // namespace

Ntwk_Socket_SetMgr::Ntwk_Socket_SetMgr (Ntwk_Client& client) : mClient (client) {}

int Ntwk_Socket_SetMgr::getNextTransactionID()
{
    // 0 stands for no transaction
    const auto next = static_cast<int> (static_cast<unsigned> (mLastTransactionID) + 1u);
    mLastTransactionID = next != 0 ? next : 1;
    return mLastTransactionID;
}

void Ntwk_Socket_SetMgr::setValue (Ntwk_Socket* socket, const juce::var& value, juce::String& path)
{
    if (socket == nullptr)
        return;

    const auto transactionID = getNextTransactionID();
    addTransaction (socket, path, transactionID);

    if (path.contains ("/?"))
        path << '&';
    else
        path << (path.endsWithChar ('/') ? "?" : "/?");

    path << cTransactionKey << '=' << transactionID;

    Ntwk_SetCommand command (path, value);
    socket->sendCommand (command);
}

void Ntwk_Socket_SetMgr::addTransaction (Ntwk_Socket* socket, const juce::String& path, int transactionID)
{
    mTransactions[{ socket, path }] = { transactionID, juce::Time::getMillisecondCounter() };

    if (! isTimerRunning())
        startTimer (cTickMs);
}

int Ntwk_Socket_SetMgr::currentTransaction (Ntwk_Socket* socket, const juce::String& path) const
{
    const auto found = mTransactions.find ({ socket, path });
    return found != mTransactions.end() ? found->second.first : 0;
}

void Ntwk_Socket_SetMgr::clearTransaction (Ntwk_Socket* socket, const juce::String& path)
{
    mTransactions.erase ({ socket, path });

    if (mTransactions.empty())
        stopTimer();
}

int Ntwk_Socket_SetMgr::getTransactionIDFromVar (const juce::var& parameters)
{
    return parameters.getProperty (cTransactionKey, 0);
}

int Ntwk_Socket_SetMgr::getTransactionID (const Ntwk_UpdateCommand& update)
{
    return getTransactionIDFromVar (update.getParameters());
}

bool Ntwk_Socket_SetMgr::shouldUpdate (Ntwk_Socket* socket, juce::String path, const juce::var& parameters)
{
    Ntwk_Utils::fixPath (path);
    const auto newest = currentTransaction (socket, path);
    const auto echoed = getTransactionIDFromVar (parameters);

    if (newest == 0 || echoed == 0)
        return true;

    if (echoed < newest)
        return false;

    clearTransaction (socket, path);
    return true;
}

void Ntwk_Socket_SetMgr::timerCallback()
{
    const auto now = juce::Time::getMillisecondCounter();

    for (auto entry = mTransactions.begin(); entry != mTransactions.end();)
    {
        if (now - entry->second.second < cUnconfirmedMs)
        {
            ++entry;
            continue;
        }

        const auto [socket, path] = entry->first;
        entry = mTransactions.erase (entry);

        if (socket == mClient.getSocket())
        {
            Ntwk_GetCommand command (path);
            socket->sendCommand (command);
        }
    }
}
