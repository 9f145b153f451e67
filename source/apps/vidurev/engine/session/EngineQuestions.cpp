#include "engine/session/EngineQuestions.h"

#include "engine/model/CMxMixerTree.h"
#include "engine/model/EngineServers.h"
#include "engine/root/DMixer.h"
#include "engine/root/SessionTree.h"
#include "server/tree/ZTSrv_Client.h"

#include <deque>

namespace
{
constexpr int lookMs = 200;
constexpr auto toldPath = "/QuestionAsked";

/** A question that is open, or whose answer is on its way. */
struct Question
{
    juce::String title, text;
    std::function<void()> cancel; ///< called when it closes by itself
    EngineQuestions::Words words; ///< what it would say now; null when that is always the same
    std::function<void (ZTOpenDialog)> askAnew{}; ///< in the place of that one
    EngineQuestions::Lasts lasts = EngineQuestions::Lasts::withClient;
    std::vector<std::weak_ptr<ZTSrv_Client>> clients{ ZTSrv_Client::current() }; ///< whose request it is
    const bool endsWithClient =
        lasts == EngineQuestions::Lasts::withClient && ZTSrv_Client::current() != nullptr;
    const int session = DMixer::GetSessionNumber();
    ZTOpenDialog dialog{};
    bool isOfSomebodyElse = false;
    bool servesAll = false; ///< who wants the same joins it

    /** The first who is still there, or null. */
    ZTSrv_Client::Ptr getClient() const
    {
        for (const auto& client : clients)
            if (auto present = client.lock())
                return present;
        return {};
    }

    bool isOf (const ZTSrv_Client::Ptr& client) const
    {
        return std::any_of (clients.begin(), clients.end(), [&] (auto& c) { return c.lock() == client; });
    }

    bool hasGone() const
    {
        return (endsWithClient && getClient() == nullptr) || session != DMixer::GetSessionNumber()
               || (words != nullptr && words().isEmpty());
    }

    bool saysSomethingElse() const { return words != nullptr && words() != text; }
};

/** One that appears when those before it are answered. */
struct Turn
{
    ZTQuestion question;
    EngineQuestions::Answered answered;
    std::weak_ptr<ZTSrv_Client> client = ZTSrv_Client::current();
    bool hasClient = ZTSrv_Client::current() != nullptr;
    int session = DMixer::GetSessionNumber();

    bool hasGone() const { return (hasClient && client.expired()) || session != DMixer::GetSessionNumber(); }
};

class AllQuestions : private juce::Timer, private juce::DeletedAtShutdown
{
public:
    static AllQuestions& get()
    {
        if (instance == nullptr)
            instance = new AllQuestions;
        return *instance;
    }
    ~AllQuestions() override { instance = nullptr; }

    /** @param show opens the dialog, which calls what it is given with its answer */
    template <typename Answer>
    void open (Question question, std::function<ZTOpenDialog (std::function<void (Answer)>)> show,
               std::function<void (Answer)> answered)
    {
        const auto id = ++lastId;
        questions.emplace (id, std::move (question));
        const auto dialog = show (
            [id, answered] (Answer answer)
            {
                const auto asked = instance != nullptr ? instance->close (id) : std::nullopt;
                if (! asked)
                    return;

                const ZTSrv_Client::StRequest request (asked->getClient());
                if (! asked->hasGone() && asked->saysSomethingElse())
                    return asked->askAnew ({});
                answered (answer);
            });

        const auto shown = questions.find (id);
        if (shown == questions.end())
            return; // nobody could see it

        shown->second.dialog = dialog;
        tellAll (shown->second, true);
        startTimer (lookMs);
    }

    /** Closes it as if its user had cancelled it. */
    void cancel (int id)
    {
        if (const auto question = close (id))
        {
            auto dialog = question->dialog;
            dialog.close();
            const ZTSrv_Client::StRequest request (question->getClient());
            if (question->cancel != nullptr)
                question->cancel();
        }
    }

    void askAnew (int id)
    {
        if (auto question = close (id))
        {
            const ZTSrv_Client::StRequest request (question->getClient());
            question->askAnew (question->dialog);
        }
    }

    /** Whose request is being worked on joins whoever has asked for the same; false when nobody has. */
    bool join (const juce::String& title, bool isOfSomebodyElse)
    {
        const auto open = std::find_if (questions.begin(), questions.end(),
                                        [&] (auto& entry)
                                        {
                                            auto& q = entry.second;
                                            return q.servesAll && q.title == title
                                                   && q.isOfSomebodyElse == isOfSomebodyElse;
                                        });
        if (open == questions.end())
            return false;

        const auto client = ZTSrv_Client::current();
        if (client != nullptr && ! open->second.isOf (client))
        {
            open->second.clients.push_back (client);
            tell (*client, open->second, true);
        }
        return true;
    }

    /** Cancels what a client has caused last, or leaves it to the others who want it. */
    bool cancelOneOf (const ZTSrv_Client::Ptr& client)
    {
        const auto waiting = std::find_if (turns.begin(), turns.end(),
                                           [&] (auto& turn) { return turn.client.lock() == client; });
        if (client != nullptr && waiting != turns.end())
        {
            turns.erase (waiting);
            return true;
        }

        const auto found = std::find_if (questions.rbegin(), questions.rend(),
                                         [&] (auto& entry) { return entry.second.isOf (client); });
        if (client == nullptr || found == questions.rend())
            return false;

        auto& clients = found->second.clients;
        const auto isOther = [&] (auto& entry)
        {
            const auto other = entry.lock();
            return other != nullptr && other != client;
        };
        const auto others = std::stable_partition (clients.begin(), clients.end(), isOther);
        if (others == clients.begin())
            cancel (found->first);
        else
        {
            clients.erase (others, clients.end());
            tell (*client, found->second, false);
        }
        return true;
    }

