#include "shared/EditMode.h"

#include "library/ZTK2EditMode.h"
#include "library/ZTK2PluginSupport.h"

using namespace ZTK2EditMode;

namespace
{
unsigned Read (unsigned whenMissing)
{
    unsigned value = 0;
    return OsDataGetVal (kPath, kName, &value, 0) == 0 ? value : whenMissing;
}
} // namespace

int EditMode::GetKnobMode() { return (int) (Read (kLinear) & kKnobModeBits); }

void EditMode::SetKnobMode (int mode)
{
    const auto rest = Read (0) & ~kKnobModeBits;
    OsDataSetVal (kPath, kName, rest | ((unsigned) mode & kKnobModeBits), 0);
}

bool SetToDefaultUsesOptionKey() { return (Read (0) & kOptionKey) != 0; }
