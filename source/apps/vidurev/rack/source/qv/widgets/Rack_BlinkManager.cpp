#include "widgets/Rack_BlinkManager.h"

#include "widgets/Rack_BlinkListener.h"

namespace
{
constexpr int halfFlashMs = 500;
Rack_BlinkManager* instance = nullptr;
} // namespace

Rack_BlinkManager::Rack_BlinkManager()
{
    instance = this;
    startTimer (halfFlashMs);
}

Rack_BlinkManager::~Rack_BlinkManager()
{
    if (instance == this)
        instance = nullptr;
}

Rack_BlinkManager* Rack_BlinkManager::get() { return instance; }

void Rack_BlinkManager::timerCallback()
{
    notify<Rack_BlinkListener> ([] (Rack_BlinkListener& listener) { listener.blink(); });
    on = ! on;
}