    /** Whoever asks again has changed his mind. */
    void askInTurn (Turn turn)
    {
        const auto client = turn.client.lock();
        turns.erase (std::remove_if (turns.begin(), turns.end(),
                                     [&] (auto& other) { return other.client.lock() == client; }),
                     turns.end());
        turns.push_back (std::move (turn));
        askNext();
    }

    std::map<int, Question> questions;

private:
    std::optional<Question> close (int id)
    {
        auto entry = questions.extract (id);
        if (entry.empty())
            return {};

        tellAll (entry.mapped(), false);
        return std::move (entry.mapped());
    }

    static void tellAll (const Question& question, bool isOpen)
    {
        if (auto* root = CMxMixerTree::get().GetRoot())
            root->DoPropertyChangeCallbacks (kPropQuestion);

        for (const auto& entry : question.clients)
            if (const auto client = entry.lock())
                tell (*client, question, isOpen);
    }

    static void tell (const ZTSrv_Client& client, const Question& question, bool isOpen)
    {
        if (EngineServers::Get() == nullptr)
            return;

        const juce::var told (new juce::DynamicObject);
        told.getDynamicObject()->setProperty ("title", question.title);
        told.getDynamicObject()->setProperty ("text", question.text);
        told.getDynamicObject()->setProperty ("open", isOpen);
        EngineServers::Get()->Tell (client, toldPath, told);
    }

    void askNext()
    {
        while (! isTurnTaken && ! turns.empty())
        {
            const auto turn = std::move (turns.front());
            turns.pop_front();
            if (turn.hasGone())
                continue;

            isTurnTaken = true;
            const ZTSrv_Client::StRequest request (turn.client.lock());
            EngineQuestions::ask (turn.question,
                                  [answered = turn.answered] (int answer)
                                  {
                                      if (instance != nullptr)
                                          instance->isTurnTaken = false;
                                      answered (answer);
                                      if (instance != nullptr)
                                          instance->askNext();
                                  });
        }
    }

    void timerCallback() override
    {
        std::vector<int> gone, changed;
        for (const auto& [id, question] : questions)
            if (question.hasGone())
                gone.push_back (id);
            else if (question.saysSomethingElse())
                changed.push_back (id);
        for (const int id : gone)
            cancel (id);
        for (const int id : changed)
            askAnew (id);
        if (questions.empty())
            stopTimer();
    }

    int lastId = 0;
    std::deque<Turn> turns;
    bool isTurnTaken = false;
    inline static AllQuestions* instance = nullptr;
};

void ask (const ZTQuestion& asked, const EngineQuestions::Words& words,
          const EngineQuestions::Answered& answered, EngineQuestions::Lasts lasts,
          const ZTOpenDialog& inPlaceOf = {})
{
    auto question = asked;
    if (words != nullptr)
        question.text = words();
    const auto text = question.text;
    question.isOfSomebodyElse = asked.isOfSomebodyElse || EngineQuestions::isOfSomebodyElse();
    if (ZTSrv_Client::current() != nullptr && EngineQuestions::isOfSomebodyElse())
        question.text << "\n\nSomebody else has asked for this, at another console or with a program.";
    AllQuestions::get().open<int> (
        { asked.title, text, [answered] { answered (ZTDialogs::cancelled); }, words,
          [=] (const ZTOpenDialog& old) { ask (asked, words, answered, lasts, old); }, lasts },
        [&] (auto answer) { return ZTDialogs::show (question, answer, inPlaceOf); }, answered);
}
} // namespace

void EngineQuestions::ask (const ZTQuestion& asked, Answered answered, Lasts lasts)
{
    ::ask (asked, {}, std::move (answered), lasts);
}

void EngineQuestions::ask (const ZTQuestion& asked, Words words, Answered answered, Lasts lasts)
{
    ::ask (asked, std::move (words), std::move (answered), lasts);
}

void EngineQuestions::askInTurn (const ZTQuestion& question, Answered answered)
{
    AllQuestions::get().askInTurn ({ question, std::move (answered) });
}

void EngineQuestions::chooseFile (const ZTFileQuestion& asked, Chosen chosen, bool servesAll)
{
    auto question = asked;
    question.isOfSomebodyElse = isOfSomebodyElse();
    if (servesAll && AllQuestions::get().join (question.title, question.isOfSomebodyElse))
        return;

    Question open{ question.title };
    open.isOfSomebodyElse = question.isOfSomebodyElse;
    open.servesAll = servesAll;
    AllQuestions::get().open<const juce::File&> (
        std::move (open), [&question] (auto answer) { return ZTDialogs::chooseFile (question, answer); },
        [chosen] (const juce::File& file)
        {
            if (file != juce::File())
                chosen (file);
        });
}

void EngineQuestions::tell (const juce::String& title, const juce::String& text)
{
    ZTQuestion message;
    message.title = title;
    message.text = text;
    message.isOfSomebodyElse = isOfSomebodyElse();
    ZTDialogs::show (message, [] (int) {});
}

bool EngineQuestions::isOfSomebodyElse()
{
    const auto client = ZTSrv_Client::current();
    return client == nullptr || ! client->isThisUser;
}

void EngineQuestions::cancelOne()
{
    if (! AllQuestions::get().cancelOneOf (ZTSrv_Client::current()))
        ZTDialogs::cancelOpenOne();
}

juce::String EngineQuestions::getText()
{
    const auto& questions = AllQuestions::get().questions;
    if (questions.empty())
        return {};

    const auto& newest = questions.rbegin()->second;
    return newest.text.isEmpty() ? newest.title : newest.title + ": " + newest.text;
}
