#pragma once

#include <functional>
#include <string>
#include <sys/types.h>
#include <vector>

/** The programs of this system, known to one another by identifier.

    A program is found beside the running one, in the product's installation, else on $PATH. Only processes of this
    user count. Nothing goes through a shell.
*/
namespace ZTPrograms
{
constexpr auto mixerEngine = "com.zentara-audio.mixer-engine";
constexpr auto console = "com.zentara-audio.vidurev";
constexpr auto meter = "com.zentara-audio.meter";
constexpr auto updater = "com.zentara-audio.updater";
constexpr auto webView = "com.zentara-audio.web-view";

/** The file of the program, empty when it is not installed. */
std::string find (const std::string& identifier);

/** Whether this process is that program. */
bool isThisOne (const std::string& identifier);

/** A running process of the program, 0 when there is none. */
pid_t findProcess (const std::string& identifier);

/** Whether that process has started this one, or whoever has done so. */
bool isStartedBy (pid_t process);

/** Whether somebody who types in a terminal waits for this process. */
bool isInFrontOfTerminal();

/** The first process whose program name contains one of these texts, 0 when there is none. */
pid_t findProcessLike (const std::vector<std::string>& texts);

/** Starts a program file with these arguments and does not wait for it. It gets none of this program's open files and
    pipes. */
bool start (const std::string& file, const std::vector<std::string>& arguments = {});

/** A program that runs no longer than this object lives. */
class Companion
{
public:
    Companion (const std::string& file, const std::vector<std::string>& arguments);
    ~Companion();
    Companion (const Companion&) = delete;
    Companion& operator= (const Companion&) = delete;

    /** False when it couldn't be started, or has ended by itself. */
    bool isRunning();

private:
    pid_t process;
};

/** What a program has printed. */
struct Output
{
    std::string text, errors;
};

/** Runs a program file to its end and answers its wait status. `wait` does something else until the program has ended;
    one that can't be started counts as ended with 127. With an `output`, what it prints lands there. */
int run (const std::string& file, const std::vector<std::string>& arguments,
         const std::function<void (const std::function<bool()>& hasEnded)>& wait, Output* output = nullptr);

/** Opens a web page (http and https) or a file with the desktop's program for it. Anything else is refused. `hasFailed` is
    called on another thread when the desktop finds out that it can't. */
bool openOutside (const std::string& pageOrFile, std::function<void()> hasFailed = {});
} // namespace ZTPrograms
