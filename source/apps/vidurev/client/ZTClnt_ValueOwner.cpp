#include "client/ZTClnt_ValueOwner.h"

#include "client/ZTClnt_ChangedValueCache.h"

ZTClnt_ValueBase::ZTClnt_ValueBase (ZTClnt_ValueOwner& o, int i) : owner (o), id (i)
{
    owner.values.add (*this);
}

ZTClnt_ValueBase::~ZTClnt_ValueBase()
{
    owner.values.remove (*this);
    ZTClnt_ChangedValueCache::Forget (this);
}

//======================================================================================================================

void ZTClnt_ValueList::add (ZTClnt_ValueBase& value) { values.push_back (&value); }

void ZTClnt_ValueList::remove (ZTClnt_ValueBase& value)
{
    values.erase (std::remove (values.begin(), values.end(), &value), values.end());
}

void ZTClnt_ValueList::bind (const juce::String& path, ZTClnt_ValueBase& value)
{
    const auto [first, last] = paths.equal_range (path);

    if (std::none_of (first, last, [&value] (auto& entry) { return entry.second == &value; }))
        paths.emplace (path, &value);
}

void ZTClnt_ValueList::unbind (const juce::String& path, ZTClnt_ValueBase& value)
{
    const auto [first, last] = paths.equal_range (path);

    if (const auto found =
            std::find_if (first, last, [&value] (auto& entry) { return entry.second == &value; });
        found != last)
        paths.erase (found);
}

bool ZTClnt_ValueList::UpdatePath (const juce::String& path, const juce::var& data)
{
    const auto [first, last] = paths.equal_range (path);

    if (first == last)
        return false;

    auto* taker = first->second;

    if (std::next (first) != last)
        taker = *std::find_if (
            values.begin(), values.end(),
            [first = first, last = last] (auto* value)
            { return std::any_of (first, last, [value] (auto& entry) { return entry.second == value; }); });

    return taker->Update (path, data);
}

void ZTClnt_ValueList::takeOver (const std::function<juce::String (const juce::String&)>& getSource)
{
    std::vector<std::pair<juce::String, juce::var>> copies;

    for (auto& entry : paths)
        if (const auto source = getSource (entry.first); source.isNotEmpty())
            if (auto copy = getCopy (source); ! copy.isVoid())
                copies.emplace_back (entry.first, std::move (copy));

    for (auto& [path, copy] : copies)
        UpdatePath (path, copy);
}

juce::var ZTClnt_ValueList::getCopy (const juce::String& path) const
{
    const auto found = paths.find (path);
    return found != paths.end() ? found->second->getCopy (path) : juce::var();
}

void ZTClnt_ValueList::ClearPaths()
{
    for (auto* value : values)
        value->ClearPaths();
}

//======================================================================================================================

void ZTClnt_ValueOwner::AddPathForValue (const juce::String& path, ZTClnt_ESubscribe subscribe,
                                         ZTClnt_ValueBase& value)
{
    if (path.isEmpty())
        return;

    values.bind (path, value);
    addPath (path, subscribe);

    if (subscribe == kDontSubscribe)
        getValue (path);
}

void ZTClnt_ValueOwner::RemovePathForValue (const juce::String& path, ZTClnt_ValueBase& value)
{
    values.unbind (path, value);

    if (values.getPaths().count (path) == 0)
        removePath (path);
}
