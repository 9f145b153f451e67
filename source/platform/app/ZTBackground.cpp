#include "platform/app/ZTBackground.h"

namespace
{
class Workers : private juce::DeletedAtShutdown
{
public:
    ~Workers() override
    {
        while (calculating.getNumJobs() > 0 || waiting.getNumJobs() > 0)
            juce::Thread::sleep (1);
        instance = nullptr;
    }

    static Workers& get()
    {
        if (instance == nullptr)
        {
            JUCE_ASSERT_MESSAGE_MANAGER_IS_LOCKED
            instance = new Workers;
        }
        return *instance;
    }

    juce::ThreadPool calculating{ 4 }, waiting{ 16 };

private:
    static inline std::atomic<Workers*> instance{ nullptr };
};

void add (juce::ThreadPool& workers, std::function<void()> work, std::function<void()> finished)
{
    workers.addJob (
        [work = std::move (work), finished = std::move (finished)]() mutable
        {
            work();
            work = nullptr; // here, since what it holds may take long to delete
            if (finished != nullptr)
                juce::MessageManager::callAsync (std::move (finished));
        });
}
} // namespace

void ZTBackground::run (std::function<void()> work, std::function<void()> finished)
{
    add (Workers::get().calculating, std::move (work), std::move (finished));
}

void ZTBackground::wait (std::function<void()> work, std::function<void()> finished)
{
    add (Workers::get().waiting, std::move (work), std::move (finished));
}
