#include "client/MxClnt_ValueTable.h"

#include <array>

namespace
{
using Listener = MxClnt_Listener;

/** Hands a callback as much of the key as it takes. */
template <auto method>
struct Call;

template <void (Listener::*method)()>
struct Call<method>
{
    static void run (Listener& l, const ZTClnt_Key&) { (l.*method)(); }
};

template <void (Listener::*method) (int)>
struct Call<method>
{
    static void run (Listener& l, const ZTClnt_Key& k) { (l.*method) (k.last); }
};

template <void (Listener::*method) (EChannelArea)>
struct Call<method>
{
    static void run (Listener& l, const ZTClnt_Key& k) { (l.*method) (EChannelArea (k.last)); }
};

template <void (Listener::*method) (ELoadArea)>
struct Call<method>
{
    static void run (Listener& l, const ZTClnt_Key& k) { (l.*method) (ELoadArea (k.last)); }
};

template <void (Listener::*method) (juce::String)>
struct Call<method>
{
    static void run (Listener& l, const ZTClnt_Key& k) { (l.*method) (k.name); }
};

template <void (Listener::*method) (EChannelArea, int)>
struct Call<method>
{
    static void run (Listener& l, const ZTClnt_Key& k) { (l.*method) (EChannelArea (k.middle), k.last); }
};

template <void (Listener::*method) (EChannelArea, int, int)>
struct Call<method>
{
    static void run (Listener& l, const ZTClnt_Key& k)
    {
        (l.*method) (EChannelArea (k.first), k.middle, k.last);
    }
};

template <void (Listener::*method) (int, EChannelArea, int)>
struct Call<method>
{
    static void run (Listener& l, const ZTClnt_Key& k)
    {
        (l.*method) (k.first, EChannelArea (k.middle), k.last);
    }
};

constexpr std::array identifiers{
#define MX_VALUE(id, name, callback, keys, selector, undo) id,
#include "client/MxClnt_Values.inc"
#undef MX_VALUE
};

constexpr size_t tableSize = []
{
    int highest = 0;
    for (const int id : identifiers)
        highest = std::max (highest, id);
    return size_t (highest) + 1;
}();

constexpr bool areDifferent()
{
    for (size_t i = 1; i < identifiers.size(); ++i)
        for (size_t j = 0; j < i; ++j)
            if (identifiers[i] == identifiers[j])
                return false;
    return true;
}
static_assert (areDifferent(), "two rows of MxClnt_Values.inc have the same identifier");

std::array<MxClnt_ValueInfo, tableSize> makeTable()
{
    constexpr auto none = ZTClnt_Key::none, number = ZTClnt_Key::number, text = ZTClnt_Key::text,
                   channel = ZTClnt_Key::channel, place = ZTClnt_Key::place, unit = ZTClnt_Key::unit;
    constexpr bool gesture = true, plain = false;
    std::array<MxClnt_ValueInfo, tableSize> table;

#define MX_VALUE(id, name, callback, keys, selector, undo)                                                   \
    table[id] = { Listener::k##selector, keys, &Call<&Listener::callback>::run, undo };
#include "client/MxClnt_Values.inc"
#undef MX_VALUE

    return table;
}
} // namespace

const MxClnt_ValueInfo& MxClnt_ValueInfo::get (int valueID)
{
    static const auto table = makeTable();
    return table[juce::isPositiveAndBelow (valueID, int (tableSize)) ? size_t (valueID) : 0];
}
