// Two clients, scripts and a recording program save, open, begin, store, call up and rename, and wait for no answer, while the disk
// falls silent for up to two seconds at any moment. Between two requests a channel gets another name. In the end every file holds
// what SavedModel.h says, and nobody else's fader has waited. It goes for $ZT_WALK_SECONDS from $ZT_WALK_SEED on.

#include "platform/ZTFolders.h"
#include "road/PipeProgram.h"
#include "road/RunningSystem.h"
#include "road/SavedModel.h"
#include "support/NumberFrom.h"
#include "support/SlowDisk.h"
#include "support/StallWatch.h"
#include "support/ThreadTime.h"

#include <future>
#include <optional>
#include <random>
#include <regex>

namespace
{
namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;
using namespace SavedModel;

// Runs the mixer and a model of it side by side. ask() and useRecordingProgram() send a request
// and apply the same change to all worlds, the states in which the mixer may be; what is heard
// then removes those that don't fit. settle() ends a round: it waits for the answers, compares
// files and mix with the worlds that are left, and goes on from what it saw. Asker keeps count of
// answers, Mover measures waits in a thread of its own, and readers and openers bar files whose
// content would be uncertain.
std::string quote (const std::string& text) { return '"' + text + '"'; }

/** A client that waits for its answers when it likes to, and knows them by their numbers. */
class Asker
{
public:
    explicit Asker (int port) : line (port) {}

    // Puts a new number into the path, as in /NewSession?id=7, and remembers the request under it
    // until an answer with this id is read. Returns the number for awaitAnswer().
    int send (const std::string& verb, const std::string& path, const std::string& data)
    {
        const auto number = "?id=" + std::to_string (++lastNumber) + " ";
        unanswered[lastNumber] = verb + " " + path + " " + data;
        line.send (verb + " " + path + number + data);
        return lastNumber;
    }

    /** False when it doesn't come in time. */
    bool awaitAnswer (int number, milliseconds limit)
    {
        // Answers to other requests that come first are ticked off, too, so none is lost by
        // waiting for a later one.
        return readUntil ([&] { return unanswered.count (number) == 0; }, limit);
    }
    bool awaitAll (milliseconds limit)
    {
        return readUntil ([&] { return unanswered.empty(); }, limit);
    }

    std::map<int, std::string> unanswered;
    std::vector<std::string> refused; ///< with the mixer's reason

private:
    template <typename Condition>
    bool readUntil (Condition&& condition, milliseconds limit)
    {
        static const std::regex number ("\"id\": \"?([0-9]+)");
        for (const auto end = Clock::now() + limit; ! condition() && Clock::now() < end;)
        {
            const auto message = line.next (10);
            std::smatch found;
            // Messages without a number, or with one that isn't open, answer nothing that was
            // asked here and are passed over.
            const auto request = std::regex_search (message, found, number)
                                     ? unanswered.find (std::stoi (found[1]))
                                     : unanswered.end();
            if (request == unanswered.end())
                continue;
            // A refusal is an answer, too: it is noted together with its request and then ticked
            // off. Whoever cares has to look into the list.
            if (message.find ("\"error\": ") != std::string::npos)
                refused.push_back (request->second + ": " + MixerClient::content (message));
            unanswered.erase (request);
        }
        return condition();
    }

    MixerClient line;
    int lastNumber = 0;
};

/** Somebody who has nothing to do with all that, and moves his fader. What the machine has no time for doesn't count. */
class Mover
{
public:
    // The thread is the last member, so all that move() uses has been made when it starts.
    Mover (const EngineProcess& engine, const std::string& fader)
        : mixer (engine.id()), client (engine.getPort()), path (fader), thread ([this] { move(); })
    {
    }
    // The thread uses the other members until its loop ends, so it has to be joined before they
    // go.
    ~Mover()
    {
        isOver = true;
        thread.join();
    }

