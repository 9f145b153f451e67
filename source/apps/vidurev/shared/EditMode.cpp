#include "shared/EditMode.h"

#include "library/ZTK2PluginSupport.h"

namespace
{
constexpr const char* kKey = "Software\\Zentara Audio\\Brannic Plugins\\ZTK QuilletTopo";
constexpr const char* kValue = "EditMode";

constexpr unsigned kKnobModeBits = 0x0FFF;
constexpr unsigned kOptionKeyBit = 0x2000;
constexpr int kLinear = 2;

unsigned Read (unsigned whenMissing)
{
    unsigned value = 0;
    return OsDataGetVal (kKey, kValue, &value, 0) == 0 ? value : whenMissing;
}
} // namespace

int EditMode::GetKnobMode() { return (int) (Read (kLinear) & kKnobModeBits); }

void EditMode::SetKnobMode (int mode)
{
    const auto rest = Read (0) & ~kKnobModeBits;
    OsDataSetVal (kKey, kValue, rest | ((unsigned) mode & kKnobModeBits), 0);
}

bool SetToDefaultUsesOptionKey() { return (Read (0) & kOptionKeyBit) != 0; }
