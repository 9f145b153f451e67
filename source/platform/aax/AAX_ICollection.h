#pragma once

#include "platform/aax/AAX_Types.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

/** Numbered properties of a component or an effect. */
using AAX_CPropertyMap = std::map<std::int32_t, std::int64_t>;

/** How an instrument-style component is described. */
struct AAX_SInstrumentSetupInfo
{
    bool mNeedsGlobalMIDI = false, mNeedsInputMIDI = false, mNeedsTransport = false;
    bool mCanBypass = true;
    AAX_EStemFormat mInputStemFormat = AAX_eStemFormat_None, mOutputStemFormat = AAX_eStemFormat_None;
    AAX_CTypeID mManufacturerID = 0, mProductID = 0, mPluginID = 0, mAudiosuiteID = 0;
    AAX_CPropertyMap mProperties;
};

/** Everything a host has to know of an effect before there is an instance of it. */
class AAX_IEffectDescriptor
{
public:
    void AddName (const std::string& name) { names.push_back (name); }
    void AddCategory (std::int32_t category) { categories.push_back (category); }
    void AddResourceInfo (std::int32_t type, const std::string& file) { resources[type] = file; }
    void AddComponent (const AAX_SInstrumentSetupInfo& component) { components.push_back (component); }
    void SetProperties (const AAX_CPropertyMap& map) { properties = map; }

    /** A function without arguments that returns a new object; the type tells of which kind. */
    AAX_Result AddProcPtr (void* create, AAX_EProcType);

    std::vector<std::string> names;
    std::vector<std::int32_t> categories;
    std::map<std::int32_t, std::string> resources;
    std::vector<AAX_SInstrumentSetupInfo> components;
    AAX_CPropertyMap properties;
    std::map<AAX_EProcType, void*> creators;
};

/** What one shared object offers to a host. */
class AAX_ICollection
{
public:
    virtual ~AAX_ICollection() = default;

    /** Null when the host takes no more effects. */
    virtual std::unique_ptr<AAX_IEffectDescriptor> NewDescriptor();

    AAX_Result AddEffect (const std::string& identifier, std::unique_ptr<AAX_IEffectDescriptor>);

    std::string manufacturerName;
    std::vector<std::string> packageNames;
    std::uint32_t packageVersion = 0;
    std::map<std::string, std::unique_ptr<AAX_IEffectDescriptor>> effects;
};