    int getLongestWait() const { return longest; }
    void forgetWaits() { longest = 0; }

private:
    void move()
    {
        for (bool isUp = false; ! isOver; isUp = ! isUp)
        {
            const auto start = Clock::now();
            const double delayed = getThreadDelay (mixer);
            client.set (path, isUp ? "-3.5" : "-4.5");
            const std::chrono::duration<double, std::milli> wait = Clock::now() - start;
            // Takes off the delay that the engine's thread gathered meanwhile: a wait of 130 ms,
            // during which the delay grew from 40 to 70, counts as 100.
            longest = std::max<int> (longest, int (wait.count() - getThreadDelay (mixer) + delayed));
            std::this_thread::sleep_for (milliseconds (5));
        }
    }

    const pid_t mixer;
    MixerClient client;
    const std::string path;
    std::atomic<bool> isOver{ false };
    std::atomic<int> longest{ 0 };
    std::thread thread;
};

/** The files of one kind. The first names are each client's own, and the others everybody's. */
struct Shelf
{
    fs::path folder;
    std::string extension;
    std::vector<std::string> names;

    // The name may hold a folder, as "001 - Walk/004 - A" does.
    std::string fileOf (const std::string& name) const { return (folder / (name + extension)).string(); }
};

class SilentDiskWalk : public RunningSystem
{
protected:
    // Whoever asks is a number: 0 and 1 are the clients, 2 is the recording program, and scripts
    // have numbers from 3 on.
    static constexpr int numClients = 2, recordingProgram = numClients, firstScript = recordingProgram + 1;

    // Goes without RunningSystem::SetUp(), because the disk has to be made before the engine
    // starts.
    void SetUp() override
    {
        ASSERT_TRUE (driver.start());
        disk.emplace (0);
        ASSERT_TRUE (engine.start());
        for (auto* asker : { &hand, &clients[0], &clients[1] })
            asker->emplace (engine.getPort());
        reader.emplace (engine.getPort());
        mover.emplace (engine, secondInput + "/FaderLevel");
        ASSERT_TRUE (recorder.open());

        ASSERT_TRUE (nameChannel (*hand));
        firstSession = recorder.saveSession();
        ASSERT_NE (nameIn (firstSession), "");
        // One file of each kind, under the last name of its shelf, so that there is something to
        // open and to rename from the first step on. look() also needs the three folders, since
        // the iterator throws for one that is missing.
        for (const auto& request : { saveSong (songs.names.back()), store (snapshots.names.back(), false),
                                     savePreset (presets.names.back()) })
            hand->send (request.verb, request.path, request.data);
        ASSERT_TRUE (hand->awaitAll (patience));
        worlds = { look() };
        ASSERT_EQ (worlds[0].files.size(), 3u);
    }

    // ---- what there is ----

    static std::string nameIn (const std::string& text)
    {
        // Finds the first such name in a text, be it an answer, a file or a whole project. The
        // result is empty when there is none.
        static const std::regex pattern ("walked [0-9]+");
        std::smatch name;
        return std::regex_search (text, name, pattern) ? name.str() : std::string();
    }

    std::string heardName() { return nameIn (reader->get (input + "/Name")); }

    World look()
    {
        World seen{ { heardName(), reader->get ("/SessionName") } };
        auto& path = seen.heard.file;
        // Cuts off the quotes around the answer. What is no file on the disk then becomes empty,
        // which in the model means a mix without a file.
        path = path.substr (1, path.size() - 2);
        if (! fs::is_regular_file (path))
            path.clear();
        for (const auto* shelf : { &songs, &snapshots, &presets })
            for (const auto& entry : fs::recursive_directory_iterator (shelf->folder))
                if (entry.path().extension() == shelf->extension)
                {
                    std::stringstream text;
                    text << std::ifstream (entry.path()).rdbuf();
                    seen.files[entry.path().string()] = nameIn (text.str());
                }
        return seen;
    }

    // ---- what they ask for ----

    struct Request
    {
        std::string verb, path, data;
        std::function<void (World&, int who)> change;
    };

