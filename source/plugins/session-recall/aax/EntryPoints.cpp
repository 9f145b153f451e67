#include "aax/EntryPoints.h"

#include "aax/ZT_AAXGUI.h"
#include "aax/ZT_AAXParameters.h"

#define ZT_EXPORT extern "C" __attribute__ ((visibility ("default")))

namespace
{
constexpr auto productName = "Vidurev Tessary", effectID = "com.zentara-audio.vidurev-tessary";

constexpr AAX_CTypeID manufacturerID = 0x56535477, productID = 0x5243545a;
constexpr std::int32_t componentProperty = 304, effectProperty = 308;

constexpr struct
{
    AAX_EStemFormat input, output;
    AAX_CTypeID plugInID;
} components[] = { { AAX_eStemFormat_Stereo, AAX_eStemFormat_Stereo, productID },
                   { AAX_eStemFormat_Mono, AAX_eStemFormat_Mono, 0x30212121 },
                   { AAX_eStemFormat_Mono, AAX_eStemFormat_Stereo, 0x31212121 } };

constexpr std::uint64_t interfaceVersion = 1;

AAX_ICollection& ownCollection()
{
    static AAX_ICollection collection;
    static const auto described = GetEffectDescriptions (&collection);
    (void) described;
    return collection;
}
} // namespace

AAX_Result GetEffectDescriptions (AAX_ICollection* collection)
{
    auto effect = collection != nullptr ? collection->NewDescriptor() : nullptr;
    if (effect == nullptr)
        return AAX_ERROR_NULL_OBJECT;

    collection->manufacturerName = "Zentara Audio";
    collection->packageNames.insert (collection->packageNames.end(), 2, productName);
    collection->packageVersion = 1;

    for (const auto* name : { productName, productName, "Vidurev", "ZTKC" })
        effect->AddName (name);
    effect->AddCategory (0);
    effect->AddResourceInfo (AAX_eResourceType_PageTable, std::string (productName) + ".xml");

    AAX_Result result = AAX_SUCCESS;
    for (const auto& row : components)
    {
        AAX_SInstrumentSetupInfo component;
        component.mNeedsTransport = true;
        component.mInputStemFormat = row.input;
        component.mOutputStemFormat = row.output;
        component.mManufacturerID = manufacturerID;
        component.mProductID = productID;
        component.mPluginID = row.plugInID;
        component.mProperties = { { componentProperty, 0 } };
        result |= AAX_CInstrumentParameters::StaticDescribe (effect.get(), component);
    }
    effect->SetProperties ({ { effectProperty, 1 } });
    result |= effect->AddProcPtr (reinterpret_cast<void*> (ZT_AAXParameters::Create),
                                  kAAX_ProcPtrID_Create_EffectParameters);
    result |=
        effect->AddProcPtr (reinterpret_cast<void*> (ZT_AAXGUI::Create), kAAX_ProcPtrID_Create_EffectGUI);
    return result == AAX_SUCCESS ? collection->AddEffect (effectID, std::move (effect)) : result;
}

//======================================================================================================================
ZT_EXPORT AAX_Result ACFStartup (void*) { return AAX_SUCCESS; }
ZT_EXPORT AAX_Result ACFShutdown (void*) { return AAX_SUCCESS; }

ZT_EXPORT AAX_Result ACFGetSDKVersion (std::uint64_t* version)
{
    if (version == nullptr)
        return AAX_ERROR_NULL_OBJECT;
    *version = interfaceVersion;
    return AAX_SUCCESS;
}

ZT_EXPORT AAX_Result ACFRegisterPlugin (AAX_ICollection* collection)
{
    return GetEffectDescriptions (collection);
}

ZT_EXPORT AAX_Result ACFRegisterComponent (std::uint32_t index, const char** identifier)
{
    const auto& effects = ownCollection().effects;
    if (identifier == nullptr || index >= effects.size())
        return AAX_ERROR_NULL_OBJECT;
    *identifier = std::next (effects.begin(), index)->first.c_str();
    return AAX_SUCCESS;
}

ZT_EXPORT AAX_Result ACFGetClassFactory (const char* identifier, AAX_EProcType type, void** create)
{
    const auto& effects = ownCollection().effects;
    const auto effect = identifier != nullptr ? effects.find (identifier) : effects.end();
    if (create == nullptr || effect == effects.end() || effect->second->creators.count (type) == 0)
        return AAX_ERROR_NULL_OBJECT;
    *create = effect->second->creators.at (type);
    return AAX_SUCCESS;
}

/** Never: its threads may outlive its instances. */
ZT_EXPORT AAX_Result ACFCanUnloadNow() { return AAX_SUCCESS; }
