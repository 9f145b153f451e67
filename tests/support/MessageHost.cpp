// A host that ends while one of its plug-ins, for which there is no driver, tells the user so: so many milliseconds after
// it began.

#include "sdk-bar/BarEffect.h"

#include <chrono>
#include <cstdlib>
#include <thread>

int main (int, char** arguments)
{
    BarEffect effect (false);
    effect.call (ZTVst2::effOpen);
    effect.call (ZTVst2::effSetBlockSize, 0, 256);
    effect.effect.dispatcher (&effect.effect, ZTVst2::effSetSampleRate, 0, 0, nullptr, 48000);
    effect.plug->PreparePlugin();
    std::this_thread::sleep_for (std::chrono::milliseconds (std::atoi (arguments[1])));
}