    // Makes an object of strings, such as {"name": "A"}. Nothing is escaped, so the texts must not
    // hold quotes.
    static std::string with (const std::vector<std::pair<std::string, std::string>>& texts)
    {
        std::string all;
        for (const auto& [key, text] : texts)
            all += (all.empty() ? "" : ", ") + quote (key) + ": " + quote (text);
        return "{" + all + "}";
    }

    Request saveSong (const std::string& name) const
    {
        return { "post", "/SaveSessionAs", with ({ { "name", name } }),
                 [file = songs.fileOf (name)] (World& world, int who) { world.saveSong (who, file); } };
    }
    // Each world takes the file from its own mix, so knowsOwnFile() has to be true before, or the
    // worlds would write different files.
    static Request saveAgain()
    {
        return { "post", "/SaveSession", "{}",
                 [] (World& world, int who) { world.saveSong (who, world.mixOf (who).file); } };
    }
    static Request begin()
    {
        return { "post", "/NewSession", "{}", [] (World& world, int who) { world.begin (who); } };
    }
    Request store (const std::string& name, bool isNew) const
    {
        return { "post", "/SaveAsSnapshot",
                 with ({ { "snapshotName", name }, { "isNew", isNew ? "true" : "false" } }),
                 [file = snapshots.fileOf (name), isNew] (World& world, int who)
                 {
                     // The new mix becomes an opening of whoever asks, and so saveSong() means
                     // that one: the file gets a channel without a name.
                     if (isNew)
                         world.begin (who);
                     world.saveSong (who, file);
                 } };
    }
    Request savePreset (const std::string& name) const
    {
        return { "post", "/SaveAsPreset",
                 with ({ { "pluginName", "Channel Strip" }, { "path", input }, { "presetName", name } }),
                 [file = presets.fileOf (name)] (World& world, int who) { world.savePreset (who, file); } };
    }
    static Request open (const Shelf& shelf, const std::string& property, const std::string& name)
    {
        if (name.empty())
            return {};
        return { "set", property, quote (name),
                 [file = shelf.fileOf (name)] (World& world, int who) { world.open (who, file); } };
    }
    static Request rename (const Shelf& shelf, const std::string& command,
                           const std::array<std::string, 2>& keys, const std::string& from,
                           const std::string& to)
    {
        if (from.empty() || from == to)
            return {};
        return { "post", command,
                 with ({ { "pluginName", "Channel Strip" }, { keys[0], from }, { keys[1], to } }),
                 [from = shelf.fileOf (from), to = shelf.fileOf (to)] (World& world, int)
                 { world.rename (from, to); } };
    }

    /** One without a path when whoever has the idea can't do it just now. */
    Request think (int who)
    {
        const auto any = [&] (const Shelf& shelf, Use use) { return findName (shelf, who, use); };
        // Both 8 and 9 go to the default, so saving a song is twice as likely as each of the other
        // cases.
        switch (roll (10))
        {
            case 0:
                return begin();
            case 1:
                return knowsOwnFile (who) ? saveAgain() : Request();
            case 2:
                return open (songs, "/Session/value", any (songs, Use::read));
            case 3:
                return open (snapshots, "/Snapshot/value", any (snapshots, Use::read));
            case 4:
                return rename (snapshots, "/MoveSnapshot", { "origName", "newName" },
                               any (snapshots, Use::move), any (snapshots, Use::write));
            case 5:
                return rename (presets, "/MovePreset", { "origPresetName", "newPresetName" },
                               any (presets, Use::move), any (presets, Use::write));
            case 6:
                return savePreset (any (presets, Use::write));
            case 7:
                return store (any (snapshots, Use::write), roll (4) == 0);
            default:
                return saveSong (any (songs, Use::write));
        }
    }

    enum class Use
    {
        read,
        write,
        move
    };

