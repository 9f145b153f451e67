/*
 * Formats trace lines and hands them to the registered log views on the message thread; a line
 * from another thread travels there as a posted message. The atomic flag mirrors whether the set
 * of views is empty, so release_printf() can give up early, on whatever thread it runs, without
 * touching the set.
 */
#include "server/transport/Ntwk_Debug.h"

#include "server/transport/Ntwk_LogText.h"

#include <cstdarg>
#include <set>

const char* const sLogArea_Sockets = "Sockets";
const char* const sLogArea_ServerSockets = "Server Sockets";
const char* const cLogArea_Transmitions = "Transmissions";
const char* const cLogArea_ClientSockets = "Client Sockets";
const char* const sLogArea_ZeroConfig = "Zero Config";

namespace
{
constexpr size_t cMaxLineBytes = 10000;

std::set<Ntwk_LogText*> sLogText; ///< changed on the message thread only
std::atomic<bool> sHasLogText{ false };

void appendToViews (juce::String line)
{
    for (auto* view : sLogText)
        view->addLog (line);
}

class Ntwk_Debug_AddLog : public juce::MessageManager::MessageBase
{
public:
    explicit Ntwk_Debug_AddLog (const juce::String& line) : mLine (line) {}

    void messageCallback() override { appendToViews (mLine); }

private:
    const juce::String mLine;
};
} // namespace

bool Ntwk_Debug::shouldLog (const char*) { return false; }

void Ntwk_Debug::release_printf (const char* format, ...)
{
    if (! sHasLogText)
        return;

    std::vector<char> buffer (cMaxLineBytes);
    va_list arguments;
    va_start (arguments, format);
    // Writes at most 9999 bytes and a NUL; longer text is cut.
    vsnprintf (buffer.data(), buffer.size(), format, arguments);
    va_end (arguments);

    // a long line may have been cut inside a character
    auto line = juce::String::createStringFromData (buffer.data(), static_cast<int> (strlen (buffer.data())));

    if (line.isEmpty())
        return;

    if (line.endsWithChar ('\n'))
        line = line.dropLastCharacters (1);

    juce::Logger::outputDebugString (line);

    // Without a message manager, as before the toolkit starts, the line goes to the debug output
    // alone.
    if (auto* manager = juce::MessageManager::getInstanceWithoutCreating())
    {
        // A posted message is counted by reference, and the toolkit deletes it after delivery.
        if (manager->isThisTheMessageThread())
            appendToViews (line);
        else
            (new Ntwk_Debug_AddLog (line))->post();
    }
}

void Ntwk_Debug::addLogText (Ntwk_LogText* view)
{
    sLogText.insert (view);
    sHasLogText = true;
}

void Ntwk_Debug::removeLogText (Ntwk_LogText* view)
{
    sLogText.erase (view);
    sHasLogText = ! sLogText.empty();
}
