#pragma once

#include "ZTToolkit.h"

#include <functional>
#include <map>
#include <memory>

/** Whoever makes requests, over whatever connection. Lives until the last of them is done, which may be after the
    connection has ended. Message thread only. */
class ZTSrv_Client
{
public:
    using Ptr = std::shared_ptr<ZTSrv_Client>;

    ZTSrv_Client() = default;
    ~ZTSrv_Client();

    /** The user at this computer and nobody elsewhere, by his own word: good for what a question looks like, and for no right. */
    bool isThisUser = false;

    /** Whose set or post is being worked on; null while nobody's is. So is whose question, where the answer depends on it. */
    static Ptr current();

    /** The user at this computer where he needs no connection: in the menu, with a file that he opens, with a later launch. */
    static const Ptr& ofThisUser();

    /** Whether one person has both in his hands. What happens without any client is the doing of the user at this computer. */
    static bool haveSameUser (const ZTSrv_Client* a, const ZTSrv_Client* b)
    {
        const auto isHere = [] (auto* client) { return client == nullptr || client->isThisUser; };
        return a == b || (isHere (a) && isHere (b));
    }

    /** Exists while a client's request is worked on, also when a part of it comes later. */
    class StRequest
    {
    public:
        explicit StRequest (Ptr);
        ~StRequest();

    private:
        const Ptr before;
        JUCE_DECLARE_NON_COPYABLE (StRequest)
    };

    struct Listener
    {
        virtual ~Listener() = default;
        virtual void clientEnds (const ZTSrv_Client&) = 0;
    };

    /** Listeners hear of the end of every client. */
    static void addListener (Listener&);
    static void removeListener (Listener&);

private:
    JUCE_DECLARE_NON_COPYABLE (ZTSrv_Client)
};

/** Keeps a record for each client, and one for what happens without any. A record ends with its client. */
template <typename Record>
class ZTSrv_ClientRecords : private ZTSrv_Client::Listener
{
public:
    /** @param onEnd gets the record of a client that has ended */
    explicit ZTSrv_ClientRecords (std::function<void (Record)> onEnd = {}) : ended (std::move (onEnd))
    {
        ZTSrv_Client::addListener (*this);
    }

    ~ZTSrv_ClientRecords() override { ZTSrv_Client::removeListener (*this); }

    /** The record of whoever's request is being worked on, or null. */
    Record* find()
    {
        const auto found = records.find (ZTSrv_Client::current().get());
        return found != records.end() ? &found->second : nullptr;
    }

    /** The same, made when there is none. */
    Record& get() { return records[ZTSrv_Client::current().get()]; }

    /** Ends the record of whoever's request is being worked on. There must be one. */
    Record take() { return takeOf (ZTSrv_Client::current().get()); }

    /** Calls function (record) for each of whoever is at work, over whatever connections he is. */
    template <typename Function>
    void forEachOfUser (Function&& function)
    {
        const auto current = ZTSrv_Client::current();
        for (auto& [client, record] : records)
            if (ZTSrv_Client::haveSameUser (client, current.get()))
                function (record);
    }

    /** Calls function (record) for each. */
    template <typename Function>
    void forEach (Function&& function)
    {
        for (auto& entry : records)
            function (entry.second);
    }

    bool isEmpty() const { return records.empty(); }

private:
    void clientEnds (const ZTSrv_Client& client) override
    {
        if (records.count (&client) == 0)
            return;
        auto record = takeOf (&client);
        if (ended != nullptr)
            ended (std::move (record));
    }

    Record takeOf (const ZTSrv_Client* client) { return std::move (records.extract (client).mapped()); }

    std::map<const ZTSrv_Client*, Record> records;
    const std::function<void (Record)> ended;

    JUCE_DECLARE_NON_COPYABLE (ZTSrv_ClientRecords)
};