    /** What is saved behind an opening is written whenever that has been read, so it has a name of its own. */
    std::string findName (const Shelf& shelf, int who, Use use)
    {
        const int own = std::min (who, numClients);
        std::vector<std::string> names;
        for (int i = 0; i < int (shelf.names.size()); ++i)
        {
            const auto& name = shelf.names[size_t (i)];
            const auto file = shelf.fileOf (name);
            // Names 0 and 1 belong to the clients and 2 to the scripts, so those from 3 on, A to
            // C, are everybody's.
            const bool isEverybodys = i > numClients;
            // To read, there are everybody's files and a client's own. To write or move, there is
            // one's own name, and everybody's as long as one has opened or begun nothing in this
            // round, but no file that somebody else has opened.
            const bool mayUse = use == Use::read ? isEverybodys || (i == own && own < numClients)
                                                 : (i == own || (isEverybodys && openers.count (who) == 0))
                                                       && ! isReadByOthers (file, who);
            // What is read or moved has to exist. The worlds may differ in what the files hold but
            // not in which files there are, so the first speaks for all.
            if (mayUse && (use == Use::write || worlds[0].files.count (file) != 0))
                names.push_back (name);
        }
        return names.empty() ? std::string() : names[size_t (roll (int (names.size())))];
    }

    /** Else it is anybody's guess what they read. */
    bool isReadByOthers (const std::string& file, int who) const
    {
        const auto found = readers.find (file);
        return found != readers.end() && found->second != std::set<int>{ who };
    }

    // Saving again can be foretold when the mix has a file, the same one in all worlds, and nobody
    // else has opened that.
    bool knowsOwnFile (int who)
    {
        const auto file = worlds[0].mixOf (who).file;
        return ! file.empty() && ! isReadByOthers (file, who)
               && std::all_of (worlds.begin(), worlds.end(),
                               [&] (World& world) { return world.mixOf (who).file == file; });
    }

    // From 0 to count - 1, so count must not be 0. The standard fixes the numbers of the generator
    // but not those of a distribution, so with the remainder a seed gives the same rolls with
    // another library, too.
    int roll (int count) { return int (random() % unsigned (count)); }

    // ---- what happens ----

    void fallSilent()
    {
        disk->fallSilent();
        isSilent = true;
        // From 0 to 1999 ms ahead. Nothing happens by itself then: the test's loop or settle()
        // looks at the time and lets the disk answer.
        answersAt = Clock::now() + milliseconds (roll (2000));
        tell ("The disk falls silent.");
    }

    void answerAgain()
    {
        if (! std::exchange (isSilent, false))
            return;
        disk->answerAgain();
        tell ("The disk answers again. The longest wait for a fader was "
              + std::to_string (mover->getLongestWait()) + " ms.");
        letOpeningsCome(); // before it falls silent again
    }

    void tell (const std::string& event) { story += "\n" + event; }

    /** False when the mixer doesn't take it at once, whatever the disk does. */
    bool nameChannel (Asker& by)
    {
        name = "walked " + std::to_string (++numNames);
        return by.awaitAnswer (by.send ("set", input + "/Name/value", quote (name)), aMoment);
    }

    /** Somebody asks for something, and the channel gets another name behind it. */
    void ask()
    {
        letOpeningsCome();
        // One request in three comes from a script. numNames grows with each request that is sent,
        // so the next script has a new number.
        const int who = roll (3) == 0 ? firstScript + numNames : roll (numClients);
        const auto request = think (who);
        if (request.path.empty())
            return;

        // Lives until the end of this method, so a script hangs up whether it has its answer or
        // not.
        std::optional<Asker> script;
        auto& client = who < numClients ? *clients[who] : script.emplace (engine.getPort());
        client.send (request.verb, request.path, request.data);
        const bool isNamed = nameChannel (client);
        tell ((who < numClients ? "Client " + std::to_string (who) : "A script") + ": " + request.verb + " "
              + request.path + " " + request.data + "; then " + name);
        ASSERT_TRUE (isNamed) << "The channel's name waits.\n" << disk->takeWaits() << story;

        const auto numBefore = worlds[0].openings.size();
        // Follows the order on the connection: the request, openings that may come before the new
        // name, the name, and openings that may come after it. Say walked 5 is heard, and A, which
        // holds walked 3, is opened before walked 6 is set. If A comes first, it is renamed to
        // walked 6; if it comes last, walked 3 is heard. Both worlds are kept until the mixer is
        // asked what it has.
        for (auto& world : worlds)
            request.change (world, who);
        if (worlds[0].openings.size() > numBefore)
        {
            const auto& opening = worlds[0].openings.back();
            openers.insert (who);
            if (opening.isRead)
                readers[opening.mix.file].insert (who);
        }
        letOpeningsCome();
        for (auto& world : worlds)
            world.heard.name = name;
        letOpeningsCome();
        expectHeard (heardName());
    }

