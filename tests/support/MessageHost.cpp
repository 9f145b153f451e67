// A host that ends after so many milliseconds, or when it is asked to: while one of its plug-ins tells the user that there is
// no driver, and the maker that there is no room.

#include "sdk-bar/BarEffect.h"

#include <csignal>
#include <cstdlib>

int main (int, char** arguments)
{
    sigset_t all, asked;
    ::sigfillset (&all); // or the end of a child would be that of the waiting
    ::pthread_sigmask (SIG_BLOCK, &all, nullptr);
    ::sigemptyset (&asked);
    ::sigaddset (&asked, SIGTERM);

    BarEffect effect (false);
    effect.call (ZTVst2::effOpen);
    effect.call (ZTVst2::effSetBlockSize, 0, 256);
    effect.effect.dispatcher (&effect.effect, ZTVst2::effSetSampleRate, 0, 0, nullptr, 48000);
    effect.plug->PreparePlugin();
    ZTK_SendExceededResourceLimit ("dsp");

    const long milliseconds = std::atol (arguments[1]);
    const timespec time{ milliseconds / 1000, milliseconds % 1000 * 1000000 };
    ::sigtimedwait (&asked, nullptr, &time);
}
