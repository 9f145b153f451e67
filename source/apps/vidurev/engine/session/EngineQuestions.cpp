#include "engine/session/EngineQuestions.h"

#include "engine/model/CMxMixerTree.h"
#include "engine/model/EngineServers.h"
#include "engine/root/DMixer.h"
#include "engine/root/SessionTree.h"
#include "server/tree/ZTSrv_Client.h"

namespace
{
constexpr int lookMs = 200;
constexpr auto toldPath = "/QuestionAsked";

/** A question that is open, or whose answer is on its way. */
struct Question
{
    juce::String title, text;
    std::function<void()> cancel; ///< called when it closes by itself
    std::function<bool()> isMeant;
    EngineQuestions::Lasts lasts = EngineQuestions::Lasts::withClient;
    const std::weak_ptr<ZTSrv_Client> client = ZTSrv_Client::current();
    const bool endsWithClient =
        lasts == EngineQuestions::Lasts::withClient && ZTSrv_Client::current() != nullptr;
    const int session = DMixer::GetSessionNumber();
    ZTOpenDialog dialog{};

    bool hasGone() const
    {
        return (endsWithClient && client.expired()) || session != DMixer::GetSessionNumber()
               || (isMeant != nullptr && ! isMeant());
    }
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

                const ZTSrv_Client::StRequest request (asked->client.lock());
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
            const ZTSrv_Client::StRequest request (question->client.lock());
            if (question->cancel != nullptr)
                question->cancel();
        }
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

        const auto client = question.client.lock();
        if (client == nullptr || EngineServers::Get() == nullptr)
            return;

        const juce::var told (new juce::DynamicObject);
        told.getDynamicObject()->setProperty ("title", question.title);
        told.getDynamicObject()->setProperty ("text", question.text);
        told.getDynamicObject()->setProperty ("open", isOpen);
        EngineServers::Get()->Tell (*client, toldPath, told);
    }

    void timerCallback() override
    {
        std::vector<int> gone;
        for (const auto& [id, question] : questions)
            if (question.hasGone())
                gone.push_back (id);
        for (const int id : gone)
            cancel (id);
        if (questions.empty())
            stopTimer();
    }

    int lastId = 0;
    inline static AllQuestions* instance = nullptr;
};
} // namespace

void EngineQuestions::ask (const ZTQuestion& asked, Answered answered, std::function<bool()> isMeant,
                           Lasts lasts)
{
    auto question = asked;
    question.isOfSomebodyElse = asked.isOfSomebodyElse || isOfSomebodyElse();
    if (ZTSrv_Client::current() != nullptr && isOfSomebodyElse())
        question.text << "\n\nSomebody else has asked for this, at another console or with a program.";
    AllQuestions::get().open<int> (
        { asked.title, asked.text, [answered] { answered (ZTDialogs::cancelled); }, std::move (isMeant),
          lasts },
        [&question] (auto answer) { return ZTDialogs::show (question, answer); }, answered);
}

void EngineQuestions::chooseFile (const ZTFileQuestion& asked, Chosen chosen)
{
    auto question = asked;
    question.isOfSomebodyElse = isOfSomebodyElse();
    AllQuestions::get().open<const juce::File&> (
        { question.title }, [&question] (auto answer) { return ZTDialogs::chooseFile (question, answer); },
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
    return client != nullptr && ! client->isThisUser;
}

void EngineQuestions::cancelOne()
{
    auto& all = AllQuestions::get();
    const auto client = ZTSrv_Client::current();
    for (auto question = all.questions.rbegin(); question != all.questions.rend(); ++question)
        if (client != nullptr && question->second.client.lock() == client)
            return all.cancel (question->first);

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