    void letOpeningsCome()
    {
        // What is asked for during a silence may not come before the disk has answered. Openings
        // that had leave before the silence keep it.
        if (! isSilent)
            for (auto& world : worlds)
                for (auto& opening : world.openings)
                    opening.mayCome = true;
        worlds = withOpenings (worlds);
    }

    void expectHeard (const std::string& heard)
    {
        keep ([&] (World& world) { return world.heard.name == heard; });
        // With no world left, the mixer has something that no order of events explains. Other
        // methods use worlds[0], so the walk must not go on after this.
        ASSERT_FALSE (worlds.empty()) << quote (heard) << " is heard" << story;
    }

    template <typename Condition>
    void keep (Condition&& isSo)
    {
        worlds.erase (
            std::remove_if (worlds.begin(), worlds.end(), [&] (World& world) { return ! isSo (world); }),
            worlds.end());
    }

    /** Its user waits for it, so it saves at once. */
    void useRecordingProgram()
    {
        // The program may still be loading in the other thread. Until settle() has taken the
        // result, recorder must not be used here.
        if (project.valid())
            return;
        letOpeningsCome();
        if (roll (2) == 0)
        {
            name = "walked " + std::to_string (++numNames);
            const auto session = std::regex_replace (firstSession, std::regex (nameIn (firstSession)), name);
            project = std::async (std::launch::async, [=] { return recorder.loadSession (session); });
            std::this_thread::sleep_for (milliseconds (30)); // until the mixer has it
            // This mix comes from the program and not from a file, so it is begun rather than
            // opened, and nobody can save it again without giving a name.
            for (auto& world : worlds)
                world.begin (recordingProgram, name);
            letOpeningsCome();
            return tell ("The recording program opens " + name + ".");
        }
        const auto start = Clock::now();
        const auto saved = nameIn (recorder.saveSession());
        const auto wait = Clock::now() - start;
        tell ("The recording program saves " + saved + ".");
        // The save has to be done within a second even when the disk is silent, and has to hold a
        // mix that may be heard now.
        ASSERT_TRUE (wait < aMoment) << disk->takeWaits() << story;
        expectHeard (saved);
    }

    /** Until the disk has answered and everybody has his answer. */
    void settle()
    {
        if (isSilent)
            std::this_thread::sleep_until (answersAt);
        answerAgain();
        for (auto& client : clients)
        {
            ASSERT_TRUE (client->awaitAll (patience))
                << client->unanswered.begin()->second << " has no answer" << story;
            ASSERT_TRUE (client->refused.empty()) << client->refused.front() << story;
        }
        if (project.valid())
            ASSERT_TRUE (project.get()) << story;
        // Scripts have left without their answers. Whoever opens something has his turn behind all of them.
        const int last = hand->send ("set", "/Session/value", quote ("There is none"));
        // A refusal will do as an answer here, and the hand's list of refusals isn't looked at.
        ASSERT_TRUE (hand->awaitAnswer (last, patience)) << story;

        letOpeningsCome();
        // Everything has had its turn by now, so worlds in which something is still to come are
        // out.
        keep ([] (World& world) { return world.openings.empty(); });
        const auto seen = look();
        ASSERT_TRUE (std::find (worlds.begin(), worlds.end(), seen) != worlds.end())
            << differences (worlds[0], seen) << story;
        const int wait = mover->getLongestWait();
        ASSERT_LE (wait - stalls.takeLongest().count(), mostForAFader) << disk->takeWaits() << story;

        longestWait = std::max (longestWait, wait);
        mover->forgetWaits();
        disk->takeWaits();
        // What was seen is certain, so one world is enough, and the files that readers and openers
        // had barred may be used again.
        worlds = { seen };
        readers.clear();
        openers.clear();
        // Cuts off what lies before the last mark, so the story holds the round that ends here and
        // then the next. There is a mark from the start, so rfind() finds one.
        story.erase (0, story.rfind (roundBegins)); // the next one may still suffer from this
        story += roundBegins;
    }

