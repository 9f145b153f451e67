#include "gui/ZTGuiSupport.h"

#include "platform/app/HostDisplay.h"
#include "platform/app/ZTDesktopScale.h"
#include "platform/ZTProgramEnd.h"

#include "look/ZTKLookAndFeel.h"

#include <condition_variable>
#include <csignal>
#include <mutex>
#include <thread>
#include <unistd.h>

namespace
{
/** Longer than any piece of work on the message thread takes that waits for nobody. At the program's end it is waited for
    in any case, on the slowest computer: only a window system that hangs takes longer. */
constexpr std::chrono::seconds patience{ 3 }, lastPatience{ 20 };

constexpr int heightOfDialogs = 500;

class MessageThread
{
public:
    /** Outlives everything: the thread may still run when the program ends. */
    static MessageThread& get()
    {
        static auto& thread = *new MessageThread;
        return thread;
    }

    bool addUser()
    {
        std::unique_lock lock (mutex);
        if (users++ > 0)
            return false;

        waitFor (lock, State::ended);
        if (isProgramEnding || state != State::ended
            || juce::MessageManager::getInstanceWithoutCreating() != nullptr)
            return false;

        state = State::starting;
        std::thread ([this] { run(); }).detach();
        waitFor (lock, State::running);
        return true;
    }

    void removeUser()
    {
        std::unique_lock lock (mutex);
        if (--users == 0)
            end (lock);
    }

    /** Before each piece of work. What shows text wants all typefaces, which programs that only look what plug-ins there
        are shouldn't wait for. */
    void prepare (bool showsText)
    {
        if (! isRunning())
            return;
        if (! isProgramEnding && showsText && look == nullptr)
        {
            look = std::make_unique<ZTKLookAndFeel>();
            look->install();
            ZTDesktopScale::apply (heightOfDialogs); // until a host says how large it wants its plug-ins
        }
        if (isProgramEnding)
            waitForEver();
    }

    /** Whether the toolkit is this thread's, not the program's. */
    bool isRunning() const { return state == State::running || state == State::ending; }

private:
    enum class State
    {
        ended,
        starting,
        running,
        ending
    };

    /** Before any thread could start the toolkit while the program is ending already. */
    MessageThread()
    {
        atProgramEnd ([] (void* self) { static_cast<MessageThread*> (self)->hold(); }, this);
    }

    void run()
    {
        // The program's signals are for its own threads.
        sigset_t signals;
        sigfillset (&signals);
        ::pthread_sigmask (SIG_BLOCK, &signals, nullptr);
        juce::Thread::setCurrentThreadName ("ZTK GUI");

        juce::initialiseJuce_GUI();
        juce::MessageManager::getInstance()->setCurrentThreadAsMessageThread();
        HostDisplay::open ([] { juce::MessageManager::getInstance()->stopDispatchLoop(); });
        change (State::running);
        juce::MessageManager::getInstance()->runDispatchLoop();
        change (
            State::ending); // whoever ended the loop has done with the manager when he lets go of the mutex
        if (isProgramEnding)
            waitForEver();
        if (look != nullptr) // else nobody has needed the desktop, which takes a while to look at
            juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
        look.reset();
        HostDisplay::close();
        juce::shutdownJuce_GUI();
        change (State::ended);
    }

    /** The program ends while plug-ins are still there. The window system's library goes next: nobody may be using it then,
        not even to say goodbye. */
    void hold()
    {
        std::unique_lock lock (mutex);
        isProgramEnding = true;
        changed.wait_for (lock, lastPatience, [&] { return state != State::starting; });
        end (lock, lastPatience);
    }

    [[noreturn]] void waitForEver()
    {
        change (State::ended);
        for (;;)
            ::pause();
    }

    void change (State next)
    {
        const std::lock_guard lock (mutex);
        state = next;
        changed.notify_all();
    }

    void waitFor (std::unique_lock<std::mutex>& lock, State wanted, std::chrono::seconds limit = patience)
    {
        changed.wait_for (lock, limit, [&] { return state == wanted; });
    }

    void end (std::unique_lock<std::mutex>& lock, std::chrono::seconds limit = patience)
    {
        // On its own thread, or a dialog that is open there might look for the end before it is noted.
        if (state == State::running)
            juce::MessageManager::callAsync ([] { juce::MessageManager::getInstance()->stopDispatchLoop(); });
        if (isRunning())
            state = State::ending;
        if (! juce::MessageManager::existsAndIsCurrentThread())
            waitFor (lock, State::ended, limit);
    }

    std::mutex mutex;
    std::condition_variable changed;
    std::atomic<State> state{ State::ended };
    std::unique_ptr<ZTKLookAndFeel> look; ///< the message thread's
    std::atomic<bool> isProgramEnding{ false };
    int users = 0;
};
} // namespace

ZTGuiSupport::User::User() : started (MessageThread::get().addUser()) {}
ZTGuiSupport::User::~User() { MessageThread::get().removeUser(); }

void ZTGuiSupport::call (std::function<void()> work, bool showsText)
{
    juce::MessageManager::callAsync (
        [work = std::move (work), showsText]
        {
            MessageThread::get().prepare (showsText);
            work();
        });
}

void ZTGuiSupport::setScale (float scale)
{
    if (MessageThread::get().isRunning())
        juce::Desktop::getInstance().setGlobalScaleFactor (scale);
}
