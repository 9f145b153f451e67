#include "engine/session/DiskLine.h"

#include "platform/app/ZTBackground.h"
#include "platform/ZTFolders.h"
#include "server/tree/ZTSrv_Client.h"

#include <algorithm>
#include <future>
#include <list>
#include <mutex>

namespace
{
using Client = ZTSrv_Client::Ptr;
using Work = DiskLine::Work;

struct Place : DiskLine::Request
{
    explicit Place (Request request) : Request (std::move (request)) { changesMix |= opensFile; }

    const Client client = ZTSrv_Client::current();
    const bool opensFile = read != nullptr;
    Work write;
    bool isReading = false;

    void takeNow()
    {
        const auto now = std::exchange (take, nullptr);
        if (const auto work = now != nullptr ? now() : nullptr)
            write = [work, once = std::make_shared<std::once_flag>()] { std::call_once (*once, work); };
    }

    bool isOfSame (const Place& other) const { return client != nullptr && client == other.client; }

    /** Of two files that are opened, the last one asked for stays. */
    bool mustFollow (const Place& other) const
    {
        return isOfSame (other) || (opensFile && other.opensFile) || (isLast && other.take != nullptr);
    }
};

class Line
{
public:
    /** Never destroyed: a disk may answer when the program has ended. */
    static Line& get()
    {
        static auto& line = *new Line;
        return line;
    }

    bool join (DiskLine::Request request)
    {
        const auto client = ZTSrv_Client::current();
        const bool isPart = turn != nullptr && ! hasEnded && (client == nullptr || client == turn->client);
        const auto place = places.emplace (isPart ? behindTurn : places.end(), std::move (request));
        if (isPart || hasEnded)
            place->takeNow();
        takeWhatIsSaved();

        // A program that waits for its disk anyway has no line.
        const bool isAtOnce = hasEnded
                              || (! ZTFolders::goesOnWithoutDisk() && place->read == nullptr
                                  && (isPart || (! isBusy && findNext() == place)));
        if (isAtOnce)
            carryOut (place);
        goOn();
        return isAtOnce;
    }

    bool has (const Client& client) const { return count (client) > 0; }

    void hold (Client client, Work letGoOn)
    {
        constexpr int momentMs = 50; // mostly enough, and his next request meets what this one does
        const auto isMomentOver = std::make_shared<bool> (false);
        held.push_back ({ std::move (client), std::move (letGoOn), isMomentOver });
        juce::Timer::callAfterDelay (momentMs,
                                     [=]
                                     {
                                         *isMomentOver = true;
                                         letClientsGoOn();
                                     });
    }

    /** What opens something is left out, with what its client saves behind it: that is in a file already. */
    void finish()
    {
        std::async (std::launch::async, ZTFolders::answer).wait();
        hasEnded = true;
        for (auto place = places.begin(); place != places.end();)
        {
            const auto present = place++;
            if (! present->changesMix && present->take == nullptr && &*present != turn)
                carryOut (present);
        }
    }

private:
    using Places = std::list<Place>;

    struct HeldClient
    {
        Client client;
        Work letGoOn;
        std::shared_ptr<bool> isMomentOver;
    };

    size_t count (const Client& client) const
    {
        return (size_t) std::count_if (places.begin(), places.end(),
                                       [&] (const auto& place) { return place.client == client; });
    }

    void letClientsGoOn()
    {
        constexpr size_t most = 20;
        const auto mustWait = [&] (const auto& client)
        { return count (client.client) >= (*client.isMomentOver ? most : 1); };
        const auto free = std::stable_partition (held.begin(), held.end(), mustWait);
        const std::vector<HeldClient> clients (std::make_move_iterator (free),
                                               std::make_move_iterator (held.end()));
        held.erase (free, held.end());
        for (const auto& client : clients)
            client.letGoOn();
    }

    Places::iterator findNext()
    {
        auto place = places.begin();
        while (place != places.end()
               && (place->isReading
                   || std::any_of (places.begin(), place,
                                   [&] (auto& other) { return place->mustFollow (other); })))
            ++place;
        return place;
    }

    void takeWhatIsSaved()
    {
        for (auto place = places.begin(); place != places.end(); ++place)
            if (std::none_of (places.begin(), place,
                              [&] (auto& other) { return other.changesMix && place->isOfSame (other); }))
                place->takeNow();
    }

    void goOn()
    {
        for (auto next = findNext(); ! isBusy && ! hasEnded && next != places.end(); next = findNext())
        {
            const auto read = std::exchange (next->read, nullptr);
            const bool mustRead = next->isReading = read != nullptr;
            isBusy = ! mustRead;
            const Work onlyAsk = [] { ZTFolders::answer(); };
            ZTBackground::wait (mustRead                 ? read
                                : next->write != nullptr ? next->write
                                                         : onlyAsk,
                                [=] { mustRead ? hasRead (next) : takeTurn (next); });
        }
    }

    void hasRead (Places::iterator place)
    {
        place->isReading = false;
        goOn();
    }

    void takeTurn (Places::iterator place)
    {
        if (hasEnded)
            return;
        isBusy = false;
        carryOut (place);
        goOn();
    }

    void carryOut (Places::iterator place)
    {
        {
            const juce::ScopedValueSetter<bool> busy (isBusy, true);
            const juce::ScopedValueSetter<const Place*> present (turn, &*place);
            const juce::ScopedValueSetter<Places::iterator> behind (behindTurn, std::next (place));
            const ZTSrv_Client::StRequest request (place->client);
            if (place->write != nullptr)
                place->write(); // when it hasn't yet
            place->carryOut();
        }
        places.erase (place);
        takeWhatIsSaved();
        letClientsGoOn();
    }

    Places places;
    std::vector<HeldClient> held;
    bool isBusy = false; ///< somebody has his turn, or the disk is at work for him
    bool hasEnded = false;
    const Place* turn = nullptr;
    Places::iterator behindTurn = places.end(); ///< where he adds what he needs next
};
} // namespace

bool DiskLine::join (Request request) { return Line::get().join (std::move (request)); }
bool DiskLine::hasClient() { return Line::get().has (ZTSrv_Client::current()); }
void DiskLine::whenClientMayGoOn (Work letGoOn)
{
    Line::get().hold (ZTSrv_Client::current(), std::move (letGoOn));
}
void DiskLine::finish() { Line::get().finish(); }
