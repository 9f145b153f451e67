/*
 * Compares orders of mixers and carries paths over from one order to another. takePlace cuts
 * "/devices/" and the number off a path; findPath turns that number into a mixer and asks the
 * other order for its place. isInput uses the same cut to look at what follows the number.
 */
#include "client/MxClnt_Places.h"

#include <algorithm>
#include <charconv>
#include <string_view>

namespace
{
constexpr std::string_view cDevices = "/devices/", cInputs = "/inputs/";

/** Takes the unit's place off the path's beginning; -1 when it has none. */
int takePlace (std::string_view& path)
{
    if (path.substr (0, cDevices.size()) != cDevices)
        return -1;

    // from_chars leaves this as it is when no number follows, so "/devices/x" gives -1.
    int place = -1;
    const auto* end = path.data() + path.size();
    const auto rest = std::from_chars (path.data() + cDevices.size(), end, place).ptr;
    path = { rest, size_t (end - rest) };
    return place;
}
} // namespace

bool MxClnt_Places::areKnown() const
{
    auto sorted = mixers;
    std::sort (sorted.begin(), sorted.end());
    // Sorting brings 0 to the front and equal IDs together: {5, 0} and {5, 5} fail, {7, 5} passes.
    return ! sorted.empty() && sorted.front() > 0
           && std::adjacent_find (sorted.begin(), sorted.end()) == sorted.end();
}

bool MxClnt_Places::areNewOrderOf (const MxClnt_Places& other) const
{
    return areKnown()
           && std::is_permutation (mixers.begin(), mixers.end(), other.mixers.begin(), other.mixers.end());
}

int MxClnt_Places::find (int mixer) const
{
    const auto found = std::find (mixers.begin(), mixers.end(), mixer);
    return found != mixers.end() ? static_cast<int> (found - mixers.begin()) : -1;
}

juce::String MxClnt_Places::findPath (const juce::String& path, const MxClnt_Places& other) const
{
    std::string_view rest (path.toRawUTF8());
    const auto place = takePlace (rest);

    if (place < 0)
        return path;

    if (place >= static_cast<int> (mixers.size()) || mixers[size_t (place)] == 0)
        return {};

    const auto otherPlace = other.find (mixers[size_t (place)]);

    if (otherPlace < 0)
        return {};

    // From {5, 7} to {7, 5}, "/devices/0/inputs/2" becomes "/devices/1/inputs/2". The rest reaches
    // to the path's terminating null, so its pointer alone is enough.
    return otherPlace == place ? path
                               : juce::String (cDevices.data()) + juce::String (otherPlace)
                                     + juce::String (juce::CharPointer_UTF8 (rest.data()));
}

bool MxClnt_Places::isInput (const juce::String& path)
{
    std::string_view rest (path.toRawUTF8());
    return takePlace (rest) >= 0 && rest.substr (0, cInputs.size()) == cInputs;
}
