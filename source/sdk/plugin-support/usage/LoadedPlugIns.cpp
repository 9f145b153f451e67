#include "usage/LoadedPlugIns.h"

#include "plug/CZTKPlug.h"

namespace
{
constexpr const char* states[] = { "invalid", "init", "bypass", "poweroff", "poweron", "disabled" };

const char* FormatOf (const CZTKPlug& plug)
{
    const auto& host = plug.GetHost();
    return host.IsAAXPlugin() ? "aax" : plug.IsRTASPlugin() ? "rtas" : host.IsAudioUnit() ? "au" : "vst";
}
} // namespace

ReportedPlugIn DescribePlugIn (const CZTKPlug& plug)
{
    const uint32_t state = plug.GetState();
    return { plug.GetName(), FormatOf (plug), plug._isIntegratedPreamp(),
             state < std::size (states) ? states[state] : "unknown" };
}

std::vector<ReportedPlugIn> GetLoadedPlugIns()
{
    auto& plugs = CZTKPlug::s_loadedPlugins;
    const juce::ScopedLock lock (plugs.getLock());
    std::vector<ReportedPlugIn> described;
    for (const auto* plug : plugs)
        if (plug != nullptr)
            described.push_back (DescribePlugIn (*plug));
    return described;
}

bool IsLoadedAsRemote (const CZTKPlug* plug)
{
    auto& plugs = CZTKPlug::s_loadedPlugins;
    const juce::ScopedLock lock (plugs.getLock());
    const int index = plugs.indexOf (const_cast<CZTKPlug*> (plug));
    return index >= 0 && plugs[index]->IsRemote();
}