    static std::string differences (const World& expected, const World& seen)
    {
        const auto describe = [] (const Mix& mix) { return quote (mix.name) + " of " + quote (mix.file); };
        const auto in = [] (const World& world, const std::string& file)
        {
            const auto found = world.files.find (file);
            return found != world.files.end() ? quote (found->second) : "nothing";
        };
        auto text = "Heard is " + describe (seen.heard) + " instead of " + describe (expected.heard);
        // Has the names of both sides, so that a file is reported, too, when one side lacks it.
        auto all = expected.files;
        all.insert (seen.files.begin(), seen.files.end());
        for (const auto& [file, content] : all)
            if (in (expected, file) != in (seen, file))
                text += "\n" + file + " holds " + in (seen, file) + " instead of " + in (expected, file);
        return text;
    }

    static constexpr int mostForAFader = ZT_SANITIZE ? 1000 : 100; ///< milliseconds
    static constexpr milliseconds patience{ 20000 }, aMoment{ 1000 };
    const Shelf songs{ fs::path (ZTFolders::documents()) / "Sessions",
                       ".ztkmix",
                       { "Client 0", "Client 1", "Scripts", "A", "B", "C" } };
    const Shelf snapshots{ fs::path (ZTFolders::documents()) / "Snapshots",
                           ".ztkmix",
                           { "001 - Walk/001 - Client 0", "001 - Walk/002 - Client 1",
                             "001 - Walk/003 - Scripts", "001 - Walk/004 - A", "001 - Walk/005 - B",
                             "001 - Walk/006 - C" } };
    const Shelf presets{ fs::path (ZTFolders::support()) / "Presets" / "Channel Strip", ".ztkchannel",
                         songs.names };
    std::optional<SlowDisk> disk;
    std::optional<Asker> hand, clients[numClients];
    std::optional<MixerClient> reader;
    std::optional<Mover> mover;
    StallWatch stalls;
    PipeProgram recorder;
    // Stands behind recorder and so goes before it: the destructor of a future from std::async
    // waits for its thread, which uses recorder.
    std::future<bool> project; ///< that is being opened

    const std::string roundBegins = "\n---";
    std::string firstSession, name, story = roundBegins;
    bool isSilent = false;
    Clock::time_point answersAt;
    Worlds worlds;
    std::map<std::string, std::set<int>> readers; ///< of each file, since the round began
    std::set<int> openers;
    int numNames = 0, longestWait = 0;
    std::mt19937 random{ unsigned (numberFrom ("ZT_WALK_SEED", 1)) };
};
} // namespace

TEST_F (SilentDiskWalk, EveryFileHoldsTheMixOfItsMoment)
{
    const auto end = Clock::now() + std::chrono::seconds (numberFrom ("ZT_WALK_SECONDS", 15));
    int numRounds = 0;
    // ASSERT leaves just the method in which it fails, so both loops have to ask whether to go on.
    // A round that has begun before the end is still settled.
    for (; Clock::now() < end && ! HasFatalFailure(); ++numRounds)
    {
        for (int left = 2 + roll (8); left > 0 && ! HasFatalFailure(); --left)
        {
            // A silence may last over several steps, and when it ends, the next one begins in a
            // later step at the earliest.
            if (isSilent && Clock::now() > answersAt)
                answerAgain();
            else if (! isSilent && roll (3) == 0)
            {
                std::this_thread::sleep_for (milliseconds (roll (20)));
                fallSilent();
            }
            roll (6) == 0 ? useRecordingProgram() : ask();
        }
        if (! HasFatalFailure())
            settle();
    }
    std::printf ("%d rounds; the longest wait for a fader was %d ms\n", numRounds, longestWait);
}
