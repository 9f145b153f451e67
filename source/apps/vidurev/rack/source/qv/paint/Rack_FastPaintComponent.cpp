/*
 * Signs a component in and out at Rack_FastPaintManager, at the latest in its destructor, and
 * reports moves between windows.
 */
#include "paint/Rack_FastPaintComponent.h"

#include "paint/Rack_FastPaintManager.h"

Rack_FastPaintComponent::Rack_FastPaintComponent (bool enable) { EnableFastPaint (enable); }

Rack_FastPaintComponent::~Rack_FastPaintComponent() { EnableFastPaint (false); }

void Rack_FastPaintComponent::EnableFastPaint (bool shouldBeEnabled)
{
    // The exchange makes a repeated call do nothing, so the destructor signs out just what is
    // still signed in.
    if (std::exchange (enabled, shouldBeEnabled) == shouldBeEnabled)
        return;

    if (auto* manager = Rack_FastPaintManager::GetInstance())
        shouldBeEnabled ? manager->Add (this) : manager->Remove (this);
}

void Rack_FastPaintComponent::parentHierarchyChanged()
{
    if (auto* manager = enabled ? Rack_FastPaintManager::GetInstance() : nullptr)
        manager->AdjustPeer (this);
}
