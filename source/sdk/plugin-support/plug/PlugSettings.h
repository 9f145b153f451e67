#pragma once

#include "library/ZTK2EditMode.h"
#include "library/ZTK2Settings.h"

#include <string>

/** The settings that every plug-in object goes by. */
namespace PlugSettings
{
constexpr const char* kSettings = ZTK2Settings::kPath;
constexpr const char* kTopology = ZTK2EditMode::kPath;

struct Setting
{
    const char* path;
    const char* name;
    uint32_t defaultValue;

    /** The stored value, or the default. */
    uint32_t get() const
    {
        unsigned int value = 0;
        return ZT::OsDataGetVal (path, name, &value) == 0 ? value : defaultValue;
    }

    /** The same, and writes the default down for whoever wants to change it. */
    uint32_t load() const
    {
        unsigned int value = defaultValue;
        ZT::OsDataLoadVal (path, name, &value, defaultValue);
        return value;
    }
};

constexpr Setting kSeparateParamMutex{ kSettings, "UseSeparateParamMutex", 1 };
constexpr Setting kChainingEnabled{ kSettings, "ChainingEnabled", 0 };
constexpr Setting kDisableLoadFix{ kSettings, "DisableDigi003Fix", 0 };
constexpr Setting kResetOnRenderStop{ kSettings, "ResetOnLogicRenderStop", 0 };
constexpr Setting kDeallocOnSuspend{ kTopology, "DeallocOnSuspend", 1 };
constexpr Setting kLightweightBypass{ kTopology, "LightweightAUBypass", 1 };
constexpr Setting kParamsAreMeta{ kTopology, "AUParamsAreMeta", 1 };
constexpr Setting kEditMode{ ZTK2EditMode::kPath, ZTK2EditMode::kName, ZTK2EditMode::kLinear };
constexpr Setting kLiveMode{ kTopology, "MacOSXLogicLiveMode", 0 };
constexpr Setting kForceAUMode{ kTopology, "DebugForceAUMode", 0 };

/** Empty when nothing is stored. */
std::string getText (const char* name);
} // namespace PlugSettings
