/*
 * Collects update texts for each socket and sends a socket all of its texts in one message. A
 * scope object publishes its collection through a static pointer, so code that produces a value
 * meanwhile finds it with GetMultiUpdates() and adds to it. At the end of the scope a collection
 * of its own leaves through the server, while a borrowed one stays for its owner to send.
 */
#include "server/tree/ZTSrv_StMultiUpdates.h"

#include "server/transport/Ntwk_Socket.h"
#include "server/tree/ZTSrv_Server.h"

ZTSrv_StMultiUpdates* ZTSrv_StMultiUpdates::sCurrent = nullptr;

void ZTSrv_MultiUpdates::add (Ntwk_Socket* socket, const std::shared_ptr<const std::string>& updateText)
{
    mUpdates[socket].push_back (updateText);
    mSize += updateText->size();
}

void ZTSrv_MultiUpdates::send (const std::function<bool (Ntwk_Socket*)>& filter)
{
    // clients that watch the same paths get the same message, and the collected texts are shared
    const std::vector<std::shared_ptr<const std::string>>* lastTexts = nullptr;
    std::string message;

    for (auto& [socket, texts] : mUpdates)
    {
        if (socket == nullptr || ! filter (socket))
            continue;

        // Compares pointers, not characters: lists are equal only if they share the same text
        // objects in the same order.
        if (lastTexts == nullptr || *lastTexts != texts)
        {
            message = "{\"path\": \"multi\", \"data\": [";

            for (size_t i = 0; i < texts.size(); ++i)
                message.append (i > 0 ? ", " : "").append (*texts[i]);

            message.append ("]}");
            lastTexts = &texts;
        }

        if (socket->isConnected())
            socket->sendMessage ({ message.c_str(), message.size() + 1 });
    }

    // What the filter held back is dropped here too.
    mUpdates.clear();
    mSize = 0;
}

ZTSrv_StMultiUpdates::ZTSrv_StMultiUpdates (ZTSrv_Server* server, bool active)
    : mServer (active ? server : nullptr), mCollection (&mUpdates)
{
    if (mServer != nullptr)
        sCurrent = this;
}

ZTSrv_StMultiUpdates::ZTSrv_StMultiUpdates (ZTSrv_MultiUpdates* collection)
    : mServer (nullptr), mCollection (collection)
{
    if (mCollection != nullptr)
        sCurrent = this;
}

ZTSrv_StMultiUpdates::~ZTSrv_StMultiUpdates()
{
    // Closed before sending, so that nothing produced meanwhile is added to the map that send()
    // walks through.
    if (sCurrent == this)
        sCurrent = nullptr;

    if (mServer != nullptr)
        mServer->sendMultiUpdates (mUpdates, true);
}

ZTSrv_MultiUpdates* ZTSrv_StMultiUpdates::GetMultiUpdates()
{
    return sCurrent != nullptr ? sCurrent->mCollection : nullptr;
}
