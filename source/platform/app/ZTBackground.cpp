#include "platform/app/ZTBackground.h"

namespace
{
class Workers : private juce::DeletedAtShutdown
{
public:
    ~Workers() override
    {
        while (pool.getNumJobs() > 0)
            juce::Thread::sleep (1);
        instance = nullptr;
    }

    void add (std::function<void()> work) { pool.addJob (std::move (work)); }

    static inline Workers* instance = nullptr;

private:
    juce::ThreadPool pool{ 4 };
};
} // namespace

void ZTBackground::run (std::function<void()> work, std::function<void()> finished)
{
    JUCE_ASSERT_MESSAGE_MANAGER_IS_LOCKED

    if (Workers::instance == nullptr)
        Workers::instance = new Workers;

    Workers::instance->add (
        [work = std::move (work), finished = std::move (finished)]() mutable
        {
            work();
            work = nullptr; // here, since what it holds may take long to delete
            if (finished != nullptr)
                juce::MessageManager::callAsync (std::move (finished));
        });
}
