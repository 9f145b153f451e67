/*
 * Groups fast-paint components by the peer of their window and, for each frame, asks the visible
 * ones whether they have changed. PrepareFrame asks ahead and stores the answer;
 * FastPaintComponents takes that answer, or asks by itself, and paints over the kept frame. What
 * lies below a shade goes through RepaintChange instead, and RepaintFastComponents sends
 * everything that way. The maps hold bare pointers, so a component must be removed before it is
 * deleted.
 */
#include "paint/Rack_FastPaintManager.h"

#include "paint/Rack_Painter.h"
#include "window/Rack_Utils.h"

namespace
{
bool isVisibleUpToTheTop (const juce::Component* component)
{
    // A component can be visible itself while a parent is hidden, so the whole chain is walked.
    for (; component != nullptr; component = component->getParentComponent())
        if (! component->isVisible())
            return false;

    return true;
}

/** The part of a component that can be seen: nothing where it or a parent is hidden. */
juce::Rectangle<int> visibleAreaOf (juce::Component* component)
{
    return isVisibleUpToTheTop (component) ? Rack_Utils::GetLocalUnclippedArea (component)
                                           : juce::Rectangle<int>();
}

bool isShaded (juce::Component* component)
{
    // The walk starts with the component itself, so its own shade counts too.
    for (; component != nullptr; component = component->getParentComponent())
        if (auto* shading = dynamic_cast<Rack_ShadingComponent*> (component);
            shading != nullptr && shading->HasShade())
            return true;

    return false;
}

/** What the kept frame of a window shows. */
juce::Component* contentOf (juce::Component* topLevel)
{
    // For a ResizableWindow the frame begins at the content component, not at the window's title
    // bar or border. Anything else is its own content.
    auto* window = dynamic_cast<juce::ResizableWindow*> (topLevel);
    auto* content = window != nullptr ? window->getContentComponent() : nullptr;
    return content != nullptr ? content : topLevel;
}
} // namespace

Rack_FastPaintManager::Rack_FastPaintManager() = default;
Rack_FastPaintManager::~Rack_FastPaintManager() = default;

void Rack_FastPaintManager::Add (Rack_FastPaintComponent* component)
{
    auto* peer = component->getPeer();
    // The peer is noted even when it is null. AdjustPeer ignores components that it doesn't find
    // here, so one made before it is put into a window would otherwise never be grouped.
    peers[component] = peer;
    if (peer != nullptr)
        components[peer].insert (component);
}

void Rack_FastPaintManager::Remove (Rack_FastPaintComponent* component)
{
    peers.erase (component);
    // Every set is searched, whatever peer was noted last. The prepared lists are cleared as well,
    // since FastPaintComponents would otherwise call a component that is gone.
    for (auto& [peer, set] : components)
        set.erase (component);
    for (auto& [peer, changed] : prepared)
        changed.erase (std::remove_if (changed.begin(), changed.end(),
                                       [&] (const auto& entry) { return entry.first == component; }),
                       changed.end());
}

void Rack_FastPaintManager::AdjustPeer (Rack_FastPaintComponent* component)
{
    const auto known = peers.find (component);
    auto* peer = component->getPeer();
    // A change anywhere up the hierarchy leads here, and mostly the window stays the same.
    if (known == peers.end() || known->second == peer)
        return;

    if (const auto previous = components.find (known->second); previous != components.end())
        previous->second.erase (component);

    // A component taken out of its window goes into the set of the null peer. findShown returns
    // before it looks that one up, so the component rests there until it has a window again.
    components[peer].insert (component);
    known->second = peer;
}

bool Rack_FastPaintManager::isMinimised (juce::ComponentPeer* peer)
{
    // Asking the display takes as long as painting a row of meters.
    constexpr juce::uint32 validMilliseconds = 100;

    const auto now = juce::Time::getMillisecondCounter();
    const auto known = answers.find (peer);
    // The unsigned difference stays right when the counter wraps. An answer from 1000 ms serves up
    // to 1099 and is renewed at 1100.
    if (known != answers.end() && now - known->second.time < validMilliseconds)
        return known->second.isMinimised;

    return (answers[peer] = { peer->isMinimised(), now }).isMinimised;
}

