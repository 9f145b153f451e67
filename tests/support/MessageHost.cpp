// A host that ends while one of its plug-ins, for which there is no driver, still tells the user so.

#include "sdk-bar/BarEffect.h"

#include <chrono>
#include <thread>

int main()
{
    BarEffect effect (false);
    effect.call (ZTVst2::effOpen);
    effect.call (ZTVst2::effSetBlockSize, 0, 256);
    effect.effect.dispatcher (&effect.effect, ZTVst2::effSetSampleRate, 0, 0, nullptr, 48000);
    effect.plug->PreparePlugin();
    std::this_thread::sleep_for (std::chrono::seconds (3));
}
