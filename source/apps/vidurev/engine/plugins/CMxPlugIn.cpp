#include "engine/plugins/CMxPlugIn.h"

#include "engine/model/CMxMixerTree.h"
#include "engine/root/DMixer.h"
#include "engine/services/MixerPluginManager.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTSafeName.h"
#include "shared/ZTPlugInFiles.h"

namespace
{
constexpr const char* presetExtension = ".fxp";

/** The folder itself may be a link to another disk. */
juce::String folderBelow (const juce::File& parent, const juce::String& plugInName)
{
    return ZTSafeName::isSafe (plugInName.toStdString()) ? parent.getFullPathName() + "/" + plugInName
                                                         : juce::String();
}
} // namespace

CMxPlugIn::CMxPlugIn (const juce::String& plugInName, const juce::String& shortNames,
                      const juce::String& category, bool tandor)
    : CMxBase (kPlugIn, plugInName), m_shortNames (shortNames),
      m_category (category.isNotEmpty() ? category : "Other"), m_tandor (tandor)
{
}

void CMxPlugIn::CreatePlugIns()
{
    auto* root = CMxMixerTree::get().GetRoot();
    if (root == nullptr || root->NumChildrenOfType (kPlugIn) > 0)
        return;

    const auto& manager = MixerPluginManager::getInstance();
    std::vector<juce::String> names, shortNames, categories;
    std::vector<int> ids;
    std::set<juce::String> preampsAndPedals;
    for (auto type : { kPluginPreamp, kPluginPedal })
    {
        manager.getPlugInNames (type, names, shortNames, categories, ids);
        preampsAndPedals.insert (names.begin(), names.end());
    }

    manager.getPlugInNames (kPluginInsert, names, shortNames, categories, ids);
    for (size_t i = 0; i < names.size(); ++i)
        root->AddChild (std::make_unique<CMxPlugIn> (names[i], shortNames[i], categories[i],
                                                     preampsAndPedals.count (names[i]) > 0));
}

//======================================================================================================================
juce::String CMxPlugIn::GetPresetFolderBasePath (const juce::String& plugInName)
{
    return folderBelow (ZTPlugInFiles::Presets(), plugInName);
}

bool CMxPlugIn::ReadPreset (const juce::String& plugInName, const juce::String& preset, std::string& content)
{
    constexpr size_t moreThanPresetsTake = 256 << 20;
    const auto folder = GetPresetFolderBasePath (ZTPlugInFiles::RemoveDebugFromPluginName (plugInName));
    const auto path = ZTSafeName::resolve (folder.toStdString(), (preset + presetExtension).toStdString());
    return folder.isNotEmpty() && ! path.empty() && ZTFileOps::readWhole (path, moreThanPresetsTake, content);
}

juce::String CMxPlugIn::GetRemoteGUIFolderBasePath (const juce::String& plugInName)
{
    return folderBelow (ZTPlugInFiles::RemoteGUIs(), plugInName);
}

juce::String CMxPlugIn::GetRemoteGUI (bool scan)
{
    juce::StringArray pages;
    if (scan)
        for (const auto& page : juce::File (GetRemoteGUIFolderBasePath (GetString (kPropName)))
                                    .findChildFiles (juce::File::findFiles, false, "remoteGUI*.html"))
            pages.add (page.getFileName());
    return pages.joinIntoString (",");
}

//======================================================================================================================
DMixer::Status CMxPlugIn::GetProperty (DMixer::Property property, DMixer::PropValue& value)
{
    switch (property)
    {
        case kPropCategories:
            value.SetString (m_category);
            return DMixer::kStatusOk;
        case kPropTandor:
            value.SetBool (m_tandor);
            return DMixer::kStatusOk;
        case kPropRemoteGUI:
            value.SetString (m_remoteGUI);
            return DMixer::kStatusOk;
        case kPropPreset:
            value.SetString ({});
            return DMixer::kStatusOk;
        default:
            return CMxBase::GetProperty (property, value);
    }
}

DMixer::Status CMxPlugIn::SetProperty (DMixer::Property property, const DMixer::PropValue& value,
                                       unsigned flags)
{
    switch (property)
    {
        case kPropCategories:
            m_category = value.GetString();
            return DMixer::kStatusOk;
        case kPropTandor:
            m_tandor = value.GetBool();
            return DMixer::kStatusOk;
        case kPropRemoteGUI:
            m_remoteGUI = value.GetString();
            return DMixer::kStatusOk;
        default:
            return CMxBase::SetProperty (property, value, flags);
    }
}

DMixer::Status CMxPlugIn::GetPropertyInfo (DMixer::Property property, DMixer::PropValue& value)
{
    switch (property)
    {
        case kPropName:
            return GetNameInfo (value);
        case kPropPreset:
            return GetPresetInfo (value);
        default:
            return CMxBase::GetPropertyInfo (property, value);
    }
}

DMixer::Status CMxPlugIn::GetNameInfo (DMixer::PropValue& value)
{
    juce::DynamicObject::Ptr record = new juce::DynamicObject();
    record->setProperty ("type", "string");

    auto texts = juce::StringArray::fromTokens (m_shortNames, ",", "");
    texts.removeEmptyStrings (false);
    if (! texts.isEmpty())
    {
        juce::Array<juce::var> values;
        for (const auto& text : texts)
        {
            juce::DynamicObject::Ptr entry = new juce::DynamicObject();
            entry->setProperty ("value", text);
            values.add (entry.get());
        }
        record->setProperty ("values", values);
    }
    return writeVarToValue (record.get(), value);
}

DMixer::Status CMxPlugIn::GetPresetInfo (DMixer::PropValue& value)
{
    const auto folder = GetPresetFolderBasePath (GetString (kPropName));
    if (! juce::File (folder).isDirectory())
        return DMixer::kStatusOk;

    juce::var presets{ juce::Array<juce::var>() };
    GetDirectoryInfo (folder, presetExtension, presets, -1);

    juce::DynamicObject::Ptr record = new juce::DynamicObject();
    record->setProperty ("type", "string");
    record->setProperty ("values", presets);
    return writeVarToValue (record.get(), value);
}