const std::set<Rack_FastPaintComponent*>* Rack_FastPaintManager::findShown (juce::Component* topLevel)
{
    auto* peer = topLevel->getPeer();
    if (peer == nullptr || isMinimised (peer))
        return nullptr;

    const auto found = components.find (peer);
    return found != components.end() ? &found->second : nullptr;
}

void Rack_FastPaintManager::GetAndCacheComponentsToFastPaint (const std::set<Rack_FastPaintComponent*>& set,
                                                              Changed& changed)
{
    const Rack_Utils::StCacheLocalUnclippedArea cache;
    // The area is tested first, so a hidden component isn't asked and doesn't move on by a step.
    for (auto* component : set)
        if (const auto area = visibleAreaOf (component); ! area.isEmpty() && component->CacheFastPaintData())
            changed.emplace_back (component, area);
}

Rack_FastPaintManager::Changed Rack_FastPaintManager::ask (juce::Component* topLevel)
{
    Changed changed;
    if (const auto* shown = findShown (topLevel))
        GetAndCacheComponentsToFastPaint (*shown, changed);
    return changed;
}

Rack_FastPaintManager::Changed Rack_FastPaintManager::askUnshaded (juce::Component* topLevel)
{
    auto changed = ask (topLevel);
    // Puts the unshaded entries first, in their old order; shaded points to the first of the
    // others. Those have already taken their new data and won't report it again, so they must be
    // repainted before they are dropped.
    const auto shaded = std::stable_partition (changed.begin(), changed.end(),
                                               [] (const auto& entry) { return ! isShaded (entry.first); });
    std::for_each (shaded, changed.end(), [] (const auto& entry) { entry.first->RepaintChange(); });
    changed.erase (shaded, changed.end());
    return changed;
}

bool Rack_FastPaintManager::PrepareFrame (juce::Component* topLevel)
{
    auto changed = askUnshaded (topLevel);
    if (changed.empty())
        return false;

    prepared[topLevel->getPeer()] = std::move (changed);
    return true;
}

bool Rack_FastPaintManager::FastPaintComponents (juce::Graphics& g, juce::Component* topLevel)
{
    // Extracting uses the answer up: a second painting without a new PrepareFrame asks again
    // instead of repeating the old list.
    const auto asked = prepared.extract (topLevel->getPeer());
    const Changed changed = asked.empty() ? askUnshaded (topLevel) : asked.mapped();

    const Rack_Utils::StCacheLocalUnclippedArea cache;
    for (const auto& entry : changed)
    {
        // The window may have been sized since it was asked.
        auto* component = entry.first;
        const auto area = visibleAreaOf (component);
        if (area.isEmpty())
            continue;

        const juce::Graphics::ScopedSaveState state (g);
        // Moves the origin so that FastPaint can count from the component's own corner: one at
        // (30, 40) in the content gets its origin there.
        g.setOrigin (contentOf (topLevel)->getLocalPoint (component, juce::Point<int>()));
        // Clipping is needed just where a part is hidden; a component that is seen whole goes
        // without it.
        if (area != component->getLocalBounds())
            g.reduceClipRegion (area);
        component->FastPaint (g);
    }

    // Drawing that was gathered into batches must go out while g still has this frame. It has its
    // own line so that the || below can't skip it.
    const bool flushed = Rack_Painter::Get().FlushPendingBatchOperations (g);
    return flushed || ! changed.empty();
}

void Rack_FastPaintManager::RepaintFastComponents (juce::Component* topLevel)
{
    // Shaded components are included here: all of them are painted again in the same way, so there
    // is nothing to tell apart.
    for (const auto& changed : ask (topLevel))
        changed.first->RepaintChange();
}
