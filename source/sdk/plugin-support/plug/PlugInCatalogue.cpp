#include "plug/PlugInCatalogue.h"

#include "platform/app/ZTSafeParser.h"
#include "plug/CZTKPlug.h"
#include "shared/ZTPlugInFiles.h"

const PlugInCatalogue& PlugInCatalogue::get()
{
    static const PlugInCatalogue catalogue = []
    {
        PlugInCatalogue all;
        for (const auto& folder : ZTPlugInFiles::AllFolders()) // what can't be read is the engine's to tell
            all.add (ZTSafeParser::parseJson (folder.getChildFile ("Plug-Ins.json").loadFileAsString()));
        return all;
    }();
    return catalogue;
}

void PlugInCatalogue::add (const juce::var& entries)
{
    if (const auto* list = entries.getArray())
        for (const auto& entry : *list)
            if (const auto id = entry["id"].toString().toStdString(); id.size() == 4)
                byID.emplace (ZTKFourLetters (id[0], id[1], id[2], id[3]), entry);
}

const juce::var& PlugInCatalogue::find (int pluginID) const
{
    static const juce::var nothing;
    const auto found = byID.find (pluginID);
    return found != byID.end() ? found->second : nothing;
}

uint32_t PlugInCatalogue::powerParameter (int pluginID, int numParameters) const
{
    constexpr uint32_t none = 0xFFFFFFFF, mark = 0x80000000;
    const auto& entry = find (pluginID);
    const auto& power = entry["power"];
    const juce::String rule = power.isVoid() ? "last" : power.toString();

    const int index = rule == "last"          ? numParameters - 1
                      : rule == "second last" ? numParameters - 2
                      : rule == "first"       ? 0
                      : rule == "none"        ? -1
                                              : rule.getIntValue();
    return index < 0 ? none : uint32_t (index) | (entry["powerIsMarked"] ? mark : 0);
}

uint32_t CZTKPlug::GetPowerParameterInfo() const
{
    return PlugInCatalogue::get().powerParameter (GetPluginId(), getNumParameters());
}
